// No man's land between two villages: flooded craters in the middle, a burnt wood on the
// western flank, ruins on the rise in the east, a line of trenches before either side. Three
// ways lead from north to south.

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

constexpr Rect AREA{{-121, -145}, {121, 145}};
constexpr Rect GROUND{{-128, -152}, {128, 152}};  // of the height grid
constexpr int COLUMNS = 257, ROWS = 305;
constexpr double SPACING = 1;

// ---- Ways

const Vec2 NODES[] = {
    // the road through the middle, 0 … 7
    {0, -134},
    {-4, -104},
    {8, -78},
    {2, -44},
    {-12, -6},
    {4, 38},
    {14, 72},
    {0, 134},
    // along the wood, 8 … 14
    {-62, -126},
    {-78, -90},
    {-72, -52},
    {-84, -8},
    {-74, 38},
    {-80, 84},
    {-60, 126},
    // over the rise, 15 … 21
    {60, -126},
    {76, -86},
    {66, -46},
    {78, -2},
    {70, 44},
    {82, 88},
    {62, 126},
    // across, 22 … 27
    {-30, -56},
    {32, -50},
    {-46, -4},
    {34, 2},
    {-36, 44},
    {32, 53},
    // corners, 28 … 31
    {-106, -128},
    {106, -128},
    {-106, 128},
    {106, 128},
};
struct Way {
  double width;
  std::vector<int> nodes;
};
const Way WAYS[] = {
    {9, {0, 1, 2, 3, 4, 5, 6, 7}},
    {8, {8, 9, 10, 11, 12, 13, 14}},
    {8, {15, 16, 17, 18, 19, 20, 21}},
    {8, {28, 8, 0, 15, 29}},
    {8, {30, 14, 7, 21, 31}},
    {8, {10, 22, 3, 23, 17}},
    {7, {11, 24, 4, 25, 18}},
    {8, {12, 26, 5, 27, 19}},
    {8, {28, 9}},
    {8, {29, 16}},
    {8, {30, 13}},
    {8, {31, 20}},
    {8, {27, 6}},
};
double to_way(const Vec2& point) {  // m from the nearest edge of a way; negative on it
  double nearest = INF;
  for (const Way& way : WAYS)
    for (std::size_t i = 1; i < way.nodes.size(); ++i)
      nearest = std::min(
          nearest, distance(point, nearest_on_segment(point, NODES[way.nodes[i - 1]], NODES[way.nodes[i]])) -
                       way.width / 2);
  return nearest;
}

constexpr Vec2 SPAWNS[2][3] = {{{0, -124}, {-22, -125}, {22, -125}}, {{0, 124}, {22, 125}, {-22, 125}}};
double to_start(const Vec2& point) {
  double nearest = INF;
  for (int team = 0; team < 2; ++team)
    for (const Vec2& start : SPAWNS[team]) {
      const Vec2 middle = start + Vec2(0, team == 0 ? 4 : -4);
      nearest = std::min(nearest, length(glm::max(glm::abs(point - middle) - Vec2(5, 14), 0.0)));
    }
  for (const double x : {-106.0, 106.0})
    for (const double z : {-128.0, 128.0}) nearest = std::min(nearest, distance(point, {x, z}) - 9);
  return nearest;
}

// ---- What was placed by hand

