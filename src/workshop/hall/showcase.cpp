#include "workshop/hall/showcase.hpp"

#include "engine/render/preparation.hpp"
#include "engine/system/workers.hpp"

namespace tess {

void HallShowcase::preview(const Dict& design) {
  Workers::start(this, IndustrialHall::load_ahead,
                 [this, design = design.copy()](const std::vector<TextureRef>&) { build(design); });
}

void HallShowcase::set_framing(const Rect& area) {
  framing_ = area;
  if (space_) space_->camera.set_framing(area);
}

Task HallShowcase::build(Dict design) {
  constexpr double SHARE = 0.004;  // s of a frame
  Preparation ready(SceneView::main());
  space_ = &add<WorkshopSpace>("Hall", true);
  space_->camera.set_framing(framing_);
  co_await next_frame();
  if (!design.empty()) space_->preview(design);
  const auto stands = [space = space_] { return !space->building(); };
  co_await until(stands);
  ready.add(*space_);
  ready.no_more_lamps();
  while (!ready.work(SHARE)) co_await next_frame();
  appeared.emit();
}

}  // namespace tess
