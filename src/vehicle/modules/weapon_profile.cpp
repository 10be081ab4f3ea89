/*
 * Works out what each gun can do where it is mounted, in two stages. weapon_profile starts from
 * the gun's own figures and passes one profile through a chain of steps, in which later ones read
 * what earlier ones wrote: hand limits, room in the host, weights, recoil, then the finish for its
 * kind. finish_fire_controls comes second and needs all the profiles together with the crew,
 * because linked guns share one elevation range and loading depends on who does it. Obstacles that
 * do not depend on the gun are remembered by host in the context's notes.
 */
#include "vehicle/modules/weapon_profile.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/row_table.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/rounds.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

using GunClearance::Obstacle;

// By style of the recoil unit.
constexpr PerRow<Arms::RECUPERATORS, double> STROKE({1.1, 0.92, 0.76}), RECOVERY({0.58, 0.43, 0.35}),
    TRANSFER({0.95, 0.79, 1.05});
// Scaled by the gun's handling and by a cramped mount to give the reload of a main gun.
constexpr PerRow<Arms::BREECHES, double> BREECH_CYCLE({3.15, 3.4, 3.75});  // s, by style of the breech

double volume(const Vec3& size) {
  return size.x * size.y * size.z;
}

// ---- What a gun may run into, in its host's space

struct HostObstacles : Remembered<std::vector<Obstacle>> {};

void add_modules(const DesignContext& context, int host, std::vector<Obstacle>& obstacles) {
  for (const Dict& part : records(context.design, "modules")) {
    const ModuleKind kind = module_kind(part);
    // Drives are left out, so they never limit the gun.
    if (host_of(part) != host || is_drive(kind)) continue;
    const std::string label = "炮尾与" + std::string(module_spec(kind).name);
    const Transform pose = part_local(context, part);
    if (is_crew(kind)) {
      // A crew member brings his body along with its bounds, while other modules are plain boxes
      // with no body attached.
      auto body = std::make_shared<Anatomy::Body>(Staffing::body(part, pose));
      obstacles.push_back({body->bounds, body, label});
    } else {
      for (const Box& box : module_boxes(context.design, part, pose)) obstacles.push_back({box, {}, label});
    }
  }
}

void add_inside_armor(const DesignContext& context, int host, std::vector<Obstacle>& obstacles) {
  for (const Dict& part : records(context.design, "armor")) {
    if (!part.dict("composite").flag("inside") || mount_host(part) != host) continue;
    const Shared<Composite::Layout> layout = Composite::layout(context, part);
    if (!layout) continue;
    // The layout's pose is in vehicle space; the inverse of the host's pose brings it into the
    // space the other obstacles use.
    const Transform pose = WeaponLayout::host_pose(context, host).rigid_inverse() * layout->pose;
    for (const Box& box : Composite::boxes(*layout, pose))
      obstacles.push_back({box, {}, "炮尾与内置复合装甲"});
  }
}

// A coaxial machine gun turns with its parent, which cannot run into it.
bool rides_on(const Dict& other, const Dict& gun) {
  return MG::mount(other) == MG::COAX && other.dict("mg").whole("parent") == id_of(gun);
}

std::vector<Obstacle> obstacles(const DesignContext& context, const Dict& gun) {
  const int host = host_of(gun);
  // Modules and inside armour are the same for every gun of a host, so they are built once and
  // copied here. Other guns are appended to the copy, since which of them count depends on the gun
  // being measured.
  std::vector<Obstacle> obstacles = context.notes<HostObstacles>().get(host, [&] {
    std::vector<Obstacle> shared;
    add_modules(context, host, shared);
    add_inside_armor(context, host, shared);
    return shared;
  });
  for (const Dict& other : records(context.design, "guns")) {
    if (id_of(other) == id_of(gun) || host_of(other) != host || rides_on(other, gun)) continue;
    const Transform mount = WeaponLayout::gun_mount(context, other);
    const GunPieces parts = weapon_parts(other, context.design);
    for (const GunPiece& part : {parts.breech, parts.recoil_unit})
      obstacles.push_back({transformed(Box::around(part.center, part.size), mount), {}, "炮尾与另一门火炮"});
  }
  return obstacles;
}

