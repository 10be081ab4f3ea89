// A blueprint as a value tree, to print and compare.

#include "engine/core/kind_table.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess::Compiler {

namespace {

// Keeps the order of the items, so two records compare equal only if their lists agree in order as
// well. `turn` makes a value of one item.
template <class List, class Turn>
Array list(const List& items, Turn turn) {
  Array all;
  for (const auto& item : items) all.push(turn(item));
  return all;
}

// The map hands out its ids in ascending order, so equal maps are written the same way however
// they were filled. The integer ids become the keys of the record.
template <class T, class Turn>
Dict by_id(const std::map<int, T>& items, Turn turn) {
  Dict all;
  for (const auto& [id, item] : items) all.set(id, turn(item));
  return all;
}

// Serves as the `turn` of by_id() for maps that hold bare numbers, such as the engine and radiator
// weights.
Value number(double value) {
  return value;
}
// NaN becomes an empty value as well. The key stays in the record, so a reader must expect it
// without a number.
Value finite_or_none(double value) {  // JSON has no infinity
  return std::isfinite(value) ? Value(value) : Value();
}

// The keys are part of the format and don't all follow the field names: `cyl` holds
// `usual_cylinders`, next to `cylinders`. Renaming a key would make older records differ.
Dict engine(const EngineProfile& engine) {
  return {{"size", engine.size},
          {"mass", engine.mass},
          {"kw", engine.kw},
          {"torque", engine.torque},
          {"burn", engine.burn},
          {"density", engine.density},
          {"heating", engine.heating},
          {"idle_rpm", engine.idle_rpm},
          {"redline", engine.redline},
          {"starter", engine.starter},
          {"spool", engine.spool},
          {"response", engine.response},
          {"decel", engine.decel},
          {"art", engine.art},
          {"sound", engine.sound},
          {"cylinders", engine.cylinders},
          {"cyl", engine.usual_cylinders},
          {"idle_fuel", engine.idle_fuel},
          {"load_fuel", engine.load_fuel},
          {"name", engine.name},
          {"legacy", engine.legacy}};
}

Dict transmission(const Transmission& drive) {
  return {{"leverage", drive.leverage},
          {"speed", drive.speed},
          {"efficiency", drive.efficiency},
          {"installed", drive.installed},
          {"forward", drive.forward},
          {"reverse", drive.reverse},
          {"reverse_speed", drive.reverse_speed},
          {"shift_time", drive.shift_time},
          {"legacy", drive.legacy}};
}

// The turning figures form a record of their own. Their radius is the one number here that passes
// through finite_or_none().
Dict road(const RoadReport& road) {
  return {{"width", road.width},
          {"length", road.length},
          {"shaft", road.shaft},
          {"radius", road.radius},
          {"capacity", road.capacity},
          {"clearance", road.clearance},
          {"ground_y", road.ground_y},
          {"turn", Dict{{"reference", road.turn.reference},
                        {"curvature", road.turn.curvature},
                        {"radius", finite_or_none(road.turn.radius)}}},
          {"driven", road.driven},
          {"rolling", road.rolling},
          {"road_grip", road.road_grip},
          {"field_grip", road.field_grip}};
}

// Lists of plain texts and numbers need a lambda that wraps each item as a Value. The stabilizers
// are written as a fixed pair, in the order in which the profile holds them.
Dict weapon(const WeaponProfile& gun) {
  return {{"caliber", gun.caliber},
          {"speed", gun.speed},
          {"pierce", gun.pierce},
          {"impulse", gun.impulse},
          {"reload", gun.reload},
          {"ready_reload", gun.ready_reload},
          {"depression", gun.depression},
          {"elevation", gun.elevation},
          {"yaw_arc", gun.yaw_arc},
          {"restricted", gun.restricted},
          {"limits", list(gun.limits, [](const std::string& text) { return Value(text); })},
          {"stroke", gun.stroke},
          {"nominal_stroke", gun.nominal_stroke},
          {"recovery", gun.recovery},
          {"kick_hold", gun.kick_hold},
          {"return_curve", gun.return_curve},
          {"recoil_transfer", gun.recoil_transfer},
          {"mass", gun.mass},
          {"bare_mass", gun.bare_mass},
          {"shield_mass", gun.shield_mass},
          {"shield_mm", gun.shield_mm},
          {"frame_mass", gun.frame_mass},
          {"frame_mm", gun.frame_mm},
          {"mantlet_status", gun.mantlet_status},
          {"on_armor", gun.on_armor},
          {"pitch_load", gun.pitch_load},
          {"imbalance", gun.imbalance},
          {"chamber_volume", gun.chamber_volume},
          {"pitch_owner", gun.pitch_owner},
          {"drive", gun.drive},
          {"hand_elevate_rate", gun.hand_elevate_rate},
          {"elevate_rate", gun.elevate_rate},
          {"fixed_traverse_rate", gun.fixed_traverse_rate},
          {"split_load", gun.split_load},
          {"autoloader", gun.autoloader},
          {"stabilizers", Array{gun.stabilizers[0], gun.stabilizers[1]}},
          {"feed_capacities", list(gun.feed_capacities, [](int rounds) { return Value(rounds); })}};
}

Dict traverse(const TraverseProfile& turret) {
  Dict all{{"drive", turret.drive},
           {"speed", turret.speed},
           {"hand_speed", turret.hand_speed},
           {"inertia", turret.inertia},
           {"mass", turret.mass}};
  // Without a value the key is left out instead of written as 0, so that an unknown acceleration
  // can't be taken for a turret that doesn't speed up.
  if (turret.accel) all.set("accel", *turret.accel);
  return all;
}

Dict fuel_cell(const FuelCell& cell) {
  return {{"liters", cell.liters}, {"capacity", cell.capacity}, {"point", cell.point}, {"leak", cell.leak}};
}

// Rounds are written one by one with their places and not summed up by kind, so moving a single
// round shows in a comparison. The kind appears as its text key, not as the number of the enum.
Array magazine(const Magazine& rounds) {
  return list(rounds, [](const StowedRound& round) {
    return Value(Dict{{"kind", Arms::key(round.kind)}, {"at", round.at}});
  });
}

Dict crew_station(const CrewStation& station) {
  Dict all{{"gunner", station.gunner}, {"loader", station.loader}};
  // A station that nobody operates has no `operator` key. Otherwise the duty is written as its
  // name from the table of roles.
  if (station.operated_by) all.set("operator", Staffing::ROLES[*station.operated_by]);
  return all;
}

Dict crew_member(const CrewMember& member) {
  Dict placement;
  // Goes through every duty by number, so `placement` has an entry for each role, including those
  // that the member doesn't hold; `roles` lists just the held ones. This needs the duties to be
  // numbered from 0 to DUTIES - 1 without gaps.
  for (int role = 0; role < DUTIES; ++role)
    placement.set(Staffing::ROLES[Duty(role)], member.placement[role]);
  return {{"index", member.index},
          {"roles", list(member.roles, [](Duty role) { return Value(Staffing::ROLES[role]); })},
          {"placement", placement},
          {"position", member.position},
          {"zone", member.zone},
          {"turret_id", member.host},
          {"stations", by_id(member.stations, crew_station)}};
}

Dict armor_mass(const ArmorMass& mass) {
  Dict all{{"structure", mass.structure}, {"internal", mass.internal}, {"external", mass.external},
           {"spaced", mass.spaced},       {"other", mass.other},       {"total", mass.total},
           {"fraction", mass.fraction}};
  // The key exists only when the report has a subtotal for tiles, even if that is 0.
  if (mass.era) all.set("era", *mass.era);
  return all;
}

Dict mass_row(const MassRow& row) {
  // Both tables are matched to their enums by position: BELT is the third load and finds `belt`,
  // the third text. A new or moved enum value needs the same change here, or rows get the wrong
  // name. A fixed load is written as an empty text.
  constexpr PerKind<MassRow::Category, std::string_view> CATEGORIES({"hull", "turret", "armor", "weapon",
                                                                     "engine", "transmission", "running",
                                                                     "fuel", "ammo", "crew", "other"});
  constexpr PerKind<MassRow::Load, std::string_view> LOADS({"", "rounds", "belt", "fuel"});
  // The mass of a row is the sum of its samples' weights, which are in `w`: samples of 120 and 80
  // kg give 200. Their positions aren't recorded, and a row without samples weighs 0.
  double mass = 0;
  for (const MassSample& sample : row.samples) mass += sample.w;
  return {{"title", row.title},
          {"category", CATEGORIES[row.category]},
          {"collection", row.collection},
          {"index", row.index},
          {"side", row.side},
          {"mass", mass},
          {"regions", Array{row.regions.x, row.regions.y, row.regions.z, row.regions.w}},
          {"load_kind", LOADS[row.load]}};
}

// Gathers the whole report with the helpers above. Most keys are there for every vehicle, so that
// two records can be laid side by side. A missing engine profile keeps its key with an empty
// record, whereas the parts added at the end leave out their key altogether.
Dict report_record(const Report& report) {
  Dict all{{"mass", report.mass},
           {"center", report.center},
           {"estimated_kph", report.estimated_kph},
           {"power_weight", report.power_weight},
           {"power", report.power},
           {"drive", transmission(report.drive)},
           {"fuel", report.fuel},
           {"fuel_capacity", report.fuel_capacity},
           {"fuel_density", report.fuel_density},
           {"fuel_center", report.fuel_center},
           {"dry_mass", report.dry_mass},
           {"dry_center", report.dry_center},
           {"engine_profile", report.engine_profile ? engine(*report.engine_profile) : Dict()},
           {"engine_index", report.engine_index},
           {"engine_weights", by_id(report.engine_weights, number)},
           {"radiator_weights", by_id(report.radiator_weights, number)},
           {"gearbox_index", report.gearbox_index},
           {"fuel_cells", by_id(report.fuel_cells, fuel_cell)},
           {"range_km", report.range_km},
           {"heating", report.heating},
           {"cooling", report.cooling},
           {"cooling_need", report.cooling_need},
           {"torque", report.torque},
           {"ammo", report.ammo},
           {"magazines", by_id(report.magazines, magazine)},
           {"weapons", by_id(report.weapons, weapon)},
           {"traverses", by_id(report.traverses, traverse)},
           {"crew", report.crew},
           {"roster", list(report.roster, crew_member)},
           {"driver_view", report.driver_view},
           {"usable_hatches", report.usable_hatches},
           {"armor", report.armor},
           {"armor_mass", armor_mass(report.armor_mass)},
           {"spawn", report.spawn},
           {"external_size", report.external_size},
           {"cabin_volume", report.cabin_volume},
           {"turret_volume", report.turret_volume}};
  if (const std::optional<Report::InteriorMass>& fittings = report.interior_fittings)
    all.set("interior_fittings", Dict{{"mass", fittings->mass}, {"center_delta", fittings->center_delta}});
  if (report.road) all.set("road", road(*report.road));
  // An empty breakdown counts as one that wasn't asked for, and leaves no key.
  if (!report.mass_breakdown.empty()) all.set("mass_breakdown", list(report.mass_breakdown, mass_row));
  return all;
}

}  // namespace

// Keeps every field that places the issue, not just its text, so two findings with the same words
// at different parts stay apart.
Dict record(const Issue& issue) {
  return {{"page", issue.page},   {"text", issue.text}, {"index", issue.index}, {"point", issue.point},
          {"other", issue.other}, {"side", issue.side}, {"wall", issue.wall},   {"blocking", issue.blocking}};
}

Dict record(const Blueprint& blueprint) {
  // record() is overloaded, so its bare name can't be passed to a template that deduces the type.
  // The lambda picks the version for issues.
  const auto issue = [](const Issue& found) { return Value(record(found)); };
  Dict all{{"errors", list(blueprint.errors, [](const std::string& text) { return Value(text); })},
           {"issues", list(blueprint.issues, issue)},
           {"warnings", list(blueprint.warnings, issue)}};
  // The three lists are written even when empty, but a compilation that stopped early has no
  // `report` key. The design and the context of the blueprint aren't part of the record.
  if (blueprint.report) all.set("report", report_record(*blueprint.report));
  return all;
}

}  // namespace tess::Compiler
