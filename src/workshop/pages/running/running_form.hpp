/*
 * Ties the running gear page together by owning the picker, the tabs and the road form, and by
 * handing them one common GearView. Dragging goes straight to the road form, while the remaining
 * hooks depend on the picker or the view.
 */
#pragma once

// The page "轮组与悬挂": a running gear on tracks or on wheels. Each of its subjects is an
// object of its own.

#include "workshop/editor/form.hpp"
#include "workshop/pages/running/road_form.hpp"
#include "workshop/pages/running/track_assembly.hpp"
#include "workshop/pages/running/track_tuning.hpp"
#include "workshop/pages/running/track_wheel_tab.hpp"
#include "workshop/pages/running/wheel_picker.hpp"

namespace tess {

class RunningForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  bool preview() override;
  void refresh() override;

  // True exactly while the picker is open; the position of the tap plays no part.
  bool tap(const Vec2&) override { return picker_.is_open(); }
  Component component(const Component& usual) override;
  bool edits_parts() const override;
  void take(const Component& wheel, int) override { road_.take(wheel); }
  void drag(const Component&, int axis, double meters, double) override { road_.drag(axis, meters); }
  void drop(const Component&) override;
  bool remove() override;
  void opened(const ScenePick& pick) override;
  void mirror_switched() override;

  void generating() override;
  bool back() override;
  // Closes the picker, whereas back() and generating() cancel it, and only if it is open.
  void reset() override { picker_.close(); }
  void begin_anew(bool) override { view_.tab = GearView::ASSEMBLY; }
  std::function<void()> quick_install(std::string_view card) override;

 private:
  void draw_tabs();

  // Members are constructed in the order of declaration, so view_ and picker_ must stay above the
  // members that receive them.
  GearView view_;
  WheelPicker picker_{editor, view_};
  TrackAssembly assembly_{editor, view_, picker_};
  TrackWheelTab wheels_{editor, view_, picker_};
  TrackTuning tuning_{editor};
  RoadForm road_{editor};
};

}  // namespace tess
