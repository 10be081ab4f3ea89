/*
 * Decides whether a design keeps within its numeric, structural and reference limits, answering
 * only yes or no. The check is not read-only: some figures out of range are clamped into place,
 * and machine guns are set again from their model. draft_limits drives it all: hull and running
 * gear come first, then the clamping, then a context built from the result for the reach of each
 * part, and last the lists. One Stations object passes through those lists, so an id claimed in
 * one is refused in the next.
 */
#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <tuple>

#include "vehicle/compiler/part_checks.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

using enum Rule::Kind;
using enum Rule::Presence;

// ---- Structures

// Skins that many changes of thickness have moved too far come back.
bool valid_plating_row(const Value& row) {
  // A row holds a thickness, an outward shift and two small whole numbers. The shift is clamped
  // and so cannot fail the row, while the other three are tested and refuse it. The write goes
  // through a local handle and counts only because that handle shares its data with the design.
  Array plate = row.array();
  plate.set(1, clamp(plate.real(1), -Armor::MAX_OUTWARD, Armor::MAX_OUTWARD));
  return real_within(plate[0], Armor::MIN_MM, Armor::MAX_MM) && whole_within(plate[2], 0, 1) &&
         whole_within(plate[3], 0, 2);
}

// Free structures may list up to 16000 panels with indices up to 999999, others 96 with indices up
// to the ledge panel. An empty list passes, and a repeated index is not refused here.
bool valid_open_panels(const Dict& structure) {
  const bool free = Free::active(structure);
  const std::size_t most = free ? 16000 : 96;
  const double last = free ? 999999 : Hull::LEDGE_PANEL;
  const Array panels = structure.array("open_panels");
  return panels.size() <= most &&
         std::ranges::all_of(panels, [&](const Value& panel) { return whole_within(panel, 0, last); });
}

// A structure without an outline passes. Otherwise the count and the range of each point are
// tested before the convexity, so Hull::outline is not handed points that failed them.
bool valid_outline(const Dict& structure, bool turret) {
  if (!structure.has("outline")) return true;
  const Array points = structure.array("outline");
  return points.size() >= 3 && points.size() <= 20 &&
         std::ranges::all_of(points,
                             [](const Value& point) { return numbers_within(point, 2, -0.72, 0.72); }) &&
         Hull::convex_outline(Hull::outline(structure, turret));
}

}  // namespace

// Shared by hull and turrets. The rule table runs before everything else, so the later tests read
// fields whose kind and range are already settled.
bool valid_structure(const Dict& structure, bool turret) {
  constexpr Rule RULES[]{
      {"armor", REAL, Armor::MIN_MM, Armor::MAX_MM},
      {"growth", WHOLE, 0, 2},
      {"open_panels", LIST, OPTIONAL},
      {"side_slope", REAL, 0, 32, OPTIONAL},
      {"end_slope", REAL, 0, 32, OPTIONAL},
      {"ring_diameter", REAL, 0, WeaponLayout::RING_MAX_SPAN, OPTIONAL},
      {"ring_width", REAL, WeaponLayout::RING_MIN_SPAN, WeaponLayout::RING_MAX_SPAN, OPTIONAL},
      {"ring_length", REAL, WeaponLayout::RING_MIN_SPAN, WeaponLayout::RING_MAX_SPAN, OPTIONAL},
      {"ring_height", REAL, WeaponLayout::RING_MIN_HEIGHT, WeaponLayout::RING_MAX_HEIGHT, OPTIONAL},
      {"outline", LIST, OPTIONAL}};
  // The cast forms follow the plain ones in one numbering, and only turrets may use them. If FIRST
  // were 5 with 3 names, a hull could take forms 0 to 4 and a turret 0 to 7.
  const double last_form = turret ? Cast::FIRST + Cast::NAMES.size() - 1 : Cast::FIRST - 1;
  if (!fits(structure, RULES)) return false;
  if (structure.has("form") && !whole_within(structure["form"], 0, last_form)) return false;
  if (structure.has("engineering") && !Free::validate(structure["engineering"])) return false;
  // The rows are clamped as they are tested, and the walk stops at the first bad one. A refused
  // structure may therefore be left with only its earlier rows clamped.
  return std::ranges::all_of(structure.array("plating"), valid_plating_row) && valid_open_panels(structure) &&
         (!Cast::uses(structure) || Cast::valid(structure)) && valid_outline(structure, turret);
}

