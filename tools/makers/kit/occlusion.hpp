#pragma once

// How much of the open sky a place on a model sees.

#include <glm/vec3.hpp>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

class Occlusion {
 public:
  Occlusion(std::vector<glm::vec3> triangles, bool grounded);  // three points each
  double open(const Vec3& at, const Vec3& normal) const;       // 0 … 1
  // Whether something stands in the way, `reach` metres far. `direction` has unit length. From within a
  // body one looks out through its faces, unless `backs` count too.
  bool blocked(const glm::vec3& from, const glm::vec3& direction, float reach, bool backs = false) const;
  bool seen(const Vec3& at, const Vec3& normal) const;  // from anywhere outside

 private:
  struct Triangle {
    glm::vec3 a, ab, ac;
  };
  struct Node {
    glm::vec3 low, high;
    int first = 0, count = 0;  // triangles of a leaf
    int right = 0;             // the left one follows at once
  };
  void build(int first, int count);

  std::vector<Triangle> triangles_;
  std::vector<Node> nodes_;
  float reach_ = 0;  // m: what stands farther away takes no light
  bool grounded_;
};

}  // namespace tess
