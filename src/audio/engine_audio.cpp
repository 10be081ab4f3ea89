/*
 * Turns an engine's state, fetched through a callback, into three blended speed bands, a fault
 * loop that follows wear, and short cues at changes of phase. A frame first decides whether the
 * vehicle can be heard, then settles the bus, plays a cue if the phase is new, and moves a
 * nearness value that fades the loops. Once nearness is back at zero the players stop, and later
 * frames return early until the vehicle can be heard again.
 */
#include "audio/engine_audio.hpp"

#include <cmath>

#include "audio/field_audio.hpp"
#include "audio/sound_bank.hpp"
#include "engine/audio/sound_system.hpp"
#include "engine/core/clock.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

constexpr FadingLoop::Manner MANNER = {.rate = 8, .start = 0.007, .stop = 0.004, .offset = 0.45};
constexpr std::array REACH = {32.0, 45.0, 60.0, 72.0};  // m, by the level of effects
constexpr double SILENCE = 76;                          // m
constexpr double NEARNESS_RATE = 3.8, FAR_GAIN = 0.64, FAR_CUE = -7;
constexpr double RUN_DOWN_PAUSE = 2.3;  // s

}  // namespace

EngineAudio::EngineAudio(FieldAudio& mixer, EngineSpec spec, std::function<EngineState()> now)
    : mixer_(mixer),
      spec_(std::move(spec)),
      now_(std::move(now)),
      marks_(Sounds::engine_model(spec_.sound).rpm),
      cue_(player("Cue", {})) {
  set_position(spec_.position);
  // Twelve cylinders where six are usual give 2^0.33 = 1.26, cut to 1.24. The tests keep a zero
  // count out of the division and leave turbines at 1.
  if (!spec_.turbine && spec_.cylinders > 0 && spec_.usual_cylinders > 0)
    cylinder_pitch_ = clamp(std::pow(double(spec_.cylinders) / spec_.usual_cylinders, 0.33), 0.81, 1.24);
  for (std::size_t band = 0; band < motors_.size(); ++band) {
    const char* stage = Sounds::ENGINE_BANDS[band];
    motors_[band].player = player(stage, Sounds::engine(spec_.sound, stage));
  }
  fault_.player =
      player("Fault", spec_.turbine ? Sounds::engine(spec_.sound, "fault") : Sounds::clip("fault"));
}

// Reads spec_, so the initialiser of cue_ can call it only because spec_ is declared earlier in
// the class. At -80 dB a new player stays unheard until follow() or cue() sets its volume.
SoundPlayer& EngineAudio::player(std::string_view name, const Clip& clip) {
  SoundPlayer& made = add<SoundPlayer>(name);
  made.set_clip(clip);
  made.set_bus("Vehicle");
  made.set_reach(spec_.turbine ? 8 : 7.2, SILENCE);
  made.set_volume(-80);
  return made;
}

Node3D* EngineAudio::vehicle() const {
  return dynamic_cast<Node3D*>(parent());
}

void EngineAudio::frame(double seconds) {
  if (!mixer_ || !now_) return;
  const bool local = mixer_->driver() == vehicle();
  const Node3D* camera = SoundSystem::get().listener();
  const double reach = REACH[std::size_t(clamp(Graphics::level(Graphics::EFFECTS), 0, 3))];
  const bool audible = local || (camera && length(camera->world_position() - world_position()) <= reach);
  const EngineState engine = now_();
  // Out of reach and faded out, just the phase is noted. Without that, an engine started far away
  // would play its start cue when it comes into reach.
  if (!audible && nearness_ == 0) {
    last_phase_ = engine.phase;
    return;
  }
  if (local != in_cabin_) move_into_cabin(local);
  run_down_pause_ = std::max(0.0, run_down_pause_ - seconds);
  if (engine.phase != last_phase_ && audible) change_phase(engine);
  last_phase_ = engine.phase;

  // A whole fade takes 1 / 3.8, about 0.26 s.
  nearness_ = move_toward(nearness_, audible ? 1 : 0, NEARNESS_RATE * seconds);
  if (nearness_ > 0) return blend(engine, seconds);
  for (FadingLoop& motor : motors_) motor.halt();
  fault_.halt();
  cue_.stop();
}

