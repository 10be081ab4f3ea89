#pragma once

// The smoke that leaves one exhaust outlet. It hangs below the outlet's marker with its
// +z axis pointing out, and is told about the engine in every step.
//
//   auto& stream = outlet.add<ExhaustStream>("Exhaust stream", ExhaustStream::Engine::DIESEL);
//   stream.ignite();
//   stream.update_flow(true, load, seconds);

#include "engine/render/particles.hpp"

namespace tess {

class ExhaustStream : public Node3D {
 public:
  enum class Engine : std::uint8_t { DIESEL, TURBINE };
  explicit ExhaustStream(Engine kind);

  const Engine engine;

  // Diesel. The load is 0 … 1.
  void ignite();  // as it starts, and as the vehicle pulls away
  void update_flow(bool running, double load, double seconds);

  // Turbine. The rotor's speed is a share of its highest, the condition 0 … 1.
  void turbine_ignite();
  void turbine_launch();  // the vehicle pulls away
  void update_turbine(double rotor, double load, double condition, bool burning, double seconds);

  double load_level() const { return load_level_; }
  double mist_level() const { return mist_level_; }  // opacity of the turbine's vapour

  static void prepare(Node& scene);

 private:
  struct Look;
  Particles& emitter(std::string_view name, const Look& look);
  void add_diesel();
  void add_turbine();
  void add_haze();
  void play(Particles& burst);
  void check_distance(double seconds);

  const int quality_, haze_quality_;
  double load_level_ = 0, ignition_left_ = 0, mist_level_ = 0, heat_level_ = 0;
  double heat_pulse_ = 0;                        // 1 at a burst of the turbine
  bool close_smoke_ = true, full_smoke_ = true;  // far outlets on phones show less
  double distance_check_ = 0;                    // s until the next

  // Of a diesel
  Particles *idle_ = nullptr, *plume_ = nullptr, *soot_ = nullptr, *embers_ = nullptr;
  MeshNode* flame_ = nullptr;
  // Of a turbine
  Particles *vapour_ = nullptr, *ignition_soot_ = nullptr, *ignition_vapour_ = nullptr, *launch_ = nullptr;
  Node3D* haze_ = nullptr;
  std::vector<MeshNode*> wisps_;
};

}  // namespace tess
