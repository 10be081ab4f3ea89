// Where everything stands. The lists are drawn up by hand, as one plans a level: the main
// street leads to the church tower, bends, and opens into the market; lanes behind the
// houses go around it, and field roads around the town. Houses are placed along roads, so
// that they face them.

#include <cmath>
#include <map>

#include "engine/core/geometry.hpp"
#include "engine/core/json.hpp"
#include "engine/core/noise.hpp"
#include "engine/core/text.hpp"
#include "town/town.hpp"
#include "world/surface_plan.hpp"

namespace tess::Town {

namespace {

// Turns hand-written lists of junctions, roads, houses, props and trees into the town's layout,
// its heights and its ground mask. Roads are the backbone: houses are placed from them, the ground
// is graded along them and the mask is painted along them, so moving one junction moves all of
// these. buildings() resolves the houses, check and props stop the run if something stands where
// it should not, and only then does make_plan save its three outputs. Coordinates are metres from
// the middle of the market, with x growing eastwards and y southwards.
constexpr Rect AREA{{-122.8, -124}, {122.8, 124}};
constexpr int CELLS = 256;
constexpr double PIXEL = 0.24;  // m
constexpr Vec2 MARKET{0, 0};
constexpr double MARKET_RADIUS = 17;

// ---- Roads

struct Junction {
  const char* name;
  Vec2 at;
};
// Roads and houses refer to these by name, so renaming one here means renaming it in ROADS and
// HOUSES too.
const Junction JUNCTIONS[] = {
    {"west_main", {-97, 7}},      {"orchard", {-64, 2}},      {"bend", {-37, 9}},
    {"market_west", {-17, 3}},    {"market", {0, 0}},         {"market_east", {18, -3}},
    {"tanner", {43, -12}},        {"mill", {67, -4}},         {"east_main", {97, -7}},
    {"north_corner", {-20, -36}}, {"north_end", {-14, -62}},  {"north", {-10, -88}},
    {"back_lane", {18, -42}},     {"east_lane", {46, -40}},   {"church_yard", {-41, 45}},
    {"south_lane", {-8, 54}},     {"south_corner", {23, 27}}, {"south_end", {19, 56}},
    {"south", {12, 88}},          {"nw_farm", {-64, -62}},    {"west_north", {-89, -33}},
    {"ne_farm", {62, -72}},       {"east_north", {89, -43}},  {"sw_farm", {-66, 68}},
    {"west_south", {-90, 41}},    {"se_farm", {56, 74}},      {"east_south", {90, 33}},
    {"nw", {-101, -101}},         {"ne", {101, -101}},        {"sw", {-101, 101}},
    {"se", {101, 101}},
};

// Neighbouring names in way are joined by a stretch. A way needs at least two of them, since an
// unpaved road is extended past its ends from the first two and the last two.
struct Road {
  double width;
  bool paved;
  std::vector<const char*> way;
};
// HOUSES name two neighbours in the order in which they stand here; turning a way around breaks
// the houses along it.
const Road ROADS[] = {
    {9, true, {"orchard", "bend", "market_west", "market", "market_east", "tanner", "mill"}},
    {8, false, {"west_main", "orchard"}},
    {8, false, {"mill", "east_main"}},
    {8, true, {"market_west", "north_corner", "north_end"}},
    {8, true, {"market_east", "south_corner", "south_end"}},
    {7, true, {"north_corner", "back_lane", "east_lane", "tanner"}},
    {7, true, {"bend", "church_yard", "south_lane", "south_end"}},
    {7, false, {"north_end", "north"}},
    {7, false, {"south_end", "south"}},
    {7, false, {"west_main", "west_north", "nw_farm", "north", "ne_farm", "east_north", "east_main"}},
    {7, false, {"west_main", "west_south", "sw_farm", "south", "se_farm", "east_south", "east_main"}},
    {7, false, {"nw_farm", "nw", "west_north"}},
    {7, false, {"ne_farm", "ne", "east_north"}},
    {7, false, {"sw_farm", "sw", "west_south"}},
    {7, false, {"se_farm", "se", "east_south"}},
    {7, false, {"east_lane", "ne_farm"}},
    {7, false, {"church_yard", "sw_farm"}},
};

// Whoever starts first looks along the main road.
constexpr Vec2 SPAWNS[2][3] = {{{-107, 7}, {-105, -13}, {-105, 27}}, {{107, -7}, {105, 13}, {105, -27}}};

// give_up does not return, so an unknown name ends the run instead of giving a point.
Vec2 junction(std::string_view name) {
  for (const Junction& known : JUNCTIONS)
    if (known.name == name) return known.at;
  give_up("no junction named " + std::string(name));
}

struct Station {
  std::string name;
  Vec2 at;
};
// Field roads bend softly: between two junctions they have one more point.
std::vector<Station> stations(const Road& road) {
  std::vector<Station> all;
  const int last = int(road.way.size()) - 1;
  // Past either end the road is continued by mirroring the neighbouring junction, so that the
  // first and last pieces also have four points to bend through.
  const auto point = [&](int i) {
    if (i < 0) return 2.0 * junction(road.way[0]) - junction(road.way[1]);
    if (i > last) return 2.0 * junction(road.way[last]) - junction(road.way[last - 1]);
    return junction(road.way[i]);
  };
  for (int i = 0; i <= last; ++i) {
    all.push_back({road.way[i], point(i)});
    if (road.paved || i == last) continue;
    // Weights of -1, 9, 9 and -1 sixteenths give the middle of a smooth curve through four points.
    // On a road of only two junctions the mirrored points cancel out: from (-97, 7) to (-64, 2) it
    // gives (-80.5, 4.5), the plain middle. The joined name lets the layout list this point like a
    // junction.
    all.push_back({std::string(road.way[i]) + "-" + road.way[i + 1],
                   (9.0 * (point(i) + point(i + 1)) - point(i - 1) - point(i + 2)) / 16.0});
  }
  return all;
}

// A straight piece between two neighbouring stations, which is what distances to roads are
// measured against.
struct Stretch {
  Vec2 from, to;
  double width;
  bool paved;
};
// Built anew at each call from ROADS, with the soft bends included, so every user sees the same
// course.
std::vector<Stretch> stretches() {
  std::vector<Stretch> all;
  for (const Road& road : ROADS) {
    const std::vector<Station> way = stations(road);
    for (std::size_t i = 0; i + 1 < way.size(); ++i)
      all.push_back({way[i].at, way[i + 1].at, road.width, road.paved});
  }
  return all;
}

// ---- Buildings

struct Placed {
  std::string key;
  Vec2 at;
  double yaw;  // degrees
  Vec2 footprint{0.0};

