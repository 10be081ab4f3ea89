/*
 * Fits and removes suspension, belt or the entire gear on the side being edited, and on the other
 * side too when mirroring is on. The steps depend on one another: suspension comes before the
 * belt, a belt needs two road wheels, and wheels must go before their suspension. Methods read the
 * design afresh when pressed, change it and end with installed(), or stop with a message when a
 * condition fails.
 */
#include "workshop/pages/running/track_install.hpp"

#include "engine/ui/controls/foldable.hpp"
#include "ui/kit/widgets.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

void TrackInstall::draw() {
  const Dict design = editor_.design;
  const int side = editor_.side;
  Foldable& box = editor_.sections().add<Foldable>("TrackInstallTools", "安装与拆除");
  // Starts folded once the side is complete, when these tools are needed least.
  box.set_folded(TrackGear::complete(design, side));
  Column& tools = box.content();
  const bool suspension = design.array("suspension").flag(std::size_t(side));
  const bool track = design.array("tracks").flag(std::size_t(side));

  if (view_.role == TrackWheels::Role::ROAD && design.array("wheels").array(std::size_t(side)).size() >= 2)
    UI::button(tools, "均匀重排本侧轮组", [this] { spread_wheels(); });
  UI::button(tools, suspension ? "拆除本侧悬挂" : "安装本侧悬挂", [this] {
    toggle_suspension();
  }).set_name("ToggleSideSuspension");
  UI::button(tools, track ? "拆除本侧履带" : "安装本侧履带", [this] {
    toggle_track();
  }).set_name("ToggleSideTrack");
  const bool both = editor_.mirror_enabled;
  // With mirroring on, something on the other side alone is enough to offer removal, because
  // remove_all then clears both.
  if (present(side) || (both && present(1 - side))) {
    UI::button(tools, both ? "拆除两侧行走系统" : "拆除本侧行走系统", [this] {
      remove_all();
    }).set_name("RemoveTrackedGear");
  }
}

// Any one of the three will do, so a half-built side can still be cleared.
bool TrackInstall::present(int side) const {
  const Dict design = editor_.design;
  return design.array("suspension").flag(std::size_t(side)) ||
         design.array("tracks").flag(std::size_t(side)) ||
         !design.array("wheels").array(std::size_t(side)).empty();
}

void TrackInstall::spread_wheels() {
  Edit::redistribute_wheels(editor_.design, editor_.side);
  if (editor_.mirror_enabled) Edit::redistribute_wheels(editor_.design, 1 - editor_.side);
  editor_.installed("负重轮已按整组跨度重新排布。");
}

void TrackInstall::toggle_suspension() {
  Array sides = editor_.design.array("suspension"), wheels = editor_.design.array("wheels");
  const std::size_t side = std::size_t(editor_.side), other = 1 - side;
  const bool comes = !sides.flag(side);
  // Refuses before anything is written, so wheels are not left without their suspension.
  if (!comes && !wheels.array(side).empty()) return editor_.message("请先拆除本侧负重轮，再拆悬挂。");
  sides.set(side, comes);
  // The other side takes the same state, not the opposite of its own. Its suspension is removed
  // only if it has no wheels; otherwise it stays, without a message.
  if (editor_.mirror_enabled && (comes || wheels.array(other).empty())) sides.set(other, comes);
  editor_.installed(comes ? "本侧悬挂已安装。" : "本侧悬挂已拆除。", comes ? "mount" : "remove");
}

void TrackInstall::toggle_track() {
  const Dict design = editor_.design;
  // What a belt needs on a side: suspension and at least two road wheels.
  const auto carries = [&](int side) {
    return design.array("suspension").flag(std::size_t(side)) &&
           design.array("wheels").array(std::size_t(side)).size() >= 2;
  };
  // The edited side sets the direction for both. If it has no belt and the mirrored side has one,
  // both end up with a belt, and the existing one is not installed again.
  const bool comes = !design.array("tracks").flag(std::size_t(editor_.side));
  if (comes && !carries(editor_.side)) return editor_.message("请先安装本侧悬挂和至少两个负重轮。");
  for (const int side : {editor_.side, 1 - editor_.side}) {
    if (side != editor_.side && !editor_.mirror_enabled) continue;
    const bool has = design.array("tracks").flag(std::size_t(side));
    // Removal has no precondition, while installing skips a mirrored side that cannot carry a
    // belt. Only the edited side's lack is reported.
    if (!comes)
      design.array("tracks").set(std::size_t(side), false);
    else if (!has && carries(side))
      TrackWheels::install_track(design, side);
  }
  editor_.installed(comes ? "已安装端轮和履带。" : "履带和端轮已拆除。", comes ? "mount" : "remove");
}

void TrackInstall::remove_all() {
  Edit::remove_gear(editor_.design, editor_.side);
  if (editor_.mirror_enabled) Edit::remove_gear(editor_.design, 1 - editor_.side);
  // The wheels that the index and the wheel tab referred to are gone, so the selection starts over
  // and the page returns to assembly.
  editor_.selected = 0;
  editor_.selection.direct = false;
  view_.tab = GearView::ASSEMBLY;
  editor_.installed("行走系统已拆除。", "remove");
}

}  // namespace tess
