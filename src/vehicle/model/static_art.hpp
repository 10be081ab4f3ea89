#pragma once

// Draws what stands still on a vehicle in battle with few calls, and on phones less of it from
// afar. It hangs below the model, and is made when all of that is built but not painted.

#include <deque>
#include <set>

#include "vehicle/model/paint/resting_art.hpp"

namespace tess {

class VehicleModel;

class StaticArt : public Node {
 public:
  explicit StaticArt(VehicleModel& model);
  bool batch_next();  // a frame at a time; whether there are more

  void accept() { resting_.accept(); }  // all of the vehicle has been painted over

 private:
  void frame(double seconds) override;
  void check_distance(double seconds);
  std::vector<Node3D*> frames() const;      // what turns, slides or swings, with all that stands still on it
  std::set<const Node*> loose_art() const;  // what changes or falls off by itself
  void drop_small_shadows();
  std::vector<Node3D*> moving_frames() const;  // of them those that move in every battle
  void watch_resting(double seconds);
  void gather_resting();

  VehicleModel& model_;
  std::vector<Node3D*> frames_;            // until all are batched
  std::set<const Node*> apart_;            // no frame's batch takes these
  std::size_t batched_ = 0;                // frames
  std::vector<Handle<Drawable>> details_;  // on phones: small parts, hidden from afar
  bool far_ = false;
  double next_look_ = 0;  // s

  RestingArt resting_;
  std::deque<Handle<Node3D>> waiting_;  // frames whose art is to be gathered once it is painted and lit
  double next_watch_ = 0;               // s
};

}  // namespace tess
