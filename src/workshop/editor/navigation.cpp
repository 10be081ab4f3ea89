/*
 * Leads the player from the rail of categories through the catalogue of cards to a page, whose
 * form stands in the drawer. Catalogue and drawer take turns, and show_catalog() swaps them. What
 * looks pressed isn't kept by the buttons: refresh() works it out from catalog_category_, the
 * editor's page and the kinds the cards asked for. The rail, the catalogue and the drawer have to
 * be built before a page is selected, since that touches nodes of each. The engineering analysis
 * hides the building controls and later gives back those it hid.
 */
#include "workshop/editor/navigation.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/crew/crew_languages.hpp"
#include "vehicle/model/guns/assets.hpp"
#include "workshop/editor/report_text.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

// ---- Categories

Panel& Navigation::build_rail(Node& parent) {
  Panel& rail = UI::panel(parent);
  rail.set_fit(Fit::FILL, Fit::BEGIN);  // the picture goes on below it
  Column& column = UI::column(rail);
  column.set(Look::GAP, 4);
  for (int i = 0; i < int(Pages::CATEGORIES.size()); ++i) {
    const Pages::Category& category = Pages::CATEGORIES[i];
    Button& button = UI::with_icon(UI::button(column, category.title), category.icon);
    button.set_tooltip(category.title);
    button.set_spoken_name(category.title);
    button.set_toggles(true);
    // Pressing the category that is already open passes −1, which closes the catalogue.
    button.pressed.connect([this, i] { show_catalog(catalog_category_ == i ? -1 : i); });
    categories_.push_back(&button);
  }
  compact_ = &UI::with_icon(UI::quiet(UI::button(column, "收起")), "parts");
  compact_->set_name("CategoryToggle");
  compact_->set_tooltip("展开或收起分类");
  compact_->set_toggles(true);
  compact_->pressed.connect([this] {
    fold_categories(compact_->on());
    // 1 stands for open and 2 for folded. Once either is stored, the width of the screen no longer
    // decides.
    Preferences::live.workshop_rail = compact_->on() ? 2 : 1;
    (void)Preferences::save_values();
  });
  constexpr double ROOMY = 1280;  // units wide
  const int chosen = Preferences::live.workshop_rail;
  // At 0 the player hasn't chosen yet: a width of 1279 starts folded, 1280 starts open.
  const bool compact = chosen == 0 ? UI::visible_rect().size().x < ROOMY : chosen == 2;
  compact_->set_on(compact);
  fold_categories(compact);
  return rail;
}

void Navigation::fold_categories(bool compact) {
  // categories_ was filled in the order of Pages::CATEGORIES, so one index serves both. Folded
  // buttons lose their text, but keep the tooltip and spoken name from build_rail().
  for (std::size_t i = 0; i < categories_.size(); ++i) {
    Button& button = *categories_[i];
    button.set_text(compact ? std::string_view() : Pages::CATEGORIES[i].title);
    button.set_minimum_size({compact ? 46.0 : 118.0, 44});
    button.set_align(compact ? Align::CENTER : Align::BEGIN);
  }
  compact_->set_text(compact ? "" : "收起");
}

// ---- The catalogue

void Navigation::build_catalog(Node& parent) {
  catalog_ = &UI::panel(parent);
  catalog_->set_visible(false);
  catalog_->set_minimum_size({310, 0});
  Column& column = UI::column(*catalog_);
  Row& head = UI::row(column);
  catalog_title_ = &UI::label(head, "", 20);
  catalog_title_->expand();
  Button& close = UI::with_icon(UI::quiet(UI::button(head, "", [this] { show_catalog(-1); })), "close");
  close.set_tooltip("关闭部件目录");
  close.set_spoken_name("关闭部件目录");
  catalog_scroll_ = &UI::form_scroll(column);
  UI::fill(*catalog_scroll_);
  cards_ = &UI::column(*catalog_scroll_);
  cards_->expand(true, false);
}

