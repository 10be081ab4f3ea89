#pragma once

#include <string>
#include <vector>

#include "workshop/editor/form.hpp"
#include "workshop/pages/surface_placement.hpp"

namespace tess {

// "烟雾弹": launchers, their tubes, and the rule by which each control group fires.
class SmokeForm : public Form {
 public:
  explicit SmokeForm(Workshop& workshop) : Form(workshop), placement_(workshop) {}

  void draw() override;
  void refresh() override;
  void reset() override { placement_.cancel(); }
  bool waits_for_tap() const override { return placement_.waits(); }
  bool tap(const Vec2& at) override;

 private:
  struct TubeChoice {  // one of a control group
    int launcher = 0, tube = 0;
    std::string label;
  };

  Dict selected() const;
  void draw_actions();
  void draw_shape(const Dict& launcher);
  void draw_name(const Dict& launcher);
  void draw_rules(int group);
  void draw_sequence(int group, const std::vector<TubeChoice>& tubes);
  void draw_step(Dict step, const std::vector<TubeChoice>& tubes);
  void draw_tube(const Dict& launcher);
  void mirror();
  void option(const char* title, const std::vector<std::string>& names, int chosen,
              std::function<void(int)> take);
  void store(bool twin_too);  // a change that everything is drawn anew for
  void redraw();

  SurfacePlacement placement_;
  int pattern_ = 0, count_ = 4;  // of the next launcher
  bool preview_ = false, advanced_ = false;
  int tube_ = 0, step_ = 0, step_tube_ = 0;
};

}  // namespace tess
