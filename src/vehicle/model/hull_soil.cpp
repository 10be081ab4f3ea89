#include "vehicle/model/hull_soil.hpp"

#include "engine/core/run_facts.hpp"
#include "settings/graphics.hpp"

namespace tess {

void HullSoil::show(double amount, double wetness) {
  constexpr double LEAST = 0.025, STEP = 0.01;
  const Vec2 soil{amount, wetness};
  if (RunFacts::has("android") && Graphics::level(Graphics::TRACKS) < Graphics::MEDIUM) return;
  const Node3D& hull = model_.body().shell();
  if (soiled_.empty()) {
    if (amount < LEAST) return;
    soiled_.emplace_back(hull.child<MeshNode>("Hull armor"));
    for (const Handle<Node3D>& part : model_.add_on.nodes) {
      if (!part || part->parent() != &hull) continue;
      for (MeshNode* mesh : part->below<MeshNode>()) soiled_.emplace_back(mesh);
    }
  } else if (std::abs(soil.x - soil_.x) < STEP && std::abs(soil.y - soil_.y) < STEP) {
    return;
  }
  soil_ = soil;
  const double line = -0.3 * model_.body().design().dict("hull").real("height");
  for (const Handle<Drawable>& node : soiled_)
    if (node) node->set_input("soil", Vec3(soil, line));
}

}  // namespace tess
