/*
 * Lays out a share card in six forms, in the card's own units. draw() paints the ground and the
 * main photograph, then calls the layout that the settings' form picks, so panels and text lie
 * over the picture. The layouts place everything through shared helpers that work on canvas_,
 * which is set only while draw() runs. What the player has hidden is left out in those helpers,
 * apart from a few version labels that the layouts check themselves.
 */
#include "sharing/card_face.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/surface.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

using enum CardFigure;

constexpr Color TEXT = rgb(0xf4f1e8), MUTED = rgb(0xb8c1bb);
constexpr double EDGE = 36;  // free at the left
constexpr double RULE_ALPHA = 0.27;
// Seven figures for grids that hold six: with all of them shown SPEED drops out, and it moves in
// as soon as an earlier one is hidden.
constexpr CardFigure USUAL[] = {WEIGHT, ENGINE, SPECIFIC, CREW, WEAPONS, SIZE, SPEED};

// Looked up by figure, so the entries must keep the order of the enum.
constexpr PerKind<CardFigure, std::string_view> ICONS({"armor", "power", "engine", "range", "crew", "hull",
                                                       "gun", "parts", "armor", "inspect"});

}  // namespace

// shown_ points into this object's own content_, which must be initialised before it. The form is
// kept by reference and has to outlive the control.
CardFace::CardFace(const ShareCard::Form& form, Content content)
    : form_(form), content_(std::move(content)), shown_(content_.settings.shown) {
  set_theme(UI::theme());
}

void CardFace::draw(Canvas& canvas) {
  // Indexed by the settings' form without a check, so the order here must match the numbering of
  // the forms.
  constexpr decltype(&CardFace::draw_poster) LAYOUTS[] = {&CardFace::draw_standard, &CardFace::draw_blueprint,
                                                          &CardFace::draw_poster,   &CardFace::draw_community,
                                                          &CardFace::draw_interior, &CardFace::draw_minimal};
  canvas_ = &canvas;
  draw_ground();
  photograph(0, form_.main);
  (this->*LAYOUTS[content_.settings.form])();
  canvas_ = nullptr;
}

// ---- The forms

void CardFace::draw_standard() {
  header();
  canvas_->fill(Rect::at({788, 107}, {456, 494}), form_.panel);
  text({811, 168}, content_.byline.name, 36, TEXT, 410);
  text({811, 204}, content_.metrics.category, 22, form_.accent, 410);
  credit({811, 238}, 410);
  rule(811, 1220, 261);
  // Two columns 209 apart, starting at 811 and 1020, with three rows at 295, 374 and 453.
  figures({{811, 295}, 2, {209, 79}, 6}, USUAL);
  description({811, 548}, 410, 2);
  footer(1244, 666);
}

void CardFace::draw_blueprint() {
  constexpr double STEP = 24;
  const Color line{0.55, 0.8, 0.9, 0.08};
  const Rect& main = form_.main;
  // Starts one step in and stops short of the far edge, so no line runs along the picture's
  // border. The grid lies over the photograph, which draw() has already painted.
  for (double x = main.low.x + STEP; x < main.high.x; x += STEP)
    canvas_->line({x, main.low.y}, {x, main.high.y}, line);
  for (double y = main.low.y + STEP; y < main.high.y; y += STEP)
    canvas_->line({main.low.x, y}, {main.high.x, y}, line);

  header();
  text({EDGE, 113}, content_.byline.name, 33, TEXT, 720);
  credit({804, 113}, 440);
  photograph(1, form_.second);
  canvas_->fill(Rect::at({804, 452}, {440, 76}), form_.panel);
  text({824, 479}, "俯视", 16, form_.accent, 190);
  text({824, 512}, content_.metrics.category, 22, TEXT, 400);
  canvas_->fill(Rect::at({36, 548}, {1208, 84}), form_.panel);
  constexpr CardFigure ORDER[] = {SIZE, SPECIFIC, WEIGHT, ENGINE, SPEED, WEAPONS};
  // The list names six figures and the row holds five, so WEAPONS appears only when one before it
  // is hidden. Five cells of 237 from 55 end at 1240, just inside the panel.
  figures({{55, 577}, 5, {237, 68}, 5}, ORDER);
  description({409, 678}, 815, 1);
  footer(1244, 678);
}