// ---- What moves with the gun, in its own frame

Box chamber(const GunPieces& parts) {
  return Box::around(parts.breech.center, parts.breech.size);
}

// Takes the middle half of the recoil unit's height at its full width and length.
Box return_rod(const GunPieces& parts) {
  const GunPiece& unit = parts.recoil_unit;
  return Box::around(unit.center, unit.size * Vec3(1, 0.5, 1));
}

// Without a cradle axis this gives two boxes. With one it gives four: the chamber, a long box on
// either side of the unit's centre, and a low crosspiece between them.
std::vector<Box> moving_boxes(const GunPieces& parts) {
  const GunPiece& unit = parts.recoil_unit;
  if (!unit.cradle_axis) return {chamber(parts), return_rod(parts)};
  const double radius = 0.42 * unit.size.y;
  std::vector<Box> boxes{chamber(parts)};
  for (const double axis : {-*unit.cradle_axis, *unit.cradle_axis}) {
    // Each side box is 0.84 of the unit's height across and runs from −0.43 to +0.65 of its length
    // along z.
    const Vec3 corner = unit.center + Vec3(axis - radius, -radius, -0.43 * unit.size.z);
    boxes.push_back({corner, corner + Vec3(2 * radius, 2 * radius, 1.08 * unit.size.z)});
  }
  // The crosspiece fills −0.49 to −0.25 of the unit's height, measured from its centre.
  boxes.push_back(Box::around(unit.center + Vec3(0, -0.37 * unit.size.y, -0.23 * unit.size.z),
                              unit.size * Vec3(1, 0.24, 0.2)));
  return boxes;
}

// ---- The steps of a profile

// Finds the owner of its elevation and the drive, and cuts the range to what is moved by hand.
bool limit_by_hand(const Dict& design, const Dict& gun, WeaponProfile& profile) {
  // The owner comes first because the drive is looked up under its id, not this gun's. A rigid gun
  // skips the lookup and keeps drive at −1.
  profile.pitch_owner = WeaponLayout::pitch_owner(design, gun);
  profile.rigid = gun.flag("rigid_mount");
  if (!profile.rigid)
    profile.drive = WeaponLayout::drive_index(design, ModuleKind::ELEVATION_UNIT, profile.pitch_owner);
  // Level is kept within the range whatever the gun's own figures say; later steps take depression
  // as zero or negative.
  profile.depression = std::min(profile.depression, 0.0);
  profile.elevation = std::max(profile.elevation, 0.0);
  const Vec2 hand = WeaponLayout::HAND_PITCH;
  // True only if the range is really cut: a gun without a drive whose range already lies within
  // the hand limits is not reported as limited.
  const bool limited = profile.kind != WeaponKind::MACHINE_GUN && profile.drive < 0 &&
                       (profile.depression < hand.x || profile.elevation > hand.y);
  if (limited) {
    constexpr double HOWITZER_HAND = 34;  // °
    // Depression is negative, so the larger value is the tighter one: with a hand limit of −5, −10
    // becomes −5.
    profile.depression = std::max(profile.depression, hand.x);
    profile.elevation =
        std::min(profile.elevation, profile.family == GunFamily::HOWITZER ? HOWITZER_HAND : hand.y);
  }
  if (profile.rigid) profile.depression = profile.elevation = 0;
  return limited;
}

