/*
 * Joins keys, menu lines and hints to what they do on the combat screen, through one constant
 * table. A key reaches its row through of_key(), where the first row with that key wins; later
 * rows with the same key only add menu lines. The small functions before the table name what is
 * missing, and an empty string means that nothing is. Menu rows carry them as `fault`, while
 * several actions ask them again through possible(), so that the key gives the same answer as the
 * menu. Nothing is stored here: each answer is read from the screen when asked.
 */
#include "combat/orders.hpp"

#include <algorithm>

#include "combat/combat_screen.hpp"
#include "combat/hud.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess::Orders {

namespace {

using Screen = CombatScreen;
using enum KeyCode;

// Turns a condition into the form that Order::fault expects: empty while the order can be given,
// otherwise the text to tell.
std::string unless(bool there, const char* fault) {
  return there ? "" : fault;
}

// The role is a template argument because the table holds plain function pointers, which cannot
// carry a value along. A missing vehicle counts as having no view.
template <Duty ROLE>
std::string no_view(const Screen& s) {
  return unless(s.driven() && !s.driven()->optics.views(ROLE).empty(), "没有可用观察装置");
}

std::string no_lookout(const Screen& s) {
  return unless(s.lookout.is_open(), "不在观察视角");
}

// Asks what is fitted to the vehicle, not whether anything is left to fire.
std::string no_launchers(const Screen& s) {
  return unless(s.driven() && !s.driven()->model.accessories.smoke_launchers.empty(), "未安装烟雾弹发射器");
}

std::string no_rangefinder(const Screen& s) {
  return unless(s.ranging.can_measure(), "没有可用的测距仪");
}

std::string no_howitzer(const Screen& s) {
  return unless(s.ranging.has_high_arc(), "当前武器不是榴弹炮");
}

// What the menu says beside a line, its key answers.
bool possible(Screen& s, std::string (*fault)(const Screen&) = nullptr) {
  // The vehicle's own fault comes first and hides the special one, so the player is told one
  // reason at a time. Without a vehicle only `fault` can refuse; if none is given, the answer is
  // true. It also speaks, so it belongs into an action and not into a check that runs repeatedly.
  std::string why = s.driven() ? s.driven()->operation_fault() : "";
  if (why.empty() && fault) why = fault(s);
  if (!why.empty()) s.tell(why + "。");
  return why.empty();
}

std::string no_hatches(const Screen& s) {
  return unless(s.driven() && s.driven()->hatches.summary().covers > 0, "没有可操作的舱门");
}

std::string no_feed(const Screen& s) {
  // Without a vehicle or a current weapon this is null, which gives the same fault as a weapon
  // that is not automatic.
  const WeaponState* weapon = s.driven() ? s.driven()->gunnery.current_weapon() : nullptr;
  return unless(weapon && weapon->automatic(), "当前武器不是自动武器");
}

// clang-format off
constexpr Order ORDERS[] = {
    {SPACE, "",                 [](Screen& s) { s.order("fire"); }},
    {M,     "",                 [](Screen& s) { s.order("mg"); }, "机枪"},
    {Z,     "",                 [](Screen& s) { if (possible(s)) s.gun_sight.toggle(); }, "瞄准镜"},
    {N,     "",                 [](Screen& s) { s.gun_sight.is_open() ? s.gun_sight.next_mode() : s.lookout.next_direction(); }},
    {Y,     "",                 [](Screen& s) { if (possible(s)) s.lookout.next_role(); }},
    {T,     "",                 [](Screen& s) { s.firing.next_round(); }, "弹药"},
    {TAB,   "",                 [](Screen& s) { s.firing.next_gun(); }},
    {E,     "",                 [](Screen& s) { s.order("engine"); }},
    {F,     "",                 [](Screen& s) { s.work.toggle(BattleWork::REPAIR); }, "维修"},
    {K,     "",                 [](Screen& s) { s.work.toggle(BattleWork::EXTINGUISH); }, "灭火"},
    {P,     "",                 [](Screen& s) { s.work.next_smoke_group(); }},
    {V,     "",                 [](Screen& s) { s.driving.toggle_free_look(); }},
    {R,     "",                 [](Screen& s) { s.spawn(); }},
    {O,     "",                 [](Screen& s) { s.lookout.report(); }},
    {J,     "",                 [](Screen& s) { s.inspection.toggle(); }},
    {I,     "",                 [](Screen& s) { s.inspection.toggle_cutaway(); }},
    {C,     "视角复位",          [](Screen& s) { s.camera().recenter(); }},
    {Y,     "驾驶员观察",         [](Screen& s) { s.lookout.look_as(Duty::DRIVER); }, "", nullptr, no_view<Duty::DRIVER>},
    {Y,     "车长观察",           [](Screen& s) { s.lookout.look_as(Duty::COMMANDER); }, "", nullptr, no_view<Duty::COMMANDER>},
    {N,     "下一个观察方向",      [](Screen& s) { s.lookout.next_direction(); }, "", nullptr, no_lookout},
    {H,     "操作盖板／升降",      [](Screen& s) { s.lookout.operate_device(); }, "", nullptr,
     [](const Screen& s) { return unless(s.lookout.has_looked(), "尚未使用观察装置"); }},
    {NONE,  "退出观察视角",        [](Screen& s) { if (s.lookout.is_open()) s.step_back(); }, "", nullptr, no_lookout},
    {NONE,  "战斗按键布局",       [](Screen& s) { s.open_layout_editor(); }},
    {G,     "",                 [](Screen& s) { s.order("salvo"); }, "",
     [](Screen& s) { return std::string(s.firing.has_group() ? "同组齐射" : ""); }},
    {B,     "切换双联射击方式",    [](Screen& s) { s.order("auto"); }, "", nullptr,
     [](const Screen& s) { return unless(s.firing.has_twin(), "当前武器不是双联机炮"); }},
    {U,     "自动武器重新供弹",    [](Screen& s) { s.order("reload"); }, "", nullptr, no_feed},
    {NONE,  "弹着提示",          [](Screen& s) { s.impacts.toggle_marker(); }, "", nullptr, nullptr,
     [](const Screen& s) { return s.impacts.show_marker; }},
    {NONE,  "单扇舱门／指挥塔旋转", [](Screen& s) { s.hud()->menus().open_roof(); }, "", nullptr, no_hatches},
    {NONE,  "激光自动测距",        [](Screen& s) { s.ranging.toggle_automatic(); }, "", nullptr,
     [](const Screen& s) { return unless(s.ranging.can_measure_by_laser(), "没有可用的激光测距仪"); },
     [](const Screen& s) { return s.ranging.automatic(); }},
    {NONE,  "清除测距修正",        [](Screen& s) { s.ranging.forget(); }, "", nullptr,
     [](const Screen& s) { return unless(s.ranging.sample().has_value(), "尚未测距"); }},
    {Q,     "舱门开关",          [](Screen& s) { s.order("hatch"); }, "", nullptr, no_hatches},
    {F3,    "主动测距",           [](Screen& s) { if (possible(s, no_rangefinder)) s.ranging.measure(); }, "", nullptr, no_rangefinder},
    {F4,    "直射／曲射",          [](Screen& s) { if (possible(s, no_howitzer)) s.ranging.toggle_high_arc(); }, "", nullptr, no_howitzer},
    {P,     "烟雾控制组",        [](Screen& s) { s.hud()->menus().open_smoke(); }, "", nullptr, no_launchers},
    {L,     "发射烟雾",          [](Screen& s) { if (possible(s, no_launchers)) s.work.fire_smoke(); }, "", nullptr, no_launchers},
    {F6,    "拍照模式",          [](Screen& s) { s.photo.enter(); }, "",
     [](Screen& s) { return std::string(s.competitive ? "拍照模式" : ""); }},
    {NONE,  "武器控制",          [](Screen& s) { s.hud()->menus().open_links(); }, "",
     [](Screen& s) { return s.firing.guns().size() < 2 ? "" : "武器控制 · " + s.firing.link_name(); }},
};
// clang-format on

std::string key_name(KeyCode key) {
  // Counts on A to Z and F1 to F12 lying in sequence in KeyCode: M is 12 after A, and F3 gives 2 +
  // 1 = 3. Any other key, NONE included, would index outside LETTERS, where substr() throws if the
  // start lies past the end. A new kind of key therefore needs its own line here before a row
  // shows its name.
  static constexpr std::string_view LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  if (key == SPACE) return "空格";
  if (key == TAB) return "Tab";
  if (key >= F1 && key <= F12) return "F" + std::to_string(int(key) - int(F1) + 1);
  return std::string(LETTERS.substr(int(key) - int(A), 1));
}

}  // namespace

std::string with_key(std::string_view text, KeyCode key) {
  // NONE has to be caught here, since key_name() has no name for it.
  if (key == NONE || RunFacts::has("mobile")) return std::string(text);
  return Text::format("%s（%s）", text, key_name(key));
}

// The table lives as long as the program, so the span, and the pointers that of_key() gives, stay
// valid.
std::span<const Order> all() {
  return ORDERS;
}

const Order* of_key(KeyCode position) {
  // Several rows have NONE, and a plain search would return the first of them for a key that means
  // nothing. For Y it finds the row that changes the role, not the driver's or commander's row
  // further down, so moving rows can change what a key does.
  const Order* found = position == NONE ? std::end(ORDERS) : std::ranges::find(ORDERS, position, &Order::key);
  return found == std::end(ORDERS) ? nullptr : found;
}

std::string key_hints() {
  // These keys have no hint in the table, so a change to them must be made here by hand. The rest
  // follows the order of the rows and starts with "  M 机枪".
  std::string text = "WASD 驾驶  X 制动  右键拖动 瞄准  左键／空格 开火";
  for (const Order& order : ORDERS)
    if (!order.hint.empty()) text += "  " + key_name(order.key) + " " + std::string(order.hint);
  return text;
}

}  // namespace tess::Orders
