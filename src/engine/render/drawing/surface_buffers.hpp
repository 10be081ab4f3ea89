#pragma once

// A surface's vertices as the graphics card reads them.

#include "engine/render/gpu.hpp"
#include "engine/render/instance.hpp"
#include "engine/render/mesh_surface.hpp"

namespace tess::drawing {

// What stands at which place in the shaders' `layout(location = …)`.
namespace Slot {
inline constexpr int POSITION = 0, NORMAL = 1, TANGENT = 2, COLOR = 3, UV = 4, UV2 = 5;
inline constexpr int ROWS = 6;  // three, the instance's pose
inline constexpr int TINT = 9, CUSTOM = 10, NUMBER = 11;
}  // namespace Slot

class SurfaceBuffers {
 public:
  void load(const MeshSurface& surface);
  bool alive() const { return vertices_.get() != 0; }
  MeshSurface::Kind kind() const { return kind_; }
  std::uint64_t version() const { return version_; }  // another one whenever they were loaded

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
  GpuName vertices_{GpuName::Kind::BUFFER}, indices_{GpuName::Kind::BUFFER};
  std::vector<Detail> details_;
  bool short_indices_ = false;
  std::uint64_t version_ = 0;
};

}  // namespace tess::drawing
