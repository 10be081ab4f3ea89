/*
 * Collects the surfaces that parts can be mounted on and places parts against them. The
 * structure's own frames come first, then the outer faces of composite modules and of solid add-on
 * plates, all in vehicle space and kept with the design context. Rays cast at this list find a
 * spot, which snapping uses to lift a part clear of uneven ground and mirroring uses to find the
 * matching surface across the vehicle. Spots point into the list they were found in, so that list
 * must outlive them. The boxes at the end depend only on a part and its pose.
 */
#include "vehicle/outside/reactive_mounts.hpp"

#include "vehicle/design/record.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::ReactiveMounts {

namespace {

// ---- Frames on other armour parts

// The frame over a flat polygon in vehicle space. `frame` says whose it is.
void add_frame(MountFrames& frames, MountFrame frame, std::span<const Vec3> points, const Vec3& normal) {
  // A polygon narrower than this in either direction adds no frame.
  constexpr double NARROWEST = 0.005;  // m
  frame.basis = Hull::face_basis(normal);
  // Multiplying from the left projects the point on the basis axes. The polygon is therefore
  // measured from the vehicle's origin, not from a corner of the face, and cast projects its hits
  // in the same way.
  for (const Vec3& point : points) frame.polygon.emplace_back(point * frame.basis);
  frame.rect = Rect::of(frame.polygon);
  const Vec2 size = frame.rect.size();
  if (std::min(size.x, size.y) < NARROWEST) return;
  frame.plane_z = dot(points[0], normal);
  frame.rotation = radians(angles_of(frame.basis));
  // The same normal in the host's axes.
  frame.local_normal = normal * frame.host_pose.basis;
  frame.panel = frame.profile = -1;
  frame.plane_index = frame.patch;
  frames.push_back(std::move(frame));
}

// One on every outer cell of an outside module.
void add_module(MountFrames& frames, const DesignContext& context, const Dict& part,
                const Composite::Layout& layout, const MountFrame* carrier) {
  const int host = mount_host(part);
  // The module needs at least one cover, and a solid as well once that cover has cells.
  const std::vector<std::vector<Vec3>>& cells = layout.covers[0].convexes;
  for (std::size_t i = 0; i < cells.size(); ++i) {
    // Only the second half of a cell's points is used, as its outer face: points 4 to 7 of a box
    // with eight. The cells must list their points in that order.
    std::vector<Vec3> points(cells[i].begin() + cells[i].size() / 2, cells[i].end());
    for (Vec3& point : points) point = layout.pose * point;
    const Vec3 normal = Free::normal(points);
    // The normal found from the points depends on their winding, so it is turned to the side the
    // module's own z axis faces.
    add_frame(frames,
              {.host = host,
               .face = carrier ? carrier->face : Armor::FRONT,
               .patch = int(i),
               .host_pose = WeaponLayout::host_pose(context, host),
               .armor_mm = layout.solids[0].layer->mm,
               .support_id = id_of(part),
               .carrier_key = Composite::key(part)},
              points, dot(normal, layout.pose.basis[2]) < 0 ? -normal : normal);
  }
}

// The frame lies on the plate's front face, half the thickness out from its middle: 20 mm / 2000 =
// 0.01 m. Rubber reports the armour of the surface behind it and is marked as shell_backing.
void add_plate(MountFrames& frames, const Dict& plate, const MountFrame& backing) {
  const Transform pose = Plate::pose(plate, {&backing, 1});
  const double thickness = plate.real("thickness");
  std::vector<Vec3> points;
  for (const Vec2& corner : External::outline(plate))
    points.push_back(pose * Vec3(corner * Vec2(plate.real("width"), plate.real("height")), thickness / 2000));
  if (points.empty()) return;
  const bool soft = External::is_rubber(plate);
  add_frame(frames,
            {.host = mount_host(plate),
             .face = backing.face,
             .host_pose = backing.host_pose,
             .armor_mm = soft ? backing.armor_mm : thickness,
             .support_id = id_of(plate),
             .carrier_key = External::key(plate),
             .shell_backing = soft},
            points, pose.basis[2]);
}

MountFrames build_frames(const DesignContext& context) {
  const Shared<MountFrames> structure = Plate::frames(context, true);
  const Shared<Composite::Laminate> laminate = Composite::collect(context);
  // A copy, so the shared structure frames stay as they are.
  MountFrames frames = *structure;
  for (const Dict& part : records(context.design, "armor")) {
    const Dict mount = part.dict("mount");
    // Carriers are looked up in structure, not in the growing list, whose elements may move with
    // each addition. A plate whose mount finds no frame there adds no surface.
    const MountFrame* carrier = mount.empty() ? nullptr : Plate::frame_for(*structure, mount);
    if (part.has("composite")) {
      const auto layout = laminate->find(id_of(part));
      // Modules fitted inside or without a layout offer no surface. The others do even without a
      // carrier, and then count as facing front.
      if (part.dict("composite").flag("inside") || layout == laminate->end() || !layout->second) continue;
      add_module(frames, context, part, *layout->second, carrier);
    } else if (part.has("external") && carrier && carrier->present) {
      const bool solid = !External::PROFILES[External::kind(part)].open && !part.has("corner");
      if (solid) add_plate(frames, part, *carrier);
    }
  }
  return frames;
}

}  // namespace

