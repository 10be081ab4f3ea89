/*
 * Draws lines, curves and polygons as plain triangles with edges that fade over a pixel. Level and
 * upright lines on a crisp grid become solid rectangles; other lines, rings and arcs go through
 * polyline() to stroke(), which lays a row of four corners across the path at its points. Circles
 * go through polygon(), which fills a slightly shrunken outline and adds a fading rim. Both
 * convert to pixels before they widen anything, so the fade does not depend on the scale.
 */
#include <cmath>

#include "engine/core/polygon.hpp"
#include "engine/ui/canvas/canvas.hpp"

namespace tess {

namespace {

constexpr double HALF = 0.5;       // pixels: an edge fades from half a pixel inside to half a pixel outside
constexpr double SHARPEST = -0.4;  // cosine of the turn beyond which a corner is cut off

int segments_for(double radius) {
  // Keeps the straight pieces about 0.03 pixels from the true curve: radius 50 gives 91 segments.
  // The lower limit of the radius avoids a division by zero and keeps the cosine in range.
  return int(clamp(std::ceil(TAU / std::acos(1 - 0.12 / std::max(radius, 0.5))), 10, 160));
}

std::vector<Vec2> arc_points(const Vec2& center, double radius, double from, double to, int segments) {
  std::vector<Vec2> points;
  // Gives one point more than segments, as both ends are included. After a full turn the last
  // point is the first again, so circle() and ring() remove it.
  for (int i = 0; i <= segments; ++i) {
    const double angle = lerp(from, to, double(i) / segments);
    points.push_back(center + Vec2(std::cos(angle), std::sin(angle)) * radius);
  }
  return points;
}

// Neighbours closer than a thousandth are merged, because stroke() normalizes the steps between
// points and a step of no length has no direction.
std::vector<Vec2> without_repeats(std::span<const Vec2> points, bool closed) {
  std::vector<Vec2> result;
  for (const Vec2& point : points)
    if (result.empty() || length(point - result.back()) > 1e-3) result.push_back(point);
  while (closed && result.size() > 1 && length(result.front() - result.back()) <= 1e-3) result.pop_back();
  return result;
}

// Turning one way is not enough: a five-pointed star drawn in one stroke does so too, but turns
// twice around. Hence the sum of the turns must stay near one full turn.
bool is_convex(std::span<const Vec2> points) {
  bool left = false, right = false;
  double turned = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Vec2 a = points[(i + 1) % points.size()] - points[i];
    const Vec2 b = points[(i + 2) % points.size()] - points[(i + 1) % points.size()];
    (cross(a, b) < 0 ? left : right) = true;
    turned += std::abs(std::atan2(cross(a, b), dot(a, b)));
  }
  return !(left && right) && turned < TAU + 0.1;
}

Vec2 side(const Vec2& direction) {
  return {direction.y, -direction.x};
}

// From a corner toward the outside, so long that both edges move by one.
Vec2 miter(const Vec2& before, const Vec2& after) {
  // On a straight path the sum is 2 long and the result 1; at a right angle it is 1.41. The lower
  // limit of 0.5 keeps the result under 2.83 where the path nearly doubles back.
  const Vec2 sum = side(before) + side(after);
  return sum * (2 / std::max(dot(sum, sum), 0.5));
}

}  // namespace

// ---- Lines

void Canvas::line(const Vec2& from, const Vec2& to, const Color& color, double width) {
  const bool level = from.y == to.y, upright = from.x == to.x;
  if (!grid_.crisp || (!level && !upright)) return polyline(std::array{from, to}, color, width);
  const Vec2 a = pixels(glm::min(from, to)), b = pixels(glm::max(from, to));
  const double wide = line_width(width);
  const Vec2 low = snapped(a - Vec2(upright ? wide / 2 : 0, level ? wide / 2 : 0));
  const Vec2 high = snapped(b);
  solid({low, {upright ? low.x + wide : high.x, level ? low.y + wide : high.y}}, color);
}

void Canvas::dashed_line(const Vec2& from, const Vec2& to, const Color& color, double width, double dash) {
  const double whole = length(to - from);
  if (whole <= 0 || dash <= 0) return;
  const Vec2 along = (to - from) / whole;
  // Limits a very long line with tiny dashes to about 1000 of them.
  dash = std::max(dash, whole / 2000);
  for (double at = 0; at < whole; at += 2 * dash)
    line(from + along * at, from + along * std::min(at + dash, whole), color, width);
}

void Canvas::polyline(std::span<const Vec2> points, const Color& color, double width, bool closed) {
  std::vector<Vec2> path;
  for (const Vec2& point : points) path.push_back(pixels(point));
  stroke(without_repeats(path, closed), color, width * scale(), closed);
}