void CardFace::draw_poster() {
  const Color shade{0.04, 0.055, 0.05};
  // Both stops have the same colour and differ in alpha alone, so the band darkens the photograph
  // without an edge where it begins.
  const Color stops[] = {shade.with_alpha(0), shade.with_alpha(0.89)};
  canvas_->gradient({{0, 396}, form_.size}, stops, true);
  text({48, 61}, RunFacts::TITLE, 23, TEXT, 320);
  canvas_->fill(Rect::at({48, 522}, {74, 3}), form_.accent);
  text({46, 595}, content_.byline.name, 57, TEXT, 1175);
  text({49, 640}, content_.metrics.category, 22, form_.accent, 480);
  credit({49, 676}, 780);
  if (shown_.version) text({1140, 669}, "v" + RunFacts::version(), 16, MUTED, 90);
  if (content_.settings.embedded) text({943, 704}, "PNG 含完整车辆蓝图", 15, MUTED, 286);
}

void CardFace::draw_community() {
  header();
  text({38, 133}, content_.byline.name, 50, TEXT, 884);
  credit({39, 174}, 884);
  canvas_->fill(Rect::at({38, 769}, {884, 356}), form_.panel);
  text({62, 817}, content_.metrics.category, 26, form_.accent, 500);
  figures({{62, 861}, 2, {251, 81}, 6}, USUAL);
  if (content_.qr) {
    // Converts the code's pixels to card units so that one of its pixels covers exactly one of the
    // surface. On a card 960 units wide drawn at 1920 pixels, a code of 580 pixels takes 290
    // units. Any other size would resample the modules and make them harder to read.
    const double side = content_.qr->width() * form_.size.x / surface()->pixels().x;
    // Placed from its right edge at 890, so a larger code grows to the left and downwards.
    canvas_->picture(content_.qr, Rect::at({890 - side, 796}, {side, side}));
    text({890 - side, 797 + side + 28}, "完整设计码", 18, MUTED, side);
  } else {
    // The code and the description compete for the same corner; the text appears only without a
    // code.
    description({577, 870}, 310, 5);
  }
  footer(922, 1166);
}

void CardFace::draw_interior() {
  header();
  text({EDGE, 109}, content_.byline.name, 31, TEXT, 670);
  credit({766, 108}, 478);
  photograph(1, form_.second);
  text({EDGE, 561}, "外观", 17, form_.accent, 140);
  text({537, 561}, "内部剖面", 17, form_.accent, 180);
  constexpr CardFigure ORDER[] = {ROOMS, BULKHEADS, LINERS, CREW, WEIGHT};
  figures({{EDGE, 590}, 5, {238, 68}, 5}, ORDER);
  description({409, 680}, 815, 1);
  footer(1244, 680);
}

void CardFace::draw_minimal() {
  header();
  text({37, 744}, content_.byline.name, 39, TEXT, 821);
  credit({38, 779}, 830);
  rule(38, 861, 801);
  // Moves on only past figures that are drawn, so a hidden one leaves no gap. With all three they
  // start at 38, 312 and 586.
  double x = 38;
  for (const CardFigure figure : {WEIGHT, ENGINE, CREW}) {
    if (!is_shown(figure)) continue;
    const auto& [label, value] = content_.metrics[figure];
    text({x, 841}, label + "  " + value, 22, form_.accent, 244);
    x += 274;
  }
  if (content_.settings.embedded) text({38, 873}, "PNG 含完整车辆蓝图", 15, MUTED, 400);
}

// ---- What they share

void CardFace::draw_ground() {
  const Rect all = Rect::at({0, 0}, form_.size);
  const Color stops[] = {form_.base.lightened(0.08), form_.base};
  canvas_->gradient(all, stops);
  if (!content_.blueprint_grid && form_.backdrop != 1) return;
  // Whole numbers, because the remainder picks out the strong lines: every fourth one, at 0, 128,
  // 256 and so on.
  constexpr int STEP = 32, STRONG = 128;
  const auto line_at = [&](int at, const Vec2& from, const Vec2& to) {
    canvas_->line(from, to, {0.52, 0.76, 0.85, at % STRONG == 0 ? 0.13 : 0.055});
  };
  for (int x = 0; x <= form_.size.x; x += STEP) line_at(x, {x, 0}, {x, form_.size.y});
  for (int y = 0; y <= form_.size.y; y += STEP) line_at(y, {0, y}, {form_.size.x, y});
}

// A missing photograph is skipped, so a layout may ask for a second one that was not taken. A
// picture that fills the whole card gets no frame.
void CardFace::photograph(std::size_t index, const Rect& area) {
  if (index >= content_.photographs.size()) return;
  canvas_->picture(content_.photographs[index], area);
  if (area.size() != form_.size) canvas_->frame(area, form_.accent.with_alpha(0.35));
}

