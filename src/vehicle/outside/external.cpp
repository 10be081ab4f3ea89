/*
 * Creates and edits the records of add-on plates and places them on a vehicle's faces. The kind in
 * a plate's `external` record selects its profile, and `set_shape` turns kind, slot and flip into
 * the stored vertices, so these have to be set before it runs. On the vehicle, `face_inward` finds
 * a face, `install` writes mount, angles and position, and `reflect` builds a mirrored plate on
 * top of `install`. Records are passed as handles: a function that takes a `Dict` by value still
 * changes the caller's plate.
 */
#include "vehicle/outside/external.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::External {

namespace {

// Gives the outline before any flip. Shapes 1 to 4 are the same for all kinds; any other number
// falls back to the kind's own outline.
Polygon shape_outline(const Dict& plate, int shape) {
  switch (shape) {
    case 1:
      return Plate::preset_outline(0);
    case 2:
      return {{-0.37, -0.5}, {0.4, -0.5}, {0.5, -0.34}, {0.5, 0.5}, {-0.5, 0.5}, {-0.5, -0.27}};
    case 3:
      return {{-0.5, -0.22}, {-0.27, -0.22}, {-0.27, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};
    case 4:
      return {{-0.5, -0.5}, {-0.21, -0.5}, {-0.21, -0.12}, {0.21, -0.12},
              {0.21, -0.5}, {0.5, -0.5},   {0.5, 0.5},     {-0.5, 0.5}};
    default:
      // A long skirt has no single outline: it depends on the region its slot belongs to, and a
      // missing slot reads as −1.
      const int slot = int(plate.dict("external").whole("slot", -1));
      return is_long(kind(plate)) ? Long::outline(kind(plate), Long::region(slot))
                                  : asset(kind(plate)).outline;
  }
}

}  // namespace

int kind(const Dict& plate) {
  // A missing kind reads as 0, and the limits keep the result a valid index into `PROFILES`, which
  // callers use without a check of their own.
  return int(plate.dict("external")["kind"].whole(0, 0, std::ssize(PROFILES) - 1));
}

std::string label(const Dict& plate) {
  return std::string(PROFILES[kind(plate)].name) + (plate.has("corner") ? " · L 形转角" : "");
}

std::string_view group_page(int kind) {
  return is_grille(kind) ? "grille" : is_full_length(kind) || is_long(kind) ? Long::PAGE : "skirts";
}

std::string_view page(const Dict& plate) {
  return group_page(kind(plate));
}

bool is_rubber(const Dict& plate) {
  // For long skirts rubber is a choice of the single plate, for the other kinds a property of the
  // profile.
  return is_long(kind(plate)) ? plate.dict("skirt_panel").flag("rubber") : PROFILES[kind(plate)].rubber;
}

bool is_covered(const Dict& plate) {
  return plate.has("skirt_cover") && is_long(kind(plate));
}

double screen(const Dict& plate) {
  constexpr double RUBBER = 0.17;
  // Rubber overrides the profile's share: 20 mm of it count as 3.4 mm.
  return is_rubber(plate) ? RUBBER : PROFILES[kind(plate)].screen;
}

std::string key(const Dict& plate) {
  return "external_armor:" + std::to_string(id_of(plate));
}

Polygon outline(const Dict& plate) {
  // The outline of a covered skirt is computed from its cover, so the stored vertices are passed
  // over.
  return is_covered(plate) ? Long::cover_outline(plate) : Plate::outline(plate);
}

Dict fresh(int kind) {
  constexpr double BOLTED = 2;
  const Profile& profile = PROFILES[kind];
  Dict plate{{"p", numbers(Vec3(0.0))},
             {"width", profile.size.x},
             {"height", profile.size.y},
             {"thickness", profile.mm},
             {"yaw", 0.0},
             {"tilt", 0.0},
             {"roll", 0.0},
             {"shape", double(Plate::CUSTOM)},
             {"material", 0.0},
             {"joint", BOLTED},
             {"external", Dict{{"kind", double(kind)},
                               {"group", 0.0},
                               {"slot", -1.0},
                               {"side", 0.0},
                               {"manual", false},
                               {"peer", 0.0},
                               {"flip", false},
                               {"shift", numbers(Vec3(0.0))}}}};
  // Comes after the record is built, because the outline is derived from the `external` entries.
  // Kinds 7 and 8 start with the preset outline, the others with their own.
  set_shape(plate, is_full_length(kind) ? 1 : 0);
  if (is_long(kind)) plate.set("skirt_panel", Long::brace_defaults());
  return plate;
}

Dict full_length_defaults() {
  return {{"length_scale", 1.0},
          {"front_extension", 0.0},
          {"rear_extension", 0.0},
          {"ground_gap", 0.2},
          {"lean", 0.0}};
}

Dict group_defaults(int kind) {
  const Profile& profile = PROFILES[kind];
  Dict group{{"id", 0.0},
             {"kind", double(kind)},
             {"name", is_grille(kind) ? "格栅组" : "裙甲组"},
             {"side", -1.0},
             {"mirror", true},
             {"follow", true},
             {"coverage", 0.0},
             {"start", -0.45},
             {"end", 0.45},
             {"height", profile.size.y},
             {"thickness", profile.mm},
             {"material", 0.0},
             {"count", 4.0},
             {"mode", 0.0},
             {"unit", profile.size.x},
             {"last", true},
             {"gap", 0.055},
             {"vertical", -0.24},
             {"longitudinal", 0.0},
             {"lateral", 0.025},
             {"x_shift", 0.0},
             {"auto_clearance", true},
             {"angle", 0.0},
             {"shape", 0.0},
             {"removed", Array()}};
  // The defaults come in layers: the common fields, then those of whole sides, then the style of a
  // long skirt. The order matters, since a later merge replaces earlier values, such as the count
  // of 4.
  if (!is_full_length(kind) && !is_long(kind)) return group;
  group.set("name", profile.name);
  group.merge(full_length_defaults());
  if (!is_long(kind)) return group;
  const Long::Style& style = Long::recipe(kind);
  group.merge(Long::group_fields());
  group.merge({{"count", double(style.count)},
               {"gap", style.gap},
               {"front_angle", style.front_angle},
               {"rear_angle", style.rear_angle}});
  return group;
}

void set_shape(Dict plate, int shape) {
  Polygon outline = shape_outline(plate, shape);
  // The outlines are written for an unflipped plate, so a flipped one has to get the mirror image.
  if (plate.dict("external").flag("flip")) outline = mirrored(std::move(outline));
  plate.set("vertices", Hull::encoded(outline));
}

bool has_authored_outline(const Dict& plate) {
  const Polygon& outline = asset(kind(plate)).outline;
  const bool flip = plate.dict("external").flag("flip");
  // An exact comparison: one moved vertex makes the outline count as edited. The mirroring has to
  // match that in `set_shape`, or flipped plates would never pass.
  return Hull::decoded(plate.array("vertices")) == (flip ? mirrored(outline) : outline);
}

void change_kind(Dict plate, int kind) {
  // Asked before the kind changes, because the vertices have to be compared with the old kind's
  // outline.
  const bool plain = has_authored_outline(plate);
  plate.dict("external").set("kind", double(kind));
  if (plain) set_shape(plate, 0);
}

// ---- On the vehicle

Vec3 mount_point(const Dict& plate, const MountFrame& frame) {
  return frame.to_vehicle(
      Plate::on_polygon(Plate::mounted_at(plate.dict("mount"), frame.rect), frame.polygon));
}

std::optional<MountSpot> face_inward(std::span<const MountFrame> frames, int host, const Vec3& start,
                                     const Vec3& outward) {
  // A face counts if its normal is within about 81° of the outward direction. `start` may lie up
  // to 15 mm behind it, and the contact up to 2 mm beside its polygon.
  constexpr double MIN_INCIDENCE = 0.15, DEEPEST = 0.015, BESIDE = 0.002;  // m
  std::optional<MountSpot> best;
  for (const MountFrame& frame : frames) {
    if (!frame.present || frame.host != host) continue;
    const double incidence = dot(frame.basis[2], outward);
    if (incidence <= MIN_INCIDENCE) continue;
    // Solves for where the line from `start` crosses the face's plane. Seen square on, a start at
    // 1.5 and a plane at 1.2 give 0.3; a slanting face divides by a smaller incidence and lies
    // farther along the line.
    const double distance = (dot(frame.basis[2], start) - frame.plane_z) / incidence;
    // On equal distances the earlier frame stays.
    if (distance < -DEEPEST || (best && distance >= best->distance)) continue;
    const Vec3 contact = start - outward * distance;
    // Multiplying from the left projects onto the face's axes; the part along the normal is
    // dropped.
    const Vec2 local(contact * frame.basis);
    if (length_squared(Plate::on_polygon(local, frame.polygon) - local) > BESIDE * BESIDE) continue;
    // The spot points into `frames`, so it must not outlive them.
    best = MountSpot{&frame, contact, distance};
  }
  return best;
}

void install(Dict plate, const MountFrame& frame, const Vec3& anchor, const Transform& pose) {
  // Cleared first, so that a shift from an earlier place does not add to the new one. The angles
  // are set before the move, which gets this single frame and so has no other to choose.
  plate.dict("external").set("shift", numbers(Vec3(0.0)));
  Plate::attach(plate, frame, anchor, false, 0);
  set_angles(plate, pose.basis);
  Plate::move(plate, {&frame, 1}, pose.origin);
}

bool reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames, int host) {
  constexpr double CENTER_LINE = 0.018;  // m
  const Dict mount = source.dict("mount");
  const MountFrame* base = mount.empty() ? nullptr : Plate::frame_for(frames, mount);
  if (!base) return false;
  const Vec3 anchor = mirrored(mount_point(source, *base));
  const std::optional<MountSpot> target =
      Plate::nearest(frames, anchor, {.host = host, .aligned_with = mirrored(base->basis[2])});
  if (!target) return false;
  const Transform stands = Plate::pose(source, frames);
  // On its own host a plate within 18 mm of the centre line would land on itself; on another host
  // it may be mirrored. This is the last refusal, and nothing has been written to the copy before
  // it.
  if (host == mount_host(source) && std::abs(stands.origin.x) < CENTER_LINE) return false;

  const auto negate = [](Dict record, std::initializer_list<const char*> keys) {
    // Subtracting from 0 keeps a zero as 0, where a plain minus would store −0.
    for (const char* key : keys) record.set(key, 0 - record.real(key));
  };
  const Dict external = source.dict("external");
  copy.dict("external").merge({{"flip", !external.flag("flip")}, {"side", double(-external.whole("side"))}});
  // Mirrors what the copy holds, so it has to carry the source's vertices and records already.
  copy.set("vertices", Hull::encoded(mirrored(Hull::decoded(copy.array("vertices")))));
  if (copy.has("skirt_panel")) negate(copy.dict("skirt_panel"), {"rail_x"});
  if (copy.has("corner")) negate(copy.dict("corner"), {"turn", "along", "across"});
  // The face found may lie a little off the exact mirror point. Moving the pose by the same
  // difference keeps the plate's distance from its mount.
  install(copy, *target->frame, target->point,
          {mirrored(stands.basis), mirrored(stands.origin) + target->point - anchor});
  return true;
}

}  // namespace tess::External
