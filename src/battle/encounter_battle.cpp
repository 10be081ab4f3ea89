// The battle: who stands on the objective, who sees whom, who comes back, and how it ends.

#include <algorithm>
#include <cmath>

#include "audio/game_audio.hpp"
#include "battle/crews/ai_inspector.hpp"
#include "battle/encounter.hpp"
#include "combat/hit_confirmation.hpp"
#include "combat/hud.hpp"
#include "engine/core/text.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/model/prototype.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

constexpr double LOSS_SECONDS = 4, BUILD_AHEAD = 1.1, LAST_CALL = 30;  // s
constexpr double SCAN_SECONDS = 0.3, SCAN_REACH = 365;

std::string_view weapon_word(const std::optional<WeaponKind>& kind) {
  return kind ? weapon_traits(*kind).name : "火力";
}

}  // namespace

Encounter::Member* Encounter::owner_of(int combat_id) {
  const auto found = owners_.find(combat_id);
  return found == owners_.end() ? nullptr : found->second;
}

// ---- The start

void Encounter::countdown(double seconds) {
  start_left_ -= seconds;
  if (start_left_ > 0) return show_count();
  phase_ = Phase::LIVE;
  for (Member& member : plan_->roster)
    if (member.vehicle) activate(member);
  tactics.update(plan_->roster, battlefield(), rules, true);
  announce_start();
  GameAudio::get().ui("choose");
}

void Encounter::show_count() {
  const int count = std::max(1, int(std::ceil(start_left_)));
  if (count == last_count_) return;
  last_count_ = count;
  hud_->banner(Text::format("战斗即将开始    %d", count));
  if (count <= 3) GameAudio::get().ui("click");
}

void Encounter::announce_start() {
  if (hud()) hud()->refresh_soon();
  hud_->banner("战斗开始！");
  tell(BattleUi::aim_text(rules.kind));
  GameAudio::get().crew_voice.report("start");
  start_notice_until_ = 1.6;
  update_hud();
}

// ---- Every step

std::array<std::vector<Encounter::Member*>, 2> Encounter::occupants() {
  std::array<std::vector<Member*>, 2> there;
  if (!has_objective() || !battlefield().objective) return there;
  for (const Handle<Body>& body : battlefield().objective->inside()) {
    const auto* vehicle = dynamic_cast<const Vehicle*>(body.get());
    Member* member = vehicle && !vehicle->wrecked() ? owner_of(vehicle->combat_id) : nullptr;
    if (member) there[member->team].push_back(member);
  }
  return there;
}

void Encounter::tick_battle(double seconds) {
  const Standing before = rules.standing();
  rules.tick(seconds, occupants(), members());
  if (rules.result) return finish_battle();
  call_off(seconds);
  if (player_live()) call_events(before);
  tactics.prune(rules.elapsed);
  tick_deployments();
  tactics.update(plan_->roster, battlefield(), rules);
  if (rules.elapsed >= next_marks_) mark_wrecks();
  tick_pilots(seconds);
  fleet.raise_fallen();
  if (!player_live()) return;
  drive_player(seconds);
  if (rules.elapsed >= next_scan_) spot();
}

// What the radio says about the objective and the clock.
void Encounter::call_events(const Standing& before) {
  CrewVoice& voice = GameAudio::get().crew_voice;
  const Dict radio{{"external", true}};
  const int own = player().team;
  if (has_objective()) {
    if (rules.advancing == own && before.advancing != own && rules.owner != own)
      voice.report("capture_start", radio);
    if (rules.owner == own && before.owner != own)
      voice.report("captured", radio);
    else if (rules.owner != own && before.owner == own)
      voice.report("capture_lost", radio);
    if (rules.draining >= 0 && rules.draining != before.draining)
      voice.report(rules.draining == own ? "behind" : "ahead", radio);
  }
  const double left = rules.duration() - rules.elapsed;
  if (left <= LAST_CALL && rules.duration() - before.elapsed > LAST_CALL) voice.report("ending", radio);
}

// Wrecks roll on for a while, and can be pushed.
void Encounter::mark_wrecks() {
  next_marks_ = rules.elapsed + 1;
  constexpr Vec2 TURRET(2.6, 3);  // m
  std::vector<OpenGround::Wreck> places;
  for (const int id : wrecks_) {
    const Fleet::Item* item = fleet.find(id);
    if (!item || !item->vehicle) continue;
    places.push_back({item->vehicle->world(), item->vehicle->report.external_size});
    for (const TurretFrame& turret : item->vehicle->body.turrets())
      if (turret.thrown) places.push_back({turret.exterior->world(), TURRET});
  }
  for (OpenGround& ground : ground_) ground.place_wrecks(places);
}

