/*
 * Plays a timed sequence over the starting game: the mark fades in and out, then the plate rises,
 * catches a gleam and fades. Both the end of the sequence and skip() lead to reveal(), which tells
 * listeners to go on, fades the curtain and frees the layer. is_revealing_ keeps a late key or
 * touch from starting that last part again.
 */
#include "ui/shell/startup_intro.hpp"

#include "audio/game_audio.hpp"
#include "engine/core/clock.hpp"
#include "engine/scene/tree.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

constexpr std::int64_t UNSKIPPED_MS = 320;
constexpr double MOST_SCALE = 1.08, WIDTH_SHARE = 0.84, HEIGHT_SHARE = 0.73;  // of the safe area
constexpr const char* MARK = "assets/brand/logo.png";
constexpr Vec2 MARK_SIZE{360, 146};
constexpr double RISE = 22;  // of the plate, units
constexpr double GLINT_FROM = -88, GLINT_TO = 662;

// Keeps what stands in it in the middle of the screen, as large as suits it.
class IntroStage : public Control {
 public:
  IntroStage() { set_touch(Touch::IGNORE); }

 private:
  void ready() override { fit(); }
  void notice(Notice notice) override {
    if (notice == Notice::RESIZED) fit();
  }
  void fit() {
    const Rect safe = UI::safe_rect();
    // How often the plate fits into its share of the safe area, by width and by height. For 640 ×
    // 360 that is about 0.92 and 0.84, so the scale is 0.84; for 1280 × 720 both pass 1.08, which
    // then caps it.
    const Vec2 room = safe.size() * Vec2(WIDTH_SHARE, HEIGHT_SHARE) / StudioPlate::SIZE;
    set_size(StudioPlate::SIZE);
    // The position centres the unscaled size; scaling about the middle, {0.5, 0.5}, keeps it
    // centred.
    set_position(safe.center() - StudioPlate::SIZE * 0.5);
    set_scale(std::min({MOST_SCALE, room.x, room.y}), {0.5, 0.5});
  }
};

}  // namespace

StartupIntro::StartupIntro()
    : Layer(UI::INTRO),
      curtain_(add<Control>("curtain")),
      backdrop_(curtain_.add<ColorRect>("backdrop")),
      stage_(curtain_.add<IntroStage>("stage")),
      mark_(stage_.add<PictureBox>("mark", Texture::load(MARK, {.filter = Texture::Filter::MIPMAPS}))),
      plate_(stage_.add<StudioPlate>("plate")) {
  set_mode(Mode::ALWAYS);  // the access gate pauses the game
  curtain_.fill_parent();
  curtain_.set_theme(UI::theme());
  const MaterialRef steel = Material::make(Effect::named("ui/shell/startup_backdrop"));
  steel->set("steel_map", Texture::load("assets/finish/coated-steel.png", {.repeat = true}));
  backdrop_.set_effect(steel);
  backdrop_.fill_parent();
  mark_.center_in_parent(MARK_SIZE);
  // Mark and plate begin invisible, and the plate a little low, because play() glides from the
  // present values.
  mark_.set_opacity(0);
  plate_.set_position({0, RISE});
  plate_.set_opacity(0);
}

void StartupIntro::ready() {
  start_ms_ = Clock::milliseconds();
  play();
}

void StartupIntro::play() {
  const auto fade = [this](Control& control, double to, double seconds) -> Tween& {
    return sequence_.glide(control, &Control::opacity, &Control::set_opacity, to, seconds, Ease::SINE_IN_OUT);
  };
  // Assigned first, since the fade helper adds its steps to sequence_. The mark takes 1.15 s. The
  // plate's fade, rise and change of backdrop run together for 0.45 s, then come 0.9 s of gleam,
  // 0.46 s of rest and 0.26 s of fading: about 3.2 s in all.
  sequence_ = tween(*this);
  fade(mark_, 1, 0.26).wait(0.67);
  fade(mark_, 0, 0.22);
  fade(plate_, 1, 0.32)
      .together()
      .glide(plate_, &Control::position, &Control::set_position, {0, 0}, 0.38, Ease::CUBIC_OUT)
      .together()
      .run(
          0.45, [this](double t) { backdrop_.effect()->set("studio", t); }, Ease::SINE_IN_OUT)
      .then([] { GameAudio::get().workshop("snap"); })
      .glide_from(plate_, &StudioPlate::set_glint, GLINT_FROM, GLINT_TO, 0.9, Ease::SINE_IN_OUT)
      .wait(0.46);
  fade(plate_, 0, 0.26).then([this] { reveal(); });
}

void StartupIntro::skip() {
  if (is_revealing_ || Clock::milliseconds() - start_ms_ < UNSKIPPED_MS) return;
  // Stopped before revealing, or the sequence would run on and call reveal() a second time.
  sequence_.stop();
  mark_.set_visible(false);
  plate_.set_visible(false);
  reveal();
}

Task StartupIntro::reveal() {
  // Set before the signal goes out, so that input during the building of the game no longer skips.
  is_revealing_ = true;
  revealing.emit();
  // A frame is drawn first, so the time spent building does not swallow the fade. Headless runs
  // have no drawing to wait for.
  if (!tree()->headless()) co_await drawn_frames(1);
  tween(*this)
      .glide(curtain_, &Control::opacity, &Control::set_opacity, 0, 0.29, Ease::SINE_IN_OUT)
      .then([this] { free(); });
}

// Only what is let go counts: a key still held from starting the game must not skip.
void StartupIntro::raw_input(InputEvent& event) {
  const bool key = event.kind == InputEvent::KEY && !event.pressed &&
                   (event.key == KeyCode::ESCAPE || event.key == KeyCode::SPACE ||
                    event.key == KeyCode::ENTER || event.key == KeyCode::KEYPAD_ENTER);
  const bool finger = event.kind == InputEvent::TOUCH_UP && !event.cancelled;
  // A mouse event emulated from a touch is left out, as the touch itself already counts.
  const bool mouse = event.kind == InputEvent::MOUSE_BUTTON && !event.pressed && !event.emulated &&
                     event.button == MouseButton::LEFT;
  if (key) event.handled = true;
  if (key || finger || mouse) skip();
}

}  // namespace tess
