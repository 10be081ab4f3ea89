#pragma once

// What hits, fires and crashes do to one vehicle, its crew and its load, up to its end.
//
// Every cause writes one CombatResult while it happens; finish() draws the conclusions and
// tells the world. Its source lies in three files: damage_control.cpp (parts and people),
// fires.cpp (fire and ammunition) and wreck.cpp (crashes and the end).

#include <map>
#include <optional>

#include "vehicle/crew/crew_change.hpp"
#include "vehicle/damage/damage_model.hpp"
#include "vehicle/simulation/electrical.hpp"
#include "vehicle/simulation/gunnery.hpp"

namespace tess {

class DamageControl : public Victim {
 public:
  struct Parts {
    RigidBody& solid;
    VehicleBody& frames;
    ArmorShell& armor;
    VehicleModel& model;
    Report& report;
    Condition& condition;
    Electrical& electrics;
    PowerPlant& plant;
    Gunnery& gunnery;
    SpentMass& spent;
    Random& random;
    VehicleEvents& events;
    const CrewChange& change;
    std::function<std::string()> status;   // the vehicle's condition in words
    std::function<double()> extinguished;  // 0 … 1, while somebody fights the fire
  };
  DamageControl(const Parts& parts, const int& combat_id);

  DamageModel damage;

  // What the vehicle has to do about it.
  Signal<> crew_changed;  // who can do what is to be reckoned anew
  Signal<> lost;          // it is destroyed: everything stops; told before the world hears
  Signal<> lighter;       // its mass has changed at once
  // A part has lost that share of its health; what comes of it belongs to the result's events.
  Signal<const HitZone&, double, CombatResult&> part_hurt;

  // ---- Rounds

  std::optional<ShotTrace> trace_round(const Vec3& origin, const Vec3& direction, double step) const;
  // Nothing when it misses. `contact`: what trace_round() found; none: it is traced here.
  std::optional<CombatResult> receive_round(const Round& round, const Vec3& origin, const Vec3& direction,
                                            double speed, const ShotTrace* contact = nullptr,
                                            double carry = 1, int attacker = -1,
                                            std::optional<WeaponKind> weapon = {});

  // ---- Parts and people

  double part_health(const PartKey& key) const override { return parts_.condition.health(key); }
  bool damage_zone_present(const HitZone& zone) const override;
  void damage_part(const HitZone& zone, double loss, Harm source, const Vec3& point, CombatResult& result,
                   double heat = 0) override;
  void shock_crew(const HitZone& zone, double pressure, CombatResult& result) override;
  Random& damage_rng() override { return parts_.random; }
  void injure_crew(int seat, double points);
  std::string crew_condition(int seat) const;
  int effective_crew() const;
  void restore_module(const PartKey& key);  // repaired, as far as a crew can
  void finish(CombatResult& result);

  static constexpr double REPAIR_LIMIT = 0.8;

  // ---- Fire

  struct Fire {
    double elapsed = 0;  // s
    std::string label;
    double strength = 0;    // 1 once it is in full blaze
    bool residual = false;  // left by a detonation: it burns on without fuel
  };
  std::map<int, Fire> fires;  // by module
  void ignite(int module, const std::string& label, CombatResult& result, bool residual = false,
              std::optional<Harm> cause = {});
  double fire_strength(int module) const;
  void quench_fires(int extinguishers_left);
  std::vector<int> burning() const;

  // ---- The end

  bool wrecked = false;
  WreckReason reason{};
  std::string destruction_label() const { return "车辆已击毁 · " + std::string(WRECK_REASONS[reason]); }
  bool catastrophic = false;                                                 // its ammunition went up
  double wreck_time = 0;                                                     // s since then
  Vec3 wreck_point{0.0};                                                     // vehicle space
  void destroy(WreckReason why, const Vec3& point, int thrown_turret = -1);  // a wreck stays one
  void check_first_crew();

  // ---- Once in a fixed step

  void check_crash(double seconds);
  void tick_fires(double seconds);
  void tick_stun(double seconds);
  bool settle(double seconds);  // true once the wreck lies still
  void forget_motion();         // it was placed somewhere

 private:
  void tell_failure(const HitZone& zone, double before, double left, const Vec3& point, CombatResult& result);
  void suffer(const HitZone& zone, double damage, Harm source, CombatResult& result, double heat);
  void drop_panel(const HitZone& zone, CombatResult& result);
  void show_damage(const PartKey& key, const std::optional<Vec3>& point);

  void hurt_ammo(int store, double damage, double heat, Harm source, const std::string& label,
                 CombatResult& result);
  int lose_rounds(int store, int count);
  double payload(int store) const;
  void detonate(int store, const std::string& label, CombatResult& result, Harm cause);

  void throw_turret(const Vec3& point, int host);

  Parts parts_;
  const int& combat_id_;
  double fire_tick_ = 0;
  Vec3 last_velocity_{0.0}, crash_point_{0.0};
  double crash_left_ = 0, crash_energy_ = 0, injury_wait_ = 0;
  double quiet_ = 0;
};

}  // namespace tess
