#pragma once

#include <array>

#include "engine/ui/controls/number_field.hpp"
#include "workshop/shaping/shaping_tool.hpp"

namespace tess {

// "沿车长编辑截面": the structure by its cross-sections, from front to rear.
class SectionTool : public ShapingTool {
 public:
  using ShapingTool::ShapingTool;

  void draw() override;
  void reset() override { draft_ = {}; }
  ShapeOverlay overlay() const override;
  std::optional<Vec3> grip() const override;
  void take() override { start_ = section().shallow(); }
  void drag(int handle, const Vec3& axis, double meters) override;
  void drop() override;

 private:
  Dict section() const { return draft_.dict(std::size_t(current_)); }
  void draw_numbers();
  void change(int field, Dict section, double value);
  void insert(bool copy);
  void propose();

  Array draft_;  // the host's sections, being changed; empty: none yet
  int current_ = 0;
  Dict start_;  // the section when its handle was taken
  std::array<Handle<NumberField>, 9> fields_;
};

}  // namespace tess
