// What fires and blasts leave of a vehicle.

#include "engine/core/cache.hpp"
#include "engine/scene/marks.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/outfit/decoration_art.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"
#include "vehicle/model/static_art.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

// ---- Torn off

RigidBody& VehicleModel::detach_turret(int id, double mass) {
  // Colliders of guns, roof, accessories and add-ons are taken from their owners first, then
  // handed over together, so that they leave with the turret. This needs solid_ to exist.
  std::vector<Collider*> contacts;
  for (WeaponStation& weapon : weapons) {
    if (weapon.frame().host != id) continue;
    for (Collider* contact : weapon.take_contacts()) contacts.push_back(contact);
  }
  for (Collider* contact : roof.take_contacts(id)) contacts.push_back(contact);
  for (Collider* contact : accessories.take_contacts(id)) contacts.push_back(contact);
  for (Collider* contact : add_on.take_contacts(id)) contacts.push_back(contact);
  return body_.throw_turret(id, *solid_, mass, contacts);
}

// Throws off the device lid nearest to the point and returns the device's index, or -1 if no lid
// is left. A lost lid is cleared from its device, so the next call finds another one.
int VehicleModel::burst_cover(const Vec3& at) {
  MeshNode* lid = nullptr;
  int device = -1;
  double gap = INF;
  for (const auto& [index, one] : roof.devices) {
    MeshNode* cover = one.model.lid.get();
    // With equal distances the first lid found stays chosen.
    if (!cover || distance(cover->world_position(), at) >= gap) continue;
    gap = distance(cover->world_position(), at);
    lid = cover;
    device = index;
  }
  if (!lid) return -1;
  // The search goes on after a match, as several armour surfaces may be anchored to one lid.
  for (int i = 0; i < std::ssize(armor_.surfaces()); ++i)
    if (armor_.surfaces()[i].anchor == lid) armor_.surface(i).separated = true;

  RigidBody& debris = solid_->add<RigidBody>("Separated armored cover");
  // The debris is a child of the vehicle's solid but has to fly freely, so it doesn't follow its
  // parent.
  debris.set_follows_parent(false);
  // It takes the lid's pose before the shape and the lid are added: the hull is built from the
  // lid's own points and fits only in that frame.
  debris.set_world(lid->world());
  debris.set_mass(9);
  debris.set_continuous(true);
  debris.set_layer(1);
  debris.set_mask(3);
  // The lid starts out touching the vehicle, and a collision between them would disturb its
  // flight.
  debris.ignore(*solid_);
  debris.add_shape(Shape::hull(lid->mesh->surface(0).positions));
  lid->move_to_in_place(debris);
  roof.devices.at(device).model.lid = nullptr;  // it is gone
  // The sideways push grows with distance up to 1 m: a lid 0.5 m away gets 0.5 * 2.6 = 1.3, one 2
  // m away gets 2.6. Straight above the blast it is zero, which leaves the upward part and the
  // vehicle's own velocity.
  Vec3 push = debris.world_position() - at;
  push.y = 0;
  if (const double far = length(push); far > 1) push /= far;
  debris.set_linear_velocity(solid_->linear_velocity() + UP * 5.5 + push * 2.6);
  debris.set_angular_velocity({3.0, 1.8, -2.0});
  return device;
}

// ---- Burnt

