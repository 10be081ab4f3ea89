#pragma once

// The fourteen vehicles that come with the game. The player's own are in the Library.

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

// A vehicle as every list shows it, those of the player's archive too.
struct Entry {
  int id = 0;
  std::string name;
  Dict design;   // the caller's own copy
  Dict summary;  // {`mass`, `turrets`, `guns`, `caliber`, `weapon`, `ready`}; as stored for archived ones
  std::string picture;  // its file; empty when there is none

  // Only of archived ones
  std::string stamp;  // another one after every save
  bool favorite = false;
  Dict source;  // where a shared vehicle came from; empty for the player's own designs
};
std::vector<Entry> catalog();       // built once a run, until forget()
std::optional<Entry> read(int id);  // one of them, without summary
std::optional<Entry> random_entry();
void forget();  // when memory runs short

}  // namespace tess::Samples
