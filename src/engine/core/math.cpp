/*
 * Computes with scalars, vectors, rotations and affine poses, in functions that share no state.
 * Euler angles, an axis with an angle, and quaternions all become a Basis, the form in which
 * rotations are combined and applied. Inputs without a usable direction, such as zero or opposite
 * vectors, take branches of their own before anything is divided by a vanishing length. Functions
 * that take an axis or a plane normal use it as given, so it must have unit length.
 */
#include "engine/core/math.hpp"

namespace tess {

// ---- Scalars

double smoothstep(double from, double to, double x) {
  // Equal edges would divide by zero below. Otherwise x = 2.5 between 0 and 10 gives t = 0.25 and
  // the result 0.15625.
  if (from == to) return x < from ? 0.0 : 1.0;
  const double t = clamp((x - from) / (to - from), 0, 1);
  return t * t * (3 - 2 * t);
}

double move_toward(double from, double to, double most) {
  // Returning the target itself when it is within reach prevents overshoot: from 3 to 10 with most
  // 2 gives 5, from 9 it gives 10.
  return std::abs(to - from) <= most ? to : from + sign(to - from) * most;
}

double ease(double rate, double seconds) {
  // The part left over is exp(-rate * seconds), and such parts multiply, so two short steps cover
  // the same share as one long step.
  return 1 - std::exp(-rate * seconds);
}

double round_half_up(double x) {
  return std::floor(x + 0.5);
}
double snap(double x, double step) {
  return step == 0 ? x : std::floor(x / step + 0.5) * step;
}

int cell(double x, double size) {
  // Floor must come before the conversion, which by itself would cut -0.1 to 0.
  return int(std::floor(x / size));
}

double remainder(double x, double size) {
  const double rest = std::fmod(x, size);
  if (rest >= 0) return rest;
  // A hair below zero would round up to the size itself.
  const double moved = rest + std::abs(size);
  return moved < std::abs(size) ? moved : 0;
}

double wrap_degrees(double angle) {
  // The half turn moves the range to start at 0 and back: 190 becomes 370, then 10, then -170.
  // Exactly 180 comes out as -180.
  return remainder(angle + 180, 360) - 180;
}
double wrap_radians(double angle) {
  return remainder(angle + PI, TAU) - PI;
}
double lerp_angle(double a, double b, double t) {
  // Only the difference is wrapped, so the result can lie outside -π to π when the path crosses
  // that border.
  return a + wrap_radians(b - a) * t;
}

bool about_equal(double a, double b) {
  // The first test lets equal infinities match, since their difference is not a number.
  return a == b || std::abs(a - b) <= std::max(0.00001, 0.00001 * std::abs(a));
}
bool about_zero(double x) {
  return std::abs(x) <= 0.00001;
}

// ---- Vectors

bool finite(const Vec2& v) {
  return std::isfinite(v.x) && std::isfinite(v.y);
}
bool finite(const Vec3& v) {
  return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}
bool about_equal(const Vec2& a, const Vec2& b) {
  return about_equal(a.x, b.x) && about_equal(a.y, b.y);
}
bool about_equal(const Vec3& a, const Vec3& b) {
  return about_equal(a.x, b.x) && about_equal(a.y, b.y) && about_equal(a.z, b.z);
}

double length_squared(const Vec2& v) {
  return dot(v, v);
}
double length_squared(const Vec3& v) {
  return dot(v, v);
}
double distance(const Vec2& a, const Vec2& b) {
  return length(a - b);
}
double distance(const Vec3& a, const Vec3& b) {
  return length(a - b);
}

Vec2 normalized(const Vec2& v) {
  const double size = length(v);
  return size > 0 ? v / size : Vec2{};
}
Vec3 normalized(const Vec3& v) {
  const double size = length(v);
  return size > 0 ? v / size : Vec3{};
}

Vec3 lerp(const Vec3& a, const Vec3& b, double t) {
  return a + (b - a) * t;
}
Vec2 lerp(const Vec2& a, const Vec2& b, double t) {
  return a + (b - a) * t;
}

Vec3 limit_length(const Vec3& v, double most) {
  const double size = length(v);
  // The test against 0 matters when most is negative: a zero vector would otherwise divide by its
  // own length.
  return size > most && size > 0 ? v * (most / size) : v;
}

Vec3 slide(const Vec3& v, const Vec3& normal) {
  // Takes away the part along the unit normal: (1, -1, 0) on a floor with normal UP becomes (1, 0,
  // 0). Twice that part, as in mirror, gives (1, 1, 0).
  return v - normal * dot(v, normal);
}
Vec3 mirror(const Vec3& v, const Vec3& normal) {
  return v - normal * (2 * dot(v, normal));
}
double angle_between(const Vec3& a, const Vec3& b) {
  // Both arguments carry the same factor, the product of the lengths, so the inputs need not be
  // unit vectors. Unlike acos, this stays precise near 0 and π.
  return std::atan2(length(cross(a, b)), dot(a, b));
}

double signed_angle(const Vec3& from, const Vec3& to, const Vec3& axis) {
  const Vec3 turn = cross(from, to);
  const double angle = std::atan2(length(turn), dot(from, to));
  // The axis only picks the sign: from RIGHT to UP is +90° about BACK and -90° about FORWARD.
  return dot(turn, axis) < 0 ? -angle : angle;
}

double cross(const Vec2& a, const Vec2& b) {
  return a.x * b.y - a.y * b.x;
}

Vec3 slerp(const Vec3& a, const Vec3& b, double t) {
  const double angle = angle_between(a, b);
  const double sine = std::sin(angle);
  // The weights below divide by the sine, which vanishes for vectors that are parallel or
  // opposite. Parallel ones can be blended directly; opposite ones have no single shortest path,
  // so a perpendicular axis is chosen for the half turn.
  if (sine < 1e-9) {
    if (dot(a, b) >= 0) return normalized(lerp(a, b, t));
    // RIGHT serves unless a nearly lies along it, where the cross product would be too short to
    // normalize well.
    const Vec3 side = std::abs(a.x) < 0.9 ? cross(a, RIGHT) : cross(a, UP);
    return rotation(normalized(side), angle * t) * a;
  }
  return (a * std::sin(angle * (1 - t)) + b * std::sin(angle * t)) / sine;
}

// ---- Rotations

Basis rotation(const Angles& angles) {
  const double a = radians(angles.tilt), b = radians(angles.yaw), c = radians(angles.roll);
  const double sa = std::sin(a), ca = std::cos(a);
  const double sb = std::sin(b), cb = std::cos(b);
  const double sc = std::sin(c), cc = std::cos(c);
  return {Vec3{cb * cc + sb * sa * sc, ca * sc, -sb * cc + cb * sa * sc},
          Vec3{-cb * sc + sb * sa * cc, ca * cc, sb * sc + cb * sa * cc}, Vec3{sb * ca, -sa, cb * ca}};
}

Basis rotation(const Vec3& axis, double angle) {
  const double s = std::sin(angle), c = std::cos(angle), k = 1 - c;
  const double x = axis.x, y = axis.y, z = axis.z;
  return {Vec3{x * x * k + c, x * y * k + z * s, x * z * k - y * s},
          Vec3{x * y * k - z * s, y * y * k + c, y * z * k + x * s},
          Vec3{x * z * k + y * s, y * z * k - x * s, z * z * k + c}};
}

Angles angles_of(const Basis& r) {
  // r[2] = (sin yaw · cos tilt, −sin tilt, cos yaw · cos tilt). atan2 keeps the
  // tilt exact near ±90°, where asin would lose half its digits.
  const double level = std::hypot(r[2].x, r[2].z);
  const double tilt = std::atan2(-r[2].y, level);
  // Looking straight up or down, yaw and roll turn about the same line, so the whole turn is
  // reported as yaw: tilt 90, yaw 50, roll 20 comes back as yaw 30, roll 0.
  if (level < 1e-9) return {degrees(tilt), degrees(std::atan2(-r[0].z, r[0].x)), 0};
  return {degrees(tilt), degrees(std::atan2(r[2].x, r[2].z)), degrees(std::atan2(r[0].y, r[1].y))};
}

Basis facing(const Vec3& forward, const Vec3& up) {
  const Vec3 back = -normalized(forward);
  if (back == Vec3{}) return Basis{1.0};
  Vec3 right = cross(up, back);
  // With up along the view, or zero, there is no sideways direction. The substitute puts the top
  // of a view straight down towards +z, and of one straight up towards -z.
  if (length_squared(right) < 1e-12) right = cross(std::abs(back.y) > 0.9 ? BACK * sign(back.y) : UP, back);
  right = normalized(right);
  return {right, cross(back, right), back};
}

Basis standing_on(const Vec3& normal) {
  const Vec3 y = normalized(normal);
  if (y == Vec3{}) return Basis{1.0};
  const Vec3 level{y.z, 0, -y.x};
  // The level vector is UP × y and vanishes for a vertical normal; RIGHT is then perpendicular to
  // y as well.
  const Vec3 x = length_squared(level) > 1e-18 ? normalized(level) : RIGHT;
  return {x, y, cross(x, y)};
}

Basis shortest_turn(const Vec3& from, const Vec3& to) {
  const Vec3 a = normalized(from), b = normalized(to);
  const Vec3 axis = cross(a, b);
  const double sine = length(axis);
  if (sine > 1e-12) return rotation(axis / sine, std::atan2(sine, dot(a, b)));
  // No axis can be read from a vanishing cross product. Equal directions, or a zero input, need no
  // turn; opposite ones get a half turn about some perpendicular axis.
  if (dot(a, b) >= 0) return Basis{1.0};
  return rotation(normalized(cross(a, std::abs(a.x) < 0.9 ? RIGHT : UP)), PI);
}

Basis mirrored(const Basis& r) {
  // Flipping x before and after the turn negates the entries that have exactly one x index. The
  // two flips cancel, so a rotation stays a rotation.
  return {Vec3{r[0].x, -r[0].y, -r[0].z}, Vec3{-r[1].x, r[1].y, r[1].z}, Vec3{-r[2].x, r[2].y, r[2].z}};
}

Basis orthonormalized(const Basis& basis) {
  // The order sets the priority: x keeps its direction, y loses its part along x, and z loses its
  // parts along both. A mirroring basis stays mirroring, as z is not rebuilt from a cross product.
  const Vec3 x = normalized(basis[0]);
  const Vec3 y = normalized(basis[1] - x * dot(x, basis[1]));
  const Vec3 z = normalized(basis[2] - x * dot(x, basis[2]) - y * dot(y, basis[2]));
  return {x, y, z};
}

Basis slerp(const Basis& a, const Basis& b, double t) {
  // The turn from a to b in a's own axes, hence the multiplication on the right below. The
  // transpose is the inverse only for a pure rotation. With w not negative, the angle is at most a
  // half turn.
  const Vec4 turn = quaternion(glm::transpose(a) * b);
  const Vec3 axis{turn.x, turn.y, turn.z};
  const double sine = length(axis);
  return sine > 0 ? a * rotation(axis / sine, 2 * std::atan2(sine, turn.w) * t) : a;
}

Vec4 quaternion(const Basis& r) {
  // The largest of the four parts comes from the diagonal; the others are divided by it.
  const double x = 1 + r[0].x - r[1].y - r[2].z, y = 1 - r[0].x + r[1].y - r[2].z;
  const double z = 1 - r[0].x - r[1].y + r[2].z, w = 1 + r[0].x + r[1].y + r[2].z;
  const Vec3 sums{r[1].z + r[2].y, r[2].x + r[0].z, r[0].y + r[1].x};
  const Vec3 turns{r[1].z - r[2].y, r[2].x - r[0].z, r[0].y - r[1].x};
  Vec4 q;
  // These four are four times the squares of the parts and add up to 4 for a rotation, so the
  // largest is at least 1 and the final division is well conditioned. The identity gives w = 4 and
  // the rest 0.
  if (w >= x && w >= y && w >= z)
    q = {turns.x, turns.y, turns.z, w};
  else if (x >= y && x >= z)
    q = {x, sums.z, sums.y, turns.x};
  else if (y >= z)
    q = {sums.z, y, sums.x, turns.y};
  else
    q = {sums.y, sums.x, z, turns.z};
  // q and -q are the same rotation; the sign is chosen to keep w from being negative.
  return q * ((q.w < 0 ? -1 : 1) / glm::length(q));
}

Basis rotation(const Vec4& q) {
  const double x = q.x, y = q.y, z = q.z, w = q.w;
  // Holds for unit quaternions only; another length would also scale and distort.
  return {Vec3{1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)},
          Vec3{2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)},
          Vec3{2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y)}};
}

// ---- Poses

Vec3 Transform::normal(const Vec3& n) const {
  // Keeps normals perpendicular under uneven scale: with x doubled, (1, 1, 0) becomes (0.5, 1, 0)
  // before normalizing. The basis must be invertible.
  return normalized(glm::transpose(glm::inverse(basis)) * n);
}

Transform Transform::inverse() const {
  const Basis back = glm::inverse(basis);
  return {back, -(back * origin)};
}

Transform Transform::rigid_inverse() const {
  // For a rotation the transpose is the inverse. With a scale of 2 it would double again instead
  // of halving.
  const Basis back = glm::transpose(basis);
  return {back, -(back * origin)};
}

Transform scaled(const Vec3& factors) {
  return {Basis{Vec3{factors.x, 0, 0}, Vec3{0, factors.y, 0}, Vec3{0, 0, factors.z}}, Vec3{}};
}

}  // namespace tess
