#pragma once

// Mount frames, by which every surface-mounted part follows its face, and the
// plain add-on armour plate.
//
// A part stores in `mount` which frame it sits on, where (`u`, `v` in shares of
// the frame's rectangle), how far off (`gap`) and how the frame was turned then.

#include <array>
#include <span>
#include <string_view>

#include "engine/core/polygon.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Plate {

// ---- Mount frames

// The hull's faces, then each turret's; floors only when asked for. Remembered.
Shared<MountFrames> frames(const DesignContext& context, bool floors = false);

// The frame a stored mount refers to, or null.
const MountFrame* frame_for(std::span<const MountFrame> frames, const Dict& mount);

struct Wanted {
  std::optional<int> host, face;
  Vec3 aligned_with{0.0};  // only frames facing about this way
  double farthest = INF;   // m
  bool floors = false;
  bool removed = false;  // plates that were taken out too
};
std::optional<MountSpot> nearest(std::span<const MountFrame> frames, const Vec3& at,
                                 const Wanted& wanted = {});
Vec2 on_polygon(const Vec2& at, std::span<const Vec2> polygon);  // the point, else the nearest of the outline

// Where a stored mount lies in its frame's rectangle.
Vec2 mounted_at(const Dict& mount, const Rect& rect);

// ---- Parts on frames: plates, composite modules, add-on plates, reactive tiles

Transform pose(const Dict& part, std::span<const MountFrame> frames);  // vehicle space
void attach(Dict part, const MountFrame& frame, const Vec3& at, bool align = true, double gap = 0.003);
void detach(Dict part, std::span<const MountFrame> frames);
void move(Dict part, std::span<const MountFrame> frames, const Vec3& at);
// Makes `copy` the mirror image across x = 0, on the same host unless another is named.
void reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames,
             std::optional<int> mirrored_host = {});

// ---- Plain plates

inline constexpr double MAX_MM = 150;
inline constexpr double MAX_WIDTH = 7.1, MAX_HEIGHT = 3.9;  // m, of all armour parts but whole sides
inline constexpr int MAX_REGULAR = 32;
inline constexpr auto SHAPES = std::to_array<std::string_view>({"矩形", "梯形", "六边形", "自定义多边形"});
inline constexpr int CUSTOM = 3;  // the shape whose outline the plate brings itself
inline constexpr auto PRESETS = std::to_array<std::string_view>(
    {"均质轧制钢板", "铆接装甲板", "弧面铸造装甲", "螺栓固定装甲", "旧版间隙装甲"});

int count_regular(const Array& armor);
Dict preset(int index);              // the fields to merge into a new plate
Polygon outline(const Dict& plate);  // in shares of width and height, counter-clockwise
Polygon preset_outline(int shape);   // 0 … 2
int layers(const Dict& plate);
Cell fasteners(const Dict& plate);                  // x along the top and bottom edges, y along the sides
double layer_center(const Dict& plate, int layer);  // m outward of the first layer's middle
// In plate axes; a curved plate bulges outward along its vertical centre line.
Vec3 point_at(const Dict& plate, const Vec2& share, double depth);
std::vector<Vec3> slab_triangles(const Dict& plate, int layer);  // a layer's outer face, in plate axes
double mass(const Dict& plate);                                  // kg

}  // namespace tess::Plate
