/*
 * Shows a burning or smoking spot with up to three particle emitters and a light, moved to the
 * anchor's position in every frame. The constructor decides by graphics level and source which of
 * them exist, and those it leaves out stay null. Once in the scene, frame() follows the anchor,
 * flickers the light and calls update() about every REFRESH seconds, which turns the strength and
 * the viewing distance into puff sizes and switches the emitters on or off. fade_out() stops the
 * emitters and frees the node later, while a lost anchor frees it at once.
 */
#include "effects/fire_effect.hpp"

#include "effects/effects.hpp"
#include "effects/puffs.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/preparation.hpp"
#include "engine/scene/timer.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

// By the level of fire.
constexpr double SMOKE_REACH[] = {67, 86, 118, 175}, FLAME_REACH[] = {34, 47, 72, 109};  // m
// Indexed by level_ like the reaches above; where EMBERS is 0 the emitter is not even made.
constexpr int SMOKE[] = {5, 10, 16, 25}, FLAMES[] = {4, 6, 9, 13}, EMBERS[] = {0, 0, 6, 11};

constexpr double REFRESH = 0.15, LAST_SMOKE = 3.2;  // s
constexpr double STEADY = 0.46;                     // strength when nobody tells it

constexpr double DRAG = 1.6;
constexpr Vec3 RISE(0.1, 1.45, 0);  // m/s

const MeshRef& smoke_puff() {
  static const MeshRef mesh = Puffs::cloud(2.05);
  return mesh;
}

const MeshRef& tongue() {
  static const MeshRef mesh = Puffs::tongues(1.19);
  return mesh;
}

bool thin() {
  return RunFacts::has("android") && Graphics::level(Graphics::FIRE) <= Graphics::LOW;
}

Emission emission(int amount, double life, const Interval& speed, const std::array<Color, 3>& colors) {
  return {.amount = amount,
          .life = life * (thin() ? 0.84 : 1),
          .direction = UP,
          .spread = 22,
          .speed = speed,
          .acceleration = {0, 0.65, 0},
          .scale = {0.48, 0.81},
          .ramp = {{0, colors[0]}, {0.48, colors[1]}, {1, colors[2]}}};
}

}  // namespace

void FireEffect::prepare(Node& scene) {
  for (const MeshRef& mesh : {smoke_puff(), tongue()}) show_later(scene, mesh);
}

FireEffect::FireEffect(Source source) : source_(std::move(source)), level_(Graphics::level(Graphics::FIRE)) {
  set_follows_parent(false);
  const Vec3 vent(0, source_.vent_offset, 0);

  using Tones = std::array<Color, 3>;
  const Tones tones =
      source_.smoke_only ? Tones{{{0.37, 0.36, 0.34, 0.68}, {0.47, 0.46, 0.43, 0.38}, {0.55, 0.54, 0.51, 0}}}
                         : Tones{{{0.21, 0.19, 0.17, 0.84}, {0.24, 0.23, 0.22, 0.57}, {0.37, 0.35, 0.33, 0}}};
  smoke_ = &add<Particles>("Smoke", smoke_puff());
  smoke_->emission = emission(SMOKE[level_], 3.15, {0.86, 2.27}, tones);
  // Whatever its speed at first, it soon rises as one column.
  smoke_->emission.drag = {DRAG, DRAG};
  // The push includes RISE times DRAG, 1.45 * 1.6 = 2.32 upwards, so under a drag proportional to
  // speed RISE stays part of the final speed even if DRAG is changed.
  smoke_->emission.acceleration = Vec3(0.75, 0.42, -0.28) + RISE * DRAG;
  smoke_->emission.growth = Puffs::growth({{0, 0.42}, {0.37, 0.88}, {1, 1}});
  smoke_->emission.angle = {-180, 180};
  smoke_->emission.spin = {-16, 16};
  smoke_->emission.spaced = true;
  if (level_ <= Graphics::LOW) {  // few puffs would pop up
    std::vector<RampPoint>& ramp = smoke_->emission.ramp;
    // The full tone has to be copied to 0.12 before the first point turns transparent, or the
    // puffs would not fade in to it.
    ramp.insert(ramp.begin() + 1, {0.12, ramp[0].color});
    ramp[0].color.a = 0;
  }
  smoke_->set_position(vent);
  // After this return flames_, light_ and embers_ stay null. light_ is made only where flames_
  // exists, and frame() relies on that.
  if (source_.smoke_only) return;

  // The fire lights its own smoke from below.
  smoke_->set_input("cooling", 7.0);
  flames_ = &add<Particles>("Flames", tongue());
  flames_->emission =
      emission(FLAMES[level_], 0.68, {0.98, 1.95}, {rgb(0xffffcf), rgb(0xffa13f), {0.88, 0.24, 0.05, 0}});
  flames_->emission.spread = 34;
  flames_->emission.source = {0.16, 0.05, 0.16};
  flames_->set_position(vent);
  if (level_ >= Graphics::HIGH || source_.reach > 1) {
    light_ = &add<LampNode>("Firelight");
    light_->color = rgb(0xff9a4a);
    light_->range = 11;
    light_->energy = 0;
    light_->set_position(vent + UP * 0.9);
  }
  if (EMBERS[level_] == 0) return;
  embers_ = &add<Particles>("Embers", Effects::Art::ember().mesh);
  embers_->emission =
      emission(EMBERS[level_], 1.32, {1.1, 2.6}, {rgb(0xfff9be), rgb(0xfa9949), rgb(0x552219)});
  embers_->emission.acceleration = {1.8, -0.28, -0.3};
  embers_->emission.along_motion = true;
  embers_->set_position(vent + UP * 0.31);
}

