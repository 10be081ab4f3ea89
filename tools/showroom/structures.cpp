/*
 * Builds the armoured shells of the hull and turrets, with their hatches, turret rings and vision
 * devices. For each host, the panels with their openings already cut are merged into one wall
 * mesh, and the fittings are placed relative to the same host pose. Devices come afterwards,
 * because they belong to mounts and not to the loop over hosts.
 */
#include "engine/core/polygon.hpp"
#include "showroom/parts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/model/hatch_art.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Showroom {

namespace {

void add_panel(MeshSurface& walls, const ArmorPanel& panel) {
  // A port adds no wall, which leaves its opening free.
  if (panel.port) return;
  std::vector<std::array<int, 3>> triangles;
  if (panel.triangles) {
    // Points come in threes here, and an incomplete last group is dropped: 7 points give two
    // triangles.
    for (int i = 0; i + 2 < std::ssize(panel.points); i += 3) triangles.push_back({i, i + 1, i + 2});
  } else {
    triangles = Free::triangles(panel.points);
  }
  // Smooth normals count only if there is one for each point; otherwise the whole panel shares its
  // flat normal.
  const bool smooth = panel.smooth.size() == panel.points.size();
  for (const auto& [a, b, c] : triangles) {
    add_triangle(walls, panel.points[a], panel.points[c], panel.points[b]);
    // Normals follow the same a, c, b order as the corners above, or they would end up at the
    // wrong points.
    for (const int i : {a, c, b}) walls.normals.push_back(smooth ? panel.smooth[i] : panel.normal);
  }
}

void add_ring(const Subject& subject, const Dict& turret) {
  // Other kinds of mount have no ring to show.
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
    // A copy, because the shared coat also paints other parts, which must not become two-sided.
    const MaterialRef coat = subject.paints.coat->copy();
    coat->both_faces = true;  // openings show the far walls
    subject.part("Armour", pose).add<MeshNode>("Walls", Mesh::make(std::move(walls)), coat);
    for (const Hatch::Fitting& hatch : armor->fittings)
      HatchArt::build(subject.part("Hatch", pose * hatch.visual), hatch, subject.paints.coat,
                      subject.paints.dark);
    // Host 0 has no turret record, so it is kept from add_ring().
    if (host != 0) add_ring(subject, subject.context.structure(host));
  }
  for (const Dict& device : records(subject.context.design, "optics")) {
    const MountFrame* frame = Plate::frame_for(subject.frames, device.dict("mount"));
    // A device whose mount has no frame is left out.
    if (!frame) continue;
    const Transform pose = Observation::mount_pose(device, *frame, frame->host_pose);
    Observation::build(subject.part("Vision device", pose), subject.part("Inside", pose),
                       int(device.whole("type")), subject.paints.coat, subject.paints.dark);
  }
}

}  // namespace tess::Showroom
