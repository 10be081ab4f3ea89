#pragma once

// How far a gun can really move inside its host: its moving parts are swung
// through their range against walls, crew, modules, ports and the ring's edge.

#include <optional>
#include <string>
#include <vector>

#include "vehicle/crew/anatomy.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Mantlet {
struct Fit;
}

namespace tess::GunClearance {

// Overlaps that are tolerated, m.
inline constexpr double FIT_MARGIN = 0.026, WALL_MARGIN = 0.043, TURRET_CLEARANCE = 0.065,
                        STATIC_MARGIN = 0.004;

// An opening that the barrel must pass.
struct Port {
  Transform reference;  // gun frame → the port's own
  Plane plane;
  Vec2 half{0.0};       // half its width and height
  bool shield = false;  // a bore of the shield, oval
  bool chamfer = false;
  std::optional<double> lane;  // only this barrel; otherwise every one
};

struct Obstacle {
  Box bounds;                  // host space
  Shared<Anatomy::Body> body;  // of a crew member: the box alone does not count then
  std::string label;           // the reason given when it is in the way
};

// The surroundings of one gun, kept in its weapon profile.
struct Context {
  Transform mount;          // the gun frame in host space
  std::vector<Box> moving;  // gun frame; the first is the breech
  std::vector<Obstacle> obstacles;

  struct Wall {
    Plane plane;
    int index = 0;  // 0 roof, 1 floor
    int segment = 0;
  };
  std::vector<Wall> walls;         // of the room, as far as they have not been removed
  std::optional<double> seam;      // height at which the two segments of a stepped hull meet
  Shared<ArmorSolid> custom_room;  // free structures, instead of walls
  std::optional<double> deck_y;    // guns on a stand, instead of walls

  std::vector<Port> ports;
  std::vector<double> lanes;  // x of the barrels
  Vec3 pivot{0.0};
  double root = 0;     // barrel radius, m
  double passage = 0;  // radius of the ring's opening, 0 on the hull
};

struct Request {
  std::vector<Box> moving;
  std::vector<Obstacle> obstacles;
  Vec2 pitch_stops{0.0};  // °, depression and elevation
  double yaw_stop = 0;    // ° to each side
  double recoil = 0;      // m
};
struct Result {
  Vec2 pitch{0.0}, yaw{0.0};  // ° that stay free
  double stroke = 0;          // m
  std::vector<std::string> reasons;
  Shared<Context> context;
};
Result measure(const DesignContext& design, const Dict& gun, Request request, const Mantlet::Fit& fit);

double recoil_at(const Context& context, const Vec2& angles, double recoil);  // m free at (pitch, yaw) °

}  // namespace tess::GunClearance
