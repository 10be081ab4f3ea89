/*
 * Lays out the breech and recoil unit of a gun as boxes in its own frame, spreads its mass over
 * them, and sweeps them through pitch, yaw and recoil. weapon_parts() chooses the builder by the
 * kind of gun. The sweep starts from its boxes, so a change to their size or place also changes
 * the room that guns take up. gun_weights() gets the pieces from its caller, who must pass those
 * of the same gun. The barrel lies towards −z, the mechanism recoils towards +z.
 */
#include "vehicle/modules/gun_parts.hpp"

#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/crew.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/rounds.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

constexpr int FEED_STYLE = 2;  // of the belt or clip feed that stands for an automatic weapon's recoil unit

GunPieces machine_gun_parts(const Dict& gun) {
  const Dict mg = gun.dict("mg");
  const Vec3 receiver = MG::spec(gun).body, feed = MG::feed_size(gun);
  // A coaxial gun's feed takes the opposite sign of `side`; on other mounts it lies at +x.
  const double side = MG::mount(gun) == MG::COAX ? -mg.real("side", 1) : 1;
  // 0.77 instead of half the receiver's width leaves a gap. With a receiver 0.1 wide and a feed
  // 0.2 wide the centre is at 0.177, so the feed begins at 0.077, 0.027 beyond the receiver's
  // side.
  const Vec3 beside(side * (0.77 * receiver.x + 0.5 * feed.x), -0.078, 0.39 * receiver.z);
  return {.breech = {.center = {0, 0, 0.51 * receiver.z}, .size = receiver},
          .recoil_unit = {.center = beside + mg.vec3("feed_trim"), .size = feed, .style = FEED_STYLE}};
}

GunPieces autocannon_parts(const Dict& gun) {
  const Vec3 receiver = Auto::receiver(gun);
  const double cartridge = Ammo::dimensions(gun.real("size"), RoundKind::HE).z;
  const Vec3 feed = Auto::feed_size(gun, Auto::capacity(gun), cartridge);
  // The first lane's distance from the middle, doubled: at 0.06 on either side the breech grows by
  // 0.12, at 0 by nothing.
  const double lanes = 2 * std::abs(Auto::lane_positions(gun)[0]);
  const double middle = 0.53 * receiver.z;
  // The feed's box wraps the receiver and rises above it. If both are 0.2 high, it is 0.36 high
  // around 0.05 and reaches from −0.13 to 0.23, while the breech ends at ±0.1.
  return {.breech = {.center = {0, 0, middle}, .size = receiver + Vec3(lanes, 0, 0)},
          .recoil_unit = {.center = {0, 0.25 * feed.y, middle},
                          .size = {receiver.x + lanes + 0.58 * feed.y, receiver.y + 0.8 * feed.y,
                                   std::max(receiver.z, feed.z)},
                          .style = FEED_STYLE}};
}

GunPieces cannon_parts(const Dict& gun) {
  const GunFamily family = Arms::family(gun);
  const double scale = Arms::mechanism_scale(gun);
  const auto piece = [&](Arms::Mechanism part, const Vec3& place, std::string_view trim) {
    GunPiece made{.center = place + gun.vec3(trim),
                  .size = Arms::mechanism_size(gun, part),
                  .style = Arms::mechanism(gun, part)};
    if (family != GunFamily::RIFLED) made.art = Arms::FAMILIES[family];
    return made;
  };
  const bool howitzer = family == GunFamily::HOWITZER;
  // A howitzer's places grow with its mechanism; other cannon take theirs from gun_relative(). The
  // trims come on top, in `piece`.
  const Vec3 breech = howitzer ? Vec3(0, 0, 0.25) * scale : Crew::gun_relative(gun, Crew::GunPart::BREECH);
  const Vec3 recoil =
      howitzer ? Vec3(0, -0.13, 0.18) * scale : Crew::gun_relative(gun, Crew::GunPart::RECOIL_UNIT);
  return {piece(Arms::Mechanism::BREECH, breech, "breech_trim"),
          piece(Arms::Mechanism::RECOIL_UNIT, recoil, "recoil_unit_trim")};
}

// In a low turret the recoil cylinders lie on both sides of the breech.
void split_cradle(GunPieces& parts, const Dict& gun) {
  constexpr double GAP = 0.014;
  const double scale = Arms::mechanism_scale(gun);
  const double radius = 0.42 * parts.recoil_unit.size.y;
  // With a recoil unit 0.2 high and a breech 0.3 wide, the radius is 0.084 and the axis 0.15 +
  // 0.084 + 0.014 = 0.248; the whole cradle becomes 0.664 wide.
  const double axis = parts.breech.size.x / 2 + radius + GAP;
  // This replaces the centre from cannon_parts(), so the trim has to be added again.
  parts.recoil_unit.center = Vec3(0, -0.025, 0.33) * scale + gun.vec3("recoil_unit_trim");
  parts.recoil_unit.size.x = 2 * (axis + radius);
  parts.recoil_unit.cradle_axis = axis;
}

}  // namespace

