#include "combat/hud.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "combat/display/readouts.hpp"
#include "combat/orders.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/touch_menu.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr double REFRESH_SECONDS = 0.1;
constexpr double GAP = 8;  // between the cards at the right and the buttons

Color surface() {
  return UI::BACK.with_alpha(Preferences::live.hud_opacity);
}

bool has_touch() {
  return RunFacts::has("mobile") || Preferences::live.show_touch_controls;
}

// Another vehicle that was hit: only the range has some that are there for it.
std::string struck_name(const CombatScreen& screen) {
  return screen.competitive ? "目标" : "靶车";
}

}  // namespace

// ---- Building

Hud::Hud(CombatScreen& screen) : screen_(screen) {
  set_name("HUD");
  frame_ = &UI::root(*this, UI::BATTLE_DISPLAY, 10, true);
  build_marks();
  build_cards();
  buttons_ = &frame_->add(std::make_unique<CombatButtons>(screen, has_touch()));
  hits_ = &layer().add<HitFeedback>("HitConfirmation");
  UI::watch_cutout(*frame_, [this] { hits_->reposition(); });
}

void Hud::build_marks() {
  reticle_ = &layer().insert(0, std::make_unique<Reticle>());
  predicted_ = &layer().insert(0, std::make_unique<PredictedImpact>());
  last_impact_ = &layer().insert(0, std::make_unique<ImpactDistance>());
  for (Control* mark : std::initializer_list<Control*>{reticle_, predicted_, last_impact_}) {
    mark->set_theme(UI::theme());
    mark->set_visible(false);
  }
}

void Hud::build_cards() {
  Column& page = UI::column(*frame_);
  Row& top = UI::row(UI::cutout_row(page));
  Column& left = UI::column(top);
  instruments_ = &left.add<Instruments>("instruments", screen_.battlefield().map_title, surface());
  instruments_->unfolded.connect(this, &Hud::refresh_soon);
  hit_card_ = &left.add<HitCard>("hit");
  hit_card_->set_visible(false);
  hit_card_->more_wanted.connect(this, [this] {
    screen_.inspection.details = !screen_.inspection.details;
    show_inspection();
    refresh_soon();
  });
  if (screen_.on_battle_map()) {
    const Battlefield& map = screen_.battlefield();
    const std::string& picture = screen_.free_for_all() ? map.open_minimap : map.minimap_picture;
    minimap_ = &left.add<BattleMinimap>(
        "minimap", Texture::load(picture, {.filter = Texture::Filter::MIPMAPS}), map.bounds);
  }
  UI::spacer(top);

  Column& right = UI::column(top);
  toolbar_ = &UI::row(right);
  toolbar_->set_fit(Fit::END, Fit::BEGIN);
  const char* way_out = screen_.competitive ? "退出战斗" : screen_.on_battle_map() ? "主菜单" : "返回车间";
  exit_ = &UI::with_icon(UI::button(*toolbar_, way_out, [this] { screen_.return_requested.emit(); }), "back");
  analysis_ = &toolbar_->add_before(*exit_, std::make_unique<Button>("命中分析"));
  UI::with_icon(*analysis_, "detail");
  analysis_->set_tooltip(Text::format("命中%s或承受来弹后可查看 · J", struck_name(screen_)));
  analysis_->pressed.connect(this, [this] { screen_.inspection.toggle(); });
  inside_ = &toolbar_->add_before(*exit_, std::make_unique<Button>("内构"));
  UI::with_icon(*inside_, "inspect");
  inside_->set_toggles(true);
  inside_->set_tooltip("显示或隐藏本车内构 · I");
  inside_->pressed.connect(this, [this] { screen_.inspection.toggle_cutaway(); });
  screen_.inspection.changed.connect(this, &Hud::show_inspection);
  screen_.inspection.changed.connect(this, &Hud::refresh_soon);
  menu_ = &add_menu("辅助");
  menus_ = std::make_unique<DriverMenus>(screen_, layer(), *menu_);
  menu_->about_to_open.connect(this, &Hud::fill_menu);
  menu_->menu().chosen.connect(this, &Hud::order);
  condition_ = &right.add<ConditionCard>("condition", surface());

  condition_->unfolded.connect(this, &Hud::refresh_soon);

  UI::spacer(page, true);
  const std::string hints = has_touch() ? "" : Orders::key_hints();
  feedback_ = &page.add<Feedback>("feedback", surface(), hints);
}

// ---- Menus

MenuButton& Hud::add_menu(std::string_view text) {
  MenuButton& made = toolbar_->add_before(*exit_, std::make_unique<MenuButton>(text));
  UI::with_icon(made, "settings", 17);
  made.set_minimum_size({0, 44});
  PopupMenu& list = made.menu();
  list.about_to_show.connect(this, [this] { screen_.reset_gestures(); });
  list.chosen.connect([](int) { GameAudio::get().ui("choose"); });
  UI::touch_menu(made, list);
  screen_.overlays.watch(list);
  return made;
}

void Hud::fill_menu() {
  PopupMenu& list = menu_->menu();
  list.clear_items();
  std::string busy = screen_.driven() ? screen_.driven()->operation_fault() : "";
  if (screen_.overlays.is_open(Overlays::INSPECTION)) busy = "命中分析中";
  int id = -1;
  for (const Order& order : Orders::all()) {
    ++id;
    std::string text = order.caption ? order.caption(screen_) : std::string(order.menu);
    if (text.empty()) continue;
    text = Orders::with_key(text, order.key);
    const std::string fault = !order.fault ? "" : busy.empty() ? order.fault(screen_) : busy;
    if (!fault.empty()) text += " · " + fault;
    if (order.ticked)
      list.add_tick(text, id, order.ticked(screen_));
    else
      list.add_item(text, id);
    list.set_item_disabled(list.items().size() - 1, !fault.empty());
  }
}

