#pragma once

#include <vector>

#include "workshop/editor/form.hpp"
#include "workshop/planning/reactive_layout.hpp"

namespace tess {

class Label;
class ReactiveForm;

// Copies of an installed tile in a row beside it. While they are planned, this is all that the
// page shows.
class ReactiveSeries {
 public:
  ReactiveSeries(Workshop& workshop, ReactiveForm& form) : editor_(workshop), form_(form) {}

  bool open() const { return source_ > 0; }
  void start(int tile) { source_ = tile; }  // its id
  void reset();
  bool draw();  // false: its tile is gone
  void refresh();
  void cancel();

 private:
  Dict source() const;
  void commit();

  Workshop& editor_;
  ReactiveForm& form_;

  int count_ = 3;
  double gap_ = 0.026;  // m
  ReactiveLayout::Direction direction_ = ReactiveLayout::TO_RIGHT;

  int source_ = 0;
  std::vector<Dict> copies_;
  Handle<Label> readout_;
};

}  // namespace tess
