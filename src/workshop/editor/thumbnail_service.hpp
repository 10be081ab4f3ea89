#pragma once

// Draws pictures of designs beside the game: one vehicle at a time, in a room of its own.

#include <map>
#include <vector>

#include "ui/pages/screens.hpp"

namespace tess {

class OffscreenView;
class VehicleModel;

class ThumbnailService : public Thumbnails {
 public:
  void request(const StoredVehicle& vehicle) override;
  void suspend_background(bool suspended) override;
  bool background_suspended() const override { return suspended_; }
  void forget_presets() override { presets_.clear(); }
  TaskOf<std::vector<Image>> capture_views(Dict design, std::vector<Shot> shots,
                                           int backdrop = DARK) override;
  TaskOf<Image> preview(Dict design) override;

 private:
  void schedule();
  Task work();
  void finish(const StoredVehicle& vehicle, const Image& picture);

  std::vector<StoredVehicle> queue_;   // in the order of asking
  std::map<int, TextureRef> presets_;  // of vehicles that come with the game
  bool busy_ = false, suspended_ = false;
};

}  // namespace tess
