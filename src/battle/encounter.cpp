#include "battle/encounter.hpp"

#include <algorithm>
#include <cmath>

#include "audio/game_audio.hpp"
#include "battle/crews/ai_inspector.hpp"
#include "combat/hud.hpp"
#include "effects/gun_feedback.hpp"
#include "engine/core/text.hpp"
#include "engine/render/preparation.hpp"
#include "engine/scene/tree.hpp"
#include "ground/surfaces.hpp"
#include "settings/optimization.hpp"
#include "vehicle/model/prototype.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

Encounter::Encounter(const EncounterPlanRef& plan) : plan_(plan), rng_(plan->seed + 839) {
  rules.kind = plan->kind;
  watch_only = plan->observer.has_value();
  competitive = true;
  map_side = std::max(0, player().team);
  set_priority(Callback::STEP, -2);  // before the camera and the vehicles
  const int teams = plan->kind.free_for_all ? Formation::FFA_SIZE : 2;
  if (plan->kind.free_for_all) tactics.use_free_for_all(teams);
  opponents_.resize(std::size_t(teams));
  for (Member& member : plan_->roster) {
    for (int team = 0; team < teams; ++team)
      if (member.team != team) opponents_[team].push_back(&member);
  }
}
Encounter::~Encounter() = default;

const TankAI* Encounter::pilot(int member) const {
  const auto found = pilots_.find(member);
  return found == pilots_.end() ? nullptr : found->second.get();
}

void Encounter::entered() {
  CombatScreen::entered();
  set_name("Encounter");
  preload_ = !free_for_all() && !plan_->networked && Optimization::preload_reserves;
  build_match_hud();
  if (!watch_only) {
    minimap_home_ = minimap()->parent();
    minimap()->set_compact(true);
    Row& header = hud()->instruments().header();
    hud_->add_roster_button(header).move_to_index(header.children().size() - 2);
    show_driver_display(false);
  }
  call_later(this, [this] { load_battle(); });
}

std::unique_ptr<MatchHud> Encounter::make_match_hud() {
  return std::make_unique<MatchHud>();
}

void Encounter::build_match_hud() {
  std::unique_ptr<MatchHud> made = make_match_hud();
  made->kind = plan_->kind;
  made->online = plan_->networked;
  made->map_title = battlefield().map_title;
  made->map_preview = BattleUi::preview_for_scene(map.path);
  made->sortie_requested.connect(this, &Encounter::confirm_vehicle);
  made->skip_requested.connect(this, &Encounter::end_loss);
  made->spectator_requested.connect(this, &Encounter::switch_spectator);
  made->roster_toggled.connect(this, &Encounter::toggle_roster);
  connect_exits(*made);
  hud_ = &add(std::move(made));
}

void Encounter::connect_exits(MatchHud& hud) {
  hud.leave_requested.connect(this, &Encounter::leave);
  hud.deployment_requested.connect(this, [this] { deployment_requested.emit(); });
  hud.replay_requested.connect(this, [this] { replay_requested.emit(); });
  hud.workshop_requested.connect(this, [this] { workshop_requested.emit(); });
  hud.home_requested.connect(this, [this] { home_requested.emit(); });
}

// ---- Loading, a piece in each frame

Task Encounter::load_battle() {
  curtain_ = std::make_unique<Preparation>(SceneView::main());
  Battlefield& field = battlefield();
  int total = field.build_steps, done = 0;
  for (const Member& member : members())
    if (!member.player) total += preload_ ? int(member.slots.size()) : 1;
  hud_->loading(done, total, "准备战场");
  co_await next_frame();
  for (int part = 0; part < field.build_steps; ++part) {
    if (shutting_down) co_return;
    hud_->loading(done, total, "构建战场");
    field.build_step(part);
    ++done;
    co_await next_frame();
  }
  if (shutting_down) co_return;
  for (const GunFeedback::Style style :
       {GunFeedback::MAIN_GUN, GunFeedback::AUTOCANNON, GunFeedback::LIGHT_MACHINE_GUN})
    GunFeedback::prepare(effects(), style);
  co_await next_frame();
  if (shutting_down) co_return;
  load_weather();
  co_await next_frame();
  for (const bool heavy : {false, true}) ground_[heavy].survey(field, heavy);
  for (Member& member : plan_->roster) {
    for (int slot = 0; !member.player && slot < (preload_ ? int(member.slots.size()) : 1); ++slot) {
      hud_->loading(done, total, Text::format("准备 %s 的车辆", member.name));
      co_await build_prototype(*this, member.slots[slot].vehicle->blueprint->context);
      if (shutting_down) co_return;
      prepare_sortie(member, slot);
      ++done;
      co_await next_frame();
    }
  }
  for (const EncounterPlan::Sortie& sortie : player().slots)
    co_await build_prototype(*this, sortie.vehicle->blueprint->context);
  if (shutting_down) co_return;
  hud_->loading(done, total, "场景与首批车辆已就绪");
  co_await next_frame();
  if (shutting_down) co_return;
  if (!free_for_all() && !has_objective() && field.objective) {
    field.objective->set_watching(false);
    if (field.objective_marker) field.objective_marker->set_visible(false);
    if (minimap())
      minimap()->map_texture = Texture::load(field.open_minimap, {.filter = Texture::Filter::MIPMAPS});
  }
  field_ready();
}

