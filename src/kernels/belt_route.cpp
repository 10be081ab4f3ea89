#include <algorithm>
#include <array>

#include "kernels/track.hpp"

namespace tess::Kernels {

namespace {

constexpr int HALF_CIRCLE = 24;          // straight pieces that stand for half a wheel's rim
constexpr int LOWER_PIECES = 6;          // of the lower run between two road wheels
constexpr double HANGING_PIECE = 0.15;   // m, longest piece of a hanging run
constexpr double TIGHTEST_HANG = 1;      // 1/m, curvature of the loosest belt
constexpr double LENGTH_ERROR = 0.0002;  // m that nobody sees

// Points of the remaining way are this far apart, on a straight run or round a wheel.
constexpr double POINT_DISTANCE = 0.25;         // m
constexpr double POINT_TURN = 10 * (PI / 180);  // rad

// Half the rim of a wheel of 1 m.
const std::array<Vec2, HALF_CIRCLE + 1> RIM = [] {
  std::array<Vec2, HALF_CIRCLE + 1> rim;
  for (int i = 0; i <= HALF_CIRCLE; ++i) {
    const double angle = PI * i / HALF_CIRCLE;
    rim[i] = {-std::cos(angle), i == HALF_CIRCLE ? 0 : std::sin(angle)};
  }
  return rim;
}();

double height_at(std::span<const Vec2> line, double z) {
  const auto next = std::ranges::upper_bound(line, z, {}, &Vec2::x);
  if (next == line.begin()) return line.front().y;
  if (next == line.end()) return line.back().y;
  const Vec2 a = next[-1], b = *next;
  return lerp(a.y, b.y, (z - a.x) / (b.x - a.x));
}

double way_along(std::span<const Vec2> line) {
  double sum = 0;
  for (std::size_t i = 1; i < line.size(); ++i) sum += distance(line[i - 1], line[i]);
  return sum;
}

// A string pulled tight from the first gate to the last. Each gate lets it pass
// between two heights.
struct Gate {
  double z, low, high;
};

void pull_tight(std::span<const Gate> gates, std::vector<Vec2>& corners) {
  corners.assign(1, {gates.front().z, gates.front().low});
  std::size_t at = 0;
  while (at + 1 < gates.size()) {
    const Vec2 from = corners.back();
    double steepest = INF, flattest = -INF;
    std::size_t above = at, below = at, next = at + 1;
    for (; next < gates.size(); ++next) {
      const double way = gates[next].z - from.x;
      const double high = (gates[next].high - from.y) / way, low = (gates[next].low - from.y) / way;
      if (low > steepest || high < flattest) break;
      if (high <= steepest) {
        steepest = high;
        above = next;
      }
      if (low >= flattest) {
        flattest = low;
        below = next;
      }
    }
    if (next == gates.size()) {
      at = next - 1;
      corners.emplace_back(gates[at].z, gates[at].low);
    } else {
      // It bends at the gate's edge that keeps it from reaching the next one.
      const bool held_down = (gates[next].low - from.y) / (gates[next].z - from.x) > steepest;
      at = held_down ? above : below;
      corners.emplace_back(gates[at].z, held_down ? gates[at].high : gates[at].low);
    }
  }
}

// Lays one belt after the other: every track asks for a new one many times a second, and so the
// lists keep their memory.
class Belt {
 public:
  void start(std::span<const Vec3> supports, int road_wheels, std::span<const Vec2> ground) {
    supports_ = supports;
    points_ = 48 + 8 * int(supports.size());
    axles_.clear();
    for (const Vec3& wheel : supports.first(road_wheels)) axles_.push_back(wheel.x);
    std::ranges::sort(axles_);
    by_front_.assign(supports.begin(), supports.end());
    std::ranges::sort(by_front_, {}, [](const Vec3& wheel) { return wheel.x - wheel.z; });
    rims(-1, tops_);
    hull(tops_, -1, 0, bottom_);
    rims(1, tops_);
    keep_reachable(tops_);
    lay_lower_run(ground);
  }

