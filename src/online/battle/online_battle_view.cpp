// The running battle as its players see it: who drives here, what is said, who only watches,
// and the way out.

#include "audio/game_audio.hpp"
#include "combat/hud.hpp"
#include "online/battle/battle_guest.hpp"
#include "online/battle/battle_host.hpp"
#include "online/battle/observer_hud.hpp"
#include "online/battle/online_battle.hpp"
#include "online/room/chat.hpp"
#include "online/room/session.hpp"

namespace tess {

using BattleMessages::Controls;

// ---- Every step and frame

void OnlineBattle::step(double seconds) {
  if (shutting_down) return;
  if (phase_ == Phase::SELECT) return tick_first_choice();
  if (is_host()) {
    // The guests' held controls go in before Encounter::step() and the sync comes after it, so
    // that it finds the state which this step has produced.
    if (phase_ == Phase::LIVE) host_->apply_controls();
    Encounter::step(seconds);
    if (phase_ == Phase::COUNTDOWN || phase_ == Phase::LIVE) host_->sync(seconds);
    return;
  }
  // A guest does not run Encounter::step(). He counts down for show and stops at 0; the battle
  // itself begins when the host's word leads to go_live().
  if (phase_ == Phase::COUNTDOWN) {
    start_left_ = std::max(0.0, start_left_ - seconds);
    show_count();
  }
  if (player_live()) sample_controls(seconds);
}

void OnlineBattle::frame(double seconds) {
  hear_early();
  if (guest_) guest_->frame(seconds);
  Encounter::frame(seconds);
  show_awaited(seconds);
  const bool running = phase_ == Phase::COUNTDOWN || phase_ == Phase::LIVE;
  hud_->interrupt(running && session_.is_host_silent() ? WAITING : "");
  chat_->set_available(phase_ == Phase::LIVE && !(observer_ && observer_->recording()));
  if (observer_ && running) observer_->tick_camera(seconds, observer_blocked());
}

// ---- Driving. The host's own vehicle stands still while he types.

void OnlineBattle::tick_battle(double seconds) {
  // drive_player() is skipped while he types, which takes no new input but releases nothing
  // either, so what he held has to be let go here first.
  if (chat_->is_typing() && player_live()) player_lets_go();
  Encounter::tick_battle(seconds);
}

void OnlineBattle::drive_player(double seconds) {
  if (!chat_->is_typing()) Encounter::drive_player(seconds);
}

// A guest's hands. His vehicle is driven by them on the host.
void OnlineBattle::sample_controls(double seconds) {
  // Seconds between two messages. The remainder is not carried over, so the true gap is a whole
  // number of steps: at 60 a second three steps, 50 ms. RemoteDriver stops a vehicle after 400 ms
  // without news, so several messages in a row may be lost.
  constexpr double PERIOD = 0.045;
  // Idle controls go out when he types or has the roster open. Sending nothing would let the
  // vehicle on the host go on with the last ones until they expire.
  controls_ = {};
  if (!chat_->is_typing() && !hud_->roster_open()) {
    // Otherwise an aim point of an earlier step would be sent again when this one sets none.
    player().vehicle->aim_target.reset();
    Encounter::drive_player(seconds);  // this ends in hold_triggers()
  }
  input_left_ -= seconds;
  if (input_left_ <= 0) {
    input_left_ = PERIOD;
    send_controls(controls_);
  }
  tactics.prune(rules.elapsed);
  if (rules.elapsed >= next_scan_) spot(false);
}

void OnlineBattle::hold_triggers(const Triggers& held) {
  if (is_host()) return Encounter::hold_triggers(held);
  using namespace OnlineProtocol;
  // Encounter::drive_player() has left steering, braking and aim in the copy, and they are read
  // back from it here. The triggers become bits and fire no gun: with fire and machine gun held
  // they are FIRE | MG, which RemoteDriver::drive() takes apart again.
  const Vehicle& copy = *player().vehicle;
  controls_ = {.steering = copy.controls,
               .aim = copy.aim_target,
               .braking = copy.braking,
               .triggers = FIRE * held.fire | MG * held.machine_gun | SALVO * held.salvo};
}

void OnlineBattle::send_controls(const Controls& controls) {
  // Each message holds the complete controls and not a change, so the next one makes good a lost
  // one.
  session_.send_battle(Message::INPUT, to_row(controls), false);
}

void OnlineBattle::obey(std::string_view word, const Value& value) {
  chat_->hide_chat();
  if (is_host()) return Encounter::obey(word, value);
  if (player_live())
    session_.send_battle(Message::ACTION, to_row(BattleMessages::Action{std::string(word), value}));
}

// ---- Shots. They are all decided on the host.

void OnlineBattle::launch(const Shot& shot, Vehicle& source) {
  if (!is_host() || phase_ != Phase::LIVE) return;
  // Read before Encounter::launch(), which may use the number up; afterwards it could already be
  // the next shot's.
  const int serial = gunfire.next_shot_id;
  Encounter::launch(shot, source);
  host_->fired(shot, source, serial);
}

void OnlineBattle::impact(const ImpactEvent& event) {
  if (!is_host()) return;
  Encounter::impact(event);
  host_->hit(event);
}

// Every player's hits are confirmed, not only those of the one who plays here.
bool OnlineBattle::tracks_hit_confirmation(int attacker) const {
  const auto owner = owners_.find(attacker);
  return is_host() && owner != owners_.end() && owner->second->peer > 0;
}

bool OnlineBattle::valid_hit_confirmation(int attacker, const Vehicle& target) const {
  const auto by = owners_.find(attacker), hit = owners_.find(target.combat_id);
  return by != owners_.end() && hit != owners_.end() && by->second->team != hit->second->team;
}

void OnlineBattle::show_hit_confirmation(HitGrade grade, int attacker) {
  const Member* member = owner_of(attacker);
  if (is_host() && member && member->remote() && grade != HitGrade::NONE)
    session_.broadcast_battle(Message::EVENT,
                              BattleMessages::to_row(BattleMessages::Confirmed{grade, attacker}), true,
                              member->peer);
  Encounter::show_hit_confirmation(grade, attacker);
}

void OnlineBattle::vehicle_event(const CombatResult& event, Member& member, Vehicle& vehicle) {
  // Settled before Encounter::vehicle_event(), which may change the phase or the member's vehicle.
  // A vehicle that is no longer the member's current one does not count as his fall.
  const bool falls = event.destroyed && phase_ == Phase::LIVE && member.vehicle.get() == &vehicle;
  Encounter::vehicle_event(event, member, vehicle);
  if (!falls) return;
  host_->destroyed(event, member, vehicle);
  refresh_targets();
}

void OnlineBattle::lost(Member& member, Vehicle* vehicle, const std::string& caption) {
  if (member.player) player_lost(vehicle, caption);
}

void OnlineBattle::finish_battle() {
  if (is_host()) host_->finished();
  Encounter::finish_battle();
  chat_->hide_chat();
}

// ---- Watching

std::unique_ptr<MatchHud> OnlineBattle::make_match_hud() {
  if (!watch_only) return Encounter::make_match_hud();
  auto made = std::make_unique<ObserverHud>();
  // The caller gets the ownership and observer_ keeps a plain pointer, valid only as long as that
  // HUD. While it is null, the rest of the class takes this player for a driver.
  observer_ = made.get();
  made->recording_changed.connect(this, &OnlineBattle::show_recording);
  return made;
}

void OnlineBattle::configure_observer() {
  observer_->configure(camera(), battlefield(), members(), player().team >= 0);
}

void OnlineBattle::end_loss() {
  if (phase_ != Phase::LIVE || loss_until_ < 0 || player().remaining() > 0) return Encounter::end_loss();
  // His last vehicle is lost: from now on he watches.
  loss_until_ = -1;
  GameAudio::get().crew_voice.bind(nullptr);
  reset_gestures();
  // observer_ is null until make_match_hud() has run with watch_only set, so this has to come
  // before the calls on observer_ below.
  watch_from_now_on();
  configure_observer();
  chat_->hide_chat();
  chat_->forget_team();
  observer_->select_mode(ObserverHud::Mode::FREE);
  observer_->show_combat();
  update_hud();
}

void OnlineBattle::refresh_targets() {
  if (observer_) observer_->refresh_targets();
}

bool OnlineBattle::shows_tags() const {
  return !observer_->recording();
}

void OnlineBattle::place_feed() {
  // Stacked from below: the observer's tools or the driver's HUD, the chat above them, and the
  // feed above the level that the chat returns.
  hud_->keep_feed_above(chat_->stand_above(observer_ ? observer_->tools_from() : hud()->told_from()));
}

void OnlineBattle::show_recording(bool active) {
  chat_->hide_chat();
  if (has_objective() && battlefield().objective_marker) battlefield().objective_marker->set_visible(!active);
  update_hud();
}

bool OnlineBattle::observer_blocked() const {
  const bool running = phase_ == Phase::COUNTDOWN || phase_ == Phase::LIVE;
  // frame() and observer_input() both ask this, so the camera's own motion and the target keys
  // stop together. Recording does not block: camera and target keys go on working in it.
  return !running || chat_->is_typing() || hud_->overlay_open() || hud_->roster_open() || asks_to_leave();
}

// ---- Keys

void OnlineBattle::chat_opened(bool editing) {
  if (editing) {
    reset_gestures();
    if (observer_) observer_->reset_motion();
  }
  // This idle message does not wait for the next period of sample_controls(), up to 45 ms away, so
  // the vehicle stops sooner.
  if (!is_host() && player_live()) send_controls({});
}

void OnlineBattle::driver_input(InputEvent& event) {
  if (chat_->is_typing()) {
    const bool clicks = event.kind == InputEvent::MOUSE_BUTTON && event.pressed;
    // Other events return unhandled, so that the typing itself can get them. A click closes the
    // chat and is used up, so it does not also fire.
    if (!event.struck(KeyCode::ESCAPE) && !clicks) return;
    event.handled = true;
    return chat_->hide_chat();
  }
  const bool enter = event.struck(KeyCode::ENTER) || event.struck(KeyCode::KEYPAD_ENTER);
  if (enter && phase_ == Phase::LIVE && !overlays.is_open(Overlays::LAYOUT)) {
    event.handled = true;
    if (!observer_ || !observer_->recording()) chat_->open_chat();
    return;
  }
  watch_only ? observer_input(event) : Encounter::driver_input(event);
}

void OnlineBattle::observer_input(InputEvent& event) {
  const bool blocked = observer_blocked();
  if (event.is_pointer()) {
    const bool free = !observer_->blocks_pointer(event.at) && !chat_->blocks_pointer(event.at);
    event.handled = !blocked && camera().handle(event, free);
    return;
  }
  if (event.kind != InputEvent::KEY || !event.pressed || event.repeat) return;
  // Taken as handled in advance, and given back by the default case. A target key that is blocked
  // is therefore still used up, while Escape and F6 work even then.
  event.handled = true;
  switch (event.key) {
    case KeyCode::ESCAPE:
      return go_back();
    case KeyCode::F6:
      return observer_->set_recording(!observer_->recording());
    case KeyCode::TAB:
      return observer_->recording() ? void() : toggle_roster();
    case KeyCode::COMMA:
      return blocked ? void() : observer_->cycle_target(-1);
    case KeyCode::PERIOD:
      return blocked ? void() : observer_->cycle_target(1);
    case KeyCode::V:
      return blocked ? void() : observer_->cycle_speed();
    default:
      event.handled = false;
  }
}

// The controls are there to be used, also while he types.
bool OnlineBattle::begin_battle_touch() {
  chat_->hide_chat();
  return Encounter::begin_battle_touch();
}

void OnlineBattle::notice(Notice notice) {
  Encounter::notice(notice);
  // A key that is released while the window is away may not be reported here, and the camera would
  // drift on.
  if (observer_ && (notice == Notice::FOCUS_LOST || notice == Notice::APP_PAUSED)) observer_->reset_motion();
}

// ---- Leaving

void OnlineBattle::connect_exits(MatchHud& hud) {
  hud.deployment_requested.connect(this, &OnlineBattle::way_out);
  hud.leave_requested.connect(this, &OnlineBattle::ask_exit);
}

void OnlineBattle::go_back() {
  // One thing is closed at a time: first the question, then the chat, then the recording, and
  // after these whatever Encounter closes.
  if (asks_to_leave()) return Encounter::go_back();
  if (chat_->editing()) return chat_->hide_chat();
  const bool records = observer_ && observer_->recording();
  records && !hud_->roster_open() ? observer_->set_recording(false) : Encounter::go_back();
}

void OnlineBattle::way_out() {
  if (phase_ != Phase::FINISHED) return ask_exit();
  session_.return_to_room();
  deployment_requested.emit();
}

// Everybody reads the results for as long as he likes, whatever becomes of the room.
void OnlineBattle::called_off() {
  if (phase_ != Phase::FINISHED) deployment_requested.emit();
}

void OnlineBattle::ask_exit() {
  ask_to_leave("离开联机对局",
               is_host() ? "你是房主，离开后此房间与本局战斗都会关闭。" : "离开本局战斗并返回联机大厅。",
               [this] { session_.disconnect_room(); });
}

}  // namespace tess
