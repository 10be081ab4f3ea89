#pragma once

// Draws a hit inside the vehicle that it struck, through its armour: the round's way, the
// layers that it met, fragments, what was struck. Hang it below the vehicle.
//
//   auto& view = vehicle.add<DamageView>("Hit", vehicle);
//   view.show(DamageView::captured(vehicle, result));

#include <set>

#include "engine/render/drawable.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class DamageView : public Node3D {
 public:
  explicit DamageView(Vehicle& vehicle);

  bool show_parts = true;  // boxes of all that can break, in the colour of its health

  void show(const CombatResult& captured);
  void refresh();  // the parts, as they are now

  // The same with every place and direction in the vehicle's space, so that it stays right
  // when the vehicle drives on.
  static CombatResult captured(const Vehicle& vehicle, const CombatResult& result);
  static std::string legend(const CombatResult& result);          // of the lines' colours
  static std::string effect_caption(const CombatResult& result);  // what the round set off; may be empty

 private:
  void draw_path(MeshSurface& lines, const Impact& impact) const;
  void draw_effects(MeshSurface& lines, const Impact& impact) const;
  void show_lines(MeshNode& node, MeshSurface lines) const;

  Vehicle& vehicle_;
  MeshNode &hit_, &parts_;
  const MaterialRef look_;
  std::set<PartKey> struck_;
};

}  // namespace tess
