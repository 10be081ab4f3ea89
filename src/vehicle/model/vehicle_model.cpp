/*
 * Dresses a vehicle's body with its visible parts and moves them later on. plan puts the work into
 * a list of steps, whose order matters because later ones use what earlier ones have built. dress
 * runs the list at once; after begin, build_slowly spreads it over many frames. Meshes are kept
 * with the design and shared by its vehicles, while the nodes are each vehicle's own. A rigid body
 * means battle and brings extra steps. Turning moves the frames right away, but the contacts may
 * wait for catch_up.
 */
#include "vehicle/model/vehicle_model.hpp"

#include <set>

#include "engine/core/clock.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/model.hpp"
#include "engine/render/preparation.hpp"
#include "engine/system/workers.hpp"
#include "settings/tick_profile.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/model/armor/shell_art.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/hull_soil.hpp"
#include "vehicle/model/model_files.hpp"
#include "vehicle/model/outfit/deck_art.hpp"
#include "vehicle/model/outfit/road_kit_art.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/panel_loads.hpp"
#include "vehicle/model/running/mudguard_art.hpp"
#include "vehicle/model/static_art.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr const char* COATED_STEEL = "assets/finish/coated-steel.png";

MaterialRef coat(std::string_view color, double repeat, double metallic, double roughness) {
  return Geometry::finish(hex_color(color), COATED_STEEL, repeat, metallic, roughness, false);
}

MaterialRef turret_coat(const Dict& turret, const MaterialRef& steel) {
  // Asked first, so a cast turret of form 3 gets this coat, too. Turrets that are neither get the
  // hull's own material, not a copy.
  if (Cast::uses(turret)) return coat("6c7563", 2.4, 0.21, 0.76);
  return turret.whole("form") == 3 ? coat("747c6b", 1.85, 0.25, 0.7) : steel;
}

// Kept with the design: all vehicles that are built from one blueprint share them.
struct ShellMeshes {
  // All but the skin may be null, when there is nothing to show; add_shell checks them.
  MeshRef skin, lining, seams, rails;
};
struct KnownShells : Remembered<ShellMeshes> {};

ShellMeshes shell_meshes(const DesignContext& context, int host) {
  return context.notes<KnownShells>().get(host, [&] {
    const Dict structure = context.structure(host);
    const Shared<OpenedArmor> armor = opened_armor(context, host, true);
    // Only armour that can be looked through gets a lining: free forms, structures with openings,
    // or a panel with a port. Any other host passes an empty structure to the skin.
    const bool open = Free::active(structure) || Armor::has_openings(structure) ||
                      std::ranges::any_of(armor->panels, &ArmorPanel::port);
    const ArmorPanels kept = Armor::retained(structure, armor->panels);
    ShellMeshes meshes{.skin = Mesh::make(ShellArt::panels(kept, false, open ? structure : Dict()))};
    if (open) meshes.lining = Mesh::make(ShellArt::lining(kept, structure));
    // Seams follow whole plates, as they were before rings and hatches were cut.
    MeshSurface beads =
        ShellArt::seams(Armor::retained(structure, Hull::panel_pieces(Hull::solids(context, host))));
    if (!beads.positions.empty()) meshes.seams = Mesh::make(std::move(beads));
    // Host 0 is the hull, whose road kit is joined to the deck in add_deck.
    MeshSurface rails = host == 0 ? MeshSurface() : RoadKitArt::turret(context, host);
    if (!rails.positions.empty()) meshes.rails = Mesh::make(std::move(rails));
    return meshes;
  });
}

struct RingMeshes {
  MeshRef bearing, seat, gear;
};
struct KnownRings : Remembered<RingMeshes> {};  // by turret

