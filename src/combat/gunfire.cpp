/*
 * Turns one shot into all that it sets off. launch() first works out a Barrel, the weapon's kind
 * and the pose of its muzzle, which the later steps share. A shot decided here gets a serial and
 * either strikes a tile of the vehicle's own armour right before the muzzle or becomes a
 * Projectile whose impacts go back to the CombatScreen; a shot that is only copied has its muzzle
 * turned to fit the velocity instead. Either way show() and play() follow, for flame, jolt, empty
 * case and sound.
 */
#include "combat/gunfire.hpp"

#include "audio/game_audio.hpp"
#include "ballistics/terminal_style.hpp"
#include "combat/combat_screen.hpp"
#include "effects/effects.hpp"
#include "effects/gun_feedback.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tween.hpp"
#include "engine/system/device.hpp"
#include "maps/facilities.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/model/guns/gun_art.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

constexpr const char* MUZZLE_BLOCKED = "炮口被本车爆反遮挡";

// Without a camera the answer is 0, so that everything counts as near.
double from_camera(const Vec3& point) {
  const Camera* camera = SceneView::main().camera();
  return camera ? distance(camera->world_position(), point) : 0;
}

}  // namespace

// What of the weapon counts for one shot.
struct Gunfire::Barrel {
  Dict gun;  // empty for the machine gun in the bow
  WeaponKind kind = WeaponKind::MACHINE_GUN;
  Handle<const Node3D> marker;
  const Lane* lane = nullptr;  // of an autocannon
  Transform exit;              // the end of the bore, looking along −z
  std::vector<GunFeedback::Port> ports;
};

// A weapon without a WeaponState keeps the defaults, an empty gun and MACHINE_GUN; show() and
// play() then put in fixed values instead of reading the gun.
Gunfire::Barrel Gunfire::barrel_of(const Shot& shot, Vehicle& source) const {
  Barrel barrel;
  const WeaponStation* station = source.model.weapon(shot.gun);
  if (const WeaponState* state = source.gunnery.state(shot.gun)) {
    barrel.gun = state->gun;
    barrel.kind = state->stats->kind;
  }
  Muzzle muzzle{.bore_exit = {0, 0, 0.02}};
  // A negative side becomes a huge number in the cast and fails the bounds check, so it falls back
  // to the weapon's common muzzle, like a side that the station doesn't have.
  if (station && shot.round.auto_side && std::size_t(*shot.round.auto_side) < station->lanes.size()) {
    const Lane& lane = station->lanes[*shot.round.auto_side];
    muzzle = lane.layout.muzzle;
    barrel.marker = lane.muzzle;
    if (barrel.kind == WeaponKind::AUTOCANNON) barrel.lane = &lane;
  } else {
    barrel.marker = source.gunnery.muzzle_for(shot.gun);
    if (station && barrel.kind != WeaponKind::MACHINE_GUN) muzzle = GunArt::muzzle(barrel.gun);
  }
  const Transform frame = barrel.marker ? barrel.marker->world() : at(shot.start);
  // Orthonormalized, so that scale in the model doesn't stretch the offset to the end of the bore.
  barrel.exit = Transform{orthonormalized(frame.basis), frame.origin} * at(muzzle.bore_exit);
  // Port and bore end are both measured from the marker, but GunFeedback gets the ports relative
  // to barrel.exit, hence the difference.
  for (const Muzzle::GasPort& port : muzzle.gas_ports)
    barrel.ports.push_back({port.offset - muzzle.bore_exit, port.direction});
  return barrel;
}

void Gunfire::launch(const Shot& shot, Vehicle& source, bool authoritative) {
  Barrel barrel = barrel_of(shot, source);
  if (authoritative) {
    // The serial is used up here even when the round then strikes the vehicle's own tile, as that
    // impact carries the record too.
    const ShotRecord record{.vehicle = source.combat_id,
                            .weapon = shot.gun,
                            .kind = barrel.kind,
                            .serial = next_shot_id++,
                            .lane = shot.round.auto_side.value_or(-1),
                            .point = shot.start,
                            .direction = barrel.exit.direction(FORWARD),
                            .velocity = shot.velocity,
                            .time = double(Clock::milliseconds()),
                            .ammo = shot.round.kind};
    if (!blocked_by_own_tile(shot, record, barrel.exit.origin, source)) spawn_shell(shot, record);
  } else {  // the copy of the vehicle here may point elsewhere
    const Vec3 along = normalized(shot.velocity);
    // The way from marker to bore end is taken in the marker's own space and set down again from
    // the shot's start, along its velocity. Near the vertical, UP would be almost parallel to the
    // view and leave the roll undefined, so RIGHT stands in.
    const Vec3 offset = barrel.marker ? barrel.marker->world().inverse() * barrel.exit.origin : Vec3(0.0);
    barrel.exit = Transform{facing(along, std::abs(along.y) < 0.999 ? UP : RIGHT), shot.start} * at(offset);
  }
  show(shot, barrel, source);
  play(shot, barrel, source);
}

