/*
 * Counts down to a single refresh of the picture and then redraws as little as it can. `frame` has
 * to be called regularly for a scheduled refresh to happen; `refresh` also works at once and
 * cancels the wait. An active analysis comes before a proposed plan, and that before the design
 * itself.
 */
#include "workshop/editor/preview.hpp"

#include "vehicle/model/vehicle_model.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

void Preview::schedule(double seconds) {
  // The first call sets the time, so steady changes can't hold the picture back for ever.
  if (wait_ < 0) wait_ = seconds;
}

void Preview::put_off() {
  constexpr double REST = 0.15;  // s
  if (scheduled()) wait_ = REST;
}

bool Preview::unschedule() {
  const bool due = scheduled();
  wait_ = -1;
  return due;
}

void Preview::frame(double seconds) {
  if (wait_ < 0) return;
  wait_ -= seconds;
  if (wait_ <= 0) refresh();
}

void Preview::refresh() {
  wait_ = -1;
  WorkshopSpace& space = editor_.space();
  // Both are taken before the early returns, which leave `shown_` empty: the next picture of the
  // design can't pass for a mere change of accessories.
  const std::string last = std::exchange(shown_, {});
  const bool only_panels = std::exchange(only_panels_, false) && Pages::is_protection(editor_.page);
  if (AnalysisMode* analysis = editor_.analysis(); analysis && analysis->active()) {
    space.preview(editor_.design, analysis->sight());
    return analysis->model_changed();
  }

  Form* form = editor_.form();
  VehicleSight sight{.cutaway = editor_.interior_open, .view = CutawayView(editor_.interior_view)};
  if (editor_.proposal) {
    const EngineeringPlan& plan = editor_.proposal.plan();
    space.preview(plan.design, sight);
    if (!plan.before_shape.empty()) space.geometry_diff(editor_.design, plan.design, plan.host);
    return editor_.proposal.refresh();
  }

  if (!form || !form->preview()) {
    sight.issue = issue;
    shown_ = editor_.page;
    // Another page may have left its drawings on the vehicle.
    const bool accessories =
        last == editor_.page && (Pages::is_sight(editor_.page) || editor_.page == "accessories");
    const bool refreshed = only_panels   ? space.refresh_external(editor_.design, sight)
                           : accessories ? space.refresh_accessories(editor_.design, sight)
                                         : false;
    // Also the way out when a partial refresh reports failure.
    if (!refreshed) space.preview(editor_.with_all_along(), sight);
    if (sight.cutaway) space.model()->crew.present(editor_.crew_shown, {}, sight.view);
  }
  editor_.refresh_form();
  editor_.selection.refresh();
}

}  // namespace tess
