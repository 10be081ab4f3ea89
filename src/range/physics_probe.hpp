#pragma once

// The forces on the driven vehicle, as numbers and as lines in the picture. For whoever works
// on how vehicles drive.

#include "engine/render/drawable.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class PhysicsProbe : public Node {
 public:
  void toggle(Vehicle& vehicle);
  void bind(Vehicle* vehicle);  // the driver has changed; null: nobody drives
  void hide_probe();

 private:
  void ready() override;
  void leaving() override { unbind(); }
  void step(double seconds) override;
  void unbind();
  void refresh();
  std::string overview(const Vehicle& vehicle) const;
  static std::string describe(const ContactRecord& contact);
  void draw(const Vehicle& vehicle);

  ScreenFrame* frame_ = nullptr;
  Label* table_ = nullptr;
  MeshNode* lines_ = nullptr;
  Handle<Vehicle> vehicle_;
  std::vector<ContactRecord> records_;  // of this step
  double wait_ = 0;
};

}  // namespace tess
