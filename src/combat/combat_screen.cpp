/*
 * Runs the field on which vehicles fight: it builds the map and the nodes shared by its subjects,
 * ties each arriving vehicle's signals to sound, smoke and text, and sends input to overlays,
 * camera, trigger or orders. entered() builds the field first, then connects the fleet's signals
 * and spawns after that, because welcome() and take_seat() use what was built. take_seat() sets
 * the driven vehicle and forget() clears it; orders, messages and hit confirmations depend on it.
 * begin_shutdown() closes the sights, lets go of held input and releases the sounds.
 */
#include "combat/combat_screen.hpp"

#include "audio/game_audio.hpp"
#include "combat/display/readouts.hpp"
#include "combat/ground_shade.hpp"
#include "combat/headlights.hpp"
#include "combat/hud.hpp"
#include "combat/orders.hpp"
#include "combat/track_feedback.hpp"
#include "combat/vehicle_effects.hpp"
#include "combat/vehicle_orders.hpp"
#include "combat/vehicle_sounds.hpp"
#include "effects/effects.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/render/preparation.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "engine/ui/layer.hpp"
#include "maps/proving_ground.hpp"
#include "ui/pages/combat_layout_screen.hpp"
#include "vehicle/compiler/handicaps.hpp"
#include "vehicle/model/outfit/smoke_art.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

constexpr KeyCode DRIVING_KEYS[]{KeyCode::W, KeyCode::A, KeyCode::S, KeyCode::D};
constexpr KeyCode LOOKING_KEYS[]{KeyCode::J, KeyCode::I, KeyCode::C, KeyCode::R};  // while he inspects a hit

// What no first picture may show: shots and their marks, other wheels and dirt on them, the way of a round.
void prepare_later(Node& scene) {
  Effects::prepare(scene);
  ArmorWear::prepare(scene);
  // One tiny box carries the effects named below, since their materials are what is to be made
  // ready.
  const MeshRef speck = Mesh::make(Shapes::box(Vec3(0.01)));
  const auto prepare = [&](const char* effect, Material::Mixing mixing) {
    const MaterialRef look = Material::make(Effect::named(effect));
    look->mixing = mixing;
    show_later(scene, speck, look);
  };
  prepare("ballistics/tracer", Material::Mixing::ADDITIVE);
  prepare("vehicle/model/running/running_dirt", Material::Mixing::ALPHA);
  prepare("vehicle/model/running/road_rubber", Material::Mixing::OPAQUE);
  prepare("vehicle/model/running/track_wheel", Material::Mixing::OPAQUE);
  prepare("vehicle/model/contact_shadow", Material::Mixing::ALPHA);  // comes with a vehicle's light
  MeshSurface line{.kind = MeshSurface::Kind::LINES};
  add_line(line, Vec3(0.0), Vec3(0.01), {1, 1, 1});
  show_later(scene, Mesh::make(std::move(line)),
             Material::make({.unshaded = true, .fog = false, .mixing = Material::Mixing::ALPHA}));
}

}  // namespace

CombatScreen::CombatScreen() = default;

// ---- Set-up

std::unique_ptr<Battlefield> CombatScreen::make_map() {
  if (on_battle_map()) {
    if (!map.scene) map.scene = Loader::take("maps/border_town/map.scene");
    // A scene that is missing or of another type gives null here, and the proving ground is made
    // instead.
    if (const std::shared_ptr<MapScene> scene = std::dynamic_pointer_cast<MapScene>(map.scene))
      return scene->make();
  }
  return std::make_unique<ProvingGround>();
}

void CombatScreen::entered() {
  set_name("ProvingGround");
  build_field();
  if (!watch_only) build_display();
  // Connected before spawn(), or the first vehicles and their driver would come unnoticed.
  vehicle_came.connect(this, &CombatScreen::welcome);
  vehicle_goes.connect(this, &CombatScreen::forget);
  driver_changed.connect(this, &CombatScreen::take_seat);
  tree()->before_draw.connect(this, [this] { fleet.arrange_tags(); });
  if (!competitive) prepare_weather();
  spawn();
  prepare_later(*effects_);
}

