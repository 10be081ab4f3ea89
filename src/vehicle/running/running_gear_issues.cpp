/*
 * Inspects the running gear of a design and appends what it finds to a list of issues, without
 * changing the design. A design with an active road chassis goes through check_road alone;
 * otherwise each side gets its own TrackSide, and the tracks are then compared with the hull.
 * Issues about a single wheel carry its index, side and position and are marked as not blocking,
 * while missing essentials leave that flag at its default. The indices refer to the order of the
 * design's lists, not to the sorted order used for checking.
 */
#include "vehicle/running/running_gear_issues.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess::Design {

namespace {

// ---- Wheeled chassis

struct RoadWheel {
  Vec3 center;
  double radius, width;
};

// Wheels must overlap both across and in side view. Both tests leave a little slack: two wheels of
// radius 0.5 meet only when their centers are less than 0.98 apart.
bool wheels_meet(const RoadWheel& a, const RoadWheel& b) {
  const Vec3 apart = a.center - b.center;
  return std::abs(apart.x) < (a.width + b.width) * 0.49 &&
         length(Vec2(apart.y, apart.z)) < a.radius + b.radius - 0.02;
}

void check_road(const DesignContext& context, Issues& issues) {
  const Dict road = context.design.dict("road");
  const Array axles = road.array("axles");
  const auto fault = [&](const char* text) { issues.push_back({.page = "road_wheels", .text = text}); };
  if (axles.size() < 2) fault("轮式底盘至少需要两根车轴。");
  if (RoadLayout::drives(road) == 0) fault("请为至少一根车轴启用驱动。");
  // turning() reports 0 when no axle steers or the steered ones stand on the reference line. The
  // threshold also rejects a turning circle with a radius above 1000 m.
  if (RoadLayout::turning(road).curvature < 0.001) fault("请配置有效的转向轴，并留出前后轴距。");

  const std::map<std::pair<int, int>, int> conflicts = WheelClearance::conflicts(context);
  std::array<std::vector<RoadWheel>, 2> wheels;
  for (int i = 0; i < int(axles.size()); ++i) {
    const Dict axle = axles.dict(i);
    for (int side = 0; side < 2; ++side) {
      const Dict record = axle.array("wheels").dict(side);
      const RoadWheel wheel{RoadLayout::center(axle, side), record.real("radius"), record.real("width")};
      const auto warn = [&](const char* text, int other = -1) {
        issues.push_back({.page = "road_wheels",
                          .text = Text::format("第 %d 轴%s轮", i + 1, SIDE_NAMES[side]) + text,
                          .index = i,
                          .point = wheel.center,
                          .other = other,
                          .side = side,
                          .blocking = false});
      };
      // Conflicts are keyed by the axle's id, which is not its position in the list, so i would
      // find the wrong axle.
      if (conflicts.contains({int(axle.whole("id")), side}))
        warn("运动范围与车体相交，可预览并更新轮拱或向外移动车轮。");
      // Searches only the wheels already seen on this side, so a pair is reported once, at the
      // later axle. A wheel that meets several names just the first.
      const auto met =
          std::ranges::find_if(wheels[side], [&](const auto& o) { return wheels_meet(wheel, o); });
      // One wheel is stored for each axle and side, so the position in this list is also the index
      // of the other axle.
      if (met != wheels[side].end())
        warn("与相邻车轮重叠，可调整轴距或轮径。", int(met - wheels[side].begin()));
      wheels[side].push_back(wheel);
    }
  }
}

// ---- Tracks

double common(const Vec2& a, const Vec2& b) {
  // Length shared by two spans given as (low, high); negative when there is a gap. Spans (0, 0.3)
  // and (0.2, 0.5) share 0.1.
  return std::min(a.y, b.y) - std::max(a.x, b.x);
}

struct TrackWheel {
  int index = 0;  // in its side's list
  Dict record;
  Vec3 center{0.0};
  double radius = 0, width = 0;
  std::vector<Vec2> discs;
};

// The wheels of one side, from the front to the rear.
class TrackSide {
 public:
  TrackSide(const Dict& design, int side, Issues& issues)
      : design_(design),
        running_(design.dict("running")),
        side_(side),
        arrangement_(TrackWheels::arrangement(running_, side)),
        issues_(issues) {
    const Array list = design.array("wheels").array(side);
    for (int i = 0; i < int(list.size()); ++i) {
      const Dict wheel = list.dict(i);
      const Vec3 center = wheel_center(design, side, wheel);
      const double width = TrackWheels::road_width(running_, wheel);
      // Keeps the position in the design's list, because the sort below moves the wheels and
      // issues must still point at the right record.
      wheels_.push_back(
          {i, wheel, center, wheel.real("radius"), width, TrackWheels::wheel_spans(center.x, width, wheel)});
    }
    // The checks for front, rear and neighbouring wheels rely on this order. Being stable, the
    // sort leaves wheels with equal z in list order.
    std::ranges::stable_sort(wheels_, {}, [](const TrackWheel& wheel) { return wheel.record.real("z"); });
  }

