#pragma once

// The ground under both tracks of a vehicle: where it bears wheels and belts, and what they stir
// up there. Forces in newtons, speeds in m/s, side 0 is the left one.
//
// The wheels follow the ground here, but nothing is pushed. TrackDrive takes its forces from what
// is found. A copy of a vehicle that is simulated elsewhere has nothing else: so it stands, leaves
// prints, throws up dust and sounds as it does there.

#include <array>
#include <optional>
#include <vector>

#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/model/common/seen.hpp"
#include "vehicle/simulation/condition.hpp"
#include "vehicle/simulation/running_gear.hpp"

namespace tess {

class RunningSide;

// The ground under one belt in one step, gathered over all its wheels.
struct TrackContact {
  Vec3 position{0.0}, normal{0.0}, velocity{0.0};  // means by load, in the world
  double load = 0;                                 // N; 0: it touches nothing, the rest says nothing
  double along = 0;                                // mean speed along the track
  double slip = 0;                                 // mean sideways speed
  double peak = 0;                                 // largest load of one wheel
  double dirt = 0, wet = 0;                        // means of the ground
  TravelGround kind = TravelGround::SOIL;          // under the wheel with the largest load
};

class TrackGround {
 public:
  // A place where the ground bears a track: below a road wheel, or where a bank or a bump presses
  // against an end wheel or against the belt between two wheels.
  struct Footing {
    enum Place { WHEEL, END, SPAN } place = WHEEL;
    int index = 0;  // of the wheel
    RayHit hit;
    double load = 0;     // N; 0: it hangs in the air, most of the rest says nothing
    double nominal = 0;  // kg that it carries at rest
    double health = 1;   // share of the grip
    Vec3 anchor{0.0};    // of the wheel's suspension as the ground was felt, in the world
    TravelGround kind{};
    Vec3 along{0.0}, lateral{0.0};  // the track's ways on the ground
    Vec2 motion{0.0};               // m/s along them
    ContactRecord record;
  };

  TrackGround(const Dict& design, const Report& report, const std::array<RunningSide*, 2>& sides);

  // Once in a step. Belts that nobody sees need not follow the ground, unless they carry something.
  void feel(const RigidBody& body, const Condition& condition, double wetness, double seconds,
            Seen seen = Seen::CLOSE);
  const std::vector<Footing>& footings(int side) const { return footings_[side]; }
  // Instead of it in between, for who only looks: the wheels stay on the slopes that they were found on.
  void glide(const RigidBody& body);
  // Then the belt runs over it, and takes some of it along.
  void stir(int side, double belt_speed, double seconds);
  void halt();

  bool has_wheel(const Condition& condition, int side) const;  // that still turns

  std::array<TrackContact, 2> contact;
  std::array<double, 2> slip{};   // of each belt on the ground
  int contacts = 0;               // places that carry load
  std::array<int, 4> surfaces{};  // of them, by Ground::RollingSound
  double knock = 0;               // the hardest of this step, m/s
  Vec3 knock_at{0.0};

 private:
  // A road wheel, by where its suspension hangs.
  struct Station {
    Vec3 anchor{0.0};
    double radius = 0, rest = 0;  // m
    double spring_scale = 1;
    PartKey wheel, suspension;
    double share = 0;              // of the vehicle's weight
    double rate = 0, damping = 0;  // while it is whole
  };
  double longest(const Station& station) const { return station.rest + travel_ * 0.42; }  // extension, m
  double shortest(const Station& station) const { return std::max(0.025, station.rest - travel_); }

  struct Look;  // what all places of a step share

  void refresh_springs(double mass);
  void look_below(int side, const Look& now);
  void carry(int side, int wheel, const Look& now);
  void carry_edge(int side, Footing::Place place, int index, const RayHit& hit, double raw, double nominal,
                  const Look& now);
  void gather(int side, Footing& footing, const Look& now);

  void shape_belt(int side, const Look& now);
  std::optional<std::pair<RayHit, double>> bridge(int side, const Look& now);
  bool cast(const Vec3& from, const Vec3& to);

  std::array<RunningSide*, 2> sides_;
  std::array<std::vector<Station>, 2> stations_;
  std::array<std::optional<Vec2>, 2> bumps_;  // x, z on the body: what a span between wheels rolls over
  double clearance_ = 0;                      // m of belt below a wheel
  double travel_ = 0;                         // m
  double spring_ = 1, damper_ = 1;
  int wheels_ = 0;
  double springs_for_ = -1;  // kg
  std::array<std::vector<Footing>, 2> footings_;
  std::vector<Vec2> felt_;
  Ray ray_;
  RayHit hit_;
};

}  // namespace tess
