/*
 * Turns the calls of a vehicle maker into changes to one design record, design_. A Dict fetched
 * from it acts as a handle: what is merged into a local one lands in the design. The install
 * methods let the vehicle library add a part with its defaults, then lay the caller's fields over
 * it, so the caller wins. The library answers with an array index, while callers receive and pass
 * ids. The free functions near the end prepare field sets for module().
 */
#include "vehicles/yard.hpp"

#include "engine/core/text.hpp"
#include "kit/outputs.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

// The template supplies every hull field that the caller does not name. this-> is needed because
// the parameter hull hides the method.
Yard::Yard(std::string_view name, Template hull, const Dict& fields) : design_(Design::hull_template(hull)) {
  this->hull().merge(fields);
  design_.set("warehouse", Dict{{"name", name}});
}

// ---- Structure

void Yard::armor(int host, double mm, std::initializer_list<std::pair<int, double>> faces) {
  // The uniform value has to come first, or it would wipe out the single faces. A face listed
  // twice keeps its last thickness.
  const Dict structure = DesignContext(design_).structure(host);
  Armor::set_uniform(structure, mm);
  for (const auto& [face, thickness] : faces) Armor::set_plate(structure, face, thickness);
}

// The nested cast record is merged by itself, because merging the fields as a whole puts the given
// cast in place of the form's. It is then set again, unless it is empty, so a form without cast
// values does not gain an empty record.
int Yard::turret(int form, const Dict& fields) {
  const int index = Mounts::install_turret(design_, form);
  Dict turret = design_.array("turrets").dict(index);
  Dict cast = turret.dict("cast");  // its other values stay
  cast.merge(fields.dict("cast"));
  turret.merge(fields);
  if (!cast.empty()) turret.set("cast", cast);
  turret.remove("provisional");
  return id_of(turret);
}

namespace {

// Gives the stored mesh if the structure already has one, else builds one from the hull's panels.
// Cuts therefore add up, each starting from the result of the last.
Free::Mesh mesh_of(const DesignContext& context, int host) {
  const Dict structure = context.structure(host);
  if (Free::active(structure)) return Free::mesh(structure);
  return Free::from_legacy(Hull::panel_pieces(Hull::solids(context, host)), structure);
}

}  // namespace

// Stores the mesh as the host's shape and drops the open panels, which belong to the walls it
// replaces.
void Yard::reshape(int host, const Free::Mesh& mesh) {
  Dict structure = DesignContext(design_).structure(host);
  structure.make_dict("engineering").set("mesh", Free::record(mesh));
  structure.remove("open_panels");
}

// Takes the first face of the zone whose outline holds the point within 0.05. The command is a
// copy, so its id can be filled in here. The design is written only after the edit has succeeded.
void Yard::cut(int host, int zone, StructureOperations::Command command, std::optional<Steel> steel) {
  const Free::Mesh mesh = mesh_of(design_, host);
  const auto face = std::ranges::find_if(mesh.faces, [&](const Free::Mesh::Loop& one) {
    const std::vector<Vec3> outline = mesh.polygon(one);
    return one.zone == zone && Free::on_polygon(outline, Free::normal(outline), command.point, 0.05);
  });
  if (face == mesh.faces.end()) give_up("there is no such face to cut");
  command.id = face->id;
  auto result = StructureOperations::edit(mesh, command);
  if (!result) give_up(result.error);
  // mesh is still the state before the edit, so its next is the number that was free then; the
  // face that now bears it gets the steel.
  for (Free::Mesh::Loop& made : result.mesh.faces)
    if (steel && made.id == mesh.next) made.steel = steel;
  reshape(host, result.mesh);
}

// Needs the axles laid first, and axles() must not follow, since it replaces the whole road record
// together with the arch style. One wheel without an arch is enough to give up before the hull is
// changed.
void Yard::cut_wheel_arches(int style) {
  Dict road = design_.dict("road");
  road.set("arch_style", double(style));
  const auto cut =
      WheelClearance::opening(hull(), mesh_of(design_, 0), road.array("axles"), style, road.real("arch_arc"));
  if (cut.skipped > 0) give_up("a wheel has no arch");
  reshape(0, cut.mesh);
}

