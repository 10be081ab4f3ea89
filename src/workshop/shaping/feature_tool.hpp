#pragma once

#include <array>

#include "engine/core/kind_table.hpp"
#include "engine/ui/controls/number_field.hpp"
#include "workshop/shaping/shaping_tool.hpp"

namespace tess {

// "局部结构加工": blocks, pockets, openings and wheel arches on the plate that was tapped.
class FeatureTool : public ShapingTool {
 public:
  using Kind = StructureOperations::Command::Kind;
  using ShapingTool::ShapingTool;

  enum Measure { WIDTH, HEIGHT, ACROSS, ALONG, DEPTH, ARC, ANGLE, TAPER };

  void draw() override;
  void draw_work(Kind kind);             // without the choice of what to do
  void restart() { prepared_ = false; }  // the next plate or kind of work has its own measures
  void reset() override { restart(); }

  void tap(const Vec2& at) override;
  ShapeOverlay overlay() const override;
  std::optional<Vec3> grip() const override;
  void take() override { start_ = values_; }
  void drag(int handle, const Vec3& axis, double meters) override;
  void drop() override;

 private:
  static constexpr int MEASURES = count_kinds<Measure>();

  void draw_measures();
  bool is_arch() const { return kind_ == Kind::ARCH; }
  bool has(Measure measure) const;
  double usual(Measure measure) const;
  Vec2 limits(Measure measure) const;
  void set(Measure measure, double value);  // within its limits, and on the page
  std::vector<Vec3> outline() const;
  double arch_floor() const;
  StructureOperations::Command command() const;

  int feature_ = 0;
  int form_ = 0, arch_style_ = 0;
  enum { MOVE_AND_DEPTH, SIZE, TURN };
  int handles_ = MOVE_AND_DEPTH;  // what they change

  Kind kind_ = Kind::RAISE;
  bool prepared_ = false;  // the measures below are those of this plate and this work
  std::array<double, MEASURES> values_{}, start_{};
  std::array<Handle<NumberField>, MEASURES> fields_;
};

}  // namespace tess
