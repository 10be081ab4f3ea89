#pragma once

// The card at the upper right: how crew and vehicle are.

#include "ui/kit/widgets.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class ConditionCard : public Panel {
 public:
  explicit ConditionCard(const Color& surface);

  void show(const Vehicle& vehicle);

 private:
  Label *crew_ = nullptr, *changes_ = nullptr, *condition_ = nullptr;
};

}  // namespace tess
