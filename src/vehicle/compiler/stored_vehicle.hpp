#pragma once

// A vehicle as every list shows it: one of the player's archive, or a sample.

#include <string>

#include "engine/core/value.hpp"

namespace tess {

struct StoredVehicle {
  int id = 0;  // negative: a sample
  std::string name;
  Dict design;   // the caller's own copy
  Dict summary;  // {`mass`, `turrets`, `guns`, `caliber`, `weapon`, `ready`}; as stored for archived ones
  std::string picture;  // its file; empty when there is none

  // Only of archived ones
  std::string stamp;  // another one after every save
  bool favorite = false;
  Dict source;  // where a shared vehicle came from; empty for the player's own designs
};

}  // namespace tess
