#pragma once

// Who fights, and with what: the player's three vehicles, those that the computer may
// take beside the game's own, and the plan of a battle that is drawn from both.
//
//   Formation formation;
//   auto vehicle = formation.prepare(entry);
//   if (vehicle->problem.empty()) line_up.push_back(vehicle);
//   EncounterPlan plan = Formation::plan(line_up, pool, seed);

#include <array>
#include <map>

#include "battle/battle_kind.hpp"
#include "engine/core/files.hpp"
#include "engine/scene/object.hpp"
#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/compiler/samples.hpp"
#include "world/conditions.hpp"

namespace tess {

class Vehicle;

// A vehicle as it would go into battle.
struct PreparedVehicle {
  StoredVehicle entry;
  Shared<Blueprint> blueprint;
  std::string problem;  // why it may not fight; empty when it may
  std::string key;      // of its design, in the blueprint cache
};

struct EncounterPlan {
  enum class Slot { AVAILABLE, ACTIVE, DESTROYED, QUEUED };

  struct Sortie {
    Shared<PreparedVehicle> vehicle;
    Slot state = Slot::AVAILABLE;
  };

  // What has become of a member so far. Guests hear it from their host.
  struct Tally {
    int active_slot = -1, next_slot = -1, last_slot = -1;  // on the field; chosen for next time; the latest
    double respawn_at = 0;                                 // s of the battle
    int kills = 0, assists = 0, deaths = 0, sorties = 0, shots = 0, hits = 0, penetrations = 0;
    double capture = 0;  // s of progress that he brought on the objective
    bool left = false;   // he has gone; online only
    bool operator==(const Tally&) const = default;

    double told_capture() const { return snap(capture, 0.5); }  // everybody reads the same
  };

  struct Member : Tally {
    int number = 0;  // 1 …; his alone in this battle
    std::string name;
    int team = 0;   // 0 blue, 1 red; when everybody fights alone his place in the roster
    int spawn = 0;  // his lane at the team's start, 0 … 2
    bool player = false;
    int profile = 0;  // temperament of a computer's crew, 0 … 5
    std::vector<Sortie> slots;

    Handle<Vehicle> vehicle;  // on the field
    int combat_id = -1;       // and its number in the fleet

    // ---- Online only
    int peer = 0;                                        // who drives; not above 0: a computer's crew
    bool remote() const { return peer > 0 && !player; }  // on another machine
    int difficulty = 1;                                  // of a computer's crew, 0 … 2

    int remaining() const;  // vehicles that are not destroyed
  };

  std::uint32_t seed = 0;
  std::vector<Member> roster;
  int player_index = 0;
  BattleKind kind;

  // ---- Online only
  bool networked = false;
  std::optional<Member> observer;         // this player, when he only watches
  std::optional<Conditions> environment;  // none: what the seed brings

  Member& player() { return observer ? *observer : roster[player_index]; }
};

std::string_view slot_text(EncounterPlan::Slot state);

class Formation {
 public:
  static constexpr int SLOTS = 3;      // vehicles in the line-up, and sorties of each member of a team
  static constexpr int TEAM_SIZE = 3;  // members
  static constexpr int FFA_SIZE = 4, FFA_SORTIES = 4;  // when everybody fights alone
  static constexpr int PROFILES = 6;                   // temperaments

  // Compiles a vehicle and looks whether it may fight. Asked again it answers the same,
  // until the vehicle's design or name has changed.
  Shared<PreparedVehicle> prepare(const StoredVehicle& listed);
  void forget(int id) { compiled_.erase(id); }

  // ---- What is kept between runs: ids of vehicles, 0 for an empty place

  using LineUp = std::array<int, SLOTS>;
  LineUp load_slots(const std::vector<StoredVehicle>& catalogue);  // nothing saved: the first that may fight
  [[nodiscard]] static FileError save_slots(const LineUp& slots);
  static std::vector<int> load_ai_pool();
  [[nodiscard]] static FileError save_ai_pool(const std::vector<int>& ids);

  // ---- The plan. The same vehicles and seed give the same one.

  using Vehicles = std::vector<Shared<PreparedVehicle>>;
  // Neither list may be empty; `pool` is what the computer's crews choose from.
  static EncounterPlan plan(const Vehicles& line_up, const Vehicles& pool, std::uint32_t seed,
                            bool free_for_all = false);

  // Weapon and weight; with a blueprint that has figures also crew and speed, in a second line.
  static std::string vehicle_text(const StoredVehicle& entry, const Blueprint* blueprint);

 private:
  std::map<int, Shared<PreparedVehicle>> compiled_;
};

}  // namespace tess
