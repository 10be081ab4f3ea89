// No man's land between two villages: flooded craters in the middle, ruins and a burnt wood on
// either flank, a line of trenches before either side. Three ways lead from north to south.
//
// Turned half round about its middle the field is the same: neither side has the shorter way, the
// better cover or the softer slope. Only what stands there looks different. So the lists name one
// half of it, and each thing has its twin across the middle.

#include <algorithm>
#include <cmath>

#include "engine/core/geometry.hpp"
#include "engine/core/json.hpp"
#include "engine/core/noise.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "town/front.hpp"
#include "world/surface_plan.hpp"

namespace tess::Front {

namespace {

using Town::even;

constexpr Rect AREA{{-121, -145}, {121, 145}};
constexpr Rect GROUND{{-128, -152}, {128, 152}};  // of the height grid
constexpr int COLUMNS = 257, ROWS = 305;
constexpr double SPACING = 1;

// ---- Ways

// −n is the twin of n.
const Vec2 NODES[] = {
    {0, 0},
    // the road through the middle, 1 … 4
    {0, -134},
    {0, -101},
    {8, -78},
    {2, -44},
    // over the rise in the east, 5 … 8; its twins lead along the wood in the west
    {60, -126},
    {76, -86},
    {66, -46},
    {78, -2},
    // along the wood, 9 … 11
    {-62, -126},
    {-82, -88},
    {-70, -44},
    // across, 12 … 14
    {-30, -53},
    {22, -49},
    {34, 2},
    // corners, 15 and 16
    {-106, -128},
    {106, -128},
    // from the outer starts through the lines, 17 … 19 and 20 … 22, and on to the middle
    {-24, -131},
    {-26, -105},
    {-33, -80},
    {24, -131},
    {26, -105},
    {18, -78},
    {14, -25},
};
Vec2 node(int number) {
  return number < 0 ? -NODES[-number] : NODES[number];
}
struct Way {
  double width;
  std::vector<int> nodes;

