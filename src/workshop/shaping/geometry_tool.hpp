#pragma once

#include <array>

#include "engine/ui/controls/number_field.hpp"
#include "workshop/shaping/feature_tool.hpp"

namespace tess {

// "高级几何": the structure by its corners, edges and plates.
class GeometryTool : public ShapingTool {
 public:
  GeometryTool(Workshop& workshop, Workpiece& workpiece, FeatureTool& features)
      : ShapingTool(workshop, workpiece), features_(features) {}

  void draw() override;
  void reset() override;
  void pick_vertices() { mode_ = VERTICES; }

  void tap(const Vec2& at) override;
  ShapeOverlay overlay() const override;
  std::optional<Vec3> grip() const override;
  bool turns() const override { return transform_ == ROTATE; }
  void take() override;
  void drag(int handle, const Vec3& axis, double meters) override;
  void drop() override;

 private:
  using Edge = std::array<int, 2>;  // lower vertex first
  enum Transforming { MOVE, ROTATE, SCALE };

  void draw_transform();
  void draw_edges();
  void draw_plates();
  void draw_removed();
  void forget_numbers();  // of what was being prepared
  void drop_missing();    // picks that the mesh no longer has

  bool pick_on_focus(const Vec2& at);
  template <class Item>
  void pick(std::vector<Item>& picked, const Item& item) const;
  std::vector<int> selected_vertices() const;
  Vec3 middle(const std::vector<int>& vertices) const;
  Vec3 neutral() const { return Vec3(transform_ == SCALE ? 1.0 : 0.0); }
  Transform pose() const;
  void transform();

  FeatureTool& features_;
  enum { VERTICES, EDGES, PLATES };
  int mode_ = PLATES;  // what a tap picks
  bool several_ = false;
  std::vector<int> vertices_;  // in the order they were picked
  std::vector<Edge> edges_;
  std::vector<int> plates_;  // face ids

  Transforming transform_ = MOVE;
  Vec3 values_{0.0}, start_{0.0};  // m, ° or factors
  std::optional<Vec3> dragged_from_;
  std::array<Handle<NumberField>, 3> fields_;

  double bevel_ = 0.12;  // m
  int segments_ = 1;
  int work_ = 0;     // on the picked plate
  int removed_ = 0;  // of the removed plates, to be put back
};

}  // namespace tess
