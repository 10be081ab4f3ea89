/*
 * Draws the aiming marks and places the texts that go with them. Reticle keeps a range label and a
 * loading bar as child controls, which its setters change directly, while draw() paints just the
 * cross. make_room() switches between two layouts, and the state it keeps also tells draw()
 * whether the cross is wanted.
 */
#include "combat/display/reticle.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr Color EDGE = rgb(0x25251b);  // around everything, so that it shows on any ground
constexpr double INNER = 7, OUTER = 18;

}  // namespace

Reticle::Reticle() : range_(UI::label(*this, "", 17)), loading_(UI::progress(*this, UI::ACCENT)) {
  set_touch(Touch::IGNORE);
  range_.set(Look::TEXT_OUTLINE, UI::BACK);
  range_.set(Look::OUTLINE, 2);
  range_.set_position({24, 36});
  loading_.place({0, 0, 0, 0}, {-35, 36, 35, 40});
  loading_.set_visible(false);
}

void Reticle::show_range(const std::string& text, bool old) {
  range_.set_text(text);
  range_.set(Look::TEXT, old ? UI::MUTED : UI::TEXT);
}

void Reticle::show_loading(double progress) {
  loading_.set_visible(progress < 1);
  loading_.set_value(progress);
}

void Reticle::make_room(bool for_sight) {
  // Without a real change nothing moves and no redraw is asked for, so repeated calls cost little.
  if (std::exchange(in_sight_, for_sight) == for_sight) return;
  range_.set_position(for_sight ? Vec2(82, 28) : Vec2(24, 36));
  const double bar = for_sight ? 95 : 36;
  loading_.place({0, 0, 0, 0}, {-35, bar, 35, bar + 4});
  redraw();
}

void Reticle::draw(Canvas& canvas) {
  if (in_sight_) return;
  const auto cross = [&](const Color& color, double width) {
    for (const Vec2& along : {Vec2(1, 0), Vec2(0, 1), Vec2(-1, 0), Vec2(0, -1)})
      canvas.line(along * INNER, along * OUTER, color, width);
  };
  // The wider dark stroke goes first and leaves a rim of 0.9 on either side: (3.4 - 1.6) / 2.
  cross(EDGE, 3.4);
  cross(UI::TEXT, 1.6);
}

void PredictedImpact::draw(Canvas& canvas) {
  canvas.ring({0, 0}, 5, EDGE, 3.5, 24);
  canvas.ring({0, 0}, 5, UI::ACCENT, 1.5, 24);
}

ImpactDistance::ImpactDistance() {
  set_touch(Touch::IGNORE);
  UI::set_font_size(*this, 14);
  set(Look::TEXT, UI::ACCENT);
  set(Look::TEXT_OUTLINE, rgb(0x27221b));
  set(Look::OUTLINE, 2.5);
  set_growth(Align::CENTER, Align::BEGIN);
}

void ImpactDistance::show_over(const Vec2& place, double distance, double left) {
  set_text(Text::format("弹着 %.0f m", distance));
  const Vec2 at = place - Vec2(0, 27);
  Control::place({0, 0, 0, 0}, {at.x, at.y, at.x, at.y});
  // Opaque until about 0.36 s are left, then fading evenly: 0.18 s give 0.5.
  set_opacity(std::min(1.0, 2.8 * left));
  set_visible(true);
}

}  // namespace tess
