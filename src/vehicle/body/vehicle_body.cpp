/*
 * Builds the tree of frames that a vehicle's parts hang on, then turns those frames and the
 * colliders that go with them. The constructor makes turrets first, because guns and modules look
 * up the frame of their host. Every turret and gun has a frame outside and one inside the armour,
 * and both get the same pose. add_contacts() records the turret colliders that set_turret_angle()
 * moves and throw_turret() hands over to a new body.
 */
#include "vehicle/body/vehicle_body.hpp"

#include <string>

#include "engine/scene/timer.hpp"
#include "vehicle/body/contact_bodies.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

template <class Frame>
Frame* with_id(std::vector<Frame>& frames, int id) {
  const auto found = std::ranges::find(frames, id, &Frame::id);
  return found == frames.end() ? nullptr : &*found;
}

bool coaxial(const Dict& gun) {
  return MG::mount(gun) == MG::COAX;
}

}  // namespace

VehicleBody::VehicleBody(Shared<DesignContext> context) : Node3D("Model"), context_(std::move(context)) {
  shell_ = &add<Node3D>("Exterior");
  cabin_ = &add<Node3D>("InteriorModules");
  for (const Dict& turret : records(design(), "turrets")) add_turret(turret);
  // Coaxial guns come in the second pass, since add_gun() looks for the parent among the guns
  // already made.
  for (const bool second : {false, true}) {
    for (const Dict& gun : records(design(), "guns"))
      if (coaxial(gun) == second) add_gun(gun);
  }
  for (const Dict& part : records(design(), "modules")) {
    Node3D& frame =
        inside(int(part.whole("turret_id"))).add<Node3D>(Design::module_spec(module_kind(part)).name);
    frame.set_pose(Design::part_local(*context_, part));
    // Stays in the order of the design's records, so a module's index there also finds its frame
    // here.
    modules_.push_back(&frame);
  }
}

const TurretFrame* VehicleBody::turret(int id) const {
  return with_id(const_cast<std::vector<TurretFrame>&>(turrets_), id);
}
const GunFrame* VehicleBody::gun(int id) const {
  return with_id(const_cast<std::vector<GunFrame>&>(guns_), id);
}
Node3D& VehicleBody::outside(int host) const {
  // An unknown id falls back to the hull, which also covers host 0 as long as no turret has that
  // id.
  const TurretFrame* frame = turret(host);
  return frame ? *frame->exterior : *shell_;
}
Node3D& VehicleBody::inside(int host) const {
  const TurretFrame* frame = turret(host);
  return frame ? *frame->interior : *cabin_;
}

void VehicleBody::add_turret(const Dict& turret) {
  TurretFrame frame{.id = int(turret.whole("id")), .settings = turret};
  frame.ring_pose = WeaponLayout::turret_pose(*context_, turret);
  frame.ring_clearance = WeaponLayout::ring_aperture(turret);
  frame.exterior = &shell_->add<Node3D>("Turret " + std::to_string(frame.id));
  // The interior hangs on the vehicle itself and not on the exterior, so whatever poses one must
  // pose the other too.
  frame.interior = &add<Node3D>("Turret interior " + std::to_string(frame.id));
  frame.exterior->set_pose(frame.ring_pose);
  frame.interior->set_pose(frame.ring_pose);
  turrets_.push_back(std::move(frame));
}

void VehicleBody::add_gun(const Dict& gun) {
  GunFrame frame{.id = int(gun.whole("id")), .host = int(gun.whole("turret_id"))};
  Transform pose = WeaponLayout::gun_mount(*context_, gun);
  Node3D *outer = &outside(frame.host), *inner = &inside(frame.host);
  // A coaxial gun whose parent is not found stays on its host like any other gun, with coax_id 0.
  if (const GunFrame* parent = coaxial(gun) ? this->gun(int(gun.dict("mg").whole("parent"))) : nullptr) {
    frame.coax_id = parent->id;
    const Dict record = WeaponLayout::gun(design(), parent->id);
    // Both mounts are given in the host's space; this puts the gun in the space of its parent's
    // mount. The parent's barrel frame coincides with that mount at zero angles, so the pose fits
    // there as well.
    pose = WeaponLayout::gun_mount(*context_, record).rigid_inverse() * pose;
    outer = parent->outer.barrel;
    inner = parent->inner.barrel;
  }
  const Vec3 pivot = WeaponLayout::pivot_offset(gun);
  const auto chain = [&](Node3D& parent, std::string_view mount, std::string_view yaw, std::string_view pitch,
                         std::string_view barrel) {
    GunFrame::Chain links;
    links.mount = &parent.add<Node3D>(std::string(mount) + " " + std::to_string(frame.id));
    links.yaw = &links.mount->add<Node3D>(yaw);
    links.pitch = &links.yaw->add<Node3D>(pitch);
    links.barrel = &links.pitch->add<Node3D>(barrel);
    links.mount->set_pose(pose);
    // The two offsets cancel out at rest: with a pivot 0.3 forward, the yaw frame lies at 0.3 and
    // the barrel frame is back at 0. Parts can then use designed coordinates and still turn about
    // the pivot.
    links.yaw->set_position(pivot);
    links.barrel->set_position(-pivot);
    return links;
  };
  frame.outer = chain(*outer, "Gun", "Gun traverse", "Barrel pivot", "Barrel reference");
  frame.inner = chain(*inner, "Gun assembly", "Breech traverse", "Breech pivot", "Chamber reference");
  // May move the other GunFrames in memory, so `parent` must not be used after it; the nodes it
  // points to stay where they are.
  guns_.push_back(frame);
}