void Navigation::show_catalog(int category) {
  // A pending proposal blocks opening, not closing. refresh() is still needed on the way out,
  // because the pressed rail button has toggled itself and must go back to what the state says.
  if (category >= 0 && editor_.proposal) {
    editor_.message("请先确认或取消当前预览。");
    return refresh();
  }
  catalog_category_ = category;
  const bool open = category >= 0;
  catalog_->set_visible(open);
  drawer_->set_visible(!open);
  drawer_->set_expanded(!open, false);
  if (open) {
    const Pages::Category& shown = Pages::CATEGORIES[category];
    cards_->free_children();
    // Goes together with the children freed above: the list refers to their buttons.
    card_buttons_.clear();
    catalog_title_->set_text(shown.title);
    // Pages without a form get no card. add_card() relies on that when it calls the form without
    // testing it.
    for (const Pages::Card* card : Pages::cards(shown))
      if (editor_.form(card->page)) add_card(*card);
    if (category == Pages::category_of("crew")) {
      UI::line(*cards_);
      language_ = &crew_language_picker(*cards_);
    }
    catalog_scroll_->set_offset({0, 0});
  }
  refresh();
}

void Navigation::add_card(const Pages::Card& card) {
  // The card's own picture comes first, then one named after its key, so "ammo" looks for
  // assets/workshop_catalog/ammo.png. If the file has no data, the card's icon stands in.
  const std::string file = card.picture.empty() ? Text::format("assets/workshop_catalog/%s.png", card.key)
                                                : std::string(card.picture);
  TextureRef picture =
      Files::has_data(file) ? Texture::load(file, {.filter = Texture::Filter::MIPMAPS}) : UI::icon(card.icon);

  Row& row = UI::row(*cards_);
  // The kind is offered before the page is selected, as select_page() already refreshes the
  // pressed cards and rebuilds the form. Keeping a reference to the card is fine because it lies
  // in the constant table of pages.cpp.
  const auto open = [this, &card] {
    if (!card.kind.empty()) offer_kind(card.page, card.kind);
    select_page(card.page);
  };
  Button& button = UI::card(row, card.title, card.about, std::move(picture), open);
  button.expand();
  button.set_toggles(true);
  card_buttons_.push_back({&card, &button});

  if (editor_.build_level > 0) return;
  const std::function<void()> install = editor_.form(card.page)->quick_install(card.key);
  if (!install) return;
  // Opens the page first, since select_page() drops the proposal and resets the forms; the install
  // has to come after that. Closing the catalogue only hides it, so this button outlives its own
  // action.
  Button& quick = UI::button(row, "+", [open, install] {
    open();
    install();
  });
  quick.set_minimum_size({44, 44});
  quick.set_tooltip(Text::format("快速安装 · %s", card.title));
}

void Navigation::open_properties() {
  // Closing the catalogue shows and expands the drawer as well, so nothing is left to do here.
  if (catalog_open()) return show_catalog(-1);
  drawer_->set_expanded(true, false);
}

// ---- The drawer

void Navigation::build_drawer(Node& parent) {
  drawer_ = &parent.add<DetailDrawer>("DetailDrawer");
  drawer_->expand(false, true);
  Column& column = UI::column(drawer_->panel());
  column.set_minimum_size({286, 0});
  drawer_title_ = &UI::label(column, "", 20);
  drawer_title_->set_ellipsis(true);
  UI::line(column);
  form_scroll_ = &UI::form_scroll(column);
  UI::fill(*form_scroll_);
  sections_ = &UI::column(*form_scroll_);
  sections_->set_name("Sections");
  sections_->expand(true, false);
  below_ = &UI::column(column);
  below_->set(Look::GAP, FormKit::ANSWER_GAP);
}

double Navigation::scrolled() const {
  return form_scroll_->offset().y;
}
void Navigation::scroll_to(double y) {
  form_scroll_->set_offset({0, y});
}

// ---- Pages