void Encounter::field_ready() {
  phase_ = Phase::SELECT;
  const Member& own = player();
  const char* side = free_for_all() ? "各自为战" : own.team == 0 ? "蓝方" : "红方";
  hud_->show_choices(own.slots, false,
                     Text::format("%s · %s    本场可出击 %d 次", own.name, side, own.slots.size()));
}

// The same seed gives the same weather.
void Encounter::load_weather() {
  const Conditions told =
      plan_->environment.value_or(drawn_conditions(plan_->seed, battlefield().weather_count));
  prepare_weather(told.weather, told.time, told.wind);
}

Vehicle& Encounter::prepare_sortie(Member& member, int slot) {
  std::unique_ptr<Vehicle>& made = prepared_[{member.number, slot}];
  if (!made) made = Vehicle::prepare(*member.slots[slot].vehicle->blueprint);
  return *made;
}

// ---- Deployment, one vehicle in each step

void Encounter::confirm_vehicle(int slot) {
  Member& own = player();
  if (own.slots[slot].state != Slot::AVAILABLE) return;
  if (phase_ == Phase::SELECT) {
    phase_ = Phase::DEPLOY;
    own.next_slot = slot;
    for (Member& member : plan_->roster) debut_.push_back(&member);
    hud_->loading(0, int(debut_.size()), "部署首批装甲车辆");
  } else if (phase_ == Phase::LIVE && loss_until_ < 0 && own.active_slot < 0 && own.next_slot < 0) {
    queue_sortie(own, slot, RESPAWN_SECONDS);
    hud_->show_combat();
  }
}

void Encounter::deploy_one() {
  Member& member = *debut_.front();
  const int slot = std::max(0, member.next_slot), all = int(members().size());
  if (!spawn_member(member, slot, true)) {
    phase_ = Phase::LOAD;
    show_driver_display(false);
    return deployment_problem(Text::format("出生区域没有足够空间部署「%s」。请在战前更换车辆。",
                                           member.slots[slot].vehicle->entry.name));
  }
  debut_.erase(debut_.begin());
  hud_->loading(all - int(debut_.size()), all, "部署首批装甲车辆");
  if (!debut_.empty()) return;
  if (!preload_) prepared_.clear();
  rehearse();
}

Task Encounter::rehearse() {
  if (!tree()->headless()) {
    curtain_->add(*this);
    for (const auto& [key, vehicle] : prepared_)
      if (vehicle) curtain_->add(*vehicle);
  }
  while (!curtain_->work()) {
    co_await next_frame();
    if (shutting_down || phase_ != Phase::DEPLOY) co_return;
  }
  deployment_complete();
}

void Encounter::deployment_problem(const std::string& why) {
  hud_->loading_problem(why);
}

void Encounter::deployment_complete() {
  begin_countdown();
}

void Encounter::begin_countdown() {
  phase_ = Phase::COUNTDOWN;
  reveal();
  GameAudio::get().crew_voice.announce_readiness();
  update_hud();
}

Task Encounter::reveal() {
  const auto goes_on = [this] {
    return !shutting_down && (phase_ == Phase::COUNTDOWN || phase_ == Phase::LIVE);
  };
  const auto ready = [this] { return shutting_down || curtain_->work(); };
  co_await until(ready);
  curtain_.reset();
  if (!tree()->headless()) co_await drawn_frames(2);
  if (!goes_on()) co_return;
  hud_->show_combat(true);
  co_await next_frame();
  if (goes_on()) activate_weather_effects();
}

bool Encounter::spawn_member(Member& member, int slot, bool setup) {
  const std::optional<Transform> pose = departure(member, *member.slots[slot].vehicle->blueprint);
  if (!pose || !make_room()) return false;
  Vehicle& vehicle = put_on_field(member, slot, pose->origin, radians(angles_of(pose->basis).yaw));
  ++member.sorties;
  vehicle.combat_event.connect(this, [this, &member, &vehicle](const CombatResult& event) {
    event.destroyed ? vehicle_event(blamed(event, vehicle), member, vehicle)
                    : vehicle_event(event, member, vehicle);
  });
  if (member.player) player_takes_over(!setup);
  if (!setup) {
    activate(member);
    if (member.player) GameAudio::get().crew_voice.report("start");
  }
  return true;
}

void Encounter::player_takes_over(bool may_drive) {
  const Member& own = player();
  show_driver_display(true);
  fleet.drive(own.combat_id, may_drive);
  tell("驾驶 · " + own.slots[own.active_slot].vehicle->entry.name);
  hud_->banner("");
}

