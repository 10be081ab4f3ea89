#pragma once

// The fourteen vehicles that come with the game, and how they are listed beside those of
// the player's archive.

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"

namespace tess::Samples {

struct Sample {
  int id = 0;  // negative: archive slots are positive
  std::string_view stem;
};
extern const std::array<Sample, 14> SAMPLES;  // in catalogue order
std::string design_file(const Sample& sample);
std::string picture_file(const Sample& sample);

struct Entry {
  int id = 0;
  std::string name;
  Dict design;   // the caller's own copy
  Dict summary;  // {`mass`, `turrets`, `guns`, `caliber`, `weapon`, `ready`}; as stored for archived ones
  std::string picture;  // its file; empty when there is none
};
std::vector<Entry> catalog();       // built once a run, until forget()
std::optional<Entry> read(int id);  // one sample, without summary, or an archived vehicle
std::optional<Entry> random_entry();
std::optional<Entry> showcase_entry();  // a ready vehicle among samples and archive, for the main menu
void forget();                          // when memory runs short

}  // namespace tess::Samples