bool Gunfire::blocked_by_own_tile(const Shot& shot, const ShotRecord& record, const Vec3& muzzle,
                                  Vehicle& source) {
  // The search begins 0.09 m behind the muzzle and so ends 0.48 - 0.09 = 0.39 m beyond it.
  constexpr double BEFORE = 0.09, REACH = 0.48;  // m
  const Vec3 direction = normalized(shot.velocity), start = muzzle - direction * BEFORE;
  const std::optional<PathLayer> tile = source.armor.muzzle_tile(start, direction, REACH);
  if (!tile) return false;
  // The damage model gets a trace made by hand that holds this tile as its sole armour and no
  // parts inside. The vehicle is both target and attacker.
  const ShotTrace contact{.reach = REACH, .armor = {*tile}, .inside = std::vector<PartCrossing>()};
  const double speed = length(shot.velocity);
  std::optional<CombatResult> result = source.damage.receive_round(
      shot.round, start, direction, speed, &contact, 1, source.combat_id, record.kind);
  // Without a result nothing counts as blocked, and launch() spawns the shell after all.
  if (!result) return false;
  result->events.push_back(MUZZLE_BLOCKED);
  screen_.impact({.point = tile->point,
                  .target = &source,
                  .vehicle = &source,
                  .normal = tile->normal,
                  .direction = direction,
                  .speed = speed,
                  .round = shot.round,
                  .result = &*result,
                  .attacker_id = source.combat_id,
                  .shot = record});
  if (screen_.driven() == &source) screen_.tell(MUZZLE_BLOCKED);
  return true;
}

// The shell is set up and its impacts connected before add() takes ownership. A laboratory shell
// has -1 as attacker instead of a vehicle.
Projectile& Gunfire::spawn_shell(const Shot& shot, const ShotRecord& record, bool laboratory) {
  auto shell = std::make_unique<Projectile>(shot.round, shot.start, shot.velocity);
  shell->ignore = shot.shooter;
  shell->vehicles = &screen_.fleet.vehicles();
  shell->attacker_id = laboratory ? -1 : record.vehicle;
  shell->shot = record;
  shell->laboratory = laboratory;
  shell->visual_pool = &screen_.streaks();
  shell->priority_visual = laboratory || record.vehicle == screen_.fleet.driver_id;
  shell->impact_event.connect(&screen_, [this](const ImpactEvent& event) { screen_.impact(event); });
  screen_.impacts.watch(*shell);
  if (laboratory)
    screen_.audio().cue({.clip = "muzzle_body",
                         .at = shot.start,
                         .bus = "Weapons",
                         .decibels = -3,
                         .reach = 16,
                         .priority = 4});
  return screen_.projectiles().add(std::move(shell));
}

// ---- Seen and felt

void Gunfire::show(const Shot& shot, const Barrel& barrel, Vehicle& source) {
  // Reach in metres for each level of the effects setting, for all but main guns, which keep 520
  // m. It counts in competitive battles alone, and never for the player's own shot.
  static constexpr std::array REACHES{64.0, 118.0, 175.0, 265.0};
  const bool own = screen_.driven() == &source, main = barrel.kind == WeaponKind::MAIN_GUN,
             phone = RunFacts::has("android");
  const GunFeedback::Traits traits =
      GunFeedback::traits({.caliber = shot.round.caliber,
                           .barrel = barrel.gun.empty() ? 0.6 : Arms::barrel_length(barrel.gun),
                           .impulse = shot.round.impulse,
                           .autocannon = shot.round.auto_side.has_value(),
                           .brake = !barrel.ports.empty(),
                           .shot = shot.round.shot_index});
  const double away = from_camera(shot.start),
               reach = main ? 520 : REACHES[std::clamp(Graphics::level(Graphics::EFFECTS), 0, 3)];
  if (!screen_.competitive || own || away < reach) {
    // A phone in a competitive battle gets less gas detail: 0.73 for its own shots and those up to
    // 50 m away, 0.46 beyond; else it is 1.
    GunFeedback::fire(screen_.effects(),
                      {.muzzle = barrel.exit,
                       .traits = traits,
                       .ports = barrel.ports,
                       .source = shot.shooter,
                       .allow_light = main && Effects::allow_flash_light(screen_.effects(), shot.start, 0.16),
                       .gas_detail = !phone || !screen_.competitive ? 1
                                     : away > 50 && !own            ? 0.46
                                                                    : 0.73});
    if (Style::sheds_carrier(shot.round.kind))
      Effects::carrier_release(screen_.effects(), barrel.exit, shot.round.caliber);
  }
  if (own) {
    screen_.camera().kick(traits.shake, traits.shake_time);
    if (main && RunFacts::has("mobile") && !screen_.scripted_driver)
      Device::vibrate(int(std::lround(clamp(15 + 26 * traits.shake, 18, 65))),
                      clamp(0.41 * traits.shake, 0.21, 0.67));
  }
  if (barrel.lane) eject_casing(source, *barrel.lane, shot.round.caliber, shot.round.shot_index);
}

