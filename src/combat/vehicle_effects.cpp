/*
 * Turns one vehicle's signals and engine state into visible effects. The constructor hangs a
 * stream on each exhaust port and connects the signals that start fires, smoke and single bursts,
 * while step() feeds the streams from the power plant. Fires and engine smoke are kept by module
 * number, so a signal starts or fades just the effect of its own part. check_engines() works from
 * the vehicle's present state alone, which lets several signals share it.
 */
#include "combat/vehicle_effects.hpp"

#include "effects/effects.hpp"
#include "engine/scene/timer.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"

namespace tess {

namespace {

constexpr double SMOKES_BELOW = 0.48;  // health of an engine

}  // namespace

VehicleEffects::VehicleEffects(Vehicle& vehicle, Node3D& bursts)
    : Node("Vehicle effects"), vehicle_(vehicle), bursts_(bursts) {
  const ExhaustStream::Engine kind =
      vehicle.plant.turbine() ? ExhaustStream::Engine::TURBINE : ExhaustStream::Engine::DIESEL;
  // Each stream is a child of its port and is held by a handle, so update_exhaust() has to skip
  // those that went with their port.
  for (const Handle<Node3D>& port : vehicle.model.accessories.exhaust_ports)
    if (port) exhausts_.push_back(&port->add<ExhaustStream>("Exhaust stream", kind));

  vehicle.fire_changed.connect(this, &VehicleEffects::burn);
  vehicle.combat_event.connect(this, [this](const CombatResult&) { check_engines(); });
  vehicle.work_changed.connect(this, [this](std::string_view) { check_engines(); });
  vehicle.destroyed.connect(this, &VehicleEffects::show_wreck);
  vehicle.work_stage.connect(this, [this](bool repair, const Vec3& at) {
    if (!repair) Effects::spray(bursts_, at + UP * 0.4);
  });
  vehicle.debris_landed.connect(this, [this](const Vec3& at) { Effects::landing(bursts_, at); });
  vehicle.ammo_explosion.connect(this, [this](const Vec3& at, bool catastrophic) {
    Effects::explosion(bursts_, at, vent(vehicle_, at), catastrophic);
  });
}

// Follows the armour straight up from the point and takes the first structural layer that the path
// leaves, plus 0.12. From a height of 1.2 with the roof's outer face at 1.9 that gives 2.02; with
// no such layer within REACH it gives 1.6.
Vec3 VehicleEffects::vent(const Vehicle& vehicle, const Vec3& point) {
  constexpr double REACH = 3.1;
  for (const PathLayer& layer : vehicle.armor.path(point, UP, REACH))
    if (layer.structure && !layer.entering) return layer.point + UP * 0.12;
  return point + UP * 0.4;
}

void VehicleEffects::step(double seconds) {
  if (!exhausts_.empty()) update_exhaust(seconds);
}

// ---- Exhaust

void VehicleEffects::update_exhaust(double seconds) {
  const PowerPlant& plant = vehicle_.plant;
  const bool turbine = plant.turbine(), spooling = plant.phase == EnginePhase::SPOOLING;
  // True for one step only, because last_phase_ is overwritten right after. From OFF through
  // SPOOLING to running it lights once, at SPOOLING; a jump from OFF to running counts as well.
  const bool lights_off = turbine && last_phase_ != plant.phase &&
                          (spooling || (last_phase_ == EnginePhase::OFF && plant.running));
  last_phase_ = plant.phase;

  // It puffs when it pulls away after having stood for a moment.
  const Vec3 pace = vehicle_.linear_velocity();
  const Vec2 wish = vehicle_.controls;
  const bool still = length(Vec2(pace.x, pace.z)) < 0.42 && std::abs(vehicle_.angular_velocity().y) < 0.18;
  // Uses the flag armed by earlier steps. With steps of 0.05 s the fourth idle one brings waiting_
  // to 0.2 and arms it; the first loaded step then puffs and clears it below.
  const bool pulls = still && plant.running && ready_to_launch_ && plant.load > 0.1 &&
                     (!turbine || (wish.y > 0.1 && plant.gear > 0));
  const bool idles = (plant.running && (!turbine || length(wish) <= 0.1)) || spooling;
  if (still && idles && plant.load <= 0.1) {
    waiting_ += seconds;
    ready_to_launch_ = waiting_ >= 0.18;
  } else {
    waiting_ = 0;
    // A turbine whose load rises before it is in a forward gear stays armed, so its puff is late
    // rather than lost.
    if (pulls || !still || !plant.running) ready_to_launch_ = false;
  }

  for (const Handle<ExhaustStream>& stream : exhausts_) {
    if (!stream) continue;
    if (turbine) {
      if (lights_off) stream->turbine_ignite();
      if (pulls) stream->turbine_launch();
      stream->update_turbine(plant.rpm / plant.engine()->redline, plant.load, plant.condition,
                             plant.running || spooling, seconds);
    } else {
      if (plant.just_started || pulls) stream->ignite();
      stream->update_flow(plant.running, plant.load, seconds);
    }
  }
}

// ---- Fire and smoke

void VehicleEffects::burn(int module, bool burning) {
  // A repeated signal changes nothing: a living fire is not doubled, and an empty handle is not
  // faded again.
  auto& fire = fires_[module];
  if (burning && !fire) {
    Node3D& part = *vehicle_.body.modules()[module];
    const Vec3 at = part.world_position();
    fire = &vehicle_.add<FireEffect>(
        "Fire",
        FireEffect::Source{.anchor = &part,
                           .strength = [this, module] { return vehicle_.damage.fire_strength(module); },
                           .vent_offset = vent(vehicle_, at).y - at.y});
  } else if (!burning && fire) {
    fire->fade_out();
    fire = nullptr;
  }
  // A burning engine shows fire instead of smoke, so both outbreak and end of a fire can change
  // the smoke.
  check_engines();
}

void VehicleEffects::check_engines() {
  const std::vector<int> burning = vehicle_.damage.burning();
  for (const auto& [module, weight] : vehicle_.report.engine_weights) {
    const bool smokes = vehicle_.condition.health(module_key(module)) < SMOKES_BELOW &&
                        std::ranges::find(burning, module) == burning.end();
    auto& smoke = engine_smoke_[module];
    if (smokes && !smoke) {
      smoke = &vehicle_.add<FireEffect>(
          "Engine smoke",
          FireEffect::Source{
              .anchor = vehicle_.body.modules()[module], .smoke_only = true, .vent_offset = 0.55});
    } else if (!smokes && smoke) {
      smoke->fade_out();
      smoke = nullptr;
    }
  }
}

void VehicleEffects::show_wreck() {
  constexpr double HAZE_SECONDS = 30;
  const Vec3 point = vehicle_.world() * vehicle_.damage.wreck_point;
  Effects::wreck_dust(bursts_, point);
  if (vehicle_.damage.reason == WreckReason::AMMUNITION || !vehicle_.damage.burning().empty()) return;
  Node3D& marker = vehicle_.add<Node3D>("Wreck haze");
  // vent() works in world coordinates, but the marker's position is relative to the vehicle.
  marker.set_position(vehicle_.world().inverse() * vent(vehicle_, point));
  vehicle_.add<FireEffect>(
      "Haze", FireEffect::Source{.anchor = &marker,
                                 .strength =
                                     [&vehicle = vehicle_] {
                                       // Stays at 0.4 for 8 s, is 0.2 at 17 s and 0 from 26 s on,
                                       // before the marker is freed.
                                       return 0.4 * (1 - smoothstep(8, 26, vehicle.damage.wreck_time));
                                     },
                                 .smoke_only = true,
                                 .vent_offset = 0.1});
  after(HAZE_SECONDS, &marker, [&marker] { marker.free(); });
}

}  // namespace tess
