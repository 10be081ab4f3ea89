#pragma once

// Edits of single parts that reach farther than the part: its twin on the other side
// of the vehicle, what it carries, what serves it.
//
// Twins share a positive number `pair`; parts without one are twins when they stand
// opposite each other. Every function changes the design in place, takes valid places
// in its lists and leaves undo, messages and the picture to the caller. A part with its
// twin stays in its place; what is new is appended.

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vehicle/design/shapes.hpp"

namespace tess::Edit {

// ---- Parts: `list` is one of modules, armor, accessories, hatches, turrets and guns

// Gives the part a twin, or makes the twin it has its mirror image again. `previous` is the
// record before the edit, to find the twin of a part that was moved; `frames` are those that
// the part may be mounted on, by default all of the design. False when nothing changed:
// a part on the centre line, a full list, or no surface on the other side.
// Add-on plates (`external`) are mirrored by the layout of their groups instead.
bool sync_part(Dict design, std::string_view list, int index, const Dict& previous = {},
               std::span<const MountFrame> frames = {});

// Removes it, its twin too when asked for, and what cannot be without them. What stood on a
// turret comes down on the deck below. Answers what became of all that, in lines for the player.
std::string remove_part(Dict design, std::string_view list, int index, bool mirror);

// These answer the copy's place in its list; −1 when the design has no room for it.
int duplicate_accessory(Dict design, int index, std::span<const MountFrame> frames);
int duplicate_module(Dict design, int index, int gun_id = 0);  // 0 lets an autoloader find its gun
int duplicate_station(Dict design, std::string_view list, int index, bool reflect = false);

// After a gun went to another host: what serves it goes along, who followed it there no longer does.
void follow_gun(Dict design, const Dict& gun);

// ---- The wheels of a tracked running gear; side 0 is the left one

void generate_gear(Dict design);  // whatever either side lacks to drive on
void remove_gear(Dict design, int side);
void set_gear_count(Dict design, double count);  // wheels a side, at least 2
void redistribute_wheels(Dict design, int side);
void update_gear_spread(Dict design, double spread);  // share of the hull's length

int wheel_peer(const Dict& design, int side, int index);  // place on the other side; −1 for none
void mirror_wheel(Dict design, int side, int index);
void remove_wheel(Dict design, int side, int index, bool mirror);

// "负重轮 01", "负重轮 02" … for lists of wheels.
std::vector<std::string> numbered(int count, std::string_view prefix);

}  // namespace tess::Edit
