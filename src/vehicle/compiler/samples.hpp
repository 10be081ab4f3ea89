#pragma once

// The fourteen vehicles that come with the game. The player's own are in the Library.

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vehicle/compiler/stored_vehicle.hpp"

namespace tess::Samples {

struct Sample {
  int id = 0;  // negative: archive slots are positive
  std::string_view stem;
};
extern const std::array<Sample, 14> SAMPLES;  // in catalogue order
std::string design_file(const Sample& sample);
std::string picture_file(const Sample& sample);

std::vector<StoredVehicle> catalog();       // built once a run, until forget()
std::optional<StoredVehicle> read(int id);  // one of them, without summary
std::optional<StoredVehicle> random_entry();
void forget();  // when memory runs short

}  // namespace tess::Samples
