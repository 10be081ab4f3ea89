/*
 * Models one vision device from boxes, cylinders and a bevelled hull, and notes which pieces count
 * as armour. `build` gives a `Builder` the device's table row and two materials, picks one of
 * three shapes by kind, then moves the finished model out. The shape methods share the window,
 * sight and bolt helpers, which write into that one model. Thicknesses come from the row, while
 * sizes are mostly fractions of the device's size or aperture.
 */
#include "vehicle/model/outfit/observation_art.hpp"

#include "engine/core/cache.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/weapons/observation.hpp"

namespace tess::ObservationArt {

using namespace Observation;

namespace {

using Geometry::box;
using Geometry::cylinder;

constexpr Angles ALONG_X{.roll = 90}, ALONG_Z{.tilt = 90};  // lay a cylinder down

// A box whose upper edges are cut off.
MeshRef beveled_box(const Vec3& size) {
  constexpr double BEVEL = 0.018;  // m
  // Keyed by the exact three sizes, so equal hoods can share one mesh.
  static Cache<std::array<double, 3>, MeshRef> known(16);
  if (const MeshRef* mesh = known.find({size.x, size.y, size.z})) return *mesh;
  std::vector<Vec3> corners;
  for (const Vec2& side : {Vec2(-0.5, -0.5), Vec2(0.5, -0.5), Vec2(0.5, 0.5), Vec2(-0.5, 0.5)}) {
    // Each corner gives three points: the foot, the upper corner lowered by the bevel, and the
    // upper corner drawn in along x and z. For a size of 0.2 × 0.075 × 0.1 one corner gives (0.1,
    // −0.0375, 0.05), (0.1, 0.0195, 0.05) and (0.082, 0.0375, 0.032). Width and depth must exceed
    // 0.036 m, or the upper points cross over.
    const Vec3 edge = size * Vec3(side.x, 0.5, side.y), inward = glm::sign(edge) * BEVEL;
    corners.push_back(edge * Vec3(1, -1, 1));
    corners.push_back(edge - Vec3(0, BEVEL, 0));
    corners.push_back(edge - Vec3(inward.x, 0, inward.z));
  }
  MeshSurface surface{.positions = reversed_winding(convex_hull(corners))};
  make_flat_normals(surface);
  return known.add({size.x, size.y, size.z}, Mesh::make(std::move(surface)));
}

struct Builder {
  DeviceModel model;
  const Device& device;
  MaterialRef steel, dark;
  MaterialRef glass = Geometry::material(hex_color("2b3b40"), 0.32, 0.18);
  MaterialRef metal = Geometry::material(hex_color("90998b"), 0.63, 0.35);

  // Hands the mesh back so that a call can wrap the piece it makes. The label is kept as a view,
  // so its text must outlive the model; literals do.
  MeshNode& armored(MeshNode& mesh, double mm, std::string_view label) {
    model.layers.push_back({mesh, mm, label});
    return mesh;
  }

  // The node gets no turn of its own: it looks where its parent looks, be that a cupola sector or
  // a turning head.
  void add_sight(Node3D& parent, const Vec3& at) {
    Node3D& sight = parent.add<Node3D>("Sight");
    sight.set_position(at);
    model.sights.push_back(sight);
  }

  // A framed pane that faces −z.
  void add_window(Node3D& parent, const Vec2& size, double trim, const Vec3& at, const MaterialRef& frame) {
    constexpr double PANE = 0.021, FRAME = 0.055;
    armored(box(parent, "Vision glass", {size, PANE}, at, glass), device.glass, "观察玻璃");
    // From the pane's middle to the middle of a rail or post. A 0.2 × 0.06 pane with 0.029 trim
    // gives 0.1145 and 0.0445. The rails are two trims longer than the pane and fill the corners,
    // so the posts need only its height.
    const Vec2 off = (size + trim) / 2.0;
    for (const double side : {-1, 1}) {
      MeshNode& rail =
          box(parent, "Frame rail", {size.x + 2 * trim, trim, FRAME}, at + Vec3(0, side * off.y, 0), frame);
      MeshNode& post = box(parent, "Frame post", {trim, size.y, FRAME}, at + Vec3(side * off.x, 0, 0), frame);
      armored(rail, device.frame, "装甲边框");
      armored(post, device.frame, "装甲边框");
    }
  }

