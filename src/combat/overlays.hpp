#pragma once

// What lies over the battle and takes its keys: menus, the fleet panel, photo mode. While
// any of them is open nobody drives.

#include <array>
#include <functional>
#include <vector>

#include "engine/scene/input.hpp"
#include "engine/ui/controls/popup_menu.hpp"

namespace tess {

class Overlays {
 public:
  enum Kind { PHOTO, LAYOUT, MENU, FLEET, LAB, INSPECTION };  // the topmost first
  static constexpr int KINDS = INSPECTION + 1;

  struct Open {
    std::function<void()> close;               // for the back key
    std::function<void(InputEvent&)> input{};  // what it does with keys and pointer; none: nothing
  };
  void open(Kind kind, Open how);
  void closed(Kind kind);
  void watch(PopupMenu& menu);  // counts as MENU whenever it is open

  bool is_open(Kind kind) const;
  bool any() const;
  bool close_top();  // false when nothing was open

  // Gives it to whoever has the keys now. False: they are the driver's; he also has them
  // while he inspects a hit.
  bool take(InputEvent& event) const;

 private:
  PopupMenu* open_menu() const;

  std::array<Open, KINDS> open_;  // those with a way to close them
  std::vector<Handle<PopupMenu>> menus_;
};

}  // namespace tess
