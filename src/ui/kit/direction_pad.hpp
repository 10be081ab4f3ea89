#pragma once

// Four keys in a cross instead of the round stick. Each finger holds the key it is on,
// and may slide to another.

#include <array>
#include <vector>

#include "ui/kit/stick.hpp"

namespace tess {

class DirectionPad : public Stick {
 public:
  enum Key { NONE = -1, UP, DOWN, LEFT, RIGHT };
  using Keys = std::array<bool, 4>;

  Vec2 value() const override;
  static void draw_pad(Canvas& canvas, const Rect& area, const Keys& held = {});

 protected:
  bool press(int pointer, const Vec2& point) override;
  void move(int pointer, const Vec2& point) override;
  void lift(int pointer) override;
  bool holds(int pointer) const override;
  void let_go() override;
  void draw(Canvas& canvas) override { draw_pad(canvas, bounds(), held()); }

 private:
  struct Press {
    int pointer;
    Key key;  // NONE while it is beside all keys
  };

  Key key_at(const Vec2& point) const;
  Keys held() const;
  void update();

  std::vector<Press> presses_;
  std::array<Hold, 4> pushed_;  // by these
};

}  // namespace tess