  // They hang on the root, not on the head, and so stay put when a head turns.
  void add_bolts(const Vec3& at, const Angles& angles) {
    for (const double side : {-0.39, 0.39}) {
      cylinder(*model.root, "Mount bolt", 0.012, 0.018, at + Vec3(side * device.size.x, 0, 0), metal, 6)
          .set_angles(angles);
    }
  }

  // ---- Slits and windows in a wall

  void add_wall_window() {
    const Vec2 pane = device.aperture;
    add_window(*model.root, pane, 0.023, {0, 0, -0.038}, metal);
    // Ahead of a shut lid too, whose front face lies at −0.0965.
    add_sight(*model.root, {0, 0, -0.109});
    if (device.cover > 0) add_lid(pane);
    add_bolts({0, 0, -0.009}, ALONG_Z);
    box(*model.inside, "Inner rim", {pane.x + 0.05, 0.035, 0.06}, {0, -pane.y / 2 - 0.018, 0.06}, dark);
  }

  void add_lid(const Vec2& pane) {
    Node3D& hinge = model.root->add<Node3D>("Lid hinge");
    // The plate hangs from this node by its upper edge, so turning the node swings it open. Shut,
    // it ends 4 mm below the pane: for a pane 0.06 high it reaches from 0.061 down to −0.034.
    hinge.set_position({0, pane.y / 2 + 0.031, -0.079});
    const Vec3 size{pane + Vec2(0.05, 0.035), 0.035};
    model.lid =
        armored(box(hinge, "Armored lid", size, {0, -size.y / 2, 0}, steel), device.cover, "装甲盖板");
    cylinder(hinge, "Hinge pin", 0.021, pane.x + 0.082, {}, metal, 10).set_angles(ALONG_X);
    model.cover = hinge;
  }

  // ---- Cupolas

  void add_cupola() {
    const double radius = device.size.x / 2, height = device.size.y;
    Node3D& root = *model.root;
    const auto ring = [&](Node3D& parent, std::string_view name, const Geometry::Annulus& shape, double y,
                          const MaterialRef& paint) -> MeshNode& {
      return Geometry::mesh(parent, name, Mesh::make(Geometry::annulus(shape)), paint, {0, y, 0});
    };
    armored(ring(root, "Mounting flange", {.outer = radius, .inner = 0.79 * radius, .height = 0.065}, 0.0325,
                 steel),
            device.frame, "环座");
    // The roof has no hinge: it is entered as the lid, while `cover` stays unset.
    model.lid =
        armored(cylinder(root, "Armored cupola roof", 0.98 * radius, 0.065, {0, height, 0}, steel, 16),
                device.cover, "指挥塔顶盖");
    // Six sides reach 0.9 radius at the corners but only about 0.78 at the flats, so a pane at
    // 0.84 stands clear only before a flat.
    cylinder(root, "Cupola body", 0.9 * radius, height - 0.06, {0, height / 2, 0}, dark, 6).set_yaw(30);

    const bool prisms = device.aperture.x > 0.4;
    const Vec2 pane = prisms ? Vec2(0.83 * radius, 0.13) : Vec2(0.62 * radius, 0.072);
    constexpr double TRIM = 0.029;
    const double eyes = 0.61 * height, wall = 0.39 * height;
    for (int i = 0; i < device.sectors; ++i) {
      Node3D& sector = root.add<Node3D>("Observation sector");
      sector.set_yaw(360.0 * i / device.sectors);
      add_window(sector, pane, TRIM, {0, eyes, -0.84 * radius}, steel);
      // The wall's upper edge meets the frame's lower edge. With height 0.3 and the low pane, eyes
      // are at 0.183 and the wall is 0.117 high, centred at 0.0595, so it ends at 0.118, just
      // where the frame begins.
      const double below = eyes - pane.y / 2 - TRIM - wall / 2;
      armored(box(sector, "Cupola wall", {radius, wall, 0.042}, {0, below, -0.84 * radius}, steel),
              device.frame, "指挥塔侧壁");
      add_sight(sector, {0, eyes, -radius - 0.018});
    }
    add_bolts({0, 0.07, 0}, {});
    ring(*model.inside, "Inner collar", {.outer = 0.89 * radius, .inner = 0.78 * radius, .height = 0.035},
         -0.05, dark);
  }

