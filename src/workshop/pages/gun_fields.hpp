#pragma once

#include "engine/core/value.hpp"

namespace tess {

class Workshop;

void draw_mantlet(Workshop& editor, Dict gun);            // its shield
void draw_autocannon(Workshop& editor, const Dict& gun);  // barrels, feed and belts
void draw_weapon_links(Workshop& editor, bool& open);     // which guns aim or fire together

}  // namespace tess
