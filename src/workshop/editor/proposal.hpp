#pragma once

// A change that the player looks at before it is written: the picture shows the vehicle as
// it would be, the drawer what comes with it, "确认应用" writes it as one undo step.

#include <memory>
#include <string_view>

#include "workshop/hall/workshop_camera.hpp"
#include "workshop/planning/structural_plan.hpp"

namespace tess {

class Workshop;

class Proposal {
 public:
  explicit Proposal(Workshop& workshop) : editor_(workshop) {}

  explicit operator bool() const { return plan_ != nullptr; }
  const EngineeringPlan& plan() const { return *plan_; }
  bool installs() const { return plan_ && !plan_->install_kind.empty(); }

  // A plan that was refused only tells why. One that waits already makes way.
  bool present(EngineeringPlan plan, std::string_view warning = "");
  void draw();  // what it changes, and the buttons
  void commit();
  void cancel();  // back to the vehicle as it is
  void drop();    // the same, for those who draw all anew themselves

  // ---- A part that is about to be installed stands in the plan's design

  // `index`: its place in that list. The inside is shown for modules, the outside for others.
  void present_install(const Dict& draft, std::string_view list, int index, std::string_view caption);
  void move_to(const Vec2& at);  // where the player tapped the picture
  void refresh();                // after the picture

 private:
  void draw_install();
  void focus_engine();
  Dict part() const;
  void install_done(const EngineeringPlan& plan);

  Workshop& editor_;
  std::unique_ptr<EngineeringPlan> plan_;
  WorkshopCamera::Orbit orbit_;  // to return to
  Handle<class Label> warning_;
};

}  // namespace tess