void Navigation::select_page(std::string_view next) {
  // Ends a running drag while the page it began on is still the current one.
  editor_.gestures.finish_drag();
  const std::string before = editor_.page;
  // Between two interior pages the model can stay as it is, provided there is one, no preview is
  // scheduled and no proposal is open. This has to be worked out before the proposal is dropped
  // below, or an open one would go unnoticed.
  const bool stays_inside = Pages::is_interior(before) && Pages::is_interior(next) &&
                            !editor_.preview.scheduled() && !editor_.proposal && editor_.space().model();
  editor_.proposal.drop();
  editor_.reset_forms();
  editor_.selection.forget();
  // What the page is about is to be seen: modules stand inside, and an open vehicle leaves out
  // what is fitted on it.
  const bool inside = Pages::is_module(next);
  // From "crew" to "hull" the interior view is turned off, and from "hull" to "skirts" too, should
  // it be on. From "hull" to "turret" it is left alone, as neither is a module or an outside page.
  if (Pages::is_module(before)) editor_.show_interior(false);
  editor_.turn_to(next);
  if (inside || Pages::is_outside(next)) editor_.show_interior(inside);
  editor_.selected = 0;
  WorkshopCamera::Orbit orbit = editor_.space().camera.orbit();
  // The focus and its magnification go back to the defaults, while the rest of the orbit stays as
  // the player turned it. Selecting the same page again keeps the focus.
  if (orbit.focus && next != before) {  // on a part of the page before
    orbit.focus.reset();
    orbit.magnification = WorkshopCamera::Orbit().magnification;
    editor_.space().camera.set_orbit(orbit);
  }
  editor_.preview.issue = {};
  if (next != before) editor_.production.page_turned();
  open_properties();
  refresh();
  editor_.rebuild_form(true);
  if (stays_inside) {
    editor_.refresh_form();
    editor_.selection.refresh();
    return;
  }
  // From "skirts" to "grille" or from "base_armor" to "skirts" the preview is told that only
  // panels change; from "hull" to "skirts" it isn't. This must be said before refresh_preview().
  if (Pages::is_protection(next) &&
      (Pages::is_protection(before) || before == "base_armor" || before == "add_armor"))
    editor_.preview.only_panels_changed();
  editor_.refresh_preview();
}

void Navigation::refresh() {
  // An open catalogue lights its own category, otherwise the page's category is lit. A page in no
  // category gives −1, which lights none.
  const int shown = catalog_open() ? catalog_category_ : Pages::category_of(editor_.page);
  for (int i = 0; i < int(categories_.size()); ++i) categories_[i]->set_on(i == shown);
  drawer_title_->set_text(Pages::title(editor_.page));
  for (const CardButton& entry : card_buttons_) {
    if (!entry.button) continue;
    // The two cards of the "equipment" page differ only by kind, so the last one asked for lights
    // up. A card without a kind goes by its page alone.
    const bool kind = entry.card->kind.empty() || offered_kind(entry.card->page) == entry.card->kind;
    entry.button->set_on(entry.card->page == editor_.page && kind);
  }
  if (language_) language_->select(crew_language_index());
}

// The view points into add_kind_ and holds until another kind is offered for the same page.
std::string_view Navigation::offered_kind(std::string_view page) const {
  const auto found = add_kind_.find(page);
  return found == add_kind_.end() ? std::string_view() : found->second;
}

// ---- The crew's language

int Navigation::crew_language_index() const {
  // Entry 0 of the picker follows the global setting, so a language's entry is its place in IDS
  // plus one. A language that isn't in IDS also shows as 0.
  const std::string language = editor_.design.text("crew_language");
  const auto found = std::ranges::find(CrewLanguages::IDS, language);
  return found == std::end(CrewLanguages::IDS) ? 0 : 1 + int(found - std::begin(CrewLanguages::IDS));
}

OptionPicker& Navigation::crew_language_picker(Node& parent) {
  UI::label(parent, "整车语音", 16, UI::ACCENT);
  std::vector<std::string> entries{"跟随全局设置"};
  // NAMES has to run parallel to IDS: the entry chosen here is turned back into an ID by
  // subtracting one.
  entries.insert(entries.end(), std::begin(CrewLanguages::NAMES), std::end(CrewLanguages::NAMES));
  OptionPicker& picker =
      UI::options(parent, entries, crew_language_index(), [this](int entry) { select_language(entry); });
  picker.set_name("VehicleCrewLanguage");
  return picker;
}

