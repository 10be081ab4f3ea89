/*
 * Fills and opens three popup menus: weapon links, roof hatches and cupolas, and smoke. An open
 * call tests whether the order makes sense now, rebuilds the items from the driven vehicle's
 * present state and shows the menu at the shared opener button. A pick comes back as an item id,
 * which the callbacks given at construction hand on to the screen as an order or a smoke rule. The
 * ids written while filling must therefore stay in step with what those callbacks expect.
 */
#include "combat/display/driver_menus.hpp"

#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/layer.hpp"
#include "ui/kit/skin.hpp"
#include "ui/kit/touch_menu.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

// add() uses the screen and the layer, so both references must be bound before the menus. Members
// are initialised in the order of the class, so keep the menus declared after them.
DriverMenus::DriverMenus(CombatScreen& screen, Layer& layer, MenuButton& opener)
    : screen_(screen),
      layer_(layer),
      opener_(opener),
      links_(add("weapon link", [this](int mode) { screen_.order("weapon_link", mode); })),
      roof_(add("roof", [this](int order) { screen_.order("roof", orders_[order].value()); })),
      smoke_(add("smoke", [this](int rule) { screen_.work.choose_smoke_rule(rule); })) {}

PopupMenu& DriverMenus::add(std::string_view name, std::function<void(int)> chosen) {
  PopupMenu& menu = layer_.add<PopupMenu>(name);
  menu.set_theme(UI::theme());
  menu.chosen.connect(std::move(chosen));
  screen_.overlays.watch(menu);
  return menu;
}

void DriverMenus::open(PopupMenu& menu) {
  screen_.reset_gestures();
  UI::show_standalone_menu(opener_, menu);
}

// ---- Weapons

void DriverMenus::open_links() {
  if (!screen_.can_start_battle_touch() || screen_.driven()->operation_locked()) return;
  fill_links();
  open(links_);
}

// Reads the driven vehicle without a test of its own, so it may run only after the checks in
// open_links().
void DriverMenus::fill_links() {
  const Vehicle& vehicle = *screen_.driven();
  const Gunnery& guns = vehicle.gunnery;
  const auto label = [&](int gun) { return WeaponLayout::label(vehicle.design(), "guns", gun); };
  const bool linkable = guns.linked.size() > 1;
  links_.clear_items();
  links_.add_separator("当前武器 · " + label(guns.active_gun));
  for (int mode = 0; mode < int(Design::WEAPON_LINK_NAMES.size()); ++mode) {
    links_.add_radio(Design::WEAPON_LINK_NAMES[Design::WeaponLink(mode)], mode, int(guns.link) == mode);
    // With fewer than two linked guns only mode 0 can be picked; the others stay visible but grey.
    links_.set_item_disabled(links_.items().size() - 1, mode > 0 && !linkable);
  }
  const bool takes_part = std::ranges::find(guns.linked, guns.active_gun) != guns.linked.end();
  links_.add_separator(!linkable    ? "请在车间选择至少两门联动武器"
                       : takes_part ? "联动武器"
                                    : "联动武器 · 当前武器未参加");
  for (const int gun : guns.linked) {
    // These rows only show which guns are linked, so they are disabled. Their ids start behind the
    // modes: with three modes, gun 2 would get id 5 and could not be taken for a mode.
    links_.add_item(label(gun), int(Design::WEAPON_LINK_NAMES.size()) + gun);
    links_.set_item_disabled(links_.items().size() - 1, true);
  }
}

// ---- Hatches and cupolas

void DriverMenus::open_roof() {
  if (!screen_.can_operate()) return;
  // Kept in a member because the callback looks the order up by its index after this function has
  // returned. The list must match the items for as long as the menu is open.
  orders_ = VehicleOrders::roof_orders(*screen_.driven());
  if (orders_.empty()) return screen_.tell("本车没有可操作的乘员舱门或旋转指挥塔。");
  roof_.clear_items();
  for (int order = 0; order < int(orders_.size()); ++order) roof_.add_item(orders_[order].text, order);
  open(roof_);
}

// ---- Smoke

void DriverMenus::open_smoke() {
  if (!screen_.driven() || screen_.driven()->model.accessories.smoke_launchers.empty()) return;
  fill_smoke(screen_, smoke_);
  open(smoke_);
}

void DriverMenus::fill_smoke(const CombatScreen& screen, PopupMenu& menu) {
  menu.clear_items();
  // The menu is cleared before this test, so without a driven vehicle it ends up empty instead of
  // showing old items.
  if (!screen.driven()) return;
  const Vehicle& vehicle = *screen.driven();
  const SmokeControl& smoke = vehicle.smoke;
  menu.add_separator("烟雾控制组（P 切换）");
  for (const int group : smoke.groups(vehicle))
    menu.add_radio(Text::format("控制组 %d", group), group, group == smoke.group);
  menu.add_separator("发射方式");
  menu.add_item("恢复蓝图设定", SmokeControl::AS_DESIGNED);
  for (int mode = 0; mode < int(Smoke::MODES.size()); ++mode)
    menu.add_radio(Smoke::MODES[Smoke::Mode(mode)], SmokeControl::MODE + mode,
                   mode == int(smoke.mode(vehicle)));
  // A side or a single launcher can be chosen only in this mode, so for the others the menu ends
  // here.
  if (smoke.mode(vehicle) != Smoke::Mode::SINGLE) return;
  menu.add_separator("指定发射组");
  const int single = smoke.single(vehicle);
  menu.add_radio("只用左侧组", SmokeControl::LEFT, single == Smoke::LEFT_ONLY);
  menu.add_radio("只用右侧组", SmokeControl::RIGHT, single == Smoke::RIGHT_ONLY);
  for (const int id : smoke.launchers(vehicle)) {
    const auto launcher = vehicle.model.accessories.smoke_launchers.find(id);
    // An id without a launcher in the model gets no item.
    if (launcher != vehicle.model.accessories.smoke_launchers.end())
      menu.add_radio(Smoke::group_name(launcher->second.part), SmokeControl::LAUNCHER + id, single == id);
  }
}

}  // namespace tess
