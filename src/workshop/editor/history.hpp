#pragma once

// Undo and redo, in steps as the player took them: one a button, one a drag, however many
// values the drag went through.

#include <deque>
#include <functional>
#include <memory>

#include "ui/pages/design_steps.hpp"
#include "vehicle/design/context.hpp"

namespace tess {

class Workshop;

class History {
 public:
  explicit History(Workshop& workshop) : editor_(workshop) {}

  void start();                                  // from the design as it stands
  void remember();                               // a step, if anything has changed
  void expect_other() { brings_other_ = true; }  // the next step brings another vehicle
  void rebase();                                 // what changed since is no step of its own

  void undo();
  void redo();
  bool can_undo() const;
  bool can_redo() const;

  // ---- A drag or a typed value: all between the two is one step

  void begin_edit();
  void finish_edit();
  bool editing() const { return editing_; }
  bool moves_parts() const { return moves_parts_; }  // the page moves the model's parts until the end
  void model_outdated() { rebuild_owed_ = motion_due_ = true; }
  void frame();  // carries out that motion

  const Dict& head() const { return head_; }  // the design as of the last step
  const DesignContext& head_context() const;
  void amend(const std::function<void(Dict step)>& change);  // every step, undone ones too

 private:
  using Steps = std::deque<DesignSteps::Step>;
  void move(Steps& from, Steps& to, const char* cue, const char* said);

  Workshop& editor_;
  void set_head(const Dict& design);

  Dict head_;
  mutable std::unique_ptr<DesignContext> head_context_;
  bool brings_other_ = false;
  bool editing_ = false;
  bool moves_parts_ = false, rebuild_owed_ = false, motion_due_ = false;
};

}  // namespace tess
