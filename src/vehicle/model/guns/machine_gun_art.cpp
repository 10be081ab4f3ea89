/*
 * Builds one machine gun out of simple solids and hangs it on the frames it is given. `layout`
 * turns the gun's row of MG::MODELS and its design into positions; `build` takes those, puts up
 * barrel, receiver, mount and ammunition box, and hands back the moving nodes in a Lane together
 * with the layout, which holds their rest positions. Barrel and receiver are not nested in each
 * other, so recoil has to move both. `cupola_bracket` serves a gun on a cupola, for which `build`
 * leaves out the pedestal.
 */
#include "vehicle/model/guns/machine_gun_art.hpp"

#include <map>

#include "engine/core/kind_table.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess::MachineGunArt {

using Machined::Along;
using Machined::bar;
using Machined::loft;
using Machined::ring;
using Machined::segment;

namespace {

enum Model { FLAT_SHROUD, ROUND_SHROUD, HEAVY, GAS_TUBE, FINNED };  // rows of MG::MODELS

// The row is found by address, which works only while MG::spec answers a reference into MG::MODELS
// itself. A row moved there has to be moved in the enum and in TAPER as well.
Model model(const Dict& gun) {
  return Model(&MG::spec(gun) - MG::MODELS.data());
}

double tube_radius(const Dict& gun) {
  return gun.real("size") * 0.0005 * (model(gun) == HEAVY ? 2.35 : 2.15);
}

// To the left of a barrel that it feeds from the right, 1 to the right.
double feed_side(const Dict& gun) {
  // Only a coaxial gun looks at `side`: 1, also used when it is missing, gives −1 and puts the box
  // on the left.
  return MG::mount(gun) == MG::COAX ? -gun.dict("mg").real("side", 1) : 1;
}

// A jacket of flat faces, each with a window in every row, that lets air to the barrel.
struct Jacket {
  // The radius reaches to the corners, not to the flats: four faces at 0.027 leave 0.027 · cos 45°
  // ≈ 0.019 for the barrel.
  double length = 0, radius = 0;
  int faces = 0, rows = 0;
  bool squared = false;  // faces up, down and to the sides
};
MeshRef jacket_mesh(const Jacket& jacket) {
  constexpr double SHEET = 0.0016;
  struct Band {  // shares of the face's width and of the row
    Vec2 across, along;
  };
  // Four strips frame a window from 0.26 to 0.74 of the width and 0.18 to 0.78 of the row. They
  // meet without overlap, so an edge moved in one has to move in its neighbours.
  constexpr std::array<Band, 4> BANDS{
      {{{0, 1}, {0, 0.18}}, {{0, 0.26}, {0.18, 0.78}}, {{0.74, 1}, {0.18, 0.78}}, {{0, 1}, {0.78, 1}}}};
  MeshSurface surface;
  const double row = jacket.length / jacket.rows;
  for (int face = 0; face < jacket.faces; ++face) {
    const auto edge = [&](int corner, double radius) {
      // Half a step turns four corners from 0°, 90° … to 45°, 135° …, which brings the first face
      // to the top.
      const double angle = TAU * (corner + (jacket.squared ? 0.5 : 0)) / jacket.faces;
      return Vec3(std::cos(angle), std::sin(angle), 0) * radius;
    };
    for (const double inward : {0.0, SHEET}) {  // the sheet's two sides
      const double radius = jacket.radius - inward;
      const Vec3 from = edge(face, radius), to = edge(face + 1, radius);
      for (int i = 0; i < jacket.rows; ++i) {
        for (const Band& band : BANDS) {
          const auto corner = [&](double across, double along) {
            return lerp(from, to, across) - BACK * (row * (i + along));
          };
          const Vec3 a = corner(band.across.x, band.along.x), b = corner(band.across.y, band.along.x),
                     c = corner(band.across.y, band.along.y), d = corner(band.across.x, band.along.y);
          // The inner side is wound the other way round, so that it faces the barrel.
          inward > 0 ? add_quad(surface, a, d, c, b) : add_quad(surface, a, b, c, d);
        }
      }
    }
  }
  make_flat_normals(surface);
  return Mesh::make(std::move(surface));
}

void add_jacket(Node& slide, Model kind, const Jacket& jacket, const MaterialRef& paint) {
  // One mesh per model, made for the first gun and shared by later ones. This holds because a
  // jacket's measures come from the model's row and constants alone; if they depended on a single
  // gun's calibre, later guns would wear the first one's jacket.
  static std::map<Model, MeshRef> known;
  MeshRef& mesh = known[kind];
  if (!mesh) mesh = jacket_mesh(jacket);
  Geometry::mesh(slide, "Open perforated barrel shroud", mesh, paint);
}

void add_barrel(Node& slide, const Dict& gun, const Metals& metals) {
  const Model kind = model(gun);
  const double length = MG::spec(gun).barrel, tube = tube_radius(gun);
  segment(slide, "Tapered barrel", {.start = 0, .end = length - 0.027, .root = 1.3 * tube, .tip = tube},
          metals.dark);
  ring(slide, "Hollow muzzle crown",
       {.outer = 1.22 * tube, .inner = gun.real("size") * 0.0005, .length = 0.03}, Along::Z,
       {0, 0, 0.014 - length}, metals.dark);
  switch (kind) {
    case FLAT_SHROUD:
      add_jacket(slide, kind,
                 {.length = 0.77 * length, .radius = 0.027, .faces = 4, .rows = 4, .squared = true},
                 metals.dark);
      break;
    case ROUND_SHROUD:
      add_jacket(slide, kind, {.length = 0.83 * length, .radius = 0.023, .faces = 8, .rows = 5},
                 metals.steel);
      break;
    case HEAVY:
      add_jacket(slide, kind, {.length = 0.26 * length, .radius = 0.03, .faces = 8, .rows = 3}, metals.edge);
      break;
    case GAS_TUBE:
      bar(slide, "Gas tube", 0.011, 0.68 * length, Along::Z, {0, -0.026, -0.34 * length}, metals.steel, 9);
      loft(slide, "Angled gas block", {0.039, 0.067, 0.055}, 0.72, {0, -0.014, -0.67 * length}, metals.dark);
      break;
    case FINNED:
      // From the first fin to the thirteenth the radius shrinks from 0.022 to 0.0178 m, and the
      // place moves from 0.17 to 0.638 of the barrel.
      for (int i = 0; i < 13; ++i) {
        ring(slide, "Cooling fin", {.outer = 0.022 - 0.00035 * i, .inner = 0.01, .length = 0.008}, Along::Z,
             {0, 0, -length * (0.17 + 0.039 * i)}, metals.dark);
      }
      break;
  }
  // The collar ends where the tapered barrel does, 0.027 m short of the full length; these two
  // models go without it.
  if (kind == HEAVY || kind == FINNED) return;
  segment(slide, "Muzzle collar",
          {.start = length - 0.067, .end = length - 0.027, .root = 1.85 * tube, .tip = 1.29 * tube},
          metals.steel);
}

// Answers the slide that moves with every shot.
MeshNode& add_receiver(Node& breech, const Dict& gun, const LaneLayout& at, const Metals& metals) {
  constexpr PerKind<Model, double> TAPER({0.89, 0.78, 0.94, 0.74, 0.84});
  const Model kind = model(gun);
  const Vec3& size = at.size;
  loft(breech, "Beveled receiver", size, TAPER[kind], {}, metals.steel);
  loft(breech, "Hinged feed cover", size * Vec3(1.035, 0.29, 0.76), 0.88, {0, 0.46 * size.y, 0}, metals.dark);
  loft(breech, "Ejection opening", {0.006, 0.026, 0.078}, 0.97, {-0.509 * size.x, -0.009, -0.024},
       metals.dark);
  for (const double side : {-1, 1}) {
    bar(breech, "Hinge pin", 0.008, 0.01, Along::X, size * Vec3(side * 0.53, 0.32, -0.3), metals.edge, 8);
    if (kind == HEAVY) {
      loft(breech, "Spade grip", {0.025, 0.104, 0.032}, 0.86, {side * 0.048, -0.021, 0.59 * size.z},
           metals.dark);
    }
  }
  if (kind == HEAVY)  // what holds the grips
    for (const double y : {-0.055, 0.013})
      loft(breech, "Grip yoke", {0.12, 0.016, 0.06}, 0.9, {0, y, 0.55 * size.z}, metals.dark);
  const int mount = MG::mount(gun);
  if (kind != HEAVY && kind != FINNED && (mount == MG::ROOF || mount == MG::FREE)) {
    const MaterialRef wood =
        Geometry::material(hex_color(kind == GAS_TUBE ? "583e28" : "4f3f2f"), 0.05, 0.87);
    loft(breech, "Contoured shoulder stock", {0.053, 0.097, 0.19}, 0.62, {0, -0.026, 0.72 * size.z}, wood)
        .set_tilt(degrees(-0.16));
  }
  // Starts in the layout's closed position, from which the animation measures its travel.
  return loft(breech, "Charging slide", {0.016, 0.023, 0.069}, 0.8, at.bolt, metals.edge);
}

void add_mount(const Dict& gun, const Place& place, const Metals& metals) {
  const Vec3& size = MG::spec(gun).body;
  const int mount = MG::mount(gun);
  // The collar hangs on the gun's frame and not on the slide, so the barrel recoils through it:
  // its hole of 1.76 tubes clears the barrel's root of 1.3.
  if (mount == MG::BALL || mount == MG::COAX) {
    ring(place.outer, "Socket collar",
         {.outer = 0.66 * size.x, .inner = 1.76 * tube_radius(gun), .length = 0.039}, Along::Z, {0, 0, 0.01},
         metals.dark);
    return;
  }
  bar(place.outer, "Trunnion pin", 0.012, 1.55 * size.x, Along::X, {0, -0.02, 0.021}, metals.dark, 10);
  const double height = gun.dict("mg").real("height", 0.2);
  bar(place.mount, "Mounting flange", 0.095, 0.036, Along::Y, {0, -height, 0}, metals.edge, 12);
  loft(place.mount, "Tapered pedestal", {0.093, height, 0.099}, 0.71, {0, -height / 2, 0}, metals.dark);
  for (const double side : {-1, 1}) {
    loft(place.outer, "Trunnion fork", {0.029, 0.107, 0.116}, 0.81, {side * 0.74 * size.x, -0.051, 0.021},
         metals.steel);
  }
}

// Answers the belt's links, from the box towards the receiver.
std::vector<Handle<MeshNode>> add_box(Node& feed, const Dict& gun, const Vec3& size, const Metals& metals) {
  loft(feed, "Stamped ammunition container", size, 0.86, {}, metals.steel);
  loft(feed, "Feed box latch and lid", size * Vec3(1.08, 0.21, 1.025), 0.91, {0, 0.48 * size.y, 0},
       metals.dark);
  // The face of the box towards the receiver: a box on the right has it at −x.
  const Vec3 inner_side = RIGHT * (-feed_side(gun) * size.x / 2);
  loft(feed, "Feed box bracket", {0.06, 0.03, 0.4 * size.z}, 1, inner_side + UP * (0.3 * size.y),
       metals.dark);
  const MaterialRef copper = Geometry::material(hex_color("907644"), 0.38, 0.63);
  const double side = feed_side(gun);
  std::vector<Handle<MeshNode>> belt;
  // Five links whatever the load, rising 0.024 m halfway and 0.015 m at the end. Their order
  // matters: links are hidden from the end of the list, so the belt empties from the receiver's
  // side.
  for (const double way : {0.0, 0.25, 0.5, 0.75, 1.0}) {
    const Vec3 at{-side * (0.4 * size.x + 0.058 * way), 0.58 * size.y + 0.025 * std::sin(0.8 * PI * way), 0};
    belt.push_back(
        &bar(feed, "Visible belt segment", gun.real("size") * 0.00075, 0.052, Along::Z, at, copper, 6));
  }
  return belt;
}

}  // namespace

