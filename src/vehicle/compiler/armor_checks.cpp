/*
 * Decides whether the record of an armour part from a design is well formed. valid_armor_part()
 * checks the fields common to all parts, then sends the part down one branch: reactive tile,
 * composite module or plate, with add-on plates passing their own checks first. Tables of rules
 * cover the type and range of single fields, and the code after them covers what must agree
 * between fields. The first failure refuses the whole part, and nothing is repaired.
 */
#include <algorithm>
#include <array>

#include "vehicle/compiler/part_checks.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/materials.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::Design {

namespace {

using enum Rule::Kind;
using enum Rule::Presence;

// Each point is a pair of numbers within `farthest` of zero on both axes. The count is tested
// first, so an overlong list is refused without going through its points.
bool valid_points(const Value& points, std::size_t least, std::size_t most, double farthest) {
  return points.is_array() && points.array().size() >= least && points.array().size() <= most &&
         std::ranges::all_of(points.array(), [&](const Value& point) {
           return numbers_within(point, 2, -farthest, farthest);
         });
}

// Where a mount says it sits, and that `host` and `turret_id` agree about it.
bool valid_surface_mount(const Dict& mount) {
  // Only the fields of the place are checked here; that `host` and `turret_id` agree is up to
  // valid_host().
  constexpr Rule RULES[]{{"face", REAL},
                         {"patch", REAL},
                         {"u", REAL},
                         {"v", REAL},
                         {"gap", REAL, -REACH, REACH},
                         {"profile", REAL},
                         {"plane_index", REAL},
                         {"segment", REAL},
                         {"local_normal", VEC3},
                         {"rotation", VEC3}};
  return fits(mount, RULES);
}

bool valid_host(const Dict& mount) {
  // Turret 0 means the hull: 0 goes only with "hull", and 3 only with "turret".
  return whole_within(mount["turret_id"], 0, NUMBER_LIMIT) &&
         mount.is("host", mount.whole("turret_id") == 0 ? "hull" : "turret");
}

// ---- Plain and add-on plates

bool valid_skirt_cover(const Dict& part) {
  // The limits of the lengths lie 0.001 beyond round values, so a reach of 4.5 that comes back as
  // 4.5004 still passes.
  constexpr Rule RULES[]{{"reach", REAL, 0.139, 4.501},
                         {"front_run", REAL, 0.059, 1.201},
                         {"rear_run", REAL, 0.059, 1.201},
                         {"front_drop", REAL, 0.059, 0.901},
                         {"rear_drop", REAL, 0.059, 0.901},
                         {"mid_depth", REAL, 0.059, 1.081},
                         {"ribs", WHOLE, 2, 16}};
  // A cover may be absent, but what is there must be a record that fits.
  return !part.has("skirt_cover") || (part["skirt_cover"].is_dict() && fits(part.dict("skirt_cover"), RULES));
}

bool valid_skirt_panel(const Dict& part) {
  constexpr Rule RULES[]{{"rail_x", REAL, -0.251, 0.251}, {"rail_y", REAL, -0.251, 0.251}, {"rubber", FLAG}};
  return fits(part.dict("skirt_panel"), RULES) && valid_skirt_cover(part);
}

bool valid_corner(const Dict& corner) {
  constexpr Rule RULES[]{{"return_width", REAL, 0.14, Plate::MAX_WIDTH},
                         {"along", WHOLE, -1, 1},
                         {"across", WHOLE, -1, 1},
                         {"turn", REAL, -164, 164}};
  // The rules let 0 through as a whole number between -1 and 1, so it is excluded here. The turn
  // must be 16 to 164 degrees either way: -90 passes, 10 does not.
  return fits(corner, RULES) && corner.whole("along") != 0 && corner.whole("across") != 0 &&
         std::abs(corner.real("turn")) >= 16;
}

bool valid_external(const Dict& part) {
  // An add-on plate must have the custom shape, so valid_plate() goes on to test its outline.
  constexpr Rule PART[]{{"id", REAL},
                        {"roll", REAL},
                        {"external", RECORD},
                        {"vertices", LIST},
                        {"shape", WHOLE, Plate::CUSTOM, Plate::CUSTOM}};
  constexpr Rule RULES[]{{"kind", WHOLE, 0, External::PROFILES.size() - 1},
                         {"group", WHOLE, 0, NUMBER_LIMIT},
                         {"slot", WHOLE, -1, NUMBER_LIMIT},
                         {"side", WHOLE, -1, 1},
                         {"manual", FLAG},
                         {"peer", WHOLE, 0, NUMBER_LIMIT},
                         {"flip", FLAG},
                         {"shift", VEC3, -REACH, REACH}};
  const Dict external = part.dict("external");
  if (!fits(part, PART) || !fits(external, RULES)) return false;
  // Group 0 stands for no group, and a part without one cannot hold a slot.
  if (external.whole("group") == 0 && external.whole("slot") != -1) return false;
  // Only the range of the turret's number is tested here; the other mount fields are left to
  // valid_plate(), whose rules do not mention `turret_id`.
  if (part.has("mount") && !real_within(part.dict("mount")["turret_id"], -NUMBER_LIMIT, NUMBER_LIMIT))
    return false;
  const int kind = int(external.whole("kind"));
  // Long profiles need the skirt fields, and only grilles may have a corner.
  if (External::is_long(kind) && !valid_skirt_panel(part)) return false;
  return !part.has("corner") || (External::is_grille(kind) && valid_corner(part.dict("corner")));
}

bool valid_plate(const Dict& part) {
  constexpr double MAX_SHARE = 4;  // of a plain plate's width and height
  constexpr Rule RULES[]{{"material", WHOLE, 0, 1, OPTIONAL},
                         {"joint", WHOLE, 0, 2, OPTIONAL},
                         {"shape", WHOLE, 0, Plate::CUSTOM, OPTIONAL},
                         {"layers", WHOLE, 1, 3, OPTIONAL},
                         {"rows", WHOLE, OPTIONAL},
                         {"columns", WHOLE, OPTIONAL},
                         {"mount", RECORD, OPTIONAL}};
  constexpr Rule MOUNT[]{{"host", TEXT},    {"face", REAL}, {"patch", REAL},
                         {"u", REAL},       {"v", REAL},    {"gap", REAL, -REACH, REACH},
                         {"rotation", VEC3}};
  const bool external = part.has("external");
  if (!fits(part, RULES) || (part.has("mount") && !fits(part.dict("mount"), MOUNT))) return false;
  // A plain plate has 3 to 10 points within 4 of its centre on each axis; an add-on plate may have
  // 16, but only within 0.61.
  if (part.has("vertices") &&
      !valid_points(part["vertices"], 3, external ? 16 : 10, external ? 0.61 : MAX_SHARE))
    return false;
  // A custom outline that cannot be cut into triangles, such as one without area, has no surface
  // to build.
  return part.whole("shape") != Plate::CUSTOM || !triangulate(Plate::outline(part)).empty();
}

// ---- Reactive tiles

Dict free_mount() {
  // Agrees with valid_host() and has the `gun_id` that a free mount needs, so a tile given this
  // mount passes valid_tile_mount().
  return {{"host", "hull"}, {"turret_id", 0.0}, {"free", true}, {"gun_id", 0.0}};
}

bool valid_tile_mount(const Dict& part) {
  const Dict mount = part.dict("mount");
  constexpr Rule FREE[]{{"gun_id", WHOLE, 0, NUMBER_LIMIT}};
  constexpr Rule CARRIED[]{{"support_id", WHOLE, 0, NUMBER_LIMIT, OPTIONAL}};
  if (!valid_host(mount) || !fits(mount, CARRIED)) return false;
  // A tile cannot be its own support.
  if (mount.has("support_id") && mount.whole("support_id") == part.whole("id")) return false;
  // A free tile is tied to no face, so it needs a gun number in place of the surface fields.
  return mount.flag("free") ? fits(mount, FREE) : valid_surface_mount(mount);
}

// No group is larger than the garage lets it cover.
bool valid_tile_size(const Dict& part) {
  const double width = part.real("width"), height = part.real("height");
  return width > 0 && width <= ERA::SIDE_SIZE_MAX.x && height > 0 && height <= ERA::SIDE_SIZE_MAX.y;
}

bool valid_tile(Dict part) {
  constexpr Rule RULES[]{{"id", WHOLE},
                         {"roll", REAL},
                         {"era", WHOLE, 0, ERA::MODELS.size() - 1},
                         {"era_layout", WHOLE, 0, ERA::LAYOUT_NAMES.size() - 1, OPTIONAL}};
  // A part is of one sort only: a tile that also claims to be an add-on or a composite is refused.
  if (part.has("external") || part.has("composite") || !fits(part, RULES)) return false;
  // Has to come before the mount is checked, as a tile without one counts as free on the hull.
  if (!part.has("mount")) part.set("mount", free_mount());
  const int model = int(part.whole("era"));
  const auto layout = ERA::Layout(part.whole("era_layout"));
  // The rules above have bounded both numbers, so they can be used as model and layout from here
  // on.
  if (!valid_tile_mount(part) || !ERA::supports_layout(model, layout)) return false;
  // The part gives its thickness in thousandths of the model's unit: 50 is compared as 0.05. It
  // must match the model, while width and height may vary up to a limit.
  if (!valid_tile_size(part) || !about_equal(part.real("thickness") / 1000, ERA::MODELS[model].size.z))
    return false;
  // Only the chevron layout names an asset, and it has to be the one that belongs to this model.
  if (layout != ERA::Layout::CHEVRON) return !part.has("era_asset");
  const Chevron* chevron = ERA::chevron_for(model);
  return chevron && part.is("era_asset", chevron->asset_id);
}

// ---- Composite modules

// A rectangle [x, y, width, height, …] in shares of the module.
bool valid_cut_outline(const Array& cut) {
  return real_within(cut[0], -0.75, 0.75) && real_within(cut[1], -0.75, 0.75) &&
         real_within(cut[2], 0.04, 1.4) && real_within(cut[3], 0.04, 1.4);
}

bool valid_cut(const Value& value) {
  const Array cut = value.array();
  // The fifth number is optional and runs from 0 to 150; a relief must have it, and there it may
  // be negative too.
  return value.is_array() && valid_cut_outline(cut) &&
         (cut.size() == 4 || (cut.size() == 5 && real_within(cut[4], 0, 150)));
}

bool valid_relief(const Dict& composite) {
  const Array relief = composite.array("relief");
  // Tells a relief of the wrong type from one that is absent or empty, which both count as none.
  if (composite.has("relief") && !composite["relief"].is_array()) return false;
  return relief.empty() ||
         (relief.size() == 5 && valid_cut_outline(relief) && real_within(relief[4], -150, 150));
}

bool valid_contour(const Value& contour) {
  // No points at all is allowed and means no contour; otherwise the outline must yield triangles.
  if (!valid_points(contour, 0, Composite::MAX_POINTS, 0.76)) return false;
  const Polygon outline = Hull::decoded(contour.array());
  return outline.empty() || !triangulate(outline).empty();
}

bool valid_composite(const Dict& part) {
  constexpr Rule PART[]{{"id", REAL}, {"roll", REAL}, {"composite", RECORD}, {"mount", RECORD}};
  constexpr Rule RULES[]{{"shape", WHOLE, 0, Composite::SHAPES.size() - 1},
                         {"fixing", WHOLE, 0, Composite::FIXINGS.size() - 1},
                         {"gap", REAL, 0, Composite::MAX_GAP},
                         {"taper", REAL, 0, 0.82},
                         {"top", REAL, 0.24, 1.32},
                         {"bend", REAL, -0.5, 0.5},
                         {"inside", FLAG},
                         {"fit", FLAG},
                         {"contour", LIST},
                         {"cuts", LIST}};
  const Dict composite = part.dict("composite"), mount = part.dict("mount");
  if (part.has("external") || !fits(part, PART) || !fits(composite, RULES)) return false;
  if (!valid_host(mount) || !valid_surface_mount(mount)) return false;
  // A module inside the armour has no gap to stand off by.
  if (composite.flag("inside") && composite.real("gap") != 0) return false;
  // The thickness is stored beside the scheme it follows from, so the two must agree. The scheme
  // is checked first, as the sum only makes sense for a valid one.
  if (!Materials::valid(composite["scheme"]) ||
      !about_equal(part.real("thickness"), Materials::thickness(composite.dict("scheme"))))
    return false;
  const Array cuts = composite.array("cuts");
  // The number of cuts is limited before each is looked at.
  return valid_contour(composite["contour"]) && cuts.size() <= Composite::MAX_CUTS &&
         std::ranges::all_of(cuts, valid_cut) && valid_relief(composite);
}

}  // namespace

bool valid_armor_part(Dict part) {
  constexpr Rule RULES[]{{"p", VEC3},         {"width", REAL}, {"height", REAL},
                         {"thickness", REAL}, {"yaw", REAL},   {"tilt", REAL}};
  if (!fits(part, RULES)) return false;
  // `era` is looked at before `composite`, and each branch refuses the marks of the others, so a
  // part with two of them fails whichever branch it takes.
  if (part.has("era")) return valid_tile(part);
  if (part.has("composite")) return valid_composite(part);
  // Add-on plates must pass both checks: their own fields first, then those that they share with
  // plain plates.
  return (!part.has("external") || valid_external(part)) && valid_plate(part);
}

}  // namespace tess::Design