void Canvas::stroke(std::span<const Vec2> path, const Color& color, double width, bool closed) {
  if (path.size() < 2 || color.a <= 0 || width <= 0) return;
  use(Drawing::Source::PLAIN);
  const std::size_t count = path.size();
  // Width 3 gives 1 and 2: full colour up to 1 pixel from the middle, nothing from 2 on. Below 1
  // pixel the shape stays as wide as for 1 and the colour grows fainter instead, so width 0.4 has
  // 0.4 of the alpha.
  const double core = std::max(width / 2 - HALF, 0.0), fade = std::max(width, 1.0) / 2 + HALF;
  const Color full = color.with_alpha(color.a * std::min(width, 1.0)), clear = color.with_alpha(0);

  std::uint32_t last = 0, first = 0;
  bool begun = false;
  // Adds four corners across the path, clear, full, full, clear, and joins them to the row before
  // with three quads. The first row is remembered for closing the path.
  auto row = [&](const Vec2& at, const Vec2& across, const Color& middle) {
    const std::uint32_t begin = add(at + across * fade, clear);
    add(at + across * core, middle);
    add(at - across * core, middle);
    add(at - across * fade, clear);
    if (begun)
      for (std::uint32_t i = 0; i < 3; ++i) quad(last + i, last + i + 1, begin + i + 1, begin + i);
    else
      first = begin;
    begun = true;
    last = begin;
  };

  for (std::size_t i = 0; i < count; ++i) {
    const bool start = i == 0 && !closed, end = i + 1 == count && !closed;
    // An open end has no neighbour on that side, and the modulo would wrap to the far end of the
    // path; the direction is left at zero and not used.
    const Vec2 into = start ? Vec2{} : glm::normalize(path[i] - path[(i + count - 1) % count]);
    const Vec2 out = end ? Vec2{} : glm::normalize(path[(i + 1) % count] - path[i]);
    if (start) {
      // The ends fade along the path as well, from half a pixel before the point to half a pixel
      // after it.
      row(path[i] - out * HALF, side(out), clear);
      row(path[i] + out * HALF, side(out), full);
    } else if (end) {
      row(path[i] - into * HALF, side(into), full);
      row(path[i] + into * HALF, side(into), clear);
    } else if (dot(into, out) < SHARPEST) {
      // Beyond a turn of about 114 degrees a miter would stick out too far. Two rows at the same
      // point, one for each direction, cut the corner off, and the quads between them fill it.
      row(path[i], side(into), full);
      row(path[i], side(out), full);
    } else {
      row(path[i], miter(into, out), full);
    }
  }
  if (closed)
    for (std::uint32_t i = 0; i < 3; ++i) quad(last + i, last + i + 1, first + i + 1, first + i);
}

// ---- Round things

void Canvas::circle(const Vec2& center, double radius, const Color& color) {
  std::vector<Vec2> points = arc_points(center, radius, 0, TAU, segments_for(radius * scale()));
  points.pop_back();
  polygon(points, color);
}

void Canvas::ring(const Vec2& center, double radius, const Color& color, double width, int segments) {
  std::vector<Vec2> points =
      arc_points(center, radius, 0, TAU, segments > 2 ? segments : segments_for(radius * scale()));
  points.pop_back();
  polyline(points, color, width, true);
}

void Canvas::arc(const Vec2& center, double radius, double from, double to, const Color& color, double width,
                 int segments) {
  // An arc gets its share of the segments of a full circle: a quarter turn at a radius of 50
  // pixels takes 22 of 91, and the smallest arc still gets 1.
  if (segments <= 0) segments = std::max(1, int(segments_for(radius * scale()) * std::abs(to - from) / TAU));
  polyline(arc_points(center, radius, from, to, segments), color, width);
}

// ---- Polygons

void Canvas::polygon(std::span<const Vec2> points, const Color& color) {
  polygon(points, std::vector<Color>(points.size(), color));
}

void Canvas::polygon(std::span<const Vec2> points, std::span<const Color> colors) {
  std::vector<Vec2> path;
  std::vector<Color> fills;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Vec2 point = pixels(points[i]);
    // Points that fall on the one before or on the first are left out together with their colour,
    // so that path and fills stay in step and no edge has zero length.
    if (!path.empty() && (length(point - path.back()) <= 1e-3 || length(point - path.front()) <= 1e-3))
      continue;
    path.push_back(point);
    fills.push_back(colors[i]);
  }
  const std::size_t count = path.size();
  if (count < 3) return;

  std::vector<std::array<int, 3>> triangles;
  if (is_convex(path))
    for (int i = 1; i + 1 < int(count); ++i) triangles.push_back({0, i, i + 1});
  else
    triangles = triangulate(path);
  if (triangles.empty()) return;

  use(Drawing::Source::PLAIN);
  // The side a miter points to depends on the direction of the outline; the sign of the area turns
  // it outward for either.
  const double outward = signed_area(path) > 0 ? HALF : -HALF;
  // Read after use(), which may have opened a new part where the numbers start again.
  const std::uint32_t first = drawing_.parts.back().corners;
  for (std::size_t i = 0; i < count; ++i) {
    const Vec2 edge = outward * miter(glm::normalize(path[i] - path[(i + count - 1) % count]),
                                      glm::normalize(path[(i + 1) % count] - path[i]));
    // Point i has its filled corner at first + 2 * i and its clear one right after. The triangles
    // therefore use the even numbers, and the rim joins both kinds around the outline.
    add(path[i] - edge, fills[i]);
    add(path[i] + edge, fills[i].with_alpha(0));
  }
  for (const auto& [a, b, c] : triangles)
    triangle(first + 2 * std::uint32_t(a), first + 2 * std::uint32_t(b), first + 2 * std::uint32_t(c));
  for (std::uint32_t i = 0, last = std::uint32_t(count) - 1; i < count; last = i++)
    quad(first + 2 * last, first + 2 * last + 1, first + 2 * i + 1, first + 2 * i);
}

}  // namespace tess
