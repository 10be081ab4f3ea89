#pragma once

// The running gear of a vehicle on wheels: its layout, what the wheels share, and, "逐轴", each
// axle by itself.

#include "engine/ui/controls/label.hpp"
#include "workshop/editor/form.hpp"
#include "workshop/pages/running/axle_diagram.hpp"
#include "workshop/pages/running/axle_settings.hpp"

namespace tess {

class RoadForm {
 public:
  explicit RoadForm(Workshop& workshop) : editor_(workshop), axle_(workshop) {}

  bool draw();     // tracks or wheels; false: it runs on tracks, and the rest of the page is free
  void refresh();  // readouts, and the room that the wheels need
  void show_axle() { one_by_one_ = true; }
  void remove() { axle_.remove(); }

  // ---- The selected wheel's handles
  Component component() const;
  void take(const Component& wheel) { start_ = wheel.point; }
  void drag(int axis, double meters);

 private:
  void draw_page();
  void draw_layouts();
  void draw_views();
  void draw_tools();
  void draw_arches();
  void draw_vehicle();
  void group_slider(std::string_view title, std::string_view key, double factor, double step,
                    std::string_view unit);

  void switch_to(bool wheels);
  void take_layout(int axles);
  void pick_wheel(int axle, int side);
  void estimate();

  Workshop& editor_;
  AxleSettings axle_;
  bool one_by_one_ = false;  // each axle by itself
  bool envelopes_ = false;   // the picture shows where the wheels go
  Vec3 start_{0.0};          // of the wheel that is dragged

  Handle<Label> clearance_, mobility_;
  Handle<AxleDiagram> diagram_;
};

}  // namespace tess
