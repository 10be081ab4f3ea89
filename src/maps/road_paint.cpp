/*
 * Draws a set of rectangles as copies of one flat sheet, in a single batch, with the paint shared
 * between lines of the same tint.
 */
#include "maps/road_paint.hpp"

#include <map>

#include "engine/render/instance_set.hpp"
#include "engine/render/shapes.hpp"

namespace tess {

namespace {

constexpr double MARGIN = 0.4;  // m around a line for its soft edges; the effect takes it off again

// Whoever changes the returned material changes it for each batch of that tint.
MaterialRef paint(const Color& tint) {
  static std::map<std::string, MaterialRef> known;
  MaterialRef& made = known[tint.hex()];
  if (!made) {
    made = Material::make(Effect::named("maps/road_paint"));
    made->mixing = Material::Mixing::ALPHA;
    made->priority = -8;  // below prints of tracks
    made->set("tint", tint);
    made->set("margin", MARGIN);
  }
  return made;
}

}  // namespace

BatchNode& paint_lines(Node& parent, std::string_view name, std::span<const Rect> lines, double height,
                       const Color& tint) {
  static const MeshRef sheet = Mesh::make(Shapes::plane(Vec2(1.0)));
  const InstanceSetRef instances = InstanceSet::make(sheet);
  instances->resize(int(lines.size()));
  for (int i = 0; i < instances->size(); ++i) {
    const Rect area = lines[i].grown(MARGIN);
    instances->set_pose(
        i, at({area.center().x, height, area.center().y}) * scaled({area.size().x, 1, area.size().y}));
  }
  BatchNode& batch = parent.add<BatchNode>(name, instances, paint(tint));
  batch.shadow = Casting::OFF;
  return batch;
}

}  // namespace tess
