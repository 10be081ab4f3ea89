/*
 * Moves fit crew members into the seats of disabled ones whose work nobody else does. A tick runs
 * down the pending jobs, drops those whose member or seat is lost, hands over the finished ones
 * and, when something has changed, plans new jobs by importance of role. `jobs` is keyed by the
 * seat to fill and `departing` by the seat being left, so both must change together. setup() has
 * to come first, because the other steps look seats up by index.
 */
#include "vehicle/crew/crew_change.hpp"

#include <algorithm>

#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr double BASE_SECONDS = 5, LONGEST = 10;
constexpr double SHOWN = 4;      // s that a finished change is reported
constexpr double DISABLED = 20;  // health at which a member can do nothing

struct Rank {
  int priority = 0;  // the smaller, the more important
  std::string_view name;
};
Rank rank(Duty role) {
  switch (role) {
    case Duty::DRIVER:
      return {0, "驾驶员"};
    case Duty::GUNNER:
      return {0, "炮手"};
    case Duty::LOADER:
      return {1, "装填手"};
    case Duty::COMMANDER:
      return {2, "车长"};
    default:
      return {3, "通讯员"};
  }
}
// The first role alone decides, so each seat needs at least one.
Rank rank(const CrewMember& seat) {
  return rank(seat.roles[0]);
}

// A seat without an entry counts as dead.
double health_of(const Staffing::Health& health, int seat) {
  const auto found = health.find(seat);
  return found == health.end() ? 0 : found->second;
}

// The changes of one vehicle at one moment.
struct Watch {
  CrewChange& change;
  const CrewChange::Carrier& vehicle;

  bool attached(const CrewMember& seat) const { return seat.host == 0 || !vehicle.detached(seat.host); }
  bool available(const CrewMember& seat) const {
    return health_of(vehicle.crew_health(), seat.index) > DISABLED && attached(seat);
  }

  // `target` must stay a copy: schedule() passes a value held in the very `departing` entry that
  // is erased first. That erase also has to precede the other, as it reads the source from the
  // job.
  void release(int target) {
    change.departing.erase(change.jobs.at(target).source);
    change.jobs.erase(target);
  }

  // Whether somebody else does the work of a seat's role, for one gun or at all.
  bool staffed(const CrewMember& vacancy, int gun = 0) const {
    return std::ranges::any_of(change.seats, [&](const auto& entry) {
      const CrewMember& seat = entry.second;
      if (seat.index == vacancy.index || seat.roles[0] != vacancy.roles[0]) return false;
      if (gun && !seat.stations.contains(gun)) return false;
      // A seat with a pending job already counts, so a second vacancy of the same role does not
      // draw another member. Someone about to leave no longer counts.
      return change.jobs.contains(seat.index) || (available(seat) && !change.departing.contains(seat.index));
    });
  }

  bool covered(const CrewMember& vacancy) const {
    const bool loads = vacancy.roles[0] == Duty::LOADER;
    if (!loads && vacancy.roles[0] != Duty::GUNNER) return staffed(vacancy);
    bool serves = false;
    // Every gun that needs a hand must have another member of this role; one unserved gun out of
    // two leaves the seat uncovered.
    for (const auto& [gun, station] : vacancy.stations) {
      if (station.operated_by || (loads && vehicle.has_lanes(gun))) continue;
      if (!staffed(vacancy, gun)) return false;
      serves = true;
    }
    // If no gun needed checking, a loader has nothing to do and counts as covered, while a gunner
    // does so only if another gunner is on duty.
    return serves || loads || staffed(vacancy);
  }

  // The member who is missed least, the nearest of equals.
  const CrewMember* donor(const CrewMember& vacancy) const {
    const CrewMember* best = nullptr;
    const auto way = [&](const CrewMember& seat) { return distance(seat.position, vacancy.position); };
    for (const auto& [index, seat] : change.seats) {
      const int priority = rank(seat).priority;
      if (priority <= rank(vacancy).priority || !available(seat) || !change.occupants.contains(index))
        continue;
      if (const auto leaving = change.departing.find(index); leaving != change.departing.end()) {
        // A member on the way can be redirected only to a more important seat: from a loader's to
        // a gunner's, but not to another loader's.
        if (rank(change.seats.at(leaving->second)).priority <= rank(vacancy).priority) continue;
      }
      // The larger number wins, so a gunner's seat takes the commander (2) before the loader (1).
      if (best && priority < rank(*best).priority) continue;
      if (best && priority == rank(*best).priority && way(seat) >= way(*best)) continue;
      best = &seat;
    }
    return best;
  }

  void schedule() {
    std::vector<const CrewMember*> seats;
    for (const auto& [index, seat] : change.seats) seats.push_back(&seat);
    // Important vacancies choose first. A job released below belongs to a less important seat,
    // which comes later in this order and so gets another chance in the same pass.
    std::ranges::stable_sort(seats, {}, [](const CrewMember* seat) { return rank(*seat).priority; });
    for (const CrewMember* seat : seats) {
      if (change.jobs.contains(seat->index) || available(*seat) || !attached(*seat) || covered(*seat))
        continue;
      const CrewMember* source = donor(*seat);
      if (!source) continue;
      if (const auto leaving = change.departing.find(source->index); leaving != change.departing.end())
        release(leaving->second);
      const double wounds = 1 - health_of(vehicle.crew_health(), source->index) / 100;
      // A distance of 2 and a health of 60 give 5 + 1.4 + 0.8 = 7.2 s. A redirected member starts
      // over with a new time.
      const double seconds = BASE_SECONDS + 0.7 * distance(source->position, seat->position) + 2 * wounds;
      change.jobs[seat->index] = {source->index, clamp(seconds, BASE_SECONDS, LONGEST)};
      change.departing[source->index] = seat->index;
    }
  }
};

