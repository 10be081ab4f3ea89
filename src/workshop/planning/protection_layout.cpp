// Plans of skirt groups: what all kinds have in common, and the rows of segmented skirts and
// grilles along the sides and across the ends of the hull.

#include "workshop/planning/protection_layout.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/protection_group.hpp"

namespace tess::ProtectionLayout {

namespace {

// The first bounds the stretch to be covered, the second one panel or wing.
constexpr double SHORTEST_ROW = 0.16, SHORTEST_PANEL = 0.14;  // m
// The signs double as factors: BACK times the end points outward from it.
constexpr int FRONT = -1, REAR = 1;                           // ends, by where they lie along z

struct Segment {
  double start = 0, length = 0;  // m along the row
  double middle() const { return start + length / 2; }
};

// The settings that rows need, read once.
struct Settings {
  // Must stay the first member. Members are initialised in the order they are declared, and the
  // others read from it.
  const Dict group;
  const int id = id_of(group), kind = int(group.whole("kind")), coverage = int(group.whole("coverage"));
  // Anything that isn't negative counts as 1.
  const int side = group.whole("side") < 0 ? -1 : 1;
  const bool mirror = group.flag("mirror"), follow = group.flag("follow");
  const bool keep_clear = group.flag("auto_clearance"), by_count = group.whole("mode") == 0;
  const bool rest = group.flag("last");  // what is left of the stretch gets a shorter panel
  // At least one panel, so that equal_segments doesn't divide by 0.
  const int count = std::max(1, int(group.whole("count")));
  // The lower bound keeps unit_segments from standing still on a unit of 0.
  const double unit = std::max(SHORTEST_PANEL, group.real("unit")), gap = group.real("gap");
  // Thickness is stored in millimetres, the other lengths in metres.
  const double height = group.real("height"), depth = group.real("thickness") / 1000;
  const double vertical = group.real("vertical"), longitudinal = group.real("longitudinal");
  const double lateral = group.real("lateral"), x_shift = group.real("x_shift");
  const double angle = radians(group.real("angle"));
};

// Shares the stretch evenly after taking off the gaps: 6 m with 5 panels and gaps of 0.02 m gives
// (6 − 0.08) / 5 = 1.184 m each. The width is worked out anew at each call, so it follows when the
// count is raised. Panels that would come out too short yield no row at all.
std::vector<Segment> equal_segments(double from, double to, double gap, int count) {
  const auto width = [&] { return (to - from - gap * (count - 1)) / count; };
  while (width() > Plate::MAX_WIDTH) ++count;  // no longer plate can be stored
  std::vector<Segment> segments;
  if (width() < SHORTEST_PANEL) return segments;
  for (int i = 0; i < count; ++i) segments.push_back({from + i * (width() + gap), width()});
  return segments;
}

std::vector<Segment> unit_segments(double from, double to, const Settings& settings) {
  // Lets the last full panel in when rounding puts its end a hair past the limit.
  constexpr double TOLERANCE = 0.0001;
  std::vector<Segment> segments;
  for (; from + settings.unit <= to + TOLERANCE; from += settings.unit + settings.gap)
    segments.push_back({from, settings.unit});
  if (settings.rest && to - from >= SHORTEST_PANEL) segments.push_back({from, to - from});
  return segments;
}

std::vector<Segment> segments(double from, double to, const Settings& settings, int count) {
  // Also catches a stretch whose end lies before its start.
  if (to - from < SHORTEST_ROW) return {};
  return settings.by_count ? equal_segments(from, to, settings.gap, count)
                           : unit_segments(from, to, settings);
}

// Panels beside each other: along a side of the hull, or across one of its ends.
struct Row {
  Vec3 out{0.0}, along{0.0};  // away from the hull; from the first panel to the last
  MountFrames faces;          // that carry it
  double edge = 0;            // m that the hull reaches outward
  double clear = 0;           // m from whatever a panel keeps clear of to its middle
  double touching = 0;        // and from the hull, when it keeps clear of nothing else
  double off_edge = 0;        // m outward from where the nearest face is looked for, if none is ahead
  Vec3 shift{0.0};
  std::optional<double> gear;  // m that the running gear reaches; else looked up for each panel
  // Slots count up from here, one for each segment.
  Place first;
  std::vector<Segment> segments;

