/*
 * Shows a short caption with a sound for the strongest hit offered. offer() gathers grades in
 * pending_ and schedules present() once; present() moves the grade to active_, fills and places
 * the card, and starts the motion and the cue. The motion ends in hide(), which resets active_ and
 * emits dismissed. Since active_ selects the style, it must be set before dress(), reposition()
 * and animate() run.
 */
#include "ui/kit/hit_feedback.hpp"

#include "engine/core/kind_table.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

struct Style {
  const char *title, *caption;
  Vec2 size;
  double letters;  // of the title
  Color accent;
  double outline;      // width of the stroke behind the letters
  double hold, fade;   // seconds
  double start, peak;  // scale
  double gain;         // decibels
  const char* cue;
};

// clang-format off
constexpr PerKind<HitGrade, Style> STYLES({
    {},
    {"命中！", "HIT", {168, 43}, 20, rgb(0xe9e5cb), 3,
     0.3, 0.24, 0.99, 1, -10, "assets/audio/confirm_hit.wav"},
    {"击伤目标！", "TARGET DAMAGED", {224, 53}, 26, rgb(0xffc66e), 4,
     0.56, 0.32, 0.94, 1.025, -8, "assets/audio/confirm_damaged.wav"},
    {"击毁目标！", "TARGET DESTROYED", {268, 65}, 34, rgb(0xff946d), 5,
     0.93, 0.36, 0.88, 1.05, -6, "assets/audio/confirm_destroyed.wav"},
});
// clang-format on

constexpr double HEIGHT = 0.255;  // of its middle, in shares of the safe screen from the top
constexpr double LEAST_BESIDE = 24, LEAST_WIDTH = 80;          // units
constexpr double APPEAR = 0.105, GROW = 0.125, SETTLE = 0.13;  // seconds
constexpr Color OUTLINE{0.045, 0.035, 0.022, 0.91};

// The rows of STYLES stand in the order of HitGrade. The one for NONE is empty, without texts or
// cue, so callers make sure of a real grade first.
const Style& style_of(HitGrade grade) {
  return STYLES[grade];
}

Label& line(Control& card, double letters, double outline) {
  Label& made = UI::label(card, "", letters);
  made.set_align(Align::CENTER);
  made.set_growth(Align::CENTER, Align::CENTER);
  made.set(Look::TEXT_OUTLINE, OUTLINE);
  made.set(Look::OUTLINE, outline / 2);
  return made;
}

}  // namespace

HitFeedback::HitFeedback()
    : card_(add<Control>("card")),
      title_(line(card_, 20, 3)),
      caption_(line(card_, 11, 3)),
      cue_(add<SoundPlayer>("cue")) {
  fill_parent();
  set_touch(Touch::IGNORE);
  card_.set_touch(Touch::IGNORE);
  card_.set_visible(false);
  // A strip 14 units high along the card's lower edge; dress() ends the title one unit above it.
  caption_.place({0, 1, 1, 1}, {0, -15, 0, -1});
  cue_.set_bus("UI");
}

void HitFeedback::ready() {
  resized.connect(this, &HitFeedback::reposition);
  UI::watch_cutout(*this, [this] { reposition(); });
}

// ---- What is told

void HitFeedback::offer(HitGrade grade) {
  if (grade == HitGrade::NONE) return;
  pending_ = std::max(pending_, grade);
  // Further offers before present() runs just raise pending_ and schedule nothing more.
  if (!std::exchange(scheduled_, true)) call_later(this, &HitFeedback::present);
}

void HitFeedback::clear() {
  // A call of present() that is already scheduled still comes, but finds NONE and does nothing.
  pending_ = HitGrade::NONE;
  motion_.stop();
  cue_.stop();
  hide();
}

bool HitFeedback::showing_destroyed() const {
  return visible_in_tree() && std::max(active_, pending_) == HitGrade::DESTROYED;
}

void HitFeedback::present() {
  scheduled_ = false;
  const HitGrade grade = std::exchange(pending_, HitGrade::NONE);
  // An equal or weaker hit does not restart a caption that shows, and one offered while this is
  // hidden is lost, not kept for later.
  if (grade <= active_ || !visible_in_tree()) return;
  motion_.stop();
  active_ = grade;
  dress();
  reposition();
  animate();
  cue_.set_clip(Clip::load(style_of(grade).cue));
  cue_.set_volume(style_of(grade).gain);
  cue_.play();
}

void HitFeedback::hide() {
  card_.set_visible(false);
  // Emits once for a caption that was up, not when nothing showed. A stronger grade that takes
  // over in present() does not pass here, so listeners hear of the end of the last one.
  if (std::exchange(active_, HitGrade::NONE) != HitGrade::NONE) dismissed.emit();
}

// ---- The caption

void HitFeedback::dress() {
  const Style& style = style_of(active_);
  title_.set_text(style.title);
  UI::set_font_size(title_, style.letters);
  title_.set(Look::TEXT, style.accent);
  title_.set(Look::OUTLINE, style.outline / 2);
  const double shift = style.letters / 4;  // the mark at its end fills only half of its room
  title_.place({0, 0, 1, 1}, {shift, 0, shift, -16});
  caption_.set_text(style.caption);
  caption_.set(Look::TEXT, lerp(style.accent, UI::TEXT, 0.38));
}

void HitFeedback::reposition() {
  if (active_ == HitGrade::NONE) return;
  const Rect safe = UI::safe_rect();
  Vec2 size = style_of(active_).size;
  // With a safe width of 200, the 224 of DAMAGED shrink to 176. LEAST_WIDTH comes last and wins on
  // a very narrow screen.
  size.x = std::max(LEAST_WIDTH, std::min(size.x, safe.size().x - LEAST_BESIDE));
  const Vec2 middle(safe.center().x, safe.low.y + HEIGHT * safe.size().y);
  card_.set_size(size);
  card_.set_position(glm::round(from_screen(middle) - size * 0.5));
}

void HitFeedback::animate() {
  const Style& style = style_of(active_);
  const auto scale = [](Control& card, double value) { card.set_scale(value, {0.5, 0.5}); };
  card_.set_opacity(0);
  card_.set_visible(true);
  motion_ = tween(*this);
  motion_.glide(card_, &Control::opacity, &Control::set_opacity, 1, APPEAR, Ease::CUBIC_OUT)
      .together()
      .glide_from(card_, scale, style.start, style.peak, GROW, Ease::CUBIC_OUT);
  // HIT peaks at 1 and has nothing to settle from. DESTROYED grows for 0.125 s, settles for 0.13,
  // holds for 0.93 and fades for 0.36, about 1.5 s in all.
  if (style.peak != 1) motion_.glide_from(card_, scale, style.peak, 1.0, SETTLE, Ease::SINE_IN_OUT);
  motion_.wait(style.hold)
      .glide(card_, &Control::opacity, &Control::set_opacity, 0, style.fade, Ease::SINE_IN_OUT)
      .then([this] { hide(); });
}

}  // namespace tess
