#pragma once

// What opens over the lobby: a card with a title, one at a time. Whoever opened it frees it
// when it is dismissed.

#include "engine/ui/controls/number_field.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class LobbyDialog : public Node {
 public:
  Signal<> dismissed;

 protected:
  // Answers the column in which all stands. It is as large as that, within the screen.
  Column& add_card(std::string_view title, const Vec2& size);
  // Where the fields stand: takes the room that is left in the card, and scrolls when that is too little.
  Column& add_form(Column& card);

  static bool takes_focus();  // not where a keyboard would come up and cover it

 private:
  void fit();

  Vec2 size_;
  Panel* panel_ = nullptr;
  Column* content_ = nullptr;
};

namespace LobbyForm {

// Fields with their captions above them
TextField& text_field(Node& parent, std::string_view caption, std::string_view text, int limit);
TextField& password_field(Node& parent, std::string_view caption, std::string_view text = {});
NumberField& number_field(Node& parent, std::string_view caption, int value, int low, int high);
OptionPicker& choice(Node& parent, std::string_view caption, const std::vector<std::string>& entries,
                     int active, std::function<void(int)> chosen = {});

Button& tick(Node& parent, std::string_view text, bool on);

}  // namespace LobbyForm
}  // namespace tess
