/*
 * Hands the meshes right below the hull's node, and add-ons that hang there, one input: soil,
 * wetness and a height at −0.3 of the hull's. Calls that change too little end before any mesh is
 * touched.
 */
#include "vehicle/model/hull_soil.hpp"

#include "engine/core/run_facts.hpp"
#include "settings/graphics.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/resting_art.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

void HullSoil::show(double amount, double wetness) {
  constexpr double LEAST = 0.025, STEP = 0.01;
  const Vec2 soil{amount, wetness};
  if (RunFacts::has("android") && Graphics::level(Graphics::TRACKS) < Graphics::MEDIUM) return;
  if (soil_ == Vec2(0.0) && amount < LEAST) return;
  // Measured against what was last shown, so slow growth adds up: from 0.10 at steady wetness,
  // 0.104 and 0.108 are dropped, 0.111 passes.
  if (std::abs(soil.x - soil_.x) < STEP && std::abs(soil.y - soil_.y) < STEP) return;
  soil_ = soil;
  const Node3D& hull = model_.body().shell();
  const double line = -0.3 * model_.body().design().dict("hull").real("height");
  const auto cover = [&](Drawable& node) { node.set_input("soil", Vec3(soil, line)); };
  for (Node* part : hull.children()) {
    auto* shell = dynamic_cast<MeshNode*>(part);
    if (shell && (shell->marks().flag(ArtMarks::SKIN) || shell->name().starts_with(RestingArt::NAME)))
      cover(*shell);
  }
  for (const Handle<Node3D>& part : model_.add_on.nodes) {
    if (!part || part->parent() != &hull) continue;
    for (MeshNode* mesh : part->below<MeshNode>()) cover(*mesh);
  }
}

}  // namespace tess
