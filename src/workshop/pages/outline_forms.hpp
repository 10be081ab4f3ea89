#pragma once

// The outline of a hull or turret seen from above, and the sections of cast turrets.

#include "engine/core/value.hpp"

namespace tess {

class Workshop;

void draw_outline(Workshop& editor, Dict structure, bool turret);
void draw_cast_outline(Workshop& editor, const Dict& turret, int& section);  // 0 … 3, from the bottom up
void finish_shape_drag(Workshop& editor);

}  // namespace tess
