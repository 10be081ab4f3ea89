/*
 * Lists a menu's items as large buttons in a layer above the button they came from, and hands the
 * choice back to the menu. Opening leaves a handle to the sheet as a mark on the menu, by which
 * the sheet is found again, and then builds the controls. The scrim, the close button, Escape,
 * hiding and a choice all end in close(), which removes the mark and frees the sheet. Source and
 * menu are held by handles, since either may vanish while the sheet stands.
 */
#include "ui/kit/touch_menu_sheet.hpp"

#include "engine/scene/marks.hpp"
#include "engine/scene/tree.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/surface.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr double MARGIN = 12, WIDEST = 430;
constexpr double HEADER = 74, ENTRY = 55;  // heights with all that belongs to them
constexpr double BUTTON = 44, ENTRY_BUTTON = 48;
constexpr Color SCRIM{0.02, 0.03, 0.03, 0.7};
constexpr const char* MARK = "touch_sheet";

}  // namespace

TouchMenuSheet* TouchMenuSheet::of(const PopupMenu& menu) {
  const Handle<TouchMenuSheet>* sheet = menu.marks().find<Handle<TouchMenuSheet>>(MARK);
  return sheet ? sheet->get() : nullptr;
}

void TouchMenuSheet::open(Button& source, PopupMenu& menu) {
  TouchMenuSheet& sheet = source.add<TouchMenuSheet>({}, source, menu);
  menu.marks().set(MARK, Handle<TouchMenuSheet>(sheet));
  menu.leaving_tree.connect(&sheet, &TouchMenuSheet::close);
  sheet.build();
}

// One above the source's own layer, and at least the order for menus, so that a menu opened from a
// high dialog still lies over it.
TouchMenuSheet::TouchMenuSheet(Button& source, PopupMenu& menu)
    : Layer(std::max<int>(UI::MENU, Layer::of(source) + 1)), source_(source), menu_(menu) {
  join(GROUP);
}

void TouchMenuSheet::build() {
  Button& scrim = add<Button>("scrim");
  scrim.fill_parent();
  scrim.set_focus(Focus::NONE);
  for (LookEntry<BoxStyle> state : {Look::BOX, Look::BOX_HOVERED, Look::BOX_PRESSED})
    scrim.set(state, {.fill = SCRIM});
  scrim.pressed.connect(this, &TouchMenuSheet::close);

  ScreenFrame& frame = add<ScreenFrame>("frame", MARGIN, false);
  frame.set_theme(UI::theme());
  card_ = &UI::panel(frame.add<Center>());
  Column& column = UI::column(*card_);
  Row& header = UI::row(column);
  // A picker shows its value; the caption beside it says what is being chosen.
  std::string caption = source_->spoken_name();
  if (caption.empty() && !dynamic_cast<OptionPicker*>(source_.get())) caption = source_->text();
  Label& title = UI::label(header, caption.empty() ? "选择" : caption);
  title.set_ellipsis(true);
  title.expand(true, false);
  Button& end = header.add<Button>("close", "关闭");
  end.set_minimum_size({0, BUTTON});
  end.pressed.connect(this, &TouchMenuSheet::close);

  scroll_ = &UI::form_scroll(column);
  scroll_->set_drag_slack(10);
  Column& list = UI::column(*scroll_);
  for (std::size_t i = 0; i < menu_->items().size(); ++i) add_entry(list, menu_->items()[i], int(i));
  // Only now, because fit() uses card_ and scroll_, which must both exist.
  frame.resized.connect(this, &TouchMenuSheet::fit);
  fit();
  end.grab_focus();
}

void TouchMenuSheet::add_entry(Column& list, const PopupMenu::Item& item, int index) {
  using Kind = PopupMenu::Item::Kind;
  if (item.kind == Kind::SEPARATOR) {
    UI::label(list, item.text);
    return;
  }
  const bool marked = item.kind == Kind::TICK || item.kind == Kind::RADIO;
  const char* mark = !marked ? "" : item.ticked ? "✓  " : "○  ";
  Button& entry = list.add<Button>({}, mark + item.text);
  entry.set_minimum_size({0, ENTRY_BUTTON});
  entry.set_align(Align::BEGIN);
  entry.set_ellipsis(true);
  entry.set_touch(Touch::PASS);
  entry.set_icon(item.icon);
  entry.set_disabled(item.disabled);
  // Index and id are copied, as the item itself may have moved or gone by the time of the press.
  entry.pressed.connect(this, [this, index, id = item.id] { choose(index, id); });
}

// As wide as a phone held upright, and no higher than the safe part of the screen.
void TouchMenuSheet::fit() {
  const Vec2 safe = UI::safe_rect().grown(-MARGIN).size();
  const double wanted = double(menu_ ? menu_->items().size() : 0) * ENTRY;
  card_->set_minimum_size({std::min(WIDEST, safe.x), 0});
  // With a safe height of 400, five items want 275 and get it; ten want 550 and get 400 - 74 =
  // 326, and the rest is scrolled to. The list is never lower than one button of 44.
  scroll_->set_minimum_size({0, std::max(BUTTON, std::min(safe.y - HEADER, wanted))});
}

void TouchMenuSheet::choose(int index, int id) {
  // close() frees this sheet, so what is needed afterwards is taken into locals first.
  const Handle<PopupMenu> menu = menu_;
  const bool allowed = source_ && !source_->disabled();
  close();
  if (!menu || !allowed) return;
  const std::vector<PopupMenu::Item>& items = menu->items();
  // If an item was inserted before the one with id 7 at index 2, the id there no longer fits and
  // index_of(7) gives 3. While the index still fits it is kept, which tells items with equal ids
  // apart. A negative index means that the item is gone, and nothing is chosen.
  if (index >= int(items.size()) || items[index].id != id) index = menu->index_of(id);
  if (index >= 0) menu->choose(std::size_t(index));
}

void TouchMenuSheet::close() {
  // Only when the mark still names this sheet, so that a later sheet of the same menu keeps its
  // own.
  if (menu_ && of(*menu_) == this) menu_->marks().remove(MARK);
  free();
}

void TouchMenuSheet::raw_input(InputEvent& event) {
  if (!visible_in_tree() || !event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  close();
}

void TouchMenuSheet::shown() {
  // A sheet that was merely hidden would still count in menu_open() and keep its menu from opening
  // again.
  if (!visible_in_tree()) close();
}

}  // namespace tess
