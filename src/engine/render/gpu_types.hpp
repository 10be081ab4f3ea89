#pragma once

// What others hold of the graphics card without drawing: its objects, and matrices as it takes them.

#include <cstddef>
#include <cstdint>
#include <glm/mat4x4.hpp>

namespace tess {

using Matrix = glm::mat4;

// One object of the context: deleted with its owner, forgotten when the context has gone.
class GpuName {
 public:
  enum class Kind : std::uint8_t { BUFFER, VERTEX_ARRAY, TEXTURE, FRAME, RENDER_BUFFER, PROGRAM, QUERY };

  explicit GpuName(Kind kind) : kind_(kind) {}
  ~GpuName() { release(); }
  GpuName(GpuName&& other) noexcept;
  GpuName& operator=(GpuName&& other) noexcept;

  unsigned get() const;    // 0 when not made, or made in an earlier context
  unsigned make();         // the existing one, or a new one
  void take(unsigned id);  // owns an object made elsewhere
  void release();
  void holds(std::size_t bytes);  // what was loaded into it, for Gpu::memory()

 private:
  Kind kind_;
  unsigned id_ = 0, run_ = 0;
  std::size_t bytes_ = 0;
};

}  // namespace tess