  // ---- Periscopes

  void add_periscope() {
    const Vec3 size = device.size;
    const bool turns = Observation::turns(model.kind), low = model.kind == 3;
    Node3D& root = *model.root;
    Node3D& head = root.add<Node3D>("Optical head");
    // Replaces the root that `build` put here. Window, housing, hood and sight move with it;
    // flange, sleeve and bolts do not.
    model.head = head;
    // Half the diagonal, because a round plate must reach the corners of a rectangular port.
    const double flange = std::max(0.48 * size.x, length(device.aperture) / 2 + 0.01);  // covers its port
    armored(cylinder(root, "Flange", flange, 0.045, {0, 0.0225, 0}, steel, 16), device.frame, "底座");

    const Vec3 eye{0, 0.75 * size.y, -0.27 * size.z};
    const Vec2 pane{0.64 * size.x, 0.25 * size.y};
    add_window(head, pane, 0.029, eye, steel);
    // A turning head ends at its frame and leaves the tube visible below. A fixed one goes down to
    // 0.04, just inside the 0.045 flange, so no gap shows.
    const double foot = turns ? eye.y - pane.y / 2 - 0.029 : 0.04, top = eye.y + pane.y / 2 + 0.029;
    MeshNode& housing = box(head, "Prism housing", {pane.x + 0.05, top - foot, 0.42 * size.z},
                            {0, (top + foot) / 2, -0.04 * size.z}, steel);
    armored(housing, device.frame, "棱镜外壳");
    if (turns) {
      // The tube starts 0.01 inside the housing and runs down through the wider sleeve. For a
      // height of 0.3 it ends at −0.0385 and the sleeve at 0.181, so a raised head still has tube
      // in its sleeve.
      const double sleeve = 0.52 * size.y, tube = 0.69 * size.y;
      cylinder(root, "Guide sleeve", 0.054, sleeve, {0, 0.025 + sleeve / 2, 0}, steel);
      cylinder(head, "Optical tube", 0.04, tube, {0, foot + 0.01 - tube / 2, 0}, metal);
    }
    const Vec3 hood{size.x, 0.075, 0.55 * size.z};
    MeshNode& cap =
        Geometry::mesh(head, "Prism hood", beveled_box(hood), steel, {0, top + 0.03, -0.08 * size.z});
    cap.set_tilt(degrees(low ? -0.19 : -0.1));
    armored(cap, device.frame, "棱镜护罩");
    add_sight(head, eye - Vec3(0, 0, 0.058));
    add_bolts({0, 0.05, 0}, {});

    Node3D& inside = *model.inside;
    MeshNode& prism = box(inside, "Lower prism", {0.55 * size.x, 0.14, 0.17}, {0, -0.1, 0}, glass);
    prism.set_tilt(degrees(low ? 0.83 : 0.62));
    armored(prism, device.glass, "舱内棱镜");
    box(inside, "Eyepiece collar", {0.6 * size.x, 0.1, 0.04}, {0, -0.14, 0.1}, dark);
    box(inside, "Eyepiece", {0.5 * size.x, 0.065, 0.012}, {0, -0.14, 0.123}, glass);
  }
};

}  // namespace

// `kind` indexes the device table directly and must be a valid row. The head starts out as the
// root, which holds for each shape without a head of its own.
DeviceModel build(Node3D& root, Node3D& inside, int kind, const MaterialRef& steel, const MaterialRef& dark) {
  Builder builder{.model = {.kind = kind, .root = root, .inside = inside, .head = root},
                  .device = DEVICES[kind],
                  .steel = steel,
                  .dark = dark};
  if (kind < 2)
    builder.add_wall_window();
  else if (is_cupola(kind))
    builder.add_cupola();
  else
    builder.add_periscope();
  // A member of a local is not moved by itself on return; without the move the vectors would be
  // copied.
  return std::move(builder.model);
}

}  // namespace tess::ObservationArt
