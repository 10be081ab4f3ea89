/*
 * Decides who owns the page at any moment: the open picker, the road form or one of three tabs for
 * tracks. Drawing tries them in that order, and the first that claims the page ends the search.
 * Most other hooks ask the same two questions, whether the picker is open and whether the road
 * layout is active, and pass the call on accordingly. The tab, role and slot in view_ are shared
 * with the tabs, so changing them and rebuilding the form is how one part leads to another.
 */
#include "workshop/pages/running/running_form.hpp"

#include "ui/kit/widgets.hpp"
#include "vehicle/running/road_layout.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

bool bare(const Dict& design) {
  // An active road layout counts as a gear, so such a design is not bare even with no belts and no
  // track wheels. The suspension flags are not looked at: a side with suspension alone still
  // counts as bare.
  if (RoadLayout::active(design)) return false;
  for (const std::size_t side : {0, 1})
    if (design.array("tracks").flag(side) || !design.array("wheels").array(side).empty()) return false;
  return true;
}

}  // namespace

// ---- The page

void RunningForm::draw() {
  if (picker_.is_open()) return picker_.draw();
  // RoadForm::draw returns false for a vehicle on tracks, and only then do the tabs follow.
  if (road_.draw()) return;
  draw_tabs();
  switch (view_.tab) {
    case GearView::ASSEMBLY:
      return assembly_.draw();
    case GearView::WHEELS:
      return wheels_.draw();
    case GearView::TUNING:
      return tuning_.draw();
  }
}

void RunningForm::draw_tabs() {
  Row& row = UI::row(editor.sections());
  constexpr std::string_view TITLES[]{"装配", "逐轮", "调校"};
  constexpr std::string_view NAMES[]{"TrackAssemblyTab", "TrackWheelsTab", "TrackTuningTab"};
  for (int i = 0; i < 3; ++i) {
    Button& button = UI::button(row, TITLES[i], [this, i] {
      view_.tab = GearView::Tab(i);
      // The camera turns before the form is rebuilt, and only for the tab where the wheels of one
      // side are edited.
      if (i == GearView::WHEELS) TrackGear::look_from_side(editor);
      editor.rebuild_form(true);
      editor.selection.refresh();
    });
    button.set_name(NAMES[i]);
    button.expand();
    button.set_toggles(true);
    button.set_on(i == view_.tab);
  }
}

// ---- The picture

bool RunningForm::preview() {
  if (!picker_.is_open()) return false;
  editor.space().preview(
      picker_.shown(),
      {.cutaway = editor.interior_open, .view = CutawayView(editor.interior_view), .bare_gear = true});
  return true;
}

// Both are asked whichever tab is shown, so each must cope with labels that are not there, as
// TrackTuning::refresh does.
void RunningForm::refresh() {
  tuning_.refresh();
  road_.refresh();
}

Component RunningForm::component(const Component& usual) {
  // An empty component while picking, since the picture then shows the picker's design and not the
  // edited one.
  if (picker_.is_open()) return {};
  return RoadLayout::active(editor.design) ? road_.component() : usual;
}

bool RunningForm::edits_parts() const {
  return view_.tab == GearView::WHEELS && view_.role == TrackWheels::Role::ROAD && !picker_.is_open() &&
         !RoadLayout::active(editor.design);
}

void RunningForm::drop(const Component&) {
  editor.rebuild_form();
  editor.refresh_preview();
}

bool RunningForm::remove() {
  if (!RoadLayout::active(editor.design)) return false;
  road_.remove();
  return true;
}

// Order matters: the role is set to ROAD first, and a fixed wheel then overrides it with its own
// role and slot. A negative side leaves the view as it was.
void RunningForm::opened(const ScenePick& pick) {
  if (pick.collection == "road_wheels") return road_.show_axle();
  if (pick.side < 0) return;  // an issue of the gear as a whole
  // With nothing mounted there is no wheel to show, so the assembly tab opens instead.
  view_.tab = bare(editor.design) ? GearView::ASSEMBLY : GearView::WHEELS;
  view_.role = TrackWheels::Role::ROAD;
  if (pick.collection != "fixed_wheels") return;
  view_.role = TrackWheels::Role(pick.role);
  view_.slot = pick.index;
}

void RunningForm::mirror_switched() {
  if (view_.tab == GearView::WHEELS && !picker_.is_open()) editor.rebuild_form();
}

// ---- Order

void RunningForm::generating() {
  if (picker_.is_open()) picker_.cancel();
}

bool RunningForm::back() {
  if (!picker_.is_open()) return false;
  picker_.cancel();
  return true;
}

// An empty function means that there is nothing to offer. The test is made when the function is
// asked for, not again when it runs.
std::function<void()> RunningForm::quick_install(std::string_view) {
  if (!bare(editor.design)) return {};
  return [this] { assembly_.generate(); };
}

}  // namespace tess