// Without a round on the field and a vehicle that could bring some, only the clock can decide: it need not
// take ten minutes for that. Who fights for an objective still can win it.
void Encounter::call_off(double seconds) {
  constexpr double IN_VAIN = 20;  // s
  const auto harmless = [this](const Member& member) {
    if (member.remaining() == 0) return true;
    if (member.remaining() > 1 || !member.vehicle) return false;
    const bool crew = pilots_.contains(member.number);  // it counts no machine guns; people may try
    return crew ? AiFireControl::spent(*member.vehicle)
                : std::ranges::all_of(member.vehicle->gunnery.states,
                                      [](const WeaponState& gun) { return gun.stock.total() == 0; });
  };
  in_vain_ = !has_objective() && std::ranges::all_of(members(), harmless) ? in_vain_ + seconds : 0;
  const double end = rules.duration() - LAST_CALL;
  if (in_vain_ < IN_VAIN || rules.elapsed >= end) return;
  rules.elapsed = end;
  hud_->push_feed(Text::format("全场弹药耗尽 · %.0f 秒后结算", LAST_CALL), UI::ACCENT, end);
}

void Encounter::tick_pilots(double seconds) {
  const TickProfile::Scope scope(TickProfile::AI);
  for (Member& member : roster()) {
    const auto pilot = pilots_.find(member.number);
    if (pilot == pilots_.end()) continue;
    const Tactics::Assignment* order = tactics.assignment(member.number);
    const Vec3 objective = !free_for_all() ? battlefield().objective->world_position()
                           : order         ? order->at
                                           : member.vehicle->world_position();
    pilot->second->tick(seconds, rules.elapsed, opponents_[member.team], objective);
    if (pilot->second->gives_up()) abandon_vehicle(member);
  }
}

void Encounter::drive_player(double seconds) {
  if (autopilot) return;
  hud_->roster_open() ? player_lets_go() : CombatScreen::step(seconds);
}

void Encounter::player_lets_go() {
  Vehicle& vehicle = *player().vehicle;
  vehicle.controls = {};
  vehicle.braking = true;
  vehicle.aim_target.reset();
}

void Encounter::spot(bool tell_losses) {
  next_scan_ = rules.elapsed + SCAN_SECONDS;
  const Member& own = player();
  const bool before = !contacts_.empty();
  contacts_ =
      sensor_.contacts(*own.vehicle, opponents_[own.team], smoke(), rules.elapsed, SCAN_REACH, contacts_);
  CrewVoice& voice = GameAudio::get().crew_voice;
  if (!before && !contacts_.empty())
    voice.report("enemy_seen", {}, [this] { return player_live() && !contacts_.empty(); });
  if (tell_losses && before && contacts_.empty()) voice.report("enemy_lost");
  tactics.share(own.team, contacts_, own.number);
}

// ---- Sorties

void Encounter::queue_sortie(Member& member, int slot, double delay) {
  member.slots[slot].state = Slot::QUEUED;
  member.next_slot = slot;
  member.respawn_at = rules.elapsed + delay;
  build_prototype(*this, member.slots[slot].vehicle->blueprint->context);
}

void Encounter::tick_deployments() {
  bool built = false;
  for (Member& member : plan_->roster) {
    const int slot = member.next_slot;
    if (slot < 0) continue;
    const bool waits = !prepared_.contains({member.number, slot});
    if (waits && !built && rules.elapsed >= member.respawn_at - BUILD_AHEAD) {
      prepare_sortie(member, slot);
      built = true;
    }
    if (rules.elapsed >= member.respawn_at && prepared_.contains({member.number, slot}))
      spawn_member(member, slot, false);  // no room: again in the next step
  }
}

// Fast ones where the objective is at stake, else heavy ones.
int Encounter::ai_reserve(const Member& member) {
  const Temperament& crew = Tactics::PROFILES[std::size_t(member.profile)];
  const bool needed = !free_for_all() && (rules.owner != member.team || rules.draining == member.team);
  int best = -1;
  double most = -INF;
  for (int slot = 0; slot < int(member.slots.size()); ++slot) {
    const EncounterPlan::Sortie& sortie = member.slots[slot];
    if (sortie.state != Slot::AVAILABLE) continue;
    const Report& report = *sortie.vehicle->blueprint->report;
    const double score = report.estimated_kph * (needed ? 0.32 : 0.13) +
                         report.mass * (needed ? 0.00005 : 0.00028) + report.crew * (1.1 - crew.attack) +
                         rng_.real(-2.5, 2.5);
    if (score <= most) continue;
    most = score;
    best = slot;
  }
  return best;
}