namespace {

bool valid_size(const Dict& structure, const SizeLimits& limits) {
  return real_within(structure["width"], limits.low.x, limits.high.x) &&
         real_within(structure["height"], limits.low.y, limits.high.y) &&
         real_within(structure["length"], limits.low.z, limits.high.z);
}

// The widths in fits_inside are computed from several hull figures, so they are asked for last,
// once each figure has passed on its own.
bool valid_hull(const Dict& hull) {
  constexpr Rule RULES[]{{"nose", REAL, 0, 0.36},
                         {"tail", REAL, 0, 0.36},
                         {"roof", REAL, 0, 0.33},
                         {"front_upper", REAL, 0, Hull::FRONT_MAX_ANGLE},
                         {"front_lower", REAL, 0, Hull::FRONT_MAX_ANGLE},
                         {"rear_upper", REAL, 0, 62},
                         {"rear_lower", REAL, 0, 62},
                         {"front_upper_share", REAL, Hull::FRONT_UPPER_MIN, Hull::FRONT_UPPER_MAX, OPTIONAL},
                         {"rear_shift", REAL, -0.75, 0.75},
                         {"recess", REAL, 0, 0.85},
                         {"shoulder", REAL, 0.22, 0.68}};
  const auto fits_inside = [&](bool upper) {
    // A sum that should be 5.6 may come out a few bits higher. The margin lets 5.6000000001 pass,
    // while 5.60001 is still refused.
    constexpr double WIDEST = 5.6 + 1e-6;  // m; it is a sum, and rounded as such
    const double width = Hull::width_at_center(hull, upper);
    return width >= 0.31 && width <= WIDEST;
  };
  return fits(hull, RULES) && valid_size(hull, HULL_SIZE) && valid_structure(hull, false) &&
         fits_inside(false) && fits_inside(true);
}

bool valid_turret(const Dict& turret) {
  return valid_structure(turret, true) && valid_size(turret, TURRET_SIZE);
}

}  // namespace

// Checks one body by itself: whether its id is unique or its guns fit is left to draft_limits.
bool valid_host(const Dict& structure, bool turret) {
  return turret ? valid_turret(structure) : valid_hull(structure);
}

