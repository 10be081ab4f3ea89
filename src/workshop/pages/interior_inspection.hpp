#pragma once

// Looks around in a vehicle: layers that are seen through or taken away, sections, and the
// distance between two points.

#include <optional>
#include <string>
#include <vector>

#include "engine/render/lens.hpp"
#include "workshop/hall/interior_view.hpp"
#include "workshop/hall/workshop_camera.hpp"

namespace tess {

class InteriorTools;
class Label;

class InteriorInspection {
 public:
  explicit InteriorInspection(InteriorTools& tools) : tools_(tools) {}

  void draw();        // the controls
  void draw_marks();  // in the picture
  void inspect(const Sightline& ray);
  void end_section();  // back to the usual view
  void forget();       // what was measured

 private:
  struct Found {
    Transform pose;
    Box box;
    std::string name;
  };
  void choose_section(int mode);
  std::vector<Found> things();  // that a ray can hit

  InteriorTools& tools_;
  bool measuring_ = false;
  int mode_ = InteriorView::NO_SECTION;
  double at_ = 0;                                // m along the cut's axis
  std::optional<WorkshopCamera::State> camera_;  // as it was before the section
  std::vector<Vec3> measured_;
  std::optional<Found> found_;
  Handle<Label> notes_;
};

}  // namespace tess
