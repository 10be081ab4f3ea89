#pragma once

#include <map>

#include "ui/pages/screens.hpp"

namespace tess {

class PictureBox;

// Loads one of the vehicles that come with the game.
class SamplePicker : public Node {
 public:
  Handle<Thumbnails> thumbnails;  // to be set; without it some have no picture

  Signal<const StoredVehicle&> picked;
  Signal<> dismissed;

 private:
  void ready() override;
  void add_tile(Node& grid, const StoredVehicle& sample);

  std::map<int, Handle<PictureBox>> pictures_;  // that wait for one
};

}  // namespace tess
