#include "combat/hits/inspection.hpp"

#include <cmath>

#include "combat/combat_screen.hpp"
#include "combat/hits/damage_view.hpp"
#include "combat/hits/hit_report.hpp"
#include "combat/hud.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

void show_inside(Vehicle& vehicle, bool shown) {
  if (shown == vehicle.model.cutaway.active()) return;
  if (shown)
    vehicle.model.cutaway.open();
  else
    vehicle.model.cutaway.close();
}

}  // namespace

CameraPlace CameraPlace::of(const CombatScreen& screen) {
  const OrbitCamera& camera = screen.camera();
  return {.heading = camera.heading,
          .pitch = camera.pitch,
          .distance = camera.distance,
          .free = camera.free_look,
          .sight = screen.gun_sight.setting()};
}

void CameraPlace::restore(CombatScreen& screen) const {
  OrbitCamera& camera = screen.camera();
  camera.heading = heading;
  camera.pitch = pitch;
  camera.distance = distance;
  camera.free_look = free;
  if (sight) screen.gun_sight.restore(*sight);
}

void HitInspection::toggle_cutaway() {
  Vehicle* driven = screen_.driven();
  if (driven && !vehicle_) show_inside(*driven, !driven->model.cutaway.active());
  changed.emit();
}

// ---- Of a hit

bool HitInspection::possible() const {
  return screen_.impacts.latest.result && screen_.impacts.latest.target;
}
Vehicle* HitInspection::vehicle() const {
  return vehicle_.get();
}

void HitInspection::toggle() {
  if (screen_.overlays.is_open(Overlays::INSPECTION)) return close();
  if (possible() && !screen_.overlays.any()) open();
}

void HitInspection::open() {
  Vehicle& target = *screen_.impacts.latest.target;
  vehicle_ = &target;
  hit_ = screen_.impacts.latest.result;
  camera_ = CameraPlace::of(screen_);
  was_open_ = target.model.cutaway.active();
  details = false;
  screen_.lookout.leave();
  screen_.gun_sight.close();
  screen_.reset_gestures();

  show_inside(target, true);
  view_ = &target.add<DamageView>("Hit", target);
  view_->show(*hit_);
  OrbitCamera& camera = screen_.camera();
  const Vec3 normal = target.world().basis * hit_->impact->normal;
  camera.follow(target, target.camera_length());
  camera.free_look = true;
  camera.heading = std::atan2(normal.x, normal.z) + 0.84;
  camera.pitch = 0.56;
  camera.distance = clamp(1.38 * target.design().dict("hull").real("length"), 6.7, 14);

  screen_.overlays.open(Overlays::INSPECTION, {[this] { close(); }});
  if (screen_.hud()) screen_.hud()->hits().clear();
  screen_.tell(DamageView::legend(*hit_));
  changed.emit();
}

void HitInspection::close() {
  if (!screen_.overlays.is_open(Overlays::INSPECTION)) return;
  screen_.overlays.closed(Overlays::INSPECTION);
  if (vehicle_) show_inside(*vehicle_, was_open_);
  if (view_) view_->free();
  vehicle_ = nullptr;
  hit_.reset();
  if (Vehicle* driven = screen_.driven()) {
    screen_.camera().follow(*driven, driven->camera_length());
    camera_.restore(screen_);
    screen_.reset_gestures();
    screen_.tell(screen_.competitive ? "已返回战斗。" : "已返回试车。");
  } else {
    screen_.camera().target = nullptr;
  }
  changed.emit();
}

void HitInspection::show_latest() {
  const Impacts::Hit& latest = screen_.impacts.latest;
  if (!view_ || latest.target != vehicle_) return;
  hit_ = latest.result;
  view_->show(*hit_);
  changed.emit();
}

std::string HitInspection::report() const {
  return vehicle_ && hit_ ? hit_report(*vehicle_, *hit_, details) : std::string();
}

void HitInspection::refresh() {
  if (view_) view_->refresh();
}

}  // namespace tess
