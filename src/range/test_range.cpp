#include "range/test_range.hpp"

#include "engine/core/random.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

namespace {

constexpr Vec3 START{0, 0, 40}, SAMPLE_PLACE{23, 0.033, -28};
constexpr double SAMPLE_YAW = 0.34 * PI;

}  // namespace

void TestRange::spawn() {
  if (fleet.driver_id >= 0) return fleet.rebuild(fleet.driver_id, false);
  const Dict& design = blueprint->context->design;
  const std::string name = design.dict("warehouse").text("name");
  const Samples::Entry own{.id = -1,
                           .name = name.empty() ? "当前试车车辆" : name,
                           .design = design,
                           .summary = Compiler::summary(design)};
  if (on_battle_map()) {
    const Transform start = battlefield().spawn_pose(map_side, 0);
    return fleet.drive(
        fleet.enroll(own, blueprint, Fleet::Role::DRIVER, start.origin, radians(angles_of(start.basis).yaw)));
  }
  const int id = fleet.enroll(own, blueprint, Fleet::Role::DRIVER, START, 0);
  if (const auto sample = Samples::random_entry()) {
    auto built = std::make_shared<Blueprint>(Compiler::compile(sample->design));
    if (built->errors.empty())
      fleet.enroll(*sample, std::move(built), Fleet::Role::ARMOR, SAMPLE_PLACE, SAMPLE_YAW);
  }
  fleet.drive(id);
}

}  // namespace tess
