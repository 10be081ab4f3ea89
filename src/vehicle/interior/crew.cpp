/*
 * Decides whether equipment boxes and crew bodies fit into the hull, a turret or a turret's ring,
 * and if not, where and how far they stick out. room() gathers the walls and ring measures of a
 * zone and remembers them with the design context; outside() then tests a box against that Room,
 * body_outside() and holds() a body. What is tested comes in the room's own space: turret space in
 * a turret, else vehicle space. Cabins built of planes are tested wall by wall, free structures
 * against their closed skin.
 */
#include "vehicle/interior/crew.hpp"

#include <algorithm>

#include "kernels/closed_solid.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Crew {

Vec3 gun_relative(const Dict& gun, GunPart part) {
  const double scale = Arms::mechanism_scale(gun);
  switch (part) {
    case GunPart::BREECH:
      return Vec3(0, 0, 0.45) * scale;
    case GunPart::RECOIL_UNIT:
      return Vec3(0, -0.21, 0.41) * scale;
    case GunPart::ELEVATION_UNIT:
      return Vec3(-0.22, -0.045, 0.16) * scale;
  }
  return Vec3(0.0);
}

// ---- Rooms

namespace {

constexpr std::string_view TURRET_WALL = "炮塔内壁", RING_EDGE = "座圈边缘", LOCAL_WALL = "局部舱壁",
                           NO_TURRET = "炮塔尚未安装";

struct Wall {
  Plane plane;
  int index = 0;
  std::string_view name;
};

// The inside of one host.
struct Cabin {
  Dict structure;
  Shared<Hull::PlaneLists> planes;
  std::vector<std::vector<Wall>> walls;  // those that are there, by segment
  // When this is set, `walls` stays empty, and the tests choose their method by it.
  Shared<ArmorSolid> free;               // of a free structure, instead of the planes
};

Cabin make_cabin(const DesignContext& context, int host) {
  Cabin cabin{
      .structure = context.structure(host), .planes = Hull::walls(context, host), .walls = {}, .free = {}};
  if (Free::active(cabin.structure)) {
    cabin.free = Free::solid(cabin.structure, ArmorSide::INNER);
    return cabin;
  }
  const bool stepped = cabin.planes->size() == 2;
  for (const std::vector<Plane>& planes : *cabin.planes) {
    // Must be read before emplace_back below: only while `walls` is still empty is this the lower
    // part of a stepped hull.
    const bool lower = stepped && cabin.walls.empty();
    std::vector<Wall>& walls = cabin.walls.emplace_back();
    for (int i = 0; i < int(planes.size()); ++i) {
      const int panel = Hull::geometry_panel(cabin.structure, planes[i], i, lower);
      // A plate that is taken out leaves no wall, so bodies may reach through there. The others
      // keep their plane's index `i`, whatever was skipped before them.
      if (!Armor::present(cabin.structure, panel)) continue;
      const std::string_view name = host ? TURRET_WALL : Hull::WALL_NAMES[Hull::face_zone(planes, i, lower)];
      walls.push_back({planes[i], i, name});
    }
  }
  return cabin;
}

}  // namespace

struct Room {
  Shared<Cabin> hull;
  bool in_turret = false;
  // In a turret only:
  Shared<Cabin> turret;  // none when it is missing
  Transform pose;        // turret space → vehicle space
  double floor = 0;      // m, turret space
  double roof = 0;       // m, vehicle space: the hull's, from inside, below the turret
  double passage = 0;    // m, radius of the way down through the ring; 0 when the room ends at the floor
  // Set only for the ring zone of a ring-mounted turret; the box tests take its presence as the
  // sign of such a room.
  std::optional<double> hole;  // m, radius that equipment in the ring may fill
};

