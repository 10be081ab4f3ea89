#pragma once

// The engineering analysis of the draft: figures in a panel of ten pages, drawn over the
// vehicle, which can be tilted and looked through. It changes nothing about the design.

#include <map>
#include <optional>

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "workshop/editor/analysis_mode.hpp"
#include "workshop/pages/analysis_layers.hpp"
#include "workshop/planning/interior_geometry.hpp"

namespace tess {

class EngineeringMode : public AnalysisMode {
 public:
  void setup(Workshop& workshop, Control& dock, Control& center) override;
  void open() override;
  void close() override;
  bool active() const override { return active_; }
  VehicleSight sight() const override { return {.cutaway = inside_, .view = CutawayView(inspection_)}; }
  void model_changed() override;
  void invalidate() override;
  void pick(const Vec2& at) override;

 private:
  // ---- The frame
  void build_tools(Control& center);
  void build_panel(Control& dock);
  void show_inside();
  void choose_tab(int tab);
  void fold(bool folded);

  // ---- Results
  void compute();
  void show_load();
  void refresh_layers();
  void tilt();                 // the vehicle, as the slope says
  void set_ghost(bool shown);  // armour that one looks through
  void find_boxes();
  void select_part(const Analysis::Part& part);
  void select_wheel(int slot);
  void focus(MassRow::Category category);
  Basis inertia();  // kg·m² about the centre of mass; zero without a body

  // ---- analysis_panels.cpp
  void redraw();
  void draw_center();
  void draw_regions();
  void draw_suspension();
  void draw_wheel(const Balance::Slot& slot);
  void draw_stability();
  void draw_power();
  void draw_pressure();
  void draw_composition();
  void draw_inertia();
  void draw_diagnoses();
  void draw_inside();
  void update_stability();
  Label& pair(std::string_view title, std::string_view value);  // on one line
  void metric(std::string_view title, std::string_view value);
  void split(std::string_view a, std::string_view b, double kg_a, double kg_b);
  Button& entry(const std::string& text, std::function<void()> act);

  Workshop* editor_ = nullptr;
  Handle<AnalysisLayers> layers_;
  bool active_ = false, inside_ = false, ghost_ = false;
  int inspection_ = 0, tab_ = MASS, load_ = Analysis::DESIGNED;
  Vec2 slope_{0.0};  // degrees: the nose up, the right side up
  AnalysisLayers::Shown shown_;
  std::optional<int> wheel_;  // a slot of the balance
  int timer_ = 0;             // counts changes: the last one computes

  // ---- Of the design as it was compiled
  std::optional<Blueprint> compiled_;
  std::map<int, Analysis::Result> results_;  // by load
  const Analysis::Result* result_ = nullptr;
  std::optional<InteriorGeometry::Statistics> interior_;
  std::map<int, Basis> inertia_;

  // ---- The vehicle as it stands without a slope
  Handle<VehicleModel> model_;
  Transform level_;
  WorkshopCamera::State camera_;
  std::vector<std::pair<Handle<Drawable>, MaterialRef>> ghosts_;  // with what they wore
  std::vector<Handle<Node3D>> revealed_;

  // ---- Controls
  Control *tools_ = nullptr, *panel_ = nullptr, *legend_card_ = nullptr;
  Label *summary_ = nullptr, *title_ = nullptr, *legend_ = nullptr;
  Button *fold_ = nullptr, *inside_button_ = nullptr;
  OptionPicker* inspections_ = nullptr;
  std::array<Button*, 4> views_{}, flags_{};
  std::array<Button*, 10> tabs_{};
  Scroll* scroll_ = nullptr;
  Column* body_ = nullptr;
  Handle<Label> stability_;
  std::array<Handle<Label>, 4> angles_;
};

}  // namespace tess