  Way twin() const {
    Way other = *this;
    for (int& number : other.nodes) number = -number;
    return other;
  }
};
const Way WAYS[] = {
    {11, {1, 2, 3, 4, 0}},
    {10, {5, 6, 7, 8, -11, -10, -9}},
    {10, {15, 9, 17, 1, 20, 5, 16}},
    {10, {11, 12, 4, 13, 7}},
    {9, {8, 14, 0}},
    {9, {15, 10}},
    {9, {16, 6}},
    {9, {17, 18, 19, 12}},
    {9, {20, 21, 22, 13, 23, 0}},
};
double to_way(const Vec2& point) {  // m from the nearest edge of a way; negative on it
  double nearest = INF;
  for (const Way& way : WAYS)
    for (std::size_t i = 1; i < way.nodes.size(); ++i)
      for (const Vec2& place : {point, -point})
        nearest = std::min(
            nearest, distance(place, nearest_on_segment(place, node(way.nodes[i - 1]), node(way.nodes[i]))) -
                         way.width / 2);
  return nearest;
}

constexpr Vec2 OBJECTIVE{0, 0};
constexpr Vec2 STARTS[] = {{0, -124}, {-22, -125}, {22, -125}};  // of those in the north
double to_start(const Vec2& point) {
  double nearest = INF;
  for (const Vec2& place : {point, -point}) {
    for (const Vec2& start : STARTS)
      nearest = std::min(nearest, length(glm::max(glm::abs(place - start - Vec2(0, 4)) - Vec2(5, 14), 0.0)));
    for (const double x : {-106.0, 106.0}) nearest = std::min(nearest, distance(place, {x, -128}) - 9);
  }
  return nearest;
}

// Where there is room to fight: on the objective, and where those who cover it stand.
double to_clearing(const Vec2& point) {
  struct Clearing {
    Vec2 at;
    double radius;
  };
  constexpr Clearing CLEARINGS[] = {{OBJECTIVE, 17}, {{-16, -30}, 10}, {{-27, -6}, 7}};
  double nearest = INF;
  for (const Clearing& clearing : CLEARINGS)
    for (const Vec2& place : {point, -point})
      nearest = std::min(nearest, distance(place, clearing.at) - clearing.radius);
  return nearest;
}

// ---- What was placed by hand

struct Thing {
  std::string key;
  Vec2 at;
  double yaw = 0, lift = 0, scale = 1;  // degrees, m
};
struct Pair {
  const char *key, *twin;
  Vec2 at;  // of the first
  double yaw = 0;
};
const Pair PAIRS[] = {
    // The ruined village on the rise in the east, its tower above all; what is left of another one
    {"ruin_tower", "ruin_house", {57, -17}, 20},
    {"existing_burned_shop", "ruin_house", {52, -35}, 12},
    {"ruin_house", "ruin_house", {87, -34}, 104},
    {"existing_burned_shop", "existing_burned_shop", {91, -14}, 100},
    {"ruin_house", "ruin_gable", {61, 19}, 84},
    {"ruin_gable", "ruin_wall", {90, 11}, 76},
    {"ruin_corner", "ruin_corner", {59, 33}, 190},
    {"ruin_corner", "ruin_gable", {86, 33}, 10},
    {"ruin_house", "existing_burned_shop", {39, -15}, 20},
    {"ruin_gable", "ruin_corner", {43, 19}, 300},
    {"ruin_gable", "ruin_wall_02", {90, -62}, 110},
    {"ruin_corner", "ruin_corner", {-13, -12}, 200},  // the only cover on the objective
    {"existing_debris", "existing_debris", {64, -9}, 30},
    {"existing_debris", "existing_debris", {90, -1}, 80},
    {"existing_debris", "existing_debris", {50, -24}, 140},
    // Walls along the ridges, where the lines began, and houses behind them
    {"ruin_wall_02", "ruin_wall", {-16, -92}, -8},
    {"ruin_wall", "ruin_wall_03", {-45, -95}, 4},
    {"ruin_wall_03", "ruin_wall_02", {37, -91}, 10},
    {"ruin_wall_02", "ruin_wall", {52, -88}, 3},
    {"existing_burned_shop", "ruin_house", {-38, -105}, 176},
    // Tanks of both sides, and what followed them
    {"tank_wreck", "tank_blown", {20, 16}, -24},
    {"tank_blown", "tank_wreck", {27, -33}, 160},
    {"tank_blown", "tank_wreck", {52, -72}, 175},
    {"tank_wreck", "tank_blown", {12, -99}, 170},
    {"existing_truck_wreck", "existing_truck_wreck", {27, 44}, 70},
    {"existing_truck_wreck", "existing_truck_wreck", {51, -58}, 200},
    // Behind the lines
    {"dugout", "dugout", {-20, -82}, 0},
    {"dugout", "dugout", {31, -82}, 10},
    {"field_gun", "field_gun", {33, -73}, 172},
    {"field_gun", "field_gun", {-44, -80}, 190},
};
std::vector<Thing> placed() {
  std::vector<Thing> all;
  for (const Pair& pair : PAIRS) {
    all.push_back({pair.key, pair.at, pair.yaw});
    all.push_back({pair.twin, -pair.at, pair.yaw + 180});
  }
  return all;
}
const std::vector<Thing> PLACED = placed();
double reach(std::string_view key) {  // m from its middle
  if (key == "ruin_house" || key == "existing_burned_shop") return 6;
  if (key.starts_with("ruin_")) return 4.2;
  if (key.starts_with("tank_")) return 3.2;
  if (key == "dugout") return 2.6;
  if (key == "existing_truck_wreck") return 1.9;
  return 1.2;
}
double to_placed(const Vec2& point) {
  double nearest = INF;
  for (const Thing& thing : PLACED) nearest = std::min(nearest, distance(point, thing.at) - reach(thing.key));
  return nearest;
}

// ---- Trenches

// In short pieces, so that vehicles pass between them.
struct Trench {
  Vec2 from, to;
};
const Trench TRENCHES[] = {
    {{-60, -69}, {-43, -67}}, {{-22, -67}, {-6, -63}}, {{31, -66}, {46, -63}}, {{-48, -71}, {-52, -90}}};
// They turn every few metres, so that one shell does not empty all of them.
std::vector<Vec2> corners(const Trench& trench) {
  const double length = distance(trench.from, trench.to);
  const int parts = int(std::round(length / 5.5));
  const Vec2 way = (trench.to - trench.from) / length, aside(-way.y, way.x);
  std::vector<Vec2> line;
  for (int i = 0; i <= parts; ++i)
    line.push_back(lerp(trench.from, trench.to, double(i) / parts) + aside * (i % 2 ? 1.5 : -1.5));
  return line;
}
double to_trench(const Vec2& point) {  // m from its middle
  static const auto lines = [] {
    std::vector<std::vector<Vec2>> all;
    for (const Trench& trench : TRENCHES) all.push_back(corners(trench));
    return all;
  }();
  const Vec2 place = point.y < 0 ? point : -point;
  double nearest = INF;
  for (const auto& line : lines)
    for (std::size_t i = 1; i < line.size(); ++i)
      nearest = std::min(nearest, distance(place, nearest_on_segment(place, line[i - 1], line[i])));
  return nearest;
}

// ---- Craters

struct Crater {
  Vec2 at;
  double radius;
  bool wet;
};
// ---- The lie of the land

struct Land {
  Noise broad{1210, {.frequency = 1 / 80.0}}, swells{1212, {.frequency = 1 / 36.0}},
      small{1211, {.frequency = 1 / 16.0, .octaves = 2}};
  std::vector<Crater> holes = craters();

