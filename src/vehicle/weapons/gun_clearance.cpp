/*
 * Finds how far a gun can turn, pitch and recoil before its moving boxes or its barrel foul walls,
 * obstacles or port edges. `measure` gathers the surroundings into a Context, notes what already
 * touches at rest, then sweeps yaw, pitch at the yaw limits found, and finally the recoil. The
 * sweeps and the recoil search share one probe, `contacts_at`, and one judge, `blocking`, which
 * forgives contacts already there in the baseline. The Context is handed out with the result, so
 * that `recoil_at` can be asked again for other attitudes.
 */
#include "vehicle/weapons/gun_clearance.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::GunClearance {

namespace {

// ---- What touches at one attitude

struct Contact {
  enum Kind { PORT, WALL, OBSTACLE };
  // Names the same pair of things at every attitude, so that `blocking` can find a contact again
  // in the baseline and compare the depths.
  struct Key {
    Kind kind = PORT;
    int box = 0, index = 0;
    bool operator==(const Key&) const = default;
  } key;
  // `depth` is the overlap in metres, `margin` how much of it is tolerated.
  double depth = 0, margin = 0;
  std::string_view label;
  std::string place;   // of a free structure's wall, after the label
  bool ahead = false;  // a wall, met by the part's muzzle end
};
using Contacts = std::vector<Contact>;  // in the order in which reasons are given

// A moving box at one attitude, lengthened by the recoil.
struct Swung {
  int index = 0;
  Box box;         // gun frame
  Transform pose;  // gun frame → host space
  // An upright box around the turned one, hence often larger than the part: good for quick tests,
  // coarse for final ones.
  Box bounds;      // host space
};

// Pairs that do not overlap are dropped here, so a key missing from the baseline means that there
// was no overlap then.
void file(Contacts& contacts, Contact contact) {
  if (contact.depth > 0) contacts.push_back(std::move(contact));
}

// Distance of the box's farthest corner beyond the plane, found without visiting corners: the
// centre's distance plus half the box's extent along the normal. With the centre 0.1 m inside and
// 0.4 m of extent, the result is −0.1 + 0.2 = 0.1 m.
double reach_beyond(const Plane& plane, const Swung& part) {
  const Vec3 across = glm::abs(glm::transpose(part.pose.basis) * plane.normal);
  return plane.distance(part.pose * part.box.center()) + dot(across, part.box.size()) / 2;
}

// How deep the part of a box that lies outside the ring's opening reaches below the floor.
double ring_floor_depth(const Swung& part, const Plane& floor, double radius) {
  // The round opening is replaced by twelve planes that touch its circle, 30° apart around the
  // host's origin. Whatever lies beyond any of them is over the floor rather than over the hole,
  // and the deepest such point counts.
  constexpr int RIM_SIDES = 12;
  std::array<Vec3, 8> corners = part.box.corners();
  std::array<std::array<Vec3, 2>, 12> edges = part.box.edges();
  for (Vec3& corner : corners) corner = part.pose * corner;
  for (auto& [from, to] : edges) from = part.pose * from, to = part.pose * to;

  double depth = 0;
  for (int side = 0; side < RIM_SIDES; ++side) {
    const double angle = TAU * side / RIM_SIDES;
    const Plane rim{{std::cos(angle), 0, std::sin(angle)}, radius};
    bool beyond = false;
    for (const Vec3& corner : corners) {
      if (rim.distance(corner) < 0) continue;
      beyond = true;
      depth = std::max(depth, floor.distance(corner));
    }
    if (!beyond) continue;
    // Corners alone would miss a long box whose end is inside the ring: its deepest point over the
    // floor may be where an edge crosses the rim. With distances −0.1 and 0.3 that is a quarter of
    // the way along. The signs differ, so the divisor cannot be 0.
    for (const auto& [from, to] : edges) {
      const double a = rim.distance(from), b = rim.distance(to);
      if ((a < 0) != (b < 0)) depth = std::max(depth, floor.distance(lerp(from, to, a / (a - b))));
    }
  }
  return depth;
}

void meet_deck(const Context& context, const Swung& part, Contacts& contacts) {
  file(contacts, {.key = {Contact::WALL, part.index},
                  .depth = *context.deck_y - part.bounds.low.y,
                  .margin = WALL_MARGIN,
                  .label = "炮尾与安装甲板"});
}

void meet_free_room(const Context& context, const Swung& part, Contacts& contacts) {
  const bool open_floor = context.passage > 0;
  const std::optional<WallContact> wall = Free::extent_issue(*context.custom_room, part.bounds, open_floor);
  if (!wall) return;
  const bool level = wall->wall == Armor::ROOF || wall->wall == Armor::FLOOR;
  // A negative wall number is filed under 0. `ahead` takes the contact point back into the gun
  // frame, where a smaller z than the box's centre means towards the muzzle; roof and floor are
  // excluded.
  file(contacts, {.key = {Contact::WALL, part.index, std::max(0, wall->wall)},
                  .depth = wall->depth,
                  .margin = open_floor && level ? TURRET_CLEARANCE : WALL_MARGIN,
                  .label = "炮尾与",
                  .place = wall->place,
                  .ahead = !level && (part.pose.rigid_inverse() * wall->point).z < part.box.center().z});
}

void meet_walls(const Context& context, const Swung& part, Contacts& contacts) {
  const bool ring = context.passage > 0;
  for (const Context::Wall& wall : context.walls) {
    // Wall planes have no end, so in a room of two segments a lower wall would also be felt far
    // above the seam. Parts wholly on the other side skip the wall; a part that straddles the seam
    // meets the walls of both.
    if (context.seam) {
      const bool elsewhere =
          wall.segment == 0 ? part.bounds.low.y >= *context.seam : part.bounds.high.y <= *context.seam;
      if (elsewhere) continue;
    }
    // The factor 100 keeps equal wall numbers of the two segments apart: wall 3 is 3 below and 103
    // above. `ahead` holds for a wall whose normal points against the gun's backward axis.
    Contact contact{.key = {Contact::WALL, part.index, 100 * wall.segment + wall.index},
                    .depth = reach_beyond(wall.plane, part),
                    .margin = WALL_MARGIN,
                    .label = "炮尾与舱壁",
                    .ahead = wall.index > Armor::FLOOR && dot(wall.plane.normal, part.pose.basis[2]) < 0};
    if (wall.index == Armor::ROOF) {
      contact.label = "炮尾与顶部";
      if (ring) contact.margin = TURRET_CLEARANCE;
    } else if (wall.index == Armor::FLOOR) {
      contact.label = "炮尾与底部";
      // The plane test is a first sieve. A part below the floor is measured again against the
      // ring, and if it hangs entirely within the opening the depth becomes 0 and `file` drops it.
      if (ring && contact.depth > 0) {
        contact.depth = ring_floor_depth(part, wall.plane, context.passage);
        contact.label = "炮尾与座圈边缘";
        contact.margin = TURRET_CLEARANCE;
      }
    }
    file(contacts, std::move(contact));
  }
}

void meet_obstacles(const Context& context, const Swung& part, Contacts& contacts) {
  for (int i = 0; i < int(context.obstacles.size()); ++i) {
    const Obstacle& obstacle = context.obstacles[i];
    const Box overlap = part.bounds.intersection(obstacle.bounds);
    if (overlap.empty()) continue;
    const Vec3 extent = overlap.size();
    // The thinnest side of the overlap, that is, the shortest shift along an axis that would part
    // the two boxes.
    const double depth = std::min({extent.x, extent.y, extent.z});
    // An obstacle with a body gets the finer contact test, but only once the overlap exceeds the
    // margin, since less could not block anyway. Without a body the boxes decide.
    if (obstacle.body && (depth <= FIT_MARGIN || !Anatomy::box_contact(*obstacle.body, part.box, part.pose)))
      continue;
    file(contacts, {.key = {Contact::OBSTACLE, part.index, i},
                    .depth = depth,
                    .margin = FIT_MARGIN,
                    .label = obstacle.label});
  }
}

// How far the barrel, turned by `turn` in the gun frame, cuts into the edge of a port.
double port_depth(const Context& context, const Port& port, const Transform& turn) {
  const Transform frame = port.reference * turn;
  const Vec3 barrel = -frame.basis[2];
  const double across = dot(port.plane.normal, barrel);
  // A barrel almost parallel to the port's plane cannot pass through it, and the division by
  // `across` below would blow up.
  if (std::abs(across) < 0.01) return INF;
  const Vec2 slope = glm::abs(Vec2(barrel)) / std::max(0.01, std::abs(barrel.z));
  // A slanted round barrel cuts the opening in a longer section. A sideways slope of 0.75 widens
  // its half-width by √(1 + 0.5625) = 1.25.
  const Vec2 foot = context.root * glm::sqrt(1.0 + slope * slope);
  const Vec2 half = port.half;
  const double small = std::min(half.x, half.y);

  // Negative while there is clearance, positive once the barrel cuts the edge. Folding the offsets
  // with abs lets one corner stand for all four. The rectangle always applies; a shield adds a
  // rounded limit and a chamfer a slanting one across the corner, both scaled by the smaller
  // half-width to give lengths. The strictest wins.
  const auto lane_depth = [&](double lane) {
    const Vec3 axis = frame * Vec3(lane, 0, 0);
    const Vec2 off = glm::abs(Vec2(axis - barrel * (port.plane.distance(axis) / across)));
    const Vec2 share = off / half;
    double depth = std::max(off.x + foot.x - half.x, off.y + foot.y - half.y);
    if (port.shield)
      depth = std::max(depth, glm::length(share) * small + context.root / std::abs(across) - small);
    if (port.chamfer) {
      const double corner = share.x + share.y + context.root * glm::length(1.0 / half) - Mantlet::PORT_CORNER;
      depth = std::max(depth, corner * small);
    }
    return depth;
  };
  // A port with its own lane concerns that barrel alone; any other must clear all barrels, so the
  // worst one counts.
  if (port.lane) return lane_depth(*port.lane);
  double depth = -INF;
  for (const double lane : context.lanes) depth = std::max(depth, lane_depth(lane));
  return depth;
}

// `angles`: pitch and yaw in degrees.
Contacts contacts_at(const Context& context, const Vec2& angles, double recoil) {
  constexpr double FOLLOWING = 0.82;  // share of the recoil that all parts but the breech make
  const Transform turn = WeaponLayout::pivot_pose(context.pivot, angles.x, angles.y);
  const Transform pose = context.mount * turn;
  Contacts contacts;
  for (int i = 0; i < int(context.moving.size()); ++i) {
    Swung part{.index = i, .box = context.moving[i], .pose = pose};
    // Only the rear face moves, so the box covers the whole way of the recoil and not just its
    // end. This has to precede the bounds, which are made from the lengthened box. Box 0 is the
    // breech and makes the full stroke.
    part.box.high.z += recoil * (i == 0 ? 1 : FOLLOWING);
    part.bounds = transformed(part.box, pose);
    // Exactly one model of the room applies, and a deck takes precedence over the others.
    if (context.deck_y)
      meet_deck(context, part, contacts);
    else if (context.custom_room)
      meet_free_room(context, part, contacts);
    else
      meet_walls(context, part, contacts);
    meet_obstacles(context, part, contacts);
  }
  // Ports ignore the recoil, which slides the barrel along its own axis.
  for (int i = 0; i < int(context.ports.size()); ++i) {
    const Port& port = context.ports[i];
    file(contacts, {.key = {Contact::PORT, 0, i},
                    .depth = port_depth(context, port, turn),
                    .label = port.shield ? "固定炮盾开孔" : "车体或炮塔炮口开孔"});
  }
  return contacts;
}

// The first contact that is too deep and was not there already at rest. What reaches into a
// wall ahead at rest sits in the opening made for the gun.
const Contact* blocking(const Contacts& contacts, const Contacts& rest) {
  // A new contact must exceed both its own margin and STATIC_MARGIN. One known from the baseline
  // must have deepened by more than STATIC_MARGIN, and never blocks if it is now `ahead`.
  const auto blocks = [&](const Contact& contact) {
    if (contact.depth <= contact.margin) return false;
    const auto before = std::ranges::find(rest, contact.key, &Contact::key);
    if (before == rest.end()) return contact.depth > STATIC_MARGIN;
    return !contact.ahead && contact.depth > before->depth + STATIC_MARGIN;
  };
  // Takes the first in filing order, not the deepest, and so decides which reason is shown. The
  // pointer leads into `contacts`, which must outlive its use.
  const auto found = std::ranges::find_if(contacts, blocks);
  return found == contacts.end() ? nullptr : &*found;
}

// ---- Sweeps

struct Sweep {
  const Context& context;
  Contacts rest;
  std::vector<std::string> reasons;

