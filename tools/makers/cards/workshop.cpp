// What the workshop's catalogue shows of parts that have no card of their own: each taken off
// the first sample vehicle that has one.

#include "cards/cards.hpp"
#include "kit/outputs.hpp"
#include "shapes/geometry.hpp"
#include "showroom/vehicle_view.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/outfit/observation_art.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

using Parts = std::vector<Node3D*>;

// One skin for each turret, so a vehicle without turrets yields an empty list, which
// make_workshop_cards() reads as "try the next sample". The base_armor card adds the hull, id 0,
// to the same list.
Parts turrets(VehicleModel& model) {
  Parts found;
  for (const TurretFrame& turret : model.body().turrets())
    found.push_back(armor_skin(model.body(), turret.id));
  return found;
}

template <ModuleKind... KINDS>
Parts module(VehicleModel& model) {
  // Counts the design's module records, since the same index then picks the built module from the
  // body. Both lists must keep the same order and length.
  int index = -1;
  for (const Dict& part : records(model.body().design(), "modules")) {
    ++index;
    const ModuleKind kind = module_kind(part);
    // True if the record's kind is one of KINDS; the first such module wins, so the order of KINDS
    // does not matter.
    if (((kind == KINDS) || ...)) return {model.body().modules()[index]};
  }
  return {};
}

// The frame does not tell what kind of gun it holds, so the kind is looked up in the design by the
// frame's id. Both mounts are returned, as the outer and inner parts have to be moved to the stage
// together.
template <WeaponKind KIND>
Parts gun(VehicleModel& model) {
  for (const GunFrame& frame : model.body().guns()) {
    const Dict gun = WeaponLayout::gun(model.body().design(), frame.id);
    if (weapon_kind(gun) == KIND) return {frame.outer.mount, frame.inner.mount};
  }
  return {};
}

template <CompositeArmor::Look LOOK>
Parts composite(VehicleModel& model) {
  for (auto& [key, module] : model.add_on.modules.modules) {
    // Entries without a root have nothing to show and are passed over. The look is set before the
    // root is returned, so the four composite cards differ just in LOOK.
    if (!module.root) continue;
    model.add_on.modules.show(key, LOOK);
    return {module.root.get()};
  }
  return {};
}

// `take` returns pointers into the model's own tree, without ownership, or an empty list if the
// vehicle lacks the part. It is a plain function pointer, so the lambdas in CARDS cannot capture
// anything.
struct Card {
  std::string_view key;
  Angles from;
  Parts (*take)(VehicleModel& model);
};

