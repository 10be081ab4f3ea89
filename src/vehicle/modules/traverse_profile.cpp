// Everything that turns with a turret, and how fast.

#include <cmath>

#include "vehicle/design/record.hpp"
#include "vehicle/modules/extinguisher.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

// Adds up what turns about the turret's axis, in its own space.
struct Load {
  // Inertia is about the vertical axis through the origin of turret space, so positions must be
  // brought into that space before they are added.
  double mass = 0, inertia = 0;  // kg, kg·m²
  // This is a share of `mass`, not an addition to it. Above zero, it makes traverse_profile report
  // an acceleration.
  double composite = 0;          // kg of composite modules

  // Treats the weight as a point, so height drops out and only the distance from the axis counts:
  // 100 kg at x = 0.6, z = 0.8 adds 100 kg·m². Parts with a spread of their own need a further
  // term from the caller.
  void add(double kg, const Vec3& at) {
    mass += kg;
    inertia += kg * (at.x * at.x + at.z * at.z);
  }
};

void add_structure(const Dict& turret, std::span<const MassSample> weights, Load& load) {
  // The ring counts as a thin hoop, with all its mass at its radius.
  const double radius = WeaponLayout::ring_radius(turret), ring = WeaponLayout::ring_mass(turret);
  load.mass += ring;
  load.inertia += ring * radius * radius;
  const double width = turret.real("width"), length = turret.real("length");
  const double spread = (width * width + length * length) / 12;
  for (const MassSample& sample : weights) {
    load.add(sample.w, Vec3(sample));
    // The w²/12 + l²/12 of a flat rectangle is shared out by weight, so cutting the shell into
    // more samples leaves this term's total unchanged.
    load.inertia += sample.w * spread;
  }
}

// Reads finished weights from `weapons`, so weapon_profiles has to run first; a gun without a
// profile adds nothing.
void add_guns(const DesignContext& context, int turret, const Weapons& weapons, Load& load) {
  for (const Dict& gun : records(context.design, "guns")) {
    const auto profile = weapons.find(id_of(gun));
    if (host_of(gun) != turret || profile == weapons.end()) continue;
    load.add(profile->second.mass, WeaponLayout::gun_mount(context, gun) * profile->second.gun_center);
    // The point mass above ignores the gun's own extent; this fraction of its load about the
    // trunnion accounts for it.
    load.inertia += 0.34 * profile->second.pitch_load;
  }
}

double module_mass(const Dict& design, const Dict& part) {
  const ModuleKind kind = module_kind(part);
  if (kind == ModuleKind::EXTINGUISHER) return Extinguisher::MASSES[Extinguisher::variant(part)];
  double mass = module_spec(kind).mass;
  if (is_ammunition(kind)) {
    const double mm = Ammo::caliber(design, part);
    // Rounds weigh by their own kind, so an empty rack adds just its own mass.
    for (const StowedRound& round : Ammo::contents(design, part)) mass += Ammo::mass(mm, round.kind);
  }
  return mass;
}

void add_modules(const DesignContext& context, int turret, Load& load) {
  for (const Dict& part : records(context.design, "modules")) {
    // A module may name this turret as host and still stand in the hull zone; such a one does not
    // count here.
    if (host_of(part) != turret || part.is("zone", "hull")) continue;
    load.add(module_mass(context.design, part), part_local(context, part).origin);
  }
}

// What its mounted parts stand on.
struct Surfaces {
  Shared<Composite::Laminate> laminate;
  Shared<MountFrames> frames;
  Transform inward;  // vehicle space → turret space
};

