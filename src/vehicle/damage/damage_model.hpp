#pragma once

// What a round does to a vehicle (terminal ballistics): its way through armour, parts and people, and
// everything that it sets off on the way.
//
//   if (auto trace = damage.trace(vehicle, muzzle, direction, 35)) {
//     CombatResult result = damage.resolve(vehicle, round, muzzle, direction, speed, *trace);
//
// It harms nobody itself: the vehicle (see victim.hpp) bears what it says.
//
// Its sources: damage_model.cpp; zone_registry.cpp, fitting_zones.cpp and running_zones.cpp (what can be
// hit); shot_trace.cpp, shot_resolution.cpp, blast.cpp and fragments.cpp (a round's way).

#include <deque>
#include <map>
#include <optional>
#include <vector>

#include "vehicle/damage/hit_zone.hpp"
#include "vehicle/damage/victim.hpp"

namespace tess {

class ArmorShell;
class VehicleBody;
class VehicleModel;
struct ReactiveTile;

// A zone that a ray crosses.
struct PartCrossing {
  const HitZone* zone = nullptr;
  double distance = 0, span = 0;  // m to it, and through it
  Vec3 point{0.0}, normal{0.0};
  bool inside = false;  // in its compartment
};

struct ShotTrace {
  double distance = 0;  // to the first thing that is met
  double reach = 0;     // m of the ray that were looked at
  std::vector<PathLayer> armor;
  std::vector<PartCrossing> outside;
  std::optional<std::vector<PartCrossing>> inside;  // only when armour does not come first
};

class DamageModel {
 public:
  DamageModel(VehicleBody& body, ArmorShell& armor, VehicleModel& model);

  std::deque<HitZone> zones;                     // all but reactive tiles, in the order of registration
  const HitZone* module_zone(int module) const;  // null when there is none
  const HitZone* fitting_zone(const PartKey& key) const;  // hatches, add-on armour, tiles
  const HitZone* optical_zone(int optic) const;

  Box world_bounds() const;
  // `step`: how far the first contact may lie.
  std::optional<ShotTrace> trace(const Victim& vehicle, const Vec3& origin, const Vec3& direction,
                                 double step) const;
  // `carry`: the share of its penetration that the round still has.
  CombatResult resolve(Victim& vehicle, const Round& round, const Vec3& origin, const Vec3& direction,
                       double speed, const ShotTrace& trace, double carry = 1);

  struct Neighbour {
    const HitZone* zone;
    Vec3 position;
    double weight;  // 1 at the place itself … 0 at the radius
  };
  std::vector<Neighbour> nearby(const Victim& vehicle, const Vec3& point, int host, double radius,
                                const PartKey& source) const;

 private:
  struct Walk;       // of a round on its way
  struct Course;     // how far it has come
  struct Candidate;  // a zone that an effect may reach
  struct Fragments;  // thrown from one place

  // ---- Which zones there are
  HitZone& add(HitZone zone);
  void add_modules();
  void add_guns();
  void add_turned(const PartKey& key, std::string label, Node3D& part);  // a wheel or a barrel
  void add_lookouts();  // vision devices, sights, rangefinders, hatches
  void add_running_gear();
  void add_road_gear();
  void add_smoke_launchers();
  void add_interior_fittings();
  void add_fittings();
  void measure_envelope();

  // ---- Where a ray meets them
  Span crossing(const HitZone& zone, const Vec3& origin, const Vec3& direction, double reach) const;
  static Span crossing(const HitZone& zone, const Transform& inside, const Vec3& origin,
                       const Vec3& direction, double reach);  // for many rays: the pose is inverted once
  struct Compartments;
  Compartments compartments(const std::vector<PathLayer>& armor, double reach) const;
  std::vector<PartCrossing> cross_inside(const Victim& vehicle, const Vec3& origin, const Vec3& direction,
                                         const std::vector<PathLayer>& armor, double reach) const;

  // ---- What it does
  void follow(Walk& walk, Course& course);
  void go_off(Walk& walk, Course& course, double reach);
  bool ends_in_part(Walk& walk, Course& course, const PartCrossing& part);
  bool ends_in_armor(Walk& walk, Course& course, const PathLayer& layer);
  void enter_room(Walk& walk, Course& course, const LayerHit& hit);
  void burst(Walk& walk, const Course& course);
  void leave(Walk& walk, const Course& course, const ShotTrace& trace);
  double strike_part(Walk& walk, const PartCrossing& part);
  bool strike_tile(Walk& walk, const PathLayer& layer);
  void strike_backing(Walk& walk, const ReactiveTile& tile, const Vec3& contact);
  struct PartDamage {
    double loss = 0;
    Vec3 point{0.0};
  };
  LayerHit strike_layer(Walk& walk, const PathLayer& layer, std::map<PartKey, PartDamage>& worn);
  void damage_fitting(Walk& walk, const LayerHit& hit, std::map<PartKey, PartDamage>& worn);
  void squash(Walk& walk, const PathLayer* layer, const PartCrossing* part);  // what it met first
  void throw_spall(Walk& walk, const Vec3& point, int host, double force, double incoming, bool through);
  void explode(Walk& walk, const Vec3& point, const Vec3& axis, int host, EffectKind kind);
  void push_on(Walk& walk, const Vec3& point, int host, double fraction);
  void press(Walk& walk, const Vec3& point, int host, double radius, double strength);
  bool vents(Walk& walk, const Vec3& point) const;
  void throw_fragments(Walk& walk, const Fragments& fragments);
  std::vector<Candidate> candidates(const Walk& walk, const Vec3& point, int host, double reach) const;
  void cast_ray(Walk& walk, const Fragments& from, std::vector<Candidate>& candidates, const Vec3& heading,
                double reach, double power, int limit, bool record_miss);
  double screen(Walk& walk, const Vec3& point, const Vec3& heading, double reach) const;

  VehicleBody& body_;
  ArmorShell& armor_;
  VehicleModel& model_;
  std::vector<const HitZone*> exposed_, internal_;
  std::map<int, const HitZone*> modules_, optics_;
  std::map<PartKey, const HitZone*> fittings_;
  std::deque<HitZone> tiles_;
  Box envelope_;  // around all that a round can meet, vehicle space
};

}  // namespace tess