  double place_on(const Vec3& at) const { return dot(at, along); }
};

// Plans in a fixed order: rows along the sides, rows across the ends, the player's edited plates,
// corners, then notes and mass. Each step reads what earlier ones put into plan_. The design
// itself isn't changed. The plan is moved out at the end, so a planner serves once.
class RowPlanner {
 public:
  // The initialisers lean on each other in the order of declaration: the hull's box needs the
  // frames, the heights need the box and the settings, and the installed members need the group's
  // id.
  RowPlanner(const DesignContext& context, const Dict& group, bool keep)
      : design_(context.design),
        context_(context),
        settings_{group},
        keep_(keep),
        frames_(Plate::frames(context, true)),
        gear_(Clearance::running_space(context)),
        hull_(hull_bounds(*frames_)),
        middle_(hull_.center().y + settings_.vertical),
        support_height_(middle_ + 0.36 * settings_.height),
        members_(installed(design_, settings_.id)) {}

  Plan plan() {
    // Start and end are fractions of the hull's length, counted from its middle. For a hull 7 m
    // long that begins at z = −3.5, a start of −0.25 gives −3.5 + 0.25 · 7 = −1.75.
    const double length = hull_.size().z, front = hull_.low.z + settings_.longitudinal;
    from_ = front + (settings_.group.real("start") + 0.5) * length;
    to_ = front + (settings_.group.real("end") + 0.5) * length;
    side_segments_ = segments(from_, to_, settings_, settings_.count);
    // Planning goes on, since the ends can carry panels without the sides.
    if (side_segments_.empty()) plan_.problem = "覆盖区间不足，需调整起点、终点或单块长度。";

    add_side(settings_.side);
    if (settings_.mirror) add_side(-settings_.side);
    std::vector<Row> ends;
    if (External::is_grille(settings_.kind)) {
      if (settings_.coverage >= 1) add_end(ends, REAR);
      if (settings_.coverage >= 2) add_end(ends, FRONT);
    }
    // Must come before the corners, which look up their neighbours in the plan and leave out a
    // place that an edited corner already takes.
    if (keep_) keep_edited();
    if (!side_segments_.empty()) {
      for (const Row& end : ends)
        for (const int side : {-1, 1}) add_corner(end, side);
    }
    // Last, because a corner may shorten its neighbours and so change their mass and clearances.
    finish();
    return std::move(plan_);
  }

 private:
  // ---- Rows

  void add_side(int side) {
    Row row{.out = RIGHT * double(side),
            .along = BACK,
            .clear = 1.18 * settings_.depth + 0.085,
            .touching = 0.5 * settings_.depth + 0.005,
            .off_edge = 0.2,
            .shift = RIGHT * settings_.x_shift,
            .first = {side, 0},
            .segments = side_segments_};
    // Takes faces whose normals are up to about 80 degrees away from straight outward, so strongly
    // sloped sides count too.
    row.faces = hull_faces(*frames_, row.out, 0.18);
    row.edge = reach(hull_, row.out);
    // A straight row uses one reach for the whole stretch, so its panels line up. When they follow
    // the hull, each looks up the gear behind itself.
    if (!settings_.follow) row.gear = gear_reach(row, from_, to_);
    fill(row, [](int index) { return Text::format("第 %d 段找不到可用支撑面。", index + 1); });
  }

