#pragma once

// All that is heard of the field beside voices and music: shots, hits, fires, engines and
// running gear. Every combat screen has one, battles as well as the test range.
//
//   audio.attach(tank, facts);
//   audio.set_driver(&tank);
//   audio.shot({.muzzle = muzzle, .breech = breech, .caliber = 88, .length = 56, .own = true});
//
// Single sounds share sixteen voices. When all are busy, the least important gives way (voice stealing),
// unless it matters more than the new one, which then is not heard.

#include <array>
#include <map>
#include <optional>
#include <string_view>

#include "audio/vehicle_facts.hpp"
#include "engine/audio/sound_player.hpp"
#include "engine/core/random.hpp"
#include "vehicle/design/part_kind.hpp"

namespace tess {

class VehicleLoops;

// The main gun of a vehicle fires.
struct GunShot {
  Vec3 muzzle{0.0}, breech{0.0};
  double caliber = 75;    // mm
  double length = 48;     // of the barrel, in calibres
  int brake_ports = 0;    // of its muzzle brake
  bool own = false;       // the player's
  bool enclosed = false;  // between walls
};

// One shot of a machine gun or an autocannon.
struct RapidShot {
  Vec3 muzzle{0.0}, mechanism{0.0};
  double caliber = 7.9;  // mm
  int machine_gun = -1;  // its model, 0 … 4; −1 for an autocannon
  bool own = false;
};

// A shot arrives.
struct ImpactSound {
  Vec3 point{0.0};
  std::string_view surface = "earth_hit";  // what is heard of the ground or the thing that was hit
  std::string_view family;  // what the charge does: "dart", "jet", "scab", "burst", "fused", …
  double caliber = 75;      // mm
  double pitch = 1;         // of this kind of round
  double strength = 1;      // of the blow, 1 for a usual one
  double charge = 0;        // of what exploded

  // Of a hit on a vehicle.
  const Node* target = nullptr;
  bool own = false;     // the player's
  bool report = false;  // it was hit, and the rest says how
  bool ricochet = false, internal = false, penetrated = false, layers = false;
  bool detonated = false, passed_through = false;
  std::optional<Vec3> bounce, surface_blast, burst, exit;  // where it did so
};

// Something moves in a gun that the player serves.
struct GunMechanism {
  std::string_view part;  // "breech_open", "return", "shell_case", "load_round" or "breech_close"
  Vec3 breech{0.0};
  double caliber = 75;   // mm
  int machine_gun = -1;  // its model, or −1
  Vec3 floor{0.0};       // where its empty cases fall
};

class FieldAudio : public Node {
 public:
  static constexpr int VOICES = 16;
  static constexpr int MAX_FIRES = 4;
  static constexpr double MAX_REACH = 180;  // m

  FieldAudio();

  // ---- Single sounds

  struct Cue {
    std::string_view clip;
    Vec3 at{0.0};
    std::string_view bus = "Vehicle";
    double decibels = 0, pitch = 1;
    double reach = 10;  // m, up to where it is heard in full
    int priority = 1;   // the higher, the more important
  };
  void cue(const Cue& cue);
  void voice(const Clip& clip, const Cue& cue);

  void shot(const GunShot& shot);
  void rapid_shot(const RapidShot& shot);
  void impact(const ImpactSound& impact);

  // ---- Vehicles

  void attach(Node3D& vehicle, VehicleFacts facts, bool local = false);
  void set_driver(Node3D* vehicle);  // whose gear is heard, as if from inside; null: nobody's
  Node3D* driver() const { return driver_.get(); }
  void release_vehicle(Node3D& vehicle);  // before it goes
  void reset();                           // before the screen goes

  // Through a gun sight or an observation device the own vehicle is heard from inside.
  bool interior_mix = false;

  // What vehicles tell.
  void fire_changed(Node3D& vehicle, Node3D& module, bool burning);
  void module_failed(const Node3D& vehicle, Breakable kind, const Vec3& at);
  void gun_moved(const Node3D& vehicle, const GunMechanism& mechanism);
  void ammunition_exploded(const Node3D& vehicle, const Vec3& at, bool all);
  void work_stage(const Node3D& vehicle, bool repair, const Vec3& at);
  void debris_landed(const Vec3& at);

  void car_crushed(const Vec3& at);

 private:
  struct Voice {
    SoundPlayer* player = nullptr;
    int priority = 0;
    std::uint64_t started = 0;
  };
  using Limits = std::map<const Node*, std::int64_t>;  // until when a vehicle is refused, ms

  static bool allowed(Limits& limits, const Node* vehicle, int pause);
  bool is_driver(const Node3D& vehicle) const { return driver_.get() == &vehicle; }
  void forget(const Node* vehicle);

  std::array<Voice, VOICES> voices_;
  std::uint64_t started_ = 0;
  std::map<const Node*, VehicleFacts> vehicles_;
  std::map<const Node*, Handle<SoundPlayer>> fires_;  // by the burning module
  Limits light_impacts_, failures_;
  Handle<Node3D> driver_;
  Handle<VehicleLoops> driver_loops_;
  Random random_ = Random::by_chance();
};

}  // namespace tess