  // Undoes the yaw. In this space +y is the front: with a yaw of 90 at the origin, the point (5,
  // 0) becomes (0, 5), five metres in front of the middle.
  Vec2 inside(const Vec2& point) const {  // in its own space
    const double angle = radians(yaw), c = std::cos(angle), s = std::sin(angle);
    const Vec2 away = point - at;
    return {c * away.x - s * away.y, s * away.x + c * away.y};
  }
  // Distance to the turned rectangle, not to its centre. With a footprint of 10 by 8, a point at
  // (8, 0) in its own space is 3 m away.
  double distance_to(const Vec2& point) const {  // 0 inside
    return length(glm::max(glm::abs(inside(point)) - footprint / 2.0, 0.0));
  }
};

// Sizes come from BUILDINGS, so a changed model size shifts its houses and the ground beneath
// them.
Vec2 footprint(std::string_view key) {
  for (const Building& building : BUILDINGS)
    if (building.key == key) return building.footprint;
  give_up("no building named " + std::string(key));
}

// Beside a road: so many metres from `from`, on its left (−1) or right hand (1).
struct Beside {
  const char *key, *from, *to;
  double along, side, setback;
  double turned = 0;  // degrees off the street
};
const Beside HOUSES[] = {
    // The way in from the west, towards the tower
    {"farm_hip", "west_main", "orchard", 22, -1, 6, -6},
    {"shed", "west_main", "orchard", 17, 1, 9, 10},
    {"house", "orchard", "bend", 23, -1, 1.8},
    {"house", "orchard", "bend", 4.5, 1, 2.6, -3},
    {"house", "orchard", "bend", 15.5, 1, 2.0, 3},
    // The market's sides
    {"shop", "market_west", "north_corner", 13, -1, 1.6},
    {"brick_breach", "market_west", "north_corner", 26, -1, 1.6},
    {"long_house", "market_east", "tanner", 8.5, -1, 7},
    {"shop", "market_east", "tanner", 9, 1, 3.4, -3},
    {"house", "market_east", "south_corner", 26.5, -1, 1.8},
    // To the east
    {"burned_shop", "market_east", "tanner", 20.5, 1, 2.5},
    {"cottage", "tanner", "mill", 26.2, 1, 3.4, 5},
    {"long_house", "tanner", "mill", 12, -1, 2.6},
    {"shed", "mill", "east_main", 12, 1, 18, -8},
    {"farm_hip", "mill", "east_main", 14, -1, 6, 5},
    // North
    {"cottage", "north_corner", "north_end", 9, -1, 3},
    {"house", "north_corner", "north_end", 15, 1, 2.4},
    {"cottage", "north_end", "north", 5, -1, 3.4, -8},
    {"house", "north_corner", "back_lane", 31, -1, 2.2},
    {"shed_breach", "back_lane", "east_lane", 15, -1, 4, 3},
    {"cottage", "back_lane", "east_lane", 16, 1, 3, -4},
    {"house", "east_lane", "tanner", 7.5, -1, 2.4},
    // South
    {"long_house", "bend", "church_yard", 22, 1, 2.2},
    {"shed", "church_yard", "south_lane", 10, 1, 5, -5},
    {"house", "church_yard", "south_lane", 26, 1, 2.4},
    {"cottage", "south_lane", "south_end", 12, 1, 3.2},
    {"long_house", "south_corner", "south_end", 15, -1, 2.4},
    {"house", "south_corner", "south_end", 14, 1, 2.2},
    {"cottage", "south_end", "south", 12, -1, 3.6, -7},
    // The outlying farms
    {"farm_hip", "nw_farm", "north", 12, -1, 6, 4},
    {"shed_breach", "west_north", "nw_farm", 24, 1, 5, -5},
    {"shed", "north", "ne_farm", 36, 1, 6, 6},
    {"cottage", "ne_farm", "east_north", 20, 1, 5, -6},
    {"farm_hip", "sw_farm", "south", 12, 1, 6, -4},
    {"shed", "se_farm", "east_south", 16, -1, 5, 7},
};

Placed beside(const Beside& entry) {
  const Vec2 from = junction(entry.from), way = normalized(junction(entry.to) - from);
  // Turns the direction of travel by a quarter. Heading east along (1, 0) gives (0, 1), which is
  // south and thus the right hand for side 1.
  const Vec2 aside = Vec2(-way.y, way.x) * entry.side, size = footprint(entry.key);
  // Stays zero until the pair is found as neighbours on a road, in this order; zero afterwards
  // therefore means there is no such road.
  double half = 0;
  for (const Road& road : ROADS)
    for (std::size_t i = 0; i + 1 < road.way.size(); ++i)
      if (junction(road.way[i]) == from && junction(road.way[i + 1]) == junction(entry.to))
        half = road.width / 2;
  if (half == 0) give_up(Text::format("no road from %s to %s", entry.from, entry.to));
  // On a road 9 m wide, a house 8 m deep with a setback of 2 has its middle 4.5 + 2 + 4 = 10.5 m
  // from the middle of the road.
  const Vec2 at = from + way * entry.along + aside * (half + entry.setback + size.y / 2);
  // A yaw turns the front towards (sin, cos), so this angle makes it look back at the road before
  // turned is added.
  return {entry.key, at, degrees(std::atan2(-aside.x, -aside.y)) + entry.turned, size};
}

// The two landmarks are placed by hand, because they belong to no road; the rest follow the order
// of HOUSES.
std::vector<Placed> buildings() {
  std::vector<Placed> all{{"church", {-12, 28}, 180, footprint("church")},
                          {"town_hall", {1, -25.5}, 0, footprint("town_hall")}};
  for (const Beside& entry : HOUSES) all.push_back(beside(entry));
  return all;
}

// Rows of trees lead into the town; the others stand in gardens.
const Vec2 YARD_TREES[] = {
    // The avenues on both sides
    {-92, 1},
    {-84, -0.5},
    {-91, 14.5},
    {91, -13},
    {83, -11.5},
    {90, 1},
    {82, 2.5},
    // Limes around the market and the churchyard
    {-11.5, 11.5},
    {-5.5, 15},
    {4.5, 15.6},
    {14.6, -11},
    {12, -14.2},
    {-12.6, -14},
    {-20, 17},
    {-29.5, 30},
    {-22, 42},
    {-4, 40},
    {-2, 22},
    {4, 29},
    {3, 42},
    {9, 46},
    // Orchards in rows behind the houses
    {-46, -20},
    {-39, -21},
    {-46, -27},
    {-39, -28},
    {-53, -24},
    {-33, -41},
    {-36, -46},
    {54, 20},
    {47, 21},
    {55, 27},
    {48, 28},
    {41, 27},
    {46, 38},
    {54, 40},
    {-56, 40},
    {-57, 47},
    {-50, 41},
    {-64, 52},
    {14, -61},
    {17, -56},
    {11, -63},
    {3, -62},
    {38.5, -25},
    {24, -33},
    {62.5, -28},
    {60, -38},
    {54, -46},
    {70, -42},
    {-31, 69},
    {-14, 68},
    {4, 73},
    {-4, 72},
    {-41, 69},
    {-30, -70},
    {-80, 74},
    {47, 66},
    {70, -56},
    {-76, -40},
    {-54, -52},
    {-44, -56},
};

// Nothing may stand on a road, in another house, or where teams start.
void check(const std::vector<Placed>& all) {
  std::string faults;
  for (const Vec2& tree : YARD_TREES) {
    // Measured from the walls, so a trunk has to keep 1.3 m away from every house.
    const auto near = [&tree](const Placed& house) { return house.distance_to(tree) < 1.3; };
    if (const auto house = std::ranges::find_if(all, near); house != all.end())
      faults += Text::format("a tree at %.0f, %.0f grows in %s at %.0f, %.0f\n", tree.x, tree.y, house->key,
                             house->at.x, house->at.y);
    for (const Stretch& road : stretches())
      if (distance(tree, nearest_on_segment(tree, road.from, road.to)) < road.width / 2 + 0.4)
        faults += Text::format("a tree at %.0f, %.0f grows on a road\n", tree.x, tree.y);
  }
  for (const Placed& house : all) {
    // Walks each stretch in steps of a fiftieth and asks for 0.3 m between the road's edge and the
    // house. The break leaves one fault for each stretch.
    for (const Stretch& road : stretches())
      for (double t = 0; t <= 1; t += 0.02)
        if (const double room = house.distance_to(lerp(road.from, road.to, t)) - road.width / 2; room < 0.3) {
          faults += Text::format("%s at %.0f, %.0f stands on a road\n", house.key, house.at.x, house.at.y);
          break;
        }
    for (const Placed& other : all) {
      if (&other == &house) continue;
      bool near = false;
      // Takes points along the four edges and the two middle lines of the house, nine on each, and
      // looks for one closer than 0.8 m to the other house.
      for (double x = -0.5; x <= 0.5; x += 0.125)
        for (const double y : {-0.5, 0.0, 0.5})
          for (const Vec2& share : {Vec2(x, y), Vec2(y, x)}) {
            const Vec2 own = share * house.footprint;
            const double angle = radians(house.yaw), c = std::cos(angle), s = std::sin(angle);
            // The reverse of Placed::inside, from the house's own space back to the town's. If the
            // sense of yaw changes, both have to change.
            near |= other.distance_to(house.at + Vec2(c * own.x + s * own.y, -s * own.x + c * own.y)) < 0.8;
          }
      // Both stand in the same vector, so comparing addresses names each pair only once.
      if (near && &house < &other)
        faults += Text::format("%s at %.0f, %.0f touches %s at %.0f, %.0f\n", house.key, house.at.x,
                               house.at.y, other.key, other.at.x, other.at.y);
    }
    // Lets a front reach 1 m into the circle. A house 10 m deep needs its middle at least 17 + 5 -
    // 1 = 21 m away.
    if (length(house.at - MARKET) < MARKET_RADIUS + house.footprint.y / 2 - 1)
      faults += house.key + " stands on the market\n";
  }
  if (!faults.empty()) give_up(faults);
}

// ---- Props

struct Thing {
  const char* key;
  Vec2 at;
  double yaw;
};
const Thing THINGS[] = {
    {"fountain", {0, 1}, 0},
    {"stall", {-8.5, -8.5}, 30},
    {"stall", {-5, -11}, 12},
    {"stall", {8.6, 8.2}, -140},
    {"cart", {10.5, -8}, 70},
    {"crate", {-10.5, -6}, 20},
    {"barrels", {7, 10.6}, 0},
    {"lamp", {-12.5, -11}, 45},
    {"lamp", {12.8, -10.5}, -45},
    {"lamp", {12.5, 11.5}, -135},
    {"lamp", {-3.5, 16.5}, 180},
    {"well", {12.5, -30.5}, 0},
    {"truck_wreck", {36, -17}, 70},
    {"truck_wreck", {-30, -0.6}, -72},
    {"sandbags", {-24.5, 11.4}, 10},
    {"sandbags", {24.5, -10.6}, -70},
    {"sandbags", {-13.5, -16.5}, 10},
    {"sandbags", {16.2, 15}, 190},
    {"graves", {-24, 24}, 90},
    {"graves", {-24, 33}, 90},
    {"sign", {-66.5, -4.2}, 80},
    {"sign", {70, 2.8}, -95},
    {"hay", {-76, -22}, 0},
    {"hay", {-71, -27}, 0},
    {"hay", {66, 37}, 0},
    {"hay", {61, 41}, 0},
    {"hay", {70, 42}, 0},
    {"debris", {33, 3.5}, 0},
    {"debris", {-26.6, -17}, 40},
    {"debris", {33, -50}, 0},
    // Two houses are gone: there one turns off the main street into the gardens
    {"debris", {-54, -7}, 75},
    {"cart", {-50, -12}, 110},
    {"debris", {52, 5}, -20},
    {"barrels", {58, 6.5}, 0},
    {"crate", {-70, 10.5}, 0},
    {"barrels", {69, -14}, 0},
    {"cart", {-33, 52}, 20},
    {"rock", {-112, -60}, 20},
    {"rock", {-46, -96}, 80},
    {"rock", {38, -98}, 10},
    {"rock", {111, -66}, 50},
    {"rock", {109, 62}, 0},
    {"rock", {36, 104}, 30},
    {"rock", {-42, 101}, 70},
    {"rock", {-112, 66}, 0},
    {"rock", {-28, -106}, 0},
};

// Rows of one thing between two points.
struct Line {
  const char* key;
  Vec2 from, to;
  double step;
  double gap = 0;  // every so many are missing
};
const Line LINES[] = {
    // Dry stone walls around the churchyard, gardens and farms: the cover between the streets
    {"stone_wall", {-21, 19.5}, {-29, 20.5}, 6.1},
    {"stone_wall", {-30, 22}, {-32, 40}, 6.1, 3},
    {"stone_wall", {-29, 42.5}, {-16, 46}, 6.1},
    {"stone_wall", {-67, -16}, {-67, -29}, 6.1},
    {"stone_wall", {-83, -23}, {-71, -29}, 6.1, 3},
    {"stone_wall", {68, 15}, {67, 27}, 6.1},
    {"stone_wall", {65, 30}, {52, 33}, 6.1, 3},
    {"stone_wall", {-62, 34}, {-74, 46}, 6.1, 2},
    {"stone_wall", {-44, -48}, {-38, -62}, 6.1, 2},
    {"stone_wall", {40, 46}, {34, 62}, 6.1, 2},
    {"stone_wall", {65, -30}, {77, -37}, 6.1, 2},
    {"stone_wall", {-38, -99}, {-20, -102}, 6.1, 2},
    {"stone_wall", {22, 101}, {40, 104}, 6.1, 2},
    {"stone_wall", {-118, -34}, {-112, -48}, 6.1, 2},
    {"stone_wall", {118, 34}, {112, 48}, 6.1, 2},
    {"fence", {-62, -16}, {-54, -15}, 3.05, 5},
    {"fence", {-62, 22}, {-60, 32}, 3.05, 4},
    {"fence", {67, 12}, {59, 13}, 3.05, 5},
    {"fence", {-26, 68}, {-27, 76}, 3.05},
    {"fence", {48, -58}, {38, -66}, 3.05, 4},
    {"pole", {-90, 1}, {-68, -3.2}, 22},
    {"pole", {70, -10.3}, {90.3, -12.8}, 20},
    {"pole", {-7, -64}, {-3.5, -80}, 16},
};

// Puts single things and rows into one list and then tests them against roads and houses. It needs
// the finished houses, and it returns only if nothing is in the way.
std::vector<Placed> props(const std::vector<Placed>& houses) {
  std::vector<Placed> all;
  for (const Thing& thing : THINGS) all.push_back({thing.key, thing.at, thing.yaw});
  for (const Line& line : LINES) {
    const Vec2 way = normalized(line.to - line.from);
    // Lays a piece's own x axis along the row. The minus belongs to the same sense of yaw as in
    // Placed::inside.
    const double yaw = degrees(std::atan2(-way.y, way.x));
    int number = 0;
    // The extra 0.1 m keeps a last piece that would miss the end by a hair. The fence from (48,
    // -58) to (38, -66) is 12.8 m long and has places at 0, 3.05, 6.1, 9.15 and 12.2; with a gap
    // of 4 the fourth stays empty, which leaves four pieces.
    for (double along = 0; along <= length(line.to - line.from) + 0.1; along += line.step)
      if (++number; line.gap == 0 || number % int(line.gap) != 0)
        all.push_back({line.key, line.from + way * along, yaw});
  }
  // Long ones bring their own length; nothing solid may narrow a road.
  std::string faults;
  for (const Placed& prop : all) {
    // How far the thing extends to either side of its middle, along its own x axis.
    const double reach = prop.key == "stone_wall" ? 3 : prop.key == "truck_wreck" ? 1.2 : 0.3;
    const double angle = radians(prop.yaw);
    const Vec2 along(std::cos(angle), -std::sin(angle));
    // These may stand on a road, and they skip the test against houses as well.
    if (prop.key == "fountain" || prop.key == "stall" || prop.key == "cart" || prop.key == "debris") continue;
    for (const double end : {-reach, 0.0, reach}) {
      const Vec2 point = prop.at + along * end;
      for (const Stretch& road : stretches()) {
        // Roads cross the market, so inside its circle the road test would refuse nearly
        // everything. The house test below still applies there.
        const bool in_market = length(point - MARKET) < MARKET_RADIUS;
        if (!in_market && length(point - nearest_on_segment(point, road.from, road.to)) < road.width / 2)
          faults += Text::format("%s at %.0f, %.0f stands on a road\n", prop.key, prop.at.x, prop.at.y);
      }
      for (const Placed& house : houses)
        if (house.distance_to(point) < 0.3)
          faults +=
              Text::format("%s at %.0f, %.0f stands in %s\n", prop.key, prop.at.x, prop.at.y, house.key);
    }
  }
  if (!faults.empty()) give_up(faults);
  return all;
}

// ---- Trees

struct Grove {
  Vec2 at, reach;
  int count;
};
// These go into the layout just as they stand here; check looks at the single yard trees only.
const Grove GROVES[] = {
    {{-58, -104}, {22, 12}, 26}, {{44, -108}, {26, 10}, 26}, {{-112, -82}, {8, 14}, 10},
    {{113, 84}, {7, 16}, 12},    {{-60, 106}, {26, 11}, 28}, {{58, 108}, {24, 10}, 24},
    {{113, -54}, {7, 12}, 9},    {{-113, 54}, {7, 12}, 9},   {{-49, -31}, {9, 8}, 9},
    {{72, 42}, {9, 12}, 10},     {{6, 110}, {16, 9}, 12},    {{-6, -110}, {12, 8}, 8},
    {{-46, -84}, {9, 6}, 6},     {{34, 96}, {8, 5}, 5},
};

// ---- The lie of the land

double brook(double x) {
  return 106 + 5 * std::sin(x * 0.045);
}

// Works out the height of any point in three layers: nature is the untouched ground, hills levels
// the two ends where teams start, and graded fits roads, market and starting places into that.
struct Land {
  std::vector<Stretch> roads = stretches();
  std::vector<Placed> houses;
  Noise broad{6101, {.frequency = 1 / 85.0}}, small{6102, {.frequency = 1 / 27.0, .octaves = 2}};