  void add_end(std::vector<Row>& ends, int end) {
    const std::string name = end == FRONT ? "车首" : "车尾";
    // A cage gets more room for the same depth: at 0.1 m it is 0.23 m, against 0.097 m for other
    // kinds.
    const double margin = (settings_.kind == External::CAGE ? 2.3 : 0.97) * settings_.depth;
    Row row{.out = BACK * double(end),
            .along = RIGHT,
            .clear = margin + 0.085,
            .touching = margin + 0.005,
            .shift = {settings_.x_shift, 0, settings_.longitudinal},
            .first = {0, end == FRONT ? External::FRONT_SLOT : External::REAR_SLOT}};
    // Stricter than for the sides: normals may be about 68 degrees off at most.
    row.faces = hull_faces(*frames_, row.out, 0.38);
    row.edge = reach(hull_, row.out);

    const auto [left, right] = end_span(row.faces);
    const double width = right - left;
    // Without faces the span runs from INF to −INF, so its width is negative and ends up here as
    // well.
    if (!(width >= 0.24)) {
      plan_.notes.push_back(name + "缺少可供覆盖的装甲面。");
      return;
    }
    // About as long as those along the sides.
    const double unit = side_segments_.empty() ? settings_.unit : side_segments_[0].length;
    // For an end 3 m wide and side panels of 1.184 m with gaps of 0.02 m, 3 / 1.204 is about 2.5,
    // which rounds to 2 panels. The count has no effect when the group lays fixed units.
    const int count = std::max(1, int(std::round(width / std::max(SHORTEST_PANEL, unit + settings_.gap))));
    // Left free at both edges: a tenth of the width, but no more than 0.065 m.
    const double rim = std::min(0.065, width * 0.1);
    row.segments = segments(left + rim, right - rim, settings_, count);
    if (row.segments.empty()) plan_.notes.push_back(name + "宽度不足以放置当前规格的格栅。");
    fill(row, [&](int) { return name + "部分格栅缺少有效支撑。"; });
    // add_corner takes the first or last segment of a row, so an empty row must not get there.
    if (!row.segments.empty()) ends.push_back(std::move(row));
  }

  // From where to where an end can carry panels, at the height of their supports.
  std::array<double, 2> end_span(const MountFrames& faces) const {
    // One span is measured where the outlines cross the support height, the other over whole
    // outlines, for when none crosses it.
    std::array<double, 2> at_height{INF, -INF}, whole{INF, -INF};
    const auto add = [](std::array<double, 2>& span, double x) {
      span = {std::min(span[0], x), std::max(span[1], x)};
    };
    for (const MountFrame& face : faces) {
      for (std::size_t i = 0; i < face.polygon.size(); ++i) {
        const Vec3 a = face.to_vehicle(face.polygon[i]);
        const Vec3 b = face.to_vehicle(face.polygon[(i + 1) % face.polygon.size()]);
        const double above_a = a.y - support_height_, above_b = b.y - support_height_;
        add(whole, a.x);
        // A vertex right at that height gives a product of 0 below, so it is added by itself.
        if (about_zero(above_a)) add(at_height, a.x);
        // Finds the crossing by proportion: from 0.3 m below to 0.1 m above, it lies at −0.3 /
        // −0.4 = 0.75 of the edge.
        if (above_a * above_b < 0) add(at_height, lerp(a.x, b.x, above_a / (above_a - above_b)));
      }
    }
    // A single point is no span, so that case falls back to the whole width too.
    return at_height[1] > at_height[0] ? at_height : whole;
  }

  template <class Note>
  void fill(const Row& row, Note unsupported) {
    for (int i = 0; i < int(row.segments.size()); ++i) {
      // The slot follows from the segment's index even when others are skipped, so a place keeps
      // its number as long as the division stays the same.
      const Place place{row.first.side, row.first.slot + i};
      const auto member = members_.find(place);
      const bool edited = member != members_.end() && is_edited(member->second);
      // Edited plates are copied by keep_edited later, and emptied places stay empty.
      if (keep_ && (edited || emptied(settings_.group, place))) continue;
      if (const Dict part = hang(row, place, row.segments[i]); !part.empty())
        add(part);
      else
        plan_.notes.push_back(unsupported(i));
    }
  }

  void add(const Dict& part) {
    // Gives the panel the id of the plate installed at its place, or 0 if there is none.
    take_over(part, members_);
    plan_.parts.push_back(part);
  }

