#pragma once

// Sparks, smoke, rain: many short-lived copies of a small mesh.
//
//   auto& sparks = parent.add<Particles>("Sparks", spark_mesh);
//   sparks.emission = {.amount = 14, .life = 0.4, .one_shot = true, .burst = 0.96, .speed = {2.6, 9.4}};
//   sparks.finished.connect(this, &Emitters::take_back);
//   sparks.start();

#include "engine/core/random.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/instance_set.hpp"

namespace tess {

struct Interval {
  double low = 0, high = 0;
  bool operator==(const Interval&) const = default;
};

struct RampPoint {
  double at;  // share of a particle's life
  Color color;
};

// Everything may change while it runs; a particle keeps what it was born with.
struct Emission {
  int amount = 8;           // alive at once
  double life = 1;          // s
  double life_spread = 0;   // share by which single lives are shortened at random
  bool one_shot = false;    // each particle comes once
  double burst = 0;         // 0: they come evenly over one life; 1: all at once
  double pre_run = 0;       // s that have passed already when it starts
  double updates = 0;       // a second; 0: with every frame
  bool world_space = true;  // they stay behind when the node moves
  bool runs_hidden = false;

  Vec3 source{0.0};          // half the size of the box they come from
  Vec3 direction{0, 0, -1};  // in the node's space
  double spread = 45;        // degrees around it
  Interval speed{1, 1};      // m/s
  double head_start = 0;     // s of flight that are over when a particle is first seen
  Vec3 acceleration{0.0};    // m/s²
  Interval damping;          // m/s², against the motion
  Interval drag;             // share of the speed lost, per second: fast ones are braked at once
  Interval angle, spin;  // degrees, and degrees a second: in the picture's plane, else about a random axis
  Interval scale{1, 1};
  std::vector<double> growth;  // factors of the scale, evenly spaced over the life
  Color color{1, 1, 1};
  std::vector<RampPoint> ramp;  // times the colour, over the life
  // A handful drawn by chance lies lopsided. Spaced ones fill the cone and the speeds
  // evenly, the fast ones are the small ones, and neighbours meet a similar drag, so that
  // a burst gets arms.
  bool spaced = false;
  bool along_motion = false;   // the mesh's y axis points the way they fly
  bool newest_on_top = false;  // drawn by remaining life; else always in the same order
};

// Effects find in `instance_custom`: the angle, the share of the life that has passed, a
// number 0 … 1 that the particle keeps, and its speed in m/s.
class Particles : public Drawable {
 public:
  Particles() = default;
  explicit Particles(MeshRef shown, MaterialRef paint = {});

  MeshRef mesh;  // its colours are multiplied by the particles'
  Emission emission;
  Signal<> finished;  // the last particle of a one-shot run has gone; once a run

  void start();                 // from the beginning; a run that was on is forgotten without `finished`
  void stop();                  // no new particles; those in the air live on
  void resume();                // goes on where it was stopped
  void carry(const Vec3& way);  // all that are in the air, as far as that
  bool emitting() const { return emitting_; }
  void set_emitting(bool on) { on ? resume() : stop(); }
  int alive() const { return int(instances_.size()); }

  Mesh* shown_mesh() const override { return mesh.get(); }

 private:
  struct Particle {
    double age = -1, life = 0;  // s; a negative age: not there
    Vec3 position, velocity, axis;
    double damping = 0, drag = 0, angle = 0, spin = 0, scale = 1;
    float chance = 0;  // its own number
  };

  std::unique_ptr<Drawable> same() const override;
  Box measured_bounds() const override { return bounds_; }
  Transform drawn_pose() const override { return emission.world_space ? Transform() : drawn_world(); }
  // Smoke and fire from one point keep the order in which they were made.
  Vec3 sorted_at(const Box&) const override { return world_position(); }
  void add_to(drawing::ScenePainter& painter, const drawing::DrawItem& item,
              const drawing::Reach& reach) const override;
  void frame(double seconds) override;

  void advance(double seconds);
  void give_birth(std::size_t number, double age);
  static void move(Particle& particle, const Vec3& acceleration, double seconds);
  void show();
  Instance instance_of(const Particle& particle) const;

  std::vector<Particle> particles_;
  std::vector<std::uint32_t> order_;
  std::vector<Instance> instances_;
  Box bounds_;
  double time_ = 0, surplus_ = 0;  // s since the start; not yet worked through
  double shift_ = 0;               // of this run's spacing
  bool emitting_ = false, running_ = false, fresh_ = false;
  Random random_{Random::by_chance()};
  mutable GpuName buffer_{GpuName::Kind::BUFFER};
  mutable bool sent_ = false;
};

}  // namespace tess