Shared<MountFrames> frames(const DesignContext& context) {
  // A type of its own gives these frames their own place in the context's notes.
  struct Notes : Once<Shared<MountFrames>> {};
  return context.notes<Notes>().get([&] { return std::make_shared<MountFrames>(build_frames(context)); });
}

std::vector<Vec3> vertices(const MountFrame& frame) {
  std::vector<Vec3> points;
  for (const Vec2& corner : frame.polygon) points.push_back(frame.to_vehicle(corner));
  return points;
}

// Returns the nearest hit short of limit, or nothing. The direction must have unit length for
// distances to be in metres. A host or support below zero and a zero normal each switch off their
// test.
std::optional<MountSpot> cast(std::span<const MountFrame> surfaces, const Vec3& origin, const Vec3& direction,
                              double limit, const CastRules& rules) {
  constexpr double ALIGNED = 0.7, GRAZING = -0.015, MARGIN = 0.0005;
  std::optional<MountSpot> best;
  for (const MountFrame& frame : surfaces) {
    const Vec3& normal = frame.basis[2];
    if (!frame.present ||
        (!rules.underside && (frame.face == Armor::FLOOR || frame.face == Armor::STEP_UNDERSIDE)))
      continue;
    if (rules.host >= 0 && frame.host != rules.host) continue;
    if (rules.support >= 0 && frame.support_id != rules.support) continue;
    // Allows a surface to lean up to about 45° from the wanted normal.
    if (rules.normal != Vec3(0.0) && dot(normal, rules.normal) < ALIGNED) continue;
    const double incidence = dot(direction, normal);
    // Drops surfaces seen from behind or almost edge-on, which also keeps the division below away
    // from zero.
    if (incidence > GRAZING) continue;
    // With the plane at 1, the origin at 1.5 along the normal and the ray straight down on it,
    // this is (1 - 1.5) / -1 = 0.5.
    const double distance = (frame.plane_z - dot(origin, normal)) / incidence;
    // Strictly nearer is required, so of two surfaces at the same distance the earlier one stays.
    if (distance < 0 || distance >= (best ? best->distance : limit)) continue;
    const Vec3 point = origin + direction * distance;
    const Vec2 local(point * frame.basis);
    // The rectangle is a cheap first test; the polygon decides.
    if (!frame.rect.grown(MARGIN).contains(local) || !contains(frame.polygon, local)) continue;
    best = MountSpot{&frame, point, distance};
  }
  return best;
}

// ---- Placing tiles

Dict snap(Dict part, const MountFrame& frame, const Vec3& anchor, std::span<const MountFrame> surfaces,
          double roll) {
  constexpr double ABOVE = 0.13, REACH = 0.24, CLEARANCE = 0.005;  // m
  constexpr std::array<Vec2, 8> STATIONS{{{-0.46, -0.45},
                                          {0.46, -0.45},
                                          {0.46, 0.45},
                                          {-0.46, 0.45},
                                          {-0.45, 0},
                                          {0.45, 0},
                                          {0, -0.45},
                                          {0, 0.45}}};  // shares
  // The roll turns about the surface's own normal, so turned[2] still equals it.
  const Basis turned = frame.basis * rotation(Angles{0, 0, roll});
  const Vec3& normal = turned[2];
  const Vec2 size{part.real("width"), part.real("height")};
  double lift = 0;
  for (const Vec2& station : STATIONS) {
    const Vec3 above = anchor + turned * Vec3(station * size, ABOVE);
    const std::optional<MountSpot> under =
        cast(surfaces, above, -normal, REACH, {.normal = normal, .host = frame.host});
    // Counts only ground of the same support as the frame. A hit at 0.11 m means a surface 0.02 m
    // above the anchor, so the part stands off 0.025 m with the clearance. Lower ground never
    // pulls it down, as lift starts at zero.
    if (under && under->frame->support_id == frame.support_id) lift = std::max(lift, ABOVE - under->distance);
  }
  Plate::attach(part, frame, anchor, true, lift + CLEARANCE);
  set_angles(part, turned);
  return part;
}

