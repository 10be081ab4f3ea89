/*
 * Leads an online match through its phases and carries messages between the session and the
 * battle. phase_ goes from LOAD to SELECT and DEPLOY, back to LOAD with deployed_ set, then to
 * COUNTDOWN and LIVE; the steps check where they stand, so one that comes late or twice changes
 * nothing. The host gathers arrivals and choices, spawns the vehicles and broadcasts each stage,
 * while a guest sends requests and puts up copies under the ids the host gave. What a guest hears
 * before its field stands waits in early_, and hear_early() plays it back in order.
 */
#include "online/battle/online_battle.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

#include "audio/game_audio.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/pack.hpp"
#include "engine/core/text.hpp"
#include "online/battle/awaited_players.hpp"
#include "online/battle/battle_guest.hpp"
#include "online/battle/battle_host.hpp"
#include "online/battle/observer_hud.hpp"
#include "online/room/chat.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

constexpr int HOST = PeerTransport::HOST;
constexpr const char* DEPLOYING = "部署联机载具";
constexpr std::size_t MOST_EARLY = 20'000, MOST_EARLY_BYTES = 16u << 20;  // before the field stands

// The vehicles that a seat brings into this match; none when one is missing or may not fight.
std::vector<EncounterPlan::Sortie> sorties(const Seat& seat, std::size_t count, const Session& session) {
  // All or nothing: an unknown hash, a vehicle with a problem or too few choices gives an empty
  // list. Choices beyond `count` are ignored.
  std::vector<EncounterPlan::Sortie> found;
  for (const VehicleChoice& choice : seat.vehicles) {
    if (found.size() == count) break;
    const Shared<PreparedVehicle> stored = session.vehicles().find(choice.hash);
    if (!stored || !stored->problem.empty()) return {};
    // A copy, because the stored vehicle is shared and the name belongs to this choice. Two seats
    // may bring the same hash under different names.
    auto named = std::make_shared<PreparedVehicle>(*stored);
    named->entry.name = choice.name;
    found.push_back({.vehicle = std::move(named)});
  }
  if (found.size() < count) found.clear();
  return found;
}

}  // namespace

// ---- The plan

EncounterPlanRef OnlineBattle::make_plan(const Dict& manifest, const Session& session) {
  // Gives no plan when the seats can't be read, when a taken seat can't field its vehicles, or
  // when this peer is neither a fighter nor an observer.
  const RoomRules rules = OnlineProtocol::rules(manifest.dict("room"));
  const std::optional<std::vector<Seat>> seats = Room::read_seats(manifest["slots"]);
  if (!seats) return {};
  auto plan = std::make_shared<EncounterPlan>();
  plan->seed = std::uint32_t(manifest.whole("seed"));
  plan->kind = rules.battle;
  plan->networked = true;
  if (const Dict conditions = manifest.dict("environment"); !conditions.empty())
    plan->environment = {WeatherKind(conditions.whole("weather")), TimeOfDay(conditions.whole("moment")),
                         conditions.real("wind")};

  bool fights = false;
  for (int i = 0; i < int(seats->size()); ++i) {
    const Seat& seat = (*seats)[i];
    if (!seat.is_taken()) continue;
    // One vehicle to begin with and one for each respawn: two respawns need three.
    std::vector<EncounterPlan::Sortie> slots = sorties(seat, std::size_t(rules.respawns) + 1, session);
    if (slots.empty()) return {};
    const bool own = seat.is_player() && seat.peer == session.self_id();
    // Taken before the member is added, so it is his index in the roster, which differs from the
    // seat when seats before it are empty. With only seats 1 and 3 taken, the second has number 4
    // but index 1.
    if (own) plan->player_index = int(plan->roster.size());
    fights = fights || own;
    // Seats follow each other by team: with three to a side, seat 4 is team 1, spawn 1. In a
    // free-for-all each seat is a team of its own. Numbers start at 1 and belong to the seat, and
    // computers have peer 0.
    plan->roster.push_back({.number = i + 1,
                            .name = seat.name,
                            .team = plan->kind.free_for_all ? i : i / Room::TEAM_SEATS,
                            .spawn = plan->kind.free_for_all ? 0 : i % Room::TEAM_SEATS,
                            .player = own,
                            .profile = i % Formation::PROFILES,
                            .slots = std::move(slots),
                            .peer = seat.is_player() ? seat.peer : 0,
                            .difficulty = seat.is_computer() ? seat.difficulty : 1});
  }
  // The observers are read only when no seat belongs to this peer.
  if (fights) return plan;
  for (const Value& value : manifest.array("observers")) {
    const Dict observer = value.dict();
    if (observer.whole("peer") == session.self_id())
      plan->observer = Member{.number = -1, .name = observer.text("name"), .team = -1};
  }
  return plan->observer ? plan : nullptr;
}

