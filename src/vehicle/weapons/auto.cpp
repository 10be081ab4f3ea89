/*
 * Derives an autocannon's shape, feed and performance from its design record. The receiver, scaled
 * from `size`, is the common measure: barrel spacing, feed pose, feed box and the room for rounds
 * all follow from it. The chosen feed adds its rows, box shares and timing, and the loaded
 * capacity is held to that room. `profile` comes last in this chain, since the height of the
 * loaded feed goes into the mass.
 */
#include "vehicle/weapons/auto.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/row_table.hpp"
#include "vehicle/design/checks.hpp"

namespace tess::Auto {

namespace {

constexpr int MOST_ROUNDS = 48;

// How each of FEEDS holds its rounds and what that does to the gun. Shares are of the receiver.
struct Feed {
  int rows;
  double run;            // length taken up by rounds
  double width, length;  // of the box
  double change;         // s
  double interval;       // factor
};
constexpr PerRow<FEEDS, Feed> FEED_DATA({
    {2, 0.85, 0.82, 0.76, 2.7, 1.0},
    {3, 1.3, 1.04, 0.93, 4.4, 0.91},
    {1, 0.72, 0.6, 0.66, 1.8, 1.13},
});
constexpr PerRow<PATTERNS, double> SHAPE_WEIGHT({1.0, 0.92, 0.86, 1.13});

const Feed& feed(const Dict& gun) {
  return FEED_DATA[gun.dict("auto")["feed"].whole(0, 0, FEED_DATA.size() - 1)];
}

// Half the distance between twin barrels: 0.75 · 0.165 + 0.035 ≈ 0.159 m at size 30. The plain 0
// otherwise is what `lane_positions` takes as the mark of a single barrel.
double lane_offset(const Dict& gun) {
  return gun.dict("auto").flag("twin") ? 0.75 * receiver(gun).x + 0.035 : 0;
}

double round_spacing(const Dict& gun) {
  return gun.real("size") * 0.001 + 0.009;
}

// Towards the feed box, seen from behind, by pattern. `side`: −1 left, 1 right.
Vec3 feed_direction(const Dict& gun, double side) {
  // The second pattern feeds from straight above, whichever the side; the others mirror with it.
  const std::array<Vec3, PATTERNS.size()> directions{
      {{side, 0.15, 0}, {0, 1, 0}, {side, 0.52, 0}, {side, 1, 0}}};
  return normalized(directions[gun["profile"].whole(0, 0, PATTERNS.size() - 1)]);
}

}  // namespace

Dict defaults() {
  return {{"twin", false}, {"feed", 0.0}, {"capacity", 12.0}, {"mode", 0.0}, {"open", false}};
}

bool valid(const Dict& gun) {
  constexpr Rule RULES[] = {{"twin", Rule::FLAG},
                            {"open", Rule::FLAG},
                            {"feed", Rule::WHOLE, 0, 2},
                            {"mode", Rule::WHOLE, 0, 3},
                            {"capacity", Rule::WHOLE, 1, MOST_ROUNDS}};
  // The type check has to come first, as the rules are then applied to the sub-record.
  return gun["auto"].is_dict() && fits(gun.dict("auto"), RULES) && whole_within(gun["profile"], 0, 3);
}

Vec3 receiver(const Dict& gun) {
  return Vec3(0.165, 0.175, 0.36) * std::pow(gun.real("size") / 30, 0.75);
}

std::vector<double> lane_positions(const Dict& gun) {
  const double offset = lane_offset(gun);
  if (offset == 0) return {0};
  return {-offset, offset};
}

Transform feed_pose(const Dict& gun, int lane) {
  const double side = lane == 0 ? -1 : 1;
  const Vec3 body = receiver(gun);
  const Vec3 towards = feed_direction(gun, side);
  const Vec3 barrel(side * lane_offset(gun), 0, 0.54 * body.z);
  // The turn about the long axis brings the feed's up direction onto `towards`; a feed straight
  // above gets angle 0. With a single barrel the offset is 0, yet lane 0 still counts as the left
  // side.
  return {rotation(BACK, -std::atan2(towards.x, towards.y)), barrel + towards * (0.75 * body.y)};
}

int room(const Dict& gun) {
  // Cutting to whole rounds before multiplying keeps the rows equally full: at size 30, feed 0
  // gives 0.306 / 0.039 → 7 deep, times 2 rows = 14.
  const int held = int(receiver(gun).z * feed(gun).run / round_spacing(gun)) * feed(gun).rows;
  return std::min(held, MOST_ROUNDS);
}

int capacity(const Dict& gun) {
  // A record can ask for more than its feed holds: 12 rounds in feed 2 at size 30 come out as 6.
  return std::clamp(int(gun.dict("auto")["capacity"].whole(0, 0, MOST_ROUNDS)), 0, room(gun));
}

Vec3 feed_size(const Dict& gun, int rounds, double cartridge_length) {
  const Feed& kind = feed(gun);
  const Vec3 body = receiver(gun);
  // Rounds up, so a partly filled row still takes its full depth: 7 rounds in 2 rows are 4 deep.
  const int deep = (rounds + kind.rows - 1) / kind.rows;
  return {body.x * kind.width, std::max(0.043, deep * round_spacing(gun)),
          std::max(cartridge_length + 0.02, body.z * kind.length)};
}

GunProfile profile(const Dict& gun, double length) {
  const Feed& kind = feed(gun);
  const bool twin = gun.dict("auto").flag("twin");
  const double size = gun.real("size"), r = size / 30;
  // A longer or thicker barrel raises `steel`, which adds mass and slows the fire but lowers the
  // heat per shot. For 2 m, wall 26 and shape 0 it is 2 · (0.68 + 0.8125) = 2.985.
  const double steel = length * (0.68 + gun.real("wall", 26) / 32) *
                       SHAPE_WEIGHT[gun["shape"].whole(0, 0, SHAPE_WEIGHT.size() - 1)];
  const double lane_mass = 25 * r + 13 * r * steel + 10 * feed_size(gun, capacity(gun)).y;

  GunProfile profile{.kind = WeaponKind::AUTOCANNON};
  profile.mass = twin ? 2 * lane_mass + 9 : lane_mass + 3.4;
  profile.caliber = size;
  // Length stops paying at 2.875 m, where the speed reaches 130.
  profile.speed = clamp(84 + 16 * length, 80, 130);
  profile.pierce = 35 * std::pow(r, 0.82) * (1 + 0.08 * length);
  profile.impulse = 37 * std::pow(r, 1.65) * (1 + 0.13 * length);
  profile.stroke = 0.035 + 0.02 * r;
  profile.reload = kind.change;
  profile.depression = gun.real("depression");
  profile.elevation = gun.real("elevation");
  profile.interval = (0.09 + 0.046 * r + 0.022 * steel) * kind.interval;
  profile.cooling = 0.175 + 0.025 * length;
  profile.heat_per_shot = 0.064 + 0.02 * r - 0.009 * steel;
  return profile;
}

}  // namespace tess::Auto
