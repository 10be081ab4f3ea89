/*
 * Keeps the way to close each kind of overlay; a slot without one counts as closed, so open()
 * needs a `close`. Popup menus are asked directly whether they are open. The order of Kind decides
 * which one closes first and which one gets the input.
 */
#include "combat/overlays.hpp"

#include "ui/kit/touch_menu.hpp"

namespace tess {

void Overlays::open(Kind kind, Open how) {
  open_[kind] = std::move(how);
}

void Overlays::closed(Kind kind) {
  open_[kind] = {};
}

void Overlays::watch(PopupMenu& menu) {
  menus_.push_back(&menu);
}

PopupMenu* Overlays::open_menu() const {
  for (const Handle<PopupMenu>& menu : menus_)
    if (menu && UI::menu_open(*menu)) return menu.get();
  return nullptr;
}

bool Overlays::is_open(Kind kind) const {
  return open_[kind].close || (kind == MENU && open_menu());
}

bool Overlays::any() const {
  for (int kind = 0; kind < KINDS; ++kind)
    if (is_open(Kind(kind))) return true;
  return false;
}

bool Overlays::close_top() {
  for (int kind = 0; kind < KINDS; ++kind) {
    if (PopupMenu* menu = kind == MENU ? open_menu() : nullptr) {
      UI::close_menu(*menu);
      return true;
    }
    if (!open_[kind].close) continue;
    const auto close = open_[kind].close;  // it forgets itself meanwhile
    close();
    return true;
  }
  return false;
}

bool Overlays::take(InputEvent& event) const {
  // Stops before INSPECTION, which leaves the driver his keys. An open overlay without `input`
  // still uses up the event.
  for (int kind = 0; kind < INSPECTION; ++kind) {
    if (!is_open(Kind(kind))) continue;
    if (const std::function<void(InputEvent&)> input = open_[kind].input) input(event);
    return true;
  }
  return false;
}

}  // namespace tess
