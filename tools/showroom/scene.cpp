#include "showroom/scene.hpp"

#include "shapes/geometry.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// The vehicle along the axes of `turn`, but for antennas: they may run out of a picture.
Box extent(const VehicleModel& vehicle, const Basis& turn) {
  Box extent;
  for (const Drawable* node : vehicle.body().below<Drawable>()) {
    const Box box = node->bounds();
    // Links of tracks are hardly farther out than wheels, and their batch's box is roomy.
    if (box.empty() || node->marks().flag(ArtMarks::UNFRAMED) || dynamic_cast<const BatchNode*>(node))
      continue;
    for (const Vec3& corner : box.corners()) extent.add(node->world() * corner * turn);
  }
  return extent;
}

}  // namespace

void exhibit(Node& root, const Blueprint& blueprint, const Exhibit& how) {
  const auto world = Geometry::paint_world(root, true);
  world.surroundings.environment->ambient_energy = 0.6;
  world.sun.set_angles({-48, 172, 0});  // lights what the camera sees
  world.sun.energy = 1.05;
  Geometry::box(root, "Floor", {120, 0.2, 120}, {0, -0.1, 0}, Geometry::material(hex_color("4b4f4f")));
  const Basis turn = facing(-how.from);
  const Box seen = extent(show_vehicle(root, blueprint, how.look), turn);
  const Vec3 size = seen.size();
  auto& camera = root.add<Camera>("Camera");
  camera.lens.parallel = true;
  camera.lens.height = std::max(size.y, size.x / how.aspect) * how.margin;
  camera.lens.far = size.z + 120;
  camera.set_pose({turn, turn * (seen.center() + Vec3(0, 0, size.z / 2 + 40))});  // never below the floor
}

void portray(Node& root, const Blueprint& blueprint, double aspect) {
  constexpr double AWAY = 17, EYE = 2.9, MARGIN = 1.1;  // m, but MARGIN
  const double side = radians(34);                      // off its nose
  const auto world = Geometry::paint_world(root, true);
  if (auto* fill = root.first<LampNode>()) fill->free();
  Environment& air = *world.surroundings.environment;
  air.background = hex_color("2c3338");
  air.ambient_energy = 0.42;
  air.fog = true;
  air.fog_color = air.background;
  air.fog_density = 0.022;
  world.sun.set_angles({-40, 180 - degrees(side) - 24, 0});  // on its side and its front
  world.sun.energy = 1.4;
  auto& rim = root.add<SunNode>("Rim light");
  rim.set_angles({-24, -degrees(side) - 20, 0});
  rim.color = hex_color("c3d6ea");
  rim.energy = 0.6;
  Geometry::box(root, "Floor", {300, 0.2, 300}, {0, -0.1, 0}, Geometry::material(hex_color("5c6468")));

  const VehicleModel& vehicle = show_vehicle(root, blueprint);
  const Vec3 eye{AWAY * std::sin(side), EYE, -AWAY * std::cos(side)};
  Basis turn = facing(Vec3(0, 1, 0) - eye);
  Rect seen;
  for (int pass = 0; pass < 2; ++pass) {  // first where its middle is, then how large it looks
    seen = {};
    for (const Drawable* node : vehicle.body().below<Drawable>()) {
      const Box box = node->bounds();
      // Aerials may run out of the picture, and links of tracks are hardly farther out than wheels.
      if (box.empty() || node->marks().flag(ArtMarks::UNFRAMED) || dynamic_cast<const BatchNode*>(node))
        continue;
      for (const Vec3& corner : box.corners()) {
        const Vec3 at = (node->world() * corner - eye) * turn;
        seen.add(Vec2(at) / -at.z);
      }
    }
    if (pass == 0) turn = facing(turn * Vec3(seen.center(), -1));
  }
  auto& camera = root.add<Camera>("Camera");
  camera.lens.fov = degrees(2 * std::atan(std::max(seen.size().y, seen.size().x / aspect) / 2 * MARGIN));
  camera.set_pose({turn, eye});
}

void draw_sheet(Node& root, const Blueprint& blueprint, VehicleLook look) {
  constexpr double HIGH = 14.4;  // m, at 16:9 enough for all
  const auto turned = [](double tilt, double yaw, double roll = 0) {
    return rotation(BACK, radians(roll)) * rotation(RIGHT, radians(tilt)) * rotation(UP, radians(yaw));
  };
  struct View {
    Basis turn;
    Vec2 at;  // m on the sheet
  };
  const std::array views{View{turned(24, 145), {-8.6, 3.4}}, View{turned(28, -35), {-8.6, -3.4}},
                         View{turned(0, 90), {2.1, 3.8}},    View{turned(90, 0, 90), {2.1, -3.4}},
                         View{turned(0, 180), {10.6, 3.8}},  View{turned(0, 0), {10.6, -3.4}}};
  const auto world = Geometry::paint_world(root, true);
  world.surroundings.environment->background = hex_color("8b9496");
  world.surroundings.environment->ambient_energy = 0.7;
  world.sun.set_angles({-40, 30, 0});
  world.sun.energy = 1.1;
  for (const View& view : views) {
    VehicleModel& model = show_vehicle(root, blueprint, look);
    VehicleBody& vehicle = model.body();
    vehicle.set_pose({view.turn, {}});
    vehicle.set_position(Vec3(view.at, 0) - extent(model, Basis(1.0)).center());
  }
  auto& camera = root.add<Camera>("Camera");
  camera.lens.parallel = true;
  camera.lens.height = HIGH;
  camera.lens.far = 60;
  camera.set_position({0, 0, 20});
}

}  // namespace tess
