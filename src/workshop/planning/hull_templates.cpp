/*
 * Builds a complete starting design from a template number. A free-build base gets its size, six
 * hull sections and track offset from the chosen kind, and then either a turret, a set of axles
 * with wheel arches, or neither. The hull must be filled in before the wheels, since axles and
 * arches are worked out from it.
 */
#include "workshop/planning/hull_templates.hpp"

#include "engine/core/kind_table.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/structure_operations.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/structural_plan.hpp"

namespace tess::Plan {

namespace {

// The values index SIZES and are also the numbers that hull_template takes, so rows must be kept
// in this order. The assertion below compares only the counts and would not notice two swapped
// rows.
enum Template { HEAVY, CAST, STEPPED, CARRIER, CASEMATE, LIGHT_WHEELED, MEDIUM_WHEELED, LARGE_WHEELED };

constexpr PerKind<Template, Vec3> SIZES({{3.18, 1.7, 6.25},  // m: width, height, length
                                         {3.05, 1.12, 5.67},
                                         {3.42, 1.42, 6.72},
                                         {3.12, 1.81, 6.83},
                                         {2.97, 1.4, 5.83},
                                         {2.23, 1.26, 4.47},
                                         {2.6, 1.58, 5.58},
                                         {2.94, 1.46, 6.78}});
static_assert(TEMPLATE_NAMES.size() == SIZES.size() && TEMPLATE_NOTES.size() == SIZES.size());

enum Join { GRADUAL = 1, STEP = 2 };

Array hull_sections(Template kind) {
  const auto& [width, height, length] = SIZES[kind];
  // Heights are centred on the hull, so 1.7 m runs from -0.85 to 0.85. The two middle sections
  // have fixed places: at the shortest length of 4.47 the sections beside them lie at -1.645 and
  // 1.925, still in order. A much shorter hull would make them cross.
  const double end = length / 2, top = height / 2, bottom = -top;
  const Array sections{Free::section(1, -end, bottom + 0.14, top - 0.27, 0.75 * width, 0.8 * width),
                       Free::section(2, -end + 0.59, bottom, top, 0.91 * width, 0.9 * width),
                       Free::section(3, -0.84, bottom, top, 0.86 * width, width),
                       Free::section(4, 0.93, bottom, top, 0.87 * width, width),
                       Free::section(5, end - 0.31, bottom, top, 0.88 * width, 0.89 * width),
                       Free::section(6, end, bottom + 0.09, top - 0.1, 0.82 * width, 0.85 * width)};
  const auto change = [&](int id, std::string_view field, double value) {
    // Sections are numbered from 1 in the order of the array, so an id must stay one above its
    // position.
    sections.dict(id - 1).set(field, value);
  };
  // At a height of 1.81 the roof drops from 0.905 to 0.645 at sections 2 and 3, and the step at
  // section 4 brings it back up at once. Section 1 ends at 0.635, just below the lowered roof.
  if (kind == CARRIER || kind == LIGHT_WHEELED || kind == MEDIUM_WHEELED) {  // a higher room behind
    change(2, "top", top - 0.26);
    change(3, "top", top - 0.26);
    change(4, "join", STEP);
    change(5, "upper", 0.89 * width * 1.08);
  }
  if (kind == STEPPED) {
    change(3, "join", GRADUAL);
    change(5, "join", GRADUAL);
  }
  return sections;
}

void put_on_wheels(Dict design, int axles, int arch_style) {
  const Dict hull = design.dict("hull");
  // The axles are laid out from the hull's record, so its measures must be final by now.
  Dict road = RoadLayout::quick(hull, axles);
  road.set("arch_style", double(arch_style));
  design.set("road", road);
  const WheelClearance::Opening arches = WheelClearance::opening(
      hull, edit_mesh(hull, 0), road.array("axles"), arch_style, road.real("arch_arc"));
  // The cut mesh is stored only if an arch was really made; otherwise the hull stays described by
  // its sections alone.
  if (arches.created > 0) hull.dict("engineering").set("mesh", Free::record(arches.mesh));
}

Array turret_sections(const Dict& turret) {
  // These are read from the record, so the turret's measures must be set before. Unlike the
  // hull's, the heights start at 0. With a length of 2.76 the sections lie at -1.38, -1.04, 0.32
  // and 1.38.
  const double end = turret.real("length") / 2, width = turret.real("width"), top = turret.real("height");
  return {Free::section(1, -end, 0, 0.85 * top, 0.84 * width, 0.77 * width),
          Free::section(2, -end + 0.34, 0, top, width, 0.95 * width),
          Free::section(3, 0.32, 0, top, width, 0.94 * width),
          Free::section(4, end, 0, 0.77 * top, 0.89 * width, 0.82 * width)};
}

void add_turret(Dict design, Template kind) {
  constexpr int OBLONG = 2, LOW_CAST = 6;  // forms
  Dict turret = WeaponLayout::new_turret();
  // The form is applied before the measures, so that those merged below have the last word. HEAVY
  // merges none and keeps what the form and the new turret bring.
  WeaponLayout::turret_form(turret, kind == CAST ? LOW_CAST : OBLONG);
  if (kind == CAST) turret.merge({{"height", 0.56}, {"width", 2.0}});
  if (kind == STEPPED) turret.merge({{"height", 0.77}, {"length", 2.76}, {"width", 2.24}});
  if (kind == CASEMATE) {
    turret.merge({{"height", 1.11},
                  {"length", 2.92},
                  {"width", 2.48},
                  {"mount_mode", double(WeaponLayout::MountMode::FIXED)}});
  }
  if (kind == STEPPED || kind == CASEMATE) {
    turret.set("ring_diameter", 1.43);
    turret.set("engineering", Dict{{"sections", turret_sections(turret)}});
  }
  WeaponLayout::insert(design, "turrets", turret);
}

}  // namespace

Dict hull_template(int index) {
  constexpr int FREE_BUILD = 3;
  // The number is cast unchecked, so callers must pass one from 0 to 7.
  const Template kind = Template(index);
  const Dict design = Design::hull_template(FREE_BUILD);
  const auto& [width, height, length] = SIZES[kind];
  design.dict("hull").merge({{"width", width},
                             {"height", height},
                             {"length", length},
                             {"engineering", Dict{{"sections", hull_sections(kind)}}}});
  // This puts the tracks slightly outside the hull: at a width of 3.18 the offset is 1.688,
  // against a half width of 1.59.
  design.dict("running").set("offset", 0.49 * width + 0.13);

  switch (kind) {
    // The carrier gets neither turret nor axles and keeps the running gear of the base design.
    case CARRIER:
      break;
    case LIGHT_WHEELED:
      put_on_wheels(design, 2, 0);
      break;
    case MEDIUM_WHEELED:
      put_on_wheels(design, 3, 2);
      break;
    case LARGE_WHEELED:
      put_on_wheels(design, 4, 4);
      break;
    default:
      add_turret(design, kind);
  }
  return design;
}

}  // namespace tess::Plan
