#pragma once

// One way of working on a structure: its rows of the page, and what it does in the picture.
// Points are in host space.

#include <optional>
#include <vector>

#include "workshop/editor/form.hpp"
#include "workshop/shaping/workpiece.hpp"

namespace tess {

class ShapingTool {
 public:
  ShapingTool(Workshop& workshop, Workpiece& workpiece) : editor(workshop), piece(workpiece) {}
  virtual ~ShapingTool() = default;
  ShapingTool(const ShapingTool&) = delete;
  ShapingTool& operator=(const ShapingTool&) = delete;

  virtual void draw() = 0;   // adds to editor.sections()
  virtual void reset() = 0;  // drops what was picked and prepared, keeps the settings

  virtual void tap(const Vec2&) {}
  virtual ShapeOverlay overlay() const = 0;

  // Handles along the axes of the vehicle. `axis` is the one that is dragged, in host space.
  virtual std::optional<Vec3> grip() const = 0;
  virtual bool turns() const { return false; }
  virtual void take() = 0;
  virtual void drag(int handle, const Vec3& axis, double meters) = 0;
  virtual void drop() = 0;

 protected:
  Workshop& editor;
  Workpiece& piece;
};

}  // namespace tess
