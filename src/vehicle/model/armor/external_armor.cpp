/*
 * Hangs armour panels on their hosts, lets rubber ones swing, shows their wear and throws them
 * off. `add` comes first: it stores the body, the shell and the solid, builds what is seen and, if
 * the panel can take part in battle, files it in `panels`. A panel's root gives its place, while
 * the pivot swings and carries both the sheet and the armour surface that rounds meet.
 * `set_health` turns health into a stage of wear; the last stage reports the loss and has `drop`
 * turn the panel into debris a little later.
 */
#include "vehicle/model/armor/external_armor.hpp"

#include "engine/core/cache.hpp"
#include "engine/render/camera.hpp"
#include "engine/scene/timer.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/armor/external_art.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr double FALLS = 0.05;  // health
constexpr int FALLEN = 3;       // stage
constexpr std::size_t MOST_DEBRIS = 4;
constexpr double DEBRIS_SECONDS = 4.5;
constexpr const char *OUTWARD = "Outward flex", *INWARD = "Inward flex";

// Undamaged is 0. A health of 0.7 gives stage 1, 0.46 already gives 2, and 0.05 or less gives 3,
// at which the panel falls.
int stage_of(double health) {
  return health <= FALLS ? FALLEN : health <= 0.46 ? 2 : health < 0.995 ? 1 : 0;
}

// Expects the unworn paint, not that of the stage before. A livery finish is scorched by 0.23 per
// stage. Standard materials are copied before they are darkened, since other panels may use the
// same one, and the cache gives equal paints at equal stages the same copy.
MaterialRef worn(const MaterialRef& paint, int stage) {
  if (!paint || stage == 0) return paint;
  if (LiveryArt::is_finish(paint)) return LiveryArt::scorched(paint, std::min(0.72, stage * 0.23));
  if (!paint->standard()) return paint;
  static Cache<std::pair<MaterialRef, int>, MaterialRef> known(64);
  return known.get({paint, stage}, [&] {
    const MaterialRef old = paint->copy();
    old->albedo = lerp(old->albedo, hex_color("322c23"), stage * 0.19);
    old->roughness = std::min(1.0, old->roughness + 0.09 * stage);
    return old;
  });
}

// A contact may bring points, a box or both; one hull goes round them after the pose is applied.
Shape shape_of(const External::Contact& contact) {
  std::vector<Vec3> corners = contact.points;
  if (contact.size)
    for (const Vec3& corner : Box::around({}, *contact.size).corners()) corners.push_back(corner);
  for (Vec3& corner : corners) corner = contact.pose * corner;
  return Shape::hull(corners);
}

ArmorSurface surface_of(const Dict& plate, const External::Layout& layout) {
  const int kind = External::kind(plate), material = int(plate["material"].whole(0, 0, 1));
  const PartKey key{PartKind::EXTERNAL_ARMOR, id_of(plate), -1};
  ArmorSurface face{.points = layout.triangles,
                    .triangles = true,
                    .normal = BACK,
                    .normals = layout.normals,
                    .bounds = layout.bounds.grown(0.003)};
  face.host = mount_host(plate);
  face.thickness = plate.real("thickness") * External::screen(plate);
  face.material = material;
  face.joint = 2;
  face.label = External::label(plate);
  face.key = written(key);
  face.fitting = key;
  face.health = 1;
  face.long_skirt = External::is_full_length(kind);
  if (!layout.skirt_cells.empty()) {
    face.cells = layout.skirt_cells;
    // With skirt cells the plain thickness is used and the quality goes into the rating. For
    // rubber the screen factor moves there, so it isn't counted twice.
    face.thickness = plate.real("thickness");
    face.rating = Vec3(External::is_rubber(plate) ? External::screen(plate) : Armor::PROTECTION[material]);
  }
  return face;
}

}  // namespace

// ---- Building

Node3D& ExternalArmor::add(const ModelParts& parts, const Dict& plate, const MaterialRef& coat,
                           bool as_designed) {
  body_ = &parts.body;
  armor_ = &parts.armor;
  solid_ = parts.solid;
  const DesignContext& context = parts.body.context();
  const Shared<MountFrames> frames = Plate::frames(context, true);
  const int host = mount_host(plate);
  // `stands` is the plate's pose on the vehicle, `place` the same pose relative to its host.
  const Transform stands = Plate::pose(plate, *frames),
                  place = WeaponLayout::host_pose(context, host).rigid_inverse() * stands;
  const Shared<External::Layout> layout = Clearance::external_layout(context, plate, stands);
  const External::Metrics metrics = External::metrics(plate, *frames, layout.get());

  Node3D& root = parts.body.outside(host).add<Node3D>("ArmorPlate");
  root.set_pose(place);
  const ExternalArt::Visual visual = ExternalArt::build(root, plate, *layout, metrics.braces, coat);
  // Light is shared for panels as designed, and not for sheets that bend.
  if (as_designed && !visual.mesh.mesh->has_blend(OUTWARD))
    ShellLight::share(context, visual.mesh, External::key(plate), [&] { return visual.mesh.mesh->copy(); });
  // Without a solid or triangles the panel is just scenery: it is not in `panels`, so health and
  // swinging pass it by.
  if (!solid_ || layout->triangles.empty()) return root;

  Panel panel;
  panel.host = host;
  panel.label = External::label(plate);
  panel.root = root;
  panel.pivot = visual.pivot;
  panel.sheet = visual.mesh;
  panel.mass = metrics.mass;
  panel.center = metrics.local_center;
  if (host != 0) panel.inertia = External::inertia(plate, place, metrics);
  add_to_battle(parts, plate, *layout, std::move(panel));
  return root;
}

