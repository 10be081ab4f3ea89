/*
 * Holds the table of accessory kinds and looks them up by name. The entries written here and those
 * of Decor::NEW are joined into one array on the first call of specs(), and spec() searches that
 * array, so a kind added to either source is found without further registration. The exhaust test
 * goes by its own list of names, so a new exhaust has to be added there as well.
 */
#include "vehicle/outside/addon_catalog.hpp"

#include <algorithm>

namespace tess::Addons {

// clang-format off
const std::array<AccessoryKind, 34> EXISTING = std::to_array<AccessoryKind>({
    {"antenna", "无线电天线", {0.17, 0.19, 0.17}, 4},
    {"spare", "备用履带", {1.08, 0.22, 0.24}, 75},
    {"log", "圆木", {1.24, 0.23, 0.25}, 27},
    {"tow_cable", "钢制拖缆", {1.18, 0.09, 0.28}, 19},
    {"canvas", "帆布卷", {0.66, 0.25, 0.26}, 7},
    {"pack", "军用背包", {0.43, 0.42, 0.27}, 8},
    {"crate", "木制储物箱", {0.78, 0.31, 0.43}, 30},
    {"toolbox", "金属工具箱", {0.6, 0.25, 0.34}, 16},
    {"spare_wheel", "备用负重轮", {0.69, 0.21, 0.69}, 63},
    {"pioneer", "工兵工具组", {1.03, 0.13, 0.42}, 13},
    {"drum", "外挂油桶", {0.74, 0.45, 0.48}, 29},
    {"net", "伪装网", {1.14, 0.12, 0.83}, 10},
    {"smoke_launcher", "烟雾弹发射器", {0.73, 0.34, 0.45}, 13.4},
    {"optical_rangefinder", "光学测距仪", {0.74, 0.23, 0.28}, 14},
    {"laser_rangefinder", "激光测距仪", {0.31, 0.2, 0.24}, 9},
    {"opt01", "二战德制火炮瞄准镜", {0.3, 0.22, 0.34}, 8},
    {"opt02", "二战苏制火炮瞄准镜", {0.28, 0.33, 0.33}, 10},
    {"opt03", "二战美制火炮瞄准镜", {0.35, 0.29, 0.35}, 9},
    {"opt04", "冷战苏制火炮瞄准镜", {0.46, 0.31, 0.4}, 14},
    {"opt05", "现代西式数字火炮瞄准镜", {0.53, 0.34, 0.43}, 17},
    {"opt06", "通用紧凑火炮瞄准镜", {0.27, 0.33, 0.27}, 8},
    {"nv01", "美制夜视仪", {0.54, 0.29, 0.38}, 16},
    {"nv02", "俄制夜视仪", {0.39, 0.37, 0.36}, 14},
    {"nv03", "德制夜视仪", {0.42, 0.39, 0.42}, 16},
    {"th01", "美制热成像", {0.58, 0.42, 0.49}, 23},
    {"th02", "俄制热成像", {0.47, 0.36, 0.4}, 18},
    {"th03", "德制热成像", {0.39, 0.53, 0.42}, 21},
    {"exhaust_straight", "直管排气", {0.22, 0.2, 0.52}, 12},
    {"exhaust_twin", "双管排气", {0.35, 0.23, 0.49}, 21},
    {"exhaust_box", "箱式消音器", {0.55, 0.25, 0.34}, 28},
    {"exhaust_stack", "立式排气", {0.21, 0.58, 0.23}, 16},
    {"exhaust_recessed", "装甲凹入式双排气", {0.44, 0.2, 0.24}, 22},
    {"exhaust_turbine", "宽口导流排气", {0.76, 0.33, 0.45}, 36},
    {"exhaust_swan", "下弯鹅颈排气", {0.27, 0.25, 0.41}, 18},
});
// clang-format on

std::span<const AccessoryKind> specs() {
  // A function-local static is built once and lives until the program ends, so the spans and
  // pointers handed out stay valid.
  static const auto SPECS = [] {
    std::array<AccessoryKind, EXISTING.size() + Decor::NEW.size()> all;
    // The inner copy returns the place after the last entry of EXISTING, where the second copy
    // starts.
    std::ranges::copy(Decor::NEW, std::ranges::copy(EXISTING, all.begin()).out);
    return all;
  }();
  return SPECS;
}

const AccessoryKind* spec(std::string_view kind) {
  // The first match wins: a name in both sources yields the entry of EXISTING.
  const auto found = std::ranges::find(specs(), kind, &AccessoryKind::kind);
  return found == specs().end() ? nullptr : &*found;
}

bool is_exhaust(std::string_view kind) {
  return std::ranges::find(EXHAUSTS, kind) != EXHAUSTS.end();
}

}  // namespace tess::Addons