void CardFace::header() {
  const double width = form_.size.x;
  text({EDGE, 49}, RunFacts::TITLE, 25, TEXT, 200);
  text({232, 49}, form_.name, 19, form_.accent, 260);
  if (shown_.version) text({width - 134, 49}, "v" + RunFacts::version(), 16, MUTED, 104);
  rule(EDGE, width - EDGE, 74);
}

// The rule runs 25 above the baseline. The caption starts at EDGE and may be right - 75 wide, so
// it ends 39 short of the rule's end.
void CardFace::footer(double right, double baseline) {
  rule(EDGE, right, baseline - 25);
  std::string caption = content_.settings.embedded ? "导入此 PNG 可还原整车" : RunFacts::TITLE;
  if (form_.backdrop == 1 && shown_.version)
    caption += Text::format("  ·  蓝图格式 %d", ShareBlueprint::FORMAT);
  text({EDGE, baseline}, caption, 17, MUTED, right - 75);
}

void CardFace::rule(double from, double to, double y) {
  canvas_->line({from, y}, {to, y}, form_.accent.with_alpha(RULE_ALPHA));
}

// Callers give the baseline while the canvas wants the top of the line, hence the ascent. Text
// wider than its space is cut to one line with an ellipsis.
void CardFace::text(const Vec2& baseline, std::string_view text, double size, const Color& color,
                    double width) {
  const FontRef& font = canvas_->font();
  const TextLayout line(shape(font, text), {.size = size, .width = width, .most_lines = 1, .ellipsis = true});
  canvas_->text(baseline - Vec2(0, font->ascent(size)), line, {color});
}

// A design with an origin is credited through ShareBlueprint, even when the author's name is
// empty. Without an origin an empty name draws nothing.
void CardFace::credit(const Vec2& baseline, double width) {
  const ShareMeta& by = content_.byline;
  if (!shown_.author) return;
  if (!by.origin.id.empty())
    text(baseline, ShareBlueprint::credit(by.origin, by.author, by.remix), 20, MUTED, width);
  else if (!by.author.empty())
    text(baseline, "作者 " + by.author, 20, MUTED, width);
}

void CardFace::description(const Vec2& baseline, double width, int lines) {
  constexpr double LETTERS = 18, PITCH = 24;
  if (!shown_.description) return;
  const FontRef& font = canvas_->font();
  // The spacing makes up the difference between the font's line height and PITCH, so baselines
  // stand 24 apart whatever the font.
  const TextLayout layout(shape(font, content_.byline.description),
                          {.size = LETTERS,
                           .width = width,
                           .wrap = Wrap::WORDS_FIRST,
                           .most_lines = lines,
                           .ellipsis = true,
                           .line_spacing = PITCH - font->line_height(LETTERS)});
  canvas_->text(baseline - Vec2(0, font->ascent(LETTERS)), layout, {MUTED});
}

// Fills the grid row by row in the given order. Hidden figures take no cell, and those beyond
// grid.most are dropped.
void CardFace::figures(const Grid& grid, Figures order) {
  std::size_t count = 0;
  for (const CardFigure figure : order) {
    if (!is_shown(figure) || count == grid.most) continue;
    // The remainder gives the column and the quotient the row: with two columns, the fourth figure
    // (count 3) lands in column 1 of row 1.
    const Vec2 at = grid.origin + Vec2(count % grid.columns, count / grid.columns) * grid.pitch;
    const auto& [label, value] = content_.metrics[figure];
    canvas_->picture(UI::icon(ICONS[figure]), Rect::at({at.x, at.y - 17}, {21, 21}), form_.accent);
    text(at + Vec2(28, 0), label, 16, MUTED, grid.pitch.x - 38);
    // The dimensions are set smaller than the other values, and smaller still in narrow cells: 18
    // at a pitch of 209, 22 at 237.
    const double size = figure != SIZE ? 28 : grid.pitch.x < 230 ? 18 : 22;
    text(at + Vec2(0, 35), value, size, TEXT, grid.pitch.x - 12);
    ++count;
  }
}

// A figure without a label has nothing to say for this vehicle and stays hidden whatever the
// switches are. Weight, speed, rooms, bulkheads and liners all fall under the engineer switch.
bool CardFace::is_shown(CardFigure figure) const {
  if (content_.metrics[figure].label.empty()) return false;
  switch (figure) {
    case ENGINE:
    case SPECIFIC:
      return shown_.power;
    case CREW:
      return shown_.crew;
    case SIZE:
      return shown_.dimensions;
    case WEAPONS:
      return shown_.weapons;
    default:
      return shown_.engineer;
  }
}

}  // namespace tess
