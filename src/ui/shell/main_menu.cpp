/*
 * Builds the home screen: a backdrop, a column of entries, an empty stage beside it and a footer.
 * ready() lays these out and then starts two tasks that go on over later frames, one for the
 * vehicle and one that reads the library ahead. build_showcase() makes the vehicle, again after
 * changed graphics or a quality test, and frame_showcase() fits it, its drawing and the caption to
 * the stage. The large entries just emit signals, so the receivers decide where they lead.
 */
#include "ui/shell/main_menu.hpp"

#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/scene/tree.hpp"
#include "engine/scene/tween.hpp"
#include "engine/system/desktop.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/ui/canvas/images.hpp"
#include "settings/compatibility.hpp"
#include "ui/kit/side_drawing.hpp"

namespace tess {

namespace {

constexpr double STAGE_MARGIN = 12;
constexpr int READING = 2000;         // µs a frame
constexpr Color INK = rgb(0x211e19);  // on the accent

// Nearly solid behind the menu, clear over the vehicle.
TextureRef backdrop_shade() {
  static const TextureRef shade = Texture::make(gradient({{0, rgb(0x0e1012).with_alpha(252 / 255.0)},
                                                          {0.24, rgb(0x111315).with_alpha(238 / 255.0)},
                                                          {0.43, rgb(0x17191b).with_alpha(66 / 255.0)},
                                                          {1, rgb(0x17191b).with_alpha(0)}}));
  return shade;
}

struct Entry {
  const char *text, *icon;
  double height, letters;
};

// The button keeps `wish` by reference, so the signal has to outlive it. Those passed here are
// members of the menu that holds the buttons.
Button& add_entry(Node& parent, const Entry& entry, Signal<>& wish) {
  Button& button = UI::with_icon(UI::button(parent, entry.text, [&wish] { wish.emit(); }), entry.icon, 24);
  button.set_align(Align::BEGIN);
  button.set(Look::GAP, 16);
  button.set_minimum_size({0, entry.height});
  UI::set_font_size(button, entry.letters);
  return button;
}

Button& add_system_entry(Node& parent, const char* text, const char* icon, UI::Action action) {
  Button& button = UI::with_icon(UI::quiet(UI::button(parent, text, std::move(action))), icon);
  button.set_align(Align::BEGIN);
  button.expand(true, false);
  return button;
}

}  // namespace

MainMenu::MainMenu() : frame_(UI::root(*this, UI::SCREEN, 26)) {}

void MainMenu::ready() {
  add_backdrop();
  Column& page = UI::column(frame_);
  page.set(Look::GAP, 9);
  Row& main = UI::row(page);
  main.set(Look::GAP, 32);
  main.expand();

  Column& menu = UI::column(main);
  menu.set(Look::GAP, 12);
  menu.set_minimum_size({330, 0});
  UI::spacer(menu, true);
  UI::label(menu, RunFacts::TITLE, 61);
  Divider& bar = UI::line(menu, UI::ACCENT, 2);
  bar.set_minimum_size({56, 2});
  bar.set_fit(Fit::BEGIN, Fit::FILL);
  add_entries(menu);
  UI::spacer(menu, true);

  stage_ = &main.add<Control>("stage");
  stage_->set_touch(Touch::IGNORE);
  stage_->expand();
  // May run before there is a vehicle. frame_showcase() then returns before it touches caption_,
  // which add_footer() has yet to set.
  stage_->placed.connect(this, &MainMenu::frame_showcase);
  add_footer(page);

  menu.set_opacity(0);
  tween(menu).glide(menu, &Control::opacity, &Control::set_opacity, 1, 0.18, Ease::SINE_OUT);
  if (!Graphics::safe_mode) present();
  read_archive();
}

// A few vehicles a frame, so that the lists of a large archive open at once.
Task MainMenu::read_archive() {
  // Zero is long past, so even the first vehicle waits for a frame. After that the time is checked
  // between vehicles: at 900 µs each, three are read by 2700 µs, and the next check waits. A
  // single slow vehicle can still overrun READING.
  std::int64_t pause = 0;
  for (const int id : Library::ids()) {
    if (Clock::microseconds() >= pause) {
      co_await next_frame();
      pause = Clock::microseconds() + READING;
    }
    Library::read_ahead(id);
  }
}

// ---- What it is made of

void MainMenu::add_backdrop() {
  Layer& layer = frame_.layer();
  if (Graphics::safe_mode) {
    layer.insert(0, std::make_unique<ColorRect>(UI::BACK)).fill_parent();
    return;
  }
  // The drawing from cover_showcase() is also inserted at 0, after this one, and so ends up
  // beneath the shade.
  layer.insert(0, std::make_unique<PictureBox>(backdrop_shade(), Scaling::STRETCH)).fill_parent();
  cover_showcase();
}

void MainMenu::cover_showcase() {
  if (drawing_) drawing_->free();
  drawing_ = frame_.layer().insert(0, std::make_unique<SideDrawing>());
  drawing_->fill_parent();
}

void MainMenu::add_entries(Node& parent) {
  Column& entries = UI::column(parent);
  entries.set(Look::GAP, 8);
  Button& workshop = UI::prominent(add_entry(entries, {"制造车间", "workshop", 65, 24}, workshop_requested));
  workshop.set(Look::ICON, INK);
  workshop.set(Look::ICON_HOVERED, INK);
  add_entry(entries, {"进入战斗", "battle", 53, 20}, battle_requested);
  add_entry(entries, {"多人对战", "crew", 53, 20}, online_requested);
  Row& system = UI::row(entries);
  add_system_entry(system, "设置", "settings", [this] { open_settings(); });
  add_system_entry(system, "退出", "exit", [] { MainLoop::quit(); });
  if (!RunFacts::has("mobile")) workshop.grab_focus();
}

void MainMenu::add_footer(Node& parent) {
  Row& footer = UI::row(parent);
  UI::label(footer, "试玩版　" + RunFacts::version(), 14, UI::MUTED);
  UI::quiet(UI::button(footer, "联系我们", [this] { open_contact(); }));
  UI::spacer(footer);
  caption_ = &UI::label(footer, "", 17);
  caption_->set_minimum_size({280, 0});
  caption_->set_align(Align::END);
  caption_->set_ellipsis(true);
  caption_->set(Look::TEXT_SHADOW, UI::BACK);
  caption_->set(Look::SHADOW_Y, 2);
}

// ---- The vehicle

// The menu comes first: it can be used before the vehicle is built.
Task MainMenu::present() {
  if (!tree()->headless()) co_await drawn_frames(3);
  co_await next_frame();
  // During the waits a quality test may have disabled the menu, or close_settings() may have built
  // the vehicle already. After a test, resume_from_quality_test() does the building.
  if (!showcase_ && can_process()) build_showcase();
}

// Replaces the present vehicle, if any, under a fresh drawing. display_ is kept once it is chosen,
// so a rebuild shows the same vehicle; while it is empty, each call asks the library again and
// preview() gets an empty Dict.
void MainMenu::build_showcase() {
  if (Graphics::safe_mode || !Screens::showcase) return;
  if (!display_) display_ = Library::showcase_entry();
  if (showcase_) showcase_->free();
  cover_showcase();
  showcase_ = add(Screens::showcase());
  // Begins before preview(), since it covers the time until `appeared` resets it. On a rebuild,
  // emplace() first ends an attempt that is still open.
  if (display_) attempt_.emplace(display_->id);
  showcase_->appeared.connect(this, [this] {
    attempt_.reset();
    tween(*drawing_)
        .glide(*drawing_, &Control::opacity, &Control::set_opacity, 0, 0.4, Ease::SINE_OUT)
        .then([this] { drawing_->free(); });
  });
  showcase_->preview(display_ ? display_->design : Dict());
  frame_showcase();
}

void MainMenu::frame_showcase() {
  // A stage of 800 by 600 leaves an area of 776 by 576, with the margin taken off each side.
  const Rect area = stage_->screen_rect().grown(-STAGE_MARGIN);
  if (drawing_) drawing_->set_place(area);
  if (!showcase_) return;
  showcase_->set_framing(area);
  caption_->set_text(display_ ? display_->name : "");
  caption_->set_tooltip(caption_->text());
}

// ---- Dialogs and settings

void MainMenu::go_back() {
  // One step back at a time: an open contact dialog goes first, then the settings decide for
  // themselves. With neither there, nothing happens.
  if (contact_ && contact_->is_open())
    contact_->close();
  else if (settings_)
    settings_->go_back();
}

// Built on the first call and merely opened again later, so the copy button keeps its changed text
// once it has been used.
void MainMenu::open_contact() {
  if (!contact_) {
    contact_ = frame_.layer().add<Dialog>("contact", false);
    contact_->set_theme(UI::theme());
    contact_->set_title("联系我们");
    contact_->set_text(RunFacts::setting("maker/contact").text());
    UI::set_font_size(contact_->text_label(), 18);
    contact_->text_label().set(Look::LINE_SPACING, 10);
    contact_->text_label().set_align(Align::CENTER);
    contact_->confirm_button().set_text("关闭");
    contact_->confirm_button().set_minimum_size({108, 48});
    if (Compatibility::bridge()) {
      Button& copy = contact_->add_button("复制崩溃诊断");
      copy.set_minimum_size({0, 48});
      copy.pressed.connect([&copy] {
        Desktop::copy(Compatibility::summary());
        copy.set_text("已复制诊断");
      });
    }
  }
  contact_->open_centered({410, 184});
}

void MainMenu::open_settings() {
  if (settings_) return;
  graphics_before_ = Graphics::current();
  settings_ = add<Settings>("settings");
  settings_->privacy_requested.connect(this, [this] { privacy_requested.emit(); });
  settings_->quality_test_requested.connect(this, [this] { quality_test_requested.emit(); });
  settings_->dismissed.connect(this, &MainMenu::close_settings);
}

// Compares the graphics with those noted at opening, so a change that was taken back costs no
// rebuild. The cleared handle lets open_settings() work again.
void MainMenu::close_settings() {
  settings_->free();
  settings_ = nullptr;
  if (Graphics::current() != graphics_before_) build_showcase();
}

// ---- Quality test

void MainMenu::suspend_for_quality_test() {
  set_mode(Mode::DISABLED);
  // Notes just the layers that are visible now, so that resuming does not show one that was hidden
  // for its own reasons.
  for (Layer* layer : below<Layer>()) {
    if (!layer->visible()) continue;
    layer->set_visible(false);
    hidden_for_test_.push_back(layer);
  }
  if (showcase_) showcase_->free();
}

void MainMenu::resume_from_quality_test(bool applied) {
  build_showcase();
  // The exchange leaves the list empty for the next test. A layer freed in the meantime has an
  // empty handle and is passed over.
  for (const Handle<Layer>& layer : std::exchange(hidden_for_test_, {}))
    if (layer) layer->set_visible(true);
  set_mode(Mode::INHERIT);
  if (settings_) settings_->refresh_quality_result(applied);
}

}  // namespace tess
