/*
 * Works out the space that moving wheels, belts, hatches, optics, guns and turrets take up, and
 * tests armour against it to produce the texts a player reads. Running gear is held in two forms:
 * plain boxes for quick tests and envelopes, and convex rooms that follow round wheels for plates.
 * Each list is built from the design once and kept in the notes of its context, so a changed
 * design needs a new context. Tests begin with boxes in vehicle space and go on to the real
 * outline where it is known. What they find is gathered as notes without repeats.
 */
#include "vehicle/compiler/clearance.hpp"

#include <algorithm>

#include "engine/core/polygon.hpp"
#include "engine/core/text.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Clearance {

namespace {

using Notes = std::vector<std::string>;

// A text that is already listed is dropped, so a finding made on several pieces or panels shows
// once, in the order of its first hit.
void note(Notes& notes, std::string text) {
  if (std::ranges::find(notes, text) == notes.end()) notes.push_back(std::move(text));
}

// ---- Running space

void add_wheel_spaces(std::vector<Box>& spaces, const Dict& design, int side) {
  const Dict running = design.dict("running");
  const double belt = running.real("belt_thickness"), track_width = running.real("width");
  const bool tracked = TrackWheels::has_belt(design, side);
  // The belt lies round the wheel, so its thickness counts as part of the wheel's reach: a belt of
  // 0.05 gives a margin of 0.09.
  const double margin = tracked ? 0.04 + belt : 0.03;
  const double travel = design.array("suspension").flag(side) ? running.real("travel") : 0;
  for (const Dict& wheel : records(design.array("wheels").array(side))) {
    const Vec3 center = Design::wheel_center(design, side, wheel);
    const double radius = wheel.real("radius") + margin;
    const double width = std::max(1.08 * track_width, wheel.real("width"));
    // Travel is split unevenly, 0.3 of it below the wheel and 0.7 above: 0.3 m gives 0.09 down and
    // 0.21 up. The box stays exactly two radii deep in z, from which room_around() gets the radius
    // back.
    spaces.push_back({center - Vec3(width / 2, radius + 0.3 * travel, radius),
                      center + Vec3(width / 2, radius + 0.7 * travel, radius)});
  }
  if (!tracked) return;
  for (const RunningLayout::EndSupport& support : RunningLayout::fixed_layout(design, side)) {
    // As high as it is deep, so room_around() finds no travel in it and makes a plain circle.
    const double across = 2 * (support.radius + belt + 0.055);
    spaces.push_back(
        Box::around(support.point, {std::max(1.1 * track_width, support.width), across, across}));
  }
}

// Where the belt runs above and below the wheels.
void add_belt_runs(std::vector<Box>& spaces, std::size_t first, double belt) {
  // The union starts at `first`, the first box of this side. Boxes of the other side would stretch
  // both strips across the whole hull.
  Box all;
  for (std::size_t i = first; i < spaces.size(); ++i) all.add(spaces[i]);
  // A belt of 0.02 would give 0.11 and is raised to 0.12; one of 0.05 gives 0.14.
  const double band = clamp(belt + 0.09, 0.12, 0.24);
  Box lower = all, upper = all;
  lower.high.y = all.low.y + band;
  upper.low.y = all.high.y - band;
  spaces.insert(spaces.end(), {lower, upper});
}

// A convex part of the room in which running gear moves.
struct Room {
  Box bounds;
  // Their normals point outwards, and a point is in the room when it is behind all of them.
  // meets() does not look at `bounds`; the caller compares those first because it is much cheaper.
  std::vector<Plane> walls;

  // Whether a closed surface reaches into it.
  bool meets(std::span<const Vec3> triangles, const Transform& pose) const {
    // Each triangle is cut by one wall after another. What is left after the last wall lies inside
    // the room, so one remaining scrap settles the answer.
    std::vector<Vec3> left;
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
      left = {pose * triangles[i], pose * triangles[i + 1], pose * triangles[i + 2]};
      for (std::size_t wall = 0; wall < walls.size() && !left.empty(); ++wall)
        left = clip(left, walls[wall], 0);
      if (!left.empty()) return true;
    }
    return false;
  }
};