namespace {

struct Notes {
  Remembered<Shared<Cabin>> cabins;
  Remembered<Shared<Room>> rooms, ring_rooms;
};

Shared<Cabin> cabin(const DesignContext& context, int host) {
  return context.notes<Notes>().cabins.get(
      host, [&] { return std::make_shared<Cabin>(make_cabin(context, host)); });
}

Room make_room(const DesignContext& context, int host, bool ring) {
  // Host 0 or a missing turret ends with `in_turret` set and `turret` null, which the tests report
  // as a turret not yet installed.
  Room room{.hull = cabin(context, 0), .in_turret = true};
  const Dict turret = host ? context.structure(host) : Dict();
  if (turret.empty()) return room;
  room.turret = cabin(context, host);
  room.pose = WeaponLayout::turret_pose(context, turret);
  room.floor = Hull::cabin_floor(context, host);
  room.roof = WeaponLayout::roof(context, ArmorSide::INNER, turret.vec3("p"));
  if (ring && WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING) {
    constexpr double RIM = 0.045;  // m that the ring's teeth take
    room.passage = WeaponLayout::ring_aperture(turret);
    // A ring radius of 1 m leaves a hole of 0.955 m for equipment.
    room.hole = WeaponLayout::ring_radius(turret) - RIM;
  }
  return room;
}

}  // namespace

Shared<Room> room(const DesignContext& context, int host, std::string_view zone) {
  Notes& notes = context.notes<Notes>();
  const auto make = [&](Room made) { return std::make_shared<Room>(std::move(made)); };
  // The hull's room is the same whatever host is given, so it is kept under 0, a key that no
  // turret uses.
  if (zone == "hull") return notes.rooms.get(0, [&] { return make({.hull = cabin(context, 0)}); });
  // Not remembered: under key 0 it would be mixed up with the hull's room.
  if (host == 0) return make(make_room(context, 0, false));
  const bool ring = zone == "ring";
  Remembered<Shared<Room>>& rooms = ring ? notes.ring_rooms : notes.rooms;
  return rooms.get(host, [&] { return make(make_room(context, host, ring)); });
}

// ---- Equipment

namespace {

std::optional<WallContact> cabin_outside(const Cabin& hull, const Box& box) {
  if (hull.free) return Free::extent_issue(*hull.free, box);
  return Hull::cabin_outside(*hull.planes, box, hull.structure);
}

std::optional<WallContact> turret_outside(const Room& room, const Box& box) {
  const Cabin& turret = *room.turret;
  // With a ring hole the floor is no limit; ring_outside() checks what goes down through it.
  const bool skip_floor = room.hole.has_value();
  std::optional<WallContact> contact =
      turret.free ? Free::extent_issue(*turret.free, box, skip_floor)
                  : Hull::outside(turret.planes->front(), box,
                                  {.structure = turret.structure, .skip_floor = skip_floor});
  // The contact moves to vehicle space and drops the wall's index, as `place` already names the
  // turret's wall.
  if (!contact) return {};
  return WallContact{
      .place = std::string(TURRET_WALL), .point = room.pose * contact->point, .depth = contact->depth};
}

// Equipment in the ring must fit its hole, and what hangs below it the hull.
std::optional<WallContact> ring_outside(const Room& room, const Box& box) {
  // The ring's axis is the origin of turret space, and the box's point farthest from it is a
  // corner, so four corners settle the fit. With a hole of 0.955 m, a corner at (0.6, 0.8) is 1 m
  // out, thus 0.045 m beyond. The first corner that fails is reported, not the worst.
  constexpr double TOLERANCE = 0.001;
  for (const Vec2& corner : {Vec2(box.low.x, box.low.z), Vec2(box.high.x, box.low.z),
                             Vec2(box.low.x, box.high.z), Vec2(box.high.x, box.high.z)}) {
    const double beyond = length(corner) - *room.hole;
    if (beyond <= TOLERANCE) continue;
    return WallContact{
        .place = std::string(RING_EDGE), .point = room.pose * Vec3(corner.x, 0, corner.y), .depth = beyond};
  }
  Box below = box;
  // The hull's roof is a height in vehicle space; less the turret's origin it becomes one in
  // turret space. A roof at 0.8 m under an origin at 0.9 m cuts the box at −0.1 m.
  below.high.y = std::min(box.high.y, room.roof - room.pose.origin.y);
  // Nothing of the box reaches below the hull's roof, so the hull has no say.
  if (below.high.y <= below.low.y) return {};
  return cabin_outside(*room.hull, transformed(below, room.pose));
}

}  // namespace