  double hills(const Vec2& p) const {
    constexpr double START = 0.3, CREST = 3.4;  // m
    double height = 1.7 * even(broad, p);
    for (const double z : {-122.0, 122.0}) {  // where somebody starts it is level
      for (const double x : {-106.0, 0.0, 106.0}) {
        const Vec2 away = glm::max(glm::abs(p - Vec2(x, z)) - Vec2(x == 0 ? 32 : 9, 18), 0.0);
        height = lerp(height, START, smoothstep(40, 0, length(away)));
      }
    }
    // Nobody is seen before he has crossed the ridge in front of his start.
    const double along = p.y < 0 ? p.x : -p.x;
    const double ridge = (std::abs(p.y) - 77 - 4 * std::sin(along * 0.045)) / 21;
    height = lerp(height, CREST, std::exp(-ridge * ridge));
    height += 0.55 * even(swells, p) * smoothstep(84, 58, std::abs(p.y));
    for (const Vec2& place : {p, -p})  // the rises on both flanks
      height += 2.2 * std::exp(-length_squared((place - Vec2(76, -6)) / Vec2(44, 52)));
    height -= 0.8 * std::exp(-length_squared(p / Vec2(46, 40)));  // the middle lies low
    return lerp(height, -1.2, smoothstep(64, 8, distance(p, OBJECTIVE)));
  }
  double fall(const Vec2& middle, double radius) const {  // m across such a place
    double low = INF, high = -INF;
    for (double turn = 0; turn < TAU; turn += TAU / 8) {
      const double height = hills(middle + Vec2(std::cos(turn), std::sin(turn)) * radius);
      low = std::min(low, height);
      high = std::max(high, height);
    }
    return high - low;
  }
  std::vector<Crater> craters() const {
    Random random(1201);
    std::vector<Crater> all;
    const auto room = [&](const Vec2& at) {
      double free = std::min({to_way(at) - 1.6, to_start(at) - 3, to_placed(at) - 1, to_trench(at) - 3.5,
                              to_clearing(at), length(at)});
      for (const Crater& other : all) free = std::min(free, distance(other.at, at) - 1.12 * other.radius);
      return free;
    };
    const auto dig = [&](const Crater& hole) {
      all.push_back(hole);
      all.push_back({-hole.at, hole.radius, hole.wet});
    };
    // Ponds first: where heavy shells fell on level ground, as large as there is room beside the ways.
    for (int tries = 0; tries < 2000 && all.size() < 24; ++tries) {
      const Vec2 at(random.real(-108, 108), random.real(-72, 0));
      const double radius = std::min(0.95 * room(at), random.real(5.5, 9.5));
      if (radius > 5 && fall(at, radius) < 1) dig({at, radius, true});
    }
    for (int tries = 0; tries < 6000 && all.size() < 170; ++tries) {
      // Most of them lie in the middle.
      const double z = -random.real() * random.real() * 132;
      const Vec2 at(random.real(-114, 114), z);
      const double radius = random.real(1.4, 5.4) * lerp(1, 0.6, -z / 132);
      if (0.95 * room(at) > radius) dig({at, radius, radius > 2.9 && random.chance(0.5)});
    }
    return all;
  }

