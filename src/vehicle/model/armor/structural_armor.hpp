#pragma once

// The armour of hull and turrets as the workshop picks, lists and weighs it.

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/model/common/cutaway_view.hpp"

namespace tess::StructuralArmor {

struct Piece {
  int host = 0;
  ArmorPanel panel;  // vehicle space
};

// What can be seen of it: the outer skin, or cut away the walls of the cabins in `view`, whose
// normals point inward. `include_missing`: plates that were taken out, too.
struct Sight {
  bool cutaway = false;
  CutawayView view = CutawayView::ALL;
  bool include_missing = false;
};
std::vector<Piece> pieces(const DesignContext& context, const Sight& sight = {});

// The cabin's walls in host space, windows and the way to the turret cut. Remembered.
Shared<ArmorPanels> cabin_walls(const DesignContext& context, int host);

double thickness(const DesignContext& context, const Piece& piece);  // mm
// mm, the thinnest and the thickest of the structure and of `armor`; zero without any.
Vec2 limits(const DesignContext& context, const Array& armor);
inline Vec2 limits(const DesignContext& context) {
  return limits(context, context.design.array("armor"));
}

struct Figures {
  double mass = 0;    // kg of the shell
  double volume = 0;  // m³ of room inside, without what armour takes of it
};
Figures figures(const DesignContext& context, int host);  // none for a turret that is not there

}  // namespace tess::StructuralArmor
