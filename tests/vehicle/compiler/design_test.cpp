/*
 * Checks that blank designs share no data with one another, and that weapon settings are stored
 * only where they differ from the defaults.
 */
#include "vehicle/compiler/design.hpp"

#include <gtest/gtest.h>

#include <array>

#include "engine/core/json.hpp"

namespace tess {
namespace {

TEST(Design, StartsAfreshEveryTime) {
  const Dict one = Design::blank(), two = Design::blank();
  // Edits at several depths, since a list or Dict shared between two blanks would show up in the
  // other one.
  one.dict("hull").set("length", 7.0);
  one.array("wheels").array(0).push(Dict());
  one.array("tracks").set(0, true);
  EXPECT_EQ(two, Design::blank());
  EXPECT_EQ(two.size(), 16u);
  EXPECT_EQ(two.dict("hull").size(), 18u);
  EXPECT_EQ(two.dict("running").size(), 27u);
  EXPECT_EQ(two.dict("hull").real("front_lower"), 16);
  EXPECT_EQ(Json::parse(*Json::write(two)), Value(two));
}

TEST(Design, StoresOnlyWeaponControlsThatDiffer) {
  const std::array both{5, 6};
  Dict design = Design::blank();
  Design::set_control_speed(design, 0, 60);
  EXPECT_EQ(Design::control_speed(design).traverse, 60);
  EXPECT_EQ(Design::control_speed(design).elevation, 100);
  Design::set_weapon_link(design, Design::WeaponLink::FIRE, both);
  // Elevation is still at its default of 100, so it has no entry.
  EXPECT_EQ(design.dict("weapon_controls"), (Dict{{"traverse_pct", 60}, {"guns", Array{5, 6}}, {"mode", 2}}));
  // One gun alone makes no link, so the mode goes.
  Design::set_weapon_link(design, Design::WeaponLink::FIRE, std::span(both).first(1));
  EXPECT_FALSE(design.dict("weapon_controls").has("mode"));
  Design::set_control_speed(design, 0, 100);
  Design::set_weapon_link(design, Design::WeaponLink::AIM, {});
  // With all settings back at their defaults the design must equal a blank one, with no leftover
  // entries.
  EXPECT_EQ(design, Design::blank());
}

}  // namespace
}  // namespace tess
