/*
 * Shows the frame rate in a small panel that ignores touches. A repeating timer drives refresh(),
 * which reads the live preference each time, so a changed setting takes hold at the next tick.
 */
#include "main/fps_overlay.hpp"

#include "engine/core/text.hpp"
#include "engine/scene/timer.hpp"
#include "engine/system/main_loop.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr double REFRESH_SECONDS = 0.3;
constexpr Color GROUND{0.08, 0.09, 0.08, 0.87};

}  // namespace

void FpsOverlay::ready() {
  auto& frame = UI::root(*this, UI::GATE);
  frame.layer().join(GROUP);
  box_ = &UI::panel(frame);
  box_->set(Look::BOX, UI::style(GROUND, {0, 0, 0, 0}, 4));
  box_->set_fit(Fit::CENTER, Fit::BEGIN);
  box_->set_touch(Touch::IGNORE);
  text_ = &UI::label(*box_, "", 14);

  auto& clock = add<Timer>("clock");
  clock.ended.connect(this, &FpsOverlay::refresh);
  clock.repeat(REFRESH_SECONDS);
  // Without this call the label would stay empty until the first tick, 0.3 s later.
  refresh();
}

void FpsOverlay::refresh() {
  box_->set_visible(Preferences::live.show_fps);
  if (box_->visible()) text_->set_text(Text::format("%d FPS", MainLoop::frames_per_second()));
}

}  // namespace tess
