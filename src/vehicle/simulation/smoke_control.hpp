#pragma once

// Fires a vehicle's smoke grenades: by groups, each with a rule of its own.

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "vehicle/outside/smoke.hpp"

namespace tess {

class Vehicle;

class SmokeControl {
 public:
  std::vector<int> groups(const Vehicle& vehicle) const;     // ascending
  std::vector<int> launchers(const Vehicle& vehicle) const;  // ids, of the active group
  void activate(int group);                                  // with its own rule again
  // The player's choices: a group's number, or one of these, a mode or a launcher added.
  enum Rule { AS_DESIGNED = 20, MODE = 30, LEFT = 51, RIGHT = 52, LAUNCHER = 100 };
  bool choose(const Vehicle& vehicle, int rule);  // false: there is no such, or a sequence runs

  Smoke::Mode mode(const Vehicle& vehicle) const;
  int single(const Vehicle& vehicle) const;  // which launcher or side fires alone
  struct Readout {
    int usable = 0, loaded = 0, tubes = 0;
  };
  Readout readout(const Vehicle& vehicle) const;  // of the active group

  std::string fire(Vehicle& vehicle);  // empty when something was fired, else why not
  void tick(Vehicle& vehicle, double seconds);
  bool running() const { return !steps_.empty(); }               // a sequence
  void show_running(bool runs) { steps_.resize(runs ? 1 : 0); }  // of a copy, which never ticks

  int group = 1;
  // The player's own choice for this battle.
  std::optional<Smoke::Mode> override_mode;
  std::optional<int> override_single;

 private:
  std::string fault(const Vehicle& vehicle) const;
  bool works(const Vehicle& vehicle, int launcher, int tube) const;
  bool advance(Vehicle& vehicle);
  void launch(Vehicle& vehicle, int launcher, int tube);

  struct Step {
    double delay = 0;  // s until the next
    std::vector<std::pair<int, int>> tubes;
  };
  std::vector<Step> steps_;
  double delay_ = 0;
  std::map<int, int> next_bank_;  // by group
};

}  // namespace tess
