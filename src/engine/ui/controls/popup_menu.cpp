/*
 * Keeps a list of items, draws it in a popup that can scroll, and reports the chosen one by id and
 * by index. Opening runs through prepare, whose signal lets handlers fill the list, then picks a
 * place and lights the ticked radio item. Pointer and keys share lit_, the highlighted item, while
 * pressed_ follows a press until its release. Submenus are child menus, so closing and choosing
 * can climb through the parents. Both indexes refer to positions in items_ and are reset whenever
 * the list changes.
 */
#include "engine/ui/controls/popup_menu.hpp"

#include <algorithm>
#include <cmath>

#include "engine/scene/tree.hpp"
#include "engine/ui/interface.hpp"

namespace tess {

namespace {

constexpr double MARK_WIDTH = 26, ARROW_WIDTH = 22, ICON_SIDE = 18;
constexpr double SIDE_MARGIN = 8;  // of the text, inside an item
constexpr double LEAST_HEIGHT = 120;
constexpr double DRAG_SLACK = 11;  // units a finger moves before the list scrolls instead of choosing

}  // namespace

PopupMenu::PopupMenu() {
  // Items half scrolled out are drawn whole and have to be cut at the menu's edge.
  set_clip(true);
}

std::span<const std::string_view> PopupMenu::kinds() const {
  static constexpr std::string_view KINDS[] = {"PopupMenu"};
  return KINDS;
}

// ---- Items

void PopupMenu::items_changed() {
  // The old indexes could now point to other items or past the end.
  lit_ = pressed_ = -1;
  content_changed();
  redraw();
}

void PopupMenu::insert_item(std::size_t index, Item item) {
  // A negative id becomes the number of items so far: with two present, the new one gets 2. After
  // an insertion further up, such an id no longer equals the index.
  if (item.id < 0) item.id = int(items_.size());
  // An index past the end appends.
  items_.insert(items_.begin() + std::ptrdiff_t(std::min(index, items_.size())), std::move(item));
  items_changed();
}

void PopupMenu::add_item(std::string_view text, int id, TextureRef icon) {
  insert_item(items_.size(), {.text = std::string(text), .id = id, .icon = std::move(icon)});
}

void PopupMenu::add_tick(std::string_view text, int id, bool ticked) {
  insert_item(items_.size(), {.text = std::string(text), .id = id, .kind = Item::TICK, .ticked = ticked});
}

void PopupMenu::add_radio(std::string_view text, int id, bool ticked) {
  insert_item(items_.size(), {.text = std::string(text), .id = id, .kind = Item::RADIO, .ticked = ticked});
}

void PopupMenu::add_separator(std::string_view title) {
  insert_item(items_.size(), {.text = std::string(title), .kind = Item::SEPARATOR});
}

PopupMenu& PopupMenu::add_submenu(std::string_view text, int id) {
  // Added as a child, which is how above_menu finds the way back up.
  PopupMenu& menu = add<PopupMenu>(text);
  insert_item(items_.size(), {.text = std::string(text), .id = id, .submenu = &menu});
  return menu;
}

void PopupMenu::clear_items() {
  for (Item& item : items_)
    if (item.submenu) item.submenu->free();
  // The submenus are child nodes, so they are freed above; dropping the items alone would leave
  // them in the tree.
  items_.clear();
  items_changed();
}

int PopupMenu::index_of(int id) const {
  for (std::size_t i = 0; i < items_.size(); ++i)
    if (items_[i].id == id) return int(i);
  // With equal ids the first item wins; −1 means there is none.
  return -1;
}

void PopupMenu::set_item_text(std::size_t index, std::string_view text) {
  // Equal text returns early and so keeps the highlight, which items_changed would reset.
  if (items_[index].text == text) return;
  items_[index].text = text;
  items_changed();
}

void PopupMenu::set_item_icon(std::size_t index, TextureRef icon) {
  items_[index].icon = std::move(icon);
  items_changed();
}

void PopupMenu::set_item_disabled(std::size_t index, bool disabled) {
  items_[index].disabled = disabled;
  // Neither the size nor the order changes, so a redraw is enough and the highlight stays.
  redraw();
}

void PopupMenu::set_item_ticked(std::size_t index, bool ticked) {
  items_[index].ticked = ticked;
  redraw();
}

// ---- Opening

bool PopupMenu::prepare() {
  if (is_open() || !in_tree()) return false;
  const Handle<PopupMenu> self = this;
  about_to_show.emit();
  // Handlers of about_to_show may delete, detach or empty the menu, so all of it is checked
  // afterwards. A menu without items does not open.
  return self && in_tree() && !items_.empty();
}

void PopupMenu::open_at(const Vec2& screen_point, double least_width) {
  if (prepare()) open_around({screen_point, screen_point}, least_width);
}

void PopupMenu::open_below(const Control& control) {
  // Read before prepare, whose handlers might move or remove the control.
  const Rect rect = control.screen_rect();
  if (prepare()) open_around(rect, rect.size().x);
}

void PopupMenu::open_centered(double least_width) {
  if (!prepare()) return;
  const double width = std::max(content_width(), least_width), height = wanted_height();
  Popup::open(Rect::at((surface()->size() - Vec2(width, height)) * 0.5, {width, height}));
  light_choice();
}

void PopupMenu::open_around(const Rect& rect, double least_width) {
  const double bottom = surface()->size().y - SCREEN_MARGIN, wanted = wanted_height();
  const double under = bottom - rect.high.y, over = rect.low.y - SCREEN_MARGIN;
  // Below is preferred; above is taken only when the list does not fit below and has more room
  // there. On a surface 600 high, a button from 500 to 530 has 62 under it and 492 over it, so a
  // list of 200 opens upward from y 300.
  const bool up = wanted > under && over > under;
  // A longer list is shortened to the room and scrolls. LEAST_HEIGHT may exceed that room;
  // Popup::open then moves the menu back onto the screen.
  const double height = std::min(wanted, std::max(up ? over : under, LEAST_HEIGHT));
  const double y = up ? rect.low.y - height : rect.high.y;
  Popup::open(Rect::at({rect.low.x, y}, {std::max(content_width(), least_width), height}));
  light_choice();
}

// Of things that exclude each other the present one is in sight, and keys begin there.
void PopupMenu::light_choice() {
  const auto chosen = std::ranges::find_if(
      items_, [](const Item& item) { return item.kind == Item::RADIO && item.ticked && !item.disabled; });
  if (!is_open() || chosen == items_.end()) return;
  light(int(chosen - items_.begin()));
  // Scrolling to the item needs the menu's final size, which is known only after the layout.
  tree()->after_layout(this, &PopupMenu::show_lit);
}

void PopupMenu::kind_shown() {
  // Runs on showing and on hiding, so each opening starts at the top with nothing lit.
  offset_ = 0;
  lit_ = pressed_ = -1;
  if (!visible())
    for (Item& item : std::vector(items_))
      if (item.submenu) item.submenu->close();
  Popup::kind_shown();
}

void PopupMenu::pressed_outside() {
  // A press beside a submenu closes the whole family.
  const Handle<PopupMenu> above = above_menu();
  close();
  if (above) above->pressed_outside();
}

PopupMenu* PopupMenu::above_menu() const {
  // Null for the outermost menu, whose parent is not a PopupMenu; this ends the climb.
  return dynamic_cast<PopupMenu*>(parent());
}

void PopupMenu::choose(std::size_t index) {
  if (!can_choose(index)) return;
  // Copied before the menus close, since handlers of closed may change the items.
  const int id = items_[index].id;
  const Handle<PopupMenu> self = this;
  // The whole chain up to the outermost menu closes before the choice is reported, so handlers can
  // open something else without this menu in the way.
  for (Handle<PopupMenu> menu = this; menu; menu = menu->above_menu()) menu->close();
  if (self) chosen.emit(id);
  if (self) chosen_index.emit(int(index));
}

// ---- Places

double PopupMenu::item_height(const Item& item) const {
  const double line = look(Look::FONT)->line_height(look(Look::FONT_SIZE));
  // A separator without a title is just a thin strip for its line.
  if (item.kind == Item::SEPARATOR) return item.text.empty() ? 9 : line + 2;
  return line + look(Look::GAP_DOWN);
}

double PopupMenu::list_height() const {
  double height = 0;
  for (const Item& item : items_) height += item_height(item);
  return height;
}

double PopupMenu::content_width() const {
  double width = 0;
  for (const Item& item : items_) {
    // Adds up the same parts that draw_item lays out from left to right; a change in one needs the
    // other.
    double needed = text_width(look(Look::FONT), item.text, look(Look::FONT_SIZE)) + 2 * SIDE_MARGIN;
    if (item.kind == Item::TICK || item.kind == Item::RADIO) needed += MARK_WIDTH;
    if (item.icon) needed += ICON_SIDE + look(Look::GAP);
    if (item.submenu) needed += ARROW_WIDTH;
    width = std::max(width, needed);
  }
  return std::ceil(width) + look(Look::BOX).margins.sum().x;
}

double PopupMenu::wanted_height() const {
  return list_height() + look(Look::BOX).margins.sum().y;
}

Rect PopupMenu::item_area(std::size_t index) const {
  const Sides& margins = look(Look::BOX).margins;
  // Areas are in the menu's own coordinates with the scrolling taken off, so drawing and hit tests
  // use the same places.
  double y = margins.top - offset_;
  for (std::size_t i = 0; i < index; ++i) y += item_height(items_[i]);
  return {{margins.left, y}, {size().x - margins.right, y + item_height(items_[index])}};
}

int PopupMenu::item_at(const Vec2& point) const {
  for (std::size_t i = 0; i < items_.size(); ++i)
    if (item_area(i).contains(point)) return can_choose(i) || items_[i].submenu ? int(i) : -1;
  return -1;
}

bool PopupMenu::can_choose(std::size_t index) const {
  return index < items_.size() && items_[index].kind != Item::SEPARATOR && !items_[index].disabled &&
         !items_[index].submenu;
}

void PopupMenu::scroll_by(double units) {
  const double room = size().y - look(Look::BOX).margins.sum().y;
  // With a list of 500 in a room of 300 the offset stays between 0 and 200; a list that fits stays
  // at 0.
  offset_ = clamp(offset_ + units, 0, std::max(0.0, list_height() - room));
  redraw();
}

// ---- Drawing

void PopupMenu::draw(Canvas& canvas) {
  const BoxStyle& box = look(Look::BOX);
  canvas.box(bounds(), box);
  for (std::size_t i = 0; i < items_.size(); ++i) {
    const Rect area = item_area(i);
    // Items wholly outside the visible part are skipped.
    if (area.high.y < box.margins.top || area.low.y > size().y - box.margins.bottom) continue;
    if (items_[i].kind == Item::SEPARATOR)
      draw_separator(canvas, area, items_[i].text);
    else
      draw_item(canvas, area, items_[i], int(i) == lit_);
  }
  const double room = size().y - box.margins.sum().y, whole = list_height();
  // Half a unit of tolerance keeps rounding of the height from bringing up a scroll bar.
  if (whole <= room + 0.5) return;
  // The bar is to the room as the room is to the list, but at least 24 high. A room of 300 and a
  // list of 600 give 150, and at the largest offset, 300, the bar has moved 150 and touches the
  // bottom.
  const double height = std::max(24.0, room * room / whole),
               y = box.margins.top + (room - height) * offset_ / (whole - room);
  canvas.box({{size().x - 5, y}, {size().x - 2, y + height}},
             {.fill = look(Look::TEXT_DISABLED), .radius = 1.5});
}

void PopupMenu::draw_separator(Canvas& canvas, const Rect& area, const std::string& title) const {
  const double letters = look(Look::FONT_SIZE) - 3, middle = area.center().y;
  double from = area.low.x;
  if (!title.empty()) {
    from += SIDE_MARGIN;
    canvas.text({from, middle + canvas.font()->ascent(letters) * 0.38}, title, letters,
                look(Look::PLACEHOLDER));
    from += canvas.text_width(title, letters) + 8;
  }
  canvas.line({from, std::floor(middle)}, {area.high.x, std::floor(middle)}, look(Look::BOX).line);
}

void PopupMenu::draw_item(Canvas& canvas, const Rect& area, const Item& item, bool lit) const {
  if (lit) canvas.box(area, look(Look::FILLED));
  const double font_size = look(Look::FONT_SIZE), middle = area.center().y;
  const Color color = look(item.disabled ? Look::TEXT_DISABLED : lit ? Look::TEXT_HOVERED : Look::TEXT);
  double x = area.low.x + SIDE_MARGIN;
  if (item.kind == Item::TICK || item.kind == Item::RADIO) {
    draw_mark(canvas, {x + 8, middle}, item, color);
    x += MARK_WIDTH;
  }
  if (item.icon) {
    const Color tint = item.disabled ? look(Look::ICON_DISABLED) : look(Look::ICON);
    canvas.picture(item.icon, Rect::at({x, middle - ICON_SIDE / 2}, {ICON_SIDE, ICON_SIDE}), tint);
    x += ICON_SIDE + look(Look::GAP);
  }
  const double room = area.high.x - x - SIDE_MARGIN - (item.submenu ? ARROW_WIDTH : 0);
  // Text longer than the room left by mark, icon and arrow ends in an ellipsis, as in a menu
  // narrowed to fit the screen.
  const TextLayout text(shape(canvas.font(), item.text),
                        {.size = font_size, .width = room + 0.5, .ellipsis = true});
  canvas.text(Vec2(x, middle - canvas.font()->line_height(font_size) / 2), text, {color});
  if (!item.submenu) return;
  const Vec2 tip{area.high.x - SIDE_MARGIN, middle};
  canvas.polyline(std::array{tip + Vec2(-5, -5), tip, tip + Vec2(-5, 5)}, color, 1.6);
}

void PopupMenu::draw_mark(Canvas& canvas, const Vec2& center, const Item& item, const Color& color) {
  if (item.kind == Item::RADIO) {
    canvas.ring(center, 6.5, color, 1.3);
    if (item.ticked) canvas.circle(center, 3.5, color);
    return;
  }
  canvas.box(Rect::at(center - Vec2(7), {14, 14}), {.line = color, .border = Sides::all(1), .radius = 2});
  if (!item.ticked) return;
  const Vec2 tick[] = {center + Vec2(-4, 0.5), center + Vec2(-1.2, 3.2), center + Vec2(4.2, -3.2)};
  canvas.polyline(tick, color, 2);
}

// ---- Pointer and keys

void PopupMenu::light(int index) {
  // Returning early for the same item leaves its submenu open while the pointer moves within it.
  if (lit_ == index) return;
  lit_ = index;
  redraw();
  // At most the lit item keeps its submenu; lighting −1 closes them all.
  for (std::size_t i = 0; i < items_.size(); ++i)
    if (items_[i].submenu && int(i) != index) items_[i].submenu->close();
}

void PopupMenu::open_submenu(std::size_t index) {
  PopupMenu* menu = items_[index].submenu.get();
  if (!menu || menu->is_open() || items_[index].disabled) return;
  const Rect area = item_area(index);
  // Raised by the top margin, so the submenu's first item lines up with this one. It overlaps this
  // menu by 2 units.
  menu->open_at(to_screen({size().x - 2, area.low.y - look(Look::BOX).margins.top}));
}

bool PopupMenu::pointer(const Pointer& event) {
  // −1 over empty space, separators and other places that react to nothing.
  const int under = bounds().contains(event.at) ? item_at(event.at) : -1;
  switch (event.kind) {
    case Pointer::HOVER:
      light(under);
      if (under >= 0) open_submenu(std::size_t(under));
      return true;
    case Pointer::WHEEL:
      scroll_by(-event.wheel.y * 48);
      return true;
    case Pointer::DOWN:
      pressed_ = under;
      dragged_ = 0;
      light(under);
      return true;
    case Pointer::DRAG:
      if (event.is_finger()) {
        dragged_ += event.moved.y;
        // The movement is summed with its sign, so a trembling finger stays below the slack. Once
        // past it, pressed_ is −1 and the finger only scrolls until the next press.
        if (std::abs(dragged_) > DRAG_SLACK) pressed_ = -1;
        if (pressed_ < 0) scroll_by(-event.moved.y);
      }
      // The press moves along with the pointer: pressing one item and letting go on another picks
      // the second. Leaving the items drops the press, and coming back does not restore it.
      if (pressed_ >= 0) light(pressed_ = under);
      return true;
    case Pointer::UP: {
      const int chosen_item = std::exchange(pressed_, -1);
      // Nothing happens unless the release is over the item that is still pressed.
      if (chosen_item < 0 || chosen_item != under) return true;
      if (items_[under].submenu)
        open_submenu(std::size_t(under));
      else
        choose(std::size_t(under));
      return true;
    }
    default:
      pressed_ = -1;
      return true;
  }
}

void PopupMenu::step(int direction) {
  const int count = int(items_.size());
  // With nothing lit, up starts behind the end and reaches the last item, while down goes from −1
  // to the first.
  int index = lit_ < 0 && direction < 0 ? count : lit_;
  // One round at most, so a list with nothing to light ends the search; an empty one never gets to
  // the division by count.
  for (int tries = 0; tries < count; ++tries) {
    index = (index + direction + count) % count;
    if (!can_choose(std::size_t(index)) && !items_[index].submenu) continue;
    light(index);
    return show_lit();
  }
}

void PopupMenu::show_lit() {
  if (lit_ < 0) return;
  const Rect area = item_area(std::size_t(lit_));
  const Sides& margins = look(Look::BOX).margins;
  // An item above the view gives a negative move, one below a positive one, and a visible one 0.
  // In a menu 300 high with a bottom margin of 4, an item that ends at 334 scrolls by 38.
  scroll_by(std::min(0.0, area.low.y - margins.top) + std::max(0.0, area.high.y - size().y + margins.bottom));
}

bool PopupMenu::key(InputEvent& event) {
  // Key releases are passed on, while other kinds of input are kept from what lies beneath.
  if (event.kind != InputEvent::KEY || !event.pressed) return event.kind != InputEvent::KEY;
  const bool inside = lit_ >= 0 && lit_ < int(items_.size());
  switch (event.key) {
    case KeyCode::UP:
      step(-1);
      return true;
    case KeyCode::DOWN:
      step(1);
      return true;
    case KeyCode::RIGHT:
      if (inside) open_submenu(std::size_t(lit_));
      return true;
    case KeyCode::LEFT:
      // Goes back one level; the outermost menu stays open.
      if (above_menu()) close();
      return true;
    case KeyCode::ENTER:
    case KeyCode::KEYPAD_ENTER:
    case KeyCode::SPACE:
      if (inside && items_[lit_].submenu)
        open_submenu(std::size_t(lit_));
      else if (inside && !event.repeat)
        choose(std::size_t(lit_));
      return true;
    case KeyCode::ESCAPE:
      // Closes this level only, unlike a press outside, which closes the menus above as well.
      close();
      return true;
    default:
      // Keys without a meaning here are taken too, so they do not act on controls behind the open
      // menu.
      return true;
  }
}

}  // namespace tess
