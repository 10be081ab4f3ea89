/*
 * Turns a skirt's kind and its saved settings into shapes. A kind is first resolved to a row of
 * the style table, and the same row number picks the outlines of the older panels, so both tables
 * must keep the same order. Covers take their folds from the plate's own record and only the knees
 * from the style: the top edge is built in metres, closed into an outline in shares, and such an
 * outline can then be cut into convex prisms. Front is at negative x, except on covers of the
 * right side, which are mirrored.
 */
#include "vehicle/outside/long_skirt.hpp"

#include <algorithm>

namespace tess::Long {

// clang-format off
const std::array<Style, 6> STYLES = std::to_array<Style>({
    {"overlap", 5, 0.04, 10, 8, 0.32, 0.27, 0.58, 0.49, 0.28, 0.31},
    {"handles", 6, 0.038, 16, 16, 0.38, 0.35, 0.62, 0.58, 0.22, 0.25},
    {"cassettes", 7, 0.049, 14, 21, 0.34, 0.31, 0.54, 0.47, 0.29, 0.37},
    {"steps", 6, 0.03, 11, 10, 0.32, 0.27, 0.52, 0.5, 0.39, 0.3},
    {"modern", 8, 0.025, 14, 17, 0.29, 0.33, 0.61, 0.6, 0.25, 0.24},
    {"plain", 4, 0.075, 0, 0, 0.32, 0.29, 0.55, 0.49, 0.27, 0.28},
});
// clang-format on

namespace {

struct Regions {
  Polygon front, middle, rear;
};

// Points are in shares of the panel, from -0.5 to 0.5 with y upward. Rows follow STYLES, because
// outline looks them up by position there.
const std::array<Regions, 6>& outlines() {
  // clang-format off
  static const std::array<Regions, 6> OUTLINES{{
      {{{-0.5, -0.11}, {-0.24, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.39, 0.5}, {-0.5, 0.35}},
       {{-0.5, -0.42}, {-0.39, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}},
       {{-0.5, -0.5}, {0.2, -0.5}, {0.5, -0.19}, {0.5, 0.5}, {-0.5, 0.5}}},
      {{{-0.5, 0.18}, {-0.22, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.36, 0.5}},
       {{-0.5, -0.43}, {-0.35, -0.5}, {0.43, -0.5}, {0.5, -0.38}, {0.5, 0.5}, {-0.5, 0.5}},
       {{-0.5, -0.5}, {0.31, -0.5}, {0.5, -0.2}, {0.5, 0.5}, {-0.5, 0.5}}},
      {{{-0.5, 0.12}, {-0.35, -0.19}, {-0.13, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.37, 0.5}},
       {{-0.5, -0.38}, {-0.37, -0.5}, {0.38, -0.5}, {0.5, -0.35}, {0.5, 0.42}, {0.36, 0.5}, {-0.36, 0.5}, {-0.5, 0.42}},
       {{-0.5, -0.5}, {-0.12, -0.5}, {-0.12, -0.28}, {0.32, -0.28}, {0.5, -0.05}, {0.5, 0.46}, {-0.5, 0.5}}},
      {{{-0.5, 0.12}, {-0.28, -0.3}, {-0.19, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.48, 0.5}},
       {{-0.5, -0.26}, {-0.37, -0.26}, {-0.37, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}},
       {{-0.5, -0.5}, {0.1, -0.5}, {0.1, -0.31}, {0.5, -0.14}, {0.5, 0.5}, {-0.5, 0.5}}},
      {{{-0.5, -0.08}, {-0.34, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.37, 0.5}, {-0.5, 0.37}},
       {{-0.5, -0.39}, {-0.39, -0.5}, {0.39, -0.5}, {0.5, -0.39}, {0.5, 0.34}, {0.39, 0.5}, {-0.39, 0.5}, {-0.5, 0.34}},
       {{-0.5, -0.5}, {0.35, -0.5}, {0.5, -0.31}, {0.5, 0.36}, {0.34, 0.5}, {-0.5, 0.5}}},
      {{{-0.5, -0.3}, {-0.3, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}},
       {{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}},
       {{-0.5, -0.5}, {0.35, -0.5}, {0.5, -0.35}, {0.5, 0.5}, {-0.5, 0.5}}},
  }};
  // clang-format on
  return OUTLINES;
}

bool on_right(const Dict& plate) {
  return plate.dict("external").whole("side") > 0;
}

}  // namespace

// Kinds outside the range get the nearest end of the table: 11 gives row 2, "cassettes", while 3
// gives row 0 and 20 gives row 5. The result is always a reference into STYLES.
const Style& recipe(int kind) {
  return STYLES[std::clamp(kind - FIRST, 0, int(STYLES.size()) - 1)];
}

Polygon outline(int kind, int region) {
  // The row number is the distance between two addresses, which works only while recipe returns an
  // element of STYLES itself and not a copy.
  const Regions& regions = outlines()[&recipe(kind) - STYLES.data()];
  return region < 0 ? regions.front : region > 0 ? regions.rear : regions.middle;
}

int region(int slot) {
  // The higher bound has to be tested first: slot 2000 also passes the rear test. Slots 1000 to
  // 1999 are rear, and anything lower is middle.
  return slot >= FRONT_SLOT ? -1 : slot >= REAR_SLOT ? 1 : 0;
}

Dict brace_defaults() {
  return {{"rail_x", 0.0}, {"rail_y", 0.0}, {"rubber", false}};
}

Dict group_fields() {
  return {{"front_angle", 0.0}, {"rear_angle", 0.0}};
}

Dict cover_defaults() {
  return {{"reach", 0.68},     {"front_run", 0.31}, {"rear_run", 0.29}, {"front_drop", 0.57},
          {"rear_drop", 0.52}, {"mid_depth", 1.0},  {"ribs", 5.0}};
}

Dict cover_for(int kind) {
  const Style& style = recipe(kind);
  Dict cover = cover_defaults();
  // The style replaces the folds and the rib count; reach and mid_depth keep their defaults.
  cover.merge({{"front_run", style.front_run},
               {"rear_run", style.rear_run},
               {"front_drop", style.front_drop},
               {"rear_drop", style.rear_drop},
               {"ribs", double(style.count)}});
  return cover;
}

std::array<Vec2, 6> cover_profile(const Dict& plate) {
  const Style& style = recipe(int(plate.dict("external").whole("kind")));
  const Dict cover = plate.dict("skirt_cover");
  const double span = plate.real("width") / 2, height = plate.real("height"), top = height / 2;
  // Each run is held to 0.6 of the half width, so the two together leave at least 40% of the width
  // flat and the points can't cross.
  const double front = std::min(cover.real("front_run"), 0.6 * span);
  const double rear = std::min(cover.real("rear_run"), 0.6 * span);
  const double nose = cover.real("front_drop") * height, tail = cover.real("rear_drop") * height;
  // Runs left to right. With a width of 4 m, a height of 0.6 m, a run of 0.32, a drop of 0.58 and
  // a knee of 0.28, the first three points are (-2, -0.048), (-1.910, 0.168) and (-1.68, 0.3).
  std::array<Vec2, 6> points{{{-span, top - nose},
                              {-span + front * style.front_knee, top - 0.38 * nose},
                              {-span + front, top},
                              {span - rear, top},
                              {span - rear * style.rear_knee, top - 0.38 * tail},
                              {span, top - tail}}};
  // Mirroring alone would leave the points running right to left. Reversing them restores the
  // order, so cover_outline still finds its left end first and the winding stays the same.
  if (on_right(plate)) {
    for (Vec2& point : points) point.x = -point.x;
    std::ranges::reverse(points);
  }
  return points;
}

Polygon cover_outline(const Dict& plate) {
  const std::array<Vec2, 6> profile = cover_profile(plate);
  const Vec2 size{plate.real("width"), plate.real("height")};
  const double trim = std::min(0.19, 0.12 * size.x);
  const double bottom = size.y * (0.5 - plate.dict("skirt_cover").real("mid_depth"));
  // Taken from profile and not from points, whose storage may move when the lower corners are
  // added.
  const Vec2 &left = profile.front(), &right = profile.back();
  Polygon points(profile.begin(), profile.end());
  // The lower corners stay at least 60 mm under the ends of the top edge, however small mid_depth
  // is. A mid_depth of 1 puts them on the plate's lower edge.
  points.emplace_back(right.x - trim, std::min(bottom, right.y - 0.06));
  points.emplace_back(left.x + trim, std::min(bottom, left.y - 0.06));
  // Back to shares, so width and height must not be zero.
  for (Vec2& point : points) point /= size;
  return points;
}

// Each triangle of the outline becomes a prism of two faces and three sides, its planes pointing
// outward. An outline that can't be triangulated gives an empty list.
std::vector<Plane> cells(std::span<const Vec2> outline, const Vec3& size) {
  const double half = size.z / 2;
  std::vector<Plane> planes;
  for (const std::array<int, 3>& triangle : triangulate(outline)) {
    planes.push_back({-BACK, half});
    planes.push_back({BACK, half});
    for (int i = 0; i < 3; ++i) {
      // Scaled to metres before the normals are taken; at right angles in shares would not be so
      // on a plate that isn't square.
      const auto corner = [&](int at) { return outline[triangle[(i + at) % 3]] * Vec2(size); };
      const Vec2 a = corner(0), edge = corner(1) - a;
      Vec2 out = normalized(Vec2(edge.y, -edge.x));
      // The third corner must lie behind the side, whichever way the triangle winds. For the edge
      // (0, 0) to (1, 0), out starts as (0, -1); it stays with a third corner at (0, 1) and turns
      // round with one at (0, -1).
      if (dot(out, corner(2) - a) > 0) out = -out;
      planes.push_back({{out.x, out.y, 0}, dot(out, a)});
    }
  }
  return planes;
}

}  // namespace tess::Long
