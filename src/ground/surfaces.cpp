/*
 * Answers what a touched body is made of, and how a hit there looks and sounds. The kind comes
 * from the body's marks, or from the slope when these settle nothing, and picks the row of a
 * constant table.
 */
#include "ground/surfaces.hpp"

#include "engine/core/kind_table.hpp"

namespace tess::Surfaces {
namespace {

constexpr PerKind<SurfaceKind, Profile> PROFILES({
    {"泥土", rgb(0x95816a), rgb(0x5d5040), rgb(0x403226), "earth_hit", 0, 1.65},
    {"沙地", rgb(0xc2a982), rgb(0x8e7857), rgb(0x786144), "sand_hit", 0, 2.05},
    {"草地", rgb(0x958468), rgb(0x677141), rgb(0x443a27), "earth_hit", 0, 1.55},
    {"道路", rgb(0xaaa199), rgb(0x655e56), rgb(0x453f36), "hard_impact", 3, 1.26},
    {"砖石墙体", rgb(0xb5a494), rgb(0x816852), rgb(0x4b4136), "stone_hit", 1, 1.38},
    {"木材", rgb(0xb5a080), rgb(0x987656), rgb(0x473529), "wood_hit", 0, 0.93},
    {"金属", rgb(0x96928a), rgb(0x797774), rgb(0x3e3b35), "hard_impact", 7, 0.82},
    {"水面", rgb(0xc0d2d6), rgb(0xb8d2d9), {0, 0, 0, 0}, "water_hit", 0, 1.02},
});

// For a unit normal this is a slope of about 56°: 0.6 still gives soil, 0.5 gives masonry.
constexpr double LEVEL = 0.56;  // upward part of the normal of what still counts as ground

}  // namespace

const Profile& profile(SurfaceKind surface) {
  return PROFILES[surface];
}

SurfaceKind at(const Body& body, const Vec3& point, const Vec3& normal) {
  if (const SurfaceMarks* marks = body.marks().find<SurfaceMarks>()) {
    const Vec2 spot(point.x, point.z);
    // Only whether a thickness is set counts, so 0 mm is metal too.
    if (marks->armor) return SurfaceKind::METAL;
    if (marks->mapped) return marks->mapped(spot);
    for (const SurfaceMarks::Zone<SurfaceKind>& zone : marks->zones)
      if (zone.area.contains(spot)) return zone.kind;
    // Reached only outside the zones, so a paved body can still hold patches of another kind.
    if (marks->paved) return SurfaceKind::ROAD;
    if (marks->surface) return *marks->surface;
  }
  return normal.y > LEVEL ? SurfaceKind::SOIL : SurfaceKind::MASONRY;
}

}  // namespace tess::Surfaces