void CombatScreen::build_field() {
  std::unique_ptr<Battlefield> field = make_map();
  field->staged_build = competitive;
  field->objective_enabled = !free_for_all();
  battlefield_ = &add(std::move(field));
  battlefield_->crushed.connect(this, &CombatScreen::show_crushed);

  projectiles_ = &add<Node3D>("Projectiles");
  effects_ = &add<Node3D>("Gunshot effects");
  const bool phone = RunFacts::has("android");
  casings_ = &add<EffectPool>("Casing pool", phone ? 18 : 48);
  streaks_ = &add<EffectPool>("Light streak pool", phone ? 64 : 128, 12);
  marks_ = &add<ImpactMarks>("Impact marks");
  camera_ = &add<OrbitCamera>("Camera");
  camera_->make_current();
  audio_ = &add<FieldAudio>("FieldAudio");
  smoke_ = &add<SmokeField>("Smoke field", SmokeArt::canister_mesh());
  smoke_->smoke_event.connect(this, [this](const SmokeEvent& event) {
    // Whatever isn't a launch counts as ignition, and sounds from where it was triggered rather
    // than from the event's point.
    const bool launch = event.type == SmokeEvent::Type::LAUNCH;
    audio_->cue({.clip = launch ? "muzzle_crack" : "fire_ignite",
                 .at = launch ? event.point : event.trigger_position,
                 .bus = "Weapons",
                 .decibels = launch ? -15.0 : -9.0,
                 .pitch = launch ? 1.55 : 1.3,
                 .reach = launch ? 6.0 : 7.0,
                 .priority = 2});
  });
  TrackFeedback& tracks = add(std::make_unique<TrackFeedback>(*battlefield_, *audio_));
  vehicle_came.connect(&tracks, &TrackFeedback::attach);
}

void CombatScreen::show_crushed(int car) {
  constexpr double REACH = 3;  // m
  const Vec3 at = battlefield_->crushables[std::size_t(car)]->world_position();
  // Marks on the old shape of the car would otherwise stay behind around the crushed one.
  marks_->wipe(at + UP, REACH);
  Effects::crushed_car(*effects_, at);
  audio_->car_crushed(at);
}

void CombatScreen::build_display() {
  // Made only when somebody drives; for a watcher hud_ stays null, hence the tests for it
  // elsewhere.
  hud_ = &add(std::make_unique<Hud>(*this));
  told.connect(hud_, &Hud::say);
  Layer& glass = add<Layer>("Glass", UI::SCREEN);
  lookout.build(glass);
  gun_sight.build(glass);
  gun_sight.changed.connect(hud_, &Hud::refresh_soon);
}

// ---- Vehicles

