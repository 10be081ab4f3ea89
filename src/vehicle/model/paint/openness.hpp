#pragma once

// How much of the sky each place on a vehicle sees. Painted steel keeps it in its vertices:
// gaps turn dark and gather dust.
//
//   Openness light;
//   light.add(hull, {});                       // all that stands in the light
//   light.add(dome, ring, ring);               // and turns about y of the frame `ring`
//   light.look();                              // half a second: off the main thread
//   mesh->replace(0, light.baked(hull, {}));

#include <optional>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/render/mesh_surface.hpp"

namespace tess {

class Openness {
 public:
  // Places are in vehicle space; the lowest of them is the ground's height. What turns is
  // looked at in many positions, so that the result suits them all.
  void add(const MeshSurface& surface, const Transform& pose, const std::optional<Transform>& ring = {});
  void look();
  const Box& space() const { return space_; }  // that all of it takes

  // 0 … 1, for a surface that faces along `normal`.
  double at(const Vec3& place, const Vec3& normal, const std::optional<Transform>& ring = {}) const;

  // With the answer in its colours, and cut finer where that changes fast. Of the other channels
  // only normals are kept; the rest tells where its edges are, see edges.hpp. Beads of welds have
  // a light of their own instead, in uv.x, and may be sooty, by the share in uv.y. Never hand in
  // what was baked before.
  enum class Steel { PLATES, BEADS };
  MeshSurface baked(const MeshSurface& surface, const Transform& pose,
                    const std::optional<Transform>& ring = {}, Steel steel = Steel::PLATES) const;

 private:
  static constexpr int DIRECTIONS = 48, SIDE = 224;  // pictures, and texels of their sides

  struct Group {  // what turns together
    std::optional<Transform> ring;
    std::vector<glm::vec3> triangles;  // three points each
  };
  struct View {
    Vec3 right, up, toward;  // where the light comes from
    std::vector<float> nearest;
  };
  static Transform turned(const std::optional<Transform>& ring, int view);
  void draw(View& view, int number) const;
  double seen(const View& view, const Vec3& place, double facing) const;  // the normal's cosine
  double over_ground(const Vec3& place, const Vec3& toward) const;
  void add_bead_forms(MeshSurface& result, const MeshSurface& surface, const Transform& pose,
                      const std::optional<Transform>& ring) const;

  std::vector<Group> groups_;
  std::vector<View> views_;
  Vec3 middle_{0.0};
  double reach_ = 1;  // m, half of what a picture shows
  Box space_;
};

}  // namespace tess