// The world position and the view's camera are asked for here and not in the constructor, where
// the node is not yet in a scene.
void FireEffect::entered() {
  if (!source_.anchor) return;
  follow();
  update();
}

void FireEffect::follow() {
  // Only the position is taken, never the rotation, which keeps the column upright on a rolling
  // vehicle.
  set_pose(at(source_.anchor->world_position()));
}

void FireEffect::frame(double seconds) {
  if (!source_.anchor) return free();
  follow();
  if (light_) {
    // It flickers, and dies with the flames.
    flicker_ += seconds;
    // At strength 1 the flames' upper scale is 0.91, so the light aims at 2.37, and the two sines
    // move that between 0.67 and 1.03 times.
    const double wanted = flames_->emitting() ? 2.6 * flames_->emission.scale.high : 0;
    const double flutter = 0.85 + 0.1 * std::sin(flicker_ * 23) + 0.08 * std::sin(flicker_ * 37 + 1);
    light_->energy = lerp(light_->energy, wanted * flutter, ease(9, seconds));
    light_->set_visible(light_->energy > 0.01);
  }
  // update() must not run during the fade, as its set_emitting() calls would switch the stopped
  // emitters on again.
  if (fading_) return;
  refresh_ -= seconds;
  if (refresh_ <= 0) update();
}

void FireEffect::update() {
  refresh_ = REFRESH;
  const double told = source_.strength ? source_.strength() : STEADY;
  // NaN or infinity counts as no fire. Values above 1 are allowed up to 3 and go on enlarging the
  // puffs.
  const double strength = std::isfinite(told) ? clamp(told, 0, 3) : 0;
  const double away =
      Graphics::projected_distance(SceneView::of(*this).camera(), world_position()) / source_.reach;

  // Few puffs make a column if they are larger and thinner, else stones that fly.
  const double few = double(SMOKE[Graphics::HIGH]) / SMOKE[level_], larger = std::pow(few, 0.3),
               size = (thin() ? 0.81 : 1) * larger;
  // A level with a fifth of HIGH's puffs gets larger = 5^0.3 = 1.62.
  smoke_->emission.scale = {(0.24 + 0.49 * strength) * size, (0.36 + 0.88 * strength) * size};
  if (flames_) smoke_->set_input("heat", 1.8 * clamp(2.5 * strength, 0, 1));
  // What smoulders gives a veil, not black balls.
  smoke_->set_input("body", lerp(0.7, 4.5, smoothstep(0.05, 0.5, strength)) /
                                (source_.smoke_only ? larger * larger : larger));
  smoke_->set_emitting(strength > 0.03 && away < SMOKE_REACH[level_]);
  if (!flames_) return;
  const double reach = FLAME_REACH[level_];
  flames_->emission.scale = {0.1 + 0.35 * strength, 0.18 + 0.73 * strength};
  flames_->set_emitting(strength > 0.14 && away < reach);
  // Comparing squares with 0.46 ends the embers at 0.68 of the flames' reach, 74 m where that is
  // 109 m.
  if (embers_) embers_->set_emitting(strength > 0.38 && away * away < 0.46 * reach * reach);
}

void FireEffect::fade_out() {
  if (std::exchange(fading_, true)) return;
  for (Particles* particles : {smoke_, flames_, embers_})
    if (particles) particles->stop();
  // LAST_SMOKE is just above the longest life given to the smoke, 3.15 s, so the last puffs can
  // thin out first.
  after(LAST_SMOKE, this, &FireEffect::free);
}

}  // namespace tess