// ---- Set-up

OnlineBattle::OnlineBattle(const EncounterPlanRef& plan, Session& session)
    : Encounter(plan), session_(session) {}
// Defined here, where BattleHost and BattleGuest are complete types, as their owning pointers need
// for deletion.
OnlineBattle::~OnlineBattle() = default;

void OnlineBattle::entered() {
  Encounter::entered();
  // Exactly one of the two exists. It is made before the signals are connected, since packet()
  // leads to calls through it.
  if (session_.is_host())
    host_ = std::make_unique<BattleHost>(*this);
  else
    guest_ = std::make_unique<BattleGuest>(*this);
  session_.battle_packet.connect(this, &OnlineBattle::packet);
  session_.room_returned.connect(this, &OnlineBattle::called_off);
  session_.session_closed.connect(this, &OnlineBattle::called_off);

  auto chat = std::make_unique<Chat>();
  chat->session = &session_.talk();
  chat->team_available = !watch_only && !free_for_all();
  chat->editing_changed.connect(this, &OnlineBattle::chat_opened);
  chat_ = &add(std::move(chat));
  auto awaited = std::make_unique<AwaitedPlayers>();
  awaited->may_remove = is_host();
  awaited->removal_wanted.connect(&session_, &Session::kick_player);
  awaited_ = &add(std::move(awaited));
  if (watch_only) configure_observer();
}

OnlineBattle::Member* OnlineBattle::member(int number) {
  const auto found = std::ranges::find(roster(), number, &Member::number);
  return found == roster().end() ? nullptr : &*found;
}

OnlineBattle::Member* OnlineBattle::member_of_peer(int peer) {
  const auto found = std::ranges::find(roster(), peer, &Member::peer);
  // Computers share peer 0, so without this test a lookup of 0 would return the first of them.
  return peer <= 0 || found == roster().end() ? nullptr : &*found;
}

// ---- What the others say

void OnlineBattle::packet(Message message, const Value& data, int from) {
  // The host acts on a message at once. A guest does so only when its field stands and nothing
  // older is waiting, since a message that overtook the queue could, for example, remove a vehicle
  // not yet spawned.
  if (shutting_down) return;
  if (is_host()) return message == Message::START ? start() : hear_guest(message, data, from);
  // What was said before the field stands is heard when it does. Old poses help nobody.
  if (field_built_ && early_.empty()) return hear_host(message, data);
  // The limits are tested before the message is added, so the last one let in may go past the byte
  // limit. Poses are dropped also while the queue is being worked off.
  if (message == Message::POSES || early_.size() >= MOST_EARLY || early_bytes_ >= MOST_EARLY_BYTES) return;
  early_.push_back({message, Pack::bytes(data)});
  early_bytes_ += early_.back().data.size();
}

// Works off the queue for a limited time, so that a long one does not freeze a frame. The rest
// stays for the next call, and packet() keeps adding behind it until it is empty.
void OnlineBattle::hear_early() {
  constexpr int LONGEST = 30'000;  // µs a frame
  const std::int64_t end = Clock::microseconds() + LONGEST;
  while (field_built_ && !early_.empty() && !shutting_down && Clock::microseconds() < end) {
    // Taken out of the queue before it is heard, so whatever hear_host() sets off finds the queue
    // and its byte count already right.
    const Early early = std::move(early_.front());
    early_.pop_front();
    early_bytes_ -= early.data.size();
    hear_host(early.message, Pack::value(early.data).value_or(Value()));
  }
}

