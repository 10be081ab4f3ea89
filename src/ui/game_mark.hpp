#pragma once

#include "engine/ui/control.hpp"

namespace tess {

// The game's own mark: a plate of armour cut by a T, and the name.
class GameMark : public Control {
 public:
  static constexpr Vec2 SIZE{360, 146};  // its proportions; it fills its rectangle as far as they allow

  GameMark() { set_touch(Touch::IGNORE); }

 private:
  void draw(Canvas& canvas) override;
};

}  // namespace tess
