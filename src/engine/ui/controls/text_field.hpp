#pragma once

#include <optional>

#include "engine/system/window.hpp"
#include "engine/ui/control.hpp"
#include "engine/ui/controls/text_block.hpp"
#include "engine/ui/controls/text_edit.hpp"

namespace tess {

// Text to type into: one line, or many that wrap.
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
  void set_clear_button(bool shown);
  void set_many_lines(bool on);  // Enter begins a new one; with Ctrl it submits
  void set_keyboard(Window::Keyboard kind) { keyboard_ = kind; }  // that a phone shows; NONE: none of its own
  void keep_editing(bool on) { keeps_editing_ = on; }             // after Enter

  void insert(std::string_view text);  // at the caret, as if typed, but tells nobody
  void select_all();
  void keep_selection();  // although the press that is being handled would set the caret
  void set_caret(std::size_t byte);

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool key(InputEvent& event) override;
  bool keeps_drags() const override { return selecting_ || scrolling_; }
  bool wants_text() const override { return true; }
  void focus_changed(bool focused) override;

  // The same text with its first bytes cut off and more at its end; the selection stays.
  void go_on_with(std::string text, std::size_t cut);
  void follow_end() { follows_end_ = true; }  // for as long as the player doesn't move away from it
  bool at_end();                              // the last line is in sight
  std::vector<ColorRun> runs_;

 private:
  std::string shown() const;  // with dots and what an input method is composing
  const TextLayout& layout() const;
  Vec2 place_of(std::size_t byte) const;
  std::size_t byte_at(const Vec2& point) const;
  Rect text_area() const;
  Rect clear_area() const;
  Vec2 farthest() const;  // that the text can be moved
  void settle();
  bool turn(double units);  // by the player; whether it moved
  void draw_selection(Canvas& canvas, const Vec2& corner) const;
  void draw_caret(Canvas& canvas, const Vec2& corner) const;
  bool move_between_lines(const InputEvent& event);
  void submit();
  void edited(bool text_changed);
  void blink(int turn);

  TextEdit edit_;
  std::string placeholder_, composing_;
  mutable TextBlock lines_;
  Window::Keyboard keyboard_ = Window::Keyboard::TEXT;
  Vec2 offset_{0, 0};  // how far the text is moved up and left
  bool follows_end_ = false, left_end_ = false;
  bool clear_button_ = false, keeps_editing_ = false;
  std::optional<Vec2> touched_;  // by a finger that may still become a tap
  bool selecting_ = false, scrolling_ = false, caret_shown_ = false, caret_moved_ = false;
  bool keeps_selection_ = false;
  int blink_turn_ = 0;
};

}  // namespace tess
