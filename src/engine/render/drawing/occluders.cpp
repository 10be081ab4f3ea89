#include "engine/render/drawing/occluders.hpp"

#include <algorithm>

namespace tess::drawing {

void Occluders::add(const Vec3& eye, const Vec3& size, const Transform& pose) {
  if (count_ == MOST) return;
  if (regions_.size() == count_) regions_.emplace_back();
  std::vector<Plane>& region = regions_[count_];
  region.clear();

  // Hidden is what lies behind the faces turned to the eye, within their outline.
  Vec3 half = size * 0.5, seen = pose.inverse() * eye;
  Vec3 side(0.0);  // ±1 where the eye sees a face of that axis
  for (int axis = 0; axis < 3; ++axis)
    side[axis] = seen[axis] > half[axis] ? 1 : seen[axis] < -half[axis] ? -1 : 0;
  if (side == Vec3(0.0)) return;
  for (int axis = 0; axis < 3; ++axis) {
    if (side[axis] == 0) continue;
    Vec3 normal(0.0);
    normal[axis] = side[axis];
    region.push_back(Plane::through(pose * (normal * half), normalized(pose.basis * normal)));
  }
  // The outline runs where a face that is seen meets one that is not.
  for (int axis = 0; axis < 3; ++axis) {
    if (side[axis] == 0) continue;
    for (int turn = 1; turn <= 2; ++turn) {
      int other = (axis + turn) % 3, along = 3 - axis - other;
      for (double edge : {-1.0, 1.0}) {
        if (side[other] == edge) continue;
        Vec3 middle(0.0), direction(0.0);
        middle[axis] = side[axis] * half[axis];
        middle[other] = edge * half[other];
        direction[along] = 1;
        Vec3 normal = normalized(cross(pose * middle - eye, pose.basis * direction));
        if (dot(normal, pose.origin - eye) > 0) normal = -normal;
        region.push_back(Plane::through(eye, normal));
      }
    }
  }
  ++count_;
}

bool Occluders::hide(const Box& box) const {
  for (std::size_t i = 0; i < count_; ++i) {
    auto behind = [&](const Plane& plane) { return plane.distance(box.support(plane.normal)) <= 0; };
    if (std::all_of(regions_[i].begin(), regions_[i].end(), behind)) return true;
  }
  return false;
}

}  // namespace tess::drawing
