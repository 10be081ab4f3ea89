#pragma once

#include <span>
#include <string>
#include <vector>

#include "workshop/editor/form.hpp"
#include "workshop/pages/surface_placement.hpp"

namespace tess {

// Exhausts, rangefinders and gun sights: put on a surface that the player taps.
class AccessoryForm : public Form {
 public:
  explicit AccessoryForm(Workshop& workshop) : Form(workshop), placement_(workshop) {}

  void draw() override;
  void reset() override { placement_.cancel(); }
  bool waits_for_tap() const override { return placement_.waits(); }
  bool tap(const Vec2& at) override;

 private:
  std::vector<std::string_view> kinds() const;  // of this page
  void install(const std::string& kind);        // wherever there is room on the roof
  void draw_exhausts();
  void draw_catalog();
  void draw_card(Node& grid, std::string_view kind);
  void draw_part(const Dict& part);
  void draw_follow(Dict part);
  void draw_size(Dict part);

  SurfacePlacement placement_;
  bool catalog_ = false;
  int exhaust_ = 0;  // that comes next
};

}  // namespace tess