  void check() {
    const bool equipped = design_.array("suspension").flag(side_) && design_.array("tracks").flag(side_);
    // Returning here also protects the code below, which takes the first and last wheel and would
    // fail on an empty list.
    if (!equipped || wheels_.size() < 2) {
      issues_.push_back({.page = "running",
                         .text = Text::format("%s侧需安装悬挂、至少两个负重轮和履带。", SIDE_NAMES[side_]),
                         .side = side_});
      return;
    }
    const Dict front = wheels_.front().record;
    if (wheels_.back().record.real("z") - front.real("z") < 0.25) {
      warn(Text::format("%s侧前后轮需拉开至少车长的四分之一。", SIDE_NAMES[side_]), wheels_.front().index,
           wheel_anchor(design_, side_, front));
    }
    // Discs are checked for any set of wheels, but the fit to the track only once the player has
    // arranged them. The order also decides the order of the issues.
    check_discs();
    if (!assembled()) return;
    for (const TrackWheel& wheel : wheels_) check_fit(wheel);
  }

 private:
  void warn(std::string text, int index, const Vec3& point, int other = -1) {
    issues_.push_back({.page = "running",
                       .text = std::move(text),
                       .index = index,
                       .point = point,
                       .other = other,
                       .side = side_,
                       .blocking = false});
  }

  // Compares enum values, so it depends on the order in which Arrangement declares them: whatever
  // comes from OVERLAPPING onwards counts as staggered.
  bool staggered() const { return arrangement_ >= TrackWheels::Arrangement::OVERLAPPING; }

  // Whether the player put the wheels together one by one.
  bool assembled() const {
    return staggered() || std::ranges::any_of(wheels_, [](const TrackWheel& wheel) {
             return wheel.record.has("width") || TrackWheels::paired(wheel.record);
           });
  }

  static bool discs_meet(const TrackWheel& a, const TrackWheel& b) {
    constexpr double CLEARANCE = 0.005, TOLERANCE = 0.002;
    const Vec3 apart = a.center - b.center;
    // Side view first: circles that overlap by no more than 5 mm are let through. Only then are
    // the discs compared across, where sharing up to 2 mm is accepted.
    if (length(Vec2(apart.y, apart.z)) >= a.radius + b.radius - CLEARANCE) return false;
    return std::ranges::any_of(a.discs, [&](const Vec2& mine) {
      return std::ranges::any_of(b.discs,
                                 [&](const Vec2& theirs) { return common(mine, theirs) > TOLERANCE; });
    });
  }

  void check_discs() {
    const bool all = assembled();
    for (std::size_t i = 1; i < wheels_.size(); ++i) {
      // For a plain row the neighbour in front is enough. In an assembled one a wheel can reach
      // past its neighbour, so it is compared with every wheel before it. Either way a pair comes
      // up once.
      for (std::size_t j = all ? 0 : i - 1; j < i; ++j) {
        const TrackWheel &rear = wheels_[i], &front = wheels_[j];
        if (!discs_meet(rear, front)) continue;
        warn(Text::format("%s侧负重轮 #%d 和 #%d 轮盘相交。可调整轮距、轮宽或横向位置。", SIDE_NAMES[side_],
                          rear.index + 1, front.index + 1),
             rear.index, rear.center, front.index);
      }
    }
  }

