/*
 * Takes the controls and orders of guests and tells them how the battle goes. Controls wait in
 * drivers_ until apply_controls() hands them to the vehicles. sync() sends poses often, conditions
 * and scores more rarely, and of these two only what differs from what told_ and scores_ remember.
 * Single happenings go out at once through tell(); spawned() ties a vehicle's signals to it, and
 * gone() drops what is remembered of that vehicle.
 */
#include "online/battle/battle_host.hpp"

#include "combat/display/readouts.hpp"
#include "combat/hit_confirmation.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "online/battle/replica.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

using namespace BattleMessages;
using Message = OnlineProtocol::Message;
using Phase = Encounter::Phase;

// About 15 rounds of poses a second and fewer than 7 of conditions and scores.
constexpr double POSE_SECONDS = 0.065, STATUS_SECONDS = 0.15;
constexpr double ASSIST_SECONDS = 30;

}  // namespace

BattleHost::BattleHost(OnlineBattle& battle) : battle_(battle) {
  battle_.smoke().smoke_event.connect(&battle_, [this](const SmokeEvent& event) { tell_smoke(event); });
  battle_.battlefield().crushed.connect(&battle_, [this](int car) { tell(Crushed{car}); });
}

void BattleHost::tell(const Event& event, int peer, bool reliable) {
  battle_.session().broadcast_battle(Message::EVENT, to_row(event), reliable, peer);
}

void BattleHost::caption(int peer, const std::string& text) {
  // Only peers above HOST are guests, so lines for the host's own player are not sent.
  if (!text.empty() && peer > PeerTransport::HOST) tell(Caption{text}, peer);
}

// ---- What guests want

void BattleHost::input(int peer, const Value& said) {
  const std::optional<Controls> controls = from_row<Controls>(said);
  // A driver is made only for a peer that has a member; apply_controls() relies on that.
  if (controls && battle_.phase() == Phase::LIVE && battle_.member_of_peer(peer))
    drivers_[peer].hold(*controls, Clock::milliseconds());
}

void BattleHost::apply_controls() {
  for (auto& [peer, driver] : drivers_) {
    // Not checked for null: input() and action() make drivers for members only, and left() erases
    // the driver of whoever goes.
    Vehicle* vehicle = battle_.member_of_peer(peer)->vehicle.get();
    vehicle ? driver.drive(*vehicle, Clock::milliseconds()) : driver.let_go();
  }
}

void BattleHost::action(int peer, const Value& said) {
  const std::optional<Action> order = from_row<Action>(said);
  const Member* member = battle_.member_of_peer(peer);
  if (!order || battle_.phase() != Phase::LIVE || !member || !member->vehicle) return;
  Vehicle& vehicle = *member->vehicle;
  // Kept from before the order, to tell the guest of the link only if obeying has changed it.
  const auto link = vehicle.gunnery.link;
  const VehicleOrders::Answer answer = drivers_[peer].obey(vehicle, *order, Clock::milliseconds());
  caption(peer, answer.text);
  if (!answer.voice.empty()) tell(Spoken{vehicle.combat_id, std::string(answer.voice), {}}, peer);
  if (vehicle.gunnery.link != link) tell(Linked{vehicle.combat_id, int(vehicle.gunnery.link)}, peer);
  // He has already taken that gun: he has to hear of it also when it stays as it was.
  if (order->kind == "weapon") told_[vehicle.combat_id].own.remove("active");
}

void BattleHost::respawn(int peer, const Value& said) {
  Member* member = battle_.member_of_peer(peer);
  if (battle_.phase() != Phase::LIVE || !member || member->vehicle || member->next_slot >= 0) return;
  // A negative number stands for an answer that names no slot, and the next line turns it away.
  const int slot = int(said.whole(-1, 0, std::int64_t(member->slots.size()) - 1));
  if (slot < 0 || member->slots[slot].state != EncounterPlan::Slot::AVAILABLE) return;
  // Queued first, for the message carries the time of return that belongs to this sortie.
  battle_.queue_sortie(*member, slot, battle_.RESPAWN_SECONDS);
  tell(Queued{member->number, slot, member->respawn_at});
}

