/*
 * Gathers the drawn corners of a house that lie above 2 m and makes one static body of them under
 * the parent, on the camera layer. The kind of roof chooses its shape: a box for a flat one, a
 * hull of the outermost points for a pitched one, the drawn triangles for a fallen one.
 */
#include "maps/upper_floors.hpp"

#include <vector>

#include "engine/physics/body.hpp"
#include "engine/render/drawable.hpp"
#include "ground/surfaces.hpp"

namespace tess {

namespace {

constexpr double VEHICLES = 2;  // m; whoever stands beside a house is watched from below its upper floors

// The points that lie farthest out in the directions of a cube's sides, edges and corners: of a house
// with a pitched roof that is its whole outline.
class Outermost {
 public:
  void add(const Vec3& point) {
    std::size_t i = 0;
    for (const double x : {-1, 0, 1})
      for (const double y : {-1, 0, 1})
        for (const double z : {-1, 0, 1}) {
          Found& found = found_[i++];
          const double far = x * point.x + y * point.y + z * point.z;
          // The first of several equally far points stays. One corner may win in several
          // directions and is then listed more than once.
          if (far > found.far) found = {far, point};
        }
  }
  std::vector<Vec3> points() const {
    std::vector<Vec3> all;
    for (const Found& found : found_)
      if (found.far > -INF) all.push_back(found.point);
    return all;
  }

 private:
  struct Found {
    double far = -INF;
    Vec3 point{0.0};
  };
  std::array<Found, 27> found_;
};

}  // namespace

void keep_cameras_out(Node3D& parent, const Node3D& house, Roof roof, const Rect& area) {
  const Transform pose = house.relative_to(parent);
  // The body below gets a pose without scale, so the scale of the house has to go into the points
  // themselves.
  const Vec3 scale(length(pose.basis[0]), length(pose.basis[1]), length(pose.basis[2]));
  std::vector<Vec3> triangles;
  Outermost upstairs;
  Box around;
  const auto measure = [&](const MeshNode& part) {
    const Transform place = part.relative_to(house);
    for (int i = 0; part.mesh && i < part.mesh->size(); ++i) {
      const MeshSurface& surface = part.mesh->surface(i);
      for (std::size_t corner = 0; roof == Roof::FALLEN && corner < surface.corner_count(); ++corner)
        triangles.push_back(place * surface.positions[surface.corner(corner)] * scale);
      for (const Vec3& corner : surface.positions) {
        const Vec3 point = place * corner;
        // Height is judged at its scaled size, the area in the house's own metres: at a scale of
        // 1.5, a point at 1.4 stands 2.1 m high and counts.
        if (point.y * scale.y <= VEHICLES || !area.contains({point.x, point.z})) continue;
        upstairs.add(point * scale);
        around.add(point * scale);
      }
    }
  };
  // The house may itself be a mesh, not only have some below it.
  if (const auto* whole = dynamic_cast<const MeshNode*>(&house)) measure(*whole);
  for (const MeshNode* part : house.below<MeshNode>()) measure(*part);
  // With nothing above 2 m no body is made.
  if (around.empty()) return;

  StaticBody& solid = parent.add<StaticBody>("Upper floors");
  solid.set_layer(Layers::CAMERA);
  solid.set_mask(0);
  solid.set_pose({orthonormalized(pose.basis), pose.origin});
  if (roof == Roof::FLAT)
    solid.add_shape(Shape::box(around.size()), at(around.center()));
  else
    solid.add_shape(roof == Roof::FALLEN ? Shape::mesh(triangles) : Shape::hull(upstairs.points()));
}

}  // namespace tess
