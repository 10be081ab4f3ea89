#pragma once

// Starting designs for engineers: free hulls made of sections, some with a turret or on wheels.

#include <array>
#include <string_view>

#include "engine/core/value.hpp"

namespace tess::Plan {

inline constexpr std::array<std::string_view, 8> TEMPLATE_NAMES{
    "传统重型坦克", "低轮廓铸造坦克",   "阶梯炮塔主战坦克", "步兵战车结构",
    "固定战斗室",   "4×4 轻型轮式车体", "6×6 中型轮式车体", "8×8 大型轮式车体"};
inline constexpr std::array<std::string_view, 8> TEMPLATE_NOTES{
    "宽体斜装甲与焊接炮塔", "低车体与圆弧铸造炮塔", "多段装甲与可调整尾舱",  "高乘员舱与多段宽度",
    "固定上部装甲结构",     "紧凑双轴 · 前轴转向",  "高乘员舱 · 前两轴转向", "长车体 · 四轴驱动平台"};

// How much the workshop helps, by the preference `engineering_assist`.
inline constexpr std::array<std::string_view, 3> ASSIST{"全面辅助", "标准辅助", "手动优先"};

Dict hull_template(int index);  // a new design

}  // namespace tess::Plan
