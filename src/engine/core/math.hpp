#pragma once

// Vectors, rotations and poses, all in double precision.
//
// Space: metres, right-handed, x right, y up, forward is -z. A heading of yaw
// turns forward to (-sin yaw, 0, -cos yaw). Angles are radians in code; the
// functions that take degrees say so in their name.

#include <algorithm>
#include <cmath>
#include <compare>
#include <cstdint>
#include <functional>
#include <glm/geometric.hpp>
#include <glm/mat3x3.hpp>
#include <glm/matrix.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <limits>

namespace tess {

using Vec2 = glm::dvec2;
using Vec3 = glm::dvec3;
using Vec4 = glm::dvec4;
using Basis = glm::dmat3;  // columns are the images of the x, y and z axis

// A pair of whole numbers, to be the key of a map.
struct Cell {
  int x = 0, y = 0;
  auto operator<=>(const Cell&) const = default;
};

using glm::cross;
using glm::dot;
using glm::length;

inline constexpr double PI = 3.14159265358979323846;
inline constexpr double TAU = 2 * PI;
inline constexpr double INF = std::numeric_limits<double>::infinity();
inline constexpr double NOT_A_NUMBER = std::numeric_limits<double>::quiet_NaN();

inline constexpr Vec3 RIGHT{1, 0, 0};
inline constexpr Vec3 UP{0, 1, 0};
inline constexpr Vec3 BACK{0, 0, 1};
inline constexpr Vec3 FORWARD{0, 0, -1};

// ---- Scalars

constexpr double radians(double degrees) {
  return degrees * (PI / 180);
}
constexpr double degrees(double radians) {
  return radians * (180 / PI);
}

constexpr double clamp(double x, double low, double high) {
  return x < low ? low : x > high ? high : x;
}
constexpr double lerp(double a, double b, double t) {
  return a + (b - a) * t;
}
constexpr double inverse_lerp(double a, double b, double x) {
  return (x - a) / (b - a);
}
constexpr double sign(double x) {
  return x > 0 ? 1.0 : x < 0 ? -1.0 : 0.0;
}

// 3t² − 2t³ between the edges; equal edges make a step: 0 below, 1 from there on.
double smoothstep(double from, double to, double x);
double move_toward(double from, double to, double most);
// Share of the way that an easing of `rate` per second covers in `seconds` (exponential smoothing).
double ease(double rate, double seconds);

double round_half_up(double x);  // −0.5 → 0; std::round takes halves away from zero
double snap(double x, double step);
int cell(double x, double size);                  // the whole sizes below x; −0.1 is in cell −1
double remainder(double x, double size);          // never negative; std::fmod keeps the sign
double wrap_degrees(double angle);                // −180 … 180
double wrap_radians(double angle);                // −π … π
double lerp_angle(double a, double b, double t);  // radians, the short way round

// |a − b| ≤ max(0.00001, 0.00001·|a|)
bool about_equal(double a, double b);
bool about_zero(double x);

// ---- Vectors

bool finite(const Vec2& v);
bool finite(const Vec3& v);
bool about_equal(const Vec2& a, const Vec2& b);
bool about_equal(const Vec3& a, const Vec3& b);

double length_squared(const Vec2& v);
double length_squared(const Vec3& v);
double distance(const Vec2& a, const Vec2& b);
double distance(const Vec3& a, const Vec3& b);
Vec2 normalized(const Vec2& v);  // zero stays zero
Vec3 normalized(const Vec3& v);
Vec3 lerp(const Vec3& a, const Vec3& b, double t);
Vec2 lerp(const Vec2& a, const Vec2& b, double t);
Vec3 limit_length(const Vec3& v, double most);
Vec3 slide(const Vec3& v, const Vec3& normal);       // the part of v along the plane
Vec3 mirror(const Vec3& v, const Vec3& normal);      // v reflected in the plane
double angle_between(const Vec3& a, const Vec3& b);  // 0 … π; 0 when either has no length
double signed_angle(const Vec3& from, const Vec3& to, const Vec3& axis);
double cross(const Vec2& a, const Vec2& b);          // positive when b lies counter-clockwise of a
Vec3 slerp(const Vec3& a, const Vec3& b, double t);  // between unit vectors

// ---- Rotations

// Euler angles, Ry(yaw) · Rx(tilt) · Rz(roll): the one order used everywhere.
struct Angles {
  double tilt = 0, yaw = 0, roll = 0;  // degrees
  bool operator==(const Angles&) const = default;
};

Basis rotation(const Angles& degrees);
Basis rotation(const Vec3& axis, double radians);
Angles angles_of(const Basis& rotation);                 // stable at tilt ±90°, where roll is 0
Basis facing(const Vec3& forward, const Vec3& up = UP);  // −z along `forward`
Basis standing_on(const Vec3& normal);                   // y along the normal, x horizontal
Basis shortest_turn(const Vec3& from, const Vec3& to);
Basis mirrored(const Basis& rotation);  // the same turn seen in the plane x = 0
Basis orthonormalized(const Basis& basis);
Basis slerp(const Basis& a, const Basis& b, double t);  // between rotations, the short way

// A rotation as the unit quaternion (x, y, z, w), w never negative.
Vec4 quaternion(const Basis& rotation);
Basis rotation(const Vec4& quaternion);

// ---- Poses

// An affine map: first the basis (which may scale or mirror), then the shift.
struct Transform {
  Basis basis{1.0};
  Vec3 origin{0.0};

  Vec3 operator*(const Vec3& point) const { return basis * point + origin; }
  Transform operator*(const Transform& inner) const { return {basis * inner.basis, *this * inner.origin}; }
  bool operator==(const Transform&) const = default;

  Vec3 direction(const Vec3& v) const { return basis * v; }
  Vec3 normal(const Vec3& n) const;  // by the inverse transpose, unit length
  Transform inverse() const;         // any affine map that can be undone
  Transform rigid_inverse() const;   // rotation and shift only: cheaper and exact
  Transform moved(const Vec3& shift) const { return {basis, origin + shift}; }  // in the outer space
  bool mirrors() const { return glm::determinant(basis) < 0; }
};

inline Transform at(const Vec3& origin) {
  return {Basis{1.0}, origin};
}
inline Transform pose_at(const Vec3& origin, const Angles& degrees) {
  return {rotation(degrees), origin};
}
Transform scaled(const Vec3& factors);

}  // namespace tess

template <>
struct std::hash<tess::Cell> {
  std::size_t operator()(const tess::Cell& cell) const noexcept {
    return (std::uint64_t(std::uint32_t(cell.x)) << 32 | std::uint32_t(cell.y)) * 0x9E3779B97F4A7C15ull >> 7;
  }
};
