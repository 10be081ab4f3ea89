/*
 * Reads the built-in vehicles from their preset files and keeps the list, with summaries, in one
 * store until forget() empties it. catalog() fills that store when it is empty and hands out
 * copies; random_entry() draws from such a list. read() goes to the file and leaves the store
 * alone. A preset that decodes to nothing is logged and left out, so the list can be shorter than
 * SAMPLES.
 */
#include "vehicle/compiler/samples.hpp"

#include <algorithm>

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess::Samples {

// The ids are stored in line-ups.
const std::array<Sample, 14> SAMPLES = std::to_array<Sample>({{-10, "heavy_assault_tank"},
                                                              {-16, "security_tank_a"},
                                                              {-12, "offensive_tank"},
                                                              {-13, "assault_tank"},
                                                              {-14, "utility_assault_tank"},
                                                              {-15, "support_tank_destroyer"},
                                                              {-17, "security_tank_b"},
                                                              {-18, "utility_assault_tank_bv"},
                                                              {-19, "utility_assault_tank_b"},
                                                              {-20, "offensive_tank_modernized"},
                                                              {-21, "utility_assault_tank_bvm"},
                                                              {-22, "breakthrough_tank"},
                                                              {-23, "breakthrough_tank_av"},
                                                              {-24, "breakthrough_tank_avm"}});

namespace {

std::vector<StoredVehicle>& entries() {
  static std::vector<StoredVehicle> kept;
  return kept;
}

std::optional<StoredVehicle> read_sample(const Sample& sample) {
  const std::string path = design_file(sample);
  const Dict design = Design::decode(Json::load(Files::data(path)).content);
  // The summary stays empty here; catalog() adds it, while read() returns the vehicle without.
  if (!design.empty())
    return StoredVehicle{sample.id, design.dict("warehouse").text("name"), design, {}, picture_file(sample)};
  Log::error(Text::format("无法读取内置样车 %s", path));
  return {};
}

}  // namespace

// The design and its picture share the stem: "assault_tank" gives assault_tank.json and
// assault_tank.png.
std::string design_file(const Sample& sample) {
  return Text::format("assets/presets/%s.json", sample.stem);
}

std::string picture_file(const Sample& sample) {
  return Text::format("assets/presets/%s.png", sample.stem);
}

std::vector<StoredVehicle> catalog() {
  // True on the first call and after forget(). If no preset could be read the store stays empty,
  // and the next call tries again.
  if (entries().empty()) {
    for (const Sample& sample : SAMPLES) {
      std::optional<StoredVehicle> entry = read_sample(sample);
      if (!entry) continue;
      entry->summary = Compiler::summary(entry->design);
      entries().push_back(std::move(*entry));
    }
  }
  std::vector<StoredVehicle> copies = entries();
  // Design and summary are copied on their own, so that a caller who edits its vehicle does not
  // change the kept one.
  for (StoredVehicle& entry : copies) {
    entry.design = entry.design.copy();
    entry.summary = entry.summary.copy();
  }
  return copies;
}

std::optional<StoredVehicle> read(int id) {
  const auto sample = std::ranges::find(SAMPLES, id, &Sample::id);
  return sample == SAMPLES.end() ? std::nullopt : read_sample(*sample);
}

std::optional<StoredVehicle> random_entry() {
  std::vector<StoredVehicle> all = catalog();
  // An empty list would make the upper bound of the draw -1.
  if (all.empty()) return {};
  return std::move(all[Random::common().whole(0, std::ssize(all) - 1)]);
}

void forget() {
  // Lists handed out before are copies and stay valid.
  entries().clear();
}

}  // namespace tess::Samples
