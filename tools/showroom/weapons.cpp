/*
 * Draws each gun with its mantlet, as a machine gun, an autocannon or a main gun. The gun's node
 * stands at its pose in vehicle space and its model is built below it, while the mantlet is placed
 * from the host's pose. One set of metals, made from the subject's paints, serves all of them.
 */
#include "showroom/parts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/autocannon_model.hpp"
#include "vehicle/model/gun_model.hpp"
#include "vehicle/model/machine_gun_model.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Showroom {

namespace {

// On a cupola it stands in a carrier.
void add_machine_gun(const Subject& subject, Node3D& node, const Dict& gun, const Metals& metals) {
  const auto seat = WeaponLayout::cupola_mount(subject.context, gun);
  if (seat) {
    // The seat's base is brought into the gun's space by the inverse of its mount, since the
    // bracket is built below the gun's node.
    const Vec3 anchor = WeaponLayout::gun_mount(subject.context, gun).inverse() * seat->base;
    auto& yaw = node.add<Node3D>("Yaw");
    yaw.set_position(WeaponLayout::pivot_offset(gun));
    MachineVisual::cupola_bracket(gun, node, yaw, anchor, metals);
  }
  // The same node serves for all three parts, as nothing has to move separately here. The flag
  // tells the model whether it sits on a cupola.
  MachineVisual::build(gun, {node, node, node, seat.has_value()}, MG::FEED_ROUNDS, metals);
}

void add_main_gun(const Subject& subject, Node3D& node, const Dict& gun, const Metals& metals) {
  GunVisual::barrel(node, gun, *Mantlet::fit(subject.context, gun), metals);
  // Pedestal, breech and cradle are built only for an exposed weapon; otherwise the barrel is all
  // this adds.
  if (!WeaponLayout::weapon_exposed(subject.context, gun)) return;
  GunVisual::howitzer_pedestal(node, gun, metals);
  const Design::GunPieces pieces = Design::weapon_parts(gun, subject.context.design);
  // Makes a node at the piece's centre, so that the builders can work around their own origin.
  const auto place = [&](std::string_view name, const Design::GunPiece& piece) -> Node3D& {
    auto& block = node.add<Node3D>(name);
    block.set_position(piece.center);
    return block;
  };
  GunVisual::breech(place("Breech", pieces.breech), pieces.breech, metals);
  GunVisual::recuperator(place("Cradle", pieces.recoil_unit), pieces.recoil_unit, metals);
}

void add_mantlet(const Subject& subject, const Dict& gun) {
  const auto fit = Mantlet::fit(subject.context, gun);
  const Transform host = WeaponLayout::host_pose(subject.context, host_of(gun));
  const auto add = [&](const Mantlet::Shape& shape, const Transform& pose) {
    // A fit may lack a shape or a frame; then no empty node is left behind.
    if (shape.faces.empty()) return;
    MeshSurface surface{.positions = reversed_winding(shape.faces)};
    make_flat_normals(surface);
    subject.part("Mantlet", host * fit->station * pose)
        .add<MeshNode>("Shield", Mesh::make(std::move(surface)), subject.paints.coat);
  };
  add(fit->shape, fit->pose);
  // The frame sits right at the station, with no pose of its own, while the shape above has
  // fit->pose on top of it.
  add(fit->frame, {});
}

}  // namespace

void add_weapons(const Subject& subject) {
  const Metals metals{subject.paints.coat, subject.paints.steel, subject.paints.dark};
  for (const Dict& gun : records(subject.context.design, "guns")) {
    Node3D& node = subject.part("Gun", WeaponLayout::gun_pose(subject.context, gun));
    add_mantlet(subject, gun);
    // The order decides: a record with both keys is drawn as a machine gun, and one with neither
    // as a main gun.
    if (gun.has("mg")) {
      add_machine_gun(subject, node, gun, metals);
    } else if (gun.has("auto")) {
      // Capacities 0 and 1 have to stay in this order, as the model gets them by position.
      const std::array rounds{Design::autocannon_capacity(subject.context, gun, 0),
                              Design::autocannon_capacity(subject.context, gun, 1)};
      AutoVisual::build(gun, node, node, node, rounds, metals);
    } else {
      add_main_gun(subject, node, gun, metals);
    }
  }
}

}  // namespace tess::Showroom
