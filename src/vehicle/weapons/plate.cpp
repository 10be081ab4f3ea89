/*
 * Turns the record of a plain plate into its outline, the geometry of its layers and its mass. The
 * outline comes in shares of width and height; slab_triangles cuts it into triangles and point_at
 * brings their corners into metres, with the bulge. The mass is then taken from the area of those
 * same triangles, so a change to the geometry changes the weight too. Nothing is kept between
 * calls.
 */
#include "vehicle/weapons/plate.hpp"

#include <algorithm>

#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess::Plate {

namespace {

constexpr int HEXAGON = 2;
constexpr int MAX_FASTENERS = 64;  // along an edge, whatever a design asks for

}  // namespace

int count_regular(const Array& armor) {
  return int(std::ranges::count_if(armor, [](const Value& part) {
    const Dict plate = part.dict();
    return !plate.has("external") && !plate.has("composite") && !plate.has("era");
  }));
}

Dict preset(int index) {
  struct Row {
    double material, joint, shape, curve, layers;
  };
  // One row for each name in PRESETS, in that order; a name added without a row would get zeroes.
  constexpr std::array<Row, PRESETS.size()> ROWS{
      {{0, 0, 0, 0, 1}, {0, 1, 0, 0, 1}, {1, 0, 1, 0.18, 1}, {0, 2, 0, 0, 1}, {0, 2, 0, 0, 2}}};
  // The index is not checked here and must lie within PRESETS.
  const Row& row = ROWS[index];
  return {{"preset", double(index)}, {"material", row.material}, {"joint", row.joint}, {"shape", row.shape},
          {"curve", row.curve},      {"layers", row.layers},     {"gap", 0.12},        {"rows", 4.0},
          {"columns", 6.0}};
}

Polygon preset_outline(int shape) {
  switch (shape) {
    case 1:
      return {{-0.5, -0.5}, {0.5, -0.5}, {0.33, 0.5}, {-0.33, 0.5}};
    case HEXAGON:
      return {{-0.5, 0}, {-0.29, -0.5}, {0.29, -0.5}, {0.5, 0}, {0.29, 0.5}, {-0.29, 0.5}};
    default:
      return {{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};
  }
}

Polygon outline(const Dict& plate) {
  const int shape = int(plate["shape"].whole(0, 0, CUSTOM));
  if (shape != CUSTOM) return preset_outline(shape);
  Polygon corners = Hull::decoded(plate.array("vertices"));
  // A custom plate without corners falls back to the hexagon, so there is still something to
  // triangulate.
  if (corners.empty()) return preset_outline(HEXAGON);
  // Triangles take their winding from the corners, so a clockwise outline would turn the outer
  // face inward.
  if (is_clockwise(corners)) std::ranges::reverse(corners);
  return corners;
}

int layers(const Dict& plate) {
  return int(plate["layers"].whole(1, 1, 3));
}

Cell fasteners(const Dict& plate) {
  const auto count = [&](const char* key, double fallback) {
    return int(clamp(plate.real(key, fallback), 0, MAX_FASTENERS));
  };
  return {count("columns", 6), count("rows", 4)};
}

double layer_center(const Dict& plate, int layer) {
  // Thickness is in mm but gap in metres: at 20 mm and 0.12, layer 1 lies 0.14 out.
  return layer * (plate.real("thickness") / 1000 + plate.real("gap", 0.12));
}

Vec3 point_at(const Dict& plate, const Vec2& share, double depth) {
  // A parabola across the width: full at the middle, three quarters at a share of 0.25, nothing at
  // the edges. The maximum keeps corners beyond ±0.5 from bending inward.
  const double bulge = plate.real("curve") * std::max(0.0, 1 - 4 * share.x * share.x);
  return {share.x * plate.real("width"), share.y * plate.real("height"), depth + bulge};
}

std::vector<Vec3> slab_triangles(const Dict& plate, int layer) {
  const double depth = layer_center(plate, layer) + plate.real("thickness") / 2000;
  const Polygon corners = outline(plate);
  std::vector<Vec3> triangles;
  const auto add = [&](const Vec2& a, const Vec2& b, const Vec2& c) {
    for (const Vec2& share : {a, b, c}) triangles.push_back(point_at(plate, share, depth));
  };
  for (const auto& [i, j, k] : triangulate(corners)) {
    const Vec2 &a = corners[i], &b = corners[j], &c = corners[k];
    if (plate.real("curve") == 0) {
      add(a, b, c);
      continue;
    }
    // A rectangle's corners all lie where the bulge is zero, so without these midpoints a curved
    // plate would come out flat. Neighbouring triangles share the midpoint of their common edge,
    // which leaves no cracks.
    const Vec2 ab = (a + b) / 2.0, bc = (b + c) / 2.0, ca = (c + a) / 2.0;
    add(a, ab, ca);
    add(ab, b, bc);
    add(ca, bc, c);
    add(ab, bc, ca);
  }
  return triangles;
}

double mass(const Dict& plate) {
  constexpr double FASTENER = 0.19, SPACERS = 2.25;  // kg each, kg per metre of width
  // Layers differ only in depth, so the area of the first serves for all.
  const double area = Armor::area_center(slab_triangles(plate, 0), true).area;
  const double density = Armor::DENSITY[plate["material"].whole(0, 0, 1)];
  const int count = layers(plate);
  const double steel = area * plate.real("thickness") / 1000 * density * count;
  const Cell heads = plate.whole("joint") == 0 ? Cell() : fasteners(plate);
  // Six and four fasteners add 1.9 kg; a second layer on a plate 2 m wide adds 4.5 kg of spacers.
  return steel + (heads.x + heads.y) * FASTENER + (count - 1) * SPACERS * plate.real("width");
}

}  // namespace tess::Plate