void add_armor(const DesignContext& context, const Dict& part, const Surfaces& surfaces, Load& load) {
  const Transform& inward = surfaces.inward;
  if (part.has("era")) {
    const Shared<MountFrames> carriers = ReactiveMounts::frames(context);
    const MountFrame* seat = Plate::frame_for(*carriers, part.dict("mount"));
    // A seat that is missing or not present becomes an empty span, so the pose is then worked out
    // without one.
    const auto seats = seat && seat->present ? std::span(seat, 1) : std::span<const MountFrame>();
    load.add(ERA::mass(part), inward * Plate::pose(part, seats).origin);
  } else if (part.has("composite")) {
    const auto layout = surfaces.laminate->find(id_of(part));
    if (layout == surfaces.laminate->end() || !layout->second) return;
    // Mass goes in directly because Composite::inertia is given the pose and covers the offset
    // too; load.add would count that offset twice.
    load.mass += layout->second->mass;
    load.composite += layout->second->mass;
    load.inertia += Composite::inertia(*layout->second, inward * layout->second->pose);
  } else if (part.has("external")) {
    const External::Metrics metrics = External::metrics(part, *surfaces.frames);
    load.mass += metrics.mass;
    load.inertia += External::inertia(part, inward * metrics.pose, metrics);
  } else {
    load.add(Plate::mass(part), inward * Plate::pose(part, *surfaces.frames).origin);
  }
}

// Armour parts and smoke launchers.
void add_mounted_parts(const DesignContext& context, int turret, Load& load) {
  const Array armor = context.design.array("armor"), accessories = context.design.array("accessories");
  // Leaves before the laminate and the frames are collected, which nothing would use.
  if (armor.empty() && accessories.empty()) return;
  const Shared<Composite::Laminate> laminate = Composite::collect(context);
  const Surfaces surfaces{laminate, Plate::frames(context, true),
                          WeaponLayout::host_pose(context, turret).rigid_inverse()};
  for (const Dict& part : records(armor))
    if (mount_host(part) == turret) add_armor(context, part, surfaces, load);
  for (const Dict& part : records(accessories)) {
    if (!part.is("type", Smoke::KIND) || Addons::host(part) != turret) continue;
    load.add(Addons::mass(part), surfaces.inward * Addons::pose(part, *surfaces.frames, context).origin);
  }
}

}  // namespace

TraverseProfile traverse_profile(const DesignContext& context, const Dict& turret,
                                 std::span<const MassSample> weights, const Weapons& weapons) {
  const int id = id_of(turret);
  Load load;
  add_structure(turret, weights, load);
  add_guns(context, id, weapons, load);
  add_modules(context, id, load);
  add_mounted_parts(context, id, load);

  // The floor of 0.1 m also keeps the next line from dividing by zero when the width is 0.
  const double usual_ring = std::max(0.41 * turret.real("width"), 0.1);  // m, its radius
  // A turret 2 m wide usually has a ring of 0.82 m; one of 0.615 m gives 0.75.
  const double bearing = clamp(WeaponLayout::ring_radius(turret) / usual_ring, 0.5, 1.18);
  // Speed falls with the root of the inertia: 6150 kg·m² halves it.
  const double leverage = bearing / std::sqrt(1 + load.inertia / 2050);
  TraverseProfile profile{.inertia = load.inertia, .mass = load.mass};
  Dict drive;
  // On other mounts both speeds stay 0 and `drive` stays empty.
  if (WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING) {
    profile.hand_speed = 4.5 * leverage;
    profile.drive = WeaponLayout::drive_index(context.design, ModuleKind::TRAVERSE_UNIT, id);
    if (profile.drive >= 0) drive = context.design.array("modules").dict(profile.drive);
  }
  profile.speed = profile.hand_speed;
  if (!drive.empty())
    profile.speed += (WeaponLayout::powered(drive) ? 43 : 13) * WeaponLayout::drive_gain(drive) * leverage;
  // Taken before the electric unit's factor below, which therefore raises top speed and not
  // acceleration. At 6800 kg·m², 20 °/s gives 50 °/s².
  if (load.composite > 0) profile.accel = profile.speed * 5 / (1 + load.inertia / 6800);
  if (module_kind(drive) == ModuleKind::ELECTRIC_TRAVERSE_UNIT) profile.speed *= 1.2;
  return profile;
}

}  // namespace tess::Design