namespace {

constexpr double BLAST = 0.95;  // strength from which it burns all over

// How much of it is soot: of what stands on a wreck, and on one that burnt out.
constexpr double BLACKENED = 0.7, BURNT_OUT = 0.88;

// Returns the paint itself where nothing is to change, which blacken() relies on to tell whether a
// surface needs a new one. Liveries and tracks, then decorations, have their own scorching; what
// remains is darkened here if it is a standard, opaque material.
MaterialRef sooty(const MaterialRef& paint, double soot) {
  static Cache<std::pair<MaterialRef, double>, MaterialRef> known(96);
  if (!paint) return paint;
  const bool finish = LiveryArt::is_finish(paint);
  if (finish && LiveryArt::is_scarred(paint)) return paint;
  if (finish || paint->effect == TrackWheelArt::paint()->effect) return LiveryArt::scorched(paint, soot);
  const MaterialRef burnt = DecorationArt::scorched(paint);
  if (burnt != paint || !paint->standard() || paint->transparent()) return burnt;
  // Cached by paint and soot, so parts that shared a paint go on sharing its burnt copy.
  return known.get({paint, soot}, [&] {
    const MaterialRef black = paint->copy();
    black->albedo = lerp(paint->albedo, rgb(0x1f1c19), std::sqrt(soot));  // few are as dark as a livery
    // Soot dulls metal: at 0.88 a metallic value of 0.5 drops to 0.06.
    black->metallic *= 1 - soot;
    black->roughness = std::max(paint->roughness, 0.9);
    return black;
  });
}

void blacken(const Node3D& body, double soot) {
  for (Drawable* node : body.below<Drawable>()) {
    const Mesh* mesh = node->shown_mesh();
    if (!mesh || !node->visible_in_tree()) continue;
    // A material on the node itself is replaced alone; without one, each surface is looked at
    // separately.
    if (node->material) {
      node->material = sooty(node->material, soot);
      continue;
    }
    for (int i = 0; i < mesh->size(); ++i) {
      const MaterialRef& paint = node->active_material(i);
      // Surfaces whose paint stays the same get no material of their own.
      if (MaterialRef after = sooty(paint, soot); after != paint)
        node->set_surface_material(i, std::move(after));
    }
  }
}

}  // namespace

// Marks on the shell and on armour layers can build up with each call, but the rest is blackened
// once. A hit below BLAST on a vehicle that is no wreck returns before the flag is set, so a
// later, heavier one still blackens it.
void VehicleModel::scorch(const Vec3& at, double strength, int host, double wreck) {
  if (!wear_) return;
  if (strength >= BLAST || wreck > 0) scorch_plates(at, strength >= BLAST, wreck);
  // Bodies other than the one hit get about half: a strength of 0.5 reaches them as 0.24. A
  // negative host means that none is singled out, and all take the full strength.
  for (const int body : body_.context().hosts())
    wear_->scorch_shell(body, at, host >= 0 && host != body ? 0.48 * strength : strength, wreck);
  if (decorations_scorched_ || (wreck <= 0 && strength < BLAST)) return;
  decorations_scorched_ = true;
  // The first heavy event settles this for good: a wreck at 0.5 without a blast gives 0.7, and a
  // later burn-out doesn't deepen it.
  const double soot = wreck >= 0.75 || strength >= BLAST ? BURNT_OUT : BLACKENED;
  blacken(body_.shell(), soot);
  for (const TurretFrame& turret : body_.turrets())
    if (turret.thrown) blacken(*turret.exterior, soot);
  for (const RunningSide* side : running_sides)
    if (side) blacken(*side, soot);
  if (road_gear) blacken(*road_gear, soot);
  if (StaticArt* art = first<StaticArt>()) art->accept();
}

void VehicleModel::scorch_plates(const Vec3& at, bool blast, double wreck) {
  for (const Handle<Node3D>& entry : add_on.nodes) {
    if (!entry) continue;
    for (MeshNode* layer : entry->below<MeshNode>()) {
      if (!layer->marks().flag(ArtMarks::ARMOR_LAYER) || !layer->material) continue;
      // Layers in livery take a fixed amount, whatever their distance.
      if (LiveryArt::is_finish(layer->material)) {
        layer->material = LiveryArt::scorched(layer->material, 0.58);
      } else if (layer->material->standard()) {
        // 1 within 0.5 m of the point, falling to 0 at 3.4 m.
        const double near = 1 - smoothstep(0.5, 3.4, distance(layer->world_position(), at));
        // The stronger of two causes counts. A blast gives 0.62 far away and 0.88 close by; a
        // wreck at 0.5 gives 0.305 and 0.42.
        const double burnt = std::max(blast ? 0.62 + 0.26 * near : 0, wreck * (0.61 + 0.23 * near));
        // Copied before it is changed, or other parts with the same paint would darken too.
        layer->material = layer->material->copy();
        layer->material->albedo = lerp(layer->material->albedo, rgb(0x3e3a31), burnt);
        layer->material->roughness = lerp(layer->material->roughness, 0.93, near);
      }
    }
  }
}

}  // namespace tess
