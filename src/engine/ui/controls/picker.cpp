/*
 * Provides two buttons that open a PopupMenu below themselves. MenuButton announces the opening
 * first, so its menu can be filled at that moment. OptionPicker keeps its entries as the menu's
 * radio items and stores only the selected index; show copies that index into the ticks, the icon
 * and the button text. A choice in the menu comes back through take, which emits chosen, while
 * select from code does not.
 */
#include "engine/ui/controls/picker.hpp"

#include <cmath>

namespace tess {

// ---- Menu button

MenuButton::MenuButton(std::string_view text) : Button(text), menu_(add<PopupMenu>("menu")) {}

std::span<const std::string_view> MenuButton::kinds() const {
  static constexpr std::string_view KINDS[] = {"MenuButton", "Button"};
  return KINDS;
}

void MenuButton::act() {
  // Handlers that run during act may delete the button, so the handle is checked before each
  // further step.
  const Handle<MenuButton> self = this;
  Button::act();
  if (self) about_to_open.emit();
  if (self) menu_.open_below(*this);
}

// ---- Option picker

OptionPicker::OptionPicker() : menu_(add<PopupMenu>("menu")) {
  set_align(Align::BEGIN);
  menu_.chosen_index.connect(this, &OptionPicker::take);
}

std::span<const std::string_view> OptionPicker::kinds() const {
  static constexpr std::string_view KINDS[] = {"OptionPicker", "Button"};
  return KINDS;
}

void OptionPicker::add_entry(std::string_view text, TextureRef icon) {
  // Radio items let the menu light the ticked entry when it opens.
  menu_.insert_item(menu_.items().size(),
                    {.text = std::string(text), .kind = PopupMenu::Item::RADIO, .icon = std::move(icon)});
  content_changed();
}

void OptionPicker::set_entries(const std::vector<std::string>& texts) {
  menu_.clear_items();
  for (const std::string& text : texts) add_entry(text);
  // The selection is kept by index, not by text: index 2 survives a new list of three entries and
  // becomes −1 with a list of two. This call also refreshes the button, which add_entry leaves
  // alone.
  select(selected_ < entry_count() ? selected_ : -1);
}

void OptionPicker::set_entry_text(int index, std::string_view text) {
  menu_.set_item_text(std::size_t(index), text);
  show();
}

void OptionPicker::set_entry_disabled(int index, bool disabled) {
  menu_.set_item_disabled(std::size_t(index), disabled);
}

void OptionPicker::set_placeholder(std::string_view text) {
  placeholder_ = text;
  show();
}

void OptionPicker::select(int index) {
  // An index past the end or below −1 selects nothing: with three entries, both 3 and −5 give −1.
  selected_ = index < entry_count() ? std::max(index, -1) : -1;
  show();
}

void OptionPicker::show() {
  for (int i = 0; i < entry_count(); ++i) menu_.set_item_ticked(std::size_t(i), i == selected_);
  const PopupMenu::Item* item = selected_ >= 0 ? &menu_.items()[selected_] : nullptr;
  set_icon(item ? item->icon : nullptr);
  // The placeholder needs at least one entry; an empty picker shows no text.
  set_text(item ? item->text : entry_count() > 0 ? placeholder_ : std::string());
  content_changed();
}

void OptionPicker::take(int index) {
  if (index == selected_) return;
  // Selected before the signal, so handlers already read the new index from selected.
  select(index);
  chosen.emit(index);
}

void OptionPicker::act() {
  const Handle<OptionPicker> self = this;
  Button::act();
  if (self) menu_.open_below(*this);
}

double OptionPicker::content_width() const {
  const double own = Button::content_width();
  if (flexible()) return own;
  double longest = 0;
  for (const PopupMenu::Item& item : menu_.items())
    longest = std::max(longest, tess::text_width(look(Look::FONT), item.text, look(Look::FONT_SIZE)));
  const double shown = tess::text_width(look(Look::FONT), text(), look(Look::FONT_SIZE));
  // The button's own width includes the text shown now, which is exchanged for the longest one. 80
  // in all with 40 shown and 70 longest gives 110, so the width does not jump with the selection.
  return std::ceil(own + longest - shown);
}

Color OptionPicker::text_color() const {
  return selected_ < 0 && !disabled() ? look(Look::PLACEHOLDER) : Button::text_color();
}

void OptionPicker::draw_marks(Canvas& canvas, const Rect& area) {
  const Vec2 tip{area.high.x - 7, area.center().y + 2.5};
  canvas.polyline(std::array{tip + Vec2(-5, -5), tip, tip + Vec2(5, -5)}, text_color(), 1.6);
}

}  // namespace tess
