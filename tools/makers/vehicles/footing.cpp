/*
 * Looks for things without proper ground: standing crew above the floor, sights beside their roof,
 * end wheels too near the earth. without_footing runs three checks that add their messages to one
 * list. The first two need only the design's context. The last needs the mass and centre from the
 * compiler's report and is left out when there is none.
 */
#include "vehicles/footing.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/running/balance.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

// Whoever stands has the hull's floor under his boots; all others have seats.
void check_boots(const DesignContext& context, std::vector<std::string>& found) {
  constexpr int STANDING = 1;       // of the postures
  constexpr double HIGHEST = 0.05;  // m above the floor
  // The hull's floor is the measure even for those who stand in a turret.
  const double floor = Hull::cabin_floor(context, 0);
  for (const Dict& part : records(context.design, "modules")) {
    if (!is_crew(module_kind(part)) || Staffing::posture(part) != STANDING) continue;
    // The lowest point of the body in its posture. At 0.07 m over the floor it is reported, at
    // 0.04 m it passes; below the floor the value is negative and passes too.
    const double above = Staffing::body(part, Design::part_pose(context, part)).bounds.low.y - floor;
    if (above > HIGHEST)
      found.push_back(
          Text::format("%s的靴子离地板%.2f米", Design::module_spec(module_kind(part)).name, above));
  }
}

// The share of its base that has armour under it.
double support(const DesignContext& context, const Dict& part, const MountFrames& frames) {
  // 12 x 12 rays, 144 in all.
  constexpr int STEPS = 12;                    // a side
  constexpr double ABOVE = 0.1, BELOW = 0.06;  // m
  const int host = Addons::host(part);
  // The skin is tested in the host's space, so the part's pose is brought back from the vehicle's.
  const Transform pose =
      WeaponLayout::host_pose(context, host).rigid_inverse() * Addons::pose(part, frames, context);
  const Vec3 size = Addons::base_size(part) * Addons::stretch(part);
  // Down is the part's own, so a sight on a sloping plate is tested square to its base.
  const Vec3 down = -pose.basis[1];
  int carried = 0;
  for (int i = 0; i < STEPS; ++i) {
    for (int k = 0; k < STEPS; ++k) {
      // Rays start 0.1 m above the base from the middles of the cells: i = 0 gives -0.458 of the
      // width, i = 11 gives 0.458. The very edge isn't tested.
      const Vec3 at =
          pose * Vec3(((i + 0.5) / STEPS - 0.5) * size.x, ABOVE, ((k + 0.5) / STEPS - 0.5) * size.z);
      const auto hit = Hull::skin_hit(Hull::solids(context, host), at, down);
      // Armour may lie up to 0.06 m below the base and still carry it; a hit further off counts as
      // none.
      carried += hit && distance(hit->point, at) < ABOVE + BELOW;
    }
  }
  return double(carried) / (STEPS * STEPS);
}

void check_sights(const DesignContext& context, std::vector<std::string>& found) {
  // 116 of the 144 rays are enough (0.806), 115 are not (0.799).
  constexpr double LEAST = 0.8;
  const auto frames = Plate::frames(context, true);
  for (const Dict& part : records(context.design, "accessories")) {
    const std::string kind = part.text("type");
    if (!Sights::contains(kind) && kind != "laser_rangefinder") continue;
    const double share = support(context, part, *frames);
    if (share < LEAST)
      found.push_back(Text::format("%s只有%.0f%%立在装甲上", Addons::spec(kind)->name, share * 100));
  }
}

// As it stands on its springs, not as it is drawn.
void check_ends(const Blueprint& vehicle, std::vector<std::string>& found) {
  constexpr double LEAST = 0.03;  // m off the ground
  const Dict& design = vehicle.design;
  const Balance::Result balance =
      Balance::solve(Balance::geometry(design), vehicle.report->mass, vehicle.report->center);
  const double belt = Tracks::ground_clearance(design.dict("running").real("belt_thickness"));
  for (const int side : {0, 1}) {
    // A side that runs without a belt has no end wheels to hold clear.
    if (!TrackWheels::has_belt(design, side)) continue;
    for (const RunningLayout::EndSupport& end : RunningLayout::fixed_layout(design, side)) {
      // The ground is taken under this very wheel, since a vehicle that leans has it at another
      // height at each end.
      const double ground = Balance::floor_height(balance, {end.point.x, end.point.z});
      // A centre at 0.40 with radius 0.33, belt 0.03 and ground 0.02 leaves 0.02 m and is
      // reported.
      const double above = end.point.y - end.radius - belt - ground;
      if (above < LEAST)
        found.push_back(Text::format("%s离地只有%.3f米", end.drive() ? "主动轮" : "诱导轮", above));
    }
  }
}

}  // namespace

std::vector<std::string> without_footing(const Blueprint& vehicle) {
  const DesignContext& context = *vehicle.context;
  std::vector<std::string> found;
  check_boots(context, found);
  check_sights(context, found);
  // Without the report there is no weight to settle the springs with.
  if (vehicle.report) check_ends(vehicle, found);
  return found;
}

}  // namespace tess
