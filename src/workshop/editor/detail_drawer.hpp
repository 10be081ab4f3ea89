#pragma once

#include "engine/scene/tween.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"

namespace tess {

// A panel at the right edge that slides in and out by a handle.
class DetailDrawer : public Control {
 public:
  static constexpr double HANDLE_WIDTH = 48, PANEL_WIDTH = 310;

  DetailDrawer();

  Panel& panel() { return panel_; }
  void set_expanded(bool open, bool animate = true);

 private:
  class DrawerHandle : public Button {
   public:
    bool expanded = true;

   private:
    void draw(Canvas& canvas) override;
  };

  double panel_width() const;
  double content_width() const override;
  void arrange() override;
  void set_openness(double openness);

  Panel& panel_;
  DrawerHandle& handle_;
  bool expanded_ = true;
  double openness_ = 1;
  Tween swing_;
};

}  // namespace tess
