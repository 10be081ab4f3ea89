/*
 * Turns hatch records into fittings seated on a host's armour and cuts their openings. `resolve`
 * casts from the picked point onto the skin, builds a pose there and samples the skin under the
 * rim. `lay_out` runs it over one host's records and drops those that overlap an earlier one;
 * `layouts` remembers the outcome per host. `ports` then cuts the panels and tags the cut with the
 * hatch's id, and `installed` looks for those tags, so it has to be given panels that have been
 * through `ports`.
 */
#include "vehicle/weapons/hatch.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/structure/opening.hpp"

namespace tess::Hatch {

// clang-format off
const std::array<Model, 12> MODELS = std::to_array<Model>({
    // style              name                era width length height
    {"hatch_round",       "圆形单开舱门",      1, 0.82, 0.82, 0},
    {"hatch_split",       "圆形双开舱门",      2, 0.91, 0.91, 0},
    {"hatch_rectangular", "矩形装甲舱门",      2, 0.83, 0.92, 0},
    {"hatch_oval",        "苏制低矮椭圆舱门",  3, 0.74, 0.86, 0},
    {"hatch_sliding",     "滑移旋转舱门",      4, 0.80, 0.80, 0},
    {"hatch_escape",      "侧面装甲逃生舱门",  2, 0.76, 0.85, 0},
    {"cupola_soviet",     "苏制低矮指挥塔",    3, 0.84, 0.84, 0.16},
    {"cupola_american",   "美制大型观察指挥塔", 3, 1.01, 1.01, 0.37},
    {"cupola_german",     "德制传统装甲指挥塔", 2, 0.92, 0.92, 0.31},
    {"cupola_british",    "英制环形观察指挥塔", 3, 0.93, 0.93, 0.24},
    {"cupola_modern",     "现代低轮廓指挥塔",  5, 0.85, 0.85, 0.135},
    {"cupola_open",       "开放式环形武器座",  4, 0.95, 0.95, 0.135},
});
// clang-format on

namespace {

// An unknown style is treated as the first model, so callers get a valid entry and need no check.
// `model` reports the same case as null instead.
const Model& model_of(const Dict& hatch) {
  const auto known = std::ranges::find_if(MODELS, [&](const Model& m) { return hatch.is("style", m.style); });
  return known == MODELS.end() ? MODELS[0] : *known;
}

Vec2 size_of(const Dict& hatch) {
  return {hatch.real("width"), hatch.real("length")};
}

}  // namespace

// ---- Records

const Model* model(std::string_view style) {
  const auto known = std::ranges::find(MODELS, style, &Model::style);
  return known == MODELS.end() ? nullptr : &*known;
}

bool cupola(const Dict& hatch) {
  return model_of(hatch).height > 0;
}

bool open_ring(const Dict& hatch) {
  return hatch.is("style", "cupola_open");
}

std::string_view name_of(const Dict& hatch) {
  return model_of(hatch).name;
}

// Stores the style of the model that was chosen, not the one asked for, so an unknown style yields
// a consistent round hatch.
Dict defaults(std::string_view style) {
  const Model* known = model(style);
  const Model& chosen = known ? *known : MODELS[0];
  const bool open = chosen.style == "cupola_open";
  return {{"style", chosen.style},
          {"id", 0.0},
          {"turret_id", 0.0},
          {"p", numbers(Vec3(0.0))},
          {"normal", numbers(UP)},
          {"yaw", 0.0},
          {"width", chosen.width},
          {"length", chosen.length},
          {"thickness", chosen.style == "hatch_escape" ? 42.0 : 30.0},
          {"frame", 0.045},
          {"height", chosen.height},
          {"wall", 24.0},
          {"offset", 0.0},
          {"angle", 105.0},
          {"flip", false},
          {"lid", !open},
          {"lid_scale", 1.0},
          {"optic", open ? 0.0 : 1.0},
          {"bracket", 0.0},
          {"external", false},
          {"swivel", false}};
}

// The corners run from +x towards +z in both branches. A rectangular hatch of 0.83 by 0.92 has
// half sizes 0.415 and 0.46, so its first corner is (-0.340, -0.46).
Polygon outline(std::string_view style, double width, double length, double ratio) {
  const Vec2 half = Vec2(width, length) * (ratio / 2);
  if (style == "hatch_rectangular" || style == "hatch_escape") {
    Polygon points;
    constexpr double CORNER = 0.82;
    for (const Vec2& corner : {Vec2(-CORNER, -1), Vec2(CORNER, -1), Vec2(1, -CORNER), Vec2(1, CORNER),
                               Vec2(CORNER, 1), Vec2(-CORNER, 1), Vec2(-1, CORNER), Vec2(-1, -CORNER)})
      points.push_back(corner * half);
    return points;
  }
  const bool octagon = style == "cupola_british" || style == "cupola_modern";
  const int sides = octagon ? 8 : style == "cupola_german" ? 12 : 24;
  return ellipse(half, sides);
}

// Built by the same function as the outer rim, so both have equally many corners and corner i of
// one faces corner i of the other. The armour ring depends on that pairing.
Polygon aperture(const Dict& hatch) {
  const Vec2 size = size_of(hatch);
  return outline(model_of(hatch).style, size.x, size.y, cupola(hatch) ? 0.78 : 0.82);
}

// A roofed cupola carries its lid on top of the ring: 0.045 + (0.16 - 0.045) = 0.16 m with the
// defaults of the low Soviet one. On an open ring the ring's height does not count.
double pivot_height(const Dict& hatch) {
  const double body = cupola(hatch) && !open_ring(hatch) ? hatch.real("height") - SEAT : 0;
  return hatch.real("frame") + body;
}

// Adds up volumes in m³ times density; `thickness` and `wall` are in mm, hence the division by
// 1000. A default round hatch has 0.6724 * 0.32 * 0.045 = 0.0097 m³ of frame and 0.6724 * 0.7 *
// 0.03 = 0.0141 m³ of lid.
double mass(const Dict& hatch) {
  constexpr std::array<double, 4> BRACKETS{0, 6, 10, 15};
  constexpr double STEEL = Armor::DENSITY[0];
  const Vec2 size = size_of(hatch);
  const double area = size.x * size.y;
  const bool open = open_ring(hatch);
  double mass = area * 0.32 * hatch.real("frame") * STEEL;
  if (hatch.flag("lid")) mass += area * 0.7 * hatch.real("thickness") / 1000 * STEEL;
  if (cupola(hatch)) {
    // The circumference is taken from the width alone, as if the ring were round.
    const double ring = PI * size.x * hatch.real("height") * hatch.real("wall") / 1000 * STEEL;
    mass += ring * (open ? 0.53 : 0.87);
  }
  if (open && hatch.flag("shield")) mass += 22 * size.x;
  return mass + BRACKETS[hatch["bracket"].whole(0, 0, BRACKETS.size() - 1)];
}

// ---- On the skin

namespace {

Transform seat(const SkinHit& skin, double yaw) {
  const Vec3 up = skin.facing();
  // On a skin that faces nearly along the forward axis, within about 26°, forward has hardly any
  // length left in the skin's plane and would give no stable heading; up takes its place.
  const Vec3 ahead = std::abs(dot(up, FORWARD)) < 0.9 ? FORWARD : UP;
  return {facing(normalized(slide(ahead, up)), up) * rotation(UP, radians(yaw)), skin.point};
}

// The skin's height under a point of the pose plane.
std::optional<double> skin_height(const Transform& pose, const Vec2& at, const Dict& structure,
                                  std::span<const Shared<ArmorSolid>> shells) {
  constexpr double ABOVE = 0.33, HIGHEST_STEP = 0.24;  // m
  const Vec3 up = pose.basis[1];
  // Starts above the pose plane and looks down, so that skin which rises above the plane is found
  // too. A surface tilted by more than 60° against the pose, or a step of more than 0.24 m, counts
  // as no seat.
  const std::optional<SkinHit> skin = Hull::skin_hit(shells, pose * Vec3(at.x, ABOVE, at.y), -up, structure);
  if (!skin || dot(skin->facing(), up) < 0.5) return {};
  const double height = dot(skin->point - pose.origin, up);
  if (std::abs(height) > HIGHEST_STEP) return {};
  return height;
}

bool overlap(const Fitting& one, const Fitting& other) {
  // Fittings whose normals differ by more than about 49° are taken to sit on different faces and
  // are not compared.
  if (dot(one.pose.basis[1], other.pose.basis[1]) < 0.65) return false;
  const Transform across = one.pose.rigid_inverse() * other.pose;
  Polygon projected;
  for (const Vec2& corner : other.outer) {
    // Dropping y flattens the other rim onto the plane of `one`, where two polygons can be
    // intersected.
    const Vec3 at = across * Vec3(corner.x, 0, corner.y);
    projected.emplace_back(at.x, at.z);
  }
  return !intersect(one.outer, projected).empty();
}

}  // namespace

std::optional<Fitting> resolve(const Dict& hatch, const Dict& structure,
                               std::span<const Shared<ArmorSolid>> shells) {
  constexpr double ABOVE = 0.49, FARTHEST = 0.39;  // m from the picked point
  constexpr double MARGIN = 0.04;                  // m, of the band of heights
  if (hatch.flag("surface_missing")) return {};
  const Vec3 normal = normalized(hatch.vec3("normal")), picked = hatch.vec3("p");
  // Without a normal there is no direction to cast along.
  if (normal == Vec3(0.0)) return {};
  const std::optional<SkinHit> skin = Hull::skin_hit(shells, picked + normal * ABOVE, -normal, structure);
  // The skin may have moved since the point was picked. Up to 0.39 m and about 53° of difference
  // are followed; beyond that the hatch has lost its place.
  if (!skin || distance(skin->point, picked) > FARTHEST || dot(skin->facing(), normal) < 0.6) return {};

  const Vec2 size = size_of(hatch);
  Fitting fitting{.part = hatch,
                  .pose = seat(*skin, hatch.real("yaw")),
                  .opening = aperture(hatch),
                  .outer = outline(model_of(hatch).style, size.x, size.y),
                  .zone = skin->zone};
  // Samples each corner and the middle of the side after it, so a ridge between two corners is
  // noticed. One miss refuses the whole fitting, which keeps rims from hanging over an edge.
  for (std::size_t i = 0; i < fitting.outer.size(); ++i) {
    const Vec2 &corner = fitting.outer[i], &next = fitting.outer[(i + 1) % fitting.outer.size()];
    const std::optional<double> at_corner = skin_height(fitting.pose, corner, structure, shells);
    const std::optional<double> between = skin_height(fitting.pose, (corner + next) / 2.0, structure, shells);
    if (!at_corner || !between) return {};
    // Corners alone go into the skirt, which must match `outer` one to one.
    fitting.skirt.push_back(*at_corner);
    // Both bounds start at 0, so the band includes the pose plane itself.
    fitting.low = std::min({fitting.low, *at_corner, *between});
    fitting.high = std::max({fitting.high, *at_corner, *between});
  }
  // Must come before the margin is added, or the fitting would float by 0.04 m. With a highest
  // skin of 0.02 and an offset of 0.01, `raise` is 0.03 and `high` ends at 0.06.
  fitting.raise = fitting.high + hatch.real("offset");
  fitting.low -= MARGIN;
  fitting.high += MARGIN;
  fitting.visual = fitting.pose.moved(fitting.pose.basis[1] * fitting.raise);
  fitting.bounds = Rect::of(fitting.outer);
  return fitting;
}

Fittings lay_out(const Array& hatches, int host, const Dict& structure,
                 std::span<const Shared<ArmorSolid>> shells) {
  Fittings fittings;
  for (int i = 0; i < int(hatches.size()); ++i) {
    const Dict hatch = hatches.dict(i);
    if (host_of(hatch) != host) continue;
    std::optional<Fitting> fitting = resolve(hatch, structure, shells);
    if (!fitting) continue;
    // Earlier records win: a later hatch that overlaps a placed one is left out, so the order in
    // the design matters.
    const auto in_the_way = [&](const Fitting& placed) { return overlap(*fitting, placed); };
    if (std::ranges::any_of(fittings, in_the_way)) continue;
    // The index counts in the design's list, not among the fittings, which may be fewer.
    fitting->index = i;
    fittings.push_back(std::move(*fitting));
  }
  return fittings;
}

// The local type gives these notes a store of their own, keyed by host. A host without structure
// or hatches gets an empty list rather than null.
Shared<Fittings> layouts(const DesignContext& context, int host) {
  struct Notes : Remembered<Shared<Fittings>> {};
  return context.notes<Notes>().get(host, [&] {
    const Dict structure = context.structure(host);
    const Array hatches = context.design.array("hatches");
    if (structure.empty() || hatches.empty()) return std::make_shared<Fittings>();
    return std::make_shared<Fittings>(lay_out(hatches, host, structure, Hull::solids(context, host)));
  });
}

// Searches the placed fittings, so a cupola that found no seat is not returned even though its
// record exists.
std::optional<Fitting> station(const DesignContext& context, int id, int host) {
  for (const Fitting& fitting : *layouts(context, host))
    if (id_of(fitting.part) == id && cupola(fitting.part)) return fitting;
  return {};
}

// ---- In the armour

ArmorPanels ports(ArmorPanels panels, std::span<const Fitting> fittings) {
  for (const Fitting& fitting : fittings) {
    const Vec3 up = fitting.pose.basis[1];
    Opening opening(lying_frame(fitting.pose), fitting.opening);
    // Depth in the opening's frame runs against the skin's normal, so the heights change sign and
    // swap ends: a band from -0.04 to 0.06 becomes a reach from -0.06 to 0.04.
    opening.reach.low.z = -fitting.high;
    opening.reach.high.z = -fitting.low;
    opening.slack = 0.07;
    opening.hatch_id = id_of(fitting.part);
    opening.tolerance = 0.000001;
    // Cuts panels that face within about 71° of the fitting's up, which spares steep walls and
    // undersides inside the reach.
    panels = cut_opening(std::move(panels), opening,
                         [&](const ArmorPanel& panel) { return dot(panel.normal, up) >= 0.33; });
  }
  return panels;
}

// Drops fittings whose id no panel carries, that is, those whose cut left no trace in the armour.
Fittings installed(std::span<const Fitting> fittings, std::span<const ArmorPanel> panels) {
  Fittings kept;
  for (const Fitting& fitting : fittings)
    if (std::ranges::find(panels, id_of(fitting.part), &ArmorPanel::hatch_id) != panels.end())
      kept.push_back(fitting);
  return kept;
}

}  // namespace tess::Hatch
