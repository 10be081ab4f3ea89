/*
 * Collects the frame times of one segment and, on some frames, readings of where the time and
 * memory went. The tree's signals keep the step and update times current all along, add() samples
 * them, and summary() joins the frame statistics with the mean of each reading. restart() has to
 * come between segments, or their frames run together.
 */
#include "ui/shell/quality_meter.hpp"

#include "engine/core/clock.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/device.hpp"
#include "settings/quality_policy.hpp"

namespace tess {

namespace {

constexpr int FRAMES_PER_READING = 8;
constexpr double MIB = 1 << 20;

// In the same order as `values` in add(), since both are reached by the same index.
constexpr const char* READINGS[] = {"render_cpu_ms", "gpu_ms",     "process_ms", "physics_ms",
                                    "draw_calls",    "primitives", "memory_mib", "video_mib"};

double since(std::int64_t moment) {
  return double(Clock::microseconds() - moment) / 1000;
}

}  // namespace

QualityMeter::QualityMeter(SceneTree& tree) {
  tree.before_step.connect(this, [this] {
    end_step();
    step_began_ = Clock::microseconds();
  });
  tree.before_frame.connect(this, [this] {
    end_step();
    updates_began_ = Clock::microseconds();
  });
  tree.before_draw.connect(this, [this] { updates_ms_ = since(updates_began_); });
}

// A step has no end signal, so the start of the next step or frame closes it. -1 means that none
// is open, and the last time then stands.
void QualityMeter::end_step() {
  if (step_began_ >= 0) step_ms_ = since(std::exchange(step_began_, -1));
}

void QualityMeter::restart() {
  frames_.clear();
  readings_ = {};
}

void QualityMeter::add(double frame_ms) {
  frames_.push_back(std::max(frame_ms, 0.001));
  // Holds for frames 1, 9, 17 and so on, so even a very short segment has one set of readings.
  if (frames_.size() % FRAMES_PER_READING != 1) return;
  const SceneView::Counters& view = SceneView::main().counters();
  const double values[READING_COUNT] = {view.processor_ms,
                                        view.graphics_ms,
                                        updates_ms_,
                                        step_ms_,
                                        double(view.calls),
                                        double(view.triangles),
                                        double(Device::memory_in_use()) / MIB,
                                        double(Gpu::memory()) / MIB};
  for (int i = 0; i < READING_COUNT; ++i) {
    // The negated test drops NaN along with zero and less. A reading that is not there thus leaves
    // the mean alone instead of pulling it down.
    if (!(values[i] > 0) || !std::isfinite(values[i])) continue;
    readings_[i].sum += values[i];
    ++readings_[i].count;
  }
}

Dict QualityMeter::summary() const {
  Dict summary = Policy::summarize(frames_);
  if (summary.empty()) return summary;
  // A reading without a single usable sample gets no key, which also avoids a division by zero.
  for (int i = 0; i < READING_COUNT; ++i)
    if (readings_[i].count > 0) summary.set(READINGS[i], readings_[i].sum / readings_[i].count);
  return summary;
}

}  // namespace tess
