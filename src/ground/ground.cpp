/*
 * Tells what a wheel or track runs on and how much it holds there. A touched point becomes a kind
 * of ground, from the body's travel marks or, failing these, from what shells would strike. That
 * kind picks a row of a constant table, from which the grip in the wet is worked out. Nothing else
 * is kept, so the calls may come in any order.
 */
#include "ground/ground.hpp"

#include "engine/core/kind_table.hpp"

namespace tess::Ground {
namespace {

using enum RollingSound;

constexpr PerKind<TravelGround, Profile> PROFILES({
    {"GRASS", rgb(0x4a4530), rgb(0x877658), rgb(0x7b7951), 0.53, 0.58, 0.44, 0.11, 1.0, TURF, 0.74, 0.84},
    {"SOIL", rgb(0x53412c), rgb(0x9d825d), rgb(0x86694b), 0.57, 1.0, 0.64, 0.23, 0.94, MUD, 0.71, 0.85},
    // Mud and puddles are as wet as they get: rain takes nothing more from them.
    {"WET_MUD", rgb(0x3f3123), rgb(0x79654d), rgb(0x59422e), 0.72, 0.19, 1.0, 0.61, 0.71, MUD, 1.0, 1.0},
    {"SAND", rgb(0x806340), rgb(0xbaa278), rgb(0x9b7c52), 0.57, 1.22, 0.72, 0.19, 0.81, MUD, 0.89, 0.95},
    {"GRAVEL", rgb(0x645445), rgb(0x998a75), rgb(0x8b7862), 0.34, 0.45, 0.88, 0.14, 0.91, GRAVEL, 0.82, 0.9},
    {"ASPHALT", rgb(0x302d28), rgb(0x8d8578), rgb(0x7b7063), 0.2, 0.12, 0.11, 0.014, 1.04, CONCRETE, 0.82,
     0.9},
    {"COBBLES", rgb(0x5b5143), rgb(0x9b9080), rgb(0x8f8471), 0.26, 0.26, 0.32, 0.045, 0.99, CONCRETE, 0.78,
     0.89},
    {"CONCRETE", rgb(0x595853), rgb(0xb3aa98), rgb(0x99958a), 0.22, 0.16, 0.16, 0.022, 1.05, CONCRETE, 0.8,
     0.9},
    {"PUDDLE", rgb(0x292d31), rgb(0x777b80), rgb(0x51585c), 0.25, 0.14, 0.23, 0.039, 0.76, CONCRETE, 1.0,
     1.0},
});

}  // namespace

const Profile& profile(TravelGround kind) {
  return PROFILES[kind];
}

// Travel marks win over surface marks, and a plan's answer is final, so zones beside it go unread.
// A point outside all travel zones falls through to the surface, as does a body without marks.
TravelGround classify(const Body& body, const Vec3& point, const Vec3& normal) {
  const SurfaceMarks* marks = body.marks().find<SurfaceMarks>();
  if (marks) {
    const Vec2 spot(point.x, point.z);
    if (marks->travel) return *marks->travel;
    if (marks->travel_mapped) return marks->travel_mapped(spot);
    for (const SurfaceMarks::Zone<TravelGround>& zone : marks->travel_zones)
      if (zone.area.contains(spot)) return zone.kind;
  }
  switch (Surfaces::at(body, point, normal)) {
    case SurfaceKind::GRASS:
      return TravelGround::GRASS;
    case SurfaceKind::SAND:
      return TravelGround::SAND;
    // Maps that draw their streets on a plan have old towns on them.
    case SurfaceKind::ROAD:
      return marks && marks->mapped ? TravelGround::COBBLES : TravelGround::ASPHALT;
    case SurfaceKind::MASONRY:
    case SurfaceKind::TIMBER:
    case SurfaceKind::METAL:
      return TravelGround::COBBLES;
    case SurfaceKind::SOIL:
    case SurfaceKind::WATER:
      break;
  }
  // Water rolls like soil. GRAVEL, CONCRETE, WET_MUD and PUDDLE come only from travel marks.
  return TravelGround::SOIL;
}

GripLimits grip_limits(TravelGround kind, double wetness, double dry, bool tire) {
  const Profile& ground = profile(kind);
  const double left = tire ? ground.wet_tire : ground.wet_track;
  // The loss grows in step with wetness. A tyre with 0.8 on dry asphalt, at wetness 0.5, keeps 0.8
  // × (1 − 0.18 × 0.5) = 0.728 sliding and 1.15 times that, about 0.837, standing.
  const double sliding = dry * (1 + (left - 1) * wetness);
  return {sliding * (tire ? 1.15 : 1.12), sliding};
}

double moisture(TravelGround kind, double wetness) {
  return kind == TravelGround::WET_MUD || kind == TravelGround::PUDDLE ? 1 : wetness;
}

}  // namespace tess::Ground