struct Thing {
  std::string key;
  Vec2 at;
  double yaw = 0, lift = 0, scale = 1;  // degrees, m
};
const std::vector<Thing> PLACED{
    // The ruined village on the rise, its tower above all
    {"ruin_tower", {57, -17}, 20},
    {"existing_burned_shop", {52, -35}, 12},
    {"ruin_house", {83, -36}, 104},
    {"existing_burned_shop", {91, -14}, 100},
    {"ruin_house", {61, 19}, 84},
    {"ruin_gable", {90, 11}, 76},
    {"ruin_corner", {59, 33}, 190},
    {"ruin_corner", {86, 33}, 10},
    {"ruin_house", {39, -15}, 20},
    {"ruin_gable", {43, 19}, 300},
    {"ruin_gable", {90, -62}, 110},
    {"existing_debris", {64, -9}, 30},
    {"existing_debris", {90, -1}, 80},
    {"existing_debris", {50, -24}, 140},
    // Walls along the ridges, where the lines began
    {"ruin_wall_03", {-7.6, -87}, 6},
    {"ruin_wall_02", {-24, -93}, -8},
    {"ruin_wall", {-33, -92}, 4},
    {"ruin_wall", {16, -87}, -5},
    {"ruin_wall_03", {25, -90}, 10},
    {"ruin_wall_02", {50, -88}, 3},
    {"ruin_wall", {-52, -101}, 12},
    {"ruin_wall", {-3, 88}, 5},
    {"ruin_wall_03", {-12, 90}, -9},
    {"ruin_wall_02", {-33, 92}, 6},
    {"ruin_wall", {21, 90}, -4},
    {"ruin_wall", {30, 88}, 9},
    {"ruin_wall_03", {52, 92}, -7},
    {"ruin_wall_02", {-50, 100}, 8},
    // A farm in the west, and single ones
    {"ruin_house", {-34, 19}, 62},
    {"ruin_corner", {-28, -22}, 10},
    {"ruin_gable", {-50, 16}, 20},
    {"ruin_corner", {22, -20}, 220},
    {"ruin_house", {38, 103}, 8},
    {"existing_burned_shop", {-38, -103}, 176},
    // Tanks of both sides, and what followed them
    {"tank_wreck", {3, -16}, 196},
    {"tank_blown", {-23, 6}, 30},
    {"tank_wreck", {17, 15}, -24},
    {"tank_blown", {9, -33}, 160},
    {"tank_wreck", {-60, -30}, 230},
    {"tank_blown", {-62, 24}, 10},
    {"tank_wreck", {58, 64}, 20},
    {"tank_blown", {52, -72}, 175},
    {"tank_wreck", {-12, 98}, -10},
    {"existing_truck_wreck", {27, 44}, 70},
    {"existing_truck_wreck", {-21, -36}, 160},
    {"existing_truck_wreck", {-48, 58}, 20},
    {"existing_truck_wreck", {34, -100}, 200},
    // Behind the lines
    {"dugout", {-20, -82}, 0},
    {"dugout", {30, -84}, 10},
    {"dugout", {-24, 84}, 180},
    {"dugout", {44, 84}, 170},
    {"field_gun", {20, -70}, 172},
    {"field_gun", {-46, -80}, 190},
    {"field_gun", {-8, 76}, 8},
    {"field_gun", {58, 80}, -12},
};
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
const Trench TRENCHES[] = {{{-62, -69}, {-38, -67}}, {{-27, -68}, {-6, -63}}, {{28, -66}, {44, -63}},
                           {{-64, 66}, {-40, 69}},   {{-30, 70}, {-6, 64}},   {{38, 67}, {56, 73}},
                           {{-48, -71}, {-52, -92}}, {{-34, 72}, {-38, 94}}};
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
  double nearest = INF;
  for (const auto& line : lines)
    for (std::size_t i = 1; i < line.size(); ++i)
      nearest = std::min(nearest, distance(point, nearest_on_segment(point, line[i - 1], line[i])));
  return nearest;
}

// ---- Craters

struct Crater {
  Vec2 at;
  double radius;
  bool wet;
};
std::vector<Crater> craters() {
  Random random(1201);
  std::vector<Crater> all;
  const auto room = [&](const Vec2& at) {
    double free = std::min({to_way(at) - 1.6, to_start(at) - 3, to_placed(at) - 1, to_trench(at) - 3.5});
    for (const Crater& other : all) free = std::min(free, distance(other.at, at) - 1.12 * other.radius);
    return free;
  };
  // Ponds first: where heavy shells fell, as large as there is room beside the ways.
  for (int tries = 0; tries < 900 && all.size() < 26; ++tries) {
    const Vec2 at(random.real(-108, 108), random.real(-1, 1) * 104);
    const double radius = std::min(0.95 * room(at), random.real(5.5, 9.5));
    if (radius > 5) all.push_back({at, radius, true});
  }
  for (int tries = 0; tries < 6000 && all.size() < 190; ++tries) {
    // Most of them lie in the middle.
    const double z = random.real(-1, 1) * std::abs(random.real(-1, 1)) * 132;
    const Vec2 at(random.real(-114, 114), z);
    const double radius = random.real(1.4, 5.4) * lerp(1, 0.6, std::abs(z) / 132);
    if (0.95 * room(at) > radius) all.push_back({at, radius, radius > 2.9 && random.chance(0.5)});
  }
  return all;
}

// ---- The lie of the land

constexpr Vec2 OBJECTIVE{-12, 0};  // as far from either start, by the ways there are

struct Land {
  std::vector<Crater> holes = craters();
  Noise broad{1210, {.frequency = 1 / 80.0}}, swells{1212, {.frequency = 1 / 36.0}},
      small{1211, {.frequency = 1 / 16.0, .octaves = 2}};

