/*
 * Decides which sight the gunner looks through and keeps the camera, the display and the heat view
 * in step with it. Orders pick a device, mostly through find(), and end in open(), which hands its
 * axis to the camera. While it is open, frame() moves the compass and reticle and lets check()
 * test the device at intervals; a fault leads to another device or to close(). The camera has the
 * last word: once it is no longer scoped, refresh() forgets the device. build() has to come before
 * a device is opened, for the display is used directly from then on.
 */
#include "combat/sight/gun_sight.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "combat/sight/sight_display.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "settings/preferences.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {

namespace {

constexpr double CHECK_SECONDS = 0.1;
constexpr PerKind<TimeOfDay, double> LIGHT_GAIN({1.16, 2.2, 3.6});  // of night sights

const char* name_of(Sights::Mode mode) {
  return Sights::MODES[mode].data();
}

}  // namespace

void GunSight::build(Node& layer) {
  display_ = &layer.add(std::make_unique<SightDisplay>(
      SightDisplay::Orders{.choose_mode = [this](Sights::Mode mode) { choose_mode(mode); },
                           .zoom = [this](double factor) { zoom(factor); },
                           .toggle_format = [this] { toggle_format(); },
                           .can_press = [this] { return screen_.begin_battle_touch(); }}));
}

void GunSight::reset_gestures() {
  if (display_) display_->reset_gestures();
}

void GunSight::keep_keys_above(double y) {
  if (device_) display_->keep_keys_above(y);
}

bool GunSight::near_keys(const Vec2& at) const {
  constexpr double MISSED = 12;
  return device_ && display_->keys().screen_rect().grown(MISSED).contains(at);
}

void GunSight::show_names(std::vector<SightDisplay::Name> names) {
  if (display_) display_->show_names(std::move(names));
}

double GunSight::keys_from() const {
  return display_ && device_ ? display_->keys().screen_rect().low.y : INF;
}

// ---- Which device

GunSight::Devices GunSight::devices() const {
  const Vehicle* vehicle = screen_.driven();
  return vehicle ? vehicle->optics.sights(vehicle->gunnery.active_gun) : Devices();
}

// The wanted one if it works, else the first that does.
const Optics::Sight* GunSight::find(const Devices& devices, std::optional<Sights::Mode> mode,
                                    const PartKey& wanted) const {
  const Optics::Sight* first = nullptr;
  for (const Optics::Sight& device : devices) {
    // Without a mode, devices of every kind are considered. An empty fault text means that the
    // device works.
    if ((mode && device.mode != *mode) || !screen_.driven()->optics.sight_fault(device).empty()) continue;
    if (device.key == wanted) return &device;
    if (!first) first = &device;
  }
  return first;
}

std::string GunSight::mode_fault(const Devices& devices, Sights::Mode mode) const {
  // Stands if no device has this mode. Otherwise a working device ends the search with an empty
  // text, and among broken ones the last one's fault is told.
  std::string fault = "未安装";
  for (const Optics::Sight& device : devices) {
    if (device.mode != mode) continue;
    fault = screen_.driven()->optics.sight_fault(device);
    if (fault.empty()) break;
  }
  return fault;
}

// ---- Orders

void GunSight::toggle() {
  if (!screen_.can_operate()) return;
  auto& audio = GameAudio::get();
  if (device_) {
    audio.ui("back");
    screen_.step_back();
    return;
  }
  const Devices all = devices();
  const Optics::Sight* chosen = find(all, Sights::Mode::DAY);
  if (!chosen) chosen = find(all, {});
  if (!chosen) {
    audio.ui("error");
    return screen_.tell(all.empty() ? "未安装适用的观瞄设备。"
                                    : all[0].title + " · " + screen_.driven()->optics.sight_fault(all[0]));
  }
  // The lookout and free look hold the same camera, so both end before the sight takes it over.
  screen_.lookout.leave();
  if (screen_.camera().free_look) screen_.camera().toggle_free_look();
  audio.ui("choose");
  open(*chosen);
  screen_.tell(RunFacts::has("mobile") ? "双指捏合调倍率" : "滚轮调倍率 · N 切换模式 · Z 退出");
}

