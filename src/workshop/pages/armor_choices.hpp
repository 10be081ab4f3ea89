#pragma once

#include <functional>
#include <string_view>

#include "engine/scene/object.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {

class Label;
class Workshop;

// What pages about armour share.

void draw_armor_choices(Workshop& editor, int material, int joint,
                        std::function<void(Armor::Column column, int value)> apply);

// The switch "厚度分布" with its legend; answers the line for the scale, or null while it is off.
Label* draw_thickness_switch(Workshop& editor);
void show_thickness(Workshop& editor, Label* scale);  // on the vehicle, as the switch says

}  // namespace tess