  double hills(const Vec2& p) const {
    constexpr double START = 0.3, CREST = 3.8;  // m; the same for both sides
    double height = 2.2 * broad.at(p.x, p.y);
    for (const double z : {-122.0, 122.0}) {  // where somebody starts it is level
      for (const double x : {-106.0, 0.0, 106.0}) {
        const Vec2 away = glm::max(glm::abs(p - Vec2(x, z)) - Vec2(x == 0 ? 32 : 9, 18), 0.0);
        height = lerp(height, START, smoothstep(40, 0, length(away)));
      }
    }
    // Nobody is seen before he has crossed the ridge in front of his start.
    const double ridge = (std::abs(p.y) - 80 - 4 * std::sin(p.x * 0.045)) / 18;
    height = lerp(height, CREST, std::exp(-ridge * ridge));
    height += 0.8 * swells.at(p.x, p.y) * smoothstep(84, 58, std::abs(p.y));
    height += 3.3 * std::exp(-length_squared((p - Vec2(74, -6)) / Vec2(40, 52)));  // the rise in the east
    height -= 1.2 * std::exp(-length_squared(p / Vec2(46, 40)));                   // the middle lies low
    return lerp(height, -2.5, smoothstep(34, 10, distance(p, OBJECTIVE)));
  }
  double at(const Vec2& p) const {
    const double way = to_way(p), start = to_start(p);
    double height = hills(p) + 0.35 * small.at(p.x, p.y) * smoothstep(0, 5, std::min(way, start));
    const double free = smoothstep(0, 2.5, way);  // ways stay as they are
    for (const Thing& thing : PLACED) {           // houses and wrecks stand on level ground
      const double size = reach(thing.key), away = distance(p, thing.at);
      if (size > 2 && away < size + 7)
        height = lerp(height, hills(thing.at), free * smoothstep(size + 7, size, away));
    }
    for (const Crater& hole : holes) {
      const double away = distance(p, hole.at) / hole.radius;
      if (away > 1.9) continue;
      if (hole.wet)  // water lies level
        height = lerp(height, hills(hole.at), smoothstep(0, 1.4, way) * smoothstep(1.6, 1.05, away));
      // Tanks must get out again.
      const double deep = hole.wet ? std::min(0.1 * hole.radius, 0.8) : 0.15 * hole.radius;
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
    plan.paint(Rect{glm::min(trench.from, trench.to), glm::max(trench.from, trench.to)}.grown(9),
               [&](const Vec2& point, Color& ground) {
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
  for (const Thing& thing : things) {
    if (thing.key.starts_with("snapped"))
      plan.shade(thing.at, 1.7 * thing.scale, 0.35);
    else if (reach(thing.key) > 2)
      plan.shade(thing.at, 1.25 * reach(thing.key), 0.4);
  }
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
    if (!AREA.grown(-3).contains(at) || to_way(at) < room || to_start(at) < room + 2) return false;
    for (const Crater& hole : land.holes)
      if (hole.wet && distance(at, hole.at) < hole.radius) return false;
    return std::ranges::none_of(
        all, [&](const Thing& thing) { return distance(thing.at, at) < room + 0.5 * reach(thing.key); });
  };
  for (const Trench& trench : TRENCHES) {  // sandbags towards the enemy
    const double side = trench.from.y < 0 ? 1 : -1;
    if (std::abs(trench.from.y - trench.to.y) > 15) continue;  // it leads to the rear
    const std::vector<Vec2> line = corners(trench);
    for (std::size_t i = 1; i < line.size(); ++i) {
      const Vec2 at = (line[i - 1] + line[i]) / 2.0 + Vec2(0, 2.9 * side), way = line[i] - line[i - 1];
      if (random.chance(0.75))
        all.push_back({"sandbag_wall", at, degrees(std::atan2(-way.y, way.x)) + (side > 0 ? 180 : 0)});
    }
  }
  for (const double side : {-1.0, 1.0}) {  // wire and steel before both lines, with gaps
    for (double x = -104; x < 106; x += 5.4) {
      const double line = side * 32 + 6 * std::sin(x * 0.07 + side);
      if (random.chance(0.72) && fits({x, line}, 3.2)) all.push_back({"wire", {x, line}, random.real(-8, 8)});
      if (random.chance(0.34) && fits({x, line - side * 5}, 2))
        all.push_back({"hedgehog", {x, line - side * 5}, random.real(0, 360)});
    }
  }
  const auto grow = [&](const Vec2& middle, const Vec2& reach, int count) {
    for (int i = 0; i < count; ++i) {
      const double turn = random.real(0, TAU), away = std::sqrt(random.real());
      const Vec2 at = middle + Vec2(std::cos(turn), std::sin(turn)) * away * reach;
      const double kind = random.real();
      const std::string key = kind < 0.78   ? Text::format("snapped_tree_%02d", int(random.whole(1, 4)))
                              : kind < 0.92 ? "stump_01"
                                            : "fallen_tree";
      if (fits(at, 1.7) && to_trench(at) > 3)
        all.push_back({key, at, random.real(0, 360), -0.05, random.real(0.75, 1.3)});
    }
  };
  grow({-98, -30}, {20, 62}, 120);  // the burnt wood
  grow({-58, -26}, {12, 36}, 44);
  grow({-100, 62}, {17, 34}, 50);
  grow({-56, 84}, {16, 18}, 20);
  grow({100, 70}, {16, 40}, 26);
  grow({36, -112}, {30, 10}, 14);
  grow({0, 0}, {110, 130}, 60);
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
  for (const auto& team : SPAWNS) {
    Array slots;
    for (const Vec2& start : team) slots.push(round_list({start.x, start.y}));
    spawns.push(slots);
  }
  for (const Vec2& node : NODES) nodes.push(round_list({node.x, node.y}));
  for (const Way& way : WAYS) {
    Array ids;
    for (const int id : way.nodes) ids.push(id);
    routes.push(Array{way.width, ids});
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
