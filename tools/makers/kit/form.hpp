#pragma once

// A painted model in the making: everything that is added takes the paint that is
// set. Small parts and bevels are left out of the coarser versions by themselves,
// so one recipe makes all of them.
//
//   Form can(Detail::FULL);
//   can.paint = ENAMEL;
//   can.box({0.34, 0.4, 0.16}, at({0, 0.2, 0}), 0.02);
//   can.paint = BARE;
//   can.rod({0, 0.4, 0}, {0, 0.46, 0}, 0.02);
//
// Lengths are metres, y is up.

#include <span>
#include <string>

#include "engine/core/color.hpp"
#include "engine/core/geometry.hpp"
#include "kit/shell.hpp"

namespace tess {

enum class Detail { FULL, MIDDLE, FAR };

struct Finish {  // a material of the finished model
  std::string name;
  double metallic = 0, roughness = 0.85;
  double repeat = 4;     // of its texture a metre
  Color color{1, 1, 1};  // for materials that do not take the vertices' colours
  bool operator==(const Finish&) const = default;
};

struct Paint {
  const Finish* finish = nullptr;
  Color color{0.5, 0.5, 0.5};
  double wear = 0;  // how much of the bare colour shows along edges
  Color bare{0.62, 0.62, 0.57};
  double mottle = 0.05;  // unevenness of the colour
  Paint colored(std::string_view hex) const;
};
Paint darker(const Paint& paint, double by);  // a share; negative: lighter

class Form {
 public:
  struct Corner {
    Vec3 at, normal;
    Vec2 uv;
    Color color;
  };
  struct Surface {
    Finish finish;
    std::vector<Corner> corners;  // three for each triangle, counter-clockwise seen from outside
  };

  explicit Form(Detail detail = Detail::FULL) : detail(detail) {}

  Detail detail;
  Paint paint;
  // Smaller parts, in m, are left out of the coarsest version, those of a third of it of the middle one.
  double least = 0.035;

  int sides(int full) const;  // round things get fewer of them
  bool full() const { return detail == Detail::FULL; }
  double bevel(double full) const { return full * (detail == Detail::FAR ? 0 : 1); }

  void add(const Shell& shell, const Transform& pose = {});
  void add(const Form& part, const Transform& pose = {});

  // Most used parts; each stands at `pose` and has its middle there.
  void box(const Vec3& size, const Transform& pose = {}, double bevel = 0.004);
  void rod(const Vec3& from, const Vec3& to, double radius, int sides = 10);
  void tube(const Path& path, double radius, int sides = 8, bool closed = false);
  void lathe(std::initializer_list<Vec2> profile, const Transform& pose = {}, int sides = 20);
  void slab(const Polygon& outline, double depth, const Transform& pose = {}, double bevel = 0.002,
            int steps = 1);
  // A hexagonal head that looks along y.
  void bolt(const Transform& pose, double radius = 0.009);
  void ring(const Transform& pose, double radius, double thickness, int sides = 20);  // lies flat

  std::vector<Surface> surfaces;
  Box bounds() const;
  void place(const Transform& pose);  // all that is there
  // Puts all of it into one material, each corner in another colour.
  void repaint(const Finish& finish, const std::function<Color(const Color&)>& change);
  // Stretches the whole into a box that stands on y = 0 around the y axis, or whose
  // middle is the origin.
  void fill(const Vec3& size, bool standing = true);

  // Leaves out what stands inside of other parts. `beside`: where more of it stand that hide it too.
  void drop_hidden(std::span<const Transform> beside = {});

  // Darkens what little light reaches, as it would in corners. `grounded`: y = 0 is
  // closed too.
  void shade(double strength = 0.75, bool grounded = true);

  // Looks as light as its finer form, whose place it takes from afar: from both sides of every axis
  // that is not 0.
  void match_light(const Form& finer, const Vec3& axes = Vec3(1.0));

 private:
  Surface& surface(const Finish& finish);
};

// Smooth and the same for one place on every machine: about −1 to 1.
double mottled(const Vec3& at, double size);

}  // namespace tess
