#pragma once

// The shapes that every room of the vehicle shares: the solids of a hull or
// turret, their armour panels, the frames that parts are mounted on, and what
// rays and boxes find there.
//
// Spaces. Vehicle space is hull space: metres, origin at the middle of the hull
// box, x right, y up, the front at −z. Host space is vehicle space for the hull
// (host 0) and the turret's own space for a turret (host = its id): origin on
// the turret floor at the ring's centre. WeaponLayout::host_pose carries host
// space into vehicle space. The gun frame (WeaponLayout::gun_mount) lies in host
// space: −z along the barrel, +z to the breech.
//
// Winding. Polygons and triangle lists run counter-clockwise seen from outside,
// always. Only what builds a mesh for drawing turns them, with reversed_winding().

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/box_tree.hpp"
#include "engine/core/geometry.hpp"
#include "engine/core/value.hpp"

namespace tess::Kernels {
class ClosedSolid;
}

namespace tess {

// Built once, read by many, changed by nobody.
template <class T>
using Shared = std::shared_ptr<const T>;

// Cuts a convex polygon into triangles, all from its first corner.
inline void add_fan(std::vector<Vec3>& triangles, std::span<const Vec3> polygon) {
  for (std::size_t i = 2; i < polygon.size(); ++i)
    triangles.insert(triangles.end(), {polygon[0], polygon[i - 1], polygon[i]});
}

// The two surfaces of structural armour: its outer one, and the cabin's walls.
enum class ArmorSide { OUTER, INNER };

// A mass in space as Kernels::mass_report takes it: x, y, z, kg. Corrections may be negative.
using MassSample = Vec4;

// One face's steel.
struct Steel {
  double mm = 0;
  int material = 0;  // 0 rolled, 1 cast
  int joint = 0;     // 0 welded, 1 riveted, 2 bolted

  bool operator==(const Steel&) const = default;
};

// One armour panel: a wall of a solid, or a piece of it once openings are cut.
struct ArmorPanel {
  int face = 0;         // its armour zone, Armor::ROOF and the others
  int panel = 0;        // the removable plate it belongs to
  int profile = 0;      // which plane list it came from: its length, 700 cast, 1001 free
  int plane_index = 0;  // in that list
  int segment = 0;      // 0 a single body, 1 the lower and 2 the upper part of a stepped hull
  int group = -1;       // facets of a cast surface that belong together

  std::vector<Vec3> points;      // host space; one polygon, or with `triangles` three points each
  Vec3 normal{0.0};              // outward; turned round in cutaway lists
  bool triangles = false;        // only the underside of a stepped hull's shoulder
  bool port = false;             // an opening: carries no armour
  bool structural_open = false;  // free: because the plate is taken out, not for a fitting
  bool cast = false;
  bool free = false;           // of a free structure
  bool inner = false;          // on the cabin side
  int hatch_id = 0;            // the hatch whose opening this port is
  std::vector<Vec3> back;      // cast and free: the plate's other surface, point by point
  std::vector<Vec3> smooth;    // cast walls: a normal for every point
  std::optional<Steel> steel;  // free: the plate's own armour, which wins over the zone's

  // Cast pieces that were cut keep the facet they were cut from.
  bool clipped = false;
  std::vector<Vec3> source_points, source_back, source_normals;

  // Free structures: how a mounted part finds its plate again after edits.
  std::vector<int> lineage;  // ids of the faces it descends from
  int legacy = -1;           // the panel of the parametric structure it replaced
};
using ArmorPanels = std::vector<ArmorPanel>;

// One wall of a convex solid or cast shell.
struct ArmorFace {
  int index = 0;  // of its plane
  std::vector<Vec3> points;
  // Cast shells only:
  std::vector<Vec3> back;    // the matching points of the other skin
  std::vector<Vec3> smooth;  // a normal per point; none on roof and floor
  int zone = 0, group = -1;
};

// The body of a hull segment or turret, in host space: a convex region, a cast
// shell or a free structure.
struct ArmorSolid {
  enum class Kind { CONVEX, CAST, FREE };