// ---- Losses

// Fire and ammunition often finish what a hit has begun: that is the work of whoever hit.
CombatResult Encounter::blamed(const CombatResult& loss, const Vehicle& vehicle, double seconds) const {
  CombatResult result = loss;
  const auto wound = wounds_.find(vehicle.combat_id);
  if (loss.impact || loss.type == CombatResult::Type::COLLISION || wound == wounds_.end() ||
      rules.elapsed - wound->second.time > seconds)
    return result;
  result.impact.emplace();
  result.impact->attacker_id = wound->second.attacker;
  result.impact->weapon_kind = wound->second.weapon_kind;
  return result;
}

// Two crews without ammunition would stand before each other to the end of the battle.
void Encounter::abandon_vehicle(Member& member) {
  Vehicle& vehicle = *member.vehicle;
  const CombatResult loss{
      .type = CombatResult::Type::CREW, .destroyed = true, .wrecked = true, .reason = WreckReason::ABANDONED};
  vehicle.damage.destroy(loss.reason, vehicle.world_position());
  vehicle_event(blamed(loss, vehicle, INF), member, vehicle);
}

void Encounter::vehicle_event(const CombatResult& event, Member& member, Vehicle& vehicle) {
  if (phase_ != Phase::LIVE || !event.destroyed || member.vehicle != &vehicle) return;
  member.slots[member.active_slot].state = Slot::DESTROYED;
  member.active_slot = -1;
  member.vehicle = nullptr;
  ++member.deaths;
  const int id = vehicle.combat_id;
  wrecks_.push_back(id);
  if (Fleet::Item* item = fleet.find(id)) item->named = false;
  pilots_.erase(member.number);
  tactics.forget(member.number);
  contacts_.erase(member.number);
  for (auto& [number, pilot] : pilots_) pilot->lost_vehicle(member.number, id, rules.elapsed);
  tactics.next_order = 0;

  Member* attacker = event.impact ? owner_of(event.impact->attacker_id) : nullptr;
  if (attacker == &member) attacker = nullptr;
  report_loss(event, member, attacker);
  if (member.player) {
    std::string cause(WRECK_REASONS[event.reason]);
    if (attacker) cause += Text::format(" · %s [%s]", attacker->name, weapon_word(event.impact->weapon_kind));
    return player_lost(&vehicle, cause);
  }
  if (!free_for_all() && member.team == player().team && player_live())
    GameAudio::get().crew_voice.report("friendly_lost", {{"external", true}});
  if (member.remote()) return;  // he chooses himself
  if (const int slot = ai_reserve(member); slot >= 0) queue_sortie(member, slot, rng_.real(5, 10));
}

std::string Encounter::loss_line(const CombatResult& event, const Member& member, const Member* attacker) {
  if (!attacker) return Text::format("%s · %s", member.name, WRECK_REASONS[event.reason]);
  const std::string_view weapon =
      attacker->team == member.team ? "误伤" : weapon_word(event.impact->weapon_kind);
  return Text::format("%s [%s] %s", attacker->name, weapon, member.name);
}

void Encounter::report_loss(const CombatResult& event, Member& member, Member* attacker) {
  const int own = player().team;
  const bool kill = attacker && attacker->team != member.team;
  if (kill) ++attacker->kills;
  if (kill && event.type != CombatResult::Type::IMPACT) {  // long after his shot: he still hears of it
    const int by = event.impact->attacker_id;
    if (tracks_hit_confirmation(by)) show_hit_confirmation(HitGrade::DESTROYED, by);
    if (attacker->player && player_live()) GameAudio::get().crew_voice.report("kill");
  }
  const Color tone = kill && attacker->team == own ? UI::FRIEND : member.team == own ? UI::ENEMY : UI::MUTED;
  hud_->push_feed(loss_line(event, member, attacker), tone, rules.elapsed);
}

void Encounter::player_lost(Vehicle* vehicle, const std::string& cause) {
  photo.leave();
  inspection.close();
  loss_until_ = rules.elapsed + LOSS_SECONDS;
  loss_caption_ = cause;
  lookout.leave();
  fleet.driver_id = -1;
  show_driver_display(false);
  if (vehicle) {
    vehicle->model.cutaway.close();
    camera().follow(*vehicle, vehicle->camera_length());
  }
  contacts_.clear();
  reset_gestures();
  hud_->banner("车辆已击毁\n" + cause, true);
}