// Within an outline that is seen from the side, z to the right.
Room room_within(const Box& bounds, const Polygon& outline) {
  // The outline has to be convex and counter-clockwise with z to the right and y up. Its bottom
  // edge then runs along (1, 0) and gets the normal (0, -1, 0), which points down and out. The
  // other direction would turn the walls inwards and leave no room.
  Room room{bounds, {Plane::through(bounds.high, RIGHT), Plane::through(bounds.low, -RIGHT)}};
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const Vec2 from = outline[i], way = outline[(i + 1) % outline.size()] - from;
    room.walls.push_back(Plane::through(Vec3(0, from.y, from.x), normalized(Vec3(0, -way.x, way.y))));
  }
  return room;
}

// What a wheel fills, or a belt that runs around some of them.
Room room_around(std::span<const Box> wheels) {
  constexpr int STEPS = 24;
  Box bounds;
  Polygon rims;
  for (const Box& wheel : wheels) {
    bounds.add(wheel);
    const double radius = wheel.size().z / 2;  // the rest of its height is travel
    for (int i = 0; i < STEPS; ++i) {
      const Vec2 out(std::cos(TAU * i / STEPS), std::sin(TAU * i / STEPS));
      // The lower half of the rim is drawn round the lowest place of the wheel and the upper half
      // round the highest. With radius 0.4 and travel 0.3 the box reaches 0.49 below the axle and
      // 0.61 above, so the two centres are 0.09 below and 0.21 above it.
      const double middle = out.y < 0 ? wheel.low.y + radius : wheel.high.y - radius;
      rims.push_back(Vec2(wheel.center().z, middle) + out * radius);
    }
  }
  // Round one wheel the hull is an upright oval; round a whole side it is the shape of a taut
  // belt, with the gaps between the wheels filled.
  return room_within(bounds, convex_hull(rims));
}

// A belt makes one room of a whole side. Without a belt each wheel has its own, so a plate may
// reach down between two wheels. Road axles use the extent of each side as a plain block.
std::vector<Room> build_running_rooms(const Dict& design) {
  std::vector<Room> rooms;
  if (RoadLayout::active(design)) {
    for (const Dict& axle : records(design.dict("road"), "axles")) {
      for (const int side : {0, 1}) {
        const Box box = RoadLayout::extent(axle, side);
        const Vec2 low(box.low.z, box.low.y), high(box.high.z, box.high.y);
        rooms.push_back(room_within(box, {low, {high.x, low.y}, high, {low.x, high.y}}));
      }
    }
    return rooms;
  }
  for (const int side : {0, 1}) {
    std::vector<Box> wheels;
    add_wheel_spaces(wheels, design, side);
    if (TrackWheels::has_belt(design, side))
      rooms.push_back(room_around(wheels));
    else
      for (const Box& wheel : wheels) rooms.push_back(room_around({&wheel, 1}));
  }
  return rooms;
}

// The coarser form of the same gear, as boxes. The wheels of a side come before its belt runs, an
// order on which track_envelope() relies.
std::vector<Box> build_running_space(const Dict& design) {
  std::vector<Box> spaces;
  if (RoadLayout::active(design)) {
    for (const Dict& axle : records(design.dict("road"), "axles"))
      for (const int side : {0, 1}) spaces.push_back(RoadLayout::extent(axle, side));
    return spaces;
  }
  for (const int side : {0, 1}) {
    const std::size_t first = spaces.size();
    add_wheel_spaces(spaces, design, side);
    if (TrackWheels::has_belt(design, side))
      add_belt_runs(spaces, first, design.dict("running").real("belt_thickness"));
  }
  return spaces;
}

// ---- Equipment space

Space hatch_space(const DesignContext& context, const Dict& hatch) {
  const Vec3 center = WeaponLayout::host_pose(context, host_of(hatch)) * hatch.vec3("p");
  const double width = hatch.real("width"), length = hatch.real("length");
  // An opened lid needs height in proportion to its length: 0.6 long and 0.1 high gives 0.432 +
  // 0.1 = 0.532. Without a lid 0.12 takes the place of the first term.
  const double lift = (hatch.flag("lid") ? 0.72 * length : 0.12) + hatch.real("height");
  const Vec3 size{1.26 * width, lift, 1.36 * length};
  // Raised by 0.44 of its height, the box begins 0.06 of it below the hatch and ends 0.94 above.
  return {"舱门／指挥塔开启空间", Box::around(center + UP * (0.44 * lift), size)};
}

