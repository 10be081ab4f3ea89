/*
 * Builds the battle's controls once, places them by the player's layout and keeps their text,
 * visibility and locks in step with the driven vehicle. action() and picker() enter what they make
 * in controls_ under its layout id, and placing, hit tests and resets walk through that map. A
 * push becomes an order to the screen, a flag in driving.held that lasts until release, or both;
 * the stick is read at each step instead. The refresh helpers dereference the driven vehicle
 * unchecked, so they have to be reached through refresh(), which returns early without one.
 */
#include "combat/display/combat_buttons.hpp"

#include "combat/combat_screen.hpp"
#include "combat/display/driver_menus.hpp"
#include "combat/display/readouts.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/system/window.hpp"
#include "settings/combat_layout.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/direction_pad.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/touch_menu.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

BoxStyle round_box(const Color& fill, const Color& edge = UI::ACCENT) {
  return {fill, edge, Sides::all(1), 40, Sides::of(8, 6)};
}

// Long names keep their lines, whatever happens to the button.
void narrow_margins(Button& button) {
  for (const LookEntry<BoxStyle> state :
       {Look::BOX, Look::BOX_HOVERED, Look::BOX_PRESSED, Look::BOX_DISABLED}) {
    // Works on a copy of the theme's style, so the new margins stay with this button. The lookup
    // is dereferenced unchecked: the theme must hold a Button style for each of these four states.
    BoxStyle box = *UI::theme()->find("Button")->find(state);
    box.margins = {5, 4, 1, 4};
    button.set(state, box);
  }
}

void mark_chosen(Button& view, bool chosen) {
  if (chosen)
    view.set(Look::BOX, UI::rail_style(rgb(0x5d4626), UI::ACCENT));
  else
    view.clear(Look::BOX);
}

}  // namespace

CombatButtons::CombatButtons(CombatScreen& screen, bool touch) : screen_(screen), touch_(touch) {
  set_touch(Touch::IGNORE);
  using Held = Driving::Held;
  if (touch_) {
    std::unique_ptr<Stick> stick =
        Preferences::live.direction_buttons ? std::make_unique<DirectionPad>() : std::make_unique<Stick>();
    stick_ = &add(std::move(stick));
    stick_->can_begin = [this] {
      // begin_battle_touch() is asked first, and driven() is dereferenced only once it has agreed.
      return screen_.begin_battle_touch() && !screen_.driven()->operation_locked();
    };
    controls_["move"] = stick_;
  }
  add_fire();
  group_ = &action(
      "salvo", "齐射", "", [](auto& battle) { battle.order("salvo"); }, &Held::salvo);
  machine_gun_ = &action(
      "bow", "机枪", "", [](auto& battle) { battle.order("mg"); }, &Held::machine_gun);
  // Gives no order of its own; a push does nothing but set held.brake until release.
  brake_ = &action("brake", "制动", "", nullptr, &Held::brake);
  engine_ = &action("engine", "关闭发动机", "", [](auto& battle) { battle.order("engine"); });
  free_view_ =
      &action("free_view", "自由视角", "battle", [](auto& battle) { battle.driving.toggle_free_look(); });
  scope_ = &action("scope", "火炮瞄准镜", "", [](auto& battle) { battle.gun_sight.toggle(); });
  free_view_->set_tooltip("炮塔不跟随视角（V）");
  scope_->set(Look::ICON_WIDTH, 18);
  measure_ = &action("measure", "测距", "range", [](auto& battle) { battle.ranging.measure(); });
  measure_->set_tooltip("主动测距（F3）");
  UI::set_font_size(*measure_, 13);  // it also tells the reading
  arc_ = &action("arc", "直射", "", [](auto& battle) { battle.ranging.toggle_high_arc(); });
  arc_->set_tooltip("切换榴弹炮直射与曲射（F4）");
  add_work();
  // The index is a position in kinds_, as guns below use one in gun_ids_. The refresh helpers must
  // therefore keep each list in the same order as the entries of its picker.
  rounds_ = &picker("ammo", [this](int index) { screen_.firing.choose_round(kinds_[index]); });
  rounds_->set_name("Ammunition");
  rounds_->set_tooltip("弹药（T）");
  guns_ = &picker("gun", [this](int index) { screen_.firing.choose_gun(gun_ids_[index]); });
  guns_->set_tooltip(screen_.competitive ? "武器" : "武器（Tab）");  // in a battle that key opens the roster
}

// ---- Building

