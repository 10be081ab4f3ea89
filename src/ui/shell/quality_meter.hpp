#pragma once

// Measures what the game's frames take while a segment of the quality test runs.

#include <array>
#include <vector>

#include "engine/core/value.hpp"
#include "engine/scene/signal.hpp"

namespace tess {

class SceneTree;

class QualityMeter : public Object {
 public:
  explicit QualityMeter(SceneTree& tree);

  void restart();
  void add(double frame_ms);  // one drawn frame; now and then the readings, too
  std::size_t frames() const { return frames_.size(); }
  Dict summary() const;  // as Policy::summarize, and the means of the readings; empty without frames

 private:
  // How long the last fixed step and the last updates took, from the tree's own beats.
  void end_step();

  struct Reading {
    double sum = 0;
    int count = 0;
  };
  static constexpr int READING_COUNT = 8;

  std::vector<double> frames_;  // ms
  std::array<Reading, READING_COUNT> readings_;
  std::int64_t step_began_ = -1, updates_began_ = 0;  // microseconds
  double step_ms_ = 0, updates_ms_ = 0;
};

}  // namespace tess