void VehicleBody::add_contacts(RigidBody& body) {
  // The hull's solids need no pose, as the body's frame is the vehicle's space. Those of a turret
  // are in turret space and get its ring pose.
  for (const std::shared_ptr<const ArmorSolid>& solid : Hull::solids(*context_, 0))
    for (const std::vector<Vec3>& corners : contact_bodies(*solid)) body.add_shape(Shape::hull(corners));
  for (TurretFrame& turret : turrets_) {
    for (const std::shared_ptr<const ArmorSolid>& solid : Hull::solids(*context_, turret.id))
      for (const std::vector<Vec3>& corners : contact_bodies(*solid))
        turret.contacts.push_back({&body.add_shape(Shape::hull(corners), turret.ring_pose), {}});
  }
}

void VehicleBody::set_turret_angle(int id, double radians) {
  TurretFrame* turret = with_id(turrets_, id);
  // An angle never set compares unequal to every number, so the first call poses the turret even
  // for 0.
  if (!turret || turret->angle == radians ||
      WeaponLayout::mount_mode(turret->settings) != WeaponLayout::MountMode::RING)
    return;
  turret->angle = radians;
  // The turn is applied before the ring's own basis, so a tilted ring turns about its tilted axis.
  const Transform pose{turret->ring_pose.basis * rotation(UP, radians), turret->ring_pose.origin};
  turret->exterior->set_pose(pose);
  turret->interior->set_pose(pose);
  // The colliders belong to the rigid body and do not follow the frames by themselves.
  for (const Contact3D& contact : turret->contacts) contact.collider->set_pose(pose * contact.offset);
}

void VehicleBody::swivel_gun(int id, double radians) {
  const GunFrame* gun = this->gun(id);
  if (!gun) return;
  // Nodes take their yaw in degrees: half of pi becomes 90. Both chains turn, so breech and barrel
  // stay in line.
  for (const GunFrame::Chain* chain : {&gun->outer, &gun->inner}) chain->yaw->set_yaw(degrees(radians));
}

void VehicleBody::elevate_gun(int id, double degrees) {
  const GunFrame* gun = this->gun(id);
  if (!gun) return;
  for (const GunFrame::Chain* chain : {&gun->outer, &gun->inner}) chain->pitch->set_tilt(degrees);
}

// `id` must be that of an existing turret. `guns` are the colliders that leave with it, beyond the
// turret's own contacts.
RigidBody& VehicleBody::throw_turret(int id, RigidBody& carrier, double mass,
                                     std::span<Collider* const> guns) {
  TurretFrame& turret = *with_id(turrets_, id);
  RigidBody& debris = carrier.add<RigidBody>("Detached turret " + std::to_string(id));
  debris.set_follows_parent(false);
  // Read while the exterior still hangs on the vehicle; once it has moved to the debris, its place
  // would depend on the debris itself.
  debris.set_world(turret.exterior->world());
  // At most 0.85 of the carrier's mass: from a carrier of 40000 no more than 34000 comes off.
  debris.set_mass(clamp(mass, 45, 0.85 * carrier.mass()));
  debris.set_damping(0.12, 0.6);
  debris.set_continuous(true);
  debris.set_layer(1);
  debris.set_mask(3);
  // The turret starts out touching the hull, so the two ignore each other for 0.36 s. The handle
  // covers a carrier that is gone by then.
  debris.ignore(carrier);
  after(0.36, &debris, [&debris, hull = Handle<RigidBody>(&carrier)] {
    if (hull) debris.ignore(*hull, false);
  });
  for (const Contact3D& contact : turret.contacts) contact.collider->move_to(debris);
  for (Collider* contact : guns) contact->move_to(debris);
  // From here on set_turret_angle() finds no colliders to move; they belong to the debris.
  turret.contacts.clear();
  turret.exterior->move_to_in_place(debris);
  turret.interior->move_to_in_place(debris);
  turret.thrown = true;
  return debris;
}

}  // namespace tess