  BeltRoute route(double nominal_length, double looseness) {
    BeltRoute route;
    route.looseness = hang(nominal_length, looseness);
    route.points.reserve(lower_.size() + upper_.size());
    route.points = lower_;
    route.points.insert(route.points.end(), upper_.begin() + 1, upper_.end());
    route.lengths.reserve(route.points.size());
    route.lengths.push_back(0);
    for (std::size_t i = 1; i < route.points.size(); ++i)
      route.lengths.push_back(route.lengths.back() + distance(route.points[i - 1], route.points[i]));
    route.lower = lower_;
    return route;
  }

 private:
  // The upper or lower halves of all rims as one list of points by ascending z.
  void rims(double side, std::vector<Vec2>& points) const {
    const auto before = [](const Vec2& a, const Vec2& b) { return a.x != b.x ? a.x < b.x : a.y < b.y; };
    points.clear();
    for (const Vec3& wheel : by_front_) {
      for (const Vec2& place : RIM) {
        const Vec2 point(wheel.x + wheel.z * place.x, wheel.y + wheel.z * place.y * side);
        std::size_t at = points.size();  // most stand in order already
        points.push_back(point);
        for (; at > 0 && before(point, points[at - 1]); --at) points[at] = points[at - 1];
        points[at] = point;
      }
    }
  }

  // A run that hangs with a constant curvature is a straight one once the same parabola is taken from all
  // heights; so hanging costs no more than being taut.
  static Vec2 straightened(const Vec2& point, double curvature) {
    return {point.x, point.y - curvature / 2 * point.x * point.x};
  }

  // The belt over (`side` 1) or under (−1) all rims, by ascending z.
  static void hull(std::span<const Vec2> rims, double side, double curvature, std::vector<Vec2>& line) {
    line.clear();
    for (const Vec2& rim : rims) {
      const Vec2 point = straightened(rim, curvature);
      while (line.size() > 1 && side * cross(line.back() - line[line.size() - 2], point - line.back()) >= 0)
        line.pop_back();
      line.push_back(point);
    }
  }

  // What the loosest belt doesn't touch, no other does.
  void keep_reachable(std::vector<Vec2>& tops) {
    hull(tops, 1, TIGHTEST_HANG, top_);
    std::size_t kept = 0;
    for (const Vec2& point : tops)
      if (kept < top_.size() && straightened(point, TIGHTEST_HANG) == top_[kept]) tops[kept++] = point;
    tops.resize(kept);
  }

  void lay_lower_run(std::span<const Vec2> ground) {
    gates_.clear();
    const auto add_gate = [&](double z, double low) { gates_.push_back({z, low, underside(z)}); };
    places_.assign(1, axles_.front());
    for (std::size_t i = 1; i < axles_.size(); ++i)
      for (int k = 1; k <= LOWER_PIECES; ++k)
        places_.push_back(lerp(axles_[i - 1], axles_[i], double(k) / LOWER_PIECES));
    for (const double z : places_) add_gate(z, -INF);
    for (const Vec2& point : ground)
      if (finite(point) && point.x > axles_.front() && point.x < axles_.back()) add_gate(point.x, point.y);
    std::ranges::sort(gates_, {}, &Gate::z);
    join_gates(gates_);
    for (Gate* end : {&gates_.front(), &gates_.back()}) end->low = end->high = height_at(bottom_, end->z);
    pull_tight(gates_, string_);
    lower_.clear();
    for (const double z : places_) lower_.emplace_back(z, height_at(string_, z));
  }

  // One gate a place, and none closed: a wheel keeps the ground down.
  static void join_gates(std::vector<Gate>& gates) {
    std::size_t last = 0;
    for (std::size_t i = 1; i < gates.size(); ++i)
      if (gates[i].z - gates[last].z < 1e-6)
        gates[last].low = std::max(gates[last].low, gates[i].low);
      else
        gates[++last] = gates[i];
    gates.resize(last + 1);
    for (Gate& gate : gates) gate.low = std::min(gate.low, gate.high);
  }

  double underside(double z) const {
    double lowest = INF;
    for (const Vec3& wheel : supports_) {
      const double off = z - wheel.x, inside = wheel.z * wheel.z - off * off;
      if (inside >= 0) lowest = std::min(lowest, wheel.y - std::sqrt(inside));
    }
    return lowest;
  }

