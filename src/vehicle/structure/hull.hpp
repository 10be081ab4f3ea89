#pragma once

// The shape of a hull or turret: bounding planes, solids and armour panels made
// from its record, and what boxes and rays find on them.
//
// Free structures and cast turrets come from Free and Cast; callers need not
// tell them apart.

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "engine/core/polygon.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Hull {

inline constexpr double EPSILON = 0.001;  // m, of every point-on-plane test here
inline constexpr double FRONT_MAX_ANGLE = 80, FRONT_UPPER_MIN = 0.01, FRONT_UPPER_MAX = 0.99;
inline constexpr int LEDGE_PANEL = 96;

// Planes 0 … 7 of a list are the zones 0 … 7; outline walls follow from 8 on.
inline constexpr auto WALL_NAMES =
    std::to_array<std::string_view>({"车顶", "车底", "左侧板", "右侧板", "首上装甲", "首下装甲", "尾上装甲",
                                     "尾下装甲", "台阶底面", "左侧板", "右侧板"});
std::string_view turret_name(int form);  // forms 1 … 8

// ---- Of a design, remembered in its context

struct Profile {
  Shared<ArmorSolid> outer, inner;  // of the whole hull, without its step
  ArmorSolids shells, cabins;       // the segments' outer solids and cabins, lower first
};
Shared<Profile> profile(const DesignContext& context);

// Any host's solids in host space: the hull's segments, or the one turret solid.
// Nothing when that turret is gone.
ArmorSolids solids(const DesignContext& context, int host, ArmorSide side = ArmorSide::OUTER);

// Its room as lists of planes, outward normals: one list, or a stepped hull's lower and upper one.
using PlaneLists = std::vector<std::vector<Plane>>;
Shared<PlaneLists> walls(const DesignContext& context, int host, ArmorSide side = ArmorSide::INNER);

// How far to either side of its host's origin a part may stand, m.
double reach(const DesignContext& context);

// Height in host space of the floor that crew and equipment stand on, in the middle.
double cabin_floor(const DesignContext& context, int host);

// ---- Of a record alone

Profile build(const Dict& hull);
std::vector<Plane> planes(const Dict& hull, ArmorSide side = ArmorSide::OUTER);
std::vector<Plane> reference_planes(const Dict& hull);  // without armour offsets
PlaneLists segment_planes(const Dict& hull, ArmorSide side = ArmorSide::OUTER);
ArmorSolids segments(const Dict& hull, ArmorSide side = ArmorSide::OUTER);
std::vector<Plane> turret_planes(const Dict& turret, ArmorSide side);
Shared<ArmorSolid> turret_solid(const Dict& turret, ArmorSide side = ArmorSide::OUTER);
Shared<ArmorSolid> make_solid(std::vector<Plane> planes);

double width_at_center(const Dict& hull, bool upper);  // m, at the roof or the floor
double front_joint(const Dict& hull);                  // the height at which the front plates meet
double front_at(std::span<const Plane> planes, double x, double y);  // z of the front there; −INF without one

// ---- Outlines seen from above, in shares of width and length

Polygon outline(const Dict& structure, bool turret = false);
Polygon chamfer(double front_x, double front_z, double rear_x, double rear_z);
Array encoded(std::span<const Vec2> points);  // as designs store outlines
Polygon decoded(const Array& points);
bool convex_outline(std::span<const Vec2> points);

// ---- Zones and panels

int face_zone(std::span<const Plane> planes, int index, bool lower = false);
int panel_id(int face, bool lower_segment);
int geometry_panel(const Dict& structure, const Plane& plane, int face, bool lower_segment = false);
Basis face_basis(const Vec3& normal);  // z along the normal, x level

ArmorPanels panel_pieces(std::span<const Shared<ArmorSolid>> solids, bool cutaway = false);
// A copy with other corners.
ArmorPanel cut_panel(const ArmorPanel& panel, std::vector<Vec3> points, bool hole);
std::vector<Vec3> ledges(std::span<const Shared<ArmorSolid>> solids);

// ---- Figures and tests

Moments moments(const ArmorSolid& solid);
Moments union_moments(std::span<const Shared<ArmorSolid>> solids);
double width(const ArmorSolid& solid);
// Whether a point in host space lies in it, at least so deep below flat walls.
bool encloses(const ArmorSolid& solid, const Vec3& point, double depth = 0);
Rect roof_rect(std::span<const Vec3> roof);  // its x and z
bool shoulders_fit(std::span<const Shared<ArmorSolid>> solids);
Polygon section(std::span<const Plane> planes, bool across);  // closed; the front to the right, up is −y
Polygon preview_section(const Dict& hull, bool across, ArmorSide side = ArmorSide::OUTER);

// The wall that a box in host space sticks out of the most. Removed plates hold
// nothing; an empty structure has them all.
struct WallTest {
  Dict structure;
  bool lower_segment = false, skip_floor = false;
};
std::optional<WallContact> outside(std::span<const Plane> planes, const Box& box, const WallTest& test = {});
std::optional<WallContact> cabin_outside(const PlaneLists& cabins, const Box& box, const Dict& hull = {});

// The nearest present wall that faces the ray. Direction of unit length.
std::optional<SkinHit> skin_hit(std::span<const Shared<ArmorSolid>> solids, const Vec3& origin,
                                const Vec3& direction, const Dict& structure = {});

}  // namespace tess::Hull