TouchAction& CombatButtons::action(std::string_view id, std::string_view text, std::string_view icon,
                                   void (*pushed)(CombatScreen&), Hold Driving::Held::*held) {
  // The id is kept as a view in controls_, so its text has to outlive this object; the callers
  // pass literals. As pushed is a plain function pointer, the lambdas given for it cannot capture
  // anything and get the screen as their argument.
  TouchAction& made = add<TouchAction>(id, text);
  if (!icon.empty()) UI::with_icon(made, icon);
  made.can_begin = [this] { return screen_.begin_battle_touch(); };
  made.pushed.connect(this, [this, pushed, held] {
    // The flag is set before the order goes out. For the fire button, a push sets held.fire and
    // then orders "fire", and the release clears the flag without a further order.
    if (held) screen_.driving.held.*held = true;
    if (pushed) pushed(screen_);
  });
  if (held) made.released.connect(this, [this, held] { screen_.driving.held.*held = false; });
  controls_[id] = &made;
  return made;
}

void CombatButtons::add_fire() {
  fire_ = &action(
      "fire", "开火", "gun", [](auto& battle) { battle.order("fire"); }, &Driving::Held::fire);
  UI::set_font_size(*fire_, 24);
  fire_->set(Look::BOX, round_box({0.28, 0.2, 0.11, 0.94}));
  fire_->set(Look::BOX_HOVERED, round_box(rgb(0x6e5128)));
  fire_->set(Look::BOX_PRESSED, round_box(rgb(0xab8249)));
  fire_->set(Look::BOX_DISABLED, round_box({0.11, 0.11, 0.1, 0.94}, UI::SEAM));
}

void CombatButtons::add_work() {
  repair_ = &action("repair", "维修", "repair", [](auto& battle) { battle.work.toggle(BattleWork::REPAIR); });
  repair_->set_tooltip("停稳后维修（F）");
  extinguish_ = &action("extinguish", "灭火", "extinguish",
                        [](auto& battle) { battle.work.toggle(BattleWork::EXTINGUISH); });
  smoke_ = &action("smoke", "烟雾弹", "smoke", [](auto& battle) { battle.work.fire_smoke(); });
  UI::set_font_size(*smoke_, 13);  // it also counts
  hatch_ = &action("hatch", "开舱门", "", [](auto& battle) { battle.order("hatch"); });
  hatch_->set_tooltip(RunFacts::has("mobile") ? "开合可用舱门" : "开合可用舱门（Q）");

  smoke_group_ = &add<MenuButton>("smoke_group");
  PopupMenu& rules = smoke_group_->menu();
  // The menu is filled anew before each opening, so its entries fit the vehicle driven at that
  // moment.
  smoke_group_->about_to_open.connect(this, [this, &rules] { DriverMenus::fill_smoke(screen_, rules); });
  rules.about_to_show.connect(this, [this] { screen_.reset_gestures(); });
  rules.chosen.connect(this, [this](int rule) { screen_.work.choose_smoke_rule(rule); });
  UI::touch_menu(*smoke_group_, rules);
  screen_.overlays.watch(rules);
  controls_["smoke_group"] = smoke_group_;
}

OptionPicker& CombatButtons::picker(std::string_view id, std::function<void(int)> chosen) {
  // Starts without entries and with nothing selected; refresh_guns() and refresh_rounds() supply
  // both later.
  OptionPicker& made = UI::options(*this, {}, -1, std::move(chosen));
  UI::set_font_size(made, 13);  // the names are long
  made.set_wrap(Wrap::WORDS, 2);
  narrow_margins(made);
  made.menu().about_to_show.connect(this, [this] { screen_.reset_gestures(); });
  screen_.overlays.watch(made.menu());
  controls_[id] = &made;
  return made;
}

// ---- Places

void CombatButtons::ready() {
  resized.connect(this, &CombatButtons::place_all);
  // Cutouts can change while the size stays the same, so resized alone would not be enough.
  UI::watch_cutout(*this, [this] { place_all(); });
  place_all();
}

void CombatButtons::notice(Notice notice) {
  // place_all() reads the layout from the preferences each time, so a layout changed while the
  // focus was elsewhere takes effect on return.
  if (notice == Notice::FOCUS_GAINED || notice == Notice::RESIZED) place_all();
}

