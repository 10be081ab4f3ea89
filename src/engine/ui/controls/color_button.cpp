/*
 * A button with a colour swatch opens a popup where a colour is picked by dragging or by typing
 * hex digits. The popup holds it as hue, saturation and value and works out red, green and blue on
 * demand, while the button keeps its own copy in `color_`. A drag or typed digits change `hsv_`
 * first and then emit `changed`, which the button answers by storing the colour and telling its
 * own listeners. Closing the popup makes the button emit `closed` with the last colour.
 */
#include "engine/ui/controls/color_button.hpp"

#include <cmath>

#include "engine/core/run_facts.hpp"

namespace tess {

namespace {

constexpr Vec2 SHADES{220, 150};
constexpr double GAP = 10, REACH = 4;  // beside the hues, which still means them

bool for_fingers() {
  return RunFacts::has("mobile");
}

double hue_height() {
  return for_fingers() ? 36 : 18;
}

// `k` is the place on the hue circle in sixths, shifted for the channel; between 1 and 3 the
// channel loses its full share. Hue 1/3 at full saturation and value gives k = 1, 5 and 3, so red
// and blue fall to 0 and green stays 1.
Color from_hsv(const Vec3& hsv) {
  const auto part = [&](double shift) {
    const double k = std::fmod(shift + hsv.x * 6, 6.0);
    return hsv.z - hsv.z * hsv.y * clamp(std::min(k, 4 - k), 0, 1);
  };
  return {part(5), part(3), part(1)};
}

Vec3 to_hsv(const Color& c) {
  const double most = std::max({c.r, c.g, c.b}), range = most - std::min({c.r, c.g, c.b});
  // Greys leave here, black too, so neither division below meets a zero.
  if (range <= 0) return {0, 0, most};
  double hue = most == c.r   ? (c.g - c.b) / range
               : most == c.g ? 2 + (c.b - c.r) / range
                             : 4 + (c.r - c.g) / range;
  // Reds that lean to blue come out negative: {1, 0, 0.5} gives -0.5, which wraps to 5.5 and ends
  // as hue 0.917.
  hue = hue < 0 ? hue + 6 : hue;
  return {hue / 6, range / most, most};
}

}  // namespace

// ---- Picker

ColorPicker::ColorPicker() : digits_(add<TextField>("digits")) {
  digits_.set_limit(7);
  if (for_fingers()) digits_.set_minimum_size({0, 44});
  digits_.keep_editing(true);
  digits_.changed.connect(this, &ColorPicker::type);
}

std::span<const std::string_view> ColorPicker::kinds() const {
  static constexpr std::string_view KINDS[] = {"ColorPicker", "Panel"};
  return KINDS;
}

void ColorPicker::set_color(const Color& color) {
  if (this->color() == color) return;
  const double hue = hsv_.x;
  hsv_ = to_hsv(color);
  if (hsv_.y == 0) hsv_.x = hue;  // greys have none: keep it for the way back
  digits_.set_text(color.hex());
  redraw();
}

Color ColorPicker::color() const {
  return from_hsv(hsv_);
}

Rect ColorPicker::shades() const {
  return Rect::at(look(Look::BOX).margins.corner(), SHADES);
}

Rect ColorPicker::hues() const {
  return Rect::at(shades().low + Vec2(0, SHADES.y + GAP), {SHADES.x, hue_height()});
}

double ColorPicker::content_width() const {
  return SHADES.x + look(Look::BOX).margins.sum().x;
}

double ColorPicker::content_height(double width) const {
  return SHADES.y + hue_height() + 2 * GAP + digits_.minimum_height(width) + look(Look::BOX).margins.sum().y;
}

void ColorPicker::arrange() {
  const double top = hues().high.y + GAP;
  // The 44 units left of the field hold the 36 wide colour sample that `draw` paints, and a space
  // of 8.
  put(digits_, Rect::at({hues().low.x + 44, top}, {SHADES.x - 44, digits_.minimum_height(SHADES.x)}));
}

void ColorPicker::draw(Canvas& canvas) {
  canvas.box(bounds(), look(Look::BOX));
  const Color hue = from_hsv({hsv_.x, 1, 1}), black{0, 0, 0}, clear{0, 0, 0, 0}, white{1, 1, 1};
  canvas.gradient(shades(), std::array{white, hue});
  // Black fades in downwards over the white-to-hue gradient, so a point's place gives its
  // saturation across and its value from the bottom up, as `pick` reads it.
  canvas.gradient(shades(), std::array{clear, black}, true);
  const Rect bar = hues();
  std::array<Color, 7> rainbow;
  // `i % 6` makes the seventh stop the same red as the first, which closes the circle.
  for (int i = 0; i < 7; ++i) rainbow[i] = from_hsv({i % 6 / 6.0, 1, 1});
  canvas.gradient(bar, rainbow);
  const Vec2 at = shades().low + Vec2(hsv_.y, 1 - hsv_.z) * SHADES;
  canvas.ring(at, 6, black, 3);
  canvas.ring(at, 6, white, 1.5);
  const double x = bar.low.x + hsv_.x * bar.size().x;
  canvas.box({{x - 3, bar.low.y - 2}, {x + 3, bar.high.y + 2}},
             {.fill = from_hsv({hsv_.x, 1, 1}), .line = white, .border = Sides::all(1.5), .radius = 2});
  const double top = digits_.position().y;
  canvas.box(Rect::at({bar.low.x, top}, {36, digits_.size().y}),
             {.fill = color(), .line = look(Look::BOX).line, .border = Sides::all(1), .radius = 2});
}

void ColorPicker::pick(const Vec2& at) {
  const Rect area = grip_ == Grip::SHADE ? shades() : hues();
  // A drag may leave the area; clamping holds the colour at the nearest edge.
  const Vec2 share = glm::clamp((at - area.low) / area.size(), Vec2(0.0), Vec2(1.0));
  // Hue stays just below 1, where `from_hsv` would wrap to the same red as 0.
  if (grip_ == Grip::SHADE)
    hsv_ = {hsv_.x, share.x, 1 - share.y};
  else
    hsv_.x = std::min(share.x, 0.9999);
  digits_.set_text(color().hex());
  redraw();
  // The button hands this colour straight back to `set_color`, which finds it unchanged and leaves
  // `hsv_` as picked.
  changed.emit(color());
}

bool ColorPicker::pointer(const Pointer& event) {
  // The area is chosen on the press and kept until release, so a drag that strays from the hues
  // into the shades still moves the hue.
  if (event.kind == Pointer::DOWN)
    grip_ = shades().contains(event.at)              ? Grip::SHADE
            : hues().grown(REACH).contains(event.at) ? Grip::HUE
                                                     : Grip::NONE;
  if (grip_ != Grip::NONE && (event.kind == Pointer::DOWN || event.kind == Pointer::DRAG)) pick(event.at);
  if (event.kind == Pointer::UP || event.kind == Pointer::CANCELLED) grip_ = Grip::NONE;
  return true;
}

void ColorPicker::type(const std::string& digits) {
  // Half-typed digits are no colour yet and leave the old one standing.
  if (!is_hex_color(digits)) return;
  const Color typed = hex_color(digits).with_alpha(1);
  hsv_ = to_hsv(typed);
  redraw();
  changed.emit(typed);
}

bool ColorPicker::key(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE) && !event.struck(KeyCode::ENTER)) return false;
  close();
  return true;
}

