/*
 * Decides which smoke tubes of the active group fire, and launches them. An order to fire first
 * has to pass the crew check; then it either launches at once what Smoke::choose picks from the
 * working tubes, or queues the designed sequence, whose later steps tick releases. While that
 * queue holds steps, neither a new choice nor a new order is taken. Both ways end in launch, which
 * empties the tube, books its mass and announces the shot.
 */
#include "vehicle/simulation/smoke_control.hpp"

#include <set>

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

namespace {

using Launcher = Accessories::Launcher;

int group_of(const Launcher& launcher) {
  return int(launcher.part.dict("smoke").whole("group", 1));
}

// Null for an id that isn't mounted; works needs that answer, because a sequence's steps name
// launchers by number.
const Launcher* find(const Vehicle& vehicle, int id) {
  const std::map<int, Launcher>& launchers = vehicle.model.accessories.smoke_launchers;
  const auto found = launchers.find(id);
  return found == launchers.end() ? nullptr : &found->second;
}

}  // namespace

std::vector<int> SmokeControl::groups(const Vehicle& vehicle) const {
  std::set<int> groups;
  for (const auto& [id, launcher] : vehicle.model.accessories.smoke_launchers)
    groups.insert(group_of(launcher));
  return {groups.begin(), groups.end()};
}

std::vector<int> SmokeControl::launchers(const Vehicle& vehicle) const {
  std::vector<int> ids;
  for (const auto& [id, launcher] : vehicle.model.accessories.smoke_launchers)
    if (group_of(launcher) == group) ids.push_back(id);
  // As they were mounted: the first fires first.
  std::ranges::sort(ids, {}, [&](int id) { return find(vehicle, id)->accessory; });
  return ids;
}

// Also breaks off a running sequence. delay_ may keep its old value, since advance sets it anew
// before tick counts it down again.
void SmokeControl::activate(int value) {
  group = value;
  override_mode.reset();
  override_single.reset();
  steps_.clear();
}

// Group numbers are tested first, so they win over a rule of the same value. Mode and single
// launcher are separate choices: setting one leaves the other. With LAUNCHER = 100, rule 103 means
// launcher 3, and is refused if the active group hasn't got it.
bool SmokeControl::choose(const Vehicle& vehicle, int rule) {
  const auto among = [](const std::vector<int>& ids, int id) {
    return std::ranges::find(ids, id) != ids.end();
  };
  if (running()) return false;
  if (among(groups(vehicle), rule))
    activate(rule);
  else if (rule == AS_DESIGNED)
    activate(group);
  else if (rule >= MODE && rule < MODE + int(Smoke::MODES.size()))
    override_mode = Smoke::Mode(rule - MODE);
  else if (rule == LEFT || rule == RIGHT)
    override_single = rule == LEFT ? Smoke::LEFT_ONLY : Smoke::RIGHT_ONLY;
  else if (rule >= LAUNCHER && among(launchers(vehicle), rule - LAUNCHER))
    override_single = rule - LAUNCHER;
  else
    return false;
  return true;
}

Smoke::Mode SmokeControl::mode(const Vehicle& vehicle) const {
  return override_mode.value_or(Smoke::Mode(Smoke::profile(vehicle.design(), group).whole("mode")));
}

int SmokeControl::single(const Vehicle& vehicle) const {
  return override_single.value_or(int(Smoke::profile(vehicle.design(), group).whole("single")));
}

// The tube's range is checked before it serves as an index, for a sequence brings its numbers
// straight from the design. Mount and tube must both have some health left.
bool SmokeControl::works(const Vehicle& vehicle, int id, int tube) const {
  const Launcher* launcher = find(vehicle, id);
  return launcher && group_of(*launcher) == group && tube >= 0 && tube < int(launcher->model.tubes.size()) &&
         launcher->model.tubes[tube].loaded &&
         vehicle.condition.efficiency({PartKind::SMOKE_MOUNT, id}) > 0 &&
         vehicle.condition.efficiency({PartKind::SMOKE_TUBE, id, tube}) > 0;
}

SmokeControl::Readout SmokeControl::readout(const Vehicle& vehicle) const {
  Readout readout;
  for (const int id : launchers(vehicle)) {
    const auto& tubes = find(vehicle, id)->model.tubes;
    for (int tube = 0; tube < int(tubes.size()); ++tube) {
      ++readout.tubes;
      readout.loaded += tubes[tube].loaded;
      readout.usable += works(vehicle, id, tube);
    }
  }
  return readout;
}

