/*
 * Turns the table of panel kinds and the record of a single panel into lists, titles and small
 * controls for a page. Nothing is stored here: the functions read the tables of External or the
 * Dict they are handed, and the drawing ones add widgets to the given parent. A page shows
 * panel_kinds() through kind_names() and maps the chosen entry back by its position, so both lists
 * have to keep the same order.
 */
#include "workshop/pages/protection/panel_parts.hpp"

#include "engine/core/files.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/outside/external.hpp"

namespace tess {

std::vector<int> panel_kinds(std::string_view page) {
  std::vector<int> kinds;
  for (int kind = 0; kind < int(External::PROFILES.size()); ++kind) {
    // The older side skirts are still drawn, but no longer offered.
    if (External::group_page(kind) == page && !External::is_full_length(kind)) kinds.push_back(kind);
  }
  return kinds;
}

std::vector<std::string> kind_names(const std::vector<int>& kinds) {
  std::vector<std::string> names;
  for (const int kind : kinds) names.emplace_back(External::PROFILES[kind].name);
  return names;
}

// A panel with skirt_cover counts as new even if it has skirt_panel as well.
// SkirtGroups::outdated() rests on this.
bool is_old_panel(const Dict& panel) {
  return panel.has("skirt_panel") && !panel.has("skirt_cover");
}

// ---- Titles

namespace {

// Special cases come first, because a corner or a whole side has a slot too and would otherwise be
// named like a plain segment. Slots count from 0 and titles from 1, so slot 4 on the left gives "左
// 05". Side 0 means the front or rear, where slots count from a base of their own.
std::string place_in_group(const Dict& panel) {
  const Dict external = panel.dict("external");
  const int slot = int(external.whole("slot"));
  const bool front = slot >= External::FRONT_SLOT && slot != External::CORNER_SLOT;
  const std::string side = external.whole("side") < 0 ? "左" : "右";
  if (panel.has("corner")) return side + (front ? "前" : "后") + "转角";
  if (panel.has("skirt_cover") || External::is_full_length(External::kind(panel))) return side + "侧整件";
  if (panel.has("skirt_panel")) {
    const int region = Long::region(slot);
    return side + (region < 0 ? "前板" : region > 0 ? "尾板" : Text::format("中段 %02d", slot + 1));
  }
  if (external.whole("side") != 0) return Text::format("%s %02d", side, slot + 1);
  return Text::format("%s %02d", front ? "车首" : "车尾",
                      slot - (front ? External::FRONT_SLOT : External::REAR_SLOT) + 1);
}

}  // namespace

std::string panel_title(const Dict& panel) {
  const bool grouped = panel.dict("external").whole("group") > 0;
  return Text::format("%s · %s%s", grouped ? place_in_group(panel) : "独立", External::label(panel),
                      grouped && panel.dict("external").flag("manual") ? " · 已单独调整" : "");
}

// ---- Controls

void draw_kind_card(Node& parent, int kind) {
  const External::Profile& profile = External::PROFILES[kind];
  if (External::is_full_length(kind) || External::is_long(kind)) {
    UI::notice(parent, profile.info);
    return;
  }
  Column& card = UI::column(UI::panel(parent));
  // A kind without picture data still gets its text.
  if (const std::string file = External::card_file(kind); Files::has_data(file)) {
    PictureBox& picture =
        card.add<PictureBox>("KindCard", Texture::load(file, {.filter = Texture::Filter::MIPMAPS}));
    picture.set_minimum_size({0, 105});
    picture.set_touch(Touch::IGNORE);
  }
  UI::notice(card, Text::format("%s · %s", profile.era, profile.info));
}

void draw_switch(Node& parent, std::string_view title, bool on, std::function<void(bool)> action) {
  Switch& made = parent.add<Switch>({}, title);
  made.set_wrap(Wrap::WORDS);
  made.set_minimum_size({0, 44});
  made.set_on(on);
  if (RunFacts::has("mobile")) made.set_touch(Touch::PASS);  // a drag on it scrolls the page
  // Connected last, so that set_on() above can't run the action while the page is being drawn.
  made.toggled.connect(&made, std::move(action));
}

void draw_steel(Node& parent, int material, std::function<void(int)> action) {
  UI::options(parent, {"均质轧制钢", "铸造钢"}, material, std::move(action)).set_name("Steel");
}

}  // namespace tess
