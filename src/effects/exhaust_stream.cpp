/*
 * Shows what leaves one exhaust: smoke, soot and flame for a diesel, vapour, soot and rippling air
 * for a turbine. The constructor builds the nodes of one engine kind alone, and calls meant for
 * the other end early. update_flow or update_turbine carries the state from frame to frame: it
 * checks the distance to the camera first, then eases levels towards the engine's load and writes
 * them into emitters that stream. Starting and pulling away are single events, which begin bursts
 * and set a countdown or heat pulse that later updates run down.
 */
#include "effects/exhaust_stream.hpp"

#include "effects/puffs.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/preparation.hpp"
#include "engine/render/shapes.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

// The flame takes up the first 0.2 s of the countdown from 1.02 s.
constexpr double STARTUP_SMOKE = 1.02, FLAME_DURATION = 0.2;  // s
constexpr double AMOUNT[] = {0.26, 0.52, 0.76, 1};            // by the level of exhausts
constexpr Color GREY{0.47, 0.48, 0.5};                        // of all smoke, as the sun lights it
constexpr double REACH[] = {35, 55, 76, 104};                 // m, on phones
// The share of REACH within which all smoke is shown, the metres of slack on either side of a
// limit, and the seconds between two checks.
constexpr double FULL_SHARE = 0.63, HYSTERESIS = 4, CHECK = 0.19;
// The 0 is never used, as no haze is made at level 0.
constexpr double HAZE_REACH[] = {0, 20, 35, 52};  // m, by the level of haze

// Vapour is thin, and sunlight makes white of what is only grey.
const MeshRef& smoke_puff() {
  static const MeshRef mesh = [] {
    MeshRef puff = Puffs::cloud(1.03);
    puff->material(0)->set("body", 0.42);
    puff->material(0)->set("low", 1.0);
    return puff;
  }();
  return mesh;
}
// A whiff that one sees through, not a ball.
MeshRef soot_puff(int priority) {
  // The priority is set with the mesh, so each engine kind keeps a soot mesh of its own.
  MeshRef puff = Puffs::cloud(0.79, priority);
  puff->material(0)->set("body", 1.5);
  return puff;
}
const MeshRef& diesel_soot() {
  static const MeshRef mesh = soot_puff(1);  // over the white smoke
  return mesh;
}
const MeshRef& turbine_soot() {
  static const MeshRef mesh = soot_puff(0);
  return mesh;
}
const MeshRef& ember() {
  static const MeshRef mesh = Puffs::billboard(0.46, true);
  return mesh;
}

// A small ball, which update_flow stretches along the stream.
const MeshRef& ignition_flame() {
  static const MeshRef mesh =
      Mesh::make(Shapes::sphere(0.1, 0.2, 8, 4), Material::make(Material{.name = "Exhaust flame",
                                                                         .albedo = rgb(0xffbc54),
                                                                         .unshaded = true,
                                                                         .mixing = Material::Mixing::ALPHA}));
  return mesh;
}

const MeshRef& haze_quad() {
  static const MeshRef mesh = [] {
    MaterialRef material = Material::make(Effect::named("effects/exhaust_haze"));
    material->name = "Exhaust haze";
    material->mixing = Material::Mixing::ALPHA;
    // The quads stand crossed and are seen from either side.
    material->both_faces = true;
    material->fog = false;
    material->priority = -2;
    return Mesh::make(Shapes::quad({0.98, 2.05}), material);
  }();
  return mesh;
}

// Appears, turns towards its last colour, and thins out for a long time.
std::vector<RampPoint> smoke_ramp(const Color& peak, const Color& faded) {
  // Alpha starts and ends at 0, so that puffs neither pop up nor vanish. The steps between are
  // shares of the peak: with 0.86 they are about 0.58 at 0.45 of the life and 0.15 at 0.79. The
  // alpha of `faded` is not used.
  return {{0, peak.with_alpha(0)},
          {0.14, peak},
          {0.45, lerp(peak, faded, 0.24).with_alpha(0.67 * peak.a)},
          {0.79, faded.with_alpha(0.17 * peak.a)},
          {1, faded.with_alpha(0)}};
}

}  // namespace

