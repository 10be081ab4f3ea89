#include "engine/core/noise.hpp"

#include <cmath>

namespace tess {
namespace {

// Sixteen directions round the circle, none along an axis.
constexpr double A = 0.98078528040323043, B = 0.19509032201612825;
constexpr double C = 0.83146961230254524, D = 0.55557023301960218;
constexpr double DIRECTIONS[16][2] = {{A, B},  {C, D},  {D, C},   {B, A},   {-B, A},  {-D, C},
                                      {-C, D}, {-A, B}, {-A, -B}, {-C, -D}, {-D, -C}, {-B, -A},
                                      {B, -A}, {D, -C}, {C, -D},  {A, -B}};

std::uint32_t mixed(std::uint32_t seed, std::int64_t i, std::int64_t j) {
  std::uint32_t x = seed ^ std::uint32_t(i) * 0x9E3779B1u ^ std::uint32_t(j) * 0x85EBCA77u;
  x = (x ^ x >> 15) * 0x2C1B3C6Du;
  x = (x ^ x >> 12) * 0x297A2D39u;
  return x ^ x >> 15;
}

// What the corner (i, j) of the triangle grid adds at a point (x, y) from it.
double corner(std::uint32_t seed, std::int64_t i, std::int64_t j, double x, double y) {
  const double near = 0.5 - x * x - y * y;
  if (near <= 0) return 0;
  const double* direction = DIRECTIONS[mixed(seed, i, j) >> 28];
  return near * near * near * near * (direction[0] * x + direction[1] * y);
}

// Gradient noise over equal triangles: squares cut along the diagonal, sheared
// so that all sides become equal.
double layer(std::uint32_t seed, double x, double y) {
  constexpr double SHEAR = 0.36602540378443865, BACK = 0.21132486540518712;
  const double skew = (x + y) * SHEAR;
  const double i = std::floor(x + skew), j = std::floor(y + skew);
  const double dx = x - i + (i + j) * BACK, dy = y - j + (i + j) * BACK;
  const int right = dx > dy, up = !right;
  const auto column = std::int64_t(i), row = std::int64_t(j);
  return 99.2 * (corner(seed, column, row, dx, dy) +
                 corner(seed, column + right, row + up, dx - right + BACK, dy - up + BACK) +
                 corner(seed, column + 1, row + 1, dx - 1 + 2 * BACK, dy - 1 + 2 * BACK));
}

}  // namespace

Noise::Noise(std::uint32_t seed, const Shape& shape) : seed_(seed), shape_(shape) {
  double sum = 0, strength = 1;
  for (int i = 0; i < shape.octaves; ++i, strength *= shape.gain) sum += strength;
  scale_ = sum > 0 ? 1 / sum : 0;
}

double Noise::at(double x, double y) const {
  double sum = 0, strength = scale_, frequency = shape_.frequency;
  for (int i = 0; i < shape_.octaves; ++i, strength *= shape_.gain, frequency *= shape_.lacunarity)
    sum += strength * layer(seed_ + std::uint32_t(i), x * frequency, y * frequency);
  return sum;
}

}  // namespace tess
