#pragma once

// Looking out through the vision devices of the vehicle's driver and its commander.

#include <optional>
#include <set>

#include "engine/ui/controls/simple.hpp"
#include "vehicle/simulation/optics.hpp"

namespace tess {

class CombatScreen;
class ProvingGround;
struct FiringTarget;

class Lookout {
 public:
  explicit Lookout(CombatScreen& screen) : screen_(screen) {}
  void build(Node& layer);  // the frame of a device's window

  // ---- For keys and buttons

  void look_as(Duty role);  // the driver or the commander, through his first device
  void next_role();         // nobody, the driver, the commander
  void next_direction();    // of the same role
  void leave();
  void driver_changed();  // he knows no device of the new vehicle yet
  void operate_device();  // lid or mast of the last device
  void report();          // the commander looks for a practice target and tells of it

  bool has_looked() const { return last_device_ >= 0; }  // through any device of this vehicle
  bool is_open() const { return view_.has_value(); }

  // To come back to it later.
  struct Place {
    Duty role;
    Handle<Node3D> sight;
  };
  std::optional<Place> place() const;
  void return_to(const Place& place);  // if that device still works
  std::optional<Duty> role() const { return role_; }
  Signal<> changed;

  void step();   // a device that fails is left
  void frame();  // fits the picture into the window

 private:
  void look(Duty role, bool next);
  void open(Duty role, const Optics::View& view);
  void fit();
  struct Search;
  const FiringTarget* search(const Optics::View& view, double reach, Search& found) const;
  std::string pass_on(const FiringTarget& target);

  CombatScreen& screen_;
  ColorRect* mask_ = nullptr;
  std::optional<Optics::View> view_;
  std::optional<Duty> role_;
  std::size_t slot_ = 0;
  int last_device_ = -1;
  std::set<const Body*> reported_;  // targets told by radio
};

}  // namespace tess
