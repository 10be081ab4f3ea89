// The district on its grid of streets. The avenue runs from the northern start to the
// southern one; where it crosses the high street it opens into a square. The shopping street
// in the west and the car park and building site in the east are the ways around.

#include <cmath>

#include "city/city.hpp"
#include "engine/core/geometry.hpp"
#include "engine/core/json.hpp"
#include "engine/core/noise.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "world/surface_plan.hpp"

namespace tess::City {

namespace {

constexpr double EDGE = 123.5, SPAN = 555;
constexpr Rect AREA{{-EDGE, -EDGE}, {EDGE, EDGE}};
constexpr Vec2 SQUARE{0, 0};
constexpr double SQUARE_RADIUS = 15;

// ---- Streets, by the middle of their carriageway

struct Street {
  Vec2 from, to;
  double carriageway;  // m; pavements lie beside it
};
const Street STREETS[] = {
    {{0, -EDGE}, {0, EDGE}, 15},     // the avenue
    {{-EDGE, 0}, {EDGE, 0}, 12},     // the high street
    {{-66, -EDGE}, {-66, EDGE}, 9},  // shops
    {{66, -EDGE}, {66, EDGE}, 9},    // car park and building site
    {{-EDGE, -70}, {EDGE, -70}, 9},  {{-EDGE, 70}, {EDGE, 70}, 9},      {{-114, -EDGE}, {-114, EDGE}, 11},
    {{114, -EDGE}, {114, EDGE}, 11}, {{-EDGE, -113}, {EDGE, -113}, 13}, {{-EDGE, 113}, {EDGE, 113}, 13},
};
// Where vehicles may drive besides: the car park, the yard of the building site.
const Rect YARDS[] = {{{73, -47}, {104, -11}}, {{73, 11}, {104, 62}}};
// Squares and courts that are paved, and their lawns.
const Rect LAWNS[] = {{{34, 13}, {45, 20}},     {{34, 30}, {45, 37}},    {{16, 30}, {27, 37}},
                      {{-45, -48}, {-29, -27}}, {{-45, 26}, {-30, 48}},  {{30, -48}, {44, -26}},
                      {{-44, -21}, {-31, -13}}, {{-26, -40}, {-15, -28}}};

// ---- Houses: what they cover, which way they look (0 south, 90 east), how high they are

struct Placed {
  const char* key;
  Rect ground;
  double yaw, height;
};
const Placed HOUSES_ON_PLAN[] = {
    // North-west of the crossing, around a green: as open as the square across from it, so that
    // neither side has more room before the objective
    {"apartments", {{-28, -63}, {-12, -44}}, 90, 21},
    {"apartments", {{-59, -23}, {-45, -13}}, 0, 18},
    {"tenement", {{-59, -39}, {-47, -23}}, -90, 14},
    {"brick_house", {{-59, -63}, {-47, -52}}, -90, 15},
    {"tenement", {{-47, -63}, {-28, -51}}, 180, 18},
    // South-west
    {"office", {{-28, 10}, {-12, 28}}, 90, 24},
    {"apartments", {{-28, 28}, {-12.4, 46}}, 90, 20},
    {"tenement", {{-28, 46}, {-12, 63}}, 90, 17},
    {"brick_house", {{-45, 10.4}, {-28, 23}}, 180, 14},
    {"corner_house", {{-59, 13}, {-45, 23}}, 180, 18},
    {"brick_house", {{-59, 23}, {-47, 39}}, -90, 12},
    {"apartments", {{-59, 52}, {-47, 63}}, -90, 16},
    {"tenement", {{-47, 51}, {-28, 63}}, 0, 18},
    // North-east
    {"office", {{12, -63}, {28, -43}}, -90, 27},
    {"apartments", {{12.4, -43}, {28, -25}}, -90, 19},
    {"corner_house", {{12, -25}, {28, -10}}, 0, 21},
    {"tenement", {{28, -23}, {46, -10.4}}, 0, 16},
    {"apartments", {{46, -25}, {59, -13}}, 90, 19},
    {"brick_house", {{47, -39}, {59, -25}}, 90, 14},
    {"tenement", {{47, -63}, {59, -52}}, 90, 17},
    {"office", {{28, -63}, {47, -51}}, 180, 21},
    // South-east: the square before the department store
    {"department_store", {{14, 41}, {46, 63}}, 180, 18},
    {"apartments", {{48, 13}, {59, 27}}, -90, 17},
    {"corner_house", {{48, 40}, {59, 52}}, -90, 20},
    {"tenement", {{46, 52}, {59, 63}}, 90, 16},
    // Beyond the shopping street
    {"brick_house", {{-89, -63}, {-73, -47}}, 90, 12},
    {"tenement", {{-89, -47}, {-73.4, -29}}, 90, 15},
    {"apartments", {{-89, -29}, {-73, -13}}, 90, 17},
    {"garage", {{-106, -63}, {-92, -36}}, -90, 8},
    {"brick_house", {{-106, -27}, {-92, -13}}, -90, 12},
    {"apartments", {{-89, 13}, {-73, 28}}, 90, 18},
    {"brick_house", {{-89, 28}, {-73.4, 45}}, 90, 13},
    {"tenement", {{-89, 45}, {-73, 63}}, 90, 16},
    {"tenement", {{-106, 13}, {-92, 34}}, -90, 14},
    {"garage", {{-106, 43}, {-92, 63}}, -90, 8},
    // Car park and building site
    {"garage", {{73, -63}, {106, -50}}, 0, 8},
    {"construction", {{78, 32}, {100, 54}}, 0, 17},
    // Northern row
    {"tenement", {{-106, -104}, {-73, -78}}, 0, 14},
    {"apartments", {{-59, -104}, {-37, -78}}, 0, 19},
    {"brick_house", {{-37, -104}, {-12, -79}}, 0, 16},
    {"office", {{12, -104}, {36, -78}}, 0, 22},
    {"tenement", {{36, -104}, {59, -79}}, 0, 17},
    {"apartments", {{73, -104}, {106, -78}}, 0, 15},
    // Southern row
    {"apartments", {{-106, 78}, {-73, 104}}, 180, 16},
    {"tenement", {{-59, 78}, {-36, 104}}, 180, 17},
    {"office", {{-36, 79}, {-12, 104}}, 180, 21},
    {"brick_house", {{12, 78}, {37, 104}}, 180, 15},
    {"apartments", {{37, 79}, {59, 104}}, 180, 19},
    {"tenement", {{73, 78}, {106, 104}}, 180, 14},
};

// ---- Props

struct Thing {
  const char* key;
  Vec2 at;
  double yaw = 0, scale = 1;
};
std::vector<Thing> props() {
  std::vector<Thing> all{
      {"monument", {27, 24}},
      {"kiosk", {39, 25}, -90},
      {"kiosk", {-22, -20}, 90},
      {"kiosk", {-25.5, -20}, 90},
      {"kiosk", {-71.6, 30}, 90},
      {"bench", {22, 22}, 90},
      {"bench", {32, 27}, -90},
      {"bench", {27, 30}, 180},
      {"bench", {-37, -24.4}, 0},
      {"bench", {-27.5, -34}, 90},
      {"bench", {-20.5, -26.5}, 0},
      {"bench", {-37, 25}, 180},
      {"planter", {17, 14}, 0},
      {"planter", {22, 14}, 0},
      {"planter", {30, 14}, 0},
      {"planter", {14, 20}, 90},
      {"planter", {14, 33}, 90},
      {"planter", {-17, -14}, 0},
      {"planter", {-22, -14}, 0},
      {"planter", {-14, -20}, 90},
      {"planter", {-14, -33}, 90},
      // Lamps; six of them light the squares
      {"street_lamp", {13.4, -18}, 180},
      {"street_lamp", {-11.2, 16}, 0},
      {"street_lamp", {12.9, 15}, 0},
      {"street_lamp", {38.9, 18}, 0},
      {"street_lamp", {-71.2, 15}, 0},
      {"street_lamp", {74.7, -28}, 0},
      // The car park
      {"car", {79, -41}, 4},
      {"car_red", {82.4, -41.3}, -2},
      {"van", {89.5, -41.4}, 0},
      {"car_sand", {96, -41}, 184},
      {"car", {99.4, -41.2}, 1},
      {"car_sand", {80, -16}, 178},
      {"car_red", {90, -16.4}, 3},
      {"car", {93.5, -16}, -3},
      {"van", {100.6, -16.4}, 180},
      // The building site
      {"crane", {92, 26}, 20},
      {"container", {82, 17}, 84},
      {"container", {99, 20}, 6},
      {"pallet_stack", {88, 16}, 12},
      {"pallet_stack", {90, 17}, 40},
      {"pallet_stack", {77, 27}, 0},
      {"container", {84, 58}, 92},
      {"cone", {73, 30}},
      {"cone", {73, 33}},
      {"cone", {73, 36}},
      // What was left on the streets, with two wheels on the pavement: tanks must pass each other.
      // For each in the north there is one in the south, and one in the west for each in the east.
      {"bus", {-7, -37}, 3},
      {"bus", {7, 37}, 181},
      {"van", {7, -57}, 176},
      {"car_red", {-7, 57}, 4},
      {"car", {7.1, -24}, 172},
      {"car_sand", {-7.1, 25}, -6},
      {"car_sand", {-7, -86}, 2},
      {"car", {7, 86}, 185},
      {"car", {-34, 5.7}, 92},
      {"car_red", {35, -5.7}, -94},
      {"car_sand", {-50, -5.7}, -88},
      {"van", {50, 5.7}, 88},
      {"van", {-84, -5.7}, 270},
      {"car", {84, 5.7}, 95},
      // Buses across the streets that lead from one side to the other: else one shoots from end to end.
      {"bus", {-4.6, -7.5}, 88},
      {"bus", {4.6, 7.5}, 268},
      {"bus", {66, 0}, 94},
      {"bus", {-66, 0}, 274},
      {"bus", {114.4, 0}, 87},
      {"container", {121.7, 0.4}, 2},
      {"bus", {-114.4, 0}, 267},
      {"container", {-121.7, -0.4}, 182},
      // Barricades to shoot from
      {"barrier", {-10.2, -46}, 90},
      {"barrier", {10.2, 46}, 90},
      {"barrier", {10.2, -76}, 90},
      {"barrier", {-10.2, 76}, 90},
      {"barrier", {20, -7}, 90},
      {"barrier", {-20, 7}, 90},
      {"container", {-40, -74.2}, 90},
      {"container", {40, 74.2}, 90},
  };
  for (const double x : {-8.6, 8.6})
    for (const double z : {-8.4, 8.4})
      all.push_back({"traffic_light", {x * 1.08, z}, x * z > 0 ? 180.0 : 0.0});
  for (const double z : {-96.0, -74.0, -52.0, 40.0, 58.0, 92.0})
    for (const double side : {-1.0, 1.0})
      all.push_back({"street_lamp", {side * 10.4, z}, side < 0 ? 0.0 : 180.0});
  for (const double z : {-94.0, -56.0, -34.0, 38.0, 60.0, 94.0}) {
    all.push_back({"street_lamp", {-71.6, z}, 0});
    all.push_back({"refuse_bin", {-60.4, z + 6}, 90});
    all.push_back({"street_lamp", {60.6, z}, 0});
  }
  // The mouths of the streets are closed.
  for (const Street& street : STREETS) {
    const bool along_z = street.from.x == street.to.x;
    const double middle = along_z ? street.from.x : street.from.y;
    if (std::abs(middle) > 100) continue;
    for (const double end : {-1.0, 1.0})
      for (double across = -9; across <= 9; across += 3.05) {
        const Vec2 place =
            along_z ? Vec2(middle + across, end * (EDGE - 0.5)) : Vec2(end * (EDGE - 0.5), middle + across);
        all.push_back({"barrier", place, along_z ? 90.0 : 0.0});
      }
  }
  return all;
}

std::vector<Vec2> trees() {
  std::vector<Vec2> all{{18, 34},   {24, 34},   {37, 16},   {43, 16},   {37, 34},   {43, 34},   {33, 36},
                        {-37, -32}, {-33, -43}, {-42, -45}, {-41, -29}, {-18, -37}, {-24, -31}, {-34, -16},
                        {-41, -18}, {-37, 30},  {-33, 44},  {-42, 40},  {36, -30},  {40, -44},  {33, -40}};
  for (double z = 21; z < 100; z += 11)  // green rows along the avenue
    for (const double x : {-9.9, 9.9})
      for (const double end : {-1.0, 1.0}) all.push_back({x, end * z});
  for (double x = -98; x < 100; x += 13) {
    if (std::abs(x) < 18 || std::abs(std::abs(x) - 66) < 9) continue;
    all.push_back({x, x < 0 ? 8.3 : -8.3});
  }
  return all;
}

// ---- The ring of houses that closes the view

struct Row {
  std::string key;
  Vec2 at;
  double yaw;
  Vec3 size;
};
struct Side {
  std::vector<Row> front, background;
};
std::vector<Side> outskirts() {
  Random random(940);
  std::vector<Side> sides;
  for (int side = 0; side < 4; ++side) {
    const double yaw = 90.0 * side, angle = radians(yaw), c = std::cos(angle), s = std::sin(angle);
    // Drawn for the northern side, whose houses look south, and turned.
    const auto turned = [&](double x, double z) { return Vec2(c * x + s * z, -s * x + c * z); };
    Side& made = sides.emplace_back();
    constexpr const char* KINDS[] = {"apartments", "tenement", "brick_house", "corner_house", "office"};
    const double gaps[] = {-70, -66, 0, 66, 70};
    for (double x = -EDGE - 12; x < EDGE + 12;) {
      double next = std::min(x + random.real(17, 25), EDGE + 12);
      bool mouth = false;
      for (const double gap : gaps) {  // streets go on between them
        if (next > gap - 8.5 && x < gap + 8.5 && std::abs(gap) < 71) {
          if (x >= gap - 8.6) mouth = true;
          next = mouth ? gap + 8.5 : gap - 8.5;
          break;
        }
      }
      if (!mouth && next - x > 6) {
        const double deep = random.real(13, 17);
        made.front.push_back({KINDS[random.whole(0, 4)],
                              turned((x + next) / 2, -EDGE - 2 - deep / 2),
                              yaw,
                              {next - x, random.real(14, 26), deep}});
      }
      x = std::max(next, x + 1);
    }
    for (double row = 0; row < 3; ++row)
      for (double x = -230; x < 230; x += 34) {
        if (std::abs(x) < 14) continue;
        made.background.push_back(
            {"skyline",
             turned(x + random.real(-3, 3), -EDGE - 40 - row * 38 + random.real(-4, 4)),
             yaw,
             {random.real(20, 29), random.real(15, 24) + 6 * row, random.real(14, 20)}});
      }
  }
  return sides;
}

// ---- Lanes

struct Lanes {
  std::vector<Vec2> nodes;
  std::vector<std::pair<double, std::vector<int>>> routes;