  // Against the track: its width, and the guide teeth in its middle.
  void check_fit(const TrackWheel& wheel) {
    const double track = running_.real("width");
    const bool follows = arrangement_ == TrackWheels::Arrangement::FOLLOW_WHEELS;
    // When the arrangement follows the wheels, the sideways trim does not count as an offset from
    // the track.
    const double offset = follows ? 0 : wheel.record.real("x_trim");
    const std::string label = Text::format("%s侧负重轮 #%d ", SIDE_NAMES[side_], wheel.index + 1);
    // The wheel may stand out slightly: on a 0.5 m track its outer edge can reach 0.265 from the
    // middle, 15 mm past the track's own edge.
    if (std::abs(offset) + wheel.width / 2 > 0.53 * track)
      warn(label + "超出履带有效宽度。", wheel.index, wheel.center);
    const bool modelled = !wheel.record.text("model").empty();
    if (!modelled || !(staggered() || TrackWheels::paired(wheel.record))) return;

    constexpr double TOLERANCE = 0.006;
    const bool interleaved = arrangement_ == TrackWheels::Arrangement::INTERLEAVED;
    const bool twin_teeth = !staggered() && running_.whole("track_style") == 3;
    // Centers of the teeth, on both sides of the track's middle. On a 0.5 m track interleaved
    // wheels face teeth at 0.0915 and twin teeth stand at 0.085. Otherwise the place is 0, and
    // both turns of the inner loop test the same row.
    const double place = track * (interleaved ? 0.183 : twin_teeth ? 0.17 : 0);
    const double half = track * (interleaved ? 0.033 : 0.066);
    for (const Vec2& disc : TrackWheels::wheel_spans(offset, wheel.width, wheel.record)) {
      for (const double tooth : {-place, place}) {
        if (common(disc, {tooth - half, tooth + half}) <= TOLERANCE) continue;
        // Leaves at the first overlap, so a wheel gets at most one warning about teeth however
        // many discs touch them.
        return warn(label + "与履带导齿空间重叠。可调整轮宽、轮间隙或履带母胚。", wheel.index, wheel.center);
      }
    }
  }

  // Members are initialized in this order, and arrangement_ is worked out from running_, so
  // running_ has to stay ahead of it.
  const Dict design_, running_;
  const int side_;
  const TrackWheels::Arrangement arrangement_;
  std::vector<TrackWheel> wheels_;
  Issues& issues_;
};

// Of what a free structure shows below some height: its tracks may run under sponsons too.
double width_below(const ArmorSolid& solid, double height) {
  // Takes the farthest point on either side and doubles it, so a lopsided shape counts by its
  // wider half. If nothing lies below the height, the width is 0.
  double half = 0;
  for (const ArmorPanel& piece : solid.pieces)
    for (const Vec3& point : Free::clip(piece.points, {UP, height})) half = std::max(half, std::abs(point.x));
  return half * 2;
}

bool tracks_meet_hull(const DesignContext& context) {
  const Dict running = context.design.dict("running");
  // The hull may reach over the track's middle by a fifth of the track width before this reports.
  // With an offset of 1.3 and a width of 0.5 the limit is a hull 2.8 m wide.
  return running.real("offset") < hull_width_at_tracks(context) / 2 - 0.2 * running.real("width");
}

}  // namespace

void check_running_gear(const DesignContext& context, Issues& issues) {
  if (RoadLayout::active(context.design)) return check_road(context, issues);
  for (int side = 0; side < 2; ++side) TrackSide(context.design, side, issues).check();
  if (!tracks_meet_hull(context)) return;
  issues.push_back({.page = "running", .text = "履带与车体交叠。可增大轮组侧偏。", .blocking = false});
}

double hull_width_at_tracks(const DesignContext& context) {
  const Dict hull = context.structure(0), running = context.design.dict("running");
  const double ends = std::max(running.real("drive_radius") + running.real("drive_lift"),
                               running.real("idler_radius") + running.real("idler_lift"));
  // Top of the higher end wheel, counted from the axle level, plus 0.06 m.
  const double top = suspension_height(context.design) - running.real("rest") + ends + 0.06;
  // The shoulder is a share of the hull's height from the bottom, while heights here count from
  // the middle. A share of 0.6 on a 1 m hull lies at 0.1.
  const double shoulder = hull.real("height") * (hull.real("shoulder") - 0.5);
  const Shared<Hull::Profile> profile = Hull::profile(context);
  // Only a profile with two shells has a narrower lower part to stand beside, and only tracks that
  // stay under the shoulder may use its width.
  const bool below = profile->shells.size() == 2 && top < shoulder;
  return Free::active(hull) ? width_below(*profile->outer, top)
                            : Hull::width(below ? *profile->shells[0] : *profile->outer);
}

}  // namespace tess::Design
