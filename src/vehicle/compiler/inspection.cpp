// The whole design: hull, guns, turrets, what is bolted on and what is missing.

#include "vehicle/compiler/inspection.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/outfit.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/running_gear_issues.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

// Fault texts begin with a space because they are appended to the label of the part.
constexpr std::string_view IN_THE_AIR = " 离开装甲表面，部件悬空。可移到装甲表面。";

// ---- Hull

void check_hull(const DesignContext& context, Issues& issues) {
  constexpr double SMALLEST_CABIN = 0.25, SMALLEST_SHELL = 0.075;  // m³
  const Shared<Hull::Profile> hull = Hull::profile(context);
  // A free-form hull counts as closed. Others need both a roof and a floor face; without either,
  // the cabin volume does not matter and the issue is raised.
  const bool closed = hull->outer->kind == ArmorSolid::Kind::FREE ||
                      (hull->outer->face(Armor::ROOF) && hull->outer->face(Armor::FLOOR));
  if (!closed || Hull::union_moments(hull->cabins).volume < SMALLEST_CABIN) {
    issues.push_back({.page = "hull",
                      .text = "车顶、底板或有效内舱过小。可减小两端倾角或增加车体长度。",
                      .blocking = false});
  }
  // Each shell is measured on its own, so one thin part is found even if the other is roomy. This
  // issue leaves blocking at its default, unlike its two neighbours.
  const auto narrow = [](const auto& shell) { return Hull::moments(*shell).volume < SMALLEST_SHELL; };
  if (std::ranges::any_of(hull->shells, narrow))
    issues.push_back({.page = "hull", .text = "车体上部或下部过窄。请增大宽度或减少台阶内收。"});
  // The cabins are tested as well as the shells, because the thickness of the side plates shapes
  // them and they may cross where the outer shells still fit.
  if (!Hull::shoulders_fit(hull->shells) || !Hull::shoulders_fit(hull->cabins)) {
    issues.push_back(
        {.page = "hull", .text = "上下车体在台阶处反向交叠。可增大内收或调整侧板厚度。", .blocking = false});
  }
}

// ---- Guns

std::string gun_page(const Dict& gun) {
  return std::string(weapon_traits(weapon_kind(gun)).page);
}

// Where the stand of a gun on deck has its foot, vehicle space.
Vec3 foot(const DesignContext& context, const Dict& gun) {
  // The mount's height is replaced by that of the deck while the point is still in the host's
  // space. Only then does the host's pose carry it into vehicle space, with the turret's own
  // height and turn.
  const int host = host_of(gun);
  Vec3 deck = WeaponLayout::gun_mount(context, gun).origin;
  deck.y = WeaponLayout::weapon_deck(context, host, deck);
  return WeaponLayout::host_pose(context, host) * deck;
}

// covered is compared with this: a barrel probe or a gun's stand counts as buried when more than
// 0.3 of its box lies in armour.
constexpr double HIDDEN = 0.3;  // share of a place
constexpr Vec3 BARREL(0.04);

// Probes the tip of the barrel alone; forward is −Z in the gun's space. except names the host
// whose armour is left out, and −1 leaves out none.
bool ends_in_armor(const DesignContext& context, const Dict& gun, int except) {
  const Vec3 muzzle = WeaponLayout::gun_pose(context, gun) * Vec3(0, 0, -Arms::barrel_length(gun));
  return covered(context, at(muzzle), BARREL, except) > HIDDEN;
}

// Whether a gun reaches through another host, a machine gun with its receiver.
bool runs_through(const DesignContext& context, const Dict& gun) {
  constexpr double APART = 0.2;  // m
  const Transform mount = WeaponLayout::gun_pose(context, gun);
  // Probes run from the breech towards the muzzle. A barrel of 0.9 m is probed at 0, 0.2, 0.4, 0.6
  // and 0.8; its tip is left to ends_in_armor. For a machine gun the start is negative, which
  // takes in the receiver behind the mount. The gun's own host is left out, as the barrel has to
  // pass through it.
  const double muzzle = Arms::barrel_length(gun), breech = is_machine_gun(gun) ? -MG::spec(gun).body.z : 0;
  for (double ahead = breech; ahead < muzzle; ahead += APART)
    if (covered(context, at(mount * (FORWARD * ahead)), BARREL, host_of(gun)) > HIDDEN) return true;
  return false;
}

