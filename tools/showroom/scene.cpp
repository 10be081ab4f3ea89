#include "showroom/scene.hpp"

#include "shapes/geometry.hpp"

namespace tess {

namespace {

// The vehicle along the axes of `turn`, but for antennas: they may run out of a picture.
Box extent(const VehicleModel& vehicle, const Basis& turn) {
  Box extent;
  for (const Drawable* node : vehicle.body().below<Drawable>()) {
    const Box box = node->bounds();
    if (box.empty() || node->name() == "Flexible aerial" || node->name() == "Contact shadow") continue;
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
  const Box seen = extent(show_vehicle(root, blueprint), turn);
  const Vec3 size = seen.size();
  auto& camera = root.add<Camera>("Camera");
  camera.lens.parallel = true;
  camera.lens.height = std::max(size.y, size.x / how.aspect) * how.margin;
  camera.lens.far = size.z + 60;
  camera.set_pose({turn, turn * (seen.center() + Vec3(0, 0, size.z / 2 + 3))});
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
