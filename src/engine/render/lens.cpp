#include "engine/render/lens.hpp"

#include <array>

#include "engine/render/gpu.hpp"

namespace tess {

Vec2 Eye::half_view() const {
  double up = lens.parallel ? lens.height / 2 : std::tan(radians(lens.fov) / 2);
  return {up * size.x / size.y, up};
}

double Eye::ahead(const Vec3& point) const {
  return -dot(pose.basis[2], point - pose.origin);
}

Vec2 Eye::to_picture(const Vec3& point) const {
  Vec3 away = point - pose.origin;
  Vec2 seen = Vec2(dot(pose.basis[0], away), dot(pose.basis[1], away)) / half_view();
  if (!lens.parallel) seen /= std::max(ahead(point), 1e-9);
  return size * Vec2(0.5 + seen.x / 2, 0.5 - seen.y / 2);
}

bool Eye::in_view(const Vec3& point) const {
  double depth = ahead(point);
  Vec2 at = to_picture(point);
  return depth >= lens.near && depth <= lens.far && at.x >= 0 && at.y >= 0 && at.x <= size.x &&
         at.y <= size.y;
}

Sightline Eye::ray(const Vec2& at) const {
  Vec2 seen = Vec2(at.x / size.x * 2 - 1, 1 - at.y / size.y * 2) * half_view();
  Vec3 aside = pose.basis[0] * seen.x + pose.basis[1] * seen.y;
  if (lens.parallel) return {pose.origin + aside, -pose.basis[2]};
  return {pose.origin, normalized(aside - pose.basis[2])};
}

std::array<Plane, 5> Eye::sides() const {
  auto right = pose.basis[0], up = pose.basis[1], back = pose.basis[2];
  Vec2 half = half_view();
  auto side = [&](const Vec3& out, double reach) {
    if (lens.parallel) return Plane::through(pose.origin + out * reach, out);
    return Plane::through(pose.origin, normalized(out + back * reach));
  };
  return {side(-right, half.x), side(right, half.x), side(-up, half.y), side(up, half.y),
          Plane::through(pose.origin - back * lens.near, back)};
}

Matrix Eye::clip_from_place() const {
  Vec2 half = half_view();
  Vec3 right = pose.basis[0] / half.x, up = pose.basis[1] / half.y, ahead = -pose.basis[2];
  // Depth runs from 1 near to 0 far; without clip control the shaders write it themselves.
  double scale = 0, shift = lens.near;
  if (lens.parallel) {
    scale = -1 / (lens.far - lens.near);
    shift = -lens.far * scale;
  }
  glm::dmat4 matrix(0.0);
  for (int i = 0; i < 3; ++i)
    matrix[i] = Vec4(right[i], up[i], ahead[i] * scale, lens.parallel ? 0 : ahead[i]);
  matrix[3] = Vec4(0, 0, shift, lens.parallel ? 1 : 0);
  if (!Gpu::facts().reversed_depth)
    for (int i = 0; i < 4; ++i) matrix[i].z = matrix[i].w - 2 * matrix[i].z;
  return Matrix(matrix);
}

}  // namespace tess
