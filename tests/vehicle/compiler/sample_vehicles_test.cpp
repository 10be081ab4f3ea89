// The vehicles that come with the game are fit for battle, and figures that a player
// would compare with real machines are believable.

#include <gtest/gtest.h>

#include "vehicle/compiler/burden.hpp"
#include "vehicle/compiler/bvm_performance.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

// Both ends of the range count as inside, and NaN fails because neither comparison holds for it.
void expect_between(double value, double low, double high, std::string_view what) {
  EXPECT_TRUE(value >= low && value <= high) << what << ": " << value;
}

// A sample that cannot be read gives a default Blueprint, so the tests that need its report ask
// for ready() before they follow the pointer.
Blueprint sample(int id) {
  const auto entry = Samples::read(id);
  return entry ? Compiler::compile(entry->design) : Blueprint();
}

TEST(SampleVehicles, AreFitForBattle) {
  int with_smoke = 0;
  for (const Samples::Sample& one : Samples::SAMPLES) {
    SCOPED_TRACE(one.stem);
    const Blueprint blueprint = sample(one.id);
    // ADD_FAILURE does not stop the test, so all messages for this vehicle are listed before the
    // ASSERT below can end the run.
    for (const std::string& error : blueprint.errors) ADD_FAILURE() << error;
    for (const Issue& warning : blueprint.warnings) ADD_FAILURE() << warning.text;
    for (const Issue& issue : Design::inspect(blueprint.design)) ADD_FAILURE() << issue.text;
    ASSERT_TRUE(blueprint.ready());
    EXPECT_LT(Design::burden(blueprint.design), 0.2) << "players add much to them";
    const Report& report = *blueprint.report;
    EXPECT_GE(report.usable_hatches, 2);
    EXPECT_GE(report.crew, 3);
    EXPECT_TRUE(report.driver_view);
    EXPECT_TRUE(std::ranges::any_of(report.roster, [](const CrewMember& person) {
      return person.has(Duty::RADIO_OPERATOR);
    })) << "nobody works the radio";
    expect_between(report.mass, 10e3, 58e3, "kg");
    expect_between(report.center.x, -0.015, 0.015, "m off balance");
    expect_between(report.power_weight, 8, 25, "kW/t");
    expect_between(report.estimated_kph, 35, 95, "km/h");
    expect_between(report.range_km, 150, 500, "km");
    expect_between(report.cooling, report.cooling_need, 10, "cooling");

    ASSERT_FALSE(report.weapons.empty());
    const WeaponProfile& main = report.weapons.begin()->second;
    // The difference is the whole arc if depression is stored as a negative angle: 20 up and -8
    // down make 28 degrees.
    expect_between(main.elevation - main.depression, 15, 60, "degrees up and down");
    expect_between(main.ready_reload, 3, 12, "seconds to reload");
    expect_between(main.elevate_rate, 10, 60, "degrees a second up");
    for (const auto& [turret, traverse] : report.traverses)
      expect_between(traverse.speed, 10, 60, "degrees a second round");

    bool smoke = false;
    for (const Dict& part : records(blueprint.design, "accessories")) {
      // One launcher is enough, and as smoke is a bool, a vehicle adds at most 1 to with_smoke
      // however many it carries.
      smoke |= part.is("type", Smoke::KIND);
      // It hangs where it was put, on the same face.
      const Vec3 at = Addons::pose(part, *Plate::frames(*blueprint.context), *blueprint.context).origin;
      // The pose is worked out afresh from the mount frames, so a stored position more than 2 cm
      // away from its surface shows up here.
      EXPECT_LT(distance(at, part.vec3("p")), 0.02) << part.text("type");
    }
    with_smoke += smoke;
  }
  EXPECT_GE(with_smoke, 4);
}

// The newest utility tank wears what the first shot of the offensive tank sets off.
TEST(SampleVehicles, WearReactiveArmour) {
  const Blueprint shooter = sample(-12), target = sample(-21);
  ASSERT_TRUE(shooter.ready() && target.ready());
  const auto& magazines = shooter.report->magazines;
  ASSERT_FALSE(magazines.empty() || magazines.begin()->second.empty());
  // The kind comes from the front entry of the first magazine, so both must exist, which the
  // ASSERT above secures.
  const RoundKind first = magazines.begin()->second.front().kind;
  int tiles = 0;
  for (const Dict& part : records(target.design, "armor")) {
    // Plain plates are passed over, and so are tiles on a turret, whose turret_id is not 0. What
    // remains are the tiles on the hull.
    if (!part.has("era") || part.whole("turret_id")) continue;
    EXPECT_GT(ERA::reduction(int(part.whole("era")), first, 100, 1), 0);
    ++tiles;
  }
  // Without this count the test would pass on a vehicle that has no tiles at all.
  EXPECT_GE(tiles, 8);
}

TEST(SampleVehicles, IncludeTheReference) {
  // The second vehicle must not match, which shows that the comparison can tell designs apart and
  // does not accept everything.
  EXPECT_TRUE(BvmPerformance::matches(*sample(-21).context))
      << "The vehicle has changed: run make_vehicles references in the source folder.";
  EXPECT_FALSE(BvmPerformance::matches(*sample(-18).context));
}

}  // namespace
}  // namespace tess
