// What the player sees of a battle, and the keys that it has beside the driver's.

#include <algorithm>
#include <cmath>

#include "audio/game_audio.hpp"
#include "battle/crews/ai_inspector.hpp"
#include "battle/encounter.hpp"
#include "combat/hud.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"

namespace tess {

void Encounter::frame(double seconds) {
  constexpr double REFRESH = 0.16;
  // Without a live player the driver's frame is skipped, yet the impacts still have to flush their
  // art.
  if (!watch_only && (phase_ == Phase::COUNTDOWN || player_live()))
    CombatScreen::frame(seconds);
  else
    impacts.flush_art();
  if (phase_ != Phase::COUNTDOWN && phase_ != Phase::LIVE) return;
  place_feed();
  next_refresh_ -= seconds;
  if (next_refresh_ <= 0) {
    // Set afresh rather than added to, so a frame of 0.5 s causes one refresh and not three.
    next_refresh_ = REFRESH;
    update_hud();
    if (inspector_) inspector_->refresh(*this);
  }
  if (phase_ == Phase::LIVE) update_banner();
}

void Encounter::place_feed() {
  if (!watch_only) hud_->keep_feed_above(hud()->told_from());
}

void Encounter::update_banner() {
  const Member& own = player();
  // Zeroing the time makes this run once. The banner is blanked only if neither a loss nor a
  // coming respawn is using it.
  if (start_notice_until_ > 0 && rules.elapsed >= start_notice_until_) {
    start_notice_until_ = 0;
    if (loss_until_ < 0 && own.next_slot < 0) hud_->banner("");
  }
  if (loss_until_ >= 0 && rules.elapsed >= loss_until_) end_loss();
  if (own.next_slot < 0) return;
  const double left = own.respawn_at - rules.elapsed;
  // Rounded up: 2.3 s left reads 3, and the count never shows 0 before the text changes to waiting
  // for room at the spawn.
  hud_->banner(left > 0 ? Text::format("重新出击    %d", int(std::ceil(left))) : "等待出生区空出");
}

// To who only watches, blue is the friend.
Color Encounter::side_tone(int team) const {
  // With everyone fighting alone a mere watcher has no side, so no vehicle is toned as friend or
  // enemy.
  if (watch_only && free_for_all()) return UI::TEXT;
  return team == (watch_only ? 0 : player().team) ? UI::FRIEND : UI::ENEMY;
}

Color Encounter::objective_tone() const {
  // Contest comes before ownership, as an objective can be contested while its owner is still set.
  if (rules.contested) return UI::ACCENT;
  return rules.owner < 0 ? UI::MUTED : side_tone(rules.owner);
}

BattleMinimap* Encounter::minimap() const {
  return watch_only ? nullptr : hud()->minimap();
}

void Encounter::update_minimap() {
  // Must not be reached when only watching, since minimap() is null then; update_hud() returns
  // before calling this.
  BattleMinimap& map = *minimap();
  map.friends.clear();
  for (const Member& member : members())
    if (member.vehicle && member.team == player().team) map.friends.push_back(member.vehicle);
  map.contacts.clear();
  // Enemies come from what the player's side has as contacts, not from the members, so the map
  // does not give away the others.
  for (const auto& [number, contact] : tactics.side(player().team).contacts)
    map.contacts.push_back(contact.center);
  if (has_objective()) {
    map.capture_position = battlefield().objective->world_position();
    map.capture_tone = objective_tone();
  }
  map.redraw();
}

void Encounter::update_hud() {
  const Member& own = player();
  hud_->update_scores(rules, members(), own, phase_ == Phase::COUNTDOWN);
  for (const Member& member : members()) {
    Fleet::Item* item = member.vehicle ? fleet.find(member.combat_id) : nullptr;
    if (!item) continue;
    // A player sees names on his own team and on members among his contacts; for a watcher
    // shows_tags() decides for all alike.
    item->named = watch_only ? shows_tags() : member.team == own.team || contacts_.contains(member.number);
    if (watch_only && item->tag) item->tag->style.color = side_tone(member.team);
  }
  if (has_objective() && battlefield().objective_marker)
    battlefield().objective_marker->style.color = objective_tone();
  if (watch_only) return;
  update_minimap();
  const auto* watched = dynamic_cast<const Vehicle*>(camera().target.get());
  // The followed vehicle may be gone or wrecked. Step 0 stays with the same member if he is still
  // in the list and otherwise takes the first.
  if (spectating_ && (!watched || watched->wrecked())) switch_spectator(0);
}

// ---- The driver's display. The map stays while he has none.

void Encounter::show_driver_display(bool shown, bool keep_confirmation) {
  if (watch_only) return;
  hud()->show(shown, keep_confirmation);
  if (minimap_home_) {
    // Without the driver's display the map hangs under the frame root of hud_, so it remains
    // visible while the rest is hidden.
    minimap()->move_to(shown ? *minimap_home_ : static_cast<Node&>(hud_->frame_root()));
    minimap()->set_fit(Fit::BEGIN, Fit::BEGIN);
    minimap()->fit(INF);  // no card lies over it now
  }
  if (shown) return;
  // Hiding the display also ends what belongs to driving: sight, lookout and cabin sound. The hit
  // marks are spared on request, so that the last confirmation can still be seen.
  if (!keep_confirmation) hud()->hits().clear();
  gun_sight.close();
  lookout.leave();
  audio().set_driver(nullptr);
  audio().interior_mix = false;
  GameAudio::get().set_cabin(false);
}

void Encounter::watch_from_now_on() {
  // The map may hang under hud_ at this point, so it goes home before hud_ is freed. This also has
  // to precede watch_only = true, after which minimap() returns null. minimap_home_ must be set.
  minimap()->move_to(*minimap_home_);
  hud_->free();
  watch_only = true;
  build_match_hud();
}

void Encounter::switch_spectator(int step) {
  if (!spectating_ || phase_ != Phase::LIVE) return;
  std::vector<const Member*> shown;
  for (const Member& member : members())
    if (member.vehicle && (free_for_all() || member.team == player().team)) shown.push_back(&member);
  if (shown.empty()) {
    spectated_ = -1;
    minimap()->vehicle = nullptr;
    return hud_->spectator(free_for_all() ? "等待对手出击" : "等待友军出击", false);
  }
  // The member is looked up by number because the list is rebuilt on each call and his place in it
  // may have shifted.
  const auto now = std::ranges::find(shown, spectated_, &Member::number);
  const int count = int(shown.size());
  // Adding count keeps a step back from going negative: from index 0 of 3, step −1 gives (0 − 1 +
  // 3) % 3 = 2. A member no longer listed leads to index 0, whatever the step.
  const int next = now == shown.end() ? 0 : (int(now - shown.begin()) + step + count) % count;
  const Member& member = *shown[next];
  spectated_ = member.number;
  minimap()->vehicle = member.vehicle;
  camera().follow(*member.vehicle, member.vehicle->camera_length());
  hud_->spectator("观战 · " + member.name, count > 1);
}

// ---- Keys

bool Encounter::can_start_battle_touch() const {
  return player_live() && !hud_->roster_open() && CombatScreen::can_start_battle_touch();
}

void Encounter::driver_input(InputEvent& event) {
  // The order of the tests is the priority: photo mode takes everything, then come the keys of the
  // battle itself, and what is left goes to the driver or, without a live one, to the camera.
  if (photo.active()) return CombatScreen::driver_input(event);
  const bool editing = overlays.is_open(Overlays::LAYOUT), menu = overlays.is_open(Overlays::MENU);
  if (event.struck(KeyCode::TAB)) {
    event.handled = !editing && !menu;
    if (event.handled) toggle_roster();
    return;
  }
  if (event.struck(KeyCode::F9)) {
    const bool allowed =
        !plan_->networked && (RunFacts::has("debug") || RunFacts::has_argument("--battle-ai"));
    // A refused F9 stays unhandled, but the return still keeps it from the driver's keys.
    event.handled = allowed && phase_ == Phase::LIVE;
    if (event.handled) toggle_inspector();
    return;
  }
  if (event.struck(KeyCode::ESCAPE)) {
    event.handled = true;
    return go_back();
  }
  if (event.struck(KeyCode::R)) {
    // Swallowed in every state but photo mode, so R never reaches CombatScreen from here.
    event.handled = true;
    return;
  }
  if (hud_->overlay_open() || hud_->roster_open() || editing) return;
  if (player_live()) return CombatScreen::driver_input(event);
  if (phase_ != Phase::COUNTDOWN && phase_ != Phase::LIVE) return;
  if (event.struck(KeyCode::C)) {
    event.handled = true;
    return camera().recenter();
  }
  if (event.is_pointer()) event.handled = camera().handle(event, !hud()->covers(event.at));
}

void Encounter::toggle_roster() {
  if (hud_->roster_open()) return hud_->close_roster();  // whatever has opened below it meanwhile
  const bool running = phase_ == Phase::COUNTDOWN || phase_ == Phase::LIVE;
  if (photo.active() || !running || hud_->overlay_open() || overlays.is_open(Overlays::LAYOUT)) return;
  reset_gestures();
  hud_->toggle_roster(members(), player());
  // Fills the display at once instead of leaving it to the next timed refresh.
  update_hud();
}

// The topmost thing closes; the battle itself is left last.
void Encounter::go_back() {
  if (asks_to_leave()) return exit_question_->cancel();
  if (hud_->roster_open()) return hud_->close_roster();
  if (!watch_only && step_back()) return;
  // What he wanted to close went in this very moment, with the battle.
  if (phase_ == Phase::FINISHED && !results_noticed_) return show_results();
  way_out();
}

void Encounter::way_out() {
  if (phase_ == Phase::LIVE && loss_until_ >= 0) return end_loss();  // or with his vehicle
  // No question is asked when nothing is at stake: before the start, after the end, or with no
  // vehicle left to the player.
  if (phase_ != Phase::LIVE || player().remaining() == 0) return leave();
  ask_to_leave("离开对局", "离开本局战斗并返回战斗编组。", [this] { leave(); });
}

void Encounter::ask_to_leave(std::string_view title, std::string_view text, std::function<void()> agreed) {
  // A second request is dropped while a question is open, so exit_question_ is not overwritten.
  if (asks_to_leave()) return;
  reset_gestures();
  exit_question_ = &UI::question(*this, title, text, "确认离开", std::move(agreed));
}

void Encounter::toggle_inspector() {
  // Built on first use; until then frame() finds a null pointer and skips its refresh.
  if (!inspector_) inspector_ = &add<AiInspector>("AI inspector");
  if (inspector_->shown())
    inspector_->hide();
  else
    inspector_->show(members());
}

}  // namespace tess
