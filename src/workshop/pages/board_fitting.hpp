#pragma once

// Helps a bulkhead to fit its walls: shows how far each of them is, and proposes a place, a
// size and an outline.

#include <array>
#include <optional>

#include "engine/scene/node.hpp"
#include "workshop/planning/interior_geometry.hpp"

namespace tess {

class InteriorTools;
class Label;

class BoardFitting {
 public:
  explicit BoardFitting(InteriorTools& tools) : tools_(tools) {}

  bool staged() const { return proposal_.has_value(); }
  void draw(const Dict& board);       // the controls
  void draw_gaps(const Dict& board);  // in the picture
  void drop();

 private:
  void draw_staged(const Dict& board);
  void draw_outline(Dict board);
  void stage(const Dict& board);
  void apply(Dict board);
  InteriorGeometry::Readout readout(const Dict& board);

  InteriorTools& tools_;
  bool smart_ = false;
  int fit_ = 0;
  double inset_ = 0.015;  // m
  std::optional<Dict> proposal_;
  std::string status_;
  std::array<Handle<Label>, 5> notes_;  // the figures, then a line a side
};

}  // namespace tess
