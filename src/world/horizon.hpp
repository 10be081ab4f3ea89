#pragma once

// The land around a map, out to the ridges on the sky line: scenery without collision
// that begins exactly where the map's own ground ends.
//
//   Horizon::Settings around{.terrain_edge = [this](const Vec2& p) { return elevation(p); }};
//   around.half_field = {123, 124};
//   add<Horizon>("", around);

#include <functional>

#include "engine/core/noise.hpp"
#include "engine/core/random.hpp"
#include "engine/render/drawable.hpp"
#include "world/plants.hpp"
#include "world/terrain.hpp"

namespace tess {

class Horizon : public Node3D {
 public:
  struct Woods {
    Vec2 hub, reach;  // an ellipse
    int trees = 0;    // at full detail somewhat more
  };
  static const std::vector<Woods> RANGE_WOODS;  // of the proving ground

  struct Settings {
    std::function<double(const Vec2&)> terrain_edge;  // height of the map's ground along its edge
    Vec2 center{0, -20}, half_field{130, 120};        // of the map, m
    Vec2 seam_step{2.5};                              // between the points along its edges
    std::vector<Woods> woods = RANGE_WOODS;
    bool range_landmarks = true;                                // farms and a power line
    bool soft_ridges = false;                                   // gentle country instead of mountains
    int detail = 2;                                             // 0 … 3
    std::array<MeshRef, count_kinds<Plants::Species>()> trees;  // seen from afar, by Plants::Species
    MeshRef shrub;
    Terrain::Palette palette = {};
  };

  explicit Horizon(Settings settings);

  double height_at(const Vec2& point) const;  // as it is drawn

 private:
  struct Bearing {  // where a point lies, seen from the middle of the map
    Vec2 outward;   // unit length
    double beyond;  // m from the seam
    Vec2 seam;
  };

  void entered() override;
  Bearing bearing(const Vec2& point) const;
  double landform(const Vec2& point, const Bearing& bearing) const;
  double mountains(const Vec2& point, const Bearing& bearing) const;
  double gentle_hills(const Vec2& point, const Bearing& bearing) const;
  bool in_field(const Vec2& point) const;  // or within a few metres of it

  void form_land();
  MeshSurface land() const;
  MaterialRef hills() const;
  void build_land();
  void plant_woods();
  void plant_brush();
  void build_farms();
  void build_power_line();

  Transform placed(const Vec2& point, double heading, const Vec3& scale, double sunk = 0) const;
  void add_batch(std::string_view name, const MeshRef& mesh, const std::vector<Transform>& placements);

  Settings settings_;
  Noise broad_, local_;
  Random random_;
  std::vector<Vec2> seam_;       // points along the map's edges, clockwise from above
  std::vector<double> heights_;  // of the land beyond each of them, band by band
};

}  // namespace tess
