/*
 * Finds hatches, optics, plates and accessories that are buried in armour, hidden under another
 * body or hanging in the air, and reports each as a non-blocking issue. Bodies answers whether a
 * point in vehicle space lies in a hull or turret, Block turns a part into sample points, and
 * Inspector compares the shares of those points with its thresholds. The free functions at the end
 * offer the same measures for a single part, and one of them swings a gun through a full turn to
 * see what it strikes. Everything rests on sampled points, so the results are approximate.
 */
#include "vehicle/compiler/loose_parts.hpp"

#include <algorithm>

#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/outfit.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

// The armoured bodies of hull and turrets with their rings, to ask about points in vehicle space.
class Bodies {
 public:
  // Each body keeps the inverse of its pose, so a query moves one point into the host's axes
  // instead of moving all solids into the vehicle's.
  explicit Bodies(const DesignContext& context) {
    for (const int host : context.hosts()) {
      Body body{host, WeaponLayout::host_pose(context, host).rigid_inverse(), Hull::solids(context, host)};
      for (const std::shared_ptr<const ArmorSolid>& solid : body.solids)
        for (const Vec3& point : solid->points) body.bounds.add(point);
      const Dict turret = host == 0 ? Dict() : context.structure(host);
      // Other mounts leave ring and ring_height at 0, and then no height can meet the ring test in
      // holds.
      if (host != 0 && WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING) {
        body.ring = WeaponLayout::ring_radius(turret);
        body.ring_height = WeaponLayout::ring_height(turret) + 0.12;  // it reaches into the roof
      }
      bodies_.push_back(std::move(body));
    }
  }

  // The default of -1 matches no host, so every body counts. Callers pass a part's own host to ask
  // about the others only.
  bool hold(const Vec3& at, int except = -1) const {
    return std::ranges::any_of(bodies_,
                               [&](const Body& body) { return body.host != except && body.holds(at); });
  }
  // The hull is skipped, which leaves its number 0 free to mean that nothing was found.
  int turret_at(const Vec3& at, int except) const {  // 0: none
    const auto found = std::ranges::find_if(
        bodies_, [&](const Body& body) { return body.host != 0 && body.host != except && body.holds(at); });
    return found == bodies_.end() ? 0 : found->host;
  }

 private:
  struct Body {
    int host;
    Transform to_host;
    ArmorSolids solids;
    Box bounds;
    double ring = 0, ring_height = 0;  // m below the turret

    bool holds(const Vec3& at) const {
      constexpr double SKIN = 0.02;  // m
      const Vec3 local = to_host * at;
      // The ring is a cylinder hanging below the turret's origin. It is not part of bounds, so it
      // has to be tested before the box. With a ring_height of 0.4, a point at y = -0.3 within the
      // radius is held, and one at -0.5 is not.
      if (local.y <= 0 && local.y > -ring_height && std::hypot(local.x, local.z) < ring) return true;
      return bounds.contains(local) && std::ranges::any_of(solids, [&](const auto& solid) {
               return Hull::encloses(*solid, local, SKIN);
             });
    }
  };
  std::vector<Body> bodies_;
};

// Building the solids is costly, so they are made on first use and kept in the context's notes
// under the local type. The reference is good only as long as the context.
const Bodies& bodies(const DesignContext& context) {
  struct Notes : Once<Bodies> {};
  return context.notes<Notes>().get([&] { return Bodies(context); });
}

// A part as a box in its own axes.
struct Block {
  Transform pose;
  Box box;

  // Gives 27 points, beginning with the middle of the lower face.
  std::vector<Vec3> points() const {  // its corners, the middles of its edges and faces, and its own
    std::vector<Vec3> points;
    for (const double y : {0.0, 0.5, 1.0})  // the lower side first: there it stands
      for (const double x : {0.5, 0.0, 1.0})
        for (const double z : {0.5, 0.0, 1.0}) points.push_back(at({x, y, z}));
    return points;
  }

  // How much of it lies where the test is true, or of its lowest quarter.
  template <class Test>
  double share(Test test, bool foot = false) const {
    // Samples the centres of 64 equal cells. The y cell comes from i / 16, so the first 16 cells
    // are the lowest layer, and the foot test simply stops there. For i = 21 the cell is (1, 1,
    // 1), whose centre lies at 0.375 along each axis.
    constexpr int CELLS = 4;  // along each axis
    const int count = CELLS * CELLS * (foot ? 1 : CELLS);
    int found = 0;
    for (int i = 0; i < count; ++i)
      found += test(at((Vec3(i % CELLS, i / CELLS / CELLS, i / CELLS % CELLS) + 0.5) / double(CELLS)));
    return double(found) / count;
  }

