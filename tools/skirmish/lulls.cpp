/*
 * Shows where battles stall. While one runs, watch() prints the state of the battle and of each
 * piloted vehicle whenever nobody has been lost for a while. After a battle, add() takes its
 * longest gap between losses and counts kills and losses by vehicle, and print() sums up all the
 * battles added. Both rely on the losses being in order of time.
 */
#include "lulls.hpp"

#include <algorithm>
#include <cstdio>

#include "battle/crews/level.hpp"
#include "engine/core/text.hpp"

namespace tess {

namespace {

// Each entry brings its own leading comma, so the text can follow the crew count directly and is
// empty for an intact vehicle.
std::string damage(const Vehicle& tank, const TankAI::Status& own) {
  std::string text;
  const auto add = [&](bool so, std::string_view word) {
    if (so) text += Text::format(", %s", word);
  };
  add(!own.mobile, "crippled");
  add(!own.armed, "unarmed");
  add(!own.view, "blind");
  for (const auto& [module, fire] : tank.damage.fires)
    text += Text::format(", %s burns for %.0f s", fire.label, fire.elapsed);
  // own.broken holds the key of the zone to be mended; its label is looked up here.
  for (const HitZone& zone : tank.damage.damage.zones)
    if (zone.key == own.broken) text += Text::format(", %s is to be mended", zone.label);
  return text;
}

std::string guns(const Vehicle& tank) {
  std::string text;
  for (const WeaponState& gun : tank.gunnery.states) {
    if (gun.machine_gun()) continue;
    // An empty fault means that the gun works, and then the space before it is dropped too.
    const std::string fault = tank.gunnery.gun_failure(gun.id);
    text += Text::format(", %d rounds%s%s", gun.stock.total(), fault.empty() ? "" : " ", fault);
  }
  return text;
}

void tell(const LoggedBattle& battle, const TankAI& crew) {
  const Vehicle& tank = crew.tank;
  // A crew that has no status yet is told with the defaults of Status.
  const TankAI::Status own = crew.status.value_or(TankAI::Status());
  const Vec3 at = tank.world_position();
  const Node3D* objective = battle.battlefield().objective.get();
  const std::string enemy = !crew.contact
                                ? "knows of nobody"
                                : Text::format("saw an enemy %.0f m away %.0f s ago", crew.contact->distance,
                                               battle.rules.elapsed - crew.contact->time);
  std::printf(
      "    %d %s in %s, %d left, at %.0f %.0f%s: %s · %s · %s%s; %s; crew of %d%s%s\n", crew.member.team,
      crew.member.name.c_str(), crew.member.slots[crew.member.active_slot].vehicle->entry.name.c_str(),
      crew.member.remaining(), at.x, at.z,
      objective ? Text::format(", %.0f m to A", flat_distance(at, objective->world_position())).c_str() : "",
      crew.behaviour.c_str(), crew.reason.c_str(), crew.fire.reason.c_str(),
      crew.fire.futile ? ", futile" : "", enemy.c_str(), tank.damage.effective_crew(),
      damage(tank, own).c_str(), guns(tank).c_str());
}

}  // namespace

void LullReport::watch(const LoggedBattle& battle) {
  constexpr double LONG = 60, AGAIN = 30;  // s
  const EncounterRules& rules = battle.rules;
  // Without a loss, the lull counts from the start of the battle.
  const double last = battle.losses().empty() ? 0 : battle.losses().back().time;
  // Meant to be called again and again. After a loss at 100 s the first report comes at 160 s, and
  // the next at 190 s if still nobody is lost.
  if (battle.phase() != Encounter::Phase::LIVE || rules.elapsed - last < LONG ||
      rules.elapsed - told_ < AGAIN)
    return;
  told_ = rules.elapsed;
  std::printf("  %.0f s: nobody lost for %.0f s, A belongs to %d (%+.2f), tickets %.0f : %.0f\n",
              rules.elapsed, rules.elapsed - last, rules.owner, rules.influence, rules.tickets[0],
              rules.tickets[1]);
  for (const EncounterPlan::Member& member : battle.members())
    if (const TankAI* crew = battle.pilot(member.number)) tell(battle, *crew);
}

void Liveliness::add(const LoggedBattle& battle) {
  const EncounterRules& rules = battle.rules;
  double before = 0, longest = 0, began = 0;
  // Closes the gap that ends at `time`. Losses at 40, 130 and 150 s in a battle of 200 s give gaps
  // of 40, 90, 20 and 50 s, so the longest is 90 s, from 40 s on. Of equal gaps the first is kept.
  const auto next = [&](double time) {
    if (time - before > longest) {
      longest = time - before;
      began = before;
    }
    before = time;
  };
  for (const Loss& loss : battle.losses()) {
    next(loss.time);
    ++records_[loss.vehicle].losses;
    // A loss that nobody caused counts against the vehicle but gives no kill.
    if (!loss.by.empty()) ++records_[loss.by].kills;
  }
  // The stretch from the last loss to the end is a gap as well; without losses it is the whole
  // battle.
  next(battle.fought());
  lulls_.push_back(longest);
  timeouts_ += rules.elapsed >= rules.duration();
  seconds_ += battle.fought();
  std::printf("  nobody was lost for %.0f s, from %.0f s on\n", longest, began);
}

void Liveliness::print() const {
  // Guards the average and sorted.back(), which need at least one battle.
  if (lulls_.empty()) return;
  std::vector<double> sorted = lulls_;
  std::ranges::sort(sorted);
  // Picks a value by rank, rounding the index down: of ten battles, 0.5 gives index 4 and 0.9
  // index 8, the ninth shortest lull.
  const auto share = [&](double part) { return sorted[std::size_t(part * double(sorted.size() - 1))]; };
  std::printf(
      "%d battles of %.0f s, %d ended by the clock; longest time without a loss: %.0f s in half of them, "
      "%.0f s in nine of ten, %.0f s at worst; %d had more than 120 s\n",
      int(sorted.size()), seconds_ / double(sorted.size()), timeouts_, share(0.5), share(0.9), sorted.back(),
      int(std::ranges::count_if(sorted, [](double lull) { return lull > 120; })));
  // A vehicle never lost is divided by 1, so 3 kills without a loss print as 3.00.
  for (const auto& [vehicle, record] : records_)
    std::printf("%.2f kills a loss: %3d kills, %3d lost  %s\n",
                double(record.kills) / std::max(1, record.losses), record.kills, record.losses,
                vehicle.c_str());
}

}  // namespace tess
