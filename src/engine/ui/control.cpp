/*
 * Measures, places and styles a control in the interface tree. Changes to its anchors, offsets or
 * limits call content_changed(), which drops the measured minimums from here upwards and marks the
 * way for a new layout. That layout comes down later through set_rect() and arrange(), which ask a
 * child for its width first and then for the height at that width. Theme values come from a cached
 * chain of Looks, and the kind_ hooks bind the control to its surface and release it again.
 */
#include "engine/ui/control.hpp"

#include <algorithm>
#include <cmath>

#include "engine/ui/interface.hpp"

namespace tess {

Control::~Control() = default;

// ---- Place

void Control::place(const Sides& anchors, const Sides& offsets) {
  if (anchors_ == anchors && offsets_ == offsets) return;
  anchors_ = anchors;
  offsets_ = offsets;
  content_changed();
}

void Control::center_in_parent(const Vec2& size) {
  const Vec2 half = size * 0.5;
  set_growth(Align::CENTER, Align::CENTER);
  place({0.5, 0.5, 0.5, 0.5}, {-half.x, -half.y, half.x, half.y});
}

// Measured from the anchored rectangle, since position_ may be grown or out of date until the next
// layout. All four offsets shift alike: with anchors at 0, offsets 10, 10, 110, 40 and the new
// position 30, 10 give 30, 10, 130, 40.
void Control::set_position(const Vec2& position) {
  const Rect now = anchored(room_above());
  const Vec2 moved = position - now.low;
  place(anchors_, {offsets_.left + moved.x, offsets_.top + moved.y, offsets_.right + moved.x,
                   offsets_.bottom + moved.y});
}

void Control::set_size(const Vec2& size) {
  const Rect now = anchored(room_above());
  const Vec2 more = size - now.size();
  place(anchors_, {offsets_.left, offsets_.top, offsets_.right + more.x, offsets_.bottom + more.y});
}

void Control::set_growth(Align across, Align down) {
  growth_[0] = across;
  growth_[1] = down;
  content_changed();
}

void Control::set_fit(Fit across, Fit down) {
  fit_[0] = across;
  fit_[1] = down;
  content_changed();
}

void Control::expand(bool across, bool down) {
  expand_[0] = across;
  expand_[1] = down;
  content_changed();
}

void Control::set_stretch(double share) {
  stretch_ = std::max(share, 0.0);
  content_changed();
}

Vec2 Control::room_above() const {
  if (const Control* above = control_above()) return above->size_;
  return surface_ ? surface_->size() : Vec2{0, 0};
}

Rect Control::anchored(const Vec2& room) const {
  return {Vec2(anchors_.left, anchors_.top) * room + offsets_.corner(),
          Vec2(anchors_.right, anchors_.bottom) * room + Vec2(offsets_.right, offsets_.bottom)};
}

// Width is settled before height, because wrapped text depends on it. If the offsets leave 100 and
// 140 is needed, CENTER moves the low side back by 20 and the high side on by 20, BEGIN takes all
// 40 from the low side, and END leaves the low side alone.
void Control::put_by_anchors(const Rect& room) {
  Rect rect = anchored(room.size()).moved(room.low);
  auto grow = [](double& low, double& high, double least, Align growth) {
    const double lacking = least - (high - low);
    if (lacking <= 0) return;
    const double before = growth == Align::BEGIN ? 1 : growth == Align::CENTER ? 0.5 : 0;
    low -= lacking * before;
    high = low + least;
  };
  grow(rect.low.x, rect.high.x, minimum_width(), growth_[0]);
  grow(rect.low.y, rect.high.y, minimum_height(rect.high.x - rect.low.x), growth_[1]);
  set_rect(rect);
}

// ---- Size

void Control::set_minimum_size(const Vec2& size) {
  if (own_minimum_ == size) return;
  own_minimum_ = size;
  content_changed();
}

void Control::set_maximum_size(const Vec2& size) {
  if (maximum_ == size) return;
  maximum_ = size;
  content_changed();
}

// Hidden and detached controls hear nothing of their children's changes, so they remember no answer.
double Control::minimum_width() const {
  // The own minimum beats the maximum: with content 200 and maximum 120 the answer is 120, but an
  // own minimum of 150 raises it to 150.
  if (least_width_ < 0 || !visible_in_tree())
    least_width_ = std::min(std::max(own_minimum_.x, content_width()), std::max(maximum_.x, own_minimum_.x));
  return least_width_;
}

double Control::minimum_height(double width) const {
  if (width > maximum_.x)  // nobody makes it wider, so its text wraps sooner
    width = std::min(width, std::max(maximum_.x, minimum_width()));
  // Remembers the answer for one width only; another width measures the content again and replaces
  // it.
  if (least_height_.x != width || !visible_in_tree())
    least_height_ = {width, std::min(std::max(own_minimum_.y, content_height(width)),
                                     std::max(maximum_.y, own_minimum_.y))};
  return least_height_.y;
}

Vec2 Control::minimum_size() const {
  const double width = minimum_width();
  return {width, minimum_height(width)};
}

double Control::content_width() const {
  return 0;
}

double Control::content_height(double) const {
  return 0;
}

// Lays nothing out itself. Each control on the way up has to be marked, since set_rect() stops at
// one that has neither a new size nor this mark. The way ends at a floating control, which is
// still marked, so its content does not disturb the page around it.
void Control::content_changed() {
  for (Control* control = this; control; control = control->control_above()) {
    control->least_width_ = -1;
    control->least_height_.x = -1;
    control->disarranged_ = true;
  }
  if (surface_) surface_->disarranged_ = true;
}

void Control::arrange() {
  for (Control* child : arranged_children()) child->put_by_anchors(bounds());
}

// Offsets count only between the two sides of the parent: a child that hangs on one side may reach beyond.
double Control::anchored_room(const Control& child, int axis, double needed) {
  const Sides& anchors = child.anchors_;
  const Sides& offsets = child.offsets_;
  // A child that spans the parent loses both margins: needing 100 with offsets 20 and -20 it asks
  // for 140. One anchored to the near side with offset 30 asks for 130; other anchors add nothing.
  const bool spans = axis == 0 ? anchors.right - anchors.left == 1 : anchors.bottom - anchors.top == 1;
  const double inset = axis == 0 ? offsets.left - offsets.right : offsets.top - offsets.bottom;
  const double end =
      axis == 0 ? (anchors.right == 0 ? offsets.left : 0) : (anchors.bottom == 0 ? offsets.top : 0);
  return needed + (spans ? inset : end);
}

double Control::fitted_width(const Control& child, double slot) {
  return child.fit_[0] == Fit::FILL ? std::max(slot, child.minimum_width()) : child.minimum_width();
}

void Control::put(Control& child, const Rect& slot) {
  const Vec2 room = slot.high - slot.low;
  const double width =
      std::min(fitted_width(child, room.x), std::max(child.maximum_.x, child.minimum_width()));
  const double least = child.minimum_height(width);
  const double height =
      child.fit_[1] == Fit::FILL ? std::max(std::min(room.y, child.maximum_.y), least) : least;
  const Vec2 size{width, height};
  Vec2 corner = slot.low;
  for (int axis = 0; axis < 2; ++axis) {
    const double rest = room[axis] - size[axis];
    const Fit fit = child.fit_[axis];
    // FILL has room left over when a maximum holds the child back, or rounding does; it is then
    // centered. A slot of 100 and a child of 61 leave 39, so it starts 19 in. With too little room
    // FILL keeps the low corner, while CENTER reaches out on both sides and END on the low one.
    if (fit == Fit::CENTER || (fit == Fit::FILL && rest > 0)) corner[axis] += std::floor(rest / 2);
    if (fit == Fit::END) corner[axis] += rest;
  }
  child.set_rect(Rect::at(corner, size));
}

void Control::set_rect(const Rect& rect) {
  const Vec2 size = glm::max(rect.high - rect.low, Vec2(0.0));
  const bool sized = size != size_, moved = rect.low != position_;
  position_ = rect.low;
  size_ = size;
  if (surface_ && (sized || moved || disarranged_)) surface_->note_placed(*this, moved, sized);
  if (sized) stale_ = true;
  // A control that has only moved can stop here, because its children's positions are relative to
  // it.
  if (!sized && !disarranged_) return;
  // Cleared before arrange(), so that a change reported while the children are being placed stays
  // marked for the next layout.
  disarranged_ = false;
  arrange();
}

std::vector<Control*> Control::arranged_children() const {
  std::vector<Control*> result;
  for (Node* node : children())
    if (auto* child = dynamic_cast<Control*>(node); child && child->visible() && !child->floating_)
      result.push_back(child);
  return result;
}

// Null as well when the parent is a node of another sort, which therefore starts a new layout
// root; the search for themes does pass through such nodes.
Control* Control::control_above() const {
  return floating_ ? nullptr : dynamic_cast<Control*>(parent());
}

// ---- Look

void Control::set_scale(double scale, const Vec2& pivot) {
  scale_ = scale;
  pivot_ = pivot;
  if (surface_) surface_->changed_ = true;
}

// Shares the alpha of the tint with set_tint(), so whichever is called last decides it.
void Control::set_opacity(double opacity) {
  set_tint(tint_.with_alpha(clamp(opacity, 0, 1)));
}

void Control::set_tint(const Color& factors) {
  if (tint_ == factors) return;
  tint_ = factors;
  if (surface_) surface_->changed_ = true;
}

void Control::set_clip(bool clip) {
  clip_ = clip;
  if (surface_) surface_->changed_ = true;
}

void Control::redraw() {
  stale_ = true;
  if (surface_) surface_->changed_ = true;
}

void Control::set_theme(std::shared_ptr<const Theme> theme) {
  if (theme_ == theme) return;
  theme_ = std::move(theme);
  look_changed();
  // The controls below may have this theme, or the lack of one, in their cached chains, which
  // would not notice the change by themselves.
  walk([](Node& node) {
    if (auto* control = dynamic_cast<Control*>(&node)) control->look_changed();
  });
}

void Control::set_variation(std::string_view variation) {
  if (variation_ == variation) return;
  variation_ = variation;
  look_changed();
}

void Control::look_changed() {
  chain_edition_ = 0;
  content_changed();
  redraw();
}

TextLook Control::text_look(const Color& color) const {
  return {color,
          look(Look::OUTLINE),
          look(Look::TEXT_OUTLINE),
          look(Look::TEXT_SHADOW),
          {look(Look::SHADOW_X), look(Look::SHADOW_Y)}};
}

std::span<const std::string_view> Control::kinds() const {
  static constexpr std::string_view KINDS[] = {"Control"};
  return KINDS;
}

const std::vector<const Looks*>& Control::looks_chain() const {
  if (in_tree() && chain_edition_ == Theme::edition())
    return chain_;  // detached, the themes above may go unseen
  chain_edition_ = Theme::edition();
  // The order decides, as look() takes the first hit: own values, then the themes from the nearest
  // upwards, each with variation, kinds and common values, and the standard theme last. So even a
  // common value of a near theme beats a Button value of a farther one.
  chain_.assign(1, &own_looks_);
  auto add = [&](const Theme& theme) {
    auto add_kind = [&](std::string_view kind) {
      if (const Looks* looks = theme.find(kind)) chain_.push_back(looks);
    };
    if (!variation_.empty()) add_kind(variation_);
    for (std::string_view kind : kinds()) add_kind(kind);
    chain_.push_back(&theme.common());
  };
  for (const Node* node = this; node; node = node->parent())
    if (const auto* control = dynamic_cast<const Control*>(node); control && control->theme_)
      add(*control->theme_);
  add(*Theme::standard());
  return chain_;
}

// ---- On the screen

Vec2 Control::to_screen(const Vec2& point) const {
  Vec2 result = point;
  // Each round turns the point into the coordinates of the control above, scaling about the pivot.
  // With position 100, size 200, pivot 0.5 and scale 2, the point 0 becomes 100 + 100 - 200 = 0.
  for (const Control* control = this; control; control = control->control_above()) {
    const Vec2 pivot = control->pivot_ * control->size_;
    result = control->position_ + pivot + (result - pivot) * control->scale_;
  }
  return result;
}

Vec2 Control::from_screen(const Vec2& point) const {
  // Scaling and shifting are all that happens on the way up, so two points describe the whole
  // mapping. The tiny lower bound avoids a division by zero at scale 0.
  const Vec2 corner = to_screen({0, 0}), along = to_screen({1, 1}) - corner;
  return (point - corner) / glm::max(along, Vec2(1e-9));
}

Rect Control::screen_rect() const {
  return {to_screen({0, 0}), to_screen(size_)};
}

bool Control::covers(const Vec2& screen_point) const {
  return bounds().contains(from_screen(screen_point));
}

// ---- Pointer and keys

bool Control::hovered() const {
  return surface_ && surface_->interface() && surface_->interface()->hovered() == this;
}

void Control::set_focus(Focus focus) {
  focus_ = focus;
  if (focus == Focus::NONE) release_focus();
}

void Control::grab_focus() {
  if (surface_ && surface_->interface()) surface_->interface()->set_focused(this);
}

void Control::release_focus() {
  // has_focus() has already made sure that surface and interface exist.
  if (has_focus()) surface_->interface()->set_focused(nullptr);
}

bool Control::has_focus() const {
  return surface_ && surface_->interface() && surface_->interface()->focused() == this;
}

bool Control::shows_focus() const {
  return has_focus() && surface_->interface()->focus_shown();
}

// ---- In the tree

void Control::kind_entered() {
  Control* above = control_above();
  // Taken from the control above, which must have entered first. Only a control with none above,
  // which includes floating ones, looks for the surface and registers there.
  surface_ = above ? above->surface_ : ControlSurface::of(*this);
  chain_edition_ = 0;
  stale_ = true;
  if (!above && surface_) surface_->add(*this);
  content_changed();
}

void Control::kind_leaving() {
  // The interface is reached through surface_, so it has to forget the control before that pointer
  // is cleared.
  if (surface_ && surface_->interface()) surface_->interface()->forget(*this);
  if (surface_) surface_->remove(*this);
  surface_ = nullptr;
}

void Control::kind_shown() {
  if (!surface_) return;
  if (!visible_in_tree() && surface_->interface()) surface_->interface()->forget(*this);
  // Asked again, because the control may have left the tree during forget(), and leaving clears
  // surface_.
  if (!surface_) return;
  if (floating_) surface_->float_changed(*this);
  surface_->changed_ = true;
  content_changed();
}

void Control::kind_processing() {
  if (!can_process() && surface_ && surface_->interface()) surface_->interface()->release(*this);
}

void Control::kind_children_changed() {
  content_changed();
  if (surface_) surface_->changed_ = true;
}

}  // namespace tess
