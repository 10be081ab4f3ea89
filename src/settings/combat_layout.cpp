/*
 * Works out where each battle control stands and how large it is, from a table of defaults and a
 * record of the player's changes. Defaults are in units of the reference screen, while a moved
 * control keeps its centre as shares of the area. bounds() joins the two into a rectangle inside
 * the area. read() rebuilds a stored layout through the same setters that editing uses, so their
 * limits hold for loaded data too.
 */
#include "settings/combat_layout.hpp"

#include <algorithm>

namespace tess::CombatLayout {

namespace {

constexpr bool LEFT_SIDE = false, RIGHT_SIDE = true;

// An entry without the `current_geometry` mark was made for the older places and keeps them, so a
// saved scale still applies to the size it was chosen for. A control without an entry uses the
// present geometry. An unknown id gets an all-zero one, static so that the reference stays valid.
const Geometry& geometry(const Dict& layout, std::string_view id) {
  static constexpr Geometry NOTHING{};
  const Control* control = find(id);
  if (!control) return NOTHING;
  const bool older = layout.has(id) && !layout.dict(id).flag("current_geometry");
  return older ? control->original : control->geometry;
}

// The setters write through the returned Dict, which relies on it sharing its contents with the
// layout. Only a new entry gets the mark; an older one stays as it was.
Dict entry(Dict& layout, std::string_view id) {
  if (!layout.has(id)) layout.set(id, Dict{{"current_geometry", true}});
  return layout.dict(id);
}

}  // namespace

// The present geometry comes first, the older one second; a control may change sides between them,
// as "brake" does. Keep CONTROL_COUNT equal to the rows: a missing row would leave a null id for
// find() to compare.
const Control CONTROLS[CONTROL_COUNT] = {
    {"move", "行驶摇杆", {{176, 176}, {101, 105}, LEFT_SIDE}, {{196, 196}, {108, 115}, LEFT_SIDE}},
    {"fire", "开火", {{116, 102}, {72, 64}, RIGHT_SIDE}, {{154, 132}, {77, 66}, RIGHT_SIDE}},
    {"scope", "火炮瞄准镜", {{112, 51}, {72, 151}, RIGHT_SIDE}, {{140, 58}, {77, 168}, RIGHT_SIDE}},
    {"free_view", "自由视角", {{112, 47}, {72, 207}, RIGHT_SIDE}, {{140, 49}, {77, 228}, RIGHT_SIDE}},
    {"brake", "制动", {{100, 45}, {254, 42}, LEFT_SIDE}, {{132, 48}, {227, 78}, RIGHT_SIDE}},
    {"engine", "发动机", {{120, 46}, {258, 95}, LEFT_SIDE}, {{132, 48}, {227, 24}, RIGHT_SIDE}},
    {"ammo", "弹药", {{120, 48}, {200, 106}, RIGHT_SIDE}, {{132, 48}, {227, 132}, RIGHT_SIDE}},
    {"gun", "切换火炮", {{120, 48}, {200, 161}, RIGHT_SIDE}, {{132, 48}, {227, 186}, RIGHT_SIDE}},
    {"salvo", "齐射", {{120, 48}, {200, 216}, RIGHT_SIDE}, {{132, 48}, {227, 240}, RIGHT_SIDE}},
    {"bow", "机枪", {{120, 47}, {200, 52}, RIGHT_SIDE}, {{132, 48}, {227, 294}, RIGHT_SIDE}},
    {"repair", "战斗维修", {{107, 47}, {72, 228}, LEFT_SIDE}, {{116, 49}, {70, 266}, LEFT_SIDE}},
    {"extinguish", "灭火", {{107, 47}, {190, 228}, LEFT_SIDE}, {{116, 49}, {192, 266}, LEFT_SIDE}},
    {"hatch", "舱门开关", {{112, 46}, {254, 148}, LEFT_SIDE}, {{116, 49}, {314, 266}, LEFT_SIDE}},
    {"smoke", "烟雾弹", {{107, 47}, {72, 281}, LEFT_SIDE}, {{116, 49}, {70, 324}, LEFT_SIDE}},
    {"smoke_group", "烟雾控制组", {{126, 47}, {199, 281}, LEFT_SIDE}, {{147, 49}, {209, 324}, LEFT_SIDE}},
    {"measure", "主动测距", {{112, 47}, {72, 261}, RIGHT_SIDE}, {{116, 49}, {314, 324}, LEFT_SIDE}},
    {"arc", "直射／曲射", {{120, 48}, {200, 270}, RIGHT_SIDE}, {{116, 49}, {436, 324}, LEFT_SIDE}},
};

const Control* find(std::string_view id) {
  const Control* found =
      std::ranges::find_if(CONTROLS, [&](const Control& control) { return control.id == id; });
  return found == std::end(CONTROLS) ? nullptr : found;
}

Vec2 nominal(const Dict& layout, std::string_view id) {
  return geometry(layout, id).size;
}

double scale(const Dict& layout, std::string_view id) {
  return layout.dict(id).real("scale", 1);
}

Rect bounds(const Dict& layout, std::string_view id, const Vec2& area, double ui_scale) {
  const Geometry& place = geometry(layout, id);
  // The tighter direction decides, so the defaults keep their proportions. On 2520 × 1400 the unit
  // is 2: "fire" becomes 232 × 204 with its centre at (2376, 1272), and its corner at (2260,
  // 1170).
  const double unit = std::min(area.x / REFERENCE.x, area.y / REFERENCE.y) * ui_scale;
  // The player's scale affects the size but not the inset, so a control grows around its centre.
  const Vec2 size = place.size * (unit * scale(layout, id)), inset = place.inset * unit;
  Vec2 center{place.right ? area.x - inset.x : inset.x, area.y - inset.y};
  if (const Dict changed = layout.dict(id); changed.has("center")) center = changed.vec2("center") * area;
  // The inner max keeps the upper limit from going below zero: a control larger than the area
  // starts at 0.
  return Rect::at(glm::clamp(center - size * 0.5, Vec2{0.0}, glm::max(area - size, Vec2{0.0})), size);
}

void set_center(Dict& layout, std::string_view id, const Vec2& center) {
  entry(layout, id).set("center", glm::clamp(center, Vec2{0.0}, Vec2{1.0}));
}

void set_scale(Dict& layout, std::string_view id, double value) {
  entry(layout, id).set("scale", clamp(value, MIN_SCALE, MAX_SCALE));
}

Dict read(const Value& stored) {
  const Dict from = stored.dict();
  Dict layout;
  for (const Control& control : CONTROLS) {
    if (!from[control.id].is_dict()) continue;
    const Dict old = from.dict(control.id);
    // Not-a-number as the default lets one check reject both a missing centre and a broken one.
    const Vec2 center = old.vec2("center", Vec2{NOT_A_NUMBER});
    if (finite(center)) set_center(layout, control.id, center);
    if (old["scale"].is_number()) set_scale(layout, control.id, old.real("scale"));
    // The setters have just marked the entry as current. Taking the mark off again keeps an older
    // entry on its older geometry; an entry with neither a valid centre nor a scale was never
    // created.
    if (layout.has(control.id) && !old.has("current_geometry"))
      layout.dict(control.id).remove("current_geometry");
  }
  return layout;
}

}  // namespace tess::CombatLayout
