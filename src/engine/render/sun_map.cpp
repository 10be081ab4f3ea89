/*
 * Keeps the sun's shadow maps as parts of one depth texture and works out where each part lies.
 * fit() cuts the view into stretches of distance, builds the texture if its size or format has
 * changed, and gives each part one matrix for drawing and one for reading. Then begin() is called
 * for each part, from 0 on, before its casters are drawn, and bind() makes the result readable.
 * Since all views share the texture, the next view's maps overwrite those of the last.
 */
#include "engine/render/sun_map.hpp"

#include <epoxy/gl.h>

namespace tess {

namespace {

// One texture serves all views: they are drawn one after the other.
struct Atlas {
  int wanted = 2048;
  bool wanted_small = false;
  int width = 0, height = 0;
  bool small = false;
  GpuName texture{GpuName::Kind::TEXTURE}, frame{GpuName::Kind::FRAME};
};
Atlas atlas;

void build_atlas(int width, int height) {
  if (atlas.frame.get() != 0 && atlas.width == width && atlas.height == height &&
      atlas.small == atlas.wanted_small)
    return;
  atlas.width = width;
  atlas.height = height;
  atlas.small = atlas.wanted_small;
  atlas.texture.release();
  glActiveTexture(GL_TEXTURE0 + Unit::SUN_MAP);
  glBindTexture(GL_TEXTURE_2D, atlas.texture.make());
  auto format = atlas.small ? GL_DEPTH_COMPONENT16 : GL_DEPTH_COMPONENT24;
  glTexImage2D(GL_TEXTURE_2D, 0, format, width, height, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, nullptr);
  // 24 bits are counted as four bytes, the size in which drivers commonly store them.
  atlas.texture.holds(std::size_t(width) * height * (atlas.small ? 2 : 4));
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  // Reading gives the result of a comparison instead of a depth, and the linear filter blends
  // those results into softer edges. A place is lit if it is at least as near to the sun as what
  // was drawn there.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC,
                  Gpu::facts().reversed_depth ? GL_GEQUAL : GL_LEQUAL);
  glBindFramebuffer(GL_FRAMEBUFFER, atlas.frame.make());
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, atlas.texture.get(), 0);
  // The frame has depth only; without this some versions of OpenGL take it for incomplete.
  GLenum none = GL_NONE;
  glDrawBuffers(1, &none);
  glReadBuffer(GL_NONE);
}

// Casters stand this far outside of a part, towards the sun, and still count.
constexpr double CASTER_DEPTH = 250;

// The smallest ball around what the eye sees between two distances.
struct Ball {
  double ahead, radius;
};
// A ball keeps its size however the camera turns, so the texels keep theirs. With half a view of
// 0.5 × 0.5 at 1 m, from 2 to 10 m, the centre lies 6 × 1.5 = 9 m ahead and the radius is √(1 +
// 50), about 7.1 m.
Ball ball_around(const Eye& eye, double from, double to) {
  auto half = eye.half_view();
  double side = dot(half, half);
  if (eye.lens.parallel) return {(from + to) / 2, std::sqrt(side + (to - from) * (to - from) / 4)};
  // The centre that is as far from the near corners as from the far ones, unless that lies beyond.
  double ahead = std::min((from + to) / 2 * (1 + side), to);
  return {ahead, std::sqrt((to - ahead) * (to - ahead) + side * to * to)};
}

}  // namespace

// Only notes the wish; the texture follows at the next fit().
void SunMap::set_size(int size, bool sixteen_bits) {
  atlas.wanted = size;
  atlas.wanted_small = sixteen_bits;
}

int SunMap::size() {
  return atlas.wanted;
}

bool SunMap::sixteen_bits() {
  return atlas.wanted_small;
}

