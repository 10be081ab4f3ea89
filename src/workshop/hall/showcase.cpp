/*
 * Loads pictures on a worker, then builds the hall and its vehicle over many frames and reports
 * when they are ready to be drawn.
 */
#include "workshop/hall/showcase.hpp"

#include <algorithm>

#include "engine/render/preparation.hpp"
#include "engine/system/workers.hpp"
#include "vehicle/model/prototype.hpp"
#include "workshop/hall/industrial_hall.hpp"

namespace tess {

void HallShowcase::preview(const Dict& design) {
  const auto read = [] {
    std::vector<TextureRef> pictures = IndustrialHall::load_ahead();
    std::ranges::move(load_vehicle_art(), std::back_inserter(pictures));
    return pictures;
  };
  // The task keeps a copy of the design, so later changes by the caller do not reach the build.
  Workers::start(this, read, [this, design = design.copy()](std::vector<TextureRef> pictures) {
    build(design, std::move(pictures));
  });
}

void HallShowcase::set_framing(const Rect& area) {
  framing_ = area;
  // Before the hall exists the area is only remembered; build() hands it on.
  if (space_) space_->camera.set_framing(area);
}

// The pictures wait there until they hang.
Task HallShowcase::build(Dict design, std::vector<TextureRef> /* pictures */) {
  constexpr double SHARE = 0.004;  // s of a frame
  Preparation ready(SceneView::main());
  space_ = &add<WorkshopSpace>("Hall", true);
  space_->camera.set_framing(framing_);
  co_await next_frame();
  if (!design.empty()) space_->preview(design);
  const auto stands = [space = space_] { return !space->building(); };
  co_await until(stands);
  // Added only after building has ended, so that the preparation finds the finished nodes.
  ready.add(*space_);
  ready.no_more_lamps();
  while (!ready.work(SHARE)) co_await next_frame();
  appeared.emit();
}

}  // namespace tess
