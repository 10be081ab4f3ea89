#pragma once

// Takes the pictures of vehicles for pages that show the archive.

#include "ui/pages/screens.hpp"

namespace tess {

class Photographer : public Thumbnails {
 public:
  void request(const Samples::Entry& vehicle) override;
  void suspend_background(bool suspended) override { suspended_ = suspended; }
  bool background_suspended() const override { return suspended_; }
  void forget_presets() override {}
  TaskOf<std::vector<Image>> capture_views(Dict design, std::vector<Shot> shots, int backdrop) override;
  TaskOf<Image> preview(Dict design) override;

 private:
  Image take(const Dict& design, const Shot& shot, int backdrop);
  bool suspended_ = false;
};

}  // namespace tess
