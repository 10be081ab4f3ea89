#pragma once

#include "ui/pages/screens.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess {

// One vehicle in the hall, behind the main menu.
class HallShowcase : public Showcase {
 public:
  void preview(const Dict& design) override { space_.preview(design); }
  void set_framing(const Rect& area) override { space_.camera.set_framing(area); }

 private:
  WorkshopSpace& space_ = add<WorkshopSpace>("Hall", true);
};

}  // namespace tess
