#pragma once

// What the sounds of a vehicle need to know of it. Whoever brings a vehicle into the field
// fills these in; positions are in the vehicle's space unless they say otherwise.

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "engine/scene/node3d.hpp"
#include "vehicle/design/engine_phase.hpp"

namespace tess {

// ---- The engine

struct EngineSpec {
  std::string sound = "v";  // a model of Sounds::ENGINE_RPM
  bool turbine = false;
  int cylinders = 0, usual_cylinders = 0;  // fitted, and of its family; 0: it has none, or nobody knows
  Vec3 position{0.0};
};

struct EngineState {
  EnginePhase phase = EnginePhase::OFF;
  double rpm = 0;
  double load = 0;       // 0 … 1
  double condition = 1;  // 0 … 1: health times what it still delivers
};

// ---- Tracks, wheels and drives

struct RunningSpec {
  enum class Track { PLAIN, GROUSER, RUBBER, HEAVY };
  struct EndWheel {
    double radius = 0.3;  // m
    Handle<const Node3D> pivot;
  };
  struct Side {
    Track track = Track::PLAIN;
    double x = 0;
    double shoe = 0.15;          // m, the length of one
    std::vector<EndWheel> ends;  // none, or the one that shoes reach when driving forward, and the other
  };

  bool wheeled = false;  // on tyres, else on the tracks of `sides`
  int wheels = 0;        // of a wheeled vehicle
  std::vector<Side> sides;
  Vec3 gearbox{0.0};
};

struct RunningState {
  Vec3 velocity{0.0};  // m/s, in the world
  double mass = 1000;  // kg
  bool engine_running = false, has_drive = false;
  double engine_load = 0;
  int gear = 0;
  std::array<double, 2> track_speed{}, track_slip{};  // m/s, of each side
  std::array<double, 2> track_load{};                 // N on the ground
  double rolling = 0, slipping = 0;                   // of a wheeled vehicle: mean speed, m/s, and slip
  int contacts = 0;                                   // of wheels with the ground
  std::array<double, 4> surfaces{};                   // their sum on each of Sounds::SURFACES
  bool braking = false;                               // or held in place for work
  double bump = 0;                                    // 0 … 1, the strongest of the last step
  Vec3 bump_at{0.0};                                  // in the world
  // The gun that is served: its drives, −1 … 1 each, and where they stand.
  double traverse = 0, elevation = 0;
  Handle<const Node3D> traverse_at, elevation_at;  // none: no gun is served
};

// ---- Both

struct VehicleFacts {
  bool has_engine = true;
  EngineSpec engine;
  RunningSpec running;
  // Asked once a frame; the second only of the vehicle that the player drives.
  std::function<EngineState()> engine_now;
  std::function<void(RunningState&)> running_now;
};

}  // namespace tess
