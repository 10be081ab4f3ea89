#include "showroom/parts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Showroom {

namespace {

using Geometry::Station;

// A barrel along −z whose rear end lies at z = 0.
void add_barrel(const Subject& subject, Node3D& node, const Dict& gun, double x) {
  const auto [root, tube, muzzle] = Arms::tube_radii(gun);
  const double length = Arms::barrel_length(gun), bore = gun.real("size") * 0.0005;
  std::vector<Station> outline{{0, 0.1}, {root, 0.1}, {root, -0.22 * length}, {tube, -0.3 * length}};
  if (Arms::family(gun) == GunFamily::SMOOTHBORE) {  // the fume extractor
    const double bulge = 1.55 * tube;
    for (const auto& [radius, share] :
         {Vec2(tube, 0.47), Vec2(bulge, 0.49), Vec2(bulge, 0.6), Vec2(tube, 0.62)})
      outline.push_back({radius, -share * length});
  }
  const bool brake = gun.whole("muzzle_device") > 0;
  const double end = brake ? length - 4.2 * muzzle : length;
  outline.push_back({0.93 * tube, -0.97 * end});
  outline.push_back({muzzle, -0.975 * end});
  outline.push_back({muzzle, -end});
  if (brake) {
    for (const double step : {0.0, 2.0}) {
      outline.push_back({1.05 * muzzle, -(end + step * muzzle)});
      outline.push_back({1.55 * muzzle, -(end + (step + 0.5) * muzzle)});
      outline.push_back({1.55 * muzzle, -(end + (step + 1.5) * muzzle)});
      outline.push_back({1.05 * muzzle, -(end + (step + 1.7) * muzzle)});
    }
  }
  const double tip = outline.back().z;
  outline.push_back({bore, tip});
  outline.push_back({bore, tip + 0.2});
  outline.push_back({0, tip + 0.2});
  node.add<MeshNode>("Barrel", Mesh::make(Geometry::lathe(outline, 28)), subject.paints.coat)
      .set_position({x, 0, 0});
}

void add_machine_gun(const Subject& subject, Node3D& node, const Dict& gun) {
  const MG::Model& model = MG::spec(gun);
  const bool outside = WeaponLayout::weapon_exposed(subject.context, gun);
  auto& barrel = Geometry::cylinder(node, "Barrel", 0.016 + model.caliber * 0.0007, model.barrel,
                                    {0, 0, -model.barrel / 2}, subject.paints.dark);
  barrel.set_angles({90, 0, 0});
  if (!outside) return;
  Geometry::box(node, "Receiver", model.body, {0, 0, model.body.z / 2}, subject.paints.dark);
  Geometry::box(node, "Ammunition box", {0.11, 0.16, 0.24}, {-model.body.x / 2 - 0.07, -0.04, 0.12},
                subject.paints.coat);
  Geometry::cylinder(node, "Pintle", 0.022, 0.2, {0, -0.12, 0.05}, subject.paints.steel);
}

void add_mantlet(const Subject& subject, const Dict& gun) {
  const auto fit = Mantlet::fit(subject.context, gun);
  const Transform host = WeaponLayout::host_pose(subject.context, host_of(gun));
  const auto add = [&](const Mantlet::Shape& shape, const Transform& pose) {
    if (shape.faces.empty()) return;
    MeshSurface surface{.positions = reversed_winding(shape.faces)};
    make_flat_normals(surface);
    subject.part("Mantlet", host * fit->station * pose)
        .add<MeshNode>("Shield", Mesh::make(std::move(surface)), subject.paints.coat);
  };
  add(fit->shape, fit->pose);
  add(fit->frame, {});
}

}  // namespace

void add_weapons(const Subject& subject) {
  for (const Dict& gun : subject.context.design.records("guns")) {
    Node3D& node = subject.part("Gun", WeaponLayout::gun_pose(subject.context, gun));
    add_mantlet(subject, gun);
    if (gun.has("mg")) {
      add_machine_gun(subject, node, gun);
      continue;
    }
    if (!gun.has("auto")) {
      add_barrel(subject, node, gun, 0);
    } else {
      for (const double x : Auto::lane_positions(gun)) add_barrel(subject, node, gun, x);
    }
    if (!WeaponLayout::weapon_exposed(subject.context, gun)) continue;
    const Design::GunPieces pieces = Design::weapon_parts(gun, subject.context.design);
    for (const Design::GunPiece& piece : {pieces.breech, pieces.recoil_unit})
      Geometry::box(node, "Breech", piece.size, piece.center, subject.paints.steel);
  }
}

}  // namespace tess::Showroom