GunPieces weapon_parts(const Dict& gun, const Dict& design) {
  if (is_machine_gun(gun)) return machine_gun_parts(gun);
  if (is_autocannon(gun)) return autocannon_parts(gun);
  GunPieces parts = cannon_parts(gun);
  constexpr double LOW_TURRET = 0.62;  // m
  const Dict turret = WeaponLayout::turret(design, host_of(gun));
  // A gun outside a turret has an empty record and must not pass as low. The limit itself is not
  // low: 0.61 is, 0.62 isn't.
  const bool low = !turret.empty() && turret.real("height") < LOW_TURRET;
  if (low && WeaponLayout::ring_aperture(turret) > 0 && Arms::howitzer_stand(gun) == 0)
    split_cradle(parts, gun);
  return parts;
}

std::array<MassSample, 3> gun_weights(const Dict& gun, const GunPieces& pieces, double mass) {
  constexpr double MECHANISM = 0.24, BREECH = 0.67;  // shares of the gun, and of its mechanism
  // Of 1000 kg the mechanism gets 240, split into 160.8 for the breech and 79.2 for the recoil
  // unit; 760 stay with the barrel. The three add up to `mass`.
  const double mechanism = MECHANISM * mass;
  return {MassSample(0, 0, -0.45 * Arms::barrel_length(gun), mass - mechanism),
          MassSample(pieces.breech.center, BREECH * mechanism),
          MassSample(pieces.recoil_unit.center, (1 - BREECH) * mechanism)};
}

Vec3 breech_point(const DesignContext& context, const Dict& gun) {
  return WeaponLayout::gun_pose(context, gun) * Crew::gun_relative(gun, Crew::GunPart::BREECH);
}

// ---- The room they sweep

namespace {

// A rigid mount comes before everything else, then a profile, whose limits are taken as they are.
// Only the gun record's own range depends on whether there is an elevation drive.
Vec2 pitch_range(const Dict& design, const Dict& gun, const WeaponProfile* profile) {
  if (gun.flag("rigid_mount")) return {0, 0};
  if (profile) return {profile->depression, profile->elevation};
  const Vec2 range(gun.real("depression"), gun.real("elevation"));
  // The drive is looked up for the owner of the pitch, which need not be this gun.
  const int owner = WeaponLayout::pitch_owner(design, gun);
  if (WeaponLayout::drive_index(design, ModuleKind::ELEVATION_UNIT, owner) >= 0) return range;
  return glm::clamp(range, Vec2(WeaponLayout::HAND_PITCH.x), Vec2(WeaponLayout::HAND_PITCH.y));
}

}  // namespace

std::vector<SweptBox> gun_sweep_parts(const DesignContext& context,
                                      const std::map<int, WeaponProfile>& weapons, bool aside) {
  std::vector<SweptBox> swept;
  for (const Dict& gun : records(context.design, "guns")) {
    const auto known = weapons.find(id_of(gun));
    const WeaponProfile* profile = known == weapons.end() ? nullptr : &known->second;
    const double stroke = profile ? profile->stroke : Arms::gun_profile(gun).stroke;
    const Vec2 pitch = pitch_range(context.design, gun, profile);
    // Straight ahead is swept in any case. The ends of a yaw arc make it three ways, and 18
    // entries for the gun instead of 6.
    std::vector<double> ways{0};
    if (aside && profile && profile->yaw_arc != Vec2(0.0))
      ways.insert(ways.end(), {profile->yaw_arc.x, profile->yaw_arc.y});
    const Transform mount = WeaponLayout::gun_pose(context, gun);
    const Vec3 pivot = WeaponLayout::pivot_offset(gun);
    const GunPieces parts = weapon_parts(gun, context.design);
    for (const GunPiece* part : {&parts.breech, &parts.recoil_unit}) {
      Box box = Box::around(part->center, part->size);
      // Only the rear end moves, so one box covers rest and full recoil: 0.4 long with a stroke of
      // 0.3 becomes 0.7.
      box.high.z += stroke;
      // A rigid mount gives the same pose three times, which keeps the number of entries per gun.
      for (const double angle : {pitch.x, 0.0, pitch.y})
        for (const double way : ways)
          swept.push_back({box, mount * WeaponLayout::pivot_pose(pivot, angle, way)});
    }
  }
  return swept;
}

// One box for each swept entry, in the same order, already in vehicle space.
std::vector<Box> gun_sweep(const DesignContext& context, const std::map<int, WeaponProfile>& weapons,
                           bool aside) {
  std::vector<Box> boxes;
  for (const SweptBox& part : gun_sweep_parts(context, weapons, aside))
    boxes.push_back(transformed(part.box, part.pose));
  return boxes;
}

}  // namespace tess::Design
