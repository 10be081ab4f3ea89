#pragma once

// Categories, the catalogue of cards, and the way from page to page.

#include <map>
#include <string>
#include <vector>

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "workshop/editor/detail_drawer.hpp"
#include "workshop/editor/pages.hpp"

namespace tess {

class Workshop;

class Navigation {
 public:
  explicit Navigation(Workshop& workshop) : editor_(workshop) {}

  Panel& build_rail(Node& parent);
  void build_catalog(Node& parent);
  void build_drawer(Node& parent);  // its sections and what stands below them

  void select_page(std::string_view page);
  void show_catalog(int category);  // −1 closes it
  bool catalog_open() const { return catalog_category_ >= 0; }
  void open_properties();
  void refresh();  // what is pressed, the drawer's heading

  DetailDrawer& drawer() { return *drawer_; }
  Panel& catalog() { return *catalog_; }
  Column& sections() { return *sections_; }
  Column& below_sections() { return *below_; }  // for actions that don't scroll away
  void scroll_to(double y);
  double scrolled() const;

  std::string_view offered_kind(std::string_view page) const;  // that a card asked for
  void offer_kind(std::string_view page, std::string_view kind) { add_kind_[std::string(page)] = kind; }

  OptionPicker& crew_language_picker(Node& parent);
  void show_vehicle_summary();
  void show_workshop_help();

  // ---- The engineering analysis takes the place of all that builds
  bool analyzing() const;
  void toggle_engineering_analysis();

 private:
  void add_card(const Pages::Card& card);
  void fold_categories(bool compact);
  void select_language(int entry);
  int crew_language_index() const;
  void show_notes(std::string_view title, std::string_view text, const Vec2& size);

  Workshop& editor_;
  int catalog_category_ = -1;
  std::map<std::string, std::string, std::less<>> add_kind_;

  Handle<Panel> catalog_;
  std::vector<Handle<Button>> categories_;
  Handle<Button> compact_;
  Handle<Label> catalog_title_, drawer_title_;
  Handle<Column> cards_;
  struct CardButton {
    const Pages::Card* card;
    Handle<Button> button;
  };
  std::vector<CardButton> card_buttons_;
  Handle<Scroll> catalog_scroll_, form_scroll_;
  Handle<OptionPicker> language_;
  Handle<DetailDrawer> drawer_;
  Handle<Column> sections_, below_;
  Handle<Dialog> notes_;                 // the summary or the instructions
  std::vector<Handle<Control>> hidden_;  // by the analysis
};

}  // namespace tess
