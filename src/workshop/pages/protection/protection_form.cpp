/*
 * Runs the page for outside protection, which shows either whole groups or single panels. single_
 * decides which half draws and refreshes, so the form has to be rebuilt after it changes. draw()
 * puts the shared tabs and hiding controls above the chosen half and ends with refresh(), which
 * brings the picture up to date. refresh() also notes the head of the history, by which reset()
 * later tells whether the design has changed.
 */
#include "workshop/pages/protection/protection_form.hpp"

#include <array>

#include "ui/kit/widgets.hpp"
#include "vehicle/outside/external.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

ProtectionForm::ProtectionForm(Workshop& workshop)
    : Form(workshop), groups_(workshop, *this), panels_(workshop, *this) {}

// ---- The page

void ProtectionForm::draw() {
  draw_tabs();
  if (editor.page != Long::PAGE) {
    // Build level 0 has no entry of its own: it gives -1, and the placeholder is there for it.
    // Entry 0 is level 1 and entry 1 is level 2.
    OptionPicker& picker = UI::options(editor.sections(), {"自定义结构", "高级几何"}, editor.build_level - 1,
                                       [this](int entry) { editor.set_build_level(entry + 1); });
    picker.set_name("BuildLevel");
    picker.set_placeholder("快捷建造");
  }
  draw_hidden();
  if (single_)
    panels_.draw();
  else
    groups_.draw();
  refresh();
}

void ProtectionForm::draw_tabs() {
  using Titles = std::array<std::string_view, 2>;
  const Titles titles = editor.page == Long::PAGE ? Titles{"普通模式", "高级模式"}
                        : editor.page == "grille" ? Titles{"智能覆盖", "单独安装"}
                                                  : Titles{"整组裙甲", "单块裙甲"};
  Row& row = UI::row(editor.sections());
  for (const bool single : {false, true}) {
    Button& tab = UI::button(row, titles[single], [this, single] { switch_view(single); });
    tab.expand();
    tab.set_toggles(true);
    tab.set_on(single == single_);
  }
}

// single_ is set first, since draw() and selected_panel() read it. Placing ends here, or the
// single view would still be waiting for a tap on return.
void ProtectionForm::switch_view(bool single) {
  single_ = single;
  panels_.stop_placing();
  editor.selection.direct = false;
  editor.rebuild_form(true);
  editor.selection.refresh();
}

// ---- What can be hidden, to see what lies behind it

void ProtectionForm::draw_hidden() {
  Button& toggle = UI::button(editor.sections(), "隐藏与显示", [this] {
    lists_hidden_ = !lists_hidden_;
    editor.rebuild_form();
  });
  toggle.set_toggles(true);
  toggle.set_on(lists_hidden_);
  if (!lists_hidden_) return;

  constexpr std::array<std::string_view, 2> KEYS[]{{"裙甲", "skirts"},
                                                   {"格栅", "grille"},
                                                   {"全长侧裙", "long_skirts"},
                                                   {"左侧", "side:-1"},
                                                   {"右侧", "side:1"}};
  Flow& row = editor.sections().add<Flow>("Hiding");
  for (const auto& [title, key] : KEYS) add_hiding(row, title, std::string(key));
  UI::button(row, "全部显示", [this] {
    editor.space().set_external_hidden("all", false);
    editor.selection.refresh();
    editor.rebuild_form();
  });
}

void ProtectionForm::add_hiding(Node& parent, std::string_view title, const std::string& key) {
  const bool hidden = editor.space().external_hidden().contains(key);
  const std::string text = std::string(hidden ? "显示" : "隐藏").append(title);
  // Flips the state found when the button was drawn; the rebuild then makes a new button with the
  // new state and wording.
  Button& button = UI::button(parent, text, [this, key, hidden] {
    editor.space().set_external_hidden(key, !hidden);
    editor.selection.refresh();
    editor.rebuild_form();
  });
  button.set_toggles(true);
  button.set_on(hidden);
}

// ---- The picture

void ProtectionForm::refresh() {
  seen_ = editor.history.head();
  if (!editor.space().model()) return;
  if (single_) {
    // A plan of the group half may still be in the picture.
    groups_.hide_plan();
    panels_.refresh();
  } else {
    groups_.refresh();
  }
}

void ProtectionForm::frame(double seconds) {
  // A wait of the group half stands still while single panels are shown.
  if (!single_) groups_.frame(seconds);
}

Component ProtectionForm::component(const Component& usual) {
  return selected_panel().empty() ? Component() : usual;
}

// All three must hold: the single view, a part with external data and a panel of this very page.
// Otherwise the result is empty, and so is that of component().
Dict ProtectionForm::selected_panel() const {
  const Dict panel = single_ ? editor.selection.part("armor") : Dict();
  return panel.has("external") && External::page(panel) == editor.page ? panel : Dict();
}

void ProtectionForm::opened(const ScenePick&) {
  panels_.stop_placing();
  if (editor.selection.part("armor").has("external")) open_panel(editor.selected);
}

// `index` counts through the whole of `armor`, not through the members of a group. The form isn't
// rebuilt here; SkirtGroups::draw_members() does that after the call.
void ProtectionForm::open_panel(int index) {
  const Dict panel = editor.design.array("armor").dict(std::size_t(index));
  single_ = true;
  editor.turn_to(External::page(panel));
  editor.selection.set_pick_mode(PickMode::PART);
  editor.selection.select(index);
  editor.selection.dismissed = External::is_full_length(External::kind(panel));  // it can't be dragged
  editor.navigation.refresh();
}

void ProtectionForm::open_group(int id) {
  // Comes before the switch, so that load() finds page and id already set when the form is drawn.
  groups_.open(id);
  switch_view(false);
}

// ---- Keeping order

bool ProtectionForm::back() {
  // False leaves the step back to the caller; true means that it was spent on cancelling the
  // placing.
  if (!waits_for_tap()) return false;
  panels_.cancel_placing();
  return true;
}

void ProtectionForm::reset() {
  panels_.stop_placing();
  groups_.leave();
  if (seen_.same(editor.history.head())) return;  // only another page is opened: what is set up stays
  // The design has moved on since refresh() last ran, so the group that was open may be gone.
  single_ = false;
  groups_.reset();
}

}  // namespace tess
