#pragma once

// Crew hand-over: when a member falls, one of a lesser role leaves his seat and
// takes over, after a delay that grows with the way and his wounds.

#include <map>
#include <span>
#include <string>

#include "vehicle/crew/staffing.hpp"

namespace tess {

class CrewChange {
 public:
  // What it needs of the vehicle it serves.
  class Carrier {
   public:
    virtual ~Carrier() = default;
    virtual bool operation_locked() const = 0;
    virtual const Staffing::Health& crew_health() const = 0;
    virtual bool has_lanes(int gun) const = 0;    // an autocannon
    virtual bool detached(int turret) const = 0;  // blown off
    virtual void transfer_crew(int source, int target, int person) = 0;
    virtual void refresh_crew_rates() = 0;
  };

  struct Job {
    int source = 0;   // seat he comes from
    double left = 0;  // s
  };

  void setup(std::span<const CrewMember> roster);
  void update_health(const Staffing::Health& health);
  void tick(Carrier& vehicle, double seconds);
  void stop();
  // Takes over a peer's state; what names no seat of this vehicle is left out.
  void follow(const std::map<int, int>& their_occupants, const std::map<int, Job>& their_jobs);

  bool locks_role(Duty role, int gun = 0) const;  // nobody does it while the change runs
  std::string seat_status(int seat, const Staffing::Health& health) const;
  std::string description(const Staffing::Health& health, bool paused) const;

  // Read by screens and voices.
  std::map<int, CrewMember> seats;
  std::map<int, int> occupants;  // seat → the seat its person started in
  std::map<int, Job> jobs;       // by target seat
  std::map<int, int> departing;  // source seat → target seat
  Staffing::Health active_health;
  bool dirty = false;  // somebody fell: schedule anew
  std::string last_completed;
  double completed_left = 0;  // s
};

}  // namespace tess