void add_contact_shadow(VehicleBody& body) {
  static const MaterialRef DARK = [] {
    const MaterialRef dark = Material::make(Effect::named("vehicle/model/contact_shadow"));
    dark->mixing = Material::Mixing::ALPHA;
    dark->priority = -5;
    return dark;
  }();
  MeshNode& node = body.add<MeshNode>("Contact shadow", ShellLight::ground_shade(body.context()), DARK);
  node.shadow = Casting::OFF;
  node.marks().set(ArtMarks::UNFRAMED, true);
}

constexpr std::string_view LINING = "Armor lining";

// The armour's inner faces, where somebody can look in. They are not hidden like the rest: they are to be
// painted, and to learn their light.
void show_linings(VehicleBody& body) {
  for (const int host : body.context().hosts()) {
    const MeshNode* skin = armor_skin(body, host);
    MeshNode* lining = skin ? skin->child<MeshNode>(LINING) : nullptr;
    // The lining follows the inside of its host: layer 0 takes it from view while the node itself
    // stays visible.
    if (lining) lining->layers = body.inside(host).visible() ? 1 : 0;
  }
}

}  // namespace

VehicleModel& VehicleModel::dress(VehicleBody& body, ArmorShell& armor, RigidBody* solid,
                                  const std::map<int, Magazine>& magazines) {
  VehicleModel& model = body.add(std::make_unique<VehicleModel>(body, armor, solid));
  model.plan(magazines);
  // The list is taken out of the model first, so no step can run a second time. A step that
  // returns true is called again before the next one begins.
  for (const auto& step : std::exchange(model.steps_, {}))
    while (step()) {
    }
  // Comes last, since the light depends on all the parts that stand around the steel.
  if (Gpu::ready()) ShellLight::bake(body, model.detail == Detail::WORKSHOP);
  return model;
}

// Nothing is built yet when this returns; the steps wait for build_slowly.
VehicleModel& VehicleModel::begin(VehicleBody& body, ArmorShell& armor, RigidBody* solid) {
  VehicleModel& model = body.add(std::make_unique<VehicleModel>(body, armor, solid));
  model.plan({});
  return model;
}

namespace {

// What its parts are modelled in and painted with, read by a worker. Keep the pictures until it is built.
Task read_files(VehicleModel& model, std::vector<TextureRef>& pictures) {
  static std::set<std::string> known;
  const Dict& design = model.body().design();
  std::vector<std::string> files = model_files(design, model.detail == VehicleModel::Detail::BATTLE);
  // Names stay in the static set for the rest of the run, so a later vehicle has the worker read
  // only the files that none before it has asked for.
  std::erase_if(files, [](const std::string& file) { return !known.insert(file).second; });
  // Takes its lists by value, as it runs beside the game and must not look at the model or its
  // design.
  const auto read = [files, masks = LiveryArt::masks(LiveryCatalog::config(design))] {
    for (const std::string& file : files) Model::load(file);
    std::vector<TextureRef> painted;
    for (const std::string& mask : masks) painted.push_back(LiveryArt::mask(mask));
    return painted;
  };
  bool done = false;
  const auto is_done = [&done] { return done; };
  // The callback writes to variables of suspended coroutines. They live on because both wait until
  // done is set.
  Workers::start(&model, read, [&](std::vector<TextureRef> painted) {
    pictures = std::move(painted);
    done = true;
  });
  co_await until(is_done);
}

}  // namespace

Task VehicleModel::build_slowly() {
  // µs of a frame; the step that passes it comes on top
  const auto share = [] { return Preparation::hides(SceneView::main()) ? 12000 : 3000; };
  std::vector<TextureRef> pictures;
  co_await read_files(*this, pictures);
  const auto steps = std::exchange(steps_, {});
  std::int64_t end = Clock::microseconds() + share();
  for (const auto& step : steps) {
    for (bool more = true; more;) {
      more = step();
      // The clock is read after a step, not during it. With a share of 3000 µs, a step that ends
      // at 2900 lets another begin, and if that takes 2000, the frame has spent 4900. A step that
      // has more to do goes on in the next frame where it stopped.
      if (Clock::microseconds() < end) continue;
      co_await next_frame();
      end = Clock::microseconds() + share();
    }
  }
}

