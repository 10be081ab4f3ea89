/*
 * Checks the driving courses twice: first each one alone, by the pose it returns and a ray cast
 * down on its ground, then one of them on the whole range with a vehicle standing on it. The
 * second test goes through the range's own calls and reads the lines and labels a player would
 * see.
 */
#include "range/driving_course.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/ui/controls/label.hpp"
#include "range/physics_probe.hpp"
#include "range/visit.hpp"

namespace tess {
namespace {

TEST(DrivingCourse, EveryOneCarriesAVehicleAndNamesItsGround) {
  SceneTree tree;
  const Vec3 origin(54, 32, 64);
  for (const DrivingCourse::Case& course : DrivingCourse::CASES) {
    auto& holder = tree.top().add<Node3D>();
    const Transform start = DrivingCourse::build(holder, course, origin);
    // The height of the unit up axis is the cosine of the lean, so its arc cosine gives back the
    // tilt in degrees.
    EXPECT_NEAR(degrees(std::acos(start.basis[1].y)), course.tilt, 1e-6) << course.key;
    EXPECT_GE(start.direction(FORWARD).y, -1e-9) << course.key << " leads up";
    // From 1 above the origin to 1 below it, so the surface has to lie where build() was asked to
    // put it.
    const Ray down{.from = origin + UP, .to = origin - UP};
    RayHit hit;
    ASSERT_TRUE(World::current().cast(down, hit)) << course.key;
    EXPECT_NEAR(hit.point.y, origin.y, 1e-3) << course.key;
    EXPECT_EQ(Ground::classify(*hit.body, hit.point, hit.normal), course.ground) << course.key;
    // The next course is built at the same origin, so this one has to go first or the ray could
    // meet it instead.
    holder.free();
  }
}

TEST(DrivingCourse, IsDrivenOnTheRangeWithTheForcesInView) {
  Visit visit;
  visit.run(0.5);
  const auto slope = std::ranges::find(DrivingCourse::CASES, "slope15", &DrivingCourse::Case::key);
  // The range chooses by position in CASES, so the key is turned into an index.
  visit.range->choose_driving_course(int(slope - DrivingCourse::CASES.begin()));
  EXPECT_EQ(visit.last_line, "15° 坡道");
  visit.run(1);
  const Vehicle& vehicle = *visit.range->driven();
  const Vec3 parked = vehicle.world_position();
  EXPECT_NEAR(vehicle.world().basis[1].y, std::cos(radians(15)), 0.01);
  // Four seconds without any input: on 15° the vehicle may creep less than 0.1.
  visit.run(4);
  EXPECT_LT(distance(vehicle.world_position(), parked), 0.1) << "it stands";

  visit.range->toggle_driving_probe();
  visit.run(0.3);
  std::string table;
  for (const Label* label : visit.range->first<PhysicsProbe>()->below<Label>()) table += label->text();
  EXPECT_NE(table.find("ASPHALT"), std::string::npos) << table;
  EXPECT_NE(table.find("静止保持"), std::string::npos) << table;
  visit.range->toggle_driving_probe();
  visit.run(0.3);
}

}  // namespace
}  // namespace tess
