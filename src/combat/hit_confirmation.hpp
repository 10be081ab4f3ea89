#pragma once

// What one round did to the other side, so that whoever fired it hears of it once: of a
// kill at once, of anything less when the flight is over.

#include "ui/kit/hit_feedback.hpp"
#include "vehicle/damage/combat_result.hpp"

namespace tess {

class HitConfirmation {
 public:
  static HitGrade classify(const CombatResult& result);

  HitGrade record(const CombatResult& result);  // DESTROYED, else NONE for now
  HitGrade finish();                            // the best there was; NONE when it was told already

 private:
  HitGrade highest_ = HitGrade::NONE;
  bool settled_ = false;
};

}  // namespace tess
