/*
 * Turns a gun's data into the measures of its shot and plays that shot at the muzzle. traits()
 * does the sums, and the caller hands its result to fire(), which takes an effect from a pool
 * under the given parent and calls start() on it. start() sets up flame, light, ring and particle
 * bursts; frame() then ages them until end() makes the effect free for another shot. Dust is the
 * exception: it waits for the next physics step, where step() casts rays to the ground once. Nodes
 * and emitters are kept and reused, so start() has to reset whatever an earlier shot left behind.
 */
#include "effects/gun_feedback.hpp"

#include "effects/puffs.hpp"
#include "effects/showable.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/physics/world.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/particles.hpp"
#include "engine/render/preparation.hpp"
#include "engine/render/shapes.hpp"
#include "ground/surfaces.hpp"
#include "settings/graphics.hpp"

namespace tess::GunFeedback {

namespace {

constexpr std::size_t MOST_PORTS = 16, MOST_SHOTS = 48;  // ports of a brake; effects under one parent
constexpr double RING_TIME = 0.24;                       // s
constexpr double FULL_GAS = 0.65;                        // detail from which a shot shows all it has

// The heading need not have unit length, as make_flame() normalizes it. Length and radius are
// multiplied later by the scale of the flame's node.
struct Lobe {
  Vec3 heading;
  double length, radius;
};
struct Pattern {
  // Must not be empty: the first lobe also gives the ball its heading and size.
  std::vector<Lobe> lobes;
  Color fire, smoke;
  double spread;  // degrees
};

const Pattern& pattern(Style style) {
  static const PerKind<Style, Pattern> PATTERNS({
      {{{{0, 0, -1}, 1.92, 0.59}, {{0.12, 0.21, -0.97}, 1.14, 0.37}, {{-0.14, -0.18, -0.97}, 1.23, 0.35}},
       rgb(0xff8936),
       rgb(0xbdb4a6),
       28},
      {{{{0, 0, -1}, 1.55, 0.32}, {{-0.09, 0.26, -0.96}, 0.84, 0.19}}, rgb(0xffb352), rgb(0xaaa79b), 21},
      {{{{0, 0, -1}, 1.39, 0.21}, {{0.09, 0.3, -0.92}, 0.75, 0.12}}, rgb(0xffc05b), rgb(0xb1aaa1), 16},
      {{{{0, 0, -1}, 1.66, 0.36}, {{-0.1, -0.25, -0.95}, 1.03, 0.24}}, rgb(0xff983d), rgb(0xada99c), 23},
  });
  return PATTERNS[style];
}

int level() {
  return Graphics::level(Graphics::EFFECTS);
}

// ---- Meshes, made once

// Each lobe is a card that turns about its axis to face the camera; the effect burns on
// it. The last card is the ball of fire that is seen from behind the gun.
MeshRef make_flame(Style style) {
  MaterialRef material = Material::make(Effect::named("effects/muzzle_flame"));
  material->name = "Muzzle flame";
  material->mixing = Material::Mixing::ALPHA;
  material->both_faces = true;
  material->priority = 2;
  material->set("fire", pattern(style).fire);
  material->set("heaps", Puffs::heaps());
  MeshSurface cards;
  auto add_card = [&](const Lobe& lobe, bool ball) {
    const Vec3 heading = normalized(lobe.heading);
    const auto first = std::uint32_t(cards.positions.size());
    for (const Vec2& at : {Vec2(0, 0), Vec2(1, 0), Vec2(1, 1), Vec2(0, 1)}) {
      // Both corners of an end share one position, so the mesh is only a line along the heading;
      // width comes from the radius in uv2. The ball has all four corners at a quarter of the
      // length, 0.48 for a lobe of 1.92.
      cards.positions.push_back(heading * (lobe.length * (ball ? 0.25 : at.y)));
      cards.normals.push_back(heading);
      cards.uv.push_back(at);
      // The second number is -1 for the ball and otherwise differs by lobe: first is 0, 4, 8,
      // which gives 0, 0.684 and 1.368.
      cards.uv2.emplace_back(lobe.radius, ball ? -1.0 : double(first) * 0.171);
    }
    for (std::uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u}) cards.indices.push_back(first + corner);
  };
  for (const Lobe& lobe : pattern(style).lobes) add_card(lobe, false);
  add_card(pattern(style).lobes[0], true);
  return Mesh::make(std::move(cards), material);
}

const MeshRef& flame(Style style) {
  // Indexed by the value of Style, so a fifth style needs a longer array. Each mesh is built when
  // first asked for and then shared by all shots of that style.
  static MeshRef made[4];
  if (!made[style]) made[style] = make_flame(style);
  return made[style];
}

const MeshRef& gas_puff() {
  static const MeshRef mesh = Puffs::cloud(1.1);
  return mesh;
}

const MeshRef& ember() {
  static const MeshRef mesh = Puffs::billboard(0.23, true);
  return mesh;
}

const MeshRef& pressure_ring() {
  static const MeshRef mesh = [] {
    MaterialRef material = Material::make(Effect::named("effects/pressure_ring"));
    material->name = "Pressure ring";
    material->mixing = Material::Mixing::ALPHA;
    material->both_faces = true;
    material->fog = false;
    return Mesh::make(Shapes::quad({2, 2}), material);
  }();
  return mesh;
}

// ---- One shot

class MuzzleEffect : public Node3D {
 public:
  bool over() const { return over_; }
  void start(const Shot& shot);

