/*
 * Builds changed structures by running a mesh through an edit and storing the result as a free
 * shape, together with the motion that carries points along with it. Resizing and reshaping work
 * on copies and hand back a `Shaped`, whereas set_armor() writes into the structure it is given.
 * The remaining functions split faces into pieces for picking and look up the issue that concerns
 * one module.
 */
#include "workshop/planning/shape_operations.hpp"

#include <algorithm>
#include <numeric>

#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/part_checks.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/structure_operations.hpp"

namespace tess::Plan {

Dict free_shape(const Dict& source, const Free::Mesh& mesh) {
  Dict shape = source.copy();
  Dict free = shape.make_dict("engineering");
  free.set("mesh", Free::record(mesh));
  // set_armor() reads `properties` before the armour stored with a mesh face, so entries left here
  // would hide what the new faces bring.
  free.remove("properties");
  shape.remove("open_panels");
  return shape;
}

// ---- The whole structure

namespace {

// A size that was asked for as a factor becomes the size that was meant.
double scaled_size(double size, double ratio, double low, double high) {
  constexpr double STEPS = 1e6;  // a metre
  // A ratio of 1 returns the size untouched, even outside the limits. Otherwise the product is
  // rounded to a millionth of a metre: 3 × 1.1 gives 3.3 instead of 3.3000000000000003.
  return ratio == 1 ? size : clamp(std::round(size * ratio * STEPS) / STEPS, low, high);
}

void scale_section(Dict section, const Vec3& ratio) {
  const auto scale = [&](std::string_view field, double by) { section.set(field, section.real(field) * by); };
  for (const char* across : {"upper", "lower", "center", "lean", "left", "right"}) scale(across, ratio.x);
  for (const char* upright : {"top", "bottom"}) scale(upright, ratio.y);
  scale("z", ratio.z);
}

}  // namespace

Shaped resize(const Dict& source, int host, const Vec3& ratio) {
  const Transform pose = scaled(ratio);
  Dict shape = source.copy();
  if (source.dict("engineering").has("mesh")) {
    const Free::Mesh mesh = edit_mesh(source, host);
    std::vector<int> all(mesh.vertices.size());
    std::iota(all.begin(), all.end(), 0);
    const StructureOperations::Edit edited =
        StructureOperations::edit(mesh, {.vertices = std::move(all), .pose = pose, .all = true});
    if (!edited) return {.error = edited.error};
    shape = free_shape(source, edited.mesh);
  }
  // Sections kept beside a mesh are scaled too. free_shape() copied them unscaled from the source,
  // so this happens once on either path.
  for (const Dict& section : records(shape.dict("engineering"), "sections")) scale_section(section, ratio);

  const auto& [low, high] = host == 0 ? Design::HULL_SIZE : Design::TURRET_SIZE;
  constexpr std::array<std::string_view, 3> FIELDS{"width", "height", "length"};
  for (int axis = 0; axis < 3; ++axis) {
    const std::string_view field = FIELDS[axis];
    shape.set(field, scaled_size(shape.real(field), ratio[axis], low[axis], high[axis]));
  }
  return {.shape = shape, .motion = moved(pose)};
}

// ---- One end of a hull

namespace {

// Where a point goes when an end is reshaped: the middle stays, the last stretch moves fully.
Vec3 reshaped(const Vec3& point, const Box& bounds, const HullEnd& end) {
  const double direction = end.front ? -1 : 1;
  const Vec3 middle = bounds.center();
  // The lower limit keeps the division below from blowing up on a very short hull.
  const double depth = std::max(0.06, bounds.size().z / 2);
  // With a hull from z −3 to 3 and its front end chosen, points above z −0.48 stay, those below
  // −2.73 move fully, and between them the weight rises smoothly.
  const double weight = smoothstep(0.16, 0.91, (point.z - middle.z) * direction / depth);
  const double height = clamp(inverse_lerp(bounds.low.y, bounds.high.y, point.y), 0, 1);
  const double stretch = lerp(1, lerp(end.lower, end.upper, height), weight);
  // Rake tilts the end about mid-height: at 10° a point 0.5 m above the middle gains about 0.09 m
  // less length, and one as far below gains that much more.
  const double shift = end.extension - (point.y - middle.y) * std::tan(radians(end.rake));
  return {middle.x + (point.x - middle.x) * stretch, point.y, point.z + direction * weight * shift};
}

}  // namespace

Shaped reshape_end(const Dict& hull, const HullEnd& end) {
  if (about_zero(end.extension) && about_equal(end.upper, 1) && about_equal(end.lower, 1) &&
      about_zero(end.rake))
    return {.error = "请先调整车首或车尾参数。"};
  const Box before = Free::solid(hull)->bounds;
  // Captured by value, because the motion returned below calls it after this function has ended.
  // It keeps the bounds from before the change, so points are moved by the same rule as the mesh.
  const auto move = [=](const Vec3& point) { return reshaped(point, before, end); };
  const StructureOperations::Edit moved = StructureOperations::remap(edit_mesh(hull, 0), move);
  if (!moved) return {.error = moved.error};

  Dict shape = free_shape(hull, moved.mesh);
  const Vec3 growth = Free::solid(shape)->bounds.size() - before.size();
  const auto& [low, high] = Design::HULL_SIZE;
  // The stored sizes grow by as much as the bounds did, within the limits. Height is left alone
  // since reshaped() never changes y.
  shape.set("width", clamp(hull.real("width") + growth.x, low.x, high.x));
  shape.set("length", clamp(hull.real("length") + growth.z, low.z, high.z));
  return {.shape = shape, .motion = {.move = [=](const Vec3& point, int) { return move(point); }}};
}

// ---- Single faces

ArmorPanels editable_pieces(const Free::Mesh& mesh) {
  ArmorPanels pieces;
  for (const Free::Mesh::Loop& face : mesh.faces) {
    if (face.open) continue;
    // One face may yield several pieces, which share its id as `panel`; open faces yield none.
    for (std::vector<Vec3>& piece : Free::fragments(mesh.polygon(face))) {
      // Computed before the points are moved into the piece.
      const Vec3 normal = Free::normal(piece);
      pieces.push_back({.face = face.zone, .panel = face.id, .points = std::move(piece), .normal = normal});
    }
  }
  return pieces;
}

void set_armor(Dict structure, int face, int zone, Armor::Column column, double value) {
  Dict free = structure.make_dict("engineering");
  Dict properties = free.make_dict("properties");
  const std::string key = std::to_string(face);
  // The row starts with the zone's values, which give way to the armour of the mesh face, and both
  // to an entry already in `properties`. All three columns are stored, so changing one keeps the
  // other two. Existing rows are copied first to leave the mesh's own record unchanged.
  Array row{Armor::thickness(structure, zone), double(Armor::material_at(structure, zone)),
            double(Armor::joint_at(structure, zone))};
  if (properties[key].is_array()) {
    row = properties.array(key).copy();
  } else {
    for (const Dict& loop : records(free.dict("mesh"), "faces"))
      if (loop.whole("id") == face && loop.has("armor")) row = loop.array("armor").copy();
  }
  row.set(column == Armor::THICKNESS ? 0 : column == Armor::MATERIAL ? 1 : 2, value);
  properties.set(key, row);
}

std::string bounds_problem(const DesignContext& context, int module) {
  const Dict part = context.design.array("modules").dict(std::size_t(module));
  const bool person = is_crew(module_kind(part));  // must not sit where a gun moves to
  // An issue between two modules names both, so the module is looked for on either side; the first
  // match is the answer.
  for (const Issue& issue :
       Design::module_issues(context, person ? Design::weapon_profiles(context) : Weapons()))
    if (issue.index == module || issue.other == module) return issue.text;
  return {};
}

}  // namespace tess::Plan
