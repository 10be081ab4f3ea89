#include "combat/orders.hpp"

#include <algorithm>

#include "combat/combat_screen.hpp"
#include "combat/hud.hpp"

namespace tess::Orders {

namespace {

using Screen = CombatScreen;
using enum KeyCode;

// clang-format off
constexpr Order ORDERS[] = {
    {SPACE, "",                 [](Screen& s) { s.firing.fire(); }, "开火"},
    {Z,     "",                 [](Screen& s) { s.gun_sight.toggle(); }, "火炮瞄准镜"},
    {N,     "",                 [](Screen& s) { s.gun_sight.is_open() ? s.gun_sight.next_mode() : s.lookout.next_direction(); }},
    {Y,     "",                 [](Screen& s) { s.lookout.next_role(); }},
    {M,     "",                 [](Screen& s) { s.firing.fire_machine_gun(); }},
    {G,     "",                 [](Screen& s) { s.firing.fire_group(); }},
    {T,     "",                 [](Screen& s) { s.firing.next_round(); }, "弹药"},
    {TAB,   "",                 [](Screen& s) { s.firing.next_gun(); }},
    {E,     "",                 [](Screen& s) { s.driving.toggle_engine(); }},
    {F,     "",                 [](Screen& s) { s.work.toggle(BattleWork::REPAIR); }, "维修"},
    {K,     "",                 [](Screen& s) { s.work.toggle(BattleWork::EXTINGUISH); }, "灭火"},
    {P,     "",                 [](Screen& s) { s.work.next_smoke_group(); }},
    {V,     "",                 [](Screen& s) { s.driving.toggle_free_look(); }},
    {R,     "",                 [](Screen& s) { s.spawn(); }},
    {C,     "视角复位",          [](Screen& s) { s.camera().recenter(); }},
    {NONE,  "驾驶员观察",         [](Screen& s) { s.lookout.look_as(Duty::DRIVER); }},
    {NONE,  "车长观察",           [](Screen& s) { s.lookout.look_as(Duty::COMMANDER); }},
    {NONE,  "下一个观察方向",      [](Screen& s) { s.lookout.next_direction(); }},
    {H,     "操作盖板／升降",      [](Screen& s) { s.lookout.operate_device(); }},
    {NONE,  "退出观察视角",        [](Screen& s) { if (s.lookout.is_open()) s.step_back(); }},
    {O,     "",                 [](Screen& s) { s.lookout.report(); }},
    {J,     "",                 [](Screen& s) { s.inspection.toggle(); }},
    {I,     "",                 [](Screen& s) { s.inspection.toggle_cutaway(); }},
    {NONE,  "战斗按键布局",       [](Screen& s) { s.open_layout_editor(); }},
    {B,     "切换双联射击方式",    [](Screen& s) { s.firing.next_twin_mode(); }},
    {U,     "自动武器重新供弹",    [](Screen& s) { s.firing.refill(); }},
    {NONE,  "弹着提示",          [](Screen& s) { s.impacts.toggle_marker(); }, "", nullptr, nullptr,
     [](const Screen& s) { return s.impacts.show_marker; }},
    {NONE,  "单扇舱门／指挥塔旋转", [](Screen& s) { s.hud()->menus().open_roof(); }},
    {NONE,  "激光自动测距",        [](Screen& s) { s.ranging.toggle_automatic(); }, "", nullptr,
     [](const Screen& s) { return s.ranging.can_measure_by_laser(); },
     [](const Screen& s) { return s.ranging.automatic(); }},
    {NONE,  "清除测距修正",        [](Screen& s) { s.ranging.forget(); }},
    {Q,     "舱门开关",          [](Screen& s) { s.work.toggle_hatches(); }},
    {F3,    "主动测距",           [](Screen& s) { s.ranging.measure(); }, "", nullptr,
     [](const Screen& s) { return s.ranging.can_measure(); }},
    {F4,    "直射／曲射",          [](Screen& s) { s.ranging.toggle_high_arc(); }, "", nullptr,
     [](const Screen& s) { return s.ranging.has_high_arc(); }},
    {NONE,  "烟雾控制组",        [](Screen& s) { s.hud()->menus().open_smoke(); }},
    {L,     "发射烟雾",          [](Screen& s) { s.work.fire_smoke(); }},
    {F6,    "拍照模式",          [](Screen& s) { s.photo.enter(); }, "",
     [](Screen& s) { return std::string(s.competitive ? "拍照模式" : ""); }},
    {NONE,  "武器控制",          [](Screen& s) { s.hud()->menus().open_links(); }, "",
     [](Screen& s) { return s.firing.guns().size() < 2 ? "" : "武器控制 · " + s.firing.link_name(); }},
};
// clang-format on

std::string_view key_name(KeyCode key) {
  static constexpr std::string_view LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  return key == SPACE ? "空格" : LETTERS.substr(int(key) - int(A), 1);
}

}  // namespace

std::span<const Order> all() {
  return ORDERS;
}

const Order* of_key(KeyCode position) {
  const Order* found = position == NONE ? std::end(ORDERS) : std::ranges::find(ORDERS, position, &Order::key);
  return found == std::end(ORDERS) ? nullptr : found;
}

std::string key_hints() {
  std::string text = "WASD 驾驶   右键拖动 瞄准";
  for (const Order& order : ORDERS)
    if (!order.hint.empty()) text += "   " + std::string(key_name(order.key)) + " " + std::string(order.hint);
  return text;
}

}  // namespace tess::Orders
