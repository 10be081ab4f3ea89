#pragma once

#include "engine/core/value.hpp"
#include "engine/ui/control.hpp"

namespace tess {

// The layers of a scheme as a strip, from outside the vehicle to its inside.
class ArmorSection : public Control {
 public:
  ArmorSection();

  // ---- To be set
  Dict scheme;
  double gap = 0;       // mm of air before the structure
  double base = 0;      // mm of the structure's own steel
  bool inside = false;  // the module stands behind that

 private:
  void draw(Canvas& canvas) override;
};

}  // namespace tess
