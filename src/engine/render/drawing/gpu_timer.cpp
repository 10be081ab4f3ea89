/*
 * Times drawing with four queries used in turn; a result is fetched when its query comes round
 * again, four timings later.
 */
#include "engine/render/drawing/gpu_timer.hpp"

#include <epoxy/gl.h>

namespace tess::drawing {

void GpuTimer::begin() {
  bool able = epoxy_is_desktop_gl() || epoxy_has_gl_extension("GL_EXT_disjoint_timer_query");
  if (!able || running_) return;
  std::uint32_t id = queries_[next_].get();
  if (id != 0 && asked_[next_]) {
    GLuint done = 0;
    glGetQueryObjectuiv(id, GL_QUERY_RESULT_AVAILABLE, &done);
    // Not ready yet: this stretch goes untimed, and the next begin() tries the same query again.
    if (!done) return;
    GLuint nanoseconds = 0;
    glGetQueryObjectuiv(id, GL_QUERY_RESULT, &nanoseconds);
    milliseconds_ = nanoseconds / 1e6;
  }
  glBeginQuery(GL_TIME_ELAPSED, queries_[next_].make());
  running_ = true;
}

void GpuTimer::end() {
  if (!running_) return;
  glEndQuery(GL_TIME_ELAPSED);
  asked_[next_] = true;
  next_ = (next_ + 1) % 4;
  running_ = false;
}

}  // namespace tess::drawing
