/*
 * Makes the shapes and materials of particle bursts and offers ready recipes for playing them. The
 * functions in Art build each piece at its first use and then return the same one, and prepare()
 * calls for them ahead of the first burst. Recipes such as sparks() and cloud() fill in a Burst
 * and go through burst(), which drops what can't be shown and thins out what is far away. A recipe
 * that returns particles can therefore return null, which stand_on() accepts.
 */
#include "effects/effects.hpp"

#include "effects/exhaust_stream.hpp"
#include "effects/fire_effect.hpp"
#include "effects/gun_feedback.hpp"
#include "effects/puffs.hpp"
#include "effects/showable.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/preparation.hpp"
#include "engine/render/shapes.hpp"
#include "ground/surfaces.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"

namespace tess::Effects {

namespace {

// Indexed by level() without a check, so there must be a distance for each level.
constexpr double FULL_DETAIL[] = {26, 36, 52, 78};  // m from the camera, by the level of effects
constexpr int FAR_SHARE = 3;

int level() {
  return Graphics::level(Graphics::EFFECTS);
}

EffectArt solid(MeshSurface surface, const MaterialRef& material) {
  return {Mesh::make(std::move(surface), material), EffectArt::Kind::SOLID};
}

EffectArt make_spark(const Vec2& size) {
  MaterialRef material = Material::make(Effect::named("effects/spark"));
  material->name = "Spark";
  // Additive light only brightens what is behind it, so overlapping sparks need no sorting.
  material->mixing = Material::Mixing::ADDITIVE;
  material->both_faces = true;
  return {Mesh::make(Shapes::quad(size), material), EffectArt::Kind::STREAK};
}

EffectArt make_clipping() {
  // Copied before it is changed, so that other users of the same material don't become two-sided
  // too.
  MaterialRef material = Geometry::material(rgb(0x64774b), 0, 0.96)->copy();
  material->both_faces = true;
  return solid(Shapes::quad({0.024, 0.11}), material);
}

}  // namespace

// ---- What bursts are made of

namespace Art {

const EffectArt& spark() {
  static const EffectArt art = make_spark({0.018, 0.17});
  return art;
}

const EffectArt& ember() {
  static const EffectArt art = make_spark({0.026, 0.078});
  return art;
}

const EffectArt& glow() {
  static const EffectArt art{Puffs::billboard(1.8, true), EffectArt::Kind::PUFF};
  return art;
}

const EffectArt& puff() {
  static const EffectArt art{Puffs::cloud(1.2), EffectArt::Kind::PUFF};
  return art;
}

const EffectArt& chip(const Color& color) {
  // One piece for each exact colour, searched in order. The pieces sit behind pointers because the
  // vector moves its elements when it grows, and references returned earlier must stay valid.
  static std::vector<std::pair<Color, std::unique_ptr<EffectArt>>> chips;
  for (auto& [known, art] : chips)
    if (known == color) return *art;
  EffectArt art = solid(Shapes::box({0.044, 0.03, 0.067}), Geometry::material(color, 0.05, 0.88));
  return *chips.emplace_back(color, std::make_unique<EffectArt>(std::move(art))).second;
}

const EffectArt& metal_shard() {
  static const EffectArt art =
      solid(Shapes::box({0.037, 0.064, 0.022}), Geometry::material(rgb(0x514639), 0.52, 0.77));
  return art;
}

const EffectArt& grass_clipping() {
  static const EffectArt art = make_clipping();
  return art;
}

}  // namespace Art

void prepare(Node& scene) {
  for (const auto make :
       {&Art::spark, &Art::ember, &Art::glow, &Art::puff, &Art::metal_shard, &Art::grass_clipping})
    show_later(scene, make().mesh);
  // Building the chips of all surfaces here means that surface_fragments() finds them ready for
  // those colours.
  for (int kind = 0; kind < count_kinds<SurfaceKind>(); ++kind)
    Art::chip(Surfaces::profile(SurfaceKind(kind)).chip);
  // Relies on the styles being numbered without gaps from the main gun to the heavy machine gun.
  for (int style = GunFeedback::MAIN_GUN; style <= GunFeedback::HEAVY_MACHINE_GUN; ++style)
    GunFeedback::prepare(scene, GunFeedback::Style(style));
  FireEffect::prepare(scene);
  ExhaustStream::prepare(scene);
}

// ---- Bursts

Particles* burst(Node& parent, const EffectArt& art, const Vec3& point, const Vec3& axis, Burst how) {
  if (!showable(point, axis)) return nullptr;
  const Camera* camera = SceneView::of(parent).camera();
  // Beyond the distance of the level a third of the particles remains, but at least 2: 20 become
  // 6, and 4 become 2. Without a camera the count is left alone.
  if (camera && distance(camera->world_position(), point) > FULL_DETAIL[level()])
    how.count = std::max(2, how.count / FAR_SHARE);
  return &Emitters::under(parent).play(art, point, axis, how);
}

void sparks(Node& parent, const Vec3& point, const Vec3& axis, double size, int count, double spread,
            const Color& tint) {
  // Size 1 leaves the speeds as written and size 0.5 multiplies them by 0.775; even the smallest
  // sparks keep 0.55 of it.
  const double fast = 0.55 + 0.45 * size;
  burst(parent, Art::spark(), point, axis,
        {.count = count,
         .life = 0.35 + 0.07 * size,
         .speed = {2.6 * fast, 9.4 * fast},
         .spread = spread,
         .rise = -8.4,
         .scale = {0.31 + 0.24 * size, 0.58 + 0.66 * size},
         .colors = {tint, rgb(0xf79b43), rgb(0x522c24)}});
}

Particles* cloud(Node& parent, const Vec3& point, const Vec3& axis, int count, double life,
                 const Interval& speed, double size, const Color& tint, double heat, double drag) {
  // The tint stays the same while its alpha falls to 0, so the puffs fade out instead of vanishing
  // at the end of their life.
  return burst(parent, Art::puff(), point, axis,
               {.count = count,
                .life = life,
                .speed = speed,
                .spread = 65,
                .rise = 0.65,
                .scale = {0.46 * size, 1.16 * size},
                .colors = {tint.with_alpha(0.62), tint.with_alpha(0.36), tint.with_alpha(0)},
                .drag = drag,
                .heat = heat});
}

Particles* splash(Node& parent, const Vec3& point, const Vec3& axis, int count, double life,
                  const Interval& speed, double size, const Color& start, const Color& end) {
  // Falls at the rate of gravity, where cloud() drifts upward with the same puffs, and leaves in a
  // narrower cone.
  return burst(parent, Art::puff(), point, axis,
               {.count = count,
                .life = life,
                .speed = speed,
                .spread = 28,
                .rise = -9.81,
                .scale = {0.16 * size, 0.5 * size},
                .colors = {start, lerp(start, end, 0.5).with_alpha(0.8), end.with_alpha(0.1)},
                .drag = 1.2,
                .stretch = 0.08});
}

Particles* flash(Node& parent, const Vec3& point, const Vec3& axis, double size, double life, double spread,
                 const Color& start, const Color& end, int count) {
  return burst(parent, Art::glow(), point, axis,
               {.count = count,
                .life = life,
                .speed = {0.7 * size, 4.6 * size},
                .spread = spread,
                .scale = {0.33 * size, 0.83 * size},
                .colors = {start, end.with_alpha(0.63), end.with_alpha(0)}});
}

void surface_fragments(Node& parent, const Vec3& point, const Vec3& axis, const Color& color, int count,
                       double weight, double life, double spread) {
  if (level() == Graphics::ULTRA_LOW) return;
  // Must come before the square root, which has no real result for a negative weight. The upper
  // limit holds the speed factor at 2.34 and the largest scale at 4.17.
  weight = clamp(weight, 0, 4);
  const double fast = 0.34 + std::sqrt(weight);
  burst(parent, Art::chip(color), point, axis,
        {.count = count,
         .life = life,
         .speed = {2.1 * fast, 5.6 * fast},
         .spread = spread,
         .rise = -9.81,
         .scale = {0.28 + 0.32 * weight, 0.65 + 0.88 * weight},
         .spin = {-490, 505}});
}

void metal_fragments(Node& parent, const Vec3& point, const Vec3& axis, double size, bool ricochet) {
  // A size of 0.25 gives 5 shards, and from size 4 on there are 43. A ricochet keeps them in a
  // narrow cone about the axis, while other hits scatter them widely.
  burst(parent, Art::metal_shard(), point, axis,
        {.count = 3 + int(10 * clamp(size, 0, 4)),
         .life = 0.57,
         .speed = {2.1, 5.8 + 3 * size},
         .spread = ricochet ? 25.0 : 71.0,
         .rise = -9.8,
         .spin = {-440, 440}});
}

void grass(Node& parent, const Vec3& point, const Vec3& axis, double weight) {
  if (level() <= Graphics::LOW) return;
  // Gives 5 to 17 blades: a weight of 1.5 makes 4.5, which rounds up to 5, so 10 in all.
  burst(parent, Art::grass_clipping(), point, axis,
        {.count = 5 + int(std::lround(3 * clamp(weight, 0, 4))),
         .life = 0.82,
         .speed = {1.8, 4.8},
         .spread = 77,
         .rise = -6.7,
         .spin = {-390, 310}});
}

// Passes the ground as a plane: the normal, and its dot product with a point on it. An upward
// normal at (3, 2, 5) gives 2, the height of the ground. With a normal of unit length, a
// particle's own dot product less this number is its distance above the plane.
void stand_on(std::initializer_list<Particles*> bursts, const Vec3& point, const Vec3& normal) {
  for (Particles* particles : bursts)
    if (particles) particles->set_input("ground", Vec4(normal, dot(normal, point)));
}

bool allow_flash_light(Node& parent, const Vec3& point, double seconds) {
  // A point that can't be shown is ruled out first, so allow_light() is never asked about it.
  return showable(point) && Emitters::under(parent).allow_light(point, seconds);
}

}  // namespace tess::Effects
