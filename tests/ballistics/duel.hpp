/*
 * Lets vehicles shoot at each other on an empty floor and writes down what happens as text.
 * ShootingGround steps the scene, turns the shots that vehicles report into projectiles and adds
 * shots and damage to its story with the time. A duel aims and fires through the gunnery of both
 * vehicles, while a single chosen shot goes straight to the damage model with no projectile in
 * flight. Chance comes from generators seeded by the caller, so that a story can be told again.
 */
#pragma once

// Shots without a screen, told as a story: one at a chosen point, or a duel to the end.

#include "ballistics/projectile.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

inline std::string told(const CombatResult& result) {
  // Indexed by the number of the outcome, so the order must be that of the enumeration, and an
  // outcome added there needs a word here.
  static constexpr const char* OUTCOMES[]{"stopped",    "smoke",   "ricochet", "passed through",
                                          "penetrated", "partial", "exposed",  "spall"};
  std::string story;
  if (result.impact) {
    const Impact& impact = *result.impact;
    story += Text::format("    %s, %.0f of %.0f mm left\n", OUTCOMES[int(impact.outcome)], impact.remaining,
                          impact.initial);
    for (const LayerHit& layer : impact.layers)
      story += Text::format("      %s %.0f mm at %.0f°: %.0f mm to pierce, %.0f left\n", layer.label.c_str(),
                            layer.thickness, layer.incidence_deg, layer.step.effective, layer.step.remaining);
  }
  for (const PartHit& hit : result.hits)
    story += Text::format("    %s %.0f → %.0f %% (%s)\n", hit.label.c_str(), hit.before * 100,
                          hit.after * 100, HARMS[hit.source].name);
  for (const std::string& event : result.events) story += "    " + event + "\n";
  if (result.destroyed) story += Text::format("    destroyed: %s\n", WRECK_REASONS[result.reason]);
  return story;
}

// On flat ground, with nothing to be seen.
class ShootingGround {
 public:
  SceneTree tree;
  std::string story;

  // The box is 2 m high with its middle at -1, which puts its upper face at height 0.
  ShootingGround() { tree.add<StaticBody>("Floor").add_shape(Shape::box({2000, 2, 2000}), at({0, -1, 0})); }

  Vehicle& place(const Blueprint& blueprint, const Transform& spot, int seed) {
    Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
    vehicle.set_pose(spot * at(UP * blueprint.report->spawn));
    vehicle.damage_rng = Random(std::uint64_t(seed));
    // Taken before the vehicle joins the list, so the id is also its index there: 0 for the first,
    // 1 for the second.
    vehicle.combat_id = int(vehicles_.size());
    vehicles_.emplace_back(&vehicle);
    const std::string name = blueprint.design.dict("warehouse").text("name");
    // The name is captured by value because the local string ends with this call, while the
    // vehicle goes on reporting. The ground itself is captured by address and must stay where it
    // is.
    vehicle.combat_event.connect([this, name](const CombatResult& result) {
      story += Text::format("%6.1f s  %s is hurt\n", seconds_, name.c_str()) + told(result);
    });
    vehicle.fired.connect([this, name](const Shot& shot) {
      story += Text::format("%6.1f s  %s fires %s\n", seconds_, name.c_str(),
                            std::string(Arms::key(shot.round.kind)).c_str());
      auto& shell = tree.top().add(std::make_unique<Projectile>(shot.round, shot.start, shot.velocity));
      shell.ignore = shot.shooter;
      // A pointer to the list, not a copy: vehicles placed after the shot can be met as well.
      shell.vehicles = &vehicles_;
    });
    return vehicle;
  }
  void run(double seconds) {
    // A part of a step counts as a whole one. The story's clock moves after the frame, so what
    // happens in a frame carries the time at which it began.
    for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i, seconds_ += SceneTree::STEP)
      tree.frame(SceneTree::STEP);
  }

 private:
  std::vector<Handle<Vehicle>> vehicles_;
  double seconds_ = 0;
};

