#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "workshop/editor/form.hpp"
#include "workshop/planning/protection_layout.hpp"

namespace tess {

class Label;
class Button;
class ProtectionForm;
struct FieldSpec;

// Whole groups of skirts and grilles. A copy of a group's settings is edited; the panels that
// they would give are drawn as ghosts until the player applies them.
class SkirtGroups {
 public:
  SkirtGroups(Workshop& workshop, ProtectionForm& form) : editor_(workshop), form_(form) {}

  void draw();
  void refresh();  // the model is new
  void frame(double seconds);
  void hide_plan();

  void open(int id);  // 0: a new one
  void leave();
  void reset();

 private:
  int kind() const { return int(settings_.whole("kind")); }
  bool whole_sides() const;  // of this page, in one piece each
  bool outdated() const;     // the group still has panels of the older kind

  std::vector<int> ids() const;  // of the groups on this page

  void load();
  void draw_groups();
  void draw_kinds();
  void change_kind(int kind);
  void draw_commands();
  void draw_members();
  void draw_stretch();
  void draw_layout();
  void draw_details();
  void draw_whole_side();
  void draw_numbers(std::span<const FieldSpec> fields);
  void draw_share(bool start);
  void draw_flag(std::string_view title, const char* key);
  void draw_choice(const char* key, const std::vector<std::string>& entries);

  void redraw();     // with a plan
  void plan_soon();  // many changes become one plan
  void make_plan();
  std::string plan_text() const;
  void show_installed();
  void commit();
  void remove();

  Workshop& editor_;
  ProtectionForm& form_;

  std::string page_;  // that the settings belong to
  int id_ = 0;        // of the group; 0 for a new one
  Dict settings_;     // empty: to be read from the group, or new ones
  bool keep_ = true;  // what was changed by hand in the group
  bool planned_ = false;
  double wait_ = -1;  // s until the next plan; below 0: none is due
  ProtectionLayout::Plan plan_;

  Handle<Label> readout_;
  Handle<Button> apply_;
};

}  // namespace tess
