// Whether a copy stands on the ground, marks it and sounds as its original does.

#include <deque>
#include <ranges>

#include "online/battle/replica.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/running/contact.hpp"
#include "vehicle/simulation/field.hpp"
#include "vehicle/simulation/rough_ground.hpp"

namespace tess {
namespace {

// What players see and hear of a running gear.
struct Gear {
  Vec3 at{0.0};                // of the vehicle
  std::vector<double> wheels;  // their heights in the world, m
  double steered = 0;          // rad, of the first wheel
  double load = 0;             // of the weight
  double speed = 0, slip = 0;  // below the belts or tyres
  double dirt = 0, wetness = 0;
  int contacts = 0;

  // Brings both kinds of running gear to the same measures, so that one set of checks serves
  // tracks and tyres.
  explicit Gear(const Vehicle& vehicle) : at(vehicle.position()) {
    // Loads are divided by this, so 1 means that the ground bears the whole vehicle.
    const double weight = vehicle.mass() * Contact::GRAVITY;
    if (vehicle.tracks) {
      const TrackGround& ground = vehicle.tracks->ground;
      for (const int side : {0, 1}) {
        const RunningSide& gear = *vehicle.model.running_sides[side];
        for (const Node3D* wheel : gear.wheels) wheels.push_back(wheel->world_position().y);
        // Summed and not halved like the values below: each side bears its share of the weight,
        // whereas speed, slip, dirt and wetness are means of the two sides.
        load += ground.contact[side].load / weight;
        speed += length(ground.contact[side].velocity) / 2;
        slip += ground.slip[side] / 2;
        dirt += gear.dirt / 2;
        wetness += gear.wetness / 2;
      }
      contacts = ground.contacts;
    } else {
      const RoadMotion& road = *vehicle.road;
      // A road wheel's height is reckoned from its spring: the anchor lowered by the extension,
      // then taken into the world. The yaw is read only in this branch, so a tracked vehicle keeps
      // `steered` at exactly 0.
      for (const RoadMotion::Wheel& wheel : road.wheels)
        wheels.push_back((vehicle.world() * (wheel.anchor - UP * wheel.extension)).y);
      steered = road.wheels[0].yaw;
      load = road.carried / weight;
      speed = road.rolling;
      slip = road.slipping;
      dirt = road.wheels[0].dirt;
      wetness = road.wetness;
      contacts = int(road.contacts.size());
    }
  }
};

// Running means, without keeping the samples: after 2 comes 4, and 2 + (4 - 2) / 2 gives 3. `host`
// and `copy` may agree though single moments differ; `apart` averages the absolute differences, so
// errors to both sides do not cancel out.
struct Means {
  double host = 0, copy = 0, apart = 0;
  int count = 0;
  void add(double theirs, double ours) {
    ++count;
    host += (theirs - host) / count;
    copy += (ours - copy) / count;
    apart += (std::abs(theirs - ours) - apart) / count;
  }
};

constexpr int STEPS_A_MESSAGE = 4, LONGEST_LAG = 30;  // steps

TEST(Replica, StandsOnRoughGroundAndMarksItAsItsOriginal) {
  for (const bool tires : {false, true}) {
    SCOPED_TRACE(tires ? "on tyres" : "on tracks");
    SceneTree tree;
    const HeightGrid field = rough_ground(300);
    tree.add<StaticBody>("Ground").add_shape(Shape::field(field));
    Dict design = sample("offensive_tank");
    if (tires) {
      // The design is taken off its tracks: it gets a road layout for its hull, and the keys of
      // the tracked gear go back to those of a blank design.
      design.set("road", RoadLayout::quick(design.dict("hull"), 4));
      for (const char* key : {"wheels", "tracks", "suspension"}) design.set(key, Design::blank()[key]);
    }
    const Blueprint blueprint = Compiler::compile(design);
    const auto place = [&]() -> Vehicle& {
      Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint, UP * (field.at({0, 0}) + 0.2)));
      vehicle.ground_wetness = 0.3;
      return vehicle;
    };
    Vehicle &host = place(), &copy = place();
    copy.set_frozen(true);
    copy.listen(Node::STEP, false);
    host.set_engine(true, true);

