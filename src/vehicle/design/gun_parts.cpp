/*
 * Works out the boxes that a gun's mechanism fills, at rest and while it recoils and pitches.
 * weapon_parts() picks a builder by the sort of gun and returns two pieces around the gun's own
 * origin, the breech and the recoil unit; for automatic weapons the second slot holds the feed
 * instead. gun_sweep_parts() stretches both pieces by the recoil stroke and places them at three
 * pitches, and gun_sweep() applies the poses to give plain boxes.
 */
#include "vehicle/design/gun_parts.hpp"

#include <cmath>

#include "vehicle/design/weapon_profile.hpp"
#include "vehicle/equipment/ammunition.hpp"
#include "vehicle/equipment/autocannon.hpp"
#include "vehicle/equipment/crew_space.hpp"
#include "vehicle/equipment/machine_gun.hpp"
#include "vehicle/equipment/weapon_layout.hpp"

namespace tess::Design {

namespace {

constexpr int COMPACT = 2;  // the recoil unit of automatic weapons

// The second part is the feed.
GunPieces machine_gun_parts(const Dict& gun) {
  const Dict settings = gun.dict("mg");
  const Vec3 body = MG::spec(gun).body, feed = MG::feed_size(gun);
  // A coaxial gun has its feed on the side opposite to its side setting; other mounts have it on
  // the positive side.
  const double side = MG::mount(gun) == MG::COAX ? -settings.real("side", 1) : 1;
  // The factor 0.77 instead of 0.5 keeps the two boxes apart by 0.27 of the body's width. With
  // body and feed both 0.1 wide the feed's centre is at 0.127 and its inner face at 0.077, while
  // the body ends at 0.05.
  const Vec3 beside(side * (0.77 * body.x + 0.5 * feed.x), -0.078, 0.39 * body.z);
  return {{.center = {0, 0, 0.51 * body.z}, .size = body},
          {.center = beside + settings.vec3("feed_trim"), .size = feed, .style = COMPACT}};
}

GunPieces autocannon_parts(const Dict& gun) {
  const Vec3 body = Auto::receiver(gun);
  const double cartridge = Ammo::dimensions(gun.real("size"), RoundKind::HE).z;
  const Vec3 feed = Auto::feed_size(gun, Auto::capacity(gun), cartridge);
  // Widens the receiver by the first lane's offset on both sides: a body of 0.3 with that lane at
  // -0.2 becomes 0.7 wide. A lane at 0 adds nothing.
  const double width = body.x + 2 * std::abs(Auto::lane_positions(gun)[0]);
  // The feed box encloses the receiver's height, reaching 0.15 of feed.y beyond it on the negative
  // side of y and 0.65 on the positive side.
  return {{.center = {0, 0, 0.53 * body.z}, .size = {width, body.y, body.z}},
          {.center = {0, 0.25 * feed.y, 0.53 * body.z},
           .size = {width + 0.58 * feed.y, body.y + 0.8 * feed.y, std::max(body.z, feed.z)},
           .style = COMPACT}};
}

// Under a low roof the recoil cylinders stand beside the breech.
void spread_cradle(GunPieces& parts, const Vec3& center) {
  GunPiece& cradle = parts.recoil_unit;
  // Each cylinder clears the side of the breech by 0.014. A breech 0.3 wide and a cradle 0.2 high
  // give a radius of 0.084, an axis at 0.248 and a total width of 0.664. The breech must have its
  // final size before this runs.
  const double radius = 0.42 * cradle.size.y, axis = parts.breech.size.x / 2 + radius + 0.014;
  cradle.center = center;
  cradle.size.x = 2 * (axis + radius);
  cradle.cradle_axis = axis;
}

bool in_low_turret(const Dict& gun, const Dict& design) {
  constexpr double LOW = 0.62;  // m
  const Dict turret = WeaponLayout::turret(design, int(gun.whole("turret_id")));
  // A height of exactly 0.62 is not low, and an empty turret record answers false.
  return !turret.empty() && turret.real("height") < LOW && WeaponLayout::ring_aperture(turret) > 0 &&
         Arms::howitzer_stand(gun) == 0;
}

GunPieces main_gun_parts(const Dict& gun, const Dict& design) {
  const GunFamily family = Arms::family(gun);
  // Equals 1 at size 75 and grows more slowly than the size: 150 gives about 1.56. It scales the
  // offsets written out here; the sizes of the pieces come from Arms.
  const double scale = std::pow(gun.real("size") / 75, 0.64);
  const auto piece = [&](Arms::Mechanism part, const Vec3& center, std::string_view trim) {
    return GunPiece{.center = center + gun.vec3(trim),
                    .size = Arms::mechanism_size(gun, part),
                    .style = Arms::mechanism(gun, part),
                    .art = family == GunFamily::RIFLED ? "" : Arms::FAMILIES[int(family)]};
  };
  const bool howitzer = family == GunFamily::HOWITZER;
  GunPieces parts{
      piece(Arms::Mechanism::BREECH,
            howitzer ? Vec3(0, 0, 0.25) * scale : Crew::gun_relative(gun, Crew::GunPart::BREECH),
            "breech_trim"),
      piece(Arms::Mechanism::RECOIL_UNIT,
            howitzer ? Vec3(0, -0.13, 0.18) * scale : Crew::gun_relative(gun, Crew::GunPart::RECOIL_UNIT),
            "recoil_unit_trim")};
  if (in_low_turret(gun, design)) {
    // spread_cradle() replaces the centre set above, so the trim has to be added again.
    spread_cradle(parts, Vec3(0, -0.025, 0.33) * scale + gun.vec3("recoil_unit_trim"));
  }
  return parts;
}

// ° at its lowest and highest.
Vec2 swept_range(const Dict& design, const Dict& gun, const WeaponProfile* weapon) {
  // The order decides: a rigid mount ignores all limits, and a given profile is used as it stands,
  // without the narrowing for hand drive below.
  if (gun.flag("rigid_mount")) return {0, 0};
  if (weapon) return {weapon->depression, weapon->elevation};
  const Vec2 range(gun.real("depression"), gun.real("elevation"));
  const int owner = WeaponLayout::pitch_owner(design, gun);
  if (WeaponLayout::drive_index(design, WeaponLayout::ELEVATION, owner) >= 0) return range;
  const Vec2 hand = WeaponLayout::HAND_PITCH;
  // Without an elevation drive the range only narrows. If hand drive reached from -5 to 15, a gun
  // of -10 to 12 would keep -5 to 12.
  return {std::max(range.x, hand.x), std::min(range.y, hand.y)};
}

}  // namespace

GunPieces weapon_parts(const Dict& gun, const Dict& design) {
  // A record with both keys counts as a machine gun.
  if (gun.has("mg")) return machine_gun_parts(gun);
  if (gun.has("auto")) return autocannon_parts(gun);
  return main_gun_parts(gun, design);
}

std::vector<SweptBox> gun_sweep_parts(const DesignContext& context,
                                      const std::map<int, WeaponProfile>& weapons) {
  const Dict& design = context.design;
  std::vector<SweptBox> swept;
  for (const Value& entry : design.array("guns")) {
    const Dict gun = entry.dict();
    const auto known = weapons.find(int(gun.whole("id")));
    const WeaponProfile* weapon = known == weapons.end() ? nullptr : &known->second;
    // A gun without an entry in weapons still gets a stroke, from its own profile.
    const double stroke = weapon ? weapon->stroke : Arms::gun_profile(gun).stroke;
    const Vec2 range = swept_range(design, gun, weapon);
    const Transform pose = WeaponLayout::gun_pose(context, gun);
    const Vec3 pivot = WeaponLayout::pivot_offset(gun);
    const GunPieces parts = weapon_parts(gun, design);
    for (const GunPiece& part : {parts.breech, parts.recoil_unit}) {
      Box box = Box::around(part.center, part.size);
      // Only the far z side moves, so one box covers the piece from rest to full recoil.
      box.high.z += stroke;
      // Two pieces at three pitches make six boxes for each gun. On a rigid mount the three
      // pitches are all 0 and the boxes coincide.
      for (const double pitch : {range.x, 0.0, range.y}) {
        // The pitch about the pivot applies first, in the gun's own space, and the gun's pose then
        // carries the result into place.
        swept.push_back({box, pose * WeaponLayout::pivot_pose(pivot, pitch, 0)});
      }
    }
  }
  return swept;
}

std::vector<Box> gun_sweep(const DesignContext& context, const std::map<int, WeaponProfile>& weapons) {
  std::vector<Box> boxes;
  for (const SweptBox& swept : gun_sweep_parts(context, weapons)) {
    // Keeps the order of gun_sweep_parts(), so the six boxes of a gun stay together.
    boxes.push_back(transformed(swept.box, swept.pose));
  }
  return boxes;
}

}  // namespace tess::Design
