#pragma once

// Cast turrets: smooth shells lofted through four horizontal sections.

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "engine/core/row_table.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Cast {

inline constexpr int FIRST = 5;  // the first cast `form`
inline constexpr auto NAMES = std::to_array<std::string_view>(
    {"传统圆弧铸造炮塔", "苏制低矮铸造炮塔", "延长型低矮炮塔", "自由曲面炮塔"});
inline constexpr int CONTROLS = 8, SIDES = 32, STEPS = 3;

// Of a new turret: factors of its width in x and z, the height in m in y.
inline constexpr PerRow<NAMES, Vec3> DIMENSIONS(
    {{1.0, 0.83, 1.1}, {1.05, 0.55, 1.03}, {1.05, 0.53, 1.25}, {1.0, 0.67, 1.09}});

struct Field {
  std::string_view key, label;
  double low = 0, high = 0;
};
inline constexpr auto FIELDS = std::to_array<Field>({{"dome", "穹顶起弧高度", 0.27, 0.77},
                                                     {"flat", "顶部平坦宽度", 0.33, 0.87},
                                                     {"bulge", "侧面鼓出", 0, 0.52},
                                                     {"tuck", "底部收缩", 0.05, 0.41},
                                                     {"front", "前部曲率", 0, 1},
                                                     {"rear", "后部曲率", 0, 1},
                                                     {"bias", "前后偏移", -0.38, 0.38}});

inline bool uses(const Dict& turret) {
  return turret.whole("form") >= FIRST;
}
Dict defaults(int form);
bool valid(const Dict& turret);

// The hand-shaped sections 0 bottom … 3 top, as 8 points in shares of width and length.
std::vector<Vec2> edit_points(const Dict& turret, int station);
bool can_edit(const Dict& turret, int station, std::span<const Vec2> points);
void set_points(Dict turret, int station, std::span<const Vec2> points);
void mirror(Dict turret);

int zone(const Vec3& normal);
// The last ten shapes are kept.
Shared<ArmorSolid> shell(const Dict& turret, ArmorSide side = ArmorSide::OUTER);
bool floor_supports(const ArmorSolid& shell, double radius);
double floor_radius(const ArmorSolid& shell);

}  // namespace tess::Cast