VehicleModel::VehicleModel(VehicleBody& body, ArmorShell& armor, RigidBody* solid)
    : detail(solid ? Detail::BATTLE : Detail::WORKSHOP), body_(body), armor_(armor), solid_(solid) {
  set_name("Art");
  metals_ = {.steel = Geometry::finish(Geometry::VEHICLE_PAINT, COATED_STEEL, 1.17, 0.3, 0.61, false),
             .edge = Geometry::material(hex_color("949884"), 0.42, 0.53),
             .dark = Geometry::material(hex_color("3c4440"), 0.42, 0.62)};
}

void VehicleModel::plan(const std::map<int, Magazine>& magazines) {
  const ModelParts parts{body_, armor_, solid_, metals_};
  // Indexed by host: 0 is the hull, the others are the turrets' ids.
  paints_[0] = metals_.steel;
  for (const TurretFrame& turret : body_.turrets())
    paints_[turret.id] = turret_coat(turret.settings, metals_.steel);

  // Brings both kinds of steps to one form. A step without a result is done after one call; one
  // that returns bool is called until it says false, which lets long work be split between frames.
  const auto then = [this](auto step) {
    steps_.push_back([step = std::move(step)]() mutable {
      if constexpr (std::is_void_v<decltype(step())>) {
        step();
        return false;
      } else {
        return step();
      }
    });
  };
  if (solid_) then([this] { armor_.add_structure(); });
  then([this] { add_shell(0); });
  for (const TurretFrame& turret : body_.turrets()) {
    // The frame is held by reference, as the guns are below, so the body's turrets and guns have
    // to stay where they are until the last step has run.
    then([this, &turret] {
      add_ring(turret);
      add_shell(turret.id);
    });
  }
  then([=, this] { roof.build(parts, paints_); });
  for (const GunFrame& gun : body_.guns()) then([=, this, &gun] { weapons.emplace_back(parts, gun); });
  // From here on steps are handed the weapons, so all guns have to be in place before.
  then([=, this] { return add_on.build_next(parts, weapons, paints_); });
  then([=, this] { accessories.build(parts, weapons, metals_.steel); });
  if (solid_) then([=, this] { load_panels(parts, accessories, add_on.panels); });
  // Copies the magazines into the step, since begin passes a temporary map that is gone when the
  // step runs.
  then([=, this] { modules.build(parts, magazines); });
  then([=, this] {
    crew.build(parts);
    // Needs the roof and the shells from earlier steps: it asks which hosts are opened, and
    // switches the linings that hang on the skins.
    close_cabins();
  });
  then([=, this] {
    interior.build(parts);
    // Connected after close_cabins has set the first visibility, so only later changes arrive
    // here.
    for (const int host : body_.context().hosts())
      body_.inside(host).visibility_changed.connect(this, [this] {
        interior.show();
        show_linings(body_);
      });
  });
  then([this] { add_deck(); });
  then([this] { add_running_gear(); });
  if (solid_) {
    // Before its paint, which no batch could tell apart.
    then([this] { add(std::make_unique<StaticArt>(*this)); });
    // Takes one frame of the vehicle per call. The deck and the running gear are there by now; the
    // soil and the contact shadow follow later and so stay out of the batches.
    then([this] { return first<StaticArt>()->batch_next(); });
    then([this] {
      add(std::make_unique<HullSoil>(*this));
      add_contact_shadow(body_);
    });
  }
  // Only now do all the parts exist that the livery is to cover.
  then([this] { find_paint(); });
  then([this] { set_livery(LiveryCatalog::config(body_.design())); });
  if (solid_) then([this] { wear_ = &add(std::make_unique<ArmorWear>(body_, armor_)); });
}