void Gunfire::eject_casing(const Vehicle& source, const Lane& lane, double caliber, int sequence) {
  constexpr double HEARD = 55, FLIGHT = 0.45;  // m, s
  // Metres for each level of the casings setting. None goes beyond HEARD, so the return below
  // never drops a case that would be seen.
  static constexpr std::array SEEN{0.0, 20.0, 38.0, 55.0};
  if (!lane.eject) return;
  const Transform port = lane.eject->world();
  const double away = from_camera(port.origin);
  if (away > HEARD) return;
  const bool heard = caliber >= 20 && sequence % 2 == 0;
  auto ring = [this, heard](const Vec3& at) {
    if (heard)
      screen_.audio().cue(
          {.clip = "light_case", .at = at, .bus = "Weapons", .decibels = -20, .pitch = 0.92, .reach = 4});
  };
  // One mesh serves all calibres: it is 2.8 long and scaled by size later, so a 30 mm case comes
  // to 30 * 0.00115 * 2.8 = 0.097 m.
  if (!casing_)
    casing_ = Mesh::make(Shapes::cylinder({.bottom = 0.54, .top = 0.49, .height = 2.8, .sides = 8}),
                         Geometry::material(hex_color("a48952"), 0.63, 0.45));
  MeshNode* casing = away <= SEEN[std::clamp(Graphics::level(Graphics::CASINGS), 0, 3)]
                         ? screen_.casings().acquire(screen_.effects(), casing_, nullptr)
                         : nullptr;
  // Out of sight, or with no node to be had, the sound still comes after the same delay, from the
  // port.
  if (!casing) {
    Tween(screen_).wait(FLIGHT).then([ring, port] { ring(port.origin); });
    return;
  }
  const double side = lane.eject->position().x < 0 ? -1 : 1, spin = sequence % 2 == 0 ? 1 : -1;
  const Vec3 velocity = port.direction(RIGHT) * side * (caliber < 20 ? 1.72 : 2.35) +
                        port.direction(UP) * 1.38 + source.linear_velocity();
  const double size = caliber * 0.00115;
  Tween(*casing)
      .run(FLIGHT,
           [casing, port, velocity, spin, size](double share) {
             const double t = share * FLIGHT;
             // Free fall with half of 9.8 m/s²: from a level port on a standing vehicle the case
             // ends at 1.38 * 0.45 - 4.9 * 0.45² = -0.37 m, so below the port.
             casing->set_world({rotation(Angles{degrees(17 * t), degrees(11 * t * spin), degrees(8 * t)}) *
                                    scaled(Vec3(size)).basis,
                                port.origin + velocity * t - UP * 4.9 * t * t});
           })
      .then([this, casing, ring] {
        // The place is read before recycle(), after which the node may serve another case.
        ring(casing->world_position());
        screen_.casings().recycle(*casing);
      });
}

// ---- Heard

void Gunfire::play(const Shot& shot, const Barrel& barrel, const Vehicle& source) {
  const bool own = screen_.driven() == &source;
  const WeaponStation* station = const_cast<Vehicle&>(source).model.weapon(shot.gun);
  const Vec3 muzzle = barrel.exit.origin;
  if (barrel.kind != WeaponKind::MAIN_GUN) {
    const Node3D* mechanism = barrel.lane ? barrel.lane->breech.get() : barrel.marker.get();
    const int model = barrel.kind == WeaponKind::AUTOCANNON ? -1
                      : barrel.gun.empty()                  ? 1
                                                            : int(barrel.gun.dict("mg").whole("model"));
    return screen_.audio().rapid_shot({.muzzle = muzzle,
                                       .mechanism = mechanism ? mechanism->world_position() : muzzle,
                                       .caliber = shot.round.caliber,
                                       .machine_gun = model,
                                       .own = own});
  }
  const Vec2 ground{shot.start.x, shot.start.z};
  const bool indoors = !screen_.on_battle_map() && in_hangar(ground);
  // length is in calibres: a 5 m barrel of 100 mm gives 1000 * 5 / 100 = 50.
  screen_.audio().shot({.muzzle = muzzle,
                        .breech = station && station->breech ? station->breech->world_position() : muzzle,
                        .caliber = shot.round.caliber,
                        .length = 1000 * Arms::barrel_length(barrel.gun) / shot.round.caliber,
                        .brake_ports = int(barrel.ports.size()),
                        .own = own,
                        .enclosed = indoors});
  if (own) GameAudio::get().crew_voice.report("shot");
}

}  // namespace tess