// What pierces most of all that it has.
inline void choose_round(Gunnery& gunnery) {
  const WeaponState* weapon = gunnery.current_weapon();
  if (!weapon) return;
  RoundKind best = weapon->kind;
  // A kind that has run out counts as -1 and loses to whatever is in stock. Only a strictly better
  // kind replaces the present one, so equals change nothing, and with no rounds at all the choice
  // stays as it is.
  const auto pierces = [&](RoundKind kind) {
    return weapon->stock.count(kind) > 0 ? Arms::round_profile(*weapon->stats, kind).pen : -1;
  };
  for (const RoundKind kind : Arms::ammo_types(weapon->gun))
    if (pierces(kind) > pierces(best)) best = kind;
  gunnery.select_ammo(best);
}

// They face each other over 150 m and fire as fast as they can load. Who can't fire any more
// repairs what he can.
inline std::string duel(const Blueprint& first, const Blueprint& second, int seed, double limit = 400) {
  constexpr double PATIENCE = 25;  // s
  ShootingGround ground;
  Vehicle& near = ground.place(first, at({0, 0, 75}), seed);
  Vehicle& far = ground.place(second, pose_at({0, 0, -75}, {0, 180, 0}), seed + 1);
  // The vehicles take seed and seed + 1; a third number keeps the choice of aiming points apart
  // from their damage rolls.
  Random choice(std::uint64_t(seed) + 2);
  ground.run(2);
  for (Vehicle* vehicle : {&near, &far}) {
    vehicle->set_engine(true, true);
    choose_round(vehicle->gunnery);
  }
  Vec3 spots[2]{Vec3(0.0), Vec3(0.0)};  // that they aim at, on the other
  double waits[2]{};                    // s since their last shot
  for (double time = 0; time < limit && !near.wrecked() && !far.wrecked(); time += 0.1) {
    for (const int turn : {0, 1}) {
      Vehicle &shooter = turn ? far : near, &target = turn ? near : far;
      waits[turn] += 0.1;
      // Whoever hasn't fired for 25 s starts to work, on a fire before anything else. If the work
      // can't begin, the wait is not reset and he tries again 0.1 s later.
      if (waits[turn] > PATIENCE && shooter.work.mode == BattleWork::NONE &&
          shooter.work.available(shooter)) {
        const auto work = shooter.damage.burning().empty() ? BattleWork::REPAIR : BattleWork::EXTINGUISH;
        if (shooter.work.begin(shooter, work).empty()) waits[turn] = 0;
      }
      const WeaponState* weapon = shooter.gunnery.current_weapon();
      if (weapon && weapon->stock.count(weapon->kind) == 0) choose_round(shooter.gunnery);
      const auto next = shooter.gunnery.sight_round(shooter.gunnery.active_gun);
      if (!next) continue;
      const Vec3 way = target.world() * spots[turn] - next->origin;
      const auto aim = Projectile::aim_solution(way, next->round);
      if (!aim) continue;
      const Vec3 heading = normalized(aim->velocity);
      // The sight is laid along the launch direction, not at the target itself, so that the drop
      // of the round over the distance is allowed for.
      shooter.aim_target = next->origin + heading * length(way);
      // The gun must point within 0.004 rad of the wanted direction, about 0.6 m at 150 m. fire()
      // stands last because it acts: it must not be called before the gun is laid. If it refuses,
      // the aiming point is kept.
      if (dot(normalized(next->velocity), heading) < std::cos(0.004) || !shooter.gunnery.fire()) continue;
      waits[turn] = 0;
      spots[turn] = {choice.real(-1, 1), choice.real(-0.3, 1.2), choice.real(-2, 2)};
    }
    ground.run(0.1);
  }
  if (!near.wrecked() && !far.wrecked()) ground.story += "Neither can end it.\n";
  return ground.story;
}

// One round from 30 m in front, on the right (90°), behind … at a point of the vehicle, in its
// own space.
inline std::string shot_at(const Blueprint& blueprint, const Round& round, const Vec3& point, double bearing,
                           int seed) {
  ShootingGround ground;
  Vehicle& vehicle = ground.place(blueprint, at(Vec3(0.0)), seed);
  ground.run(1);
  // At 0 the round flies against the vehicle's forward direction and so meets its front. At 90
  // that direction is turned by -90° about the vertical, and the round comes from the right.
  const Vec3 way = vehicle.world().direction(rotation(UP, radians(-bearing)) * -FORWARD);
  const Vec3 aim = vehicle.world() * point;
  const auto result = vehicle.damage.receive_round(round, aim - way * 30.0, way, round.speed);
  ground.run(5);  // fires and what else comes of it
  return result ? ground.story : "missed\n";
}

}  // namespace tess
