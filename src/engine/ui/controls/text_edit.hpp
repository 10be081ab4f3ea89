#pragma once

// A text being edited: the caret, the selection and what keys do to them. Places are
// bytes of the text and never inside a character.

#include <string>
#include <string_view>

#include "engine/scene/input.hpp"
#include "engine/ui/text/shaped_text.hpp"

namespace tess {

class TextEdit {
 public:
  std::string text;
  std::size_t caret = 0, anchor = 0;  // the selection lies between them
  int limit = 0;                      // characters; 0: any number
  bool many_lines = false, read_only = false, secret = false;

  std::size_t begin() const { return std::min(caret, anchor); }
  std::size_t end() const { return std::max(caret, anchor); }
  bool has_selection() const { return caret != anchor; }
  std::string_view selected() const { return std::string_view(text).substr(begin(), end() - begin()); }

  void set_text(std::string_view value);  // the caret goes to the end
  void select(std::size_t from, std::size_t to);
  void select_all() { select(0, text.size()); }
  void select_word(std::size_t at);

  // Over the selection, as much as there is room for; true when the text changed.
  bool insert(std::string_view typed);
  bool erase(bool forward, bool word);
  void move(std::size_t to, bool selecting);
  std::size_t next(std::size_t from, bool forward, bool word) const;

  enum class Answer { IGNORED, USED, CHANGED };
  Answer key(const InputEvent& event);  // all but moving between lines

 private:
  Answer copy(bool cut);
};

}  // namespace tess
