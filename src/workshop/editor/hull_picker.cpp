/*
 * Lets the player pick the hull a new vehicle starts from. ready() builds a backdrop and one card
 * with two tabs, which take turns filling the same column: each press empties it and calls its own
 * show method. Any choice leaves as a single number through picked, and the return button emits
 * dismissed. Neither signal closes the picker here, so that is up to whoever listens.
 */
#include "workshop/editor/hull_picker.hpp"

#include <algorithm>
#include <array>

#include "engine/core/text.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/design.hpp"
#include "workshop/editor/profile_view.hpp"
#include "workshop/planning/hull_templates.hpp"

namespace tess {

namespace {

// In the order of Design::HULL_NAMES: show_plain() takes the note by the same index, so a hull
// added there needs its note here.
constexpr std::array<std::string_view, 4> NOTES{"紧凑车体 · 前缘收窄", "适中舱室 · 台阶车侧",
                                                "宽体车肩 · 深前装甲", "平直轮廓 · 从零塑形"};

Column& tile(Node& parent, double width) {
  Panel& panel = UI::panel(parent);
  panel.set_minimum_size({width, 0});
  panel.expand(true, false);
  return UI::column(panel);
}

}  // namespace

void HullPicker::ready() {
  ScreenFrame& frame = UI::root(*this, UI::WORKSHOP_START);
  ColorRect& backdrop =
      frame.layer().insert(0, std::make_unique<ColorRect>(Color{0.026, 0.055, 0.061, 0.94}));
  backdrop.fill_parent();

  Column& card = UI::centered_card(frame, 960);
  card.set(Look::GAP, 16);
  Row& head = UI::row(card);
  UI::label(head, "选择车体母胚", 28, UI::ACCENT);
  UI::spacer(head);
  UI::button(head, "返回车间", [this] { dismissed.emit(); });

  Row& tabs = UI::row(card);
  Column& area = UI::column(card);
  const auto group = std::make_shared<ButtonGroup>();
  const auto tab = [&](std::string_view title, void (HullPicker::*show)(Column&)) -> Button& {
    // The action outlives this function, so it keeps only what lasts: the picker, the column that
    // belongs to the card, and its own copy of the method pointer.
    Button& button = UI::button(tabs, title, [this, &area, show] {
      area.free_children();
      (this->*show)(area);
    });
    button.set_toggles(true);
    button.set_group(group);
    return button;
  };
  tab("基础母胚", &HullPicker::show_plain).set_on(true);
  tab("工程母胚", &HullPicker::show_engineered);
  // Fills the area for the tab that starts pressed.
  show_plain(area);
}

void HullPicker::show_plain(Column& area) {
  Row& cards = UI::row(area);
  cards.set(Look::GAP, 12);
  for (int i = 0; i < int(Design::HULL_NAMES.size()); ++i) {
    const Dict hull = Design::hull_template(i).dict("hull");
    Column& card = tile(cards, 210);
    UI::label(card, Design::HULL_NAMES[i], 22);
    ProfileView& profile = card.add<ProfileView>();
    profile.set_minimum_size({0, 128});
    profile.setup(hull, ProfileView::FRONT);
    UI::notice(card, Text::format("%s\n%.2f × %.2f × %.2f m", NOTES[i], hull.real("length"),
                                  hull.real("width"), hull.real("height")));
    UI::prominent(UI::button(card, "使用母胚", [this, i] { picked.emit(i); }));
  }
}

void HullPicker::show_engineered(Column& area) {
  Scroll& scroll = UI::form_scroll(area);
  // 56% of the safe height, at most 390: a height of 600 gives 336, and from about 697 up it stays
  // at 390.
  scroll.set_minimum_size({0, std::min(390.0, 0.56 * UI::safe_rect().size().y)});
  Grid& grid = scroll.add<Grid>({}, 3);
  grid.expand(true, false);
  grid.set(Look::GAP, 10);
  grid.set(Look::GAP_DOWN, 10);
  for (int i = 0; i < int(Plan::TEMPLATE_NAMES.size()); ++i) {
    Column& card = tile(grid, 240);
    UI::label(card, Plan::TEMPLATE_NAMES[i], 19);
    UI::notice(card, Plan::TEMPLATE_NOTES[i]);
    // The templates are numbered on from the plain hulls. With four plain ones, the first template
    // goes out as 4, and the receiver must subtract the same count.
    UI::prominent(
        UI::button(card, "使用母胚", [this, i] { picked.emit(int(Design::HULL_NAMES.size()) + i); }));
  }
}

}  // namespace tess