void OnlineBattle::hear_guest(Message message, const Value& data, int from) {
  switch (message) {
    case Message::FIELD_READY:
      return field_arrived(from);
    case Message::FIRST_SORTIE:
      return record_first_choice(from, data);
    case Message::INPUT:
      return host_->input(from, data);
    case Message::ACTION:
      return host_->action(from, data);
    case Message::RESPAWN:
      return host_->respawn(from, data);
    case Message::LEAVE:
      return host_->left(from);
    default:
      return;
  }
}

void OnlineBattle::hear_host(Message message, const Value& data) {
  switch (message) {
    case Message::SELECT_START:
      return open_first_choice(int(data.whole(0, 0, LONGEST_CHOICE)));
    case Message::DEPLOY_START:
      return begin_deployment();
    case Message::START:
      return start();
    case Message::SPAWN:
      return spawn_replica(data);
    case Message::REMOVE:
      return remove_replica(int(data.whole(-1, 0, std::numeric_limits<int>::max())));
    case Message::POSES:
      // Poses mean something only once the vehicles stand and the countdown runs; in earlier
      // phases they are ignored.
      if (phase_ == Phase::COUNTDOWN || phase_ == Phase::LIVE) guest_->poses(data);
      return;
    case Message::CONDITION:
      return guest_->condition(data);
    case Message::SCORE:
      return guest_->scores(data);
    case Message::EVENT:
      return guest_->event(data);
    case Message::RESULT:
      return guest_->result(data);
    default:
      return;
  }
}

// ---- The field stands

void OnlineBattle::field_ready() {
  field_built_ = true;
  if (observer_) observer_->open_map();
  // The host counts even if he only watches, because the match runs at his side. A guest who only
  // watches sends no word of being ready.
  const bool counts = is_host() || !watch_only;  // the others are not waited for
  waiting_text_ = counts ? "等待所有玩家进入选车…" : WAITING;
  if (is_host()) return field_arrived(session_.self_id());
  if (counts) session_.send_loading(Message::FIELD_READY);
  hear_early();
}

void OnlineBattle::field_arrived(int peer) {
  // deployed_ matters here because the phase returns to LOAD after deployment. Without it a late
  // arrival could open the first choice a second time.
  if (phase_ != Phase::LOAD || deployed_) return;
  session_.no_longer_await(peer);
  // Goes on only with the last one awaited, so the choice starts for all together.
  if (!session_.room().awaited().empty()) return;
  session_.broadcast_loading_stage(Message::SELECT_START, FIRST_CHOICE_SECONDS);
  open_first_choice(FIRST_CHOICE_SECONDS);
}

// Once this player is ready himself. Names not at once: most are as quick as he is.
void OnlineBattle::show_awaited(double seconds) {
  // Until 3 s have passed the list is emptied but the progress bar still counts. waits_ falls back
  // to 0 when the waiting ends, so the second wait, after deployment, has its own 3 s.
  constexpr double PATIENCE = 3;
  const Room& room = session_.room();
  const bool waits = phase_ == Phase::LOAD && field_built_ && room.phase == RoomPhase::LOADING;
  waits_ = waits ? waits_ + seconds : 0;
  std::vector<const Seat*> others;
  if (waits) {
    others = room.awaited();
    // An observing host is awaited but is no fighter, so he is added: six fighters and such a host
    // make 7.
    const int all = room.summary().fighters + room.is_observer(HOST);
    hud_->loading(all - int(others.size()), all, waiting_text_);
  }
  if (waits_ < PATIENCE) others.clear();
  std::erase_if(others, [this](const Seat* one) { return one->peer == session_.self_id(); });
  awaited_->show(others);
}

// ---- The first choice