 private:
  Vec3 at(const Vec3& share) const { return pose * (box.low + box.size() * share); }
};

class Inspector {
 public:
  explicit Inspector(const DesignContext& context)
      : context_(context), bodies_(bodies(context)), plates_(Plate::frames(context, true)) {}

  // Moves the collected issues out, so an Inspector can be asked only once. The order of the calls
  // is the order of the findings.
  Issues find() {
    look_at_hatches();
    look_at_devices();
    for (const char* list : {"armor", "accessories"}) look_at_parts(list);
    return std::move(issues_);
  }

  // Gives 0 as soon as one point lies inside a body, and INF when no surface is found.
  double distance_to_armor(std::string_view list, const Dict& part) const {
    double least = INF;
    for (const Vec3& at : block_of(list, part).points()) {
      if (bodies_.hold(at)) return 0;
      // The best distance so far limits the next search, so each hit can only keep or lower it.
      const std::optional<MountSpot> near =
          Plate::nearest(surfaces(part), at, {.farthest = least, .floors = true});
      if (near) least = near->distance;
    }
    return least;
  }

 private:
  void add(std::string_view list, int index, const Vec3& at, std::string_view fault) {
    const Dict part = context_.design.array(list).dict(index);
    issues_.push_back({.page = std::string(Outfit::page(list, part)),
                       .text = Outfit::label(list, part, index) + std::string(fault),
                       .index = index,
                       .point = at,
                       .blocking = false});
  }

  // ---- On the roof

  static Vec3 room(const Dict& hatch) {  // with what stands up on a flat lid
    // Even a flat lid is given 0.14 m of height, so there is something to measure for cover.
    return {hatch.real("width"), std::max(0.14, Hatch::pivot_height(hatch)), hatch.real("length")};
  }

  void look_at_hatches() {
    const Array hatches = context_.design.array("hatches");
    for (int i = 0; i < int(hatches.size()); ++i) {
      const Dict hatch = hatches.dict(i);
      const int host = host_of(hatch);
      const Transform host_pose = WeaponLayout::host_pose(context_, host);
      const Hatch::Fittings& fitted = opened_armor(context_, host, true)->fittings;
      // Fittings are matched by the hatch's index, not by position, since a hatch that could not
      // be fitted has none. That absence is itself the finding.
      const auto fitting = std::ranges::find(fitted, i, &Hatch::Fitting::index);
      if (fitting == fitted.end())
        add("hatches", i, host_pose * hatch.vec3("p"),
            " 未能安装：安装面支撑不足或与其他舱口冲突。可移动或缩小舱口。");
      else if (covered(context_, host_pose * fitting->visual, room(hatch), host) > SUNK)
        add("hatches", i, host_pose * fitting->pose.origin, COVERED);
    }
  }

  void look_at_devices() {
    const Array optics = context_.design.array("optics");
    for (int i = 0; i < int(optics.size()); ++i) {
      const Dict device = optics.dict(i);
      const MountFrame* frame = Plate::frame_for(*plates_, device.dict("mount"));
      // Has to stay ahead of the lines below, which dereference the frame and index DEVICES by the
      // device's type.
      if (!Observation::fits(device, frame)) continue;  // told by the compiler
      const Transform stands{frame->standing(), Observation::surface(device, *frame)};
      const Vec3 size = Observation::DEVICES[device.whole("type")].size;
      // The device's own host is left out, so only other bodies can cover it. Optics tolerate less
      // than hatches: 7 of 64 cells (0.109) are too many, while a hatch is reported from 17 cells
      // on.
      if (covered(context_, stands, size, mount_host(device)) > REACHES_IN)
        add("optics", i, stands.origin, COVERED);
    }
  }

  // ---- Plates, tiles and what is carried along

  static bool goes_with_another(const Dict& part) {  // or is told of elsewhere
    return part.has("composite") || (part.has("external") && !part.has("mount")) ||
           part.is("decor_carrier", "storage") || part.dict("mount").whole("gun_id") > 0 ||
           part.dict("mount").flag("surface_missing") || part.flag("provisional");
  }