void Navigation::select_language(int entry) {
  if (entry == crew_language_index()) return;
  // One change for both the design and production. Entry 0 removes the key instead of storing a
  // value for "global".
  const auto write = [entry](Dict design) {
    if (entry == 0)
      design.remove("crew_language");
    else
      design.set("crew_language", CrewLanguages::IDS[entry - 1]);
  };
  write(editor_.design);
  editor_.production.amend(write);
  // Comes after the change, as remember() makes a step only of what already differs.
  editor_.history.remember();
  editor_.message(entry == 0 ? std::string("本车语音 · 跟随全局设置")
                             : Text::format("本车语音 · %s", CrewLanguages::NAMES[entry - 1]));
  refresh();
}

// ---- Notes

void Navigation::show_vehicle_summary() {
  const Dict hull = editor_.design.dict("hull");
  const Shared<Blueprint> ready = editor_.production.blueprint();
  // Uses the finished blueprint if there is one. Otherwise the design is compiled on the spot with
  // a draft report, so an unfinished vehicle has a summary too.
  const Blueprint made = ready ? *ready : Compiler::compile(editor_.design, {.draft_report = true});
  std::string text = Text::format("尺寸   %.2f × %.2f × %.2f m（车体）", hull.real("length"),
                                  hull.real("width"), hull.real("height"));
  if (made.report) text += "\n" + ReportText::overview(made);
  // With a blueprint at hand its state is "generated"; without one, the first error is shown, or
  // "waiting" if the draft has none.
  text += "\n状态   " + (ready                 ? std::string("已生成，可进入试车")
                         : made.errors.empty() ? std::string("待生成车辆")
                                               : made.errors.front());
  show_notes("车辆概况", text, {410, 250});
}

void Navigation::show_workshop_help() {
  const char* view =
      RunFacts::has("mobile") ? "单指拖动旋转，双指捏合缩放。" : "拖动车辆旋转视角，鼠标滚轮缩放。";
  show_notes(
      "建造说明",
      Text::format("%s\n\n选类别，再选部件。点按车辆可查看对应属性。\n吸附对齐安装点，镜像同步左右部件。\n"
                   "用「内构」查看舱内布置，生成车辆后进入试车。\n\n"
                   "从零开始，在「车体塑形」展开装配引导，\n按清单逐项安装。\n"
                   "「生成车辆」会列出还缺什么。",
                   view),
      {460, 245});
  notes_->confirm_button().set_text("开始建造");
}

// Several lines, which begin below each other and are as long with large letters.
void Navigation::show_notes(std::string_view title, std::string_view text, const Vec2& size) {
  // Summary and instructions share one handle, so at most one of them stands open.
  if (notes_) notes_->close();
  notes_ = &UI::message(editor_.overlay_layer(), title, text);
  notes_->text_label().set_align(Align::BEGIN);
  // Only the width follows the font size; the height is taken as given.
  notes_->open_centered({double(UI::font_size(size.x)), size.y});
}

// ---- The analysis

bool Navigation::analyzing() const {
  const AnalysisMode* analysis = editor_.analysis();
  return analysis && analysis->active();
}

void Navigation::toggle_engineering_analysis() {
  if (analyzing()) {
    editor_.analysis()->close();
    // Brings back just the controls hidden below. Whatever was invisible before the analysis stays
    // so, and a control that has gone since is skipped.
    for (const Handle<Control>& control : hidden_)
      if (control) control->set_visible(true);
    hidden_.clear();
    editor_.refresh_buttons();
    editor_.selection.refresh();
    return editor_.refresh_preview();
  }
  // Without a maker there is no analysis to open. This stands before anything is hidden, so the
  // controls aren't taken away for nothing.
  if (!AnalysisMode::make) return;
  editor_.gestures.finish_drag();
  editor_.gestures.forget_pointers();
  for (Control* control : editor_.building_controls()) {
    if (!control->visible()) continue;
    control->set_visible(false);
    hidden_.push_back(control);
  }
  editor_.space().highlight({});
  editor_.open_analysis();
  editor_.refresh_buttons();
  if (editor_.proposal || editor_.preview.scheduled()) editor_.refresh_preview();
}

}  // namespace tess
