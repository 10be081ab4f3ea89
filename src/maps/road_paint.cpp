#include "maps/road_paint.hpp"

#include "engine/render/shapes.hpp"

namespace tess {

constexpr double MARGIN = 0.4;  // m around a line for its soft edges; the effect takes it off again

MeshNode& paint_line(Node& parent, std::string_view name, const Vec2& size, const Vec3& at) {
  static const MeshRef sheet = Mesh::make(Shapes::plane(Vec2(1.0)));
  static const MaterialRef paint = [] {
    const MaterialRef made = Material::make(Effect::named("maps/road_paint"));
    made->mixing = Material::Mixing::ALPHA;
    made->priority = -8;  // below prints of tracks
    made->set("tint", rgb(0xb3a683));
    made->set("margin", MARGIN);
    return made;
  }();
  MeshNode& line = parent.add<MeshNode>(name, sheet, paint);
  line.set_position(at);
  line.set_scale({size.x + 2 * MARGIN, 1, size.y + 2 * MARGIN});
  line.shadow = Casting::OFF;
  return line;
}

}  // namespace tess