int seconds_left(const CrewChange::Job& job) {
  // Rounds up, so a running job does not show 0: 0.2 s left reads as 1.
  return int(std::ceil(job.left));
}

}  // namespace

void CrewChange::setup(std::span<const CrewMember> roster) {
  *this = {};
  for (const CrewMember& member : roster) {
    seats[member.index] = member;
    // A person is known by the index of their first seat and keeps that number when moving.
    occupants[member.index] = member.index;
  }
}

void CrewChange::update_health(const Staffing::Health& health) {
  active_health = health;
  // Members on the move count for nothing in this copy, so locks_role() does not take them as
  // still serving the seat they leave.
  for (const auto& [source, target] : departing) active_health[source] = 0;
}

void CrewChange::tick(Carrier& vehicle, double seconds) {
  // Runs down even while the vehicle is locked; the jobs below stand still then.
  completed_left = std::max(0.0, completed_left - seconds);
  if (vehicle.operation_locked()) return;

  Watch watch{*this, vehicle};
  // A copy, since release() erases from `jobs` during the loop.
  const std::map<int, Job> running = jobs;
  for (const auto& [target, started] : running) {
    const int source = started.source;
    if (!watch.available(seats.at(source)) || !watch.attached(seats.at(target))) {
      watch.release(target);
      dirty = true;
      continue;
    }
    double& left = jobs.at(target).left;
    left = std::max(0.0, left - seconds);
    if (left > 0) continue;
    const int person = occupants.at(source);
    occupants.erase(source);
    occupants[target] = person;
    // The job is still recorded during this call and is released only afterwards.
    vehicle.transfer_crew(source, target, person);
    watch.release(target);
    last_completed = Text::format("%s已完成接替", rank(seats.at(target)).name);
    completed_left = SHOWN;
    dirty = true;
  }

  if (!dirty) return;
  dirty = false;
  watch.schedule();
  vehicle.refresh_crew_rates();
}

void CrewChange::stop() {
  jobs.clear();
  departing.clear();
  completed_left = 0;
}

// Takes over a state kept elsewhere without calling the vehicle. Occupants are filled before jobs,
// because a job whose source seat is empty is dropped; entries for unknown seats are skipped.
void CrewChange::follow(const std::map<int, int>& their_occupants, const std::map<int, Job>& their_jobs) {
  stop();
  occupants.clear();
  for (const auto& [seat, person] : their_occupants)
    if (seats.contains(seat) && seats.contains(person)) occupants[seat] = person;
  for (const auto& [target, job] : their_jobs) {
    if (!seats.contains(target) || !occupants.contains(job.source)) continue;
    jobs[target] = {job.source, clamp(job.left, 0, LONGEST)};
    departing[job.source] = target;
  }
}

// Locked means that a replacement is on the way to such a seat and no one in that role is fit
// meanwhile. With a second fit gunner on the same gun, the role stays free. Gun 0 asks about the
// role on any gun.
bool CrewChange::locks_role(Duty role, int gun) const {
  const auto does_it = [&](const CrewMember& seat) {
    return seat.roles[0] == role && (gun == 0 || seat.stations.contains(gun));
  };
  const bool changing =
      std::ranges::any_of(jobs, [&](const auto& job) { return does_it(seats.at(job.first)); });
  return changing && std::ranges::none_of(seats, [&](const auto& entry) {
           return does_it(entry.second) && health_of(active_health, entry.first) > DISABLED;
         });
}

// ---- Texts

std::string CrewChange::seat_status(int seat, const Staffing::Health& health) const {
  const bool occupied = occupants.contains(seat);
  const double left = health_of(health, seat);
  const std::string_view fallen = left <= 0 ? "阵亡" : "失能";
  // A pending replacement takes precedence over the seat's other states; a fit member in place
  // yields an empty text.
  if (const auto job = jobs.find(seat); job != jobs.end()) {
    return Text::format("原乘员%s，%s接替中 %d 秒", occupied ? fallen : "离岗",
                        rank(seats.at(job->second.source)).name, seconds_left(job->second));
  }
  if (departing.contains(seat)) return "换岗中";
  if (!occupied) return "空缺";
  return left <= DISABLED ? std::string(fallen) : "";
}

std::string CrewChange::description(const Staffing::Health& health, bool paused) const {
  std::vector<std::string> lines;
  for (const auto& [target, job] : jobs) {
    const std::string_view state = !occupants.contains(target)      ? "空缺"
                                   : health_of(health, target) <= 0 ? "阵亡"
                                                                    : "失能";
    lines.push_back(Text::format("%s%s · %s接替 · %d 秒", rank(seats.at(target)).name, state,
                                 rank(seats.at(job.source)).name, seconds_left(job)));
  }
  // The pause is worth a line only when a job is waiting.
  if (paused && !lines.empty()) lines.emplace_back("换岗暂停");
  if (completed_left > 0) lines.push_back(last_completed);
  return Text::join(lines, "\n");
}

}  // namespace tess
