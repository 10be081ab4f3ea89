/*
 * Runs one job at a time for a standing vehicle: begin() checks the request and queues the tasks,
 * tick() works them off, and stop() clears the job whether it was finished, broken off or
 * cancelled. A repair queues one task for each damaged part, worst first; firefighting is a single
 * task that uses up an extinguisher at its start. Time is kept in seconds of work at a rate of 1,
 * and rate() sets how fast the crew gets through them. Spent extinguishers are remembered by
 * module index and outlast the job.
 */
#include "vehicle/simulation/battle_work.hpp"

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

namespace {

constexpr double BROKEN = 0.05;                         // health of a part whose return is worth a word
constexpr double SMALL_JOB = 0.34;                      // of a part's time, however little it lacks
constexpr double EXTINGUISHING = 4.3, EACH_FIRE = 0.4;  // s; and for each further fire, up to three
constexpr double SLOWEST = 0.62, FASTEST = 1.65;        // pace of the work …
constexpr double HAND = 0.19;                           // … and what each healthy member adds

std::string_view restored_call(Breakable kind) {
  if (kind == ModuleKind::ENGINE) return "engine_restored";
  if (kind == PartKind::TRACK) return "track_restored";
  return kind == PartKind::BREECH || kind == PartKind::BARREL ? "weapon_restored" : "";
}

}  // namespace

// ---- Extinguishers

int BattleWork::next_extinguisher(const Vehicle& vehicle) const {
  // The index is the place in the design's module list, which spent_ and the condition go by, so
  // it has to advance past modules of other kinds too.
  int module = 0;
  for (const Value& entry : vehicle.design().array("modules")) {
    if (module_kind(entry.dict()) == ModuleKind::EXTINGUISHER && !spent_.contains(module) &&
        vehicle.condition.module_efficiency(module) > 0)
      return module;
    ++module;
  }
  return -1;
}

int BattleWork::extinguishers(const Vehicle& vehicle) const {
  int module = 0, count = 0;
  for (const Value& entry : vehicle.design().array("modules")) {
    count += module_kind(entry.dict()) == ModuleKind::EXTINGUISHER && !spent_.contains(module) &&
             vehicle.condition.module_efficiency(module) > 0;
    ++module;
  }
  return count;
}

void BattleWork::spend_extinguisher(Vehicle& vehicle, int module) {
  spent_.insert(module);
  vehicle.model.modules.empty_extinguisher(module);
}

// ---- A job

bool BattleWork::repairable(const Vehicle& vehicle, const HitZone& zone) const {
  // A burning module has to be put out first. REPAIR_LIMIT is also the health restore_module()
  // brings a part up to, so a finished part is not offered again until it is hurt anew.
  const bool burns = zone.key.kind == PartKind::MODULE && vehicle.damage.fires.contains(zone.key.station);
  return part_spec(zone.kind()).repair_seconds > 0 && !burns &&
         vehicle.damage.part_health(zone.key) < DamageControl::REPAIR_LIMIT;
}

bool BattleWork::available(const Vehicle& vehicle) const {
  return std::ranges::any_of(vehicle.damage.damage.zones,
                             [&](const HitZone& zone) { return repairable(vehicle, zone); });
}

std::string BattleWork::begin(Vehicle& vehicle, Mode wanted, std::optional<PartKey> only) {
  if (vehicle.battle_hold) return vehicle.operation_fault();
  if (vehicle.wrecked()) return vehicle.damage.destruction_label();
  if (mode != NONE) return "请先结束当前作业。";
  std::map<int, DamageControl::Fire>& fires = vehicle.damage.fires;
  if (wanted == EXTINGUISH) {
    // Asked before the fires are, so a crew without a working extinguisher hears of that even when
    // nothing burns.
    if (next_extinguisher(vehicle) < 0) {
      vehicle.crew_voice_event.emit({.event = "extinguisher_empty"});
      return "没有可用灭火器，无法灭火。";
    }
    if (fires.empty()) return "当前没有活动火源。";
  }
  if (!vehicle.is_parked()) return "请完全停稳后再进行作业。";

  std::vector<Task> tasks;
  if (wanted == REPAIR) {
    std::set<PartKey> taken;
    for (const HitZone& zone : vehicle.damage.damage.zones) {
      if (only && zone.key != *only) continue;
      // When zones share a key, the first repairable one lends its label and anchor, and the part
      // is timed and repaired once.
      if (!repairable(vehicle, zone) || !taken.insert(zone.key).second) continue;
      const double health = vehicle.damage.part_health(zone.key);
      tasks.push_back(
          {.key = zone.key,
           .label = zone.label,
           .anchor = zone.anchor,
           .duration = part_spec(zone.kind()).repair_seconds * (SMALL_JOB + (1 - SMALL_JOB) * (1 - health)),
           .health = health,
           .kind = zone.kind()});
    }
    if (tasks.empty()) return "当前没有可维修的损坏部件。";
    // Parts of equal health keep the order of their zones.
    std::ranges::stable_sort(tasks, {}, &Task::health);
  } else {
    // The fire that has burned longest gives the place to work at. The search needs at least one
    // fire, which the check above ensures.
    const int site =
        std::ranges::max_element(fires, {}, [](auto& fire) { return fire.second.elapsed; })->first;
    // Spent only after the last refusal, so a request that is turned down costs nothing;
    // cancelling later does not bring it back.
    spend_extinguisher(vehicle, next_extinguisher(vehicle));
    // One fire takes 4.3 s of work, three take 4.3 + 0.4 · 2 = 5.1 s, and four or more 5.5 s.
    tasks.push_back({.key = module_key(site),
                     .label = "压制车内火势",
                     .anchor = vehicle.body.modules()[site],
                     .duration = EXTINGUISHING + EACH_FIRE * std::min(3.0, double(fires.size()) - 1)});
  }
  tasks_.assign(tasks.begin(), tasks.end());
  total = 0;
  for (const Task& task : tasks_) total += task.duration;
  mode = wanted;
  // Driving and aiming orders are dropped and the brake is set, because tick() makes no headway
  // unless the vehicle is parked.
  vehicle.controls = {};
  vehicle.aim_target.reset();
  vehicle.gunnery.aim_motion = {};
  vehicle.braking = true;
  // The first task is in place before the signals go out, so listeners find current and remaining
  // filled in.
  start_next(vehicle);
  const bool repair = mode == REPAIR;
  vehicle.work_changed.emit(repair ? "开始维修。" : "开始灭火，已消耗一具灭火器。");
  vehicle.crew_voice_event.emit({.event = repair ? "repair_start" : "extinguish_start"});
  return "";
}

