#pragma once

// The scripted battle that the graphics quality test measures. It stands higher up in
// the house and joins with a line in src/main/join_screens.cpp:
//
//   QualityBattle::make = [] { return std::make_unique<ScriptedBattle>(); };

#include <functional>
#include <memory>
#include <span>
#include <string>

#include "engine/scene/node.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

// One run of the battle, from loading to its last segment.
class QualityScenario {
 public:
  virtual ~QualityScenario() = default;

  virtual Node& scene() = 0;  // of which this is a part: freeing it ends the run

  virtual double load_progress() = 0;  // 0 … 1
  virtual bool advance_loading() = 0;  // answers what the battle asks on the way; true when all are in place
  virtual void prepare_presentation() = 0;  // once, then: shows what the warm-up looks at

  virtual void begin_segment(const std::string& key) = 0;  // "map", "fleet", "complex" or "combat"
  virtual int reactive_hits() = 0;                         // bursts of reactive armour in "combat" so far

  // What the segments really showed: `vehicles`, `moved`, `bvm_m`, `bvm_yaw`, `bvm_pitch`
  // (radians), `shots`, `hits`, `era`, `fires`, `smoke` and `damage`.
  virtual Dict coverage() = 0;
};

class QualityBattle {
 public:
  static inline std::function<std::unique_ptr<QualityBattle>()> make;  // none: there is no such battle

  virtual ~QualityBattle() = default;
  virtual std::span<const int> presets() = 0;  // ids of its samples; the first is the player's
  virtual std::string prepare(const StoredVehicle& vehicle) = 0;  // one after the other; why it cannot fight
  virtual QualityScenario& start(Node& parent) = 0;               // with the vehicles that were prepared
};

}  // namespace tess