  // The last free attitude on the way, in steps of a degree.
  Vec2 stop(const Vec2& from, const Vec2& to) {
    const Vec2 way = to - from;
    const double span = glm::length(way);
    Vec2 reached = from;
    for (double turned = 0; turned < span;) {
      turned = std::min(turned + 1, span);
      // The final step uses `to` itself, so that a free sweep returns the exact limit without
      // rounding. A way of 2.5° is probed at 1, 2 and 2.5; a contact at 2 gives back 1. The start
      // is not probed, and an empty way returns it.
      const Vec2 next = turned < span ? from + way * (turned / span) : to;
      const Contacts contacts = contacts_at(context, next, 0);
      if (const Contact* contact = blocking(contacts, rest)) {
        add_reason(std::string(contact->label) + contact->place);
        return reached;
      }
      reached = next;
    }
    return reached;
  }

  void add_reason(std::string reason) {
    if (std::ranges::find(reasons, reason) == reasons.end()) reasons.push_back(std::move(reason));
  }
};

// ---- Surroundings

std::vector<Port> ports(const Dict& gun, const Mantlet::Fit& fit) {
  const Vec2 half = Mantlet::socket(gun);
  std::vector<Port> ports;
  // The hole has depth, so the barrel is tested where it enters the wall and again where it
  // leaves.
  if (fit.wall) {
    for (const double z : {fit.wall->entry, fit.wall->exit}) {
      ports.push_back({.plane = Plane::through({0, 0, z}, fit.wall->normal),
                       .half = half,
                       .chamfer = !is_machine_gun(gun)});
    }
  }
  if (!fit.frame.sections.empty()) {  // the collar's inner lip
    double front = INF;
    for (const Vec3& point : fit.frame.sections[0].at(3)) front = std::min(front, point.z);
    ports.push_back({.plane = {BACK, front}, .half = half, .chamfer = true});
  }
  // Only a shield that stays put while the gun turns has an opening for the barrel to strike.
  if (fit.shield.style != 0 && fit.shield.fixed)
    ports.insert(ports.end(), fit.shield_ports.begin(), fit.shield_ports.end());
  return ports;
}

void add_walls(Context& surroundings, const DesignContext& design, int host) {
  const Dict structure = design.structure(host);
  const Shared<Hull::PlaneLists> room = Hull::walls(design, host);
  const int segments = int(room->size());
  // The height of the lower segment's roof, where the two segments join.
  if (segments == 2) surroundings.seam = (*room)[0][Armor::ROOF].d;
  for (int segment = 0; segment < segments; ++segment) {
    const std::vector<Plane>& planes = (*room)[segment];
    const bool lower = segments == 2 && segment == 0, upper = segment == 1;
    for (int i = 0; i < int(planes.size()); ++i) {
      // The roof of the lower segment and the floor of the upper are open to each other, so
      // neither may count as a wall. Panels that are not present are left out likewise.
      if ((lower && i == Armor::ROOF) || (upper && i == Armor::FLOOR)) continue;  // the seam
      if (!Armor::present(structure, Hull::geometry_panel(structure, planes[i], i, lower))) continue;
      surroundings.walls.push_back({planes[i], i, segment});
    }
  }
}

Shared<Context> surroundings(const DesignContext& design, const Dict& gun, Request& request,
                             const Mantlet::Fit& fit) {
  const int host = host_of(gun);
  const Dict structure = design.structure(host);
  const double stand = Arms::howitzer_stand(gun);
  auto made = std::make_shared<Context>();
  made->mount = fit.station;
  // Empties these two lists of the request; the caller may afterwards rely only on its stops and
  // recoil.
  made->moving = std::move(request.moving);
  made->obstacles = std::move(request.obstacles);
  made->ports = ports(gun, fit);
  made->lanes = Auto::lane_positions(gun);
  made->pivot = WeaponLayout::pivot_offset(gun);
  made->root = Mantlet::tube_radius(gun);
  // Zero means a closed floor, which switches off the ring's rules and its wider clearances.
  made->passage = host == 0 ? 0 : WeaponLayout::ring_aperture(structure);
  if (stand > 0)
    made->deck_y = made->mount.origin.y - stand - gun.vec3("p").y;
  else if (Free::active(structure))
    made->custom_room = Free::solid(structure, ArmorSide::INNER);
  else
    add_walls(*made, design, host);
  return made;
}

}  // namespace