void BattleHost::left(int peer) {
  Member* member = battle_.member_of_peer(peer);
  if (!member) return;
  if (Vehicle* vehicle = member->vehicle.get()) {
    // Copied, as the vehicle is not to be asked any more once the fleet has removed it.
    const int id = vehicle->combat_id;
    vehicle->damage.destroy(WreckReason::PLAYER_LEFT, vehicle->world_position());
    // In a running battle leaving counts as a loss, with all that follows from it. During the
    // countdown the vehicle simply disappears, and guests are told to remove it.
    if (battle_.phase() == Phase::LIVE) {
      battle_.vehicle_event({.destroyed = true, .wrecked = true, .reason = WreckReason::PLAYER_LEFT}, *member,
                            *vehicle);
    } else if (battle_.phase() == Phase::COUNTDOWN) {
      battle_.forget_vehicle(*vehicle);
      battle_.fleet.remove(id);
      member->vehicle = nullptr;
      gone(id);
    }
  }
  // No slot stays available, so respawn() would refuse any further sortie.
  for (EncounterPlan::Sortie& sortie : member->slots) sortie.state = EncounterPlan::Slot::DESTROYED;
  member->active_slot = member->next_slot = -1;
  member->left = true;
  drivers_.erase(peer);
  battle_.refresh_targets();
}

// ---- How the battle stands

void BattleHost::sync(double seconds) {
  if (battle_.phase() != Phase::COUNTDOWN && battle_.phase() != Phase::LIVE) return;
  pose_left_ -= seconds;
  status_left_ -= seconds;
  if (pose_left_ <= 0) {
    // Set anew instead of added to, so that a long frame is not followed by a burst. At 60 frames
    // a second poses go out with each fourth frame.
    pose_left_ = POSE_SECONDS;
    send_poses();
  }
  if (status_left_ > 0) return;
  status_left_ = STATUS_SECONDS;
  send_conditions();
  send_scores();
}

void BattleHost::send_poses(bool reliable) {
  Poses poses{.clock = {battle_.rules.standing(), std::max(0.0, battle_.start_left_)}};
  // Empties the states but keeps the clock, which goes along with each part. Were 8 the limit, 20
  // vehicles would travel as 8, 8 and 4.
  const auto send = [&] {
    battle_.session().broadcast_battle(Message::POSES, to_row(poses), reliable);
    poses.states.clear();
  };
  for (const Handle<Vehicle>& vehicle : battle_.fleet.vehicles()) {
    if (!vehicle) continue;
    poses.states.push_back({vehicle->combat_id, Replica::pose(*vehicle)});
    if (poses.states.size() == POSES_A_MESSAGE) send();
  }
  // The rest that filled no message. Without any vehicles nothing is sent, not even the clock.
  if (!poses.states.empty()) send();
}

void BattleHost::send_conditions() {
  for (const Handle<Vehicle>& vehicle : battle_.fleet.vehicles())
    if (vehicle) send_condition(*vehicle);
}

void BattleHost::send_condition(const Vehicle& vehicle) {
  constexpr std::size_t FRAME = 64;  // bytes around it
  const int id = vehicle.combat_id;
  const Member* owner = battle_.owner_of(id);
  const int player = owner ? owner->peer : 0;
  const auto send = [&](Replica::Audience audience, Dict& told, int peer) {
    // Only what has changed since the last time is sent, in portions that leave room for the frame
    // within a control packet. It goes reliably, since `told` then counts as known and is not
    // repeated.
    Dict now = Replica::condition(vehicle, audience);
    for (const Dict& part :
         Replica::portions(Replica::changes(now, told), OnlineProtocol::CONTROL_PACKET - FRAME))
      battle_.session().broadcast_battle(Message::CONDITION, to_row(Changed{id, part}), true, peer);
    told = std::move(now);
  };
  // A vehicle not told of before gets an empty record here, so its first condition is sent whole.
  Told& told = told_[id];
  send(Replica::Audience::EVERYBODY, told.common, 0);
  // What only the player may know goes to the owner alone, and has its own record, so that neither
  // audience hides changes from the other.
  if (player > PeerTransport::HOST) send(Replica::Audience::PLAYER, told.own, player);
  send_scars(id);
}

