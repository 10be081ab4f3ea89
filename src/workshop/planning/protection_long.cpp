// Side skirts in one piece: track covers, and the older skirts that wrap round the track.

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/protection_group.hpp"

namespace tess::ProtectionLayout {

namespace {

// Covers shorter than this are refused, while wrapped skirts are widened to it.
constexpr double SHORTEST = 0.75;  // m

// What skirts in one piece are fitted to.
struct Chassis {
  // Fields are initialised in the order written here. `hull` is made from `frames`, which
  // therefore has to stay above it.
  const DesignContext& context;
  const Shared<MountFrames> frames = Plate::frames(context, true);
  const Shared<std::vector<Box>> gear = Clearance::running_space(context);
  const Box hull = hull_bounds(*frames);
  const double ground = -RunningLayout::resting_height(context.design);
};

// Its settings, read once.
struct Settings {
  const Dict& group;
  const double height = group.real("height"), depth = group.real("thickness") / 1000;
  const double lean = radians(group.real("lean")), scale = group.real("length_scale", 1);
  const double lateral = group.real("lateral"), ground_gap = group.real("ground_gap");
  const double front_extension = group.real("front_extension"), rear_extension = group.real("rear_extension");

  std::vector<int> sides() const {
    if (group.flag("mirror")) return {-1, 1};
    return {group.whole("side") < 0 ? -1 : 1};
  }
  Basis axes(int side) const {  // leaning out at the top
    const Basis upright = side_basis(RIGHT * double(side));
    return rotation(upright[0], lean) * upright;
  }
};

bool has_track(const Dict& design, int side) {
  return TrackWheels::has_belt(design, side > 0 ? 1 : 0);
}

// ---- Track covers

// Empty where the side can't take one.
Dict cover(const Chassis& chassis, const Settings& settings, int side) {
  constexpr double BEYOND = 0.07, SHALLOW = 0.08;
  const Vec3 out = RIGHT * double(side);
  const Box gear = Clearance::track_envelope(side, *chassis.gear).span;
  if (!has_track(chassis.context.design, side) || gear.empty()) return {};
  // The cover is centred on the gear and passes it by 0.105 m and half its thickness at each end.
  // For 4 m of gear, scale 1 and 10 mm that makes 2 + 0.105 + 0.005 = 2.11 m. The extensions then
  // move each end on its own.
  const double half = gear.size().z * settings.scale / 2 + 0.105 + settings.depth / 2;
  const double front = gear.center().z - half - settings.front_extension;
  const double rear = gear.center().z + half + settings.rear_extension;
  const MountFrames faces = hull_faces(*chassis.frames, out, 0.18);
  if (rear - front < SHORTEST || faces.empty()) return {};

  const double tilt = std::sin(settings.lean);
  // Distance of the cover's centre from the vehicle's middle. The wider of hull and gear decides;
  // half of what lean and thickness take up sideways is added, so that the inner side keeps 5.5 cm
  // plus `lateral`.
  const double wall = std::max(reach(chassis.hull, out), reach(gear, out)) + 0.055 + settings.lateral +
                      std::abs(tilt) * settings.height / 2 + settings.depth / 2;
  const double roof = clamp(wall + reach(gear, -out) + 0.03, 0.14, 4.5);
  // The higher of two demands: the asked gap and height above the ground, or room above the gear.
  // Where the gear decides, the whole cover rises and its ground gap comes out larger than asked.
  const double top = std::max(chassis.ground + settings.ground_gap + settings.height,
                              gear.high.y + 0.095 + settings.depth / 2 + roof * std::max(0.0, tilt));
  Dict folds = Long::cover_for(int(settings.group.whole("kind")));
  folds.set("ribs", settings.group["count"]);
  folds.set("reach", roof);
  // An end that stops short of the gear, or passes it by less than 7 cm, gets the shallow drop in
  // place of whatever the kind brings.
  if (front > gear.low.z - BEYOND) folds.set("front_drop", SHALLOW);
  if (rear < gear.high.z + BEYOND) folds.set("rear_drop", SHALLOW);

  const Vec3 center{side * wall, top - settings.height / 2, (front + rear) / 2};
  // The fixing is sought 6.5 cm below the cover's top, but no higher than 2 cm below the hull's,
  // since a cover may stand taller than the hull.
  const Vec3 anchor{center.x, std::min(top - 0.065, chassis.hull.high.y - 0.02), center.z};
  const std::optional<MountSpot> spot = support(faces, anchor, out, anchor);
  if (!spot) return {};
  Dict part = make_panel(settings.group, {side, 0}, std::min(rear - front, External::MAX_FULL_LENGTH));
  part.set("id", 0.0);
  part.set("skirt_cover", folds);
  External::install(part, *spot->frame, spot->point, {settings.axes(side), center});
  return part;
}

std::vector<Dict> covers(const Chassis& chassis, const Dict& group) {
  const Settings settings{group};
  std::vector<Dict> parts;
  for (const int side : settings.sides())
    if (const Dict part = cover(chassis, settings, side); !part.empty()) parts.push_back(part);
  return parts;
}

// ---- Older skirts

Polygon wrapped_outline(double width) {
  // Corners as fractions of width and height from the centre. The cuts along the width are meant
  // in metres, so they are divided by it, with a cap for short skirts: at 4 m the first is 0.39 /
  // 4 = 0.0975, at 1 m it is held to 0.22.
  return {{-0.5, -0.12},
          {-0.5 + std::min(0.39 / width, 0.22), -0.5},
          {0.5 - std::min(0.29 / width, 0.18), -0.5},
          {0.5, -0.2},
          {0.5, 0.34},
          {0.5 - std::min(0.16 / width, 0.1), 0.5},
          {-0.5 + std::min(0.18 / width, 0.11), 0.5},
          {-0.5, 0.31}};
}

struct Wrapped {
  Dict part;
  bool raised = false;  // above the height that was asked for
};

Wrapped wrapped(const Chassis& chassis, const Settings& settings, int side) {
  constexpr double NOTICEABLE = 0.015;
  const Vec3 out = RIGHT * double(side);
  const Box gear = Clearance::track_envelope(side, *chassis.gear).span;
  const double height = settings.height, depth = settings.depth;
  const double half = gear.size().z * settings.scale / 2, end = 0.07 + depth / 2;
  // The outer min and max keep both ends beyond the gear even when a scale below 1 or a negative
  // extension would uncover it; the length is capped afterwards.
  const double front = std::min(gear.center().z - half - end - settings.front_extension, gear.low.z - end);
  const double rear = std::max(gear.center().z + half + end + settings.rear_extension, gear.high.z + end);
  const double width = clamp(rear - front, SHORTEST, External::MAX_FULL_LENGTH);

  const double upright = std::cos(settings.lean), tilt = std::abs(std::sin(settings.lean));
  // Centre height that puts the lower edge at the asked gap. A leaning plate takes up height × cos
  // + thickness × sin. Upright, 0.6 m tall and with a gap of 0.4 m, its centre is 0.4 + 0.3 = 0.7
  // m above the ground.
  const double wanted = chassis.ground + settings.ground_gap + (height * upright + depth * tilt) / 2;
  const double y = std::max(wanted, gear.high.y + 0.065 - height * 0.455 * upright);
  const double away = std::max(reach(chassis.hull, out), reach(gear, out)) + 0.065 + settings.lateral +
                      (height * tilt + depth * upright) / 2;
  const Vec3 center{side * away, y, (front + rear) / 2};
  const Vec3 seat{center.x, std::min(y + height * 0.44, chassis.hull.high.y - 0.02), center.z};
  const MountFrames faces = hull_faces(*chassis.frames, out, 0.18);
  const std::optional<MountSpot> spot = support(faces, seat, out, seat);
  if (!spot) return {};

  Dict part = make_panel(settings.group, {side, 0}, width);
  part.set("id", 0.0);
  const Polygon outline = wrapped_outline(width);
  // The outline has its front at −0.5, which suits the left side seen from outside. On the right
  // local x runs forward, so mirroring keeps the same end in front.
  part.set("vertices", Hull::encoded(side > 0 ? mirrored(outline) : outline));
  External::install(part, *spot->frame, spot->point, {settings.axes(side), center});
  return {part, y > wanted + NOTICEABLE};
}

// ---- Closing

void weigh(Plan& plan, const Chassis& chassis, const Dict& part, const Transform& pose,
           const External::Layout& layout) {
  plan.parts.push_back(part);
  plan.mass += External::metrics(part, *chassis.frames, &layout).mass;
  for (std::string& text : Clearance::warnings(chassis.context, part, pose, layout))
    plan.notes.push_back(std::move(text));
}

void lower_to(std::optional<double>& gap, double height) {
  // A gap without a value counts as infinite, so the first plate sets it and later ones can only
  // lower it.
  gap = std::min(gap.value_or(INF), height);
}

}  // namespace

// Makes covers afresh from the settings and matches them by place with the plates that the group
// has. With `keep`, an edited cover isn't replaced but moved by as much as the new settings move
// its standard counterpart.
Plan plan_covers(const DesignContext& context, const Dict& group, bool keep) {
  const Dict& design = context.design;
  if (RoadLayout::active(design)) return {.problem = "请先安装履带行走机构。"};

  const Chassis chassis{context};
  const int id = id_of(group);
  const std::map<Place, Dict> members = installed(design, id);
  // Rows of panels of older designs give way to covers, on emptied sides too.
  const bool covered =
      std::ranges::all_of(members, [](const auto& member) { return External::is_covered(member.second); });

  // Where the stored settings put the covers: edited ones move along with a change.
  std::map<Place, Vec3> before;
  const Dict stored = WeaponLayout::find(design.array("skirt_groups"), id);
  const bool was_long = !stored.empty() && External::is_long(int(stored.whole("kind")));
  if (keep && was_long)
    for (const Dict& part : covers(chassis, stored))
      before.emplace(place_of(part), Plate::pose(part, *chassis.frames).origin);

  Plan plan;
  for (Dict part : covers(chassis, group)) {
    const Place place = place_of(part);
    // `covered` is true for a group without plates as well, so one that was emptied on both sides
    // stays empty.
    if (keep && was_long && covered && emptied(group, place)) continue;
    take_over(part, members);
    const auto member = members.find(place);
    const auto old = before.find(place);
    if (old != before.end() && member != members.end() && External::is_covered(member->second) &&
        is_edited(member->second)) {
      // Difference between the old and new standard places. When the new settings lift the
      // standard cover by 5 cm, one that the player had pushed 10 cm back rises 5 cm, stays 10 cm
      // back and keeps its own size.
      const Vec3 moved = Plate::pose(part, *chassis.frames).origin - old->second;
      part = member->second.copy();
      part.dict("external").set("kind", group["kind"]);
      Plate::move(part, *chassis.frames, Plate::pose(part, *chassis.frames).origin + moved);
    }
    const Transform pose = Plate::pose(part, *chassis.frames);
    const Shared<External::Layout> layout = Clearance::external_layout(context, part, pose);
    lower_to(plan.ground_gap, transformed(layout->bounds, pose).low.y - chassis.ground);
    weigh(plan, chassis, part, pose, *layout);
  }
  if (plan.parts.empty())
    plan.problem = "所选侧需要履带、至少两个负重轮和有效车体安装面，也可检查覆盖长度与间距。";
  return plan;
}

// There is no `keep` here: each skirt is made anew, and only the installed plate's id carries
// over. A side that fails leaves a note and doesn't hold up the other.
Plan plan_full_length(const DesignContext& context, const Dict& group) {
  const Dict& design = context.design;
  if (RoadLayout::active(design)) return {.problem = "全长侧裙需要履带行走机构。"};

  const Chassis chassis{context};
  const Settings settings{group};
  Plan plan;
  for (const int side : settings.sides()) {
    if (!has_track(design, side)) {
      plan.notes.push_back(Text::format("%s缺少履带或负重轮。", side > 0 ? "右侧" : "左侧"));
      continue;
    }
    auto [part, raised] = wrapped(chassis, settings, side);
    if (part.empty()) {
      plan.notes.emplace_back("该侧缺少可用的车体安装面。");
      continue;
    }
    for (const Dict& member : records(design, "armor")) {
      // A group that isn't installed has no id yet, so nothing may match it. The slot isn't
      // compared: if several plates stand on that side, the first in the list hands on its id.
      if (id_of(group) <= 0 || group_of(member) != id_of(group) || place_of(member).side != side) continue;
      part.set("id", member["id"]);
      break;
    }
    const Transform pose = Plate::pose(part, *chassis.frames);
    const double half =
        (settings.height * std::cos(settings.lean) + settings.depth * std::abs(std::sin(settings.lean))) / 2;
    lower_to(plan.ground_gap, pose.origin.y - half - chassis.ground);
    weigh(plan, chassis, part, pose, *Clearance::external_layout(context, part, pose));
    if (raised) plan.notes.emplace_back("已抬高侧裙，让安装压条避开履带上沿。");
  }
  if (plan.parts.empty()) plan.problem = "请在所选侧安装履带和至少两个负重轮，并保留车体安装面。";
  return plan;
}

}  // namespace tess::ProtectionLayout
