/*
 * Fills the table that gives each graphics option its key, its label, the names of its levels and
 * the level it has in each of the five presets, once in general and once for android. Name lists
 * and common preset patterns are shared between rows, and row() serves the options whose two
 * columns are equal. Rows belong to their options by position alone, so they must stand in the
 * order of the Option enum.
 */
#include "settings/graphics_options.hpp"

namespace tess::Graphics {

namespace {

// Nine names that match the nine factors of RENDER_SCALE in graphics_view.cpp entry by entry; a
// change to one list needs the same change in the other.
constexpr const char* SCALES[] = {"50%", "60%", "67%", "76%", "83%", "90%", "100%", "115%", "125%"};
constexpr const char* SAMPLES[] = {"关闭", "MSAA 2×", "MSAA 4×"};
constexpr const char* DETAIL[] = {"超低", "低", "中", "高"};
constexpr const char* OFF_DETAIL[] = {"关闭", "低", "中", "高"};
constexpr const char* EXTENDED_DETAIL[] = {"超低", "低", "中", "高", "超高"};
constexpr const char* SHADOW_DETAIL[] = {"关闭", "低", "中", "高", "超高"};
constexpr const char* TOGGLE[] = {"关闭", "开启"};

// PLAIN ends in 3 twice because its options have just four names, 0 to 3, so the two highest
// presets share the last one. EXTENDED needs a list of five names.
constexpr Levels PLAIN{0, 1, 2, 3, 3}, EXTENDED{0, 1, 2, 3, 4}, ON_FROM_LOW{0, 1, 1, 1, 1};

constexpr OptionInfo row(const char* key, const char* label, std::span<const char* const> names,
                         Levels presets) {
  return {key, label, names, presets, presets};
}

}  // namespace

// A level in either column is an index into the names of its row: 8 for the scale is "125%", the
// last of nine.
constexpr PerKind<Option, OptionInfo> OPTIONS({
    {"scale", "3D 渲染比例", SCALES, {0, 2, 5, 6, 8}, {0, 2, 3, 5, 7}},
    row("msaa", "抗锯齿", SAMPLES, {0, 0, 1, 2, 2}),
    row("lod", "模型细节距离", EXTENDED_DETAIL, EXTENDED),
    row("shadows", "阴影质量", SHADOW_DETAIL, EXTENDED),
    {"shadow_distance", "阴影距离", EXTENDED_DETAIL, EXTENDED, {0, 0, 1, 2, 4}},
    row("glow", "泛光", TOGGLE, {0, 0, 0, 1, 1}),
    row("terrain", "地表材质", DETAIL, PLAIN),
    row("trees", "近景树木", DETAIL, PLAIN),
    row("grass", "草地与灌木", DETAIL, PLAIN),
    row("horizon", "远景地形与植被", DETAIL, PLAIN),
    row("clouds", "云层细节", OFF_DETAIL, PLAIN),
    row("fog", "空气雾效", TOGGLE, ON_FROM_LOW),
    row("rain", "雨滴数量", OFF_DETAIL, PLAIN),
    row("lightning", "雷雨闪电", TOGGLE, ON_FROM_LOW),
    row("particles", "粒子密度", EXTENDED_DETAIL, EXTENDED),
    row("effects", "枪炮与命中特效", DETAIL, PLAIN),
    row("fire", "车辆火焰与战损烟雾", DETAIL, PLAIN),
    row("smoke", "战术烟幕细节", DETAIL, PLAIN),
    row("marks", "地表弹痕", OFF_DETAIL, PLAIN),
    row("tracks", "行驶尘土与履带印", DETAIL, PLAIN),
    row("casings", "抛壳显示", OFF_DETAIL, PLAIN),
    row("exhaust", "车辆排气烟雾", DETAIL, PLAIN),
    {"haze", "燃气轮机热浪", OFF_DETAIL, {0, 0, 2, 3, 3}, {0, 0, 0, 3, 3}},
    row("workshop", "车间灯光与装饰", DETAIL, PLAIN),
});

}  // namespace tess::Graphics
