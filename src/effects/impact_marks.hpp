#pragma once

// The flat stains (decals) that shells leave on the ground, on roads and walls. They stay for a
// while and fade; when there are too many, the oldest goes first.

#include <deque>

#include "engine/render/drawable.hpp"
#include "engine/render/instance_set.hpp"
#include "ground/surfaces.hpp"

namespace tess {

class ImpactMarks : public Node {
 public:
  // How the round acts where it ends.
  enum class Family : std::uint8_t { PROJECTILE, DART, FUSED, JET, SCAB, BURST, SMOKE };

  struct Impact {
    Vec3 point{0.0}, normal = UP;
    Vec3 direction{0.0};  // of the flight
    SurfaceKind surface = SurfaceKind::SOIL;
    Family family = Family::PROJECTILE;
    bool ricochet = false, machine_gun = false;
  };

  ImpactMarks();

  void add_mark(const Impact& impact, double size);  // m
  void wipe(const Vec3& point, double reach);        // what they were on has changed
  int count() const { return int(marks_.size()); }

 private:
  struct Mark {
    int place;   // in the batch
    double end;  // on the clock
  };

  void frame(double seconds) override;
  void release(const Mark& mark);
  void release_oldest();

  const int most_;
  const double life_;  // s
  InstanceSetRef batch_;
  std::deque<Mark> marks_;  // by their age
  std::vector<int> free_;   // places of the batch that show nothing
  double clock_ = 0, next_fade_ = 0;
};

}  // namespace tess