// ---- Button

ColorButton::ColorButton() : picker_(add<ColorPicker>("picker")) {
  picker_.changed.connect(this, [this](const Color& color) {
    set_color(color);
    changed.emit(color);
  });
  picker_.closed.connect(this, [this] { closed.emit(color_); });
}

void ColorButton::set_color(const Color& color) {
  if (color_ == color) return;
  color_ = color;
  picker_.set_color(color);
  redraw();
}

Sides ColorButton::mark_room() const {
  // With text, 28 go to the swatch and 8 keep it off the text.
  return {text().empty() ? 28.0 : 36.0, 0, 0, 0};
}

void ColorButton::draw_marks(Canvas& canvas, const Rect& area) {
  const double right = text().empty() ? area.high.x : area.low.x + 28;
  canvas.box({{area.low.x - 4, area.low.y}, {right + (text().empty() ? 4 : 0), area.high.y}},
             {.fill = disabled() ? color_.with_alpha(0.4) : color_,
              .line = box().line,
              .border = Sides::all(1),
              .radius = 2});
}

void ColorButton::act() {
  // Listeners of `pressed` and `opened` may destroy the button, so the handle is asked after both.
  const Handle<ColorButton> self = this;
  Button::act();
  if (!self || !in_tree()) return;
  opened.emit();
  if (!self) return;
  const Rect rect = screen_rect();
  // The picker starts black and the button white, and `set_color` returns early for an equal
  // colour. Setting it here makes the picker open on the button's colour even then.
  picker_.set_color(color_);
  picker_.open(Rect::at({rect.low.x, rect.high.y + 4}, {0, 0}));
}

}  // namespace tess