  Block block_of(std::string_view list, const Dict& part) const {
    if (list == "accessories") {
      const Vec3 size = Addons::base_size(part) * Addons::stretch(part);
      // The box is raised by half its height, so its underside rests at the foot and not at the
      // centre. Plates below are centred on their pose instead.
      return {Addons::pose(part, *plates_, context_),
              Box::around({0, Addons::foot(part) + size.y / 2, 0}, size)};
    }
    // Thickness is stored in millimetres and everything else here in metres, so 25 becomes 0.025.
    const Vec3 size(part.real("width"), part.real("height"), part.real("thickness") / 1000);
    return {Plate::pose(part, surfaces(part)), Box::around({}, size)};
  }

  const MountFrames& surfaces(const Dict& part) const {
    return part.has("era") ? *ReactiveMounts::frames(context_) : *plates_;
  }

  void look_at_parts(std::string_view list) {
    const Array parts = context_.design.array(list);
    for (int i = 0; i < int(parts.size()); ++i) {
      const Dict part = parts.dict(i);
      if (goes_with_another(part)) continue;
      const Block block = block_of(list, part);
      const std::vector<Vec3> points = block.points();
      const auto inside = [&](const Vec3& at) { return bodies_.hold(at); };
      // A part gets at most one finding: only one that is not sunk is tested for floating.
      // External plates are never reported as floating.
      if (is_sunk(list, part, block))
        add(list, i, block.pose.origin, " 陷入装甲。可移到装甲表面。");
      else if (!part.has("external") && std::ranges::none_of(points, inside) &&
               !touches(points, surfaces(part), farthest(part, block)) && !held_by_gun(part, block))
        add(list, i, block.pose.origin, " 离开装甲表面，部件悬空。可移到装甲表面。");
    }
  }

  bool is_sunk(std::string_view list, const Dict& part, const Block& block) const {
    const bool accessory = list == "accessories";
    const int host = accessory ? Addons::host(part) : mount_host(part);
    const auto inside = [&](const Vec3& at) { return bodies_.hold(at); };
    const auto inside_another = [&](const Vec3& at) { return bodies_.hold(at, host); };
    // The foot test catches tall accessories. One with its whole lowest quarter buried has 16 of
    // 64 cells inside, just 0.25 and not above SUNK, but its foot share is 1. From 13 of 16 foot
    // cells on (0.8125) it counts as sunk. The last test ignores the part's own host and is strict
    // for both lists.
    return block.share(inside) > (accessory ? SUNK : REACHES_IN) || block.share(inside, true) > FOOT_SUNK ||
           block.share(inside_another) > REACHES_IN;
  }

  // The compiler tells of tiles that sit off their plates.
  double farthest(const Dict& part, const Block& block) const {  // m
    const bool seated_tile = part.has("era") && !part.dict("mount").flag("free");
    return seated_tile || on_a_mudguard(block) ? 0.15 : 0.08;
  }

  // Plates that were taken out count: what stood on them is told of elsewhere.
  static bool touches(std::span<const Vec3> points, const MountFrames& surfaces, double farthest) {
    // One point near a surface is enough, so a part may overhang its support.
    return std::ranges::any_of(points, [&](const Vec3& at) {
      return Plate::nearest(surfaces, at, {.farthest = farthest, .floors = true, .removed = true})
          .has_value();
    });
  }

  // Stowage beside the hull stands on the sheets over its tracks or wheels.
  bool on_a_mudguard(const Block& block) const {
    constexpr double ABOVE = 0.2, BELOW = 0.15;  // m
    const Box part = transformed(block.box, block.pose);
    Box gear;
    // Only the running space on the part's own side counts, as the product is positive when both
    // centres have the same sign. A part centred on x = 0 gathers none.
    for (const Box& space : *Clearance::running_space(context_))
      if (space.center().x * part.center().x > 0) gear.add(space);
    // The part must overlap the gear in plan, with its underside near the top of it. For a top at
    // 1.0 m, that is between 0.85 and 1.2 m.
    return part.low.x < gear.high.x && part.high.x > gear.low.x && part.low.z < gear.high.z &&
           part.high.z > gear.low.z && part.low.y < gear.high.y + ABOVE && part.low.y > gear.high.y - BELOW;
  }

