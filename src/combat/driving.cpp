/*
 * Turns keys, screen buttons and the mouse into controls, an aim point and shots for the driven
 * vehicle. A step() either lets go of the controls, leaves them to a script, or goes through
 * movement, view, aim, prediction and triggers in that order. aim() keeps the hit of its ray for
 * aimed_at(), and predict() keeps its point for a few steps. Both belong to one vehicle, so
 * driver_changed() has to run when another is taken over.
 */
#include "combat/driving.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "combat/display/readouts.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

constexpr double PREDICTION_SECONDS = 0.065, SPARING_SECONDS = 0.12;
constexpr double FULL_PACE = 0.25;                // s of an arrow key, that a tap may aim finely
constexpr double SIGHT = 800, RANGE_SIGHT = 280;  // m, on battle maps and on the proving ground

}  // namespace

void Driving::driver_changed() {
  held = {};
  hit_ = {};
  forget_prediction();
  ray_.mask = Layers::SIGHT;
  // The driven vehicle is left out of the ray, else the sight could rest on its own hull.
  ray_.except = {Handle<Body>(screen_.driven())};
}

void Driving::forget_prediction() {
  predicted_.reset();
  prediction_delay_ = 0;
}

void Driving::rest() {
  Vehicle& vehicle = *screen_.driven();
  vehicle.controls = {};
  vehicle.braking = true;
  vehicle.aim_target.reset();
  forget_prediction();
}

void Driving::step(double seconds) {
  Vehicle* vehicle = screen_.driven();
  if (!vehicle) return;
  OrbitCamera& camera = screen_.camera();
  if (camera.free_look || camera.observing()) forget_prediction();
  screen_.lookout.step();
  if (vehicle->operation_locked() || screen_.overlays.any()) return rest();
  // Returns before the controls are written, so those set for a scripted drive stay.
  if (screen_.scripted_driver) return;

  const HeldInput& input = SceneTree::current()->input();
  auto axis = [&](KeyCode less, KeyCode more) { return double(input.held(more)) - double(input.held(less)); };
  const Vec2 wish = Vec2(axis(KeyCode::A, KeyCode::D), axis(KeyCode::S, KeyCode::W)) + held.stick;
  // Compared before the controls are overwritten: why it stands still is told once on setting off,
  // not in each step.
  const bool sets_off = vehicle->controls == Vec2(0.0) && wish != Vec2(0.0);
  // W and D together give (1, 1), cut to (0.71, 0.71); a stick pushed halfway stays at 0.5.
  vehicle->controls = wish / std::max(1.0, length(wish));
  if (const std::string fault = sets_off ? Readouts::standstill(*vehicle) : ""; !fault.empty())
    screen_.tell(fault);

  Vec2 nudge{axis(KeyCode::LEFT, KeyCode::RIGHT), axis(KeyCode::DOWN, KeyCode::UP)};
  // The pace grows with the square of the time held: 0.05 s of the 0.25 give 0.04 of it. Letting
  // go starts anew.
  nudged_ = nudge == Vec2(0.0) ? 0 : std::min(FULL_PACE, nudged_ + seconds);
  nudge *= nudged_ * nudged_ / (FULL_PACE * FULL_PACE);
  if (camera.observing()) {
    camera.nudge_aim(nudge, seconds);
    vehicle->aim_target.reset();
  } else if (!camera.free_look) {
    camera.nudge_aim(nudge, seconds);
    if (const int gun = vehicle->gunnery.sight_weapon()) {
      aim(gun, seconds);
      predict(gun, seconds);
    }
  }
  vehicle->braking = held.brake || input.held(KeyCode::X);
  fire_held();
}

// ---- Aim

std::optional<Vec3> Driving::aimed_at() const {
  return hit_ ? std::optional(hit_.point) : std::nullopt;
}

