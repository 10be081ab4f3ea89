#pragma once

// What the compiler makes of a design: its findings, its figures, and the
// geometry it measured on the way.

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/issue.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/weapons/ammo.hpp"

namespace tess {

struct FuelCell {
  double liters = 0, capacity = 0;
  Vec3 point{0.0};
  double leak = 0;
};

struct ArmorMass {  // kg
  double structure = 0, internal = 0, external = 0, spaced = 0, other = 0;
  std::optional<double> era;  // only with reactive tiles
  double total = 0;
  double fraction = 0;  // of the vehicle's mass
};

// A wheeled chassis on the road.
struct RoadReport {
  double width = 0, length = 0;  // m, footprint
  Vec3 shaft{0.0};               // middle of the driven wheels
  double radius = 0.43;          // m, of the driven wheels
  double capacity = 0;           // kg that the tyres are rated for
  double clearance = 0;          // m under the hull
  double ground_y = 0;           // lowest tyre point
  RoadLayout::Turning turn;
  int driven = 0;
  double rolling = 0, road_grip = 0, field_grip = 0;  // means over all wheels
};

// The mass of one item, for the engineering analysis.
struct MassRow {
  enum class Category { HULL, TURRET, ARMOR, WEAPON, ENGINE, TRANSMISSION, RUNNING, FUEL, AMMO, CREW, OTHER };
  enum class Load { FIXED, ROUNDS, BELT, FUEL };

  std::vector<MassSample> samples;
  Category category = Category::OTHER;
  std::string collection;  // the design list that holds it
  int index = 0;           // its place there; an interior fitting's id
  int side = -1;
  std::string title;
  Vec4 regions{0.0};  // shells: shares left front, right front, left rear, right rear
  Load load = Load::FIXED;
};

struct Report {
  // The whole vehicle; `center` in vehicle space.
  double mass = 0;  // kg with fuel
  Vec3 center{0.0};
  double dry_mass = 0;
  Vec3 dry_center{0.0};
  double estimated_kph = 0;
  double power_weight = 0;  // kW/t
  double spawn = 0;         // m of the origin above the ground
  Vec2 external_size{0.0};  // m, width and length that add-on armour takes

  // Drive
  double power = 0;  // kW
  Transmission drive;
  std::optional<EngineProfile> engine_profile;
  int engine_index = -1, gearbox_index = -1;  // modules
  std::map<int, double> engine_weights;       // module → kW
  std::map<int, double> radiator_weights;     // module → cooling
  double heating = 0, cooling = 0, cooling_need = 0;
  double torque = 1;
  std::optional<RoadReport> road;  // wheeled chassis only

  // Fuel
  double fuel = 0, fuel_capacity = 0;  // L
  double fuel_density = 0.76;          // kg/L
  Vec3 fuel_center{0.0};
  std::map<int, FuelCell> fuel_cells;  // by module
  double range_km = 0;

  // Weapons
  int ammo = 0;                       // rounds on board
  std::map<int, Magazine> magazines;  // by module
  Weapons weapons;
  std::map<int, TraverseProfile> traverses;  // by turret id

  // Crew and room
  int crew = 0;
  std::vector<CrewMember> roster;
  bool driver_view = false;
  int usable_hatches = 0;
  double cabin_volume = 0, turret_volume = 0;  // m³

  // Armour
  Vec2 armor{0.0};  // mm, thinnest and thickest
  ArmorMass armor_mass;
  struct InteriorMass {
    double mass = 0;  // kg
    Vec3 center_delta{0.0};
  };
  std::optional<InteriorMass> interior_fittings;

  std::vector<MassRow> mass_breakdown;  // on request
};

struct Blueprint {
  std::vector<std::string> errors;  // texts of the blocking issues; none: it can be driven
  Issues issues;
  Issues warnings;
  Shared<Report> report;  // none when the compilation stopped early
  Dict design;            // a copy of the compiled one

  // The compiled design with all that was measured on it. The 3D model and the
  // runtime vehicle ask it again, about the records of its own `design`, and find
  // the answers remembered.
  Shared<DesignContext> context;

  bool ready() const { return errors.empty() && report; }
};

}  // namespace tess