void Encounter::end_loss() {
  if (phase_ != Phase::LIVE || loss_until_ < 0) return;
  loss_until_ = -1;
  GameAudio::get().crew_voice.bind(nullptr);
  hud_->banner("");
  reset_gestures();
  if (player().remaining() > 0) return hud_->show_choices(player().slots, true, loss_caption_);
  spectating_ = true;
  switch_spectator(0);
}

// ---- Shots

void Encounter::launch(const Shot& shot, Vehicle& source) {
  if (phase_ != Phase::LIVE) return;
  if (Member* member = owner_of(source.combat_id)) {
    ++member->shots;
    if (const auto pilot = pilots_.find(member->number); pilot != pilots_.end())
      pilot->second->note_launch(gunfire.next_shot_id, rules.elapsed);
  }
  CombatScreen::launch(shot, source);
}

void Encounter::impact(const ImpactEvent& event) {
  Member* attacker = phase_ == Phase::LIVE ? owner_of(event.attacker_id) : nullptr;
  const Impact* report = event.result && event.result->impact ? &*event.result->impact : nullptr;
  const bool penetrated = report && report->penetrated;
  if (attacker) {
    const auto pilot = pilots_.find(attacker->number);
    if (pilot != pilots_.end() && pilot->second->tank.combat_id == event.attacker_id)
      pilot->second->note_impact(event.shot.serial, event.vehicle ? event.vehicle->combat_id : -1, penetrated,
                                 rules.elapsed);
    Member* defender = event.vehicle ? owner_of(event.vehicle->combat_id) : nullptr;
    if (defender && report && HitConfirmation::classify(*event.result) >= HitGrade::DAMAGED)
      wounds_[event.vehicle->combat_id] = {event.attacker_id, report->weapon_kind, rules.elapsed};
    if (defender && report && defender->team != attacker->team &&
        (!event.vehicle->wrecked() || event.result->destroyed)) {
      if (!event.vehicle->wrecked()) {
        tactics.report_pressure(defender->team, defender->number, rules.elapsed);
        const auto hit = pilots_.find(defender->number);
        if (hit != pilots_.end()) hit->second->note_pressure(event.direction, rules.elapsed);
      }
      attacker->hits += hits_.insert(event.shot.serial).second;
      if (penetrated) attacker->penetrations += penetrations_.insert(event.shot.serial).second;
    }
  }
  CombatScreen::impact(event);
}

bool Encounter::voice_enemy_target(const Vehicle& vehicle) const {
  const auto owner = owners_.find(vehicle.combat_id);
  return player_live() && owner != owners_.end() && owner->second->team != player().team;
}

// ---- The end

void Encounter::finish_battle() {
  phase_ = Phase::FINISHED;
  if (rules.result && player().team >= 0) {
    const int winner = rules.result->winner;
    GameAudio::get().crew_voice.announce_result(winner < 0                ? "draw"
                                                : winner == player().team ? "win"
                                                                          : "loss");
  }
  pilots_.clear();
  contacts_.clear();
  photo.leave();  // it shows again what it has hidden
  inspection.close();
  hud_->close_roster();
  if (asks_to_leave()) exit_question_->cancel();  // he reads the results first
  const bool waits = !watch_only && hud()->hits().showing_destroyed();
  show_driver_display(false, waits);
  hud_->banner("");
  hud_->spectator("", false);
  reset_gestures();
  prepared_.clear();
  for (Projectile* shell : projectiles().below<Projectile>()) shell->retire();
  for (const Member& member : members()) {
    if (!member.vehicle) continue;
    Vehicle& vehicle = *member.vehicle;
    vehicle.controls = {};
    vehicle.aim_target.reset();
    vehicle.braking = true;
    vehicle.halt_motion();
    vehicle.battle_hold = true;
    vehicle.set_frozen(true);
    vehicle.set_engine(false);
  }
  update_hud();
  if (!waits) return call_later(this, [this] { show_results(); });
  // The word of the last kill is read first, unless it never goes away.
  constexpr double LONGEST = 3;
  hud()->hits().dismissed.connect(this, [this] { call_later(this, [this] { show_results(); }); });
  after(LONGEST, this, [this] { show_results(); });
}

// Who has lost his last vehicle sees what he has done, though the others would fight on.
void Encounter::leave() {
  if (spectating_ && phase_ == Phase::LIVE) return finish_battle();
  deployment_requested.emit();
}

void Encounter::show_results() {
  if (shutting_down || phase_ != Phase::FINISHED || std::exchange(results_shown_, true)) return;
  hud_->show_results(rules, members(), player());
  constexpr double NOTICED = 0.6;  // s
  after(NOTICED, this, [this] { results_noticed_ = true; });
  if (inspector_) inspector_->hide();
}

}  // namespace tess