void SunMap::fit(const Eye& eye, const Vec3& to_sun, const ShadowOptions& options) {
  // Four maps, two or one: 3 becomes 2, and 0 or less becomes 1. No size means no maps at all.
  count_ = atlas.wanted <= 0 ? 0 : options.maps >= 4 ? 4 : std::clamp(options.maps, 1, 2);
  if (count_ == 0) return;
  int side = count_ == 1 ? atlas.wanted : atlas.wanted / 2;
  // Two maps lie side by side, four in a square: at a size of 2048 the texture is 2048 × 1024 or
  // 2048 × 2048, with parts of 1024.
  int columns = count_ == 1 ? 1 : 2, rows = count_ == 4 ? 2 : 1;
  build_atlas(side * columns, side * rows);

  // A sun almost overhead would be parallel to UP, which leaves the turn around its axis open.
  auto turn = facing(-to_sun, std::abs(to_sun.y) > 0.99 ? BACK : UP);
  double from = eye.lens.parallel ? 0 : eye.lens.near;
  for (int i = 0; i < count_; ++i) {
    auto& part = parts_[i];
    part.end = options.distance * (i == count_ - 1 ? 1 : options.ends[i]);
    auto [ahead, radius] = ball_around(eye, from, part.end);
    part.axes = {turn[0], turn[1], turn[2]};
    // Makes the part two texels wider on each side than the ball.
    part.reach = radius * side / (side - 4.0);  // a rim for the filter
    part.texel = 2 * part.reach / side;
    // The centre keeps to whole texels of the world, or edges would crawl as the camera moves.
    auto center = eye.pose.origin - eye.pose.basis[2] * ahead;
    auto snapped = [&](int axis) {
      return std::round(dot(part.axes[axis], center) / part.texel) * part.texel;
    };
    part.center =
        part.axes[0] * snapped(0) + part.axes[1] * snapped(1) + part.axes[2] * dot(part.axes[2], center);

    // Depth 1 towards the sun, 0 away from it.
    double depth = 2 * part.reach + CASTER_DEPTH;
    auto shift = eye.pose.origin - part.center;
    glm::dmat4 clip(1.0);
    for (int axis = 0; axis < 3; ++axis) {
      double scale = axis == 2 ? 1 / depth : 1 / part.reach;
      for (int k = 0; k < 3; ++k) clip[k][axis] = part.axes[axis][k] * scale;
      clip[3][axis] = dot(part.axes[axis], shift) * scale + (axis == 2 ? part.reach / depth : 0);
    }
    glm::dmat4 map(1.0);
    double across = 1.0 / columns, up = 1.0 / rows;
    map[0][0] = across / 2;
    map[1][1] = up / 2;
    // Moves −1 … 1 into the part's own cell, which must match the viewport in begin(). Part 3 of
    // four gets 0.25 · x + 0.75, so 0.5 … 1 both ways.
    map[3] = Vec4(across * (0.5 + i % 2), up * (0.5 + i / 2), 0, 1);
    if (!Gpu::facts().reversed_depth) {
      glm::dmat4 turned(1.0);  // −1 near to 1 far when drawn, 0 to 1 when read
      turned[2][2] = -2;
      turned[3][2] = 1;
      clip = turned * clip;
      map[2][2] = 0.5;
      map[3][2] = 0.5;
    }
    part.clip_from_place = Matrix(clip);
    part.map_from_place = Matrix(map * clip);
    from = part.end;
  }
}

bool SunMap::may_darken(const Part& part, const Box& box) {
  auto half = box.size() * 0.5, away = box.center() - part.center;
  auto spread = [&](int axis) { return dot(glm::abs(part.axes[axis]), half); };
  // There is no limit towards the sun, as whatever stands there may throw its shadow into the
  // part.
  return std::abs(dot(part.axes[0], away)) <= part.reach + spread(0) &&
         std::abs(dot(part.axes[1], away)) <= part.reach + spread(1) &&
         dot(part.axes[2], away) >= -part.reach - spread(2);
}

void SunMap::begin(int part) {
  int side = count_ == 1 ? atlas.width : atlas.width / 2;
  glBindFramebuffer(GL_FRAMEBUFFER, atlas.frame.get());
  // Clears all parts at once, so part 0 has to come first. glClear heeds both the scissor and the
  // depth mask, hence the two settings before it.
  if (part == 0) {
    glDisable(GL_SCISSOR_TEST);
    Gpu::set({.depth_write = true});
    glClear(GL_DEPTH_BUFFER_BIT);
  }
  glViewport(part % 2 * side, part / 2 * side, side, side);
}

void SunMap::bind() const {
  glActiveTexture(GL_TEXTURE0 + Unit::SUN_MAP);
  glBindTexture(GL_TEXTURE_2D, atlas.texture.get());
}

}  // namespace tess