void ExternalArmor::add_to_battle(const ModelParts& parts, const Dict& plate, const External::Layout& layout,
                                  Panel panel) {
  const PartKey key{PartKind::EXTERNAL_ARMOR, id_of(plate), -1};
  const External::Profile& profile = External::PROFILES[External::kind(plate)];
  Node3D& surface = panel.pivot->add<Node3D>("Panel surface");
  // Taking back the pivot's offset puts the surface's origin at the root's, whose space the
  // layout's triangles are in, while it still swings with the pivot.
  surface.set_position(-panel.pivot->position());
  panel.surface = surface;
  panel.bounds = layout.bounds;
  panel.hold = profile.hold;
  panel.open = profile.open;
  panel.upright = External::is_full_length(External::kind(plate));

  ArmorSurface face = surface_of(plate, layout);
  face.anchor = surface;
  panel.armor = parts.armor.add(std::move(face));
  for (const External::Contact& contact : External::contacts(plate, layout))
    panel.contacts.add(*parts.solid, shape_of(contact), *panel.root);
  panel.contacts.follow(parts.body);

  if (profile.rubber && External::page(plate) != Long::PAGE) {
    // Limits the swing of the lower part to about 53 mm, whatever the height: 0.5 m allows 0.129
    // rad, and panels lower than about 0.4 m stop at 0.16.
    panel.flex = {.limit = std::min(0.16, 0.053 / (0.82 * plate.real("height")))};
    const Mesh& mesh = *panel.sheet->mesh;
    if (mesh.has_blend(OUTWARD) && mesh.has_blend(INWARD))
      panel.flex->share = std::min(1.0, 0.024 / (plate.real("thickness") * 0.0024));
    flexible_.push_back(key);
  }
  panels[key] = std::move(panel);
}

// Moves the cargo over first, so that its position is in the root's space, then weighs the
// centres: 10 kg at 0.2 m on a 30 kg panel centred at 0 shifts the centre to 0.05 m. The panel
// must already be in `panels`.
void ExternalArmor::load(const PartKey& key, Node3D& cargo, double mass) {
  Panel& panel = panels.at(key);
  cargo.move_to_in_place(*panel.root);
  panel.center = (panel.center * panel.mass + cargo.position() * mass) / (panel.mass + mass);
  panel.mass += mass;
}

// ---- Swinging

void ExternalArmor::swing(const Vec3& velocity, double turn, double seconds) {
  constexpr double SEEN = 42;     // m; farther panels only come to rest
  constexpr double HARDEST = 24;  // m/s²
  if (flexible_.empty() || seconds <= 0) return;
  // The change of velocity over the step. The first call has nothing to compare with and gives no
  // push.
  Vec3 push = (velocity - last_velocity_.value_or(velocity)) / seconds;
  // A sudden stop would otherwise throw the panels about: from 10 m/s to 0 in 0.1 s is 100 m/s²,
  // which is cut to 24.
  if (const double hard = length(push); hard > HARDEST) push *= HARDEST / hard;
  last_velocity_ = velocity;

  const Camera* camera = SceneView::of(*body_).camera();
  const Transform& stands = body_->world();
  for (const PartKey& key : flexible_) {
    Panel& panel = panels.at(key);
    const TurretFrame* turret = body_->turret(panel.host);
    // Skips panels that have fallen or are about to, and those on a turret that has been thrown
    // off.
    if (panel.health <= FALLS || !panel.pivot || (turret && turret->thrown)) continue;
    Panel::Flex& flex = *panel.flex;
    const Transform& hangs = panel.pivot->world();
    double target = 0;
    // Beyond 42 m the target stays 0, so a panel settles instead of freezing at an angle. Without
    // a camera each counts as near.
    if (!camera || distance(camera->world_position(), hangs.origin) <= SEEN) {
      const Vec3 pull = push + cross(stands.basis[1], hangs.origin - stands.origin) * turn;
      const Vec3 drive = pull * hangs.basis, travel = velocity * hangs.basis;  // in its own axes
      target = clamp(drive.z * 0.012 + drive.y * 0.003 + travel.z * 0.009, -flex.limit, flex.limit);
    }
    // A damped spring towards the target. The damping is an exponential, so a long step can't turn
    // the speed round by itself; at 60 steps a second about 86 % of it is kept each time.
    flex.speed = (flex.speed + (target - flex.angle) * 64 * seconds) * std::exp(-9 * seconds);
    flex.angle = clamp(flex.angle + flex.speed * seconds, -flex.limit, flex.limit);
    // Wear adds a constant tilt on top of the swing, outside its limit: 0.09 rad at stage 2.
    panel.pivot->set_tilt(degrees(flex.angle + panel.stage * 0.045));
    if (flex.share == 0 || !panel.sheet) continue;
    // The bend lies within plus or minus `share`. Each blend takes one sign, so at most one of
    // them is above 0.
    const double bend = flex.angle / flex.limit * flex.share;
    panel.sheet->set_blend(OUTWARD, std::max(bend, 0.0));
    panel.sheet->set_blend(INWARD, std::max(-bend, 0.0));
  }
}

