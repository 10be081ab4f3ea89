/*
 * Makes the records of composite armour modules, names them, and places them on faces of the
 * vehicle. An outline is stored in shares of the module's width and height around its middle, and
 * a stored contour replaces the preset of the shape. Placing and mirroring therefore write both a
 * contour and a mount, the latter through Plate. Dicts and Arrays refer to shared data, so the
 * functions change the record they are given.
 */
#include "vehicle/outside/composite.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::Composite {

namespace {

constexpr double FARTHEST = 0.76;  // of a contour's points, in shares

// Kept within SHAPES, so that label() can use it as an index.
int shape_of(const Dict& part) {
  return int(part.dict("composite")["shape"].whole(0, 0, std::ssize(SHAPES) - 1));
}

void mirror_rectangle(Array rectangle) {
  rectangle.set(0, -rectangle.real(0));
}

}  // namespace

Dict make(const Dict& scheme, int shape, bool inside, bool fit) {
  Dict part{{"p", numbers(Vec3(0.0))},
            {"yaw", 0.0},
            {"tilt", 0.0},
            {"roll", 0.0},
            {"width", 0.95},
            {"height", 0.48},
            {"composite", Dict{{"shape", double(shape)},
                               {"inside", inside},
                               {"fit", fit},
                               {"gap", 0.0},
                               {"fixing", 1.0},
                               {"taper", 0.58},
                               {"top", 0.64},
                               {"bend", 0.12},
                               {"contour", Array()},
                               {"cuts", Array()}}}};
  // Fills in the scheme together with the thickness, which the record above leaves out because it
  // follows from the layers.
  set_scheme(part, scheme);
  return part;
}

std::string_view page(const Dict& part) {
  const Dict scheme = part.dict("composite").dict("scheme");
  const Array layers = scheme.array("layers");
  const auto is_air = [](const Value& layer) { return layer.dict().is("material", "air"); };
  // Tested first, so even a single plate counts as spaced when it stands off or when one of its
  // layers is air.
  if (stands_off(part) || std::ranges::any_of(layers, is_air)) return "spaced_armor";
  return layers.size() > 1 || scheme.real("shell") > 0 ? "composite" : "add_armor";
}

std::string label(const Dict& part) {
  const std::string place = part.dict("composite").flag("inside") ? "内置 · " : "外置 · ";
  return place + std::string(SHAPES[shape_of(part)]) + " #" + std::to_string(id_of(part));
}

std::string key(const Dict& part) {
  return "composite:" + std::to_string(id_of(part));
}

bool stands_off(const Dict& part) {
  constexpr double TOUCHING = 0.004;  // m
  return part.dict("composite").real("gap") > TOUCHING;
}

void set_scheme(Dict part, const Dict& scheme) {
  // The module gets its own copy, so that changes to the scheme passed in do not reach it. Layers
  // changed in any other way would leave the stored thickness behind.
  part.dict("composite").set("scheme", scheme.copy());
  part.set("thickness", Materials::thickness(scheme));
}

Polygon outline(const Dict& part) {
  const Dict composite = part.dict("composite");
  Polygon contour = Hull::decoded(composite.array("contour"));
  if (!contour.empty()) return contour;
  switch (shape_of(part)) {
    case TRAPEZOID: {
      // The width of the upper edge is a share of the lower one: 0.64 puts its corners at −0.32
      // and 0.32.
      const double top = composite.real("top", 0.64) / 2;
      return {{-0.5, -0.5}, {0.5, -0.5}, {top, 0.5}, {-top, 0.5}};
    }
    case CURVED:
      return {{-0.5, -0.43}, {-0.28, -0.5}, {0.28, -0.5}, {0.5, -0.43},
              {0.5, 0.43},   {0.3, 0.5},    {-0.3, 0.5},  {-0.5, 0.43}};
    case OVAL:
      return ellipse(Vec2(0.5), 18);
    case POLYGON:
      return {{-0.5, -0.29}, {-0.22, -0.5}, {0.5, -0.43}, {0.36, 0.28}, {0.07, 0.5}, {-0.45, 0.34}};
    default:
      return Plate::preset_outline(0);
  }
}

void store_outline(Dict part, std::span<const Vec2> points) {
  part.dict("composite").set("contour", Hull::encoded(points));
}

// ---- Placing

std::optional<MountSpot> frame_at(std::span<const MountFrame> frames, const FaceHit& hit) {
  // Tries the face as seen from the side that was hit, and turns the normal round only when that
  // finds nothing.
  Plate::Wanted wanted{.host = hit.host, .face = hit.face, .aligned_with = hit.normal, .floors = true};
  if (const std::optional<MountSpot> spot = Plate::nearest(frames, hit.point, wanted)) return spot;
  wanted.aligned_with = -hit.normal;  // picked from inside
  return Plate::nearest(frames, hit.point, wanted);
}

void from_face(Dict part, const MountFrame& frame, double fraction) {
  constexpr double NARROWEST = 0.12;  // m, of a face that is followed
  const Vec2 face = frame.rect.size(), center = frame.rect.center();
  const Vec2 size = glm::clamp(face * fraction, Vec2(0.1), Vec2(7, 3.8));
  part.set("width", size.x);
  part.set("height", size.y);
  // Very narrow faces and those with too many corners are not traced; the record then keeps the
  // contour it had.
  if (std::min(face.x, face.y) >= NARROWEST && frame.polygon.size() <= MAX_POINTS) {
    Polygon contour;
    for (const Vec2& point : frame.polygon)
      contour.push_back(glm::clamp((point - center) * fraction / size, Vec2(-FARTHEST), Vec2(FARTHEST)));
    store_outline(part, contour);
  }
  Plate::attach(part, frame, frame.to_vehicle(center), true, 0);
}

// Finds the target before it writes, so the copy is untouched when this returns false.
bool reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames, int host) {
  const Transform stands = Plate::pose(source, frames), there = mirrored(stands);
  // It may be turned on its plate: then the plate tells where the other one is.
  const MountFrame* plate = Plate::frame_for(frames, source.dict("mount"));
  const Vec3 facing = mirrored(plate ? plate->basis[2] : stands.basis[2]);
  const std::optional<MountSpot> target =
      Plate::nearest(frames, there.origin, {.host = host, .aligned_with = facing, .floors = true});
  if (!target) return false;
  set_angles(copy, there.basis);
  // Stored as a contour even for a preset, because a shape such as POLYGON is not symmetrical and
  // its preset would come out unmirrored.
  store_outline(copy, mirrored(outline(source)));
  const Dict composite = copy.dict("composite");
  // Cuts and relief lie in the same flat coordinates as the outline and have to change sides with
  // it.
  for (const Value& cut : composite.array("cuts")) mirror_rectangle(cut.array());
  if (composite.has("relief")) mirror_rectangle(composite.array("relief"));
  Plate::attach(copy, *target->frame, target->point, false, 0);
  // The nearest point on the face only serves to attach the copy; this then brings it to the
  // mirrored origin.
  Plate::move(copy, {target->frame, 1}, there.origin);
  return true;
}

}  // namespace tess::Composite
