#pragma once

// Mantlets: the shield round a barrel, the collar round its opening, and the gun
// ports cut into the armour.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/row_table.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/weapons/gun_clearance.hpp"

namespace tess::Mantlet {

inline constexpr auto NAMES =
    std::to_array<std::string_view>({"无炮盾", "平板式", "弧形", "宽幅整体式", "铸造猪鼻式", "内嵌铸造式"});
inline constexpr PerRow<NAMES, Vec2> SIZES(
    {{0, 0}, {0.6, 0.37}, {0.59, 0.37}, {0.87, 0.36}, {0.64, 0.43}, {0.46, 0.36}});  // m, for a 75 mm gun
inline constexpr int SEGMENTS = 24;
inline constexpr Vec3 REST_OFFSET{0, 0, -0.07};
inline constexpr double PORT_CORNER = 1.577350269;  // |x| + |y| at a port's chamfer, in half sizes

struct Settings {
  int style = 0;                 // 0 without a shield
  double width = 0, height = 0;  // m
  double mm = 0;
  Vec3 offset{0.0};
  bool fixed = false;
  int material = 0;
  bool ball = false;
};
Settings settings(const Dict& gun, const Dict& structure);

// Half sizes of the opening in the wall and of the shield's bore; the barrel's root radius.
Vec2 socket(const Dict& gun);
Vec2 tube_bore(const Dict& gun);
double tube_radius(const Dict& gun);

using Ring = std::array<Vec3, SEGMENTS>;
struct Shape {
  std::vector<Vec3> faces;                  // triangles
  std::vector<std::vector<Ring>> sections;  // the rings it was built from, a set for each barrel
  double mass = 0;                          // kg
  Vec3 center{0.0};
};
Shape geometry(const Dict& gun, const Settings& settings);               // before it meets the armour
Shape solid(std::span<const std::vector<Ring>> sections, int material);  // closed bodies of rings
const std::array<Vec2, SEGMENTS>& directions();  // of a ring's points, from +x toward +y

struct Fit {
  Settings shield;
  Shape shape;        // shield frame
  Transform pose;     // shield frame → gun frame
  Transform station;  // the gun frame in host space
  Shape frame;        // the collar, gun frame
  double frame_mm = 0;
  std::string status;  // for the gun page
  struct Wall {
    double entry = 0, exit = 0;  // z of the skins on the gun's axis
    Vec3 normal{0.0};
  };
  std::optional<Wall> wall;  // none when the axis meets no armour
  std::vector<GunClearance::Port> shield_ports;
};
Shared<Fit> fit(const DesignContext& context, const Dict& gun);  // remembered for the design's guns
Vec2 bore_span(const Fit& fit);  // lowest and highest z of the bore, gun frame

// The panels of a host with its gun ports cut. `inside`: cabin walls, normals turned round.
ArmorPanels port_panels(const DesignContext& context, int host, ArmorPanels panels, bool inside = false);

}  // namespace tess::Mantlet
