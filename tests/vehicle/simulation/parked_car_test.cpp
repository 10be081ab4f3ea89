/*
 * Drives a tank 20 m ahead with and without a car in its way and compares the times: the car may
 * cost it 3.5 s at most.
 */
#include "ground/surfaces.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

double seconds_for_twenty_metres(bool past_a_car) {
  Field field;
  Vehicle& tank = field.place(sample("offensive_tank"));
  if (past_a_car) {
    StaticBody& car = field.tree.add<StaticBody>("Car");
    car.set_layer(Layers::prop(1.5));
    // It stands on the floor from z = -9.8 to -14.2, well within the distance driven.
    car.add_shape(Shape::box({1.8, 1.5, 4.4}), at({0, 0.75, -12}));
  }
  field.run(1);
  tank.set_engine(true, true);
  tank.controls = {0, 1};
  double seconds = 0;
  for (; seconds < 20 && tank.position().z > -20; seconds += 0.1) field.run(0.1);
  return seconds;
}

TEST(ParkedCar, HoldsNoTankForLong) {
  EXPECT_LT(seconds_for_twenty_metres(true), seconds_for_twenty_metres(false) + 3.5);
}

}  // namespace
}  // namespace tess
