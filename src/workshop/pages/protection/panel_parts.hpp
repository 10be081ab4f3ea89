#pragma once

// What the pages of skirts and grilles have in common.

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

class Node;

std::vector<int> panel_kinds(std::string_view page);
std::vector<std::string> kind_names(const std::vector<int>& kinds);
std::string panel_title(const Dict& panel);  // with its place in its group
bool is_old_panel(const Dict& panel);        // of the rows that long skirts once were

void draw_kind_card(Node& parent, int kind);
void draw_switch(Node& parent, std::string_view title, bool on, std::function<void(bool on)> action);
void draw_steel(Node& parent, int material, std::function<void(int material)> action);

}  // namespace tess