 private:
  // What add_gas() needs to know of one cloud. The count is taken before gas_detail_ thins it out,
  // and density is the highest opacity a puff reaches.
  struct Gas {
    double count, spread;
    Interval speed;
    double life;
    Color tone;
    double density;
  };

  void frame(double seconds) override;
  void step(double seconds) override;
  void end();

  Particles& burst(const MeshRef& mesh, const Vec3& at, const Vec3& direction, const Emission& emission);
  Particles& add_gas(const Vec3& at, const Vec3& direction, const Gas& gas);
  void add_embers();
  void add_brake(const Port& port);
  void sweep(const Port& path);

  Traits traits_;
  std::vector<Port> ports_;
  Ray ray_;
  double gas_detail_ = 1, age_ = 0;
  bool over_ = true, first_frame_ = true;
  MeshNode *flame_ = nullptr, *ring_ = nullptr;
  LampNode* lamp_ = nullptr;
  std::vector<Particles*> bursts_;  // kept from shot to shot
  // How many of bursts_ the current shot has taken; those from this index on stay hidden.
  std::size_t used_ = 0;
};

void MuzzleEffect::start(const Shot& shot) {
  traits_ = shot.traits;
  // The ports are copied because step() needs them after fire() has returned, when the caller's
  // span may be gone.
  ports_.assign(shot.ports.begin(), shot.ports.begin() + std::min(shot.ports.size(), MOST_PORTS));
  ray_.except.assign(1, shot.source);
  gas_detail_ = clamp(shot.gas_detail, 0, 1);
  age_ = 0;
  over_ = false;
  first_frame_ = true;
  used_ = 0;
  // Hides the emitters of the last shot first. burst() shows again only those it takes, so a small
  // shot after a large one leaves no stale smoke.
  for (Particles* particles : bursts_) particles->set_visible(false);
  set_visible(true);
  // A scaled muzzle basis would also scale the effect and upset the rigid inverse in sweep(), so
  // only its rotation is kept.
  set_pose({orthonormalized(shot.muzzle.basis), shot.muzzle.origin});

  const bool main_gun = traits_.style == MAIN_GUN;
  // These nodes are made at the first start. frame() uses them without a check, which holds
  // because over_ is true until then.
  if (!flame_) {
    flame_ = &add<MeshNode>("Flame");
    ring_ = &add<MeshNode>("Pressure ring", pressure_ring());
    lamp_ = &add<LampNode>("Flash");
    flame_->shadow = ring_->shadow = Casting::OFF;
    // The flame's mesh has no width of its own, so its bounds need a margin or it could be culled
    // while still in view.
    flame_->cull_margin = 1;
  }
  flame_->mesh = flame(traits_.style);
  flame_->set_visible(true);
  flame_->set_scale(traits_.size * 0.78);
  flame_->set_input("phase", 0.0);
  flame_->set_input("seed", Random::common().real());

  lamp_->set_visible(main_gun && level() >= Graphics::MEDIUM && shot.allow_light);
  lamp_->set_position({0, 0, -0.35 * traits_.size});
  lamp_->color = rgb(0xffc17d);
  lamp_->range = 1.25 + 3 * traits_.size;
  // Dark until frame() raises it, since a reused lamp would otherwise begin with old energy.
  lamp_->energy = 0;

  ring_->set_visible(main_gun && level() >= Graphics::HIGH && gas_detail_ >= FULL_GAS);
  ring_->set_input("strength", 0.47);
  ring_->set_pose(at({0, 0, -0.14 * traits_.size}) * scaled(Vec3(0.22 * traits_.size)));

  if (main_gun && level() >= Graphics::MEDIUM) add_embers();
  if (traits_.smoke_count > 0) {
    const Pattern& look = pattern(traits_.style);
    Particles& forward = add_gas({}, FORWARD,
                                 {double(traits_.smoke_count),
                                  look.spread,
                                  {2 * traits_.gas, 6.8 * traits_.gas},
                                  traits_.smoke_time,
                                  look.smoke,
                                  ports_.empty() ? 0.64 : 0.47});
    // Overrides what add_gas() has set: a cone of 15 instead of 28 degrees and more than twice the
    // top speed, checked by stronger drag.
    if (main_gun) {  // a jet, which the air soon stops
      forward.emission.spread = 15;
      forward.emission.speed = {2 * traits_.gas, 15 * traits_.gas};
      forward.emission.drag = {5.5, 7.5};
      forward.set_input("heat", 2.6);
      forward.set_input("cooling", 10 * traits_.smoke_time);
    } else {
      forward.set_input("body", 1.3);  // thin, or single puffs would look like balls
    }
    for (Port& port : ports_) add_brake(port);
  }
  // This also switches off a step still awaited from an earlier shot, if the effect was taken
  // again before it came.
  listen(STEP, traits_.dust && gas_detail_ >= FULL_GAS && level() >= Graphics::MEDIUM);
}

Particles& MuzzleEffect::burst(const MeshRef& mesh, const Vec3& at, const Vec3& direction,
                               const Emission& emission) {
  // Emitters are taken in order, and one is added only when the shot needs more than any before
  // it. A shot without ports that reuses a braked gun's effect adds none for its forward gas.
  if (used_ == bursts_.size()) bursts_.push_back(&add<Particles>());
  Particles& particles = *bursts_[used_++];
  particles.mesh = mesh;
  particles.set_visible(true);
  // An emitter may have been a hot jet in its last shot and plain dust in this one, so old inputs
  // such as heat must go.
  particles.inputs.clear();
  // The caller's emission replaces the old one whole; the fields set below are common to all
  // bursts and win over whatever the caller gave.
  particles.emission = emission;
  particles.emission.amount = Graphics::particle_count(emission.amount);
  particles.emission.one_shot = true;
  particles.emission.burst = 0.97;
  particles.emission.life_spread = 0.28;
  particles.emission.angle = {-180, 180};
  particles.emission.direction = direction;
  particles.emission.newest_on_top = true;
  particles.set_position(at);
  particles.start();
  return particles;
}

Particles& MuzzleEffect::add_gas(const Vec3& at, const Vec3& direction, const Gas& gas) {
  const Color later = gas.tone.lightened(0.14), last = gas.tone.lightened(0.24);
  return burst(gas_puff(), at, direction,
               {.amount = int(std::max(1l, std::lround(gas.count * gas_detail_))),
                .life = gas.life * lerp(0.66, 1, gas_detail_),
                .spread = gas.spread,
                .speed = gas.speed,
                .head_start = 0.12,
                .acceleration = {0.12, 0.94, 0},
                .damping = {1.1, 2.7},
                .drag = {2.2, 5.5},
                .scale = {0.72 * traits_.size, 1.14 * traits_.size},
                .growth = {0.6, 1.3, 1.65, 1.9, 2.08, 2.22, 2.32},
                .ramp = {{0, gas.tone.with_alpha(0)},
                         {0.14, gas.tone.with_alpha(gas.density)},
                         {0.62, later.with_alpha(gas.density * 0.33)},
                         {1, last.with_alpha(0)}},
                .spaced = true});
}

void MuzzleEffect::add_embers() {
  // Speeds grow with the root of size and not with size itself, so a muzzle four times as large
  // throws its embers only twice as fast.
  const double size = traits_.size, fast = std::sqrt(size);
  burst(ember(), {}, FORWARD,
        {.amount = int(std::lround(4 + 5 * size)),
         .life = 0.22 + 0.072 * size,
         .spread = pattern(traits_.style).spread + 13,
         .speed = {4.6 * fast, 10 * fast},
         .acceleration = {0, -3.2, 0},
         .growth = {0.36, 0.72, 0.42, 0.13},
         .ramp = {{0, rgb(0xfdf6ac)},
                  {0.14, rgb(0xffd05a)},
                  {0.62, {1, 0.4, 0.09, 0.45}},
                  {1, {1, 0.19, 0.01, 0}}}});
}

// Gas leaves each port a little faster than the plain forward speeds but lives 0.71 times as long.
// At size 1 it asks for 2 + 3 = 5 puffs, before gas_detail_.
void MuzzleEffect::add_brake(const Port& port) {
  const double size = traits_.size, fast = std::sqrt(size);
  add_gas(port.offset, port.direction,
          {2.0 + double(std::lround(3 * fast)),
           14,
           {2 * traits_.gas * 1.06, 6.8 * traits_.gas * 1.06},
           traits_.smoke_time * 0.71,
           pattern(traits_.style).smoke,
           0.68});
  if (level() < Graphics::MEDIUM) return;
  burst(ember(), port.offset, port.direction,
        {.amount = 3,
         .life = 0.11,
         .spread = 10,
         .speed = {2.5 * fast, 7.4 * fast},
         .scale = {0.6 + size, 1.6 + size},
         .ramp = {{0, rgb(0xfff4b9)},
                  {0.14, rgb(0xffb868)},
                  {0.62, rgb(0xe56e3a).with_alpha(0x68 / 255.0)},
                  {1, {1, 0.25, 0.02, 0}}}});
}

void MuzzleEffect::frame(double seconds) {
  if (over_) return;
  // The first frame's time had passed before the shot, so it is not counted. Otherwise a slow
  // frame could use up a flash of 0.04 s before it was ever drawn.
  if (std::exchange(first_frame_, false)) return;
  age_ += seconds;
  const double size = traits_.size, phase = clamp(age_ / traits_.flash_time, 0, 1);

  // The flame grows from 0.72 to 1.11 within the first third and shrinks from 0.32 on. Its length
  // takes all of this growth, its width only 0.14 of it.
  const double grown = 0.72 + 0.39 * smoothstep(0, 0.33, phase), left = 1 - smoothstep(0.32, 1, phase);
  flame_->set_visible(phase < 1);
  if (phase < 1) {
    // The floor of 0.01 keeps the scale from reaching zero, which would leave a basis without an
    // inverse.
    flame_->set_scale(Vec3(0.86 + 0.14 * grown, 0.86 + 0.14 * grown, grown) * (size * std::max(left, 0.01)));
    flame_->set_input("phase", phase);
  }

  if (phase >= 0.69) lamp_->set_visible(false);
  // Brightest at 0.18 of the flash and dark by 0.69, where the lamp is hidden as well.
  lamp_->energy = 1.9 * std::sqrt(size) * smoothstep(0, 0.18, phase) * (1 - smoothstep(0.18, 0.69, phase));

  if (age_ < RING_TIME) {
    // At age 0 this equals the pose that start() gave, so the ring does not jump. By RING_TIME it
    // is 0.64 sizes ahead and its scale has grown from 0.22 to 1.56 sizes.
    ring_->set_pose(at({0, 0, -size * (0.14 + 2.1 * age_)}) * scaled(Vec3(size * (0.22 + 5.6 * age_))));
    ring_->set_input("strength", 0.47 * std::pow(1 - age_ / RING_TIME, 1.35));
  } else {
    ring_->set_visible(false);
  }
  // Without smoke 0.08 s is enough, as traits() gives such shots flashes of at most 0.047 s. With
  // smoke, the effect outlasts the nominal smoke time slightly.
  if (age_ > (traits_.smoke_count == 0 ? 0.08 : traits_.smoke_time + 0.15)) end();
}

void MuzzleEffect::end() {
  over_ = true;
  set_visible(false);
  listen(STEP, false);
}

// ---- Dust off the ground: the blast is followed once, along the bore and every port

void MuzzleEffect::step(double) {
  // Stops listening first, so the rays are cast in one step per shot, however long the smoke
  // stays.
  listen(STEP, false);
  sweep({{}, FORWARD});
  for (Port& port : ports_) sweep(port);
}

void MuzzleEffect::sweep(const Port& path) {
  const double reach = 2.95 + 0.45 * traits_.gas;
  const Vec3 stream = world().direction(path.direction);
  // Starts some way along the stream and looks straight down from there. With gas 1 that is 1.19 m
  // out and 3.4 m deep.
  ray_.from = world() * path.offset + stream * (0.9 + 0.29 * traits_.gas);
  ray_.to = ray_.from - UP * reach;
  ray_.mask = Layers::SHOT;
  RayHit hit;
  // Surfaces steeper than about 53 degrees, where the normal's y falls below 0.6, raise no dust.
  if (!World::current().cast(ray_, hit) || hit.normal.y < 0.6) return;
  const double height = ray_.from.y - hit.point.y;
  // Full up to a height of 0.35 m and nothing at the end of the reach. A stream that points
  // upwards loses more: y = 0.25 leaves 0.6 of it, and from 0.625 on nothing is left.
  double strength = (1 - smoothstep(0.35, reach, height)) * clamp(1 - 1.6 * stream.y, 0, 1);
  const SurfaceKind surface = Surfaces::at(*hit.body, hit.point, hit.normal);
  if (surface == SurfaceKind::WATER || strength < 0.14) return;
  // Comes after the test for 0.14, so a road still gives faint dust where its strength drops below
  // that limit.
  if (surface == SurfaceKind::ROAD) strength *= 0.43;

  // The hit is in world space, but the emitters are children of this effect, so point and
  // direction are brought back into its frame.
  const Transform to_own = world().rigid_inverse();
  const Vec3 along = normalized(slide(stream, hit.normal));
  const double fast = 0.54 + strength * traits_.gas;
  Particles& dust = add_gas(to_own * (hit.point + hit.normal * 0.04), to_own.direction(along),
                            {2.0 + double(std::lround(traits_.gas * strength * (ports_.empty() ? 8 : 4))),
                             68,
                             {0.95 * fast, 3.05 * fast},
                             0.68 + 0.65 * strength,
                             Surfaces::profile(surface).dust,
                             0.23 + 0.36 * strength});
  dust.emission.acceleration = {0, 0.41, 0};
  dust.emission.scale.low *= 0.45 + 0.45 * strength;
  dust.emission.scale.high *= 0.5 + 0.56 * strength;
}

// Its shots, to be used again once they are over.
class MuzzlePool : public Node {
 public:
  // Prefers an effect that has ended and adds one only below MOST_SHOTS. When all are busy, the
  // front one is cut short and moved to the back, so the next calls take others in turn.
  MuzzleEffect& next() {
    for (MuzzleEffect* effect : effects_)
      if (effect->over()) return *effect;
    if (effects_.size() < MOST_SHOTS) return *effects_.emplace_back(&add<MuzzleEffect>());
    std::rotate(effects_.begin(), effects_.begin() + 1, effects_.end());
    return *effects_.back();
  }

