// Triangle meshes and height fields: surfaces with a front and a back, nothing inside.

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <algorithm>
#include <numeric>

#include "engine/physics/field_surface.hpp"
#include "engine/physics/form.hpp"

namespace tess::bullet {

namespace {

// ---- Meshes

struct MeshForm : Form {
  std::vector<Vec3> triangles;
  std::vector<float> places;  // the same, as Bullet reads them
  std::vector<int> order;
  // Holds only pointers into `places` and `order`, so both must be complete before it is set up
  // and may not grow or be replaced afterwards.
  btTriangleIndexVertexArray mesh;

  explicit MeshForm(std::span<const Vec3> list) : triangles(list.begin(), list.end()), order(list.size()) {
    bounds = Box::of(triangles);
    for (const Vec3& p : triangles) places.insert(places.end(), {float(p.x), float(p.y), float(p.z)});
    std::iota(order.begin(), order.end(), 0);
    btIndexedMesh part;
    part.m_numTriangles = int(triangles.size() / 3);
    part.m_triangleIndexBase = reinterpret_cast<const unsigned char*>(order.data());
    part.m_triangleIndexStride = 3 * sizeof(int);
    part.m_numVertices = int(triangles.size());
    part.m_vertexBase = reinterpret_cast<const unsigned char*>(places.data());
    part.m_vertexStride = 3 * sizeof(float);
    part.m_vertexType = PHY_FLOAT;
    mesh.addIndexedMesh(part, PHY_INTEGER);
    set_native(std::make_unique<btBvhTriangleMeshShape>(&mesh, true));
    native->setMargin(0.001f);
  }

  struct Nearest : btTriangleCallback {
    const MeshForm& form;
    const LocalRay& ray;
    Touch& touch;
    bool found = false;

    Nearest(const MeshForm& f, const LocalRay& r, Touch& t) : form(f), ray(r), touch(t) {}

    // Bullet only finds the triangle; where the ray meets it is worked out exactly.
    void processTriangle(btVector3*, int, int index) override {
      const Vec3* corner = &form.triangles[3 * std::size_t(index)];
      // Points to the side from which the corners run clockwise: (0, 0, 0), (1, 0, 0), (0, 0, 1)
      // give (0, 1, 0), which is up.
      const Vec3 front = cross(corner[2] - corner[0], corner[1] - corner[0]);
      const double toward = dot(front, ray.way);
      if (toward > 0 && !ray.back_faces) return;
      const std::optional<double> share = ray_triangle(ray.from, ray.way, corner[0], corner[1], corner[2]);
      // Triangles come in the order of Bullet's tree, not by distance, so each must beat the
      // nearest so far.
      if (!share || *share >= touch.share) return;
      // Met from behind, the normal is turned round to face the start of the ray. Its length is
      // left as it is; World::cast normalizes the final one.
      touch = {*share, toward > 0 ? -front : front};
      found = true;
    }
  };

  bool meet(const LocalRay& ray, Touch& touch) const override {
    Nearest nearest(*this, ray, touch);
    static_cast<btBvhTriangleMeshShape&>(*native).performRaycast(&nearest, to_bullet(ray.from),
                                                                 to_bullet(ray.from + ray.way * touch.share));
    return nearest.found;
  }

  Shape scaled(const Vec3& factors) const override {
    std::vector<Vec3> list = triangles;
    for (Vec3& point : list) point *= factors;
    // An odd number of mirrored axes swaps front and back: (-1, 1, 1) needs the winding reversed,
    // (-1, -1, 1) is only a half turn and keeps it.
    if (factors.x * factors.y * factors.z < 0) list = reversed_winding(list);
    return Shape::mesh(list);
  }
};

// ---- Height fields

// A ray on its way over the cells. Over one triangle the height above ground changes
// evenly, so a change of its sign is the place where the ray goes through.
class FieldWalk {
 public:
  FieldWalk(const HeightGrid& f, const LocalRay& r, Touch& t)
      : field_(f),
        ray_(r),
        touch_(t),
        from_((Vec2{r.from.x, r.from.z} - f.origin) / f.spacing),
        way_(Vec2{r.way.x, r.way.z} / f.spacing) {}

  bool meet(const Box& bounds) {
    double share = 0, end = touch_.share;
    // Cuts the ray to the part over the grid and near the heights. The slack of 1 above and below
    // leaves a stretch to walk even when the ground is level and both bounds are equal.
    if (!clip(from_.x, way_.x, 0, field_.columns - 1, share, end) ||
        !clip(from_.y, way_.y, 0, field_.rows - 1, share, end) ||
        !clip(ray_.from.y, ray_.way.y, bounds.low.y - 1, bounds.high.y + 1, share, end))
      return false;
    const Vec2 start = from_ + way_ * share;
    int x = cell(start.x, way_.x, field_.columns), z = cell(start.y, way_.y, field_.rows);
    while (true) {
      const double leave_x = leaves(from_.x, way_.x, x), leave_z = leaves(from_.y, way_.y, z);
      // Not behind `share`, even if rounding puts the cell's edge there. For a vertical ray both
      // edges are at INF and the walk ends in its first cell.
      const double next = std::max(share, std::min({leave_x, leave_z, end}));
      if (cross_cell(x, z, share, next)) return true;
      if (next >= end) return false;
      // On a corner both are equal: x goes first, and the cell in between gets a stretch of no
      // length before z follows.
      if (leave_x <= leave_z)
        x += way_.x > 0 ? 1 : -1;
      else
        z += way_.y > 0 ? 1 : -1;
      if (x < 0 || z < 0 || x > field_.columns - 2 || z > field_.rows - 2) return false;
      share = next;
    }
  }