WeaponStation* VehicleModel::weapon(int gun) {
  const auto found = std::ranges::find(weapons, gun, &WeaponStation::id);
  return found == weapons.end() ? nullptr : &*found;
}

bool VehicleModel::exchange_panels(const Array& armor) {
  // The livery lets go of its targets before parts are exchanged, and is set again afterwards
  // whatever the result, so new parts get their paint, too.
  clear_livery_targets();
  const bool done = add_on.exchange_panels({body_, armor_, solid_, metals_}, armor);
  set_livery(livery_);
  return done;
}

bool VehicleModel::exchange_accessories(const Array& list) {
  clear_livery_targets();
  const bool done = accessories.exchange({body_, armor_, solid_, metals_}, weapons, metals_.steel, list);
  set_livery(livery_);
  return done;
}

// Leaves the livery alone, unlike the two exchanges above.
void VehicleModel::exchange_fittings(const Dict& design) {
  interior.exchange({body_, armor_, solid_, metals_}, design);
}

// ---- Turning

void VehicleModel::set_turret_angle(int id, double radians) {
  const TurretFrame* turret = body_.turret(id);
  // An unknown turret or an unchanged angle costs nothing, so this may be called every tick.
  if (!turret || turret->angle == radians) return;
  const TickProfile::Scope scope(TickProfile::WEAPON_TRANSFORMS);
  body_.set_turret_angle(id, radians);
  // While solids_wait is set, only the id is noted. A turret that turns five times before catch_up
  // has its contacts moved once.
  solids_wait ? void(late_turrets_.insert(id)) : move_turret_solids(id);
}

void VehicleModel::swivel_gun(int id, double radians) {
  const TickProfile::Scope scope(TickProfile::WEAPON_TRANSFORMS);
  body_.swivel_gun(id, radians);
  solids_wait ? void(late_guns_.insert(id)) : move_gun_solids(id);
}

void VehicleModel::elevate_gun(int id, double degrees) {
  const TickProfile::Scope scope(TickProfile::WEAPON_TRANSFORMS);
  body_.elevate_gun(id, degrees);
  solids_wait ? void(late_guns_.insert(id)) : move_gun_solids(id);
}

// Until this is called, the contacts of late turrets and guns stand where they were last moved to.
// The lists are emptied as they are taken, so a second call does nothing.
void VehicleModel::catch_up() {
  for (const int turret : std::exchange(late_turrets_, {})) move_turret_solids(turret);
  for (const int gun : std::exchange(late_guns_, {})) move_gun_solids(gun);
}

// A turret's id is also its host number, so this finds all that is mounted on it, its weapons
// included.
void VehicleModel::move_turret_solids(int id) {
  for (WeaponStation& weapon : weapons)
    if (weapon.frame().host == id) weapon.move_contacts();
  roof.follow_host(id);
  accessories.follow_host(body_, id);
  add_on.follow_host(body_, id);
}

// Weapons whose coax_id names this gun move along with it.
void VehicleModel::move_gun_solids(int id) {
  for (WeaponStation& weapon : weapons)
    if (weapon.id() == id || weapon.frame().coax_id == id) weapon.move_contacts();
}

// ---- Building

void VehicleModel::add_shell(int host) {
  const MaterialRef& paint = paints_[host];
  const ShellMeshes meshes = shell_meshes(body_.context(), host);
  Node3D& frame = body_.outside(host);
  MeshNode& skin = frame.add<MeshNode>(host == 0 ? "Hull armor" : "Turret shell", meshes.skin, paint);
  skin.marks().set(ArtMarks::SKIN, true);
  // The host is part of the name, as in shell:0 for the hull, so each shell has light of its own
  // that all vehicles of the design share.
  ShellLight::share(body_.context(), skin, "shell:" + std::to_string(host), [&] { return meshes.skin; });
  if (meshes.lining) {
    // A child of the skin under this very name, as show_linings looks for it there.
    MeshNode& lining = skin.add<MeshNode>(LINING, meshes.lining, paint);
    ShellLight::share(body_.context(), lining, "lining:" + std::to_string(host),
                      [&] { return meshes.lining; });
  }
  const auto add_thin = [&](const char* name, const MeshRef& mesh, const std::string& part,
                            Openness::Steel steel) {
    if (!mesh) return;
    MeshNode& node = frame.add<MeshNode>(name, mesh, paint);
    node.shadow = Casting::OFF;
    // Lets show_trim switch seams and rails off and on.
    trim_.push_back(node);
    ShellLight::share(
        body_.context(), node, part + std::to_string(host), [&] { return mesh; }, steel);
  };
  add_thin("Armor plate seams", meshes.seams, "seams:", Openness::Steel::BEADS);
  add_thin("Turret rails", meshes.rails, "rails:", Openness::Steel::PLATES);
}