// Scratches may get lost, holes may not.
void BattleHost::send_scars(int vehicle) {
  // Takes the marks out, so that each is sent once.
  const std::vector<Scarred::Scar> scars = std::exchange(scars_[vehicle], {});
  for (std::size_t i = 0; i < scars.size(); i += Scarred::MOST) {
    const auto first = scars.begin() + std::ptrdiff_t(i);
    const auto end = first + std::ptrdiff_t(std::min(Scarred::MOST, scars.size() - i));
    // One hole, or one mark of calibre 20 or more, makes its whole batch reliable, with the
    // scratches in it. Other batches may get lost.
    const bool matters = std::any_of(
        first, end, [](const Scarred::Scar& one) { return one.mark.penetrated || one.mark.caliber >= 20; });
    tell(Scarred{vehicle, {first, end}}, 0, matters);
  }
}

void BattleHost::send_scores() {
  Scores now;
  for (const Member& member : battle_.members()) now.rows.push_back(score_of(member));
  // Unchanged scores are not sent again.
  if (now == scores_) return;
  scores_ = std::move(now);
  battle_.session().broadcast_battle(Message::SCORE, to_row(scores_));
}

// ---- Vehicles come and go

void BattleHost::spawned(const Member& member, int slot, Vehicle& vehicle) {
  // Held as plain numbers, since the callbacks run long after this call.
  const int id = vehicle.combat_id, peer = member.peer;
  // Voices, work and crashes concern only the guest who drives, so they are tied for remote
  // members alone and sent to that peer.
  if (member.remote()) {
    vehicle.crew_voice_event.connect(&battle_, [this, id, peer](const CrewCue& cue) {
      tell(Spoken{id, std::string(cue.event), cue}, peer);
    });
    vehicle.work_changed.connect(&battle_,
                                 [this, peer](std::string_view line) { caption(peer, std::string(line)); });
    vehicle.combat_event.connect(&battle_, [this, peer, &vehicle](const CombatResult& result) {
      const std::string crash = Readouts::crash(vehicle, result);
      if (crash.empty()) return;
      send_condition(vehicle);  // it tells him the same without the cause
      caption(peer, crash);
    });
  }
  // Marks are only gathered here; send_scars() sends them, with the next condition or hit.
  vehicle.armor.marked.connect(&battle_, [this, id](const PathLayer& layer, const ArmorMark& mark) {
    scars_[id].push_back({layer.surface, layer.local_point, layer.local_normal, mark});
  });
  vehicle.ammo_explosion.connect(&battle_, [this, id, &vehicle](const Vec3& point, bool catastrophic) {
    if (vehicle.wrecked()) send_condition(vehicle);  // it tells them what they see
    tell(Exploded{id, point, catastrophic});
  });
  vehicle.mechanical_failure.connect(&battle_, [this, id](Breakable part, const Vec3& point) {
    tell(Failed{id, std::string(word_of(part)), point});
  });
  const Fleet::Item& item = *battle_.fleet.find(id);
  // Has to go out before the first condition. Guests ignore conditions of vehicles they don't
  // have, while told_ would already count them as known and never repeat them.
  battle_.session().broadcast_battle(Message::SPAWN,
                                     to_row(Spawn{member.number, slot, id, item.origin, item.yaw}));
  send_condition(vehicle);
}

void BattleHost::gone(int vehicle) {
  // send_condition() makes such records anew, so the fleet should have let go of the vehicle
  // before, as left() sees to it.
  told_.erase(vehicle);
  scars_.erase(vehicle);
  harmed_.erase(vehicle);
  battle_.session().broadcast_battle(Message::REMOVE, vehicle);
}

// ---- Shots