// The kind has to be one that Addons::spec() knows, as its result is used unchecked. The label is
// a view of that entry's name, not of the local `kind`.
Space accessory_space(const DesignContext& context, const Dict& part, const MountFrames& frames) {
  const std::string kind = part.text("type");
  const double room = kind == Smoke::KIND ? 1.32 : 1;
  const Vec3 size = Addons::base_size(part) * Addons::stretch(part) * room;
  return {Addons::spec(kind)->name,
          transformed(Box::around(Vec3(0.0), size), Addons::pose(part, frames, context))};
}

Space radiator_space(const DesignContext& context, const Dict& part) {
  Vec3 center = Design::part_pose(context, part).origin, size = Design::module_size(part, context.design);
  // The module's own height does not matter here: the slab lies on the outer roof above it, from
  // about 0.03 below that surface to 0.16 above.
  center.y = WeaponLayout::roof(context, ArmorSide::OUTER, center);
  size.y = 0.19;
  return {"散热口及上方空气间隙", Box::around(center + UP * (0.35 * size.y), size)};
}

Space gun_space(const DesignContext& context, const Dict& gun) {
  const double barrel = Arms::barrel_length(gun);
  // The gun points along -z, so the box runs forward from its origin. Its height grows with the
  // barrel to cover elevation: 4 m gives 0.28 + 1.2 = 1.48, half above and half below the axis.
  const Box sweep = Box::around({0, 0, -barrel / 2}, {0.23, 0.28 + 0.3 * barrel, barrel});
  return {"武器俯仰空间", transformed(sweep, WeaponLayout::gun_pose(context, gun))};
}

Space turret_space(const DesignContext& context, const Dict& turret) {
  // The diagonal is the widest reach in any heading, so a square of that side covers a full turn:
  // 2 by 2.4 gives about 3.12.
  const double across = std::hypot(turret.real("width"), turret.real("length")),
               height = turret.real("height");
  const Vec3 center = WeaponLayout::turret_pose(context, turret).origin + UP * (0.45 * height);
  // Reaches from 0.03 to 0.87 of the turret's height. The id lets note_equipment() leave out the
  // armour that turns with this turret.
  return {"炮塔回转空间", Box::around(center, {across, 0.84 * height, across}), id_of(turret)};
}

std::vector<Space> build_equipment_space(const DesignContext& context) {
  const Shared<MountFrames> frames = Plate::frames(context, true);
  const Dict& design = context.design;
  std::vector<Space> spaces;
  for (const Dict& hatch : records(design, "hatches")) spaces.push_back(hatch_space(context, hatch));
  for (const Dict& optic : records(design, "optics")) {
    const MountFrame* frame = Plate::frame_for(*frames, optic.dict("mount"));
    // The frame is followed below only after this test has passed; an optic that does not fit its
    // mount takes up no room.
    if (!Observation::fits(optic, frame)) continue;
    const Vec3 size = Observation::DEVICES[optic.whole("type")].size * 1.14;
    spaces.push_back({"观察装置", Box::around(Observation::surface(optic, *frame), size)});
  }
  for (const Dict& part : records(design, "accessories"))
    if (part.is("type", Smoke::KIND) || Addons::is_exhaust(part.text("type")))
      spaces.push_back(accessory_space(context, part, *frames));
  for (const Dict& part : records(design, "modules"))
    if (module_kind(part) == ModuleKind::RADIATOR && part.is("zone", "hull"))
      spaces.push_back(radiator_space(context, part));
  for (const Dict& gun : records(design, "guns")) spaces.push_back(gun_space(context, gun));
  // A turret on any other mount gets no sweep, since the space stands for a full turn on a ring.
  for (const Dict& turret : records(design, "turrets"))
    if (WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING)
      spaces.push_back(turret_space(context, turret));
  return spaces;
}

// ---- What inside modules keep clear of

struct Interior {
  std::vector<Space> modules;
  std::vector<Box> breeches;
};

// Built at the first call and owned by the notes of the context, so the reference is good as long
// as they are. The labels are views and need names that live equally long.
const Interior& interior(const DesignContext& context) {
  return context.notes<Once<Interior>>().get([&] {
    Interior found{.breeches = Design::gun_sweep(context)};
    for (const Dict& part : records(context.design, "modules"))
      found.modules.push_back(
          {Design::module_spec(module_kind(part)).name, Design::world_bounds(context, part)});
    return found;
  });
}

// ---- Tests in the space of the part

