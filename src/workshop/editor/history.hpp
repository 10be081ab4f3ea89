#pragma once

// Undo and redo, in steps as the player took them: one a button, one a drag, however many
// values the drag went through.

#include <deque>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

class Workshop;

class History {
 public:
  static constexpr std::size_t MOST = 50;  // steps back

  explicit History(Workshop& workshop) : editor_(workshop) {}

  void start();     // from the design as it stands, without any step
  void remember();  // a step, if anything has changed
  void rebase();    // what changed since is no step of its own

  void undo() { move(undo_, redo_, "back", "已撤销。"); }
  void redo() { move(redo_, undo_, "choose", "已重做。"); }
  bool can_undo() const { return !undo_.empty(); }
  bool can_redo() const { return !redo_.empty(); }

  // ---- A drag or a typed value: all between the two is one step

  void begin_edit();
  void finish_edit();
  bool editing() const { return editing_; }
  bool moves_parts() const { return moves_parts_; }  // the page moves the model's parts until the end
  void model_outdated() { rebuild_owed_ = motion_due_ = true; }
  void frame();  // carries out that motion

  const Dict& head() const { return head_; }  // the design as of the last step
  template <class Change>
  void amend(Change change) {  // in every step, undone ones too
    for (auto* steps : {&undo_, &redo_}) {
      for (const Dict& step : *steps) change(step);
    }
  }

 private:
  void move(std::deque<Dict>& from, std::deque<Dict>& to, const char* cue, const char* said);

  Workshop& editor_;
  Dict head_;
  std::deque<Dict> undo_, redo_;  // the newest last
  bool editing_ = false;
  bool moves_parts_ = false, rebuild_owed_ = false, motion_due_ = false;
};

}  // namespace tess