// Casemates stand in the hull, and their guns look out of it.
bool runs_into_armor(const DesignContext& context, const Dict& gun) {
  const int host = host_of(gun);
  if (ends_in_armor(context, gun, is_machine_gun(gun) ? host : -1)) return true;  // these may sit in ports
  // The whole length is probed only for guns in turrets on a ring. Host 0 is the hull, and its
  // guns are judged by the muzzle alone.
  return host != 0 && WeaponLayout::mount_mode(context.structure(host)) == WeaponLayout::MountMode::RING &&
         runs_through(context, gun);
}

// A high mantlet may reach down into what its turret stands on.
bool mantlet_sinks(const DesignContext& context, const Dict& gun) {
  // Only the lowest quarter of the mantlet's box is looked at: of a shield 0.8 m high, the bottom
  // 0.2 m. More than a fifth of that must lie in armour other than the gun's own host.
  constexpr double LOWER_PART = 0.25, SUNK = 0.2;  // shares
  if (is_machine_gun(gun)) return false;
  const Shared<Mantlet::Fit> fit = Mantlet::fit(context, gun);
  // No faces means no shield, and the box below would have nothing to enclose.
  if (fit->shape.faces.empty()) return false;
  Box box;
  for (const Vec3& point : fit->shape.faces) box.add(point);
  // The box is measured in the mantlet's own axes, so the probe must be carried out through its
  // pose, the station and the host, in this order.
  const Transform shield = WeaponLayout::host_pose(context, host_of(gun)) * fit->station * fit->pose;
  const Vec3 foot(box.center().x, box.low.y, box.center().z);
  return covered(context, shield * at(foot), box.size() * Vec3(1, LOWER_PART, 1), host_of(gun)) > SUNK;
}

void check_guns(const DesignContext& context, const Weapons& weapons, Issues& issues) {
  const Array guns = context.design.array("guns");
  for (int i = 0; i < int(guns.size()); ++i) {
    const Dict gun = guns.dict(i);
    const auto add = [&](std::string text) {
      issues.push_back({.page = gun_page(gun),
                        .text = WeaponLayout::label(context.design, "guns", id_of(gun)) + text,
                        .index = i,
                        .point = WeaponLayout::gun_pose(context, gun).origin,
                        .blocking = false});
    };
    // One finding about position per gun, the first that applies. misplaced comes first because
    // its texts for guns on deck are more exact. The findings further down are added independently
    // of it.
    if (const std::string_view fault = misplaced(context, gun); !fault.empty())
      add(std::string(fault));
    else if (runs_into_armor(context, gun))
      add(is_machine_gun(gun) ? " 伸入装甲。可移动炮塔或机枪。" : " 的炮管伸入装甲。可移动炮塔或火炮。");
    else if (mantlet_sinks(context, gun))
      add(" 的炮盾伸入下方装甲。可减小炮盾高度。");
    // Profiles are keyed by station id, not by place in the list. A gun without one skips the
    // remaining checks.
    const auto found = weapons.find(id_of(gun));
    if (found == weapons.end()) continue;
    const WeaponProfile& profile = found->second;
    if (profile.restricted) add(Text::format(" 受限 · %s。", Text::join(profile.limits, "、")));
    if (is_main_gun(gun) && !profile.on_armor) add(" 的炮口未对准有效装甲面，可调整安装位置。");
    // The result is a turret's id, and 0 means that nothing is in the way.
    if (const int other = turret_in_the_way(context, gun))
      add(" 回转时会碰到" + WeaponLayout::label(context.design, "turrets", other) + "，可移动或抬高炮塔。");
  }
}

// ---- Turrets