void BattleWork::start_next(Vehicle& vehicle) {
  current = std::move(tasks_.front());
  tasks_.pop_front();
  remaining = current.duration;
  vehicle.work_stage.emit(mode == REPAIR,
                          current.anchor ? current.anchor->world_position() : vehicle.world_position());
}

void BattleWork::tick(Vehicle& vehicle, double seconds) {
  if (mode == NONE) return;
  // Moving only suspends the job: remaining keeps its value and the work resumes once the vehicle
  // is parked again.
  paused = !vehicle.is_parked();
  if (paused) return;
  // Time left over in this step is dropped, not carried into the next task.
  remaining = std::max(0.0, remaining - seconds * rate(vehicle));
  if (remaining > 0) return;

  if (mode == EXTINGUISH) {
    // The bottle in use was marked as spent in begin(), so this count holds only those still left.
    vehicle.damage.quench_fires(extinguishers(vehicle));
    return stop(vehicle, "灭火完成。", "extinguished");
  }
  // A fire in the module ends the whole job, with the part unrestored and the tasks behind it
  // dropped.
  if (current.key.kind == PartKind::MODULE && vehicle.damage.fires.contains(current.key.station))
    return stop(vehicle, "部件起火，维修中断。", "repair_interrupted");
  vehicle.damage.restore_module(current.key);
  // The health is the one noted at the start, since the part has just been restored; lightly
  // damaged parts come back without a call.
  if (const std::string_view call = restored_call(current.kind); current.health <= BROKEN && !call.empty())
    vehicle.crew_voice_event.emit({.event = call});
  finished += current.duration;
  if (tasks_.empty()) return stop(vehicle, "战斗维修完成。", "repair_done");
  start_next(vehicle);
  vehicle.work_changed.emit("已转入下一部件维修。");
}

std::string BattleWork::toggle(Vehicle& vehicle, Mode wanted) {
  // With another job under way begin() refuses, so changing from repair to firefighting means
  // giving up the repair first.
  if (mode != wanted) return begin(vehicle, wanted);
  if (mode == REPAIR)
    stop(vehicle, "已取消维修。", "repair_interrupted");
  else
    stop(vehicle, "已取消灭火，灭火器已使用。");
  return {};
}

void BattleWork::stop(Vehicle& vehicle, const std::string& message, std::string_view voice) {
  // The state is cleared before the signals, so a listener already sees the vehicle as idle.
  mode = NONE;
  current = {};
  tasks_.clear();
  remaining = finished = total = 0;
  paused = false;
  vehicle.work_changed.emit(message);
  if (!voice.empty()) vehicle.crew_voice_event.emit({.event = voice});
}

double BattleWork::progress() const {
  // With tasks of 6 and 4 s and 2 s left on the second, (6 + 4 − 2) / 10 = 0.8. Without a job
  // total is 0, which must not become the divisor.
  return total > 0 ? (finished + current.duration - remaining) / total : 0;
}

double BattleWork::seconds_left(const Vehicle& vehicle) const {
  return total * (1 - progress()) / rate(vehicle);
}

double BattleWork::rate(const Vehicle& vehicle) const {
  double effort = 0;
  // A member at 50 health adds 0.48 + 0.26 = 0.74 of a healthy one; at 20 or less, nothing.
  for (const auto& [seat, health] : vehicle.condition.crew)
    if (health > 20) effort += 0.48 + 0.52 * health / 100;
  // Four healthy members give 0.62 + 0.19 · 4 = 1.38; six would give 1.76 and are held to 1.65.
  // The lower bound keeps seconds_left() from dividing by zero.
  return clamp(SLOWEST + HAND * effort, SLOWEST, FASTEST);
}

}  // namespace tess
