/*
 * Collects coloured lines and triangles for the figures of an analysis and turns them into a
 * single mesh laid over the vehicle. Each draw starts with empty buffers, lets the figures append
 * to them and then hands them to a new mesh. Figures on the ground take their height from
 * balance_, which draw sets first, so fill, outline and on_floor are for use during a draw only.
 */
#include "workshop/pages/analysis_layers.hpp"

#include <cmath>

namespace tess {

namespace {

constexpr Color GOLD = rgb(0xffce77), GREEN = rgb(0x76c2a0), WARM = rgb(0xffc778), RED = rgb(0xee8278);
constexpr Color AXES[]{rgb(0xe5897e), rgb(0x8ac3a9), rgb(0x7baecc)};
constexpr Color CHOSEN = rgb(0xfff2cf), LIGHT_QUARTER = rgb(0x75a9a1);
constexpr Color LIGHT_PRESSURE = rgb(0x77b9a0), HIGH_PRESSURE = rgb(0xe7a269);
constexpr double SAFE_MARGIN = 0.18;  // m

}  // namespace

// Without a depth test the figures show through the armour, and both faces are drawn so that
// polygons can be seen from below too.
AnalysisLayers::AnalysisLayers()
    : mesh_(add<MeshNode>("Engineering overlays")),
      look_(Material::make({.vertex_colors = true,
                            .unshaded = true,
                            .fog = false,
                            .mixing = Material::Mixing::ALPHA,
                            .both_faces = true,
                            .depth_test = false,
                            .priority = 8})) {
  mesh_.shadow = Casting::OFF;
}

void AnalysisLayers::draw(const Analysis::Result& result, const Shown& shown) {
  lines_ = {.kind = MeshSurface::Kind::LINES};
  faces_ = {};
  const Balance::Result& balance = result.balance;
  // This points into the caller's result and is set before the first figure, because on_floor
  // reads through it.
  balance_ = &balance;
  // Red means that the projected centre lies outside the support, whatever the margin. Inside, a
  // margin of 0.1 m is under SAFE_MARGIN and gives the warm tone, while 0.3 m gives green.
  const Color tone = !shown.projected.inside ? RED : shown.projected.margin < SAFE_MARGIN ? WARM : GREEN;
  if (shown.flags[Shown::SUPPORT] && balance.valid) {
    fill(balance.polygon, tone.with_alpha(0.19));
    outline(balance.polygon, tone);
  }
  if (shown.flags[Shown::TAB] && shown.tab == REGIONS_TAB) draw_regions(result, shown.quarter);
  if (shown.flags[Shown::TAB] && shown.tab == PRESSURE && balance.valid) {
    for (const Balance::Strip& strip : balance.strips) {
      // The scale ends at 140 kPa: a strip at 70 is halfway between the colours, and anything
      // above 140 looks the same.
      const Color color = lerp(LIGHT_PRESSURE, HIGH_PRESSURE, std::clamp(strip.kpa / 140, 0.0, 1.0));
      fill(strip.polygon, color.with_alpha(0.43));
      outline(strip.polygon, color);
    }
  }
  if (shown.flags[Shown::CENTER]) draw_center(result, shown, tone);
  if (shown.flags[Shown::LOADS]) draw_loads(balance);
  if (shown.focus) {
    for (const Box& box : shown.boxes)
      for (const auto& [a, b] : box.grown(0.014).edges()) line(a, b, GOLD.with_alpha(0.65));
    for (const Analysis::Part& part : result.parts)
      if (part.category == *shown.focus) cross(part.center, 0.12, GOLD.with_alpha(0.75));
  }
  if (shown.part) orb(shown.part->center, 0.105, CHOSEN);

  // The mesh is replaced even if nothing was collected, which clears the figures of the previous
  // draw. Empty buffers are not added as surfaces.
  const MeshRef mesh = Mesh::make();
  if (!faces_.positions.empty()) mesh->add(std::move(faces_), look_);
  if (!lines_.positions.empty()) mesh->add(std::move(lines_), look_);
  mesh_.mesh = mesh;
}

// ---- What it consists of

void AnalysisLayers::draw_regions(const Analysis::Result& result, const Vec2& quarter) {
  for (int i = 0; i < 4; ++i) {
    // Odd quarters lie at +x, and the first two at -z, which is the front. Quarter 2 is therefore
    // at the rear left.
    const double x = i % 2 ? quarter.x : -quarter.x, z = i < 2 ? -quarter.y : quarter.y;
    const Polygon area{{0, 0}, {x, 0}, {x, z}, {0, z}};
    // The floor of 1 kg avoids dividing by zero. A share of 0.25 gives a blend of 0.6 and an alpha
    // of 0.28; full gold is reached at about 0.42.
    const double share = result.regions[i] / std::max(1.0, result.mass);
    const Color color = lerp(LIGHT_QUARTER, GOLD, std::clamp(share * 2.4, 0.0, 1.0));
    fill(area, color.with_alpha(0.18 + share * 0.4));
    outline(area, color);
  }
}

void AnalysisLayers::draw_center(const Analysis::Result& result, const Shown& shown, const Color& tone) {
  const Vec3& center = result.center;
  orb(center, 0.14, GOLD);
  const double half = shown.tab == INERTIA ? 0.5 : 0.29;
  for (int axis = 0; axis < 3; ++axis) {
    Vec3 way(0.0);
    way[axis] = half;
    line(center - way, center + way, AXES[axis]);
  }
  // On a slope the projected point is not straight below the centre, so the dashed line leans with
  // gravity.
  const Vec3 foot = on_floor(shown.projected.point);
  dashes(center, foot, GOLD.with_alpha(0.84));
  cross(foot, 0.19, tone);
}

void AnalysisLayers::draw_loads(const Balance::Result& balance) {
  for (const Balance::Slot& slot : balance.slots) {
    const Color color = Balance::load_color(slot, balance.valid);
    // The wheel hangs below its anchor by the rest length less the compression: 0.4 and 0.1 put it
    // 0.3 m down.
    const Vec3 center = slot.anchor - Vec3(0, slot.rest - slot.compression, 0);
    for (const double side : {-0.52, 0.52})
      ring(center + Vec3(side * slot.width, 0, 0), std::max(0.12, slot.radius), UP, BACK, color);
    line(center, slot.anchor, color);
  }
}

// ---- Figures

Vec3 AnalysisLayers::on_floor(const Vec2& at) const {
  // The y of a flat point is z in space. The small lift keeps the figure just above the floor.
  return {at.x, Balance::floor_height(*balance_, at) + 0.035, at.y};
}

void AnalysisLayers::fill(const Polygon& polygon, const Color& color) {
  // A fan from the first point, which suits convex polygons. Four corners give the triangles 0-1-2
  // and 0-2-3; fewer than three give nothing.
  for (std::size_t i = 2; i < polygon.size(); ++i) {
    for (const Vec2& point : {polygon[0], polygon[i - 1], polygon[i]}) {
      faces_.positions.push_back(on_floor(point));
      faces_.colors.push_back(color);
    }
  }
}

void AnalysisLayers::outline(const Polygon& polygon, const Color& color) {
  for (std::size_t i = 0; i < polygon.size(); ++i)
    line(on_floor(polygon[i]), on_floor(polygon[(i + 1) % polygon.size()]), color);
}

void AnalysisLayers::ring(const Vec3& center, double radius, const Vec3& first, const Vec3& second,
                          const Color& color) {
  constexpr int PARTS_OF_RING = 20;
  const auto at = [&](int i) {
    // The two directions must be perpendicular unit vectors, or the ring becomes an ellipse.
    const double turn = TAU * i / PARTS_OF_RING;
    return center + (first * std::cos(turn) + second * std::sin(turn)) * radius;
  };
  for (int i = 0; i < PARTS_OF_RING; ++i) line(at(i), at(i + 1), color);
}

void AnalysisLayers::orb(const Vec3& center, double radius, const Color& color) {
  const Vec3 right(1, 0, 0);
  ring(center, radius, UP, right, color);
  ring(center, radius, UP, BACK, color);
  ring(center, radius, right, BACK, color);
}

void AnalysisLayers::dashes(const Vec3& a, const Vec3& b, const Color& color) {
  // Steps are at most 0.18 m long and drawn for 55% of their length: 0.5 m gives three dashes.
  // Points that coincide still count as one step.
  const int count = std::max(1, int(std::ceil(length(b - a) / 0.18)));
  for (int i = 0; i < count; ++i)
    line(glm::mix(a, b, double(i) / count), glm::mix(a, b, (i + 0.55) / count), color);
}

void AnalysisLayers::cross(const Vec3& at, double half, const Color& color) {
  line(at - Vec3(half, 0, 0), at + Vec3(half, 0, 0), color);
  line(at - Vec3(0, 0, half), at + Vec3(0, 0, half), color);
}

}  // namespace tess
