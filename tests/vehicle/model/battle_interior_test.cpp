/*
 * Covers which modules are left out of sight inside closed armour, and the plain models drawn for
 * power and drive parts. The plan yields one number per module in the order of the design's list,
 * 1 for hidden. The models are built into a throwaway parent and told by the names of its
 * children.
 */
#include "vehicle/modules/battle_interior.hpp"

#include <gtest/gtest.h>

#include "engine/scene/node3d.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/model/inside/battle_interior_art.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {
namespace {

using Plan = std::vector<std::uint8_t>;

TEST(BattleInterior, HidesWhatClosedArmourCovers) {
  Dict design = armed_hull(1);
  EXPECT_TRUE(BattleInterior::plan(design)->empty());

  // The driver's head reaches 55 mm above the roof, then 1 mm more.
  const double top = Anatomy::neutral(0).bounds.high.y, roof = WeaponLayout::roof(design);
  const auto seat = [&](double y) { return Design::module_at(ModuleKind::DRIVER, {0, y, 0}); };
  Array modules{seat(roof + 0.055 - top), seat(roof + 0.056 - top),
                Design::module_at(ModuleKind::FUEL, {0, 5, 0}),
                with(Design::module_at(ModuleKind::ROUND, {0, 0, 0}, "turret"), {{"turret_id", 1.0}}),
                with(Design::module_at(ModuleKind::GEARBOX, {0, 0, 0}), {{"turret_id", 77.0}})};
  design.set("modules", modules);
  // Only the second driver shows. The fuel at height 5 is still hidden, so that limit is not
  // applied to it.
  EXPECT_EQ(*BattleInterior::plan(design), (Plan{1, 0, 1, 1, 1}));
  Armor::set_present(design.dict("hull"), 2, false);
  // Taking away one hull plate uncovers all that belongs to the hull. The round in the turret
  // stays hidden, while the gearbox follows the hull in spite of its turret_id.
  EXPECT_EQ(*BattleInterior::plan(design), (Plan{0, 0, 0, 1, 0}));
}

TEST(BattleInterior, BuildsPlainModelsWithinTheirModules) {
  // The names are joined in the order of the children, so one comparison checks which parts there
  // are, their number and their order.
  const auto parts = [](auto build, const Dict& part) {
    Node3D parent;
    build(parent, part, Vec3(0.6, 0.5, 0.8));
    std::string names;
    for (const Node* child : parent.children()) names += child->name() + "; ";
    return names;
  };
  const auto power = [&](const Dict& part) { return parts(BattleInteriorArt::power, part); };
  const auto actuator = [&](const Dict& part) { return parts(BattleInteriorArt::actuator, part); };
  EXPECT_EQ(power({{"type", "engine"}, {"engine_family", "turbine_heavy"}}),
            "Turbine housing; Turbine base; ");
  // A module that is no power part adds nothing to the parent.
  EXPECT_EQ(power({{"type", "driver"}}), "");
  // The drive type is the same in all three, so the third part, or its absence, follows from the
  // module's type.
  EXPECT_EQ(actuator({{"type", "traverse_unit"}, {"drive_type", 0}}),
            "Drive housing; Drive spindle; Manual handwheel; ");
  EXPECT_EQ(actuator({{"type", "electric_traverse_unit"}, {"drive_type", 0}}),
            "Drive housing; Drive spindle; Motor terminal cover; ");
  EXPECT_EQ(actuator({{"type", "azimuth_stabilizer"}, {"drive_type", 0}}), "Drive housing; Drive spindle; ");
}

}  // namespace
}  // namespace tess
