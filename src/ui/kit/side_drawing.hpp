#pragma once

#include "engine/ui/control.hpp"

namespace tess {

// A vehicle from its left side as a draughtsman draws it, on a sheet that fills the
// control. The main menu shows it where no real one stands.
class SideDrawing : public Control {
 public:
  SideDrawing() { set_touch(Touch::IGNORE); }
  void set_place(const Rect& place);  // where on the sheet the vehicle stands

 private:
  void draw(Canvas& canvas) override;

  Rect place_;
};

}  // namespace tess