    Replica::Course course;
    std::deque<Gear> before;  // of the host, the latest first: a copy is a moment behind
    double time = 0;
    const auto run = [&](double seconds, const std::function<void(const Gear&, const Gear&)>& compare) {
      for (double left = seconds; left > 0; left -= SceneTree::STEP) {
        tree.frame(SceneTree::STEP);
        time += SceneTree::STEP;
        // `before` gains one entry a step and is never cut, so its size also counts the steps over
        // all runs. The first step finds 0 and sends a pose, so the course has heard one before it
        // is asked.
        if (before.size() % STEPS_A_MESSAGE == 0) course.hear(Replica::pose(host), time);
        Replica::approach(copy, course.at(time), 0.18, SceneTree::STEP);
        before.emplace_front(host);
        const Gear now(copy);
        // Comparing the same moment would measure the delay. Instead the copy is held against that
        // one of the host's last 30 states which was nearest to where the copy is now.
        const auto lately = before | std::views::take(LONGEST_LAG);
        const auto away = [&](const Gear& one) { return distance(one.at, now.at); };
        compare(*std::ranges::min_element(lately, {}, away), now);
      }
    };
    // The vehicles settle from 0.2 above the ground, and nothing is compared yet.
    run(1, [](const Gear&, const Gear&) {});

    Means load, speed, slip, steered, dirt;
    int wheels = 0, off = 0;
    host.controls = {0.5, 0.8};
    run(15, [&](const Gear& theirs, const Gear& ours) {
      // Every wheel counts at every step, so `off` out of `wheels` is a share: of 1000 looked at,
      // fewer than 60 may be off.
      for (std::size_t i = 0; i < ours.wheels.size(); ++i, ++wheels)
        off += std::abs(ours.wheels[i] - theirs.wheels[i]) > 0.02;
      load.add(theirs.load, ours.load);
      speed.add(theirs.speed, ours.speed);
      slip.add(theirs.slip, ours.slip);
      steered.add(theirs.steered, ours.steered);
      dirt.add(theirs.dirt, ours.dirt);
    });
    // The host must really have driven, or a copy that stands still would pass the checks below.
    EXPECT_GT(speed.host, 3);
    EXPECT_LT(off, 0.06 * wheels) << "wheels more than 2 cm from where they should be";
    EXPECT_NEAR(load.copy, load.host, 0.05);
    EXPECT_LT(speed.apart, 0.2);
    EXPECT_NEAR(slip.copy, slip.host, 0.2);
    EXPECT_LT(steered.apart, 0.02);
    // Exactly 0 on tracks, where nothing sets it; on tyres the steering of 0.5 must show.
    EXPECT_EQ(steered.host != 0, tires);
    EXPECT_LT(dirt.apart, 0.02);
    EXPECT_GT(dirt.host, 0.1);

    // It comes to rest with a wheel, a spring and a track that are shot.
    for (const PartKey& key :
         {PartKey{PartKind::WHEEL, 0, 1}, PartKey{PartKind::SUSPENSION, 1, 2}, PartKey{PartKind::TRACK, 1},
          PartKey{PartKind::TIRE, 1, 0}, PartKey{PartKind::ROAD_SPRING, 2, 1}})
      if ((key.kind == PartKind::TIRE || key.kind == PartKind::ROAD_SPRING) == tires)
        host.condition.set_health(key, 0);
    // On tracks the wheel, the spring and the track were shot, on tyres the tyre and the road
    // spring. The copy learns of it from this record, before it is compared at rest.
    EXPECT_TRUE(Replica::apply(copy, Replica::condition(host, Replica::Audience::EVERYBODY)));
    host.controls = Vec2(0.0);
    host.braking = true;
    // Nothing is compared while it brakes. Once both are at rest the delay no longer matters, so
    // the two are read at the same moment and the wheels may differ by 2 mm only, not 2 cm.
    run(5, [](const Gear&, const Gear&) {});
    const Gear theirs(host), ours(copy);
    for (std::size_t i = 0; i < ours.wheels.size(); ++i) EXPECT_NEAR(ours.wheels[i], theirs.wheels[i], 0.002);
    EXPECT_NEAR(ours.contacts, theirs.contacts, 1) << "its end wheels carry nothing";
    EXPECT_NEAR(ours.load, theirs.load, 0.02);
    EXPECT_NEAR(ours.wetness, theirs.wetness, 0.02);
  }
}

}  // namespace
}  // namespace tess
