#pragma once

// Structural armour: the thickness, material and joint of every face of a hull
// or turret, the plates taken out of it, and its weight.
//
// A structure is the `hull` record or a turret record; its `plating` has a row
// [mm, outward mm, material, joint] for each of the eleven zones.

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/color.hpp"
#include "engine/core/row_table.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Armor {

// The zones. The first eight planes of a parametric structure lie in this order too.
inline constexpr int COUNT = 11;
inline constexpr int ROOF = 0, FLOOR = 1, LEFT_SIDE = 2, RIGHT_SIDE = 3;
inline constexpr int FRONT = 4, LOWER_FRONT = 5, REAR = 6, LOWER_REAR = 7;
inline constexpr int STEP_UNDERSIDE = 8, LOWER_LEFT_SIDE = 9, LOWER_RIGHT_SIDE = 10;
inline constexpr int BELOW_STEP = LOWER_LEFT_SIDE - LEFT_SIDE;  // from a side to its part below the step

int opposite(int zone);  // on the other side of the vehicle; most are their own
inline constexpr bool is_side(int zone) {
  return zone == LEFT_SIDE || zone == RIGHT_SIDE;
}

inline constexpr double MIN_MM = 8, MAX_MM = 300;
inline constexpr double MAX_OUTWARD = 300;  // mm that a skin stands off its nominal plane, either way

inline constexpr auto MATERIALS = std::to_array<std::string_view>({"均质轧制钢", "铸造钢"});
inline constexpr PerRow<MATERIALS, double> DENSITY({7850, 7700});    // kg/m³
inline constexpr PerRow<MATERIALS, double> PROTECTION({1.0, 0.91});  // of a millimetre, against rolled steel
inline constexpr auto JOINTS = std::to_array<std::string_view>({"焊接", "铆接", "螺栓固定"});
inline constexpr PerRow<JOINTS, double> JOINT_EDGE({0.95, 0.72, 0.81});  // protection left at a seam
inline constexpr auto DIRECTIONS = std::to_array<std::string_view>({"双向增加", "仅向外", "仅向内"});

enum Column { THICKNESS, OUTWARD, MATERIAL, JOINT, COLUMNS };  // of a plating row
Array initial(double mm);                                      // eleven rows of plain rolled steel

double thickness(const Dict& structure, int face);  // mm
int material_at(const Dict& structure, int face);
int joint_at(const Dict& structure, int face);
void set_property(Dict structure, int face, Column column, int value);
void set_plate(Dict structure, int face, double mm);
void set_uniform(Dict structure, double mm);

// How far a face's skin lies outside its nominal plane, in metres.
double offset(const Dict& structure, int face, ArmorSide side);

// A panel's own steel, else its zone's.
double piece_mm(const Dict& structure, const ArmorPanel& panel);
int piece_material(const Dict& structure, const ArmorPanel& panel);
int piece_joint(const Dict& structure, const ArmorPanel& panel);

// Plates taken out (`open_panels`).
bool present(const Dict& structure, int panel);
class OpenPanels {  // for asking about many
 public:
  explicit OpenPanels(const Dict& structure);
  bool contains(int panel) const { return std::ranges::binary_search(panels_, panel); }

 private:
  std::vector<int> panels_;
};
void set_present(Dict structure, int panel, bool enabled);
bool has_openings(const Dict& structure);
ArmorPanels retained(const Dict& structure, std::span<const ArmorPanel> panels);  // neither removed nor ports

struct AreaCenter {
  Vec3 moment{0.0};  // centre × area
  double area = 0;   // m²
  Vec3 center() const { return area == 0 ? Vec3{0.0} : moment / area; }
};
AreaCenter area_center(std::span<const Vec3> points, bool triangles);

// The shell's mass in host space; `shell` holds the outer solid's moments less the inner one's.
std::vector<MassSample> source_moments(const Dict& structure, std::span<const ArmorPanel> panels,
                                       const Moments& shell);

Color zone_color(double mm, const Vec2& limits);  // green thin, red thick
std::string_view names(bool turret, int face, bool coplanar = false);

struct Pick {
  int panel = 0;  // place in the list searched
  Vec3 point{0.0};
  double distance_squared = 0;
};
std::optional<Pick> pick(std::span<const ArmorPanel> panels, const Vec3& origin, const Vec3& direction,
                         bool two_sided = false);

}  // namespace tess::Armor
