/*
 * Turns keys, buttons and a touch stick into camera motion, and keeps a list of targets and a
 * caption in step with the roster. configure() comes first, since it stores the camera, field and
 * roster that the selection and camera methods read through pointers. A new mode or target goes
 * through select_mode() or select_target(), which set mode_ and selected_ together, start the
 * matching camera view and redraw the buttons. tick_camera() then moves that view, by orbit()
 * around a target or by fly() without one. The visibility of frame_ depends on both in_battle_ and
 * recording_, so the methods that change either also set it.
 */
#include "online/battle/observer_hud.hpp"

#include <cmath>

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/simulation/vehicle.hpp"
#include "world/objective.hpp"

namespace tess {

namespace {

// speed_ is an index into this and starts at 1, the middle entry. With Shift that one gives 18 *
// 1.8 = 32.4 m/s.
constexpr struct Speed {
  double rate;  // m/s
  const char* name;
} SPEEDS[]{{8, "慢"}, {18, "标准"}, {36, "快"}};
constexpr double QUICKER = 1.8;                // with Shift
constexpr double WRECK_SECONDS = 4;            // that the camera stays with one
// STEEP stays a little short of straight down, which would be about 1.571.
constexpr double TILT = 0.36, STEEP = 1.51;    // rad, of the view
constexpr double HIGH = 102, LOW = 27;         // m over the ground, where flights begin
constexpr double BORDER = 35;                  // m that it may leave the field
constexpr double LOWEST = 1.2, HIGHEST = 210;  // m over the ground

// Indexed by a comparison such as `team == 1`, so whatever is not 1 gives the first name.
constexpr const char* SIDES[]{"蓝方", "红方"};

// To be read in front of any landscape.
Label& open_label(Node& parent, double size, const Color& color) {
  Label& made = UI::label(parent, "", size, color);
  made.set_align(Align::CENTER);
  made.set(Look::TEXT_OUTLINE, UI::BACK);
  made.set(Look::OUTLINE, 2);
  return made;
}

}  // namespace

// ---- Building

void ObserverHud::ready() {
  // Read before anything is built: the build methods choose the layout by it, and the touch
  // controls exist only where it is true.
  touch_ = RunFacts::has("mobile");
  frame_ = &UI::root(*this, UI::BATTLE_DISPLAY);
  build_header();
  build_target_list();
  build_bottom();
  frame_->set_visible(false);
  if (!touch_) return;
  // The restore button hangs under a root of its own, because recording hides frame_ with all that
  // is in it.
  ScreenFrame& corner = UI::root(*this, UI::BATTLE_EXTRAS);
  restore_ = &UI::button(corner, "恢复界面", [this] { set_recording(false); });
  restore_->set_fit(Fit::END, Fit::END);
  restore_->set_visible(false);
}

void ObserverHud::build_header() {
  Column& top = UI::column(*frame_);
  top.set_fit(Fit::CENTER, Fit::BEGIN);
  Panel& header = dark_panel(top);
  header.set_fit(Fit::CENTER, Fit::BEGIN);
  // Whatever takes presses is entered in input_panels_, from which blocks_pointer() tells a touch
  // on the display from one on the battlefield.
  input_panels_.push_back(&header);
  Row& row = UI::row(header);
  identity_ = &UI::label(row, "", 15, UI::MUTED);
  Row& score = UI::row(row);
  score_ = &score;
  clock_ = &UI::label(score, "", 17, UI::ACCENT);
  score_text_ = &UI::label(score, "", 17);
  banner_ = &open_label(top, 24, UI::ACCENT);
  banner_->set_visible(false);
}

void ObserverHud::build_target_list() {
  Column& left = UI::column(*frame_);
  left.set_fit(Fit::BEGIN, Fit::BEGIN);
  // list_ is still null here. The callback reads it through `this` when pressed, and by then the
  // lines below have set it.
  Button& opener = UI::button(left, "观察目标", [this] { list_->set_visible(!list_->visible()); });
  opener.set_fit(Fit::BEGIN, Fit::BEGIN);
  Panel& list = dark_panel(left);
  list_ = &list;
  list.set_fit(Fit::BEGIN, Fit::BEGIN);
  list_sides_ = &UI::row(list);
  list.set_visible(false);
  input_panels_.insert(input_panels_.end(), {&opener, &list});
}

void ObserverHud::build_bottom() {
  Row& bottom = UI::row(*frame_);
  bottom.set_fit(Fit::FILL, Fit::END);
  // The stick and the hint above it exist only on touch devices. Elsewhere stick_ stays null and
  // build_tools() makes the hint, so hint_ is set either way before update_buttons() writes to it.
  if (touch_) {
    Column& steering = UI::column(bottom);
    steering.set_fit(Fit::BEGIN, Fit::END);
    hint_ = &open_label(steering, 14, UI::TEXT);
    stick_ = &steering.add<Stick>("stick");
    stick_->set_minimum_size({132, 132});
    stick_->can_begin = [this] { return accepts_input(); };
    input_panels_.push_back(stick_);
  }
  Column& middle = UI::column(bottom);
  middle.expand(true, false);
  middle.set_fit(Fit::FILL, Fit::END);
  build_feed(middle);
  build_tools(middle);
}

void ObserverHud::build_tools(Node& parent) {
  Panel& panel = dark_panel(parent);
  tools_ = &panel;
  panel.set_fit(Fit::CENTER, Fit::END);
  input_panels_.push_back(&panel);
  Column& lines = UI::column(panel);
  Row& about = UI::row(lines);
  caption_ = &UI::label(about, "", 17, UI::FRIEND);
  caption_->expand(true, false);
  caption_->set_ellipsis(true);
  caption_->set_touch(Touch::PASS);  // it has a tooltip
  if (!touch_) hint_ = &UI::label(about, "", 14, UI::MUTED);
  Row* row = &UI::row(lines);
  const char* const names[]{"自由", "跟随", "俯视"};
  for (std::size_t i = 0; i < modes_.size(); ++i) {
    // The index is cast to Mode, so the names must keep the order of the enum: FREE, FOLLOW,
    // OVERHEAD.
    modes_[i] = &UI::button(*row, names[i], [this, i] { select_mode(Mode(i)); });
    modes_[i]->set_toggles(true);
  }
  if (touch_) {
    // `down` refers to climbing_ or descending_, members of this object, so the two handlers may
    // keep the reference after build_tools() has returned.
    const auto held = [&](const char* text, Hold& down) {
      TouchAction& action = row->add<TouchAction>(text, text);
      action.can_begin = [this] { return accepts_input(); };
      action.pushed.connect(this, [&down] { down = true; });
      action.released.connect(this, [&down] { down = false; });
      return &action;
    };
    climb_ = held("升高", climbing_);
    descend_ = held("降低", descending_);
  }
  speed_button_ = &UI::button(*row, "", [this] { cycle_speed(); });
  if (touch_) {
    row = &UI::row(lines);
    row->set_align(Align::CENTER);
  }
  before_ = &UI::button(*row, "‹", [this] { cycle_target(-1); });
  before_->set_spoken_name("上一个观察目标");
  after_ = &UI::button(*row, "›", [this] { cycle_target(1); });
  after_->set_spoken_name("下一个观察目标");
  add_roster_button(*row);
  UI::button(*row, "隐藏界面", [this] {
    set_recording(true);
  }).set_tooltip(touch_ ? "系统返回恢复界面" : "F6 恢复界面");
  UI::button(*row, "退出观战", [this] { leave_requested.emit(); });
}

// Keeps a pointer to the roster, not a copy. The list is filled before refresh_targets() runs, as
// that looks up a button for each member.
void ObserverHud::configure(OrbitCamera& camera, const Battlefield& field, const std::vector<Member>& roster,
                            bool after_loss) {
  camera_ = &camera;
  field_ = &field;
  members_ = &roster;
  eliminated_ = after_loss;
  identity_->set_text(Text::format("%s · %s", eliminated_ ? "阵亡观战" : "观察者",
                                   kind.free_for_all ? "四人混战" : "3v3 团队战"));
  fill_target_list();
  update_buttons();
  refresh_targets();
}

// Builds one button per member and leaves its text to refresh_targets(). The old buttons are
// freed, so targets_ is emptied with them and keeps no dangling pointers.
void ObserverHud::fill_target_list() {
  list_sides_->free_children();
  targets_.clear();
  Column* side = nullptr;
  int team = -1;
  for (const Member& member : *members_) {
    // A new column starts whenever the team differs from that of the member before, so the roster
    // has to hold teams in one piece: 0 0 1 1 gives two columns, 0 1 0 1 would give four. A
    // free-for-all has one column without a heading.
    if (!side || (!kind.free_for_all && member.team != team)) {
      side = &UI::column(*list_sides_);
      team = member.team;
      if (!kind.free_for_all) UI::label(*side, side_of(member), 15, team == 0 ? UI::FRIEND : UI::ENEMY);
    }
    Button& button = UI::button(*side, "", [this, number = member.number] { select_target(number); });
    button.set_toggles(true);
    button.set_align(Align::BEGIN);
    targets_[member.number] = &button;
  }
}

// ---- Who can be watched

bool ObserverHud::watchable(const Member& member) {
  return member.vehicle && !member.vehicle->wrecked() && !member.left;
}

std::vector<const MatchHud::Member*> ObserverHud::watchable_members() const {
  std::vector<const Member*> found;
  for (const Member& member : *members_)
    if (watchable(member)) found.push_back(&member);
  return found;
}

// Null when selected_ is −1. The member found may be wrecked or gone, so callers check watchable()
// themselves.
const MatchHud::Member* ObserverHud::selected_member() const {
  const auto found = std::ranges::find(*members_, selected_, &Member::number);
  return found == members_->end() ? nullptr : &*found;
}

std::string ObserverHud::side_of(const Member& member) const {
  return kind.free_for_all ? "" : SIDES[member.team == 1];
}

// Rewrites each button from the state of its member, then the caption and the step buttons. It
// needs a button for every member: at() throws for a number that fill_target_list() has not seen.
void ObserverHud::refresh_targets() {
  // The slot in use, or else the last one used, so that a member between two sorties still shows a
  // vehicle name. Below 0 he has had none.
  const auto slot_of = [](const Member& member) {
    return member.active_slot >= 0 ? member.active_slot : member.last_slot;
  };
  const auto name_of = [](const Member& member) { return member.name + (member.peer > 0 ? "" : " · AI"); };
  for (const Member& member : *members_) {
    const bool lives = watchable(member);
    const char* state = lives                    ? "存活"
                        : member.left            ? "已离开"
                        : member.remaining() > 0 ? "待出击"
                                                 : "已淘汰";
    const std::string text = Text::format("%s · %s", name_of(member), state);
    const int slot = slot_of(member);
    Button& button = *targets_.at(member.number);
    button.set_text(text);
    button.set_tooltip(slot < 0 ? text : text + "\n" + member.slots[slot].vehicle->entry.name);
    button.set_disabled(!lives);
    button.set_on(member.number == selected_);
  }

  std::string caption = mode_ == Mode::OVERHEAD ? "战场俯视" : "自由视角";
  const Member* target = selected_member();
  const bool alive = target && watchable(*target);
  if (target) {
    const std::string side = side_of(*target);
    const int slot = slot_of(*target);
    caption = Text::format("%s%s · %s", side.empty() ? side : side + " · ", name_of(*target),
                           slot < 0 ? "待出击" : target->slots[slot].vehicle->entry.name);
    if (!alive) {
      caption += " · 残骸";
      // Only started when it is not running. Otherwise each refresh while the wreck is in view
      // would begin the wait anew.
      if (wreck_left_ <= 0) wreck_left_ = WRECK_SECONDS;
    }
  }
  caption_->set_text(caption);
  caption_->set_tooltip(caption);
  const std::size_t count = watchable_members().size();
  modes_[std::size_t(Mode::FOLLOW)]->set_disabled(count == 0);
  // Stepping needs somebody else to go to. With a living target one watchable member is not
  // enough, as that is the target; without one it is.
  for (Button* step : {before_, after_}) step->set_disabled(count <= (alive ? 1u : 0u));
}

// Follows the member if he can be watched, else keeps mode and target as they were. The buttons
// are redrawn in both cases, since a press may have toggled one whose choice was refused.
void ObserverHud::select_target(int member) {
  const auto found = std::ranges::find(*members_, member, &Member::number);
  if (found != members_->end() && watchable(*found)) {
    mode_ = Mode::FOLLOW;
    selected_ = member;
    wreck_left_ = 0;
    camera_->follow_observer(*found->vehicle, found->vehicle->camera_length());
  }
  update_buttons();
  refresh_targets();
}

void ObserverHud::cycle_target(int step) {
  const std::vector<const Member*> shown = watchable_members();
  if (shown.empty()) return;
  const auto now = std::ranges::find(shown, selected_, &Member::number);
  const int count = int(shown.size());
  // Adding count keeps the sum from going negative: of three, stepping −1 from index 0 gives (0 −
  // 1 + 3) % 3 = 2. If the selected one is no longer watchable, either direction starts at the
  // first.
  const int next = now == shown.end() ? 0 : (int(now - shown.begin()) + step + count) % count;
  select_target(shown[next]->number);
}

// ---- The camera

void ObserverHud::open_map() {
  const Vec2 middle = field_->bounds.center(), size = field_->bounds.size();
  const Vec2 from = middle + Vec2(-0.18, 0.28) * size;
  // Looks from the starting point to the middle, given that forward is (−sin, −cos) of the
  // heading, as in fly(). On a square field of 1000 m the start lies at (−180, 280) from the
  // middle, the heading is about −0.57 and forward is about (0.54, −0.84), back to the middle.
  const double heading = std::atan2(from.x - middle.x, from.y - middle.y);
  camera_->start_observer_flight(field_->on_ground(from) + UP * 29.0, heading, TILT, false, true);
}

void ObserverHud::select_mode(Mode next) {
  if (next == Mode::FOLLOW) {
    // Pressing the button again while a target is followed must not step on to the next one. If
    // nobody can be watched, cycle_target() changes nothing and update_buttons() puts the toggles
    // back.
    if (mode_ != Mode::FOLLOW || !camera_->target) cycle_target(1);
    return update_buttons();
  }
  Vec3 from = camera_->world_position();
  const bool above = next == Mode::OVERHEAD;
  // Height is set anew only on entering the overhead view or coming down from it. From following
  // to free flight the camera goes on from where it is.
  if (above)
    from.y = ground_at(from) + HIGH;
  else if (mode_ == Mode::OVERHEAD)
    from.y = ground_at(from) + LOW;
  mode_ = next;
  // No target outside of following. This also ends a wait at a wreck, which would otherwise run on
  // into the next mode.
  selected_ = -1;
  wreck_left_ = 0;
  camera_->start_observer_flight(from, camera_->heading, above ? STEEP : TILT, above);
  update_buttons();
  refresh_targets();
}

void ObserverHud::cycle_speed() {
  speed_ = (speed_ + 1) % std::size(SPEEDS);
  update_buttons();
}

void ObserverHud::update_buttons() {
  for (std::size_t i = 0; i < modes_.size(); ++i) modes_[i]->set_on(Mode(i) == mode_);
  speed_button_->set_text(std::string("速度 ") + SPEEDS[speed_].name);
  const bool follows = mode_ == Mode::FOLLOW;
  hint_->set_text(touch_    ? (follows ? "环绕 / 距离" : "镜头移动")
                  : follows ? "W/S 距离 · A/D 环绕 · Q/E 高度"
                            : "WASD 移动 · Q/E 高度 · 右键转向");
}

// Following ends by itself when the camera has lost its target or the wait at a wreck is over.
// This comes before the test of `blocked`, so an open overlay stops the steering but not that
// change.
void ObserverHud::tick_camera(double seconds, bool blocked) {
  if (mode_ == Mode::FOLLOW) {
    // The time is taken off only while it is above 0, so `waited` is true just in the frame in
    // which it runs out, and not when no wreck is being watched.
    const bool waited = wreck_left_ > 0 && (wreck_left_ -= seconds) <= 0;
    if (!camera_->target || waited) select_mode(Mode::FREE);
  }
  if (blocked) return;
  const Motion motion = wanted_motion();
  if (mode_ == Mode::FOLLOW) return orbit(motion, seconds);
  if (motion.axis != Vec2(0.0) || motion.climb != 0) fly(motion, seconds);
}

ObserverHud::Motion ObserverHud::wanted_motion() const {
  const HeldInput& input = tree()->input();
  const auto keys = [&](KeyCode less, KeyCode more) {
    return double(input.held(more)) - double(input.held(less));
  };
  Motion motion{{keys(KeyCode::A, KeyCode::D), keys(KeyCode::S, KeyCode::W)}, keys(KeyCode::Q, KeyCode::E)};
  if (touch_) {
    motion.axis += stick_->value();
    motion.climb = clamp(motion.climb + double(climbing_) - double(descending_), -1, 1);
  }
  // Shortens only what is longer than 1, so that diagonals are no faster: W with D gives (1, 1),
  // which becomes about (0.71, 0.71). A half-pushed stick keeps its smaller value.
  if (const double size = length(motion.axis); size > 1) motion.axis /= size;
  return motion;
}

void ObserverHud::orbit(const Motion& motion, double seconds) {
  constexpr double TURN = 1.3, APPROACH = 8, RISE = 4;  // rad/s, m/s, m/s
  camera_->heading = wrap_radians(camera_->heading + motion.axis.x * seconds * TURN);
  // Forward brings the camera closer: from 10 m, half a second of W gives 10 − 0.5 * 8 = 6 m. The
  // limits hold however long the key is down.
  camera_->distance = clamp(camera_->distance - motion.axis.y * seconds * APPROACH, 4.9, 44);
  camera_->follow_height = clamp(camera_->follow_height + motion.climb * seconds * RISE, -0.35, 8);
}

void ObserverHud::fly(const Motion& motion, double seconds) {
  const double heading = camera_->heading;
  const Vec3 forward(-std::sin(heading), 0, -std::cos(heading));
  const double rate = SPEEDS[speed_].rate * (tree()->input().shift() ? QUICKER : 1);
  // A reference, so the steps below move the camera itself.
  Vec3& at = camera_->flight_position;
  at += (forward * motion.axis.y + cross(forward, UP) * motion.axis.x + UP * motion.climb) * seconds * rate;
  const Vec2 inside = field_->bounds.grown(BORDER).clamped({at.x, at.z});
  at.x = inside.x;
  at.z = inside.y;
  // Measured after the sideways limit, at the place where the camera really ends up. Rising ground
  // therefore lifts it, even when nothing was pressed to climb.
  const double ground = ground_at(at);
  at.y = clamp(at.y, ground + LOWEST, ground + HIGHEST);
}

// ---- Input

bool ObserverHud::accepts_input() const {
  return frame_->visible() && !overlay_open() && !roster_open();
}

bool ObserverHud::blocks_pointer(const Vec2& at) const {
  // visible_in_tree() also counts hidden parents, so while frame_ is hidden its panels block
  // nothing.
  return std::ranges::any_of(
      input_panels_, [&](const Control* panel) { return panel->visible_in_tree() && panel->covers(at); });
}

void ObserverHud::reset_motion() {
  if (!touch_) return;
  stick_->reset();
  climb_->reset();
  descend_->reset();
}

// ---- Recording

void ObserverHud::set_recording(bool on) {
  constexpr double HINT = 3;  // s
  // Recording can start only while input is accepted, but can be ended at any time, even under an
  // overlay.
  if (on == recording_ || (on && !accepts_input())) return;
  recording_ = on;
  frame_->set_visible(!on && in_battle_);
  if (on) {
    for (Node* counter : tree()->group("game_fps_overlay")) {
      // Only counters that are visible now are remembered, so show_counters() does not reveal one
      // that was already hidden.
      if (!counter->visible()) continue;
      hidden_counters_.push_back(counter);
      counter->set_visible(false);
    }
  } else {
    show_counters();
  }
  // An earlier countdown is stopped first. With recording switched on, off and on again within 3
  // s, it would otherwise hide the button that has just been shown.
  restore_hint_.stop();
  if (restore_) {
    restore_->set_visible(on);
    if (on) restore_hint_ = Tween(*this).wait(HINT).then([this] { restore_->set_visible(false); });
  }
  reset_motion();
  recording_changed.emit(on);
}

void ObserverHud::show_counters() {
  // A counter may have been freed during the recording, in which case its handle is empty and is
  // passed over.
  for (const Handle<Node>& counter : hidden_counters_)
    if (counter) counter->set_visible(true);
  hidden_counters_.clear();
}

void ObserverHud::leaving() {
  // The counters are found through the tree and not built here, so they would stay hidden if this
  // display left during a recording.
  show_counters();
}

// ---- What the battle tells

void ObserverHud::update_scores(const EncounterRules& rules, const std::vector<Member>& members,
                                const Member& player, bool countdown) {
  clock_->set_text(BattleUi::time_text(std::max(0.0, rules.duration() - rules.elapsed)));
  std::string score;
  if (kind.free_for_all) {
    score = Text::format("在场 %d/%d", int(std::ranges::count_if(members, watchable)), int(members.size()));
  } else if (kind.has_objective()) {
    const char* point = rules.contested ? "争夺中" : rules.owner < 0 ? "中立" : SIDES[rules.owner == 1];
    // Rounded up, so a side shows 0 only when nothing is left: 0.2 still reads 1.
    score = Text::format("蓝方 %d  ·  %s %s  ·  红方 %d", int(std::ceil(rules.tickets[0])), OBJECTIVE_NAME,
                         point, int(std::ceil(rules.tickets[1])));
  } else {
    int left[2]{};
    for (const Member& member : members) left[member.team == 1] += member.remaining();
    score = Text::format("蓝方剩余 %d  ·  红方剩余 %d", left[0], left[1]);
  }
  score_text_->set_text(score);
  refresh_lists(rules, members, player, countdown);
}

void ObserverHud::banner(std::string_view message, bool) {
  banner_->set_text(message);
  banner_->set_visible(!message.empty());
}

void ObserverHud::show_combat(bool fade_loading) {
  MatchHud::show_combat(fade_loading);
  score_->set_visible(true);
  in_battle_ = true;
  // A recording that is already on stays undisturbed; in_battle_ lets set_recording(false) show
  // the frame later.
  frame_->set_visible(!recording_);
}

void ObserverHud::show_results(const EncounterRules& rules, const std::vector<Member>& members,
                               const Member& player) {
  // Ended first, so that the counters return and listeners hear of it before the results appear.
  set_recording(false);
  in_battle_ = false;
  frame_->set_visible(false);
  MatchHud::show_results(rules, members, player);
}

}  // namespace tess
