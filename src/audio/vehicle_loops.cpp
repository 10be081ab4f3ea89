/*
 * Plays the running gear of one vehicle as a set of loops whose volume and pitch follow its state.
 * The constructor makes the loops, all silent, and settles whether tyres or belts are heard. Each
 * frame has now_ fill state_, then derives speed, skid and support, which is how firmly the
 * vehicle stands. These feed the ground, scrub and brake loops, so the tyres or turn_belts have to
 * come first. Gear shifts, pins and bumps are no loops but single cues sent through the mixer.
 */
#include "audio/vehicle_loops.hpp"

#include <cmath>

#include "audio/field_audio.hpp"
#include "audio/sound_bank.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/core/random.hpp"

namespace tess {

namespace {

constexpr FadingLoop::Manner MANNER = {.rate = 10, .start = 0.004, .stop = 0.003, .offset = 0.55};
constexpr double SILENCE = 68;  // m
constexpr PerKind<RunningSpec::Track, const char*> BELTS({"belt", "belt_grouser", "belt_rubber",
                                                          "belt_heavy"});
// Belt pitch is shoes per second over this: shoes of 0.15 m at 2.7 m/s give 18 and so pitch 1. The
// clamp in turn_belts holds it at 0.55 below about 1.5 m/s and at 1.85 above about 5 m/s.
constexpr double SHOES_A_SECOND = 18;  // of the belt clips
constexpr double SLOWEST_PINS = 0.48;  // m/s
constexpr double BUMP_PAUSE = 0.23;    // s

}  // namespace

// since_last_pin_ is sized from spec_, as spec has been moved from by then; this relies on spec_
// being declared before it in the class.
VehicleLoops::VehicleLoops(FieldAudio& mixer, RunningSpec spec, std::function<void(RunningState&)> now)
    : mixer_(mixer), spec_(std::move(spec)), now_(std::move(now)), since_last_pin_(spec_.sides.size()) {
  if (spec_.wheeled)
    tires_ = loop("tire_roll", {0, -0.7, 0}, 6.4);
  else
    for (const RunningSpec::Side& side : spec_.sides)
      belts_.push_back(loop(BELTS[side.track], {side.x, -0.6, 0}, 5.8));
  for (std::size_t i = 0; i < surfaces_.size(); ++i)
    surfaces_[i] = loop(Sounds::SURFACES[i], {0, -0.72, 0}, 6);
  transmission_ = loop("transmission", spec_.gearbox, 6.1);
  scrub_ = loop(spec_.wheeled ? "tire_scrub" : "scrub", {0, -0.47, 0}, 5.9);
  brakes_ = loop(spec_.wheeled ? "tire_scrub" : "track_brake", {0, -0.63, 0}, 6);
  traverse_ = loop("traverse", {0, 0, 0}, 4.2);
  elevate_ = loop("elevate", {0, 0, 0}, 4.2);
}

FadingLoop VehicleLoops::loop(std::string_view name, const Vec3& at, double reach) {
  SoundPlayer& made = add<SoundPlayer>(name);
  made.set_clip(Sounds::clip(name));
  made.set_bus("CabinVehicle");
  made.set_reach(reach, SILENCE);
  made.set_position(at);
  made.set_volume(-80);
  return {made};
}

void VehicleLoops::cue(std::string_view name, const Vec3& at, double decibels, double pitch, double reach) {
  mixer_->cue({name, at, "CabinVehicle", decibels, pitch, reach, 1});
}

void VehicleLoops::frame(double seconds) {
  if (!mixer_ || !now_) return;
  now_(state_);

  // A shift to neutral counts too, and reverse sounds like the forward gear of the same number: 3
  // and −3 both give pitch 1.024.
  if (state_.gear != last_gear_ && state_.engine_running && state_.has_drive)
    cue("shift", transmission_.player->world_position(), -8.2, 0.94 + 0.028 * std::abs(state_.gear), 6.5);
  // Kept up even while the engine is off, so that a gear chosen then is not heard as a shift once
  // it runs.
  last_gear_ = state_.gear;

  const double movement = std::hypot(state_.velocity.x, state_.velocity.z);
  double speed = 0, skid = 0, support = 0;
  if (spec_.wheeled) {
    speed = state_.rolling;
    // Brings slip to the scale of track slip: 1 becomes 3.8, where scrub_ has its full gain.
    skid = 3.8 * state_.slipping;
    support = clamp(double(state_.contacts) / std::max(1, spec_.wheels), 0, 1);
    tires_.follow(support * smoothstep(0.26, 8.2, speed) * 0.43, clamp(0.57 + 0.085 * speed, 0.62, 1.65),
                  seconds, MANNER);
  } else {
    speed = std::max(std::abs(state_.track_speed[0]), std::abs(state_.track_speed[1]));
    skid = std::max(state_.track_slip[0], state_.track_slip[1]);
    support = turn_belts(seconds);
  }
  // Locked tracks that slide are heard by the hull's movement, tracks that spin on the spot by 54%
  // of their own speed.
  roll_over_ground(std::max(movement, 0.54 * speed), support, seconds);

  const double grip = std::min(1.0, support);
  scrub_.follow(grip * smoothstep(0.32, 3.8, skid) * 0.58, clamp(0.77 + 0.13 * skid, 0.77, 1.38), seconds,
                MANNER);
  const double braking = state_.braking ? smoothstep(0.42, 3.4, movement) : 0;
  brakes_.follow(grip * braking * smoothstep(0.18, 2.4, skid) * 0.51, 0.68 + 0.5 * braking, seconds, MANNER);
  const double drive = state_.gear != 0 && state_.engine_running ? smoothstep(0.13, 4, speed) : 0;
  transmission_.follow(drive * (0.14 + 0.27 * state_.engine_load), clamp(0.64 + 0.085 * speed, 0.65, 1.54),
                       seconds, MANNER);
  feel_bumps(seconds);
  aim(seconds);
}

double VehicleLoops::turn_belts(double seconds) {
  double support = 0;
  for (std::size_t side = 0; side < belts_.size(); ++side) {
    const double roll = std::abs(state_.track_speed[side]);
    // 1 is half the vehicle's weight on this side.
    const double load = clamp(state_.track_load[side] / (std::max(1.0, state_.mass) * 4.9), 0, 1.3);
    support += 0.5 * load;
    const double gain = smoothstep(0.11, 3.5, roll) * (0.27 + 0.56 * load);
    const double shoes = roll / std::max(0.12, spec_.sides[side].shoe);
    belts_[side].follow(0.65 * gain, clamp(shoes / SHOES_A_SECOND, 0.55, 1.85), seconds, MANNER);
    if (roll > SLOWEST_PINS && spec_.sides[side].ends.size() == 2) click_pins(side, load, seconds);
  }
  return support;
}

// Pins click as they bend around the wheel that the shoes reach first.
void VehicleLoops::click_pins(std::size_t side, double load, double seconds) {
  const RunningSpec::Side& track = spec_.sides[side];
  const double speed = state_.track_speed[side], roll = std::abs(speed);
  double& travel = since_last_pin_[side];
  travel += roll * seconds;
  // A wheel of 0.3 m clicks every 0.65 m; above 3.27 m/s the second term takes over and holds it
  // to five clicks a second.
  const double step = std::max(2.18 * track.ends[0].radius, 0.2 * roll);
  if (travel < step) return;
  travel = std::fmod(travel, step);
  const Handle<const Node3D>& pivot = track.ends[speed > 0 ? 0 : 1].pivot;
  const double steel =
      track.track == RunningSpec::Track::PLAIN || track.track == RunningSpec::Track::GROUSER ? 1 : 0;
  if (pivot) cue("shoe_pin", pivot->world_position(), -19 + 5 * steel + 2 * load, 0.86 + 0.17 * steel, 5.4);
}

void VehicleLoops::roll_over_ground(double speed, double support, double seconds) {
  const double rolling = smoothstep(0.16, 4, speed) * std::min(1.0, support);
  for (std::size_t i = 0; i < surfaces_.size(); ++i) {
    // With two of four contacts on mud, its coverage is 0.5 and the root 0.71; the root keeps the
    // summed power even on mixed ground.
    const double coverage = std::max(0.0, state_.surfaces[i]) / std::max(1, state_.contacts);
    surfaces_[i].follow(std::sqrt(coverage) * rolling * 0.48, clamp(0.72 + 0.075 * speed, 0.7, 1.63), seconds,
                        MANNER);
  }
}

void VehicleLoops::feel_bumps(double seconds) {
  bump_pause_ = std::max(0.0, bump_pause_ - seconds);
  // Bumps within the pause are dropped, not kept for later. One of 0.5 creaks at −12.25 dB; from
  // about 0.63 on the heavier clip plays.
  if (bump_pause_ > 0 || state_.bump <= 0.26) return;
  bump_pause_ = BUMP_PAUSE;
  const double strength = clamp(0.9 * state_.bump, 0, 1);
  const char* heard = strength < 0.57 ? "spring_creak" : spec_.wheeled ? "tire_bump" : "track_obstacle";
  cue(heard, state_.bump_at, lerp(-19, -4, strength), Random::common().real(0.87, 1.07), 6.2);
}

void VehicleLoops::aim(double seconds) {
  // Without a served gun the players stay where they last were.
  if (state_.traverse_at) traverse_.player->set_world(at(state_.traverse_at->world_position()));
  if (state_.elevation_at) elevate_.player->set_world(at(state_.elevation_at->world_position()));
  const double across = clamp(std::abs(state_.traverse), 0, 1), up = clamp(std::abs(state_.elevation), 0, 1);
  traverse_.follow(0.24 * across, 0.94 + 0.15 * across, seconds, MANNER);
  elevate_.follow(0.24 * up, 0.87 + 0.2 * up, seconds, MANNER);
}

}  // namespace tess
