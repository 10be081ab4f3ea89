/*
 * Shows the state of a battle and passes the player's wishes on as signals; it decides nothing
 * about the battle itself. ready() builds the lasting parts: score strip, feed, banner and
 * spectator bar. Loading, choice of vehicle, problems and results are sheets that share overlay_,
 * so opening one removes the last, and show_combat() clears the view for fighting. The roster has
 * a layer of its own and can lie over the battle. During play update_scores() drives the meters,
 * the expiry of the feed and the open roster.
 */
#include "battle/match_hud.hpp"

#include <cmath>

#include "audio/game_audio.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/tween.hpp"
#include "settings/preferences.hpp"
#include "world/objective.hpp"

namespace tess {

namespace {

constexpr double FEED_SECONDS = 5.5;
constexpr std::size_t FEED_LINES = 2;
constexpr double FEED_PLACE = 53;  // above what stands below it
constexpr Color SURFACE{0.06, 0.081, 0.078, 0.93};

}  // namespace

// ---- Building

Panel& MatchHud::dark_panel(Node& parent) {
  Panel& made = UI::panel(parent);
  made.set(Look::BOX, UI::style(SURFACE, UI::SEAM));
  return made;
}

void MatchHud::ready() {
  frame_ = &UI::root(*this, UI::BATTLE_DISPLAY);
  Column& page = UI::column(*frame_);
  // Leaves a strip free at the top for the frame counter. A free-for-all shows no score there, so
  // it needs no room.
  if (Preferences::live.show_fps && !kind.free_for_all) UI::spacer(page).set_minimum_size({0, 28});
  build_score(page);
  // This spacer takes the spare height and so pushes the feed to the bottom of the page.
  UI::spacer(page, true);
  build_feed(page);
  build_banner();
  build_spectator();
}

void MatchHud::build_feed(Node& parent) {
  feed_ = &UI::column(parent);
  feed_->set(Look::GAP, 3);
  feed_->set_fit(Fit::CENTER, Fit::END);
  // The feed rests on this spacer; keep_feed_above() raises the feed by making it taller.
  below_feed_ = &UI::spacer(parent);
  below_feed_->set_minimum_size({0, FEED_PLACE});
}

void MatchHud::build_score(Node& parent) {
  Row& strip = UI::row(parent);
  score_ = &strip;
  strip.set_fit(Fit::CENTER, Fit::BEGIN);
  const auto meter = [&](const Color& color) {
    ProgressBar& bar = UI::progress(strip, color, 8);
    bar.set_minimum_size({103, 8});
    bar.set_fit(Fit::CENTER, Fit::CENTER);
    bar.set_value(1);
    return &bar;
  };
  own_ = meter(UI::FRIEND);
  // badge_ and influence_ stay null without an objective, so show_meters() must leave before it
  // touches them in that case.
  if (kind.has_objective()) {
    badge_ = &dark_panel(strip);
    Column& point = UI::column(*badge_);
    point.set(Look::GAP, 1);
    UI::label(point, OBJECTIVE_NAME, 15).set_align(Align::CENTER);
    influence_ = &UI::progress(point, UI::TEXT, 2);
  }
  enemy_ = meter(UI::ENEMY);
  // Mirrors the own bar, so that the two run in opposite directions.
  enemy_->set_backward(true);
  // Hidden until show_combat(), because loading and the first choice come before the fight.
  strip.set_visible(false);
}

void MatchHud::build_banner() {
  Panel& panel = dark_panel(*frame_);
  banner_ = &panel;
  panel.set_fit(Fit::CENTER, Fit::CENTER);
  Column& column = UI::column(panel);
  banner_text_ = &UI::label(column, "", 24, UI::ACCENT);
  banner_text_->set_align(Align::CENTER);
  skip_ = &UI::button(column, "跳过", [this] { skip_requested.emit(); });
  panel.set_visible(false);
}

void MatchHud::build_spectator() {
  Panel& panel = dark_panel(*frame_);
  spectator_ = &panel;
  panel.set_fit(Fit::CENTER, Fit::END);
  Row& row = UI::row(panel);
  before_ = &UI::button(row, "‹", [this] { spectator_requested.emit(-1); });
  watched_ = &UI::label(row, "", 17, UI::FRIEND);
  after_ = &UI::button(row, "›", [this] { spectator_requested.emit(1); });
  add_roster_button(row);
  UI::button(row, "退出战斗", [this] { leave_requested.emit(); });
  panel.set_visible(false);
}

Button& MatchHud::add_roster_button(Node& parent) {
  Button& button = UI::button(parent, "战绩", [this] { roster_toggled.emit(); });
  if (!RunFacts::has("mobile")) button.set_tooltip("打开战绩（Tab）");
  return button;
}

// ---- During the battle

void MatchHud::show_meters(const EncounterRules& rules, const std::vector<Member>& members, int side) {
  // Without an objective a bar shows the share of a team's vehicles that are left: three members
  // with three each and two destroyed give 7 / 9, about 0.78.
  if (!kind.has_objective()) {
    const auto left = [&](int team) {
      int remaining = 0, all = 0;
      for (const Member& member : members) {
        if (member.team != team) continue;
        remaining += member.remaining();
        all += int(member.slots.size());
      }
      // The 1 prevents a division by zero for a team without members or slots.
      return double(remaining) / std::max(1, all);
    };
    own_->set_value(left(side));
    enemy_->set_value(left(1 - side));
    return;
  }
  own_->set_value(rules.tickets[side] / EncounterRules::INITIAL_TICKETS);
  enemy_->set_value(rules.tickets[1 - side] / EncounterRules::INITIAL_TICKETS);
  const double hold = std::abs(rules.influence);
  // The sign of influence names the leading team, positive for 1, and its size is the strength of
  // the hold. At -0.4 team 0 leads and the bar stands at 0.4.
  const int leads = rules.influence > 0 ? 1 : 0;
  // The order matters: a contested point outranks the lead, and a hold of up to 0.005 counts as
  // neutral. Without that second test an influence of 0 would be shown as a lead of team 0.
  const Color tone = rules.contested ? UI::ACCENT
                     : hold <= 0.005 ? UI::MUTED
                     : leads == side ? UI::FRIEND
                                     : UI::ENEMY;
  // Takes a quarter of the tone but keeps the opacity of the other dark panels.
  badge_->set(Look::BOX, UI::style(lerp(SURFACE, tone, 0.26).with_alpha(SURFACE.a), tone));
  influence_->set_tint(tone);
  influence_->set_value(hold);
}

void MatchHud::update_scores(const EncounterRules& rules, const std::vector<Member>& members,
                             const Member& player, bool countdown) {
  // A spectator has a negative team, which would index outside the tickets; he sees team 0 on the
  // own side.
  if (!kind.free_for_all) show_meters(rules, members, std::max(0, player.team));
  refresh_lists(rules, members, player, countdown);
}

void MatchHud::refresh_lists(const EncounterRules& rules, const std::vector<Member>& members,
                             const Member& player, bool countdown) {
  // Checking the front is enough: lines are appended in the order of match time and all last
  // equally long, so the oldest expires first. The handle is tested because the panel may have
  // gone already.
  while (!lines_.empty() && lines_.front().until <= rules.elapsed) {
    if (lines_.front().line) lines_.front().line->free();
    lines_.pop_front();
  }
  // The rest is for the open roster; close_roster() clears this pointer.
  if (!roster_) return;
  std::string status = BattleUi::time_text(rules.duration() - rules.elapsed);
  if (player.team >= 0)
    status += Text::format("   ·   剩余载具 %d/%d", player.remaining(), player.slots.size());
  roster_status_->set_text(status);
  roster_->fill(members, countdown ? RosterTable::State::COUNTDOWN : RosterTable::State::BATTLE);
}

void MatchHud::push_feed(std::string_view message, const Color& color, double match_time) {
  // Makes room before adding, so a third line drives out the oldest even if its time is not up. A
  // line pushed at 10 s would otherwise stay until 15.5 s.
  while (lines_.size() >= FEED_LINES) {
    if (lines_.front().line) lines_.front().line->free();
    lines_.pop_front();
  }
  Panel& line = dark_panel(*feed_);
  line.set_touch(Touch::IGNORE);
  UI::label(line, message, 15, color).set_align(Align::CENTER);
  lines_.push_back({match_time + FEED_SECONDS, &line});
}

void MatchHud::keep_feed_above(double y) {
  // The bottom of the spacer rests on the page, so its height is the distance from there up to y.
  // With the bottom at 700, y = 560 gives 140, while y = 680 would give 20 and is raised to
  // FEED_PLACE.
  below_feed_->set_minimum_size({0, std::max(FEED_PLACE, below_feed_->screen_rect().high.y - y)});
}

void MatchHud::banner(std::string_view message, bool skippable) {
  // Remembered even while an interruption covers it, so that interrupt() can bring the latest
  // message back.
  told_ = message;
  skippable_ = skippable;
  if (!interrupted_) show_banner(told_, skippable_);
}

void MatchHud::interrupt(std::string_view message) {
  // Only the change between empty and not empty counts. Repeated calls cost nothing, and a
  // different text during an interruption does not replace the one on show.
  if (interrupted_ == !message.empty()) return;
  interrupted_ = !message.empty();
  // An interruption can't be skipped; when it ends, the remembered banner returns with its own
  // setting, or the panel hides if that was empty.
  interrupted_ ? show_banner(message, false) : show_banner(told_, skippable_);
}

void MatchHud::show_banner(std::string_view message, bool skippable) {
  banner_->set_visible(!message.empty());
  if (message.empty()) return;
  banner_text_->set_text(message);
  skip_->set_visible(skippable);
}

void MatchHud::spectator(std::string_view caption, bool multiple) {
  spectator_->set_visible(!caption.empty());
  if (caption.empty()) return;
  watched_->set_text(caption);
  // With a single vehicle to watch there is nothing to step to, but the bar keeps its shape.
  before_->set_disabled(!multiple);
  after_->set_disabled(!multiple);
}

// ---- Sheets

ScreenFrame& MatchHud::open_sheet() {
  // Comes first, because it clears the pointers that the caller is about to set for the new sheet.
  dismiss_overlay();
  score_->set_visible(false);
  ScreenFrame& sheet = UI::root(*this, UI::SHEET);
  overlay_ = &sheet.layer();
  return sheet;
}

void MatchHud::dismiss_overlay() {
  if (overlay_) {
    // Hidden at once, so that it does not show together with its successor should the release take
    // effect later.
    overlay_->set_visible(false);
    overlay_->free();
  }
  // These point into the layer that has gone. Other methods test them to learn which sheet is
  // open: loading() builds its own when the bar is null, and update_choice_wait() returns when
  // there is no text.
  overlay_ = nullptr;
  loading_bar_ = nullptr;
  confirm_ = nullptr;
  choice_text_ = nullptr;
  cards_.clear();
}

void MatchHud::show_combat(bool fade_loading) {
  constexpr double FADE = 0.18;
  // Only a loading sheet fades; any other is removed at once, even if a fade was asked for.
  if (fade_loading && loading_bar_ && overlay_) {
    // Taken out of overlay_ first, so that a sheet opened during the fade does not free this one,
    // nor get freed by the timer below.
    const Handle<Layer> going = std::exchange(overlay_, {});
    loading_bar_ = nullptr;
    for (Node* top : going->children()) {
      auto* control = dynamic_cast<Control*>(top);
      if (!control) continue;
      // The fading sheet must not catch touches that are meant for the battle.
      control->set_touch(Touch::IGNORE);
      Tween(*control).run(FADE, [control](double share) { control->set_opacity(1 - share); });
    }
    Tween(*this).wait(FADE).then([going] {
      // The handle is tested because the layer may have been freed by other means during the wait.
      if (going) going->free();
    });
  } else {
    dismiss_overlay();
  }
  // open_sheet() hid the strip; it comes back only where update_scores() also fills it.
  score_->set_visible(!kind.free_for_all);
}

void MatchHud::build_loading() {
  ScreenFrame& sheet = open_sheet();
  BattleUi::cover(sheet.layer(), 0.38, map_preview);
  Panel& panel = UI::panel(sheet);
  panel.set_fit(Fit::FILL, Fit::END);
  // Hides only the panel. The bar still exists and takes values, so loading_share() works without
  // visible text.
  panel.set_visible(tells_loading);
  Column& column = UI::column(panel);
  Row& head = UI::row(column);
  UI::label(head, map_title, 21);
  UI::spacer(head);
  const std::string teams = Text::format("%dv%d 团队战", Formation::TEAM_SIZE, Formation::TEAM_SIZE);
  UI::label(head, kind.free_for_all ? "四人混战" : online ? teams : "遭遇战", 17, UI::ACCENT);
  if (!online) {
    UI::notice(column, BattleUi::aim_text(kind));
    UI::notice(column, "每具灭火器可使用一次。烟幕会阻挡普通光学观察。");
  }
  loading_bar_ = &UI::progress(column, UI::ACCENT, 6);
  loading_text_ = &UI::label(column, "", 14, UI::MUTED);
}

void MatchHud::loading(int done, int total, std::string_view caption) {
  // The first report opens the sheet; later ones only move the bar, until another sheet or
  // show_combat() clears the pointer.
  if (!loading_bar_) build_loading();
  // A total of 0 counts as 1. With 3 of 12 done the bar stands at 0.25.
  loading_bar_->set_value(double(done) / std::max(1, total));
  loading_text_->set_text(Text::format("%s   %d / %d", caption, done, total));
}

double MatchHud::loading_share() const {
  // Gives 0 when no loading sheet is up, which includes the time after it has been dismissed.
  return loading_bar_ ? loading_bar_->value() : 0;
}

void MatchHud::loading_problem(std::string_view message) {
  ScreenFrame& sheet = open_sheet();
  UI::shade(sheet, 0.92);
  Column& card = UI::centered_card(sheet, 470);
  UI::label(card, "无法部署", 24);
  UI::notice(card, message);
  UI::prominent(UI::button(card, "返回战前装备", [this] { leave_requested.emit(); }));
}

void MatchHud::show_choices(const std::vector<EncounterPlan::Sortie>& slots, bool reserve_sortie,
                            std::string_view caption) {
  ScreenFrame& sheet = open_sheet();
  // When he returns to the fight the battle stays visible behind a shade; before the first sortie
  // a picture of the map covers everything.
  if (reserve_sortie)
    UI::shade(sheet, 0.76);
  else
    BattleUi::cover(sheet.layer(), 0.58, map_preview);
  Column& card = UI::centered_card(sheet, 946);
  Row& head = UI::row(card);
  UI::label(head, reserve_sortie ? "重新出击" : "选择首发载具", 24);
  UI::spacer(head);
  UI::button(head, "退出战斗", [this] { leave_requested.emit(); });
  choice_text_ = &UI::notice(card, caption);
  Row& row = UI::row(card);
  int first = -1;
  for (int slot = 0; slot < int(slots.size()); ++slot) {
    const EncounterPlan::Sortie& sortie = slots[slot];
    // Vehicles that are active, destroyed or queued remain on show but can't be picked.
    const bool free = sortie.state == EncounterPlan::Slot::AVAILABLE;
    Button& button = BattleUi::vehicle_card(row,
                                            {.slot = slot,
                                             .entry = &sortie.vehicle->entry,
                                             .blueprint = sortie.vehicle->blueprint.get(),
                                             .picture = BattleUi::vehicle_picture(sortie.vehicle->entry),
                                             .state = std::string(slot_text(sortie.state)),
                                             .action = "选择",
                                             .ready = free,
                                             .enabled = free},
                                            [this, slot] { select(slot); });
    button.set_toggles(true);
    cards_.push_back(&button);
    // Remembers the first free slot as the initial choice; -1 remains if none is free.
    if (free && first < 0) first = slot;
  }
  Row& foot = UI::row(card);
  UI::spacer(foot);
  // The button only asks for the sortie; the sheet stays open until somebody outside moves on.
  confirm_ = &UI::prominent(UI::button(foot, "确认出击", [this] {
    if (selected_ >= 0) sortie_requested.emit(selected_);
  }));
  // Has to come last, since it writes to confirm_ and to the cards. With -1 no card is marked and
  // the confirmation is disabled.
  select(first);
}

void MatchHud::update_choice_wait(int seconds, bool chosen) {
  if (!choice_text_) return;
  const char* state = chosen ? "已确认，等待其他玩家" : "未确认时使用首发位载具";
  const std::string text = seconds > 0 ? Text::format("剩余 %d 秒 · %s", seconds, state) : "正在准备部署…";
  // Ends repeated calls within the same second, so the controls are touched only when the text has
  // changed.
  if (choice_text_->text() == text) return;
  choice_text_->set_text(text);
  // While he may still choose, only the text counts down. After his confirmation, or at 0 seconds,
  // everything below is locked, so that the choice can't change while the others are awaited or
  // the deployment runs.
  if (!chosen && seconds > 0) return;
  confirm_->set_disabled(true);
  for (const Handle<Button>& card : cards_)
    if (card) card->set_disabled(true);
}

void MatchHud::select(int slot) {
  selected_ = slot;
  confirm_->set_disabled(slot < 0);
  for (int card = 0; card < int(cards_.size()); ++card) {
    Button* button = cards_[card].get();
    if (!button) continue;
    // Run for all cards, so that toggling one also releases the others, and a click on the chosen
    // card leaves it on.
    button->set_on(card == slot);
    // The chosen card is tested first; only then does a disabled one read as not available.
    button->set_text(card == slot ? "已选择" : button->disabled() ? "不可出击" : "选择");
  }
}

// ---- The roster

RosterTable::Kind MatchHud::table_kind(const Member& player) const {
  return {.battle = kind, .online = online, .team = player.team, .number = player.number};
}

void MatchHud::toggle_roster(const std::vector<Member>& members, const Member& player) {
  // The same request opens and closes the roster, so the key and both buttons can share one
  // signal.
  if (roster_layer_) return close_roster();
  ScreenFrame& sheet = UI::root(*this, UI::MENU);
  roster_layer_ = &sheet.layer();
  UI::shade(sheet, 0.68);
  Column& card = UI::centered_card(sheet, 936);
  Row& head = UI::row(card);
  UI::label(head, "战斗统计", 23);
  UI::spacer(head);
  roster_status_ = &UI::label(head, "", 16, UI::MUTED);
  UI::button(head, "返回战斗", [this] { roster_toggled.emit(); });
  UI::line(card);
  // Created from the members but not filled here: refresh_lists() brings values and status with
  // the next update_scores().
  roster_ = &card.add<RosterTable>("Roster", table_kind(player), members);
}

// Before Tab goes from one of its buttons to the next.
void MatchHud::raw_input(InputEvent& event) {
  // Takes Tab only while the roster is open; otherwise the event passes on untouched.
  if (!roster_layer_ || !event.struck(KeyCode::TAB)) return;
  event.handled = true;
  roster_toggled.emit();
}

void MatchHud::close_roster() {
  if (!roster_layer_) return;
  roster_layer_->set_visible(false);
  roster_layer_->free();
  // Cleared together with the layer, because refresh_lists() writes through these whenever roster_
  // is set.
  roster_layer_ = nullptr;
  roster_ = nullptr;
  roster_status_ = nullptr;
}

// ---- The end

void MatchHud::show_totals(Node& card, const Member& player) const {
  std::string totals =
      Text::format("击毁 %d   阵亡 %d   出击 %d   射击 %d   命中 %d   击穿 %d", player.kills, player.deaths,
                   player.sorties, player.shots, player.hits, player.penetrations);
  if (online) totals += Text::format("   助攻 %d", player.assists);
  if (kind.has_objective()) totals += Text::format("   占领 %.1f 秒", player.told_capture());
  UI::label(card, totals, 17);
  Row& row = UI::row(card);
  int number = 0;
  for (const EncounterPlan::Sortie& slot : player.slots) {
    using Slot = EncounterPlan::Slot;
    // A queued vehicle has not been out either, so it reads the same as an available one.
    const char* state = slot.state == Slot::ACTIVE      ? "存活"
                        : slot.state == Slot::DESTROYED ? "已击毁"
                                                        : "未出击";
    UI::label(row, Text::format("%02d   %s   %s", ++number, slot.vehicle->entry.name, state), 14, UI::MUTED)
        .expand(true, false);
  }
}

void MatchHud::show_results(const EncounterRules& rules, const std::vector<Member>& members,
                            const Member& player) {
  // Lies on a layer of its own that open_sheet() does not remove, so it must be closed separately.
  close_roster();
  banner("");
  spectator("", false);
  ScreenFrame& sheet = open_sheet();
  UI::shade(sheet, 0.84);
  Column& card = UI::centered_card(sheet, 982);

  // A player who leaves early has no result yet; winner -1 then keeps the code below from naming a
  // side.
  const EncounterRules::Result result = rules.result.value_or(EncounterRules::Result{-1, "战斗仍在进行"});
  const int winner = result.winner, own = std::max(0, player.team);
  const bool watches = player.team < 0, won = winner == player.team;
  // Tested in this order because a negative winner could equal a spectator's negative team and
  // read as a victory.
  std::string title = !rules.result ? "提前离场" : winner < 0 ? "平局" : won ? "胜利" : "失败";
  if (watches && winner >= 0) {
    title = winner == 0 ? "蓝方胜利" : "红方胜利";
    // In a free-for-all the team is a member's own place, so this finds the winner himself; in a
    // team battle the name is not used.
    const auto best = std::ranges::find(members, winner, &Member::team);
    if (kind.free_for_all) title = best == members.end() ? "对局结束" : best->name + " 获胜";
  }
  Row& head = UI::row(card);
  // The enemy's colour marks only a defeat of his own; spectators, draws and early departures get
  // the accent.
  UI::label(head, title, 30, watches || won || winner < 0 ? UI::ACCENT : UI::ENEMY);
  UI::label(head, result.reason, 16, UI::MUTED);
  UI::spacer(head);
  std::string score = BattleUi::time_text(rules.elapsed);
  if (kind.has_objective()) {
    // In whole points, but who has lost by less than one must not seem to be level.
    const auto points = [&](int side) {
      const double left = rules.tickets[side];
      // With 50.6 against 50.2 and side 0 the winner this gives 51 to 50, where rounding both up
      // would give 51 to 51. In a draw both are rounded up.
      return int(winner == 1 - side ? std::floor(left) : std::ceil(left));
    };
    score += Text::format("   %d 比 %d", points(own), points(1 - own));
  }
  UI::label(head, score, 17);
  UI::line(card);
  if (!watches) show_totals(card, player);
  // Filled once, here: refresh_lists() updates only the roster that is opened during the battle.
  card.add<RosterTable>("Roster", table_kind(player), members).fill(members, RosterTable::State::RESULT);

  Row& foot = UI::row(card);
  if (online) {
    UI::spacer(foot);
    // Online this uses the same signal as the way back to the preparations below; the listener has
    // to tell the two apart.
    UI::prominent(UI::button(foot, "返回原房间", [this] { deployment_requested.emit(); }));
  } else {
    UI::button(foot, "返回主菜单", [this] { home_requested.emit(); });
    UI::button(foot, "返回制造车间", [this] { workshop_requested.emit(); });
    UI::spacer(foot);
    UI::button(foot, "返回战前装备", [this] { deployment_requested.emit(); });
    UI::prominent(UI::button(foot, "再次出击", [this] { replay_requested.emit(); }));
  }
  // Starts invisible and fades in over about a third of a second.
  sheet.set_opacity(0);
  Tween(sheet).run(0.34, [&sheet](double share) { sheet.set_opacity(share); });
  GameAudio::get().ui(won ? "choose" : "back");
}

}  // namespace tess