void CombatButtons::place_all() {
  // Before the first layout there is no extent to place anything in; the resize that follows calls
  // this again.
  if (size().x <= 0 || size().y <= 0) return;
  const Dict& layout = Preferences::live.combat_layout;
  const std::vector<Rect> cutouts = UI::side_cutouts();
  const double middle = UI::visible_rect().center().x, scale = Window::current()->content_scale();
  const auto wanted = [&](std::string_view id) { return CombatLayout::bounds(layout, id, size(), scale); };
  // What has to make room for a camera pushes its neighbours, or it would lie below them.
  const auto pushed = [&](const Rect& place) {
    // Looks at the controls that share some height with this place and lie on the same half, the
    // one being placed included, and takes the largest push. Left padding counts as positive and
    // right padding as negative. If this button needs 12 at the left and its neighbour 30, both
    // get 30 and keep their distance.
    double most = 0;
    for (const auto& [id, control] : controls_) {
      const Rect other = wanted(id);
      const bool beside = other.low.y < place.high.y && other.high.y > place.low.y;
      if (!beside || (other.center().x < size().x / 2) != (place.center().x < size().x / 2)) continue;
      // Wanted places are relative to this control while cutouts are on the screen, hence the
      // shift by the screen corner before they are compared.
      const UI::SidePadding inset = UI::side_padding(other.moved(screen_rect().low), cutouts, middle);
      if (const double push = inset.left - inset.right; std::abs(push) > std::abs(most)) most = push;
    }
    return most;
  };
  for (auto& [id, control] : controls_) {
    const Rect place = wanted(id);
    const Vec2 extent = place.size(), nominal = CombatLayout::nominal(layout, id);
    // The inner max keeps the range valid when a button is wider than the whole control; it then
    // starts at 0.
    const double x = clamp(place.low.x + pushed(place), 0, std::max(0.0, size().x - extent.x));
    // The control is laid out at its nominal size and then scaled, so text and margins grow along
    // with it. A nominal width of 80 and a wanted width of 120 give a scale of 1.5. Width alone
    // decides the scale, so the nominal width must not be zero.
    control->set_minimum_size(nominal);
    control->place({0, 0, 0, 0}, {x, place.low.y, x + nominal.x, place.low.y + nominal.y});
    control->set_scale(extent.x / nominal.x);
  }
}

bool CombatButtons::covers_any(const Vec2& at) const {
  return std::ranges::any_of(controls_, [&](const auto& entry) {
    // Hidden buttons keep their place in the map but must not take touches away from the battle.
    return entry.second->visible_in_tree() && entry.second->covers(at);
  });
}

double CombatButtons::usual_top() const {
  const double scale = Window::current()->content_scale();
  // The empty layout leaves out what the player has moved, so the result depends on size and scale
  // but not on his arrangement.
  return screen_rect().low.y + CombatLayout::bounds({}, touch_ ? "arc" : "free_view", size(), scale).low.y;
}

// Uses the places as they are now, so place_all() must have run. A button counts if it overlaps
// the card sideways and its centre is below the card's upper edge. With such buttons at 300 and
// 220 the result is 220; with none it is the lower edge of this control.
double CombatButtons::top_below(const Control& card) const {
  const Rect above = card.screen_rect();
  double top = screen_rect().high.y;
  for (const auto& [id, control] : controls_) {
    const Rect place = control->screen_rect();
    if (control->visible_in_tree() && place.low.x < above.high.x && above.low.x < place.high.x &&
        place.center().y > above.low.y)
      top = std::min(top, place.low.y);
  }
  return top;
}

// ---- Hands

void CombatButtons::step(double) {
  if (stick_) screen_.driving.held.stick = stick_->value();
}

void CombatButtons::reset() {
  if (stick_) stick_->reset();
  for (auto& [id, control] : controls_)
    if (auto* button = dynamic_cast<TouchAction*>(control)) button->reset();
}

// ---- What they say

