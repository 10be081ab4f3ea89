#include "combat/combat_screen.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/scene/tree.hpp"
#include "maps/proving_ground.hpp"

namespace tess {

CombatScreen::CombatScreen() = default;

// ---- Set-up

std::unique_ptr<Battlefield> CombatScreen::make_map() {
  if (const auto scene = std::dynamic_pointer_cast<MapScene>(map.scene); on_battle_map() && scene)
    return scene->make();
  return std::make_unique<ProvingGround>();
}

void CombatScreen::entered() {
  set_name("ProvingGround");
  auto field = make_map();
  field->staged_build = competitive;
  field->objective_enabled = !everyone_alone;
  battlefield_ = &add(std::move(field));

  projectiles_ = &add<Node3D>("Projectiles");
  effects_ = &add<Node3D>("Gunshot effects");
  streaks_ = RunFacts::has("android") ? &add<EffectPool>("Light streak pool", 64, 12)
                                      : &add<EffectPool>("Light streak pool", 128, 12);
  camera_ = &add<OrbitCamera>("Camera");
  camera_->make_current();

  vehicle_came.connect(this, [this](Vehicle& vehicle) {
    vehicle.fired.connect(this, [this, &vehicle](const Shot& shot) { launch(shot, vehicle); });
  });
  vehicle_goes.connect(this, [this](Vehicle& vehicle) {
    if (driven_ == &vehicle) driven_ = nullptr;
  });
  driver_changed.connect(this, [this](const Fleet::Item& item, bool) {
    driven_ = item.vehicle;
    driving.driver_changed();
    camera_->follow(*driven_, driven_->camera_length());
    tell(driven_->wrecked() ? driven_->damage.destruction_label() : "驾驶 · " + item.name);
  });
  spawn();
}

// ---- Running

void CombatScreen::step(double seconds) {
  driving.step(seconds);
}

void CombatScreen::late_input(InputEvent& event) {
  if (event.kind != InputEvent::KEY) {
    event.handled = camera_->handle(event, true);
  } else if (event.struck(KeyCode::SPACE) && driven_) {
    driven_->gunnery.fire_linked();
  }
}

// ---- Shots

void CombatScreen::launch(const Shot& shot, Vehicle& source) {
  auto shell = std::make_unique<Projectile>(shot.round, shot.start, shot.velocity);
  shell->ignore = shot.shooter;
  shell->vehicles = &fleet.vehicles();
  shell->attacker_id = source.combat_id;
  shell->visual_pool = streaks_;
  shell->shot = {.vehicle = source.combat_id, .weapon = shot.gun, .serial = next_shot_++};
  shell->impact_event.connect(this, &CombatScreen::impact);
  projectiles_->add(std::move(shell));
}

void CombatScreen::impact(const ImpactEvent&) {}

// ---- Leaving

void CombatScreen::go_back() {
  return_requested.emit();
}

void CombatScreen::begin_shutdown() {
  shutting_down = true;
  camera_->set_scope(nullptr);
  camera_->clear_gesture();
  set_mode(Mode::DISABLED);
  set_visible(false);
}

std::vector<Handle<Node>> CombatScreen::shutdown_vehicles() {
  return {fleet.vehicles().begin(), fleet.vehicles().end()};
}

}  // namespace tess
