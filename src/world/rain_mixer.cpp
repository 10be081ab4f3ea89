/*
 * Mixes five looping sounds for rain at the camera. set_strength() switches on two callbacks:
 * step() casts rays a few times a second to learn what shelters the listener and what the drops
 * strike, and frame() fades the loops towards loudnesses derived from that. They share shelter_,
 * falls_on_ and source_. At strength 0 the probing stops at once, while frame() runs on until the
 * last loop is silent.
 */
#include "world/rain_mixer.hpp"

#include "engine/physics/world.hpp"
#include "ground/surfaces.hpp"

namespace tess {

namespace {

constexpr double PROBE_SECONDS = 0.24;
constexpr double UNDER_ROOF = 0.67, IN_VEHICLE = 0.86;
constexpr FadingLoop::Manner MANNER{.rate = 6, .start = 0.002, .stop = 0.001, .offset = 0};

struct Sound {
  const char* clip;
  double reference, silence;  // m; 0: it has no place
  double loudness;            // of drops on a surface
};
// In the order of RainMixer::Loop. Rain and wind have loudness 0 here because frame() works theirs
// out.
constexpr PerKind<RainMixer::Loop, Sound> SOUNDS({{"weather_rain", 0, 0, 0},
                                                  {"weather_wind_gust", 12, 48, 0},
                                                  {"weather_rain_soft", 8, 32, 0.32},
                                                  {"weather_rain_hard", 8, 32, 0.27},
                                                  {"weather_rain_metal", 8, 32, 0.21}});

RainMixer::Loop sound_on(SurfaceKind surface) {
  switch (surface) {
    case SurfaceKind::METAL:
      return RainMixer::ON_METAL;
    case SurfaceKind::ROAD:
    case SurfaceKind::MASONRY:
    case SurfaceKind::TIMBER:
      return RainMixer::ON_HARD;
    default:
      return RainMixer::ON_SOFT;
  }
}

}  // namespace

RainMixer::RainMixer(const Camera& ears, std::function<bool()> is_in_vehicle, const Vec2& wind)
    : ears_(&ears), is_in_vehicle_(std::move(is_in_vehicle)), wind_(wind.x, 0, wind.y) {
  set_follows_parent(false);
  for (int i = 0; i < LOOPS; ++i) {
    SoundPlayer& player = add<SoundPlayer>(SOUNDS[i].clip);
    player.set_clip(Clip::load("assets/audio/" + std::string(SOUNDS[i].clip) + ".wav").looped());
    player.set_bus("Environment");
    if (SOUNDS[i].reference > 0) player.set_reach(SOUNDS[i].reference, SOUNDS[i].silence);
    loops_[i].player = &player;
  }
  listen(STEP, false);
  listen(FRAME, false);
}

void RainMixer::set_strength(double strength) {
  strength_ = strength;
  // The next step probes at once instead of waiting out the old delay.
  probe_delay_ = 0;
  listen(STEP, strength > 0);
  listen(FRAME, true);
}

void RainMixer::step(double seconds) {
  probe_delay_ -= seconds;
  if (probe_delay_ > 0 || !ears_) return;
  probe_delay_ = PROBE_SECONDS;
  probe();
}

// Reads ears_ unchecked; step() has made sure that the camera is there.
void RainMixer::probe() {
  const Vec3 ears = ears_->world_position();
  if (is_in_vehicle_ && is_in_vehicle_()) {
    shelter_ = IN_VEHICLE;
    falls_on_ = ON_METAL;
    source_ = ears + UP * 0.6;
    return;
  }
  // Rain comes down with the wind: what keeps it off lies above and upwind.
  const auto& world = World::current();
  RayHit struck;
  const bool roof =
      world.cast({.from = ears, .to = ears - 3.4 * wind_ + UP * 11.0, .mask = Layers::SHOT}, struck);
  shelter_ = roof ? UNDER_ROOF : 0;
  // Looks down only if there is no roof, so `struck` still holds the roof's hit when there is one.
  if (!roof &&
      !world.cast({.from = ears, .to = ears + 1.3 * wind_ - UP * 12.0, .mask = Layers::SHOT}, struck)) {
    falls_on_ = ON_SOFT;
    source_ = ears - UP * 2.0;
    return;
  }
  falls_on_ = sound_on(Surfaces::at(*struck.body, struck.point, struck.normal));
  source_ = struck.point;
}

void RainMixer::frame(double seconds) {
  const double open = 1 - shelter_;
  if (ears_) loops_[WIND].player->set_position(ears_->world_position() - 8.0 * wind_ + UP * 2.1);
  // Moves just the loop for the present surface. After a change the previous one fades out where
  // it was last heard.
  loops_[falls_on_].player->set_position(source_);

  bool heard = strength_ > 0;
  for (int i = 0; i < LOOPS; ++i) {
    // Strength counts twice for wind, here and in follow(): in the open it is 0.26 at full
    // strength but 0.17 · 0.5 = 0.085 at half.
    const double goal = i == RAIN        ? lerp(0.022, 0.155, open)
                        : i == WIND      ? open * lerp(0.08, 0.26, strength_)
                        : i == falls_on_ ? SOUNDS[i].loudness
                                         : 0;
    loops_[i].follow(strength_ * goal, 1, seconds, MANNER);
    heard |= loops_[i].player->playing();
  }
  if (!heard) listen(FRAME, false);
}

}  // namespace tess