void CombatButtons::refresh() {
  const Vehicle* vehicle = screen_.driven();
  if (!vehicle) return;
  // An open inspection locks the controls just as the vehicle's own lock does, but the view, range
  // and arc buttons below heed the inspection alone.
  const bool locked = vehicle->operation_locked() || screen_.overlays.is_open(Overlays::INSPECTION);
  for (TouchAction* button : {fire_, group_, machine_gun_, brake_, engine_}) button->set_disabled(locked);
  for (TouchAction* button : {free_view_, measure_, arc_})
    button->set_disabled(screen_.overlays.is_open(Overlays::INSPECTION));
  if (stick_) {
    // step() hands on the stick's value all the time, so a stick held since before the lock has to
    // be let go here.
    if (locked) stick_->reset();
    stick_->set_tint(locked ? Color{0.62, 0.62, 0.62, 0.75} : Color{1, 1, 1});
  }
  brake_->set_visible(touch_);

  engine_->set_text(Readouts::engine_command(*vehicle));
  engine_->set_tooltip(Readouts::engine(*vehicle) + "（E）");
  free_view_->set_text(screen_.camera().free_look ? "返回瞄准" : "自由视角");
  mark_chosen(*free_view_, screen_.camera().free_look);
  // Has to come before refresh_rounds(), which reads the gun_ids_ that are set here.
  refresh_guns(locked);
  refresh_rounds(locked);
  refresh_sights(locked);
  // Gets the inspection alone, so that operation_locked() does not bar repair and firefighting;
  // the hatch asks for that lock itself.
  refresh_work(screen_.overlays.is_open(Overlays::INSPECTION));
  refresh_smoke(locked);

  machine_gun_->set_visible(touch_ && vehicle->gunnery.has_machine_gun());
  // What follows concerns the machine gun alone. Anything else added below would go stale whenever
  // this button is hidden.
  if (!machine_gun_->visible()) return;
  const Gunnery::MachineGunReadout gun = vehicle->gunnery.machine_gun_readout();
  // Reloading goes before heat: a gun that is both hot and reloading shows the seconds left, and
  // the round count appears when neither holds.
  machine_gun_->set_text(gun.reload > 0 ? Text::format("机枪 %.1fs", gun.reload)
                         : gun.hot      ? "机枪冷却"
                                        : Text::format("机枪 %d/%d", gun.count, gun.total));
  machine_gun_->set_tooltip((RunFacts::has("mobile") ? "按住开火 · " : "按住开火（M） · ") + gun.status);
}

void CombatButtons::refresh_guns(bool locked) {
  const Vehicle& vehicle = *screen_.driven();
  std::vector<int> ids = screen_.firing.guns();
  // Labels are rebuilt only when the set of guns changes, while the selection below is set on
  // every refresh. After the move the ids must be read from gun_ids_.
  if (ids != gun_ids_) {
    gun_ids_ = std::move(ids);
    std::vector<std::string> labels;
    for (const int id : gun_ids_) labels.push_back(WeaponLayout::label(vehicle.design(), "guns", id));
    guns_->set_entries(labels);
  }
  const auto now = std::ranges::find(gun_ids_, vehicle.gunnery.active_gun);
  // An active gun that is not on offer selects -1, the same as no choice.
  guns_->select(now == gun_ids_.end() ? -1 : int(now - gun_ids_.begin()));
  // With a single gun there is nothing to pick, so the picker goes.
  guns_->set_visible(gun_ids_.size() > 1);
  guns_->set_disabled(locked);

  const WeaponState* weapon = vehicle.gunnery.current_weapon();
  fire_->set_visible(touch_ && !gun_ids_.empty());
  label_fire(weapon && weapon->automatic());
  group_->set_visible(touch_ && screen_.firing.has_group());
  group_->set_text(Text::format("齐射 %d", screen_.firing.group()));
}

void CombatButtons::label_fire(bool held) {
  const std::string_view text = held ? "按住开火" : "开火";
  // The font changes together with the text, so equal text means the size is right too. This holds
  // from the start, as add_fire() builds the button with the short text at size 24.
  if (fire_->text() == text) return;
  fire_->set_text(text);
  UI::set_font_size(*fire_, held ? 17 : 24);  // the button is as wide for both
}

void CombatButtons::refresh_sights(bool locked) {
  const GunSight& sight = screen_.gun_sight;
  scope_->set_visible(touch_);
  scope_->set_disabled(locked);
  scope_->set_text(sight.is_open() ? Text::format("%.1f×", sight.magnification()) : "火炮瞄准镜");
  scope_->set_tooltip(sight.is_open() ? "退出火炮瞄准镜" : "进入火炮瞄准镜");
  scope_->set_icon(sight.is_open() ? UI::icon("battle") : nullptr);
  mark_chosen(*scope_, sight.is_open());

  const Ranging& ranging = screen_.ranging;
  measure_->set_visible(touch_ && ranging.can_measure());
  const std::optional<Ranging::Sample>& sample = ranging.sample();
  // The last reading takes the place of the name, such as "激光 850 m"; without a sample the name
  // returns.
  measure_->set_text(sample ? Text::format("%s %d m", sample->laser ? "激光" : "光学", sample->readout)
                            : "测距");
  // Unlike its neighbours this one is hidden by the lock instead of greyed out.
  arc_->set_visible(touch_ && !locked && ranging.has_high_arc());
  arc_->set_text(screen_.driven()->gunnery.high_arc(screen_.driven()->gunnery.active_gun) ? "曲射" : "直射");
}

