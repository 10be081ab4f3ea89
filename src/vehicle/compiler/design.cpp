/*
 * Makes the record that a new vehicle starts from, and reads, writes and checks its weapon
 * controls. A Dict taken by value still refers to the caller's record, so the setters change the
 * design in place and return nothing. Both open the controls field, write or clear their keys,
 * then drop the field if it is left empty. The decoder validates first and passes the surviving
 * gun ids through set_weapon_link, so read and edited links take the same form.
 */
#include "vehicle/compiler/design.hpp"

#include "vehicle/design/checks.hpp"
#include "vehicle/design/weapon_kind.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

// ---- The record

Dict blank() {
  Dict hull{{"length", 5.65}, {"width", 2.62}, {"height", 1.48}, {"nose", 0.09},
            {"tail", 0.06},   {"roof", 0.06},  {"armor", 28.0}};
  // merge overwrites keys that are already there, so the two front angles have to be set after
  // these zeros.
  hull.merge(profile_defaults());
  hull.set("front_upper", 12.0);
  hull.set("front_lower", 16.0);
  // The plating is built for 28, the armor value above; the two have to change together.
  hull.merge({{"recess", 0.37}, {"shoulder", 0.43}, {"plating", Armor::initial(28)}, {"growth", 0.0}});

  Dict running{{"width", 0.46},  {"offset", 1.39}, {"rest", 0.38},  {"travel", 0.28}, {"spring", 175.0},
               {"damper", 13.0}, {"grip", 1.08},   {"speed", 10.8}, {"gear", 9.0}};
  running.merge(running_defaults());
  running.set("layout_spacing", 0.7);  // which leaves the tracks' end wheels a place beside the hull

  // Station ids count from 1, which leaves 0 free to mean no gun in a module's gun_id. The wheels
  // are two lists, one for each side.
  return {{"version", VERSION},
          {"hull", hull},
          {"armor", Array()},
          {"skirt_groups", Array()},
          {"wheels", Array{Array(), Array()}},
          {"tracks", Array{false, false}},
          {"suspension", Array{false, false}},
          {"running", running},
          {"turrets", Array()},
          {"guns", Array()},
          {"next_station_id", 1.0},
          {"modules", Array()},
          {"accessories", Array()},
          {"optics", Array()},
          {"hatches", Array()},
          {"smoke_profiles", Dict()}};
}

Dict profile_defaults() {
  return {{"front_upper", 0.0}, {"front_lower", 0.0}, {"rear_upper", 0.0}, {"rear_lower", 0.0},
          {"rear_shift", 0.0},  {"lower_delta", 0.0}, {"upper_delta", 0.0}};
}

Dict running_defaults() {
  return {{"drive_radius", 0.43}, {"idler_radius", 0.4},     {"drive_lift", 0.3},
          {"idler_lift", 0.24},   {"end_gap", 0.6},          {"return_rollers", 2.0},
          {"layout_count", 8.0},  {"layout_radius", 0.36},   {"layout_spacing", 0.8},
          {"layout_type", 0.0},   {"belt_thickness", 0.045}, {"wheel_style", 0.0},
          {"mount_y", 0.0},       {"track_style", 0.0},      {"drive_trim", 0.0},
          {"idler_trim", 0.0},    {"roller_trim", 0.0},      {"shoe_length", 0.0}};
}

Dict gun_mount_defaults() {
  return {{"mount_x", 0.0}, {"mount_height", 0.52}};
}

// ---- Weapon controls: a setting at its default is not stored

namespace {

constexpr std::array<std::string_view, 2> SPEED_KEYS{"traverse_pct", "elevation_pct"};  // by axis

void drop_empty_controls(Dict design) {
  if (design.dict(CONTROL_FIELD).empty()) design.remove(CONTROL_FIELD);
}

}  // namespace

ControlSpeed control_speed(const Dict& design) {
  const Dict controls = design.dict(CONTROL_FIELD);
  return {controls.real(SPEED_KEYS[0], 100), controls.real(SPEED_KEYS[1], 100)};
}

// Exactly 100 removes the key, and control_speed then reads 100 back as the fallback. The axis
// must be 0 or 1, and percent must lie in 0 to 100, the range that decode_weapon_controls accepts.
void set_control_speed(Dict design, int axis, double percent) {
  Dict controls = design.make_dict(CONTROL_FIELD);
  if (percent == 100)
    controls.remove(SPEED_KEYS[axis]);
  else
    controls.set(SPEED_KEYS[axis], percent);
  drop_empty_controls(design);
}

void set_weapon_link(Dict design, WeaponLink link, std::span<const int> guns) {
  Dict controls = design.make_dict(CONTROL_FIELD);
  // Both keys go first, or the pushes below would add to the old list. Guns {3, 5} with FIRE store
  // the list and mode 2; {3} alone stores no mode, and an empty span stores neither key.
  controls.remove("guns");
  controls.remove("mode");
  for (const int id : guns) controls.make_array("guns").push(double(id));
  if (guns.size() >= 2 && link != WeaponLink::INDEPENDENT) controls.set("mode", double(link));
  drop_empty_controls(design);
}

bool decode_weapon_controls(Dict design) {
  if (!design.has(CONTROL_FIELD)) return true;
  constexpr Rule RULES[]{{"guns", Rule::LIST, Rule::OPTIONAL},
                         {"traverse_pct", Rule::REAL, 0, 100, Rule::OPTIONAL},
                         {"elevation_pct", Rule::REAL, 0, 100, Rule::OPTIONAL},
                         {"mode", Rule::WHOLE, 0, 2, Rule::OPTIONAL}};
  const Dict controls = design.dict(CONTROL_FIELD);
  if (!design[CONTROL_FIELD].is_dict() || !fits(controls, RULES)) return false;

  std::vector<int> linked;
  for (const Value& entry : controls.array("guns")) {
    // With next_station_id 4 the ids 1 to 3 pass, and a 4 refuses the record before anything in it
    // has changed.
    if (!whole_within(entry, 1, design.real("next_station_id") - 1)) return false;
    const int id = int(entry.whole());
    const Dict gun = WeaponLayout::gun(design, id);
    // Dropped without refusing the record: [2, 2, 3] with 3 a machine gun becomes [2], and the
    // mode then goes too.
    if (gun.empty() || is_machine_gun(gun) || std::ranges::find(linked, id) != linked.end()) continue;
    linked.push_back(id);
  }
  set_weapon_link(design, WeaponLink(controls.whole("mode")), linked);
  return true;
}

}  // namespace tess::Design
