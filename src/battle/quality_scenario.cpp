/*
 * Plays a scripted battle in named segments and counts what happens in it. While loading, the test
 * polls until the countdown is reached; then prepare_presentation() holds that countdown, seeds
 * the damage and connects the counters. begin_segment() stores the key, restarts the segment's
 * clock and sets the vehicles in their lanes. From then on the key and the clock steer everything:
 * each step of the live battle either drives the player's vehicle or conducts the exchange of
 * fire, and each frame places the camera. "fleet" has to come before "complex", which measures how
 * far the vehicles of the former have moved.
 */
#include "battle/quality_scenario.hpp"

#include <algorithm>
#include <cmath>

#include "combat/hud.hpp"
#include "effects/effects.hpp"
#include "effects/gun_feedback.hpp"
#include "maps/battle_maps.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/weapons/arms.hpp"

namespace tess {

namespace {

constexpr double HELD = 3600;  // s: until a segment ends the countdown
constexpr int MARKSMAN = -12;  // stands opposite the player
constexpr double FIRST_VOLLEY = 1.6, VOLLEY_PAUSE = 2.25, FIRE_AT = 4;

// The shorter way round, 0 … π: from 3.1 to −3.1 the plain difference is −6.2, but the turn is
// only about 0.083.
double turned(double from, double to) {
  return std::abs(std::remainder(to - from, TAU));
}

}  // namespace

// ---- The plan

EncounterPlan Scenario::plan(const Formation::Vehicles& presets) {
  EncounterPlan plan = Formation::plan({presets[0]}, {presets.begin() + 1, presets.end()}, SEED);
  const Member& player = plan.player();
  Member *opposite = nullptr, *marksman = nullptr;
  for (Member& member : plan.roster) {
    // The same spawn in the other team means the other end of the same lane.
    if (member.team != player.team && member.spawn == player.spawn) opposite = &member;
    if (!member.player && member.slots[0].vehicle->entry.id == MARKSMAN) marksman = &member;
  }
  // Only the vehicles change hands; team, spawn and number stay with their members. If the
  // marksman already stands opposite, this changes nothing.
  if (opposite && marksman) std::swap(opposite->slots[0], marksman->slots[0]);
  return plan;
}

std::string ScenarioBattle::prepare(const StoredVehicle& vehicle) {
  // Kept even if it has a problem, so that places in the list follow the order of the calls.
  // plan() takes the first for the player's.
  vehicles_.push_back(formation_.prepare(vehicle));
  return vehicles_.back()->problem;
}

QualityScenario& ScenarioBattle::start(Node& parent) {
  const std::string field = BattleMaps::find(Scenario::FIELD)->scene();
  // The prepared vehicles are only read here, so each run gets its own plan from the same list.
  auto made = std::make_unique<Scenario>(std::make_shared<EncounterPlan>(Scenario::plan(vehicles_)));
  made->map = {field, Loader::take(field)};
  return parent.add(std::move(made));
}

Scenario::Scenario(const EncounterPlanRef& plan) : Encounter(plan) {
  scripted_driver = true;
}

// ---- Loading

void Scenario::entered() {
  Encounter::entered();
  // Set after the base has entered, so that these settings stand whatever it did.
  listen(RAW_INPUT, false);
  listen(LATE_INPUT, false);
  camera().set_mode(Mode::DISABLED);
  match_hud().frame_root().layer().set_visible(false);
}

std::unique_ptr<MatchHud> Scenario::make_match_hud() {
  std::unique_ptr<MatchHud> made = Encounter::make_match_hud();
  made->tells_loading = false;  // the test does
  return made;
}

// Half of the bar gives 0.4. In deployment, with 3 of 6 members left in debut_, it is 0.8 + 0.2 ·
// 0.5 = 0.9.
double Scenario::load_progress() {
  constexpr double LOADED = 0.8;  // the rest is deployment
  switch (phase()) {
    case Phase::LOAD:
      return LOADED * match_hud().loading_share();
    case Phase::SELECT:
      return LOADED;
    case Phase::DEPLOY:
      return LOADED + (1 - LOADED) * (1 - double(debut_.size()) / double(members().size()));
    default:
      return 1;
  }
}

// To be called again and again: it confirms the first slot once the choice is open, and is true
// only during the countdown.
bool Scenario::advance_loading() {
  if (phase() == Phase::SELECT) confirm_vehicle(0);
  return phase() == Phase::COUNTDOWN;
}

void Scenario::prepare_presentation() {
  start_left_ = HELD;
  match_hud().frame_root().layer().set_visible(true);
  change_weather(WeatherKind::CLEAR, TimeOfDay::NOON);
  for (const Member& member : members()) {
    Vehicle& vehicle = *member.vehicle;
    // Each vehicle has its own sequence, so its draws don't depend on how often the others are
    // hit.
    vehicle.damage_rng = Random(SEED + std::uint32_t(member.number));
    vehicle.fired.connect(this, [this](const Shot&) { ++shots_; });
    // Adds 1 when something begins to burn and 0 when it goes out.
    vehicle.fire_changed.connect(this, [this](int, bool burns) { fires_ += burns; });
  }
  place(35);
  smoke().smoke_event.connect(
      this, [this](const SmokeEvent& event) { smoke_clouds_ += event.type == SmokeEvent::Type::TRIGGER; });
  present();
  prime_effects();
}

// One of each, while nobody measures: the first of a kind costs more than all later ones.
void Scenario::prime_effects() {
  warm_effects_ = add<Node3D>("Warm effects");
  const Vec3 point = objective() + Vec3(3, 0.4, 5);
  Effects::explosion(*warm_effects_, point, point, false);
  Effects::smoke_trigger(*warm_effects_, point + RIGHT * 2.0, UP);
  const Vehicle* own = driven();
  const int gun = own ? own->gunnery.sight_weapon() : 0;
  const Node3D* muzzle = gun > 0 ? own->gunnery.muzzle_for(gun) : nullptr;
  const std::optional<Gunnery::Expected> next = muzzle ? own->gunnery.sight_round(gun) : std::nullopt;
  // Without a gun or a round for it only the muzzle's fire is left out; the explosion and the
  // smoke are there already.
  if (!next) return;
  const GunFeedback::Traits traits =
      GunFeedback::traits({.caliber = next->round.caliber,
                           .barrel = Arms::barrel_length(own->gunnery.state(gun)->gun),
                           .impulse = next->round.impulse,
                           .autocannon = next->round.auto_side.has_value()});
  GunFeedback::fire(
      *warm_effects_,
      {.muzzle = {orthonormalized(muzzle->world().basis), point + UP}, .traits = traits, .source = driven()});
}

// ---- Segments

Vec3 Scenario::objective() const {
  return battlefield().objective->world_position();
}

Vehicle* Scenario::fit(const Member& member) {
  return member.vehicle && !member.vehicle->wrecked() ? member.vehicle.get() : nullptr;
}

Scenario::Member* Scenario::opposite(const Member& member) {
  for (Member& other : roster())
    if (other.team != member.team && other.spawn == member.spawn) return &other;
  return nullptr;
}

// Where both ends of a lane stand, that far from the objective or as near to it as houses allow.
// From near they see each other; from far they have to drive first.
Scenario::Lane Scenario::find_lane(int lane, double distance, std::span<const Lane> taken) const {
  // Each end tries a grid of 19 × 19 points, drops those without room or within 8 m of its team's
  // earlier lanes, and keeps the 40 nearest to the wanted place. Of at most 1600 pairs, the one
  // with the smallest sum of both departures wins.
  constexpr double STEP = 3, REACH = 27, BERTH = 8, EYES = 1.6, FAR = 60;  // m
  constexpr std::size_t MOST = 40;
  const auto ground = [this](const Vec2& point) { return battlefield().on_ground(point); };
  Lane wanted;
  std::array<std::vector<Vec2>, 2> free;
  for (int team = 0; team < 2; ++team) {
    const Vec2 middle(objective().x + (team == 0 ? -distance : distance), objective().z + LANE_Z[lane]);
    wanted[team] = middle;
    for (double x = -REACH; x <= REACH; x += STEP) {
      for (double z = -REACH; z <= REACH; z += STEP) {
        const Vec2 point = middle + Vec2(x, z);
        const bool apart = std::ranges::none_of(
            taken, [&](const Lane& other) { return glm::distance(other[team], point) < BERTH; });
        if (apart && ground_[0].roomy(ground(point))) free[team].push_back(point);
      }
    }
    // Stable, so that points equally far away keep the order of the grid and the choice repeats.
    std::ranges::stable_sort(free[team], {}, [&](const Vec2& point) { return glm::distance(point, middle); });
    if (free[team].size() > MOST) free[team].resize(MOST);
  }
  // Stays the answer if no pair will do, even where there is little room.
  Lane best = wanted;
  double least = INF;
  Ray ray{.mask = Layers::SHOT};
  RayHit hit;
  for (const Vec2& left : free[0]) {
    for (const Vec2& right : free[1]) {
      const double away = glm::distance(left, wanted[0]) + glm::distance(right, wanted[1]);
      // Comes before the ray, which costs more: a pair that is no better needs no look.
      if (away >= least) continue;
      ray.from = ground(left) + UP * EYES;
      ray.to = ground(right) + UP * EYES;
      // The distance is that of one end from the objective, so 35 puts the ends about 70 m apart
      // and asks for a free view, while 72 and 88 don't.
      if (distance < FAR && World::current().cast(ray, hit)) continue;
      least = away;
      best = {left, right};
    }
  }
  return best;
}

// Both teams face each other across the objective.
void Scenario::place(double distance) {
  constexpr double ABOVE = 0.04, OBLIQUE = 0.75;  // m, rad
  std::vector<Lane> lanes;
  // Each lane sees those found before it; the new one is appended only after the search has
  // returned.
  for (int lane = 0; lane < int(std::size(LANE_Z)); ++lane) lanes.push_back(find_lane(lane, distance, lanes));
  for (const Member& member : members()) {
    Vehicle* vehicle = fit(member);
    if (!vehicle) continue;
    const Lane& lane = lanes[member.spawn];
    const Vec2 point = lane[member.team], ahead = lane[1 - member.team] - point;
    // Depends on the current key, so begin_segment() has to store that before it places anyone.
    const double turn = member.player && measurement_ == "combat" ? OBLIQUE : 0;
    vehicle->halt_motion();
    // Forward is −z, and the y of a lane's point is the world's z. An enemy towards +x gives
    // atan2(−1, 0), a turn of −π/2.
    vehicle->set_pose({rotation(UP, std::atan2(-ahead.x, -ahead.y) + turn),
                       battlefield().on_ground(point) + UP * (vehicle->report.spawn + ABOVE)});
    vehicle->reset_smoothing();
  }
}

void Scenario::begin_segment(const std::string& key) {
  if (warm_effects_) warm_effects_->free();
  measurement_ = key;
  segment_time_ = 0;
  // Does nothing once the battle is live. Keys that don't call it, such as "map", leave the
  // countdown held; "combat" needs a battle already under way, for nobody fires before.
  const auto go = [this] {
    if (phase() == Phase::COUNTDOWN) start_left_ = 0;
  };
  if (key == "fleet") {
    place(88);
    fleet_starts_.clear();
    // A member without a vehicle still gets an entry, since "complex" matches these with the
    // members by index.
    for (const Member& member : members())
      fleet_starts_.push_back(member.vehicle ? member.vehicle->world_position() : NOWHERE);
    go();
  } else if (key == "complex") {
    // Has to precede place(), which would move everybody and falsify the count.
    for (std::size_t i = 0; i < fleet_starts_.size(); ++i) {
      const Handle<Vehicle>& vehicle = members()[i].vehicle;
      fleet_moved_ += vehicle && distance(vehicle->world_position(), fleet_starts_[i]) >= 1;
    }
    place(72);
    go();
    travel_ = 0;
    gun_swing_ = {};
    if (const Vehicle* own = driven()) {
      player_start_ = own->world_position();
      gun_start_ = weapon_pose(*own);
    }
  } else if (key == "combat") {
    place(32);
    // Shells still in flight from before would otherwise count as hits of this segment.
    for (Projectile* shell : projectiles().below<Projectile>()) shell->retire();
    volley_at_ = FIRST_VOLLEY;
    volleys_ = 0;
    exercised_fire_ = false;
    shots_ = hits_ = reactive_hits_ = fires_ = smoke_clouds_ = damage_reports_ = 0;
    select_reactive_target();
  }
  present();
}

Dict Scenario::coverage() {
  return {{"vehicles", int(members().size())},
          {"moved", fleet_moved_},
          {"bvm_m", travel_},
          {"bvm_yaw", gun_swing_.yaw},
          {"bvm_pitch", gun_swing_.pitch},
          {"shots", shots_},
          {"hits", hits_},
          {"era", reactive_hits_},
          {"fires", fires_},
          {"smoke", smoke_clouds_},
          {"damage", damage_reports_}};
}

// ---- Every step

void Scenario::step(double seconds) {
  Encounter::step(seconds);
  if (phase() != Phase::LIVE) return;
  segment_time_ += seconds;
  if (measurement_ == "combat")
    cross_fire();
  else if (fit(player()))
    drive();
}

Scenario::Pose Scenario::weapon_pose(const Vehicle& vehicle) {
  const Node3D* muzzle = vehicle.gunnery.muzzle_for(vehicle.gunnery.sight_weapon());
  if (!muzzle) return {};
  // The transpose undoes the vehicle's rotation, so these are angles against the hull, and turning
  // the whole vehicle is no swing of the gun.
  const Vec3 along =
      glm::transpose(orthonormalized(vehicle.world().basis)) * muzzle->world().direction(FORWARD);
  // Rounding could bring the sine just past 1, where asin() has no answer.
  return {std::atan2(-along.x, -along.z), std::asin(clamp(along.y, -1, 1))};
}

// The player's vehicle; in "complex" it weaves and swings its gun.
void Scenario::drive() {
  // step() has made sure that there is a vehicle and that it isn't wrecked.
  Vehicle& own = *player().vehicle;
  const bool complex = measurement_ == "complex";
  const double t = segment_time_;
  own.controls = {complex ? 0.1 * std::sin(0.8 * t) : 0, 0.72};
  own.braking = false;
  const Vec3 back = own.world().basis[2];
  // Level, so that the aim doesn't nod with the hull on uneven ground.
  const Vec3 ahead = normalized(Vec3(-back.x, 0, -back.z));
  own.aim_target = own.world_position() +
                   rotation(UP, complex ? 0.53 * std::sin(1.1 * t) : 0.17) * ahead * 28.0 +
                   UP * (1.65 + (complex ? 3.8 * std::sin(1.6 * t) : 0));
  if (!complex) return;
  const Pose gun = weapon_pose(own);
  // Only the largest values are kept; swinging back to the start takes nothing away.
  travel_ = std::max(travel_, distance(own.world_position(), player_start_));
  gun_swing_ = {std::max(gun_swing_.yaw, turned(gun_start_.yaw, gun.yaw)),
                std::max(gun_swing_.pitch, turned(gun_start_.pitch, gun.pitch))};
}

// ---- The exchange of fire

// A tile of the player's that the enemy before him would set off; best one on the hull, which
// keeps still.
void Scenario::select_reactive_target() {
  target_tile_.reset();
  tile_shooter_ = nullptr;
  Vehicle* own = fit(player());
  const Member* enemy = opposite(player());
  Vehicle* shooter = own && enemy ? fit(*enemy) : nullptr;
  const std::optional<Gunnery::Expected> next =
      shooter ? shooter->gunnery.sight_round(shooter->gunnery.sight_weapon()) : std::nullopt;
  if (!next) return;
  for (const ReactiveTile& tile : own->armor.tiles()) {
    // The first tile that would do is kept in reserve; after that only those with host 0 are
    // looked at, and the first of them ends the search.
    if ((target_tile_ && tile.host != 0) || !would_burst(*own, tile, *next)) continue;
    target_tile_ = tile.key;
    tile_shooter_ = shooter;
    if (tile.host == 0) return;
  }
}

bool Scenario::would_burst(const Vehicle& vehicle, const ReactiveTile& tile, const Gunnery::Expected& next) {
  constexpr double BUDGET = 100, BEHIND = 0.8;  // mm, m
  if (tile.stage != ReactiveTile::Stage::READY || !tile.parent) return false;
  const Transform pose = tile.parent->world() * tile.pose;
  const Vec3 way = pose.origin - next.origin, heading = normalized(way);
  const double facing = dot(-heading, normalized(pose.basis[2]));
  if (ERA::reduction(tile.model, ERA::incoming_kind(next.round), BUDGET, facing) <= 0) return false;
  RayHit hit;  // a lamp or the corner of a house would catch the shell
  if (World::current().cast({.from = next.origin, .to = pose.origin, .mask = Layers::SHOT}, hit))
    return false;
  // Followed 0.8 m beyond the tile, so that the path surely reaches it. It has to be the first
  // layer, or something else would meet the shell before it.
  const std::vector<PathLayer> path = vehicle.armor.path(next.origin, heading, length(way) + BEHIND);
  return !path.empty() && path.front().tile == tile.key;
}

void Scenario::cross_fire() {
  const bool volley = segment_time_ >= volley_at_;
  // Volleys fall due at 1.6, 3.85, 6.1 s and so on, for one step each.
  if (volley) {
    volley_at_ += VOLLEY_PAUSE;
    ++volleys_;
  }
  if (reactive_hits_ == 0) select_reactive_target();  // turrets and guns have moved on
  for (Member& member : roster()) take_turn(member, volley);
  if (volley && volleys_ == 1) lay_smoke();
  Vehicle* own = fit(player());
  // The exchange comes last, so the one attempt is used up only when there is a fit vehicle and 4
  // s have passed. A fire that the shells have already lit makes it needless.
  if (!own || segment_time_ < FIRE_AT || std::exchange(exercised_fire_, true)) return;
  const int engine = own->report.engine_index;
  if (fires_ > 0 || engine < 0) return;
  CombatResult result{.type = CombatResult::Type::FIRE, .point = own->world_position()};
  own->damage.ignite(engine, "发动机", result);
  own->damage.finish(result);
}

// By the player's crew, or by another when it can't any more.
void Scenario::lay_smoke() {
  const auto lays = [](const Member& member) {
    Vehicle* vehicle = fit(member);
    return vehicle && vehicle->smoke.fire(*vehicle).empty();
  };
  // any_of() stops at the first who succeeds, so no more than one crew lays smoke.
  if (!lays(player())) std::ranges::any_of(members(), lays);
}

// Two of three lanes fire in each volley; whoever shall set the tile off fires when he can.
void Scenario::take_turn(Member& member, bool volley) {
  // About 0.2° and 2°; over 64 m that is some 0.22 m and 2.2 m beside the mark.
  constexpr double EXACT = 0.999994, GOOD = 0.9994;  // cosines
  Vehicle* vehicle = fit(member);
  const Member* enemy = opposite(member);
  const Vehicle* target = enemy ? fit(*enemy) : nullptr;
  if (!vehicle || !target) return;
  vehicle->controls = {};
  vehicle->braking = true;
  Vec3 aim = target->world_position() + UP * (volleys_ < 2 ? 0.63 : 0.25);
  const bool reserved = target_tile_ && vehicle == tile_shooter_ && reactive_hits_ == 0;
  if (reserved) {
    // The tile was chosen earlier in this same step, which takes a fit vehicle of the player's, so
    // there is one to ask.
    const ReactiveTile* tile = player().vehicle->armor.tile(*target_tile_);
    const std::optional<Gunnery::Expected> next =
        vehicle->gunnery.sight_round(vehicle->gunnery.sight_weapon());
    if (tile && tile->parent && next) {
      aim = (tile->parent->world() * tile->pose).origin + UP * 0.05;
      // Raises the aim by what the shell falls on its way: 64 m at 800 m/s take 0.08 s, which
      // makes 0.0032 times GRAVITY.
      const double flight = distance(aim, next->origin) / next->round.speed;
      aim -= Projectile::GRAVITY * (0.5 * flight * flight);
    }
  }
  vehicle->aim_target = aim;

  const int gun = vehicle->gunnery.sight_weapon();
  const WeaponState* weapon = gun > 0 ? vehicle->gunnery.state(gun) : nullptr;
  const Node3D* muzzle = weapon ? vehicle->gunnery.muzzle_for(gun) : nullptr;
  if (!muzzle) return;
  // In volley 1 lane 2 pauses, as (2 + 1) % 3 is 0; in volley 2 lane 1, in volley 3 lane 0. The
  // reserved shooter ignores volleys and may try at every step from 1.6 s on.
  const bool due = reserved ? segment_time_ >= FIRST_VOLLEY && weapon->cooldown <= 0
                            : volley && (member.spawn + volleys_) % 3 != 0;
  const double aligned = dot(muzzle->world().direction(FORWARD), normalized(aim - muzzle->world_position()));
  // A gun that isn't aligned in the step of its volley misses that turn.
  if (due && aligned > (reserved ? EXACT : GOOD)) vehicle->gunnery.fire(gun);
}

void Scenario::impact(const ImpactEvent& event) {
  if (measurement_ == "combat" && event.vehicle && event.result) {
    ++hits_;
    // One shell can set off several tiles, and each counts; damage counts once per impact.
    if (event.result->impact) reactive_hits_ += int(event.result->impact->era_bursts.size());
    damage_reports_ += !event.result->hits.empty();
  }
  Encounter::impact(event);
}

// ---- The camera

void Scenario::frame(double seconds) {
  Encounter::frame(seconds);
  if (phase() != Phase::COUNTDOWN && phase() != Phase::LIVE) return;
  // step() counts the time only when live, so the countdown's is added here and no second counts
  // twice.
  if (phase() == Phase::COUNTDOWN) segment_time_ += seconds;
  present();
}

void Scenario::present() {
  const double t = segment_time_;
  const auto swaying = [](const Vec3& offset, double angle) { return rotation(UP, angle) * offset; };
  const Vehicle* own = player().vehicle.get();
  Vec3 focus = objective() + UP * 1.7, offset(20, 15, 38);
  if (measurement_ == "warm") {
    offset = swaying(offset, 0.36 * std::sin(0.65 * t));
  } else if (measurement_ == "map") {
    constexpr double FLIGHT = 5;  // s
    focus.z -= 12;
    // Glides for 5 s and then stays: after 2.5 s x is halfway, at −4.5.
    offset = glm::mix(Vec3(-43, 15, 38), Vec3(34, 16, 45), std::min(1.0, t / FLIGHT));
  } else if (measurement_ == "combat") {
    offset = swaying({9, 11, 31}, 0.28 * std::sin(0.39 * t));
  } else if (own) {
    focus = own->world_position() + UP;
    if (measurement_ == "fleet") {
      focus = glm::mix(focus, objective(), 0.43);
      offset = {6, 14, 35};
    } else {
      offset = swaying({7.5, 4.8, 13.5}, 0.32 * std::sin(0.7 * t));
    }
  }
  // Looks back along the offset, so the focus is in the middle of the picture whatever the segment
  // chose.
  camera().set_world({facing(normalized(-offset)), focus + offset});
}

}  // namespace tess
