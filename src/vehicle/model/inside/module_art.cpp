/*
 * Furnishes the module nodes of a vehicle, choosing for each kind the art that draws it. build()
 * runs first: it files battery windows, extinguisher bottles and round stores under the module's
 * index in the design. The battle calls at the end look that index up, change what they find, and
 * do nothing for a module without such a part. Kinds without art of their own become a coloured
 * box with a stripe.
 */
#include "vehicle/model/inside/module_art.hpp"

#include "vehicle/model/guns/assets.hpp"
#include "vehicle/model/guns/gun_art.hpp"
#include "vehicle/model/inside/autoloader_art.hpp"
#include "vehicle/model/inside/battle_interior_art.hpp"
#include "vehicle/model/inside/extinguisher_art.hpp"
#include "vehicle/model/inside/powertrain_art.hpp"
#include "vehicle/modules/battle_interior.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

using Geometry::box;
using Geometry::cylinder;
using Geometry::material;

// ---- Batteries

constexpr std::string_view FULL = "78915d", DAMAGED = "c19147", FAILED = "481e1b";

// Extents and places are fractions of the module's size, so the battery keeps its proportions in
// any box. The window's front lies at 0.484 + 0.0085 = 0.4925 of the depth, just past the lid's
// 0.48, so the lid doesn't swallow it. The window is returned because show_pack_damage() repaints
// it later.
MeshNode& add_battery(Node& parent, const Vec3& size) {
  const MaterialRef flange = material(hex_color("313835"), 0.58);
  auto piece = [&](std::string_view name, const Vec3& extent, const Vec3& at,
                   const MaterialRef& paint) -> MeshNode& {
    return box(parent, name, extent * size, at * size, paint);
  };
  piece("Battery case", {0.86, 0.8, 0.89}, {0, -0.05, 0}, material(hex_color("4b5149"), 0.38, 0.65));
  piece("Base mounting flange", {1, 0.09, 0.97}, {0, -0.45, 0}, flange);
  piece("Raised terminal lid", {0.92, 0.12, 0.96}, {0, 0.38, 0}, material(hex_color("686e5a"), 0.32, 0.58));
  for (const double z : {-0.34, 0.34})
    piece("Case retaining strap", {0.91, 0.86, 0.07}, {0, -0.05, z}, flange);
  for (const int pole : {-1, 1})
    cylinder(parent, "Insulated terminal", 0.095 * size.x, 0.07 * size.y,
             size * Vec3(pole * 0.27, 0.465, -0.23), material(hex_color(pole > 0 ? "9a5542" : "393d37"), 0.3),
             10);
  return piece("Status window", {0.23, 0.072, 0.017}, {0, 0.33, -0.484}, material(hex_color(FULL), 0.1));
}

// ---- Drives of guns and turrets

void add_drive(Node& parent, const Dict& part, const Vec3& size, const Metals& metals) {
  const ModuleKind kind = module_kind(part);
  is_traverse(kind) ? GunArt::traverse_motor(parent, size, metals)
                    : GunArt::elevation_motor(parent, size, metals);
  if (kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT || kind == ModuleKind::ELECTRIC_ELEVATION_UNIT)
    box(parent, "Motor terminal cover", size * Vec3(0.26, 0.17, 0.29), size * Vec3(0.22, 0.41, 0.12),
        material(hex_color("526359"), 0.4));
  if (WeaponLayout::powered(part)) return;
  // Half the spoke is 0.52 of the width, which ends between the wheel's inner 0.46 and outer 0.6,
  // so it meets the rim without sticking out.
  const Vec3 middle{0, 0, 0.46 * size.z};
  Machined::ring(parent, "Hand wheel", {.outer = 0.6 * size.x, .inner = 0.46 * size.x, .length = 0.025},
                 Machined::Along::Z, middle, metals.dark);
  box(parent, "Handwheel spoke", {1.04 * size.x, 0.02, 0.022}, middle, metals.edge);
}

}  // namespace

// ---- All of them