void OnlineBattle::open_first_choice(int seconds) {
  if (phase_ != Phase::LOAD || deployed_ || seconds <= 0) return;
  phase_ = Phase::SELECT;
  // Each machine keeps its own deadline, counted from when it opened the choice, so no clocks need
  // to agree.
  choice_until_ = Clock::milliseconds() + seconds * 1000;
  if (watch_only) return hud_->loading(1, 1, "参战者正在选择载具");
  hud_->show_choices(player().slots, false, Text::format("剩余 %d 秒 · 未确认时使用首发位载具", seconds));
}

int OnlineBattle::seconds_to_choose() const {
  // Rounded up, so 200 ms still shows as 1 and 0 means that the time is really over. The methods
  // that compare with 0 rely on this.
  return int(std::ceil(std::max(0.0, double(choice_until_ - Clock::milliseconds()) / 1000)));
}

// The same button serves the first choice and later respawns. The first choice can be made once
// and not changed; the host records his own directly, a guest sends it. After that the host acts
// by himself, while a guest only asks and waits for a SPAWN.
void OnlineBattle::confirm_vehicle(int slot) {
  const std::vector<EncounterPlan::Sortie>& slots = player().slots;
  if (slot < 0 || slot >= int(slots.size()) || slots[slot].state != Slot::AVAILABLE) return;
  if (phase_ == Phase::SELECT) {
    if (first_choice_ >= 0 || seconds_to_choose() == 0) return;
    first_choice_ = slot;
    if (is_host())
      record_first_choice(session_.self_id(), slot);
    else
      session_.send_loading(Message::FIRST_SORTIE, slot);
    // Called at once, because the host's own choice may be the last one missing, and then
    // deployment need not wait for the next tick.
    tick_first_choice();
  } else if (is_host()) {
    Encounter::confirm_vehicle(slot);
  } else if (phase_ == Phase::LIVE) {
    session_.send_battle(Message::RESPAWN, slot);
  }
}

void OnlineBattle::record_first_choice(int peer, const Value& choice) {
  Member* member = member_of_peer(peer);
  // The first valid choice of a peer stands: next_slot is 0 or more from then on, and a second
  // message is ignored.
  if (phase_ != Phase::SELECT || !member || member->next_slot >= 0 || seconds_to_choose() == 0) return;
  // A value of another kind counts as −1, and so does not pass for slot 0.
  const int slot =
      choice.kind() == Kind::WHOLE ? int(choice.whole(-1, 0, int(member->slots.size()) - 1)) : -1;
  if (slot >= 0 && member->slots[slot].state == Slot::AVAILABLE) member->next_slot = slot;
}

void OnlineBattle::tick_first_choice() {
  const int left = seconds_to_choose();
  const auto waits = [](const Member& member) { return member.peer > 0 && member.next_slot < 0; };
  // Only the host ends the choice, when the time is up or no human is missing; computers have peer
  // 0 and are not waited for. A guest at 0 goes on showing the wait until DEPLOY_START comes.
  if (is_host() && (left == 0 || std::ranges::none_of(members(), waits))) return begin_deployment();
  hud_->update_choice_wait(left, first_choice_ >= 0);
}

// ---- Deployment

void OnlineBattle::begin_deployment() {
  if (phase_ != Phase::SELECT) return;
  phase_ = Phase::DEPLOY;
  hud_->loading(0, int(members().size()), DEPLOYING);
  // A guest has nothing to line up: its vehicles come one by one as SPAWN messages. The host puts
  // every member in debut_.
  if (!is_host()) return;
  for (Member& member : roster()) debut_.push_back(&member);
  session_.broadcast_loading_stage(Message::DEPLOY_START);
}

bool OnlineBattle::spawn_member(Member& member, int slot, bool setup) {
  // The ids from before are compared with the fleet afterwards, as a spawn may also clear vehicles
  // away. Those that are missing are reported gone before the new one is announced.
  std::vector<int> before;
  for (const Fleet::Item& item : fleet.items()) before.push_back(item.id);
  if (!Encounter::spawn_member(member, slot, setup)) return false;
  for (const int id : before)
    if (!fleet.find(id)) host_->gone(id);
  if (member.remote()) member.vehicle->gunnery.player_controls = true;
  host_->spawned(member, slot, *member.vehicle);
  refresh_targets();
  return true;
}

