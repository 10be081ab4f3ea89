/*
 * Works out how far a screen's content must keep from the window's edges and from cameras. A
 * ScreenFrame turns the safe rectangle into margins. If it reclaims the sides, it gives back
 * strips lost to side cameras, and rows made by cutout_row() step aside on their own. Such a frame
 * polls the cutouts and emits cutout_changed, which watch_cutout() passes on. The functions in UI
 * read the current window, so one must exist.
 */
#include "ui/kit/screen_root.hpp"

#include <cmath>

#include "engine/core/run_facts.hpp"
#include "engine/scene/timer.hpp"
#include "engine/system/window.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

constexpr double CUTOUT_POLL = 0.24;  // seconds
constexpr double CUTOUT_GUARD = 8;    // units kept free around a camera

// Strict, so rectangles that merely touch have no common area.
bool has_area(const Rect& rect) {
  return rect.high.x > rect.low.x && rect.high.y > rect.low.y;
}

// Keeps its content clear of the cameras that it runs into.
class CutoutRow : public Margins {
 private:
  void entered() override {
    placed.connect(this, &CutoutRow::update);
    UI::watch_cutout(*this, [this] { update(); });
  }
  void notice(Notice notice) override {
    // The cutouts may have changed while the game was in the background.
    if (notice == Notice::FOCUS_GAINED) update();
  }
  void update() {
    const double middle = UI::visible_rect().center().x;
    // Depends on where the row itself lies: a row that no camera reaches keeps its full width.
    const UI::SidePadding padding = UI::side_padding(screen_rect(), UI::side_cutouts(), middle);
    set_margins({double(padding.left), 0, double(padding.right), 0});
  }
};

}  // namespace

// ---- Frame

ScreenFrame::ScreenFrame(double gutter, bool reclaim_sides)
    : gutter_(gutter), reclaims_sides_(reclaim_sides && RunFacts::has("android")) {
  fill_parent();
  // Without reclaiming there is no timer, so cutout_changed stays silent for this frame.
  if (!reclaims_sides_) return;
  cutouts_ = UI::side_cutouts();
  Timer& poll = add<Timer>("cutouts");
  poll.ended.connect(this, &ScreenFrame::look_for_cutouts);
  poll.repeat(CUTOUT_POLL);
}

Sides ScreenFrame::inset() const {
  const Rect area = UI::visible_rect();
  Rect safe = UI::safe_rect();
  if (reclaims_sides_) safe = UI::reclaim_side_insets(area, safe, UI::side_cutouts());
  // Rounded up to whole units: with a gutter of 10, a loss of 43.2 gives a margin of 54.
  const auto margin = [&](double lost) { return gutter_ + std::max(0.0, std::ceil(lost)); };
  return {margin(safe.low.x - area.low.x), margin(safe.low.y - area.low.y), margin(area.high.x - safe.high.x),
          margin(area.high.y - safe.high.y)};
}

void ScreenFrame::notice(Notice notice) {
  if (notice == Notice::FOCUS_GAINED || notice == Notice::RESIZED) content_changed();
}

void ScreenFrame::look_for_cutouts() {
  std::vector<Rect> now = UI::side_cutouts();
  if (now == cutouts_) return;
  // Stored before anyone is told, so that the next poll compares with the new state.
  cutouts_ = std::move(now);
  content_changed();
  cutout_changed.emit();
}

namespace UI {

ScreenFrame& root(Node& parent, int order, double gutter, bool reclaim_sides) {
  auto frame = std::make_unique<ScreenFrame>(gutter, reclaim_sides);
  frame->set_theme(theme());
  Layer& layer = parent.add<Layer>({}, order);
  if (order == BATTLE_DISPLAY) layer.leave_keys();
  return layer.add(std::move(frame));
}

Control& cutout_row(Control& parent) {
  // Callers must add their content to what is returned, which may be the parent they passed in.
  if (!RunFacts::has("android")) return parent;
  return parent.add<CutoutRow>();
}

void watch_cutout(Control& control, std::function<void()> update) {
  // Looks upwards once, so the control must already be in the tree under its frame; without a
  // frame nothing is connected.
  if (ScreenFrame* frame = control.above<ScreenFrame>())
    frame->cutout_changed.connect_later(&control, std::move(update));
}

// ---- The phone's screen

Rect visible_rect() {
  return Window::current()->view();
}

Rect safe_rect() {
  const Window& window = *Window::current();
  const Rect visible = window.view();
  if (!RunFacts::has("mobile") || window.safe_area().empty()) return visible;
  const Rect safe = window.to_view(window.safe_area()).intersection(visible);
  // Falls back to the whole view if the reported area lies outside it, so that screens are not
  // squeezed to nothing.
  return has_area(safe) ? safe : visible;
}

std::vector<Rect> side_cutouts() {
  const Window& window = *Window::current();
  const Rect visible = window.view();
  const bool lies = visible.size().x > visible.size().y;
  if (!RunFacts::has("android") || !lies || window.safe_area().empty()) return {};
  std::vector<Rect> found;
  for (const Rect& pixels : window.cutouts()) {
    const Rect cutout = window.to_view(pixels).intersection(visible);
    // One unit of tolerance absorbs the rounding between pixels and interface units.
    const bool at_side = cutout.low.x <= visible.low.x + 1 || cutout.high.x >= visible.high.x - 1;
    if (has_area(cutout) && at_side) found.push_back(cutout);
  }
  return found;
}

Rect reclaim_side_insets(const Rect& area, const Rect& safe, const std::vector<Rect>& cutouts) {
  Rect result = safe;
  for (const Rect& cutout : cutouts) {
    if (cutout.center().x < area.center().x) {
      // A side is given back only if the camera accounts for its strip. With safe.low.x at 40, a
      // cutout that ends at 39.5 does; one that ends at 20 does not, and the strip stays.
      if (cutout.high.x + 1 >= safe.low.x) result.low.x = area.low.x;
    } else if (cutout.low.x - 1 <= safe.high.x) {
      result.high.x = area.high.x;
    }
  }
  return result;
}

SidePadding side_padding(const Rect& rect, const std::vector<Rect>& cutouts, double screen_center) {
  SidePadding padding;
  for (const Rect& cutout : cutouts) {
    const Rect guard = cutout.grown(CUTOUT_GUARD);
    if (!has_area(guard.intersection(rect))) continue;
    // A cutout from 0 to 30 has a guard up to 38; a row that starts at 10 then gets 28 on the
    // left. Of several on one side the widest counts.
    if (cutout.center().x < screen_center)
      padding.left = std::max(padding.left, int(std::ceil(guard.high.x - rect.low.x)));
    else
      padding.right = std::max(padding.right, int(std::ceil(rect.high.x - guard.low.x)));
  }
  return padding;
}

}  // namespace UI
}  // namespace tess
