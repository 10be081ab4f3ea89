#pragma once

#include "engine/render/drawable.hpp"
#include "engine/ui/text/font.hpp"

namespace tess {

// Text that stands in a 3D scene, its middle at the node.
//
//   auto& tag = vehicle.add<TextNode>("Tag");
//   tag.style = {.text = name, .size = 33, .outline = 6, .pixel = 0.009};
class TextNode : public Drawable {
 public:
  struct Style {
    std::string text;
    double size = 32;     // font size, pixels
    double outline = 0;   // pixels
    double pixel = 0.01;  // m
    Color color{1, 1, 1}, outline_color{0, 0, 0};
    bool faces_camera = true;
    bool over_everything = false;           // seen through whatever stands before it
    std::shared_ptr<const Font> font = {};  // null: the platform's
    bool operator==(const Style&) const = default;
  };
  using Drawable::Drawable;

  Style style;  // may change at any time

  Mesh* shown_mesh() const override;

 private:
  std::unique_ptr<Drawable> same() const override;
  Box measured_bounds() const override;

  struct Shown {
    Style style;
    unsigned run = 0;  // the context it was drawn in
    MeshRef mesh;
  };
  mutable Shown shown_;
};

}  // namespace tess