void CombatScreen::welcome(Vehicle& vehicle) {
  vehicle.fired.connect(this, [this, &vehicle](const Shot& shot) { launch(shot, vehicle); });
  vehicle.ammo_explosion.connect(this, [this, &vehicle](const Vec3& at, bool catastrophic) {
    if (catastrophic) impacts.kick(at, 1.28, 28, 0.33);
    if (competitive && driven() != &vehicle) return;  // he would take it for his own
    tell(catastrophic ? vehicle.damage.destruction_label() : "弹药架殉爆");
  });
  vehicle.work_changed.connect(this, [this, &vehicle](std::string_view line) {
    if (driven() == &vehicle) tell(std::string(line));
  });
  vehicle.crew_hurt.connect(this, [this, &vehicle](int seat, double health) {
    // The order of the tests matters: is_news() changes what is remembered of the driven crew, so
    // other vehicles must not reach it.
    if (driven() == &vehicle && is_news(seat, health)) tell(Readouts::injury(vehicle, seat, health));
  });
  vehicle.combat_event.connect(this, [this, &vehicle](const CombatResult& result) {
    const std::string crash = driven() == &vehicle ? Readouts::crash(vehicle, result) : "";
    if (!crash.empty()) tell(crash);
  });
  vehicle.smoke_fired.connect(this, [this, &vehicle](const SmokeShot& shot) {
    smoke_->launch({.point = shot.point,
                    .direction = shot.direction,
                    .velocity = shot.velocity,
                    .vehicle_id = vehicle.combat_id,
                    .launcher_id = shot.launcher,
                    .tube = shot.tube,
                    .group = shot.group},
                   &vehicle);
  });
  VehicleSounds::attach(*audio_, vehicle);
  vehicle.add<VehicleEffects>({}, vehicle, *effects_);
  // Asks for the weather each time instead of keeping it, since prepare_weather() may replace the
  // object; without weather the answer is no.
  vehicle.body.shell().add<Headlights>({}, vehicle,
                                       [this] { return weather_ && weather_->moment() != TimeOfDay::NOON; });
  if (GroundShade::wanted()) vehicle.body.shell().add<GroundShade>({}, vehicle);
}

// A fire hurts everybody twice a second: that would hide all else that there is to read.
bool CombatScreen::is_news(int seat, double health) {
  // Losses add up until they reach this: from 100, a fall to 95 is silent and 100 stays
  // remembered, so 90 is told.
  constexpr double WORTH_A_WORD = 10;
  double& told = told_health_.try_emplace(seat, 100).first->second;
  if (health > told) told = 100;  // somebody else sits there now
  // True only on the way across a limit, so each one is told even when the loss is small, and not
  // again while health stays below.
  const auto falls_to = [&](double limit) { return told > limit && health <= limit; };
  if (told - health < WORTH_A_WORD && !falls_to(100 * Condition::CREW_FAILS) && !falls_to(0)) return false;
  told = health;
  return true;
}

void CombatScreen::forget(Vehicle& vehicle) {
  audio_->release_vehicle(vehicle);
  // Comes before the test for the driven vehicle, since another one may be under inspection.
  if (inspection.vehicle() == &vehicle) inspection.close();
  if (driven_ != &vehicle) return;
  GameAudio::get().crew_voice.bind(nullptr);
  driven_ = nullptr;
}

void CombatScreen::take_seat(const Fleet::Item& item, bool mobilized) {
  lookout.driver_changed();
  inspection.close();
  if (hud_) hud_->hits().clear();
  driven_ = item.vehicle;
  // Starts from the crew as it is now, so wounds from before he took the seat are not told as
  // news.
  told_health_ = driven_->condition.crew;
  CrewVoice& voice = GameAudio::get().crew_voice;
  VehicleSounds::bind_crew(voice, *driven_);
  audio_->set_driver(driven_.get());
  if (mobilized && !competitive && !driven_->wrecked()) voice.announce_readiness(true);
  driving.driver_changed();
  ranging.forget();
  camera_->follow(*driven_, driven_->camera_length());
  // Keys and fingers held for the former vehicle must not act on the new one.
  reset_gestures();
  if (hud_) hud_->refresh_soon();
  if (driven_->wrecked()) return tell(driven_->damage.destruction_label());
  std::string line = "驾驶 · " + item.name;
  for (const Issue& handicap : Design::handicaps(*item.snapshot)) line += "\n" + handicap.text;
  tell(line);
}

// ---- Weather

