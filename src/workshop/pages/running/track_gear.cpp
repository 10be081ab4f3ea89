/*
 * Helpers that several tabs of the tracked gear share: a test for a finished side, one radius for
 * all road wheels, the camera's side and the roller slider. They keep no state and work on the
 * design or editor passed in.
 */
#include "workshop/pages/running/track_gear.hpp"

#include "vehicle/design/record.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess::TrackGear {

// Looks at the suspension flag and the belt; the road wheels are not counted here.
bool complete(const Dict& design, int side) {
  return design.array("suspension").flag(std::size_t(side)) && TrackWheels::has_belt(design, side);
}

void set_road_radius(Dict design, double radius) {
  for (const Value& side : design.array("wheels"))
    for (Dict wheel : records(side.array())) wheel.set("radius", radius);
}

void look_from_side(const Workshop& editor) {
  WorkshopCamera& camera = editor.space().camera;
  WorkshopCamera::Orbit orbit = camera.orbit();
  // Side 0 goes with a negative heading. With side 0 and a heading of 0.6 the two tests differ, so
  // the heading becomes -0.6; a camera already on the right side is left alone.
  if ((orbit.heading < 0) == (editor.side == 0)) return;
  orbit.heading = -orbit.heading;
  camera.set_orbit(orbit);
}

void draw_roller_count(Workshop& editor) {
  // From the state before the drag, so that the way up and back changes nothing.
  const auto apply = [&editor](double count) {
    Dict running = editor.design.dict("running");
    const Dict before = editor.history.head().dict("running");
    running.set("return_rollers", before["return_rollers"]);
    // Removed first and put back only if it was there before, so that a record without end wheels
    // does not keep those made earlier in the same drag.
    running.remove("end_wheels");
    if (before.has("end_wheels")) running.set("end_wheels", before.array("end_wheels").copy());
    TrackWheels::set_roller_count(editor.design, count);
  };
  editor.kit.slider({.title = "每侧托带轮数量",
                     .value = double(TrackWheels::roller_count(editor.design.dict("running"))),
                     .low = 0,
                     .high = TrackWheels::MAX_ROLLERS,
                     .step = 1,
                     .apply = apply,
                     .after_edit = [&editor] { editor.rebuild_form(); }});
}

}  // namespace tess::TrackGear
