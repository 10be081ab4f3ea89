#pragma once

#include <optional>

#include "engine/scene/tween.hpp"
#include "engine/ui/control.hpp"

namespace tess {

// Shows a part of what is in it and moves that by wheel, finger, bar, keys and focus.
//
//   auto& form = page.add<Scroll>("form");
//   auto& column = form.add<Column>("entries");
class Scroll : public Control {
 public:
  Scroll();

  void set_axes(bool across, bool down);  // that scroll; the content fits into the others. Only down at first
  void set_drag_slack(double units);      // a finger moves farther before it scrolls; 11 at first

  // What lies in the upper left corner. Out of reach it goes as far as it can, after the next layout.
  void set_offset(const Vec2& offset);
  const Vec2& offset() const { return offset_; }
  Vec2 farthest() const;
  void show(const Control& below);  // once it has its place

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;
  void draw_over(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool key(InputEvent& event) override;
  bool claims_drag(const Vec2& travelled) override;
  bool keeps_drags() const override { return drag_ != Drag::WAITING; }
  void pressed_below() override { glide_.stop(); }
  void reveal(Control& control) override;

 private:
  enum class Drag : std::uint8_t { NONE, WAITING, CONTENT, BAR_ACROSS, BAR_DOWN };

  double bar() const;  // with its gap
  Vec2 room() const;
  Rect track(int axis) const;
  Rect grabber(int axis) const;
  void move_by(const Vec2& units);
  void glide();

  bool axes_[2] = {false, true};
  bool barred_[2] = {false, false};  // shows a bar
  Vec2 offset_{0, 0}, content_{0, 0};
  double slack_ = 11;
  Drag drag_ = Drag::NONE;
  Vec2 travelled_{0, 0};
  Vec2 mouse_{0, 0};           // where it was last
  Vec2 speed_{0, 0};           // of the finger, units a second
  std::int64_t moved_at_ = 0;  // microseconds
  Tween glide_;
};

}  // namespace tess
