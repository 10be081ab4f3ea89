#pragma once

// Prints of tracks and tyres, pressed into the ground. They lie in meshes of up to 48, one for
// each square of the map, so that a drive of hours costs no more than the ground in sight.

#include <map>
#include <set>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/render/drawable.hpp"

namespace tess {

class TrackMarks : public Node {
 public:
  static constexpr int STAMPS_PER_BATCH = 48;
  static constexpr double MARK_CELL_SIZE = 24;  // m
  static constexpr std::size_t MOST_BATCHES = 400;

  explicit TrackMarks(double range);  // m around the focus that they are kept; infinite: all

  struct Print {
    Vec3 point{0.0}, normal{0.0}, direction{0.0};
    double width = 0, length = 0;  // m
    double tiles = 1;              // repeats of the pattern along it
    Vec2 mode{0.0};                // the track's style, or 4 + a tyre's tread; and how far it slid, 0 … 1
    Color color;
  };
  // False where the ground doesn't bear all of it, or beyond the range.
  bool lay(const Print& print);
  bool in_range(const Vec3& point) const;

  Vec2 focus{0.0};  // x, z of whom they are for

  // The ground below a point, along a normal; none where it falls away.
  struct Ground {
    Vec3 point{0.0}, normal{0.0};
  };
  static std::optional<Ground> ground_below(const Vec3& point, const Vec3& normal);

 private:
  struct Batch {
    Handle<MeshNode> node;
    MeshSurface surface;
    int prints = 0;
    Rect bounds;
    bool changed = false;
  };
  void frame(double seconds) override;
  void prune();

  const double range_;
  MaterialRef paint_;
  std::map<std::uint64_t, Batch> batches_;             // by age
  std::map<std::pair<int, int>, std::uint64_t> open_;  // by square
  std::uint64_t next_ = 0;
  double prune_wait_ = 0;
};

}  // namespace tess
