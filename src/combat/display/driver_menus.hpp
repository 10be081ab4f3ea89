#pragma once

// Menus that an order opens in the middle of the screen: what moves and fires together,
// hatches and cupolas, how smoke is fired.

#include <functional>

#include "combat/vehicle_orders.hpp"
#include "engine/ui/controls/picker.hpp"

namespace tess {

class CombatScreen;
class Layer;

class DriverMenus {
 public:
  DriverMenus(CombatScreen& screen, Layer& layer, MenuButton& opener);

  void open_links();
  void open_roof();
  void open_smoke();
  static void fill_smoke(const CombatScreen& screen, PopupMenu& menu);

 private:
  PopupMenu& add(std::string_view name, std::function<void(int)> chosen);
  void fill_links();
  void open(PopupMenu& menu);

  CombatScreen& screen_;
  Layer& layer_;
  MenuButton& opener_;
  PopupMenu &links_, &roof_, &smoke_;
  std::vector<VehicleOrders::RoofOrder> orders_;  // as the menu shows them
};

}  // namespace tess