void ModuleArt::build(const ModelParts& parts, const std::map<int, Magazine>& magazines) {
  const Dict& design = parts.body.design();
  // Null without a solid, and then no module is drawn plainly.
  const Shared<std::vector<std::uint8_t>> hidden =
      parts.solid ? BattleInterior::plan(parts.body.context()) : nullptr;
  int index = -1;
  for (const Value& entry : design.array("modules")) {
    const Dict part = entry.dict();
    // The nodes run parallel to the design's list, so the index has to advance for crew too,
    // before they are skipped below.
    Node3D& node = *parts.body.modules()[++index];
    const ModuleKind kind = module_kind(part);
    const Vec3 size = Design::module_size(part, design);
    const bool plain = hidden && (*hidden)[index];
    if (is_crew(kind)) continue;
    if (kind == ModuleKind::POWER_MODULE) {
      windows_[index] = &add_battery(node, size);
    } else if (kind == ModuleKind::EXTINGUISHER) {
      bottles_[index] = ExtinguisherArt::build(node, part);
    } else if (is_power_train(kind)) {
      plain ? BattleInteriorArt::power(node, part, size) : void(PowertrainArt::build(node, part, size));
    } else if (is_ammunition(kind)) {
      if (kind == ModuleKind::ROUND)
        AmmoArt::clip(node, size);
      else if (is_autoloader(kind))
        AutoloaderArt::build(node, kind, size, plain);
      else
        AmmoArt::rack(node, part);
      // The caliber is kept beside the batches so that lay_rounds() can show new contents without
      // the design.
      auto [store, _] = stores_.try_emplace(
          index, Store{Ammo::caliber(design, part), {node, kind == ModuleKind::CAROUSEL_LOADER}});
      // A magazine that is listed but empty counts as known and is shown as it is; a missing one
      // falls back to the design.
      const auto known = magazines.find(index);
      store->second.rounds.show(store->second.caliber,
                                known == magazines.end() ? Ammo::contents(design, part) : known->second);
    } else if (is_drive(kind) || is_stabilizer(kind)) {
      if (plain)
        BattleInteriorArt::actuator(node, part, size);
      else if (is_drive(kind))
        add_drive(node, part, size, parts.metals);
      else
        Assets::mount(node, key(kind), size);
    } else {
      const ModuleSpec& spec = Design::module_spec(kind);
      box(node, spec.name, size, {}, material(hex_color(spec.color)));
      box(node, "Module stripe", {0.83 * size.x, 0.015, 0.055}, {0, 0.51 * size.y, 0}, parts.metals.edge);
      // The first bow gun sets the muzzle, so further hull guns get the box alone.
      if (kind == ModuleKind::HULL_MG && !bow_muzzle) add_bow_gun(parts, part);
    }
  }
}

void ModuleArt::add_bow_gun(const ModelParts& parts, const Dict& part) {
  const Dict hull = parts.body.design().dict("hull");
  const Transform stands = Design::part_local(parts.body.context(), part);
  Node3D& mount = parts.body.shell().add<Node3D>("Bow mount");
  // Sideways and in height the mount follows the module, but lengthwise it goes to the hull's
  // front, toward negative z: a hull 6 m long puts it at -3 + 0.08 = -2.92.
  mount.set_pose({stands.basis, {stands.origin.x, stands.origin.y, -hull.real("length") / 2 + 0.08}});
  cylinder(mount, "Bow receiver", 0.13, 0.18, {}, parts.metals.edge, 12).set_tilt(90);
  cylinder(mount, "Bow barrel", 0.035, 0.39, {0, 0, -0.21}, parts.metals.dark, 10).set_tilt(90);
  Node3D& muzzle = mount.add<Node3D>("Muzzle");
  // The barrel ends at -0.21 - 0.195 = -0.405, so the muzzle stands 0.025 in front of it.
  muzzle.set_position({0, 0, -0.43});
  bow_muzzle = &muzzle;
}

// ---- In battle

void ModuleArt::lay_rounds(int module, const Magazine& rounds) {
  const auto store = stores_.find(module);
  if (store != stores_.end()) store->second.rounds.show(store->second.caliber, rounds);
}

void ModuleArt::show_pack_damage(int module, double health) {
  const auto window = windows_.find(module);
  if (window == windows_.end() || !window->second) return;
  // Both ends have some slack: 0.995 still shows as full and 0.05 already as failed, while 0.99
  // shows as damaged.
  const std::string_view color = health >= 0.995 ? FULL : health <= 0.05 ? FAILED : DAMAGED;
  // The window gets another material instead of a new colour on its present one, which other parts
  // may share.
  window->second->material = material(hex_color(color), 0.1);
}

void ModuleArt::empty_extinguisher(int module) {
  if (const auto bottle = bottles_.find(module); bottle != bottles_.end()) bottle->second.show_spent();
}

}  // namespace tess