bool ring_on_roof(const DesignContext& context, const Dict& turret) {
  constexpr double MOST_LIFT = 0.12;
  // A ring that was placed provisionally, or that stands more than 0.12 m off the roof in either
  // direction, fails before its outline is tried.
  if (turret.flag("provisional") || std::abs(turret.vec3("p").y) > MOST_LIFT) return false;
  // The roof test takes half extents and the yaw, because a ring may be wider than long, or the
  // reverse. ring_in_floor works with a single radius.
  const Vec2 half = WeaponLayout::ring_size(turret) / 2.0;
  const Vec3 at = WeaponLayout::ring_roof_pose(context, turret).origin;
  const Basis facing = rotation(Angles{.yaw = turret.real("yaw")});
  const ArmorSolid& hull = *Hull::profile(context)->outer;
  if (hull.kind == ArmorSolid::Kind::FREE) return Free::fit_at_plane(hull, at, UP, half.x, half.y, facing);
  return WeaponLayout::ring_fits(hull.planes, at, half.x, half.y, facing);
}

// Tests the turret's own shell, from below, where ring_on_roof tests the hull. Free and cast
// shells have tests of their own; a free shell with no floor under its origin fails. For plated
// shells the outer floor face lies below the origin by the floor's offset.
bool ring_in_floor(const DesignContext& context, const Dict& turret) {
  const double radius = WeaponLayout::ring_radius(turret);
  const std::shared_ptr<const ArmorSolid> shell = Hull::solids(context, id_of(turret))[0];
  if (shell->kind == ArmorSolid::Kind::FREE) {
    const std::optional<SkinHit> floor = Free::floor_at(*shell, Vec3(0.0));
    return floor && Free::fit_at_plane(*shell, floor->point, -UP, radius);
  }
  if (shell->kind == ArmorSolid::Kind::CAST) return Cast::floor_supports(*shell, radius);
  const Vec3 floor(0, -Armor::offset(turret, Armor::FLOOR, ArmorSide::OUTER), 0);
  return WeaponLayout::ring_fits(shell->planes, floor, radius);
}

void check_turrets(const DesignContext& context, Issues& issues) {
  constexpr double SMALLEST_TURRET = 0.07;  // m³
  struct Ring {
    Vec2 center;
    double radius;
  };
  // Holds the rings of the turrets already passed, so each pair is compared once and the later
  // turret carries the complaint.
  std::vector<Ring> rings;
  const Array turrets = context.design.array("turrets");
  for (int i = 0; i < int(turrets.size()); ++i) {
    const Dict turret = turrets.dict(i);
    const Vec3 position = WeaponLayout::turret_pose(context, turret).origin;
    const auto add = [&](const char* text, const Vec3& point, std::string page = "turret") {
      issues.push_back({.page = std::move(page),
                        .text = WeaponLayout::label(context.design, "turrets", id_of(turret)) + text,
                        .index = i,
                        .point = point,
                        .blocking = false});
    };
    const WeaponLayout::MountMode mode = WeaponLayout::mount_mode(turret);
    if (mode == WeaponLayout::MountMode::UNSEATED) add(" 已拆除座圈，可固定塔壳或重新安装座圈。", position);
    // The inner solids are measured, so thick base armour can use up the room of a turret that
    // looks large enough outside. That is why the issue leads to the armour page.
    const ArmorSolids inside = Hull::solids(context, id_of(turret), ArmorSide::INNER);
    if (Hull::union_moments(inside).volume < SMALLEST_TURRET)
      add(" 装甲挤占了舱室。可减薄基础装甲或加大炮塔。", position, "base_armor");
    // What follows concerns the ring, so turrets mounted in another way, unseated ones included,
    // end here.
    if (mode != WeaponLayout::MountMode::RING) continue;

    if (!ring_on_roof(context, turret))
      add(" 座圈偏离有效车顶，可调整位置或尺寸。", WeaponLayout::ring_roof_pose(context, turret).origin);
    if (!ring_in_floor(context, turret)) add(" 回转环超出塔底，可调小座圈宽度或长度。", position);
    const Ring ring{{position.x, position.z}, WeaponLayout::ring_radius(turret)};
    const auto meets = [&](const Ring& other) {
      // Seen from above, height left out: radii 0.8 and 0.7 with centres 1.4 m apart overlap, as
      // 1.4 < 1.5. Rings that just touch do not.
      return distance(ring.center, other.center) < ring.radius + other.radius;
    };
    if (std::ranges::any_of(rings, meets)) add(" 与另一座圈重叠，可调整炮塔位置。", position);
    rings.push_back(ring);
    if (WeaponLayout::drive_index(context.design, ModuleKind::TRAVERSE_UNIT, id_of(turret)) < 0)
      add(" 未安装方向机，可低速手动旋转。", position);
  }
}

