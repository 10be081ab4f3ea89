/*
 * Moves children that may be larger than the control behind its clipped bounds. arrange() decides
 * which bars are needed, limits the offset and puts the children at its negative. Wheel, finger,
 * bars, keys, show() and the glide end in move_by(), which clamps and arranges at once, while
 * set_offset() leaves that to the next layout. A finger's press waits in drag_ until claims_drag()
 * makes it a scroll, and lifting it in motion starts glide().
 */
#include "engine/ui/controls/scroll.hpp"

#include <cmath>

#include "engine/core/clock.hpp"
#include "engine/scene/tree.hpp"
#include "engine/ui/surface.hpp"

namespace tess {

namespace {

constexpr double NOTCH = 64;                               // units a turn of the wheel moves
constexpr double LEAST_GRABBER = 28;                       // units long
constexpr double GLIDE_SECONDS = 0.8, GLIDE_REACH = 0.28;  // seconds' worth of the finger's last speed
constexpr double REVEAL_MARGIN = 8;

}  // namespace

Scroll::Scroll() {
  set_clip(true);
  set_touch(Touch::PASS);
}

std::span<const std::string_view> Scroll::kinds() const {
  static constexpr std::string_view KINDS[] = {"Scroll", "ScrollBar"};
  return KINDS;
}

void Scroll::set_axes(bool across, bool down) {
  axes_[0] = across;
  axes_[1] = down;
  content_changed();
}

void Scroll::set_drag_slack(double units) {
  slack_ = units;
}

// ---- Layout

double Scroll::bar() const {
  return look(Look::BAR) + look(Look::BAR_GAP);
}

// What the bars leave of it.
Vec2 Scroll::room() const {
  return size() - Vec2(barred_[1] ? bar() : 0, barred_[0] ? bar() : 0);
}

double Scroll::content_width() const {
  double width = 0;
  for (Control* child : arranged_children()) width = std::max(width, child->minimum_width());
  // A direction that scrolls asks for no room. The bar down the side is counted even while hidden,
  // so its appearing takes nothing from the children's minimum.
  return axes_[0] ? 0 : width + (axes_[1] ? bar() : 0);
}

double Scroll::content_height(double width) const {
  if (axes_[1]) return 0;
  double height = 0;
  for (Control* child : arranged_children())
    height = std::max(height, child->minimum_height(fitted_width(*child, width)));
  return height + (axes_[0] ? bar() : 0);
}

void Scroll::arrange() {
  const std::vector<Control*> children = arranged_children();
  // A bar takes room, which may make the other one necessary.
  barred_[0] = barred_[1] = false;
  Vec2 room;
  // Bars are only added in this loop, so it cannot flip between two answers. With bars of 10 in
  // 200 × 100 and content of 195 × 150, the first pass adds the one down, the second finds 195 in
  // 190 and adds the one across, the third measures with both.
  for (int pass = 0; pass < 3; ++pass) {
    room = glm::max(this->room(), Vec2(0.0));
    content_ = {0, 0};
    for (Control* child : children) {
      const double width = axes_[0] ? std::max(room.x, child->minimum_width()) : room.x;
      content_ = glm::max(content_, Vec2(width, child->minimum_height(fitted_width(*child, width))));
    }
    const bool across = axes_[0] && content_.x > room.x + 0.5, down = axes_[1] && content_.y > room.y + 0.5;
    if (across <= barred_[0] && down <= barred_[1]) break;
    barred_[0] = barred_[0] || across;
    barred_[1] = barred_[1] || down;
  }
  content_ = glm::max(content_, room);

  offset_ = glm::clamp(offset_, Vec2(0.0), farthest());
  const double pixel = surface() ? 1 / surface()->scale() : 1;  // whole pixels keep the text still
  // Only the position is rounded; offset_ keeps its fraction, so slow movements still add up.
  const Vec2 corner = -glm::round(offset_ / pixel) * pixel;
  for (Control* child : children) put(*child, Rect::at(corner, content_));
  redraw();
}

Vec2 Scroll::farthest() const {
  return glm::max(content_ - room(), Vec2(0.0));
}

void Scroll::set_offset(const Vec2& offset) {
  glide_.stop();
  if (offset_ == offset) return;
  // Not clamped yet: until arrange() runs, offset() returns it as given.
  offset_ = offset;
  content_changed();
}

void Scroll::move_by(const Vec2& units) {
  const Vec2 next = glm::clamp(offset_ + units, Vec2(0.0), farthest());
  if (next == offset_) return;
  offset_ = next;
  arrange();
}

void Scroll::show(const Control& below) {
  if (!tree()) return;
  tree()->after_layout(this, [this, target = Handle<const Control>(&below)] {
    if (!target || !target->is_below(*this)) return;
    const Rect shown = target->screen_rect(), own = screen_rect();
    const double scale = own.size().y / std::max(size().y, 1.0);
    // Screen distances become units of this control, from its upper left corner. With a room of
    // 100 and a target from 150 to 180, low is 142 and high 188, so it moves by 88; with high at
    // 300 it would stop at 142.
    const Vec2 low = (shown.low - own.low) / scale - REVEAL_MARGIN,
               high = (shown.high - own.low) / scale + REVEAL_MARGIN;
    // The beginning is more important than the end.
    move_by(glm::min(glm::max(high - room(), Vec2(0.0)), glm::max(low, Vec2(0.0))) +
            glm::min(low, Vec2(0.0)));
  });
}

void Scroll::reveal(Control& control) {
  show(control);
}

// ---- Bars

Rect Scroll::track(int axis) const {
  const double wide = look(Look::BAR);
  if (axis == 1) return {{size().x - wide, 0}, {size().x, size().y - (barred_[0] ? bar() : 0)}};
  return {{0, size().y - wide}, {size().x - (barred_[1] ? bar() : 0), size().y}};
}

Rect Scroll::grabber(int axis) const {
  Rect area = track(axis);
  const double whole = area.size()[axis], room = content_[axis] - farthest()[axis];
  // As much of the track as is visible of the content: 200 of 1000 on a track of 200 gives 40.
  // Offset 400 of 800 then lies at half of the 160 left free, so the last offset ends exactly at
  // the track's end.
  const double length =
      std::max(std::min(LEAST_GRABBER, whole), whole * room / std::max(content_[axis], 1.0));
  const double at = (whole - length) * offset_[axis] / std::max(farthest()[axis], 1e-9);
  area.low[axis] += at;
  area.high[axis] = area.low[axis] + length;
  return area;
}

void Scroll::draw_over(Canvas& canvas) {
  for (int axis = 0; axis < 2; ++axis) {
    if (!barred_[axis]) continue;
    const bool held = drag_ == (axis ? Drag::BAR_DOWN : Drag::BAR_ACROSS);
    canvas.box(track(axis), look(Look::BOX));
    const bool lit = hovered() && track(axis).contains(mouse_);
    canvas.box(grabber(axis), look(held ? Look::FILLED_PRESSED : lit ? Look::FILLED_HOVERED : Look::FILLED));
  }
}

// ---- Moving

bool Scroll::claims_drag(const Vec2& travelled) {
  // The larger part of the movement picks the axis, and a tie goes to down. With a slack of 11,
  // (5, −12) is claimed and (5, −11) is not.
  const int axis = std::abs(travelled.x) > std::abs(travelled.y) ? 0 : 1;
  if (!axes_[axis] || farthest()[axis] <= 0 || std::abs(travelled[axis]) <= slack_) return false;
  drag_ = Drag::CONTENT;
  speed_ = {0, 0};
  moved_at_ = Clock::microseconds();
  return true;
}

bool Scroll::pointer(const Pointer& event) {
  switch (event.kind) {
    case Pointer::HOVER:
      mouse_ = event.at;
      redraw();
      return false;
    case Pointer::WHEEL: {
      // A plain wheel scrolls across where down is switched off.
      const bool across = event.shift || !axes_[1];
      const Vec2 turn =
          across ? Vec2(-event.wheel.y + event.wheel.x, 0) : Vec2(event.wheel.x, -event.wheel.y);
      const Vec2 before = offset_;
      glide_.stop();
      move_by(turn * Vec2(axes_[0], axes_[1]) * NOTCH);
      return offset_ != before;
    }
    case Pointer::DOWN:
      for (int axis = 0; axis < 2; ++axis) {
        if (!barred_[axis] || !track(axis).contains(event.at) || !event.main()) continue;
        drag_ = axis ? Drag::BAR_DOWN : Drag::BAR_ACROSS;
        // Beside the grabber: bring its middle here.
        const Rect grip = grabber(axis);
        if (!grip.contains(event.at)) {
          Vec2 jump{0, 0};
          const double way = track(axis).size()[axis] - grip.size()[axis];
          // Track units become content units: with 160 free and 800 to scroll, a press 32 past the
          // middle moves by 160.
          jump[axis] = (event.at[axis] - grip.center()[axis]) * farthest()[axis] / std::max(way, 1.0);
          move_by(jump);
        }
        redraw();
        return true;
      }
      if (!event.is_finger() || farthest() == Vec2(0.0)) return false;
      drag_ = Drag::WAITING;
      travelled_ = {0, 0};
      return true;
    case Pointer::DRAG:
      if (drag_ == Drag::WAITING) {
        travelled_ += event.moved;
        // The way travelled within the slack is dropped; the content follows from the next event
        // on.
        claims_drag(travelled_);
        return true;
      }
      if (drag_ == Drag::CONTENT) {
        const std::int64_t now = Clock::microseconds();
        // At least 4 ms, or two events close together would give a huge speed. The blend takes 40
        // % of the new one: 8 units in 10 ms are 800 a second and lift the speed from 0 to 320.
        const double passed = std::max(double(now - moved_at_) * 1e-6, 0.004);
        speed_ = lerp(speed_, -event.moved / passed, 0.4);
        moved_at_ = now;
        move_by(-event.moved);
      } else if (drag_ != Drag::NONE) {
        const int axis = drag_ == Drag::BAR_DOWN;
        Vec2 way{0, 0};
        const double room = track(axis).size()[axis] - grabber(axis).size()[axis];
        way[axis] = event.moved[axis] * farthest()[axis] / std::max(room, 1.0);
        move_by(way);
      }
      return true;
    case Pointer::UP:
      // No drag event lowers speed_ while a finger rests, so the time since the last one tells a
      // rest from a flick.
      if (drag_ == Drag::CONTENT && double(Clock::microseconds() - moved_at_) < 80'000) glide();
      [[fallthrough]];
    case Pointer::CANCELLED:
      drag_ = Drag::NONE;
      redraw();
      return true;
    default:
      return false;
  }
}

// Whatever has the focus in it may need the arrows for itself.
bool Scroll::key(InputEvent& event) {
  if (event.kind != InputEvent::KEY || !event.pressed || event.ctrl || event.alt) return false;
  // Nine tenths of the visible height, so a strip of the old page stays in view. HOME and END move
  // by the whole content and rely on the clamp.
  const double page = 0.9 * (content_.y - farthest().y);
  const Vec2 before = offset_;
  glide_.stop();
  if (event.key == KeyCode::PAGE_UP || event.key == KeyCode::PAGE_DOWN)
    move_by({0, event.key == KeyCode::PAGE_UP ? -page : page});
  else if (event.key == KeyCode::HOME || event.key == KeyCode::END)
    move_by({0, event.key == KeyCode::HOME ? -content_.y : content_.y});
  else if (has_focus() && (event.key == KeyCode::UP || event.key == KeyCode::DOWN))
    move_by({0, event.key == KeyCode::UP ? -NOTCH : NOTCH});
  return offset_ != before;
}

void Scroll::glide() {
  const Vec2 from = offset_, to = glm::clamp(offset_ + speed_ * GLIDE_REACH, Vec2(0.0), farthest());
  if (length(to - from) < 2) return;
  // move_by() takes distances, so the step is measured from where the offset is now. set_offset()
  // would stop the very tween that runs this.
  glide_ = tween(*this).run(
      GLIDE_SECONDS, [this, from, to](double t) { move_by(lerp(from, to, t) - offset_); }, Ease::CUBIC_OUT);
}

}  // namespace tess
