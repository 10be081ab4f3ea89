#pragma once

// What one vehicle's crew can see of its enemies now, through its own devices, and what stands
// in the way of a shot (lines of sight and of fire).

#include <map>

#include "battle/formation.hpp"
#include "effects/smoke_field.hpp"
#include "engine/physics/world.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

struct Contact {
  int number = 0;  // of the member whose vehicle it is
  int combat_id = -1;
  Handle<Vehicle> vehicle;
  Vec3 point{0.0};  // that was seen
  Vec3 center{0.0};
  Vec3 velocity{0.0};  // m/s, as it seems
  Vec3 heading{0.0};
  double time = 0, first_seen = 0;             // s of the battle; since when without a break
  int samples = 1;                             // sightings in a row, 1 … 8
  double distance = 0, width = 0, height = 0;  // m
  double clarity = 0;                          // 0.54 … 1, in the middle of the view
};
using Contacts = std::map<int, Contact>;  // by member

using Members = std::vector<EncounterPlan::Member*>;
using Friends = std::vector<Handle<Vehicle>>;

class Perception {
 public:
  static constexpr double SIGHT_LIFE = 0.42;  // s that a sighting counts as now

  Perception();
  static double width(const Vehicle& vehicle);  // m, as others see it

  // `reach`: m. `previous`: the last answer, which this one carries on.
  Contacts contacts(Vehicle& observer, const Members& opponents, const SmokeField& smoke, double now,
                    double reach, const Contacts& previous = {});

  // Why a shot would not arrive; empty when it would.
  std::string_view line_blocker(Vehicle& source, const Vec3& from, const Vec3& to, const Vehicle* target,
                                const SmokeField& smoke, const Friends& friends);
  std::string_view flight_blocker(Vehicle& source, const Vec3& from, const Vec3& velocity, const Round& round,
                                  double seconds, const Vehicle* target, const Friends& friends);

 private:
  struct View {
    Transform pose;  // looks along −z
    Vec2 angles;     // °
    double range = 1;
  };
  static std::vector<View> views(const Vehicle& observer);
  bool spot(Contact& contact, const std::vector<View>& views, const SmokeField& smoke, double reach);
  std::string_view what_stops(const Vec3& from, const Vec3& to, const Vehicle* target,
                              const Friends& friends);

  Ray ray_;
  RayHit hit_;
};

}  // namespace tess
