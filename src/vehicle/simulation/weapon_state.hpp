#pragma once

// One gun at work: its rounds, its loading and its crew. A plain record, read by displays,
// sounds and computer crews, and written by whoever plays a peer's vehicle.

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "vehicle/body/part_key.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/weapons/ammo.hpp"

namespace tess {

// Rounds by kind, in the order in which the gun offers them.
class RoundStock {
 public:
  void offer(RoundKind kind, int count = 0) { kinds_.emplace_back(kind, count); }
  int count(RoundKind kind) const;
  int total() const;
  void add(RoundKind kind, int count);
  std::optional<RoundKind> first() const;  // of which there is one; else the first; none without kinds
  const std::vector<std::pair<RoundKind, int>>& kinds() const { return kinds_; }

 private:
  std::vector<std::pair<RoundKind, int>> kinds_;
};

// A barrel of an automatic weapon with its feed.
struct FeedLane {
  int side = 0;  // 0 left, 1 right
  PartKey barrel_key, breech_key, feed_key;
  std::optional<PartKey> mount_key;  // machine guns in a ball or on a cupola
  int capacity = 0;                  // rounds

  // Autocannons: the rounds in the feed; the last one fires next.
  struct Loaded {
    StowedRound round;
    int source = 0;  // module
  };
  std::vector<Loaded> loaded;
  // Machine guns: a section of belt.
  int count = 0, ap = 0, tracers = 0;
  double tracer_share = 0, ap_share = 0;

  double heat = 0;  // 1: too hot
  bool hot = false;
  double timer = 0, reload = 0, cycle = 0;  // s left until it may fire, is fed, has recoiled
  double stroke = 0;                        // m of its last recoil
  int shots_fired = 0;
};

struct WeaponState {
  enum Mode { TOGETHER, ALTERNATING, LEFT_ONLY, RIGHT_ONLY };

  int id = 0;
  Dict gun;        // as designed
  int group = 0;   // guns that are aimed and fired together; 0: none
  int cupola = 0;  // whose lid must be open for it; 0: none
  const WeaponProfile* stats = nullptr;
  RoundStock stock;                                           // wherever they are
  RoundKind kind = RoundKind::AP, load_kind = RoundKind::AP;  // chosen; being loaded
  double load_progress = 0;                                   // 1 … 0: what is left of it
  double cooldown = 0;                                        // s until it may fire
  double cycle = 0, elapsed = 0;                              // s of the shot's motion; 0: none
  double shot_stroke = 0;                                     // m
  PartKey barrel_key, breech_key;
  double gunner = 0, loader = 0;  // how well they are served, 0 … 1
  double initial_gunner = 0;
  double supply = 1;    // how far the last round had to come
  int autoloader = -1;  // module
  Magazine loader_slots;
  bool high_arc = false;

  // Automatic weapons
  Mode mode = TOGETHER;
  int next_side = 0;
  double burst_wait = 0;
  std::vector<FeedLane> lanes;

  bool automatic() const { return !lanes.empty(); }
  bool machine_gun() const { return stats->kind == WeaponKind::MACHINE_GUN; }
};

// Guns that rise and sink together, named after the one whose drive moves them.
struct PitchGroup {
  std::vector<int> ids;
  double angle = 0;             // °
  double low = -90, high = 90;  // °
};

}  // namespace tess
