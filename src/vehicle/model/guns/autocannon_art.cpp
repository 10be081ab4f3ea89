/*
 * Builds autocannons from simple shapes, measured from the gun's design. layout() works out the
 * places of one lane from numbers alone, and build() sets its nodes by them, so a gun that is only
 * computed and one that is drawn agree. Barrels point to -z, and each hangs on a slide of its own,
 * apart from the receiver. The gun's "profile" picks a pattern that shapes both barrel and
 * receiver.
 */
#include "vehicle/model/guns/autocannon_art.hpp"

#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/auto.hpp"

namespace tess::AutocannonArt {

using Machined::Along;
using Machined::bar;
using Machined::block;
using Machined::ring;
using Machined::segment;

namespace {

// The design holds patterns and feeds as numbers, so the order of both enums must stay.
enum Pattern { SIDE_FED, TOP_FED, ROUND_SHOULDERED, SLOPING };
enum Feed { MAGAZINE, BELT, CLIP };

Pattern pattern(const Dict& gun) {
  // SLOPING is passed as the upper limit; a pattern added after it has to take its place here.
  return Pattern(gun["profile"].whole(0, 0, SLOPING));
}

void add_barrel(Node& slide, const Dict& gun, const Metals& metals) {
  const auto [root, middle, tip] = Arms::tube_radii(gun);
  // The bore is a radius in metres, from a calibre in millimetres: 30 mm gives 0.015.
  const double length = Arms::barrel_length(gun), bore = gun.real("size") * 0.0005;
  // Slim designs still keep 5 mm of steel around the bore, so a 30 mm gun has a muzzle radius of
  // at least 0.02 m. The tube behind is never thinner than the muzzle.
  const double collar = std::max(0.027, 0.85 * root), muzzle = std::max(bore + 0.005, 0.72 * tip);
  const double tube = std::max(muzzle, 0.77 * middle);
  constexpr double SEAT = 0.03;  // m of it in the receiver
  segment(slide, "Chamber sleeve", {.start = -SEAT, .end = 0.18 * length, .root = collar, .tip = tube},
          metals.steel);
  segment(slide, "Automatic gun tube",
          {.start = 0.18 * length, .end = length - 0.065, .root = tube, .tip = muzzle}, metals.dark);
  // The tube stops 0.065 m short to leave the bore open here. Centred 0.032 behind the barrel's
  // end and 0.066 long, the ring begins just where the tube stops and stands 1 mm ahead of the
  // end.
  ring(slide, "Open muzzle", {.outer = 1.09 * muzzle, .inner = bore, .length = 0.066}, Along::Z,
       {0, 0, 0.032 - length}, metals.dark);
  switch (pattern(gun)) {
    case SIDE_FED:
      // The first share lies beyond the chamber sleeve, which ends at 0.18, so the collars sit on
      // the tube. A barrel of 2 m has them at 0.4, 0.54 and 0.68 m.
      for (const double share : {0.2, 0.27, 0.34}) {
        const double start = share * length;
        segment(slide, "Cooling collar",
                {.start = start, .end = start + 0.025, .root = 0.91 * collar, .tip = 0.91 * collar},
                metals.edge);
      }
      break;
    case TOP_FED:
      segment(slide, "Long reinforced jacket",
              {.start = 0.17 * length, .end = 0.43 * length, .root = 0.84 * collar, .tip = 0.81 * collar},
              metals.steel);
      break;
    case ROUND_SHOULDERED:
      segment(slide, "Tapered barrel shoulder",
              {.start = 0.17 * length, .end = 0.36 * length, .root = 1.14 * collar, .tip = muzzle},
              metals.steel);
      break;
    case SLOPING:
      segment(slide, "Short front coupling",
              {.start = 0.3 * length, .end = 0.36 * length, .root = 0.99 * collar, .tip = 0.87 * collar},
              metals.edge);
      break;
  }
}

void add_receiver(Node& breech, const Dict& gun, const Metals& metals) {
  const Vec3 size = Auto::receiver(gun);
  // The casting fills -0.09 to 0.47 of the height and the rails below -0.475 to 0.075, so they
  // overlap and no gap shows between them.
  block(breech, "Receiver casting", size * Vec3(0.88, 0.56, 1), {0, 0.19 * size.y, 0}, metals.steel);
  for (const double side : {-1, 1}) {
    block(breech, "Bolt guide rail", {0.029, 0.55 * size.y, size.z}, size * Vec3(side * 0.37, -0.2, 0),
          metals.dark);
    bar(breech, "Receiver pin", 0.016, 0.024, Along::X, size * Vec3(side * 0.47, 0.23, 0.32), metals.edge, 8);
  }
  switch (pattern(gun)) {
    case SIDE_FED:
      block(breech, "Side feed bridge", size * Vec3(1.25, 0.32, 0.31), {0, 0.18 * size.y, 0}, metals.edge);
      break;
    case TOP_FED:
      block(breech, "Top loading saddle", size * Vec3(1.04, 0.31, 0.49), {0, 0.53 * size.y, 0}, metals.dark);
      break;
    case ROUND_SHOULDERED:
      bar(breech, "Rounded receiver shoulder", 0.47 * size.y, 0.55 * size.z, Along::Z, {0, 0, 0.16 * size.z},
          metals.edge, 12);
      break;
    case SLOPING:
      // The roll is wanted in degrees; 0.42 radians are about 24.
      block(breech, "Sloping feed cover", size * Vec3(0.79, 0.22, 0.75), {0, 0.54 * size.y, 0}, metals.steel)
          .set_roll(degrees(0.42));
      break;
  }
}

// Answers the rounds that can be seen, the lowest first.
std::vector<Handle<MeshNode>> add_feed(Node& parent, const Dict& gun, const Vec3& size, int rounds,
                                       const Metals& metals) {
  block(parent, "Feed throat", {1.03 * size.x, 0.04, 1.04 * size.z}, {}, metals.edge);
  // A lane without rounds keeps the bare throat and has no cartridges to show.
  if (rounds <= 0) return {};
  const Vec3 middle = UP * (size.y / 2), top = UP * size.y;
  const double mm = gun.real("size"), length = Ammo::dimensions(mm, RoundKind::AP).z;
  const Feed feed = Feed(gun.dict("auto")["feed"].whole(0, 0, CLIP));
  switch (feed) {
    case MAGAZINE:
      block(parent, "Magazine body", size, middle, metals.steel);
      for (const double end : {-1, 1}) {
        block(parent, "Stamped rib", {1.05 * size.x, 0.85 * size.y, 0.016},
              middle + BACK * (end * 0.32 * size.z), metals.dark);
      }
      // The closed body hides its rounds, so none are drawn and the list is empty.
      return {};
    case BELT:
      block(parent, "Belt container", size, middle, metals.dark);
      block(parent, "Belt cover", {1.06 * size.x, 0.025, size.z}, top, metals.steel);
      break;
    case CLIP:
      block(parent, "Clip spine", {size.x, 0.026, size.z}, top, metals.steel);
      for (const double side : {-1, 1}) {
        block(parent, "Clip rail", {0.018, size.y, 0.6 * size.z}, middle + RIGHT * (side * 0.43 * size.x),
              metals.steel);
      }
      // Stands 2 cm ahead of the cartridges' rear ends, whose middle is at z = 0.
      block(parent, "Clip back", {0.9 * size.x, size.y, 0.008}, middle + BACK * (length / 2 - 0.02),
            metals.dark);
      break;
  }
  std::vector<Handle<MeshNode>> shown;
  // At most five stand for all rounds, spread evenly over the whole height: five in a feed 0.3 m
  // high sit at 0.03, 0.09, 0.15, 0.21 and 0.27.
  const int count = std::min(rounds, 5);
  const MaterialRef brass = Geometry::material(hex_color("92805b"), 0.42, 0.55);
  for (int i = 0; i < count; ++i) {
    shown.push_back(&bar(parent, "Feed cartridge", mm * 0.00056, length, Along::Z,
                         {0, (i + 0.5) * size.y / count, 0}, brass, 8));
  }
  return shown;
}

}  // namespace

LaneLayout layout(const Dict& gun, int lane, int rounds) {
  constexpr double AHEAD = 0.04;
  const Vec3 size = Auto::receiver(gun);
  // Lane 0 throws its cases out to the left, and so does a single barrel; the second lane throws
  // them to the right.
  const double x = Auto::lane_positions(gun)[lane], side = lane == 0 ? -1 : 1;
  const Vec3 feed = Auto::feed_size(gun, rounds, Ammo::dimensions(gun.real("size"), RoundKind::HE).z);
  // The places have different origins: the muzzle counts from the slide, ejection port and bolt
  // from the receiver, and the feed's bounds from the feed, which stands on y = 0. The muzzle's
  // point floats 4 cm ahead of the barrel, and bore_exit leads from it back to the barrel's end.
  return {.x = x,
          .muzzle = {.point = {0, 0, -(Arms::barrel_length(gun) + AHEAD)}, .bore_exit = {0, 0, AHEAD}},
          .receiver = {x, 0, 0.53 * size.z},
          .size = size,
          .eject = {0.47 * size.x * side, -0.42 * size.y, 0.035},
          .bolt = {0, -0.012, -0.062},
          .bolt_travel = 0.075,
          .feed = Auto::feed_pose(gun, lane),
          .feed_bounds = {{-feed.x / 2, 0, -feed.z / 2}, {feed.x / 2, feed.y, feed.z / 2}}};
}

std::vector<Lane> build(const Dict& gun, Node& mount, Node& outer, Node& inner, std::span<const int> rounds,
                        const Metals& metals) {
  const Vec3 size = Auto::receiver(gun);
  const std::vector<double> places = Auto::lane_positions(gun);
  // Counts on lanes that lie evenly about the middle, as it measures from the first alone.
  // Receivers 0.2 wide at -0.15 and 0.15 give 0.55, which is 2.5 cm more than they take on either
  // side.
  const double width = size.x + 2 * std::abs(places[0]) + 0.05;
  block(inner, "Shared cradle crossmember", {width, 0.066, 0.17}, {0, -0.56 * size.y, 0.027}, metals.steel);
  for (const double side : {-1, 1}) {
    block(inner, "Cradle cheek", {0.03, 0.56 * size.y, 0.1}, {side * 0.49 * width, -0.28 * size.y, 0.025},
          metals.steel);
    bar(inner, "Cradle bearing", 0.33 * size.y, 0.05, Along::X, {side * 0.49 * width, 0, 0.025}, metals.edge,
        10);
  }
  if (gun.dict("auto").flag("open")) {
    bar(mount, "Pintle bearing plate", 0.39 * width, 0.052, Along::Y, {0, -0.205, 0}, metals.dark, 12);
    bar(mount, "Pintle pedestal", 0.075, 0.2, Along::Y, {0, -0.12, 0}, metals.steel, 10);
  }

  std::vector<Lane> lanes;
  for (int i = 0; i < std::ssize(places); ++i) {
    // `rounds` may be shorter than the list of lanes; a lane beyond its end counts as empty.
    const int room = i < std::ssize(rounds) ? rounds[i] : 0;
    const LaneLayout at = layout(gun, i, room);
    // Barrel and receiver hang on separate nodes, so the barrel can slide back while the receiver
    // stays.
    Node3D& slide = outer.add<Node3D>("Barrel slide");
    slide.set_position({at.x, 0, 0});
    add_barrel(slide, gun, metals);
    Node3D& breech = inner.add<Node3D>("Automatic receiver");
    breech.set_position(at.receiver);
    add_receiver(breech, gun, metals);
    MeshNode& bolt =
        block(breech, "Moving bolt", {0.44 * size.x, 0.27 * size.y, 0.055}, at.bolt, metals.edge);
    Node3D& eject = breech.add<Node3D>("Ejection port");
    eject.set_position(at.eject);
    Node3D& feed = inner.add<Node3D>("Feed housing");
    feed.set_pose(at.feed);
    // The lane only refers to these nodes; they belong to the parents they were added to.
    lanes.push_back({.layout = at,
                     .slide = slide,
                     .muzzle = add_muzzle(slide, at.muzzle),
                     .breech = breech,
                     .feed = feed,
                     .eject = eject,
                     .bolt = bolt,
                     .displayed = add_feed(feed, gun, at.feed_bounds.size(), room, metals)});
  }
  return lanes;
}

}  // namespace tess::AutocannonArt