void BattleHost::fired(const Shot& shot, const Vehicle& source, int serial) {
  // Rounds of rapid guns may get lost, those of other guns may not.
  const bool rapid = shot.round.machine_gun || shot.round.auto_side;
  tell(Fired{source.combat_id, shot.gun, shot.start, shot.velocity, shot.round, serial}, 0, !rapid);
}

void BattleHost::hit(const ImpactEvent& event) {
  const Member* attacker = battle_.owner_of(event.attacker_id);
  const int target = event.vehicle ? event.vehicle->combat_id : -1;
  const Member* victim = battle_.owner_of(target);
  // Kept for assists: the time of the last real damage by each enemy. Hits on a wreck, on one's
  // own team or below DAMAGED don't count.
  if (attacker && victim && event.result && !event.vehicle->wrecked() && attacker->team != victim->team &&
      HitConfirmation::classify(*event.result) >= HitGrade::DAMAGED)
    harmed_[target][attacker->number] = battle_.rules.elapsed;

  Struck struck{.target = target, .event = event};
  // The event only points to its result, so the message gets a copy of its own.
  if (event.result) struck.result = *event.result;
  // They look at the damage when they see the hit.
  if (event.vehicle) event.round.machine_gun ? send_scars(target) : send_condition(*event.vehicle);
  // Machine-gun hits may get lost on the way, but not the one that destroys.
  const bool destroyed = event.result && event.result->destroyed;
  tell(std::move(struck), 0, !event.round.machine_gun || destroyed);
}

void BattleHost::count_assists(const Vehicle& victim, const Member& member, const Member* killer) {
  // Taken out in any case, so no harm outlasts the vehicle even if nobody earns an assist.
  const auto harm = harmed_.extract(victim.combat_id);
  // No assists without a killer or when the killer is of the same team. Otherwise whoever did
  // damage within 30 s before, except the killer, gets one: harm at 100 s counts for a loss at 125
  // s, not for one at 131 s.
  if (harm.empty() || !killer || killer->team == member.team) return;
  for (const auto& [number, when] : harm.mapped())
    if (number != killer->number && battle_.rules.elapsed - when <= ASSIST_SECONDS)
      ++battle_.member(number)->assists;
}

void BattleHost::destroyed(const CombatResult& event, const Member& member, const Vehicle& vehicle) {
  // A loss without an impact has nobody behind it. Whoever destroys himself is still named in the
  // caption, but not as the killer.
  const Member* by = event.impact ? battle_.owner_of(event.impact->attacker_id) : nullptr;
  const Member* killer = by == &member ? nullptr : by;  // nobody is praised for himself
  count_assists(vehicle, member, killer);
  if (const auto driver = drivers_.find(member.peer); driver != drivers_.end()) driver->second.let_go();
  // Sent before the loss, so that guests have the wreck's condition when they hear of it.
  send_condition(vehicle);
  std::string caption(WRECK_REASONS[event.reason]);
  if (by) caption += " · " + by->name;
  tell(Destroyed{member.number, vehicle.combat_id, caption, Encounter::loss_line(event, member, killer)});
  battle_.refresh_targets();
}

void BattleHost::tell_smoke(const SmokeEvent& event) {
  if (event.type == SmokeEvent::Type::LAUNCH)
    tell(SmokeFired{event.point, event.direction});
  else if (!event.cannon)  // a shell's impact opens one everywhere
    tell(SmokeOpened{event.trigger_position, event.vehicle_id, event.cloud_id});
}

void BattleHost::finished() {
  // Reliable, and before the results: guests ignore poses once their battle is finished.
  send_poses(true);  // nobody hears of their motion any more
  send_conditions();
  // Guests take conditions in any phase, so this one still reaches their vehicles after the
  // results.
  call_later(&battle_, [this] { send_conditions(); });  // turrets fly off a moment after the last loss
  const EncounterRules& rules = battle_.rules;
  // The rules must have their result by now, as it is read unchecked.
  Results results{.standing = rules.standing(), .result = *rules.result};
  for (const Member& member : battle_.members()) results.scores.rows.push_back(score_of(member));
  battle_.session().mark_results(to_row(results));
}

}  // namespace tess