void CombatButtons::refresh_work(bool inspecting) {
  const Vehicle& vehicle = *screen_.driven();
  const BattleWork& work = vehicle.work;
  const bool burns = !vehicle.damage.fires.empty(), idle = work.mode == BattleWork::NONE;
  const Dict& layout = Preferences::live.combat_layout;
  const auto show = [&](TouchAction& button, BattleWork::Mode mode, bool possible, bool wanted) {
    // Work under way can be given up even if it could not be begun now, so possible is asked only
    // when idle. While a repair runs, extinguishing therefore stays disabled, and the other way
    // round.
    const bool usable = !inspecting && !vehicle.wrecked() && (work.mode == mode || (idle && possible));
    button.set_disabled(!usable);
    // A wanted button is shown even when it cannot be used. If the vehicle burns and no
    // extinguisher is left, extinguish appears disabled and its tooltip gives the reason. On
    // touch, a place in the player's layout is enough to show it.
    button.set_visible(usable || wanted ||
                       (touch_ && layout.has(mode == BattleWork::REPAIR ? "repair" : "extinguish")));
  };
  repair_->set_text(work.mode == BattleWork::REPAIR ? "取消维修" : "维修");
  show(*repair_, BattleWork::REPAIR, work.available(vehicle), false);

  const bool bottles = work.extinguishers(vehicle) > 0;
  extinguish_->set_text(work.mode == BattleWork::EXTINGUISH ? "取消灭火" : "灭火");
  extinguish_->set_tooltip(bottles ? "停车后灭火（K）" : "没有可用灭火器，无法灭火。");
  show(*extinguish_, BattleWork::EXTINGUISH, burns && bottles, burns);

  const Hatches::Summary hatches = vehicle.hatches.summary();
  hatch_->set_visible(touch_ && hatches.covers > 0);
  hatch_->set_disabled(inspecting || vehicle.operation_locked() || hatches.working == 0);
  // One open hatch is enough to offer closing. Damage is asked first, so with no working hatch the
  // text does not promise either.
  hatch_->set_text(hatches.working == 0 ? "舱门受损" : hatches.open > 0 ? "关舱门" : "开舱门");
}

void CombatButtons::refresh_smoke(bool locked) {
  const Vehicle& vehicle = *screen_.driven();
  const SmokeControl& smoke = vehicle.smoke;
  const bool shown = touch_ && !vehicle.model.accessories.smoke_launchers.empty();
  smoke_->set_visible(shown);
  smoke_group_->set_visible(shown);
  // The readout below is needed for nothing but these two hidden buttons.
  if (!shown) return;
  const SmokeControl::Readout tubes = smoke.readout(vehicle);
  smoke_->set_text(Text::format("烟雾弹 %d/%d", tubes.loaded, tubes.tubes));
  smoke_->set_tooltip(Text::format("可用 %d · 已装弹 %d · 发射（L）", tubes.usable, tubes.loaded));
  smoke_->set_disabled(locked || tubes.usable == 0 || smoke.running());
  // The lock does not matter here: groups and rules can still be looked up, and only a running
  // sequence closes the menu.
  smoke_group_->set_disabled(smoke.running());
  smoke_group_->set_text(smoke.running()
                             ? std::string("编排执行中")
                             : Text::format("%d组 · %s", smoke.group, Smoke::MODES[smoke.mode(vehicle)]));
}

void CombatButtons::refresh_rounds(bool locked) {
  const WeaponState* weapon = screen_.driven()->gunnery.current_weapon();
  // gun_ids_ comes from refresh_guns() in the same refresh. Without a current weapon the picker is
  // hidden and its old entries stay untouched.
  rounds_->set_visible(weapon && !gun_ids_.empty());
  if (!weapon) return;
  std::vector<RoundKind> kinds = Arms::ammo_types(weapon->gun);
  if (kinds != kinds_) {
    kinds_ = std::move(kinds);
    // Blank entries suffice, because the loop below writes each text on every refresh to keep the
    // counts current.
    rounds_->set_entries(std::vector<std::string>(kinds_.size()));
  }
  for (int index = 0; index < int(kinds_.size()); ++index) {
    const int left = weapon->stock.count(kinds_[index]);
    rounds_->set_entry_text(index, Text::format("%s · %d", Arms::ammo_name(kinds_[index]), left));
    // A kind that has run out stays listed with 0, so the positions still match kinds_.
    rounds_->set_entry_disabled(index, left == 0);
  }
  rounds_->select(int(std::ranges::find(kinds_, weapon->kind) - kinds_.begin()));
  rounds_->set_disabled(locked);
}

}  // namespace tess