  // Empty when nothing carries it.
  Dict hang(const Row& row, const Place& place, const Segment& segment) const {
    const Vec3 along = row.along * segment.middle();
    // The search starts 1 m outside the hull's farthest reach and looks inward at the support
    // height. If no face lies ahead, the nearest one to a point at that edge is taken.
    const Vec3 edge = along + UP * support_height_ + row.out * row.edge;
    const std::optional<MountSpot> spot =
        support(row.faces, edge + row.out, row.out, edge + row.out * row.off_edge);
    if (!spot) return {};

    // Dropping the normal's height keeps the panel upright on a sloped face. hull_faces asked for
    // an outward part, so something is left to normalise.
    const Vec3 facing = settings_.follow ? normalized(spot->frame->basis[2] * Vec3(1, 0, 1)) : row.out;
    const double turn = settings_.angle * (row.out.x + row.out.z);  // the same way seen from either side
    const Basis axes = side_basis(rotation(UP, turn) * facing);
    const double hull = settings_.follow ? std::abs(dot(spot->point, row.out)) : row.edge;
    double away = hull + row.touching;
    if (settings_.keep_clear) {
      const double gear =
          row.gear ? *row.gear : gear_reach(row, segment.start, segment.start + segment.length);
      // Whichever stands out farther, hull or gear, sets the distance.
      away = std::max(hull, gear) + row.clear;
    }
    // A turned panel swings one end towards the hull, so it moves out by that much. At 10 degrees
    // a panel of 1.2 m needs 0.174 · 0.6, about 0.10 m.
    away += std::abs(dot(axes[0], row.out)) * segment.length / 2 + settings_.lateral;

    const Dict part = make_panel(settings_.group, place, segment.length);
    External::install(part, *spot->frame, spot->point,
                      {axes, along + UP * middle_ + row.out * away + row.shift});
    return part;
  }

  // How far the running gear reaches outward behind that stretch of a row.
  double gear_reach(const Row& row, double from, double to) const {
    // The band looked at is slightly taller than the panel: 0.58 of its height either way from the
    // middle.
    const double half = 0.58 * settings_.height;
    double farthest = 0;
    for (const Box& box : *gear_) {
      // Rows run along a positive axis, so a box's low corner comes first. A box counts if it
      // overlaps the stretch even partly. With none beside it the reach is 0, and the hull
      // decides.
      const bool beside = row.place_on(box.low) <= to && row.place_on(box.high) >= from;
      if (beside && box.low.y <= middle_ + half && box.high.y >= middle_ - half)
        farthest = std::max(farthest, reach(box, row.out));
    }
    return farthest;
  }

  // ---- What the player edited

  static bool is_front(int slot) { return slot >= External::FRONT_SLOT && slot != External::CORNER_SLOT; }
  // Coverage 1 takes in the rear, 2 the front as well.
  bool end_covered(int slot) const { return settings_.coverage >= (is_front(slot) ? 2 : 1); }

  void keep_edited() {
    const Dict stored = WeaponLayout::find(design_.array("skirt_groups"), settings_.id);
    // The difference between the new settings and the stored ones. Edited plates move by it, so
    // they keep their offset from the group. A group that isn't stored yet moves nothing.
    const auto change = [&](const char* key) {
      return stored.empty() ? 0 : settings_.group.real(key) - stored.real(key);
    };
    for (const Dict& member : records(design_, "armor")) {
      if (settings_.id <= 0 || group_of(member) != settings_.id || !is_edited(member)) continue;
      const auto [side, slot] = place_of(member);
      const bool at_end = side == 0 || slot >= External::CORNER_SLOT;
      // Edited plates at an end that the group no longer covers are left out of the plan.
      if (at_end && !end_covered(slot)) continue;

      // Lateral grows outward on both sides, hence the factor `side`; at the ends it acts along z,
      // in the line below.
      Vec3 shift{change("x_shift") + side * change("lateral"), change("vertical"), change("longitudinal")};
      if (at_end) shift.z += (is_front(slot) ? FRONT : REAR) * change("lateral");
      // The installed plate stays as it is until the plan is carried out. The copy keeps its id.
      const Dict copy = member.copy();
      if (shift != Vec3(0.0)) Plate::move(copy, *frames_, pose(copy).origin + shift);
      plan_.parts.push_back(copy);
    }
  }

