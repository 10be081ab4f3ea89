/*
 * Makes the labels, buttons, cards, pickers and dialogs of the screens, dressed in the shared
 * look. The makers add a control to the given parent and return a reference, so that the caller
 * can go on adjusting it. Larger ones rest on smaller ones: a card is a button with rows and
 * labels inside. The three kinds of dialog share one helper, which finds the layer, sets the theme
 * and has the dialog freed once it has closed.
 */
#include "ui/kit/widgets.hpp"

#include "audio/game_audio.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "engine/ui/layer.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/touch_menu.hpp"

namespace tess::UI {

namespace {

constexpr double FINGER = 44;  // units that it needs
constexpr Color SHADE{0.052, 0.064, 0.063};

void play(std::string_view cue) {
  GameAudio::get().ui(cue);
}

// A dialog lies in the layer of whoever asks. A screen itself stands in none: there it is
// the highest that the screen shows.
Node& layer_of(Node& node) {
  // Inside a layer the node itself will do, as what is added to it belongs to that layer already.
  if (node.above<Layer>()) return node;
  Layer* highest = nullptr;
  // Hidden layers are passed over, and of equal orders the later one wins: with 1, 5 and 5 it is
  // the second 5. If no layer is visible, the dialog goes into the node itself.
  for (Layer* layer : node.below<Layer>())
    if (layer->visible() && (!highest || layer->order() >= highest->order())) highest = layer;
  return highest ? *highest : node;
}

Dialog& dialog(Node& parent, std::string_view title, bool with_cancel) {
  Dialog& made = layer_of(parent).add<Dialog>({}, with_cancel);
  made.set_theme(theme());
  made.set_title(title);
  made.closed.connect_later(&made, &Dialog::free);  // it still tells the answer
  dialog_buttons(made);
  return made;
}

Column& card_content(Panel& card) {
  BoxStyle box = style(BACK, SEAM);
  box.margins = Sides::of(20, 16);
  card.set(Look::BOX, box);
  Column& content = column(card);
  content.set(Look::GAP, 10);
  return content;
}

}  // namespace

// ---- Text

Label& label(Node& parent, std::string_view text, double size, const Color& color) {
  Label& made = parent.add<Label>({}, text);
  // Set this way and not directly, so that apply_scale() finds the label and resizes it.
  set_font_size(made, size);
  made.set(Look::TEXT, color);
  return made;
}

Label& notice(Node& parent, std::string_view text, const Color& color) {
  Label& made = label(parent, text, 15, color);
  made.set_wrap(Wrap::WORDS_FIRST);
  return made;
}

// ---- Buttons

Button& button(Node& parent, std::string_view text, Action action) {
  Button& made = parent.add<Button>({}, text);
  made.set_minimum_size({FINGER, FINGER});
  if (RunFacts::has("mobile")) made.set_touch(Touch::PASS);
  made.pressed.connect([] { play("click"); });
  // Without an action the button still gives its click.
  if (action) made.pressed.connect(std::move(action));
  return made;
}

Button& prominent(Button& button) {
  button.set_variation("PrimaryAction");
  return button;
}

Button& quiet(Button& button) {
  button.set_variation("QuietAction");
  return button;
}

Button& with_icon(Button& button, std::string_view key, double most_width) {
  button.set_icon(icon(key));
  button.set(Look::ICON_WIDTH, most_width);
  return button;
}

Button& card(Node& parent, std::string_view caption, std::string_view about, TextureRef picture,
             Action action, bool wrap_title) {
  // The button's own text stays empty, because the caption goes into a label of the row below.
  // That is why the caption is also given as the spoken name.
  Button& made = button(parent, "", std::move(action));
  made.set_variation("CatalogCard");
  made.set_tooltip(about.empty() ? std::string(caption) : Text::format("%s\n%s", caption, about));
  made.set_spoken_name(caption);
  // Room for two lines of title and two of description. At the standard scale this is 32 + 26 + 52
  // = 110, the same as the fixed least; at the large one the sizes are 18 and 15, which gives 36 +
  // 30 + 52 = 118. At the small one it is 102, and 110 holds.
  const double two_lines = 2 * font_size(16) + 2 * font_size(13) + 52;
  const double least = wrap_title ? std::max(110.0, two_lines) : 79;
  made.set_minimum_size({0, least});

  Margins& margins = made.add<Margins>();
  margins.set_margins(Sides::of(8, 5));
  margins.fill_parent();
  Row& content = row(margins);
  content.set(Look::GAP, 9);
  if (picture) content.add<PictureBox>({}, std::move(picture)).set_minimum_size({68, 0});

  Column& texts = column(content);
  texts.set(Look::GAP, 2);
  texts.expand(true, false);
  texts.set_fit(Fit::FILL, Fit::CENTER);
  Label& title = label(texts, caption);
  title.set_ellipsis(true);
  title.set_wrap(Wrap::WORDS, 2);
  // How often the text wraps depends on the width, which is known only once the column has been
  // placed. A text 120 units high makes the card 130; a short one leaves it at least.
  texts.placed.connect([&made, &texts, least] {  // large letters need more lines
    constexpr double AROUND = 10;
    made.set_minimum_size({0, std::max(least, texts.minimum_height(texts.size().x) + AROUND)});
  });
  // The handler above is connected by now, so a card with nothing but a title grows as well.
  if (about.empty()) return made;
  Label& line = notice(texts, about);
  // Replaces the 15 that notice() sets; two_lines above reckons with the same 13.
  set_font_size(line, 13);
  line.set_wrap(Wrap::WORDS_FIRST, 3);
  line.set_ellipsis(true);
  return made;
}

OptionPicker& options(Node& parent, const std::vector<std::string>& entries, int active,
                      std::function<void(int)> chosen) {
  OptionPicker& made = parent.add<OptionPicker>();
  made.set_placeholder("选择…");
  made.set_entries(entries);
  made.select(active);
  made.set_wrap(Wrap::WORDS_FIRST, 2);  // names may be long, and end in what tells them apart
  made.set_ellipsis(true);
  made.set_minimum_size({0, FINGER});
  // Connected after select(), so that setting the first entry neither plays the sound nor reaches
  // the caller.
  made.chosen.connect([chosen = std::move(chosen)](int index) {
    play("choose");
    if (chosen) chosen(index);
  });
  touch_menu(made, made.menu());
  return made;
}

// ---- Layout

Panel& panel(Node& parent, const Color& color) {
  Panel& made = parent.add<Panel>();
  // A panel in the default colour keeps the box of the theme; any other gets a box of its own,
  // with a line around it.
  if (color != PANEL) made.set(Look::BOX, style(color, SEAM));
  return made;
}

Row& row(Node& parent) {
  return parent.add<Row>();
}

Column& column(Node& parent) {
  return parent.add<Column>();
}

Scroll& form_scroll(Node& parent, double bar_width) {
  Scroll& made = parent.add<Scroll>();
  made.set(Look::BAR, bar_width);
  return made;
}

void fill(Control& control) {
  control.set_fit(Fit::FILL, Fit::FILL);
  control.expand();
}

Spacer& spacer(Node& parent, bool vertical) {
  return parent.add<Spacer>({}, vertical);
}

Divider& line(Node& parent, const Color& color, double height) {
  return parent.add<Divider>({}, color, height);
}

void shade(Margins& frame, double strength) {
  Node& layer = *frame.parent();
  // Goes into the frame's parent, as inside the frame it would be held within the margins. The
  // frame must therefore have been added to a node already. Place 0 puts the shade before its
  // siblings.
  layer.insert(0, std::make_unique<ColorRect>(SHADE.with_alpha(strength))).fill_parent();
}

Column& centered_card(Node& frame, double width) {
  constexpr double LEAST_BESIDE = 28;  // free, both sides together
  Panel& card = panel(frame.add<Center>(), BACK);
  // On a safe width of 360 a card of 430 becomes 332; on 800 it keeps its 430. The width is read
  // once, when the card is made.
  card.set_minimum_size({std::min(width, safe_rect().size().x - LEAST_BESIDE), 0});
  return card_content(card);
}

Column& large_card(Node& frame, const Vec2& at_most) {
  Panel& card = panel(frame, BACK);
  card.set_maximum_size(at_most);
  return card_content(card);
}

ProgressBar& progress(Node& parent, const Color& fill, double height) {
  ProgressBar& made = parent.add<ProgressBar>();
  made.set(Look::FILLED, {.fill = fill, .radius = 2});
  made.set_touch(Touch::IGNORE);
  made.set_minimum_size({0, height});
  made.set_fit(Fit::FILL, Fit::CENTER);
  made.expand(true, false);
  return made;
}

// ---- Dialogs

void dialog_buttons(Dialog& dialog) {
  if (!RunFacts::has("mobile")) return;
  // The cancel button may be null, in a dialog without one. Each button's own width is passed back
  // unchanged, so that only the height is raised for a finger.
  for (Button* button : {&dialog.confirm_button(), dialog.cancel_button()})
    if (button) button->set_minimum_size({button->own_minimum_size().x, FINGER});
}

Dialog& message(Node& parent, std::string_view title, std::string_view text) {
  Dialog& made = dialog(parent, title, false);
  made.set_text(text);
  made.text_label().set_align(Align::CENTER);
  made.confirm_button().set_text("关闭");
  made.confirmed.connect([] { play("back"); });
  made.open_centered({410, 150});
  return made;
}

Dialog& question(Node& parent, std::string_view title, std::string_view text, std::string_view agree,
                 Action action) {
  Dialog& made = dialog(parent, title, true);
  made.set_text(text);
  made.confirm_button().set_text(agree);
  made.cancelled.connect([] { play("back"); });
  made.confirmed.connect(std::move(action));
  made.open_centered({420, 145});
  return made;
}

Dialog& vehicle_name_dialog(Node& parent, std::string_view name,
                            std::function<void(const std::string&)> apply, const NameDialog& kind) {
  Dialog& made = dialog(parent, kind.title, true);
  TextField& field = made.add<TextField>("name", name);
  field.set_limit(kind.limit);
  field.set_placeholder(kind.placeholder);
  field.keep_editing(true);
  field.set_minimum_size({0, 48});
  field.place({0, 0, 1, 0}, {2, 10, -2, 58});

  // A name of nothing but blanks counts as empty and disables the confirm button.
  const auto check = [&made](const std::string& text) {
    made.confirm_button().set_disabled(Text::trim(text).empty());
  };
  // Called once by hand for the name that the field starts with, as the signal is connected only
  // afterwards.
  check(field.text());
  field.changed.connect(&made, check);
  field.submitted.connect(&made, &Dialog::confirm);
  made.cancelled.connect([] { play("back"); });
  // The field can still be read here, because the dialog is freed only after it has closed. The
  // name is trimmed again, since check() judges the text without altering the field.
  made.confirmed.connect([&field, apply = std::move(apply)] {
    play("choose");
    apply(std::string(Text::trim(field.text())));
  });
  const bool keyboard = RunFacts::has("mobile");  // stands in the lower half
  made.open_centered({430, 146}, keyboard ? std::optional(24.0) : std::nullopt);
  field.grab_focus();
  // With the whole name selected, the first letter typed replaces it.
  field.select_all();
  return made;
}

}  // namespace tess::UI
