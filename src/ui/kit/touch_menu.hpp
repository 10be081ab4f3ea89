#pragma once

// On phones and tablets small menus open as a sheet of large buttons.

#include "engine/ui/controls/picker.hpp"

namespace tess::UI {

// Lets the button open its menu so. Elsewhere it stays as it is.
void touch_menu(Button& button, PopupMenu& menu);

// For a menu that belongs to no button's press: opens it at once, as a sheet or in the
// middle of the screen.
void show_standalone_menu(Button& button, PopupMenu& menu);

bool menu_open(const PopupMenu& menu);
void close_menu(PopupMenu& menu);
bool close_sheet();  // the one that is open, for the back gesture; false when none is

}  // namespace tess::UI
