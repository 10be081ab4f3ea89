#include <algorithm>

#include "kernels/track.hpp"

namespace tess::Kernels {

namespace {

constexpr int NUMBERS_PER_SHOE = 16;
constexpr double GAP = 1.05;  // pitches round a break that have lost their shoes
constexpr Vec3 CLEAN{1.0}, EARTH{0.46, 0.36, 0.25};
constexpr double WET = 0.62;  // how much of the light wet shoes give back

// Walks along the belt, on and on round it.
class Walk {
 public:
  explicit Walk(const BeltRoute& route) : points_(route.points), lengths_(route.lengths) {}

  // `way` (m) must not lie before the last one asked for.
  Vec2 at(double way) {
    const double total = lengths_.back();
    while (way - laps_ * total > lengths_[next_]) {
      if (++next_ < lengths_.size()) continue;
      next_ = 1;
      ++laps_;
    }
    const double from = lengths_[next_ - 1], piece = lengths_[next_] - from;
    return lerp(points_[next_ - 1], points_[next_], piece > 0 ? (way - laps_ * total - from) / piece : 0);
  }

 private:
  std::span<const Vec2> points_;
  std::span<const double> lengths_;
  std::size_t next_ = 1;
  double laps_ = 0;
};

double lateral_at(std::span<const Vec2> lateral, double z) {
  if (lateral.empty()) return 0;
  const auto next = std::ranges::upper_bound(lateral, z, {}, &Vec2::x);
  if (next == lateral.begin()) return lateral.front().y;
  if (next == lateral.end()) return lateral.back().y;
  const double way = next->x - next[-1].x;
  return way < 0.0001 ? next->y : lerp(next[-1].y, next->y, (z - next[-1].x) / way);
}

Vec3 colour(double dirt, double wetness) {
  return lerp(CLEAN, EARTH, clamp(dirt, 0, 1)) * lerp(1, WET, clamp(wetness, 0, 1));
}

}  // namespace

void shoe_buffer(const BeltRoute& route, std::span<const Vec2> lateral, const BeltShoes& shoes,
                 std::vector<float>& buffer) {
  buffer.resize(std::size_t(std::max(0, shoes.count)) * NUMBERS_PER_SHOE);
  if (buffer.empty()) return;
  if (route.points.size() < 2 || !(route.lengths.back() > 0)) {
    std::ranges::fill(buffer, 0.f);
    return;
  }

  const double pitch = route.lengths.back() / shoes.count;
  const double gap = finite(shoes.break_point) ? shoes.size.z * GAP : 0;
  const Vec3 paint = colour(shoes.dirt, shoes.wetness);
  // A shoe reaches from joint to joint, so neighbours meet however the belt bends.
  const double start = remainder(shoes.phase, 1) * route.lengths.back() + route.lengths.back();
  Walk walk(route);
  Vec2 joint = walk.at(start - pitch / 2);
  float* out = buffer.data();
  for (int i = 0; i < shoes.count; ++i, out += NUMBERS_PER_SHOE) {
    const Vec2 next = walk.at(start + (i + 0.5) * pitch);
    const Vec2 place = (joint + next) * 0.5, along = normalized(next - joint);
    joint = next;
    const bool lost = gap > 0 && distance(place, shoes.break_point) < gap;
    const Vec3 size = lost ? Vec3{0.0} : shoes.size;
    // In (x, y, z): across (1, 0, 0), outward (0, −along.z, along.y), and the third their cross product.
    const double outward_y = -along.x, outward_z = along.y;
    const double rows[NUMBERS_PER_SHOE] = {size.x,
                                           0,
                                           0,
                                           lateral_at(lateral, place.x),
                                           0,
                                           outward_y * size.y,
                                           -outward_z * size.z,
                                           place.y,
                                           0,
                                           outward_z * size.y,
                                           outward_y * size.z,
                                           place.x,
                                           paint.x,
                                           paint.y,
                                           paint.z,
                                           1};
    std::ranges::copy(rows, out);
  }
}

}  // namespace tess::Kernels
