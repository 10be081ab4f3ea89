// What holds add-on plates, and what they weigh.

#include "vehicle/design/record.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::External {

namespace {

constexpr double RUBBER_DENSITY = 1420, STEEL_DENSITY = Armor::DENSITY[0];  // kg/m³

// Where brackets stand across the plate, in shares of its width.
std::vector<double> bracket_places(const Dict& plate) {
  // Full-length and covered plates get five places whatever their width. For the rest the limit
  // belongs to the wider group: exactly 1.8 m gives three places, 1.79 m gives two.
  constexpr double WIDE = 1.8;  // m
  if (is_full_length(kind(plate)) || is_covered(plate)) return {-0.39, -0.2, 0, 0.2, 0.39};
  if (plate.real("width") < WIDE) return {-0.33, 0.33};
  return {-0.36, 0, 0.36};
}

// Each wing goes back through supports as a panel of its own, posed in the vehicle by placed *
// pose. The braces come back in the wing's space, and pose carries them into the plate's. A wing
// must not have a "corner" entry itself, or the two functions would call each other without end.
std::vector<Brace> corner_supports(const Dict& plate, std::span<const MountFrame> frames,
                                   const Transform& placed) {
  std::vector<Brace> braces;
  for (const auto& [panel, pose] : corner_wings(plate))
    for (const auto& [start, end] : supports(panel, frames, placed * pose))
      braces.push_back({pose * start, pose * end});
  return braces;
}

// z along the way, y as far up as it can be.
Basis along(const Vec3& way) {
  // Within about 16° of the vertical, UP is nearly parallel to the way and can't fix the roll, so
  // RIGHT takes its place. The way must not have zero length.
  constexpr double STEEP = 0.96;
  const Vec3 direction = normalized(way);
  return facing(-direction, std::abs(direction.y) > STEEP ? RIGHT : UP);
}

}  // namespace

// Takes frames and placed in vehicle space but returns the braces in the plate's own space. A
// plate without a mount, or whose frame is not found or not present, has none.
std::vector<Brace> supports(const Dict& plate, std::span<const MountFrame> frames, const Transform& placed) {
  const Dict mount = plate.dict("mount");
  const MountFrame* frame = mount.empty() ? nullptr : Plate::frame_for(frames, mount);
  if (!frame || !frame->present) return {};
  if (plate.has("corner")) return corner_supports(plate, frames, placed);

  Vec3 outward = placed.basis[2];
  // Dropping the vertical part makes the search for a foot run level even when the skirt leans.
  if (is_full_length(kind(plate)) || is_covered(plate)) outward = normalized(outward * Vec3(1, 0, 1));
  const Dict panel = is_long(kind(plate)) ? plate.dict("skirt_panel") : Dict();
  // In shares of width and height, so 0.455 is a little under the top edge at 0.5.
  const Vec2 rail{panel.real("rail_x"), 0.455 + panel.real("rail_y")};
  const Vec2 size{plate.real("width"), plate.real("height")};
  // Thickness is in mm: a 10 mm plate gives -0.0042 m, just short of its back face at -0.005 m.
  const double back = -0.42 * plate.real("thickness") / 1000;
  const Polygon contour = outline(plate);
  const Transform inward = placed.rigid_inverse();
  std::vector<Brace> braces;
  for (const double place : bracket_places(plate)) {
    const Vec3 start(Plate::on_polygon(rail + Vec2(place, 0), contour) * size, back);
    // Three tries for the foot, all in vehicle space: a surface met going inward, then the nearest
    // spot on the plate's own frame, then its mount point. A brace is thus made for every place.
    std::optional<MountSpot> foot = face_inward(frames, mount_host(plate), placed * start, outward);
    if (!foot) foot = Plate::nearest({frame, 1}, placed * start);
    braces.push_back({start, inward * (foot ? foot->point : mount_point(plate, *frame))});
  }
  return braces;
}

// A brace longer than 14 mm becomes a flat bar, two side rails and a foot pad, each with its
// length or thickness along z. Shorter ones get nothing.
std::vector<BraceMember> members(std::span<const Brace> braces) {
  constexpr double SHORTEST = 0.014, STRUTTED = 0.16;  // m
  std::vector<BraceMember> members;
  for (const auto& [start, end] : braces) {
    const double reach = distance(start, end);
    if (reach <= SHORTEST) continue;
    const Basis axes = along(end - start);
    const Vec3 middle = (start + end) / 2.0;
    members.push_back({{0.074, 0.012, reach}, middle, axes});
    for (const double side : {-0.032, 0.032})
      members.push_back({{0.01, 0.035, reach}, middle + axes * Vec3(side, 0.023, 0), axes});
    members.push_back({{0.115, 0.101, 0.015}, end, axes});
    // Past this check the brace is over 0.16 m long, so a strut starting 0.084 m lower still has
    // at least 0.076 m to the end and a valid direction.
    if (reach <= STRUTTED) continue;
    const Vec3 below = start - UP * 0.084;
    members.push_back({{0.034, 0.014, distance(below, end)}, (below + end) / 2.0, along(end - below)});
  }
  return members;
}

Metrics metrics(const Dict& plate, std::span<const MountFrame> frames, const Layout* layout) {
  // The pose has to come first, because supports needs it to find the feet.
  Metrics metrics{.pose = Plate::pose(plate, frames)};
  metrics.braces = supports(plate, frames, metrics.pose);
  Vec3 moment{0.0};
  const auto add = [&](double mass, const Vec3& at) {
    metrics.mass += mass;
    moment += at * mass;
  };

  // Holds a layout made here until the function ends, as body only refers to it.
  const Shared<Layout> own = layout ? nullptr : External::layout(plate);
  const Layout& body = layout ? *layout : *own;
  const double steel = Armor::DENSITY[plate["material"].whole(0, 0, 1)];
  add(body.volume * (is_rubber(plate) ? RUBBER_DENSITY : steel), body.center);
  if (body.standard) {
    const Vec3 size{plate.real("width"), plate.real("height"), plate.real("thickness") / 1000};
    // A flipped plate has its details mirrored in x, which moves the centre of mass sideways but
    // not the mass.
    const Vec3 seen = size * Vec3(plate.dict("external").flag("flip") ? -1 : 1, 1, 1);
    for (const Authored::Detail& detail : asset(kind(plate)).details) {
      const double volume = detail.share * size.x * size.y * size.z;
      add(volume * (detail.rubber ? RUBBER_DENSITY : STEEL_DENSITY), detail.at * seen);
    }
  }
  for (const BraceMember& member : members(metrics.braces))
    add(member.size.x * member.size.y * member.size.z * STEEL_DENSITY, member.at);
  // The floor avoids a division by zero: with no mass the moment is zero too, and the centre stays
  // at the origin.
  metrics.local_center = moment / std::max(metrics.mass, 0.001);
  return metrics;
}

// About the vertical axis through the vehicle's origin: the mass at its level distance, plus a
// thin slab's own share. An upright plate of 12 kg, 1 m wide and 1.5 m out, gives 12 * (2.25 +
// 1/12) = 28 kg·m²; its upright height adds nothing.
double inertia(const Dict& plate, const Transform& pose, const Metrics& metrics) {
  const Vec3 center = pose * metrics.local_center;
  const Vec3 width = pose.basis[0] * plate.real("width"), height = pose.basis[1] * plate.real("height");
  const auto level = [](const Vec3& v) { return v.x * v.x + v.z * v.z; };
  return metrics.mass * (level(center) + (level(width) + level(height)) / 12);
}

}  // namespace tess::External
