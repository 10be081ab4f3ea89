#pragma once

// What running gear leaves on the ground and throws off it: prints, dust and clods in the colours
// of the ground, grass pressed flat, and the clatter of vehicles that others drive.

#include <deque>
#include <map>

#include "audio/field_audio.hpp"
#include "effects/track_marks.hpp"
#include "engine/core/random.hpp"
#include "vehicle/simulation/vehicle.hpp"
#include "world/field_landscape.hpp"

namespace tess {

class TrackFeedback : public Node3D {
 public:
  // `meadow` has grass to be flattened. `audio` knows whom the player drives.
  TrackFeedback(Landscape& meadow, FieldAudio& audio);

  void attach(Vehicle& vehicle);  // forgotten when it goes

 private:
  // One side of tracks, or one wheel.
  struct Runner {
    std::optional<Vec3> previous;
    double remainder = 0;  // m since the last print
    double since = 0;      // s that it has been there
    double effect_wait = 0, audio_wait = 0;
    void reset() {
      previous.reset();
      remainder = 0;
    }
  };
  struct Attached {
    Handle<Vehicle> vehicle;
    std::array<Runner, 2> sides;
    std::map<PartKey, Runner> wheels;
    Runner audio;
  };
  // Dust or clods: a stock of particles that are drawn in one call.
  struct Particle {
    Vec3 at{0.0}, velocity{0.0};
    Color color;
    double age = 0, life = 1, size = 1, seed = 0;
  };
  struct Pool {
    std::size_t most = 0;
    InstanceSetRef drawn;
    std::deque<Particle> live;
    double rise = 0;  // m/s²
  };
  struct Path;  // a stretch that a runner has come along

  void step(double seconds) override;
  void follow_track(Attached& one, int side, double away, double seconds);
  void follow_tires(Attached& one, double away, double seconds);
  void follow_tire(Runner& runner, const TireContact& contact, double away, double seconds);
  static double time_to(const Path& path, Runner& runner, double seconds);
  void press(Runner& runner, const Path& path);
  void throw_up(Pool& pool, const Particle& particle);
  void move(Pool& pool, double seconds);

  Landscape& meadow_;
  FieldAudio& audio_;
  const int level_;
  TrackMarks* marks_ = nullptr;
  Pool dust_, debris_;
  std::deque<Attached> attached_;
  int budget_ = 0;  // prints that are left in this step
  Random chance_ = Random::by_chance();
};

}  // namespace tess
