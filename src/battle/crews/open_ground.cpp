#include "battle/crews/open_ground.hpp"

#include <algorithm>
#include <cmath>
#include <queue>

#include "battle/crews/level.hpp"
#include "engine/physics/world.hpp"
#include "ground/surfaces.hpp"

namespace tess {

namespace {

constexpr double CELL = 2.5;             // m
constexpr double HEIGHT = 8;             // m; a roof is no place to fight under
constexpr Vec3 ROOM(4.7, HEIGHT, 4.7);   // that a vehicle needs
constexpr Vec3 AMPLE(7.2, HEIGHT, 7.2);  // to turn in, too
constexpr double LIFT = 0.4 + HEIGHT / 2, STEEPEST = 0.22, EASY = 0.2;  // m above the ground; rise a metre
constexpr double UNEVEN = 0.4;  // m above or below the ground around it
constexpr double TRACK = 1.5;   // m from the middle of a vehicle

// How near it comes to the middle of others, in m
constexpr double WRECK_BERTH = 2, WRECK_ROOM = 4.5;  // who passes a wreck; who turns beside it
constexpr double BERTH = 5;                          // who passes anything else
constexpr double SHORT = 9;                          // m that a way may lead straight through a narrow place

// What makes a way seem longer: so many times through narrow places, up a slope, past each obstacle and
// between wrecks, which can be pushed
constexpr double TIGHT = 2.6, STEEP = 8, BLOCKED = 5, WRECKED = 25;
constexpr double CLIMB = 0.17;  // m up a metre, where a heavy vehicle might get stuck

constexpr int NEIGHBOURS[8][2]{{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};

// Whether neither a hull would hang there on a bank nor its nose dig into a ditch, beneath its
// middle or its tracks.
bool even(const Battlefield& map, const Vec2& middle) {
  constexpr Vec2 WAYS[]{{1, 0}, {0, 1}, {0.7, 0.7}, {0.7, -0.7}};
  for (const Vec2& place : {Vec2(0, 0), Vec2(TRACK, 0), Vec2(-TRACK, 0), Vec2(0, TRACK), Vec2(0, -TRACK)}) {
    const Vec2 at = middle + place;
    const double height = map.elevation(at);
    const bool flat = std::ranges::all_of(WAYS, [&](const Vec2& way) {
      const double around = (map.elevation(at + way * CELL) + map.elevation(at - way * CELL)) / 2;
      return std::abs(height - around) < UNEVEN;
    });
    if (!flat) return false;
  }
  return true;
}

}  // namespace

void OpenGround::survey(const Battlefield& map, bool heavy) {
  std::vector<Handle<Body>> passable = map.soil;
  if (heavy) passable.insert(passable.end(), map.crushables.begin(), map.crushables.end());
  corner_ = map.bounds.low;
  const Vec2 size = map.bounds.size() / CELL;
  width_ = int(size.x);
  depth_ = int(size.y);
  spaces_.assign(std::size_t(width_ * depth_), CLOSED);
  heights_.resize(spaces_.size());
  for (int i = 0; i < int(spaces_.size()); ++i) {
    const Vec2 at = corner_ + Vec2(i % width_ + 0.5, i / width_ + 0.5) * CELL;
    const double height = map.elevation(at);
    const double slope = std::max(std::abs(map.elevation(at + Vec2(1, 0)) - map.elevation(at - Vec2(1, 0))),
                                  std::abs(map.elevation(at + Vec2(0, 1)) - map.elevation(at - Vec2(0, 1)))) /
                         2;
    heights_[i] = float(height);
    const Transform place{Basis(1.0), {at.x, height + LIFT, at.y}};
    const auto stands = [&](const Vec3& room) {
      return World::current().in_box(room, place, Layers::SUPPORT, passable);
    };
    if (slope < STEEPEST && even(map, at) && !stands(ROOM))
      spaces_[i] = slope > EASY || stands(AMPLE) ? NARROW : WIDE;
  }
  close_gullies();
  keep_largest_area();
  surveyed_ = spaces_;
}

// One cell between two that are closed is too little; beside one there is no room to turn.
void OpenGround::close_gullies() {
  const std::vector<Space> found = spaces_;
  const auto closed = [&](int x, int z) { return !inside({x, z}) || found[index({x, z})] == CLOSED; };
  for (int z = 0; z < depth_; ++z) {
    for (int x = 0; x < width_; ++x) {
      const bool west = closed(x - 1, z), east = closed(x + 1, z), north = closed(x, z - 1),
                 south = closed(x, z + 1);
      Space& space = spaces_[index({x, z})];
      if ((west && east) || (north && south)) space = CLOSED;
      if (west || east || north || south) space = std::min(space, NARROW);
    }
  }
}

// A yard without a gate is no place to go to.
void OpenGround::keep_largest_area() {
  std::vector<int> area(spaces_.size(), 0), sizes{0}, heap;
  for (int start = 0; start < int(spaces_.size()); ++start) {
    if (spaces_[start] == CLOSED || area[start]) continue;
    const int number = int(sizes.size());
    sizes.push_back(0);
    heap = {start};
    area[start] = number;
    while (!heap.empty()) {
      const int at = heap.back();
      heap.pop_back();
      ++sizes.back();
      for (int side = 0; side < 4; ++side) {
        const Cell next{at % width_ + NEIGHBOURS[side][0], at / width_ + NEIGHBOURS[side][1]};
        if (!inside(next) || spaces_[index(next)] == CLOSED || area[index(next)]) continue;
        area[index(next)] = number;
        heap.push_back(index(next));
      }
    }
  }
  const int largest = int(std::ranges::max_element(sizes) - sizes.begin());
  for (std::size_t i = 0; i < spaces_.size(); ++i)
    if (area[i] != largest) spaces_[i] = CLOSED;
}

void OpenGround::place_wrecks(const std::vector<Wreck>& wrecks) {
  if (surveyed_.empty()) return;
  spaces_ = surveyed_;
  for (const Wreck& wreck : wrecks) {
    const Vec3 &at = wreck.pose.origin, ahead = level(wreck.pose.basis[2]), right(-ahead.z, 0, ahead.x);
    const Vec3 reach(length(wreck.size) / 2 + WRECK_ROOM);
    const Cell low = cell(at - reach), high = cell(at + reach);
    for (int z = std::max(0, low.z); z <= std::min(high.z, depth_ - 1); ++z) {
      for (int x = std::max(0, low.x); x <= std::min(high.x, width_ - 1); ++x) {
        Space& space = spaces_[index({x, z})];
        const Vec3 away = middle(index({x, z})) - at;
        const Vec2 beside = glm::abs(Vec2(dot(away, right), dot(away, ahead))) - wreck.size * 0.5;
        const double gap = length(glm::max(beside, Vec2(0.0)));
        if (gap < WRECK_ROOM) space = std::min(space, gap < WRECK_BERTH ? CLOSED : NARROW);
      }
    }
  }
}

// ---- Questions

OpenGround::Cell OpenGround::cell(const Vec3& at) const {
  return {int(std::floor((at.x - corner_.x) / CELL)), int(std::floor((at.z - corner_.y) / CELL))};
}

Vec3 OpenGround::middle(int index) const {
  return {corner_.x + (index % width_ + 0.5) * CELL, heights_[index],
          corner_.y + (index / width_ + 0.5) * CELL};
}

OpenGround::Space OpenGround::space(const Vec3& at) const {
  if (spaces_.empty()) return WIDE;
  const Cell place = cell(at);
  return inside(place) ? spaces_[index(place)] : CLOSED;
}

bool OpenGround::open(const Vec3& at) const {
  return space(at) != CLOSED;
}

bool OpenGround::roomy(const Vec3& at) const {
  return space(at) == WIDE;
}

bool OpenGround::straight(const Vec3& from, const Vec3& to) const {
  return all(NARROW, from, to);
}

int OpenGround::passed(const Vec3& from, const Vec3& to, const std::vector<Vec3>& places) {
  return int(std::ranges::count_if(places, [&](const Vec3& place) {
    const Vec3 nearest = nearest_on_segment(place, from, to);
    return std::hypot(nearest.x - place.x, nearest.z - place.z) < BERTH;
  }));
}

bool OpenGround::climbs(int from, int to) const {
  const Vec3 way = middle(to) - middle(from);
  return way.y > CLIMB * std::hypot(way.x, way.z);
}

bool OpenGround::all(Space least, const Vec3& from, const Vec3& to) const {
  if (spaces_.empty()) return true;
  const Vec3 way = to - from;
  const int parts = int(std::hypot(way.x, way.z) / (CELL / 2));
  int before = -1;
  for (int part = 2; part < parts; ++part) {  // one stands where one stands
    const Cell next = cell(from + way * (double(part) / parts));
    const int at = inside(next) ? index(next) : -1;
    if (at < 0 || spaces_[at] < least || (before >= 0 && climbs(before, at))) return false;
    before = at;
  }
  return true;
}

Vec3 OpenGround::beside(const Vec3& place) const {
  const int nearest = spaces_.empty() || open(place) ? -1 : nearest_open(place);
  return nearest < 0 ? place : middle(nearest);
}

int OpenGround::nearest_open(const Vec3& from) const {
  constexpr int FAR = 6;
  const Cell center = cell(from);
  int best = -1;
  double least = INF;
  for (int z = center.z - FAR; z <= center.z + FAR; ++z) {
    for (int x = center.x - FAR; x <= center.x + FAR; ++x) {
      if (!inside({x, z}) || spaces_[index({x, z})] == CLOSED) continue;
      const Vec3 way = middle(index({x, z})) - from;
      const double away = std::hypot(way.x, way.z);
      if (away >= least) continue;
      least = away;
      best = index({x, z});
    }
  }
  return best;
}

// The cheapest way from cell to cell, by A*.
std::vector<Vec3> OpenGround::way(const Vec3& from, const Vec3& to, const std::vector<Vec3>& round) const {
  if (spaces_.empty()) return {to};
  const int start = nearest_open(from), end = nearest_open(to);
  if (start < 0 || end < 0) return {};
  const auto ahead = [&](int at) {
    return std::hypot(at % width_ - end % width_, at / width_ - end / width_);
  };
  std::vector<float> cost(spaces_.size(), INFINITY);
  std::vector<int> before(spaces_.size(), -1);
  using Step = std::pair<double, int>;
  std::priority_queue<Step, std::vector<Step>, std::greater<>> next;
  cost[start] = 0;
  next.emplace(ahead(start), start);
  while (!next.empty()) {
    const int at = next.top().second;
    next.pop();
    if (at == end) break;
    for (const auto& [x, z] : NEIGHBOURS) {
      const Cell there{at % width_ + x, at / width_ + z};
      if (!inside(there)) continue;
      const std::size_t place = std::size_t(index(there));
      if (surveyed_[place] == CLOSED) continue;
      const double toil = (spaces_[place] == CLOSED ? WRECKED
                           : climbs(at, int(place)) ? STEEP
                           : spaces_[place] == WIDE ? 1
                                                    : TIGHT) +
                          BLOCKED * passed(middle(int(place)), middle(int(place)), round);
      const double total = cost[at] + std::hypot(x, z) * toil;
      if (total >= cost[place] - 1e-4) continue;
      cost[place] = float(total);
      before[place] = at;
      next.emplace(total + ahead(int(place)), int(place));
    }
  }
  if (end != start && before[end] < 0) return {};

  std::vector<Vec3> cells;
  for (int at = end; at >= 0; at = before[at]) cells.push_back(middle(at));
  std::ranges::reverse(cells);
  cells.push_back(to);
  return corners(from, cells, round);
}

// Only where it has to turn: corners are cut in the open, never along a wall.
std::vector<Vec3> OpenGround::corners(const Vec3& from, const std::vector<Vec3>& cells,
                                      const std::vector<Vec3>& round) const {
  std::vector<Vec3> turns;
  Vec3 here = from;
  for (std::size_t i = 0; i + 1 < cells.size(); ++i) {
    const Vec3& next = cells[i + 1];
    const bool clear = all(WIDE, here, next) || (distance(here, next) < SHORT && straight(here, next));
    if (clear && !passed(here, next, round)) continue;
    turns.push_back(cells[i]);
    here = cells[i];
  }
  turns.push_back(cells.back());
  return turns;
}

}  // namespace tess
