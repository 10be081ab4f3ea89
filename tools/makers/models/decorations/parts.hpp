#pragma once

// What several decorations are made of.

#include "engine/core/random.hpp"
#include "models/paints.hpp"

namespace tess {

inline const Transform ALONG_X = pose_at({}, {0, 0, -90});  // lays what stands along y
inline const Transform ALONG_Z = pose_at({}, {90, 0, 0});
inline const Transform ACROSS_X = pose_at({}, {0, 90, 0});  // an outline in the xy plane then lies across x

// A bent bar over two points, `rise` above their line.
void grip(Form& form, const Vec3& from, const Vec3& to, const Vec3& rise, double radius);
// A frame of round bar through all points, with small welded joints.
void wire_frame(Form& form, const Path& path, double radius, bool closed = false);
void wire_rope(Form& form, const Path& path, double radius, bool closed = false);
void rope(Form& form, const Path& path, double radius, bool closed = false);

// ---- Boxes; `size` outside, standing on y = 0

// A board with a colour of its own; the grain runs along its longest side.
void board(Form& form, const Vec3& size, const Transform& pose, Random& random);
void wooden_chest(Form& form, const Vec3& size, int boards);
// A clasp on a wall that looks along z.
void clasp(Form& form, const Vec3& at, double size = 0.05);

// ---- Cloth

// A strap around what has this outline (z, y) at x, with a buckle on top.
void strap(Form& form, double x, const Polygon& outline, double width = 0.028);
// Rolled cloth along x around (y, z) = (height, 0).
void cloth_roll(Form& form, double length, double radius, double height, int seed);
// Scraps of cloth all over a surface like that of a sheet, as they are knotted into nets.
struct Scrim {
  int scraps = 200;
  int seed = 1;
  double length = 0.07;  // m, half of the longest
  std::vector<Paint> cloths{Paints::CANVAS_GREEN, Paints::KHAKI, Paints::CANVAS_DARK, Paints::CANVAS_GREEN};
  std::function<bool(const Vec2&)> gap = [](const Vec2&) { return false; };
};
void scrim(Form& form, const std::function<Vec3(double, double)>& surface, const Scrim& shape);
// Its mesh: lines along both ways of a surface. Farther away they cannot be seen.
void net_strings(
    Form& form, const std::function<Vec3(double, double)>& surface, Cell count,
    const std::function<bool(const Vec2&)>& gap = [](const Vec2&) { return false; });
// Strings in a mesh with scraps of cloth, folded to a flat bundle.
void folded_net(Form& form, const Vec3& size, int seed);
void sack(Form& form, const Vec3& size, const Transform& pose, int seed, double roundness = 0.55);

// ---- Things

void jerrycan(Form& form);                                // 34 × 46 × 16 cm
void oil_drum(Form& form, double length, double radius);  // along x, its middle at the origin
void backpack(Form& form, const Vec3& size);
// Tools lie along x with their head at +x, the handle's middle at the origin.
void shovel(Form& form, double length, const Transform& pose);
void axe(Form& form, double length, const Transform& pose);
// A trunk along x with cut ends.
void trunk(Form& form, double length, double radius, const Transform& pose, int seed);

// ---- Plants: many leaves at once. `random` decides where and how.

struct Foliage {
  Color light, dark;
  double length = 0.07, width = 0.03;  // of a leaf, m
  double droop = 0.3;
};
// A bent twig from one point to another with `leaves` along its outer part.
void sprig(Form& form, const Vec3& from, const Vec3& to, int leaves, const Foliage& foliage, Random& random);

}  // namespace tess
