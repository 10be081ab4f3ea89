#pragma once

#include "vehicle/design/shapes.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class Label;

// "结构装甲": the steel of hull and turrets, face by face.
class ArmorForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  void refresh() override;
  bool needs_selection() const override { return false; }
  bool remove() override;  // the picked panel

 private:
  Dict structure() const;
  bool is_turret() const;
  bool coplanar(int face) const;  // it and the next are edited together
  std::string_view face_name(int face) const;
  ArmorPanels outer_panels() const;  // those taken out, too
  void draw_faces();
  void draw_free_face(int face, int panel);
  void draw_plane_face(int face, int panel);
  void toggle_panel(int panel);

  Handle<Label> readout_, scale_;
};

}  // namespace tess