// ---- Axles

void check_axles(const DesignContext& context, Issues& issues) {
  constexpr double FARTHEST = 1.1;  // m from a hub to the hull
  if (!RoadLayout::active(context.design)) return;
  const Array axles = context.design.dict("road").array("axles");
  for (int i = 0; i < int(axles.size()); ++i) {
    // The hub on side 0 stands for the whole axle, so an axle gives at most one issue.
    const Vec3 hub = RoadLayout::center(axles.dict(i), 0);
    // Plates that were taken out still count as hull here, and so do floors; a missing plate alone
    // does not make an axle float.
    const Plate::Wanted near{.host = 0, .farthest = FARTHEST, .floors = true, .removed = true};
    if (Plate::nearest(*Plate::frames(context, true), hub, near)) continue;
    issues.push_back({.page = "road_wheels",
                      .text = Text::format("第 %d 轴离开车体，车轮悬空。可调整轮距、高度或前后位置。", i + 1),
                      .index = i,
                      .point = hub,
                      .side = 0,
                      .blocking = false});
  }
}

// ---- Tracks

// The hull may have become shorter or narrower than its tracks.
void check_tracks(const DesignContext& context, int side, Issues& issues) {
  constexpr double BESIDE = 0.45, BEYOND = 0.25;  // m from the hull; m more than that for an end wheel
  const Dict &design = context.design, running = design.dict("running");
  // Vehicles on axles are left to check_axles, and a side without a belt has nothing to check.
  if (RoadLayout::active(design) || !TrackWheels::has_belt(design, side)) return;
  const auto away = [&](const Vec3& center, double width) {
    // Measured from the wheel's inner face, not its centre. Side 0 lies at negative x, so the hull
    // is towards +x: a wheel 0.4 m wide with its centre at −1.4 is measured from −1.2.
    const Vec3 inner = center + Vec3((side == 0 ? width : -width) / 2, 0, 0);
    const Plate::Wanted hull{.host = 0, .floors = true, .removed = true};
    const std::optional<MountSpot> near = Plate::nearest(*Plate::frames(context, true), inner, hull);
    // If no spot on the hull is found, the distance reads 0 and that wheel raises nothing.
    return near ? near->distance : 0;
  };
  const auto add = [&](std::string_view what, std::string_view cure, const Vec3& at) {
    issues.push_back(
        {.page = "running",
         .text = Text::format("%s侧%s离开车体，车轮悬空。可减小%s。", SIDE_NAMES[side], what, cure),
         .point = at,
         .side = side,
         .blocking = false});
  };

  double beside = INF;  // of the innermost: staggered wheels stand farther out
  for (const Dict& wheel : records(design.array("wheels").array(side)))
    beside =
        std::min(beside, away(wheel_anchor(design, side, wheel), TrackWheels::road_width(running, wheel)));
  const std::vector<RunningLayout::EndSupport> ends = RunningLayout::fixed_layout(design, side);
  // When the road wheels themselves are too far out, one issue speaks for the side and the end
  // wheels are not judged.
  if (beside > BESIDE) return add("履带", "轮组侧偏", ends[0].point);
  for (const RunningLayout::EndSupport& end : ends) {
    // End wheels are judged relative to the road wheels: if those stand 0.1 m from the hull, an
    // end wheel is told beyond 0.35 m. Return rollers are exempt.
    if (end.role != TrackWheels::Role::ROLLER && away(end.point, end.width) > beside + BEYOND)
      add(TrackWheelCatalog::ROLES[end.role], "端轮外伸距离或轮间距", end.point);
  }
}

// ---- Parts on the outside

