#pragma once

// Turrets and guns with all that belongs to them: copied, moved to another host, given a drive.
// Each says what it did, or why not.

#include <string_view>

#include "vehicle/design/module_kind.hpp"

namespace tess {

class Workshop;

int next_host(const Workshop& editor, int chosen);           // the newest turret, until the player chooses
void copy_station(Workshop& editor, std::string_view list);  // the selected one of "turrets" or "guns"
void move_gun_to(Workshop& editor, const Dict& gun, int host);
void install_drive(Workshop& editor, ModuleKind kind, int station);     // a turret's or a gun's id
void tell_seated(Workshop& editor, int module, std::string_view said);  // or what is in the way
void open_drive(Workshop& editor, int module);

// The buttons for a station's drive: opens the one it has, or installs one of two kinds.
void draw_drive(Workshop& editor, ModuleKind hand, ModuleKind electric, int station,
                std::string_view install_hand, std::string_view install_electric);

}  // namespace tess
