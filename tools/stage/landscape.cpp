// The open field, from the places that matter: the driver's eye, the sky, a sight.

#include "engine/render/camera.hpp"
#include "engine/render/shapes.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "world/field_landscape.hpp"
#include "world/proving_field.hpp"

namespace tess {

namespace {

struct View {
  const char* name;
  Vec2 from;
  double height;  // m above the ground
  Vec3 to;
  double fov;
};
// The first entry is the default. `from` is x and z, with the height counted from the ground
// there, whereas `to` is a fixed point in the world; moving a view uphill therefore raises the eye
// but not its target.
constexpr View VIEWS[] = {
    {"start", {-8.8, 88}, 2.4, {-4, 1, -40}, 62}, {"lane", {0, 40}, 2.2, {2, 1.5, -60}, 62},
    {"meadow", {-58, 40}, 1.9, {10, 1, -30}, 62}, {"woods", {62, -70}, 2.2, {-20, 3, -120}, 62},
    {"above", {-90, 130}, 70, {0, 0, -20}, 62},   {"map", {0, -20}, 260, {0, 0, -21}, 55},
    {"sight", {0, 40}, 2.4, {36, 2, -115}, 6},    {"hills", {0, 20}, 12, {300, 30, -500}, 62},
    {"tree", {-30, 66}, 1.8, {-40, 4, 48}, 62},   {"edge", {100, 60}, 2.4, {150, 2, 20}, 62},
    {"sky", {0, 40}, 2.2, {-40, 45, -60}, 62},    {"farm", {-40, -130}, 3, {-84, 22, -290}, 14},
};

class Meadows : public Landscape {
 public:
  Meadows() { set_name("Field"); }

 private:
  // Painting the world, lighting it and making the ground wait until the node is entered, so the
  // constructor only names it.
  void entered() override {
    Geometry::paint_world(*this, false);
    light_field(*this);
    make_field();
    build_range_surroundings();
  }
};

const Page LANDSCAPE{"landscape",
                     "the open field; --subject start, lane, meadow, woods, "
                     "above, map, sight, hills, tree, edge, sky, farm",
                     [](Stage& stage) {
                       Graphics::apply(SceneView::main());
                       auto& field = stage.add<Meadows>("Field");
                       // A subject that matches no name keeps this view.
                       const View* view = &VIEWS[0];
                       for (auto& known : VIEWS)
                         if (wish.subject == known.name) view = &known;
                       auto& camera = field.add<Camera>("Camera");
                       // Over ground 0.5 m high, "start" puts the eye at 2.9 m.
                       const Vec3 from(view->from.x, ProvingField::height_at(view->from) + view->height,
                                       view->from.y);
                       camera.set_pose({facing(view->to - from), from});
                       camera.lens.fov = view->fov;
                     }};

const Page PLANTS{
    "plants", "every plant, from near and as it looks from afar", [](Stage& stage) {
      Graphics::apply(SceneView::main());
      auto& root = stage.add<Node3D>("Plants");
      Geometry::paint_world(root, false);
      light_field(root);
      root.add<MeshNode>("Ground",
                         Mesh::make(Shapes::plane({400, 400}), Geometry::material(hex_color("74745a"))));
      auto put = [&](const std::string& path, const Vec3& where) -> MeshNode& {
        MeshNode& plant = root.add<MeshNode>(path, Plants::mesh(path));
        plant.set_position(where);
        return plant;
      };
      for (int i = 0; i < 3; ++i) {
        // Near trees stand at x -27, -5 and 17, each with its distant form 10 to the right, so
        // that a pair can be compared side by side.
        put(Plants::TREES[i], {i * 22 - 27, 0, 0});
        put(Plants::DISTANT_TREES[i], {i * 22 - 17, 0, 0}).shadow = Casting::OFF;
      }
      // The same plant three times, 3 apart and 9 nearer to the default camera than the trees.
      for (int i = 0; i < 3; ++i) put(Plants::UNDERGROWTH[3], {i * 3 - 3.0, 0, 9});
      auto& camera = root.add<Camera>("Camera");
      // Here `--from` is the way the camera looks, not the side it stands on.
      camera.set_pose({facing(wish.from.value_or(Vec3(-0.3, -0.02, -1))), Vec3(0, 4.2, 0)});
      // Replaces the position just set: the eye moves 38 back along its line of sight, so the
      // point 4.2 above the origin stays in the middle. Looking along (0, 0, -1) puts it at (0,
      // 4.2, 38).
      camera.set_position(Vec3(0, 4.2, 0) - normalized(wish.from.value_or(Vec3(-0.3, -0.02, -1))) * 38.0);
    }};

}  // namespace

}  // namespace tess
