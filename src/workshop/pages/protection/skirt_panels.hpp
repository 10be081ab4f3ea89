#pragma once

#include <string_view>
#include <vector>

#include "engine/core/polygon.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class Label;
class ProtectionForm;

// Panels of skirts and grilles one by one: put on a surface with a tap, copied, trimmed and
// reshaped.
class SkirtPanels {
 public:
  SkirtPanels(Workshop& workshop, ProtectionForm& form) : editor_(workshop), form_(form) {}

  void draw();
  void refresh();  // the model is new

  bool placing() const { return placing_ >= 0; }
  bool tap(const Vec2& at);
  void stop_placing();
  void cancel_placing();  // by the player

 private:
  void draw_catalog(const std::vector<int>& kinds);
  Dict draw_list();  // the selected panel; empty: none on this page
  void draw_panel(const Dict& panel);
  void draw_old_side(const Dict& panel);
  void draw_size(const Dict& panel);
  void draw_tools(const Dict& panel);
  void draw_form(Dict panel);
  void draw_long_skirt(Dict panel);
  void draw_percent(Dict record, const char* key, const char* title, const Vec2& range);
  void draw_outline(Dict panel);
  enum class Corner { ADD, CHAMFER, REMOVE };
  void edit_outline(Dict panel, Corner edit);
  void changed();  // the selected panel

  void start_placing(int kind, int moving);  // the id of a panel that is there, or 0
  void copy(const Dict& panel);
  void finish(int id, std::string_view said);  // a panel got its place

  Workshop& editor_;
  ProtectionForm& form_;
  int catalog_ = 0;                // kind that a tap would add
  int placing_ = -1, moving_ = 0;  // the next tap puts this kind down, or moves that panel
  int corner_ = 0;                 // of the outline, that its tools work on
  Handle<Label> readout_;
};

}  // namespace tess
