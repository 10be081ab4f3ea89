#pragma once

// What the workshop remembers of its design between two visits: the steps back and forward, and
// which of them were taken on other vehicles.

#include <deque>
#include <memory>
#include <vector>

#include "vehicle/compiler/blueprint.hpp"

namespace tess {

struct DesignSteps {
  static constexpr std::size_t MOST = 50;          // back
  static constexpr std::size_t MOST_REPLACED = 8;  // other vehicles that are sure to be kept

  // From when it came into the workshop until another took its place.
  struct Vehicle {
    Dict safe;  // as it stands in the archive or comes with the game; else empty
    bool is_safe(const Dict& design) const;
  };
  struct Step {
    Dict design;  // the whole, to which the step leads
    std::shared_ptr<Vehicle> vehicle;
  };

  std::deque<Step> undo, redo;       // the newest last
  std::shared_ptr<Vehicle> vehicle;  // that stands there now
  Shared<Blueprint> built;           // as it was generated; null: it has changed since

  void begin(const Dict& design);  // another vehicle stands there now, as it is elsewhere
  void add(const Dict& before);    // a step was taken from there

  // The other vehicles as they were last, but for those that are safe; the newest last.
  std::vector<Dict> replaced() const;

 private:
  std::vector<const Step*> last_of_others() const;
};

}  // namespace tess