void GunSight::choose_mode(Sights::Mode mode) {
  if (!device_ || !screen_.can_operate()) return;
  const Devices all = devices();
  Devices usable;
  std::size_t next = 0;
  for (const Optics::Sight& device : all) {
    if (device.mode != mode || !screen_.driven()->optics.sight_fault(device).empty()) continue;
    usable.push_back(device);
    // The size already counts this device, so it is the index of the one after it. With three
    // usable devices and the second open, next is 2; with the third open it is 3, which the modulo
    // below turns into 0.
    if (device.key == device_->key) next = usable.size();
  }
  if (usable.empty()) {
    GameAudio::get().ui("error");
    screen_.tell(std::string(name_of(mode)) + " · " + mode_fault(all, mode));
    // Brings the faults shown on the keys up to date, and moves away from the open device if that
    // has failed as well.
    return check();
  }
  // The open device comes round again only when no other of its mode is usable.
  const bool same = usable[next % usable.size()].key == device_->key;
  open(usable[next % usable.size()]);
  GameAudio::get().ui("choose");
  screen_.tell(same ? std::string(name_of(mode)) + " · 没有其他可用瞄准镜"
                    : std::string("已切换") + name_of(mode));
}

void GunSight::next_mode() {
  if (!device_) return;
  const Devices all = devices();
  const int now = int(device_->mode);
  // Tries the other two modes in turn and wraps around: from 2 it goes to 0, then to 1. If neither
  // has a working device, the call after the loop moves on within the present mode.
  for (const int further : {1, 2}) {
    const auto mode = Sights::Mode((now + further) % 3);
    if (mode_fault(all, mode).empty()) return choose_mode(mode);
  }
  choose_mode(device_->mode);
}

void GunSight::zoom(double factor) {
  if (!device_) return;
  screen_.camera().zoom_scope(factor);
  // Makes the next frame() run check() at once, so the magnification shown does not lag behind the
  // zoom.
  check_delay_ = 0;
}

void GunSight::toggle_format() {
  Preferences::live.scope_round = !Preferences::live.scope_round;
  Preferences::save_values();
  display_->show_format();
}

// ---- Opening and closing

void GunSight::open(const Optics::Sight& device) {
  device_ = device;
  level_view();
  OrbitCamera& camera = screen_.camera();
  // Asked before set_scope() changes the answer. Coming from outside, the view has to be turned to
  // the aimed point; a change between sights skips that.
  const bool opens = !camera.scoped();
  camera.set_scope(device.axis.get(), Sights::zoom(device.kind), &screen_.driven()->body);
  if (opens) keep_target();
  refresh();
  // May find a fault and call open() again for another device. This comes to an end because find()
  // returns only devices without a fault.
  check();
}

// In high-arc fire the gun points at the sky, and the gunner looks at his target all the same.
void GunSight::level_view() {
  const Vehicle& vehicle = *screen_.driven();
  const int gun = vehicle.gunnery.active_gun;
  const GunFrame* frame = vehicle.gunnery.high_arc(gun) ? vehicle.body.gun(gun) : nullptr;
  // The pitch node's parent does not tilt with the barrel and so gives a level reference. In flat
  // fire the null takes an earlier one away.
  screen_.camera().scope_level = frame ? dynamic_cast<Node3D*>(frame->outer.pitch->parent()) : nullptr;
}

// The eye is elsewhere now: without this it would look past what he has aimed at.
void GunSight::keep_target() {
  if (const std::optional<Vec3> point = screen_.driving.aimed_at()) screen_.camera().aim_at(*point);
}

