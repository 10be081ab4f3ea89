#pragma once

// Bursts of sparks, dust, splinters and fire. Their emitters are kept and used again;
// when too many run at once, the oldest is cut short for the newest.

#include <array>
#include <deque>

#include "engine/render/light_nodes.hpp"
#include "engine/render/particles.hpp"

namespace tess {

// What flies, and how things of its kind do.
struct EffectArt {
  enum class Kind : std::uint8_t {
    SOLID,   // a small mesh
    STREAK,  // a spark, drawn along its flight
    PUFF     // smoke, dust or fire: leaps out, is braked at once, and then only drifts
  };
  MeshRef mesh;
  Kind kind = Kind::SOLID;
};

struct Burst {
  int count = 8;         // before the player's choice of particle density
  double life = 1;       // s
  Interval speed{1, 1};  // m/s
  double spread = 45;    // degrees around the axis
  double rise = 0;       // m/s², upward; negative: falls
  Interval scale{1, 1};
  Interval spin;                                                         // degrees a second
  std::array<Color, 3> colors = {Color{1, 1, 1}, {1, 1, 1}, {1, 1, 1}};  // at 0, 0.42 and 1 of the life

  // Of puffs only
  double drag = 4;     // share of the speed lost, per second
  double heat = 0;     // burns at first: 1 dull red, 3 white
  double cooling = 5;  // per second
  double stretch = 0;  // longer along the flight, times the speed in m/s: what is thrown
};

class Emitters : public Node {
 public:
  static Emitters& under(Node& parent);  // its child "Impact emitters", made when first asked for

  Emitters();

  // Started, and free to be tuned. `point` is in the world.
  Particles& play(const EffectArt& art, const Vec3& point, const Vec3& axis, const Burst& burst);

  // A light that goes out within `seconds`, easing out.
  void flash(const Vec3& point, const Color& color, double energy, double range, double seconds);

  // Phones bear few lights at once: whether another may shine for so long, which then counts.
  bool allow_light(const Vec3& point, double seconds);

  int running() const { return int(active_.size()); }

 private:
  struct Flash {
    LampNode* lamp;
    double energy, seconds, age;
  };

  Particles& free_emitter();
  void take_back(Particles* emitter);
  void frame(double seconds) override;

  const int budget_;
  const double density_;
  std::vector<Particles*> active_, idle_;  // active ones by their start
  std::vector<Flash> flashes_;
  std::vector<LampNode*> idle_lamps_;
  std::vector<std::int64_t> light_ends_;  // ms on the clock
};

}  // namespace tess
