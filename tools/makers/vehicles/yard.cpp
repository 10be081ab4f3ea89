#include "vehicles/yard.hpp"

#include "engine/core/text.hpp"
#include "kit/outputs.hpp"
#include "vehicle/design/design.hpp"
#include "vehicle/design/hull.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/modules.hpp"
#include "vehicle/design/plate.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/structural_armor.hpp"
#include "vehicle/design/wheels.hpp"
#include "vehicle/equipment/hatch_layout.hpp"
#include "vehicle/equipment/mounts.hpp"
#include "vehicle/equipment/observation.hpp"
#include "vehicle/equipment/weapon_layout.hpp"

namespace tess {

Yard::Yard(std::string_view name, Template hull, const Dict& fields) : design_(Design::hull_template(hull)) {
  this->hull().merge(fields);
  design_.set("warehouse", Dict{{"name", name}});
}

// ---- Structure

void Yard::armor(int host, double mm, std::initializer_list<std::pair<int, double>> faces) {
  Dict structure = DesignContext(design_).structure(host);
  Armor::set_uniform(structure, mm);
  for (const auto& [face, thickness] : faces) Armor::set_plate(structure, face, thickness);
}

int Yard::turret(int form, const Dict& fields) {
  const int index = Mounts::install_turret(design_, form);
  Dict turret = design_.array("turrets").dict(index);
  turret.merge(fields);
  turret.remove("provisional");
  return id_of(turret);
}

// ---- Running gear

void Yard::tracks(const Gear& gear) {
  using enum TrackWheels::Role;
  Dict running = design_.dict("running");
  running.merge(gear.running);
  for (const int side : {0, 1}) {
    design_.array("suspension").set(side, true);
    Array wheels = design_.array("wheels").array(side);
    for (int i = 0; i < gear.wheels; ++i) {
      Dict wheel = TrackWheels::new_road_wheel(gear.radius);
      wheel.set("z", lerp(gear.front, gear.rear, double(i) / (gear.wheels - 1)));
      wheel.set("model", gear.road);
      wheels.push(wheel);
    }
    TrackWheels::install_track(design_, side);
    for (const auto& [role, model] :
         {std::pair(DRIVE, gear.drive), std::pair(IDLER, gear.idler), std::pair(ROLLER, gear.roller)})
      TrackWheels::apply_model(design_, {role, side}, TrackWheels::Scope::SIDE, model, false);
    TrackWheels::set_arrangement(design_, side, gear.arrangement);
  }
}

// ---- Weapons

int Yard::gun(int host, GunFamily family, const Dict& fields) {
  const int index = Mounts::install_gun(design_, host, false, family);
  Dict gun = design_.array("guns").dict(index);
  gun.merge(fields);
  return id_of(gun);
}

int Yard::autocannon(int host, const Dict& fields, const Dict& automatic) {
  const int index = Mounts::install_gun(design_, host, true);
  Dict gun = design_.array("guns").dict(index);
  gun.merge(fields);
  gun.dict("auto").merge(automatic);
  return id_of(gun);
}

int Yard::machine_gun(int host, int model, MG::Mount mount, int parent, const Dict& settings) {
  const int index = Mounts::install_machine_gun(design_, host, model, mount, parent);
  Dict gun = design_.array("guns").dict(index);
  gun.dict("mg").merge(settings);
  return id_of(gun);
}

// ---- Inside

void Yard::module(std::string_view kind, const Place& place) {
  const Design::ModuleRequest request{.kind = kind,
                                      .zone = place.zone,
                                      .host = place.host,
                                      .gun_id = place.gun,
                                      .configuration = place.fields};
  if (!Design::add_module(design_, request)) give_up("the vehicle takes no " + std::string(kind));
  Dict module = design_.array("modules").back().dict();
  if (place.at) module.set("p", numbers(*place.at));
  std::printf(
      "  %-22s %s %s\n", std::string(kind).c_str(), module.text("zone").c_str(),
      Text::format("%.2f %.2f %.2f", module.vec3("p").x, module.vec3("p").y, module.vec3("p").z).c_str());
}

// ---- Outside

MountSpot Yard::spot(const MountFrames& frames, int host, int face, const Vec3& near) const {
  const Vec3 at = WeaponLayout::host_pose(design_, host) * near;
  const auto found = Plate::nearest(frames, at, {.host = host, .face = face});
  if (!found) give_up("no such face");
  return *found;
}

int Yard::hatch(std::string_view style, int host, const Vec2& at, const Dict& fields) {
  Dict hatch = Hatch::defaults(style);
  const auto skin = Hull::skin_hit(Hull::solids(design_, host), {at.x, 5, at.y}, -UP);
  if (!skin) give_up("no roof under the hatch");
  hatch.set("turret_id", double(host));
  hatch.set("p", numbers(skin->point));
  hatch.set("normal", numbers(skin->normal));
  hatch.merge(fields);
  const int id = WeaponLayout::insert(design_, "hatches", hatch);
  const auto seated = Hatch::layouts(design_, host);
  if (std::ranges::none_of(*seated, [&](const Hatch::Fitting& one) { return id_of(one.part) == id; }))
    std::fprintf(stderr, "no seat for the hatch %s\n", std::string(style).c_str());
  return id;
}

void Yard::optic(int kind, int host, const Vec3& near) {
  const Dict device =
      Observation::recommend(design_, kind, WeaponLayout::host_pose(design_, host) * near, host);
  if (device.empty()) give_up("no face for the vision device");
  design_.make_array("optics").push(device);
}

Dict Yard::accessory(std::string_view kind, int host, int face, const Vec3& near, const Dict& fields) {
  const auto frames = Plate::frames(design_, true);
  Mounts::add_accessory(design_, kind, spot(*frames, host, face, near));
  Dict part = design_.array("accessories").back().dict();
  part.merge(fields);
  return part;
}

void Yard::livery(std::string_view id, int wear) {
  LiveryCatalog::set_config(design_, {{"id", id}, {"wear", double(wear)}});
}

}  // namespace tess
