#pragma once

// What is selected: the part that the page edits, and what the player picked in the picture.

#include <string_view>

#include "engine/core/value.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

enum class PickMode { PART, PANEL, VERTEX };  // what a tap on the vehicle selects

class Selection {
 public:
  explicit Selection(Workshop& workshop) : editor_(workshop) {}

  bool direct = false;     // picked in the picture, or newly made: it is outlined and can be taken
  bool cleared = false;    // a tap beside the vehicle: the page waits for another one
  bool dismissed = false;  // no handles, although a part is selected
  bool rotating = false;   // the handles turn it instead of moving it

  // The structural armour under edit: of a turret, or of the hull for 0.
  int armor_host = 0, armor_face = -1, armor_panel = -1;
  bool armor_heat = false;  // the vehicle shows how thick it is

  PickMode mode() const { return mode_; }
  void set_pick_mode(PickMode mode);
  void select_transform(bool rotate);

  std::string_view collection() const;     // of the design, that `editor.selected` counts in; or empty
  bool has(std::string_view list) const;   // `editor.selected` is an entry of it
  Dict part(std::string_view list) const;  // that entry of the design; empty when it is none
  Component component() const;             // empty: nothing here can be taken
  ScenePick highlighted(const Component& component) const;  // what of the picture that is

  void sync_component();    // after every change of the selected part: its twin follows
  void delete_component();  // with its twin, while mirroring
  void select(int index);   // a new part: directly, with handles

  void forget();      // another page
  void forget_all();  // another design
  void refresh();     // outline, and which actions are offered

 private:
  Array items(std::string_view list) const;

  Workshop& editor_;
  PickMode mode_ = PickMode::PART;
};

}  // namespace tess
