#pragma once

// Plans of reactive armour: fields of tiles over whole faces, rows of one tile, and how much
// of a vehicle they cover. Nothing here changes the design.
//
//   const Surfaces surfaces = ReactiveLayout::context(ReactiveMounts::frames(design));
//   const Area area = ReactiveLayout::from_click(surfaces, *ReactiveMounts::cast(*surfaces.all, …));
//   const FillPlan plan = ReactiveLayout::plan({&area, 1}, design, surfaces, settings);

#include <array>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::ReactiveLayout {

// Faces that are filled together. Floor and step underside belong to none.
enum FaceGroup { NO_GROUP = -1, FRONT, LEFT_SIDE, RIGHT_SIDE, ROOF, REAR };
FaceGroup group_of(int face);

// Everything that tiles can sit on, ReactiveMounts::frames(), and the same by host.
struct Surfaces {
  Shared<MountFrames> all;
  std::map<int, MountFrames> by_host;

  const MountFrames& of(int host) const;  // none for a host that isn't there
};
Surfaces context(Shared<MountFrames> frames);

// Faces that a field of tiles lies on.
struct Area {
  MountFrames faces;
  int host = 0;
  FaceGroup group = NO_GROUP;
  Basis basis{1.0};            // z outward
  std::optional<Vec3> anchor;  // the middle of the field, vehicle space; else that of the faces
  std::optional<Vec3> seam;    // along an edge through the anchor, up to which the field lies

  bool empty() const { return faces.empty(); }
  bool same_faces(const Area& other) const;
};
// With a `base` only what continues that face: carried by the same part and turned about the same way.
Area area(std::span<const MountFrame> host_frames, FaceGroup group, const MountFrame* base = nullptr,
          std::optional<Vec3> anchor = {});
Area from_click(const Surfaces& surfaces, const MountSpot& hit);

// Where two areas of a host meet.
struct SharedEdge {
  Vec3 a{0.0}, b{0.0};      // points that face each other, on the edge of either area
  Vec3 from{0.0}, to{0.0};  // the stretch on the first area's edge
};
std::optional<SharedEdge> shared_edge(const Area& a, const Area& b);

struct FillSettings {
  int kind = 0;  // ERA::MODELS
  bool mirror = false;
  bool chevron = false;    // the two halves of the vehicle lean opposite ways
  double roll = 0;         // °
  double gap = 0;          // m between tiles
  Vec2 portion{1.0, 1.0};  // of the area's width and height
};

struct FillPlan {
  struct Gap {  // where no armour carries a tile
    Vec3 point{0.0}, normal{0.0};
  };

  std::vector<Dict> parts;            // new tiles
  std::vector<Gap> missing;           // the first 160
  std::map<std::string, int> issues;  // what went wrong, and how often
  int thin = 0;                       // tiles with too little armour behind them, ERA::MIN_BACKING_MM
  double mass = 0;                    // kg
};
FillPlan plan(std::span<const Area> areas, const Dict& design, const Surfaces& surfaces,
              const FillSettings& settings);

// Copies of a tile in a row beside it, followed by their mirror images when `mirror` is set.
enum Direction { TO_RIGHT, TO_LEFT, UPWARD, DOWNWARD };
std::vector<Dict> repeat_line(const Dict& part, std::span<const MountFrame> frames, int count, double gap,
                              Direction direction, bool mirror, const Array& turrets);

// Whether a wing of the chevron lies in another part of `installed`. Left out are what carries it,
// the part with the id `moving` and those whose `pair` is the given one.
bool chevron_overlap(const Dict& part, const Array& installed, std::span<const MountFrame> frames,
                     int moving = 0, int pair = 0);

// Shares in percent that tiles cover of the hull's front and sides, and of the turret's front,
// sides and roof. −1 where there is no such face.
std::array<double, 5> coverage(const Array& parts, std::span<const MountFrame> frames, int turret);

}  // namespace tess::ReactiveLayout
