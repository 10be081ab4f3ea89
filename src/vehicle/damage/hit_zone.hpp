#pragma once

// One damageable part, or a section of it, as a box that moves with the vehicle (a hit box).

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/scene/node3d.hpp"
#include "vehicle/body/part_key.hpp"

namespace tess {

// A stretch of a ray, m from its origin.
struct Span {
  double near = INF, far = -INF;
  explicit operator bool() const { return near < far; }
};

struct HitZone {
  PartKey key;
  ModuleKind module = ModuleKind::UNKNOWN;
  std::string label;      // as players read it
  Handle<Node3D> anchor;  // gone once the part has left the vehicle
  Box bounds;             // in the anchor's space
  int host = -1;          // inside the hull (0) or a turret; −1: out in the open
  int carrier = -1;       // out in the open: the host that carries it
  bool ring = false;      // it stands in the turret ring and belongs to the hull's room too
  bool crew = is_crew(module);

  // What its kind says, unless it knows better.
  double cover = part_spec(kind()).cover;
  double durability = part_spec(kind()).durability;
  double screening = part_spec(kind()).screening;

  // What fills its box only in part narrows the span of a ray (in the anchor's space) that
  // crosses the box; what moves about in it needs a wider box.
  std::function<Span(const Vec3& origin, const Vec3& heading, const Span& box)> shape = {};
  double slack = 0;  // m

  int lane = -1;  // of a feed

  Breakable kind() const { return key.kind == PartKind::MODULE ? Breakable(module) : Breakable(key.kind); }
};

// 0 whole, 1 and 2 damaged, 3 failed: at or below `failure`.
int damage_level(double health, double failure);
inline constexpr const char* DAMAGE_STATES[] = {"完好", "轻度受损", "严重受损", "失效"};

}  // namespace tess
