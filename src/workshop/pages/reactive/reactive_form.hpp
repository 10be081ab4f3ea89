#pragma once

#include "engine/ui/controls/containers.hpp"
#include "vehicle/outside/era.hpp"
#include "workshop/pages/reactive/installed_tiles.hpp"
#include "workshop/pages/reactive/reactive_chevrons.hpp"
#include "workshop/pages/reactive/reactive_fill.hpp"
#include "workshop/pages/reactive/reactive_series.hpp"

namespace tess {

// "爆炸反应装甲": tiles are put down one by one with a tap, or planned over whole faces and
// confirmed. What is set up stays; what was begun goes with the page.
class ReactiveForm : public Form {
 public:
  explicit ReactiveForm(Workshop& workshop);

  enum class Mode { SINGLE, FILL, CORNER, QUAD, SIDE_PANEL, SIDE_PACK, CHEVRON_SMART, CHEVRON_FREE };

  void draw() override;
  bool needs_selection() const override { return false; }
  void refresh() override;

  bool waits_for_tap() const override { return placing_ || series_.open(); }
  bool tap(const Vec2& at) override;
  Component component(const Component& usual) override;
  void opened(const ScenePick& pick) override;
  void mirror_switched() override;

  bool back() override;
  void reset() override;

  // ---- For its parts: what is chosen …

  int model = 0;  // ERA::MODELS
  Mode mode = Mode::SINGLE;
  int host = 0;  // id of the turret that regions mean, and that carries what is put into the air
  bool chevrons() const { return mode >= Mode::CHEVRON_SMART; }
  ERA::Layout layout() const;

  // … and what they do

  bool placing() const { return placing_; }
  void start_placing(std::string_view said);
  void stop_placing() { placing_ = false; }
  void move_tile(const Dict& tile);       // to the next tap
  int moving() const { return moving_; }  // its id; 0: a new one is put down
  void repeat_tile(const Dict& tile);     // in a row
  void accept(const Dict& tile, const MountFrame* seat, bool again = false);
  void replan();  // after a change of what is chosen
  void draw_turrets();
  void draw_thumbnail(Node& parent, const std::string& file);

 private:
  void draw_assets();
  void choose_asset(int entry);
  void draw_modes();
  void draw_mode();
  void draw_details();
  void show_coverage();
  bool place(const Vec2& at);
  Dict new_tile();

  ReactiveFill fill_;
  ReactiveSeries series_;
  ReactiveChevrons chevrons_;
  InstalledTiles installed_;

  bool square_ = false;  // groups of four
  bool placing_ = false;
  int moving_ = 0;

  Handle<Label> coverage_;
  Handle<Button> asset_toggle_;  // with its list, on phones
  Handle<Column> asset_list_;
};

}  // namespace tess