void fit_into_host(const DesignContext& context, const Dict& gun, const GunPieces& parts,
                   const Mantlet::Fit& fit, bool hand_limited, WeaponProfile& profile) {
  const double arc = WeaponLayout::horizontal_arc(context, gun);
  const Vec2 stops(profile.depression, profile.elevation);
  // These defaults stand for weapons that are not measured: full stops, full stroke, no reasons
  // and no context.
  GunClearance::Result room{.pitch = stops, .stroke = profile.nominal_stroke};
  if (arc > 0) room.yaw = {-arc, arc};
  // Of the machine guns, just those in a ball mount are measured against their surroundings.
  if (profile.kind != WeaponKind::MACHINE_GUN || MG::mount(gun) == MG::BALL) {
    room = GunClearance::measure(
        context, gun, {moving_boxes(parts), obstacles(context, gun), stops, arc, profile.nominal_stroke},
        fit);
  }
  // A loss of up to 1 cm does not count as a short stroke.
  const bool short_stroke = room.stroke < profile.nominal_stroke - 0.01;
  // Read before the reasons are moved out and the mount's labels are added, so a rigid or
  // hand-worked mount does not by itself make the gun restricted and slow its reload.
  profile.restricted = short_stroke || !room.reasons.empty();
  profile.depression = room.pitch.x;
  profile.elevation = room.pitch.y;
  profile.yaw_arc = room.yaw;
  profile.stroke = room.stroke;
  profile.clearance = room.context;
  profile.limits = std::move(room.reasons);
  if (profile.rigid)
    profile.limits.emplace_back("刚性炮架");
  else if (hand_limited)
    profile.limits.emplace_back("基础手动炮架");
  if (short_stroke) profile.limits.emplace_back("后坐空间");
}

void weigh(const Dict& gun, const GunPieces& parts, const Mantlet::Fit& fit, WeaponProfile& profile) {
  // Saved first, because `mass` is overwritten further down with the total of gun, shield and
  // frame.
  profile.bare_mass = profile.mass;
  profile.shield_mass = fit.shape.mass;
  profile.shield_center = fit.pose * fit.shape.center;
  profile.shield_mm = fit.shield.mm;
  profile.frame_mass = fit.frame.mass;
  profile.frame_center = fit.frame.center;
  profile.frame_mm = fit.frame_mm;
  profile.mantlet_status = fit.status;

  // A fixed shield does not elevate, so it is left out of the load and the imbalance but still
  // counts in the total mass.
  const double bare = profile.bare_mass, moving_shield = fit.shield.fixed ? 0 : profile.shield_mass;
  const Vec3 pivot = WeaponLayout::pivot_offset(gun);
  const auto [barrel, breech, recoil_unit] = gun_weights(gun, parts, bare);
  const double mechanism = breech.w + recoil_unit.w;
  const Vec3 ahead = Vec3(barrel) - pivot, shield = profile.shield_center - pivot;
  // Breech and recoil unit are merged into one weight at their common centre, measured from the
  // trunnion.
  const Vec3 behind = (Vec3(breech) * breech.w + Vec3(recoil_unit) * recoil_unit.w) / mechanism - pivot;
  const Vec3 gun_moment = ahead * barrel.w + behind * mechanism;
  // Each part counts as weight times squared distance from the trunnion. The shield adds
  // height²/12 for its own extent, as a flat plate would.
  profile.pitch_load = barrel.w * length_squared(ahead) + mechanism * length_squared(behind) +
                       moving_shield * (length_squared(shield) + fit.shield.height * fit.shield.height / 12);
  // What lies behind the trunnion offsets what lies ahead: 400 kg at 1.5 m against 500 kg at 0.8 m
  // behind leaves 200 kg·m.
  profile.imbalance = std::abs(gun_moment.z + moving_shield * shield.z);

  profile.mass = bare + profile.shield_mass + profile.frame_mass;
  // The moment was taken about the trunnion, so `bare * pivot` carries it back to the gun frame's
  // origin. This relies on the barrel and mechanism weights adding up to `bare`.
  profile.gun_center = (gun_moment + bare * pivot + profile.shield_mass * profile.shield_center +
                        profile.frame_mass * profile.frame_center) /
                       profile.mass;
  // An unloaded mount turns at 8 °/s; a load of 3600 kg·m² halves that.
  profile.fixed_traverse_rate = 8 / std::sqrt(1 + profile.pitch_load / 1200);
}

