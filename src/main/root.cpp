/*
 * Decides which screen the player sees and carries him from one to the next. Screens only emit
 * wishes; the show_… methods answer them by building a screen, wiring its signals and handing it
 * to switch_to(), which covers the change and replaces `screen_`. Battles and drives go a longer
 * way out: leave() locks the exit with `leaving_field_`, and a coroutine takes the field apart
 * over several frames before the next screen is built. Coroutines hold handles and test them after
 * waiting, since a screen may be gone by then. The design and its steps live here, so they outlast
 * any single workshop.
 */
#include "main/root.hpp"

#include <filesystem>

#include "audio/game_audio.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/preparation.hpp"
#include "engine/scene/timer.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/loader.hpp"
#include "engine/system/window.hpp"
#include "main/draft_keeper.hpp"
#include "main/fps_overlay.hpp"
#include "main/run_reports.hpp"
#include "maps/battle_maps.hpp"
#include "settings/compatibility.hpp"
#include "settings/preferences.hpp"
#include "sharing/share_files.hpp"
#include "ui/kit/touch_menu.hpp"
#include "ui/kit/unwritten.hpp"
#include "vehicle/compiler/blueprint_cache.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/model/prototype.hpp"

namespace tess {

namespace {

constexpr double REPORT_SECONDS = 10;
constexpr int LONG_COVER = 400;  // ms; one that stays longer shows how far things are
constexpr double BAR_WIDTH = 240;

constexpr const char* TO_WORKSHOP = "正在返回车间…";
constexpr const char* TO_MENU = "正在返回主菜单…";
constexpr const char* TO_LOBBY = "正在返回联机大厅…";
constexpr const char* OUT_OF_BATTLE = "正在退出战斗…";
constexpr const char* RESTORED = "已恢复上次未保存的设计。";
constexpr const char* EARLIER = "撤销可找回更早的一份。";
constexpr const char* NOT_YET = "这一部分尚未开放。";

// Nothing when the map is unknown or its scene cannot be loaded.
LoadedMap load_map(std::string_view id) {
  const BattleMaps::Entry* entry = BattleMaps::find(id);
  if (!entry) return {};
  return {entry->scene(), Loader::take(entry->scene())};
}

// An empty path counts as "town". A scene that the table doesn't list is named after its folder:
// "maps/harbour/scene.bin" would give "harbour".
std::string map_name(const LoadedMap& map) {
  if (map.path.empty()) return "town";
  for (const BattleMaps::Entry& entry : BattleMaps::MAPS)
    if (entry.scene() == map.path) return entry.id;
  return std::filesystem::path(map.path).parent_path().filename();
}

std::string battle_name(const FieldScreen& battle) {
  return (battle.free_for_all() ? "ffa/" : "3v3/") + map_name(battle.map);
}

}  // namespace

// The draft keeper shares `steps_` and refills the design record it is given, so a draft that it
// takes up reaches the next workshop through these two.
Root::Root() : design(Design::blank()), drafts_(add<DraftKeeper>("drafts", design, steps_)) {
  steps_->begin(design);
  drafts_.not_kept.connect(this, &Root::warn_of_drafts);
}

// ---- Start

void Root::ready() {
  Files::clear_unfinished(Files::user());
  if (MatchService* session = tree()->service<MatchService>(MatchService::NAME)) {
    session->match_requested.connect(this, &Root::open_online_match);
    // The session may outlive this node, hence the handle; without a root nothing holds a match
    // back.
    session->can_begin = [root = Handle<Root>(this)] { return !root || root->can_begin_match(); };
  }
  if (RunFacts::has("android")) Window::current()->set_fullscreen(true);
  // This goes before the preferences are loaded: it reads the device facts that choose the
  // low-memory start, and carries out a pending reset of the graphics settings.
  start_reports();
  const bool no_graphics_card = Gpu::facts().software && Window::current()->on_screen();
  Preferences::load_values(Compatibility::low_memory_start(Compatibility::device), no_graphics_card);
  UI::apply_scale(Preferences::live.font_size_index, Preferences::live.ui_size_index);
  Graphics::apply(SceneView::main());

  if (Screens::thumbnails) thumbnails_ = add(Screens::thumbnails());
  access_ = &add<ReleaseAccess>("access");
  access_->entry_granted.connect(this, [this] {
    // Entry may be granted while a screen is already up; that one is not thrown away for the menu.
    if (!screen_) show_main_menu();
  });
  if (reports_) {
    reports_->stage("基础资源就绪", Compatibility::actual_renderer());
    record_state();
    reports_->stage_when_drawn(this, "首个引擎渲染帧", false, 1);
  }
  // Safe mode goes straight to the entry, without the intro.
  if (Graphics::safe_mode) return open_entry();
  intro_ = add<StartupIntro>("intro");
  intro_->revealing.connect(this, &Root::open_entry).once();
}

// Without a bridge `reports_` stays null, which is why each use of it is tested first.
void Root::start_reports() {
  TessmarkStability* bridge = Compatibility::bridge();
  Graphics::preferred_renderer = bridge ? bridge->renderer_preference() : 0;
  if (!bridge) return;
  Graphics::safe_mode = bridge->safe_launch();
  Compatibility::read_device(*bridge);
  if (bridge->graphics_reset_pending()) {
    // Only a reset that was written is reported as finished. If writing fails, this run falls back
    // to safe mode.
    Compatibility::reset_error = Preferences::reset_graphics() != FileError::NONE;
    if (Compatibility::reset_error)
      Graphics::safe_mode = true;
    else
      bridge->graphics_reset_finished();
  }
  bridge->memory_pressure.connect(this, &Root::trim_caches);
  reports_ = &add<RunReports>("reports", *bridge);
  Timer& clock = add<Timer>("report clock");
  clock.ended.connect(this, [this] { record_state(); });
  clock.repeat(REPORT_SECONDS);
}

void Root::open_entry() {
  add<FpsOverlay>("fps");
  access_->start();
  if (reports_ && access_->intercepts_back())
    reports_->stage_when_drawn(access_->first<Layer>(), "入口界面已渲染，可操作", true, 3);
}

// ---- Screens

void Root::show_main_menu() {
  if (!access_->allowed()) return;
  GameAudio::get().set_ambience("menu");
  auto made = std::make_unique<MainMenu>();
  MainMenu& menu = *made;
  menu.workshop_requested.connect(this, &Root::show_workshop);
  menu.battle_requested.connect_later(this, &Root::show_line_up);
  menu.online_requested.connect_later(this, &Root::show_online_lobby);
  menu.privacy_requested.connect(this, [this] { access_->show_policy(); });
  menu.quality_test_requested.connect(this, &Root::open_quality_test);

  // `reports_` is tested first, so the flag is not used up while there is nobody to report to.
  const bool first = reports_ && !std::exchange(menu_reported_, true);
  if (first) reports_->stage("开始构建主菜单");
  switch_to(std::move(made), "menu");
  if (first) reports_->stage_when_drawn(&menu, "主菜单已渲染，可操作", true, 3);
  if (ShareFiles::has_incoming()) call_later(this, &Root::receive_shared_vehicle);
}

void Root::show_workshop() {
  if (!access_->allowed() || !exists(bool(Screens::workshop), "制造车间")) return;
  GameAudio::get().set_ambience("workshop");
  std::unique_ptr<WorkshopScreen> workshop = Screens::workshop();
  // The exchange comes first, so drafts are taken up once a run and never over a design that the
  // player has worked on since. It must also precede the lines below that hand over the design and
  // its steps.
  const bool first = !std::exchange(workshop_seen_, true), restored = first && drafts_.take_up();
  if (restored) greeting_ = restored_text();
  // A greeting means that a draft was brought back, so the choice of a start is no longer offered,
  // now or on later visits.
  if (!greeting_.empty()) first_workshop_ = false;
  // Taken out as it is handed over: the next workshop does not greet again.
  workshop->greeting = std::exchange(greeting_, {});
  workshop->design = design;
  workshop->steps = steps_;
  workshop->design_changed.connect(&drafts_, &DraftKeeper::changed);
  workshop->offers_start = first_workshop_ && !ShareFiles::has_incoming();
  workshop->start_chosen.connect(this, [this] { first_workshop_ = false; });
  workshop->test_requested.connect(this, &Root::show_range);
  workshop->home_requested.connect(this, &Root::show_main_menu);
  switch_to(std::move(workshop), "workshop");
  // Only after switch_to(), because the question is laid over the new `screen_`.
  if (first && !restored && !drafts_.left_alone().empty()) offer_draft();
  if (ShareFiles::has_incoming()) call_later(this, &Root::receive_shared_vehicle);
}

// take_up() puts earlier designs on the undo list, so the hint about undoing appears only when
// there is something to go back to.
std::string Root::restored_text() const {
  return steps_->undo.empty() ? RESTORED : std::string(RESTORED) + EARLIER;
}

void Root::offer_draft() {
  const std::string text = "上次未保存的设计每次打开后，游戏都意外退出，所以没有自动打开。\n它保留在 " +
                           std::filesystem::path(drafts_.left_alone()).parent_path().string();
  UI::question(*screen_, "有一份设计没有打开", text, "再打开一次", [this] {
    if (!drafts_.take_up_anyway()) {
      UI::message(*screen_, "设计无法打开", "文件已损坏。");
      return;
    }
    // show_workshop() builds a second workshop around the recovered design. `workshop_seen_` is
    // already set by then, so take_up() does not run again, and the greeting has to travel in this
    // field.
    greeting_ = restored_text();
    show_workshop();
  });
}

void Root::warn_of_drafts(FileError error) {
  // The flag is raised only when the message is really shown. A failure on another screen leaves
  // it down, so the next one in the workshop still warns.
  if (warned_of_drafts_ || !dynamic_cast<WorkshopScreen*>(screen_.get())) return;
  warned_of_drafts_ = true;
  UI::message(*screen_, "未保存的设计没有备份", UI::unwritten(error, "退出游戏后，未保存的修改无法找回。"));
}

void Root::show_deployment(bool replay) {
  if (!access_->allowed() || !exists(bool(Screens::deployment), "进入战斗")) return;
  GameAudio::get().set_ambience("menu");
  std::unique_ptr<DeploymentScreen> deployment = Screens::deployment();
  deployment->prepare_again = replay;
  deployment->back_requested.connect(this, &Root::show_main_menu);
  deployment->drive_requested.connect(this, &Root::show_free_drive);
  deployment->match_requested.connect(this, &Root::show_encounter);
  switch_to(std::move(deployment), "deployment");
}

void Root::show_online_lobby() {
  if (!access_->allowed() || !exists(bool(Screens::lobby), "多人对战")) return;
  GameAudio::get().set_ambience("menu");
  std::unique_ptr<LobbyScreen> lobby = Screens::lobby();
  lobby->back_requested.connect(this, &Root::show_main_menu);
  switch_to(std::move(lobby), "menu");
}

void Root::show_range(const Shared<Blueprint>& blueprint) {
  if (!access_->allowed() || !exists(bool(Screens::range), "试车场")) return;
  std::unique_ptr<FieldScreen> range = Screens::range();
  range->blueprint = blueprint;
  range->workshop_design = design.copy();
  lead_back(*range, range->return_requested, &Root::show_workshop, TO_WORKSHOP);
  open_range(std::move(range), "range");
}

void Root::show_free_drive(const Dict& selected, int side, const std::string& map_id) {
  if (!access_->allowed() || !exists(bool(Screens::range), "自由驾驶")) return;
  // Compiled before anything is built: a faulty design costs just a message with its first error,
  // and the current screen stays.
  auto blueprint = std::make_shared<Blueprint>(Compiler::compile(selected));
  if (!blueprint->errors.empty()) {
    UI::message(*screen_, "自由驾驶", blueprint->errors.front());
    return;
  }
  std::unique_ptr<FieldScreen> range = Screens::range();
  range->blueprint = std::move(blueprint);
  range->workshop_design = design.copy();
  range->map_side = side;
  lead_back(*range, range->return_requested, &Root::show_main_menu, TO_MENU);
  open_range(std::move(range), map_id);
}

// What takes long is read and built before the range stands: until then frames go on.
Task Root::open_range(std::unique_ptr<FieldScreen> range, std::string map_id) {
  // Remembered because the waits below let the player go elsewhere. If `screen_` has changed by
  // the end, the finished range is dropped instead of pushing the newer screen aside.
  const Handle<Screen> before = screen_;
  Handle<Layer> cover;
  // An unknown map or a headless run skips the cover and the preparation; load_map() further down
  // then does what it can by itself.
  if (const BattleMaps::Entry* map = BattleMaps::find(map_id); map && !tree()->headless()) {
    ScreenFrame& frame = UI::root(*this, UI::RETURN_COVER);
    UI::shade(frame);
    cover = frame.layer();
    const std::string path = map->scene();
    // Requested before the prototype is built, so that reading the map and building the vehicle
    // can overlap.
    Loader::request(this, path);
    co_await next_frame();
    co_await build_prototype(*this, range->blueprint->context);
    // A failed load ends the wait too; it is noticed below by the missing scene.
    const auto loaded = [path] { return Loader::state(path) != Loader::State::RUNNING; };
    co_await until(loaded);
  }
  if (screen_ == before) {
    range->map = load_map(map_id);
    // Only a drive that starts from a side insists on its map. Otherwise the range opens even if
    // load_map() came back empty.
    const bool drives_there = range->map_side >= 0;
    if (drives_there && !range->map.scene) {
      if (screen_) UI::message(*screen_, "自由驾驶", "无法读取地图资源。");
    } else {
      GameAudio::get().set_ambience("field");
      switch_to(std::move(range), "trial/" + map_id);
    }
  }
  if (!cover) co_return;
  // switch_to() has put up a cover of its own by now, so this one can go a frame later without
  // baring the change.
  co_await next_frame();
  if (cover) cover->free();
}

void Root::show_encounter(const EncounterPlanRef& plan, const LoadedMap& map) {
  if (!exists(bool(Screens::encounter), "进入战斗")) return;
  GameAudio::get().set_ambience("field");
  std::unique_ptr<FieldScreen> made = Screens::encounter(plan);
  FieldScreen& battle = *made;
  battle.map = map;
  lead_back(battle, battle.replay_requested, &Root::show_line_up_again, OUT_OF_BATTLE);
  lead_back(battle, battle.deployment_requested, &Root::show_line_up, OUT_OF_BATTLE);
  lead_back(battle, battle.return_requested, &Root::show_line_up, OUT_OF_BATTLE);
  lead_back(battle, battle.workshop_requested, &Root::show_workshop, TO_WORKSHOP);
  lead_back(battle, battle.home_requested, &Root::show_main_menu, TO_MENU);
  // `battle` refers to the screen itself, not to the pointer, so its name can be read whichever
  // argument is evaluated first.
  switch_to(std::move(made), battle_name(battle), Loading::SHOWN);
}

// Passes `built` through, so callers can refuse in one condition. The message needs a screen to
// lie on; without one the refusal is silent.
bool Root::exists(bool built, std::string_view title) {
  if (!built && screen_) UI::message(*screen_, title, NOT_YET);
  return built;
}

// ---- Switching

void Root::switch_to(std::unique_ptr<Screen> next, std::string scene, Loading loading) {
  auto* field = dynamic_cast<FieldScreen*>(next.get());
  scene_ = std::move(scene);
  // `screen_` is still the old one here, so the flag makes the report say "enter" under the new
  // scene's name.
  record_state(true);
  if (field) field->field_stage_changed.connect(this, [this] { record_state(); });

  next->thumbnails = thumbnails_;
  if (thumbnails_) thumbnails_->suspend_background(field != nullptr);
  if (field && RunFacts::has("android")) {
    if (Screens::forget_showcase_models) Screens::forget_showcase_models();
    BlueprintCache::forget();
  }
  if (!tree()->headless()) {
    // The cover goes up before the old screen is freed, so the gap between the two is not seen.
    ScreenFrame& cover = UI::root(*this, UI::SWITCH_COVER);
    UI::shade(cover);
    uncover(cover, *next, loading);
  }
  if (screen_) screen_->free();
  // Set before the move below empties `next`, and before the screen joins the tree, so that
  // whatever runs on joining finds it as the current one.
  screen_ = next.get();
  add(std::move(next));
}

// Nobody sees a screen before all that it may show is ready.
Task Root::uncover(Handle<ScreenFrame> cover, Handle<Screen> screen, Loading loading) {
  if (loading == Loading::SHOWN) {  // by the screen itself, which makes everything ready behind that
    co_await drawn_frames(3);
    if (cover) cover->layer().free();
    co_return;
  }
  const Handle<FieldScreen> field(dynamic_cast<FieldScreen*>(screen.get()));
  std::optional<Preparation> ready(std::in_place, SceneView::main());
  co_await next_frame();  // now it stands
  // Screens other than fields count as complete at once. So does a field that was freed meanwhile,
  // or this wait would never end.
  const auto complete = [field] { return !field || field->complete(); };
  co_await until(complete);
  if (screen) ready->add(*screen);
  if (!field) ready->no_more_lamps();
  // Counted from here, after the wait for the field: the bar appears only when the preparation
  // itself takes more than 400 ms.
  const std::int64_t patience = Clock::milliseconds() + LONG_COVER;
  Handle<ProgressBar> bar;
  // One portion of work a frame, until all is ready or the screen is gone.
  while (screen && !ready->work()) {
    if (cover && !bar && Clock::milliseconds() > patience) {
      bar = UI::progress(*cover, UI::ACCENT);
      bar->set_minimum_size({BAR_WIDTH, 4});
      bar->set_fit(Fit::CENTER, Fit::CENTER);
    }
    if (bar) bar->set_value(ready->share());
    co_await next_frame();
  }
  ready.reset();
  if (!cover) co_return;
  co_await drawn_frames(2);
  if (cover) cover->layer().free();
}

// ---- Out of a battle

void Root::lead_back(FieldScreen& field, Signal<>& wish, Way way, const char* message) {
  // Holding the field by reference is enough, since `wish` is one of its own signals and can't be
  // emitted after it is gone.
  wish.connect(this, [this, &field, way, message] { leave(field, way, message); });
}

void Root::leave(FieldScreen& field, Way way, const char* message) {
  if (leaving_field_ || screen_ != &field || !access_->allowed()) return;
  // Raised at once, not in the deferred call: a second wish, the back key and can_begin_match()
  // must all see that the field is on its way out.
  leaving_field_ = true;
  field.shutting_down = true;
  // Deferred because the wish comes out of the field's own signal, and the field must not be taken
  // apart while it is still emitting.
  call_later(this, &Root::leave_behind_cover, Handle<FieldScreen>(field), way, std::string(message));
}

Task Root::leave_behind_cover(Handle<FieldScreen> field, Way way, std::string message) {
  if (!field || screen_ != field.get()) {
    // The screen may have changed between the wish and this call. Without lowering the flag here
    // no later field could be left.
    leaving_field_ = false;
    co_return;
  }
  ScreenFrame& frame = UI::root(*this, UI::RETURN_COVER);
  UI::shade(frame);
  UI::label(frame, message, 23).set_align(Align::CENTER);
  const Handle<Layer> cover = frame.layer();

  field->begin_shutdown();
  co_await next_frame();
  const std::vector<Handle<Node>> vehicles = field->shutdown_vehicles();
  for (const Handle<Node>& vehicle : vehicles) {  // one a frame, so that the game never stands still
    // The list was made frames ago, so a vehicle may have gone by itself.
    if (!vehicle) continue;
    vehicle->free();
    co_await next_frame();
  }
  // Null from here on, so that the tests below can tell whether a new screen has come.
  screen_ = nullptr;
  if (field) field->free();
  co_await next_frame();
  // Skipped if something else, such as a fresh grant of entry, opened a screen during the last
  // frame.
  if (!screen_) (this->*way)();
  if (!screen_) show_main_menu();  // that way was closed
  cover->free();
  leaving_field_ = false;
}

// ---- Online

void Root::open_online_match(const Dict& manifest) {
  // A match opens only from the lobby. Each failure below returns before switch_to(), so the lobby
  // stays and the session learns the reason.
  if (!access_->allowed() || !dynamic_cast<LobbyScreen*>(screen_.get())) return;
  MatchService& session = *tree()->service<MatchService>(MatchService::NAME);
  if (!Screens::online_battle) return session.load_failed(NOT_YET);
  std::unique_ptr<FieldScreen> battle = Screens::online_battle(manifest);
  if (!battle) return session.load_failed("出战载具蓝图未能完成同步。");
  battle->map = load_map(manifest.dict("room").text("map"));
  if (!battle->map.scene) return session.load_failed("无法加载本局的战场资源。");

  GameAudio::get().set_ambience("field");
  // Here a wish to return only steps back within the battle; leaving for the lobby hangs on
  // `deployment_requested`.
  battle->return_requested.connect(battle.get(), &FieldScreen::go_back);
  lead_back(*battle, battle->deployment_requested, &Root::show_online_lobby, TO_LOBBY);
  // Kept before the move, since the name in the next line is read through it.
  online_battle_ = battle.get();
  switch_to(std::move(battle), battle_name(*online_battle_), Loading::SHOWN);
}

// Who only watches is not waited for: the next match takes him along from the results of the last.
bool Root::can_begin_match() {
  // leave() raises `leaving_field_` at once, so this same call already answers no. The answer
  // becomes yes when leave_behind_cover() is done.
  if (online_battle_) leave(*online_battle_, &Root::show_online_lobby, TO_LOBBY);
  return !leaving_field_;
}

// ---- Beside the screens

void Root::notice(Notice notice) {
  if (notice == Notice::BACK) go_back();
  if (notice == Notice::APP_RESUMED && RunFacts::has("android"))
    call_later(this, &Root::receive_shared_vehicle);
}

// One press undoes one thing, the most pressing first: intro, quality check, entry pages, sheet,
// the last open popup, and only then the screen. While a field is being left the press is
// swallowed.
void Root::go_back() {
  if (intro_) return intro_->skip();
  if (quality_check_) return quality_check_->cancel();
  if (access_->intercepts_back() || leaving_field_) return;
  if (UI::close_sheet()) return;
  std::vector<Popup*> popups = below<Popup>();
  std::erase_if(popups, [](const Popup* popup) { return !popup->is_open(); });
  if (!popups.empty()) return popups.back()->cancel();
  if (screen_) screen_->go_back();
}

void Root::open_quality_test() {
  const Handle<MainMenu> menu = dynamic_cast<MainMenu*>(screen_.get());
  if (Graphics::safe_mode || quality_check_ || !menu) return;
  if (!exists(QualityCheck::available(), "智能画质检测")) return;
  auto test = std::make_unique<QualityCheck>();
  test->started.connect(menu.get(), &MainMenu::suspend_for_quality_test);
  test->closed.connect(this, [this, menu](bool applied) {
    quality_check_ = nullptr;
    // A menu is woken only if it still exists and is disabled; a check that closes before it
    // starts may find it running as usual.
    if (menu && menu->mode() == Mode::DISABLED) menu->resume_from_quality_test(applied);
  });
  quality_check_ = add(std::move(test));
}

void Root::receive_shared_vehicle() {
  if (!access_->allowed() || !ShareFiles::has_incoming()) return;
  // From the menu this only opens the workshop, which calls back here later because the file is
  // still waiting, and then takes it in. On other screens it goes on waiting.
  if (dynamic_cast<MainMenu*>(screen_.get()))
    show_workshop();
  else if (auto* workshop = dynamic_cast<WorkshopScreen*>(screen_.get()))
    workshop->receive_shared_vehicle();
}

// Reports the scene with its stage, such as "3v3/town/leave". Entering outranks leaving, and
// leaving outranks the field's own stage; a screen with none of them gives its bare name.
void Root::record_state(bool entering) {
  if (!reports_) return;
  auto* field = dynamic_cast<FieldScreen*>(screen_.get());
  std::string stage;
  if (entering || !screen_)
    stage = "enter";
  else if (leaving_field_)
    stage = "leave";
  else if (field)
    stage = field->weather_stage();
  reports_->state(stage.empty() ? scene_ : scene_ + "/" + stage);
}

// Answers memory pressure by dropping what is merely cached; the design and the current screen are
// not touched.
void Root::trim_caches() {
  if (Screens::forget_showcase_models) Screens::forget_showcase_models();
  BlueprintCache::forget();
  Samples::forget();
  if (thumbnails_) thumbnails_->forget_presets();
}

}  // namespace tess
