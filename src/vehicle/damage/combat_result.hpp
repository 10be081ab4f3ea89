#pragma once

// The story of one thing that hurt a vehicle: a hit, a fire, a crash. Written while it
// happens, told once by the vehicle, read by displays, crews, effects and peers.

#include <optional>
#include <string>
#include <vector>

#include "vehicle/body/armor_path.hpp"
#include "vehicle/damage/harm.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess {

// One part that lost health.
struct PartHit {
  PartKey key;
  std::string label;                    // as players read it
  Harm source{};                        // what hurt it
  Breakable kind;                       // of the part
  Vec3 point{0.0};                      // in the world
  double before = 1, after = 1;         // 0 … 1
  std::string crew_before, crew_after;  // of a person: "轻伤" …
};

// Stowed rounds that went up.
struct AmmoBlast {
  Vec3 point{0.0};
  bool catastrophic = false;
  int module = 0;
  int host = 0;  // 0 the hull, else a turret's id
};

// ---- A round's way through the vehicle

struct LayerHit : PathLayer {
  Arms::StepResult step;
  Arms::TerminalFamily scar{};
  bool exit = false;    // of the shell, met from inside
  double incoming = 0;  // mm of penetration on arrival
  double incidence_deg = 0;
  double reduction = 0;  // reactive tiles: the share that they took
};

// Where fragments, a blast or what is left of a round start from.
enum class EffectKind { SPALL, DART_SPALL, JET_SPALL, SCAB, CASE, HE_CASE, OUTSIDE, RESIDUAL, PRESSURE };
struct EffectOrigin {
  EffectKind kind{};
  Vec3 point{0.0}, direction{0.0};
  double strength = 0, density = 0;
  int samples = 0;
};
struct EffectRay {
  Vec3 from{0.0}, to{0.0};
  EffectKind kind{};
  double strength = 0;
  int hits = 0;
  bool blocked = false;         // armour stopped it before the last part that it could reach
  bool direction_only = false;  // it met nothing
};
struct TileBurst {
  Vec3 point{0.0}, normal{0.0};
  int model = 0, skin = 0;
};

enum class Outcome { BLOCKED, SMOKE, RICOCHET, OVERPENETRATION, PENETRATED, PARTIAL, EXPOSED, SPALL };
enum class Fuse { NONE, ARMED, BURST, BURST_OUTSIDE, EXITED };

struct Impact {
  RoundKind kind = RoundKind::AP;
  Arms::TerminalFamily family{};
  Outcome outcome = Outcome::BLOCKED;
  double initial = 0, remaining = 0;  // mm of penetration
  double speed = 0;                   // m/s
  double caliber = 0;                 // mm
  Vec3 normal{0.0}, direction{0.0};
  std::vector<Vec3> path;  // from the first contact to the end
  Vec3 end{0.0};

  bool internal = false;          // it, or something it caused, got inside
  bool penetrated = false;        // the shell
  bool outer_penetrated = false;  // any layer
  bool ricochet = false;
  bool pass_through = false;
  bool open_exit = false;  // it left through an opening
  bool detonated = false, spall = false;
  std::optional<bool> vented;  // an inner blast: whether it found a way up
  Fuse fuse = Fuse::NONE;
  double fuse_left = 0;  // m still to run beyond the vehicle

  struct Bounce {
    Vec3 point{0.0}, direction{0.0}, normal{0.0};
  };
  struct Place {
    Vec3 point{0.0}, direction{0.0};
  };
  std::optional<Bounce> bounce;
  std::optional<Place> jet;   // where a jet entered the first compartment
  std::optional<Place> exit;  // with the face's normal
  std::optional<Vec3> burst_point, surface_blast;

  std::vector<LayerHit> layers;
  std::vector<EffectOrigin> origins;
  std::vector<EffectRay> rays;
  std::vector<TileBurst> era_bursts;
  int fragment_samples = 0, screen_queries = 0;

  int attacker_id = -1;
  std::optional<WeaponKind> weapon_kind;
};

// ---- The whole

struct CombatResult {
  enum class Type { IMPACT, CREW, OVERHEAT, FIRE, COLLISION, EXTINGUISH };

  Type type{};
  Vec3 point{0.0};
  std::vector<PartHit> hits;
  std::vector<std::string> events;  // in the order they happened, as players read them
  std::optional<Impact> impact;     // of IMPACT

  bool crew_changed = false;
  bool ammo_blast = false;
  std::vector<AmmoBlast> explosions;
  std::optional<AmmoBlast> catastrophe;  // the first catastrophic one
  std::vector<int> ignitions;            // modules that caught fire
  bool structural_failure = false;       // a crash that broke the hull

  // Set when it is complete, before anybody hears of it.
  int target_id = -1;
  bool destroyed = false;  // by this
  bool wrecked = false;    // after it
  WreckReason reason{};    // once it is wrecked

  std::vector<int> extinguished;  // of EXTINGUISH: modules that burned
  int available = 0;              // and usable extinguishers left

  std::string status;  // the vehicle's condition in words; only for whoever fired the round
};

}  // namespace tess
