#pragma once

// What the instruments say about a vehicle.

#include <optional>
#include <string>

#include "engine/ui/controls/label.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess::Readouts {

std::string speed(const Vehicle& vehicle);  // km/h
std::string gear(const Vehicle& vehicle);   // "R2", "N", "4"
std::string fuel(const Vehicle& vehicle);   // with what it burns
bool fuel_low(const Vehicle& vehicle);
std::string engine(const Vehicle& vehicle);          // its state
std::string engine_command(const Vehicle& vehicle);  // what its button would do
std::string weapon(const Vehicle& vehicle);          // the chosen gun: round, rounds left, state
std::string drive(const Vehicle& vehicle, const std::string& arc_status);  // all about engine and tracks
std::string standstill(const Vehicle& vehicle);  // why it won't drive off; empty: it will

struct Supply {
  std::string text;
  bool warns = false;
};
std::optional<Supply> supply(const Vehicle& vehicle);  // none: it has nothing electrical

std::string crew(const Vehicle& vehicle);
std::string injury(const Vehicle& vehicle, int seat, double health);    // "炮手 · 受伤 · 体力剩 60%"
std::string crash(const Vehicle& vehicle, const CombatResult& result);  // whom it has hurt; empty: nobody
std::string crew_changes(const Vehicle& vehicle);  // who takes over whose seat; empty: nobody
std::string condition(const Vehicle& vehicle, bool details = false);  // empty while all is well
std::string work(const Vehicle& vehicle);                // what the crew repairs or puts out; empty: nothing
std::vector<Label::Part> parts(const Vehicle& vehicle);  // a line for everything that can break

}  // namespace tess::Readouts
