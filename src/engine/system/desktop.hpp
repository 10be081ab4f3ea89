#pragma once

// What the game shares with the player's other programs.

#include <functional>
#include <string>
#include <string_view>

namespace tess::Desktop {

void copy(std::string_view text);  // to the clipboard
std::string clipboard();

bool open_link(const std::string& address);  // a web page, in the player's browser
bool show_folder(const std::string& path);   // in the file manager; an absolute path

// Tests look at the address instead of opening it; none: the system opens it.
void set_opener(std::function<bool(const std::string& address)> opener);

}  // namespace tess::Desktop
