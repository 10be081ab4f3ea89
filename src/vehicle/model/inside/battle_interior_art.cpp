#include "vehicle/model/inside/battle_interior_art.hpp"

#include "shapes/geometry.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::BattleInteriorArt {

namespace {

using Geometry::box;
using Geometry::cylinder;
using Geometry::material;

MaterialRef iron() {
  return material(hex_color("52574e"), 0.28, 0.72);
}
MaterialRef alloy() {
  return material(hex_color("7a8071"), 0.32, 0.64);
}
MaterialRef dark() {
  return material(hex_color("383f3c"), 0.16, 0.83);
}
MaterialRef shaft() {
  return material(hex_color("8a8d81"), 0.35);
}

constexpr Angles ALONG_X{.roll = -90}, ALONG_Z{.tilt = 90};  // lay a cylinder down

void add_turbine(Node& parent, const Vec3& s) {
  MeshNode& housing = cylinder(parent, "Turbine housing", 0.5, 1, {}, alloy(), 10);
  // The cylinder is laid down first and stretched after, so the factors follow the module's axes.
  // A size of 1.2 × 1 × 2 gives a housing 1.02 wide, 0.78 high and 1.88 long, oval in section.
  housing.set_pose(scaled(s * Vec3(0.85, 0.78, 0.94)) * pose_at({}, ALONG_Z));
  box(parent, "Turbine base", s * Vec3(0.79, 0.23, 0.84), {0, -0.38 * s.y, 0}, iron());
}

void add_engine(Node& parent, const Vec3& s) {
  box(parent, "Crankcase", s * Vec3(0.85, 0.46, 0.88), {0, -0.24 * s.y, 0}, iron());
  for (const double side : {-1, 1}) {
    const Vec3 at(side * 0.22 * s.x, 0.17 * s.y, 0);
    // The banks lean about 14° in opposite directions.
    box(parent, "Cylinder bank", s * Vec3(0.38, 0.31, 0.84), at, alloy()).set_roll(degrees(-0.24 * side));
  }
  box(parent, "Intake manifold", s * Vec3(0.23, 0.15, 0.73), {0, 0.37 * s.y, 0}, dark());
}

void add_gearbox(Node& parent, const Vec3& s) {
  box(parent, "Gear housing", s * Vec3(0.8, 0.76, 0.75), {0, 0, 0.12 * s.z}, alloy());
  // The smaller of width and height sets the radius, so the flange stays round and within a flat
  // module. It reaches from −0.48 to −0.24 of the length, and the housing begins at −0.255, so no
  // gap shows between them.
  cylinder(parent, "Input flange", 0.36 * std::min(s.x, s.y), 0.24 * s.z, {0, 0, -0.36 * s.z}, iron(), 8)
      .set_angles(ALONG_Z);
  box(parent, "Transmission mount", s * Vec3(0.97, 0.15, 0.83), {0, -0.4 * s.y, 0}, dark());
}

void add_radiator(Node& parent, const Vec3& s) {
  box(parent, "Radiator frame", s * 0.98, {}, iron());
  box(parent, "Cooling core", s * Vec3(0.85, 0.79, 0.12), {0, 0, -0.46 * s.z}, dark());
  // The frame ends at −0.49 of the depth, the core at −0.52 and the fins at about −0.54. Each
  // layer must stand out from the last, or it would be swallowed or flicker.
  for (const double row : {-1, 0, 1})
    box(parent, "Cooling fin", s * Vec3(0.83, 0.052, 0.035), {0, row * 0.23 * s.y, -0.522 * s.z}, alloy());
}

void add_tank(Node& parent, const Vec3& s) {
  const MaterialRef tank = material(hex_color("737151"), 0.21, 0.72);
  box(parent, "Fuel reservoir", s * Vec3(1, 0.88, 1), {0, -0.055 * s.y, 0}, tank);
  cylinder(parent, "Filler cap", 0.12 * std::min(s.x, s.z), 0.1 * s.y, {0.28 * s.x, 0.45 * s.y, -0.28 * s.z},
           dark(), 8);
  // Slightly longer and higher than the reservoir, so that the band shows on its surface: at each
  // end it stands out by 0.004 of the length.
  box(parent, "Retaining band", s * Vec3(0.096, 0.91, 1.008), {0, -0.05 * s.y, 0}, iron());
}

}  // namespace

void power(Node& parent, const Dict& part, const Vec3& size) {
  const ModuleKind kind = module_kind(part);
  // A kind that none of these tests names adds nothing.
  if (kind == ModuleKind::ENGINE)
    Power::engine(part).turbine() ? add_turbine(parent, size) : add_engine(parent, size);
  if (kind == ModuleKind::GEARBOX) add_gearbox(parent, size);
  if (kind == ModuleKind::RADIATOR) add_radiator(parent, size);
  if (kind == ModuleKind::FUEL) add_tank(parent, size);
}

void actuator(Node& parent, const Dict& part, const Vec3& s) {
  const ModuleKind kind = module_kind(part);
  const MaterialRef housing = material(hex_color("686d5f"), 0.29);
  box(parent, "Drive housing", s * Vec3(0.91, 0.76, 0.82), {0, -0.08 * s.y, 0}, housing);
  cylinder(parent, "Drive spindle", 0.23 * std::min(s.y, s.z), 0.22 * s.x, {0.37 * s.x, 0, 0}, shaft(), 8)
      .set_angles(ALONG_X);
  // Whatever is no drive keeps just the housing and spindle.
  if (!is_drive(kind)) return;
  if (kind == ModuleKind::ELECTRIC_ELEVATION_UNIT || kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT) {
    const MaterialRef terminal = material(hex_color("526359"), 0.4);
    box(parent, "Motor terminal cover", s * Vec3(0.26, 0.17, 0.29), {0.22 * s.x, 0.41 * s.y, 0.12 * s.z},
        terminal);
  }
  // Asked apart from the kind above: the wheel depends on power alone.
  if (!WeaponLayout::powered(part)) {
    cylinder(parent, "Manual handwheel", 0.33 * std::min(s.x, s.y), 0.06 * s.z, {0, 0, -0.43 * s.z}, shaft(),
             8)
        .set_angles(ALONG_Z);
  }
}

}  // namespace tess::BattleInteriorArt
