#pragma once

#include <vector>

#include "vehicle/design/shapes.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class Label;
class Button;
class ReactiveForm;

// Pairs of boxes set like an arrowhead: a tap shows where one would stand, a button installs it.
class ReactiveChevrons {
 public:
  ReactiveChevrons(Workshop& workshop, ReactiveForm& form) : editor_(workshop), form_(form) {}

  void draw();
  void refresh();
  void reset() { staged_ = {}; }
  void stage(const Dict& tile);
  void start();
  void cancel();

 private:
  std::vector<Dict> pieces(const MountFrames& frames) const;  // with the one on the other side
  bool overlaps(const std::vector<Dict>& pieces, const MountFrames& frames) const;
  void commit(bool again);

  Workshop& editor_;
  ReactiveForm& form_;
  Dict staged_;  // empty: none
  Handle<Label> readout_;
  Handle<Button> pick_, install_, install_more_, cancel_;
};

}  // namespace tess
