#pragma once

// The factory hall that the workshop's vehicle stands in, around the origin.

#include <vector>

#include "engine/render/light_nodes.hpp"

namespace tess {

class IndustrialHall : public Node3D {
 public:
  // A still one has neither sounds nor anything that moves.
  explicit IndustrialHall(bool still = false) : still_(still) {}

  static constexpr double FLOOR = 0.13;                              // m, of the deck that vehicles stand on
  static constexpr Box ROOM{{-18, 0.32, -21.45}, {18, 9.4, 21.45}};  // where a camera may be
  const std::vector<Vec3>& obstacles() const { return obstacles_; }  // see Kernels::workshop_camera

  void set_inspection(bool active);  // a lamp that shines into an open vehicle

 private:
  void ready() override;

  const bool still_;
  std::vector<Vec3> obstacles_;
  Handle<LampNode> fill_;
};

}  // namespace tess