// The contour is a polygon in x and y; a notch in it leaves room for the obstacle.
bool meets_contour(const Box& panel, std::span<const Vec3> contour, const Box& obstacle) {
  // Depth counts just in this box test; from here on the work is flat, in x and y.
  if (!panel.overlaps(obstacle)) return false;
  std::vector<Vec3> common(contour.begin(), contour.end());
  for (const Vec2& side : {Vec2(1, 0), Vec2(-1, 0), Vec2(0, 1), Vec2(0, -1)}) {
    // The corner farthest along `side` gives the limit of the cut: high.x for (1, 0) and -low.x
    // for (-1, 0). After four cuts the contour is reduced to its part within the obstacle's
    // rectangle.
    const Vec3 edge = obstacle.support({side, 0});
    common = clip_flat(common, side, dot(side, Vec2(edge)), 0);
    if (common.empty()) return false;
  }
  return std::abs(area_vector(common).z) > 1e-9;  // bridges across a notch have none
}

// Equipment of one name is mentioned once, however much of it is in the way. A
// turret's own parts turn with it.
template <class Meets>
void note_equipment(Notes& notes, const DesignContext& context, int host, std::string_view pattern,
                    Meets meets) {
  // A label that has been reported is skipped before `meets` runs, which spares the costly test
  // for the rest of its kind.
  std::vector<std::string_view> known;
  for (const Space& space : *equipment_space(context)) {
    // Zero means both "no turret sweeps this" and "mounted on the hull". Without the first
    // condition armour on the hull would match every space that is not a turret's, and none of
    // them would be reported.
    const bool own_sweep = space.turret != 0 && space.turret == host;
    if (own_sweep || std::ranges::find(known, space.label) != known.end() || !meets(space.bounds)) continue;
    known.push_back(space.label);
    note(notes, Text::format(pattern, space.label));
  }
}

// Whether a composite module really reaches into a box, and not only its bounds.
class ModuleProbe {
 public:
  // Holds a reference, so the layout has to outlive the probe. The inverse suits a pose that turns
  // and moves but does not scale.
  explicit ModuleProbe(const Composite::Layout& layout)
      : layout_(layout),
        outer_(transformed(layout.bounds, layout.pose)),
        to_module_(layout.pose.rigid_inverse()) {}

  const Box& outer() const { return outer_; }

  bool meets(const Box& obstacle) const {
    if (!outer_.overlaps(obstacle)) return false;
    // The box that encloses the turned obstacle, so for a slanted module it is somewhat larger
    // than the obstacle itself.
    const Box local = transformed(obstacle, to_module_);
    return std::ranges::any_of(layout_.covers, [&](const Composite::Run& run) {
      return run.bounds.overlaps(local) &&
             std::ranges::any_of(run.convexes, [&](const std::vector<Vec3>& cell) {
               // The first half of a cell's points is one face, taken as its contour; the
               // thickness comes from the box round all of them.
               return meets_contour(Box::of(cell), std::span(cell).first(cell.size() / 2), local);
             });
    });
  }
  bool meets_any(std::span<const Box> obstacles) const {
    return std::ranges::any_of(obstacles, [&](const Box& box) { return meets(box); });
  }

 private:
  const Composite::Layout& layout_;
  Box outer_;
  Transform to_module_;
};

void check_inside(Notes& notes, const DesignContext& context, int host, const ModuleProbe& probe) {
  const Interior& room = interior(context);
  for (const Space& module : room.modules)
    if (probe.meets(module.bounds))
      note(notes, Text::format("侵入%s空间。可减薄、移动或开避让槽。", module.label));
  if (probe.meets_any(room.breeches)) note(notes, "接近炮尾俯仰／后坐区。可调整模块位置或开槽。");
  const double ring = host == 0 ? 0 : WeaponLayout::ring_aperture(context.structure(host));
  if (ring <= 0) return;
  // A square slab round the host's origin, as wide as the ring: an aperture of 0.9 gives 1.8 by
  // 1.8, from 0.06 below to 0.09 above.
  const Box passage{{-ring, -0.06, -ring}, {ring, 0.09, ring}};
  if (probe.meets(transformed(passage, WeaponLayout::host_pose(context, host))))
    note(notes, "接近座圈通道。可将装甲抬高或缩小。");
}

void check_outside(Notes& notes, const DesignContext& context, int host, const ModuleProbe& probe) {
  if (probe.meets_any(*running_space(context)))
    note(notes, "侵入轮胎、履带或悬挂运动空间。可缩短、抬高或开槽。");
  const bool turns =
      host != 0 && WeaponLayout::mount_mode(context.structure(host)) == WeaponLayout::MountMode::RING;
  // A module may hang 2.5 cm below the roof before it counts: with the roof at 1.5 the warning
  // starts under 1.475. The hull's own modules do not turn and are left out.
  if (turns && probe.outer().low.y < WeaponLayout::roof(context) - 0.025)
    note(notes, "模块低于车体顶板，回转时可能扫到车体。可抬高模块。");
}