struct ExhaustStream::Look {
  // Only a reference: it must name one of the lasting meshes above, not a temporary.
  const MeshRef& puff;
  int count;
  double life, cone;
  Interval speed;
  Vec3 acceleration;
  Color peak, faded;
  Interval scale = {1, 1};
  double burst = -1;  // how much comes at once; negative: it streams
};

void ExhaustStream::prepare(Node& scene) {
  // Covers both engine kinds, since no engine is known here.
  for (const auto make : {&smoke_puff, &diesel_soot, &turbine_soot, &ember, &ignition_flame, &haze_quad})
    show_later(scene, make());
}

ExhaustStream::ExhaustStream(Engine kind)
    : engine(kind),
      quality_(Graphics::level(Graphics::EXHAUST)),
      haze_quality_(Graphics::level(Graphics::HAZE)) {
  kind == Engine::TURBINE ? add_turbine() : add_diesel();
}

// Turns a look into a child emitter that streams along its own +z. What a look cannot express,
// such as a colour other than grey, is changed by the caller afterwards.
Particles& ExhaustStream::emitter(std::string_view name, const Look& look) {
  static const std::vector<double> GROWTH = Puffs::growth({{0, 0.29}, {0.24, 0.95}, {0.55, 1.42}, {1, 2}});
  const bool compact = RunFacts::has("android") && quality_ <= Graphics::LOW;
  Particles& particles = add<Particles>(name, look.puff);
  particles.emission = {
      .amount = std::max(1, int(std::lround(look.count * AMOUNT[quality_] * (compact ? 0.72 : 1)))),
      .life = look.life * (compact ? 0.86 : 1),
      .life_spread = 0.31,
      .one_shot = look.burst >= 0,
      .burst = std::max(look.burst, 0.0),
      .direction = BACK,
      .spread = look.cone,
      .speed = look.speed,
      .acceleration = look.acceleration,
      .damping = {0.35, 0.7},
      .angle = {-180, 180},
      .scale = look.scale,
      .growth = GROWTH,
      .color = GREY,
      .ramp = smoke_ramp(look.peak, look.faded),
      .newest_on_top = true};
  return particles;
}

// ---- Diesel

void ExhaustStream::add_diesel() {
  // Streams for as long as the engine runs and is near, whatever the load.
  idle_ = &emitter("Idle smoke", {.puff = smoke_puff(),
                                  .count = 13,
                                  .life = 1.35,
                                  .cone = 17,
                                  .speed = {0.48, 0.82},
                                  .acceleration = {0.08, 0.64, 0.03},
                                  .peak = {0.96, 0.98, 1, 0.36},
                                  .faded = {0.83, 0.88, 0.94},
                                  .scale = {0.46, 0.65}});
  // The upper speed given here lasts only until the first update_flow, which sets it by the amount
  // of smoke.
  plume_ = &emitter("Load smoke", {.puff = smoke_puff(),
                                   .count = 56,
                                   .life = 2.1,
                                   .cone = 28,
                                   .speed = {1.15, 2.55},
                                   .acceleration = {0.2, 1.14, 0.07},
                                   .peak = {1, 0.99, 0.96, 0.86},
                                   .faded = {0.85, 0.89, 0.94},
                                   .scale = {0.81, 1.25}});
  soot_ = &emitter("Pull-away soot", {.puff = diesel_soot(),
                                      .count = 13,
                                      .life = 1.05,
                                      .cone = 27,
                                      .speed = {1.35, 2.95},
                                      .acceleration = {0.17, 0.98, 0.04},
                                      .peak = {0.24, 0.25, 0.27, 0.55},
                                      .faded = {0.44, 0.45, 0.48},
                                      .burst = 0.74});
  soot_->emission.color = {1, 1, 1};  // it is dark already
  embers_ = &emitter("Ignition embers", {.puff = ember(),
                                         .count = 8,
                                         .life = 0.28,
                                         .cone = 16,
                                         .speed = {1.8, 3.1},
                                         .acceleration = {0, 0.65, 0},
                                         .burst = 0.84});
  embers_->emission.color = {1, 1, 1};
  // Replaces the common growth: embers shrink as they die, where smoke swells.
  embers_->emission.growth = {0.45, 0.06};
  embers_->emission.ramp = {{0, {1, 0.86, 0.44, 1}}, {0.3, {1, 0.35, 0.07, 0.8}}, {1, {0.7, 0.12, 0.02, 0}}};
  flame_ = &add<MeshNode>("Ignition flame", ignition_flame());
  flame_->shadow = Casting::OFF;
  flame_->set_position({0, 0, 0.14});
  // Hidden until ignite shows it.
  flame_->set_visible(false);
}

