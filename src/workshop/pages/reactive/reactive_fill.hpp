#pragma once

#include <optional>
#include <span>
#include <vector>

#include "workshop/editor/form.hpp"
#include "workshop/planning/reactive_layout.hpp"

namespace tess {

class Label;
class Button;
class ReactiveForm;

// Tiles over whole faces, or round the edges between faces that the player taps: planned,
// drawn as ghosts, and installed when he confirms.
class ReactiveFill {
 public:
  ReactiveFill(Workshop& workshop, ReactiveForm& form) : editor_(workshop), form_(form) {}

  void draw();
  void refresh();  // readout and ghosts
  void reset();
  void replan();  // if there is anything to plan
  void tap(const std::optional<MountSpot>& hit);

  const std::vector<Dict>& tiles() const { return plan_.parts; }

 private:
  bool corner() const;
  bool picks_region() const;  // with a tap
  bool mirrored() const;
  std::vector<ReactiveLayout::Area> region_areas() const;
  void draw_region();
  void draw_corner();
  void draw_arrangement();
  void start(bool afresh);
  void add_corner(ReactiveLayout::Area area);
  void make_plan();
  void commit();

  Workshop& editor_;
  ReactiveForm& form_;

  int region_ = 0;
  Vec2 portion_{1.0, 1.0};  // of a face's width and height
  double gap_ = 0.024;      // m
  double roll_ = 0;         // °
  bool arranges_ = false;   // those numbers are shown

  std::vector<ReactiveLayout::Area> picked_;
  std::vector<ReactiveLayout::SharedEdge> edges_;  // between each and the next
  ReactiveLayout::FillPlan plan_;
  std::string refusal_;  // why there was none, as the player was told

  Handle<Label> readout_;
  Handle<Button> confirm_;
};

// Left and right tiles that lie opposite each other become twins.
void pair_tiles(const Dict& design, std::span<const Dict> tiles, std::span<const MountFrame> frames);

}  // namespace tess