Result measure(const DesignContext& design, const Dict& gun, Request request, const Mantlet::Fit& fit) {
  const Shared<Context> context = surroundings(design, gun, request, fit);
  Sweep sweep{*context, contacts_at(*context, {0, 0}, 0), {}};

  Result result;
  // Yaw comes first because the pitch sweeps need its ends. Left limits are zero or negative,
  // right ones zero or positive.
  const double arc = clamp(request.yaw_stop, 0, 180);
  result.yaw.x = sweep.stop({0, 0}, {0, -arc}).y;
  result.yaw.y = sweep.stop({0, 0}, {0, arc}).y;
  std::vector<double> headings{0};
  if (result.yaw != Vec2(0.0)) headings.insert(headings.end(), {result.yaw.x, result.yaw.y});

  result.pitch = glm::clamp(request.pitch_stops, -90.0, 90.0);  // designs may ask for anything
  // Each sweep starts from the limit that the previous heading left, so the range only shrinks. If
  // −8° is free at the centre but only −5° at the left end, the right end is tried no further than
  // −5°.
  for (const double heading : headings)
    for (double* pitch : {&result.pitch.x, &result.pitch.y})
      *pitch = sweep.stop({0, heading}, {*pitch, heading}).x;
  result.stroke = recoil_at(*context, {0, 0}, request.recoil);
  result.reasons = std::move(sweep.reasons);
  result.context = context;
  return result;
}

// The baseline is taken at the same attitude without recoil, so only what the recoil itself adds
// can block. The stroke shrinks by 25 mm at a time until it fits: 0.3 m that is blocked down to
// 0.275 gives 0.25. If nothing fits the result is 0, and a request of 0 or less comes back
// unchanged.
double recoil_at(const Context& context, const Vec2& angles, double recoil) {
  constexpr double STEP = 0.025;  // m
  const Contacts settled = contacts_at(context, angles, 0);
  while (recoil > 0 && blocking(contacts_at(context, angles, recoil), settled))
    recoil = std::max(0.0, recoil - STEP);
  return recoil;
}

}  // namespace tess::GunClearance