void VehicleModel::add_ring(const TurretFrame& turret) {
  if (WeaponLayout::mount_mode(turret.settings) != WeaponLayout::MountMode::RING) return;
  const double radius = WeaponLayout::ring_radius(turret.settings);
  const double raised = WeaponLayout::ring_height(turret.settings) - WeaponLayout::RING_DEFAULT_HEIGHT;
  // Grows with the ring's height but stays a visible rim: raised by 0.05 it is 0.12 deep, lowered
  // by 0.1 it would be -0.03 and is held at 0.02.
  const double depth = std::max(0.02, 0.07 + raised);
  // Half the ring's size as a share of its radius: a ring of 2 by 2.4 with a radius of 1 gives 1
  // and 1.2.
  const Vec2 axes = WeaponLayout::ring_size(turret.settings) * (0.5 / radius);
  const RingMeshes& meshes = body_.context().notes<KnownRings>().get(turret.id, [&] {
    MeshSurface teeth = Geometry::annulus(
        {.outer = 1.05 * radius, .inner = 0.84 * radius, .height = 0.065, .teeth = 36, .inward = true});
    make_flat_normals(teeth);
    const auto ring = [](const Geometry::Annulus& shape) { return Mesh::make(Geometry::annulus(shape)); };
    return RingMeshes{
        .bearing = ring({.outer = radius, .inner = 0.83 * radius, .height = 0.12}),
        .seat = ring({.outer = 1.04 * radius, .inner = 0.84 * radius, .height = depth, .outer_axes = axes}),
        .gear = Mesh::make(std::move(teeth))};
  });

  turret.exterior->add<MeshNode>("Ring bearing", meshes.bearing, metals_.dark);
  MeshNode& seat = body_.shell().add<MeshNode>("Fixed ring seat", meshes.seat, metals_.dark);
  // Half of the added depth goes into the offset, so a deeper seat reaches further down: 0.07 deep
  // it sits 0.048 below the ring, 0.12 deep 0.073.
  seat.set_position(turret.ring_pose.origin - UP * (0.048 + (depth - 0.07) * 0.5));
  // Yaw matters to an oval seat only; a round one looks the same from all sides.
  if (std::abs(axes.x - axes.y) > 0.0001) seat.set_yaw(turret.settings.real("yaw"));
  MeshNode& gear = body_.cabin().add<MeshNode>("Hull ring gear", meshes.gear, metals_.edge);
  // Takes off again what the ring was raised by, so the gear stays at the hull's height.
  gear.set_pose(turret.ring_pose * at({0, -0.055 - raised, 0}));
}

