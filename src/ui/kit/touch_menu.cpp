/*
 * Opens a menu as a sheet on mobile devices and leaves it to its own popup elsewhere. A press
 * there lands on an invisible cover, and the opening is put off with call_later(); the menu's
 * listeners are then told before the sheet is built from its items. Asking whether a menu is open,
 * and closing it, take both forms into account.
 */
#include "ui/kit/touch_menu.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/scene/tree.hpp"
#include "ui/kit/touch_menu_sheet.hpp"

namespace tess::UI {

namespace {

void open_touch_menu(Button& button, PopupMenu& menu) {
  // Checked when the delayed call runs, as the button may have been hidden or the menu opened
  // since the press.
  if (!button.visible_in_tree() || menu_open(menu)) return;
  const Handle<PopupMenu> kept = menu;
  if (auto* opener = dynamic_cast<MenuButton*>(&button); opener && &opener->menu() == &menu)
    opener->about_to_open.emit();
  // Looked at only after the signal, whose listeners may have filled, emptied or destroyed the
  // menu.
  if (!kept || menu.items().empty()) return;
  menu.about_to_show.emit();
  if (kept) TouchMenuSheet::open(button, menu);
}

void open_touch_menu_later(Button& button, PopupMenu& menu) {
  call_later(&button, [&button, menu = Handle<PopupMenu>(menu)] {
    if (menu) open_touch_menu(button, *menu);
  });
}

}  // namespace

void touch_menu(Button& button, PopupMenu& menu) {
  if (!RunFacts::has("mobile")) return;
  // An unseen button takes the finger, so that the small menu never opens.
  Button& cover = button.add<Button>("touch");
  cover.fill_parent();
  cover.set_opacity(0);
  cover.set_focus(Focus::NONE);
  cover.set_touch(Touch::PASS);
  button.set_touch(Touch::IGNORE);
  cover.pressed.connect(&button, [&button, menu = Handle<PopupMenu>(menu)] {
    // The cover does not share the button's disabled state, so that is asked here.
    if (!button.disabled() && menu) open_touch_menu_later(button, *menu);
  });
}

void show_standalone_menu(Button& button, PopupMenu& menu) {
  if (RunFacts::has("mobile"))
    open_touch_menu_later(button, menu);
  else
    menu.open_centered(320);
}

bool menu_open(const PopupMenu& menu) {
  return menu.is_open() || TouchMenuSheet::of(menu);
}

void close_menu(PopupMenu& menu) {
  const Handle<PopupMenu> kept = menu;
  if (auto* sheet = TouchMenuSheet::of(menu)) sheet->close();
  if (kept) menu.close();
}

bool close_sheet() {
  const std::vector<Node*> sheets = SceneTree::current()->group(TouchMenuSheet::GROUP);
  if (sheets.empty()) return false;
  static_cast<TouchMenuSheet*>(sheets.back())->close();
  return true;
}

}  // namespace tess::UI
