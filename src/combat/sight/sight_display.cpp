/*
 * Shows the picture, reticle, compass and keys of a gun sight, and leaves decisions to whoever
 * passes in the orders. The constructor builds the parts once; later calls only change them.
 * show_device() sets what depends on the device, show_status() what changes while it is open, and
 * presses on the keys go back through orders_. The height of the keys is kept in keys_up_, which
 * can be raised to make room and falls back when the sight closes or the screen changes size.
 */
#include "combat/sight/sight_display.hpp"

#include "combat/sight/sight_reticle.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/surface.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr PerKind<Sights::Mode, std::string_view> ICONS({"battle", "night_vision", "thermal"});
constexpr PerKind<Sights::Mode, Vec3> RIMS({{0.24, 0.21, 0.15}, {0.15, 0.24, 0.2}, {0.25, 0.21, 0.17}});
constexpr Color USABLE{1, 1, 1}, UNUSABLE{0.73, 0.75, 0.72};
constexpr double ABOVE_TWO_LINES = 102;  // of what is told, and the key hints
// Factors on the viewing angle, so the larger one shows more. Their product is about 0.9996, so
// one press on each key leads back to nearly the same view.
constexpr double ZOOM_OUT = 1.225, ZOOM_IN = 0.816;

ColorRect& filter(Control& parent, std::string_view effect) {
  ColorRect& rect = parent.add<ColorRect>(effect);
  rect.set_effect(Material::make(Effect::named(effect)));
  rect.set_touch(Touch::IGNORE);
  rect.fill_parent();
  return rect;
}

}  // namespace

// ---- Compass

class SightDisplay::Compass : public Control {
 public:
  Compass() {
    set_minimum_size({166, 22});
    set_touch(Touch::IGNORE);
  }
  void turn(double degrees) {
    // Spares a redraw for turns of less than about a third of a unit on the scale. bearing_ keeps
    // the drawn value, so slow turns add up until they show.
    if (std::abs(degrees - bearing_) < 0.15) return;
    bearing_ = degrees;
    redraw();
  }

 private:
  void draw(Canvas& canvas) override {
    constexpr Color INK = rgb(0xc6cabb);
    constexpr double UNITS = 2.25, REACH = 75;  // a degree; to either side
    const double middle = size().x / 2;
    // Eight marks from here cover the 33.3° that fit to either side. At a bearing of 47° they run
    // from 10° to 80°, and the reach test below drops the one at 10°.
    const int first = int(std::floor(bearing_ / 10)) - 3;
    for (int mark = first; mark < first + 8; ++mark) {
      const double x = middle + (10 * mark - bearing_) * UNITS;
      if (std::abs(x - middle) > REACH) continue;
      const bool major = mark % 3 == 0;
      canvas.line({x, 11}, {x, major ? 17 : 14}, INK);
      if (!major) continue;
      // A remainder of a negative number is negative in C++, hence the added turn. Mark -9 gives
      // -90, then 270, and 270 / 90 = 3 picks the W below.
      const int angle = (10 * mark % 360 + 360) % 360;
      const std::string label = angle % 90 ? std::to_string(angle) : std::string(1, "NESW"[angle / 90]);
      canvas.text({x - canvas.text_width(label, 10) / 2, 9}, label, 10, INK);
    }
    const Vec2 pointer[] = {{middle, 11}, {middle + 3, 20}, {middle - 3, 20}};
    canvas.polygon(pointer, UI::ACCENT);
  }

  double bearing_ = 0;
};

// ---- Reticle

class SightDisplay::Reticle : public Control {
 public:
  Reticle() { set_touch(Touch::IGNORE); }
  void take(std::string_view kind) {
    style_ = Sights::style(kind);
    electronic_ = Sights::powered(kind);
    redraw();
  }

 private:
  void draw(Canvas& canvas) override {
    SightReticle::draw(canvas, style_, electronic_, SightReticle::unit(surface()->size()));
  }

  int style_ = 0;
  bool electronic_ = false;
};

// ---- Names

class SightDisplay::Names : public Control {
 public:
  Names() { set_touch(Touch::IGNORE); }
  void take(std::vector<Name> names) {
    // Skips the redraw only if there was nothing before either; an empty list after a full one has
    // to wipe the old names.
    if (names.empty() && names_.empty()) return;
    names_ = std::move(names);
    redraw();
  }

 private:
  void draw(Canvas& canvas) override {
    for (const Name& name : names_) {
      const TextLayout layout(shape(canvas.font(), name.text), {.size = name.size});
      canvas.text(name.middle - layout.size() / 2.0, layout, {.color = name.color, .outline = name.size / 6});
    }
  }

  std::vector<Name> names_;
};

// ---- Building

SightDisplay::SightDisplay(Orders orders)
    : orders_(std::move(orders)),
      vision_(filter(*this, "combat/sight/picture")),
      names_(add<Names>("Names")),
      glass_(filter(*this, "combat/sight/glass")),
      reticle_(add<Reticle>("Reticle")),
      instrument_(add<Panel>("SightInstrument")),
      keys_(add<Panel>("SightControls")) {
  // The parts above are created in the order in which the class declares them, whatever the order
  // of the initializer list. That also settles their order as children.
  set_theme(UI::theme());
  set_touch(Touch::IGNORE);
  fill_parent();

  instrument_.set_touch(Touch::IGNORE);
  instrument_.set(Look::BOX, UI::style({0.068, 0.09, 0.081, 0.8}, {0.52, 0.49, 0.38, 0.55}, 3));
  instrument_.set_minimum_size({324, 0});
  instrument_.place({0.5, 0, 0.5, 0}, {0, 64, 0, 113});
  instrument_.set_growth(Align::CENTER, Align::END);
  Column& column = UI::column(instrument_);
  column.set(Look::GAP, 0);
  compass_ = &column.add<Compass>("Compass");
  compass_->set_fit(Fit::CENTER, Fit::BEGIN);
  readout_ = &UI::label(column, "", 14);
  readout_->set_align(Align::CENTER);
  readout_->set_ellipsis(true);

  BoxStyle strip = UI::style({0.08, 0.106, 0.1, 0.78}, UI::SEAM, 4);
  strip.margins = Sides::all(3);
  keys_.set(Look::BOX, strip);
  keys_.set_growth(Align::CENTER, Align::BEGIN);
  add_keys();
  // A new size brings the keys back to their usual height, so keep_keys_above() has to be called
  // again to raise them.
  resized.connect(this, [this] { place_keys(ABOVE_TWO_LINES); });
  show_device(nullptr);
}