void CombatScreen::prepare_weather(WeatherKind kind, TimeOfDay time, double wind_angle) {
  mark_weather_stage(kind, time, "setup");
  // A second call replaces the whole object, wind and connections included; change_weather() keeps
  // it.
  if (weather_) weather_->free();
  auto made = std::make_unique<Weather>();
  made->effects_allowed = !competitive;
  const Vec2 wind = made->wind_direction;
  const double c = std::cos(wind_angle), s = std::sin(wind_angle);
  // Turns the default wind by the angle: a quarter turn makes (0, 1) of (1, 0).
  made->wind_direction = {wind.x * c - wind.y * s, wind.x * s + wind.y * c};
  // Connected before set_conditions(), so a change of wetness made there already reaches the
  // vehicles.
  made->ground_wetness_changed.connect(this, [this](double wetness) {
    for (const Handle<Vehicle>& vehicle : fleet.vehicles())
      if (vehicle) vehicle->ground_wetness = wetness;
  });
  made->set_conditions(kind, time);
  weather_ = &add(std::move(made));
  weather_->configure(*battlefield_, *camera_, [this] { return camera_->through_glass(); });
  mark_weather_stage(kind, time, "ready");
}

void CombatScreen::change_weather(WeatherKind kind, TimeOfDay time) {
  if (!weather_) return;
  mark_weather_stage(kind, time, "setup");
  weather_->set_conditions(kind, time);
  mark_weather_stage(kind, time, "ready");
}

void CombatScreen::activate_weather_effects() {
  if (!weather_) return;
  mark_weather_stage(weather_->weather(), weather_->moment(), "effects");
  weather_->activate_effects();
  mark_weather_stage(weather_->weather(), weather_->moment(), "active");
}

void CombatScreen::mark_weather_stage(WeatherKind kind, TimeOfDay time, std::string_view stage) {
  // Written before the signal, so whoever hears it reads the new stage from weather_stage().
  weather_stage_ = Text::format("%s/%s/%s", WEATHER_KEYS[kind], TIME_KEYS[time], stage);
  field_stage_changed.emit();
}

// ---- Running

void CombatScreen::step(double seconds) {
  driving.step(seconds);
  fleet.raise_fallen();
}

void CombatScreen::frame(double seconds) {
  impacts.flush_art();
  gun_sight.frame(seconds);
  fleet.frame(seconds);
  lookout.frame();
  // Nothing has to be kept in view when nobody is followed or the view is through glass; the field
  // then gets no point.
  const bool follows = camera_->target && !camera_->through_glass();
  battlefield_->keep_in_sight(follows ? std::optional(camera_->target->world_position() + UP) : std::nullopt);
  audio_->interior_mix = camera_->through_glass();
  GameAudio::get().set_cabin(camera_->through_glass() && !overlays.is_open(Overlays::INSPECTION));
  if (hud_) hud_->update(seconds);
}

// ---- Keys, mouse and fingers

void CombatScreen::raw_input(InputEvent& event) {
  // A pointer that the camera already owns stays with it; false, because its gesture has begun
  // before.
  if (event.is_pointer() && camera_->owns_pointer(event)) {
    camera_->handle(event, false);
    event.handled = true;
  }
}

void CombatScreen::driver_input(InputEvent& event) {
  // Escape works without a driver too and comes before the overlays see the event; go_back()
  // closes them one at a time.
  if (event.struck(KeyCode::ESCAPE)) {
    event.handled = true;
    return go_back();
  }
  if (overlays.take(event) || !driven()) return;
  if (event.is_pointer()) {
    // A press on something the display covers may not begin a gesture, but the event is still
    // passed on for one already under way.
    const bool may_begin = !hud_ || !hud_->covers(event.at);
    event.handled = camera_->handle(event, may_begin) || driving.pull_trigger(event, may_begin);
  } else if (event.kind == InputEvent::KEY && event.pressed && !event.repeat) {
    const Order* order = Orders::of_key(event.position);
    const bool looks = std::ranges::count(LOOKING_KEYS, event.position);
    // Looking keys pass and reach their orders; other orders and the driving keys are caught with
    // a message. Keys that mean nothing here stay unhandled.
    if (overlays.is_open(Overlays::INSPECTION) && !looks &&
        (order || std::ranges::count(DRIVING_KEYS, event.position))) {
      event.handled = true;
      return tell("命中分析中不能操作车辆 · J 退出分析");
    }
    if (!order) return;
    event.handled = true;
    order->act(*this);
  }
}

