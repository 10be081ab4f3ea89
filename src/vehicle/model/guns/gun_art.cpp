/*
 * Builds the visible parts of guns: barrel and muzzle device, breech, recoil gear, howitzer
 * carriage and laying drives. tube_of() turns the design into radii and lengths, and both the
 * drawn barrel and muzzle() start from it, so that gas leaves where the brake has its ports.
 * Barrels run from the slide's origin to -z; `segment` takes distances ahead, while other shapes
 * take places along z, hence the many negated lengths. Breech action and piston rods hang on nodes
 * of their own, which are answered so that the caller can move them.
 */
#include "vehicle/model/guns/gun_art.hpp"

#include "vehicle/model/guns/assets.hpp"
#include "vehicle/weapons/arms.hpp"

namespace tess::GunArt {

using Machined::Along;
using Machined::bar;
using Machined::block;
using Machined::ring;
using Machined::segment;

namespace {

// ---- What a barrel measures, m

struct Tube {
  // Tells which way the barrel is built: rifled ones from segments, the other families around a
  // modelled tube.
  bool rifled = true;
  double length = 0, bore = 0;  // the bore's radius
  double root = 0, middle = 0;  // radii
  // The outer radius at the front, kept above `bore` so that a wall is left.
  double muzzle = 0;
  double device = 0;  // length of the muzzle device, or of the plain sleeve
};

Tube tube_of(const Dict& gun) {
  const bool rifled = Arms::family(gun) == GunFamily::RIFLED;
  const auto [root, middle, tip] = Arms::tube_radii(gun);
  // Half the calibre in metres: 120 mm gives 0.06, so a smoothbore's muzzle radius is at least
  // 0.069. The limits on the device's length matter for short barrels: a rifled one of 0.5 m gets
  // 0.095 m instead of 0.12.
  const double length = Arms::barrel_length(gun), bore = gun.real("size") * 0.0005;
  return {.rifled = rifled,
          .length = length,
          .bore = bore,
          .root = root,
          .middle = middle,
          .muzzle = std::max(bore + (rifled ? 0.008 : 0.009), tip),
          .device = rifled ? std::min(0.12, 0.19 * length) : std::min(0.115, 0.085 * length)};
}

// Each chamber lies between two baffles, so there is one baffle more than chambers, and the ribs
// part it into as many ports.
struct Brake {
  double radius = 0;  // of its baffles
  int ribs = 2, chambers = 1;
  double behind = 0.01;  // m: all of it, from the bore's end
};

Brake brake_of(Device device, const Tube& tube) {
  const bool round = device == RING_OF_PORTS;
  return {.radius = tube.muzzle * (round ? 1.21 : 1.32),
          .ribs = round ? 6 : 2,
          .chambers = device == DOUBLE_CHAMBER ? 2 : 1};
}

Vec3 around_bore(double turns) {  // from +x towards +y
  return {std::cos(turns * TAU), std::sin(turns * TAU), 0};
}

// ---- Barrels

void add_brake(Node& slide, const Tube& tube, const Brake& brake, const Metals& metals) {
  // Distance from the slide's origin to the foremost baffle, which stays 1 cm behind the bore's
  // end.
  const double length = tube.device, end = tube.length - brake.behind;  // ahead
  // Baffles thin out towards their rims.
  const double thick = std::min(0.023, 0.17 * length) / 2, rim = 0.45 * thick, r = brake.radius;
  // The baffle's section as pairs of radius and place along the bore. The last point repeats the
  // first to close it, and the inner edge at tube.bore leaves the hole for the shot.
  const std::array<Vec2, 9> profile{{{0.74 * r, thick},
                                     {0.97 * r, rim + 0.002},
                                     {r, rim},
                                     {r, -rim},
                                     {0.97 * r, -rim - 0.002},
                                     {0.74 * r, -thick},
                                     {tube.bore, -thick},
                                     {tube.bore, thick},
                                     {0.74 * r, thick}}};
  const MeshRef baffle = Machined::turned(profile, 28);
  // Runs from the front to the back. With two chambers, a length of 0.12 and `end` at 3.99, the
  // baffles stand at z = -3.99, -3.93 and -3.87.
  for (int i = 0; i <= brake.chambers; ++i)
    Geometry::mesh(slide, "Brake baffle", baffle, metals.steel, {0, 0, length * i / brake.chambers - end});
  // The tube widens into the brake.
  const double rear = end - length;
  segment(slide, "Brake neck",
          {.start = rear - 0.5 * length, .end = rear, .root = 0.9 * tube.muzzle, .tip = 0.8 * brake.radius},
          metals.steel);
  // Seen from the front: a bar between the gas ports, its outer side as round as the baffles.
  const double wide = brake.radius * (brake.ribs > 2 ? 0.155 : 0.48);
  const double low = 0.665 * brake.radius, high = 0.935 * brake.radius, shoulder = 0.7 * wide;
  // Draws the corners in so that they stay within the baffles' rims. For two ribs `wide` is 0.48
  // of the radius and `side` becomes 0.83, which puts a corner at 0.96 of the radius; at the full
  // 0.935 it would stick out at 1.05.
  const double side = std::min(high, std::sqrt(high * high - wide * wide * 0.8));
  const std::array<Vec2, 6> outline{
      {{low, -wide}, {side, -wide}, {high, -shoulder}, {high, shoulder}, {side, wide}, {low, wide}}};
  const MeshRef bridge = Machined::drawn_out(outline, length);
  // The half step keeps the bars out of the ports' way: two ribs stand at 90 and 270 degrees,
  // while muzzle() lets the gas out at 0 and 180, to the sides. Both must change together.
  for (int rib = 0; rib < brake.ribs; ++rib) {
    Geometry::mesh(slide, "Brake bridge", bridge, metals.steel, {0, 0, length / 2 - end})
        .set_roll(360 * (rib + 0.5) / brake.ribs);
  }
}

void add_muzzle_device(Node& slide, const Dict& gun, const Tube& tube, const Metals& metals) {
  const Device device = muzzle_device(gun);
  if (device != NO_BRAKE) return add_brake(slide, tube, brake_of(device, tube), metals);
  // The middle of a ring as long as the device, with its front at z = -length, the barrel's end.
  const double middle = tube.device / 2 - tube.length;
  if (!tube.rifled) {
    ring(slide, "Machined bore", {.outer = tube.muzzle, .inner = tube.bore, .length = tube.device}, Along::Z,
         {0, 0, middle}, metals.dark);
    return;
  }
  // The sleeve stays a little behind its crown, inside and in front.
  constexpr double SHY = 0.002;
  // Shorter by SHY and moved back by half of it, the sleeve loses those 2 mm at its front alone;
  // its rear still meets the tube. Faces in one plane with the crown's would flicker.
  ring(slide, "Bore sleeve", {.outer = tube.muzzle, .inner = tube.bore + SHY, .length = tube.device - SHY},
       Along::Z, {0, 0, middle + SHY / 2}, metals.dark);
  ring(slide, "Muzzle crown", {.outer = 1.02 * tube.muzzle, .inner = tube.bore, .length = 0.015}, Along::Z,
       {0, 0, 0.008 - tube.length}, metals.dark);
}

void add_rifled_tube(Node& slide, const Dict& gun, const Tube& tube, const Metals& metals) {
  // The tube ends where the muzzle device begins, so that the device can be hollow.
  const double length = tube.length, end = length - tube.device;
  constexpr int STRAIGHT = 1;
  // Only a straight barrel keeps its middle radius to the end; any other narrows, from 0.08 to
  // about 0.069.
  const double tip = tube.middle * (gun.whole("shape") == STRAIGHT ? 1 : 0.86);
  segment(slide, "Barrel root", {.start = 0, .end = 0.28 * length, .root = tube.root, .tip = tube.middle},
          metals.steel);
  segment(slide, "Main tube", {.start = 0.28 * length, .end = end, .root = tube.middle, .tip = tip},
          metals.steel);
  // Profiles without a case here have a plain tube.
  switch (gun.whole("profile")) {
    case 1:
      segment(
          slide, "Reinforced sleeve",
          {.start = 0.34 * length, .end = 0.59 * length, .root = 0.97 * tube.root, .tip = 0.86 * tube.root},
          metals.steel);
      break;
    case 2:
      segment(
          slide, "Tapered tube collar",
          {.start = 0.34 * length, .end = 0.48 * length, .root = 0.89 * tube.root, .tip = 0.72 * tube.root},
          metals.steel);
      break;
    case 4:
      for (int i = 0; i < 3; ++i) {
        // The steps are in metres and do not grow with the barrel: collars 45 mm long with gaps as
        // wide. On a barrel of 5 m they begin at 1.05, 1.14 and 1.23 m.
        const double start = 0.21 * length + 0.09 * i;
        segment(slide, "Machined collar",
                {.start = start, .end = start + 0.045, .root = tube.root, .tip = tube.root}, metals.steel);
      }
      break;
    default:
      break;
  }
  // A dark disc right ahead of the tube's end, seen through the hollow device as the depth of the
  // bore.
  bar(slide, "Bore shadow", tube.bore, 0.006, Along::Z, {0, 0, -(end + 0.003)},
      Geometry::material(hex_color("171a16"), 0, 0.85));
}

// Smoothbores and howitzers have a modelled tube; what slides through the mantlet is made to measure.
void add_modelled_tube(Node& slide, const Dict& gun, const Mantlet::Fit& fit, const Tube& tube,
                       const Metals& metals) {
  const double end = tube.length - tube.device;
  // A howitzer's modelled tube begins at the slide's origin; a smoothbore's begins only after the
  // journal and the shoulder.
  double start = 0;
  if (Arms::family(gun) == GunFamily::SMOOTHBORE) {
    const double taper = std::min(0.065, 0.05 * tube.length);
    const Vec2 shield = Mantlet::bore_span(fit);
    const double radius = Mantlet::tube_radius(gun);
    // The straight journal has to fill the mantlet even when the barrel has slid back by its full
    // stroke, so the stroke is added to its length. The upper limit leaves room for the taper and
    // at least 6 cm of modelled tube.
    const double shoulder =
        clamp(Arms::gun_profile(gun).stroke - shield.x + 0.024, 0.055, end - taper - 0.06);
    start = shoulder + taper;
    const MaterialRef paint = Assets::smoothbore_finish("Phosphated steel");
    segment(slide, "Mantlet bearing journal",
            {.start = -std::max(0.12, shield.y + 0.035),
             .end = shoulder,
             .root = radius,
             .tip = radius,
             .open = true},
            paint);
    segment(slide, "Barrel shoulder",
            {.start = shoulder, .end = start, .root = radius, .tip = 0.95 * tube.muzzle, .open = true},
            paint);
  }
  const std::string family(Arms::FAMILIES[Arms::family(gun)]);
  // The model has radius 1 and runs 1 m ahead from its origin, so the scale is radius and
  // remaining length: with `end` at 4.9 and `start` at 0.4 it is stretched to 4.5 and set at z =
  // -0.4.
  Assets::mount(slide, family + "_barrel", {tube.muzzle, tube.muzzle, end - start}, {0, 0, -start});
  bar(slide, "Recessed bore", tube.bore, 0.006, Along::Z, {0, 0, 0.025 - end}, metals.dark);
}

}  // namespace

Device muzzle_device(const Dict& gun) {
  const int chosen = int(gun["muzzle_device"].whole(0, 0, RING_OF_PORTS));
  // A device chosen in the design wins. Otherwise main guns that are not rifled have none, and the
  // remaining guns go by their profile.
  if (chosen != BY_PATTERN) return Device(chosen);
  if (is_main_gun(gun) && Arms::family(gun) != GunFamily::RIFLED) return NO_BRAKE;
  // Indexed by profile, so the order counts: 0 has a double chamber, 3 a single one, and the
  // others no brake.
  constexpr std::array<Device, 5> USUAL{DOUBLE_CHAMBER, NO_BRAKE, NO_BRAKE, SINGLE_CHAMBER, NO_BRAKE};
  return USUAL[gun["profile"].whole(0, 0, USUAL.size() - 1)];
}

Muzzle muzzle(const Dict& gun) {
  constexpr double AHEAD = 0.075;
  const Tube tube = tube_of(gun);
  // The point lies 7.5 cm ahead of the barrel, and bore_exit leads back from it to the barrel's
  // end.
  Muzzle muzzle{.point = {0, 0, -(tube.length + AHEAD)}, .bore_exit = {0, 0, AHEAD}};
  const Device device = muzzle_device(gun);
  if (device == NO_BRAKE) return muzzle;
  const Brake brake = brake_of(device, tube);
  for (int rib = 0; rib < brake.ribs; ++rib) {
    const Vec3 out = around_bore(double(rib) / brake.ribs);
    for (int chamber = 0; chamber < brake.chambers; ++chamber) {
      // The middle of a chamber, measured back from the barrel's end. A device of 0.12 m with two
      // chambers gives 0.04 and 0.1.
      const double behind = tube.device * (chamber + 0.5) / brake.chambers + brake.behind;
      // Offsets count from the muzzle's point, so AHEAD is added to get back to the barrel. The
      // gas blows outwards and about 10 degrees to the rear.
      muzzle.gas_ports.push_back({.offset = out * (brake.radius + 0.004) + BACK * (behind + AHEAD),
                                  .direction = normalized(out + BACK * 0.18)});
    }
  }
  return muzzle;
}

Node3D& barrel(Node& slide, const Dict& gun, const Mantlet::Fit& fit, const Metals& metals) {
  const Tube tube = tube_of(gun);
  if (tube.rifled)
    add_rifled_tube(slide, gun, tube, metals);
  else
    add_modelled_tube(slide, gun, fit, tube, metals);
  add_muzzle_device(slide, gun, tube, metals);
  // The marker is a child of the slide, so it recoils with the barrel.
  return add_muzzle(slide, muzzle(gun));
}

// ---- Breeches

namespace {

enum Style { VERTICAL_BLOCK, SIDEWAYS_BLOCK, ROTATING_BREECH };
constexpr double ACTION_PLACE = 0.49;  // behind the middle, of the length

}  // namespace

// `open` goes from 0, closed, to 1 and is not clamped here. A rotating breech turns in place by up
// to 1.2 radians; a sideways block slides right by 0.58 of the width, and any other style drops by
// half the height. Half open, a sideways block on a breech 0.4 wide has moved 0.116.
Transform breech_travel(int style, const Vec3& size, double open) {
  const Vec3 closed{0, 0, ACTION_PLACE * size.z};
  if (style == ROTATING_BREECH) return {rotation(UP, -1.2 * open), closed};
  return at(closed + (style == SIDEWAYS_BLOCK ? RIGHT * (0.58 * size.x) : UP * (-0.5 * size.y)) * open);
}

Breech breech(Node& parent, const Design::GunPiece& piece, const Metals& metals) {
  const Vec3& size = piece.size;
  // Measured from the smaller side, so that round parts fit both ways: the widest ring here, 1.34
  // of it in radius, takes about 0.8 of that side.
  const double throat = 0.3 * std::min(size.x, size.y);
  if (!piece.art.empty()) {
    Assets::mount(parent, std::string(piece.art) + "_receiver", size);
  } else {
    segment(parent, "Chamber shoulder",
            {.start = 0.44 * size.z, .end = 0.83 * size.z, .root = 1.24 * throat, .tip = 0.72 * throat},
            metals.dark);
    ring(parent, "Chamber", {.outer = 1.21 * throat, .inner = 0.6 * throat, .length = 0.88 * size.z},
         Along::Z, {}, metals.steel);
  }
  // Reaches the barrel, which begins at the gun's own middle.
  const double front = (piece.art.empty() ? 0.8 : 0.48) * size.z;
  // Left out when the breech already reaches the barrel. Otherwise it starts inside the chamber
  // shoulder, where there is no model, and runs 1 cm into the barrel so that no gap opens.
  if (front < piece.center.z) {
    const double radius = (piece.art.empty() ? 0.72 : 1.15) * throat;
    segment(parent, "Barrel seat",
            {.start = front, .end = piece.center.z + 0.01, .root = radius, .tip = radius}, metals.dark);
  }
  ring(parent, "Breech mouth", {.outer = 1.34 * throat, .inner = 0.73 * throat, .length = 0.15 * size.z},
       Along::Z, {0, 0, 0.4 * size.z}, metals.edge);

  // Only what hangs on this node moves when the breech opens; the slide rails go on `parent` and
  // stay.
  Node3D& action = parent.add<Node3D>("Breech mechanism");
  action.set_pose(breech_travel(piece.style, size, 0));
  if (piece.style == ROTATING_BREECH) {
    bar(action, "Rotating block", 1.08 * throat, 0.13 * size.z, Along::Z, {}, metals.dark, 10);
    block(action, "Operating lever", size * Vec3(0.57, 0.1, 0.13), {0.32 * size.x, 0.5 * throat, 0.04},
          metals.edge);
  } else {
    const bool sideways = piece.style == SIDEWAYS_BLOCK;
    // Back to the end of the wedge, which they guide.
    const Vec3 rail = size * (sideways ? Vec3(1, 0.19, 0.97) : Vec3(0.18, 1, 0.97));
    const Vec3 beside = size * (sideways ? Vec3(0, 0.37, 0) : Vec3(0.37, 0, 0));
    for (const double side : {-1, 1})
      block(parent, "Machined slide rail", rail, beside * side + BACK * (0.115 * size.z), metals.steel);
    block(action, "Sliding wedge", size * Vec3(0.61, 0.69, 0.21), {}, metals.dark);
    bar(action, "Operating handle", 0.068 * size.x, 0.22 * size.z, Along::Z, size * Vec3(0.22, -0.22, 0.12),
        metals.edge, 8);
  }
  // Style and size go along because breech_travel() needs both to move the action later.
  return {.action = action, .style = piece.style, .size = size};
}

// ---- Recoil gear

Node3D& recuperator(Node& parent, const Design::GunPiece& piece, const Metals& metals) {
  // Styles count differently here than for a breech: 1 asks for two cylinders side by side.
  constexpr int TWIN = 1;
  const Vec3& size = piece.size;
  Node3D& rods = parent.add<Node3D>("Return piston rods");
  // Start and end are shares of the piece's length, counted ahead, and the radius is a share of
  // its height.
  const auto piston = [&](double x, double from, double to, double radius) {
    segment(
        rods, "Polished piston",
        {.start = from * size.z, .end = to * size.z, .root = radius * size.y, .tip = radius * size.y, .x = x},
        metals.edge);
  };
  // A given cradle axis fixes where the cylinders lie, so the model is then passed over and they
  // are built below.
  if (!piece.art.empty() && !piece.cradle_axis) {
    Assets::mount(parent, std::string(piece.art) + "_recoil", size);
    for (const double side : {-1, 1}) piston(side * 0.32 * size.x, 0.25, 0.66, 0.2);
    return rods;
  }
  std::vector<double> axes{0};
  if (piece.cradle_axis || piece.style == TWIN) {
    // Half the distance between the cylinders; without a given axis, a piece 0.5 wide has them at
    // -0.16 and 0.16.
    const double apart = piece.cradle_axis.value_or(0.32 * size.x);
    axes = {-apart, apart};
  }
  block(parent, "Cradle bridge", size * Vec3(1, 0.24, 0.2), size * Vec3(0, -0.37, -0.23), metals.steel);
  // Positive only when the piece hangs below the gun: a centre at -0.3 gives 0.156. A hanger no
  // higher than 0.42 of the piece's height is left out below, as that is the radius of the
  // cylinder's collar.
  const double up = -0.52 * piece.center.y;  // to the chamber above
  for (const double x : axes) {
    const auto cylinder = [&](std::string_view name, const Vec2& span, const Vec2& radii,
                              const MaterialRef& paint) {
      segment(parent, name,
              {.start = span.x * size.z,
               .end = span.y * size.z,
               .root = radii.x * size.y,
               .tip = radii.y * size.y,
               .x = x},
              paint);
    };
    cylinder("Recoil cylinder", {-0.43, 0.32}, {0.33, 0.36}, metals.dark);
    cylinder("Cylinder collar", {0.12, 0.29}, {0.42, 0.39}, metals.steel);
    piston(x, 0.2, 0.65, 0.19);
    if (up > 0.42 * size.y)
      block(parent, "Cradle hanger", {0.3 * size.y, up, 0.17 * size.z}, {x, up / 2, -0.2 * size.z},
            metals.steel);
  }
  return rods;
}

// Its cheeks leave the breech its way down between them when the barrel points to the sky.
void howitzer_carriage(Node& mount, Node& turning, const Dict& gun, double sunk, const Metals& metals) {
  // Everything is measured from the trunnion axis at y = 0, so `deck` and `floor` are negative.
  const double k = Arms::mechanism_scale(gun), deck = -Arms::howitzer_stand(gun);
  const double ring = 0.41 * k, high = 0.07 * k;  // of the fixed ring
  // `sunk` lengthens the ring downwards only: it reaches from deck - sunk to deck + high, and its
  // top stays in place.
  bar(mount, "Deck ring", ring, high + sunk, Along::Y, {0, deck + (high - sunk) / 2, 0}, metals.steel, 28);
  for (int bolt = 0; bolt < 12; ++bolt) {
    const Vec3 place = rotation(UP, TAU * bolt / 12) * Vec3(0, 0, 0.93 * ring);
    bar(mount, "Foundation bolt", 0.018 * k, 0.02 * k, Along::Y, place + UP * (deck + high), metals.edge, 7);
  }
  const double floor = deck + high + 0.04 * k;
  // Reaches slightly into the fixed ring below and slightly above the cheeks' feet, so no slit
  // shows as it turns.
  bar(turning, "Turntable", 0.86 * ring, 0.045 * k, Along::Y, {0, floor - 0.021 * k, 0}, metals.dark, 28);

  // `out` is the middle of a cheek, so their inner faces stand 0.6 k apart.
  const double thick = 0.045 * k, out = 0.3 * k + thick / 2;
  const std::array<Vec2, 4> outline{{{-0.21 * k, floor}, {0.21 * k, floor}, {0.1 * k, 0}, {-0.1 * k, 0}}};
  const MeshRef cheek = Machined::drawn_out(outline, thick);
  for (const double side : {-1, 1}) {
    Geometry::mesh(turning, "Carriage cheek", cheek, metals.steel, {out * side, 0, 0}).set_yaw(90);
    bar(turning, "Trunnion cap", 0.115 * k, 1.3 * thick, Along::X, {out * side, 0, 0}, metals.steel, 18);
    bar(turning, "Trunnion", 0.055 * k, 0.16 * k, Along::X, {0.25 * k * side, 0, 0}, metals.edge, 12);
    block(turning, "Cheek rib", {0.03 * k, -0.8 * floor, 0.05 * k},
          {(out + 0.035 * k) * side, 0.56 * floor, 0}, metals.steel);
  }
  // Stands ahead of the trunnions, since the breech swings down behind them.
  block(turning, "Carriage transom", {2 * out, 0.2 * k, 0.04 * k}, {0, floor + 0.1 * k, -0.17 * k},
        metals.steel);
}

// ---- Laying drives

void traverse_motor(Node& parent, const Vec3& size, const Metals& metals) {
  const Vec3 axle = size * Vec3(-0.18, 0.1, 0);
  bar(parent, "Traverse motor", 0.33 * size.y, 0.73 * size.x, Along::X, axle - RIGHT * (0.28 * size.x),
      metals.dark, 12);
  bar(parent, "Worm housing", 0.43 * size.y, 0.7 * size.z, Along::Z, axle, metals.steel, 8);
  for (const double side : {-1, 1}) {
    bar(parent, "Bearing cap", 0.32 * size.y, 0.025, Along::X, axle + RIGHT * (side * 0.4 * size.x),
        metals.edge, 10);
  }
  // Stands upright to carry the pinion at its lower end, which therefore turns about the vertical.
  bar(parent, "Pinion shaft", 0.21 * size.y, 0.79 * size.y, Along::Y, size * Vec3(0.38, -0.16, 0),
      metals.edge, 10);
  ring(parent, "Drive pinion",
       {.outer = 0.3 * size.x, .inner = 0.08 * size.x, .length = 0.24 * size.y, .teeth = 10}, Along::Y,
       size * Vec3(0.38, -0.44, 0), metals.dark);
}

void elevation_motor(Node& parent, const Vec3& size, const Metals& metals) {
  bar(parent, "Elevation gearbox", 0.35 * size.y, 0.7 * size.z, Along::Z, {}, metals.dark, 8);
  // The wheel reaches 0.48 of the height down, and the worm's top lies at -0.08, so the two
  // overlap and look meshed.
  ring(parent, "Elevation toothed wheel",
       {.outer = 0.48 * size.y, .inner = 0.19 * size.y, .length = 0.047, .teeth = 14}, Along::X,
       {0.28 * size.x, 0.018, 0}, metals.edge);
  bar(parent, "Elevation worm", 0.25 * size.y, 0.86 * size.x, Along::X, {0, -0.33 * size.y, 0}, metals.steel,
      10);
}

}  // namespace tess::GunArt

namespace tess {

// Only the point is used for the marker; the bore's exit and the gas ports are offsets to be taken
// from it.
Node3D& add_muzzle(Node& barrel, const Muzzle& muzzle) {
  Node3D& marker = barrel.add<Node3D>("Muzzle");
  marker.set_position(muzzle.point);
  return marker;
}

}  // namespace tess
