#include "vehicle/weapons/fire_control.hpp"

#include <gtest/gtest.h>

#include "vehicle/outside/sights.hpp"

namespace tess {
namespace {

TEST(Fire, FindsStabilizersOfAGun) {
  const auto part = [](ModuleKind kind, int gun) { return Dict{{"type", key(kind)}, {"gun_id", gun}}; };
  const Dict design{
      {"modules", Array{part(ModuleKind::AZIMUTH_STABILIZER, 1), part(ModuleKind::AZIMUTH_STABILIZER, 2),
                        part(ModuleKind::ELEVATION_STABILIZER, 2), part(ModuleKind::AZIMUTH_STABILIZER, 2)}}};
  EXPECT_EQ(FireControl::installed(design, ModuleKind::AZIMUTH_STABILIZER, 2), 1);
  EXPECT_EQ(FireControl::installed(design, ModuleKind::ELEVATION_STABILIZER, 1), -1);
  EXPECT_EQ(FireControl::key(3), "rangefinder:3");
}

TEST(Sights, KnowsItsDevices) {
  EXPECT_TRUE(Sights::contains("th03"));
  EXPECT_FALSE(Sights::contains(Sights::LEGACY));
  EXPECT_FALSE(Sights::contains(""));
  EXPECT_TRUE(Sights::powered("opt05"));
  EXPECT_EQ(Sights::mode("opt05"), Sights::Mode::DAY);
  EXPECT_EQ(Sights::style(Sights::LEGACY), 2);
  EXPECT_EQ(Sights::style("stone"), 0);
  EXPECT_EQ(Sights::zoom("stone"), Vec2(17, 38));
  EXPECT_EQ(Sights::key(3), "sight_device:3");
}

}  // namespace
}  // namespace tess
