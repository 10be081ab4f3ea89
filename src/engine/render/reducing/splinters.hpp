#pragma once

// Of what tapers, as boughs do, a splinter is left from afar: trees would be poles.

#include "engine/render/reducing/parts.hpp"

namespace tess::reducing {

class Splinter {
 public:
  // One for each part, empty for those that are no boughs.
  static std::vector<Splinter> find(const Places& places, const Parts& parts);

  // Whether it stands for the bough in a form that may be off by `error`.
  bool takes_over(double error) const { return !triangles_.empty() && error > BARE * gone_; }
  Rest rest(double error) const;

 private:
  // At this share of the distance at which others vanish it takes over, and is seen for so many times as far.
  static constexpr double BARE = 0.4, LOST = 3;
  Triangles triangles_;  // between places
  double gone_ = 0;      // from which error on nobody would miss the part
};

}  // namespace tess::reducing