void check_mounts(const DesignContext& context, std::string_view list, Issues& issues) {
  const Array parts = context.design.array(list);
  const Shared<MountFrames> frames = Plate::frames(context);
  for (int i = 0; i < int(parts.size()); ++i) {
    const Dict part = parts.dict(i);
    const Dict mount = part.dict("mount");
    if (part.has("external")) {
      // An external part that never had a mount is given one that says its surface is missing, so
      // it goes through the same lookup as a part that lost its plate.
      const Dict sought = part.has("mount") ? mount : Dict{{"surface_missing", true}};
      const MountFrame* frame = Plate::frame_for(*frames, sought);
      if (!frame || !frame->present) {
        issues.push_back({.page = std::string(External::page(part)),
                          .text = External::label(part) + "缺少有效安装面，请重新吸附。",
                          .index = i,
                          .point = part.vec3("p")});
        // Told already, so the same part is not listed again as provisional below.
        continue;
      }
    }
    const bool lost = mount.flag("surface_missing") && !part.has("era");  // the compiler tells of tiles
    if (!part.flag("provisional") && !lost) continue;
    issues.push_back({.page = std::string(Outfit::page(list, part)),
                      .text = Text::format("部件 #%d 使用暂定安装位，可手动移动。", i + 1),
                      .index = i,
                      .point = part.vec3("p"),
                      .blocking = false});
  }
}

// Layered armour keeps a distance of its own.
std::string_view adrift(const DesignContext& context, const Dict& part) {
  constexpr double FAR = 0.2, SUNK = 0.75;  // m more than that; share
  // The distance allowed grows with the recipe's gap: with a gap of 0.3 m the part may stand up to
  // 0.5 m off. Beyond that it floats, and sinking is not tried.
  if (distance_to_armor(context, "armor", part) > part.dict("composite").real("gap") + FAR) return IN_THE_AIR;
  const Vec3 size(part.real("width"), part.real("height"), part.real("thickness") / 1000);
  const Transform pose = Plate::pose(part, *Plate::frames(context, true));
  // Thickness is stored in millimetres, hence the division above. The pose is lowered by half the
  // height, and −1 leaves out no host, so the armour that carries the part counts too.
  const bool sunk = covered(context, pose * at(-UP * (size.y / 2)), size, -1) > SUNK;
  return sunk ? " 陷入装甲。可移到装甲表面。" : "";
}

void check_layered_armor(const DesignContext& context, Issues& issues) {
  const Array parts = context.design.array("armor");
  for (int i = 0; i < int(parts.size()); ++i) {
    const Dict part = parts.dict(i), recipe = part.dict("composite");
    // check_mounts speaks of these parts, and a second issue about their place would repeat it.
    const bool told = part.flag("provisional") || part.dict("mount").flag("surface_missing");
    // An empty recipe marks a plain plate, which keeps no gap; layers flagged as inside are not
    // measured against the surface either.
    if (recipe.empty() || recipe.flag("inside") || told) continue;
    const std::string_view fault = adrift(context, part);
    if (fault.empty()) continue;
    issues.push_back({.page = std::string(Outfit::page("armor", part)),
                      .text = Outfit::label("armor", part, i) + std::string(fault),
                      .index = i,
                      .point = part.vec3("p"),
                      .blocking = false});
  }
}

// ---- What stands on plates that were taken out

class Gaps {
 public:
  // Finds parts that stood on a plate since taken out. Frames that are not present are copied into
  // gone_ and marked present in the copy, so that nearest accepts them without being asked for
  // removed plates. kept_ is shared with others and stays unchanged.
  Gaps(const DesignContext& context, Issues& issues)
      : context_(context), issues_(issues), kept_(Plate::frames(context)) {
    for (const MountFrame& frame : *kept_)
      if (!frame.present) gone_.emplace_back(frame).present = true;
  }