// ---- Add-on plates

bool reaches_running_gear(const DesignContext& context, const External::Layout& layout,
                          const Transform& pose) {
  // Notes are looked up by type, so a type of its own keeps this list apart from others that also
  // hold a vector.
  struct Rooms : Once<std::vector<Room>> {};
  const std::vector<Room>& rooms =
      context.notes<Rooms>().get([&] { return build_running_rooms(context.design); });
  const Box box = transformed(layout.bounds, pose);
  return std::ranges::any_of(rooms, [&](const Room& room) {
    return box.overlaps(room.bounds) && room.meets(layout.triangles, pose);
  });
}

constexpr std::string_view BLOCKED = "可能遮挡%s。请微调安装位置。";

Notes wrapped_warnings(const DesignContext& context, int host, const Transform& pose,
                       const External::Layout& layout) {
  Notes notes;
  for (const External::Piece& piece : layout.clearance_pieces) {
    const Box box = transformed(piece.geometry->bounds, pose * piece.pose);
    const auto meets = [&](const Box& other) { return box.overlaps(other); };
    // Curved pieces are left out of the test against running gear but still tested against
    // equipment. A piece's pose is relative to the plate, hence the product.
    if (!piece.curved && reaches_running_gear(context, *piece.geometry, pose * piece.pose))
      note(notes, "包覆板接近行走机构的运动空间。");
    note_equipment(notes, context, host, BLOCKED, meets);
  }
  return notes;
}

Notes plain_warnings(const DesignContext& context, const Dict& plate, int host, const Transform& pose,
                     const External::Layout& layout) {
  const Box outer = transformed(layout.bounds, pose);
  const Transform to_plate = pose.rigid_inverse();
  std::vector<Vec3> contour;
  // Corners are shares of the plate's size: (0.5, -0.5) on a plate of 1.2 by 0.6 becomes (0.6,
  // -0.3).
  for (const Vec2& corner : Plate::outline(plate))
    contour.emplace_back(corner.x * plate.real("width"), corner.y * plate.real("height"), 0);
  const auto meets = [&](const Box& box) {
    // Two box tests, one in each space, come before the contour. For a slanted plate the
    // vehicle-space box alone would report things that the plate passes by.
    return outer.overlaps(box) && meets_contour(layout.bounds, contour, transformed(box, to_plate));
  };

  Notes notes;
  if (reaches_running_gear(context, layout, pose))
    note(notes, "侵入行走机构的运动空间。可外移、抬高、缩短或切出局部缺口。");
  note_equipment(notes, context, host, BLOCKED, meets);
  return notes;
}

}  // namespace

Shared<std::vector<Box>> running_space(const DesignContext& context) {
  struct RunningSpace : Once<Shared<std::vector<Box>>> {};
  return context.notes<RunningSpace>().get(
      [&] { return std::make_shared<std::vector<Box>>(build_running_space(context.design)); });
}

Shared<std::vector<Space>> equipment_space(const DesignContext& context) {
  struct EquipmentSpace : Once<Shared<std::vector<Space>>> {};
  return context.notes<EquipmentSpace>().get(
      [&] { return std::make_shared<std::vector<Space>>(build_equipment_space(context)); });
}

External::Envelope track_envelope(int side, std::span<const Box> running) {
  constexpr double MARGIN = 0.0001;  // m; belt runs reach as far as the end wheels and must not replace them
  External::Envelope envelope;
  double front = INF, rear = -INF;
  for (const Box& box : running) {
    if (box.center().x * side <= 0) continue;
    envelope.span.add(box);
    // A box has to reach farther by more than the margin, so of equals the first stands. As wheels
    // are listed before belt runs, the end is the centre of a wheel's box and not the middle of
    // the belt.
    if (box.low.z < front - MARGIN) {
      front = box.low.z;
      envelope.ends[0] = box.center();
    }
    if (box.high.z > rear + MARGIN) {
      rear = box.high.z;
      envelope.ends[1] = box.center();
    }
  }
  return envelope;
}