namespace {

// Figures that only change how the vehicle drives are brought into the garage's range.
void tune_running_gear(Dict running) {
  struct Range {
    std::string_view key;
    double low, high;
  };
  constexpr Range RANGES[]{{"spring", 75, 420}, {"damper", 5, 38}, {"grip", 0.45, 1.35}};
  // A spring of 500 becomes 420 and a damper of 2 becomes 5. These keys are never refused for
  // their size here, which is why the table in valid_running_gear does not name them.
  for (const auto& [key, low, high] : RANGES) running.set(key, clamp(running.real(key), low, high));
}

// The list holds one array of wheels per side. Only a wheel with a spring scale of its own is
// touched, so the others do not gain the key; a scale of 3 becomes 1.8.
void tune_wheels(const Dict& design) {
  for (const Value& side : design.array("wheels")) {
    for (Dict wheel : records(side.array()))
      if (wheel.has("spring_scale"))
        wheel.set("spring_scale", clamp(wheel.real("spring_scale", 1), 0.6, 1.8));
  }
}

bool valid_running_gear(const Dict& running) {
  constexpr Rule RULES[]{{"offset", REAL, 0.74, 2.81},
                         {"width", REAL, 0.25, 0.87},
                         {"rest", REAL, 0.22, 0.71},
                         {"travel", REAL, 0.07, 0.43},
                         {"speed", REAL, 3.9, NUMBER_LIMIT},
                         {"drive_radius", REAL, 0.22, 0.68},
                         {"idler_radius", REAL, 0.22, 0.68},
                         {"drive_lift", REAL, 0.05, 0.61},
                         {"idler_lift", REAL, 0.05, 0.61},
                         {"end_gap", REAL, 0.35, 1.11},
                         {"return_rollers", REAL, 0, TrackWheels::MAX_ROLLERS},
                         {"track_style", WHOLE, 0, Tracks::PROFILES.size() - 1},
                         {"drive_trim", REAL, -0.36, 0.36},
                         {"idler_trim", REAL, -0.36, 0.36},
                         {"roller_trim", REAL, -0.19, 0.19},
                         {"layout_count", REAL, 2, 12},
                         {"layout_radius", REAL, 0.18, 0.65},
                         {"layout_spacing", REAL, 0.3, 0.96},
                         {"layout_type", WHOLE, 0, 2},
                         {"wheel_style", WHOLE, 0, 2},
                         {"mount_y", REAL, -0.18, 0.18},
                         {"belt_thickness", REAL, 0.024, 0.131}};
  // A length of exactly 0 is accepted beside the normal range, which a single low and high in the
  // table could not express.
  const double shoe = running.real("shoe_length");
  return TrackWheels::valid_running(running) && fits(running, RULES) &&
         (shoe == 0 || (shoe >= Tracks::MIN_SHOE_LENGTH && shoe <= Tracks::MAX_SHOE_LENGTH));
}

// Reactive tiles skip the size test. For the rest each side must be above zero and below its
// limit, and a NaN fails as well because every comparison with it is false.
bool valid_armor_size(const Dict& part) {
  if (part.has("era")) return true;
  // Only the width limit grows for skirts and full-length pieces; height and thickness keep the
  // limits of ordinary plates.
  const bool whole_side =
      part.has("external") && (part.has("skirt_cover") || External::is_full_length(External::kind(part)));
  const double width = part.real("width"), height = part.real("height"), mm = part.real("thickness");
  return width > 0 && width <= (whole_side ? External::MAX_FULL_LENGTH : Plate::MAX_WIDTH) && height > 0 &&
         height <= Plate::MAX_HEIGHT && mm > 0 && mm <= Plate::MAX_MM + 0.001;
}

// ---- Ids: turrets, guns and parts share one series, of which `next_station_id` is the next

class Stations {
 public:
  // The turret ids are gathered up front, so a part may name its turret before the turret's own id
  // has been taken.
  explicit Stations(const Dict& design) : next_(design.real("next_station_id")) {
    for (const Dict& turret : records(design, "turrets")) turrets_.insert(turret.whole("id"));
  }
  // Claims the id as well as testing it, so it must be called once per part. With next_station_id
  // at 8, ids 1 to 7 can be taken; a second 3 fails, and so does 8.
  bool take(const Value& id) { return whole_within(id, 1, next_ - 1) && taken_.insert(id.whole()).second; }
  // Host 0 is the hull and is always there; other numbers must belong to a turret. Nothing is
  // claimed, so many parts can share a host.
  bool host(const Value& id) const {
    return whole_within(id, 0, NUMBER_LIMIT) && (id.whole() == 0 || turrets_.contains(id.whole()));
  }