void Hud::order(int index) {
  // Once the menu has closed: some orders open another one.
  call_later(this, [this, index] { Orders::all()[index].act(screen_); });
}

// ---- Running

bool Hud::covers(const Vec2& at) const {
  const auto under = [&](const Control& control) { return control.visible_in_tree() && control.covers(at); };
  return under(*instruments_) || under(*hit_card_) || under(*toolbar_) || under(*condition_) ||
         under(*feedback_) || buttons_->covers_any(at) || screen_.gun_sight.near_keys(at);
}

double Hud::told_from() const {
  if (!feedback_->visible_in_tree()) return INF;
  return std::min(feedback_->screen_rect().low.y, screen_.gun_sight.keys_from());
}

void Hud::show_buttons(bool shown) {
  buttons_->set_visible(shown);
  if (shown) buttons_->place_all();
}

void Hud::show(bool shown, bool hits) {
  layer().set_visible(shown || hits);
  frame_->set_visible(shown);
  if (shown) return;
  for (Control* mark : std::initializer_list<Control*>{reticle_, predicted_, last_impact_})
    mark->set_visible(false);
}

void Hud::update(double seconds) {
  Vehicle* vehicle = screen_.driven();
  if (!vehicle) return;
  screen_.impacts.marker.left -= seconds;
  place_marks(*vehicle);
  screen_.gun_sight.keep_keys_above(feedback_->screen_rect().low.y);
  wait_ -= seconds;
  if (wait_ > 0) return;
  wait_ = REFRESH_SECONDS;
  refresh(*vehicle);
}

bool Hud::sees(const Vec3& point) const {
  const OrbitCamera& camera = screen_.camera();
  return camera.in_view(point) && screen_.gun_sight.shows(camera.to_screen(point)) &&
         screen_.smoke().transmission(camera.world_position(), point) >= SmokeField::DETECTION_LIMIT;
}

void Hud::place_marks(const Vehicle& vehicle) {
  const OrbitCamera& camera = screen_.camera();
  const Overlays& overlays = screen_.overlays;
  const bool testing = overlays.is_open(Overlays::LAB);
  const int gun = vehicle.gunnery.sight_weapon();
  const bool aims = !vehicle.operation_locked() && !testing && !overlays.is_open(Overlays::FLEET) &&
                    !overlays.is_open(Overlays::INSPECTION) && !camera.free_look && !camera.observing() &&
                    (gun || camera.scoped());
  reticle_->set_visible(aims);
  if (aims) reticle_->set_position(camera.aim_screen_position());

  const std::optional<Driving::Prediction>& next = screen_.driving.predicted_impact();
  predicted_->set_visible(aims && next && next->gun == gun && sees(next->point));
  if (predicted_->visible()) predicted_->set_position(camera.to_screen(next->point));

  const Impacts::Marker& last = screen_.impacts.marker;
  last_impact_->set_visible(false);
  if (screen_.impacts.show_marker && last.left > 0 && !testing && sees(last.point))
    last_impact_->show_over(camera.to_screen(last.point), last.distance, last.left);
}

void Hud::show_inspection() {
  const HitInspection& inspection = screen_.inspection;
  const Vehicle *inspected = inspection.vehicle(), *driven = screen_.driven();
  const Fleet::Item* item = inspected ? screen_.fleet.item_of(*inspected) : nullptr;
  const bool own = item && item->role == Fleet::Role::DRIVER;  // also the one that he has lost
  hit_card_->set_visible(inspected != nullptr);
  if (inspected)
    hit_card_->show(own ? "本车命中" : struck_name(screen_) + "命中", inspection.report(),
                    inspection.details);
  analysis_->set_text(inspected ? "退出分析" : "命中分析");
  analysis_->set_disabled(!inspected && !inspection.possible());
  inside_->set_on(driven && driven->model.cutaway.active());
  condition_->set_title(!inspected || own ? "本车内构" : struck_name(screen_) + "内构");
}

void Hud::refresh(Vehicle& vehicle) {
  show_inspection();
  screen_.inspection.refresh();
  if (minimap_) {
    minimap_->vehicle = &vehicle;
    minimap_->redraw();
  }
  instruments_->show(vehicle, reticle_->visible() ? screen_.ranging.arc_status() : "");
  condition_->show(screen_.inspection.vehicle() ? *screen_.inspection.vehicle() : vehicle);
  feedback_->show_crew(Readouts::crew_changes(vehicle));
  feedback_->show_work(Readouts::work(vehicle), vehicle.work.progress());
  if (buttons_->size().y > 0) condition_->keep_above(buttons_->usual_top() - GAP);
  const double room = buttons_->top_below(*instruments_) - instruments_->screen_rect().high.y - 2 * GAP;
  hit_card_->fit(room);
  if (minimap_) minimap_->fit(screen_.inspection.vehicle() ? 0 : room);
  buttons_->refresh();
  if (!screen_.competitive) screen_.fleet.refresh_tags();
  const WeaponState* weapon = vehicle.gunnery.current_weapon();
  const std::optional<Ranging::Sample>& measured = screen_.ranging.sample();
  reticle_->make_room(screen_.gun_sight.is_open());
  // The gun stays laid for a reading until there is another.
  const bool old = screen_.ranging.aim_has_moved();
  reticle_->show_range(measured ? Text::format(old ? "装定 %d m" : "%d m", measured->readout) : "", old);
  reticle_->show_loading(weapon ? 1 - weapon->load_progress : 1);
}

}  // namespace tess
