#pragma once

// The factory hall that the workshop's vehicle stands in, around the origin. Its models keep
// the light that falls on them (see docs/game-data.md); the lamps here light the vehicle, and
// the deck that takes its shadow.

#include <vector>

#include "engine/audio/sound_player.hpp"
#include "engine/core/geometry.hpp"
#include "engine/render/light_nodes.hpp"

namespace tess {

class IndustrialHall : public Node3D {
 public:
  // A still one has neither sounds nor anything that moves.
  explicit IndustrialHall(bool still = false) : still_(still) {}

  // What takes long to read. For a worker; its answer should be kept until the hall stands.
  static std::vector<TextureRef> load_ahead();

  static constexpr double FLOOR = 0.13;                              // m, of the deck that vehicles stand on
  static constexpr Box ROOM{{-18, 0.32, -21.45}, {18, 9.4, 21.45}};  // where a camera may be
  const std::vector<Vec3>& obstacles() const { return obstacles_; }  // see Kernels::workshop_camera

  void set_inspection(bool active);               // a lamp that shines into an open vehicle
  void mirror(const std::array<Box, 2>& blocks);  // the polished floor shows them, blurred

 private:
  void ready() override;
  void frame(double seconds) override;

  void add_models();
  void add_stock();
  void add_lights();

  const bool still_;
  std::vector<Vec3> obstacles_;
  std::vector<Handle<Node3D>> fans_;
  Handle<Node3D> hook_;
  Handle<LampNode> fill_;
  std::vector<MaterialRef> polished_;
  SoundPlayer* cues_ = nullptr;         // of work elsewhere in the factory
  double elapsed_ = 0, next_cue_ = 12;  // s
};

}  // namespace tess