  // Whatever a gun carries may lie along its barrel.
  bool held_by_gun(const Dict& part, const Block& block) const {
    constexpr double BESIDE = 0.5;  // m from the barrel's axis
    if (!part.is("decor_carrier", "gun")) return false;
    const Dict gun = WeaponLayout::gun(context_.design, int(part.whole("decor_target")));
    const Transform mount = WeaponLayout::gun_pose(context_, gun);
    // The barrel runs along negative z from the gun's origin. A single sample point within BESIDE
    // of that segment is enough.
    const Vec3 muzzle = mount * Vec3(0, 0, -Arms::barrel_length(gun));
    return std::ranges::any_of(block.points(), [&](const Vec3& at) {
      return distance(at, nearest_on_segment(at, mount.origin, muzzle)) < BESIDE;
    });
  }

  static constexpr double SUNK = 0.25;  // share of a part; some boxes are cut to a turret's curves
  static constexpr double FOOT_SUNK = 0.8, REACHES_IN = 0.1;
  static constexpr std::string_view COVERED = " 被上方的炮塔或车体遮住。可移动部件。";

  const DesignContext& context_;
  const Bodies& bodies_;
  const Shared<MountFrames> plates_;
  Issues issues_;
};

}  // namespace

// Returns the share, from 0 to 1, of a box standing on the given pose that lies within bodies
// other than its host.
double covered(const DesignContext& context, const Transform& stands, const Vec3& size, int host) {
  const Block block{stands, Box::around({0, size.y / 2, 0}, size)};
  return block.share([&](const Vec3& at) { return bodies(context).hold(at, host); });
}

double distance_to_armor(const DesignContext& context, std::string_view list, const Dict& part) {
  return Inspector(context).distance_to_armor(list, part);
}

// Returns the host of the first turret or barrel struck, or 0 for none. Only the gun's own turret
// turns; the others are taken as they stand.
int turret_in_the_way(const DesignContext& context, const Dict& gun) {
  constexpr int STEPS = 180;      // of a full turn
  constexpr double APART = 0.12;  // m between points of a barrel
  const Dict turret = WeaponLayout::turret(context.design, host_of(gun));
  if (turret.empty() || gun.has("mg") || context.design.array("turrets").size() < 2 ||
      WeaponLayout::mount_mode(turret) != WeaponLayout::MountMode::RING)
    return 0;

  struct Barrel {
    int host;
    Vec3 from, to;
    double radius;
  };
  const auto barrel = [&](const Dict& of) {
    const Transform pose = WeaponLayout::gun_pose(context, of);
    return Barrel{host_of(of), pose.origin, pose * Vec3(0, 0, -Arms::barrel_length(of)),
                  Arms::tube_radii(of)[1]};
  };
  std::vector<Barrel> others;
  // Guns on the hull, on the same turret and machine guns are left out as obstacles.
  for (const Dict& other : records(context.design, "guns"))
    if (host_of(other) != host_of(gun) && host_of(other) != 0 && !other.has("mg"))
      others.push_back(barrel(other));

  const Barrel own = barrel(gun);
  const Transform seat = WeaponLayout::turret_pose(context, turret), to_seat = seat.rigid_inverse();
  // A barrel of 5 m gives int(41.67) + 1 = 42 points, about 0.119 m apart, so the gap stays below
  // APART.
  const int points = int(distance(own.from, own.to) / APART) + 1;
  for (int i = 0; i < STEPS; ++i) {
    // Read from right to left: into the turret's axes, a yaw there, and back. Without the two
    // outer steps the barrel would circle the vehicle's origin. Each step is 2 degrees.
    const Transform turned =
        seat * Transform{rotation(Angles{.yaw = 360.0 * i / STEPS}), Vec3(0.0)} * to_seat;
    // Starts at 1, so the point at the gun's origin is skipped and the muzzle is included.
    for (int k = 1; k <= points; ++k) {
      const Vec3 at = turned * lerp(own.from, own.to, double(k) / points);
      // Turret bodies are struck by the barrel's axis alone, while two barrels meet once their
      // axes are closer than the sum of their radii.
      if (const int struck = bodies(context).turret_at(at, own.host)) return struck;
      for (const Barrel& other : others)
        if (distance(at, nearest_on_segment(at, other.from, other.to)) < own.radius + other.radius)
          return other.host;
    }
  }
  return 0;
}

Issues loose_parts(const DesignContext& context) {
  return Inspector(context).find();
}

}  // namespace tess::Design
