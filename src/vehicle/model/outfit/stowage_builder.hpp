#pragma once

// Swept and chamfered solids for stowage that is modelled in code.

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/render/mesh.hpp"

namespace tess {

class StowageBuilder {
 public:
  using Path = std::vector<Vec3>;
  using Ring = std::vector<Vec3>;

  struct Tube {
    int sides = 10;
    double wobble = 0;  // how uneven it is, as a share of the radius
    double oval = 1;    // height by width
    bool caps = true;
    double twist = 0;          // radians from one ring to the next
    std::string_view grain{};  // the stuff of its ends, when it is another
  };

  // Triangles and quads wind clockwise seen from outside. Smooth ones share their normals.
  void triangle(std::string_view stuff, const Vec3& a, const Vec3& b, const Vec3& c, bool smooth = false);
  void panel(std::string_view stuff, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d,
             bool smooth = false);
  void bridge(std::string_view stuff, const Ring& from, const Ring& to, bool smooth);
  void lid(std::string_view stuff, const Vec3& center, const Ring& ring, bool top);

  void block(std::string_view stuff, const Vec3& size, const Vec3& center, double bevel = 0.009,
             const Basis& turn = Basis(1.0));
  // With fewer radii than points the last one holds to the end.
  void tube(std::string_view stuff, const Path& path, std::span<const double> radii, const Tube& shape);
  void tube(std::string_view stuff, const Path& path, std::initializer_list<double> radii,
            const Tube& shape) {
    tube(stuff, path, std::span(radii.begin(), radii.size()), shape);
  }
  void rod(std::string_view stuff, const Vec3& from, const Vec3& to, double radius, int sides = 8) {
    tube(stuff, {from, to}, {radius}, {.sides = sides});
  }

  MeshRef finish();  // a surface for each stuff, in the order of their first use

 private:
  struct Surface {
    std::string_view stuff;
    MeshSurface shape;
    std::vector<int> groups;  // for each triangle: 0 smooth, −1 flat
  };
  std::vector<Surface> surfaces_;
};

}  // namespace tess
