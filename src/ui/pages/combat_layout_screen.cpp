/*
 * Builds the page on which the battle controls are moved and resized, and keeps its widgets in
 * step with one draft layout. The board edits that draft by dragging, the slider and the two reset
 * buttons edit it directly, and each change ends in show_selected(), which reads the draft back
 * into list, slider, percentage and warning. The board holds the selection, so the handlers ask it
 * which control is meant at the moment they run. The draft reaches the live preferences only
 * through save().
 */
#include "ui/pages/combat_layout_screen.hpp"

#include "audio/game_audio.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/tree.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"

namespace tess {

namespace {

using CombatLayout::CONTROLS;

constexpr double TOOLS_WIDTH = 214, SCALE_STEP = 0.05;

std::vector<std::string> labels() {
  std::vector<std::string> all;
  for (const CombatLayout::Control& control : CONTROLS) all.push_back(control.label);
  // Entry 0 must be the movement control, since its label is replaced by position and not by id.
  if (Preferences::live.direction_buttons) all[0] = "方向键";
  return all;
}

int place_of(std::string_view id) {
  return int(CombatLayout::find(id) - CONTROLS);
}

}  // namespace

CombatLayoutScreen::CombatLayoutScreen() : draft_(Preferences::live.combat_layout.copy()) {}

void CombatLayoutScreen::ready() {
  ScreenFrame& frame = UI::root(*this, UI::SHEET);
  UI::shade(frame, 0.96);
  Column& page = UI::column(frame);
  add_header(page);
  UI::line(page, UI::ACCENT);
  Row& middle = UI::row(page);
  middle.set(Look::GAP, 12);
  middle.expand(false, true);
  board_ = &middle.add(std::make_unique<LayoutBoard>(draft_));
  board_->expand();
  board_->select(place_of("fire"));
  board_->changed.connect(this, &CombatLayoutScreen::show_selected);
  // The tools read board_->selected() while they are built, so the board must exist and have its
  // selection first.
  add_tools(middle);
  list_->grab_focus();
  tree()->after_layout(this, &CombatLayoutScreen::show_selected);  // the board has its size then
}

void CombatLayoutScreen::add_header(Node& parent) {
  Row& header = UI::row(parent);
  UI::label(header, "战斗按键布局", 24).expand(true, false);
  UI::quiet(UI::button(header, "取消", [this] { dismissed.emit(); }));
  UI::prominent(UI::button(header, "应用布局", [this] { save(); }));
}

void CombatLayoutScreen::add_tools(Node& parent) {
  Column& tools = UI::column(parent);
  tools.set_minimum_size({TOOLS_WIDTH, 0});
  UI::notice(tools, "拖动按键改变位置，选中后可调整大小。");
  list_ = &UI::options(tools, labels(), board_->selected(), [this](int control) {
    board_->select(control);
    show_selected();
  });
  list_->set_spoken_name("战斗按键");

  Row& caption = UI::row(tools);
  UI::label(caption, "按键大小").expand(true, false);
  percentage_ = &UI::label(caption, "");
  slider_ = &tools.add<Slider>();
  slider_->set_minimum_size({0, 44});
  slider_->set_range(CombatLayout::MIN_SCALE, CombatLayout::MAX_SCALE, SCALE_STEP);
  slider_->changed.connect(this, [this](double scale) {
    CombatLayout::set_scale(draft_, CONTROLS[board_->selected()].id, scale);
    show_selected();
  });

  UI::button(tools, "复原选中按键", [this] {
    draft_.remove(CONTROLS[board_->selected()].id);
    show_selected();
  });
  UI::button(tools, "恢复默认布局", [this] {
    draft_.clear();
    show_selected();
  });
  UI::spacer(tools, true);
  warning_ = &UI::notice(tools, "", UI::WARN);
}

void CombatLayoutScreen::show_selected() {
  const int control = board_->selected();
  const double scale = CombatLayout::scale(draft_, CONTROLS[control].id);
  list_->select(control);
  slider_->set_value(scale);
  // Rounded before the cast because 1.15 * 100 falls just below 115 in binary and would be shown
  // as 114%.
  percentage_->set_text(Text::format("%d%%", int(std::round(scale * 100))));
  warning_->set_text(board_->overlaps() ? "按键有重叠，建议错开位置。" : "");
  board_->redraw();
}

void CombatLayoutScreen::save() {
  // The new layout has to be in the live preferences before save_values() runs, so the old one is
  // kept and put back if that fails; the page then stays open with the draft intact for another
  // try.
  const Dict before = std::exchange(Preferences::live.combat_layout, draft_.copy());
  if (const FileError error = Preferences::save_values(); error != FileError::NONE) {
    Preferences::live.combat_layout = before;
    warning_->set_text(UI::unwritten(error, "布局保存失败，请重试。"));
    return;
  }
  GameAudio::get().ui("save");
  dismissed.emit();
}

void CombatLayoutScreen::late_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  dismissed.emit();
}

}  // namespace tess
