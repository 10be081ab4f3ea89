/*
 * Holds the fixed tables of the editor's categories, pages and cards, and answers questions about
 * a page from its key. Categories list their pages in order, and cards point to a page by the same
 * key, so cards() can join the two. The predicates and collection() sort pages into groups that
 * decide, for example, whether the navigation opens the vehicle or how much of the preview it
 * renews. Unknown keys aren't an error: they give −1, false or an empty view.
 */
#include "workshop/editor/pages.hpp"

#include <algorithm>
#include <array>
#include <initializer_list>

namespace tess::Pages {

// The place in this list is the category's number, which the rail uses for its buttons and the
// catalogue for what is open. A key should stand in one category only, as the searches below stop
// at the first match. Cards appear in the order of the pages here, and the page titles also head
// the drawer.
const std::vector<Category> CATEGORIES{
    {"车体结构",
     "hull",
     {{"hull", "车体塑形"},
      {"turret", "炮塔座圈"},
      {"optics", "观察"},
      {"hatches", "舱门"},
      {"cupolas", "指挥塔"}}},
    {"动力与行走", "track", {{"running", "轮组与悬挂"}, {"power", "动力舱"}, {"electrical", "电气系统"}}},
    {"战斗系统",
     "gun",
     {{"gun", "火炮"},
      {"autocannon", "机炮"},
      {"machine_gun", "机枪"},
      {"equipment", "机构"},
      {"ammo", "弹药"},
      {"autoloaders", "自动装弹机"}}},
    {"车组成员", "crew", {{"crew", "成员岗位"}}},
    {"装甲防护",
     "armor",
     {{"base_armor", "结构装甲"},
      {"composite", "复合装甲"},
      {"add_armor", "附加装甲"},
      {"spaced_armor", "间隙装甲"},
      {"armor_schemes", "已保存方案"},
      {"skirts", "裙甲"},
      {"long_skirts", "全长式侧裙甲"},
      {"grille", "格栅"},
      {"reactive_armor", "爆炸反应装甲"}}},
    {"杂项",
     "store",
     {{"vehicle_livery", "车辆涂装"},
      {"accessories", "车辆装饰"},
      {"safety", "车辆安全"},
      {"smoke", "烟雾弹"},
      {"exhaust", "排气系统"}}},
    {"内部结构",
     "inspect",
     {{"interior_regions", "舱室规划"},
      {"interior_bulkheads", "内部隔板"},
      {"interior_liners", "防崩落衬层"},
      {"interior_view", "透视与测量"}}},
    {"火控与观瞄",
     "range",
     {{"sight_optics", "火炮瞄准镜"},
      {"sight_night", "夜视仪"},
      {"sight_thermal", "热成像"},
      {"rangefinders", "测距仪"},
      {"stabilizers", "稳定器"}}},
};

namespace {

// Page and title are the key's own where they are not named.
constexpr Card CARDS[]{
    {"hull", "hull", "车体塑形", "调整母胚和车体轮廓", "hull"},
    {"turret", "turret", "炮塔座圈", "安装炮塔和座圈", "turret"},
    {"optics", "optics", "观察", "选择乘员观察装置", "range"},
    {"hatches", "hatches", "舱门", "布置乘员出入口", "inspect", "assets/roof_fittings/hatch_round.png"},
    {"cupolas", "cupolas", "指挥塔", "安装指挥塔", "turret", "assets/roof_fittings/cupola_soviet.png"},
    {"running", "running", "轮组与悬挂", "生成履带或调整轮组", "track"},
    {"power", "power", "动力舱", "发动机、油箱、变速箱和散热器", "engine",
     "assets/powertrain/cards/v_diesel.png"},
    {"electrical", "electrical", "电气系统", "安装备用供电模块", "power"},
    {"gun", "gun", "火炮", "安装主炮和活动炮架", "gun"},
    {"autocannon", "autocannon", "机炮", "安装连发机炮", "gun"},
    {"machine_gun", "machine_gun", "机枪", "安装独立或联动机枪", "gun"},
    {"traverse_unit", "equipment", "方向机", "炮塔水平旋转", "settings",
     "assets/workshop_catalog/equipment.png", "traverse_unit"},
    {"elevation_unit", "equipment", "高低机", "火炮俯仰调整", "settings",
     "assets/workshop_catalog/elevation.png", "elevation_unit"},
    {"ammo", "ammo", "弹药", "布置弹架或散装炮弹", "ammo"},
    {"autoloaders", "autoloaders", "自动装弹机", "为兼容火炮安装装弹机", "loader"},
    {"crew", "crew", "成员岗位", "布置乘员岗位", "crew"},
    {"base_armor", "base_armor", "结构装甲", "选择结构面和厚度", "armor"},
    {"composite", "composite", "复合装甲", "编辑复合装甲和材料层", "armor"},
    {"add_armor", "add_armor", "附加装甲", "增加车体和炮塔防护", "armor"},
    {"spaced_armor", "spaced_armor", "间隙装甲", "编辑带空隙的多层防护", "armor"},
    {"armor_schemes", "armor_schemes", "已保存方案", "读取已保存的防护方案", "store"},
    {"skirts", "skirts", "裙甲", "为侧面加装防护", "armor", "assets/external_armor/cards/schurzen.png"},
    {"long_skirts", "long_skirts", "全长式侧裙甲", "沿车身布置整段裙甲", "armor",
     "assets/external_armor/cards/continuous.png"},
    {"grille", "grille", "格栅", "为外侧加装格栅", "armor", "assets/external_armor/cards/slat.png"},
    {"reactive_armor", "reactive_armor", "爆炸反应装甲", "布置爆炸反应装甲", "armor",
     "assets/reactive_armor/ERA_K1.png"},
    {"vehicle_livery", "vehicle_livery", "车辆涂装", "历史涂装与服役痕迹", "hull",
     "assets/vehicles/camouflage/thumbnails/CAM_B_004.png"},
    {"accessories", "accessories", "车辆装饰", "储物篮、随车物资和伪装", "store",
     "assets/decorations/cards/dec035.png"},
    {"safety", "safety", "车辆安全", "安装单次使用的灭火器", "extinguish"},
    {"smoke", "smoke", "烟雾弹", "布置烟雾发射器", "smoke"},
    {"exhaust", "exhaust", "排气系统", "选装排气设备", "engine", "assets/exhaust/cards/exhaust_box.png"},
    {"interior_regions", "interior_regions", "舱室规划", "划分并标注车内空间", "hull"},
    {"interior_bulkheads", "interior_bulkheads", "内部隔板", "选择隔板、手动布置或预览适配", "armor",
     "assets/interior_structure/cards/bh06.png"},
    {"interior_liners", "interior_liners", "防崩落衬层", "单面及批量铺设", "armor",
     "assets/interior_structure/cards/sl03.png"},
    {"interior_view", "interior_view", "透视与测量", "部件透视、结构剖面和空间测量", "inspect"},
    {"sight_optics", "sight_optics", "火炮瞄准镜", "六种光学与数字瞄准镜", "battle",
     "assets/sight_devices/opt05.png"},
    {"sight_night", "sight_night", "夜视仪", "增强低光场景，需供电", "battle",
     "assets/sight_devices/nv01.png"},
    {"sight_thermal", "sight_thermal", "热成像", "观察车辆热源，需供电", "battle",
     "assets/sight_devices/th01.png"},
    {"rangefinders", "rangefinders", "测距仪", "为瞄准装置提供测距", "range"},
    {"stabilizers", "stabilizers", "稳定器", "补偿行驶造成的瞄准偏移", "range"},
};

bool among(std::string_view page, std::initializer_list<std::string_view> pages) {
  return std::ranges::find(pages, page) != pages.end();
}

}  // namespace

// −1 for a key in no category. The rail compares this number with its buttons, so none of them
// lights up then.
int category_of(std::string_view page) {
  for (std::size_t i = 0; i < CATEGORIES.size(); ++i) {
    for (const Page& known : CATEGORIES[i].pages)
      if (known.key == page) return int(i);
  }
  return -1;
}

// The title comes from the categories, not from the cards: "equipment" has one title as a page,
// though its two cards have their own.
std::string_view title(std::string_view page) {
  for (const Category& category : CATEGORIES) {
    for (const Page& known : category.pages)
      if (known.key == page) return known.title;
  }
  return {};
}

// Ordered by the category's pages first and by the card table second. A page may bring several
// cards: the six pages of the combat category give seven, as "equipment" has both "traverse_unit"
// and "elevation_unit". The pointers lead into the constant table, so they stay valid and can be
// kept by buttons.
std::vector<const Card*> cards(const Category& category) {
  std::vector<const Card*> found;
  for (const Page& page : category.pages) {
    for (const Card& card : CARDS)
      if (card.page == page.key) found.push_back(&card);
  }
  return found;
}

// Goes by the prefix, so a new page whose key begins this way counts at once. The navigation then
// leaves the model as it is when turning between such pages, which has to suit the new page too.
bool is_interior(std::string_view page) {
  return page.starts_with("interior_");
}
// Narrower than the "armor" collection: "reactive_armor" and the composite pages belong there, but
// not here.
bool is_protection(std::string_view page) {
  return among(page, {"skirts", "long_skirts", "grille"});
}
// "armor_schemes" is in this group although collection() has nothing for it, so a page that passes
// here may still have an empty collection.
bool is_composite(std::string_view page) {
  return among(page, {"composite", "add_armor", "spaced_armor", "armor_schemes"});
}
// Also by prefix. "rangefinders" and "stabilizers" share the category of the sights but aren't
// among them.
bool is_sight(std::string_view page) {
  return page.starts_with("sight_");
}
// Follows collection(), so a page added to "modules" there also opens the vehicle when it is
// selected.
bool is_module(std::string_view page) {
  return collection(page) == "modules";
}

// Wider than it looks, since whole collections count: the sights, "smoke", "exhaust" and
// "rangefinders" come in through "accessories", and "cupolas" through "hatches". Guns and turrets
// don't count, nor does "composite".
bool is_outside(std::string_view page) {
  return is_protection(page) || page == "vehicle_livery" ||
         among(collection(page), {"accessories", "optics", "hatches"});
}

// Several pages can share one collection: "gun", "autocannon" and "machine_gun" all give "guns".
// No page is matched by two of the tests, so their order doesn't matter. is_module() and
// is_outside() compare the names returned here, so a renamed collection must be renamed there as
// well.
std::string_view collection(std::string_view page) {
  if (page == "add_armor" || page == "composite" || page == "spaced_armor" || page == "reactive_armor" ||
      is_protection(page))
    return "armor";
  if (among(page, {"gun", "autocannon", "machine_gun"})) return "guns";
  if (page == "turret") return "turrets";
  if (page == "running") return "wheels";
  if (among(page,
            {"power", "electrical", "equipment", "crew", "ammo", "autoloaders", "safety", "stabilizers"}))
    return "modules";
  if (is_sight(page) || among(page, {"accessories", "exhaust", "smoke", "rangefinders"}))
    return "accessories";
  if (page == "optics") return "optics";
  if (page == "hatches" || page == "cupolas") return "hatches";
  // Pages such as "hull", "base_armor", "vehicle_livery" and the interior ones end here, without a
  // collection.
  return {};
}

}  // namespace tess::Pages