  void check() {
    // With no plate taken out there is nothing to compare, and the walks over the lists are
    // spared.
    if (gone_.empty()) return;
    const Dict& design = context_.design;
    each("armor", [&](const Dict& part, int i) {
      if (part.has("era") || part.has("external")) return;  // told with their other faults
      look(mount_host(part), Plate::pose(part, *kept_).origin, "armor", part, i);
    });
    each("accessories", [&](const Dict& part, int i) {
      // Measured at the accessory's foot, where it touches the armour, not at its origin, which
      // may be farther from the plate than NEAR allows.
      look(Addons::host(part), Addons::pose(part, *kept_, context_) * Vec3(0, Addons::foot(part), 0),
           "accessories", part, i);
    });
    each("guns", [&](const Dict& gun, int i) {
      // A gun that is not exposed does not stand on a plate, so its foot has no meaning here.
      if (!WeaponLayout::weapon_exposed(context_, gun)) return;
      look(host_of(gun), foot(context_, gun), gun_page(gun), WeaponLayout::label(design, "guns", id_of(gun)),
           i);
    });
  }

 private:
  // Walks a list by place, since the issue needs the index. Entries flagged surface_missing are
  // passed over, as check_mounts deals with those among armour and accessories.
  template <class Look>
  void each(const char* list, Look look) {
    const Array parts = context_.design.array(list);
    for (int i = 0; i < int(parts.size()); ++i)
      if (!parts.dict(i).dict("mount").flag("surface_missing")) look(parts.dict(i), i);
  }

  void look(int host, const Vec3& at, std::string_view list, const Dict& part, int index) {
    look(host, at, std::string(Outfit::page(list, part)), Outfit::label(list, part, index), index);
  }
  void look(int host, const Vec3& at, std::string page, const std::string& label, int index) {
    // A part is told when a missing plate of its host is within 0.08 m and no remaining plate is
    // about as near. With the gap at 0.03 m, a plate at 0.04 holds the part, because 0.04 <= 0.05;
    // one at 0.09 does not. The margin keeps parts at a shared edge quiet.
    constexpr double NEAR = 0.08, HOLDS = 0.02;  // m
    const std::optional<MountSpot> gone = Plate::nearest(gone_, at, {.host = host});
    if (!gone || gone->distance > NEAR) return;
    const std::optional<MountSpot> kept = Plate::nearest(*kept_, at, {.host = host});
    if (kept && kept->distance <= gone->distance + HOLDS) return;
    issues_.push_back({.page = std::move(page),
                       .text = label + " 所在的装甲板已拆除，部件悬空。可装回装甲板或移动部件。",
                       .index = index,
                       .point = at,
                       .blocking = false});
  }

  // References, so a Gaps must not outlive the context and the list; inspect uses it as a
  // temporary.
  const DesignContext& context_;
  Issues& issues_;
  const Shared<MountFrames> kept_;
  MountFrames gone_;
};

// ---- What is missing

bool nobody_need_load(const Dict& design) {
  const Array guns = design.array("guns");
  // Without any gun the answer is false, so an unarmed design is still told that it lacks a
  // loader.
  return !guns.empty() &&
         std::ranges::none_of(records(guns), [&](const Dict& gun) { return waits_for_loader(design, gun); });
}

// Where somebody aims, but not all guns.
void check_gunners(const DesignContext& context, Issues& issues) {
  const Array guns = context.design.array("guns");
  // guns_without gives station ids, while an issue needs the place in the list, hence the search.
  // The ids come from this same design, and the result is dereferenced without a test for the end.
  for (const int id : guns_without(context, Duty::GUNNER)) {
    const auto is_it = [id](const Value& gun) { return id_of(gun.dict()) == id; };
    const auto gun = std::ranges::find_if(guns, is_it);
    issues.push_back({.page = gun_page((*gun).dict()),
                      .text = WeaponLayout::label(context.design, "guns", id) +
                              " 没有炮手。可在「成员岗位」增加炮手，或调整负责火炮。",
                      .index = int(gun - guns.begin()),
                      .point = WeaponLayout::gun_pose(context, (*gun).dict()).origin,
                      .blocking = false});
  }
}

