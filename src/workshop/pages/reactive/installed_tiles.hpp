#pragma once

#include "workshop/editor/form.hpp"

namespace tess {

class Label;
class ReactiveForm;

// The reactive tiles that are already on the vehicle, and the selected one's numbers.
class InstalledTiles {
 public:
  InstalledTiles(Workshop& workshop, ReactiveForm& form) : editor_(workshop), form_(form) {}

  void draw();
  void refresh();  // what armour is behind it

 private:
  Dict selected() const;
  void draw_tile(const Dict& tile);
  void draw_stand_off(Dict tile);
  void duplicate(const Dict& tile);

  Workshop& editor_;
  ReactiveForm& form_;
  Handle<Label> backing_;
};

}  // namespace tess
