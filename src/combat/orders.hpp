#pragma once

// All that a driver can order by a key or from the menu "辅助", in one table: a new order
// is one row in orders.cpp.

#include <span>
#include <string>
#include <string_view>

#include "engine/scene/input.hpp"

namespace tess {

class CombatScreen;

struct Order {
  KeyCode key = KeyCode::NONE;  // by its place on the board; it does what its first row says
  std::string_view menu;        // its line in the menu; empty: it has none
  void (*act)(CombatScreen&) = nullptr;

  std::string_view hint = {};                           // after the key's name, below the instruments
  std::string (*caption)(CombatScreen&) = nullptr;      // instead of `menu`; empty: not offered now
  std::string (*fault)(const CombatScreen&) = nullptr;  // the line is grey while there is one, and tells it
  bool (*ticked)(const CombatScreen&) = nullptr;        // makes the line one with a tick
};

namespace Orders {

std::span<const Order> all();  // the menu's lines are in this order
const Order* of_key(KeyCode position);
std::string with_key(std::string_view text, KeyCode key);  // "舱门开关（Q）"; phones have no keys
std::string key_hints();                                   // "WASD 驾驶  右键拖动 瞄准 …"

}  // namespace Orders
}  // namespace tess