  double nature(const Vec2& p) const {
    // even(...) gives the rolling ground, two broad hills rise in the north, and the brook cuts a
    // valley 2 m deep. Each hill falls to about 37 % of its height at the distance it is divided
    // by.
    double height = 2.2 * even(broad, p) + 0.55 * even(small, p);
    height += 2.4 * std::exp(-length_squared((p - Vec2(64, -98)) / Vec2(46, 34)));
    height += 2.2 * std::exp(-length_squared((p - Vec2(-92, -84)) / Vec2(36, 36)));
    height -= 2.0 * std::exp(-std::pow((p.y - brook(p.x)) / 9, 2));
    return height;
  }
  // Where the teams start it is level.
  double hills(const Vec2& p) const {
    double height = nature(p);
    for (const double side : {-1.0, 1.0}) {
      // Distance from a box of 36 by 60 m around each end, zero inside. There the height is that
      // of one point, the main road's outer junction; it blends back over 26 m, half of it 13 m
      // out.
      const Vec2 away = glm::max(glm::abs(p - Vec2(103, -6) * side) - Vec2(18, 30), 0.0);
      height = lerp(height, nature(Vec2(97, -7) * side), smoothstep(26, 0, length(away)));
    }
    return height;
  }
  // Roads run evenly from junction to junction, with ditches smoothed away beside them.
  double graded(const Vec2& p) const {
    // A weighted mean of all wishes for the height here. The small starting weight for hills also
    // keeps the division below from meeting zero.
    double sum = 0, weights = 0.1;
    sum += weights * hills(p);
    const auto add = [&](double height, double away, double soft) {
      // On a surface the weight is 60, so it overrules everything around it. Beside it the weight
      // starts at 8 and fades: 9 m from a road with soft = 18 it is 0.5 squared times 8, which is
      // 2.
      const double weight = std::pow(smoothstep(soft, 0, away), 2) * (away <= 0 ? 60 : 8);
      sum += weight * height;
      weights += weight;
    };
    double nearest = INF;
    for (const Stretch& road : roads) {
      const Vec2 on = nearest_on_segment(p, road.from, road.to);
      // How far along the stretch the nearest point lies, from 0 to 1. Two neighbouring stations
      // must not share a place, or this divides by zero.
      const double share = length(on - road.from) / length(road.to - road.from);
      // The level part is 0.8 m wider than the road on each side.
      const double away = length(p - on) - road.width / 2 - 0.8;
      nearest = std::min(nearest, away);
      add(lerp(hills(road.from), hills(road.to), share), away, 18);
    }
    const double market = length(p - MARKET) - MARKET_RADIUS - 1;
    add(hills(MARKET), market, 10);
    nearest = std::min(nearest, market);
    for (int team = 0; team < 2; ++team) {
      for (const Vec2& start : SPAWNS[team]) {  // level 8 m behind and 16 m ahead
        // The box is 28 by 10 m, and its middle lies 4 m ahead of the start, towards the town.
        const Vec2 middle = start + Vec2(team == 0 ? 4 : -4, 0);
        const double away = length(glm::max(glm::abs(p - middle) - Vec2(14, 5), 0.0));
        add(hills(team == 0 ? junction("west_main") : junction("east_main")), away, 10);
        nearest = std::min(nearest, away);
      }
    }
    // From 18 m beyond the nearest level surface only the hills count. Closer in, the mean takes
    // over gradually, so no step shows where its weights run out.
    return lerp(sum / weights, hills(p), smoothstep(0, 18, nearest));
  }
};

// Returns 257 by 257 heights, row by row from the low corner of AREA: one more than CELLS each
// way, because they belong to the corners of the cells.
std::vector<float> make_heights(const std::vector<Placed>& houses) {
  const Land land{.houses = houses};
  const Vec2 step = AREA.size() / double(CELLS);
  std::vector<double> heights;
  for (int row = 0; row <= CELLS; ++row)
    for (int column = 0; column <= CELLS; ++column)
      heights.push_back(land.graded(AREA.low + Vec2(column, row) * step));

  // Houses stand level, at the height of the ground around them.
  std::vector<float> result(heights.begin(), heights.end());
  // The mean is taken from heights and written to result, so one house's levelling does not
  // disturb the mean of the next. Where two houses reach the same corner, the later one has the
  // last word.
  for (const Placed& house : houses) {
    double sum = 0;
    int count = 0;
    const auto visit = [&](auto&& what) {
      // Half the diagonal plus 8 m takes in everything the fade of 7 m can touch, whichever way
      // the house is turned.
      const double reach = length(house.footprint) / 2 + 8;
      for (int row = 0; row <= CELLS; ++row)
        for (int column = 0; column <= CELLS; ++column) {
          const Vec2 point = AREA.low + Vec2(column, row) * step;
          if (length(point - house.at) < reach)
            what(std::size_t(row * (CELLS + 1) + column), house.distance_to(point));
        }
    };
    visit([&](std::size_t i, double away) {
      // Corners are less than 1 m apart, so a house within the area always finds some of them
      // under or beside it, and count is not zero for the division below.
      if (away < 1) sum += heights[i], ++count;
    });
    visit([&](std::size_t i, double away) {
      // Fully level up to 0.8 m from the walls, back to the graded ground at 7 m.
      result[i] = float(lerp(result[i], sum / count, smoothstep(7, 0.8, away)));
    });
  }
  return result;
}

// ---- What covers the ground

// Fields: crops where nothing else is.
struct Field {
  Rect area;
  double turned;  // degrees
  double tilled;  // 0.3 stubble … 1 ploughed
};
const Field FIELDS[] = {
    {{{-60, -98}, {-22, -74}}, 6, 0.45}, {{{8, -120}, {92, -84}}, -3, 0.8},
    {{{-118, -58}, {-96, -28}}, 0, 0.4}, {{{22, 66}, {48, 100}}, 4, 0.7},
    {{{-58, 76}, {-4, 98}}, 5, 0.45},    {{{96, 30}, {119, 60}}, 0, 0.8},
    {{{66, -66}, {92, -50}}, -24, 0.4},
};

// Paints four channels: r for bare earth, g for paving, b for tilled or wet ground and a for
// light. The order matters: yards and roads take crops away, so fields come first, and the shade
// and cleared strip along the walls come last, because roads and market would raise g there again.
Image make_mask(const std::vector<Placed>& houses) {
  SurfacePlan plan(AREA, PIXEL);
  const Noise noise(6110, {.octaves = 2}), patches(6111, {.frequency = 1 / 9.0, .octaves = 3});
  for (const Field& field : FIELDS) {
    const Vec2 middle = field.area.center(), half = field.area.size() / 2.0;
    const double angle = radians(field.turned), c = std::cos(angle), s = std::sin(angle);
    // The area is grown because the turned field and its ragged edge reach beyond the straight
    // rectangle.
    plan.paint(field.area.grown(20), [&](const Vec2& point, Color& ground) {
      // Turns the point into the field's own space, just as Placed::inside does for a house.
      const Vec2 away = point - middle, own(c * away.x - s * away.y, s * away.x + c * away.y);
      const Vec2 to_edge = half - glm::abs(own);
      const double ragged = 1.2 * noise.at(point.x * 0.2, point.y * 0.2);
      // Fades over the 1.6 m inside the edge, and the noise moves that edge in and out. The larger
      // value wins, so overlapping fields do not add up.
      ground.b =
          std::max(ground.b, field.tilled * smoothstep(0, 1.6, std::min(to_edge.x, to_edge.y) + ragged));
    });
  }
  plan.paint(AREA, [&](const Vec2& point, Color& ground) {  // wet ground along the brook
    const double away = std::abs(point.y - brook(point.x));
    // Full strength within 5 m of the brook's middle, nothing from 11 m.
    ground.b = std::max(ground.b, 0.12 * smoothstep(11, 5, away));
    // Bare spots where people walk between the houses.
    if (std::abs(point.x) < 80 && std::abs(point.y) < 76) {
      const double trodden = smoothstep(0.34, 0.7, patches.at(point.x, point.y));
      ground.r = std::max(ground.r, 0.3 * trodden);
    }
  });
  for (const Placed& house : houses) {  // yards, worn most in front of the door
    plan.paint(Rect{house.at, house.at}.grown(18), [&](const Vec2& point, Color& ground) {
      const Vec2 own = house.inside(point);
      // Distance from a spot 2.5 m in front of the front wall, counted in units of an ellipse that
      // is 0.6 of the width to each side and 5.5 m forwards and back.
      const double front =
          length((own - Vec2(0, house.footprint.y / 2 + 2.5)) / Vec2(house.footprint.x * 0.6, 5.5));
      const double around = house.distance_to(point);
      const double ragged = 0.22 * noise.at(point.x * 0.3, point.y * 0.3);
      const double worn = std::max(0.62 * smoothstep(1.1, 0.4, front + ragged),
                                   0.45 * smoothstep(1.9, 0.4, around + 2 * ragged));
      ground.r = std::max(ground.r, worn);
      // Clears crops within 2 m of the walls and lets them return fully at 6 m.
      ground.b = std::min(ground.b, smoothstep(2, 6, around));
    });
  }
  for (const Stretch& road : stretches()) {
    const Vec2 way = normalized(road.to - road.from);
    plan.paint(Rect{glm::min(road.from, road.to), glm::max(road.from, road.to)}.grown(road.width),
               [&](const Vec2& point, Color& ground) {
                 const Vec2 on = nearest_on_segment(point, road.from, road.to);
                 // way has length 1, so this is the distance from the middle line in metres, with
                 // a sign for the side. The ruts need that sign so that wander shifts both the
                 // same way.
                 const double aside = cross(way, point - road.from), away = length(point - on);
                 const double ragged = (road.paved ? 0.35 : 0.9) * noise.at(point.x * 0.3, point.y * 0.3);
                 const double edge = smoothstep(-0.6, 0.6, road.width / 2 - 0.5 - away + ragged);
                 // Crops vanish on the road and return over 1.8 m beside it.
                 ground.b *= 1 - smoothstep(-1.8, 0, road.width / 2 - away);
                 if (road.paved) {
                   ground.g = std::max(ground.g, edge);
                   // Earth also shows along a paved road, up to half strength, and reaches a
                   // little past its edge.
                   ground.r = std::max(ground.r, 0.5 * smoothstep(-1.6, 0.2, road.width / 2 - away + ragged));
                   return;
                 }
                 // Ruts 1.25 m from the middle, and a strip of grass between them.
                 const double wander = 0.35 * noise.at(0.05 * on.x + 9, 0.05 * on.y),
                              from_track = std::abs(aside + wander);
                 const double worn = 0.6 + 0.5 * noise.at(point.x * 0.04 + 50, point.y * 0.04);
                 const double rut = worn * smoothstep(0.6, 0.15, std::abs(from_track - 1.25));
                 const double between = 0.4 * smoothstep(0.75, 0.2, from_track);
                 const double uneven = 0.1 * noise.at(point.x * 0.12, point.y * 0.12);
                 // With the noise at zero, a rut has 0.7 + 0.32 * 0.6 = 0.89 and the strip in the
                 // middle 0.7 - 0.4 = 0.3.
                 ground.r = std::max(ground.r, edge * clamp(0.7 + uneven + 0.32 * rut - between, 0, 1));
               });
  }
  plan.paint(Rect{MARKET, MARKET}.grown(MARKET_RADIUS + 4), [&](const Vec2& point, Color& ground) {
    const double ragged = 0.8 * noise.at(point.x * 0.3, point.y * 0.3);
    // Paves the circle with an uneven rim that fades over 1.2 m. It only raises g, so the roads
    // running in join without a seam.
    ground.g = std::max(ground.g, smoothstep(0.6, -0.6, length(point - MARKET) - MARKET_RADIUS + ragged));
  });
  for (const Placed& house : houses) {  // walls take the light from the ground at their feet
    plan.paint(Rect{house.at, house.at}.grown(16), [&](const Vec2& point, Color& ground) {
      const double away = house.distance_to(point);
      // Light falls to 0.45 at the wall, is about 0.81 at 1.2 m and full from 2.4 m. Taking the
      // smaller value keeps two close houses from darkening the ground twice.
      ground.a = std::min(ground.a, 1 - 0.55 * std::pow(smoothstep(2.4, 0, away), 1.5));
      if (away < 1.0) ground.g = std::min(ground.g, 0.3);
    });
  }
  return plan.image();
}

// Rounds to centimetres, which keeps the layout short and readable.
Array list(const Vec2& point) {
  const auto round = [](double x) { return std::round(x * 100) / 100; };
  return {round(point.x), round(point.y)};
}

}  // namespace

// Both checks, the one here and the one within props, come before the first save_output, so a
// faulty plan stops before any of the outputs is replaced.
void make_plan() {
  const std::vector<Placed> houses = buildings();
  check(houses);

  Dict layout{{"bounds", Array{AREA.low.x, AREA.low.y, AREA.high.x, AREA.high.y}},
              {"terrain_cells", CELLS},
              {"square", Array{MARKET.x, MARKET.y, MARKET_RADIUS}}};
  Array spawns, roads, groves, trees;
  for (const auto& team : SPAWNS) spawns.push(Array{list(team[0]), list(team[1]), list(team[2])});
  Dict junctions;
  for (const Junction& known : JUNCTIONS) junctions.set(known.name, list(known.at));
  for (const Road& road : ROADS) {
    Array way;
    for (const Station& station : stations(road)) {
      // Sets the junctions once more with the same values and adds the points between them on
      // field roads, so that each name in a way can be looked up.
      junctions.set(station.name, list(station.at));
      way.push(station.name);
    }
    roads.push(Array{road.width, road.paved ? "road" : "dirt", way});
  }
  // Key, x, y and yaw in tenths of a degree, shared by buildings and props. Buildings append their
  // footprint behind these, so the first four places mean the same in both lists.
  const auto entry = [](const Placed& placed) {
    const Array at = list(placed.at);
    return Array{placed.key, at[0], at[1], std::round(placed.yaw * 10) / 10};
  };
  Array buildings_list, props_list;
  for (const Placed& house : houses) {
    Array record = entry(house);
    record.push(house.footprint.x);
    record.push(house.footprint.y);
    buildings_list.push(record);
  }
  for (const Placed& prop : props(houses)) props_list.push(entry(prop));
  for (const Grove& grove : GROVES)
    groves.push(Array{grove.at.x, grove.at.y, grove.reach.x, grove.reach.y, grove.count});
  for (const Vec2& tree : YARD_TREES) trees.push(list(tree));
  layout.set("spawns", spawns);
  layout.set("junctions", junctions);
  layout.set("roads", roads);
  layout.set("buildings", buildings_list);
  layout.set("props", props_list);
  layout.set("groves", groves);
  layout.set("yard_trees", trees);

  // Left unsorted, the entries keep the order in which they were set above.
  save_output(FOLDER + "layout.json", ByteView(Json::write(layout, {.sorted = false}).value_or("")));
  const std::vector<float> heights = make_heights(houses);
  // The floats are written as they lie in memory, without a header: 257 * 257 * 4 = 264196 bytes.
  // A reader has to take the size from terrain_cells and the extent from bounds.
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(heights.data());
  save_output(FOLDER + "heightfield.bin", std::span(bytes, heights.size() * sizeof(float)));
  save_output(FOLDER + "surface_mask.png", make_mask(houses).png());
}

}  // namespace tess::Town
