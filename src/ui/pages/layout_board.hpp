#pragma once

// A small picture of the screen with all controls of the battle display on it. One is
// selected; a finger or the mouse takes and drags them.

#include <optional>

#include "engine/ui/control.hpp"
#include "settings/combat_layout.hpp"

namespace tess {

class LayoutBoard : public Control {
 public:
  explicit LayoutBoard(const Dict& layout);  // edited in place; redraw() when others change it

  Signal<> changed;  // the player took or moved one

  void select(int control);  // its place in CombatLayout::CONTROLS
  int selected() const { return selected_; }
  bool overlaps() const;  // the selected one and any other
  Rect place(int control) const;

 protected:
  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;

 private:
  static constexpr int MOUSE = -1;

  void raw_input(InputEvent& event) override;
  void take(int pointer, const Vec2& point);
  void drag(const Vec2& point);
  void end_drag() { pointer_.reset(); }
  int control_at(const Vec2& point) const;  // −1: none

  Rect board() const;
  void draw_screen(Canvas& canvas) const;
  void draw_control(Canvas& canvas, int control) const;

  Dict layout_;
  int selected_ = 0;
  std::optional<int> pointer_;  // that drags
  Vec2 grip_{0, 0};             // from the middle of the dragged one to the pointer
};

}  // namespace tess