void EngineAudio::move_into_cabin(bool inside) {
  in_cabin_ = inside;
  for (Node* child : children())
    if (auto* each = dynamic_cast<SoundPlayer*>(child)) each->set_bus(inside ? "CabinVehicle" : "Vehicle");
}

void EngineAudio::change_phase(const EngineState& engine) {
  switch (engine.phase) {
    case EnginePhase::OFF:
      return cue_.stop();
    case EnginePhase::STARTING:
      return cue("start", -7);
    case EnginePhase::SPOOLING:
      return spec_.turbine ? cue("spool", -8) : void();
    case EnginePhase::SHUTTING_DOWN:
    case EnginePhase::FAULT:
      // The stop cue needs an engine that still turns: with idle at 600 rpm, more than 102. Below
      // that, a cue still playing is cut off.
      return engine.rpm > 0.17 * marks_[0] ? cue("stop", -9) : cue_.stop();
    case EnginePhase::DECELERATING:
      if (!spec_.turbine || run_down_pause_ > 0) return;
      run_down_pause_ = RUN_DOWN_PAUSE;
      return cue("decel", -16);
    default:
      return;
  }
}

void EngineAudio::cue(const char* stage, double decibels) {
  cue_.stop();
  cue_.set_clip(Sounds::engine(spec_.sound, stage));
  cue_.set_volume(decibels + (in_cabin_ ? 0 : FAR_CUE));
  cue_.set_pitch(cylinder_pitch_);
  cue_.play();
}

void EngineAudio::blend(const EngineState& engine, double seconds) {
  const auto [idle, middle, high] = marks_;
  const double rpm = engine.rpm;
  // Place between the bands: 0 at idle, 1 at middle, 2 at high. With marks of 600, 1500 and 2400,
  // an engine at 1950 rpm gives 1.5.
  const double band =
      clamp(rpm < middle ? inverse_lerp(idle, middle, rpm) : 1 + inverse_lerp(middle, high, rpm), 0, 2);

  const double base = spec_.turbine ? 0.48 + 0.32 * engine.load : 0.4 + 0.36 * engine.load;
  // Silent below 22% of idle speed (17% for a turbine) and full from 88%, so the loops swell as
  // the engine starts.
  const double spinning = smoothstep(idle * (spec_.turbine ? 0.17 : 0.22), idle * 0.88, rpm);
  double gain = base * spinning * (in_cabin_ ? 1 : nearness_ * FAR_GAIN);
  if (engine.phase == EnginePhase::SPOOLING) gain *= 0.7;

  const double wear = clamp(1 - engine.condition, 0, 1);
  const double wobble = wear > 0.24 ? 1 + std::sin(0.033 * double(Clock::milliseconds())) * wear * 0.035 : 1;
  for (std::size_t i = 0; i < motors_.size(); ++i) {
    // Roots keep the summed power even: at 1.5 the middle and high bands weigh 0.71 each, idle 0,
    // and the squares add up to 1.
    const double weight = std::sqrt(std::max(0.0, 1 - std::abs(band - double(i))));
    const double pitch = clamp(rpm / marks_[i], spec_.turbine ? 0.48 : 0.7, 1.48) * cylinder_pitch_;
    motors_[i].follow(weight * gain, pitch * wobble, seconds, MANNER);
  }
  fault_.follow(gain * smoothstep(0.16, 0.9, wear) * (spec_.turbine ? 0.74 : 0.36),
                clamp(rpm / idle, 0.72, 1.4), seconds, MANNER);
}

}  // namespace tess
