/*
 * Collects the values along one axis at which a moved part lines up with something: its host's
 * centre plane, its seat, its neighbours or the ground below it. Wheels have a search of their
 * own, while other parts go through `Search`, which gathers targets first. For modules,
 * accessories and armour it then drops those where the part would run into another of its list.
 * Values are positions of the part's reference point, so targets found for an edge of its box are
 * converted.
 */
#include "workshop/planning/snap.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Snap {

namespace {

constexpr double BESIDE = 0.08, IN_LINE = 0.18, BASELINE = 0.14;  // penalties

// ---- Road wheels

std::vector<Target> wheel_targets(const Dict& design, const Part& moved, Axis axis) {
  constexpr double NEAR = 0.46;  // m
  const Array sides = design.array("wheels");
  const Dict wheel = sides.array(moved.side).dict(moved.index);
  // Across the vehicle the side alone decides: the track's centre lies at the same offset left and
  // right, negative on side 0.
  if (axis == ACROSS) {
    const double offset = design.dict("running").real("offset");
    return {{moved.side == 0 ? -offset : offset, "对齐履带中心"}};
  }
  std::vector<Target> targets;
  const int other_side = 1 - moved.side;
  const double length = design.dict("hull").real("length");
  for (const Dict& other : records(sides.array(other_side))) {
    // A wheel's z is a share of the hull's length. On a 6 m hull, wheels 0.05 apart are 0.30 m
    // from each other and match, while 0.08 makes 0.48 m and is too far.
    if (std::abs(other.real("z") - wheel.real("z")) * length > NEAR) continue;
    targets.push_back({Design::wheel_center(design, other_side, other)[axis], "对齐对侧轮轴"});
  }
  if (axis == UPWARD) {
    const double height = Design::suspension_height(design) - Design::wheel_rest(design, wheel);
    targets.push_back({height, "对齐悬挂基线", BASELINE});
  }
  return targets;
}

// ---- Boxes

int host_in(std::string_view list, const Dict& part) {
  if (list == "accessories") return Addons::host(part);
  return part.has("turret_id") ? host_of(part) : mount_host(part);
}

Box accessory_box(const DesignContext& context, const Dict& part, std::span<const MountFrame> frames) {
  const Vec3 size = Addons::base_size(part) * Addons::stretch(part);
  // A standing accessory has its origin at its foot, so one 0.4 m high reaches from 0 to 0.4 and
  // not from −0.2 to 0.2.
  const Box box = Box::around(Vec3(0, Addons::stands(part) ? size.y / 2 : 0, 0), size);
  return transformed(box, Addons::pose(part, frames, context));
}

// How far apart they are, seen along the axis.
double cross_gap(const Box& a, const Box& b, Axis axis) {
  // Where the boxes overlap the gap is 0. The chosen axis is left out, so gaps of 0.3, 0 and 0.4
  // seen along z give 0.3.
  Vec3 gap = glm::max(glm::max(a.low - b.high, b.low - a.high), Vec3(0.0));
  gap[axis] = 0;
  return length(gap);
}

// ----

class Search {
 public:
  Search(const DesignContext& context, const Part& moved, Axis axis, std::span<const MountFrame> frames)
      : context_(context),
        list_(moved.list),
        axis_(axis),
        frames_(frames),
        items_(context.design.array(moved.list)),
        index_(moved.index),
        part_(items_.dict(moved.index)),
        host_(host_in(moved.list, part_)),
        point_(moved.point) {}

  std::vector<Target> run() {
    add_center_plane();
    // Takes the turret's own height offset back out: a point at 2.1 with an offset of 0.3 leads to
    // 1.8.
    if (list_ == "turrets" && axis_ == UPWARD) add(point_.y - part_.vec3("p").y, "落座车顶");
    if (list_ == "guns") {
      // A new gun on the same host shows where the mount puts it by default.
      const Dict fresh = WeaponLayout::new_gun(host_);
      add(WeaponLayout::gun_pose(context_, fresh).origin[axis_], "对齐炮座");
    }
    if (list_ == "modules" && is_drive(module_kind(part_))) add_seat();
    if (list_ != "modules" && list_ != "accessories" && list_ != "armor") return targets_;

    // The order matters: neighbours and ground measure from `box_`, and add_neighbors() also fills
    // the obstacles that drop_collisions() tests against.
    box_ = box_of(part_);
    add_neighbors();
    if (axis_ == UPWARD) add_ground();
    drop_collisions();
    return targets_;
  }

 private:
  void add(double value, std::string_view label, double penalty = 0) {
    targets_.push_back({value, label, penalty});
  }
  // With the given side of the part's box at `value`.
  void add_at(double value, double edge, std::string_view label, double penalty = 0) {
    // A point at 1.0 whose box ends at 1.2 must go to 1.3 for that edge to reach 1.5.
    add(point_[axis_] + value - edge, label, penalty);
  }

  void add_center_plane() {
    constexpr double LEAST = 0.55;  // of the way along the axis that leads across the host
    const Transform host = WeaponLayout::host_pose(context_, host_);
    const Vec3& lateral = host.basis[0];
    // Moving along the axis must be able to reach the plane within a sensible distance. With the
    // host turned by 45° a point 0.2 m off the plane travels 0.28 m; at 60° the share along x is
    // 0.5 and there is no target.
    if (axis_ == UPWARD || std::abs(lateral[axis_]) < LEAST) return;
    add(point_[axis_] - dot(lateral, point_ - host.origin) / lateral[axis_],
        host_ == 0 ? "对齐车体中心" : "对齐炮塔中心");
  }

