#pragma once

// Where the controls of the battle display stand, and how large they are: places on
// a reference screen that are scaled to the real one, and what the player changed.

#include <string>

#include "engine/core/geometry.hpp"
#include "engine/core/value.hpp"

namespace tess::CombatLayout {

inline constexpr Vec2 REFERENCE{1260, 700};  // layout units
inline constexpr double MIN_SCALE = 0.75, MAX_SCALE = 1.5;

struct Geometry {
  Vec2 size;   // layout units
  Vec2 inset;  // of the centre, from the control's side and from the bottom
  bool right;  // its side
};

struct Control {
  const char* id;
  const char* label;
  Geometry geometry;
  Geometry original;  // for entries that are older than the present geometry
};
inline constexpr int CONTROL_COUNT = 17;
extern const Control CONTROLS[CONTROL_COUNT];  // in the order of the editor's list and of drawing
const Control* find(std::string_view id);      // null when there is none

// A layout is a record of the controls that the player changed: id → {`center`: shares
// of the area's width and height, `scale`, `current_geometry`}.

Vec2 nominal(const Dict& layout, std::string_view id);  // size in layout units
double scale(const Dict& layout, std::string_view id);
Rect bounds(const Dict& layout, std::string_view id, const Vec2& area, double ui_scale = 1);
void set_center(Dict& layout, std::string_view id, const Vec2& center);
void set_scale(Dict& layout, std::string_view id, double value);

Dict read(const Value& stored);  // a clean layout from whatever a file held

}  // namespace tess::CombatLayout
