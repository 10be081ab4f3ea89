/*
 * Bursts and short lights run from pools of child nodes, and a new node is made only when none is
 * at rest. A burst goes from idle_ to active_ when it is played, and back when its `finished`
 * signal calls take_back. Once budget_ of them run, the front of active_, the oldest, is taken for
 * the new burst instead. Lamps circulate likewise between idle_lamps_ and flashes_, but frame
 * counts their age. allow_light only books time and flash does not consult it, so asking first is
 * up to the caller.
 */
#include "effects/emitters.hpp"

#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/camera.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

constexpr int ACTIVE[] = {14, 26, 42, 58, 72};    // by the level of particles
constexpr double RELEASE = 0.05;                  // s in which a burst comes out, however long it lives
constexpr double LIGHT_REACH[] = {0, 0, 30, 48};  // m, on phones, by the level of effects
constexpr Vec3 WIND(0.25, 0, -0.1);               // m/s
constexpr std::size_t PHONE_LIGHTS = 2, MOST_FLASHES = 6;

// Puffs leap to half their size at once, to the rest while they are braked, and swell a
// little ever after.
void grow(std::vector<double>& growth, double life, double drag) {
  growth.resize(32);
  for (std::size_t i = 0; i < growth.size(); ++i) {
    double seconds = life * double(i) / double(growth.size() - 1);
    // Counted in seconds, not shares of the life, so that short and long puffs open at the same
    // pace. With a drag of 4 the size is 0.3 at birth, about 0.87 after 0.15 s and 1.12 after 1 s.
    growth[i] = 1 - 0.35 * std::exp(-20 * seconds) - 0.35 * std::exp(-1.6 * drag * seconds) + 0.12 * seconds;
  }
}

void set_colors(std::vector<RampPoint>& ramp, const std::array<Color, 3>& colors) {
  constexpr double STOPS[] = {0, 0.42, 1};
  ramp.resize(3);
  for (std::size_t i = 0; i < 3; ++i) ramp[i] = {STOPS[i], colors[i]};
}

}  // namespace

Emitters& Emitters::under(Node& parent) {
  constexpr std::string_view NAME = "Impact emitters";
  if (Emitters* known = parent.child<Emitters>(NAME)) return *known;
  return parent.add<Emitters>(NAME);
}

Emitters::Emitters()
    : budget_(ACTIVE[Graphics::level(Graphics::PARTICLES)]), density_(Graphics::particle_count(100) / 100.0) {
  active_.reserve(std::size_t(budget_));
  idle_.reserve(std::size_t(budget_));
}

// Active and idle emitters together never outnumber budget_, as a new one is made only when none
// is idle and the budget has room.
Particles& Emitters::free_emitter() {
  Particles* emitter = nullptr;
  if (int(active_.size()) >= budget_) {
    emitter = active_.front();
    active_.erase(active_.begin());
  } else if (!idle_.empty()) {
    emitter = idle_.back();
    idle_.pop_back();
  } else {
    emitter = &add<Particles>();
    // Connected once, when the emitter is made. Connecting at each reuse would put the same
    // pointer into idle_ several times.
    emitter->finished.connect(this, &Emitters::take_back, emitter);
  }
  active_.push_back(emitter);
  return *emitter;
}

void Emitters::take_back(Particles* emitter) {
  // Searched by pointer, as a short burst may finish before older ones.
  std::erase(active_, emitter);
  emitter->set_visible(false);
  idle_.push_back(emitter);
}

