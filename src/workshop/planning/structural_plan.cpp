/*
 * Works out what a new structure for the hull or a turret does to the whole design, on a copy that
 * can be dropped. stage() writes the shape into that copy, checks it, lets mounted parts follow
 * the surface, and then compares troubles, mass and volume before and after. A Motion tells the
 * followers where old surface points went; it comes from the caller or is derived from changed
 * sections. The other functions take a structure apart into panels, a mesh or starting sections
 * for editing. Host 0 is the hull throughout, any other number a turret.
 */
#include "workshop/planning/structural_plan.hpp"

#include <algorithm>

#include "vehicle/compiler/part_checks.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "workshop/planning/going_along.hpp"
#include "workshop/planning/surface_following.hpp"

namespace tess::Plan {

// ---- Taken apart

ArmorPanels pieces(const Dict& structure, int host) {
  if (host == 0) return Hull::panel_pieces(Hull::segments(structure));
  return Hull::panel_pieces(std::array{Hull::turret_solid(structure)});
}

Free::Mesh edit_mesh(const Dict& structure, int host) {
  // Older shapes are converted from their panels. A free one already has a mesh, which lacks only
  // the steel and the removal of its faces; both are looked up by face id.
  if (!Free::active(structure)) return Free::from_legacy(pieces(structure, host), structure);
  Free::Mesh mesh = Free::mesh(structure);
  const Dict properties = structure.dict("engineering").dict("properties");
  const Armor::OpenPanels open(structure);
  for (Free::Mesh::Loop& face : mesh.faces) {
    const Value& steel = properties[std::to_string(face.id)];
    if (steel.is_array()) face.steel = Free::read_steel(steel.array());
    if (open.contains(face.id)) face.open = true;
  }
  return mesh;
}

namespace {

Shared<ArmorSolid> shell(const Dict& structure, int host) {
  return host == 0 ? Hull::build(structure).outer : Hull::turret_solid(structure);
}

}  // namespace

Array seed_sections(const Dict& structure, int host) {
  const Shared<ArmorSolid> solid = shell(structure, host);
  // A structure without points still gets sections: it counts as a box of no size, and the
  // minimums below make it 0.15 wide, 0.25 long and 0.15 high.
  const Box bounds = solid->points.empty() ? Box{Vec3(0.0), Vec3(0.0)} : Box::of(solid->points);
  const double width = std::max(0.15, bounds.size().x), depth = std::max(0.25, bounds.size().z);
  const double front = bounds.low.z, low = bounds.low.y, high = std::max(low + 0.15, bounds.high.y);
  const double height = high - low;
  // The sections run from front to rear, the end ones lower and narrower. With a depth of 6 they
  // stand 0, 1.44, 4.32 and 6 behind the front.
  const Array sections{
      Free::section(1, front, low + 0.04, low + 0.76 * height, 0.68 * width, 0.72 * width),
      Free::section(2, front + 0.24 * depth, low, high, 0.92 * width, width),
      Free::section(3, front + 0.72 * depth, low, high, 0.92 * width, width),
      Free::section(4, front + depth, low + 0.03, low + 0.93 * height, 0.84 * width, 0.85 * width)};
  // The shape may lie off the centre line, so each section is shifted to the middle of its bounds.
  for (const Value& section : sections) section.dict().set("center", bounds.center().x);
  return sections;
}

// ---- Figures

Stats stats(const DesignContext& context, int host) {
  const Moments outside = Hull::union_moments(Hull::solids(context, host));
  const Moments inside = Hull::union_moments(Hull::solids(context, host, ArmorSide::INNER));
  // Steel is what lies between the outer and the inner surface, and the room is the inner volume
  // alone.
  const Moments steel{outside.first - inside.first, outside.volume - inside.volume};
  Stats result{.volume = inside.volume};
  for (const MassSample& sample :
       Armor::source_moments(context.structure(host), opened_armor(context, host)->panels, steel))
    result.mass += sample.w;
  return result;
}

// ---- Staging

Motion moved(const Transform& pose, const Vec3& pivot) {
  return {.move = [=](const Vec3& point, int) { return pivot + pose * (point - pivot); }};
}

Motion moved(const Transform& pose, const Vec3& pivot, std::vector<int> panels) {
  return {.move = [=, panels = std::move(panels)](const Vec3& point, int panel) {
    const bool moves = std::ranges::find(panels, panel) != panels.end();
    return moves ? pivot + pose * (point - pivot) : point;
  }};
}

namespace {

// Ports and removed panels don't count towards the area, so a shape that is mostly open is refused
// even if its outline is large.
bool encloses_room(const Dict& structure, int host) {
  constexpr double MIN_AREA = 0.12, MIN_VOLUME = 0.035;  // m², m³
  const Armor::OpenPanels open(structure);
  double area = 0;
  for (const ArmorPanel& panel : pieces(structure, host))
    if (!panel.port && !open.contains(panel.panel))
      area += Armor::area_center(panel.points, panel.triangles).area;
  return area > MIN_AREA && Hull::moments(*shell(structure, host)).volume > MIN_VOLUME;
}

// Sections that were changed but not exchanged tell where every point between them went.
std::optional<Motion> section_motion(const Dict& before, const Dict& after) {
  const Dict old = before.dict("engineering"), next = after.dict("engineering");
  if (!Free::active(before) || !Free::active(after) || old.has("mesh") || next.has("mesh")) return {};
  const Array was = old.array("sections"), is = next.array("sections");
  const auto same_id = [](const Value& a, const Value& b) { return a.dict()["id"] == b.dict()["id"]; };
  // The flow needs the same sections in the same order. One added, removed or swapped gives no
  // motion.
  if (!std::ranges::equal(was, is, same_id)) return {};
  return Motion{.move = [=](const Vec3& point, int) { return section_flow(point, was, is); }};
}

}  // namespace

EngineeringPlan stage(const DesignContext& old, int host, const Dict& next_shape, Motion motion) {
  const Dict before = old.structure(host);
  if (before.empty() || next_shape == before) return refused("没有需要提交的结构变化。");

  const Dict design = old.design.copy();
  Dict structure = DesignContext(design).structure(host);
  // The structure is a handle into the copied design, so refilling it in place changes that
  // design. The shape is copied too, which keeps the plan apart from the caller's record.
  structure.clear();
  structure.merge(next_shape.copy());
  if (!Design::valid_host(structure, host != 0) || !encloses_room(structure, host))
    return refused("该操作会留下无效装甲或过小的封闭轮廓。");
  // A motion given by the caller takes precedence. If none can be derived, the original is kept
  // along with its rebuilt flag.
  if (!motion.move) motion = section_motion(before, structure).value_or(motion);

  EngineeringPlan plan{.design = design, .host = host, .before_shape = before};
  plan.affected = follow(old, design, host, motion);
  go_along(old, design);
  // Made only after follow() and go_along() have changed the design, so that troubles and figures
  // describe its final state.
  const DesignContext next(design);
  for (std::string& text : new_troubles(old, next, host)) plan.affected.push_back(std::move(text));
  const Stats was = stats(old, host), is = stats(next, host);
  plan.mass = is.mass - was.mass;
  plan.volume = is.volume - was.volume;
  return plan;
}

}  // namespace tess::Plan
