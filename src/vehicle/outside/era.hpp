#pragma once

// Explosive reactive armour: tiles of one or several boxes (entries of `armor`
// with the key `era`), and what they do to a round and to their own backing.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/value.hpp"

namespace tess {

struct Round;
enum class RoundKind;

// A pair of boxes set like an arrowhead, described by a file in assets/reactive_armor.
// Designs name it by its id.
struct Chevron {
  std::string asset_id, title, thumbnail;
  int finish_kind = 0;           // the model whose boxes form it
  double width = 0, height = 0;  // m, of a new group
  double upper_share = 0;        // of the height
  double lower_width = 0;        // of the width

  std::array<Transform, 2> poses(const Vec3& case_size, const Vec2& span) const;  // upper wing, lower wing
};

}  // namespace tess

namespace tess::ERA {

inline constexpr std::string_view PAGE = "reactive_armor";
inline constexpr double MIN_BACKING_MM = 25;
inline constexpr Vec2 SIDE_SIZE_MIN{0.1, 0.06}, SIDE_SIZE_MAX{8.5, 3.9};  // m
enum class Layout { SINGLE, QUAD, SIDE_PANEL, SIDE_PACK, CHEVRON };
inline constexpr PerKind<Layout, std::string_view> LAYOUT_NAMES({"单块", "四联组", "板式侧挂", "书包式侧挂",
                                                                 "〈型"});

struct Reduction {  // share of the penetration budget taken
  double heat = 0, apfsds = 0, apds = 0, ap = 0, hesh = 0;
};
struct Model {
  std::string_view asset_id, name;
  Vec3 size{0.0};          // m, a box
  double mass = 0;         // kg, a box
  std::string_view model;  // file of the box, when it has one of its own
  std::string_view note;
  Reduction reduction;
  double backlash = 0;  // how hard it is on its own backing
  double casing = 0;    // mm
  int effect = 0;       // burst class 0 … 2
};
extern const std::array<Model, 7> MODELS;
std::span<const Chevron> chevrons();

Dict new_part(int model, Layout layout = Layout::SINGLE, bool square = false);
Layout layout(const Dict& part);
bool supports_layout(int model, Layout layout);
int skin(const Dict& part);
const Chevron* chevron_for(int model);  // null for most
bool chevron_known(std::string_view asset_id);
Vec2 default_footprint(int model, Layout layout, bool square = false);
std::vector<Transform> cell_poses(const Dict& part);  // cell → tile space

// The casing of a chevron's wing leans out of its box. Depths in multiples of the
// box's, measured from its back.
struct Wedge {
  double lip = 0, cap = 0;  // the lid's two rims at mid-height
  double slant = 0;         // by how much they lie lower at the top edge and higher at the bottom one
};
Wedge chevron_wedge(int model);
double mass(const Dict& part);
// A tile's PartKey as text, for who has no built vehicle; damage and displays have the PartKey.
std::string key(const Dict& part, int cell = 0);
std::string label(const Dict& part);
std::string thumbnail(int model);

RoundKind incoming_kind(const Round& round);
double reduction(int model, RoundKind kind, double budget, double facing);
double backing_risk(int model, double backing_mm);  // 0 … 1

}  // namespace tess::ERA
