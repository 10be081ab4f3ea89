/*
 * Gives tests a Thumbnails that renders nothing: it records which vehicles were asked for and how
 * often views were captured, and answers captures and previews one frame later with flat grey
 * images of fitting size.
 */
#pragma once

#include "ui/pages/screens.hpp"

namespace tess {

// Its vehicles are plain grey.
class PlainThumbnails : public Thumbnails {
 public:
  std::vector<int> requests;
  int captures = 0;

  // Nothing is produced in answer; a test that wants a finished picture emits `produced` itself.
  void request(const StoredVehicle& vehicle) override { requests.push_back(vehicle.id); }
  void suspend_background(bool suspended) override { suspended_ = suspended; }
  bool background_suspended() const override { return suspended_; }
  void forget_presets() override {}
  TaskOf<std::vector<Image>> capture_views(Dict, std::vector<Shot> shots, int) override {
    ++captures;
    co_await next_frame();
    std::vector<Image> pictures;
    for (const Shot& shot : shots) pictures.push_back(plain(shot.size));
    co_return pictures;
  }
  TaskOf<Image> preview(Dict) override {
    co_await next_frame();
    co_return plain({480, 270});
  }

 private:
  static Image plain(const ImageSize& size) {
    return Image(size.width, size.height, Image::Format::RGB, {0.4, 0.4, 0.4});
  }
  bool suspended_ = false;
};

}  // namespace tess
