/*
 * Turns the stored records of a wheeled chassis into positions, masses, loads and steering
 * figures, and builds and checks such records. Each axle record holds base values and its two
 * wheel records hold offsets or factors on them, so a wheel's real geometry comes from both
 * together. The chain runs from anchor through rest and travel to the resting center, the swept
 * space and the footprint. For steering, turning first finds the reference line and the tightest
 * curvature of the whole chassis, and steer_angle then needs both for each wheel. No state is kept
 * between calls; the tables are constant.
 */
#include "vehicle/running/road_layout.hpp"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/core/text.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"

namespace tess::RoadLayout {

// ---- Catalogue

// Ground kinds: grass, soil, wet mud, sand, gravel, asphalt, cobbles, concrete, puddle.
constexpr std::array<Tire, 3> TIRES = std::to_array<Tire>({
    {"公路军用胎",
     "公路胎",
     "road",
     0.89,
     {0.72, 0.69, 0.39, 0.55, 0.74, 1.02, 0.89, 1.0, 0.59},
     {0.032, 0.045, 0.12, 0.09, 0.042, 0.011, 0.019, 0.014, 0.028}},
    {"全地形军用胎",
     "全地形胎",
     "terrain",
     1.0,
     {0.88, 0.91, 0.61, 0.72, 0.89, 0.94, 0.92, 0.95, 0.58},
     {0.025, 0.032, 0.079, 0.063, 0.032, 0.018, 0.025, 0.019, 0.032}},
    {"重型越野胎",
     "越野胎",
     "mud",
     1.16,
     {0.95, 0.99, 0.77, 0.77, 0.98, 0.8, 0.86, 0.83, 0.49},
     {0.031, 0.042, 0.058, 0.053, 0.038, 0.031, 0.039, 0.032, 0.048}},
});
// An array with too few initializers is filled up with zeros without an error. A zero last grip or
// drag makes the product 0, so a row that is one figure short stops the build.
static_assert(std::ranges::all_of(TIRES,
                                  [](const Tire& tire) { return tire.grip.back() * tire.drag.back() > 0; }),
              "a tyre without figures for the last kind of ground");

// The position in this table is what an axle stores as "susp", and SuspensionType names the same
// positions. Reordering the rows would change the suspension of existing designs.
const std::array<Suspension, 3> SUSPENSIONS = std::to_array<Suspension>({
    {"整体桥式", "beam", 92, 0.36, 0.23, 1.16, 0.63},
    {"双横臂独立", "wishbone", 72, 0.36, 0.3, 0.93, 0.72},
    {"液气式独立", "hydraulic", 105, 0.39, 0.38, 0.79, 0.83},
});

const std::array<Limit, 8> AXLE_LIMITS = std::to_array<Limit>({{"z", -6, 6},
                                                               {"y", -2, 1},
                                                               {"gauge", 0.9, 5.8},
                                                               {"angle", 8, 42},
                                                               {"rest", 0.2, 0.66},
                                                               {"travel", 0.12, 0.48},
                                                               {"spring", 0.55, 1.7},
                                                               {"damping", 0.55, 1.65}});

// The x, y, z and rest ranges are offsets added to the axle's values, while travel is a factor on
// the axle's travel. That is why they lie around 0 and around 1.
const std::array<Limit, 10> WHEEL_LIMITS = std::to_array<Limit>({{"radius", 0.22, 0.82},
                                                                 {"width", 0.14, 0.65},
                                                                 {"hub", 0.38, 0.82},
                                                                 {"x", -0.7, 0.7},
                                                                 {"y", -0.45, 0.45},
                                                                 {"z", -0.7, 0.7},
                                                                 {"rest", -0.19, 0.22},
                                                                 {"travel", 0.58, 1.55},
                                                                 {"spring", 0.55, 1.7},
                                                                 {"damping", 0.55, 1.65}});

const Tire& tire(const Dict& wheel) {
  return TIRES[wheel["tire"].whole(0, 0, TIRES.size() - 1)];
}

const Suspension& suspension(const Dict& axle) {
  return SUSPENSIONS[axle["susp"].whole(0, 0, SUSPENSIONS.size() - 1)];
}

// ---- Records

bool active(const Dict& design) {
  return design.dict("road").flag("active");
}

// A new wheel changes nothing about its axle: offsets are 0 and factors are 1.
Dict wheel(double radius, double width, int tire) {
  return {{"radius", radius}, {"width", width},    {"hub", 0.53},        {"tire", double(tire)},
          {"rim", 0.0},       {"color", "666851"}, {"rubber", "444039"}, {"x", 0.0},
          {"y", 0.0},         {"z", 0.0},          {"rest", 0.0},        {"travel", 1.0},
          {"spring", 1.0},    {"damping", 1.0}};
}

// Mass, rest length and travel depend on the suspension type, but only rest and travel are copied
// into the record; the mass is looked up later. The suspension index is used unchecked and must
// lie within the table. The gauge follows the hull: a 3 m hull with 0.4 m wheels gives 3 + 0.072 =
// 3.072 m.
Dict axle(const Dict& hull, int id, double z, int steer, double radius, double width, int tire,
          int suspension) {
  const Suspension& type = SUSPENSIONS[suspension];
  return {{"id", double(id)},
          {"z", z},
          {"y", -0.26 * hull.real("height")},
          {"gauge", clamp(hull.real("width") + 0.18 * width, 1.25, 5.8)},
          {"drive", true},
          {"steer", double(steer)},
          {"angle", 32.0},
          {"susp", double(suspension)},
          {"rest", type.rest},
          {"travel", type.travel},
          {"spring", 1.0},
          {"damping", 1.0},
          {"wheels", Array{wheel(radius, width, tire), wheel(radius, width, tire)}}};
}

// Needs a count of at least 2, because the spacing divides by count - 1. Wheel sizes grow with the
// hull but are clamped to ranges that lie within WHEEL_LIMITS.
Dict quick(const Dict& hull, int count) {
  constexpr int ALL_TERRAIN = 1;
  const bool short_base = count == 2;
  const double length = hull.real("length");
  const double half_span = length * (short_base ? 0.3 : 0.33);
  const double radius = clamp(length * (short_base ? 0.092 : 0.081), 0.31, 0.62);
  const double width = clamp(hull.real("width") * 0.123, 0.22, 0.49);
  Array axles;
  for (int i = 0; i < count; ++i) {
    // Spaces the axles evenly, front first. With 4 axles on a 6 m hull half_span is 1.98, which
    // gives -1.98, -0.66, 0.66 and 1.98.
    const double z = lerp(-half_span, half_span, double(i) / (count - 1));
    // The first two axles steer, but never the last one, so that a fixed axle remains to turn
    // about. Two axles give one steered axle, four give two.
    const int steer = i < count - 1 && i < 2 ? 1 : 0;
    // Two axles get suspension 0, three get 1 and four or more get 2, the last row of the table.
    axles.push(axle(hull, i + 1, z, steer, radius, width, ALL_TERRAIN, std::min(count - 2, 2)));
  }
  // Ids run from 1 to count, so "next" starts one above the highest. valid_axle rejects an id that
  // is not below it.
  return {{"active", true}, {"axles", axles},    {"next", count + 1.0},
          {"mirror", true}, {"arch_style", 0.0}, {"arch_arc", 1.0}};
}

std::string key(std::string_view kind, int axle, int side) {
  return Text::format("%s:%d:%d", kind, axle, side);
}

// ---- Checks

namespace {

constexpr double TOLERANCE = 0.00001;  // of every bound

bool within_limits(const Dict& record, std::span<const Limit> limits) {
  return std::ranges::all_of(limits, [&](const Limit& limit) {
    return real_within(record[limit.key], limit.low - TOLERANCE, limit.high + TOLERANCE);
  });
}

bool valid_wheel(const Value& value) {
  constexpr Rule RULES[]{{"tire", Rule::WHOLE, 0, 2}, {"rim", Rule::WHOLE, 0, 2}};
  const Dict wheel = value.dict();
  return value.is_dict() && within_limits(wheel, WHEEL_LIMITS) && fits(wheel, RULES) &&
         is_hex_color(wheel.text("color")) && is_hex_color(wheel.text("rubber"));
}

// The upper bound of "id" depends on the chassis, so these rules cannot be constexpr like the
// others. The list size is checked before the two wheels are read by index.
bool valid_axle(const Value& value, double next) {
  const Rule rules[]{{"id", Rule::WHOLE, 1, next - 1},
                     {"drive", Rule::FLAG},
                     {"steer", Rule::WHOLE, 0, 2},
                     {"susp", Rule::WHOLE, 0, 2},
                     {"wheels", Rule::LIST}};
  const Dict axle = value.dict();
  if (!value.is_dict() || !within_limits(axle, AXLE_LIMITS) || !fits(axle, rules)) return false;
  const Array wheels = axle.array("wheels");
  return wheels.size() == 2 && valid_wheel(wheels[0]) && valid_wheel(wheels[1]);
}

}  // namespace

bool valid(const Value& value) {
  constexpr Rule RULES[]{{"active", Rule::FLAG},
                         {"mirror", Rule::FLAG},
                         {"axles", Rule::LIST},
                         {"next", Rule::WHOLE, 1, 999999},
                         {"arch_style", Rule::WHOLE, 0, 4},
                         {"arch_arc", Rule::REAL, 0.5 - TOLERANCE, 2 + TOLERANCE}};
  const Dict road = value.dict();
  if (!value.is_dict() || !fits(road, RULES) || road.array("axles").size() > MAX_AXLES) return false;
  std::set<std::int64_t> ids;
  return std::ranges::all_of(road.array("axles"), [&](const Value& axle) {
    // The id goes into the set only after valid_axle has accepted it as a whole number. insert
    // reports false for a duplicate, which makes the chassis invalid, since ids must tell axles
    // apart.
    return valid_axle(axle, road.real("next")) && ids.insert(axle.dict().whole("id")).second;
  });
}

// ---- Wheels

Vec3 anchor(const Dict& axle, int side) {
  const Dict wheel = axle.array("wheels").dict(side);
  // The sign is applied to the sum, so a positive x moves either wheel outwards. A gauge of 3 and
  // x of 0.1 put the left wheel at -1.6 and the right one at 1.6.
  const double across = axle.real("gauge") / 2 + wheel.real("x");
  return {side == 0 ? -across : across, axle.real("y") + wheel.real("y"), axle.real("z") + wheel.real("z")};
}

double rest(const Dict& axle, const Dict& wheel) {
  // The floor matters at the ends of the limits: an axle at 0.2 with a wheel offset of -0.19 would
  // leave only 0.01 m.
  return std::max(0.1, axle.real("rest") + wheel.real("rest"));
}

double travel(const Dict& axle, const Dict& wheel) {
  // Travel is capped in proportion to the rest length, so a short suspension cannot get a long
  // stroke. With a rest of 0.2 the cap is 0.304, even if the axle asks for 0.48.
  return std::min(1.52 * rest(axle, wheel), axle.real("travel") * wheel.real("travel", 1));
}

Vec3 center(const Dict& axle, int side) {
  const Dict wheel = axle.array("wheels").dict(side);
  // The standing wheel sits a quarter of its travel above the place at full rest length. With a
  // rest of 0.36 and a travel of 0.23 it hangs 0.3025 below the anchor.
  return anchor(axle, side) - UP * (rest(axle, wheel) - travel(axle, wheel) / 4);
}

WheelWeight weight(const Dict& axle, const Dict& wheel) {
  const double radius = wheel.real("radius"), hub = wheel.real("hub");
  // Height of the tyre wall times its width. A radius of 0.5, width of 0.4 and hub share of 0.53
  // give 0.094, so an all-terrain tyre comes to 8 + 405 × 0.094, about 46 kg.
  const double section = (1 - hub) * radius * wheel.real("width");
  return {.tire = 8 + 405 * section * tire(wheel).mass,
          .hub = 14 + 126 * radius * hub * radius * hub + 3.7 * wheel.real("rim"),
          .suspension = suspension(axle).mass * (axle.flag("drive") ? 0.63 : 0.52)};
}

double rated_load(const Dict& wheel) {
  // Grows with radius times width, and a heavier tyre type carries more. At 0.5 by 0.4 with a mass
  // factor of 1 this is 0.89 × 4890, about 4352 kg.
  return (0.67 + 0.22 * tire(wheel).mass) * (750 + 20700 * wheel.real("radius") * wheel.real("width"));
}

namespace {

// The stroke ends this far below and above the wheel's place at rest length.
constexpr double DROOP = 0.38, BUMP = 0.62;  // shares of the travel

double steering_limit(const Dict& axle) {
  // A fixed axle keeps its "angle" field, so the steer mode has to be asked first. The callers
  // take a limit of 0 to mean that the wheel cannot turn.
  return axle.whole("steer") == 0 ? 0 : radians(axle.real("angle"));
}

}  // namespace

Box extent(const Dict& axle, int side) {
  constexpr double MARGIN = 0.035;
  const Dict wheel = axle.array("wheels").dict(side);
  const double radius = wheel.real("radius") + MARGIN, half_width = 0.565 * wheel.real("width") + MARGIN;
  const double limit = steering_limit(axle), stroke = travel(axle, wheel);
  // Half of what a rectangle reaches when it turns by up to the limit.
  const auto reach = [&](double along, double across) {
    // The reach grows until the rectangle's corner points along the axis, at atan2(across, along),
    // and shrinks after that. Stopping at the smaller of that angle and the limit gives the
    // largest reach within the steering range.
    const double turn = std::min(limit, std::atan2(across, along));
    return along * std::cos(turn) + across * std::sin(turn);
  };
  // Measured from the full rest length, not from center(), because DROOP and BUMP are shares
  // counted from there. They add up to 1, so the box covers exactly one whole travel.
  const Vec3 pivot = anchor(axle, side) - UP * rest(axle, wheel);
  const Vec3 half{reach(half_width, radius), radius, reach(radius, half_width)};
  return {pivot - half - UP * (DROOP * stroke), pivot + half + UP * (BUMP * stroke)};
}

std::vector<Vec3> sweep_points(const Dict& axle, int side, double margin) {
  constexpr int RIM = 12;
  const Dict wheel = axle.array("wheels").dict(side);
  const Vec3 pivot = anchor(axle, side) - UP * rest(axle, wheel);
  const double radius = wheel.real("radius") + margin, half_width = 0.55 * wheel.real("width") + margin;
  const double cap = steering_limit(axle), stroke = travel(axle, wheel);
  std::vector<double> yaws{0.0};
  // A fixed wheel needs only the straight position. A steered one is also sampled at half and full
  // lock to both sides.
  if (cap > 0) yaws = {-cap, -cap / 2, 0, cap / 2, cap};

  std::vector<Vec3> points;
  // Each pose gives three rings of RIM points and the middle, 37 in all. A steered wheel has 3
  // heights and 5 yaws, hence 555 points; a fixed one has 111.
  points.reserve(3 * yaws.size() * (3 * RIM + 1));
  for (const double height : {-DROOP, 0.12, BUMP}) {
    const Vec3 middle = pivot + UP * (height * stroke);
    for (const double yaw : yaws) {
      const Basis turned = rotation(UP, yaw);
      for (int i = 0; i < RIM; ++i) {
        const double angle = TAU * i / RIM;
        const double y = radius * std::cos(angle), z = radius * std::sin(angle);
        for (const double x : {half_width, -half_width, 0.0})
          points.push_back(middle + turned * Vec3(x, y, z));
      }
      points.push_back(middle);
    }
  }
  return points;
}

// ---- The whole vehicle

Vec2 dimensions(const Dict& design) {
  const Dict hull = design.dict("hull"), running = design.dict("running");
  const Vec2 size{hull.real("width"), hull.real("length")};
  // A tracked vehicle is as wide as the hull or the outer edges of its tracks, whichever is more.
  // Its length is that of the hull alone.
  if (!active(design)) return {std::max(size.x, 2 * running.real("offset") + running.real("width")), size.y};

  // Starts from the hull's own rectangle, so wheels can only enlarge the footprint. They are taken
  // as pointing straight ahead.
  Rect plan{size * -0.5, size * 0.5};
  for (const Dict& axle : records(design.dict("road"), "axles")) {
    for (const int side : {0, 1}) {
      const Dict wheel = axle.array("wheels").dict(side);
      const Vec3 at = anchor(axle, side);
      const Vec2 half{0.57 * wheel.real("width"), wheel.real("radius")};
      plan.add(Rect{Vec2(at.x, at.z) - half, Vec2(at.x, at.z) + half});
    }
  }
  return plan.size();
}

int drives(const Dict& road) {
  return 2 * int(std::ranges::count_if(road.array("axles"),
                                       [](const Value& axle) { return axle.dict().flag("drive"); }));
}

std::string drive_label(const Dict& road) {
  return Text::format("%d×%d", 2 * road.array("axles").size(), drives(road));
}

Turning turning(const Dict& road) {
  double fixed = 0, all = 0;
  int fixed_count = 0;
  const Array axles = road.array("axles");
  for (const Dict& axle : records(axles)) {
    const double z = axle.real("z");
    all += z;
    if (axle.whole("steer") != 0) continue;
    fixed += z;
    ++fixed_count;
  }
  Turning turning;
  // The vehicle turns about the mean z of its fixed axles, or of all axles when every one steers.
  // Without axles the reference stays 0.
  if (!axles.empty()) turning.reference = fixed_count > 0 ? fixed / fixed_count : all / double(axles.size());

  double tightest = INF;
  for (const Dict& axle : records(axles)) {
    const double away = std::abs(axle.real("z") - turning.reference);
    const double limit = steering_limit(axle);
    // The steered axle that needs the most angle for its distance sets the limit for the whole
    // chassis. Axles nearly on the reference line are left out, as they hardly steer and would
    // divide by almost 0. With axles at -2 and 2 and the front one steering by 32 degrees, 0.625 /
    // 4 gives 0.156, a radius of about 6.4 m.
    if (limit > 0 && away >= 0.08) tightest = std::min(tightest, std::tan(limit) / away);
  }
  if (tightest < INF) turning.curvature = tightest;
  if (turning.curvature > 0.001) turning.radius = 1 / turning.curvature;
  return turning;
}

Steering steering(const Dict& axle, int side) {
  return {.anchor = anchor(axle, side), .limit = steering_limit(axle), .opposed = axle.whole("steer") == 2};
}

double steer_angle(const Steering& wheel, double reference, double command, double curvature, double health) {
  if (wheel.limit == 0) return 0;
  const Vec3& at = wheel.anchor;
  const double gain = command * curvature;
  // Aims each wheel along its own circle about one common centre, so the inner wheel turns
  // further. With a gain of 0.1 and 4 m to the reference, a wheel at x 1.5 gets about 25 degrees
  // and one at -1.5 about 19. The floor of 0.25 keeps the divisor positive when the centre comes
  // close to the wheel.
  const double angle = std::atan2(std::abs(at.z - reference) * gain, std::max(0.25, 1 - at.x * gain));
  // The distance above has no sign, so only the opposed flag reverses a wheel, not its place
  // before or behind the reference. Health scales the clamped angle and so also reduces full lock.
  return clamp(wheel.opposed ? -angle : angle, -wheel.limit, wheel.limit) * health;
}

}  // namespace tess::RoadLayout
