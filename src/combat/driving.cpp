#include "combat/driving.hpp"

#include "combat/combat_screen.hpp"
#include "engine/scene/tree.hpp"

namespace tess {

namespace {

constexpr double PREDICTION_SECONDS = 0.065;
constexpr double SIGHT = 800, RANGE_SIGHT = 280;  // m, on battle maps and on the proving ground

}  // namespace

void Driving::driver_changed() {
  held = {};
  forget_prediction();
  ray_.mask = Layers::SIGHT;
  ray_.except = {Handle<Body>(screen_.driven())};
}

void Driving::forget_prediction() {
  predicted_.reset();
  prediction_delay_ = 0;
}

void Driving::rest() {
  auto& vehicle = *screen_.driven();
  vehicle.controls = {};
  vehicle.braking = true;
  vehicle.aim_target.reset();
  forget_prediction();
}

void Driving::step(double seconds) {
  auto* vehicle = screen_.driven();
  if (!vehicle) return;
  auto& camera = screen_.camera();
  if (camera.free_look || camera.observing()) forget_prediction();
  if (vehicle->operation_locked()) return rest();
  if (screen_.scripted_driver) return;

  const auto& input = SceneTree::current()->input();
  auto axis = [&](KeyCode less, KeyCode more) { return double(input.held(more)) - double(input.held(less)); };
  const Vec2 wish = Vec2(axis(KeyCode::A, KeyCode::D), axis(KeyCode::S, KeyCode::W)) + held.stick;
  vehicle->controls = wish / std::max(1.0, length(wish));

  const Vec2 nudge{axis(KeyCode::LEFT, KeyCode::RIGHT), axis(KeyCode::DOWN, KeyCode::UP)};
  if (camera.observing()) {
    camera.nudge_aim(nudge, seconds);
    vehicle->aim_target.reset();
  } else if (!camera.free_look) {
    camera.nudge_aim(nudge, seconds);
    if (const int gun = vehicle->gunnery.sight_weapon()) {
      aim(gun);
      predict(gun, seconds);
    }
  }
  vehicle->braking = held.brake || input.held(KeyCode::X);
  fire_held();
}

// ---- Aim

void Driving::aim(int gun) {
  auto& vehicle = *screen_.driven();
  auto& camera = screen_.camera();
  const Vec3 eye = camera.world_position(), along = camera.aim_direction();
  const Node3D* muzzle = vehicle.gunnery.muzzle_for(gun);
  if (!muzzle) return;
  // Nothing that stands between the camera and the gun is aimed at.
  const double skipped = std::max(0.0, dot(along, muzzle->world_position() - eye) + 2);
  ray_.from = eye + along * skipped;
  ray_.to = ray_.from + along * (screen_.on_battle_map() ? SIGHT : RANGE_SIGHT);
  vehicle.aim_target = World::current().cast(ray_, hit_) ? hit_.point : ray_.to;
}

void Driving::predict(int gun, double seconds) {
  prediction_delay_ -= seconds;
  if (predicted_ && predicted_->gun == gun && prediction_delay_ > 0) return;
  auto& vehicle = *screen_.driven();
  prediction_delay_ = PREDICTION_SECONDS;
  predicted_.reset();
  const auto expected = vehicle.gunnery.sight_round(gun);
  if (!expected) return;
  const double step = vehicle.gunnery.high_arc(gun) ? std::max(seconds, 1.0 / 30) : seconds;
  if (const auto point = Projectile::predict_impact(expected->origin, expected->velocity, expected->round,
                                                    &vehicle, screen_.fleet.vehicles(), step))
    predicted_ = {*point, gun};
}

// ---- Triggers

void Driving::fire_held() {
  const auto& input = SceneTree::current()->input();
  auto& guns = screen_.driven()->gunnery;
  if ((held.machine_gun || input.held(KeyCode::M)) && guns.has_machine_gun()) guns.fire_machine_gun();
  const bool salvo = held.salvo || input.held(KeyCode::G), fire = held.fire || input.held(KeyCode::SPACE);
  if (salvo && guns.fire_group(true) > 0) return;
  if (fire) guns.fire_linked(true);
}

}  // namespace tess
