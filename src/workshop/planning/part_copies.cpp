// Copies of single parts, beside the original.

#include <algorithm>

#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/modules/extinguisher.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/planning/capacity.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/twins.hpp"

namespace tess::Edit {

// Returns the index of the copy, or -1 when the list is full or the copy can't be stored. The copy
// is tried out in several places before it enters the list, so a refusal adds no part.
int duplicate_accessory(Dict design, int index, std::span<const MountFrame> frames) {
  constexpr double SPACING = 0.04, HANGS = 0.04, TIGHT = 0.5;  // m, m, share of its size
  Array accessories = design.make_array("accessories");
  const Dict source = accessories.dict(index);
  const DesignContext context(design);
  const Transform stands = Addons::pose(source, frames, context);
  // The spacing is part of the size, so it serves both as the step and as the measure of what is
  // too close. A part 0.3 m wide steps 0.34 m, and another origin within 0.17 m on all three axes
  // blocks the place.
  const Vec3 size = Addons::base_size(source) * Addons::stretch(source) + SPACING;
  const Vec3 beside = stands * Vec3(size.x, 0, 0);
  // These tie the original to its twin and to what it carries. With the same `pair`, part_peer
  // could take the copy for a twin.
  const Dict copy = source.copy().without({"pair", "decor_id"});
  const auto put = [&](const Vec3& at) { Addons::move(copy, frames, at, false, context); };
  put(beside);

  // Where the armour bends or ends there it comes down on the plate, or another side is free.
  const auto hangs = [&](const Dict& part) {
    return Design::distance_to_armor(context, "accessories", part) > HANGS;
  };
  const auto is_free = [&](const Vec3& at) {
    return std::ranges::none_of(records(accessories), [&](const Dict& other) {
      // The offset is measured along the source's own axes, so turned parts are compared in their
      // own directions.
      const Vec3 way = (Addons::pose(other, frames, context).origin - at) * stands.basis;
      return glm::all(glm::lessThan(glm::abs(way), size * TIGHT));
    });
  };
  // A source that hangs free itself gets its copy straight beside it, without a search.
  if (hangs(copy) && !hangs(source)) {
    std::vector<Vec3> places;
    const Plate::Wanted near{.host = Addons::host(source), .aligned_with = stands.basis[1]};
    if (const std::optional<MountSpot> plate = Plate::nearest(frames, beside, near))
      places.push_back(plate->point - stands.basis[1] * Addons::foot(source));
    for (const Vec3& step : {Vec3(-size.x, 0, 0), Vec3(0, 0, size.z), Vec3(0, 0, -size.z)})
      places.push_back(stands * step);
    // The search stops at the first place that fits, and `put` has then already moved the copy
    // there. After a failed search the copy stands at the last trial, so it has to be put back
    // beside the source.
    const bool found = std::ranges::any_of(places, [&](const Vec3& at) {
      put(at);
      return is_free(at) && !hangs(copy);
    });
    if (!found) put(beside);
  }
  if (!has_room(design, "accessories") || !Design::storable_part(context, "accessories", copy)) return -1;

  if (source.is("type", Smoke::KIND))
    WeaponLayout::insert(design, "accessories", copy);
  else
    accessories.push(copy);
  return int(accessories.size()) - 1;
}

namespace {

// An autoloader goes by its gun, so the source's zone, host and variant are not passed on for it.
bool install(const Dict& design, const Dict& source, Dict configuration, int gun_id = 0) {
  const ModuleKind kind = module_kind(source);
  const bool loader = is_autoloader(kind);
  return Design::add_module(design, {.kind = kind,
                                     .zone = loader ? "" : source.text("zone"),
                                     .host = loader ? 0 : host_of(source),
                                     .gun_id = gun_id,
                                     .model_variant = loader ? -1 : Extinguisher::variant(source),
                                     .configuration = std::move(configuration)});
}

// The first that could do with such an autoloader.
int gun_without_loader(const Dict& design, ModuleKind kind) {
  for (const Dict& gun : records(design, "guns")) {
    const int id = id_of(gun);
    if (WeaponLayout::takes_autoloader(gun, kind) && WeaponLayout::autoloader_index(design, id) < 0)
      return id;
  }
  return 0;
}

// A `gun_id` of 0 means that the first suitable gun without an autoloader is taken; if there is
// none, nothing is installed.
bool install_autoloader(const Dict& design, const Dict& source, int gun_id) {
  if (gun_id == 0) gun_id = gun_without_loader(design, module_kind(source));
  if (gun_id == 0) return false;
  Dict load;
  // Only the loading settings go along, as copies, so that the two loaders don't share a load mix.
  for (const char* key : {"capacity", "round_type", "load_mix"})
    if (source.has(key)) load.set(key, source[key].copy());
  return install(design, source, load, gun_id);
}

bool put_beside(const Dict& design, const Dict& source) {
  constexpr double SPACING = 0.06, ROUND_SPACING = 0.035;  // m
  const DesignContext context(design);
  const Vec3 size = Design::module_size(source, design);
  // Rounds are set along their own z axis, other modules along x. A round 0.12 m in z gets its
  // copy 0.155 m further on.
  const Vec3 step = module_kind(source) == ModuleKind::ROUND ? Vec3(0, 0, size.z + ROUND_SPACING)
                                                             : Vec3(size.x + SPACING, 0, 0);
  const Dict copy = source.copy().without({"pair"});
  Design::set_part_point(context, copy, Design::part_pose(context, source) * step);
  if (!Design::storable_part(context, "modules", copy)) return false;
  design.array("modules").push(copy);
  return true;
}

}  // namespace

// Returns the new module's index, or -1. Extinguishers and autoloaders go through add_module,
// while the others are copied whole and set beside the source.
int duplicate_module(Dict design, int index, int gun_id) {
  const Array modules = design.make_array("modules");
  const Dict source = modules.dict(index);
  const ModuleKind kind = module_kind(source);
  const bool only_one = kind == ModuleKind::ENGINE || is_drive(kind) || is_stabilizer(kind);
  if (modules.size() >= Design::MAX_MODULES || only_one) return -1;
  if (kind == ModuleKind::EXTINGUISHER) {
    if (!install(design, source, {})) return -1;
  } else if (is_autoloader(kind)) {
    if (!install_autoloader(design, source, gun_id)) return -1;
  } else if (!put_beside(design, source)) {
    return -1;
  }
  return int(modules.size()) - 1;
}

// Brings everything tied to a gun over to the host the gun is on now, so the gun's own host must
// be set before the call.
void follow_gun(Dict design, const Dict& gun) {
  const int id = id_of(gun), host = host_of(gun);
  for (Dict other : records(design, "guns")) {
    if (host_of(other) == host) continue;
    // An elevation link holds only between guns on one host, so it is dropped here.
    if (other.whole("elevation_link") == id) other.set("elevation_link", 0);
    if (MG::mount(other) != MG::COAX || other.dict("mg").whole("parent") != id) continue;
    // The host is set before going on to the coaxial gun's own followers. The test at the top of
    // the loop then passes over guns already moved, which ends the recursion.
    other.set("turret_id", host);
    follow_gun(design, other);
  }
  for (Dict part : records(design, "accessories"))  // sights follow only guns beside them
    if (part.whole("sight_weapon") == id && Addons::host(part) != host) part.remove("sight_weapon");
  for (Dict part : records(design, "modules")) {
    const ModuleKind kind = module_kind(part);
    if (part.whole("gun_id") != id || (!is_elevation(kind) && !is_stabilizer(kind))) continue;
    part.set("turret_id", host);
    part.set("zone", host ? "turret" : "hull");
  }

  const int index = WeaponLayout::autoloader_index(design, id);
  if (index < 0) return;
  const Dict loader = design.array("modules").dict(index);
  // An autoloader on the wrong host is installed anew in its old place in the list, so that
  // add_module can settle it by its gun.
  if (host_of(loader) != host)
    Design::add_module(design, {.kind = module_kind(loader), .replacing = index, .gun_id = id});
}

}  // namespace tess::Edit
