#pragma once

// Keeps the picture in step with the design, with the least work that will do.

#include "workshop/hall/workshop_space.hpp"

namespace tess {

class Workshop;

class Preview {
 public:
  explicit Preview(Workshop& workshop) : editor_(workshop) {}

  void refresh();  // now

  // Soon: many changes become one new model. What is due already is not put off.
  void schedule(double seconds = 0.07);
  void put_off();     // what is due, until the hand rests: the picture follows without it
  bool unschedule();  // whether one was due
  bool scheduled() const { return wait_ >= 0; }
  void frame(double seconds);

  void only_panels_changed() { only_panels_ = true; }  // since the last picture: skirts and grilles

  Issue issue;  // marked in the picture; none without an index

 private:
  Workshop& editor_;
  double wait_ = -1;  // s; below 0: nothing is due
  bool only_panels_ = false;
  std::string shown_;  // the page whose picture it is; empty: of a plan, an analysis, …
};

}  // namespace tess