void Driving::aim(int gun, double seconds) {
  Vehicle& vehicle = *screen_.driven();
  OrbitCamera& camera = screen_.camera();
  const Vec3 eye = camera.world_position(), along = camera.aim_direction();
  const Node3D* muzzle = vehicle.gunnery.muzzle_for(gun);
  if (!muzzle) return;
  // Nothing that stands between the camera and the gun is aimed at.
  const double skipped = std::max(0.0, dot(along, muzzle->world_position() - eye) + 2);
  // A muzzle 9 m ahead along the view makes the ray start 11 m from the eye; it never starts
  // behind the eye.
  ray_.from = eye + along * skipped;
  ray_.to = ray_.from + along * (screen_.on_battle_map() ? SIGHT : RANGE_SIGHT);
  if (!World::current().cast(ray_, hit_)) hit_ = {};
  // Smoke that is too dense takes the hit away: aimed_at() is then empty, and the target falls
  // back to the far end of the ray.
  if (hit_ && screen_.smoke().transmission(eye, hit_.point) < SmokeField::DETECTION_LIMIT) hit_ = {};
  vehicle.aim_target = hit_ ? hit_.point : ray_.to;
  if (const std::optional<Vec3> laid = screen_.ranging.lay(gun, muzzle->world_position(), hit_, seconds))
    vehicle.aim_target = laid;
}

void Driving::predict(int gun, double seconds) {
  prediction_delay_ -= seconds;
  // A point is kept for its time unless the gun changes. With steps of 1/60 s, a delay of 0.065
  // runs out on the fourth. Without a point it tries again in each step.
  if (predicted_ && predicted_->gun == gun && prediction_delay_ > 0) return;
  Vehicle& vehicle = *screen_.driven();
  const bool spares =
      screen_.competitive && RunFacts::has("android") && Graphics::level(Graphics::EFFECTS) <= Graphics::LOW;
  prediction_delay_ = spares ? SPARING_SECONDS : PREDICTION_SECONDS;
  predicted_.reset();
  const std::optional<Gunnery::Expected> expected = vehicle.gunnery.sight_round(gun);
  if (!expected) return;
  // High arcs are followed in steps of at least 1/30 s, so that a long flight takes fewer of them.
  const double step = vehicle.gunnery.high_arc(gun) ? std::max(seconds, 1.0 / 30) : seconds;
  if (const std::optional<Vec3> point = Projectile::predict_impact(
          expected->origin, expected->velocity, expected->round, &vehicle, screen_.fleet.vehicles(), step))
    predicted_ = {*point, gun};
}

// ---- Orders

void Driving::toggle_free_look() {
  Vehicle* vehicle = screen_.driven();
  if (!vehicle || screen_.overlays.is_open(Overlays::INSPECTION)) return;
  OrbitCamera& camera = screen_.camera();
  screen_.lookout.leave();
  screen_.gun_sight.close();
  GameAudio::get().ui("choose");
  camera.toggle_free_look();
  // step() doesn't call aim() in free look, so the old target would stay if it weren't dropped
  // here.
  vehicle->aim_target.reset();
  screen_.tell(camera.free_look ? "自由视角 · 炮塔停止跟随。" : "瞄准视角 · 炮塔跟随滑动。");
}

// ---- Triggers

bool Driving::pull_trigger(const InputEvent& event, bool may_begin) {
  if (event.kind != InputEvent::MOUSE_BUTTON || event.button != MouseButton::LEFT || event.emulated)
    return false;
  // Comes before the test of may_begin, so that a release ends the fire in any case. It counts as
  // used only if a press was held.
  if (!event.pressed) return std::exchange(held.fire, false);
  if (!may_begin || RunFacts::has("mobile")) return false;
  held.fire = true;
  screen_.order("fire");
  return true;
}

void Driving::fire_held() {
  const HeldInput& input = SceneTree::current()->input();
  screen_.hold_triggers({.machine_gun = held.machine_gun || input.held(KeyCode::M),
                         .salvo = held.salvo || input.held(KeyCode::G),
                         .fire = held.fire || input.held(KeyCode::SPACE)});
}

void Driving::fire_automatic(Vehicle& vehicle, const Triggers& held) {
  Gunnery& guns = vehicle.gunnery;
  if (held.machine_gun && guns.has_machine_gun()) guns.fire_machine_gun();
  // A salvo that fired at least one gun takes the whole step; if none fired, the held trigger may
  // still fire the linked guns.
  if (held.salvo && guns.fire_group(true) > 0) return;
  if (held.fire) guns.fire_linked(true);
}

}  // namespace tess
