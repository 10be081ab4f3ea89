#pragma once

// Plain armour plates: slabs on or beside a surface, without layers of their own. They stand
// behind a button of the page "附加装甲".

#include <optional>

#include "engine/scene/object.hpp"
#include "vehicle/compiler/mounts.hpp"

namespace tess {

class Label;
class Workshop;

class PlateEditor {
 public:
  explicit PlateEditor(Workshop& workshop) : editor_(workshop) {}

  bool open = false;

  void draw();
  void refresh();
  bool tap(const Vec2& at);  // true: it was for the next plate's surface
  bool waits_for_tap() const { return picking_; }
  void reset();

 private:
  void add();
  void draw_plate(Dict plate);
  void draw_details(Dict plate);
  void duplicate(const Dict& plate);
  void attach(Dict plate);
  void write_readout();

  Workshop& editor_;
  int preset_ = 0;
  bool details_ = false, picking_ = false;
  std::optional<Mounts::ChosenSurface> surface_;  // for the next one
  Handle<Label> readout_, scale_;
};

}  // namespace tess
