#pragma once

// What the workshop draws onto the vehicle while a page is open, and where things can be put.
// Drawings go with the model; who is missing there is not drawn.

#include <set>

#include "workshop/hall/workshop_space.hpp"

namespace tess {

// ---- Where a gun points

struct WeaponArc {
  int gun = 0;             // id
  Vec2 elevation{0.0};     // degrees, lowest and highest
  Vec2 traverse{0.0};      // degrees, to the right (negative) and to the left
  bool full_turn = false;  // with its turret
  double barrel = 0;       // m
  std::string host;        // name of what carries it
};
void weapon_arc_preview(WorkshopSpace& space, const WeaponArc& arc);  // in place of the last one
void clear_weapon_arc(WorkshopSpace& space);

// ---- Smoke launchers, by the id of one

struct SmokePlan {
  int launcher = 0;
  bool advanced = false;  // all of its tubes, with their paths
  int tube = -1;          // selected
  int step = 0;           // of a sequence
};
void smoke_preview(WorkshopSpace& space, const SmokePlan& plan);
int pick_smoke_tube(const WorkshopSpace& space, const Vec2& at, int launcher);  // −1: none there

// ---- What an observation device sees, by its place in `optics`

void observation_preview(WorkshopSpace& space, int index);

// ---- Where the wheels of a wheeled vehicle go; `blocked`: (axle id, side) that strike something

void road_envelopes(WorkshopSpace& space, const std::set<std::pair<int, int>>& blocked, int axle = -1);

// ---- Where things can be put

struct ReactiveAnchor {          // on a gun, a hatch, a device or another accessory
  Vec3 point{0.0}, normal{0.0};  // vehicle space
  int host = 0, gun = 0;         // ids; 0 for the hull and for no gun
};
std::optional<ReactiveAnchor> reactive_anchor(const WorkshopSpace& space, const Sightline& line,
                                              double reach);

struct Obstacles {
  std::vector<Box> occupied, turrets;  // vehicle space
};
Obstacles decoration_obstacles(const WorkshopSpace& space);

}  // namespace tess
