#include "engine/render/drawing/sun_map.hpp"

namespace tess::drawing {

namespace {

// One texture serves all views: they are drawn one after the other.
ShadowAtlas atlas;
int wanted_size = 2048;
bool wants_sixteen_bits = false;

// The share of a map that the next one shines through; shaders/light.glsl knows it too.
constexpr double BLENDED = 0.2;

// The smallest ball around what the eye sees between two distances.
struct Ball {
  double ahead, radius;
};
Ball ball_around(const Eye& eye, double from, double to) {
  Vec2 half = eye.half_view();
  double side = dot(half, half);
  if (eye.lens.parallel) return {(from + to) / 2, std::sqrt(side + (to - from) * (to - from) / 4)};
  // The centre that is as far from the near corners as from the far ones, unless that lies beyond.
  double ahead = std::min((from + to) / 2 * (1 + side), to);
  return {ahead, std::sqrt((to - ahead) * (to - ahead) + side * to * to)};
}

}  // namespace

void SunMap::set_size(int size, bool sixteen_bits) {
  wanted_size = size;
  wants_sixteen_bits = sixteen_bits;
}

int SunMap::size() {
  return wanted_size;
}

void SunMap::fit(const Eye& eye, const Vec3& to_sun, const ShadowOptions& options) {
  count_ = wanted_size <= 0 ? 0 : options.maps >= 4 ? 4 : std::clamp(options.maps, 1, 2);
  if (count_ == 0) return;
  atlas.prepare(wanted_size, wants_sixteen_bits);
  int parts = count_ == 1 ? 1 : 2, side = wanted_size / parts;  // along each side of the texture

  Basis turn = facing(-to_sun, std::abs(to_sun.y) > 0.99 ? BACK : UP);
  double from = eye.lens.parallel ? 0 : eye.lens.near;
  // Casters may stand this far outside of a part, towards the sun.
  double caster_depth = wants_sixteen_bits ? 150 : 1500;
  for (int i = 0; i < count_; ++i) {
    Part& part = parts_[i];
    part.end = options.distance * (i == count_ - 1 ? 1 : options.ends[i]);
    auto [ahead, radius] = ball_around(eye, from, part.end);
    part.axes = {turn[0], turn[1], turn[2]};
    part.reach = radius * side / (side - 4.0);  // a rim for the filter
    part.texel = 2 * part.reach / side;
    // The centre keeps to whole texels of the world, or edges would crawl as the camera moves.
    Vec3 center = eye.pose.origin - eye.pose.basis[2] * ahead;
    auto snapped = [&](int axis) {
      return std::round(dot(part.axes[axis], center) / part.texel) * part.texel;
    };
    part.center =
        part.axes[0] * snapped(0) + part.axes[1] * snapped(1) + part.axes[2] * dot(part.axes[2], center);

    // Depth 1 towards the sun, 0 away from it.
    double depth = 2 * part.reach + caster_depth;
    Vec3 shift = eye.pose.origin - part.center;
    glm::dmat4 clip(1.0);
    for (int axis = 0; axis < 3; ++axis) {
      double scale = axis == 2 ? 1 / depth : 1 / part.reach;
      for (int k = 0; k < 3; ++k) clip[k][axis] = part.axes[axis][k] * scale;
      clip[3][axis] = dot(part.axes[axis], shift) * scale + (axis == 2 ? part.reach / depth : 0);
    }
    double half = 0.5 / parts;  // of its share of the texture
    part.scale = {half / part.reach, half / part.reach, 1 / depth};
    part.shift = {half * (clip[3].x + 1 + i % 2 * 2), half * (clip[3].y + 1 + i / 2 * 2), clip[3].z};
    if (!Gpu::facts().reversed_depth) {
      part.scale.z = -part.scale.z;  // 0 near to 1 far when read, −1 to 1 when drawn
      part.shift.z = 1 - part.shift.z;
      for (int k = 0; k < 4; ++k) clip[k].z = (k == 3 ? 1 : 0) - 2 * clip[k].z;
    }
    part.clip_from_place = Matrix(clip);
    from = part.end * (options.blend ? 1 - BLENDED : 1);
  }
}

bool SunMap::may_darken(const Part& part, const Box& box) {
  Vec3 half = box.size() * 0.5, away = box.center() - part.center;
  auto spread = [&](int axis) { return dot(glm::abs(part.axes[axis]), half); };
  return std::abs(dot(part.axes[0], away)) <= part.reach + spread(0) &&
         std::abs(dot(part.axes[1], away)) <= part.reach + spread(1) &&
         dot(part.axes[2], away) >= -part.reach - spread(2);
}

void SunMap::clear() {
  atlas.clear();
}

void SunMap::begin(int part) {
  int side = count_ == 1 ? atlas.side() : atlas.side() / 2;
  atlas.begin(Vec2(part % 2, part / 2) * double(side), side);
}

void SunMap::bind(int unit) const {
  atlas.bind(unit);
}

}  // namespace tess::drawing