std::optional<WallContact> outside(const Room& room, const Box& box, bool floor_mounted) {
  if (!room.in_turret) return cabin_outside(*room.hull, box);
  if (!room.turret) return WallContact{.place = std::string(NO_TURRET), .point = box.center(), .depth = 0.01};
  if (room.hole) {
    const Box standing = transformed(box, room.pose);
    // Equipment on the hull floor that ends below the hull's roof need not fit the ring's hole,
    // only the hull.
    if (floor_mounted && standing.high.y <= room.roof + 0.001) return cabin_outside(*room.hull, standing);
    if (std::optional<WallContact> contact = ring_outside(room, box)) return contact;
  }
  return turret_outside(room, box);
}

// ---- Bodies

namespace {

// Samples of one piece of a body, in the space of the cabin they are tested against.
struct Clump {
  std::vector<Vec3> points;
  Box bounds;

  void add(const Vec3& point) {
    points.push_back(point);
    bounds.add(point);
  }
};
using Clumps = std::vector<Clump>;

// Null means no contact and loses to any contact; at equal depth `a` stays.
std::optional<WallContact> deeper(std::optional<WallContact> a, std::optional<WallContact> b) {
  return b && (!a || b->depth > a->depth) ? std::move(b) : std::move(a);
}

std::optional<WallContact> through_planes(const Cabin& cabin, const Clumps& samples) {
  const bool stepped = cabin.walls.size() == 2;
  const double seam = cabin.planes->front()[Armor::ROOF].d;
  const Wall* deepest = nullptr;
  Vec3 point{0.0};
  // Starting at the margin lets samples up to that far beyond a wall pass; from then on only a
  // deeper one replaces the find.
  double depth = BODY_WALL_MARGIN;
  int segment = -1;
  for (int i = 0; i < int(cabin.walls.size()); ++i) {
    for (const Wall& wall : cabin.walls[i]) {
      for (const Clump& clump : samples) {
        // The corner of the bounds farthest along the normal is at least as far out as every
        // sample, so the whole clump can be skipped.
        if (wall.plane.distance(clump.bounds.support(wall.plane.normal)) <= depth) continue;
        for (const Vec3& sample : clump.points) {
          // In a stepped hull each sample answers to one part only: above the lower part's roof to
          // the upper walls, else to the lower ones. Otherwise the lower roof would stop a body
          // that stands up into the upper part.
          if (stepped && (sample.y > seam) != (i == 1)) continue;
          const double beyond = wall.plane.distance(sample);
          if (beyond <= depth) continue;
          depth = beyond;
          deepest = &wall;
          point = wall.plane.project(sample);
          segment = stepped ? i : -1;
        }
      }
    }
  }
  if (!deepest) return {};
  return WallContact{std::string(deepest->name), point, depth, deepest->index, segment};
}

// `center` must lie in the same space as the samples: a ray from each outside sample towards it
// finds the wall that was crossed.
std::optional<WallContact> through_skin(const Cabin& cabin, const Clumps& samples, const Vec3& center) {
  constexpr double UNKNOWN_DEPTH = 0.065;
  std::optional<WallContact> deepest;
  double depth = BODY_WALL_MARGIN;
  for (const Clump& clump : samples) {
    for (const Vec3& sample : cabin.free->space->outside(clump.points)) {
      const std::optional<SkinHit> wall = Free::hit(*cabin.free, sample, normalized(center - sample));
      // Measured square to the wall, not along the ray, so a slanting ray doesn't exaggerate the
      // depth. A ray that meets no wall counts as a fixed depth.
      const double beyond = wall ? std::abs(dot(wall->normal, sample - wall->point)) : UNKNOWN_DEPTH;
      if (beyond <= depth) continue;
      depth = beyond;
      deepest = WallContact{.place = std::string(LOCAL_WALL), .point = sample, .depth = depth};
    }
  }
  return deepest;
}

std::optional<WallContact> through_walls(const Cabin& cabin, const Clumps& samples, const Vec3& center) {
  return cabin.free ? through_skin(cabin, samples, center) : through_planes(cabin, samples);
}

}  // namespace