void check_missing(const DesignContext& context, Issues& issues) {
  const Dict& design = context.design;
  const Array modules = design.array("modules"), accessories = design.array("accessories");
  const auto missing = [](ModuleKind kind, const char* text = "") {
    return Text::format("缺少%s", module_spec(kind).name) + text;
  };
  for (const ModuleKind kind : {ModuleKind::ENGINE, ModuleKind::FUEL}) {
    const auto is_it = [&](const Value& part) { return module_kind(part.dict()) == kind; };
    // Engine, fuel and exhaust leave blocking at its default; a missing crew role clears it.
    if (std::ranges::none_of(modules, is_it))
      issues.push_back({.page = "power", .text = missing(kind, "。")});
  }
  const auto is_exhaust = [](const Value& part) { return Addons::is_exhaust(part.dict().text("type")); };
  if (std::ranges::none_of(accessories, is_exhaust))
    issues.push_back({.page = "exhaust", .text = "缺少排气。请在「杂项 → 排气系统」至少安装一件。"});
  for (const Duty role : {Duty::DRIVER, Duty::GUNNER, Duty::LOADER}) {
    // One crew module may hold several roles, so a single member can satisfy more than one pass of
    // this loop.
    const auto has_it = [&](const Value& part) {
      return std::ranges::count(Staffing::roles(part.dict()), role) > 0;
    };
    // With at least one gunner aboard, the guns are judged one by one. With none, a single issue
    // below covers them all.
    if (role == Duty::GUNNER && std::ranges::any_of(modules, has_it)) check_gunners(context, issues);
    if (std::ranges::any_of(modules, has_it) || (role == Duty::LOADER && nobody_need_load(design))) continue;
    issues.push_back({.page = "crew",
                      .text = missing(module_kind(Staffing::ROLES[role]), "，试车时相应操作受限。"),
                      .blocking = false});
  }
}

}  // namespace

// Concerns machine guns that stand on deck; coaxial, ball and cupola mounts, and other guns, get
// the empty answer, which means no fault. The tests run from the stand to the muzzle and then
// along the barrel, and the first fault is returned.
std::string_view misplaced(const DesignContext& context, const Dict& gun) {
  constexpr double FARTHEST = 0.12;  // m
  constexpr Vec3 ROOM(0.2, 0.4, 0.4);
  const bool on_deck = is_machine_gun(gun) && MG::mount(gun) != MG::COAX && MG::mount(gun) != MG::BALL;
  if (!on_deck || WeaponLayout::cupola_mount(context, gun)) return {};
  const int host = host_of(gun);
  const Vec3 stands = foot(context, gun);
  // The gun's own host is left out, since it stands right on that armour.
  if (covered(context, at(stands), ROOM, host) > HIDDEN) return " 被上方的炮塔或车体遮住。可移动部件。";
  // Taken-out plates count as a footing here, so a gun over such a gap is not called floating;
  // Gaps tells of it instead.
  const Plate::Wanted near{.host = host, .farthest = FARTHEST, .removed = true};
  if (!Plate::nearest(*Plate::frames(context, true), stands, near)) return IN_THE_AIR;
  // With −1 the gun's own host counts too, unlike in runs_into_armor, which lets machine guns sit
  // in a port.
  if (ends_in_armor(context, gun, -1)) return " 的枪口伸入装甲。可调整角度或位置。";
  return runs_through(context, gun) ? " 伸入装甲。可调整角度或位置。" : "";
}

// The checks above only append, so this order is the order in which their issues are listed. They
// do not read one another's findings; where two could tell of the same part, they test the same
// flags. The weapon profiles must have been worked out before the call.
Issues inspect(const DesignContext& context, const Weapons& weapons) {
  Issues issues;
  check_hull(context, issues);
  check_running_gear(context, issues);
  check_axles(context, issues);
  for (const int side : {0, 1}) check_tracks(context, side, issues);
  check_guns(context, weapons, issues);
  check_turrets(context, issues);
  check_mounts(context, "armor", issues);
  check_mounts(context, "accessories", issues);
  check_layered_armor(context, issues);
  Gaps(context, issues).check();
  std::ranges::move(loose_parts(context), std::back_inserter(issues));
  const Issues inside = module_issues(context, weapons);
  issues.insert(issues.end(), inside.begin(), inside.end());
  check_missing(context, issues);
  return issues;
}

}  // namespace tess::Design