void VehicleModel::add_deck() {
  // m of error from which on grilles have no slats, thin sheets are simpler, or not there.
  constexpr double NO_SLATS = 0.018, FAR = 0.056, GONE = 0.3;
  struct KnownDeck {
    // Tells a deck that turned out empty from one that is not built yet; its meshes are null in
    // both cases.
    bool made = false;
    MeshRef painted, thin, bare;
    std::vector<Vec3> headlamps;
  };
  KnownDeck& known = body_.context().notes<KnownDeck>();
  if (!std::exchange(known.made, true)) {
    DeckArt::Deck deck = DeckArt::build(body_.context());
    MeshSurface mudguards;
    MudguardArt::add(mudguards, deck.far, body_.context());
    // Has to come before the forms are reduced, or the mudguards would be missing from the nearer
    // ones; deck.far has been given its own above.
    for (MeshSurface* form : {&deck.thin, &deck.simple}) add_surface(*form, mudguards);
    // The forms are added in order of rising error: 0.018, 0.056 and 0.3. The last has no
    // triangles, so from there on the sheets vanish.
    add_reduced(deck.thin, deck.simple, NO_SLATS);
    add_reduced(deck.thin, deck.far, FAR);
    deck.thin.reduced.push_back({.error = GONE});
    MeshSurface bare;
    // Adds to the plates, so it must run before they are moved into their mesh.
    known.headlamps = RoadKitArt::add(deck.plates, bare, body_.context());  // drawn with it
    if (!deck.plates.positions.empty()) known.painted = Mesh::make(std::move(deck.plates));
    if (!deck.thin.positions.empty()) known.thin = Mesh::make(std::move(deck.thin));
    if (!bare.positions.empty()) known.bare = Mesh::make(std::move(bare));
  }
  headlamps = known.headlamps;
  using Steel = Openness::Steel;
  const auto show = [&](const char* name, const MeshRef& mesh, const MaterialRef& paint,
                        Steel steel = Steel::PLATES) {
    if (!mesh) return;
    MeshNode& node = body_.shell().add<MeshNode>(name, mesh, paint);
    node.shadow = Casting::OFF;
    // By this mark StaticArt leaves them out of its batches, so they keep the reduced forms from
    // above.
    node.marks().set(ArtMarks::OWN_FORMS, true);
    trim_.push_back(node);
    // Only what wears the hull's steel takes the baked light; the glasses do not.
    if (paint == metals_.steel)
      ShellLight::share(
          body_.context(), node, name, [&] { return mesh; }, steel);
  };
  show("Engine deck", known.painted, metals_.steel);
  show("Thin sheets", known.thin, metals_.steel, Steel::BEADS);
  static const MaterialRef GLASS = Material::make({.vertex_colors = true, .metallic = 0.2, .roughness = 0.2});
  show("Lamp glasses", known.bare, GLASS);
}

void VehicleModel::add_running_gear() {
  // A design has either road gear or two track sides, and the one it lacks stays null. That is why
  // show_running_gear and move_belts check before each use.
  if (RoadLayout::active(body_.design())) {
    road_gear = &body_.add(std::make_unique<RoadGear>(body_.design()));
    return;
  }
  for (const int side : {0, 1}) {
    running_sides[side] =
        &body_.add(std::make_unique<RunningSide>(body_.design(), side, detail == Detail::BATTLE));
  }
}

void VehicleModel::show_running_gear(bool shown) {
  for (RunningSide* side : running_sides)
    if (side) side->set_visible(shown);
  if (road_gear) road_gear->set_visible(shown);
}

void VehicleModel::show_trim(bool shown) {
  // It stays visible to liveries, which leave out what is hidden while they look for steel.
  for (const Handle<MeshNode>& piece : trim_)
    if (piece) piece->layers = shown ? 1 : 0;
}

void VehicleModel::close_cabins() {
  for (const int host : body_.context().hosts())
    body_.inside(host).set_visible(Armor::has_openings(body_.context().structure(host)) || roof.opened(host));
  // Called by hand because plan connects the visibility signals later; it has to follow the loop,
  // whose result it reads.
  show_linings(body_);
}

void VehicleModel::move_belts(const std::array<double, 2>& speed, double seconds,
                              const std::array<double, 2>& rolling) {
  for (const int side : {0, 1})
    if (running_sides[side]) running_sides[side]->animate(speed[side], seconds, rolling[side]);
}

}  // namespace tess
