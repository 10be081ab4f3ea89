#pragma once

// How vision devices look, and which of their pieces stop a round.

#include <string_view>
#include <vector>

#include "engine/render/drawable.hpp"

namespace tess::ObservationArt {

struct DeviceModel {
  struct Layer {
    Handle<MeshNode> mesh;
    double mm = 0;
    std::string_view label;
  };
  int kind = 0;
  Handle<Node3D> root, inside;
  Handle<Node3D> head;                 // turns about y on kinds 6 and 7; kind 7 raises it
  Handle<Node3D> cover;                // the lid's hinge, on kind 1 only
  Handle<MeshNode> lid;                // on it, or a cupola's roof: a blast within throws it off
  std::vector<Handle<Node3D>> sights;  // each looks along its −z
  std::vector<Layer> layers;           // all armoured pieces
};

// Under `root` what is seen from outside, under `inside` what the crew sees; both stand
// at the device's mount pose.
DeviceModel build(Node3D& root, Node3D& inside, int kind, const MaterialRef& steel, const MaterialRef& dark);

}  // namespace tess::ObservationArt