LaneLayout layout(const Dict& gun) {
  // `bore_exit` leads back by the same length: a barrel of 1 m has its point at −1.022 and its
  // exit at −1.
  constexpr double AHEAD = 0.022;
  const MG::Model& own = MG::spec(gun);
  const Vec3 &size = own.body, box = MG::feed_size(gun);
  // The near side of the box stays 0.77 of the receiver's width from the axis, however wide the
  // box is; the receiver itself reaches to 0.5. `feed_trim` then shifts the result.
  const Vec3 beside{feed_side(gun) * (0.77 * size.x + box.x / 2), -0.078, 0.39 * size.z};
  return {.x = 0,
          .muzzle = {.point = {0, 0, -(own.barrel + AHEAD)}, .bore_exit = {0, 0, AHEAD}},
          .receiver = {0, 0, 0.51 * size.z},
          .size = size,
          .eject = {-0.61 * size.x, -0.25 * size.y, -0.026},
          .bolt = {0.505 * size.x, 0.002, 0.013},
          .bolt_travel = 0.023,
          .feed = at(beside + gun.dict("mg").vec3("feed_trim")),
          .feed_bounds = Box::around({}, box)};
}

// Bolt and ejection port hang on the breech and go back with it, while the ammunition box hangs
// beside the breech and stays still under recoil.
Lane build(const Dict& gun, const Place& place, int rounds, const Metals& metals) {
  const LaneLayout at = layout(gun);
  Node3D& slide = place.outer.add<Node3D>("Machine gun barrel");
  add_barrel(slide, gun, metals);
  Node3D& breech = place.inner.add<Node3D>("Receiver");
  breech.set_position(at.receiver);
  MeshNode& bolt = add_receiver(breech, gun, at, metals);
  if (!place.cupola) add_mount(gun, place, metals);
  Node3D& feed = place.inner.add<Node3D>("Ammunition container");
  feed.set_pose(at.feed);
  Node3D& eject = breech.add<Node3D>("Ejection port");
  eject.set_position(at.eject);
  Lane lane{.layout = at,
            .slide = slide,
            .muzzle = add_muzzle(slide, at.muzzle),
            .breech = breech,
            .feed = feed,
            .eject = eject,
            .bolt = bolt,
            .displayed = {}};
  // Without rounds neither box nor belt is built, yet the `feed` node exists and has its pose.
  if (rounds > 0) lane.displayed = add_box(feed, gun, at.feed_bounds.size(), metals);
  return lane;
}