void GunSight::close() {
  if (!device_) return;
  // Has to be read while the scope is still set; the outer view is turned to the aimed point only
  // after the scope is gone.
  const bool on_target = !screen_.camera().swings();
  screen_.camera().set_scope(nullptr);
  if (on_target) keep_target();
  refresh();
}

void GunSight::refresh() {
  if (!screen_.camera().scoped()) device_.reset();
  display_->show_device(device_ ? &*device_ : nullptr);
  // check() feeds the heat view only in thermal mode, so in other modes its last state would stay
  // behind.
  if (!device_ || device_->mode != Sights::Mode::THERMAL) thermal_.clear();
  changed.emit();
}

std::optional<GunSight::Setting> GunSight::setting() const {
  if (!device_) return {};
  return Setting{device_->key, device_->mode, screen_.camera().scope_fov};
}

void GunSight::restore(const Setting& setting) {
  if (!screen_.can_operate()) return;
  const Devices all = devices();
  const Optics::Sight* device = find(all, setting.mode, setting.device);
  // find() has already tried other devices of the saved mode, so this second search gives up the
  // mode too.
  if (!device) device = find(all, {});
  if (!device) return close();
  open(*device);
  OrbitCamera& camera = screen_.camera();
  // Comes after open() and is clamped, since a substitute may allow other angles than the saved
  // device did.
  camera.scope_fov = clamp(setting.view, camera.scope_limits.x, camera.scope_limits.y);
}

// ---- While it is open

double GunSight::magnification() const {
  const auto height = [](double angle) { return std::tan(radians(angle) / 2); };
  // Compares how much height each view takes in at the same distance. If the outer view had 60°
  // and the sight 6.6°, that would be 0.577 / 0.0577, or 10 times.
  return height(OrbitCamera::CHASE_FOV) / height(screen_.camera().lens.fov);
}

bool GunSight::shows(const Vec2& at) const {
  constexpr double EYEPIECE = 0.46;  // of the screen's height
  if (!device_ || !Preferences::live.scope_round) return true;
  const Vec2 screen = display_->size();
  // On a screen 1080 high the eyepiece has a radius of about 497 around the middle; anything
  // beyond is hidden.
  return distance(at, screen / 2.0) <= EYEPIECE * screen.y;
}

void GunSight::frame(double seconds) {
  if (!device_) return;
  OrbitCamera& camera = screen_.camera();
  if (!camera.scoped()) return refresh();  // it looks at something else now
  level_view();
  display_->show_bearing(-degrees(camera.heading));
  display_->show_aim(camera.aim_screen_position());
  check_delay_ -= seconds;
  if (check_delay_ > 0) return;
  check_delay_ = CHECK_SECONDS;
  check();
}

void GunSight::check() {
  if (!screen_.driven() || screen_.driven()->operation_locked()) return close();
  const Optics& optics = screen_.driven()->optics;
  const Devices all = devices();
  if (const std::string fault = optics.sight_fault(*device_); !fault.empty()) {
    screen_.tell(device_->title + " · " + fault);
    // The same mode is kept if another of its devices works; next comes a day sight, and last the
    // view from outside.
    const Optics::Sight* other = find(all, device_->mode);
    if (!other) other = find(all, Sights::Mode::DAY);
    return other ? open(*other) : close();
  }
  const OrbitCamera& camera = screen_.camera();
  const Weather* weather = screen_.weather();
  SightDisplay::Status status{.magnification = magnification(),
                              .light_gain = LIGHT_GAIN[weather ? weather->moment() : TimeOfDay::DUSK],
                              .limits = camera.scope_limits,
                              .view = camera.scope_fov};
  for (int mode = 0; mode < 3; ++mode) status.faults[mode] = mode_fault(all, Sights::Mode(mode));
  display_->show_status(*device_, status);
  if (device_->mode == Sights::Mode::THERMAL) thermal_.update(screen_.fleet.vehicles(), screen_.driven());
}

}  // namespace tess
