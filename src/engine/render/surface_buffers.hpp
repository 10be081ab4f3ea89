#pragma once

// A surface's vertices as the graphics card reads them.

#include "engine/render/gpu.hpp"
#include "engine/render/mesh_surface.hpp"

namespace tess {

// What stands at which place in the shaders' `layout(location = …)`.
namespace Slot {
inline constexpr int POSITION = 0, NORMAL = 1, TANGENT = 2, COLOR = 3, UV = 4, UV2 = 5;
inline constexpr int ROWS = 6;  // three, the instance's pose
inline constexpr int TINT = 9, CUSTOM = 10, NUMBER = 11;
}  // namespace Slot

// One of many things drawn at once.
struct Instance {
  float rows[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};  // the pose, by rows
  float tint[4] = {1, 1, 1, 1};
  float custom[4] = {0, 0, 0, 0};
  float number = 0;  // among its instance set
};

void write_rows(Instance& instance, const Transform& pose);

// Instances that are already on the card.
struct InstanceRun {
  unsigned buffer = 0;
  std::size_t first = 0;
  int count = 0;
};

class SurfaceBuffers {
 public:
  void load(const MeshSurface& surface);
  bool alive() const { return array_.get() != 0; }
  MeshSurface::Kind kind() const { return kind_; }

  int triangles(int detail = 0) const { return details_[detail].count / 3; }
  int detail_for(double error) const;  // the coarsest that is off by no more, in metres

  // `instances` is a buffer of Instance, of which `count` are drawn from number `first` on.
  void draw(unsigned instances, std::size_t first, int count, int detail = 0) const;

 private:
  struct Detail {
    double error;
    int first, count;  // of the indices
  };

  MeshSurface::Kind kind_ = MeshSurface::Kind::TRIANGLES;
  GpuName array_{GpuName::Kind::VERTEX_ARRAY};
  GpuName vertices_{GpuName::Kind::BUFFER}, indices_{GpuName::Kind::BUFFER};
  std::vector<Detail> details_;
  bool short_indices_ = false;
};

}  // namespace tess