 private:
  std::vector<MuzzleEffect*> effects_;
};

}  // namespace

Traits traits(const Gun& gun) {
  const double caliber = clamp(gun.caliber, 1, 300);
  // Calibre decides before the autocannon flag: anything below 20 mm is a machine gun, and a heavy
  // one above 10 mm.
  const bool light = caliber < 20, automatic = gun.autocannon && !light, heavy = light && caliber > 10;
  Traits t;
  if (light || automatic) {
    // Measured against 30 mm for autocannons and 8 mm for machine guns. At 12.7 mm the scale is
    // 1.59 and the size 0.105 * 1.59^0.78 = 0.15.
    const double scale = caliber / (automatic ? 30 : 8);
    t.style = automatic ? AUTOCANNON : heavy ? HEAVY_MACHINE_GUN : LIGHT_MACHINE_GUN;
    t.size = (automatic ? 0.29 : 0.105) * std::pow(scale, 0.78);
    t.flash_time = automatic ? 0.047 : heavy ? 0.046 : 0.037;
    t.smoke_time = automatic ? 0.66 : 0.31;
    // Only every second autocannon round or every third of a machine gun smokes, round 0 included.
    // The others keep smoke_count at 0, which also leaves out gas from ports.
    if (gun.shot % (automatic ? 2 : 3) == 0) t.smoke_count = automatic ? 4 : 2;
    t.shake = (automatic ? 0.16 : heavy ? 0.032 : 0.012) * std::sqrt(scale);
    t.shake_time = 0.105;
    t.gas = automatic ? 0.7 : 0.39;
    return t;
  }
  // For 100 mm, a 5.2 m barrel and an impulse of 900, ratio is 1.33, impulse 1.84 and tube 1.21.
  // That makes vent 1.45 and residual 0.86, hence a size of 1.06 without a brake, 21 puffs and
  // 1.63 s of smoke.
  const double ratio = caliber / 75, impulse = std::max(gun.impulse, 0.0) / 490;
  const double tube = gun.barrel / std::max(0.7, caliber * 0.043);  // against one of 43 calibres
  const double vent = clamp(std::pow(ratio, 0.9) * std::pow(std::max(0.3, impulse), 0.18), 0.37, 2.8);
  const double residual = lerp(1.17, 0.71, smoothstep(0.65, 1.55, tube));  // short tubes flash more
  t.size = (0.24 + 0.66 * vent * residual) * (gun.brake ? 0.83 : 1);
  t.shake = clamp(std::pow(impulse, 0.57) * 0.89, 0.27, 2.55);
  t.shake_time = clamp(0.18 + 0.105 * t.shake, 0.21, 0.43);
  t.flash_time = clamp(0.095 + 0.024 * vent, 0.105, 0.157);
  t.smoke_time = 0.92 + 0.49 * vent;
  t.smoke_count = int(std::lround(8 + 11 * std::sqrt(vent)));
  t.gas = clamp(vent, 0.48, 2.45);
  t.dust = true;
  return t;
}

void fire(Node& parent, const Shot& shot) {
  // Checked before the pool is looked up, so a shot that cannot be shown creates no nodes.
  if (!showable(shot.muzzle.origin, shot.muzzle.basis[0], shot.muzzle.basis[1], shot.muzzle.basis[2])) return;
  constexpr std::string_view NAME = "Muzzle effects";
  // Each parent has its own pool, found by name, so MOST_SHOTS counts per parent.
  MuzzlePool* known = parent.child<MuzzlePool>(NAME);
  MuzzlePool& pool = known ? *known : parent.add<MuzzlePool>(NAME);
  pool.next().start(shot);
}

void prepare(Node& scene, Style style) {
  // Asks for the same shared meshes that shots use later. Only the flame differs by style, so each
  // style in use needs its own call.
  for (const MeshRef& mesh : {gas_puff(), ember(), pressure_ring(), flame(style)}) show_later(scene, mesh);
}

}  // namespace tess::GunFeedback
