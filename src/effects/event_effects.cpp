// Effects of what happens to vehicles and of smoke rounds.

#include "effects/effect_pool.hpp"
#include "effects/effects.hpp"
#include "effects/showable.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tween.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"

namespace tess::Effects {

namespace {

constexpr double SEGMENT_LIFE = 0.2;  // s
// Enough for 16 releases of three segments in flight at once.
constexpr int MOST_SEGMENTS = 48;

// The last colour has an alpha of 0, so that the flash fades instead of vanishing.
void smoke_flash(Node& parent, const Vec3& point, const Vec3& axis, double size) {
  burst(parent, Art::glow(), point, axis,
        {.count = 2,
         .life = 0.14,
         .speed = {0.35, 1.3},
         .spread = 32,
         .scale = {0.55 * size, size},
         .colors = {rgb(0xfff1bf), rgb(0xe9ab62), Color{1, 0.45, 0.25, 0}}});
}

const MeshRef& segment() {
  // One mesh for all segments, with measures of 1, so that the scale of a node is its size in
  // metres.
  static const MeshRef mesh =
      Mesh::make(Shapes::prism({1, 1, 1}), Geometry::material(rgb(0x8b938c), 0.46, 0.55));
  return mesh;
}

}  // namespace

void explosion(Node& parent, const Vec3& point, const Vec3& vent, bool catastrophic) {
  if (!showable(point, vent)) return;
  // Sets the scale of smoke, fire and sparks together: smoke leaves at 3.6 to 16.8 m/s when
  // catastrophic, otherwise at 1.3 to 6.2.
  const double size = catastrophic ? 2.4 : 0.88;
  Particles* smoke = cloud(parent, vent, UP, catastrophic ? 31 : 12, 4.3, {1.5 * size, 7 * size}, size,
                           rgb(0x423b36), 2.3, 4.5);
  // A skirt of dust runs over the ground, and stays when the smoke has risen.
  Particles* dust = catastrophic
                        ? burst(parent, Art::puff(), point + UP * 0.3, UP,
                                {.count = 20,
                                 .life = 4.6,
                                 .speed = {4, 15},
                                 .spread = 92,
                                 .rise = 0.12,
                                 .scale = {1.5, 2.6},
                                 .colors = {rgb(0x8d7b61).with_alpha(0.75), rgb(0x9c8b70).with_alpha(0.5),
                                            rgb(0xa99a80).with_alpha(0.1)},
                                 .drag = 4.5})
                        : nullptr;
  // Fire starts at the vent like the smoke, while the dust starts just above `point`. Its puffs
  // are 1.27 to 2.98 in scale when catastrophic, else 0.47 to 1.09.
  Particles* fire = burst(parent, Art::glow(), vent, UP,
                          {.count = catastrophic ? 15 : 5,
                           .life = 0.75,
                           .speed = {1.8, 4.9},
                           .spread = 75,
                           .rise = 1.5,
                           .scale = {0.53 * size, 1.24 * size},
                           .colors = {rgb(0xfff6be), rgb(0xff953e).with_alpha(0.79), Color{1, 0.25, 0.06, 0}},
                           .drag = 1.9,
                           .heat = 2.3,
                           .cooling = 3.8});
  // Soil and scraps leap out of it and draw arms of smoke.
  Particles* thrown =
      catastrophic
          ? burst(parent, Art::puff(), vent, UP,
                  {.count = 22,
                   .life = 1.7,
                   .speed = {2.5, 14},
                   .spread = 40,
                   .rise = -9.81,
                   .scale = {0.35, 1.5},
                   .colors = {rgb(0x40362a), rgb(0x5b4d3b).with_alpha(0.85), rgb(0x77684f).with_alpha(0.1)},
                   .drag = 0.9,
                   .heat = 1.6,
                   .cooling = 9,
                   .stretch = 0.2})
          : nullptr;
  // All thin out towards the height of `point`, not of the vent. Dust and thrown soil are null
  // unless the explosion is catastrophic, so this list can hold nulls.
  stand_on({smoke, dust, fire, thrown}, point);
  sparks(parent, vent, UP, size, catastrophic ? 34 : 14, 130);
  // The order matters: a yes books one of the few lights, so a small explosion must not ask. The
  // time asked for is that of the flash below.
  if (catastrophic && allow_flash_light(parent, vent, 0.24))
    Emitters::under(parent).flash(vent + UP * 0.35, rgb(0xff9858), 4.3, 8.8, 0.24);
}

void wreck_dust(Node& parent, const Vec3& point) {
  stand_on({cloud(parent, point, UP, 10, 1.7, {0.7, 2}, 0.93, rgb(0x92816b))}, point);
}

void landing(Node& parent, const Vec3& point) {
  // The cloud starts at this lowered height and thins out towards the same one; the two must
  // agree.
  const Vec3 ground = point - UP * 0.28;
  stand_on({cloud(parent, ground, UP, 11, 1.23, {0.8, 2.7}, 1.1, rgb(0x928371))}, ground);
}

void crushed_car(Node& parent, const Vec3& point) {
  // Glass and metal break out 0.9 m up, while the dust starts at the foot of the car.
  const Vec3 windows = point + UP * 0.9;
  stand_on({cloud(parent, point, UP, 18, 1.7, {1.6, 5}, 1.3, rgb(0x9a9288))}, point);
  surface_fragments(parent, windows, UP, rgb(0xb9cdd2), 26, 0.45, 0.9, 85);  // glass
  metal_fragments(parent, windows, UP, 0.5, false);
}

void spray(Node& parent, const Vec3& point) {
  cloud(parent, point, UP, 15, 1.65, {1.2, 2.8}, 0.87, rgb(0xb9c6c0));
}

void smoke_launch(Node& parent, const Vec3& point, const Vec3& axis) {
  smoke_flash(parent, point, axis, 0.25);
  cloud(parent, point, axis, 4, 0.58, {0.9, 2.6}, 0.42, rgb(0xa6a396));
}

// A launch on a larger scale, with sparks added, and thrown along the surface's normal instead of
// a barrel's axis.
void smoke_trigger(Node& parent, const Vec3& point, const Vec3& normal) {
  smoke_flash(parent, point, normal, 0.47);
  sparks(parent, point, normal, 0.34, 7, 78);
  cloud(parent, point, normal, 7, 1.12, {0.8, 2.4}, 0.85, rgb(0x999687));
}

void carrier_release(Node& parent, const Transform& muzzle, double caliber_mm) {
  // Tested before the pool is made, so a refused release leaves no node behind. A caliber that is
  // not finite must stop here, since clamping does not reliably mend a NaN.
  if (Graphics::level(Graphics::EFFECTS) == Graphics::ULTRA_LOW || !showable(muzzle.origin) ||
      !std::isfinite(caliber_mm))
    return;
  constexpr std::string_view POOL = "Discarded segments";
  // Found by its name, so all muzzles under one parent share the same segments and their limit.
  EffectPool* known = parent.child<EffectPool>(POOL);
  EffectPool& pool = known ? *known : parent.add<EffectPool>(POOL, MOST_SEGMENTS);
  // Takes any scale out of the muzzle's basis; otherwise the distances and speeds below would no
  // longer be in metres.
  const Basis turn = orthonormalized(muzzle.basis);
  const Vec3 forward = turn * FORWARD, start = muzzle.origin + forward * 0.71;
  // From millimetres to metres: a caliber of 120 gives segments of about 0.047 by 0.058 by 0.192
  // m.
  const Vec3 size = Vec3(0.39, 0.48, 1.6) * (clamp(caliber_mm, 5, 250) * 0.001);
  for (int i = 0; i < 3; ++i) {
    MeshNode* node = pool.acquire(pool, segment(), nullptr);
    // With no segment to be had, the rest are left out, and those already released fly on.
    if (!node) return;
    // A third of a turn apart, at 0, 120 and 240 degrees around the bore.
    const double angle = i * TAU / 3;
    const Vec3 side = turn * Vec3(std::cos(angle), std::sin(angle), 0);
    const Basis rolled = turn * rotation(BACK, angle);
    // The motion outlives this call, so its function holds copies of all it needs.
    tween(*node)
        .run(SEGMENT_LIFE,
             [=](double share) {
               const double t = share * SEGMENT_LIFE;
               // 8 m/s ahead, 3.2 m/s outwards and half of gravity times t²: at the end, after 0.2
               // s, a segment is 1.6 m further on, 0.67 m off the axis and 0.2 m lower.
               const Vec3 at = start + forward * (8 * t) + side * (0.028 + 3.2 * t) - UP * (4.9 * t * t);
               // The scale comes last in the product, so it acts along the segment's own axes and
               // does not skew it as it tumbles.
               node->set_pose(Transform{rolled * rotation(RIGHT, 12 * t), at} * scaled(size));
             })
        .then([node, pool = Handle<EffectPool>(pool)] {
          // The pool may have gone before the flight ends, which the handle tells.
          if (pool) pool->recycle(*node);
        });
  }
}

}  // namespace tess::Effects