std::string SmokeControl::fault(const Vehicle& vehicle) const {
  if (vehicle.operation_locked()) return vehicle.operation_fault();
  const DutyRates& rates = vehicle.condition.rates;
  const double best =
      std::max({rates[int(Duty::COMMANDER)], rates[int(Duty::GUNNER)], rates[int(Duty::RADIO_OPERATOR)]});
  return best <= Condition::UNMANNED ? "烟雾发射岗位无人可用。" : "";
}

std::string SmokeControl::fire(Vehicle& vehicle) {
  if (std::string why = fault(vehicle); !why.empty()) return why;
  if (running()) return "烟幕编排执行中。";
  const Dict profile = Smoke::profile(vehicle.design(), group);
  if (mode(vehicle) == Smoke::Mode::SEQUENCE) {
    for (const Value& entry : profile.array("steps")) {
      Step step{.delay = entry.dict().real("delay")};
      for (const Value& tube : entry.dict().array("tubes"))
        step.tubes.emplace_back(int(tube.array().whole(0)), int(tube.array().whole(1)));
      steps_.push_back(std::move(step));
    }
    if (steps_.empty()) return "当前控制组没有编排步骤。";
    // When no step can fire, advance has emptied the queue, so the next order isn't refused as
    // running.
    return advance(vehicle) ? "" : "编排中没有可发射的已装弹管。";
  }
  std::vector<Smoke::TubeRef> ready;
  for (const int id : launchers(vehicle)) {
    const Launcher& launcher = *find(vehicle, id);
    for (int tube = 0; tube < int(launcher.model.tubes.size()); ++tube)
      if (works(vehicle, id, tube)) ready.push_back({id, tube, launcher.bank});
  }
  // Each group remembers its own bank, beginning with 1. The reference lets ALTERNATE change it
  // below: after bank 1 comes 3 − 1 = 2, after bank 2 comes 1.
  int& next = next_bank_.try_emplace(group, 1).first->second;
  const std::vector<Smoke::TubeRef> chosen =
      Smoke::choose(ready, mode(vehicle), single(vehicle), int(profile.whole("batch")), next);
  if (chosen.empty()) return "所选发射组没有可用的已装弹管。";
  for (const Smoke::TubeRef& tube : chosen) launch(vehicle, tube.id, tube.tube);
  if (mode(vehicle) == Smoke::Mode::ALTERNATE && chosen[0].bank < 3) next = 3 - chosen[0].bank;
  return "";
}

// The next step that can fire anything.
bool SmokeControl::advance(Vehicle& vehicle) {
  // A step whose tubes are all unfit is dropped together with its delay, so the following one
  // fires in the same call.
  while (!steps_.empty()) {
    const Step step = std::move(steps_.front());
    steps_.erase(steps_.begin());
    bool fired = false;
    for (const auto& [id, tube] : step.tubes) {
      if (!works(vehicle, id, tube)) continue;
      launch(vehicle, id, tube);
      fired = true;
    }
    if (!fired) continue;
    delay_ = step.delay;
    return true;
  }
  return false;
}

void SmokeControl::tick(Vehicle& vehicle, double seconds) {
  if (steps_.empty()) return;
  // Losing the crew or the right to operate ends the sequence; the remaining steps are not
  // resumed.
  if (!fault(vehicle).empty()) return steps_.clear();
  // One call fires one step at most. With a delay of 0.5 s and ticks of 0.2 s the next step goes
  // off on the third tick, and its own delay then counts in full from there.
  delay_ -= seconds;
  if (delay_ <= 0) advance(vehicle);
}

void SmokeControl::launch(Vehicle& vehicle, int id, int tube) {
  Launcher& launcher = vehicle.model.accessories.smoke_launchers.at(id);
  SmokeArt::LauncherModel::Tube& barrel = launcher.model.tubes[tube];
  const Transform muzzle = barrel.muzzle->world();
  const Smoke::Launch flight = Smoke::flight(muzzle, vehicle.velocity_at(muzzle.origin));
  barrel.loaded = false;
  if (barrel.round) barrel.round->set_visible(false);
  // SpentMass counts in vehicle space, so the muzzle is brought back from the world.
  vehicle.spent.lose(Smoke::ROUND_MASS, vehicle.world().inverse() * muzzle.origin);
  vehicle.smoke_fired.emit({.point = flight.point,
                            .direction = flight.direction,
                            .velocity = flight.velocity,
                            .launcher = id,
                            .tube = tube,
                            .group = group});
}

}  // namespace tess