namespace {

// Of the pieces from `first` up to `last`.
std::optional<WallContact> pieces_outside(const Room& room, const Anatomy::Body& body, std::size_t first,
                                          std::size_t last) {
  const Vec3 center = body.bounds.center();
  if (room.in_turret && !room.turret)
    return WallContact{.place = std::string(NO_TURRET), .point = center, .depth = 0.1};

  constexpr double FLOOR_TOLERANCE = 0.004, ROOF_TOLERANCE = 0.008;
  // A free skin need not be convex: it can cut an edge whose two ends are both inside.
  const bool edges = room.hull->free || (room.turret && room.turret->free);
  // One clump for each piece, counted from `first`, so that the bounds stay tight and the quick
  // rejection works.
  Clumps in_turret(last - first), in_hull(last - first);
  std::optional<WallContact> rim;
  for (std::size_t i = first; i < last; ++i) {
    for (const Vec3& sample : Anatomy::samples(body, body.pieces[i], edges)) {
      if (!room.in_turret) {
        // Samples are sorted by the cabin that must hold them. Without a passage the turret takes
        // all of them, so feet below its floor meet the floor as a wall.
        in_hull[i - first].add(sample);
      } else if (room.passage == 0 || sample.y >= room.floor - FLOOR_TOLERANCE) {
        in_turret[i - first].add(sample);
      } else {
        const Vec3 below = room.pose * sample;
        // Below the turret floor a sample must keep within the passage's radius around the ring's
        // axis.
        const double beyond = length(Vec2(sample.x, sample.z)) - room.passage;
        if (beyond > BODY_WALL_MARGIN)
          rim = deeper(rim, WallContact{.place = std::string(RING_EDGE), .point = below, .depth = beyond});
        // Between the hull's roof and the turret floor a sample lies in neither cabin, and only
        // the rim limits it.
        if (below.y <= room.roof + ROOF_TOLERANCE) in_hull[i - first].add(below);
      }
    }
  }

  if (!room.in_turret) return through_walls(*room.hull, in_hull, center);
  std::optional<WallContact> contact = through_walls(*room.turret, in_turret, center);
  if (contact) {
    contact->point = room.pose * contact->point;
    // The index belongs to a turret plane and would be taken for a wall of the hull; `place` names
    // the wall instead.
    contact->wall = contact->segment = -1;
  }
  return deeper(deeper(contact, rim), through_walls(*room.hull, in_hull, room.pose * center));
}

}  // namespace

std::optional<WallContact> body_outside(const Room& room, const Anatomy::Body& body) {
  return pieces_outside(room, body, 0, body.pieces.size());
}

// `limb` carries the piece that failed last into the next call, where it is tried first, so a pose
// that fails the same way is rejected early. With 5 pieces and `limb` 3 the order is 3, 4, 0, 1,
// 2. The remainder keeps it in range if the next body has fewer pieces; a body without pieces fits
// and leaves it unchanged.
bool holds(const Room& room, const Anatomy::Body& body, std::size_t& limb) {
  const std::size_t count = body.pieces.size(), first = limb;
  for (std::size_t i = 0; i < count; ++i) {
    limb = (first + i) % count;
    if (pieces_outside(room, body, limb, limb + 1)) return false;
  }
  return true;
}

}  // namespace tess::Crew