void Yard::tracks(const Gear& gear) {
  using enum TrackWheels::Role;
  constexpr double ROLLER_RADIUS = 0.12;  // m: they stay above the road wheels
  Dict running = design_.dict("running");
  // Defaults first, so that the gear's own fields can override them.
  running.merge({{"belt_thickness", 0.07}, {"roller_trim", 0.05}});
  running.merge(gear.running);
  for (const int side : {0, 1}) {
    design_.array("suspension").set(side, true);
    Array wheels = design_.array("wheels").array(side);
    for (int i = 0; i < gear.wheels; ++i) {
      Dict wheel = TrackWheels::new_road_wheel(gear.radius);
      // The first wheel gets front and the last rear, with even steps between. Dividing by wheels
      // - 1 means a side needs at least two.
      wheel.set("z", lerp(gear.front, gear.rear, double(i) / (gear.wheels - 1)));
      wheel.set("model", gear.road);
      wheels.push(wheel);
    }
    TrackWheels::install_track(design_, side);
    for (const auto& [role, model] :
         {std::pair(DRIVE, gear.drive), std::pair(IDLER, gear.idler), std::pair(ROLLER, gear.roller)})
      TrackWheels::apply_model(design_, {role, side}, TrackWheels::Scope::SIDE, model, false);
    // Set after the models have been applied, so that this radius is the one that stays.
    for (int i = 0; i < TrackWheels::roller_count(running); ++i)
      TrackWheels::fixed_record(running, side, ROLLER, i).set("radius", ROLLER_RADIUS);
    TrackWheels::set_arrangement(design_, side, gear.arrangement);
  }
}

// Starts the road record afresh, then gives every axle the same fields and every wheel on it the
// same wheel fields.
void Yard::axles(int count, const Dict& axle, const Dict& wheel) {
  design_.set("road", RoadLayout::quick(hull(), count));
  for (Dict each : records(design_.dict("road"), "axles")) {
    each.merge(axle);
    for (Dict end : records(each, "wheels")) end.merge(wheel);
  }
}

// ---- Weapons

int Yard::gun(int host, GunFamily family, const Dict& fields) {
  const int index = Mounts::install_gun(design_, host, false, family);
  Dict gun = design_.array("guns").dict(index);
  gun.merge(fields);
  return id_of(gun);
}

// The automatic fields belong in the nested auto record. They are merged last and so win over an
// auto record among the plain fields.
int Yard::autocannon(int host, const Dict& fields, const Dict& automatic) {
  const int index = Mounts::install_gun(design_, host, true);
  Dict gun = design_.array("guns").dict(index);
  gun.merge(fields);
  gun.dict("auto").merge(automatic);
  return id_of(gun);
}

void Yard::machine_gun(int host, int model, MG::Mount mount, int parent, const Dict& fields) {
  constexpr double TRACERS = 0.2;  // of the belt: without them nobody sees by day where it fires
  const int index = Mounts::install_machine_gun(design_, host, model, mount, parent);
  Dict gun = design_.array("guns").dict(index);
  // Written before the caller's fields, which may therefore replace it.
  gun.dict("mg").set("tracer_ratio", TRACERS);
  gun.merge(fields);
}

// ---- Inside

Dict engine(std::string_view family, const Tuning& tuning) {
  Dict fields = Power::engine_config(family, tuning.power);
  fields.set("engine_size", double(tuning.size));
  // Written only where the family's configuration already has the field, so no engine gains one it
  // does not use.
  if (fields.has("displacement")) fields.set("displacement", double(tuning.displacement));
  if (tuning.cylinders > 0) fields.set("cylinders", double(tuning.cylinders));
  return fields;
}

// The request carries no position, so a place is found first and overwritten afterwards if the
// caller gave one. back() relies on the new module being the last in the array.
void Yard::module(ModuleKind kind, const Place& place) {
  const Design::ModuleRequest request{.kind = kind,
                                      .zone = place.zone,
                                      .host = place.host,
                                      .gun_id = place.gun,
                                      .configuration = place.fields};
  if (!Design::add_module(design_, request)) give_up("the vehicle takes no " + std::string(key(kind)));
  Dict module = design_.array("modules").back().dict();
  if (place.at) module.set("p", numbers(*place.at));
}

// The size has to be in the fields before the capacity is worked out from them. Rounding down
// keeps the fill within what the tank holds.
Dict tank(const Vec3& size) {
  Dict fields{{"tank_size", numbers(size)}};
  fields.set("capacity", std::floor(Power::fuel_capacity(fields)));
  return fields;
}

// The number of rounds is stored as given and not worked out from the size, so the caller has to
// match the two.
Dict rack(const Vec3& size, int rounds, std::string_view kind) {
  return {{"rack_size", numbers(size)}, {"capacity", double(rounds)}, {"round_type", kind}};
}

Dict mixed(int rounds, std::initializer_list<std::pair<Key, Value>> mix) {
  return {{"capacity", double(rounds)}, {"round_type", Arms::MIX}, {"load_mix", Dict(mix)}};
}

void Yard::livery(std::string_view id) {
  LiveryCatalog::set_config(design_, {{"id", id}, {"wear", 1.0}});
}

}  // namespace tess