void set_recoil(const Dict& gun, int style, WeaponProfile& profile) {
  const Arms::RecoilTiming timing = Arms::timing(gun);
  // Calibre relative to 75 mm, where both powers are 1. At 150 mm recovery is about 1.2 times as
  // long and the kick about 1.4 times.
  const double c = profile.caliber / 75;
  profile.recovery = RECOVERY[style] * timing.recovery * std::pow(c, 0.26);
  profile.kick_hold = timing.kick_hold * std::pow(c, 0.48);
  profile.return_curve = timing.return_curve;
  profile.recoil_transfer = TRANSFER[style];
}

void finish_autocannon(const DesignContext& context, const Dict& gun, WeaponProfile& profile) {
  const bool open = gun.dict("auto").flag("open");
  const double cartridge = Ammo::dimensions(profile.caliber, RoundKind::HE).z;
  // Replaces the value from set_recoil so that the parts are back before the next shot: an
  // interval of 0.1 s gives 0.088 s.
  profile.recovery = std::min(0.16, 0.88 * profile.interval);
  // Drops the volume reckoned from the breech; closed lanes add their own below, and an open
  // weapon stays at 0.
  profile.chamber_volume = 0;
  const int lanes = int(Auto::lane_positions(gun).size());
  for (int lane = 0; lane < lanes; ++lane) {
    const int rounds = autocannon_capacity(context, gun, lane);
    profile.feed_capacities.push_back(rounds);
    if (open) continue;
    profile.chamber_volume += volume(Auto::receiver(gun)) + volume(Auto::feed_size(gun, rounds, cartridge));
  }
  // One lane that cannot hold a single round is enough to report the feed.
  if (std::ranges::count(profile.feed_capacities, 0) > 0) profile.limits.emplace_back("供弹装置空间不足");
}

void finish_machine_gun(const Dict& gun, bool exposed, WeaponProfile& profile) {
  profile.feed_capacities = {MG::FEED_ROUNDS};
  profile.recovery = std::min(0.1, 1.45 * profile.interval);
  // Overrides the rate that weigh derived from the load.
  profile.fixed_traverse_rate = MG::mount(gun) == MG::BALL ? 72 : 88;
  if (exposed) profile.chamber_volume = 0;
}

}  // namespace

WeaponProfile weapon_profile(const DesignContext& context, const Dict& gun) {
  const GunPieces parts = weapon_parts(gun, context.design);
  const Shared<Mantlet::Fit> fit = Mantlet::fit(context, gun);
  const bool exposed = WeaponLayout::weapon_exposed(context, gun);

  WeaponProfile profile{Arms::gun_profile(gun)};
  // `stroke` still holds the gun's own figure here, and fit_into_host overwrites it with what the
  // surroundings allow. A stroke of 0.5 m with style 2 becomes 0.38 m.
  profile.nominal_stroke = profile.stroke * STROKE[parts.recoil_unit.style];
  // Has to come before the fit, which measures clearance between the stops set here.
  const bool hand_limited = limit_by_hand(context.design, gun, profile);
  fit_into_host(context, gun, parts, *fit, hand_limited, profile);
  weigh(gun, parts, *fit, profile);
  set_recoil(gun, parts.recoil_unit.style, profile);
  profile.on_armor = fit->wall || exposed;
  // On a howitzer stand the volume stays 0 at this step.
  if (Arms::howitzer_stand(gun) == 0)
    profile.chamber_volume = volume(chamber(parts).size()) + volume(return_rod(parts).size());
  if (profile.kind == WeaponKind::MACHINE_GUN) {
    finish_machine_gun(gun, exposed, profile);
    return profile;
  }
  profile.split_load = gun.flag("split_load");
  // Needs `restricted` from the fit: breech style 1 in a cramped mount takes 3.4 × 1.18 ≈ 4.0 s
  // before handling.
  if (profile.kind == WeaponKind::MAIN_GUN)
    profile.reload = BREECH_CYCLE[parts.breech.style] * (profile.restricted ? 1.18 : 1) * profile.handling;
  else
    finish_autocannon(context, gun, profile);
  return profile;
}

