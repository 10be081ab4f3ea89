#pragma once

// All smoke screens of a battle: it flies the grenades, opens a cloud where one lands,
// draws the clouds and tells how much can be seen through them.
//
//   auto& smoke = range.add<SmokeField>("Smoke field", canister);
//   smoke.launch({.point = tube, .direction = axis, .velocity = speed, .vehicle_id = 3}, &hull);
//   if (smoke.transmission(eye, target) < SmokeField::DETECTION_LIMIT) hide(target);

#include <vector>

#include "engine/physics/body.hpp"
#include "engine/render/drawable.hpp"
#include "kernels/smoke_cloud.hpp"

namespace tess {

// A grenade that leaves its tube, or a cloud that opens.
struct SmokeEvent {
  enum class Type : std::uint8_t { LAUNCH, TRIGGER };
  Type type = Type::LAUNCH;

  // Of the launch; empty in the smoke of a shell.
  Vec3 point{0.0}, direction{0.0}, velocity{0.0};
  int vehicle_id = -1, launcher_id = -1, tube = 0, group = 0;
  bool cannon = false;  // opened by a smoke shell

  // Added by the field. Times are on its clock.
  int cloud_id = 0;
  double launch_time = 0;
  Vec3 trigger_position{0.0};
  double start_time = 0, duration = 0;
  Vec3 range{0.0};  // the cloud's radii once it has grown
  double density = 0;
};

class SmokeField : public Node3D {
 public:
  // What lies behind smoke that lets less light through than this is hidden.
  static constexpr double DETECTION_LIMIT = 0.23;

  struct Region {
    int cloud_id = 0;
    Vec3 origin{0.0};
    double start_time = 0;
    Smoke::Cloud state;
    double opacity = 1;  // as it is drawn: phones fade tiny ones out
  };

  explicit SmokeField(MeshRef canister);  // how a grenade looks

  Signal<const SmokeEvent&> smoke_event;  // launched, or opened

  void launch(SmokeEvent event, const Handle<Body>& shooter);
  void shell_burst(const Vec3& point, const Vec3& normal, int vehicle_id);
  // Also for a cloud that a peer has opened, under the number it has there.
  void trigger(const Vec3& point, const Vec3& normal, SmokeEvent event);

  double transmission(const Vec3& from, const Vec3& to) const;  // share of the light that passes
  const std::vector<Region>& visibility_regions() const { return regions_; }  // oldest first
  double clock() const { return clock_; }                                     // s of physics time

 private:
  class Round;

  void step(double seconds) override;
  void frame(double seconds) override;
  void close(std::size_t i);

  // Clouds that touch are drawn as one wall.
  struct Wall {
    MeshNode* node;
    std::vector<std::size_t> clouds;
  };
  Wall& add_wall();
  Wall& wall_for(const Region& region);
  void build_walls();
  void show(const Wall& wall);
  void show_on_phone();

  const MeshRef canister_;
  const int quality_;
  const bool phone_;
  const MaterialRef paint_;
  std::vector<Region> regions_;
  std::vector<Wall> walls_;  // kept for later ones; those without clouds are hidden
  double clock_ = 0, display_delay_ = 0;
  int next_id_ = 1;
};

}  // namespace tess
