#include "battle/crews/open_ground.hpp"

#include <algorithm>
#include <cmath>
#include <queue>

#include "engine/physics/world.hpp"
#include "ground/surfaces.hpp"

namespace tess {

namespace {

constexpr double CELL = 2.5;                    // m
constexpr Vec3 ROOM(3.7, 1.1, 3.7);             // that a vehicle needs, however it stands
constexpr double LIFT = 1.35, STEEPEST = 0.62;  // m above the ground; rise a metre
constexpr int NEIGHBOURS[8][2]{{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};

}  // namespace

void OpenGround::survey(const Battlefield& map) {
  corner_ = map.bounds.low;
  const Vec2 size = map.bounds.size() / CELL;
  width_ = int(size.x);
  depth_ = int(size.y);
  open_.assign(std::size_t(width_ * depth_), 0);
  heights_.resize(open_.size());
  for (int i = 0; i < int(open_.size()); ++i) {
    const Vec2 at = corner_ + Vec2(i % width_ + 0.5, i / width_ + 0.5) * CELL;
    const double height = map.elevation(at);
    const double slope = std::max(std::abs(map.elevation(at + Vec2(1, 0)) - map.elevation(at - Vec2(1, 0))),
                                  std::abs(map.elevation(at + Vec2(0, 1)) - map.elevation(at - Vec2(0, 1)))) /
                         2;
    heights_[std::size_t(i)] = float(height);
    const Transform place{Basis(1.0), {at.x, height + LIFT, at.y}};
    open_[std::size_t(i)] = slope < STEEPEST && !World::current().in_box(ROOM, place, Layers::SUPPORT);
  }
  keep_largest_area();
}

// A yard without a gate is no place to go to.
void OpenGround::keep_largest_area() {
  std::vector<int> area(open_.size(), 0), sizes{0}, heap;
  for (int start = 0; start < int(open_.size()); ++start) {
    if (!open_[std::size_t(start)] || area[std::size_t(start)]) continue;
    const int number = int(sizes.size());
    sizes.push_back(0);
    heap = {start};
    area[std::size_t(start)] = number;
    while (!heap.empty()) {
      const int at = heap.back();
      heap.pop_back();
      ++sizes.back();
      for (int side = 0; side < 4; ++side) {
        const Cell next{at % width_ + NEIGHBOURS[side][0], at / width_ + NEIGHBOURS[side][1]};
        if (!inside(next) || !open_[std::size_t(index(next))] || area[std::size_t(index(next))]) continue;
        area[std::size_t(index(next))] = number;
        heap.push_back(index(next));
      }
    }
  }
  const int largest = int(std::ranges::max_element(sizes) - sizes.begin());
  for (std::size_t i = 0; i < open_.size(); ++i) open_[i] = open_[i] && area[i] == largest;
}

// ---- Questions

OpenGround::Cell OpenGround::cell(const Vec3& at) const {
  return {int(std::floor((at.x - corner_.x) / CELL)), int(std::floor((at.z - corner_.y) / CELL))};
}

Vec3 OpenGround::middle(int index) const {
  return {corner_.x + (index % width_ + 0.5) * CELL, heights_[std::size_t(index)],
          corner_.y + (index / width_ + 0.5) * CELL};
}

bool OpenGround::open(const Vec3& at) const {
  if (open_.empty()) return true;
  const Cell place = cell(at);
  return inside(place) && open_[std::size_t(index(place))];
}

bool OpenGround::straight(const Vec3& from, const Vec3& to) const {
  const Vec3 way = to - from;
  const double length = std::hypot(way.x, way.z);
  const int parts = int(length / (CELL / 2));
  for (int part = 2; part < parts; ++part) {  // one stands where one stands
    if (!open(from + way * (double(part) / parts))) return false;
  }
  return true;
}

int OpenGround::nearest_open(const Cell& from) const {
  constexpr int FAR = 4;
  for (int ring = 0; ring <= FAR; ++ring) {
    for (int z = -ring; z <= ring; ++z) {
      for (int x = -ring; x <= ring; ++x) {
        const Cell next{from.x + x, from.z + z};
        const bool on_ring = std::max(std::abs(x), std::abs(z)) == ring;
        if (on_ring && inside(next) && open_[std::size_t(index(next))]) return index(next);
      }
    }
  }
  return -1;
}

std::vector<Vec3> OpenGround::way(const Vec3& from, const Vec3& to) const {
  if (open_.empty()) return {to};
  const int start = nearest_open(cell(from)), end = nearest_open(cell(to));
  if (start < 0 || end < 0) return {};
  const auto ahead = [&](int at) {
    return std::hypot(at % width_ - end % width_, at / width_ - end / width_);
  };
  std::vector<float> cost(open_.size(), INFINITY);
  std::vector<int> before(open_.size(), -1);
  using Step = std::pair<double, int>;
  std::priority_queue<Step, std::vector<Step>, std::greater<>> next;
  cost[std::size_t(start)] = 0;
  next.emplace(ahead(start), start);
  while (!next.empty()) {
    const int at = next.top().second;
    next.pop();
    if (at == end) break;
    for (const auto& [x, z] : NEIGHBOURS) {
      const Cell there{at % width_ + x, at / width_ + z};
      if (!inside(there)) continue;
      const std::size_t place = std::size_t(index(there));
      const double total = cost[std::size_t(at)] + std::hypot(x, z);
      if (!open_[place] || total >= cost[place] - 1e-4) continue;
      cost[place] = float(total);
      before[place] = at;
      next.emplace(total + ahead(int(place)), int(place));
    }
  }
  if (end != start && before[std::size_t(end)] < 0) return {};

  std::vector<Vec3> cells;
  for (int at = end; at >= 0; at = before[std::size_t(at)]) cells.push_back(middle(at));
  std::ranges::reverse(cells);
  cells.push_back(to);
  std::vector<Vec3> corners;  // only where it has to turn
  Vec3 here = from;
  for (std::size_t i = 0; i + 1 < cells.size(); ++i) {
    if (straight(here, cells[i + 1])) continue;
    corners.push_back(cells[i]);
    here = cells[i];
  }
  corners.push_back(to);
  return corners;
}

}  // namespace tess