// ---- On a cupola

namespace {

struct Arm {
  Vec3 from{0.0}, to{0.0};
  double width = 0;
};
void carrier_arm(Node& parent, const Arm& arm, const MaterialRef& paint) {
  const Vec3 way = arm.to - arm.from;
  // Two ends in one spot give no direction to turn the rib to.
  if (about_zero(length(way))) return;
  const Vec3 along = normalized(way);
  Node3D& rib =
      loft(parent, "Carrier rib", {arm.width, 0.052, length(way)}, 0.83, (arm.from + arm.to) / 2.0, paint);
  // Within about 11° of the vertical UP is nearly parallel to the rib and no longer fixes its
  // roll, so RIGHT takes its place.
  rib.set_pose({facing(along, std::abs(along.y) > 0.98 ? RIGHT : UP), rib.position()});
}

}  // namespace

// The carrier hangs on `mount` and stands still; saddle and cheeks hang on `yaw` and turn. They
// meet at `crown`, which is read from the yaw's position once, so the yaw has to be in place
// before the call.
MeshNode& cupola_bracket(const Dict& gun, Node& mount, Node3D& yaw, const Vec3& anchor,
                         const Metals& metals) {
  const Vec3 crown = yaw.position() - UP * 0.087, joint = anchor - BACK * 0.078;
  Node3D& carrier = mount.add<Node3D>("Cupola front carrier");
  loft(carrier, "Cupola cheek plate", {0.22, 0.153, 0.049}, 0.84, anchor, metals.steel);
  for (const double x : {-0.081, 0.081}) {
    for (const double y : {-0.05, 0.05})
      bar(carrier, "Cheek fastener", 0.012, 0.021, Along::Z, anchor + Vec3(x, y, -0.028), metals.edge, 6);
    // Each side gets a lower rib to the elbow, one from there to the crown and a thinner brace
    // straight from the plate. They draw together on the way, from 0.067 m off the middle to 0.044
    // m.
    const Vec3 side = RIGHT * (0.83 * x), elbow = joint + side + UP * 0.017;
    carrier_arm(carrier, {anchor + side - UP * 0.052, elbow, 0.047}, metals.steel);
    carrier_arm(carrier, {elbow, crown + side * 0.65, 0.054}, metals.steel);
    carrier_arm(carrier, {anchor + side + UP * 0.052, crown + side * 0.65 - UP * 0.037, 0.028}, metals.dark);
  }
  MeshNode& race = ring(carrier, "Traverse bearing race", {.outer = 0.101, .inner = 0.052, .length = 0.041},
                        Along::Y, crown, metals.dark);

  bar(yaw, "Rotating saddle foot", 0.088, 0.036, Along::Y, {0, -0.061, 0}, metals.edge, 16);
  for (const double side : {-1, 1}) {
    const Vec3 cheek{side * (0.67 * MG::spec(gun).body.x + 0.019), -0.027, 0.008};
    loft(yaw, "Rotating trunnion cheek", {0.039, 0.119, 0.122}, 0.8, cheek, metals.steel);
    bar(yaw, "Elevation pin", 0.025, 0.044, Along::X, cheek + UP * 0.027, metals.edge, 12);
  }
  return race;
}

}  // namespace tess::MachineGunArt