void CombatScreen::order(std::string_view word, const Value& value) {
  if (driven() && !overlays.is_open(Overlays::INSPECTION)) obey(word, value);
}

// Expects a driven vehicle, which order() has checked. Sound, text and voice are independent: an
// answer may bring several of them or none.
void CombatScreen::obey(std::string_view word, const Value& value) {
  const VehicleOrders::Answer answer = VehicleOrders::obey(*driven(), word, value);
  if (answer.refused) GameAudio::get().ui("error");
  if (!answer.text.empty()) tell(answer.text);
  if (!answer.voice.empty()) GameAudio::get().crew_voice.report(answer.voice);
}

void CombatScreen::notice(Notice notice) {
  // The release of a key or finger may not arrive here once the focus is gone, and it would seem
  // held on.
  if (notice == Notice::FOCUS_LOST || notice == Notice::APP_PAUSED) reset_gestures();
}

void CombatScreen::reset_gestures() {
  camera_->clear_gesture();
  if (hud_) hud_->reset_gestures();
  gun_sight.reset_gestures();
  driving.held = {};
}

void CombatScreen::open_layout_editor() {
  if (overlays.is_open(Overlays::LAYOUT)) return;
  reset_gestures();
  hud_->show_buttons(false);
  CombatLayoutScreen& editor = add<CombatLayoutScreen>("layout editor");
  // Runs from the editor's own signal or from the overlays, whichever comes first; the test makes
  // a second run do nothing, and the handle guards against an editor already gone.
  const auto close = [this, editor = Handle<CombatLayoutScreen>(editor)] {
    if (!overlays.is_open(Overlays::LAYOUT)) return;
    overlays.closed(Overlays::LAYOUT);
    if (editor) editor->free();
    hud_->show_buttons(true);
  };
  editor.dismissed.connect(this, close);
  overlays.open(Overlays::LAYOUT, {close});
}

void CombatScreen::show_hit_confirmation(HitGrade grade, int attacker) {
  // Shown only for hits by the driven vehicle, and not while an overlay is open or the screen is
  // closing.
  const bool sees = hud_ && driven() && attacker == driven()->combat_id && !shutting_down && !overlays.any();
  if (sees && grade != HitGrade::NONE) hud_->hits().offer(grade);
}

// ---- Leaving

void CombatScreen::go_back() {
  if (!step_back()) return_requested.emit();
}

// Goes back one layer for each call: with an overlay over an open sight, the first closes the
// overlay, the second the sight, and the third returns false, on which go_back() asks to leave.
bool CombatScreen::step_back() {
  if (overlays.close_top()) return true;
  if (!gun_sight.is_open() && !lookout.is_open()) return false;
  gun_sight.close();
  lookout.leave();
  tell("瞄准视角 · 炮塔跟随滑动。");
  return true;
}

void CombatScreen::begin_shutdown() {
  // Set first, so that hits landing during the rest bring no confirmation.
  shutting_down = true;
  photo.leave();  // it has hidden what isn't the screen's own
  gun_sight.close();
  lookout.leave();
  reset_gestures();
  impacts.clear();
  if (hud_) hud_->hits().clear();
  set_mode(Mode::DISABLED);
  set_visible(false);
  GameAudio::get().set_cabin(false);
  GameAudio::get().crew_voice.bind(nullptr);
  for (const Handle<Vehicle>& vehicle : fleet.vehicles())
    if (vehicle) audio_->release_vehicle(*vehicle);
  audio_->reset();
}

std::vector<Handle<Node>> CombatScreen::shutdown_vehicles() {
  // Handles, not pointers: a vehicle may go before the list is used, and its entry then reads as
  // empty.
  return {fleet.vehicles().begin(), fleet.vehicles().end()};
}

}  // namespace tess
