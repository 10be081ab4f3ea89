#include "vehicle/simulation/vehicle.hpp"

#include "engine/scene/tree.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

namespace {

constexpr double STILL = 0.14;  // m/s and rad/s

}  // namespace

std::unique_ptr<Vehicle> Vehicle::prepare(const Blueprint& blueprint, const Vec3& origin) {
  auto vehicle = std::make_unique<Vehicle>(blueprint);
  vehicle->set_position(origin + UP * blueprint.report->spawn);
  return vehicle;
}

Vehicle::Vehicle(const Blueprint& blueprint)
    : RigidBody("TestVehicle"),
      context(blueprint.context),
      report(*blueprint.report),
      body(add(std::make_unique<VehicleBody>(context))),
      armor(body),
      model(VehicleModel::dress(body, armor, this)),
      plant(report, condition) {
  set_mass(report.mass);
  set_center(report.center);
  set_damping(0.045, 1.5);
  set_can_sleep(false);
  set_continuous(true);
  set_layer(Layers::VEHICLE);
  set_mask(Layers::SUPPORT);
  body.add_contacts(*this);
  armor.index();

  condition.setup(report.roster);
  int module = 0;
  for (const Dict& part : design().records("modules")) {
    if (part.is("type", Electrical::MODULE)) electrics.install(module);
    ++module;
  }
  if (!RoadLayout::active(design())) tracks.emplace(design(), report, model.running_sides);
  plant.caught.connect(this, [this] { crew_voice_event.emit("engine_running", {}); });
}

double Vehicle::camera_length() const {
  return std::max(
      {design().dict("hull").real("length"), report.external_size.y, 1.18 * report.external_size.x});
}

// ---- How it is

bool Vehicle::operation_locked() const {
  return battle_hold || wrecked;
}

std::string Vehicle::operation_fault() const {
  if (wrecked) return "车辆已击毁 · " + wreck_reason;
  return battle_hold ? "当前阶段不可操作车辆" : "";
}

bool Vehicle::is_parked() const {
  return length_squared(linear_velocity()) < STILL * STILL &&
         length_squared(angular_velocity()) < STILL * STILL;
}

bool Vehicle::electrical_online() const {
  return !wrecked && (electrics.reserve > 0.0001 || generator_online());
}

bool Vehicle::set_engine(bool enabled, bool ready) {
  return !(enabled && operation_locked()) && plant.set_engine(enabled, ready);
}

void Vehicle::halt_motion() {
  controls = Vec2(0.0);
  aim_target.reset();
  set_linear_velocity(Vec3(0.0));
  set_angular_velocity(Vec3(0.0));
  if (tracks) tracks->halt();
  speed_kph = 0;
  reset_smoothing();
}

void Vehicle::entered() {
  if (!tracks) return;
  // Vehicles and their sides look at the ground in different steps.
  for (const int side : {0, 1}) {
    model.running_sides[side]->delay_path(remainder(combat_id + side, 3) * SceneTree::STEP);
  }
}

// ---- One step

void Vehicle::step(double seconds) {
  const TickProfile::Scope scope(TickProfile::VEHICLE);
  if (battle_hold && !wrecked) return;
  if (electrics.working > 0 && !wrecked) electrics.step(generator_online(), seconds);

  if (frozen()) {
    if (plant.rpm > 0) plant.step(0, 0, {}, seconds);
    return;
  }
  const double speed = -dot(linear_velocity(), world().basis[2]);
  speed_kph = speed * 3.6;
  plant.update_ignition(seconds);
  if (tracks) {
    const DriveOrder order{
        .controls = controls, .ability = 1, .braking = braking, .locked = operation_locked()};
    tracks->step(*this, order, plant, condition, {}, ground_wetness, seconds);
    const TickProfile::Scope visuals(TickProfile::RUNNING_VISUALS);
    model.move_belts(tracks->speed, seconds, tracks->roll);
  }
  update_mass(false);
}

void Vehicle::update_mass(bool at_once) {
  const double fuel = plant.fuel_mass(), next = report.dry_mass + fuel - spent_mass_;
  if (!at_once && std::abs(mass() - next) < 0.05) return;
  set_mass(next);
  set_center((report.dry_center * report.dry_mass - spent_moment_ + plant.fuel_moment()) / next);
}

}  // namespace tess
