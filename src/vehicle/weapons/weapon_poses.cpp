// Where turrets and guns stand, and how far guns turn by themselves.

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::WeaponLayout {

namespace {

// Places turrets on the hull and guns on their hosts, and chains both poses into vehicle space.
// turret_pose, host_pose and gun_mount are the ways in; for records that the design owns they
// remember the result by id, and for others they work it out anew through seat_turret or seat_gun.
// A coaxial gun builds on its parent's mount, a cupola gun on its cupola, and the rest stand on
// the deck or sit in the front skin. Forward is towards negative z.
struct TurretPoses : Remembered<Transform> {};
// A type of its own, because the notes in the context are looked up by type.
struct GunMounts : Remembered<Transform> {};

// What stands on a turret that is gone stands on the hull.
int present_host(const DesignContext& context, int host) {
  // host_pose gives the identity for a missing turret, so gun_pose still agrees with a mount
  // worked out on the hull.
  return context.structure(host).empty() ? 0 : host;
}

// The front skin's z at the x and y of a point in host space.
double front_skin(const DesignContext& context, int host, const Vec3& at) {
  constexpr double AHEAD = -55;  // m, before any vehicle
  const Dict structure = context.structure(host);
  if (Free::active(structure) || (host != 0 && Cast::uses(structure))) {
    // Looks backwards from ahead of the vehicle, so the first skin met is the front. A miss falls
    // through to the planes below.
    const std::optional<SkinHit> hit = Hull::skin_hit(Hull::solids(context, host), {at.x, at.y, AHEAD}, BACK);
    if (hit) return hit->point.z;
  }
  const Shared<Hull::PlaneLists> walls = Hull::walls(context, host, ArmorSide::OUTER);
  // Two lists of planes mean a stepped shell: points below the roof of the first belong to its
  // front, higher ones to the front of the last.
  const bool below_step = walls->size() == 2 && at.y < walls->front()[Armor::ROOF].d;
  // Beside the vehicle the front's plane goes on, and may run away.
  const double reach = Hull::reach(context);
  return clamp(Hull::front_at(below_step ? walls->front() : walls->back(), at.x, at.y), -reach, reach);
}

// ---- Turrets

Transform seat_turret(const DesignContext& context, const Dict& turret) {
  const MountMode mode = mount_mode(turret);
  double gap = mode == MountMode::FIXED ? 0 : 0.08;
  // The 0.08 m already allows for a ring of default height, so only the difference is added: a
  // ring 0.3 m high gives a gap of 0.26 m.
  if (mode == MountMode::RING) gap += ring_height(turret) - RING_DEFAULT_HEIGHT;

  // The underside in the turret's own space. A free-form turret uses the skin beneath its axis
  // instead, and keeps this value if there is none.
  double bottom = -Armor::offset(turret, Armor::FLOOR, ArmorSide::OUTER);
  if (Free::active(turret)) {
    if (const std::optional<SkinHit> floor = Free::floor_at(*Free::solid(turret), Vec3(0.0)))
      bottom = floor->point.y;
  }
  Transform pose = own_pose(turret);
  // The stored y stays as an offset on top of the seat. With the roof at 1.5, a gap of 0.08 and a
  // bottom at -0.02 the turret rises by 1.6 m.
  pose.origin.y += roof(context, ArmorSide::OUTER, pose.origin) + gap - bottom;
  return pose;
}

// ---- Guns

double coaxial_spacing(const Dict& parent) {
  if (is_autocannon(parent)) return 0.14 + std::abs(Auto::lane_positions(parent)[0]);
  return 0.3 + Arms::tube_radii(parent)[0];
}

// How high a gun on a mounting of its own stands above the deck; 0 for guns in the wall.
double deck_stand(const Dict& gun) {
  if (gun.dict("auto").flag("open")) return 0.22;
  return is_autocannon(gun) ? 0 : Arms::howitzer_stand(gun);
}

// Tries the mountings from the most dependent to the plainest: parent gun, cupola, deck, then the
// wall. Each starts from the gun's stored pose, so its position acts as an offset from the seat
// found.
Transform seat_gun(const DesignContext& context, const Dict& gun) {
  const int host = present_host(context, host_of(gun));
  Transform seat = own_pose(gun);
  Vec3& at = seat.origin;

  if (is_machine_gun(gun) && MG::mount(gun) != MG::BALL) {
    const Dict settings = gun.dict("mg");
    if (MG::mount(gun) == MG::COAX) {
      const Dict parent = WeaponLayout::gun(context.design, int(settings.whole("parent")));
      // A parent that is itself a machine gun is refused, which keeps the call to gun_mount below
      // from going round in a circle. Without a fitting parent the gun is tried on a cupola and
      // then on the deck.
      if (!parent.empty() && !is_machine_gun(parent)) {
        at += Vec3(settings.real("side", 1) * coaxial_spacing(parent), 0, -0.03);
        // This lies in the parent's host space, while gun_pose applies the gun's own host, so both
        // records must name the same one.
        return gun_mount(context, parent) * seat;
      }
    }
    if (const std::optional<CupolaSeat> cupola = cupola_mount(context, gun))
      return {cupola->basis * seat.basis, cupola->pivot + at};
    at.y += weapon_deck(context, host, at) + settings.real("height", 0.2);
    return seat;
  }

  const Dict structure = context.structure(host);
  // Among machine guns only ball mounts come this far, and they go into the wall.
  if (const double stand = is_machine_gun(gun) ? 0 : deck_stand(gun); stand > 0) {
    const bool before_turret = !is_autocannon(gun) && host == 0 && !context.design.array("turrets").empty();
    // Must come before the deck is measured, because its height may depend on the place. On a hull
    // 6 m long the gun moves 1.74 m forward.
    if (before_turret) at.z -= 0.29 * structure.real("length");
    at.y += weapon_deck(context, host, at) + stand;
    return seat;
  }

  // The hull's origin is at half its height, a turret's at its floor. A mount_height of 0.52 gives
  // y = 0.04 in a hull 2 m high, and 0.4 in a turret 0.77 m high.
  const double floor = host == 0 ? -0.5 : 0;  // of host space, in heights
  at.y += structure.real("height") * (gun.real("mount_height", 0.52) + floor);
  // Needs the final y, since a sloped front lies at another z for each height.
  at.z += front_skin(context, host, at);
  return seat;
}

}  // namespace

double roof(const DesignContext& context, ArmorSide side, const Vec3& at) {
  const Dict hull = context.structure(0);
  if (Free::active(hull)) {
    if (const std::optional<SkinHit> hit = Free::roof_at(*Hull::solids(context, 0, side)[0], at))
      return hit->point.y;
  }
  // Also the answer when a free-form hull has no skin above or below the point; `at` then plays no
  // part.
  return Hull::walls(context, 0, side)->back()[Armor::ROOF].d;
}

// For a turret the height is measured in its own space, from its floor. A missing host falls back
// to the hull's roof.
double weapon_deck(const DesignContext& context, int host, const Vec3& at) {
  const Dict structure = context.structure(host);
  if (host == 0 || structure.empty()) return roof(context, ArmorSide::OUTER, at);
  if (Free::active(structure)) {
    if (const std::optional<SkinHit> hit = Free::roof_at(*Hull::solids(context, host)[0], at))
      return hit->point.y;
  }
  return structure.real("height") + Armor::offset(structure, Armor::ROOF, ArmorSide::OUTER);
}

Transform turret_pose(const DesignContext& context, const Dict& turret) {
  // A copy may carry the id of the original and a new record still has 0, so remembering either
  // could hand its pose to another turret.
  if (!context.owns("turrets", turret)) return seat_turret(context, turret);
  return context.notes<TurretPoses>().get(id_of(turret), [&] { return seat_turret(context, turret); });
}

Transform host_pose(const DesignContext& context, int host) {
  if (host == 0) return {};
  const Dict turret = context.structure(host);
  if (turret.empty()) return {};
  // Shares its notes with turret_pose, so both must work out the pose in the same way.
  return context.notes<TurretPoses>().get(host, [&] { return seat_turret(context, turret); });
}

Transform gun_mount(const DesignContext& context, const Dict& gun) {
  if (!context.owns("guns", gun)) return seat_gun(context, gun);
  return context.notes<GunMounts>().get(id_of(gun), [&] { return seat_gun(context, gun); });
}

Transform gun_pose(const DesignContext& context, const Dict& gun) {
  return host_pose(context, host_of(gun)) * gun_mount(context, gun);
}

Vec3 pivot_offset(const Dict& gun) {
  return {0, 0, gun.real("trunnion_z")};
}

// The shift cancels what the turn does to the pivot, so the pivot maps to itself.
Transform pivot_pose(const Vec3& pivot, double pitch, double yaw) {
  const Basis turned = rotation(Angles{pitch, yaw});
  return {turned, pivot - turned * pivot};
}

// ---- What a mount lets its gun do

bool weapon_exposed(const DesignContext& context, const Dict& gun) {
  // A coaxial gun is as exposed as the gun it follows; a parent that is not found counts as not
  // exposed.
  Dict weapon = gun;
  for (int step = 0; step <= MAX_GUNS; ++step) {  // coaxial guns may follow each other in a circle
    if (weapon.empty()) return false;
    if (!is_machine_gun(weapon)) return deck_stand(weapon) > 0;
    if (MG::mount(weapon) != MG::COAX) return MG::mount(weapon) != MG::BALL;
    weapon = WeaponLayout::gun(context.design, int(weapon.dict("mg").whole("parent")));
  }
  return false;
}

// Counts the mount's own swing and not the turret's: coaxial guns and guns in turning turrets get
// 0. A ball mount is held to 18° even if its record allows 110°.
double horizontal_arc(const DesignContext& context, const Dict& gun) {
  if (is_machine_gun(gun)) {
    const int mount = MG::mount(gun);
    if (mount == MG::COAX) return 0;
    if (const std::optional<CupolaSeat> cupola = cupola_mount(context, gun)) return cupola->arc;
    const double arc = gun.dict("mg").real("arc", 110);
    return mount == MG::BALL ? std::min(18.0, arc) : arc;
  }
  const int host = host_of(gun);
  const bool own_cradle = host == 0 || mount_mode(context.structure(host)) == MountMode::FIXED;
  return own_cradle && !gun.flag("rigid_mount") ? gun.real("horizontal_arc", HAND_ARC) : 0;
}

}  // namespace tess::WeaponLayout
