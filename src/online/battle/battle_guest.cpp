/*
 * Turns what the host tells into changes of this end's copies and into things to be seen. Each
 * message is decoded first and dropped if that fails; events then go to the play() for their kind.
 * Poses are only noted in courses_, and frame() moves the vehicles along them by an estimate of
 * the host's clock. Shots and their hits find each other by serial through flights_ and struck_,
 * whichever is heard of first.
 */
#include "online/battle/battle_guest.hpp"

#include <algorithm>

#include "combat/hud.hpp"
#include "effects/effects.hpp"
#include "engine/scene/timer.hpp"
#include "vehicle/model/prototype.hpp"

namespace tess {

using namespace BattleMessages;
using Phase = Encounter::Phase;
using Slot = EncounterPlan::Slot;

Vehicle* BattleGuest::vehicle(int id) const {
  const Fleet::Item* item = battle_.fleet.find(id);
  return item ? item->vehicle.get() : nullptr;
}

bool BattleGuest::is_driven(int id) const {
  return battle_.driven() && battle_.driven()->combat_id == id;
}

// ---- How the battle stands

void BattleGuest::poses(const Value& said) {
  const std::optional<Poses> told = from_row<Poses>(said);
  if (!told || (battle_.phase() != Phase::COUNTDOWN && battle_.phase() != Phase::LIVE)) return;
  battle_.rules.set_standing(told->clock.standing);
  // The countdown can only get shorter, so a message that comes late doesn't set it back.
  battle_.start_left_ = std::min(battle_.start_left_, told->clock.start_left);
  const double time = told->clock.standing.elapsed;
  set_clock(time);
  // Asking for the vehicle first keeps courses_ from gaining an entry for one that is not here.
  for (const Poses::State& state : told->states)
    if (vehicle(state.vehicle)) courses_[state.vehicle].hear(state.pose, time);
}

// Some messages take longer than others (jitter), which must not be seen in how vehicles move. So the
// quickest tells what time it is at the host; the later another one is, the more it corrects that.
void BattleGuest::set_clock(double host) {
  constexpr double WRONG = 0.5;  // s
  // Both clocks run at the same pace, so their difference should stay the same. A message that was
  // longer on its way shows a smaller one, and `late` is by how much.
  const double ahead = host - now_, late = host_ahead_ - ahead;
  const bool runs = host > 0;  // since the battle began
  // A quicker message is believed at once, and so is one that is half a second or more behind, as
  // the estimate must then be wrong. In between the square of the delay is taken off: with 10.00 s
  // estimated and 9.90 s heard, 0.01 goes and 9.99 s remain. Below one second the square is
  // smaller than the delay, so it can't overshoot.
  host_ahead_ = runs && late > 0 && late < WRONG ? host_ahead_ - late * late : ahead;
}

void BattleGuest::frame(double seconds) {
  constexpr double LAG = 0.085;  // s
  now_ += seconds;
  // Follows from the length of the frame, so that two short frames leave the same remainder as one
  // long one. At 60 frames a second it is about 0.18, after 0.085 s in one go about 0.63.
  const double share = 1 - std::exp(-seconds / LAG);
  for (const auto& [id, course] : courses_) {
    Vehicle* copy = vehicle(id);
    if (!copy) continue;
    Replica::approach(*copy, course.at(now_ + host_ahead_), share, seconds);
    copy->gunnery.move_barrels(seconds);
  }
}

void BattleGuest::condition(const Value& said) {
  const std::optional<Changed> told = from_row<Changed>(said);
  Vehicle* copy = told ? vehicle(told->vehicle) : nullptr;
  if (!copy || !Replica::apply(*copy, told->condition)) return;
  if (is_driven(told->vehicle) && battle_.hud()) battle_.hud()->refresh_soon();
}

void BattleGuest::scores(const Value& said) {
  if (const std::optional<Scores> told = from_row<Scores>(said)) apply(*told);
}

void BattleGuest::apply(const Scores& scores) {
  for (const Score& score : scores.rows) {
    Encounter::Member* member = battle_.member(score.member);
    if (!member) continue;
    // Noted before the score is applied, since only a change of the next slot calls for building.
    const int awaited = member->next_slot;
    BattleMessages::apply(score, *member);
    if (member->next_slot != awaited) build_ahead(*member);
  }
  battle_.refresh_targets();
}

// Whoever comes back soon is built a little a frame, as at the host: else the game would stand still for it.
void BattleGuest::build_ahead(const Encounter::Member& member) {
  // Scores and Queued can both announce the same sortie; the pair of member and slot goes into
  // built_ once, so it is built once. A negative slot means that nothing is awaited, and nothing
  // is noted then.
  if (member.next_slot >= 0 && built_.emplace(member.number, member.next_slot).second)
    build_prototype(battle_, member.slots[member.next_slot].vehicle->blueprint->context);
}

void BattleGuest::result(const Value& said) {
  const std::optional<Results> told = from_row<Results>(said);
  // Only the first result counts. Standing, result and scores are all in place before
  // finish_battle() is called.
  if (!told || battle_.phase() == Phase::FINISHED) return;
  battle_.rules.set_standing(told->standing);
  battle_.rules.result = told->result;
  apply(told->scores);
  battle_.finish_battle();
}

// ---- What happens

void BattleGuest::event(const Value& said) {
  if (const std::optional<Event> event = read_event(said))
    std::visit([this](const auto& news) { play(news); }, *event);
}

void BattleGuest::play(const Live&) {
  battle_.go_live();
}

void BattleGuest::play(const Caption& caption) {
  battle_.tell(caption.text);
}

void BattleGuest::play(const Spoken& word) {
  if (!is_driven(word.vehicle)) return;
  CrewCue cue = word.cue;
  // The word travels beside the cue and is put back into it before the crew speaks.
  cue.event = word.event;
  battle_.driven()->crew_voice_event.emit(cue);
}

void BattleGuest::play(const Linked& link) {
  if (!is_driven(link.vehicle)) return;
  battle_.driven()->gunnery.set_link(link.mode);
  if (battle_.hud()) battle_.hud()->refresh_soon();
}

void BattleGuest::play(const Exploded& blast) {
  if (Vehicle* copy = vehicle(blast.vehicle)) copy->ammo_explosion.emit(blast.point, blast.catastrophic);
}

void BattleGuest::play(const Failed& failure) {
  if (Vehicle* copy = vehicle(failure.vehicle))
    copy->mechanical_failure.emit(part_called(failure.part), failure.point);
}

void BattleGuest::play(const SmokeFired& smoke) {
  Effects::smoke_launch(battle_.smoke(), smoke.point, smoke.direction);
  battle_.smoke().smoke_event.emit({.point = smoke.point, .direction = smoke.direction});  // it is heard
}

void BattleGuest::play(const SmokeOpened& smoke) {
  // The cloud has the host's number but is timed by this end's own smoke clock.
  battle_.smoke().trigger(
      smoke.point, UP,
      {.vehicle_id = smoke.vehicle, .cloud_id = smoke.cloud, .launch_time = battle_.smoke().clock()});
}

void BattleGuest::play(const Crushed& crushed) {
  // The host's number is used as an index here, so both ends must hold the cars in the same order.
  const std::vector<Handle<Crushable>>& cars = battle_.battlefield().crushables;
  if (crushed.car < int(cars.size())) cars[std::size_t(crushed.car)]->flatten();
}

// ---- Sorties

void BattleGuest::play(const Destroyed& loss) {
  if (Fleet::Item* item = battle_.fleet.find(loss.vehicle)) item->named = false;
  Encounter::Member* member = battle_.member(loss.member);
  if (!member) return;
  // The slot is marked before active_slot is cleared, as its number would be lost otherwise.
  if (member->active_slot >= 0) member->slots[member->active_slot].state = Slot::DESTROYED;
  member->active_slot = -1;
  member->vehicle = nullptr;
  const bool mate = member->team == battle_.player().team;
  battle_.match_hud().push_feed(loss.feed, mate ? UI::ENEMY : UI::MUTED, battle_.rules.elapsed);
  // The member has let go of the vehicle by now, but it is looked up in the fleet by its id, so
  // the copy is still found there.
  if (member->player) battle_.lost(*member, vehicle(loss.vehicle), loss.caption);
  battle_.refresh_targets();
}

void BattleGuest::play(const Queued& sortie) {
  Encounter::Member* member = battle_.member(sortie.member);
  if (!member || sortie.slot >= int(member->slots.size())) return;
  member->next_slot = sortie.slot;
  member->slots[sortie.slot].state = Slot::QUEUED;
  member->respawn_at = sortie.at;
  // Needs next_slot, which is why that is set above.
  build_ahead(*member);
  if (member->player) battle_.match_hud().show_combat();
}

// ---- Shots

void BattleGuest::play(const Fired& shot) {
  Vehicle* shooter = vehicle(shot.vehicle);
  if (!shooter) return;
  battle_.gunfire.launch({.start = shot.muzzle,
                          .velocity = shot.velocity,
                          .shooter = shooter,
                          .round = shot.round,
                          .gun = shot.weapon},
                         *shooter, false);
  shooter->gunnery.show_shot(shot.weapon, shot.round.auto_side);
  show_flight(shot);
}

void BattleGuest::show_flight(const Fired& shot) {
  constexpr double SEEN = 380, LIFE = 1.1;  // m, s
  constexpr std::size_t MOST = 400;         // at once; all guns of a battle have fewer in the air
  const bool own = is_driven(shot.vehicle);
  // A hit may be heard of before its shot. A flight begun then would have nobody to end it early.
  const bool ended = std::ranges::find(struck_, shot.serial) != struck_.end();
  if (ended || flights_.size() >= MOST || (shot.round.machine_gun && !shot.round.tracer)) return;
  // Measured from the camera to the muzzle, and not for the player's own shots, which are shown at
  // any distance.
  if (!own && distance(battle_.camera().world_position(), shot.muzzle) > SEEN) return;
  auto made = std::make_unique<Projectile>(shot.round, shot.muzzle, shot.velocity);
  made->presentation_only = true;
  made->visual_pool = &battle_.streaks();
  made->priority_visual = own;
  Projectile& shell = battle_.projectiles().add(std::move(made));
  flights_[shot.serial] = &shell;
  // However the flight ends, its entry goes with it, which also makes room below the limit of 400.
  shell.flight_finished.connect(&battle_, [this, serial = shot.serial] { flights_.erase(serial); });
  // A shell whose hit is never told is taken away after 1.1 s.
  after(LIFE, &shell, [&shell] { shell.retire(); });
}

void BattleGuest::end_flight(int serial) {
  constexpr std::size_t REMEMBERED = 120;
  if (serial < 0) return;
  const auto flight = flights_.find(serial);
  // The entry can be erased through flight_finished when the shell retires, so the iterator is not
  // used after this.
  if (Projectile* shell = flight == flights_.end() ? nullptr : flight->second.get()) shell->retire();
  if (std::ranges::find(struck_, serial) != struck_.end()) return;
  // The oldest serial goes first, so the last 120 are remembered.
  if (struck_.size() == REMEMBERED) struck_.pop_front();
  struck_.push_back(serial);
}

// Its crew speaks of it, its engine smokes.
void BattleGuest::feel(Vehicle& copy, CombatResult result) {
  const std::deque<HitZone>& zones = copy.damage.damage.zones;
  std::vector<PartHit> hits;  // of parts that it has
  // Hits on zones that this copy lacks are dropped, and the kind of the others is taken from the
  // copy's own zone. The result came by value, so the caller's stays whole.
  for (PartHit& hit : result.hits) {
    const auto zone = std::ranges::find(zones, hit.key, &HitZone::key);
    if (zone == zones.end()) continue;
    hit.kind = zone->kind();
    hits.push_back(std::move(hit));
  }
  result.hits = std::move(hits);
  copy.combat_event.emit(result);
}

void BattleGuest::play(const Struck& struck) {
  end_flight(struck.event.shot.serial);
  // The event is copied because its pointers have to be set to this end's vehicle and result. A
  // vehicle that is not here leaves them null, and the impact is still shown. The result lies in
  // the message, which lasts until present() returns.
  ImpactEvent event = struck.event;
  event.vehicle = vehicle(struck.target);
  event.target = event.vehicle;
  if (event.vehicle && struck.result) {
    event.result = &*struck.result;
    feel(*event.vehicle, *struck.result);
  }
  battle_.impacts.present(event);
}

void BattleGuest::play(const Scarred& scarred) {
  constexpr int MOST_HOLES = 5000;  // of a vehicle
  Vehicle* copy = vehicle(scarred.vehicle);
  if (!copy) return;
  ArmorShell& armor = copy->armor;
  for (const auto& [surface, point, normal, mark] : scarred.scars) {
    // An unknown surface ends the whole message, not just that mark.
    if (surface >= int(armor.surfaces().size())) return;
    // Only penetrations are counted, as the count stands behind the `||`: the 4999th hole is still
    // drawn, the 5000th is not, while other marks go on.
    if (!mark.penetrated || ++holes_[scarred.vehicle] < MOST_HOLES)
      armor.mark(armor.layer_at(surface, point, normal), mark);
  }
}

void BattleGuest::play(const Confirmed& hit) {
  battle_.show_hit_confirmation(hit.grade, hit.attacker);
}

}  // namespace tess
