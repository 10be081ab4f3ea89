// Outlines and sections of the add-on plates, from their file.

#include <algorithm>

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::External {

namespace {

using Assets = std::array<Authored, PROFILES.size()>;

// Any material word other than "rubber" leaves the detail's flag false, and metrics then weighs it
// as steel.
Authored read_asset(const Dict& record) {
  Authored asset{.file = record.text("file"), .outline = Hull::decoded(record.array("outline"))};
  for (const Value& value : record.array("details")) {
    const Array detail = value.array();
    asset.details.push_back({detail.real(0), detail[1].vec3(), detail.text(2) == "rubber", detail[3].vec3()});
  }
  for (const Value& value : record.array("sections")) {
    const Array section = value.array();
    asset.sections.push_back({Hull::decoded(section.array(0)), section.real(1), section.real(2)});
  }
  return asset;
}

Assets read_assets() {
  const Loaded<Value> file = Json::load(Files::data(std::string(DIRECTORY) + "profiles.json"));
  const Array records = file.content.array();
  Assets assets;
  // A list that is too long also counts as incomplete, since entries are matched to PROFILES
  // purely by position.
  bool complete = records.size() == assets.size();
  for (std::size_t i = 0; i < assets.size(); ++i) {
    assets[i] = read_asset(records.dict(i));
    // An outline that gives no triangles is replaced by preset 0. The file name is kept, but the
    // entry's details and sections are dropped with the bad outline.
    if (!triangulate(assets[i].outline).empty()) continue;
    assets[i] = {.file = assets[i].file, .outline = Plate::preset_outline(0)};
    complete = false;
  }
  if (!complete) Log::error("the add-on plates' profiles.json is missing or incomplete");
  return assets;
}

}  // namespace

const Authored& asset(int kind) {
  // Read on the first call and kept for the rest of the run, so the error is logged at most once.
  // The index is not checked: kind must lie within PROFILES.
  static const Assets ASSETS = read_assets();
  return ASSETS[kind];
}

std::string model_file(int kind) {
  return std::string(DIRECTORY) + asset(kind).file + ".glb";
}

std::string card_file(int kind) {
  return std::string(DIRECTORY) + "cards/" + asset(kind).file + ".png";
}

}  // namespace tess::External
