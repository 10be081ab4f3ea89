/*
 * Turns module records into sizes, boxes and poses. A record's "p" and angles are only the start:
 * part_local() adds the seat on a gun or ring, or slides a round to its wall, and part_pose()
 * carries the result into vehicle space. Sizes come from the record and the gun it serves, and
 * both boxes and poses are built on them. set_part_point() goes the other way and finds the "p"
 * that puts a part at a given point. Records are shared handles, so functions that take one by
 * value still change the caller's.
 */
#include "vehicle/modules/modules.hpp"

#include <algorithm>

#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/crew.hpp"
#include "vehicle/modules/extinguisher.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/rounds.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

using enum ModuleKind;

Dict module_at(ModuleKind kind, const Vec3& point, std::string_view zone) {
  Dict part{{"type", key(kind)},
            {"p", numbers(point)},
            {"capacity", module_spec(kind).capacity},
            {"zone", zone},
            {"turret_id", 0.0}};
  // Defaults that make a complete record even before a gun is known; the caller replaces them.
  if (is_ammunition(kind)) part.merge({{"round_type", "AP"}, {"caliber", 75.0}, {"gun_id", 0.0}});
  return part;
}

namespace {

double caliber_ratio(const Dict& gun) {
  // Relative to a calibre of 75, which is also assumed when the gun gives none: 150 yields 2.
  return gun.real("size", 75) / 75;
}

}  // namespace

// ---- Sizes

Vec3 module_size(const Dict& part, const Dict& design) {
  const ModuleKind kind = module_kind(part);
  if (is_crew(kind)) return Staffing::local_space(part).size();
  if (kind == ENGINE) return Power::engine(part).size;
  if (kind == FUEL) return Power::fuel_size(part);
  if (kind == GEARBOX) return Power::gearbox(part).size;
  if (kind == RADIATOR) return Power::radiator(part).size;
  if (kind == EXTINGUISHER) return Extinguisher::SIZES[Extinguisher::variant(part)];
  if (kind == AMMO) return Ammo::rack_size(part);
  if (kind == ROUND) {
    // An unknown or missing type is measured as AP, so a round always has a size.
    const RoundKind round = Arms::round_kind(part.text("round_type")).value_or(RoundKind::AP);
    return Ammo::dimensions(Ammo::caliber(design, part), round);
  }
  if (is_autoloader(kind)) return Ammo::loader_size(kind, Ammo::caliber(design, part));

  const Vec3 size = module_spec(kind).size;
  if (is_traverse(kind)) return size * part.real("scale", 1);
  if (is_elevation(kind)) {
    const Dict gun = WeaponLayout::served_gun(design, part);
    // The exponent lets the unit grow more slowly than the calibre: twice the calibre gives about
    // 1.46 times the size. Without a gun the plain size from the spec is used.
    if (!gun.empty()) return size * (std::pow(caliber_ratio(gun), 0.55) * part.real("scale", 1));
  }
  return size;
}

std::vector<Box> local_module_boxes(const Dict& part, const Dict& design) {
  const Vec3 size = module_size(part, design);
  // Other kinds get their boxes from Power; a carousel is a disc, and a single box would claim its
  // empty corners.
  if (module_kind(part) != CAROUSEL_LOADER) return Power::module_bounds(part, size);

  constexpr int STRIPS = 7;  // of a disc
  const double radius = size.x / 2, depth = size.z / STRIPS;
  std::vector<Box> boxes;
  for (int i = 0; i < STRIPS; ++i) {
    const double start = i * depth - radius;
    // The strip's point nearest the centre line has the widest chord, so the boxes cover the whole
    // disc. For a diameter of 1.4 the first strip runs from -0.7 to -0.5 and is sqrt(0.49 - 0.25)
    // = 0.49 wide to each side.
    const double nearest = clamp(0, start, start + depth);
    const double half = std::sqrt(std::max(0.0, radius * radius - nearest * nearest));
    boxes.push_back({{-half, -size.y / 2, start}, {half, size.y / 2, start + depth}});
  }
  return boxes;
}

std::vector<Box> module_boxes(const Dict& design, const Dict& part, const Transform& pose) {
  std::vector<Box> boxes = local_module_boxes(part, design);
  for (Box& box : boxes) box = transformed(box, pose);
  return boxes;
}

Box world_bounds(const DesignContext& context, const Dict& part) {
  // A person's space isn't centred on his origin, so it can't be built from the size alone.
  const Box box = is_crew(module_kind(part)) ? Staffing::local_space(part)
                                             : Box::around(Vec3(0.0), module_size(part, context.design));
  return transformed(box, part_pose(context, part));
}

Shared<std::vector<Box>> interior_armor_space(const DesignContext& context) {
  struct Notes : Once<Shared<std::vector<Box>>> {};
  // Worked out once per context and then shared, so a changed design needs a new context.
  return context.notes<Notes>().get([&] {
    auto boxes = std::make_shared<std::vector<Box>>();
    for (const Dict& part : records(context.design, "armor")) {
      if (!part.dict("composite").flag("inside")) continue;
      const Shared<Composite::Layout> layout = Composite::layout(context, part);
      if (!layout) continue;
      const std::vector<Box> covers = Composite::boxes(*layout, layout->pose);
      boxes->insert(boxes->end(), covers.begin(), covers.end());
    }
    return boxes;
  });
}

// ---- Single rounds on walls

