// The open field, from the places that matter: the driver's eye, the sky, a sight.

#include "engine/render/camera.hpp"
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
constexpr View VIEWS[] = {
    {"start", {-8.8, 88}, 2.4, {-4, 1, -40}, 62}, {"lane", {0, 40}, 2.2, {2, 1.5, -60}, 62},
    {"meadow", {-58, 40}, 1.9, {10, 1, -30}, 62}, {"woods", {62, -70}, 2.2, {-20, 3, -120}, 62},
    {"above", {-90, 130}, 70, {0, 0, -20}, 62},   {"map", {0, -20}, 260, {0, 0, -21}, 55},
    {"sight", {0, 40}, 2.4, {36, 2, -115}, 6},    {"hills", {0, 20}, 12, {300, 30, -500}, 62},
    {"tree", {-30, 66}, 1.8, {-40, 4, 48}, 62},
};

class Meadows : public Landscape {
 public:
  Meadows() { set_name("Field"); }

 private:
  void entered() override {
    Geometry::paint_world(*this, false);
    light_field(*this);
    make_field();
    build_range_surroundings();
  }
};

const Page LANDSCAPE{
    "landscape", "the open field; --subject start, lane, meadow, woods, above, map, sight, hills, tree",
    [](Stage& stage) {
      Graphics::apply(SceneView::main());
      auto& field = stage.add<Meadows>("Field");
      const View* view = &VIEWS[0];
      for (auto& known : VIEWS)
        if (wish.subject == known.name) view = &known;
      auto& camera = field.add<Camera>("Camera");
      const Vec3 from(view->from.x, ProvingField::height_at(view->from) + view->height, view->from.y);
      camera.set_pose({facing(view->to - from), from});
      camera.lens.fov = view->fov;
    }};

}  // namespace

}  // namespace tess
