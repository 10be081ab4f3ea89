#pragma once

// What the crew of a vehicle sees and measures through: vision devices, gun sights and
// rangefinders. Which of them work now, and why the others don't.

#include <optional>
#include <string>
#include <vector>

#include "vehicle/crew/crew_change.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/simulation/gunnery.hpp"
#include "vehicle/weapons/fire_control.hpp"

namespace tess {

class Optics {
 public:
  struct Parts {
    const Gunnery::Carrier& carrier;
    VehicleModel& model;
    const VehicleBody& frames;
    const Condition& condition;
    const CrewChange& crew;
    const Gunnery& gunnery;
  };
  explicit Optics(const Parts& parts);

  // ---- Vision devices, named as in RoofFittings::devices

  bool available(int device) const;  // open, whole, and somebody sits at it
  bool driver_sees() const;
  struct View {
    int device = -1;
    Handle<Node3D> sight, head;  // it looks along the sight's −z; the head turns, if it has one
    Vec2 angles{0.0};            // °, across and up
    std::string_view title;
  };
  std::vector<View> views(Duty role) const;  // of the driver or the commander: all that work
  bool operate(int device);                  // its lid, or its mast; false when it has neither

  // ---- Gun sights

  struct Sight {
    std::string_view kind;  // of Sights; LEGACY: a commander's periscope that serves as one
    std::string title;
    Handle<Node3D> axis;
    int host = 0;
    Sights::Mode mode = Sights::Mode::DAY;
    PartKey key;
  };
  std::vector<Sight> sights(int gun) const;           // those on its own turret first
  std::string sight_fault(const Sight& sight) const;  // why it can't be used; empty when it can

  // ---- Rangefinders

  struct Ranger {
    int accessory = -1;
    bool laser = false;
    FireControl::RangerStats stats;
    Handle<Node3D> axis;
    double health = 0;  // 0 … 1
  };
  // The best one that a gun's crew can use, for `target` if one is given.
  std::optional<Ranger> rangefinder(int gun, const std::optional<Vec3>& target = {},
                                    bool laser_only = false) const;

 private:
  struct Lookout {  // a vision device and the seats that reach it
    int device = -1;
    Duty role = Duty::DRIVER;
    std::vector<int> seats;
  };
  bool works(const Lookout& lookout) const;
  bool thrown(int host) const;

  Parts parts_;
  std::vector<Lookout> lookouts_;  // windows of cupolas first
};

}  // namespace tess
