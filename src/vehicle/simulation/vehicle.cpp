/*
 * Builds one vehicle and drives it through time. The constructor stacks body, armour, model and
 * the subjects that work on them, ties them together by references and signals, and fits either
 * tracks or road. A step runs through them in fixed order: battle hold and settled wreck leave
 * early, then come damage, crew, weapons and model, and at last the drive. A copy that takes no
 * steps goes through follow_ground() instead, and both ways end in show_running(). Condition,
 * plant and spent are shared between the subjects; refresh_crew_rates() and update_mass() turn
 * them into crew rates, mass and centre.
 */
#include "vehicle/simulation/vehicle.hpp"

#include "engine/scene/tree.hpp"
#include "kernels/mass_report.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/common/seen.hpp"
#include "vehicle/model/hull_soil.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/weapons/fire_control.hpp"

namespace tess {

namespace {

constexpr double STILL = 0.14;                              // m/s and rad/s
constexpr double TRACKS_SETTLE = 1.5, TIRES_SETTLE = 0.58;  // 1/s by which turning dies away
constexpr double WORTH_WEIGHING = 0.05;                     // kg of fuel

// Looks through the modules first and through the dressed model after that, because rangefinders
// and sights are found among its accessories. One hit is enough; a vehicle worked entirely by hand
// gives false.
bool draws_power(const Dict& design, const VehicleModel& model) {
  for (const Value& entry : design.array("modules")) {
    const ModuleKind kind = module_kind(entry.dict());
    if (is_autoloader(kind) || is_stabilizer(kind) || kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT ||
        kind == ModuleKind::ELECTRIC_ELEVATION_UNIT)
      return true;
  }
  const auto laser = [](auto& ranger) { return ranger.second.kind == FireControl::LASER; };
  const auto powered = [](auto& sight) { return Sights::powered(sight.second.kind); };
  return std::ranges::any_of(model.accessories.rangefinders, laser) ||
         std::ranges::any_of(model.accessories.sights, powered);
}

}  // namespace

std::unique_ptr<Vehicle> Vehicle::prepare(const Blueprint& blueprint, const Vec3& origin) {
  auto vehicle = std::make_unique<Vehicle>(blueprint);
  vehicle->set_position(origin + UP * blueprint.report->spawn);
  return vehicle;
}

// Members are built in the order of the header, not of this list. Damage gets a reference to
// crew_change and a lambda that reads work, both built after it, so its constructor may bind them
// but must not use them.
Vehicle::Vehicle(const Blueprint& blueprint)
    : RigidBody("TestVehicle"),
      context(blueprint.context),
      report(*blueprint.report),
      body(add(std::make_unique<VehicleBody>(context))),
      armor(body),
      model(VehicleModel::dress(body, armor, this, report.magazines)),
      plant(report, condition),
      gunnery({*this, *this, model, body, report, condition, plant, spent, damage_rng, *this}),
      damage({*this, body, armor, model, report, condition, electrics, plant, gunnery, spent, damage_rng,
              *this, crew_change, [this] { return combat_status(); },
              [this] { return work.mode == BattleWork::EXTINGUISH ? work.progress() : 0; }},
             combat_id),
      crew_motion({model.crew, report.roster, condition, crew_change, gunnery}),
      optics({*this, model, body, condition, crew_change, gunnery}),
      hatches({*this, model.roof, body, condition}) {
  set_mass(report.mass);
  set_center(report.center);
  set_damping(Kernels::DRAG, TRACKS_SETTLE);
  set_can_sleep(false);
  set_continuous(true);
  set_layer(Layers::VEHICLE);
  set_mask(Layers::SUPPORT);
  body.add_contacts(*this);
  armor.index();

  condition.setup(report.roster);
  // Counts all modules, not just the power modules, so that the number handed over is the place in
  // the design's list. With a power module third in the list, install() gets 2.
  int module = 0;
  for (const Dict& part : records(design(), "modules")) {
    if (module_kind(part) == ModuleKind::POWER_MODULE) electrics.install(module);
    ++module;
  }
  electrics.has_devices = draws_power(design(), model);
  plant.usable = !model.accessories.exhaust_ports.empty();  // its gas has to get out
  // Exactly one of road and tracks is filled here and stays so; the rest of the code tests one and
  // takes the other for granted.
  if (model.road_gear) {
    road.emplace(*model.road_gear, report);
    combat_event.connect(this, [this](const CombatResult& result) {
      for (const PartHit& hit : result.hits) road->show_damage(condition, hit.key);
    });
    // Replaces the damping for tracks set above: on tyres turning dies away more slowly.
    set_damping(Kernels::DRAG, TIRES_SETTLE);
  } else {
    tracks.emplace(design(), report, model.running_sides);
  }
  plant.caught.connect(this, [this] { crew_voice_event.emit({.event = "engine_running"}); });
  crew_change.setup(report.roster);
  // Rates depend on health, so they are worked out anew as soon as a crew member is hurt, not at
  // the next step.
  damage.crew_changed.connect(this, [this] {
    crew_change.dirty = true;
    refresh_crew_rates();
  });
  damage.lost.connect(this, &Vehicle::give_up);
  damage.lighter.connect(this, [this] { update_mass(true); });
  plant.overheated.connect(this, [this](double loss) {
    // Without a zone for the engine there is nothing to hurt, and the overheating passes without a
    // result.
    const HitZone* engine = damage.damage.module_zone(report.engine_index);
    if (!engine) return;
    CombatResult result{.type = CombatResult::Type::OVERHEAT, .point = engine->anchor->world_position()};
    result.events.emplace_back("持续过热损伤发动机");
    damage.damage_part(*engine, loss, Harm::OVERHEATING, result.point, result);
    damage.finish(result);
  });
  // Whoever repairs lets go when it gets worse.
  damage.part_hurt.connect(this, [this](const HitZone& zone, double share, CombatResult& result) {
    if (work.mode != BattleWork::REPAIR) return;
    // True when the part under repair is a module that burns and has just been hurt itself. Then
    // even a small loss ends the repair, while other parts need a share of 0.4: a loss of 0.3
    // elsewhere lets the work go on.
    const bool burns = zone.key == work.current.key && zone.key.kind == PartKind::MODULE &&
                       damage.fires.contains(zone.key.station);
    if (share < 0.4 && !burns) return;
    work.stop(*this, "新增重损，维修中断。", "repair_interrupted");
    result.events.emplace_back("维修中断");
  });
  if (const std::vector<int> groups = smoke.groups(*this); !groups.empty()) smoke.activate(groups.front());
  // Comes after crew_change.setup(), since the rates start from the health that crew_change holds.
  refresh_crew_rates();
  gunnery.fill_lanes();
}

// Takes the largest of three measures, so a short but wide vehicle still fits the picture. Hull
// length 5, size y 6.2 and x 3 give max(5, 6.2, 3.54) = 6.2.
double Vehicle::camera_length() const {
  return std::max(
      {design().dict("hull").real("length"), report.external_size.y, 1.18 * report.external_size.x});
}

// ---- How it is

bool Vehicle::operation_locked() const {
  // Must name the same three causes as operation_fault(), or an order would be refused without a
  // reason, or a reason shown for nothing.
  return battle_hold || wrecked() || work.mode != BattleWork::NONE;
}

std::string Vehicle::operation_fault() const {
  // The order is a ranking: a wreck stays a wreck during a battle hold, and the hold hides
  // whatever work is going on.
  if (wrecked()) return damage.destruction_label();
  if (battle_hold) return "当前阶段不可操作车辆";
  return work.mode == BattleWork::REPAIR       ? "车辆正在维修"
         : work.mode == BattleWork::EXTINGUISH ? "车辆正在灭火"
                                               : "";
}

std::string Vehicle::combat_status() const {
  const std::string found = trouble();
  return found.empty() ? "功能正常" : found;
}

// Goes from the worst to the mildest and returns the first that fits. Work in progress comes
// before the checks, so a vehicle under repair reports the repair and not its broken parts.
std::string Vehicle::trouble() const {
  if (wrecked()) return damage.destruction_label();
  if (work.mode != BattleWork::NONE) return operation_fault();
  const bool mobile = optics.driver_sees() && condition.rates[int(Duty::DRIVER)] > Condition::UNMANNED &&
                      plant.can_start() && plant.transmission_health() > 0 &&
                      (tracks ? tracks->can_drive(condition) : road->can_drive(condition));
  // One weapon that can fire and has ammunition is enough, and the bow gun counts too.
  const bool armed =
      std::ranges::any_of(gunnery.states,
                          [&](const WeaponState& weapon) {
                            return gunnery.gun_failure(weapon.id).empty() && weapon.stock.total() > 0;
                          }) ||
      (gunnery.bow_ammo > 0 && gunnery.bow_fault().empty());
  if (!mobile && !armed) return "战斗失能";
  if (!mobile) return "机动失能";
  // A vehicle without any gun is never armed, but that is no loss of firepower: while it can move,
  // it goes on to the check for lighter damage.
  if (!armed && (!gunnery.states.empty() || gunnery.bow_index >= 0)) return "火力失能";
  const bool hurt = std::ranges::any_of(condition.crew, [](auto& member) { return member.second < 99.5; });
  return hurt || !condition.parts.empty() || !armor.breaches.empty() ? "功能受损" : "";
}

// Both speeds must be small, so a vehicle turning on the spot is not parked. Squares are compared
// to spare the roots: the limit is 0.14 * 0.14 = 0.0196.
bool Vehicle::is_parked() const {
  return length_squared(linear_velocity()) < STILL * STILL &&
         length_squared(angular_velocity()) < STILL * STILL;
}

bool Vehicle::electrical_online() const {
  return !wrecked() && (electrics.reserve > 0.0001 || generator_online());
}

double Vehicle::hatch_opening(int cupola) const {
  return hatches.opening(cupola);
}

bool Vehicle::has_lanes(int gun) const {
  const WeaponState* weapon = gunnery.state(gun);
  return weapon && weapon->automatic();
}

bool Vehicle::detached(int turret) const {
  const TurretFrame* frame = body.turret(turret);
  return frame && frame->thrown;
}

void Vehicle::transfer_crew(int source, int target, int person) {
  // The source seat is left with health 0, which is how an empty seat looks to the rates and to
  // trouble().
  condition.crew[target] = std::exchange(condition.crew[source], 0);
  // Stun belongs to the person, not to the seat: what the former occupant left must go before the
  // newcomer's own is moved over, or a fit person would inherit it.
  condition.stun.erase(target);
  if (const auto stun = condition.stun.find(source); stun != condition.stun.end()) {
    condition.stun[target] = stun->second;
    condition.stun.erase(source);
  }
  if (CrewFigure* left = model.crew.at(source)) left->leave();
  if (model.crew.at(target))
    model.crew.replace(target, int(design().array("modules").dict(std::size_t(person)).whole("appearance")));
  crew_voice_event.emit({.event = "crew_switch", .seat = target});
}

void Vehicle::refresh_crew_rates() {
  crew_change.update_health(condition.crew);
  // A working copy: stunned members count as 0 for the rates, while their real health in
  // condition.crew stays untouched and returns to use when the stun ends.
  Staffing::Health able = crew_change.active_health;
  for (const auto& [seat, left] : condition.stun) able[seat] = 0;
  condition.rates = Staffing::efficiency(report.roster, able);
  // Locks come after the rates are computed, because efficiency() and refresh_crew() write these
  // values afresh and would undo them.
  if (crew_change.locks_role(Duty::DRIVER)) condition.rates[int(Duty::DRIVER)] = 0;
  gunnery.refresh_crew(report.roster, able);
  for (WeaponState& weapon : gunnery.states)
    if (crew_change.locks_role(Duty::GUNNER, weapon.id)) weapon.gunner = 0;
}

void Vehicle::give_up() {
  if (work.mode != BattleWork::NONE) work.stop(*this, damage.destruction_label());
  if (tracks) tracks->speed = {};
  crew_change.stop();
  controls = Vec2(0.0);
  aim_target.reset();
  braking = true;
  plant.gear = 0;
  plant.usable = false;
  plant.set_engine(false);
}

bool Vehicle::set_engine(bool enabled, bool ready) {
  if (!enabled && battle_hold) plant.rpm = 0;  // nothing steps it any more: it would be heard for ever
  // Only switching on can be refused by a lock; switching off always reaches the plant.
  return !(enabled && operation_locked()) && plant.set_engine(enabled, ready);
}

void Vehicle::halt_motion() {
  controls = Vec2(0.0);
  aim_target.reset();
  gunnery.aim_motion = Vec2(0.0);
  set_linear_velocity(Vec3(0.0));
  set_angular_velocity(Vec3(0.0));
  tracks ? tracks->halt() : road->halt();
  damage.forget_motion();
  speed_kph = 0;
  reset_smoothing();
}

void Vehicle::entered() {
  // combat_id must be set by now, as the delays below are made from it. With 3 the left side waits
  // 0 steps and the right side one.
  call_later(this, [this] { damage.check_first_crew(); });
  if (!tracks) return;
  // Vehicles and their sides look at the ground in different steps.
  for (const int side : {0, 1})
    model.running_sides[side]->delay_path(remainder(combat_id + side, 3) * SceneTree::STEP);
}

// ---- One step

void Vehicle::step(double seconds) {
  const TickProfile::Scope scope(TickProfile::VEHICLE);
  if (battle_hold && !wrecked()) return;
  // A wreck that has come to rest only burns and lets its plant run down. One that still moves
  // takes the long way below until settle() allows it to freeze.
  if (wrecked() && frozen()) {
    damage.tick_fires(seconds);
    plant.step(0, 0, damage.burning(), seconds);
    return;
  }
  if (electrics.working > 0 && !wrecked()) electrics.step(generator_online(), seconds);
  damage.check_crash(seconds);
  damage.tick_fires(seconds);
  if (!wrecked()) {
    damage.tick_stun(seconds);
    work.tick(*this, seconds);
    crew_change.tick(*this, seconds);
  }
  smoke.tick(*this, seconds);
  gunnery.operate(seconds);
  model.accessories.sway(seconds);
  model.add_on.panels.swing(linear_velocity(), dot(angular_velocity(), world().basis[1]), seconds);
  crew_motion.step(length(controls), operation_locked(), seconds);

  const std::vector<int> burning = damage.burning();
  // A frozen body is not driven, but an engine that turns, a fire or a leaking cell still changes
  // the fuel, so plant and mass are kept going without any drive.
  if (frozen()) {
    const auto leaks = [](const auto& cell) { return cell.second.leak > 0 && cell.second.liters > 0; };
    if (plant.rpm > 0 || !burning.empty() || std::ranges::any_of(plant.fuel_cells, leaks)) {
      plant.step(0, 0, burning, seconds);
      update_mass(false);
    }
    return;
  }
  if (wrecked() && damage.settle(seconds)) {
    set_frozen(true);
    speed_kph = 0;
    return;
  }
  rescue_.crush(seconds);
  // Forward is the body's negative z axis, hence the sign. Unturned and moving at (0, 0, -10) it
  // does 10 m/s, shown as 36 km/h; in reverse the number is negative.
  const double speed = -dot(linear_velocity(), world().basis[2]);
  speed_kph = speed * 3.6;
  plant.update_ignition(seconds);
  // A driver who sees nothing has ability 0, however healthy. The order is still passed on, so
  // that the drive takes its step with brakes and lock.
  const DriveOrder order{
      .controls = controls,
      .ability = optics.driver_sees() ? condition.rates[int(Duty::DRIVER)] * gunnery.coordination() : 0,
      .braking = braking,
      .locked = operation_locked()};
  if (road)
    road->step(*this, order, plant, condition, burning, ground_wetness, seconds);
  else
    tracks->step(*this, order, plant, condition, burning, ground_wetness, seconds);
  show_running(seconds);
  if (plant.running) {
    // Reads tracks, so it may be called only when there is no road; the choice below sees to that.
    const auto carried = [&](int side) { return tracks->ground.contact[side].load; };
    rescue_.step(order, road ? road->carried : carried(0) + carried(1), seconds);
  }
  update_mass(false);
}

void Vehicle::follow_ground(double seconds) {
  // s between two looks at the ground. Tyres turn only then, tracked wheels glide on.
  constexpr double STANDS = 0.13, MOVES = 0.045, CLOSE = 0.03, EACH_FRAME = 0.012;
  model.solids_wait = true;
  const Seen seen = seen_at(world_position());
  const double seen_well = road ? EACH_FRAME : seen == Seen::CLOSE ? CLOSE : MOVES;
  unfelt_ += seconds;
  // Time is gathered until it reaches the limit. At 60 calls a second, a tracked vehicle seen
  // close looks at every second call (0.033 s), a moving one farther off at every third (0.05 s),
  // a parked one at every eighth (0.133 s).
  if (unfelt_ >= (is_parked() ? STANDS : seen <= Seen::WELL ? seen_well : MOVES)) {
    // Hands over the whole time since the last look, not just this call's, or wheels and prints
    // would lag behind the movement.
    const double since = std::exchange(unfelt_, 0);
    if (road)
      road->follow(*this, condition, ground_wetness, since);
    else
      tracks->follow(*this, condition, ground_wetness, since, seen);
    model.catch_up();
  } else if (tracks) {
    tracks->ground.glide(*this);
  }
  show_running(seconds);
}

// Wheels and belts turn, and the hull gets dirty.
void Vehicle::show_running(double seconds) {
  const TickProfile::Scope scope(TickProfile::RUNNING_VISUALS);
  double dirt = 0, wetness = 0;
  if (road) {
    // Divides inside the loop, so a vehicle with no wheels yields 0 instead of dividing by zero.
    for (const RoadMotion::Wheel& wheel : road->wheels) dirt += wheel.dirt / double(road->wheels.size());
    wetness = road->wetness;
  } else {
    const auto& [left, right] = tracks->ground.contact;
    model.move_belts(tracks->speed, seconds, {left.along, right.along});
    for (const RunningSide* side : model.running_sides) {
      dirt += side->dirt / 2;
      wetness += side->wetness / 2;
    }
  }
  model.first<HullSoil>()->show(dirt, wetness);
}

void Vehicle::update_mass(bool at_once) {
  const double fuel = plant.fuel_mass(), next = report.dry_mass + fuel - spent.mass;
  // Compares with the mass last set, so small amounts add up instead of being lost: at 0.02 kg a
  // step, the third step passes the limit with 0.06.
  if (!at_once && std::abs(mass() - next) < WORTH_WEIGHING) return;
  set_mass(next);
  // The centre is the sum of the moments over the new mass. Dry 30000 kg at height 1, 200 kg spent
  // from 1.5 and 500 kg of fuel at 0.8 give 30100 / 30300, about 0.993.
  set_center((report.dry_center * report.dry_mass - spent.moment + plant.fuel_moment()) / next);
}

}  // namespace tess