  // ---- Corners: one panel with two wings that closes the gap between two rows

  void add_corner(const Row& end, int side) {
    const bool front = end.out.z < 0;
    // Rear corners take the first corner slot and front corners the next; `side` tells left from
    // right.
    const Place place{side, External::CORNER_SLOT + (front ? 1 : 0)};
    if (!planned(place).empty() || (keep_ && emptied(settings_.group, place))) return;
    // Side rows run from front to rear, so slot 0 is the neighbour at the front and the last one
    // at the rear. Without a mirrored row, the other side finds nothing here and gets no corner.
    const Dict flank = planned({side, front ? 0 : int(side_segments_.size()) - 1});
    // End rows run from left to right, so the left corner meets the first panel and the right
    // corner the last.
    const Dict across = planned({0, end.first.slot + (side < 0 ? 0 : int(end.segments.size()) - 1)});
    if (flank.empty() || across.empty()) return;
    // Stands for a refusal by geometry; connect replaces it when the running gear is in the way.
    std::string problem = "部分转角间距或夹角不足，保留相邻格栅的布局。";
    if (const Dict corner = connect(flank, across, place, end.out.z, problem); !corner.empty())
      add(corner);
    else
      plan_.notes.push_back(std::move(problem));
  }

  // Sprockets may stand out farther than the hull between them.
  bool meets_gear(const Dict& corner) const {
    // Both wings are tested by their boxes in vehicle space, so the corner must already have its
    // pose.
    for (const auto& [panel, wing] : External::corner_wings(corner)) {
      const Box room = transformed(External::layout(panel)->bounds, pose(corner) * wing);
      if (std::ranges::any_of(*gear_, [&](const Box& box) { return box.overlaps(room); })) return true;
    }
    return false;
  }

  // Hands out the plan's own record rather than a copy. Arm::cut relies on that to shorten the
  // planned panel.
  Dict planned(const Place& place) const {
    const auto part =
        std::ranges::find_if(plan_.parts, [&](const Dict& other) { return place_of(other) == place; });
    return part == plan_.parts.end() ? Dict() : *part;
  }

  // One side of a corner: a panel, and the wing that continues it.
  struct Arm {
    Dict panel;
    Transform pose;
    double way;  // 1 when the corner lies along the panel's x axis, −1 when against it
    double wing = 0, trim = 0;

    Vec3 toward() const { return pose.basis[0] * way; }

    // Lays the wing from the panel's edge to the corner. The panel gives way when that is short.
    bool fit(double to_corner, double gap) {
      // Only works out wing and trim; cut applies them. With the corner 0.7 m from the middle of a
      // 1 m panel and a gap of 0.02 m, 0.7 − 0.5 − 0.015 leaves 0.185 m. The panel then gives
      // 0.025 m to bring the wing to 0.21 m. An edited panel isn't trimmed, so its wing would stay
      // at 0.185 m, which is still long enough.
      constexpr double SEAM = 0.015, SHORTEST_WING = 0.21;
      const double width = panel.real("width");
      const double free = to_corner - width / 2 - std::min(SEAM, gap);
      if (!is_edited(panel)) trim = std::max(0.0, SHORTEST_WING - free);
      wing = free + trim;
      return wing >= SHORTEST_PANEL && wing <= Plate::MAX_WIDTH &&
             (trim == 0 || width - trim >= SHORTEST_PANEL);
    }
    void cut(std::span<const MountFrame> frames) {  // its far end stays where it is
      if (trim == 0) return;
      panel.set("width", panel.real("width") - trim);
      // A panel loses width evenly at both ends, so its middle moves away from the corner by half
      // of what is cut.
      Plate::move(panel, frames, pose.origin - toward() * (trim / 2));
    }
  };

