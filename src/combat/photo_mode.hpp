#pragma once

// Nothing but the picture and a free camera.

#include <vector>

#include "combat/hits/inspection.hpp"
#include "combat/sight/lookout.hpp"
#include "engine/ui/layer.hpp"

namespace tess {

class PhotoMode {
 public:
  explicit PhotoMode(CombatScreen& screen) : screen_(screen) {}

  void enter();
  void leave();
  bool active() const;

 private:
  void hide(Node& node);

  CombatScreen& screen_;
  Handle<Layer> layer_;  // the way out
  std::vector<Handle<Node>> hidden_;
  CameraPlace camera_;
  std::optional<Lookout::Place> lookout_;  // the device that he looked through
};

}  // namespace tess