constexpr Angles SIDE{-18, 38, 0}, ABOVE{-34, 212, 0}, FRONT{-16, 212, 0};
const Card CARDS[]{
    {"hull", SIDE, [](VehicleModel& model) { return Parts{armor_skin(model.body(), 0)}; }},
    {"turret", FRONT, turrets},
    {"base_armor", ABOVE,
     [](VehicleModel& model) {
       Parts all = turrets(model);
       all.push_back(armor_skin(model.body(), 0));
       return all;
     }},
    {"optics", FRONT,
     [](VehicleModel& model) {  // one of its own: those of a vehicle are drawn together with the roof
       constexpr int TURNING_PERISCOPE = 6;
       auto& outside = model.body().add<Node3D>("Periscope");
       auto& inside = outside.add<Node3D>("Eyepiece");
       ObservationArt::build(outside, inside, TURNING_PERISCOPE,
                             Geometry::material(Geometry::VEHICLE_PAINT, 0.3, 0.61),
                             Geometry::material(hex_color("3c4440"), 0.42, 0.62));
       return Parts{&outside};
     }},
    {"running",
     {-10, 60, 0},
     [](VehicleModel& model) { return model.running_sides[0] ? Parts{model.running_sides[0]} : Parts(); }},
    {"gun", SIDE, gun<WeaponKind::MAIN_GUN>},
    {"autocannon", SIDE, gun<WeaponKind::AUTOCANNON>},
    {"machine_gun", SIDE, gun<WeaponKind::MACHINE_GUN>},
    {"electrical", SIDE, module<ModuleKind::POWER_MODULE>},
    {"equipment", FRONT, module<ModuleKind::TRAVERSE_UNIT, ModuleKind::ELECTRIC_TRAVERSE_UNIT>},
    {"elevation", SIDE, module<ModuleKind::ELEVATION_UNIT, ModuleKind::ELECTRIC_ELEVATION_UNIT>},
    {"ammo", SIDE, module<ModuleKind::AMMO>},
    {"autoloaders", ABOVE, module<ModuleKind::CAROUSEL_LOADER, ModuleKind::BUSTLE_LOADER>},
    {"crew", FRONT, module<ModuleKind::COMMANDER>},
    {"safety", SIDE, module<ModuleKind::EXTINGUISHER>},
    {"stabilizers", SIDE, module<ModuleKind::ELEVATION_STABILIZER, ModuleKind::AZIMUTH_STABILIZER>},
    {"composite", SIDE, composite<CompositeArmor::Look::CUT_ACROSS>},
    {"add_armor", SIDE, composite<CompositeArmor::Look::WHOLE>},
    {"spaced_armor", SIDE, composite<CompositeArmor::Look::LAYERS>},
    {"armor_schemes", ABOVE, composite<CompositeArmor::Look::CUT_ALONG>},
    {"smoke", FRONT,
     [](VehicleModel& model) {
       auto& launchers = model.accessories.smoke_launchers;
       return launchers.empty() ? Parts() : Parts{launchers.begin()->second.root.get()};
     }},
    {"rangefinders", FRONT,
     [](VehicleModel& model) {
       auto& finders = model.accessories.rangefinders;
       return finders.empty() ? Parts() : Parts{finders.begin()->second.root.get()};
     }},
};

// Leaves nothing else on the stage.
void keep_only(Node3D& stage, const Parts& parts) {
  std::vector<std::unique_ptr<Node>> taken;
  for (Node3D* part : parts) {
    // The world pose must be read while the part still hangs in the vehicle: after detach() its
    // parents no longer count. Set as its own pose, it keeps the part where it stood.
    const Transform pose = part->world();
    taken.push_back(part->detach());
    part->set_pose(pose);
    part->set_visible(true);
  }
  // The detached parts are held by `taken`, so they survive while the rest of the vehicle is
  // freed. The VehicleModel reference from show_vehicle() must not be used after this.
  stage.free_children();
  for (std::unique_ptr<Node>& part : taken) stage.add(std::move(part));
  // What was hidden stays hidden, and must not count for the picture's size.
  std::vector<MeshNode*> unseen;
  for (MeshNode* mesh : stage.below<MeshNode>())
    if (!mesh->visible_in_tree()) unseen.push_back(mesh);
  for (MeshNode* mesh : unseen) mesh->mesh = Mesh::make();
}

}  // namespace

// Compiles the samples once, then searches them in their listed order for each card. A sample
// without the part is cleared off the stage before the next is tried; the first that has it is
// reduced to that part, photographed and saved. A part found in no sample ends in give_up().
void make_workshop_cards() {
  std::vector<Blueprint> samples;
  for (const Samples::Sample& sample : Samples::SAMPLES)
    if (const auto entry = Samples::read(sample.id)) samples.push_back(Compiler::compile(entry->design));
  Studio studio;
  for (const Card& card : CARDS) {
    bool found = false;
    for (const Blueprint& sample : samples) {
      VehicleModel& model = show_vehicle(studio.stage(), sample);
      const Parts parts = card.take(model);
      if (parts.empty()) {
        studio.stage().free_children();
        continue;
      }
      keep_only(studio.stage(), parts);
      save_output("assets/workshop_catalog/" + std::string(card.key) + ".png",
                  studio.shoot({.from = card.from}).png());
      found = true;
      break;
    }
    if (!found) give_up("no sample has " + std::string(card.key));
  }
}

}  // namespace tess