Weapons weapon_profiles(const DesignContext& context) {
  Weapons profiles;
  // Keyed by id, so two guns with the same id would leave just the later profile.
  for (const Dict& gun : records(context.design, "guns")) profiles[id_of(gun)] = weapon_profile(context, gun);
  return profiles;
}

int autocannon_capacity(const DesignContext& context, const Dict& gun, int lane) {
  constexpr double TOLERANCE = 0.034;  // m into a wall
  // The search starts at the feed's full capacity and drops one round at a time until the box
  // fits; 0 means not even one round does. An open feed is not measured.
  const int limit = Auto::capacity(gun);
  if (gun.dict("auto").flag("open")) return limit;

  const int host = host_of(gun);
  const Dict structure = context.structure(host);
  const Transform pose = WeaponLayout::gun_mount(context, gun) * Auto::feed_pose(gun, lane);
  const double cartridge = Ammo::dimensions(gun.real("size"), RoundKind::HE).z;
  const auto space = [&](int rounds) {
    const Vec3 size = Auto::feed_size(gun, rounds, cartridge);
    // The box stands on the feed pose's origin and grows along its y axis, so fewer rounds lower
    // its top and not its foot.
    return transformed(Box::around({0, size.y / 2, 0}, size), pose);
  };
  int rounds = limit;
  if (Free::active(structure)) {
    const Shared<ArmorSolid> room = Free::solid(structure, ArmorSide::INNER);
    const auto fits = [&](const Box& box) {
      const std::optional<WallContact> wall = Free::extent_issue(*room, box);
      // No contact is a fit, and so is a shallow one: 0.03 m into the wall passes, 0.04 m does
      // not.
      return !wall || wall->depth <= TOLERANCE;
    };
    while (rounds > 0 && !fits(space(rounds))) --rounds;
    return rounds;
  }
  const Shared<Hull::PlaneLists> rooms = Hull::walls(context, host);
  const auto fits = [&](const Box& box) {
    // The box must lie within all walls of a single room; one that straddles two rooms fits
    // neither. With no rooms at all the answer is 0 rounds.
    return std::ranges::any_of(*rooms, [&](const std::vector<Plane>& room) {
      return std::ranges::all_of(
          room, [&](const Plane& wall) { return wall.distance(box.support(wall.normal)) <= TOLERANCE; });
    });
  };
  while (rounds > 0 && !fits(space(rounds))) --rounds;
  return rounds;
}

// ---- With the crew known

namespace {

// Guns that elevate together.
struct PitchGroup {
  // Sums over the guns that name the same pitch owner.
  double load = 0, imbalance = 0;  // kg·m², kg·m
  // Starts wide open and is narrowed to what all guns of the group can reach.
  Vec2 range{-90, 90};             // °
};

// How much longer the nearest rounds take to fetch.
double supply(const DesignContext& context, const Dict& gun) {
  const Array modules = context.design.array("modules");
  for (int i = 0; i < int(modules.size()); ++i) {
    const Dict part = modules.dict(i);
    if (!is_ammunition(module_kind(part)) || part.whole("gun_id") != id_of(gun)) continue;
    // Empty racks are passed over, and the first in list order with rounds for this gun settles
    // the factor. With none, fetching costs nothing extra.
    if (!Ammo::contents(context.design, part).empty()) return rack_handling(context, gun, i);
  }
  return 1;
}

void set_elevation(const Dict& design, const PitchGroup& group, WeaponProfile& profile) {
  // Compared before the range is overwritten. Guns of −10…20° and −5…30° share −5…20°, and both
  // are reported, as each loses one end.
  if (profile.depression < group.range.x || profile.elevation > group.range.y)
    profile.limits.emplace_back("联动火炮射界");
  profile.depression = group.range.x;
  profile.elevation = group.range.y;
  profile.group_load = group.load;
  // Slows hand and drive alike: a load of 1500 with an imbalance of 1650 divides the rates by √3.
  const double effort = std::sqrt(1 + group.load / 1500 + group.imbalance / 1650);
  profile.hand_elevate_rate = profile.rigid ? 0 : (profile.kind == WeaponKind::MACHINE_GUN ? 48 : 5) / effort;
  profile.elevate_rate = profile.hand_elevate_rate;
  if (profile.drive < 0) return;
  const Dict drive = design.array("modules").dict(profile.drive);
  // The drive adds to the hand rate and does not replace it.
  profile.elevate_rate += (WeaponLayout::powered(drive) ? 32 : 14) * WeaponLayout::drive_gain(drive) / effort;
}

}  // namespace