  // From the end of the lower run round the back, over the top and down to its beginning.
  void lay_upper_run(double curvature) {
    way_.assign(1, lower_.back());
    const auto add = [&](const Vec2& point) {
      if (point != way_.back()) way_.push_back(point);
    };
    for (const Vec2& point : bottom_)
      if (point.x > axles_.back()) add(point);
    hull(tops_, 1, curvature, top_);
    for (std::size_t i = top_.size(); i-- > 0;) {
      const Vec2 to = top_[i], from = i + 1 < top_.size() ? top_[i + 1] : to;
      const int pieces = curvature > 0 ? std::max(1, int(std::ceil((from.x - to.x) / HANGING_PIECE))) : 1;
      for (int k = 1; k <= pieces; ++k) {
        const Vec2 point = lerp(from, to, double(k) / pieces);
        add({point.x, point.y + curvature / 2 * point.x * point.x});
      }
    }
    for (const Vec2& point : bottom_)
      if (point.x < axles_.front()) add(point);
    add(lower_.front());
    space_out();
  }

  // Lays the fixed number of points along the way, closer where it turns.
  void space_out() {
    effort_.assign(1, 0);
    Vec2 heading = normalized(way_[1] - way_[0]);
    double turn_before = 0;
    for (std::size_t i = 1; i < way_.size(); ++i) {
      const Vec2 next = i + 1 < way_.size() ? normalized(way_[i + 1] - way_[i]) : heading;
      const double turn_after = distance(heading, next) / 2;
      effort_.push_back(effort_.back() + distance(way_[i - 1], way_[i]) / POINT_DISTANCE +
                        (turn_before + turn_after) / POINT_TURN);
      heading = next;
      turn_before = turn_after;
    }
    const int pieces = points_ - int(lower_.size()) + 1;
    upper_.resize(pieces + 1);
    upper_.front() = way_.front();
    upper_.back() = way_.back();
    std::size_t at = 1;
    for (int i = 1; i < pieces; ++i) {
      const double wanted = effort_.back() * i / pieces;
      while (effort_[at] < wanted) ++at;
      upper_[i] = lerp(way_[at - 1], way_[at], inverse_lerp(effort_[at - 1], effort_[at], wanted));
    }
  }

  // A free span of length l grows by l³/24 times the square of its curvature, the looseness. The looser, the
  // more wheels it lies on, and so it grows ever slower: a few steps by that law find how loose it is.
  double hang(double nominal_length, double looseness) {
    if (nominal_length <= 0) looseness = 0;
    for (int i = 0; i < 16; ++i) {
      lay_upper_run(std::sqrt(looseness));
      const double missing = nominal_length - way_along(lower_) - way_along(upper_);
      if (nominal_length <= 0 || std::abs(missing) < LENGTH_ERROR) break;
      double growth = 0;
      for (std::size_t k = 1; k < top_.size(); ++k) growth += std::pow(top_[k].x - top_[k - 1].x, 3) / 24;
      const double next = clamp(looseness + missing / growth, 0, TIGHTEST_HANG * TIGHTEST_HANG);
      if (next == looseness) break;
      looseness = next;
    }
    return looseness;
  }

  std::span<const Vec3> supports_;
  int points_ = 0;              // of the whole route, the repeated one left out
  std::vector<double> axles_;   // z of the road wheels, ascending
  std::vector<Vec3> by_front_;  // the supports, by where they begin
  std::vector<Vec2> tops_;      // of all rims, by ascending z
  std::vector<Vec2> bottom_, top_, lower_, upper_, way_;
  std::vector<double> effort_, places_;
  std::vector<Gate> gates_;
  std::vector<Vec2> string_;  // the lower run, pulled tight
};

bool usable(std::span<const Vec3> supports, int road_wheels) {
  if (supports.size() < 2 || road_wheels < 1 || road_wheels > int(supports.size())) return false;
  return std::ranges::all_of(supports, [](const Vec3& wheel) { return finite(wheel) && wheel.z > 0; });
}

}  // namespace

BeltRoute belt_route(std::span<const Vec3> supports, int road_wheels, std::span<const Vec2> ground,
                     double nominal_length, double looseness) {
  if (!usable(supports, road_wheels)) return {};
  static Belt belt;
  belt.start(supports, road_wheels, ground);
  return belt.route(nominal_length, looseness);
}

}  // namespace tess::Kernels
