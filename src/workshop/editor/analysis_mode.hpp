#pragma once

// What the workshop asks of the engineering analysis, which takes the place of all that
// builds while it is open.

#include <functional>
#include <memory>

#include "engine/ui/control.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess {

class Workshop;

class AnalysisMode : public Node {
 public:
  virtual void setup(Workshop& workshop, Control& dock, Control& center) = 0;
  virtual void open() = 0;
  virtual void close() = 0;
  virtual bool active() const = 0;
  virtual VehicleSight sight() const = 0;
  virtual void model_changed() = 0;
  virtual void invalidate() = 0;  // the design has changed
  virtual void pick(const Vec2& at) = 0;

  static inline std::function<std::unique_ptr<AnalysisMode>()> make;  // set where the forms join
};

}  // namespace tess