void ExhaustStream::ignite() {
  // update_flow runs this down, and both the flame and the white smoke of the start follow from
  // it.
  ignition_left_ = STARTUP_SMOKE;
  // A turbine has no flame, nor the embers and soot started below.
  if (!flame_) return;
  flame_->set_visible(true);
  // The flame shows at any distance, but embers and soot only nearby.
  if (!close_smoke_) return;
  embers_->start();
  soot_->start();
}

void ExhaustStream::update_flow(bool running, double load, double seconds) {
  if (engine != Engine::DIESEL) return;
  check_distance(seconds);
  // Stopping the engine ends the start at once, so that neither flame nor smoke outlasts it.
  ignition_left_ = running ? std::max(0.0, ignition_left_ - seconds) : 0;
  // Falls from 1 to 0 while the countdown goes from 1.02 to 0.82 s; at 0.92 s it is 0.5.
  const double flare = clamp((ignition_left_ - (STARTUP_SMOKE - FLAME_DURATION)) / FLAME_DURATION, 0, 1);
  flame_->set_visible(flare > 0);
  // The root keeps the flame large until near its end: a flare of 0.5 still gives a factor of
  // 0.87. It is four times as long as it is wide.
  if (flare > 0) flame_->set_scale(Vec3(0.66, 0.66, 2.65) * lerp(0.2, 1.15, std::sqrt(flare)));
  if (!running) {
    embers_->stop();
    soot_->stop();
  }
  // From nothing to full load takes a third of a second, so the smoke does not jump with the load.
  load_level_ = move_toward(load_level_, running ? load : 0, 3 * seconds);

  // The white smoke waits until the soot is out.
  const double rise = 1 - smoothstep(0.58, 0.89, ignition_left_);
  // The larger of load and start counts. With no load, the start gives 0 at 0.89 s left, 0.5 at
  // 0.735 s and, as the countdown runs out, 0.5 again at 0.3 s.
  const double smoke = std::max(load_level_, std::min(1.0, 1.65 * ignition_left_)) * rise;
  idle_->set_emitting(running && close_smoke_);
  // Starts above 0.17 but stops only at 0.1, so that smoke near one limit does not flicker.
  plume_->set_emitting(running && full_smoke_ && smoke > (plume_->emitting() ? 0.1 : 0.17));
  // Even the thinnest plume keeps about a third of its alpha, as it is switched off above, not
  // faded to nothing.
  plume_->emission.color = GREY.with_alpha(lerp(0.35, 1, smoke));
  plume_->emission.speed.high = lerp(1.45, 2.8, smoke);
}

// ---- Turbine