Particles& Emitters::play(const EffectArt& art, const Vec3& point, const Vec3& axis, const Burst& burst) {
  Particles& emitter = free_emitter();
  // What is set below over the defaults keeps the memory of its lists.
  Emission emission;
  emission.growth = std::move(emitter.emission.growth);
  emission.ramp = std::move(emitter.emission.ramp);
  // An emitter serves all kinds of art in turn: without this, a spark would swell by the curve of
  // the puff before it.
  emission.growth.clear();

  emission.amount = Graphics::particle_count(std::clamp(burst.count, 1, 400));
  emission.life = burst.life;
  emission.one_shot = true;
  // The inner maximum keeps a life of 0 from dividing by zero. A life of 0.14 s gives 0.64, raised
  // to 0.96; one of 4.3 s gives 0.988.
  emission.burst = std::max(0.96, 1 - RELEASE / std::max(burst.life, RELEASE));
  emission.direction = axis;
  emission.spread = burst.spread;
  emission.speed = burst.speed;
  emission.acceleration = {0, burst.rise, 0};
  emission.scale = burst.scale;
  emission.spin = burst.spin;
  set_colors(emission.ramp, burst.colors);
  // Otherwise the heat or stretch of an earlier puff would stay on.
  emitter.inputs.clear();
  emitter.cull_margin = 0;

  if (art.kind == EffectArt::Kind::STREAK) {
    emission.along_motion = true;
    emitter.cull_margin = 0.5;
  } else if (art.kind == EffectArt::Kind::PUFF) {
    emission.spaced = true;
    emission.life_spread = 0.4;
    emission.drag = {0.5 * burst.drag, 1.8 * burst.drag};
    // As drag holds them back, they need more to rise as far, and the air takes them along.
    emission.acceleration = Vec3(0, burst.rise * (1 + 0.4 * burst.drag * burst.life), 0) + WIND * burst.drag;
    emission.angle = {-180, 180};
    // Replaces burst.spin, which has no effect on puffs.
    emission.spin = {-14, 14};
    grow(emission.growth, burst.life, burst.drag);
    // Fewer puffs are larger ones, and hide about as much.
    const double larger = std::pow(density_, -0.3);
    // At a density of 0.5 the factor is about 1.23, which gives each puff about 1.5 times the
    // area.
    emission.scale = {burst.scale.low * larger, burst.scale.high * larger};
    // What is thrown follows its own path: wind and the allowance for drag are dropped again, so a
    // rise of −9.81 is plain gravity.
    if (burst.stretch > 0) {
      emission.along_motion = true;
      emission.acceleration = {0, burst.rise, 0};
      emitter.set_input("stretch", burst.stretch);
    }
    if (burst.heat > 0) {
      emitter.set_input("heat", burst.heat);
      // Turned from a rate per second into one per life: 3.8 over 0.75 s makes 2.85.
      emitter.set_input("cooling", burst.cooling * burst.life);
    }
  }
  emitter.emission = std::move(emission);
  emitter.mesh = art.mesh;
  emitter.set_position(point);
  emitter.set_visible(true);
  emitter.start();
  return emitter;
}

// ---- Lights

void Emitters::flash(const Vec3& point, const Color& color, double energy, double range, double seconds) {
  LampNode* lamp = nullptr;
  if (flashes_.size() == MOST_FLASHES) {
    lamp = flashes_.front().lamp;
    flashes_.erase(flashes_.begin());
  } else if (idle_lamps_.empty()) {
    lamp = &add<LampNode>();
  } else {
    lamp = idle_lamps_.back();
    idle_lamps_.pop_back();
  }
  lamp->color = color;
  lamp->energy = energy;
  lamp->range = range;
  lamp->set_position(point);
  lamp->set_visible(true);
  flashes_.push_back({lamp, energy, seconds, 0});
}

void Emitters::frame(double seconds) {
  for (std::size_t i = 0; i < flashes_.size();) {
    Flash& flash = flashes_[i];
    flash.age += seconds;
    if (flash.age < flash.seconds) {
      // Squared, so that half the time leaves a quarter of the energy. The test above keeps a
      // flash of 0 s from reaching this division.
      double left = 1 - flash.age / flash.seconds;
      flash.lamp->energy = flash.energy * left * left;
      ++i;
      continue;
    }
    flash.lamp->set_visible(false);
    idle_lamps_.push_back(flash.lamp);
    // The next flash moves into this place, so i stays. `flash` refers to that one from here on,
    // which is why its lamp is put away first.
    flashes_.erase(flashes_.begin() + std::ptrdiff_t(i));
  }
}

bool Emitters::allow_light(const Vec3& point, double seconds) {
  if (!RunFacts::has("android")) return true;
  const int level = Graphics::level(Graphics::EFFECTS);
  const Camera* camera = SceneView::of(*this).camera();
  // The level is tested before it picks a reach, and the camera before it is used.
  if (level < Graphics::MEDIUM || !camera || camera->behind(point) ||
      distance(camera->world_position(), point) > LIGHT_REACH[level])
    return false;
  const std::int64_t now = Clock::milliseconds();
  std::erase_if(light_ends_, [&](auto end) { return end <= now; });
  if (light_ends_.size() >= PHONE_LIGHTS) return false;
  // A yes takes up a place until this time, whether or not the caller then makes a light.
  light_ends_.push_back(now + std::int64_t(seconds * 1000));
  return true;
}

}  // namespace tess