  int node(const Vec2& at) {
    for (std::size_t i = 0; i < nodes.size(); ++i)
      if (distance(nodes[i], at) < 0.5) return int(i);
    nodes.push_back(at);
    return int(nodes.size()) - 1;
  }
  // Points at the given places and between them, no more than 24 m apart.
  void add(double width, const std::vector<Vec2>& way) {
    std::vector<int> ids{node(way[0])};
    for (std::size_t i = 1; i < way.size(); ++i) {
      const int parts = int(std::ceil(distance(way[i - 1], way[i]) / 24));
      for (int part = 1; part <= parts; ++part)
        ids.push_back(node(lerp(way[i - 1], way[i], double(part) / parts)));
    }
    routes.push_back({width, ids});
  }
};
Lanes lanes() {
  Lanes all;
  // Round the buses on the crossings with the high street. Who starts beside the avenue rather takes his
  // own street, since it is wider.
  for (const double x : {-114, -66, 66, 114}) {
    const Vec2 crossing{x - std::copysign(10, x), 0};
    all.add(12, {{x, -113}, {x, -70}, {x, -29}, {x, -10}, crossing, {x, 10}, {x, 29}, {x, 70}, {x, 113}});
  }
  all.add(6, {{0, -113}, {0, -70}, {0, -29}, {6, -8}, {0, 0}, {-6, 8}, {0, 29}, {0, 70}, {0, 113}});
  for (const double end : {-1, 1}) {
    const Vec2 beside(end * 61, end * -7), past(end * 71, end * -7);
    all.add(14, {{0, 0}, {end * 56, 0}, beside, past, {end * 80, 0}, {end * 104, 0}});
  }
  for (const double z : {-113, -70, 70, 113}) all.add(9, {{-114, z}, {-66, z}, {0, z}, {66, z}, {114, z}});
  all.add(7, {{66, -29}, {87, -29}, {108, -29}, {114, -29}});  // through the car park
  return all;
}

// ---- What covers the ground. Red is pavement, blue lawn, green yards of concrete; alpha is the
// open sky.

Image make_surface(const Rect& area, double pixel, const std::vector<Side>& around) {
  SurfacePlan plan(area, pixel);
  const Noise noise(950, {.octaves = 2});
  plan.paint(area, [&](const Vec2& point, Color& ground) {
    double kerb = -INF;  // m into the widest carriageway there
    for (const Street& street : STREETS) {
      const Vec2 way = normalized(street.to - street.from);
      const double aside = std::abs(cross(way, point - street.from));  // streets go on for ever
      kerb = std::max(kerb, street.carriageway / 2 - aside);
    }
    for (const Rect& yard : YARDS) {
      const Vec2 inside = yard.size() / 2.0 - glm::abs(point - yard.center());
      kerb = std::max(kerb, std::min(inside.x, inside.y));
      if (std::min(inside.x, inside.y) > 0) ground.g = yard.center().y > 0 ? 1 : 0;
    }
    ground.r = smoothstep(0.25, -0.25, kerb);
    for (const Rect& lawn : LAWNS) {
      const Vec2 inside = lawn.size() / 2.0 - glm::abs(point - lawn.center());
      ground.b = std::max(ground.b, smoothstep(-0.2, 0.2, std::min(inside.x, inside.y)));
    }
  });
  const auto shade = [&](const Vec2& middle, const Vec2& size) {
    plan.paint(Rect{middle - size / 2.0, middle + size / 2.0}.grown(3),
               [&](const Vec2& point, Color& ground) {
                 const double away = length(glm::max(glm::abs(point - middle) - size / 2.0, 0.0));
                 ground.a = std::min(ground.a, 1 - 0.5 * std::pow(smoothstep(2.6, 0, away), 1.5));
               });
  };
  for (const Placed& house : HOUSES_ON_PLAN) shade(house.ground.center(), house.ground.size());
  for (const Side& side : around)
    for (const Row& row : side.front)
      shade(row.at,
            int(std::round(row.yaw / 90)) % 2 ? Vec2(row.size.z, row.size.x) : Vec2(row.size.x, row.size.z));
  return plan.image();
}

// ---- Markings: [x1, z1, x2, z2, white, dark]

Array markings() {
  Array all;
  const auto add = [&](double x1, double z1, double x2, double z2, double white = 1, double dark = 0) {
    all.push(Array{std::min(x1, x2), std::min(z1, z2), std::max(x1, x2), std::max(z1, z2), white, dark});
  };
  for (const Street& street : STREETS) {
    const bool along_z = street.from.x == street.to.x;
    const double middle = along_z ? street.from.x : street.from.y;
    const auto dash = [&](double from, double to, double aside, double half) {
      for (const Street& other : STREETS) {  // none on crossings
        if ((other.from.x == other.to.x) == along_z) continue;
        const double there = along_z ? other.from.y : other.from.x;
        if (to > there - other.carriageway / 2 - 4.5 && from < there + other.carriageway / 2 + 4.5) return;
      }
      along_z ? add(middle + aside - half, from, middle + aside + half, to)
              : add(from, middle + aside - half, to, middle + aside + half);
    };
    for (double at = -EDGE; at < EDGE - 2; at += 6) dash(at, at + 2.6, 0, 0.07);
    if (street.carriageway > 11.5 && std::abs(middle) < 1)
      for (double at = -EDGE; at < EDGE - 2; at += 3)
        for (const double side : {-1.0, 1.0}) dash(at, at + 3, side * (street.carriageway / 2 - 0.35), 0.05);
  }
  for (const double end : {-1.0, 1.0}) {  // crossings for those on foot
    for (double x = -6.6; x <= 6.7; x += 1.1) add(x - 0.27, end * 8.0, x + 0.27, end * 10.6);
    for (double z = -5; z <= 5.1; z += 1.1) add(end * 9.6, z - 0.27, end * 12.2, z + 0.27);
  }
  for (double x = 77.2; x < 104; x += 3.4) {  // bays of the car park
    add(x - 0.06, -44.5, x + 0.06, -38.5);
    add(x - 0.06, -19, x + 0.06, -13);
  }
  Random random(960);
  for (int i = 0; i < 26; ++i) {  // mended spots
    const bool avenue = random.chance(0.5);
    const double x = avenue ? random.real(-5, 2) : random.real(-110, 110),
                 z = avenue ? random.real(-110, 110) : random.real(-4, 2);
    add(x, z, x + random.real(1.2, 4), z + random.real(1.2, 4), 0, random.real(0.4, 0.9));
  }
  return all;
}

Array numbers_of(std::initializer_list<double> all) {
  Array list;
  for (const double number : all) list.push(std::round(number * 100) / 100);
  return list;
}

}  // namespace

void make_plan() {
  Dict layout{{"size", Array{2 * EDGE, 2 * EDGE}},
              {"outskirts_span", SPAN},
              {"objective", Array{SQUARE.x, SQUARE.y, SQUARE_RADIUS}}};
  const auto house = [](std::string_view key, const Vec2& at, double yaw, const Vec3& size) {
    Array row = numbers_of({at.x, at.y, yaw, size.x, size.y, size.z});
    row.insert(0, key);
    return row;
  };
  Array buildings;
  for (const Placed& placed : HOUSES_ON_PLAN) {
    const Vec2 size = placed.ground.size();
    const bool across = int(std::abs(placed.yaw)) == 90;
    buildings.push(house(placed.key, placed.ground.center(), placed.yaw,
                         {across ? size.y : size.x, placed.height, across ? size.x : size.y}));
  }
  layout.set("buildings", buildings);

  Array things, green;
  for (const Thing& thing : props()) {
    Array row = numbers_of({thing.at.x, thing.at.y, thing.yaw, thing.scale});
    row.insert(0, thing.key);
    things.push(row);
  }
  layout.set("props", things);
  for (const Vec2& tree : trees()) green.push(numbers_of({tree.x, tree.y}));
  layout.set("trees", green);
  Dict colliders;
  for (const Prop& prop : PROPS)
    if (prop.solid.x > 0) {
      Array row = numbers_of({prop.solid.x, prop.solid.y, prop.solid.z});
      row.push(prop.material);
      colliders.set(prop.key, row);
    }
  layout.set("colliders", colliders);

  const std::vector<Side> around = outskirts();
  Array blocks;
  for (const Side& side : around) {
    Array front, background;
    for (const Row& row : side.front) front.push(house(row.key, row.at, row.yaw, row.size));
    for (const Row& row : side.background) background.push(house(row.key, row.at, row.yaw, row.size));
    blocks.push(Dict{{"front", front}, {"background", background}, {"details", Array()}});
  }
  layout.set("outskirts", blocks);
  layout.set("markings", markings());

  // Everybody starts round a corner: along these streets one sees from end to end. Each looks towards
  // his own one, and each side has the same lane at its right hand. A yaw of 90 looks west, towards −x.
  Array teams;
  for (const double end : {-1.0, 1.0}) {
    Array team;
    for (const double x : {end * 22, end * 82, end * -82})
      team.push(numbers_of({x, end * 113, x < 0 ? -90.0 : 90.0}));
    teams.push(team);
  }
  layout.set("teams", teams);
  layout.set("ffa", Array{numbers_of({-92, -113, -90}), numbers_of({114, -92, 180}),
                          numbers_of({-114, 92, 0}), numbers_of({92, 113, 90})});
  layout.set("patrol", Array{numbers_of({-66, -70}), numbers_of({66, -70}), numbers_of({66, 70}),
                             numbers_of({-66, 70})});
  layout.set("support", Array{numbers_of({0, -92}), numbers_of({0, 92})});
  const Lanes network = lanes();
  Array nodes, routes;
  for (const Vec2& node : network.nodes) nodes.push(numbers_of({node.x, node.y}));
  for (const auto& [width, ids] : network.routes) {
    Array way;
    for (const int id : ids) way.push(id);
    routes.push(Array{width, way});
  }
  layout.set("nodes", nodes);
  layout.set("routes", routes);
  save_output(FOLDER + "layout.json", ByteView(Json::write(layout, {.sorted = false}).value_or("")));
  save_output(FOLDER + "surface_plan.png", make_surface(AREA, 0.24, {}).png());
  save_output(FOLDER + "outskirts_plan.png",
              make_surface({Vec2(-SPAN / 2), Vec2(SPAN / 2)}, 0.9, around).png());
}

}  // namespace tess::City