// ---- Hits

std::optional<ExternalArmor::Loss> ExternalArmor::set_health(const PartKey& key, double health) {
  const auto found = panels.find(key);
  // Once health is down to the limit, later calls are turned away, even before `drop` has run.
  // That keeps a loss from being reported twice.
  if (found == panels.end() || found->second.health <= FALLS) return {};
  Panel& panel = found->second;
  panel.health = health;
  armor_->surface(panel.armor).health = health;
  // Paint and roll are touched just when the stage changes, not with each small loss of health.
  if (const int stage = stage_of(health); stage != panel.stage) {
    panel.stage = stage;
    show_stage(panel);
  }
  if (panel.stage < FALLEN || !panel.root) return {};
  // Taken before the panel is moved to its debris. The centre goes from the root's space through
  // the world into the vehicle's.
  const Loss loss{.mass = panel.mass,
                  .center = body_->world().inverse() * (panel.root->world() * panel.center),
                  .host = panel.host,
                  .inertia = panel.inertia};
  // Shapes must not go while the world is being stepped.
  call_later(panel.root.get(), [this, key] { drop(panels.at(key)); });
  return loss;
}

void ExternalArmor::show_stage(Panel& panel) {
  if (panel.pivot && !panel.upright)
    panel.pivot->set_roll(panel.stage < 2 ? 0 : degrees(panel.open ? 0.045 : 0.025));
  if (!panel.sheet) return;
  MeshNode& sheet = *panel.sheet;
  // The unworn look is saved before the first change, and each stage starts from it; otherwise
  // wear would pile up. Without one material for the whole sheet, those of its surfaces are noted
  // one by one.
  if (!panel.whole) {
    panel.whole = sheet;
    if (!sheet.material) {
      panel.whole->surface_materials.clear();
      for (int i = 0; i < sheet.mesh->size(); ++i)
        panel.whole->surface_materials.push_back(sheet.active_material(i));
    }
  }
  if (panel.whole->material) {
    sheet.material = worn(panel.whole->material, panel.stage);
    return;
  }
  for (int i = 0; i < sheet.mesh->size(); ++i)
    sheet.set_surface_material(i, worn(panel.whole->surface_materials[i], panel.stage));
}

void ExternalArmor::drop(Panel& panel) {
  // The contacts sit on the vehicle's solid and would go on colliding there after the panel has
  // left.
  for (Collider* contact : panel.contacts.take()) contact->free();
  RigidBody& debris = solid_->add<RigidBody>("Detached panel");
  debris.set_follows_parent(false);
  const Transform place = panel.root->world();
  debris.set_world(place);
  debris.set_layer(0);
  debris.set_mask(1);  // the ground and what stands on it
  debris.set_mass(std::max(1.0, panel.mass));
  debris.set_damping(debris.linear_damping(), 1.5);
  const Vec3 size = panel.bounds.size();
  // A little smaller than the panel in width and height, but at least 60 mm thick, as a thin sheet
  // could slip through the ground between two steps.
  debris.add_shape(Shape::box({0.84 * size.x, 0.84 * size.y, std::max(0.06, size.z)}),
                   at(panel.bounds.center()));
  // Moving the root takes along what hangs on it, including cargo from `load`.
  panel.root->move_to_in_place(debris);
  // Starts with the vehicle's own motion, plus a push away from the side it hung on and a little
  // upwards.
  debris.set_linear_velocity(solid_->linear_velocity() + normalized(place.basis[2]) * 1.25 + UP * 0.36);
  debris.set_angular_velocity(solid_->angular_velocity() + normalized(place.basis[0]) * 2.3);

  // Debris whose time ran out is struck off first, so the limit of 4 counts what still exists and
  // the oldest of those goes.
  std::erase_if(debris_, [](const Handle<RigidBody>& old) { return !old; });
  debris_.emplace_back(debris);
  if (debris_.size() > MOST_DEBRIS) {
    delete debris_.front().get();
    debris_.pop_front();
  }
  after(DEBRIS_SECONDS, &debris, [&debris] { delete &debris; });
}

// ---- On turrets

void ExternalArmor::follow_host(int host) {
  for (auto& [key, panel] : panels)
    if (panel.host == host) panel.contacts.follow(*body_);
}

// Hands over the contacts of this host's panels. The panels themselves stay in `panels`.
std::vector<Collider*> ExternalArmor::take_contacts(int host) {
  std::vector<Collider*> taken;
  for (auto& [key, panel] : panels) {
    if (panel.host != host) continue;
    for (Collider* contact : panel.contacts.take()) taken.push_back(contact);
  }
  return taken;
}

}  // namespace tess
