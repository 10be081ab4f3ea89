#pragma once

#include "engine/system/window.hpp"
#include "engine/ui/control.hpp"
#include "engine/ui/controls/text_edit.hpp"

namespace tess {

// One line of text to type into.
class TextField : public Control {
 public:
  explicit TextField(std::string_view text = {});

  Signal<const std::string&> changed;    // with every letter
  Signal<const std::string&> submitted;  // Enter; the end of editing is told by focus_left

  void set_text(std::string_view text);
  std::string text() const override { return edit_.text; }
  void set_placeholder(std::string_view text);
  void set_limit(int characters);  // 0: none
  void set_secret(bool secret);    // shows dots
  void set_read_only(bool read_only);
  bool read_only() const { return edit_.read_only; }
  void set_clear_button(bool shown);
  void set_align(Align align);
  void set_keyboard(Window::Keyboard kind) { keyboard_ = kind; }  // that a phone shows; NONE: none of its own
  void keep_editing(bool on) { keeps_editing_ = on; }             // after Enter

  void insert(std::string_view text);  // at the caret, as if typed, but tells nobody
  void select_all();
  std::size_t caret() const { return edit_.caret; }  // byte
  void set_caret(std::size_t byte);

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool key(InputEvent& event) override;
  bool keeps_drags() const override { return selecting_; }
  bool wants_text() const override { return true; }
  void focus_changed(bool focused) override;

 private:
  std::string shown() const;  // with dots and what an input method is composing
  TextLayout layout() const;
  double place_of(std::size_t byte) const;
  std::size_t byte_at(double x) const;
  Rect text_area() const;
  Rect clear_area() const;
  void edited(bool text_changed);
  void blink(int turn);

  TextEdit edit_;
  std::string placeholder_, composing_;
  Window::Keyboard keyboard_ = Window::Keyboard::TEXT;
  Align align_ = Align::BEGIN;
  double offset_ = 0;  // how far the text is moved left: to keep the caret in sight, or negative to align it
  bool clear_button_ = false, keeps_editing_ = false;
  bool selecting_ = false, caret_shown_ = false;
  int blink_turn_ = 0;
};

}  // namespace tess
