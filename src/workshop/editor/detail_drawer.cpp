/*
 * Slides a panel in and out beside a handle that stays in view. The width the drawer asks for
 * follows openness_, from the bare handle at 0 to handle and panel at 1, while the panel keeps its
 * full width and is cut off at the drawer's edge. expanded_ holds the goal and openness_ the
 * present state, so a swing can be turned round halfway.
 */
#include "workshop/editor/detail_drawer.hpp"

#include <array>

#include "ui/kit/widgets.hpp"

namespace tess {

DetailDrawer::DetailDrawer() : panel_(UI::panel(*this)), handle_(add<DrawerHandle>("DrawerHandle")) {
  set_touch(Touch::IGNORE);
  set_clip(true);
  handle_.set_spoken_name("展开或收起属性");
  handle_.set_tooltip("展开或收起属性");
  handle_.set_minimum_size({HANDLE_WIDTH, 72});
  handle_.pressed.connect(this, [this] { set_expanded(!expanded_); });
  panel_.minimum_size_changed.connect(this, [this] { content_changed(); });
}

double DetailDrawer::panel_width() const {
  return std::max(PANEL_WIDTH, panel_.minimum_width());
}

double DetailDrawer::content_width() const {
  return HANDLE_WIDTH + panel_width() * openness_;
}

void DetailDrawer::arrange() {
  put(handle_, Rect::at({0, (size().y - 72) / 2}, {HANDLE_WIDTH, 72}));
  put(panel_, Rect::at({HANDLE_WIDTH, 0}, {panel_width(), size().y}));
}

void DetailDrawer::set_openness(double openness) {
  openness_ = openness;
  content_changed();
}

void DetailDrawer::set_expanded(bool open, bool animate) {
  if (open == expanded_) return;
  expanded_ = handle_.expanded = open;
  handle_.redraw();
  // Shown before a swing either way; when closing, it is hidden only after the swing has ended.
  panel_.set_visible(true);
  swing_.stop();
  const double goal = open ? 1 : 0;
  if (!animate || !in_tree()) {
    set_openness(goal);
    panel_.set_visible(open);
    return;
  }
  // The time follows the way left: a full swing takes 0.18 s, one turned round at 0.5 takes 0.09
  // s, and none takes less than 0.04 s.
  const double from = openness_, seconds = std::max(0.04, 0.18 * std::abs(goal - from));
  swing_ =
      tween(*this)
          .run(
              seconds, [this, from, goal](double t) { set_openness(lerp(from, goal, t)); }, Ease::SINE_IN_OUT)
          .then([this] { panel_.set_visible(expanded_); });
}

void DetailDrawer::DrawerHandle::draw(Canvas& canvas) {
  const double middle = size().y / 2;
  const Rect bar = Rect::at({size().x - 10 - 8, middle - 28}, {16, 56});
  canvas.box(bar, UI::style(hovered() ? UI::SEAM : UI::PANEL, UI::SEAM, 4));
  const double way = expanded ? 1 : -1;
  const Vec2 center = bar.center();
  canvas.polyline(
      std::array{center + Vec2(-3 * way, -5), center + Vec2(2 * way, 0), center + Vec2(-3 * way, 5)},
      UI::ACCENT, 1.8);
}

}  // namespace tess
