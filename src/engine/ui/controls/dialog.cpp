/*
 * A popup with an optional title bar, a text, free contents and a row of buttons at the bottom.
 * Buttons and keys both end in `confirm` or `cancel`, which close the dialog before they emit
 * their signal, unless it was told to stay open after confirming. The measuring methods and
 * `arrange` count the same title, margins and gaps, so a change to one needs the same change in
 * the other.
 */
#include "engine/ui/controls/dialog.hpp"

#include <cmath>

#include "engine/ui/surface.hpp"

namespace tess {

namespace {

constexpr double GAP = 10;  // between text, content and buttons
constexpr Color SHADE{0, 0, 0, 0.45};

}  // namespace

// `confirm_` is created inside `buttons_`, so the row has to be declared before it in the class.
Dialog::Dialog(bool with_cancel)
    : text_(add<Label>("text")),
      buttons_(add<Row>("buttons")),
      confirm_(buttons_.add<Button>("confirm", "确定")) {
  text_.set_wrap(Wrap::WORDS_FIRST);
  text_.set_visible(false);
  buttons_.set_align(Align::CENTER);
  buttons_.set(Look::GAP, 14);
  confirm_.set_minimum_size({96, 0});
  confirm_.pressed.connect(this, &Dialog::confirm);
  // Without a cancel button `cancel_` stays null, but Escape still cancels through `key`.
  if (!with_cancel) return;
  cancel_ = &buttons_.add<Button>("cancel", "取消");
  cancel_->set_minimum_size({96, 0});
  cancel_->pressed.connect(this, &Dialog::cancel);
}

std::span<const std::string_view> Dialog::kinds() const {
  static constexpr std::string_view KINDS[] = {"Dialog", "Panel"};
  return KINDS;
}

void Dialog::set_title(std::string_view title) {
  title_ = title;
  look_changed();
}

void Dialog::set_text(std::string_view text) {
  text_.set_text(text);
  // A hidden label also gives up its gap in the layout.
  text_.set_visible(!text.empty());
  content_changed();
}

Button& Dialog::add_button(std::string_view text) {
  auto button = std::make_unique<Button>(text);
  // A later button goes in directly after the confirm button, ahead of earlier ones: adding A and
  // then B gives confirm, B, A, cancel. The caller has to connect its `pressed`; the dialog does
  // not close by itself on it.
  return buttons_.insert(confirm_.index() + 1, std::move(button));
}

// ---- What it does

void Dialog::open_centered(const Vec2& size, std::optional<double> top) {
  Popup::open_centered(size + Vec2(0, title_height()), top);
  confirm_.grab_focus();
}

void Dialog::confirm() {
  // The Enter key and outside callers come here without passing the button, so its disabled state
  // is checked again.
  if (confirm_.disabled()) return;
  // Closing can run listeners that destroy the dialog; the handle tells whether there is still
  // something to emit from.
  const Handle<Dialog> self = this;
  if (!stays_open_) close();
  if (self) confirmed.emit();
}

void Dialog::cancel() {
  const Handle<Dialog> self = this;
  close();
  if (self) cancelled.emit();
}

bool Dialog::key(InputEvent& event) {
  if (event.struck(KeyCode::ESCAPE)) {
    cancel();
    return true;
  }
  if (event.struck(KeyCode::ENTER) || event.struck(KeyCode::KEYPAD_ENTER)) {
    confirm();
    return true;
  }
  return false;
}

// ---- Layout

double Dialog::title_height() const {
  // The extra 14 is the space around the title line: a line height of 20 makes a bar of 34, and
  // `draw` centres the title in it.
  return title_.empty() ? 0 : look(Look::FONT)->line_height(look(Look::FONT_SIZE)) + 14;
}

std::vector<Control*> Dialog::contents() const {
  std::vector<Control*> children = arranged_children();
  std::erase_if(children, [&](const Control* child) { return child == &text_ || child == &buttons_; });
  return children;
}

double Dialog::content_width() const {
  double width = std::max(buttons_.minimum_width(), text_.visible() ? text_.minimum_width() : 0);
  for (Control* child : contents()) width = std::max(width, anchored_room(*child, 0, child->minimum_width()));
  return std::max(width, tess::text_width(look(Look::FONT), title_, look(Look::FONT_SIZE))) +
         look(Look::BOX).margins.sum().x;
}

double Dialog::contents_height(double width) const {
  double height = 0;
  // Contents are anchored in one shared room and may overlap, so the largest need counts, not the
  // sum.
  for (Control* child : contents())
    height = std::max(height, anchored_room(*child, 1, child->minimum_height(width)));
  return height;
}

double Dialog::content_height(double width) const {
  const Sides& margins = look(Look::BOX).margins;
  const double inside = width - margins.sum().x;
  const double text = text_.visible() ? text_.minimum_height(inside) + GAP : 0;
  // The last `GAP` stands above the buttons and is counted even without contents; the text brings
  // its own.
  return title_height() + margins.sum().y + text + contents_height(inside) + GAP +
         buttons_.minimum_height(inside);
}

void Dialog::arrange() {
  const Sides& margins = look(Look::BOX).margins;
  Rect room{{margins.left, title_height() + margins.top}, size() - Vec2(margins.right, margins.bottom)};
  const double width = room.size().x, buttons = buttons_.minimum_height(width);
  put(buttons_, {{room.low.x, room.high.y - buttons}, room.high});
  // The buttons are taken off the bottom first and the text off the top next, so what remains of
  // `room` belongs to the contents.
  room.high.y -= buttons + GAP;
  if (text_.visible()) {
    // A text without contents takes the whole room above the buttons instead of its minimum
    // height.
    const bool alone = contents().empty();
    const double height = alone ? room.size().y : text_.minimum_height(width);
    put(text_, Rect::at(room.low, {width, height}));
    room.low.y += height + GAP;
  }
  for (Control* child : contents()) put_by_anchors(*child, room);
}

void Dialog::draw(Canvas& canvas) {
  const Vec2 screen = surface()->size();
  // Drawing starts at the dialog's own corner, so going back by its position reaches the corner of
  // the surface and the shade covers everything behind the box.
  canvas.fill(Rect::at(-position(), screen), SHADE);
  const BoxStyle& box = look(Look::BOX);
  canvas.box(bounds(), box);
  if (title_.empty()) return;
  const double size_now = look(Look::FONT_SIZE), height = title_height();
  canvas.box({{0, 0}, {size().x, height}}, {.fill = lerp(box.fill, look(Look::TEXT), 0.06),
                                            .line = box.line,
                                            .border = box.border,
                                            .radius = box.radius});
  // The title keeps 12 free on both sides, and one that is too long is cut with an ellipsis.
  const TextLayout title(
      shape(canvas.font(), title_),
      {.size = size_now, .width = size().x - 2 * 12, .align = Align::CENTER, .ellipsis = true});
  canvas.text(Vec2(12, (height - title.size().y) / 2), title, {look(Look::TEXT)});
}

}  // namespace tess