 private:
  double next_;
  std::set<std::int64_t> taken_, turrets_;
};

// ---- Guns

bool valid_machine_gun(const Dict& design, const Dict& gun) {
  if (gun.has("auto") || !MG::valid(gun)) return false;
  if (MG::mount(gun) != MG::COAX) return true;
  // A coaxial gun needs a parent that exists, is not itself a machine gun and sits on the same
  // host.
  const Dict parent = WeaponLayout::gun(design, int(gun.dict("mg").whole("parent")));
  return !parent.empty() && !is_machine_gun(parent) && host_of(parent) == host_of(gun);
}

bool valid_cannon(const Dict& gun) {
  constexpr Rule RULES[]{{"calibers", REAL, 8, 151}, {"profile", WHOLE, 0, 4}, {"shape", WHOLE, 0, 3}};
  constexpr Rule MAIN_GUN[]{{"size", REAL, 29, Arms::MAIN_GUN_MAX_MM}, {"wall", REAL, 7.99, 85.01}};
  constexpr Rule AUTOCANNON[]{{"size", REAL, 20, 45}, {"wall", REAL, 2.99, 85.01}};
  if (!fits(gun, RULES) || gun.real("speed") <= 0 || gun.real("reload") <= 0) return false;
  // The kind decides the range of bores, not the bore the kind: 25 passes only for an autocannon,
  // and 40 passes for either.
  return is_autocannon(gun) ? Auto::valid(gun) && fits(gun, AUTOCANNON) : fits(gun, MAIN_GUN);
}

// Machine guns keep no figures of their own.
bool check_gun(const Dict& design, const Dict& gun) {
  if (!is_machine_gun(gun)) return valid_cannon(gun);
  if (!valid_machine_gun(design, gun)) return false;
  // Reached only after the gun has passed, so a refused machine gun is not touched.
  MG::change_model(gun, int(gun.dict("mg").whole("model")));
  return true;
}

// ---- Modules that serve a gun

bool valid_autoloader(const Dict& design, const Dict& loader, const Dict& gun) {
  const ModuleKind type = module_kind(loader);
  const bool in_hull = loader.is("zone", "hull");
  // The zone must agree with the host in both directions: "hull" only on host 0, and any other
  // zone only on a turret. The ring zone thus implies a turret, and the next line narrows it to
  // carousels.
  if (!WeaponLayout::takes_autoloader(gun, type) || in_hull != (host_of(loader) == 0)) return false;
  if (loader.is("zone", "ring") && type != ModuleKind::CAROUSEL_LOADER) return false;
  // The count includes the loader being checked, so 1 means that no other autoloader serves this
  // gun.
  return std::ranges::count_if(design.array("modules"), [&](const Value& module) {
           return is_autoloader(module_kind(module.dict())) &&
                  module.dict().whole("gun_id") == loader.whole("gun_id");
         }) == 1;
}

// Only stabilizers and autoloaders are judged here; other modules pass. Both need a served gun
// that exists, is no machine gun and shares their host, but only autoloaders are limited to one
// per gun.
bool valid_service(const Dict& design, const Dict& module) {
  const bool stabilizer = is_stabilizer(module_kind(module));
  if (!stabilizer && !is_autoloader(module_kind(module))) return true;
  const Dict gun = WeaponLayout::served_gun(design, module);
  if (gun.empty() || is_machine_gun(gun) || host_of(gun) != host_of(module)) return false;
  return stabilizer || valid_autoloader(design, module, gun);
}

// ---- Parts of the armour

class AddOnPlates {
 public:
  // Kinds and peers are indexed before any plate is judged, so a plate can name a twin that comes
  // later in the list.
  explicit AddOnPlates(const Dict& design) {
    for (const Dict& group : records(design, "skirt_groups"))
      group_kinds_[group.whole("id")] = int(group.whole("kind"));
    for (const Dict& part : records(design, "armor")) {
      const Dict external = part.dict("external");
      if (!external.empty()) peers_[part.whole("id")] = external.whole("peer");
    }
  }

  // A plate of a group hangs on the hull, at a place of its own.
  bool fits_group(const Dict& plate) {
    const Dict external = plate.dict("external");
    const std::int64_t group = external.whole("group"), side = external.whole("side"),
                       slot = external.whole("slot");
    if (group == 0) return true;
    const auto kind = group_kinds_.find(group);
    if (mount_host(plate) != 0 || kind == group_kinds_.end() || slot < 0) return false;
    // Side 0 means neither left nor right, which only grilles in the rear slots may have.
    const bool crosses_an_end = External::is_grille(kind->second) && slot >= External::REAR_SLOT;
    // Emplacing claims the place: a second plate at group 4, side 1, slot 2 fails. Each plate must
    // therefore be asked about once.
    return (side != 0 || crosses_an_end) && places_.emplace(group, side, slot).second;
  }

