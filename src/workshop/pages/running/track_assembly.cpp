/*
 * Builds and edits a tracked gear as a whole: one button fits what is missing, and the controls
 * below act on all road wheels or on the belt. Values go into the design's "running" record, and
 * size, count and spacing are also carried over to the wheels. The status line and the generate
 * button are kept in handles, so that a drag of the count slider can update them without
 * rebuilding the form.
 */
#include "workshop/pages/running/track_assembly.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/wheels.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/running/wheel_picker.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

void TrackAssembly::draw() {
  Column& page = editor_.sections();
  status_ = &UI::notice(page, "", UI::ACCENT);
  generate_ = &UI::prominent(UI::button(page, "生成行走系统", [this] { generate(); }));
  generate_->set_name("GenerateTrackedGear");
  Button& swap = UI::button(page, "批量换轮组", [this] {
    // For road wheels the index is the workshop's selected one; the other roles keep theirs in
    // view_.slot.
    picker_.launch(view_.role, view_.role == TrackWheels::Role::ROAD ? editor_.selected : view_.slot, true);
  });
  swap.set_name("BatchTrackWheels");
  // Must come after both handles are set, as it returns early without them, and before the test
  // below, which reads the disabled state that it sets. With both sides complete, the swap button
  // is stressed instead.
  show_status();
  if (generate_->disabled()) UI::prominent(swap);
  draw_group();
  draw_belt();
}

void TrackAssembly::show_status() {
  if (!status_ || !generate_) return;
  std::string text;
  bool complete = true;
  for (const int side : {0, 1}) {
    const bool installed = TrackGear::complete(editor_.design, side);
    // One incomplete side is enough to keep the generate button enabled.
    complete &= installed;
    if (!text.empty()) text += "\n";
    text += Text::format("%s侧 %d 轮 · %s", Design::SIDE_NAMES[side],
                         editor_.design.array("wheels").array(std::size_t(side)).size(),
                         installed ? "已装履带" : "未装履带");
  }
  status_->set_text(text);
  generate_->set_disabled(complete);
}

void TrackAssembly::generate() {
  Edit::generate_gear(editor_.design);
  // The call can come from quick_install while another tab is set, so the tab and the selected
  // index are put back to a known start.
  view_.tab = GearView::ASSEMBLY;
  editor_.selected = 0;
  editor_.installed("已装配双侧悬挂、负重轮、端轮和履带。", "mount");
}

// ---- The road wheels together

void TrackAssembly::draw_group() {
  Column& page = editor_.sections();
  Dict running = editor_.design.dict("running");
  UI::line(page);
  UI::label(page, "悬挂型式", 15, UI::MUTED);
  const int chosen = int(running.whole("layout_type"));
  UI::options(page, UI::names(Power::SUSPENSIONS), chosen, [this, running](int type) mutable {
    running.set("layout_type", double(type));
    editor_.changed();
  }).set_name("SuspensionType");

  const Array sides = editor_.design.array("wheels");
  // The sides may differ, so the larger count is shown: 5 and 6 wheels give 6. With no wheels at
  // all the slider falls back on the stored layout_count.
  const double mounted = double(std::max(sides.array(0).size(), sides.array(1).size()));
  editor_.kit.slider({.title = "每侧负重轮数量",
                      .value = mounted > 0 ? mounted : running.real("layout_count"),
                      .low = 2,
                      .high = Design::MAX_WHEELS,
                      .step = 1,
                      .apply = [this](double count) { set_count(count); }});
  editor_.kit.slider({.title = "整组轮直径",
                      .value = 2 * running.real("layout_radius"),
                      .low = 0.36,
                      .high = 1.3,
                      .step = 0.02,
                      .unit = " m",
                      .apply = [this, running](double diameter) mutable {
                        // The slider shows a diameter but the design stores a radius: 0.80 m is
                        // written as 0.40, both as the layout's value and into the wheels already
                        // mounted.
                        running.set("layout_radius", diameter / 2);
                        TrackGear::set_road_radius(editor_.design, diameter / 2);
                      }});
  editor_.kit.slider({.title = "整组轮间距 / 车长",
                      .value = running.real("layout_spacing"),
                      .low = 0.3,
                      .high = 0.96,
                      .apply = [this](double spread) { Edit::update_gear_spread(editor_.design, spread); }});
}

// From the wheels before the drag: the way up and back leaves each as it was.
void TrackAssembly::set_count(double count) {
  Dict design = editor_.design;
  // copy() gives the design wheels of its own, so that the new count is not worked into the state
  // held by the history.
  design.set("wheels", editor_.history.head().array("wheels").copy());
  Edit::set_gear_count(design, count);
  // An empty side gives -1, which max() lifts to 0, because clamp needs an upper bound not below
  // the lower one. Going from 7 wheels to 5 with index 6 selected gives last = 4 and selects 4.
  const int last = int(design.array("wheels").array(std::size_t(editor_.side)).size()) - 1;
  editor_.selected = std::clamp(editor_.selected, 0, std::max(0, last));
  show_status();
}

void TrackAssembly::draw_belt() {
  static constexpr FieldSpec WIDTH[]{{"width", "履带宽度", 0.26, 0.86, 0.01, " m"}};
  Column& page = editor_.sections();
  Dict running = editor_.design.dict("running");
  UI::line(page);
  UI::label(page, "履带母胚", 15, UI::MUTED);
  const int chosen = int(running.whole("track_style"));
  UI::options(page, UI::names(Tracks::PROFILES), chosen, [this, running](int pattern) mutable {
    running.set("track_style", double(pattern));
    // Goes through installed() with a message, unlike the suspension type above, which only
    // reports a change.
    editor_.installed("已更换履带母胚。");
  }).set_name("TrackPattern");
  editor_.kit.fields(running, WIDTH);
}

}  // namespace tess
