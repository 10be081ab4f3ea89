#pragma once

// Fire, smoke and embers over a burning part of a vehicle. It follows the part, stands
// upright whatever the vehicle does, and goes when the part does.
//
//   vehicle.add<FireEffect>("Engine fire", {.anchor = &engine, .strength = [&] { return heat; }});

#include <functional>

#include "engine/render/light_nodes.hpp"
#include "engine/render/particles.hpp"

namespace tess {

class FireEffect : public Node3D {
 public:
  struct Source {
    Handle<Node3D> anchor;
    std::function<double()> strength = {};  // 0 out … 1 full; 0.46 without
    bool smoke_only = false;                // of a damaged engine, or a wreck
    double vent_offset = 0.48;              // m above the anchor
    double reach = 1;                       // times as far away as others it is still seen
  };
  explicit FireEffect(Source source);

  void fade_out();  // burns no more; gone when its smoke is

  static void prepare(Node& scene);

 private:
  void entered() override;
  void frame(double seconds) override;
  void follow();
  void update();

  Source source_;
  const int level_;
  Particles *smoke_ = nullptr, *flames_ = nullptr, *embers_ = nullptr;
  LampNode* light_ = nullptr;  // at the highest level, and of what is seen from afar
  bool fading_ = false;
  double refresh_ = 0, flicker_ = 0;  // s until the next update; s of light
};

}  // namespace tess