 private:
  bool cross_cell(int x, int z, double share, double next) {
    // A cell is split where its local x + z is 1. From (0.25, 0.25) with way (1, 1) the sum is 0.5
    // and grows by 2, so the ray changes triangles at share 0.25.
    const double sum = from_.x - x + from_.y - z, change = way_.x + way_.y;
    const double diagonal = change == 0 ? INF : (1 - sum) / change;
    if (diagonal <= share || diagonal >= next)
      return cross_triangle(x, z, sum + change * (share + next) / 2 <= 1, share, next);
    return cross_triangle(x, z, change > 0, share, diagonal) ||
           cross_triangle(x, z, change < 0, diagonal, next);
  }

  // `lower` is the triangle at the cell's (0, 0) corner.
  bool cross_triangle(int x, int z, bool lower, double share, double next) {
    const double h10 = field_.sample(x + 1, z), h01 = field_.sample(x, z + 1);
    const double h = lower ? field_.sample(x, z) : field_.sample(x + 1, z + 1);
    const Vec2 slope = lower ? Vec2{h10 - h, h01 - h} : Vec2{h - h01, h - h10};
    // The plane's height at the cell's (0, 0) corner. For the upper triangle with h10 = 1, h01 = 2
    // and h = 4 the slope is (2, 3) and the level -1, which gives 4 again at (1, 1).
    const double level = lower ? h : h10 + h01 - h;
    const double height = ray_.from.y - level - dot(slope, from_ - Vec2{x, z});
    const double change = ray_.way.y - dot(slope, way_);
    // Only the first triangle looks at its start; later ones go on from the side the last one
    // ended on, so rounding at a seam can't hide a crossing.
    if (!started_) above_ = height + change * share >= 0;
    started_ = true;
    const bool was_above = above_;
    above_ = height + change * next >= 0;
    // Coming up from below counts only with back_faces, yet `above_` has changed, so a later way
    // down is still found.
    if (above_ == was_above || (above_ && !ray_.back_faces)) return false;
    const Vec3 up{-slope.x / field_.spacing.x, 1, -slope.y / field_.spacing.y};
    touch_ = {clamp(-height / change, share, next), was_above ? up : -up};
    return true;
  }

  // Narrows share..end to where the value lies within low..high: from 2 with way -4 in 0..8, 0..1
  // becomes 0..0.5.
  static bool clip(double from, double way, double low, double high, double& share, double& end) {
    if (way == 0) return from >= low && from <= high;
    const double a = (low - from) / way, b = (high - from) / way;
    share = std::max(share, std::min(a, b));
    end = std::min(end, std::max(a, b));
    return share <= end;
  }
  // On a grid line the direction decides: place 3 belongs to cell 3 going up and to cell 2 going
  // down. The far edge of the grid belongs to the last cell.
  static int cell(double place, double way, int samples) {
    const double whole = std::floor(place);
    const int index = int(whole) - (whole == place && way < 0 ? 1 : 0);
    return std::clamp(index, 0, samples - 2);
  }
  static double leaves(double from, double way, int index) {
    return way == 0 ? INF : ((way > 0 ? index + 1 : index) - from) / way;
  }

  const HeightGrid& field_;
  const LocalRay& ray_;
  Touch& touch_;
  Vec2 from_, way_;  // in cells
  bool started_ = false, above_ = true;
};

struct FieldForm : Form {
  HeightGrid field;

  explicit FieldForm(HeightGrid heights) : field(std::move(heights)) {
    // FieldWalk clips by these bounds and under_ground takes its area from them, so they span
    // every sample.
    for (int row = 0; row < field.rows; ++row)
      for (int column = 0; column < field.columns; ++column) bounds.add(field.point(column, row));
    set_native(std::make_unique<FieldSurface>(field, bounds));
  }
  bool meet(const LocalRay& ray, Touch& touch) const override {
    return FieldWalk(field, ray, touch).meet(bounds);
  }
  Shape scaled(const Vec3&) const override { return Shape::field(field); }
};

}  // namespace

std::unique_ptr<Form> make_mesh(std::span<const Vec3> triangles) {
  if (triangles.size() < 3) return nullptr;
  return std::make_unique<MeshForm>(triangles.first(triangles.size() / 3 * 3));
}

std::unique_ptr<Form> make_field(HeightGrid heights) {
  // FieldWalk divides by the spacing and needs at least one cell. Heights that don't allow this
  // give null.
  const bool whole = heights.columns >= 2 && heights.rows >= 2 && heights.spacing.x > 0 &&
                     heights.spacing.y > 0 &&
                     heights.heights.size() == std::size_t(heights.columns) * heights.rows &&
                     std::ranges::all_of(heights.heights, [](float h) { return std::isfinite(h); });
  return whole ? std::make_unique<FieldForm>(std::move(heights)) : nullptr;
}

}  // namespace tess::bullet
