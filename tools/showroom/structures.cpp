#include "engine/core/polygon.hpp"
#include "showroom/parts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/model/observation_art.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Showroom {

namespace {

void add_panel(MeshSurface& walls, const ArmorPanel& panel) {
  if (panel.port) return;
  std::vector<std::array<int, 3>> triangles;
  if (panel.triangles) {
    for (int i = 0; i + 2 < std::ssize(panel.points); i += 3) triangles.push_back({i, i + 1, i + 2});
  } else {
    triangles = Free::triangles(panel.points);
  }
  const bool smooth = panel.smooth.size() == panel.points.size();
  for (const auto& [a, b, c] : triangles) {
    add_triangle(walls, panel.points[a], panel.points[c], panel.points[b]);
    for (const int i : {a, c, b}) walls.normals.push_back(smooth ? panel.smooth[i] : panel.normal);
  }
}

// A flat lid or frame: an outline in x and z, drawn up from `low` to `high`.
MeshSurface drawn_up(Polygon outline, double low, double high) {
  if (is_clockwise(outline)) std::ranges::reverse(outline);
  const auto point = [&](std::size_t i, double y) {
    const Vec2& p = outline[i % outline.size()];
    return Vec3(p.x, y, p.y);
  };
  MeshSurface solid;
  for (const auto& [a, b, c] : triangulate(outline))
    add_triangle(solid, point(a, high), point(b, high), point(c, high));
  for (std::size_t i = 0; i < outline.size(); ++i)
    add_quad(solid, point(i + 1, high), point(i, high), point(i, low), point(i + 1, low));
  make_flat_normals(solid);
  return solid;
}

void add_hatch(const Subject& subject, const Transform& host, const Hatch::Fitting& hatch) {
  Node3D& node = subject.part("Hatch", host * hatch.visual);
  const double height = hatch.part.real("frame") + hatch.part.real("height");
  Polygon lid = hatch.opening;
  for (Vec2& point : lid) point *= 1.12;
  node.add<MeshNode>("Frame", Mesh::make(drawn_up(hatch.outer, -0.12, height)), subject.paints.coat);
  if (!hatch.part.flag("lid")) return;
  node.add<MeshNode>("Lid", Mesh::make(drawn_up(lid, height, height + 0.035)), subject.paints.coat);
  Geometry::box(node, "Handle", {0.16, 0.02, 0.025}, {0, height + 0.06, 0.05}, subject.paints.steel);
}

void add_ring(const Subject& subject, const Dict& turret) {
  if (WeaponLayout::mount_mode(turret) != WeaponLayout::MountMode::RING) return;
  const double radius = WeaponLayout::ring_radius(turret), height = WeaponLayout::ring_height(turret);
  Node3D& node = subject.part("Ring", WeaponLayout::ring_roof_pose(subject.context, turret));
  Geometry::mesh(
      node, "Ring",
      Mesh::make(Geometry::annulus({.outer = radius, .inner = 0.8 * radius, .height = height, .teeth = 12})),
      subject.paints.dark, {0, height / 2 - 0.02, 0});
}

}  // namespace

void add_structures(const Subject& subject) {
  for (const int host : subject.context.hosts()) {
    const Transform pose = WeaponLayout::host_pose(subject.context, host);
    const auto armor = opened_armor(subject.context, host, true);
    MeshSurface walls;
    for (const ArmorPanel& panel : armor->panels) add_panel(walls, panel);
    const MaterialRef coat = subject.paints.coat->copy();
    coat->both_faces = true;  // openings show the far walls
    subject.part("Armour", pose).add<MeshNode>("Walls", Mesh::make(std::move(walls)), coat);
    for (const Hatch::Fitting& hatch : armor->fittings) add_hatch(subject, pose, hatch);
    if (host != 0) add_ring(subject, subject.context.structure(host));
  }
  for (const Value& value : subject.context.design.array("optics")) {
    const Dict device = value.dict();
    const MountFrame* frame = Plate::frame_for(subject.frames, device.dict("mount"));
    if (!frame) continue;
    const Transform pose = Observation::mount_pose(device, *frame, frame->host_pose);
    Observation::build(subject.part("Vision device", pose), subject.part("Inside", pose),
                       int(device.whole("type")), subject.paints.coat, subject.paints.dark);
  }
}

}  // namespace tess::Showroom