  void add_seat() {
    // With its own offset at zero, the pose is that of the seat itself.
    Dict seated = part_.copy();
    seated.set("p", numbers(Vec3(0.0)));
    add(Design::part_pose(context_, seated).origin[axis_], "对齐机构安装位");
  }

  Box box_of(const Dict& part) const {
    if (list_ == "modules") return Design::world_bounds(context_, part);
    return list_ == "armor" ? armor_box(part, frames_) : accessory_box(context_, part, frames_);
  }

  bool is_neighbor(const Dict& other, const Box& box) const {
    constexpr double NEAR = 0.3;  // m
    // Only parts on the same host count, and only if they are within 0.3 m when seen along the
    // axis; modules must also share the zone, and armour the face.
    if (host_in(list_, other) != host_ || cross_gap(box_, box, axis_) > NEAR) return false;
    if (list_ == "modules") return other["zone"] == part_["zone"];
    const auto face = [](const Dict& plate) { return plate.dict("mount").whole("face", -1); };
    return list_ != "armor" || face(other) == face(part_);
  }

  void add_neighbors() {
    constexpr double SPACING = 0.02;  // m
    // Upward, only armour is lined up edge to edge; other parts get just the neighbour's middle.
    const bool beside = axis_ != UPWARD || list_ == "armor";
    for (int i = 0; i < int(items_.size()); ++i) {
      if (i == index_) continue;
      const Dict other = items_.dict(i);
      const Box box = box_of(other);
      // Stored before the neighbour test, since a part on another host or face can still be in the
      // way.
      obstacles_.push_back(box);
      if (!is_neighbor(other, box)) continue;
      add_at(box.center()[axis_], box_.center()[axis_], "对齐相邻部件", IN_LINE);
      if (!beside) continue;
      // The spacing stays between the two: if the neighbour begins at 1.0, this part ends at 0.98.
      add_at(box.low[axis_] - SPACING, box_.high[axis_], "对齐部件边缘", BESIDE);
      add_at(box.high[axis_] + SPACING, box_.low[axis_], "对齐部件边缘", BESIDE);
    }
  }

  void add_ground() {
    constexpr double ABOVE_ROOF = 0.009, ABOVE_FLOOR = 0.008;  // m
    const double bottom = box_.low.y;
    if (list_ == "accessories" && !part_.has("mount"))
      add_at(WeaponLayout::roof(context_, ArmorSide::OUTER, point_) + ABOVE_ROOF, bottom, "贴合车顶");
    if (list_ != "modules" || is_drive(module_kind(part_)) || part_.has("wall")) return;
    // Heights in a turret's own space, turned into vehicle space.
    const auto above = [&](int host, double height) {
      return (WeaponLayout::host_pose(context_, host) * Vec3(0, height, 0)).y;
    };
    const std::string zone = part_.text("zone", "hull");
    if (zone == "hull")
      add_at(Hull::cabin_floor(context_, 0) + ABOVE_FLOOR, bottom, "贴合舱底");
    else if (zone == "turret")
      add_at(above(host_, Hull::cabin_floor(context_, host_)) + ABOVE_FLOOR, bottom, "贴合炮塔底板");
    else if (module_kind(part_) == ModuleKind::CAROUSEL_LOADER)
      add_at(above(host_, Design::autoloader_ring_floor(context_, host_)), bottom, "贴合座圈下方舱底");
  }

  void drop_collisions() {
    std::vector<Box> boxes{box_};
    // A carousel loader is tested by its separate boxes, so the empty room inside its overall
    // bounds does not rule a target out.
    if (list_ == "modules" && module_kind(part_) == ModuleKind::CAROUSEL_LOADER)
      boxes = Design::module_boxes(context_.design, part_, Design::part_pose(context_, part_));
    std::erase_if(targets_, [&](const Target& target) {
      Vec3 way{0.0};
      way[axis_] = target.value - point_[axis_];
      return std::ranges::any_of(boxes, [&](const Box& box) {
        const Box there{box.low + way, box.high + way};
        return std::ranges::any_of(obstacles_, [&](const Box& other) { return overlaps(there, other); });
      });
    });
  }

  const DesignContext& context_;
  const std::string_view list_;
  const Axis axis_;
  const std::span<const MountFrame> frames_;
  // Members are initialised in the order they are declared: `part_` is read from `items_`, and
  // `host_` from `part_`, so these must keep their order.
  const Array items_;
  const int index_;
  const Dict part_;
  const int host_;
  const Vec3 point_;
  Box box_;
  std::vector<Box> obstacles_;
  std::vector<Target> targets_;
};

}  // namespace

std::vector<Target> targets(const DesignContext& context, const Part& moved, Axis axis,
                            std::span<const MountFrame> frames) {
  if (moved.list == "wheels") return wheel_targets(context.design, moved, axis);
  return Search(context, moved, axis, frames).run();
}

Box armor_box(const Dict& part, std::span<const MountFrame> frames) {
  const Transform pose = Plate::pose(part, frames);
  if (part.has("era")) return ReactiveMounts::bounds(part, pose);
  // Thickness is stored in millimetres, the other two in metres.
  const Vec3 size{part.real("width"), part.real("height"), part.real("thickness") / 1000};
  return transformed(Box::around(Vec3(0.0), size), pose);
}

bool overlaps(const Box& a, const Box& b) {
  constexpr double SCRATCH = 0.012;  // m
  const Vec3 depth = glm::min(a.high, b.high) - glm::max(a.low, b.low);
  // Boxes overlap only if they share more than 12 mm along all three axes. Depths of 0.3, 0.2 and
  // 0.01 count as touching, and a gap makes its depth negative.
  return std::min({depth.x, depth.y, depth.z}) > SCRATCH;
}

}  // namespace tess::Snap
