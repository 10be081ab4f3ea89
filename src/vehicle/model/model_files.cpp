/*
 * Asks the art classes which model file each hatch, accessory, module and wheel of a design reads,
 * and returns the names sorted, without blanks or repeats.
 */
#include "vehicle/model/model_files.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/model/inside/powertrain_art.hpp"
#include "vehicle/model/outfit/decoration_art.hpp"
#include "vehicle/model/outfit/exhaust_art.hpp"
#include "vehicle/model/outfit/hatch_art.hpp"
#include "vehicle/model/outfit/sights_art.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/running_layout.hpp"

namespace tess {

std::vector<std::string> model_files(const Dict& design, bool battle) {
  std::vector<std::string> files;
  for (const Dict& hatch : records(design, "hatches"))
    files.push_back(HatchArt::model_file(hatch.text("style")));
  for (const Dict& part : records(design, "accessories")) {
    const std::string kind = part.text("type");
    if (Addons::is_exhaust(kind)) files.push_back(ExhaustArt::model_file(kind));
    if (Decor::has(kind)) files.push_back(DecorationArt::model_file(kind, battle));
    // In battle a sight needs the files of all its levels, otherwise just that of level 0. The
    // test for the kind sits in the loop's condition, so other accessories pass through without a
    // turn.
    for (int level = 0; Sights::contains(kind) && level < (battle ? SightsArt::LEVELS : 1); ++level)
      files.push_back(SightsArt::model_file(kind, level));
  }
  for (const Dict& module : records(design, "modules"))  // nobody sees it in battle
    if (!battle) files.push_back(PowertrainArt::model_file(PowertrainArt::key_for(module)));
  // With an active road layout neither side is walked, and no track wheel is listed.
  for (int side = 0; !RoadLayout::active(design) && side < 2; ++side) {
    for (const Value& wheel : design.array("wheels").array(std::size_t(side)))
      files.push_back(TrackWheelArt::model_file(wheel.dict()));
    for (const RunningLayout::EndSupport& end : RunningLayout::fixed_layout(design, side))
      files.push_back(TrackWheelArt::model_file(end.record));
  }
  std::erase(files, "");
  std::ranges::sort(files);
  // unique() drops neighbouring repeats only, so the sort has to come first: b, a, b becomes a, b,
  // b and then a, b.
  files.erase(std::ranges::unique(files).begin(), files.end());
  return files;
}

}  // namespace tess
