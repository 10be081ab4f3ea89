/*
 * Follows one lamp through daylight, darkness before a wall, darkness in the open and loss of
 * power.
 */
#include "combat/headlights.hpp"
#include "vehicle/body/vehicle_body.hpp"

#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

TEST(Headlights, ShineInTheDarkWithPowerAndNotThroughWalls) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank"));
  StaticBody& house = field.tree.add<StaticBody>("House");
  // The wall stands 15 ahead of the vehicle, so the beam has to end far short of its range in the
  // open.
  house.add_shape(Shape::box({40, 8, 1}), at({0, 4, -15}));
  vehicle.plant.set_engine(true, true);
  bool dark = false;
  // Takes dark by reference, so setting it further down switches the night on for lights already
  // made.
  Headlights& lights = vehicle.body.shell().add<Headlights>({}, vehicle, [&] { return dark; });
  const LampNode& beam = *lights.find<LampNode>("Beam");
  field.run(0.1);
  EXPECT_FALSE(beam.visible_in_tree());

  dark = true;
  field.run(2);
  EXPECT_TRUE(beam.visible_in_tree());
  EXPECT_LT(beam.range, 25);
  const double on_the_wall = beam.energy;
  house.free();
  field.run(2);
  EXPECT_GT(beam.range, 55);
  EXPECT_GT(beam.energy, 2 * on_the_wall) << "a wall close by would be nothing but white";

  // The engine and the reserve both have to go, as either could feed the lamp.
  vehicle.plant.set_engine(false, true);
  vehicle.electrics.reserve = 0;
  field.run(0.1);
  EXPECT_FALSE(beam.visible_in_tree());
}

}  // namespace
}  // namespace tess