Shared<External::Layout> external_layout(const DesignContext& context, const Dict& plate,
                                         const Transform& pose) {
  const int side = int(plate.dict("external").whole("side"));
  // Without a side, or with no gear on that side to wrap round, the plate keeps its plain layout.
  if (External::is_full_length(External::kind(plate)) && side != 0) {
    const External::Envelope envelope = track_envelope(side, *running_space(context));
    if (envelope.span.has_volume()) return External::wrapped_layout(plate, pose, envelope);
  }
  return External::layout(plate);
}

bool over_hatch(const DesignContext& context, int host, const Transform& pose, const Vec2& size) {
  constexpr double ABOVE = 0.4, TOUCH = 0.001;  // m from its surface, m²
  // Fittings are posed in the space of their host, so the tile is brought there first and then
  // into the frame of each hatch, where y points away from its surface.
  const Transform in_host = WeaponLayout::host_pose(context, host).rigid_inverse() * pose;
  return std::ranges::any_of(*Hatch::layouts(context, host), [&](const Hatch::Fitting& hatch) {
    const Transform place = hatch.pose.rigid_inverse() * in_host;
    if (std::abs(place.origin.y) > ABOVE) return false;
    Polygon tile;
    for (const Vec2& corner : {Vec2(-0.5, -0.5), Vec2(0.5, -0.5), Vec2(0.5, 0.5), Vec2(-0.5, 0.5)}) {
      // Dropping y projects the tile onto the plane of the hatch. One that stands upright on it
      // shrinks to a line and covers next to nothing.
      const Vec3 at = place * Vec3(corner * size, 0);
      tile.emplace_back(at.x, at.z);
    }
    double common = 0;
    for (const Polygon& piece : intersect(tile, hatch.outer)) common += std::abs(signed_area(piece));
    return common > TOUCH;
  });
}

std::vector<std::string> warnings(const DesignContext& context, const Dict& plate, const Transform& pose,
                                  const External::Layout& layout) {
  if (plate.has("corner")) {
    Notes notes;
    // Each wing is checked as a plate of its own with its own layout; the one passed in is not
    // used. A panel must not have `corner` itself, or this would call itself without end.
    for (const auto& [panel, wing] : External::corner_wings(plate)) {
      const Transform at = pose * wing;
      for (std::string& text : warnings(context, panel, at, *external_layout(context, panel, at)))
        note(notes, std::move(text));
    }
    return notes;
  }
  const int host = mount_host(plate);
  return layout.clearance_pieces.empty() ? plain_warnings(context, plate, host, pose, layout)
                                         : wrapped_warnings(context, host, pose, layout);
}

std::vector<std::string> composite_warnings(const DesignContext& context, const Dict& part,
                                            const Composite::Layout& layout) {
  const int host = mount_host(part);
  const ModuleProbe probe(layout);
  Notes notes;
  if (part.dict("composite").flag("inside"))
    check_inside(notes, context, host, probe);
  else
    check_outside(notes, context, host, probe);
  note_equipment(notes, context, host, "可能干涉%s。可移动、缩小或开槽。",
                 [&](const Box& box) { return probe.meets(box); });
  return notes;
}

// Moves the plate outwards along x until its inner face clears the gear it is close to; otherwise
// it gives back the origin unchanged.
Vec3 separate_running(const DesignContext& context, const Dict& plate, const Transform& pose) {
  constexpr double NEAR = 0.045, GAP = 0.055;  // m
  const double side = sign(pose.origin.x);
  // Applies to plates that face sideways, within about 52° of the x axis, and that are at least 5
  // cm off the centre line, where `side` is clear.
  if (std::abs(pose.basis[2].x) < 0.62 || std::abs(pose.origin.x) < 0.05) return pose.origin;

  const Box panel = transformed(External::layout(plate)->bounds, pose);
  const double inner = side > 0 ? panel.low.x : panel.high.x;
  double push = 0;
  for (const Box& box : *running_space(context)) {
    if (box.center().x * side <= 0 || !box.grown(NEAR).overlaps(panel)) continue;
    const double outer = side > 0 ? box.high.x : box.low.x;
    // The farthest box decides, and starting from 0 the plate is not drawn inwards. On the right,
    // a box out to 1.5 and an inner face at 1.45 give 0.05 + 0.055 = 0.105, which puts the face at
    // 1.555.
    push = std::max(push, (outer - inner) * side + GAP);
  }
  return pose.origin + RIGHT * (push * side);
}

}  // namespace tess::Clearance
