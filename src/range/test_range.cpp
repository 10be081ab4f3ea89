/*
 * Runs the range on top of the combat screen: it spawns the player's own vehicle and offers
 * weather, time of day and tools in one menu. Menu entries are plain integers in separate bands,
 * handed out by fill_menu() and decoded by choose(), so the two must agree. Off the battle maps,
 * the first spawn also starts a coroutine that compiles a sample vehicle and enrols it as a
 * target. The fleet panel and the armour lab are overlays, opened only while no other is open and
 * registered together with a closing function. The lab and the physics probe are created on first
 * use and then reused.
 */
#include "range/test_range.hpp"

#include <algorithm>

#include "combat/hud.hpp"
#include "combat/orders.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/scene/tree.hpp"
#include "range/armor_lab.hpp"
#include "range/driving_course.hpp"
#include "range/fleet_panel.hpp"
#include "range/physics_probe.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/model/prototype.hpp"

namespace tess {

namespace {

constexpr Vec3 START{0, 0, 40}, SAMPLE_PLACE{23, 0.033, -28};
constexpr double SAMPLE_YAW = 0.34 * PI;

// Entries of the menu: kinds of weather from 0 on, times of day from TIME on, tools from TOOL on.
constexpr int TIME = 10, TOOL = 30, PROBE = 60;

// `act` is a plain function pointer, so the rows' lambdas capture nothing and get the range as
// their argument. Here `key` only goes into the menu text; this table does not bind it.
struct Tool {
  std::string_view text;
  bool everywhere;  // on battle maps too
  void (*act)(TestRange&);
  KeyCode key = KeyCode::NONE;  // that does the same
};
// A row's index plus TOOL is its menu id, so the third row gets 32. Ids must stay below PROBE,
// which leaves room for 30 rows. The driving tools are hung in after the first row, whichever that
// is.
constexpr Tool TOOLS[] = {
    {"拍照模式", true, [](TestRange& range) { range.photo.enter(); }, KeyCode::F6},
    {"车辆管理", false, [](TestRange& range) { range.open_manager(); }},
    {"来弹实验", false, [](TestRange& range) { range.enter_lab(range.lab_vehicle()); }},
    {"测试当前车辆装甲", false, [](TestRange& range) { range.enter_lab(range.fleet.driver_id); }},
    {"重置驾驶车辆", false, [](TestRange& range) { static_cast<CombatScreen&>(range).spawn(); }, KeyCode::R},
    {"观测通报", false, [](TestRange& range) { range.lookout.report(); }, KeyCode::O},
};

}  // namespace

void TestRange::entered() {
  CombatScreen::entered();
  menu_ = &hud()->add_menu(on_battle_map() ? "场景工具" : "试车工具");
  // Filled anew at each opening, because the radio marks depend on the weather and time of that
  // moment.
  menu_->about_to_open.connect(this, &TestRange::fill_menu);
  menu_->menu().chosen.connect(this, [this](int id) { call_later(this, [this, id] { choose(id); }); });
  menu_->set_tooltip(weather()->description());
  // The probe may not exist yet, and driven() may be null; bind() takes null as nobody driving.
  driver_changed.connect(this, [this] {
    if (probe_) probe_->bind(driven());
  });
}

void TestRange::fill_menu() {
  PopupMenu& menu = menu_->menu();
  menu.clear_items();
  for (const Tool& tool : TOOLS) {
    // The id comes from the row's place in the table, not in the menu, so rows that are skipped on
    // a battle map shift nothing for choose().
    if (tool.everywhere || !on_battle_map())
      menu.add_item(Orders::with_key(tool.text, tool.key), TOOL + int(&tool - TOOLS));
    if (&tool == TOOLS && driving_debug_allowed()) add_driving_tools(menu);
  }
  menu.add_separator("天气");
  // Weather ids start at 0 without an offset, so the count must not exceed TIME, or the last kinds
  // would be read as times of day.
  for (int kind = 0; kind < battlefield().weather_count; ++kind)
    menu.add_radio(WEATHER_NAMES[WeatherKind(kind)], kind, kind == int(weather()->weather()));
  menu.add_separator("时段");
  for (int time = 0; time < int(TIME_NAMES.size()); ++time)
    menu.add_radio(TIME_NAMES[TimeOfDay(time)], TIME + time, time == int(weather()->moment()));
}

void TestRange::add_driving_tools(PopupMenu& menu) {
  menu.add_item("车辆物理调试 · F7", PROBE);
  PopupMenu& courses = menu.add_submenu("标准测试路面");
  for (const DrivingCourse::Case& course : DrivingCourse::CASES) courses.add_item(course.caption);
  // The submenu reports a position, not an id. Its items were added in the order of CASES, so the
  // position serves directly as the index there.
  courses.chosen_index.connect(
      this, [this](int course) { call_later(this, [this, course] { choose_driving_course(course); }); });
}

// Tests the bands from the top down, since each check has only a lower bound: 60 is the probe, 32
// is TOOLS[2], 12 is TimeOfDay(2) and 3 is WeatherKind(3). A change of weather passes the present
// time along and the other way round; only these two reach the tooltip update.
void TestRange::choose(int id) {
  if (id == PROBE) return toggle_driving_probe();
  if (id >= TOOL) return TOOLS[id - TOOL].act(*this);
  if (id >= TIME)
    change_weather(weather()->weather(), TimeOfDay(id - TIME));
  else
    change_weather(WeatherKind(id), weather()->moment());
  menu_->set_tooltip(weather()->description());
}

// ---- Vehicles and their armour

void TestRange::open_manager() {
  inspection.close();
  if (overlays.any()) return;
  reset_gestures();
  FleetPanel& panel = add<FleetPanel>("Fleet panel", *this);
  // Serves both the panel's own dismissal and the closing by the overlays. It holds a handle, not
  // a reference, so that a panel already gone is not freed again.
  const auto close = [this, panel = Handle<FleetPanel>(panel)] {
    overlays.closed(Overlays::FLEET);
    if (panel) panel->free();
  };
  panel.dismissed.connect(this, close);
  overlays.open(Overlays::FLEET, {close});
}

// Takes the first vehicle with the ARMOR role, the one bring_target() enrols. Until there is one,
// the driven vehicle stands in; enter_lab() turns away an id that the fleet cannot find.
int TestRange::lab_vehicle() const {
  const std::vector<Fleet::Item>& items = fleet.items();
  const auto meant = std::ranges::find(items, Fleet::Role::ARMOR, &Fleet::Item::role);
  return meant == items.end() ? fleet.driver_id : meant->id;
}

void TestRange::enter_lab(int id) {
  inspection.close();
  if (overlays.any() || !fleet.find(id)) return;
  gun_sight.close();
  lookout.leave();
  reset_gestures();
  if (!lab_) lab_ = &add<ArmorLab>("Armor lab", *this);
  hud()->layer().set_visible(false);
  overlays.open(Overlays::LAB, {[this] { leave_lab(); }, [this](InputEvent& event) { lab_->input(event); }});
  lab_->show_for(id);
}

void TestRange::leave_lab() {
  if (!overlays.is_open(Overlays::LAB)) return;
  overlays.closed(Overlays::LAB);
  lab_->close();
  hud()->layer().set_visible(true);
  // Hands the camera back to driving: both modes are switched off before it follows the vehicle
  // again, if there still is one.
  camera().selecting = camera().free_look = false;
  if (driven()) camera().follow(*driven(), driven()->camera_length());
  reset_gestures();
  hud()->refresh_soon();
}

// ---- How it drives

bool TestRange::driving_debug_allowed() const {
  return !on_battle_map() && !competitive && RunFacts::has_argument("--vehicle-physics");
}

void TestRange::driver_input(InputEvent& event) {
  // While photo mode or the layout editor is open, F7 goes to the base class like any other input.
  const bool may = driving_debug_allowed() && !photo.active() && !overlays.is_open(Overlays::LAYOUT);
  if (may && event.struck(KeyCode::F7)) {
    event.handled = true;
    return toggle_driving_probe();
  }
  CombatScreen::driver_input(event);
}

void TestRange::toggle_driving_probe() {
  if (!driven()) return;
  if (!probe_) probe_ = &add<PhysicsProbe>("Physics probe");
  probe_->toggle(*driven());
}

void TestRange::choose_driving_course(int course) {
  constexpr Vec3 ORIGIN{54, 32, 64};
  Vehicle* vehicle = driven();
  if (!vehicle || vehicle->wrecked()) return;
  if (course_) course_->free();
  course_ = &add<Node3D>("Driving course");
  const DrivingCourse::Case& chosen = DrivingCourse::CASES[course];
  Transform start = DrivingCourse::build(*course_, chosen, ORIGIN, true);
  // Lifts the vehicle along the start's own up axis, not the world's, so that the spawn height is
  // measured at right angles to a tilted road.
  start.origin += start.basis[1] * vehicle->report.spawn;
  vehicle->set_pose(start);
  // A new pose alone would leave the old speed in place.
  vehicle->halt_motion();
  camera().follow(*vehicle, vehicle->camera_length());
  tell(std::string(chosen.caption));
}

void TestRange::step(double seconds) {
  CombatScreen::step(seconds);
  if (overlays.is_open(Overlays::LAB)) lab_->tick(seconds);
}

void TestRange::impact(const ImpactEvent& event) {
  CombatScreen::impact(event);
  // The base class gets every impact; the lab gets only those with a negative attacker id, and
  // only while it is open.
  const bool experiment = event.attacker_id < 0;
  if (experiment && overlays.is_open(Overlays::LAB)) lab_->impact(event);
}

void TestRange::spawn() {
  // With a driver already enrolled, spawning again rebuilds that vehicle and brings no second
  // target.
  if (fleet.driver_id >= 0) return fleet.rebuild(fleet.driver_id, false);
  const Dict& design = blueprint->context->design;
  const std::string name = design.dict("warehouse").text("name");
  const StoredVehicle own{.id = -1,
                          .name = name.empty() ? "当前试车车辆" : name,
                          .design = design,
                          .summary = Compiler::summary(design)};
  if (on_battle_map()) {
    const Transform start = battlefield().spawn_pose(map_side, 0);
    return fleet.drive(
        fleet.enroll(own, blueprint, Fleet::Role::DRIVER, start.origin, radians(angles_of(start.basis).yaw)));
  }
  fleet.drive(fleet.enroll(own, blueprint, Fleet::Role::DRIVER, START, 0));
  // The task is kept because complete() reports false while it runs.
  target_comes_ = bring_target();
}

// Any sample vehicle, to be shot at. It is built while frames go on.
Task TestRange::bring_target() {
  const std::optional<StoredVehicle> sample = Samples::random_entry();
  if (!sample) co_return;
  if (!tree()->headless()) co_await next_frame();
  const auto built = std::make_shared<Blueprint>(Compiler::compile(sample->design));
  if (!built->errors.empty()) co_return;
  co_await build_prototype(*this, built->context);
  // Frames have passed since the start of this coroutine, so the shutdown flag is looked at only
  // now, right before the fleet is touched.
  if (!shutting_down) fleet.enroll(*sample, built, Fleet::Role::ARMOR, SAMPLE_PLACE, SAMPLE_YAW);
}

}  // namespace tess