  // Empty when the two don't meet well; they are left as they are then.
  Dict connect(const Dict& flank, const Dict& across, const Place& place, double end,
               std::string& problem) const {
    // Limits in metres and sines: a difference in height, the slope of a panel's long axis, the
    // angle between the two, and the distance to the corner.
    constexpr double UNEVEN = 0.1, TILTED = 0.07, FLAT = 0.28, NEAREST = 0.04;
    const Transform beside = pose(flank), before = pose(across);
    // Picks the sign that makes the panel's x axis point to the end in question; the other arm
    // points to the side in the same way.
    Arm a{flank, beside, beside.basis[0].z * end > 0 ? 1.0 : -1.0};
    Arm b{across, before, before.basis[0].x * place.side > 0 ? 1.0 : -1.0};
    if (std::abs(beside.origin.y - before.origin.y) > UNEVEN || std::abs(a.toward().y) > TILTED ||
        std::abs(b.toward().y) > TILTED)
      return {};

    // Where the middle lines of the two cross.
    const auto level = [](const Vec3& v) { return Vec2(v.x, v.z); };
    const Vec2 way_a = level(a.toward()), way_b = level(b.toward());
    const Vec2 between = level(before.origin - beside.origin);
    const double sine = cross(way_a, way_b);
    // Below 0.28, about 16 degrees, the lines are nearly parallel and would cross far away or not
    // at all.
    if (std::abs(sine) < FLAT) return {};
    // Solves beside + a · to_a = before + b · to_b on the ground plane. A side panel at x 1.8, z 3
    // and an end panel at x 1, z 3.7 meet at 1.8, 3.7, so the distances are 0.7 and 0.8. A
    // negative one means that the lines cross behind that panel.
    const double to_a = cross(between, way_b) / sine, to_b = cross(between, way_a) / sine;
    if (to_a < NEAREST || to_b < NEAREST || !a.fit(to_a, settings_.gap) || !b.fit(to_b, settings_.gap))
      return {};
    // The corner hangs on the same face as the side panel.
    const MountFrame* frame = Plate::frame_for(*frames_, flank.dict("mount"));
    if (!frame || !frame->present) return {};

    // The first wing is the plate's width and the second its return_width, so each can differ.
    Dict corner = make_panel(settings_.group, place, a.wing);
    corner.set("height", std::min(flank.real("height"), across.real("height")));
    corner.set("corner", Dict{{"return_width", b.wing},
                              {"along", -a.way},
                              {"across", -b.way},
                              {"turn", degrees(signed_angle(beside.basis[0], before.basis[0], UP))}});
    Vec3 at = beside.origin + a.toward() * to_a;
    // The two may differ by up to 0.1 m in height; the corner takes the mean.
    at.y = (beside.origin.y + before.origin.y) / 2;
    External::install(corner, *frame, External::mount_point(flank, *frame), {beside.basis, at});
    // Checked after the install, since the test reads the corner's pose.
    if (settings_.keep_clear && meets_gear(corner)) {
      problem = "部分转角会碰到行走机构，已留空。";
      return {};
    }
    // The neighbours are shortened only now, after the last refusal, so a rejected corner leaves
    // both at full width.
    a.cut(*frames_);
    b.cut(*frames_);
    return corner;
  }

  // ---- Closing

  Transform pose(const Dict& part) const { return Plate::pose(part, *frames_); }

  void finish() {
    for (const Dict& part : plan_.parts) {
      const Shared<External::Layout> layout = External::layout(part);
      for (std::string& text : Clearance::warnings(context_, part, pose(part), *layout))
        plan_.notes.push_back(std::move(text));
      plan_.mass += External::metrics(part, *frames_, layout.get()).mass;
    }
  }