void finish_fire_controls(const DesignContext& context, Weapons& weapons,
                          std::span<const CrewMember> roster) {
  const Dict& design = context.design;
  std::map<int, PitchGroup> groups;
  // Groups are completed in a pass of their own, because the second pass overwrites the very
  // ranges they are built from.
  for (const auto& [id, profile] : weapons) {
    PitchGroup& group = groups[profile.pitch_owner];
    group.load += profile.pitch_load;
    group.imbalance += profile.imbalance;
    group.range = {std::max(group.range.x, profile.depression), std::min(group.range.y, profile.elevation)};
  }

  const double commander = Staffing::efficiency(roster)[int(Duty::COMMANDER)];
  for (auto& [id, profile] : weapons) {
    const Dict gun = WeaponLayout::gun(design, id);
    set_elevation(design, groups[profile.pitch_owner], profile);
    // The reload is quoted for the first ammunition type the gun lists, so that list must not be
    // empty.
    const RoundKind first =
        profile.kind == WeaponKind::MACHINE_GUN ? RoundKind::AP : Arms::ammo_types(gun).front();
    profile.ready_reload =
        loading_time(profile, first, Staffing::weapon_efficiency(roster, {}, id),
                     {.coordination = 0.91 + 0.09 * commander, .supply = supply(context, gun)});
    profile.autoloader = WeaponLayout::autoloader_index(design, id);
    if (profile.autoloader >= 0) {
      const Dict loader = design.array("modules").dict(profile.autoloader);
      // An autoloader's time depends on its kind alone and replaces the crew's, whatever their
      // skill.
      profile.ready_reload = WeaponLayout::loader_seconds(module_kind(loader));
    }
    profile.stabilizers = {
        FireControl::installed(design, ModuleKind::AZIMUTH_STABILIZER, id),
        FireControl::installed(design, ModuleKind::ELEVATION_STABILIZER, profile.pitch_owner)};
  }
}

double loading_time(const WeaponProfile& profile, RoundKind round, const Staffing::GunRates& rates,
                    const LoadingCare& care) {
  const double mm = profile.caliber;
  // A round of 10 kg and 0.8 m gives 3.7 + 0.88 = 4.58 s. Loaded in two parts, it takes 1.9 + 0.74
  // × 4.58 ≈ 5.3 s.
  const double handling = 0.37 * Ammo::mass(mm, round) + 1.1 * Ammo::dimensions(mm, round).z;
  // A gunner can stand in for a missing or weak loader, at 35% of his own rate.
  const double loader = std::max(rates.loader, 0.35 * rates.gunner);
  const double action = profile.reload + (profile.split_load ? 1.9 + 0.74 * handling : handling);
  // A loader rate of 0 still leaves a divisor of 0.42, about 2.4 times as long, and condition is
  // held at 0.2 or more. Coordination has no such floor, so callers must pass a value above zero.
  return action * care.supply / ((0.42 + 0.58 * loader) * std::max(0.2, care.condition) * care.coordination);
}

double rack_handling(const DesignContext& context, const Dict& gun, int module) {
  const Vec3 rack = part_pose(context, context.design.array("modules").dict(module)).origin;
  // Up to 0.9 m from the breech there is no penalty, and beyond 4.2 m it stays at 1.31. Halfway,
  // at 2.55 m, it is 1.155.
  return 1 + 0.31 * smoothstep(0.9, 4.2, distance(rack, breech_point(context, gun)));
}

}  // namespace tess::Design
