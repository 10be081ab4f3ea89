#pragma once

// The engine of one vehicle: three speeds that blend into one another (a crossfade), the rattle of wear,
// and what is heard when it starts, stops or runs down. FieldAudio makes one for each.

#include <array>

#include "audio/fading_loop.hpp"
#include "audio/vehicle_facts.hpp"

namespace tess {

class FieldAudio;

class EngineAudio : public Node3D {
 public:
  EngineAudio(FieldAudio& mixer, EngineSpec spec, std::function<EngineState()> now);

 private:
  void frame(double seconds) override;
  void change_phase(const EngineState& engine);
  void cue(const char* stage, double decibels);
  void move_into_cabin(bool inside);
  void blend(const EngineState& engine, double seconds);
  SoundPlayer& player(std::string_view name, const Clip& clip);
  Node3D* vehicle() const;

  Handle<FieldAudio> mixer_;
  EngineSpec spec_;
  std::function<EngineState()> now_;
  std::array<double, 3> marks_;  // rpm
  double cylinder_pitch_ = 1;
  std::array<FadingLoop, 3> motors_;
  FadingLoop fault_;
  SoundPlayer& cue_;

  EnginePhase last_phase_ = EnginePhase::OFF;
  bool in_cabin_ = false;
  double run_down_pause_ = 0;  // s until it may be heard running down again
  double nearness_ = 0;        // 0 … 1, fades it in and out at the edge of its reach
};

}  // namespace tess
