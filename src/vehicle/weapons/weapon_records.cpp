// The records of turrets and guns, and which modules serve them.

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::WeaponLayout {

// Creates, numbers and finds the records of turrets and guns, and tells which modules serve them.
// A Dict passed by value still refers to the same record, which is how insert, set_primary and
// turret_form change the design. New records hold id 0 until insert gives them a number; as a host
// 0 means the hull, and as an elevation link none. Modules are found by their place in the list,
// so such an index holds only until that list changes.
int loader_limit(ModuleKind loader) {
  return loader == ModuleKind::CAROUSEL_LOADER ? 10 : 12;
}

double loader_seconds(ModuleKind loader) {
  return loader == ModuleKind::CAROUSEL_LOADER ? 6 : 4;
}

// ---- Records

Dict new_turret() {
  // One figure feeds both `armor` and `plating`, so the two agree from the start.
  constexpr double ARMOR = 33;  // mm
  return {{"id", 0.0},      {"p", numbers(Vec3(0, 0, -0.26))},
          {"width", 1.98},  {"length", 1.86},
          {"height", 0.77}, {"speed", 44.0},
          {"armor", ARMOR}, {"plating", Armor::initial(ARMOR)},
          {"growth", 0.0}};
}

Dict new_gun(int host) {
  Dict gun{{"id", 0.0},
           {"turret_id", double(host)},
           {"p", numbers(Vec3(0.0))},
           {"mount_height", 0.52},
           {"size", 75.0},
           {"calibers", 38.0},
           {"speed", Arms::MAIN_GUN_BASE_SPEED},
           {"reload", 1.65},
           {"depression", -10.0},
           {"elevation", 24.0},
           {"group", 1.0},
           {"primary", false},
           {"elevation_link", 0.0}};
  // Merging overwrites fields that are already there, as new_autocannon relies on, so a default of
  // the same name would win over the values above.
  gun.merge(Arms::gun_defaults());
  return gun;
}

Dict new_autocannon(int host) {
  Dict gun = new_gun(host);
  // Replaces the main gun's size and length; what is not named here stays as new_gun set it,
  // unless it is among the merged keys.
  gun.merge({{"size", 30.0}, {"wall", 8.0}, {"calibers", 52.0}, {"auto", Auto::defaults()}});
  return gun;
}

Dict new_machine_gun(int host, int model, int mount, int parent) {
  Dict settings = MG::defaults();
  settings.merge({{"mount", double(mount)}, {"parent", double(parent)}});
  Dict gun = new_gun(host);
  gun.set("mg", settings);
  // Comes last, so that the change of model finds the mount and parent settings in place.
  MG::change_model(gun, model);
  return gun;
}

// Hands out the stored number and moves the counter on: 7 is returned and 8 is kept. A design
// without a counter starts at 1, which leaves 0 to the hull.
int take_id(Dict design) {
  const std::int64_t id = design.whole("next_station_id", 1);
  design.set("next_station_id", double(id + 1));
  return int(id);
}

// Draws a number even if the caller later drops the record. The limits MAX_TURRETS and MAX_GUNS
// are not looked at here.
int insert(Dict design, std::string_view list, Dict item) {
  const int id = take_id(design);
  item.set("id", double(id));
  design.make_array(list).push(item);
  return id;
}

// The first match wins, and entries that are not records are skipped. Changes made through the
// result reach the design.
Dict find(const Array& items, int id) {
  for (const Value& item : items)
    if (item.is_dict() && id_of(item.dict()) == id) return item.dict();
  return {};
}

Dict turret(const Dict& design, int id) {
  return find(design.array("turrets"), id);
}

Dict gun(const Dict& design, int id) {
  return find(design.array("guns"), id);
}

Dict served_gun(const Dict& design, const Dict& module) {
  return gun(design, int(module.whole("gun_id")));
}

namespace {

std::string gun_label(const Dict& gun, int number) {
  if (is_machine_gun(gun)) return Text::format("%s · 机枪 %d", MG::spec(gun).name, number);
  // Twin mountings are asked for first, since the plainer names below would otherwise hide them.
  const char* kind = gun.dict("auto").flag("twin") ? "双联机炮"
                     : is_autocannon(gun)          ? "机炮"
                     : gun.flag("primary")         ? "主炮"
                                                   : "副炮";
  return Text::format("%s %d · %.0f mm", kind, number, gun.real("size"));
}

}  // namespace

std::string label(const Dict& design, std::string_view list, int id) {
  if (id == 0) return "车体";
  const Array items = design.array(list);
  for (std::size_t i = 0; i < items.size(); ++i) {
    const Dict item = items.dict(i);
    if (id_of(item) != id) continue;
    // Counts places in the list and not ids, so the number shown moves up when an earlier entry is
    // removed. Guns of all types share one count.
    const int number = int(i) + 1;
    if (list != "turrets") return gun_label(item, number);
    return (mount_mode(item) == MountMode::FIXED ? "固定战斗室 " : "炮塔 ") + std::to_string(number);
  }
  return "未关联";
}

// Without a marked gun the first in the list stands in, so a design with guns still has a primary
// one.
int primary(const Dict& design) {
  const Array guns = design.array("guns");
  for (const Dict& gun : records(guns))
    if (gun.flag("primary")) return id_of(gun);
  return id_of(guns.dict(0));
}

// Writes the flag on each gun, so the old choice is cleared in the same pass. An id that matches
// none clears them all, and primary then falls back to the first gun.
void set_primary(Dict design, int id) {
  for (Dict gun : records(design, "guns")) gun.set("primary", id_of(gun) == id);
}

// Partners carry the same `pair` value. A record that is missing, unpaired or without its partner
// answers with the id passed in, so callers can compare the two to see whether there is a mirror.
int paired_id(const Array& items, int id) {
  const Value pair = find(items, id)["pair"];
  if (pair.is_none()) return id;
  for (const Dict& item : records(items))
    if (id_of(item) != id && item["pair"] == pair) return id_of(item);
  return id;
}

MountMode mount_mode(const Dict& turret) {
  // The bounds 0 and 2 are the ends of MountMode and must follow it if it grows.
  return MountMode(turret["mount_mode"].whole(0, 0, 2));
}

// ---- The form of a turret

namespace {

// Front plates count as one wall, rear plates too: cast shells have no more of them.
int joined_zone(int face) {
  return face == Armor::LOWER_FRONT ? Armor::FRONT : face == Armor::LOWER_REAR ? Armor::REAR : face;
}

// Builds the shell from the record as it stands, so the same call gives other panels before and
// after the form changes.
ArmorPanels shell_panels(const Dict& turret) {
  const std::array shell{Hull::turret_solid(turret)};
  return Hull::panel_pieces(shell);
}

}  // namespace

// Changes the shape and, between plated and cast shells, moves the openings by face, because the
// panels of one shell do not match those of the other. `form` indexes the slope tables below
// Cast::FIRST and must not be negative.
void turret_form(Dict turret, int form) {
  constexpr std::array<double, Cast::FIRST> SIDE_SLOPES{0, 5, 7, 9, 13}, END_SLOPES{0, 4, 9, 8, 15};
  const bool cast = form >= Cast::FIRST;
  // Between two plated or two cast forms the stored open panels are left as they are.
  const bool carries_openings = Cast::uses(turret) != cast && Armor::has_openings(turret);
  std::array<bool, Armor::COUNT> open{};
  if (carries_openings) {
    // Has to run before `form` is set, while the panels are still those of the old shell.
    for (const ArmorPanel& panel : shell_panels(turret))
      if (!Armor::present(turret, panel.panel)) open[joined_zone(panel.face)] = true;
  }

  turret.set("form", double(form));
  // A stored outline belongs to the old shape and must not outlive it.
  turret.remove("outline");
  if (cast) {
    turret.set("cast", Cast::defaults(form));
  } else {
    turret.remove("cast");
    turret.merge({{"side_slope", SIDE_SLOPES[form]}, {"end_slope", END_SLOPES[form]}});
  }
  if (!carries_openings) return;
  // The old entries name panels of the former shell, so they go before new ones are made. A face
  // with one open panel then opens in full: an opening in the lower front opens each front panel
  // of the new shell.
  turret.remove("open_panels");
  for (const ArmorPanel& panel : shell_panels(turret))
    if (open[joined_zone(panel.face)]) Armor::set_present(turret, panel.panel, false);
}

// ---- Drives and autoloaders

namespace {

// Gives the first module in list order that passes, so with two drives for one axis the earlier
// one serves.
template <class Test>
int find_module(const Dict& design, Test test) {
  const Array modules = design.array("modules");
  for (std::size_t i = 0; i < modules.size(); ++i) {
    const Dict part = modules.dict(i);
    if (test(module_kind(part), part)) return int(i);
  }
  return -1;
}

}  // namespace

// `id` is a gun's for elevation and a turret's, or 0 for the hull, for traverse. Of `kind` only
// the axis counts, so asking for a hand drive may find an electric one.
int drive_index(const Dict& design, ModuleKind kind, int id) {
  const bool elevation = is_elevation(kind);
  return find_module(design, [&](ModuleKind type, const Dict& part) {
    return elevation ? is_elevation(type) && part.whole("gun_id") == id
                     : is_traverse(type) && host_of(part) == id;
  });
}

double drive_gain(const Dict& drive) {
  // The first 0.12 m of offset and the first 12° of twist cost nothing.
  const double offset = std::max(0.0, length(drive.vec3("p")) - 0.12);  // m
  const double twist = std::max(0.0, length(radians(angles(drive))) - tess::radians(12.0));
  // A drive 0.62 m off and not twisted has 0.5 m to pay for: alignment 0.69 and a gain of 1.05 at
  // scale 1, against 1.28 when well placed. The floor of 0.25 leaves even a badly placed drive
  // about 0.73.
  const double alignment = clamp(1 - 0.62 * offset - 0.19 * twist, 0.25, 1);
  return (0.55 + 0.73 * alignment) * std::pow(drive.real("scale", 1), 1.35);
}

// Electric units are powered whatever their record says; other drives go by `drive_type`, and a
// missing one counts as powered.
bool powered(const Dict& drive) {
  const ModuleKind kind = module_kind(drive);
  return kind == ModuleKind::ELECTRIC_ELEVATION_UNIT || kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT ||
         drive.whole("drive_type", 1) == 1;
}

// Follows one link and no further: if A is linked to B and B to C, A still answers B. A link
// counts only between guns on the same host, neither of them rigidly mounted; otherwise the gun
// owns its elevation.
int pitch_owner(const Dict& design, const Dict& item) {
  const int own = id_of(item), link = int(item.whole("elevation_link"));
  if (link == 0 || link == own || item.flag("rigid_mount")) return own;
  const Dict other = gun(design, link);
  const bool shares = !other.empty() && !other.flag("rigid_mount") && host_of(other) == host_of(item);
  return shares ? link : own;
}

bool takes_autoloader(const Dict& gun, ModuleKind loader) {
  if (gun.empty() || !is_main_gun(gun)) return false;
  // A carousel needs split loading, while other loaders take any main gun.
  return loader != ModuleKind::CAROUSEL_LOADER || gun.flag("split_load");
}

int autoloader_index(const Dict& design, int gun) {
  return find_module(design, [&](ModuleKind type, const Dict& part) {
    return is_autoloader(type) && part.whole("gun_id") == gun;
  });
}

// The first autoloader of the gun decides, even if a carousel stands later in the list.
bool uses_carousel(const Dict& design, int gun) {
  const int index = autoloader_index(design, gun);
  return index >= 0 && module_kind(design.array("modules").dict(index)) == ModuleKind::CAROUSEL_LOADER;
}

// A carousel lies in the ring only if the turret has one; under unseated and fixed turrets it
// belongs to the turret's own space, as other loaders do.
std::string_view autoloader_zone(const Dict& design, int host, ModuleKind loader) {
  if (host == 0) return "hull";
  const bool ring = mount_mode(turret(design, host)) == MountMode::RING;
  return loader == ModuleKind::CAROUSEL_LOADER && ring ? "ring" : "turret";
}

}  // namespace tess::WeaponLayout
