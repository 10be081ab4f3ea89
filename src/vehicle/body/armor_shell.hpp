#pragma once

// Every face of a vehicle that a round can meet, and the way of a line through them.
//
//   for (const PathLayer& layer : armor.path(muzzle, direction, 35)) …
//
// Faces are only ever added, so the number of one stays good for the vehicle's life.
// What moves by itself (a mantlet, a hatch cover, an add-on panel) names its anchor and
// is met where that stands now.

#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/scene/node3d.hpp"
#include "engine/scene/signal.hpp"
#include "vehicle/body/armor_path.hpp"
#include "vehicle/body/breaches.hpp"
#include "vehicle/body/shell_index.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess {

class VehicleBody;

// Points are in the anchor's space, without one in the host's.
struct ArmorSurface {
  std::vector<Vec3> points;  // a convex polygon, or with `triangles` three points each
  bool triangles = false;
  Vec3 normal{0.0};           // outward; of triangles the side that they face
  std::vector<Vec3> normals;  // of anchored faces: one a point
  std::vector<Vec3> outline;  // whose edges are joints; may be empty
  Box bounds;                 // empty: the points are few enough to try
  Handle<Node3D> anchor;
  bool anchored = false;

  int host = 0;
  double thickness = 0;  // mm
  int material = 0, joint = 0;
  std::string label;
  std::string key;  // what wear remembers it by; empty: its number

  // The structure's shell is met from both sides.
  bool structure = false;
  int zone = 0;
  bool removed = false;  // taken out, or the piece that an opening left over

  // What belongs to a damageable part.
  int optic = -1;
  std::optional<PartKey> fitting;
  std::optional<double> health;  // of add-on panels: 1 … 0, kept up by whoever damages them
  bool separated = false;        // blown off
  bool long_skirt = false;

  // Layered armour: convex cells of five planes each.
  std::vector<Plane> cells;
  Vec3 rating{0.0};
  double durability = 0;             // composite modules only
  std::optional<PartKey> composite;  // the module, whose health weakens it
};

// A box of reactive armour.
struct ReactiveTile {
  PartKey key;
  std::string label;
  int model = 0, skin = 0;
  int host = 0;
  double backing_mm = 0;
  std::string backing;  // what wear calls the armour behind it; "shell:" for the structure, empty for none
  std::string carrier;  // the add-on part that it is lost with; empty on the structure
  Vec3 seat_normal{0, 0, 1};  // out of that armour, in the parent's space
  Handle<Node3D> parent;      // in whose space `pose` is: the host's frame, or a gun's
  bool on_gun = false;
  Transform pose;                     // of the tile there
  Box bounds;                         // there
  std::vector<Vec3> points, normals;  // tile space: triangles, and a normal for every point
  enum class Stage { READY, SPENT, LOST } stage = Stage::READY;
};

// What a round, or its effect, has left on a layer.
struct ArmorMark {
  double caliber = 0;  // mm
  Vec3 heading{0.0};
  bool penetrated = false, ricochet = false;
  Arms::TerminalFamily scar = Arms::TerminalFamily::PROJECTILE;
  bool exit = false;           // it came from inside
  std::optional<double> wear;  // 0 … 1: it only weakens the armour, and makes no hole
  bool shown = true;

  double radius() const;                         // m that it reaches around its middle
  double opening(const PathLayer& layer) const;  // m, radius of a hole right through; 0 for none
};

class ArmorShell {
 public:
  explicit ArmorShell(VehicleBody& body) : body_(body) {}

  int add(ArmorSurface surface);  // its number
  void add_tile(ReactiveTile tile);
  void add_structure();  // the hull's and all turrets' shells
  void index();          // once all are there: finds the few that a line may meet

  const std::vector<ArmorSurface>& surfaces() const { return surfaces_; }
  ArmorSurface& surface(int id) { return surfaces_[id]; }
  std::vector<ReactiveTile>& tiles() { return tiles_; }
  ReactiveTile* tile(const PartKey& key);

  // All layers up to `reach` metres, the nearest first. `screening` only asks where walls
  // are: it skips the test for struck joints. `direction` has unit length.
  std::vector<PathLayer> path(const Vec3& origin, const Vec3& direction, double reach,
                              bool screening = false) const;
  // The nearest tile of its own in front of a muzzle.
  std::optional<PathLayer> muzzle_tile(const Vec3& origin, const Vec3& direction, double reach) const;

  // The wall that carries a tile, behind the place where it was met.
  struct Backing {
    PathLayer wall;
    Vec3 behind{0.0}, inward{0.0};
  };
  std::optional<Backing> backing(const ReactiveTile& tile, const Vec3& contact) const;

  // Weakens and holes the armour. Whoever draws scars listens.
  void mark(const PathLayer& layer, const ArmorMark& mark);
  Signal<const PathLayer&, const ArmorMark&> marked;
  // Triangles of the face that was struck, and of all under the same key, around that place.
  std::vector<Vec3> skin_around(const PathLayer& layer, double reach) const;

  Breaches breaches;
  std::map<PartKey, double> composite_health;  // of damaged modules, 0 … 1

 private:
  struct Line;  // a ray in the space of a face
  class Follower;
  void cross_face(const ArmorSurface& face, int id, const Line& line, double reach, bool screening,
                  std::vector<PathLayer>& layers) const;
  void cross_cells(const ArmorSurface& face, int id, const Line& line, double reach,
                   std::vector<PathLayer>& layers) const;
  void cross_tile(const ReactiveTile& tile, const Line& outside, double reach,
                  std::vector<PathLayer>& layers) const;

  VehicleBody& body_;
  std::vector<ArmorSurface> surfaces_;
  std::vector<ReactiveTile> tiles_;
  std::map<PartKey, int> tile_places_;
  ShellIndex index_, tile_index_;
  bool indexed_ = false;
};

}  // namespace tess
