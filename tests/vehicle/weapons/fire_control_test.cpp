/*
 * Checks that the lookup of a stabilizer matches both its kind and its gun, and gives a position
 * in the modules array.
 */
#include "vehicle/weapons/fire_control.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

TEST(Fire, FindsStabilizersOfAGun) {
  const auto part = [](ModuleKind kind, int gun) { return Dict{{"type", key(kind)}, {"gun_id", gun}}; };
  const Dict design{
      {"modules", Array{part(ModuleKind::AZIMUTH_STABILIZER, 1), part(ModuleKind::AZIMUTH_STABILIZER, 2),
                        part(ModuleKind::ELEVATION_STABILIZER, 2), part(ModuleKind::AZIMUTH_STABILIZER, 2)}}};
  // Positions 1 and 3 both match; the first wins. No match gives -1.
  EXPECT_EQ(FireControl::installed(design, ModuleKind::AZIMUTH_STABILIZER, 2), 1);
  EXPECT_EQ(FireControl::installed(design, ModuleKind::ELEVATION_STABILIZER, 1), -1);
}

}  // namespace
}  // namespace tess
