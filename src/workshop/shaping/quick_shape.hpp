#pragma once

// Quick building of free structures, which have no parameters of their own. The rows say what
// is wanted; nothing changes before their button, which proposes it.

#include <string_view>

#include "engine/core/value.hpp"

namespace tess {

class Workshop;

std::string_view free_structure_name(const Dict& structure);
void draw_overall_size(Workshop& editor, int host);
void draw_hull_end(Workshop& editor, bool front);
void draw_turret_remake(Workshop& editor, const Dict& turret);  // as one with parameters

}  // namespace tess