  const Dict design_;
  // A reference, so the context must outlive the planner.
  const DesignContext& context_;
  const Settings settings_;
  const bool keep_;
  const Shared<MountFrames> frames_;
  const Shared<std::vector<Box>> gear_;
  const Box hull_;
  const double middle_, support_height_;  // of the panels, vehicle space
  // As they stood when planning began: the source of kept ids and of the player's edits.
  const std::map<Place, Dict> members_;
  double from_ = 0, to_ = 0;  // the stretch that is covered
  std::vector<Segment> side_segments_;
  Plan plan_;
};

}  // namespace

// ---- What all kinds share

Place place_of(const Dict& part) {
  const Dict external = part.dict("external");
  // A plate without a place reads side 0, slot −1, the same slot that release_group writes.
  return {int(external.whole("side")), int(external.whole("slot", -1))};
}

std::map<Place, Dict> installed(const Dict& design, int group) {
  std::map<Place, Dict> members;
  // Group 0 means plates on their own, which are no members of one another's group.
  if (group <= 0) return members;
  for (const Dict& part : records(design, "armor"))
    if (group_of(part) == group) members.emplace(place_of(part), part);
  return members;
}

bool emptied(const Dict& group, const Place& place) {
  // The pair must be in the order in which leave_empty writes it, side first.
  return group.array("removed").contains(Array{place.side, place.slot});
}

void take_over(Dict part, const std::map<Place, Dict>& installed) {
  const auto member = installed.find(place_of(part));
  // An id of 0 makes install_group number the plate as a new one.
  part.set("id", double(member == installed.end() ? 0 : id_of(member->second)));
}

Dict make_panel(const Dict& group, const Place& place, double width) {
  Dict plate = External::fresh(int(group.whole("kind")));
  plate.set("width", width);
  for (const char* key : {"height", "thickness", "material"}) plate.set(key, group[key]);
  plate.dict("external")
      .merge({{"group", group["id"]},
              {"slot", double(place.slot)},
              {"side", double(place.side)},
              {"flip", place.side > 0}});
  External::set_shape(plate, int(group.whole("shape")));
  return plate;
}

// The faces are copied, and spots found on them point into the copy. The caller has to keep it
// while it uses such a spot.
MountFrames hull_faces(std::span<const MountFrame> frames, const Vec3& out, double least) {
  MountFrames faces;
  for (const MountFrame& frame : frames)
    if (frame.host == 0 && frame.present && frame.face != Armor::FLOOR && dot(frame.basis[2], out) > least)
      faces.push_back(frame);
  return faces;
}

std::optional<MountSpot> support(std::span<const MountFrame> faces, const Vec3& from, const Vec3& out,
                                 const Vec3& otherwise) {
  const std::optional<MountSpot> ahead = External::face_inward(faces, 0, from, out);
  return ahead ? ahead : Plate::nearest(faces, otherwise);
}

Box hull_bounds(std::span<const MountFrame> frames) {
  // The box starts as a point at the origin, so it contains the origin in any case, and it has no
  // size when the hull has no frames.
  Box box{Vec3(0.0), Vec3(0.0)};
  for (const MountFrame& frame : frames) {
    if (frame.host != 0) continue;
    for (const Vec2& corner : frame.polygon) box.add(frame.to_vehicle(corner));
  }
  return box;
}

// The normal must be level and of length 1 for the three axes to be perpendicular. A vertical one
// would give a cross product of 0, which has no direction. For a normal to the right, the x axis
// points to the front.
Basis side_basis(const Vec3& normal) {
  return {normalized(cross(UP, normal)), UP, normal};
}

// Chooses the planner by kind. `keep` reaches the long kinds and the rows; full-length kinds are
// planned without it.
Plan plan(const DesignContext& context, const Dict& group, bool keep) {
  const int kind = int(group.whole("kind"));
  if (External::is_long(kind)) return plan_covers(context, group, keep);
  if (External::is_full_length(kind)) return plan_full_length(context, group);
  return RowPlanner(context, group, keep).plan();
}

}  // namespace tess::ProtectionLayout