void OnlineBattle::spawn_replica(const Value& data) {
  const std::optional<BattleMessages::Spawn> spawn = from_row<BattleMessages::Spawn>(data);
  Member* member = spawn ? this->member(spawn->member) : nullptr;
  // The data comes from outside, so each index is checked before use: the member must exist, the
  // slot be one of his, and the id not be in use or negative. Anything else is ignored.
  if (!member || spawn->slot < 0 || spawn->slot >= int(member->slots.size()) || spawn->vehicle < 0 ||
      fleet.find(spawn->vehicle) || int(fleet.items().size()) >= FIELD_LIMIT)
    return;
  // The copy must carry the id the host uses, since later messages such as REMOVE name vehicles by
  // it.
  fleet.next_id = spawn->vehicle;
  Vehicle& copy = put_on_field(*member, spawn->slot, spawn->origin, spawn->yaw);
  copy.listen(STEP, false);
  copy.set_mask(0);
  // A copy put up before the start is held with its engine off until go_live(); one that comes in
  // a running battle may move at once.
  copy.battle_hold = phase_ != Phase::LIVE;
  copy.set_engine(phase_ == Phase::LIVE, true);
  if (member->player) {
    loss_until_ = -1;
    player_takes_over(false);
    if (phase_ == Phase::LIVE) {
      hud_->show_combat();
      GameAudio::get().crew_voice.report("start");
    }
  }
  refresh_targets();
  if (phase_ != Phase::DEPLOY || deployed_) return;
  hud_->loading(int(fleet.items().size()), int(members().size()), DEPLOYING);
  // Rehearses only when there are as many vehicles as members, so the last SPAWN sets it off.
  // Respawns don't get here, as the phase is no longer DEPLOY.
  if (fleet.items().size() == members().size()) rehearse();
}

void OnlineBattle::remove_replica(int id) {
  const Fleet::Item* item = fleet.find(id);
  if (!item) return;
  if (item->vehicle) forget_vehicle(*item->vehicle);
  // The member may already have another vehicle by now. His pointer is cleared only if it still
  // means the one being removed.
  if (Member* member = owner_of(id); member && member->vehicle == item->vehicle) member->vehicle = nullptr;
  fleet.remove(id);
  guest_->forget(id);
  refresh_targets();
}

void OnlineBattle::deployment_complete() {
  // Set together with the return to LOAD: show_awaited() counts those still loading again, while
  // deployed_ keeps the first choice from reopening.
  deployed_ = true;
  phase_ = Phase::LOAD;
  waiting_text_ = watch_only ? "车辆已同步，等待开局…" : "本机载具已就绪，等待其他玩家完成加载…";
  if (is_host() || !watch_only) session_.mark_loaded();
}

void OnlineBattle::deployment_problem(const std::string& why) {
  session_.load_failed(why);
}

// ---- The start

void OnlineBattle::start() {
  // Phases are compared by order, so a repeated START can't set the countdown back once it runs or
  // the battle is live.
  if (phase_ >= Phase::COUNTDOWN) return;
  start_left_ = START_SECONDS;
  begin_countdown();
}

void OnlineBattle::countdown(double seconds) {
  Encounter::countdown(seconds);
  // Looked at after the base has counted, so the guests hear of the start in the same step in
  // which the phase changes.
  if (phase_ == Phase::LIVE)
    session_.broadcast_battle(Message::EVENT, BattleMessages::to_row(BattleMessages::Live()));
}

void OnlineBattle::go_live() {
  // Does its work once: a guest may count down to the start himself and then also get the host's
  // word, and the second call finds the phase already LIVE.
  if (phase_ != Phase::COUNTDOWN) return;
  phase_ = Phase::LIVE;
  for (const Handle<Vehicle>& vehicle : fleet.vehicles()) {
    // Handles may be empty, as a vehicle can be gone while the fleet still lists it.
    if (!vehicle) continue;
    vehicle->battle_hold = false;
    vehicle->set_engine(true, true);  // as at the host, whose word of it comes a moment later
  }
  announce_start();
}

}  // namespace tess
