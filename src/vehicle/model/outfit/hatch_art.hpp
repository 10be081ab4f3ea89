#pragma once

// How hatches and commander's cupolas look.

#include <optional>
#include <vector>

#include "vehicle/model/outfit/observation_art.hpp"
#include "vehicle/weapons/hatch_parts.hpp"

namespace tess::HatchArt {

struct Station {
  struct Cover {
    Hatch::Cover shape;
    Handle<Node3D> hinge;
    Handle<MeshNode> plate;
    double open = 0;      // 0 … 1
    bool opened = false;  // as it was ordered; it may still be on its way
  };

  Dict part;  // the hatch record
  Handle<Node3D> root;
  Handle<Node3D> rotor;  // all of a cupola that turns
  std::vector<Cover> covers;
  std::optional<ObservationArt::DeviceModel> optic;  // a cupola's windows or periscope

  const Cover* cover(int number) const;  // null when there is none
  void move_cover(int number, double open);
};

// `root` stands on the fitting's `visual`. `paint` is its host's coat, `hardware` dark steel.
Station build(Node3D& root, const Hatch::Fitting& fitting, const MaterialRef& paint,
              const MaterialRef& hardware);

std::string model_file(std::string_view style);
bool glass_surface(const Mesh& mesh, int surface);

}  // namespace tess::HatchArt