  // Mirror twins name each other.
  bool fits_peer(const Dict& plate) const {
    // If plate 12 names 13, then 13 must name 12. A peer of 0 means no twin, and a plate cannot be
    // its own.
    const std::int64_t id = plate.whole("id"), peer = plate.dict("external").whole("peer");
    if (peer == 0) return true;
    const auto other = peers_.find(peer);
    return peer != id && other != peers_.end() && other->second == id;
  }

 private:
  std::map<std::int64_t, int> group_kinds_;
  std::map<std::int64_t, std::int64_t> peers_;
  std::set<std::tuple<std::int64_t, std::int64_t, std::int64_t>> places_;  // group, side, slot
};

bool valid_armor(const Dict& design, Stations& stations) {
  AddOnPlates plates(design);
  return std::ranges::all_of(design.array("armor"), [&](const Value& entry) {
    const Dict part = entry.dict();
    const bool external = part.has("external");
    // Plain plates need no id. External, composite and reactive ones take one from the shared
    // series.
    if (!external && !part.has("composite") && !part.has("era")) return true;
    const Dict mount = part.dict("mount");
    if (!stations.take(part["id"]) || (mount.has("turret_id") && !stations.host(mount["turret_id"])))
      return false;
    return !external || (plates.fits_group(part) && plates.fits_peer(part));
  });
}

template <class Check>
bool each(const Dict& design, std::string_view list, Check check) {
  // Stops at the first failure, so the claims and edits a check makes do not happen for the
  // entries after it.
  return std::ranges::all_of(design.array(list), [&](const Value& entry) { return check(entry.dict()); });
}

}  // namespace

bool draft_limits(Dict design) {
  // Comes first because Stations uses this number as the upper bound for every id.
  if (!whole_within(design["next_station_id"], 1, NUMBER_LIMIT)) return false;
  if (!valid_hull(design.dict("hull")) || !valid_running_gear(design.dict("running"))) return false;
  // Must precede the context below, so that it is built from figures already in range.
  tune_running_gear(design.dict("running"));
  tune_wheels(design);
  const DesignContext context(design);
  for (const char* list : {"armor", "turrets", "guns", "accessories", "modules", "optics", "hatches"}) {
    const auto reachable = [&](const Dict& part) { return in_reach(context, list, part); };
    if (!std::ranges::all_of(records(design, list), reachable)) return false;
  }
  Stations stations(design);
  const auto numbered = [&](const Dict& part) { return stations.take(part["id"]); };
  const auto hosted = [&](const Dict& part) { return stations.host(part["turret_id"]); };
  // The order is part of the check, since ids are claimed along the way. Turrets, guns, optics
  // that carry an id, hatches, skirt groups and special armour all draw on one series; accessories
  // and modules claim nothing.
  return each(design, "armor", valid_armor_size) &&
         each(design, "turrets",
              [&](const Dict& turret) { return valid_turret(turret) && numbered(turret); }) &&
         each(design, "accessories", [&](const Dict& part) { return stations.host(Addons::host(part)); }) &&
         each(design, "guns",
              [&](const Dict& gun) { return numbered(gun) && hosted(gun) && check_gun(design, gun); }) &&
         each(design, "optics",
              [&](const Dict& optic) {
                return !optic.has("station_id") || stations.take(optic["station_id"]);
              }) &&
         each(design, "modules", [&](const Dict& module) { return valid_service(design, module); }) &&
         each(design, "hatches", [&](const Dict& hatch) { return numbered(hatch) && hosted(hatch); }) &&
         each(design, "skirt_groups", numbered) && valid_armor(design, stations);
}

}  // namespace tess::Design