  double at(const Vec2& p) const {
    const double way = to_way(p), start = to_start(p);
    double height = hills(p) + 0.35 * even(small, p) * smoothstep(0, 5, std::min(way, start));
    const double free = smoothstep(0, 2.5, way);  // ways stay as they are
    for (const Thing& thing : PLACED) {           // houses and wrecks stand on level ground
      const double size = reach(thing.key), away = distance(p, thing.at);
      if (size > 2 && away < size + 9)
        height = lerp(height, hills(thing.at), free * smoothstep(size + 9, size, away));
    }
    for (const Crater& hole : holes) {
      const double away = distance(p, hole.at) / hole.radius;
      if (away > 1.9) continue;
      if (hole.wet)  // water lies level
        height = lerp(height, hills(hole.at), smoothstep(0, 1.4, way) * smoothstep(1.6, 1.05, away));
      // Tanks must get out again.
      const double deep = hole.wet ? std::min(0.1 * hole.radius, 0.8) : 0.11 * hole.radius;
      height -= deep * smoothstep(1.05, hole.wet ? 0.5 : 0.3, away);
      height += 0.35 * deep * smoothstep(0.7, 1.05, away) * smoothstep(1.9, 1.1, away);
    }
    const double trench = to_trench(p);
    height += free * (0.4 * smoothstep(1.8, 3.2, trench) * smoothstep(6.2, 3.6, trench) -
                      0.6 * smoothstep(2.8, 0.7, trench));
    return height;
  }
  bool holds_water(const Crater& hole) const {  // not where a slope or another crater drains it
    const double deepest = at(hole.at);
    for (double turn = 0; turn < TAU; turn += TAU / 36)
      if (at(hole.at + Vec2(std::cos(turn), std::sin(turn)) * hole.radius * 1.02) < deepest + 0.18)
        return false;
    return true;
  }
};

Image make_mask(const Land& land, const std::vector<Thing>& things) {
  SurfacePlan plan(AREA, 0.25);
  const Noise noise(1220, {.octaves = 2}), patches(1221, {.frequency = 1 / 13.0, .octaves = 3});
  plan.paint(AREA, [&](const Vec2& point, Color& ground) {
    const double ragged = 0.9 * noise.at(point.x * 0.3, point.y * 0.3), way = to_way(point) + ragged;
    const double edge = smoothstep(0.6, -0.6, way + 0.9);
    const double uneven = 0.12 * noise.at(point.x * 0.12, point.y * 0.12);
    const double rut = smoothstep(0.6, 0.1, std::abs(std::abs(way + 3.6) - 1.25));
    ground.r = std::max(0.3 * smoothstep(3, 0, way), edge * clamp(0.7 + uneven + 0.3 * rut, 0, 1));
    const double middle = smoothstep(100, 20, std::abs(point.y));
    ground.g = clamp(0.75 * middle * smoothstep(-0.15, 0.5, patches.at(point.x, point.y)), 0, 1);
    ground.b =
        0.7 * smoothstep(1.1, 0.5,
                         length((point - Vec2(74, -6)) / Vec2(26, 40)) + 0.4 * patches.at(point.y, point.x));
  });
  for (const Trench& trench : TRENCHES) {
    const Rect area = Rect{glm::min(trench.from, trench.to), glm::max(trench.from, trench.to)}.grown(9);
    for (const Rect& place : {area, Rect{-area.high, -area.low}})
      plan.paint(place, [&](const Vec2& point, Color& ground) {
        const double away = to_trench(point) + 0.8 * noise.at(point.x * 0.4, point.y * 0.4);
        ground.g = std::max(ground.g, smoothstep(6, 3.6, away));
        ground.a = std::min(ground.a, 1 - 0.5 * smoothstep(2.4, 0.9, away));
      });
  }
  for (const Crater& hole : land.holes) {
    plan.paint(Rect{hole.at, hole.at}.grown(2.4 * hole.radius), [&](const Vec2& point, Color& ground) {
      const double away =
          distance(point, hole.at) / hole.radius + 0.25 * noise.at(point.x * 0.5, point.y * 0.5);
      ground.g = std::max(ground.g, smoothstep(2.1, 1.0, away));
      ground.a = std::min(ground.a, hole.wet ? 1 - 0.45 * smoothstep(1.05, 0.75, away)
                                             : 1 - 0.35 * smoothstep(0.95, 0.3, away));
    });
  }
  for (const Thing& thing : things)
    if (thing.key.starts_with("snapped"))
      plan.shade(thing.at, 1.7 * thing.scale, 0.35);
    else if (reach(thing.key) > 2)
      plan.shade(thing.at, 1.25 * reach(thing.key), 0.4);
  plan.paint(AREA, [&](const Vec2& point, Color& ground) {  // the land around begins with bare meadow
    const Vec2 inside = AREA.size() / 2.0 - glm::abs(point);
    const double share = smoothstep(0.5, 5, std::min(inside.x, inside.y));
    ground = {ground.r * share, ground.g * share, ground.b * share, lerp(1, ground.a, share)};
  });
  return plan.image();
}

// ---- Relics

std::vector<Thing> relics(const Land& land) {
  std::vector<Thing> all = PLACED;
  for (const Thing& thing : all)
    if (to_way(thing.at) < reach(thing.key) * 0.8 || to_start(thing.at) < reach(thing.key))
      give_up(Text::format("%s at %.0f, %.0f stands in the way", thing.key, thing.at.x, thing.at.y));
  Random random(1230);
  const auto fits = [&](const Vec2& at, double room) {
    if (!AREA.grown(-3).contains(at) || to_way(at) < room || to_start(at) < room + 2 || to_clearing(at) < 0)
      return false;
    for (const Crater& hole : land.holes)
      if (hole.wet && distance(at, hole.at) < hole.radius) return false;
    return std::ranges::none_of(
        all, [&](const Thing& thing) { return distance(thing.at, at) < room + 0.5 * reach(thing.key); });
  };
  const auto add = [&](const Thing& thing, std::string_view twin = {}) {
    all.push_back(thing);
    Thing& other = all.emplace_back(thing);
    if (!twin.empty()) other.key = twin;
    other.at = -thing.at;
    other.yaw += 180;
  };
  for (const Trench& trench : TRENCHES) {                      // sandbags towards the enemy
    if (std::abs(trench.from.y - trench.to.y) > 15) continue;  // it leads to the rear
    const std::vector<Vec2> line = corners(trench);
    for (std::size_t i = 1; i < line.size(); ++i) {
      const Vec2 at = (line[i - 1] + line[i]) / 2.0 + Vec2(0, 2.9), way = line[i] - line[i - 1];
      if (random.chance(0.75)) add({"sandbag_wall", at, degrees(std::atan2(-way.y, way.x)) + 180});
    }
  }
  for (double x = -104; x < 106; x += 5.4) {  // wire and steel before both lines, with gaps
    const double line = -32 + 6 * std::sin(x * 0.07 - 1);
    if (random.chance(0.72) && fits({x, line}, 3.2)) add({"wire", {x, line}, random.real(-8, 8)});
    if (random.chance(0.34) && fits({x, line + 5}, 2)) add({"hedgehog", {x, line + 5}, random.real(0, 360)});
  }
  const auto kind = [&] {
    const double chance = random.real();
    return chance < 0.78   ? Text::format("snapped_tree_%02d", int(random.whole(1, 4)))
           : chance < 0.92 ? "stump_01"
                           : "fallen_tree";
  };
  const auto grow = [&](const Vec2& middle, const Vec2& reach, int count) {
    for (int i = 0; i < count; ++i) {
      const double turn = random.real(0, TAU), away = std::sqrt(random.real());
      const Vec2 at = middle + Vec2(std::cos(turn), std::sin(turn)) * away * reach;
      if (fits(at, 1.7) && to_trench(at) > 3)
        add({kind(), at, random.real(0, 360), -0.05, random.real(0.75, 1.3)}, kind());
    }
  };
  grow({-99, -40}, {18, 44}, 100);  // the burnt woods
  grow({-100, 70}, {16, 32}, 40);
  grow({-56, -30}, {10, 22}, 16);
  grow({36, -112}, {30, 10}, 10);
  grow({0, 0}, {110, 130}, 30);
  for (const Trench& trench : TRENCHES) {
    const std::vector<Vec2> line = corners(trench);
    for (std::size_t i = 1; i < line.size(); ++i) {
      const Vec2 way = line[i] - line[i - 1];
      for (const double share : {0.25, 0.75})
        add({"duckboard", lerp(line[i - 1], line[i], share), degrees(std::atan2(-way.y, way.x))});
    }
  }
  return all;
}

Array round_list(std::initializer_list<double> numbers) {
  Array list;
  for (const double number : numbers) list.push(std::round(number * 1000) / 1000);
  return list;
}

}  // namespace

void make_plan() {
  const Land land;
  Dict layout{{"bounds", round_list({AREA.low.x, AREA.low.y, AREA.high.x, AREA.high.y})},
              {"grid", round_list({GROUND.low.x, GROUND.low.y, COLUMNS, ROWS, SPACING})},
              {"objectives", Array{round_list({OBJECTIVE.x, OBJECTIVE.y})}},
              {"objective_radius", 16.0}};
  Array props, puddles, spawns, nodes, routes;
  const std::vector<Thing> things = relics(land);
  for (const Thing& thing : things) {
    Array row = round_list({thing.at.x, thing.at.y, radians(thing.yaw), thing.lift, thing.scale});
    row.insert(0, thing.key);
    props.push(row);
  }
  for (const Crater& hole : land.holes)
    if (hole.wet && land.holds_water(hole))
      puddles.push(round_list({hole.at.x, hole.at.y, hole.radius * 0.68}));
  for (const double side : {1.0, -1.0}) {
    Array slots;
    for (const Vec2& start : STARTS) slots.push(round_list({side * start.x, side * start.y}));
    spawns.push(slots);
  }
  constexpr int HALF = int(std::size(NODES));
  for (int i = 0; i < HALF; ++i) nodes.push(round_list({node(i).x, node(i).y}));
  for (int i = 1; i < HALF; ++i) nodes.push(round_list({node(-i).x, node(-i).y}));
  for (const Way& one : WAYS) {
    for (const Way& way : {one, one.twin()}) {
      Array ids;
      for (const int number : way.nodes) ids.push(number < 0 ? HALF - 1 - number : number);
      routes.push(Array{way.width, ids});
    }
  }
  layout.set("props", props);
  layout.set("puddles", puddles);
  layout.set("spawns", spawns);
  layout.set("ffa", Array{round_list({-106, -128}), round_list({106, -128}), round_list({-106, 128}),
                          round_list({106, 128})});
  layout.set("nodes", nodes);
  layout.set("routes", routes);
  save_output(FOLDER + "layout.json", ByteView(Json::write(layout, {.sorted = false}).value_or("")));

  Array catalog;
  for (const Relic& relic : RELICS) {
    const std::string path = KIT + "models/" + std::string(relic.key) + ".glb";
    Dict entry{{"id", relic.key}, {"scene", path}, {"mesh", path}};
    if (!relic.solids.empty()) {
      Array solids;
      for (const Solid& box : relic.solids)
        solids.push(round_list({box.size.x, box.size.y, box.size.z, box.at.x, box.at.y}));
      entry.set("solids", solids);
      entry.set("surface", relic.material);
    }
    catalog.push(entry);
  }
  save_output(KIT + "catalog.json",
              ByteView(Json::write(catalog, {.sorted = false, .indent = 1}).value_or("")));

  std::vector<float> heights;
  for (int row = 0; row < ROWS; ++row)
    for (int column = 0; column < COLUMNS; ++column)
      heights.push_back(float(land.at(GROUND.low + Vec2(column, row) * SPACING)));
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(heights.data());
  save_output(FOLDER + "heightfield.bin", std::span(bytes, heights.size() * sizeof(float)));
  save_output(FOLDER + "surface_mask.png", make_mask(land, things).png());
}

}  // namespace tess::Front
