/*
 * Turns the name of a decoration into its catalogue number, group, model file and card, and
 * answers what it can do. Two tables feed this: old kinds are numbered by their place in LEGACY,
 * newer ones by the digits in their name. The file names follow from number() through stem() and
 * group(), after model_kind() has replaced the two kinds that borrow their looks. Table order and
 * names are therefore part of the asset paths and cannot change without moving files.
 */
#include "vehicle/design/decor.hpp"

#include <algorithm>

#include "engine/core/text.hpp"

namespace tess::Decor {

namespace {

constexpr std::string_view PATH = "assets/decorations/";
// Must stay the sum of both tables, 12 + 62, because kinds() copies them into an array of this
// size without checking bounds.
constexpr std::size_t COUNT = 74;

template <std::size_t N>
bool among(const std::array<std::string_view, N>& list, std::string_view kind) {
  return std::ranges::find(list, kind) != list.end();
}

// Kinds that borrow another one's model and card.
std::string_view model_kind(std::string_view kind) {
  // One step is enough, as neither crate nor net borrows in turn.
  return kind == "dec073" ? "crate" : kind == "dec074" ? "net" : kind;
}

}  // namespace

// The place in this list plus one is the kind's number: crate stands seventh, so it is 7 and its
// stem dec007. Inserting or reordering entries would point the later ones at other files.
const std::array<std::string_view, 12> LEGACY =
    std::to_array<std::string_view>({"antenna", "spare", "log", "tow_cable", "canvas", "pack", "crate",
                                     "toolbox", "spare_wheel", "pioneer", "drum", "net"});

// clang-format off
const std::array<AccessoryKind, 62> NEW = std::to_array<AccessoryKind>({
    {"dec013", "德制钢盔", {0.27, 0.17, 0.33}, 1.4},
    {"dec014", "苏制钢盔", {0.27, 0.17, 0.31}, 1.3},
    {"dec015", "美制钢盔", {0.26, 0.19, 0.3}, 1.5},
    {"dec016", "单个备用油壶", {0.34, 0.46, 0.16}, 3.5},
    {"dec017", "多联备用油壶组", {0.76, 0.48, 0.24}, 13},
    {"dec018", "沙袋组合", {0.84, 0.29, 0.43}, 18},
    {"dec019", "老式军用木箱", {0.72, 0.37, 0.47}, 16},
    {"dec020", "军用被褥", {0.55, 0.18, 0.37}, 4},
    {"dec021", "老式弹药箱", {0.53, 0.26, 0.24}, 8},
    {"dec022", "木质防陷板", {0.94, 0.095, 0.37}, 11},
    {"dec023", "大型脱困圆木", {1.96, 0.34, 0.34}, 38},
    {"dec024", "双联外挂油桶", {1.62, 0.53, 0.49}, 57},
    {"dec025", "潜渡通气管", {1.15, 0.3, 0.29}, 18},
    {"dec026", "大型防水帆布", {0.95, 0.34, 0.36}, 10},
    {"dec027", "苏制炮塔储物箱", {0.64, 0.39, 0.41}, 20},
    {"dec028", "长条形金属储物箱", {1.12, 0.25, 0.31}, 24},
    {"dec029", "大型备用履带组", {1.4, 0.22, 0.61}, 100},
    {"dec030", "圆柱形工具容器", {0.78, 0.26, 0.26}, 11},
    {"dec031", "盘绕式钢制拖缆", {0.64, 0.085, 0.52}, 17},
    {"dec032", "军用防水物资袋", {0.38, 0.46, 0.34}, 5},
    {"dec033", "西式炮塔尾部储物篮", {1.81, 0.48, 0.61}, 22},
    {"dec034", "车体侧面储物篮", {1.26, 0.35, 0.34}, 14},
    {"dec035", "现代大型战术背包", {0.44, 0.56, 0.32}, 8},
    {"dec036", "多联战术背包组", {1.06, 0.45, 0.34}, 18},
    {"dec037", "防护设备运输箱", {0.75, 0.31, 0.47}, 14},
    {"dec038", "现代军用储水箱", {0.51, 0.46, 0.35}, 10},
    {"dec039", "短型通信天线", {0.12, 0.49, 0.14}, 3},
    {"dec040", "多天线通信组件", {0.35, 0.88, 0.28}, 9},
    {"dec041", "圆盘式通信天线", {0.34, 0.12, 0.34}, 4},
    {"dec042", "现代伪装布卷", {0.79, 0.22, 0.29}, 7},
    {"dec043", "工兵铲", {0.83, 0.066, 0.23}, 1.8},
    {"dec044", "十字镐", {0.74, 0.106, 0.45}, 2.4},
    {"dec045", "伐木斧", {0.63, 0.092, 0.25}, 1.9},
    {"dec046", "大型维修扳手", {0.43, 0.048, 0.13}, 2},
    {"dec047", "重型千斤顶", {0.45, 0.36, 0.3}, 12},
    {"dec048", "重型拖车卸扣", {0.26, 0.11, 0.2}, 4},
    {"dec049", "盘绕式铁链", {0.47, 0.094, 0.36}, 14},
    {"dec050", "备用履带销及工具组合", {0.46, 0.14, 0.23}, 7},
    {"dec051", "金属防陷板", {1.14, 0.12, 0.34}, 12},
    {"dec052", "折叠维修梯", {0.93, 0.12, 0.42}, 9},
    {"dec053", "新鲜树枝组合", {0.89, 0.34, 0.88}, 4},
    {"dec054", "枯树枝组合", {1.02, 0.22, 0.72}, 3},
    {"dec055", "密集绿色灌木", {0.88, 0.47, 0.71}, 6},
    {"dec056", "稀疏绿色灌木", {0.92, 0.22, 0.66}, 3},
    {"dec057", "枯黄色植被", {0.66, 0.36, 0.49}, 2},
    {"dec058", "带状迷彩布条", {0.79, 0.34, 0.55}, 4},
    {"dec059", "悬挂式破损伪装网", {1.14, 0.63, 0.45}, 6},
    {"dec060", "大面积现代伪装网", {1.78, 0.45, 1.19}, 10},
    {"dec061", "捆绑式圆木组合", {0.92, 0.34, 0.45}, 25},
    {"dec062", "残破篷布", {1.23, 0.43, 0.75}, 6},
    {"dec063", "军用水壶", {0.19, 0.25, 0.105}, 1.3},
    {"dec064", "军用饭盒", {0.21, 0.13, 0.16}, 1.3},
    {"dec065", "野战炊具组合", {0.43, 0.23, 0.27}, 5},
    {"dec066", "民用旅行箱", {0.52, 0.26, 0.34}, 6},
    {"dec067", "捆绑式行李组合", {0.81, 0.38, 0.54}, 11},
    {"dec068", "折叠睡袋", {0.4, 0.23, 0.35}, 4},
    {"dec069", "单独旗杆", {0.11, 0.79, 0.12}, 3},
    {"dec070", "小型悬挂旗帜", {0.48, 0.6, 0.16}, 3},
    {"dec071", "大型识别旗帜", {0.82, 1.05, 0.22}, 4},
    {"dec072", "玩具熊吉祥物", {0.26, 0.34, 0.24}, 1.5},
    {"dec073", "加固木制储物箱", {0.78, 0.31, 0.43}, 30},
    {"dec074", "编织伪装网", {1.14, 0.12, 0.83}, 10},
});
// clang-format on

std::span<const std::string_view> kinds() {
  // Filled on the first call and kept for the whole run, so the returned span stays valid.
  static const auto ALL = [] {
    std::array<std::string_view, COUNT> all;
    // The copy returns where it stopped, and the names from NEW continue there.
    const auto rest = std::ranges::copy(LEGACY, all.begin()).out;
    std::ranges::transform(NEW, rest, &AccessoryKind::kind);
    return all;
  }();
  return ALL;
}

// Stricter than number(): dec007 has a number but is no kind of its own, because the seventh entry
// is called crate.
bool has(std::string_view kind) {
  return among(LEGACY, kind) || std::ranges::find(NEW, kind, &AccessoryKind::kind) != NEW.end();
}

int number(std::string_view kind) {
  if (const auto old = std::ranges::find(LEGACY, kind); old != LEGACY.end())
    return int(old - LEGACY.begin()) + 1;
  // Anything without the prefix or readable digits gives 0, which no catalogued kind has.
  return kind.starts_with("dec") ? int(Text::to_whole(kind.substr(3)).value_or(0)) : 0;
}

int group(std::string_view kind) {
  // By the formula below 73 and 74 would land in group 7, one past the last entry of GROUPS, so
  // both get their group by name.
  if (kind == "dec073") return 1;
  if (kind == "dec074") return 5;
  // Each group after the first holds ten numbers: 13 to 22 give 1, 23 to 32 give 2, and so on to
  // 63 to 72, which give 6. Numbers 1 to 12 all come out as 0, since integer division drops the
  // fraction.
  return std::max(0, (number(kind) - 3) / 10);
}

std::string stem(std::string_view kind) {
  return Text::format("dec%03d", number(kind));
}

std::string model_file(std::string_view kind, bool far) {
  // Folder and stem must both come from the borrowed kind. For dec073 that is crate, so the path
  // is assets/decorations/classic/dec007.glb, although dec073 itself is listed in group 1. The
  // group indexes GROUPS directly, so the kind should be one that has() accepts.
  const std::string_view shown = model_kind(kind);
  return Text::format("%s%s/%s%s.glb", PATH, GROUPS[group(shown)], stem(shown), far ? "_lod1" : "");
}

std::string card_file(std::string_view kind) {
  // This tests the kind itself, before any borrowing: crate gets its own icon, while dec073 goes
  // on to cards/dec007.png.
  if (among(ORIGINAL_MODELS, kind)) return Text::format("assets/accessories/icons/%s.png", kind);
  return Text::format("%scards/%s.png", PATH, stem(model_kind(kind)));
}

bool support(std::string_view kind) {
  constexpr std::array<std::string_view, 2> SHELVES{"dec033", "dec034"};
  constexpr std::array<std::string_view, 9> CONTAINERS{"crate",  "toolbox", "dec019", "dec021", "dec027",
                                                       "dec028", "dec037",  "dec066", "dec073"};
  // Names are compared without model_kind(), which is why dec073 is listed beside crate.
  return among(SHELVES, kind) || among(CONTAINERS, kind);
}

// The kinds come from two groups, 3 and 6, so the group cannot answer this.
bool flexible(std::string_view kind) {
  constexpr std::array<std::string_view, 6> FLEXIBLE_MOUNTS{"dec039", "dec040", "dec041",
                                                            "dec069", "dec070", "dec071"};
  return among(FLEXIBLE_MOUNTS, kind);
}

bool track_stowage(std::string_view kind) {
  return kind == "spare" || kind == "dec029";
}

}  // namespace tess::Decor