void SightDisplay::keep_keys_above(double y) {
  constexpr double GAP = 7;
  // Turns a height from the top into one from the bottom, and only ever raises the keys. On a
  // screen 1080 high, 900 gives 187 and lifts them from 102, while 1000 gives 87 and changes
  // nothing.
  if (const double up = size().y - y + GAP; up > keys_up_) place_keys(up);
}

void SightDisplay::place_keys(double up) {
  constexpr double HIGH = 50;
  keys_up_ = up;
  // Anchored to the middle of the lower edge, with no width of its own: the row gives the width
  // and grows evenly to both sides.
  keys_.place({0.5, 1, 0.5, 1}, {0, -up - HIGH, 0, -up});
}

void SightDisplay::add_keys() {
  Row& row = UI::row(keys_);
  row.set(Look::GAP, 3);
  for (std::size_t i = 0; i < modes_.size(); ++i) {
    const auto mode = Sights::Mode(i);
    modes_[i] = &row.add<TouchAction>({}, Sights::MODES[mode]);
    UI::with_icon(*modes_[i], ICONS[mode]);
    add_key(*modes_[i], {});
    // The mode is captured by value, since the loop's variable is gone by the time the key is
    // pressed.
    modes_[i]->pushed.connect(this, [this, mode] { orders_.choose_mode(mode); });
  }
  zoom_out_ = &row.add<TouchAction>({}, "−");
  zoom_in_ = &row.add<TouchAction>({}, "+");
  format_ = &row.add<TouchAction>("SightFormat");
  add_key(*zoom_out_, "降低倍率");
  add_key(*zoom_in_, "提高倍率");
  add_key(*format_, "切换宽幅与圆镜");
  zoom_out_->pushed.connect(this, [this] { orders_.zoom(ZOOM_OUT); });
  zoom_in_->pushed.connect(this, [this] { orders_.zoom(ZOOM_IN); });
  format_->pushed.connect(this, [this] { orders_.toggle_format(); });
}

void SightDisplay::add_key(TouchAction& key, std::string_view tooltip) {
  key.set_minimum_size({46, 44});
  key.set_ellipsis(false);
  key.set_tooltip(tooltip);
  // Asked anew when a press begins; without such an order the press is allowed.
  key.can_begin = [this] { return !orders_.can_press || orders_.can_press(); };
  actions_.push_back(&key);
}

// ---- Showing

void SightDisplay::show_device(const Optics::Sight* device) {
  // The names are not among these parts, so they can be shown without a sight.
  for (Control* part : std::initializer_list<Control*>{&glass_, &reticle_, &instrument_, &keys_})
    part->set_visible(device != nullptr);
  // One filter serves both night and thermal sights; a day sight shows the plain picture.
  vision_.set_visible(device && device->mode != Sights::Mode::DAY);
  if (!device) return place_keys(ABOVE_TWO_LINES);
  if (vision_.visible()) {
    vision_.effect()->set("thermal", device->mode == Sights::Mode::THERMAL);
    vision_.effect()->set("profile", Sights::profile(device->kind));
  }
  glass_.effect()->set("rim_tint", RIMS[device->mode]);
  reticle_.take(device->kind);
  show_format();
}

void SightDisplay::show_format() {
  const bool round = Preferences::live.scope_round;
  glass_.effect()->set("circular", round);
  // The key is labelled with the format that a press leads to, not with the present one.
  format_->set_text(round ? "宽幅" : "圆镜");
}

void SightDisplay::show_status(const Optics::Sight& device, const Status& status) {
  readout_->set_text(Text::format("%s  ·  %.1f×%s", device.title, status.magnification,
                                  Sights::powered(device.kind) ? "  ·  供电正常" : ""));
  if (device.mode == Sights::Mode::NIGHT) vision_.effect()->set("low_light_gain", status.light_gain);
  // The view is an angle, so its upper limit is the lowest magnification and ends zooming out. The
  // small margin absorbs rounding.
  zoom_out_->set_disabled(status.view >= status.limits.y - 0.001);
  zoom_in_->set_disabled(status.view <= status.limits.x + 0.001);
  for (std::size_t i = 0; i < modes_.size(); ++i) {
    const std::string& fault = status.faults[i];
    modes_[i]->set_on(int(device.mode) == int(i));
    // A mode with a fault is only tinted and stays pressable, so that choosing it can tell what is
    // wrong.
    modes_[i]->set_tint(fault.empty() ? USABLE : UNUSABLE);
    modes_[i]->set_tooltip(fault.empty() ? "再次点击可换同模式设备" : fault);
  }
}

void SightDisplay::show_bearing(double degrees) {
  compass_->turn(degrees);
}

void SightDisplay::show_aim(const Vec2& at) {
  reticle_.set_position(at);
}

void SightDisplay::show_names(std::vector<Name> names) {
  names_.take(std::move(names));
}

void SightDisplay::reset_gestures() {
  for (TouchAction* key : actions_) key->reset();
}

}  // namespace tess
