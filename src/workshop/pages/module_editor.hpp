#pragma once

#include "vehicle/model/armor/composite_armor.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class CompositeForm;
class Label;

// Changes one module of layered armour: its size, its layers, its outline.
class ModuleEditor {
 public:
  static constexpr Vec2 LEAST{0.1, 0.1}, MOST{7.0, 3.8};  // width and height of a module, m

  ModuleEditor(Workshop& workshop, CompositeForm& form) : editor_(workshop), form_(form) {}

  void draw(const Dict& part);
  void refresh(const Dict& part);  // the model is new
  void reset();

  // ---- Handles of its own: for the size, or for a corner of the outline
  Component component(const Dict& part, const Component& usual) const;
  ShapeOverlay overlay(const Dict& part) const;
  bool grip(const Dict& part, const Vec2& at);  // takes the corner there
  void take(const Dict& part, int axis);
  void drag(const Dict& part, int axis, double meters);
  void transform_chosen() { resizing_ = bending_ = false; }

  static double least_thickness(const Dict& scheme);  // mm

 private:
  // ---- Whole
  void draw_actions(const Dict& part);
  void draw_size(const Dict& part);
  void draw_mount(const Dict& part);
  void draw_inspection(const Dict& part);
  std::string summary(const Dict& part) const;
  std::string figures(const Composite::Layout& layout) const;
  void update();  // after a change in place
  void apply_scheme(const Dict& part, const Dict& scheme);
  bool take_scheme(const Dict& part, const Dict& scheme);  // or tells why not
  void set_mode(bool& mode, bool on);

  // ---- module_layers.cpp
  void draw_layers(const Dict& part);
  void draw_layer_actions(const Dict& part);
  void insert_layer(const Dict& part, const Dict& layer);
  void save_scheme(const Dict& part);

  // ---- module_shape.cpp
  void draw_shape(const Dict& part);
  void draw_outline(const Dict& part);
  void draw_relief(const Dict& part);
  void draw_cuts(const Dict& part);
  void draw_feature(Array feature);
  enum class Edge { SPLIT, CHAMFER, REMOVE };
  void change_edge(const Dict& part, Edge change);
  int corner(const Dict& part) const;  // the selected one

  Workshop& editor_;
  CompositeForm& form_;
  CompositeArmor::Look look_ = CompositeArmor::Look::WHOLE;
  int layer_ = 0, corner_ = 0;
  bool keep_size_ = false;                   // of the whole, when a layer changes
  bool resizing_ = false, bending_ = false;  // which handles there are
  bool mounting_ = false, layering_ = false, shaping_ = false, inspecting_ = false;  // which folds are open
  bool refused_ = false;  // the last scheme was, and the player reads so
  double start_ = 0;      // of what is dragged
  Handle<Label> summary_;
};

}  // namespace tess
