#pragma once

#include <memory>

#include "engine/ui/controls/text_block.hpp"

namespace tess {

class ButtonGroup;

// Text and icon that act when pressed.
//
//   auto& save = row.add<Button>("save", "保存");
//   save.set_icon(icon("save"));
//   save.pressed.connect(this, &Page::save);
class Button : public Control {
 public:
  explicit Button(std::string_view text = {});

  Signal<> pressed;             // by pointer or key; after `toggled`
  Signal<bool> toggled;         // by the player
  Signal<> went_down, went_up;  // told even when it does not come to `pressed`

  void set_text(std::string_view text);
  std::string text() const override { return text_.text; }
  void set_icon(TextureRef icon);
  void set_align(Align align);       // of icon and text; CENTER at first
  void set_ellipsis(bool ellipsis);  // text without room ends in "…" and needs no width of its own
  void set_wrap(Wrap wrap, int most_lines = 0);
  void set_flat(bool flat);  // no box while nothing happens

  void set_disabled(bool disabled);
  bool disabled() const { return disabled_; }

  void set_toggles(bool toggles);  // stays down until it is pressed again
  void set_on(bool on);
  bool on() const { return on_; }
  void set_group(const std::shared_ptr<ButtonGroup>& group);  // of those only one is on
  void show_pressed(bool shown);                              // looks pressed, whoever presses it

 protected:
  enum class State : std::uint8_t { NORMAL, HOVERED, PRESSED, DISABLED };
  State state() const;
  virtual void act();
  virtual Sides mark_room() const { return {}; }    // around icon and text, for what a special button shows
  virtual void draw_marks(Canvas&, const Rect&) {}  // inside the box's margins

  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool key(InputEvent& event) override;
  bool can_focus() const override { return !disabled_; }
  void focus_changed(bool focused) override;

  bool flexible() const { return text_.flexible(); }  // its text needs no width of its own
  virtual Color text_color() const;
  Color icon_color() const;
  const BoxStyle& box() const;

 private:
  Vec2 icon_size() const;
  double text_room(double width) const;
  void let_go(bool acts);

  TextBlock text_;
  TextureRef icon_;
  std::shared_ptr<ButtonGroup> group_;
  Align align_ = Align::CENTER;
  bool flat_ = false, disabled_ = false;
  bool toggles_ = false, on_ = false, shown_pressed_ = false;
  bool held_ = false, inside_ = false, held_by_key_ = false;
};

// Buttons of which at most one is on.
class ButtonGroup {
  friend class Button;
  std::vector<Handle<Button>> members_;
};

// A tick before its text.
class CheckBox : public Button {
 public:
  explicit CheckBox(std::string_view text = {});

 protected:
  std::span<const std::string_view> kinds() const override;
  Sides mark_room() const override { return {28, 0, 0, 0}; }
  void draw_marks(Canvas& canvas, const Rect& area) override;
};

// A text with a switch at the right end.
class Switch : public Button {
 public:
  explicit Switch(std::string_view text = {});

 protected:
  std::span<const std::string_view> kinds() const override;
  Sides mark_room() const override { return {0, 0, 50, 0}; }
  void draw_marks(Canvas& canvas, const Rect& area) override;
};

}  // namespace tess
