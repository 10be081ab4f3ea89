/*
 * Keeps the controls of one surface in order, lays them out, finds the one at a point and draws
 * them. tops_ holds those from which each walk starts: controls with none above them and the
 * floating ones that are shown. arrange() sorts and places them and then sends the signals that
 * note_placed() gathered; draw() goes down from them and fills the painter. disarranged_ asks for
 * a layout and changed_ for a new drawing. arrange() has to come before find() and draw(), which
 * take tops_ in the order they find it.
 */
#include "engine/ui/surface.hpp"

#include <algorithm>
#include <cmath>

#include "engine/ui/canvas/sheet.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/layer.hpp"
#include "engine/ui/picture_view.hpp"

namespace tess {

namespace {

constexpr int MOST_PASSES = 10;  // of the layout, when listeners change things again and again

bool is_button(const Control& control) {
  return dynamic_cast<const Button*>(&control);
}

// The topmost of this control and all below it that the pointer can meet. A button is pressed
// as a whole, whatever decorates it.
Control* topmost(Control& control, const Vec2& point, bool floating_too) {
  if (!control.visible_in_tree() || (control.is_floating() && !floating_too)) return nullptr;
  const bool covered = control.covers(point);
  // A control that clips hides its children outside itself, so they need no search. Without
  // clipping a child may stick out and still be met.
  if (control.clips() && !covered) return nullptr;
  // A control that ignores touch is passed through, but its children can still be met.
  const bool met = covered && control.touch() != Touch::IGNORE;
  const std::vector<Node*>& children = control.children();
  // Later children are drawn over earlier ones, so the search runs backwards. A label inside a
  // button yields the button, while a button inside a button is met itself.
  for (auto node = children.rbegin(); node != children.rend(); ++node)
    if (auto* child = dynamic_cast<Control*>(*node))
      if (Control* found = topmost(*child, point, false))
        return met && is_button(control) && !is_button(*found) ? &control : found;
  return met ? &control : nullptr;
}

}  // namespace

ControlSurface::~ControlSurface() {
  // Another surface may have become the main one since; that one must stay.
  if (main_ == this) main_ = nullptr;
}

// ---- Size

void ControlSurface::set_pixels(const Vec2& pixels, double scale) {
  // Equal values send no signal. The scale must not be zero, since size() divides by it.
  if (pixels_ == pixels && scale_ == scale) return;
  pixels_ = pixels;
  scale_ = scale;
  disarranged_ = changed_ = true;
  resized.emit();
}

// ---- Controls without a control above

ControlSurface* ControlSurface::of(const Node& node) {
  const PictureView* view = node.above<PictureView>();
  return view ? &view->surface() : main_;
}

void ControlSurface::add(Control& control) {
  // A floating control joins only when it is shown, through float_changed().
  if (!control.floating_) tops_.push_back(&control);
  disarranged_ = changed_ = true;
}

void ControlSurface::remove(Control& control) {
  std::erase(tops_, &control);
  changed_ = true;
}

void ControlSurface::float_changed(Control& control) {
  // Taken out first, so that it never stands here twice. When it is shown again it gets a new
  // number and so comes in front of the others in its layer.
  std::erase(tops_, &control);
  if (control.visible_in_tree()) {
    control.opened_ = ++opened_;
    tops_.push_back(&control);
  }
  disarranged_ = changed_ = true;
}

// By layer; in each, those that stand in the tree's order and then the floating ones as
// they were opened. Nobody tells when layers and nodes change places, so it looks.
void ControlSurface::sort_tops() {
  const auto below = [](const Control* a, const Control* b) {
    const int layer_a = Layer::of(*a), layer_b = Layer::of(*b);
    if (layer_a != layer_b) return layer_a < layer_b;
    if (a->opened_ != b->opened_) return a->opened_ < b->opened_;
    // A control must not come before itself, or the sorting would have no valid order.
    return a != b && a->stands_before(*b);
  };
  // Mostly the order still holds, and then no new drawing is asked for.
  if (std::is_sorted(tops_.begin(), tops_.end(), below)) return;
  std::sort(tops_.begin(), tops_.end(), below);
  changed_ = true;
}

ControlSurface::Hit ControlSurface::find(const Vec2& point) const {
  for (auto top = tops_.rbegin(); top != tops_.rend(); ++top) {
    Control& control = **top;
    Control* found = topmost(control, point, true);
    // A modal control ends the search even when nothing was met. A point beside an open modal
    // dialog gives no control and the dialog as barrier, and a button behind it is not reached.
    const bool modal = control.floating_ && control.visible_in_tree() && control.is_modal();
    if (found || modal) return {found, modal ? &control : nullptr};
  }
  return {};
}

// ---- Layout

void ControlSurface::arrange() {
  Delivery delivery;
  sort_tops();
  if (theme_edition_ != Theme::edition()) restyle();
  // Listeners called by tell_placed() may put things out of place again, hence the passes. What is
  // left after the last one stays marked and waits for the next call.
  for (int pass = 0; (disarranged_ || !placed_.empty()) && pass < MOST_PASSES; ++pass) {
    // The flag is lowered before the work, so that a request made during the work leads to another
    // pass.
    if (std::exchange(disarranged_, false)) {
      sort_tops();
      // Goes over a copy, so that a change of tops_ on the way does not upset the loop.
      for (Control* control : std::vector(tops_))
        if (control->visible_in_tree()) control->put_by_anchors(visible_rect());
    }
    changed_ = true;
    tell_placed();
  }
}

void ControlSurface::restyle() {
  theme_edition_ = Theme::edition();
  auto refresh = [](Control& control) { control.look_changed(); };
  for (Control* top : std::vector(tops_)) {
    refresh(*top);
    // The walk takes in floating controls too: while hidden they are not among the tops and would
    // miss the new look.
    top->walk([&](Node& node) {
      if (auto* control = dynamic_cast<Control*>(&node)) refresh(*control);
    });
  }
}

void ControlSurface::note_placed(Control& control, bool moved, bool sized) {
  if (moved || sized || control.minimum_size_changed.connected()) placed_.push_back({&control, moved, sized});
}

void ControlSurface::tell_placed() {
  // The list is taken away whole, so what listeners cause to be noted goes into a fresh one, for
  // the next pass. A listener may also free the control, so the handle is tested again before each
  // signal.
  for (auto& [control, moved, sized] : std::exchange(placed_, {})) {
    if (control && sized) control->resized.emit();
    if (control && (moved || sized)) control->placed.emit();
    if (!control || !control->minimum_size_changed.connected()) continue;
    const Vec2 minimum = control->minimum_size();
    // The new minimum is stored before the signal, which is sent only for a real change.
    if (std::exchange(control->told_minimum_, minimum) != minimum) control->minimum_size_changed.emit();
  }
}

// ---- Drawing

void ControlSurface::draw() {
  auto& sheet = Sheet::shared();
  const auto draw_all = [&] {
    painter_.clear();
    for (Control* control : tops_)
      draw(*control, {{0, 0}, scale_, {1, 1, 1, 1}, Rect::at({0, 0}, pixels_), true});
  };
  // When nothing has changed, the painter paints again what it already holds.
  if (changed_ || sheet_edition_ != sheet.edition()) {
    draw_all();
    if (sheet.full()) {  // too many letters since the last time: begin again with those in use
      sheet.clear();
      draw_all();
    }
    // Read after the drawing, which may itself have changed the sheet.
    sheet_edition_ = sheet.edition();
    changed_ = false;
  }
  painter_.paint(pixels_);
}

void ControlSurface::draw(Control& control, const Frame& parent) {
  if (!control.visible_in_tree() || control.tint_.a <= 0) return;
  const Vec2 pivot = control.pivot_ * control.size_;
  Frame frame = parent;
  // Scaling leaves the pivot where it is. At position 10, with size 100, pivot 0.5 and scale 2,
  // the corner goes to 10 + 50 * (1 - 2) = -40; the control reaches to 160 and its middle stays at
  // 60.
  frame.corner += (control.position_ + pivot * (1 - control.scale_)) * parent.scale;
  frame.scale *= control.scale_;
  frame.tint = parent.tint * control.tint_;
  frame.crisp = parent.crisp && control.scale_ == 1;
  if (control.clip_)
    frame.clip = frame.clip.intersection({frame.corner, frame.corner + control.size_ * frame.scale});
  if (frame.clip.empty()) return;

  // Only the fraction of the corner matters to the drawing: moved by whole pixels it stays good.
  Canvas::Grid grid{frame.scale, {0, 0}, frame.crisp};
  if (frame.crisp) {
    const Vec2 whole = glm::floor(frame.corner);
    // Rounded to 64ths, so that tiny differences do not make a new grid. A corner at 10.3 becomes
    // 10 + 19/64, and one at 25.3 has the same grid and needs no new recording.
    grid.origin = glm::round((frame.corner - whole) * 64.0) / 64.0;
    frame.corner = whole + grid.origin;
  }
  if (control.stale_ || !(control.grid_ == grid) || control.drawing_.edition != Sheet::shared().edition())
    record(control, grid);
  painter_.add(control.drawing_, frame.corner, frame.tint, frame.clip);
  // Floating children are drawn from tops_ in their own turn, free of this control's clip and
  // tint.
  for (Node* node : control.children())
    if (auto* child = dynamic_cast<Control*>(node); child && !child->floating_) draw(*child, frame);
  painter_.add(control.over_, frame.corner, frame.tint, frame.clip);
}

void ControlSurface::record(Control& control, const Canvas::Grid& grid) {
  // Lowered before drawing, so that a request for a new drawing made meanwhile is not lost.
  control.stale_ = false;
  control.grid_ = grid;
  const FontRef& font = control.look(Look::FONT);
  control.drawing_.clear();
  Canvas under(control.drawing_, grid, font);
  control.draw(under);
  control.over_.clear();
  Canvas over(control.over_, grid, font);
  control.draw_over(over);
}

}  // namespace tess
