#pragma once

#include "workshop/shaping/geometry_tool.hpp"
#include "workshop/shaping/section_tool.hpp"

namespace tess {

// A page about the structure of a host. Quick building shows what the page draws itself; the
// two levels of fine building shape the structure freely, here and in the picture.
//
//   void HullForm::draw() {
//     if (draw_tools(0)) return;  // the rest is for quick building
class StructureForm : public Form {
 public:
  using Form::Form;

  bool draws_alone() const override;
  bool picks_itself() const override;
  bool tap(const Vec2& at) override;
  ShapeOverlay overlay() override;
  Component component(const Component& usual) override;
  void take(const Component& component, int handle) override;
  void drag(const Component& component, int handle, double meters, double degrees) override;
  void drop(const Component& component) override;
  void reset() override;

 protected:
  bool draw_tools(int host);  // true: the page is theirs
  void edit_vertices();       // in fine building

 private:
  void draw_level();
  void draw_views();
  ShapingTool& tool();

  Workpiece piece_{editor};
  SectionTool sections_{editor, piece_};
  FeatureTool features_{editor, piece_};
  GeometryTool geometry_{editor, piece_, features_};
  int tab_ = 0;  // of the first level: sections, or work on single plates
};

}  // namespace tess