void ExhaustStream::add_turbine() {
  vapour_ = &emitter("Turbine vapour", {.puff = smoke_puff(),
                                        .count = 9,
                                        .life = 1.11,
                                        .cone = 17,
                                        .speed = {0.75, 1.55},
                                        .acceleration = {0.1, 0.38, 0},
                                        .peak = {0.88, 0.87, 0.85, 0.24},
                                        .faded = {0.81, 0.8, 0.78},
                                        .scale = {0.34, 0.66}});
  vapour_->emission.life_spread = 0;
  // Unseen until update_turbine gives it the level of the mist.
  vapour_->emission.color.a = 0;
  vapour_->range = {.end = 68, .end_margin = 8};
  ignition_soot_ = &emitter("Turbine ignition soot", {.puff = turbine_soot(),
                                                      .count = 32,
                                                      .life = 3.15,
                                                      .cone = 28,
                                                      .speed = {1.4, 3.3},
                                                      .acceleration = {0.06, 0.92, 0},
                                                      .peak = {0.11, 0.12, 0.13, 0.9},
                                                      .faded = {0.35, 0.37, 0.4},
                                                      .scale = {1.04, 1.66},
                                                      .burst = 0.86});
  ignition_soot_->emission.color = {1, 1, 1};  // it is dark already
  ignition_vapour_ = &emitter("Turbine ignition vapour", {.puff = smoke_puff(),
                                                          .count = 42,
                                                          .life = 4.15,
                                                          .cone = 32,
                                                          .speed = {1.05, 2.75},
                                                          .acceleration = {0.15, 0.7, 0.03},
                                                          .peak = {0.97, 0.96, 0.94, 0.82},
                                                          .faded = {0.82, 0.81, 0.79},
                                                          .scale = {1.13, 1.63},
                                                          .burst = 0.66});
  launch_ = &emitter("Turbine pull-away vapour", {.puff = smoke_puff(),
                                                  .count = 58,
                                                  .life = 4.65,
                                                  .cone = 27,
                                                  .speed = {1.65, 3.8},
                                                  .acceleration = {0.12, 0.54, 0.02},
                                                  .peak = {1, 0.99, 0.96, 0.92},
                                                  .faded = {0.85, 0.84, 0.81},
                                                  .scale = {1.05, 1.75},
                                                  .burst = 0.61});
  // What these three share: puffs that live equally long, and a range of 100 m.
  for (Particles* burst : {ignition_soot_, ignition_vapour_, launch_}) {
    burst->emission.life_spread = 0;
    burst->range = {.end = 100, .end_margin = 10};
  }
  // Without haze, haze_ stays unset, and update_turbine ends before its heat.
  if (haze_quality_ > 0) add_haze();
}

void ExhaustStream::add_haze() {
  haze_ = &add<Node3D>("Local exhaust heat ripples");
  haze_->set_visible(false);
  // One quad at the first level of haze, two at the levels above.
  for (int i = 0; i < (haze_quality_ > 1 ? 2 : 1); ++i) {
    MeshNode& wisp = haze_->add<MeshNode>("Heat wisp", haze_quad());
    // Set apart in phase, so that the two do not ripple in step.
    wisp.set_input("phase", 2.4 * i);
    // Crossed, with their length along the stream.
    wisp.set_pose({rotation(BACK, i * PI / 2) * rotation(RIGHT, PI / 2), {0, 0.12 + 0.06 * i, 1.14}});
    wisp.shadow = Casting::OFF;
    wisp.range = {.end = HAZE_REACH[haze_quality_]};
    // Kept so that update_turbine can pass the heat on to each; haze_ holds the nodes themselves.
    wisps_.push_back(&wisp);
  }
}

void ExhaustStream::turbine_ignite() {
  if (engine != Engine::TURBINE) return;
  // Fades at 0.26 a second in update_turbine, so a start is felt in the haze for nearly 4 s.
  heat_pulse_ = 1;
  play(*ignition_soot_);
  play(*ignition_vapour_);
}

void ExhaustStream::turbine_launch() {
  if (engine != Engine::TURBINE) return;
  heat_pulse_ = 1;
  play(*launch_);
}

