// What a vehicle runs into, and who is hurt by it.

#include "ground/surfaces.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

TEST(Crash, HurtsAtAHouseAndNotAtAFence) {
  struct Row {
    const char* what;
    std::uint32_t layer;
    double speed;  // m/s
    double least, most;
  };
  // The obstacle has the same shape and place in all rows, so the layer and the speed alone decide
  // who is hurt. 14 m/s is about 50 km/h.
  for (const Row& row : {Row{"a house at 50 km/h", Layers::SUPPORT, 14, 20, 86},
                         Row{"a house at 15 km/h", Layers::SUPPORT, 4, 0, 0},
                         Row{"a fence at 50 km/h", Layers::prop(1.2), 14, 0, 0}}) {
    Field field;
    StaticBody& wall = field.tree.add<StaticBody>("Wall");
    wall.add_shape(Shape::box({30, 6, 4}), at({0, 2, -10}));
    wall.set_layer(row.layer);
    Vehicle& tank = field.place(sample("offensive_tank"));
    tank.set_linear_velocity(FORWARD * row.speed);
    field.run(2);
    double hurt = 0;
    // Adds up the health lost by the whole crew, from 100 for each member.
    for (const auto& [seat, health] : tank.condition.crew) hurt += 100 - health;
    EXPECT_GE(hurt, row.least) << row.what;
    EXPECT_LE(hurt, row.most) << row.what;
    // The box is 4 deep around z = -10, so its near face is at -8. The vehicle must not get its
    // centre past that, not even at the fence.
    EXPECT_GT(tank.position().z, -8) << row.what;
  }
}

TEST(Crash, NobodyLeansOnTheEndOfAMap) {
  Field field;
  StaticBody& border = field.tree.add<StaticBody>("Border");
  border.set_layer(Layers::BORDER);
  border.set_mask(Layers::VEHICLE);
  // A flat field of 2 by 2 points set upright: its own up axis points back towards the vehicles,
  // and it spans 200 across and 40 in height at z = -10.
  border.add_shape(Shape::field({.origin = {-100, -10},
                                 .spacing = {200, 40},
                                 .columns = 2,
                                 .rows = 2,
                                 .heights = std::vector<float>(4)}),
                   {Basis(cross(-FORWARD, UP), -FORWARD, UP), {0, 0, -10}});
  for (const char* stem : {"offensive_tank", "security_tank_b"}) {
    Vehicle& tank = field.place(sample(stem));
    tank.set_yaw(-40);
    tank.set_engine(true, true);
    tank.controls = {0, 1};
    field.run(0.5);
    // Throws the vehicle at the border along its own nose, 40 degrees off the straight way.
    tank.set_linear_velocity(-tank.world().basis[2] * 12.0);
    double upright = 1;
    for (int i = 0; i < 40; ++i) {
      field.run(0.1);
      // Keeps the worst moment of the four seconds; 0.99 allows a tilt of about 8 degrees.
      upright = std::min(upright, tank.world().basis[1].y);
    }
    EXPECT_GT(upright, 0.99) << stem;
    EXPECT_GT(tank.position().x, 10) << stem << " slides along it";
    // Clears the place for the next vehicle.
    tank.free();
  }
}

}  // namespace
}  // namespace tess
