#pragma once

// Composite modules: layered add-on armour outside or inside the structure
// (entries of `armor` with a `composite` record), and the solids they become.

#include <array>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/polygon.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/materials.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess {
class Mesh;
}

namespace tess::Composite {

enum Shape { RECTANGLE, WEDGE, TRAPEZOID, CURVED, OVAL, POLYGON };
inline constexpr PerKind<Shape, std::string_view> SHAPES({"矩形", "楔形", "梯形", "圆弧形", "椭圆形",
                                                          "自定义多边形"});
inline constexpr auto FIXINGS = std::to_array<std::string_view>({"贴面／支座", "双轨支架", "四角支柱"});
inline constexpr int MAX_POINTS = 32, MAX_CUTS = 4;
inline constexpr double MAX_GAP = 0.6, SKIN_GAP = 0.0025;  // m

constexpr bool can_bend(int shape) {
  return shape == CURVED || shape == OVAL;
}

// ---- Records

Dict make(const Dict& scheme, int shape, bool inside, bool fit);
std::string_view page(const Dict& part);
std::string label(const Dict& part);
std::string key(const Dict& part);  // damage key
bool stands_off(const Dict& part);  // from the structure, on supports
void set_scheme(Dict part, const Dict& scheme);
Polygon outline(const Dict& part);  // in shares of width and height
void store_outline(Dict part, std::span<const Vec2> points);

struct FaceHit {
  int host = 0, face = 0;
  Vec3 point{0.0}, normal{0.0};
};
std::optional<MountSpot> frame_at(std::span<const MountFrame> frames, const FaceHit& hit);
void from_face(Dict part, const MountFrame& frame, double fraction);  // sized and attached
bool reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames, int host);

// ---- Geometry, in module space: x and y in the mount's plane, z outward

// One layer of the laminate, or a casing round a run of solid layers.
struct Run {
  std::vector<Vec3> faces;                  // closed triangles
  std::vector<Plane> cells;                 // layers only: the prisms, five planes each
  std::vector<std::vector<Vec3>> convexes;  // the same prisms: inner points, then outer ones
  Box bounds;
  Vec3 center{0.0};
  double volume = 0;  // m³
  double mass = 0;    // kg; 0 for a casing
  std::optional<Materials::Layer> layer;
  // Filled in by ArmorCollision: every cell, and the fewer volumes of a contact proxy.
  mutable std::array<Shared<std::vector<std::vector<Vec3>>>, 2> collision;
  mutable std::array<Shared<std::vector<std::vector<Vec3>>>, 2> proxies;  // by BvmPerformance: fine, coarse
};

struct Layout {
  Transform pose;                          // module space → vehicle space
  std::vector<std::vector<Vec3>> patches;  // footprint on the structure
  std::vector<Run> covers;                 // casings, then the brace of a spaced module
  std::vector<Run> solids;                 // layers, then the brace
  Box bounds;
  double mass = 0, volume = 0;
  Vec3 center{0.0};
  double reserved = 0;                  // m³ that an inside module takes from the compartment
  Vec3 rating{0.0};                     // against kinetic rounds, shaped charges, blast
  mutable std::shared_ptr<Mesh> drawn;  // its casing, made when it is first shown
};

// Every module's layout by id; null where a module has no usable geometry. Remembered.
struct Laminate : std::map<int, Shared<Layout>> {
  bool too_fine = false;  // they follow too many small plates; the last ones are null
};
Shared<Laminate> collect(const DesignContext& context);
Shared<Layout> layout(const DesignContext& context, const Dict& part);  // of a candidate too

std::vector<Box> boxes(const Layout& layout, const Transform& pose);  // one a cell
double inertia(const Layout& layout, const Transform& pose);  // kg·m² about the vertical axis it leads to

}  // namespace tess::Composite