void ExhaustStream::play(Particles& burst) {
  // Beyond the full range the vapour of a start is left out first, while its soot and the
  // pull-away vapour still play up to the outer limit.
  if (!close_smoke_ || (!full_smoke_ && &burst == ignition_vapour_)) return;
  // The emitter itself serves whenever its last burst is wholly gone. Starting it sooner would
  // disturb puffs still in the air.
  if (burst.alive() == 0 && !burst.emitting()) return burst.start();
  // At a distance no second burst is added, which keeps the number of particles down.
  if (!full_smoke_) return;
  // While one still hangs in the air, a second one goes its own way.
  auto& twin = static_cast<Particles&>(add(burst.copy()));
  // The copy is for one burst and goes when that ends. The original must stay, as it is played
  // again.
  twin.finished.connect(&twin, &Node::free);
  twin.start();
}

void ExhaustStream::update_turbine(double rotor, double load, double condition, bool burning,
                                   double seconds) {
  if (engine != Engine::TURBINE) return;
  check_distance(seconds);
  // At full rotor speed the target is 0.54 without load and 1 under full load; below 0.09 of rotor
  // speed it is 0.
  const double target = burning ? smoothstep(0.09, 0.79, rotor) * (0.54 + 0.46 * load) : 0;
  // Rises to full in 1.25 s but takes about 3.4 s to die away after the fire is out.
  load_level_ = move_toward(load_level_, target, seconds * (burning ? 0.8 : 0.29));
  // A worn engine smokes more: idling at a level of 0.54, a condition of 1 gives 0.23 and one of
  // 0.5 gives 0.40.
  const double mist = burning ? clamp(load_level_ * (0.42 + 0.55 * load + 0.65 * (1 - condition)), 0, 1) : 0;
  mist_level_ = lerp(mist_level_, mist, ease(2.6, seconds));
  // After the fire is out, vapour still streams until the mist has thinned to 0.015, so it does
  // not break off.
  vapour_->set_emitting(close_smoke_ && quality_ > Graphics::ULTRA_LOW && (burning || mist_level_ > 0.015));
  vapour_->emission.color.a = mist_level_;
  vapour_->emission.speed.high = lerp(1.12, 3.35, load_level_);
  // Only the heat follows, which needs the haze; the vapour above must not depend on it.
  if (!haze_) return;

  heat_pulse_ = move_toward(heat_pulse_, 0, 0.26 * seconds);
  const double steady = burning ? 0.18 + 0.69 * load_level_ : 0;
  // The larger of the two, not their sum, so heat stays within 0.92. A fresh pulse outdoes even
  // full load, which gives 0.87.
  heat_level_ = lerp(heat_level_, std::max(steady, 0.92 * heat_pulse_), ease(4.4, seconds));
  // The level is eased before this test, so the haze comes back with the right heat when the
  // camera draws near again.
  const bool shown = full_smoke_ && heat_level_ > 0.012;
  haze_->set_visible(shown);
  if (!shown) return;
  for (MeshNode* wisp : wisps_) wisp->set_input("flow", heat_level_);
}

void ExhaustStream::check_distance(double seconds) {
  // Away from phones the distance is never checked, and both flags keep the values they started
  // with.
  if (!RunFacts::has("android")) return;
  distance_check_ -= seconds;
  // Runs about five times a second, not in each frame. The flags stand unchanged in between.
  if (distance_check_ > 0) return;
  distance_check_ = CHECK;
  const double away = Graphics::projected_distance(SceneView::of(*this).camera(), world_position());
  // What is shown stays until 4 m past the limit and returns only 4 m inside it. With a reach of
  // 104 m, smoke goes at 108 m and comes back below 100 m.
  auto within = [&](double reach, bool before) { return away < reach + (before ? HYSTERESIS : -HYSTERESIS); };
  close_smoke_ = within(REACH[quality_], close_smoke_);
  // The inner limit for a reach of 104 m is about 65.5 m.
  full_smoke_ = within(FULL_SHARE * REACH[quality_], full_smoke_);
}

}  // namespace tess