  Kind kind = Kind::CONVEX;
  std::vector<Vec3> points;      // every corner
  std::vector<Plane> planes;     // free: the eight planes of its box
  std::vector<ArmorFace> faces;  // by ascending index; none on a free structure

  // Cast shells: rings from the bottom up, facets by region for quick rays, and
  // the bounding planes that stand in for the shell where planes are asked for.
  struct RayCell {
    std::vector<int> faces;  // places in `faces`
    Box bounds;
  };
  std::vector<std::vector<Vec3>> rings;
  std::vector<RayCell> ray_cells;
  std::vector<Plane> supports;

  // Free structures: all walls as panels, and the closed outer skin.
  ArmorPanels pieces;
  BoxTree<int> places;  // of the pieces, for rays
  std::vector<Vec3> triangles;
  Shared<Kernels::ClosedSolid> space;  // what that skin encloses
  Box bounds;
  Moments moments;

  const ArmorFace* face(int index) const {  // null when that plane has no wall
    for (const ArmorFace& wall : faces)
      if (wall.index >= index) return wall.index == index ? &wall : nullptr;
    return nullptr;
  }
};
// Of one host: a stepped hull's lower part, then its upper.
using ArmorSolids = std::vector<Shared<ArmorSolid>>;

// Where a ray meets a skin.
struct SkinHit {
  Vec3 point{0.0}, normal{0.0};
  int panel = 0, zone = 0;
  std::optional<Vec3> smooth;  // cast surfaces: the normal blended over the facet

  Vec3 facing() const { return smooth ? *smooth : normal; }
};

// How a box or a body leaves the room that should hold it.
struct WallContact {
  std::string place;  // names the wall; empty when `wall` and `segment` do
  Vec3 point{0.0};
  double depth = 0;  // m beyond the wall
  int wall = -1;
  int segment = -1;  // of a stepped hull: 0 lower, 1 upper
};

// One flat face of the hull, a turret or an add-on part, as a polygon in its own
// plane: what surface-mounted parts are bound to. Frame coordinates of a
// vehicle-space point q are transpose(basis) · q.
struct MountFrame {
  int host = 0;
  int face = 0;
  int patch = 0;                                  // counts the frames of one face and host
  int profile = 0, plane_index = 0, segment = 0;  // as in ArmorPanel
  int panel = 0;
  bool present = true;        // neither removed nor an opening
  Basis basis{1.0};           // vehicle space; its z axis is the outward normal, its x axis level
  Vec3 rotation{0.0};         // tilt, yaw, roll of the basis in radians, as mounts store it
  Vec3 local_normal{0.0};     // the normal in host space
  std::vector<Vec2> polygon;  // frame coordinates
  Rect rect;                  // around the polygon
  double plane_z = 0;         // of the face, in frame coordinates
  Transform host_pose;
  double armor_mm = 0;

  // Free structures.
  int panel_id = -1;
  std::vector<int> lineage;
  int legacy = -1;

  // Frames on composite modules and add-on plates, for reactive tiles.
  int support_id = 0;          // the carrying part's id
  std::string carrier_key;     // its damage key
  bool shell_backing = false;  // the armour behind the tile is the structure's

  // Of a part that stands on the face: y outward, x as the frame's.
  Basis standing() const { return {basis[0], basis[2], -basis[1]}; }
  Vec3 to_vehicle(const Vec2& at) const { return basis * Vec3(at.x, at.y, plane_z); }
};
using MountFrames = std::vector<MountFrame>;

// A place on a mount frame. The frame belongs to the list that was searched.
struct MountSpot {
  const MountFrame* frame = nullptr;
  Vec3 point{0.0};      // vehicle space
  double distance = 0;  // from the point or ray origin asked about
};

}  // namespace tess