Dict fit(int model, const MountFrame& frame, const Vec3& anchor, std::span<const MountFrame> surfaces,
         double roll) {
  return snap(ERA::new_part(model), frame, anchor, surfaces, roll);
}

Dict position_free(Dict part, int host, const Transform& pose, int gun_id) {
  // Replaces the whole mount, so nothing of an earlier surface remains. Host 0 is the hull; any
  // other number is a turret's id.
  part.set("mount", Dict{{"host", host == 0 ? "hull" : "turret"},
                         {"turret_id", double(host)},
                         {"free", true},
                         {"gun_id", double(gun_id)}});
  set_pose(part, pose);
  return part;
}

Dict free_part(int model, int host, const Transform& pose, int gun_id) {
  return position_free(ERA::new_part(model), host, pose, gun_id);
}

// Nothing is returned: the caller sees the result only through the contents that copy shares with
// its own Dict.
void reflect(const Dict& source, Dict copy, std::span<const MountFrame> surfaces, int target) {
  constexpr double ABOVE = 0.2, REACH = 0.4;  // m
  const Dict mount = source.dict("mount");
  const Transform stands = Plate::pose(source, surfaces);
  const Transform there = mirrored(stands);
  if (mount.flag("free")) {
    const bool same_host = target == host_of(mount);
    // The gun's id means nothing on another host, so it becomes 0 there.
    position_free(copy, target, there, same_host ? int(mount.whole("gun_id")) : 0);
    return;
  }

  const MountFrame* frame = mount.empty() ? nullptr : Plate::frame_for(surfaces, mount);
  std::optional<MountSpot> spot;
  if (frame && frame->present) {
    const Vec3 normal = mirrored(frame->basis[2]);
    // The foot of the part's origin on its plane is mirrored, not the origin itself, so a part
    // that stands off its surface still starts the search from the surface.
    const Vec3 foot = mirrored(Plane{frame->basis[2], frame->plane_z}.project(stands.origin));
    // Starting 0.2 m out with 0.4 m of reach finds a surface up to 0.2 m to either side of the
    // mirrored plane. A source mounted without a support_id accepts only frames with support 0.
    spot = cast(
        surfaces, foot + normal * ABOVE, -normal, REACH,
        {.normal = normal, .host = target, .support = mount.has("support_id") ? -1 : 0, .underside = true});
  }
  if (!spot) {
    position_free(copy, target, there);
    return;
  }
  Plate::attach(copy, *spot->frame, spot->point, false);
  // Set after attaching, so the mirrored angles stand; the move then brings the part from the
  // ray's hit to the mirrored origin.
  set_angles(copy, there.basis);
  Plate::move(copy, {spot->frame, 1}, there.origin);
}

// ---- Boxes

std::array<Box, 2> chevron_bounds(const Dict& part, const Transform& pose) {
  constexpr double MARGIN = 0.001;  // m
  const int model = int(part.whole("era"));
  const Vec3 size = ERA::MODELS[model].size;
  const ERA::Wedge wedge = ERA::chevron_wedge(model);
  Box casing = Box::around(Vec3(0.0), size * Vec3(1, 0.992, 1));
  // The wedge can rise past half the depth: a cap of 0.4 and a slant of 0.8 put the top at 0.7 of
  // size.z.
  casing.high.z = (wedge.cap + wedge.slant - 0.5) * size.z;
  const std::vector<Transform> wings = ERA::cell_poses(part);
  std::array<Box, 2> boxes;
  // With fewer than two wings the spare box stays as constructed.
  for (std::size_t i = 0; i < std::min(wings.size(), boxes.size()); ++i)
    boxes[i] = transformed(casing.grown(MARGIN), pose * wings[i]);
  return boxes;
}

Box bounds(const Dict& part, const Transform& pose) {
  // Takes 1% off each side: a part 0.5 m wide gives a box of 0.49 m. Chevrons instead get one box
  // round both wings, each grown by 1 mm.
  constexpr double SHRUNK = 0.98;
  if (ERA::layout(part) == ERA::Layout::CHEVRON) {
    auto [upper, lower] = chevron_bounds(part, pose);
    upper.add(lower);
    return upper;
  }
  const Vec3 size{part.real("width"), part.real("height"), part.real("thickness") / 1000};
  return transformed(Box::around(Vec3(0.0), size * SHRUNK), pose);
}

}  // namespace tess::ReactiveMounts
