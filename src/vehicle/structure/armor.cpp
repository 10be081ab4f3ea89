/*
 * Reads and edits the plating rows of a hull or turret record, and turns them into skin offsets,
 * masses, colours and ray hits. The record itself holds all the state: the setters write into the
 * rows fetched from it, so they rely on those rows being shared with the record. Geometry comes in
 * as panels, each of which uses its own steel if it has one and its zone's row otherwise. For
 * weight, panels become slabs, which are taken as they are for free shapes and scaled to the
 * shell's true volume for the others.
 */
#include "vehicle/structure/armor.hpp"
#include "vehicle/design/record.hpp"

#include <algorithm>

namespace tess::Armor {

namespace {

constexpr auto HULL_NAMES =
    std::to_array<std::string_view>({"车体顶板", "车体底板", "左上侧板", "右上侧板", "首上装甲", "首下装甲",
                                     "尾上装甲", "尾下装甲", "车体台阶底面", "左下侧板", "右下侧板"});
constexpr auto TURRET_NAMES = std::to_array<std::string_view>(
    {"炮塔顶板", "炮塔底板", "炮塔左侧", "炮塔右侧", "炮塔正面", "炮塔正面", "炮塔背面", "炮塔背面"});

Array row(const Dict& structure, int face) {
  return structure.array("plating").array(face);
}

// The result is asked for within 0 … count - 1, so that it can index the tables of materials and
// joints directly.
int choice(const Dict& structure, int face, int column, int count) {
  return int(row(structure, face)[column].whole(0, 0, count - 1));
}

// The outline of a panel as triangles: its own, or a fan from the first point.
template <class Use>
void each_triangle(std::span<const Vec3> points, bool triangles, Use use) {
  // Separate triangles take the points in threes and ignore an incomplete rest. A fan turns four
  // points into (0, 1, 2) and (0, 2, 3), which covers the outline properly only if it is convex.
  if (triangles)
    for (std::size_t i = 0; i + 2 < points.size(); i += 3) use(points[i], points[i + 1], points[i + 2]);
  else
    for (std::size_t i = 2; i < points.size(); ++i) use(points[0], points[i - 1], points[i]);
}

}  // namespace

// Left and right change places, above and below the step alike. A number outside the eleven zones
// comes back unchanged.
int opposite(int zone) {
  constexpr std::array OPPOSITE{ROOF,           FLOOR, RIGHT_SIDE, LEFT_SIDE,      FRONT,
                                LOWER_FRONT,    REAR,  LOWER_REAR, STEP_UNDERSIDE, LOWER_RIGHT_SIDE,
                                LOWER_LEFT_SIDE};
  return zone >= 0 && zone < COUNT ? OPPOSITE[zone] : zone;
}

// ---- Plating

Array initial(double mm) {
  Array rows;
  for (int face = 0; face < COUNT; ++face) rows.push(Array{mm, 0.0, 0.0, 0.0});
  return rows;
}

// A row without a number for its thickness falls back to the structure's general `armor` value.
double thickness(const Dict& structure, int face) {
  const Value& mm = row(structure, face)[THICKNESS];
  return mm.is_number() ? mm.real() : structure.real("armor");
}

int material_at(const Dict& structure, int face) {
  return choice(structure, face, MATERIAL, MATERIALS.size());
}

int joint_at(const Dict& structure, int face) {
  return choice(structure, face, JOINT, JOINTS.size());
}

// Short rows are filled up with zeros first, so that the column to be written exists.
void set_property(Dict structure, int face, Column column, int value) {
  Array plate = row(structure, face);
  while (plate.size() < COLUMNS) plate.push(0.0);
  plate.set(column, double(value));
}

// Changes the thickness and moves the outer skin by the share that `growth` gives it. From 50 to
// 70 mm, growth 0 moves both skins by 10 mm, growth 1 only the outer one by 20, and growth 2 only
// the inner one.
void set_plate(Dict structure, int face, double mm) {
  constexpr std::array<double, 3> OUTWARD_SHARE{0.5, 1.0, 0.0};  // by `growth`
  const double share = OUTWARD_SHARE[structure["growth"].whole(0, 0, 2)];
  Array plate = row(structure, face);
  // Needs the old thickness, so this must come before the new one is written.
  const double outward = plate.real(OUTWARD) + (mm - plate.real(THICKNESS)) * share;
  // Once the outer skin is at its limit, the inner skin takes up whatever is left of the change.
  plate.set(OUTWARD, clamp(outward, -MAX_OUTWARD, MAX_OUTWARD));
  plate.set(THICKNESS, mm);
}

// Besides the zones, this reaches the steel that free shapes keep for themselves, where only the
// thickness changes. Mesh faces without an `armor` of their own are left alone and go on following
// their zone.
void set_uniform(Dict structure, double mm) {
  structure.set("armor", mm);
  for (int face = 0; face < COUNT; ++face) set_plate(structure, face, mm);

  const Dict free = structure.dict("engineering");
  for (const auto& [face, steel] : free.dict("properties")) steel.array().set(THICKNESS, mm);
  for (const Dict& face : records(free.dict("mesh"), "faces"))
    if (face.has("armor")) face.array("armor").set(THICKNESS, mm);
}

double offset(const Dict& structure, int face, ArmorSide side) {
  const double outward = row(structure, face).real(OUTWARD);
  return (side == ArmorSide::OUTER ? outward : outward - thickness(structure, face)) / 1000;
}

// A panel's own steel takes precedence in thickness, material and joint alike, so the three
// functions must be kept in step.
double piece_mm(const Dict& structure, const ArmorPanel& panel) {
  return panel.steel ? panel.steel->mm : thickness(structure, panel.face);
}

int piece_material(const Dict& structure, const ArmorPanel& panel) {
  return panel.steel ? panel.steel->material : material_at(structure, panel.face);
}

int piece_joint(const Dict& structure, const ArmorPanel& panel) {
  return panel.steel ? panel.steel->joint : joint_at(structure, panel.face);
}

// ---- Plates taken out

bool present(const Dict& structure, int panel) {
  const Value& open = structure["open_panels"];
  return !open.is_array() || !open.array().contains(panel);
}

// A sorted copy, as the binary search in contains() requires. Later changes to the record do not
// reach it.
OpenPanels::OpenPanels(const Dict& structure) {
  for (const Value& panel : structure.array("open_panels")) panels_.push_back(int(panel.whole(-1)));
  std::ranges::sort(panels_);
}

// Taking out a plate twice lists it once, and putting it back removes every entry, including
// duplicates. An emptied list is dropped from the record.
void set_present(Dict structure, int panel, bool enabled) {
  Array open = structure.make_array("open_panels");
  if (!enabled && !open.contains(panel)) open.push(double(panel));
  while (enabled && open.contains(panel)) open.remove(open.find(panel));
  if (open.empty()) structure.remove("open_panels");
}

// Looks in both places where an opening can be noted: the list of removed panels, and the `open`
// flag on faces of a free mesh.
bool has_openings(const Dict& structure) {
  if (!structure.array("open_panels").empty()) return true;
  const Array faces = structure.dict("engineering").dict("mesh").array("faces");
  return std::ranges::any_of(faces, [](const Value& face) { return face.dict().flag("open"); });
}

ArmorPanels retained(const Dict& structure, std::span<const ArmorPanel> panels) {
  ArmorPanels kept;
  kept.reserve(panels.size());
  const OpenPanels open(structure);
  for (const ArmorPanel& panel : panels)
    if (!panel.port && !open.contains(panel.panel)) kept.push_back(panel);
  return kept;
}

// ---- Weight

AreaCenter area_center(std::span<const Vec3> points, bool triangles) {
  // Sums each triangle's centroid weighted by its area. The division by the total is left to
  // center(), which also copes with an area of zero.
  AreaCenter sum;
  each_triangle(points, triangles, [&](const Vec3& a, const Vec3& b, const Vec3& c) {
    const double area = length(cross(b - a, c - a)) / 2;
    sum.moment += (a + b + c) * (area / 3);
    sum.area += area;
  });
  return sum;
}

namespace {

// A panel as a slab behind its outer surface.
struct Slab {
  double area = 0;  // m²
  double volume = 0;
  Vec3 center{0.0};
};

// The plate lies behind its outer surface, so its centre is half the thickness inward: 40 mm over
// 2 m² make 0.08 m³, centred 0.02 m behind the surface.
Slab slab(const ArmorPanel& panel, double mm) {
  const AreaCenter surface = area_center(panel.points, panel.triangles);
  return {surface.area, surface.area * mm / 1000, surface.center() - panel.normal * (mm / 2000)};
}

// Here each plate counts with its full volume, without scaling to a shell. Slivers of up to a
// square millimetre are dropped.
std::vector<MassSample> free_plates(const Dict& structure, std::span<const ArmorPanel> panels) {
  std::vector<MassSample> samples;
  const OpenPanels open(structure);
  for (const ArmorPanel& panel : panels) {
    if (panel.port || open.contains(panel.panel)) continue;
    const Slab plate = slab(panel, piece_mm(structure, panel));
    if (plate.area <= 0.000001) continue;
    samples.emplace_back(plate.center, plate.volume * DENSITY[piece_material(structure, panel)]);
  }
  return samples;
}

}  // namespace

// Slabs overlap at the edges of a shell, so their volumes are scaled to the true one.
std::vector<MassSample> source_moments(const Dict& structure, std::span<const ArmorPanel> panels,
                                       const Moments& shell) {
  // Free shapes weigh their plates one by one and make no use of the shell's moments.
  if (structure.has("engineering")) return free_plates(structure, panels);
  if (shell.volume <= 0.00001) return {};

  std::array<double, COUNT> mm;
  std::array<int, COUNT> material;
  for (int face = 0; face < COUNT; ++face) {
    mm[face] = thickness(structure, face);
    material[face] = material_at(structure, face);
  }
  std::vector<Slab> slabs;
  slabs.reserve(panels.size());
  double total = 0;
  for (const ArmorPanel& panel : panels) {
    slabs.push_back(slab(panel, mm[panel.face]));
    total += slabs.back().volume;
  }

  std::vector<MassSample> samples;
  const bool whole = !has_openings(structure) && std::ranges::none_of(panels, &ArmorPanel::port);
  if (whole) {
    // An unbroken shell is first weighed as if it were all rolled steel, which keeps its exact
    // volume and centre. Panels of other materials then only add the difference.
    samples.emplace_back(shell.center(), shell.volume * DENSITY[0]);
    const double scale = shell.volume / std::max(0.00001, total);
    for (std::size_t i = 0; i < panels.size(); ++i) {
      const int steel = material[panels[i].face];
      if (steel == 0 || slabs[i].area <= 0) continue;
      // Cast steel is lighter, so this sample is negative: a slab of 0.1 m³ at a scale of 0.9
      // gives 0.1 × (7700 - 7850) × 0.9 = -13.5 kg. Users of the samples must accept negative
      // masses.
      samples.emplace_back(slabs[i].center, slabs[i].volume * (DENSITY[steel] - DENSITY[0]) * scale);
    }
    return samples;
  }
  for (std::size_t i = 0; i < panels.size(); ++i) {
    if (slabs[i].volume <= 0 || panels[i].port || !present(structure, panels[i].panel)) continue;
    const double density = DENSITY[material[panels[i].face]];
    // The total still includes the plates that are missing, so the remaining ones keep their own
    // share of the shell and do not take over the weight of the gaps.
    samples.emplace_back(slabs[i].center, slabs[i].volume * density * shell.volume / total);
  }
  return samples;
}

// ---- Shown in the garage

Color zone_color(double mm, const Vec2& limits) {
  const Color thin = hex_color("b4e6a5"), middle = hex_color("f5d65e"), thick = hex_color("eb5647");
  // Limits without a span would divide by zero, and give the middle colour instead. Between 20 and
  // 100 mm, a plate of 40 has a share of 0.25 and lies halfway from thin to middle.
  const double share = limits.y > limits.x ? clamp((mm - limits.x) / (limits.y - limits.x), 0, 1) : 0.5;
  return share < 0.5 ? lerp(thin, middle, share * 2) : lerp(middle, thick, share * 2 - 1);
}

// Turret faces beyond the eighth take the hull's names. The coplanar flag gives the upper and
// lower plate of one end a common name.
std::string_view names(bool turret, int face, bool coplanar) {
  if (turret && face < int(TURRET_NAMES.size())) return TURRET_NAMES[face];
  if (coplanar && (face == FRONT || face == LOWER_FRONT)) return "车首装甲";
  if (coplanar && (face == REAR || face == LOWER_REAR)) return "车尾装甲";
  return HULL_NAMES[face];
}

// Finds the nearest panel along the ray. The direction need not have unit length, because the
// distance is measured on the way actually covered. Unless two_sided is set, panels that face away
// from the ray or lie along it are skipped.
std::optional<Pick> pick(std::span<const ArmorPanel> panels, const Vec3& origin, const Vec3& direction,
                         bool two_sided) {
  std::optional<Pick> best;
  double nearest = INF;
  for (std::size_t i = 0; i < panels.size(); ++i) {
    if (!two_sided && dot(direction, panels[i].normal) >= -0.00001) continue;
    each_triangle(panels[i].points, panels[i].triangles, [&](const Vec3& a, const Vec3& b, const Vec3& c) {
      const std::optional<double> travel = ray_triangle(origin, direction, a, b, c);
      // At equal distances the panel found first stays.
      if (!travel || *travel >= nearest) return;
      nearest = *travel;
      const Vec3 way = direction * nearest;
      best = Pick{int(i), origin + way, length_squared(way)};
    });
  }
  return best;
}

}  // namespace tess::Armor
