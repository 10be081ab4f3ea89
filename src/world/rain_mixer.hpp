#pragma once

// How wet weather sounds where the listener is: rain all around, wind, and the drops on
// what is over his head or under his feet.

#include <functional>

#include "audio/fading_loop.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/render/camera.hpp"

namespace tess {

class RainMixer : public Node3D {
 public:
  // `wind`: unit length, as (x, z).
  RainMixer(const Camera& ears, std::function<bool()> is_in_vehicle, const Vec2& wind);

  void set_strength(double strength);  // 0 … 1

  enum Loop { RAIN, WIND, ON_SOFT, ON_HARD, ON_METAL };
  static constexpr int LOOPS = count_kinds<Loop>();
  double gain(Loop loop) const { return loops_[loop].gain; }

 private:
  void step(double seconds) override;
  void frame(double seconds) override;
  void probe();

  Handle<const Camera> ears_;
  std::function<bool()> is_in_vehicle_;
  Vec3 wind_;
  double strength_ = 0;
  double shelter_ = 0;  // 0 in the open … 1
  Loop falls_on_ = ON_SOFT;
  Vec3 source_{0.0};        // where the drops are heard
  double probe_delay_ = 0;  // s
  std::array<FadingLoop, LOOPS> loops_;
};

}  // namespace tess
