/*
 * Shapes the ground of the test field and works out how worn it is. formed() gives the rolling
 * heights, sampled once into a coarse grid; each bank behind the targets is a finer grid on top of
 * that, and height_at() takes the higher of the two. The plan of bare earth is painted in a fixed
 * order: lanes, then banks, which replace lane paint where they rise, then yards. Both sets of
 * grids are built on first use and shared afterwards, while surface_plan() makes a new plan on
 * every call.
 */
#include "world/proving_field.hpp"

#include <algorithm>

#include "engine/core/noise.hpp"

namespace tess::ProvingField {
namespace {

// AREA has to measure a whole number of these steps: its 260 by 240 m give 105 by 97 samples.
constexpr double SPACING = 2.5;

// Where targets, buildings, ramps and strips stand.
const std::array<Rect, 8> CLEARINGS{{
    {{-17, -59}, {17, -41}},
    {{12, -46}, {61, -18}},
    {{-58, 13}, {-35, 36}},
    {{27, 4}, {62, 32}},
    {{-34, -35}, {-18, 13}},
    {{18, -14}, {29, 21}},
    {{-17, 9}, {-9, 18}},
    {{9, 10}, {17, 19}},
}};

// How bare a lane is, by the distance from its middle: worn most where wheels run,
// with grass left between them on the narrow ones.
double bareness(const Rect& lane, const Vec2& point, const Noise& noise) {
  const Vec2 size = lane.size(), from_middle = glm::abs(point - lane.center());
  const bool along_z = size.y > size.x;
  const double wander = 0.5 * noise.at(0.022 * (along_z ? point.y : point.x), lane.low.x);
  const double aside = std::abs((along_z ? point.x - lane.center().x : point.y - lane.center().y) + wander);
  const double to_edge = std::min(size.x / 2 - from_middle.x, size.y / 2 - from_middle.y);
  const double edge = smoothstep(-0.5, 0.6, to_edge + 0.9 * noise.at(point.x * 0.35, point.y * 0.35));

  const bool wide = std::min(size.x, size.y) > 12;  // two vehicles pass each other
  // The 12.5 m main lane counts as wide and gets ruts 1.65 and 4.15 m to either side of its middle
  // (2.9 ∓ 1.25). The narrower lanes have one pair, 1.25 m from the middle.
  const double from_track = wide ? std::abs(aside - 2.9) : aside;
  const double worn = 0.55 + 0.6 * noise.at(point.x * 0.03 + 50, point.y * 0.03);
  const double rut = worn * smoothstep(0.6, 0.15, std::abs(from_track - 1.25));
  const double between = wide ? 0 : 0.4 * smoothstep(0.75, 0.2, from_track);
  const double uneven = 0.1 * noise.at(point.x * 0.12, point.y * 0.12);
  return edge * clamp(0.74 + uneven + 0.3 * rut - between, 0, 1);
}

// The height is 0 where both factors are 0 and the edge is more than 6.2 m away, as at (0, 0).
// Taking the larger factor, not the sum, keeps the land from rising twice where sides and rear
// meet. 130, 120 and 20 repeat AREA's half sizes and centre and must change with it.
double formed(const Vec2& p) {
  const double aside = std::abs(p.x);
  const double to_sides = smoothstep(57, 125, aside);
  const double behind_targets = 0.72 * smoothstep(72, 135, -p.y) * smoothstep(14, 38, aside);
  const double land =
      0.85 + 0.78 * std::sin(0.062 * p.x + 0.072 * p.y) + 0.55 * std::cos(0.117 * p.y - 0.028 * p.x);
  const double to_edge = std::min(130 - aside, 120 - std::abs(p.y + 20));
  const double bank = 1.42 * (1 - smoothstep(0, 6.2, to_edge));
  return std::max(to_sides, behind_targets) * land + bank;
}

template <class F>
HeightGrid make_grid(const Rect& area, double spacing, F&& height) {
  const Vec2 size = area.size() / spacing;
  // One sample more than there are steps, so that both edges have one: a bank of 36 by 8 m at 0.5
  // m gets 73 by 17.
  HeightGrid grid{.origin = area.low,
                  .spacing = Vec2(spacing),
                  .columns = int(std::lround(size.x)) + 1,
                  .rows = int(std::lround(size.y)) + 1,
                  .heights = {}};
  grid.heights.reserve(std::size_t(grid.columns) * grid.rows);
  for (int row = 0; row < grid.rows; ++row)
    for (int column = 0; column < grid.columns; ++column)
      grid.heights.push_back(float(height(grid.origin + Vec2(column, row) * spacing)));
  return grid;
}

// ---- Banks of earth behind the targets: too steep for tracks

constexpr std::array<Rect, 2> BACKSTOPS{{{{-42, -81}, {-6, -73}}, {{-6, -81}, {30, -73}}}};

// How much higher than the field, from the middle of a bank.
double banked(const Vec2& point, const Noise& noise) {
  constexpr double HEIGHT = 4.9, HALF_LENGTH = 17, HALF_DEPTH = 3.05, END = 5;  // m; ends are less steep
  const double along = std::max(0.0, 1 - (HALF_LENGTH - std::abs(point.x)) / END),
               across = std::abs(point.y) / HALF_DEPTH;
  // 1 along the crest, 0 on the outline and negative outside it.
  const double inside = 1 - std::hypot(along, across);
  const double crest = 1 + 0.07 * noise.at(point.x * 0.12, 3) + 0.04 * noise.at(point.x * 0.5, 9);
  const double lumps = 0.2 * noise.at(point.x * 0.45, point.y * 0.45);
  // The final 0.1 sinks the rim of the bank's grid below the field, so height_at() passes from one
  // to the other without a step.
  return HEIGHT * crest * smoothstep(-0.08, 0.98, inside) + lumps * smoothstep(0, 0.4, inside) - 0.1;
}

HeightGrid make_backstop(const Rect& area) {
  const Noise noise(std::uint32_t(4420 + area.low.x), {.octaves = 2});
  return make_grid(area, 0.5, [&](const Vec2& point) {
    return heights().at(point) + banked(point - area.center(), noise);
  });
}

}  // namespace

const HeightGrid& heights() {
  static const HeightGrid grid = make_grid(AREA, SPACING, formed);
  return grid;
}

const std::array<HeightGrid, 2>& backstops() {
  static const std::array<HeightGrid, 2> banks{make_backstop(BACKSTOPS[0]), make_backstop(BACKSTOPS[1])};
  return banks;
}

double height_at(const Vec2& point) {
  double height = heights().at(point);
  for (std::size_t i = 0; i < BACKSTOPS.size(); ++i)
    if (BACKSTOPS[i].contains(point)) height = std::max(height, backstops()[i].at(point));
  return height;
}

SurfacePlan surface_plan() {
  SurfacePlan plan(AREA);
  const Noise noise(4410, {.octaves = 2});
  for (const Rect& lane : LANES) {
    // Grown by 1.5 m because the ragged edge can reach 0.5 + 0.9 = 1.4 m outside the lane, with
    // noise between −1 and 1. Lanes cross, so the barer value wins.
    plan.paint(lane.grown(1.5), [&](const Vec2& point, Color& ground) {
      ground.r = std::max(ground.r, bareness(lane, point, noise));
    });
  }
  // Rain washes the steep sides of the banks, shells dig into them. No lane leads over them.
  for (std::size_t i = 0; i < BACKSTOPS.size(); ++i) {
    const HeightGrid& bank = backstops()[i];
    plan.paint(BACKSTOPS[i], [&](const Vec2& point, Color& ground) {
      // Washing sets in where the side is some 32° steep (normal.y 0.85) and is complete at 60°
      // (0.5).
      const double steep = smoothstep(0.85, 0.5, bank.normal(point).y);
      const double washed = steep * (0.5 + 0.3 * noise.at(point.x * 0.3, point.y * 0.3));
      ground.r = lerp(ground.r, washed, smoothstep(0, 0.4, bank.at(point) - heights().at(point)));
    });
  }
  // People and vehicles come and go where things stand.
  for (const Rect& yard : CLEARINGS) {
    plan.paint(yard, [&](const Vec2& point, Color& ground) {
      const Vec2 to_edge = yard.size() / 2.0 - glm::abs(point - yard.center());
      // Full wear begins 5 m in. The yard that is 8 m wide has its middle just 4 m in and gets
      // about 0.9 of it.
      const double inside = smoothstep(0, 5, std::min(to_edge.x, to_edge.y));
      ground.r = std::max(ground.r, inside * (0.2 + 0.36 * noise.at(point.x * 0.09, point.y * 0.09)));
    });
  }
  return plan;
}

// Looks at lanes and clearings, not at AREA or the banks: callers keep their points on the field
// themselves.
bool may_grow(const Vec2& point, double inset) {
  auto covers = [&](const Rect& area) { return area.grown(inset).contains(point); };
  return std::none_of(LANES.begin(), LANES.end(), covers) &&
         std::none_of(CLEARINGS.begin(), CLEARINGS.end(), covers);
}

}  // namespace tess::ProvingField
