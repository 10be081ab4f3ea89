#pragma once

#include "engine/scene/task.hpp"
#include "ui/pages/screens.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess {

// One vehicle in the hall, behind the main menu, which goes on smoothly meanwhile: workers
// read the files, and all is ready to be drawn before it is shown.
class HallShowcase : public Showcase {
 public:
  void preview(const Dict& design) override;
  void set_framing(const Rect& area) override;

 private:
  Task build(Dict design, std::vector<TextureRef> pictures);

  Handle<WorkshopSpace> space_;
  Rect framing_;
};

}  // namespace tess
