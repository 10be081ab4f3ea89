#pragma once

// What is drawn of a map however far away one stands, as something that one can touch.

#include "engine/physics/body.hpp"
#include "engine/render/drawable.hpp"
#include "world/battlefield.hpp"

namespace tess {

inline constexpr std::uint32_t DRAWN = 1 << 20;  // a layer that nothing else is on

// Without the bare ground. `counts` is asked for each surface's material.
template <class F>
void make_solid(Battlefield& map, F&& counts) {
  StaticBody& body = map.add<StaticBody>("Drawn");
  body.set_layer(DRAWN);
  for (const Drawable* part : map.below<Drawable>()) {
    if (part->range.end > 0 || !part->shown_mesh() || !part->visible_in_tree()) continue;
    if (std::ranges::any_of(map.soil, [&](auto& ground) { return ground.get() == part->parent(); })) continue;
    std::vector<Transform> poses{part->world()};
    if (const auto* batch = dynamic_cast<const BatchNode*>(part)) {
      poses.clear();
      for (int i = 0; i < batch->instances->size(); ++i)
        poses.push_back(part->world() * batch->instances->pose(i));
    }
    std::vector<Vec3> corners;
    for (int i = 0; i < part->shown_mesh()->size(); ++i) {
      if (!counts(part->active_material(i))) continue;
      const MeshSurface& surface = part->shown_mesh()->surface(i);
      for (const Transform& pose : poses)
        for (std::size_t corner = 0; corner < surface.corner_count(); ++corner)
          corners.push_back(pose * surface.positions[surface.corner(corner)]);
    }
    if (!corners.empty()) body.add_shape(Shape::mesh(corners));
  }
}

}  // namespace tess