namespace {

// The wall of a free structure that a round at `at` is strapped to.
std::optional<Plane> free_wall(const Dict& structure, int face, const Vec3& at) {
  constexpr double TOLERANCE = 0.06;
  std::optional<Plane> nearest;
  for (const ArmorPanel& piece : Free::solid(structure, ArmorSide::INNER)->pieces) {
    // A lower side also accepts panels of the upper side above it, whose number is smaller by
    // BELOW_STEP.
    if (piece.port || (piece.face != face && piece.face != face - Armor::BELOW_STEP)) continue;
    const Plane wall = Plane::through(piece.points[0], piece.normal);
    // The round must lie over the panel itself, give or take 6 cm, and not merely near its endless
    // plane.
    if (!Free::on_polygon(piece.points, piece.normal, wall.project(at), TOLERANCE)) continue;
    if (!nearest || std::abs(wall.distance(at)) < std::abs(nearest->distance(at))) nearest = wall;
  }
  return nearest;
}

Plane ammo_wall(const DesignContext& context, const Dict& part) {
  // A round whose turret is gone is treated as hanging in the hull.
  const int host = context.structure(host_of(part)).empty() ? 0 : host_of(part);
  const int face = int(part.whole("wall"));
  const Vec3 at = part.vec3("p");
  const Dict structure = context.structure(host);
  if (Free::active(structure)) {
    // If no panel of a free structure matches, the search goes on among the plain walls.
    if (const std::optional<Plane> wall = free_wall(structure, face, at)) return *wall;
  }

  const bool lower_side = face == Armor::LOWER_LEFT_SIDE || face == Armor::LOWER_RIGHT_SIDE;
  const Shared<Hull::PlaneLists> segments = Hull::walls(context, host);
  const bool lower = segments->size() == 2 && (lower_side || face == Armor::FLOOR);
  const std::vector<Plane>& planes = lower ? segments->front() : segments->back();
  const int upper = lower_side ? face - Armor::BELOW_STEP : face, zone = lower ? face : upper;
  // A face beyond the list falls back to plane 0 instead of reading past the end.
  Plane wall = planes[std::size_t(upper) < planes.size() ? upper : 0];
  for (int i = 2; i < int(planes.size()); ++i)
    if (Hull::face_zone(planes, i, lower) == zone && planes[i].distance(at) > wall.distance(at))
      wall = planes[i];
  return wall;
}

}  // namespace

void snap_round(const DesignContext& context, Dict part, int face) {
  // Has to be written first, since ammo_wall() reads the face from the record.
  part.set("wall", double(face));
  const Vec3 normal = ammo_wall(context, part).normal;
  // The round lies along the vehicle, or across it on a wall that faces mostly forward or back.
  // There BACK would be almost parallel to the normal and leave hardly any direction along the
  // wall.
  const Vec3 tip = normalized(slide(std::abs(normal.z) > 0.85 ? RIGHT : BACK, normal));
  set_angles(part, Basis(cross(-normal, tip), -normal, tip));
}

// ---- Poses

Transform part_local(const DesignContext& context, const Dict& part) {
  const ModuleKind kind = module_kind(part);
  Transform local = own_pose(part);

  if (is_elevation(kind) || is_stabilizer(kind)) {
    const Dict gun = WeaponLayout::served_gun(context.design, part);
    if (gun.empty()) return local;
    const double side = kind == AZIMUTH_STABILIZER ? -0.32 : 0.32;
    const Vec3 seat = is_stabilizer(kind) ? Vec3(side, -0.14, 0.38) * std::pow(caliber_ratio(gun), 0.55)
                                          : Crew::gun_relative(gun, Crew::GunPart::ELEVATION_UNIT);
    // The own pose is taken within the gun's mount, so "p" is an offset in that frame and the part
    // follows the gun.
    return WeaponLayout::gun_mount(context, gun) * local.moved(seat + WeaponLayout::pivot_offset(gun));
  }

  if (is_traverse(kind)) {  // on the ring's right edge
    const Dict turret = WeaponLayout::turret(context.design, host_of(part));
    if (turret.empty()) return local;
    const double radius = WeaponLayout::ring_radius(turret);
    const Vec3 size = module_size(part, context.design);
    return local.moved({0.992 * radius - 0.38 * size.x, 0.18 * size.y, 0.125 * radius});
  }

  if (kind == ROUND && part.has("wall")) {
    constexpr double CLEARANCE = 0.025;  // m off the wall
    const Plane wall = ammo_wall(context, part);
    const Vec3 half = module_size(part, context.design) / 2.0;
    // Half the extent of the turned box along the normal, so the round clears the wall at any
    // angle.
    const double depth = dot(glm::abs(glm::transpose(local.basis) * wall.normal), half);
    // Whatever the distance was, it ends at -(depth + 0.025). From -0.5 with a depth of 0.05 the
    // round moves 0.425 towards the wall and stops at -0.075.
    return local.moved(-wall.normal * (wall.distance(local.origin) + depth + CLEARANCE));
  }
  return local;
}

Transform part_pose(const DesignContext& context, const Dict& part) {
  return WeaponLayout::host_pose(context, host_of(part)) * part_local(context, part);
}

Vec3 part_origin(const DesignContext& context, const Dict& part) {
  return part_pose(context, part).origin - part.vec3("p");
}

void set_part_point(const DesignContext& context, Dict part, const Vec3& at) {
  const ModuleKind kind = module_kind(part);
  // The frame in which "p" is measured: the host's, and for parts on a gun also that of its mount.
  Basis frame = WeaponLayout::host_pose(context, host_of(part)).basis;
  if (is_elevation(kind) || is_stabilizer(kind)) {
    const Dict gun = WeaponLayout::served_gun(context.design, part);
    if (!gun.empty()) frame = frame * WeaponLayout::gun_mount(context, gun).basis;
  }
  // Only the missing difference is added, so seats and offsets needn't be undone. The transpose
  // serves as the inverse because the frame is a pure rotation.
  const Vec3 move = glm::transpose(frame) * (at - part_pose(context, part).origin);
  part.set("p", numbers(part.vec3("p") + move));
}

}  // namespace tess::Design