Vehicle& Encounter::put_on_field(Member& member, int slot, const Vec3& origin, double yaw) {
  EncounterPlan::Sortie& sortie = member.slots[slot];
  prepare_sortie(member, slot);
  std::unique_ptr<Vehicle> made = std::move(prepared_.extract({member.number, slot}).mapped());
  StoredVehicle source = sortie.vehicle->entry;
  source.name = member.name;
  const int id =
      fleet.enroll(source, sortie.vehicle->blueprint, Fleet::Role::TARGET, origin, yaw, std::move(made));
  Fleet::Item& item = *fleet.find(id);
  owners_[id] = &member;
  member.vehicle = item.vehicle;
  member.combat_id = id;
  member.next_slot = -1;
  member.active_slot = member.last_slot = slot;
  sortie.state = Slot::ACTIVE;
  const bool mate = member.team == player().team;
  item.tag->style.color = mate ? UI::FRIEND : UI::ENEMY;
  item.named = mate;
  return *item.vehicle;
}

// The oldest wreck goes when the field is full.
bool Encounter::make_room() {
  if (int(fleet.items().size()) < FIELD_LIMIT) return true;
  if (wrecks_.empty()) return false;
  const int id = wrecks_.front();
  wrecks_.erase(wrecks_.begin());
  const Fleet::Item* item = fleet.find(id);
  if (item && item->vehicle) forget_vehicle(*item->vehicle);
  return fleet.remove(id);
}

void Encounter::forget_vehicle(const Vehicle& vehicle) {
  if (camera().target.get() == &vehicle) camera().target = nullptr;
  if (minimap() && minimap()->vehicle.get() == &vehicle) minimap()->vehicle = nullptr;
}

std::optional<Transform> Encounter::departure(const Member& member, const Blueprint& vehicle) const {
  const Battlefield& field = battlefield();
  const Vec2 footprint =
      glm::max(RoadLayout::dimensions(vehicle.context->design), vehicle.report->external_size);
  const double height = std::max(vehicle.context->design.dict("hull").real("height"), 1.3);
  const Vec3 room(footprint.x + 0.7, height, footprint.y + 1.1);
  const Rect safe = field.bounds.grown(-0.5 * std::max(room.x, room.z));
  const auto clear = [&](const Transform& pose) {
    if (!safe.contains({pose.origin.x, pose.origin.z})) return false;
    const Transform raised{pose.basis, pose.origin + UP * (vehicle.report->spawn + 0.23)};
    return !World::current().in_box(room, raised, Layers::SUPPORT | Layers::VEHICLE);
  };
  if (free_for_all()) {
    constexpr double INSETS[]{13, 22, 31, 40, 49};  // m from the corner
    for (int ring = 0; ring < int(std::size(INSETS)); ++ring) {
      for (int edge = 0; edge <= ring; ++edge) {
        const Vec2 inset(INSETS[ring], INSETS[edge]);
        const Transform pose = field.corner_pose(member.team, inset);
        if (clear(pose)) return pose;
        const Transform other = field.corner_pose(member.team, {inset.y, inset.x});
        if (edge != ring && clear(other)) return other;
      }
    }
    return {};
  }
  for (const double shift : {0.0, -8.0, 8.0, 16.0}) {
    for (int next = 0; next < 3; ++next) {
      Transform pose = field.spawn_pose(member.team, (member.spawn + next) % 3);
      pose.origin -= pose.basis[2] * shift;
      pose.origin.y = field.elevation({pose.origin.x, pose.origin.z});
      if (clear(pose)) return pose;
    }
  }
  return {};
}

void Encounter::activate(Member& member) {
  Vehicle& vehicle = *member.vehicle;
  vehicle.battle_hold = false;
  vehicle.set_frozen(false);
  vehicle.halt_motion();
  vehicle.set_engine(true, true);
  if (member.remote() || (member.player && !autopilot)) return;
  pilots_[member.number] =
      std::make_unique<TankAI>(TankAI::Setup{.tank = vehicle,
                                             .member = member,
                                             .map = battlefield(),
                                             .ground = ground_[Crushable::yields_to(vehicle.report.mass)],
                                             .smoke = smoke(),
                                             .director = tactics,
                                             .seed = rng_.draw(),
                                             .now = rules.elapsed});
  tactics.next_order = 0;
}

// ---- The phases

void Encounter::step(double seconds) {
  switch (phase_) {
    case Phase::DEPLOY:
      if (!debut_.empty()) deploy_one();
      return;
    case Phase::COUNTDOWN:
      return countdown(seconds);
    case Phase::LIVE:
      return tick_battle(seconds);
    default:
      return;
  }
}

void Encounter::begin_shutdown() {
  pilots_.clear();
  CombatScreen::begin_shutdown();
}

std::vector<Handle<Node>> Encounter::shutdown_vehicles() {
  std::vector<Handle<Node>> all = CombatScreen::shutdown_vehicles();
  for (auto& [key, vehicle] : prepared_)
    if (vehicle) all.emplace_back(vehicle.release());  // whoever asks frees them
  prepared_.clear();
  return all;
}

}  // namespace tess
