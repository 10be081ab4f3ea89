// Sample vehicles on a flat floor: they stand, drive, stop and turn.

#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

TEST(Vehicle, DrivesAsItsReportSaysAndStops) {
  for (const std::string_view stem : {"offensive_tank", "security_tank_a", "utility_assault_tank_bvm"}) {
    SCOPED_TRACE(stem);
    Field field;
    Vehicle& vehicle = field.place(sample(stem));
    field.run(3);
    const Vec3 start = vehicle.position();
    EXPECT_TRUE(vehicle.is_parked());

    ASSERT_TRUE(vehicle.set_engine(true));
    vehicle.controls = {0, 1};
    field.run(60);
    EXPECT_NEAR(vehicle.speed_kph, vehicle.report.estimated_kph, vehicle.report.estimated_kph * 0.1);
    const Vec3 way = vehicle.position() - start;
    EXPECT_LT(way.z, -300);
    EXPECT_LT(std::abs(way.x), -way.z / 20);  // nearly straight: no vehicle is quite balanced

    vehicle.controls = {0, 0};
    vehicle.braking = true;
    field.run(10);
    EXPECT_TRUE(vehicle.is_parked());
  }
}

}  // namespace
}  // namespace tess
