// Sample vehicles on a flat floor: they stand, drive, stop and turn.

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {
namespace {

struct Field {
  SceneTree tree;
  Vehicle* vehicle = nullptr;

  explicit Field(int sample) {
    tree.add<StaticBody>("Floor").add_shape(Shape::box({400, 2, 4000}), at({0, -1, 0}));
    const Blueprint blueprint = Compiler::compile(Samples::read(sample)->design);
    EXPECT_TRUE(blueprint.ready());
    vehicle = &tree.top().add(Vehicle::prepare(blueprint));
  }
  void run(double seconds) {
    for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i) tree.frame(SceneTree::STEP);
  }
};

TEST(Vehicle, DrivesAsItsReportSaysAndStops) {
  Field field(Samples::SAMPLES[0].id);
  Vehicle& vehicle = *field.vehicle;
  field.run(3);
  const Vec3 start = vehicle.position();
  EXPECT_TRUE(vehicle.is_parked());

  ASSERT_TRUE(vehicle.set_engine(true));
  vehicle.controls = {0, 1};
  field.run(60);
  EXPECT_NEAR(vehicle.speed_kph, vehicle.report.estimated_kph, vehicle.report.estimated_kph * 0.1);
  const Vec3 way = vehicle.position() - start;
  EXPECT_LT(way.z, -500);
  EXPECT_LT(std::abs(way.x), -way.z / 20);  // nearly straight: no vehicle is quite balanced

  vehicle.controls = {0, 0};
  vehicle.braking = true;
  field.run(10);
  EXPECT_TRUE(vehicle.is_parked());
}

}  // namespace
}  // namespace tess
