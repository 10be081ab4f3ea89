/*
 * Records the design as steps and moves it back and forth between them. head_ is a copy of the
 * design as last recorded; remember compares the living design with it and, if they differ, stores
 * the old head as a step. Longer edits run from begin_edit to finish_edit and become one step, and
 * undo and redo share move with the two stacks swapped.
 */
#include "workshop/editor/history.hpp"

#include "audio/game_audio.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

void History::set_head(const Dict& design) {
  head_ = design;
  // The context is built from head_ when first asked for, so it must go whenever head_ changes.
  head_context_.reset();
}

const DesignContext& History::head_context() const {
  if (!head_context_) head_context_ = std::make_unique<DesignContext>(head_);
  return *head_context_;
}

void History::start() {
  set_head(editor_.design.copy());
  if (!editor_.steps->vehicle) editor_.steps->begin(head_);
}

void History::remember() {
  // The flag holds for one call only, even if nothing turns out to have changed.
  const bool other = std::exchange(brings_other_, false);
  if (!other) editor_.take_along();
  if (head_ == editor_.design) return;
  editor_.steps->add(head_);
  if (other) editor_.steps->begin(editor_.design);
  rebase();
}

void History::rebase() {
  set_head(editor_.design.copy());
  editor_.refresh_buttons();
  editor_.design_changed.emit();
}

void History::amend(const std::function<void(Dict step)>& change) {
  for (const Steps* steps : {&editor_.steps->undo, &editor_.steps->redo})
    for (const DesignSteps::Step& step : *steps) change(step.design);
}

void History::begin_edit() {
  editing_ = true;
  moves_parts_ = editor_.form() && editor_.form()->can_move_model();
  // A rebuild already scheduled is held back while the form can move the model itself; finish_edit
  // schedules it again.
  if (moves_parts_) rebuild_owed_ = editor_.preview.unschedule();
}

void History::finish_edit() {
  if (editing_) {
    editing_ = false;
    remember();
    editor_.tell_lost();
  }
  if (rebuild_owed_) editor_.preview.schedule(0);
  moves_parts_ = rebuild_owed_ = motion_due_ = false;
}

void History::frame() {
  // However often motion fell due since the last frame, the model is moved once.
  if (!motion_due_) return;
  motion_due_ = false;
  if (editor_.form()) editor_.form()->move_model();
}

void History::undo() {
  move(editor_.steps->undo, editor_.steps->redo, "back", "已撤销。");
}
void History::redo() {
  move(editor_.steps->redo, editor_.steps->undo, "choose", "已重做。");
}
bool History::can_undo() const {
  return !editor_.steps->undo.empty();
}
bool History::can_redo() const {
  return !editor_.steps->redo.empty();
}

void History::move(Steps& from, Steps& to, const char* cue, const char* said) {
  const bool previewed = bool(editor_.proposal);
  editor_.proposal.drop();
  // This may add a step of its own, so whether there is one to take is asked only afterwards.
  finish_edit();
  editor_.settle();
  if (from.empty()) {
    // With no step left, undo or redo still serves to cancel a preview.
    if (!previewed) return;
    editor_.rebuild_form();
    editor_.refresh_preview();
    editor_.message("已取消方案预览。");
    return;
  }

  GameAudio::get().ui(cue);
  to.push_back({head_, editor_.steps->vehicle});
  set_head(from.back().design);
  editor_.steps->vehicle = from.back().vehicle;
  from.pop_back();
  editor_.design.clear();
  // Filled with a copy, so that later edits of the design don't reach head_ and go unnoticed by
  // remember.
  editor_.design.merge(head_.copy());

  for (const std::unique_ptr<Form>& form : editor_.forms()) form->stepped();
  editor_.drafts.refresh_title();
  editor_.gestures.forget_guide();
  editor_.invalidate();
  // Pages about the space inside draw what they find in the new model.
  if (Pages::is_interior(editor_.page)) {
    editor_.refresh_preview();
    editor_.rebuild_form();
  } else {
    editor_.rebuild_form();
    editor_.refresh_preview();
  }
  editor_.refresh_buttons();
  editor_.navigation.refresh();
  editor_.design_changed.emit();
  editor_.message(said);
}

}  // namespace tess
