/*
 * Shoots rays through sample vehicles and compares the armour layers they meet. The shell is first
 * searched without an index, then with one, and both must agree. A second test makes a hole and
 * looks at the plate in it and beside it.
 */
#include "vehicle/body/armor_shell.hpp"
#include "vehicle/body/vehicle_body.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {
namespace {

// A sample vehicle, turned and tilted in the world, its turret traversed.
struct Subject {
  // The order matters: the tree owns the body, and the armour is built on that body, so they must
  // be created in this order and destroyed in reverse.
  SceneTree tree;
  VehicleBody& body;
  ArmorShell armor{body};

  explicit Subject(int sample)
      : body(tree.top().add(
            std::make_unique<VehicleBody>(std::make_shared<DesignContext>(Samples::read(sample)->design)))) {
    body.set_pose(pose_at({40, 3, -20}, {12, 130, -7}));
    for (const TurretFrame& turret : body.turrets()) body.set_turret_angle(turret.id, 0.8);
    armor.add_structure();
  }
};

TEST(ArmorShell, FindsTheSameLayersWithAndWithoutIndex) {
  for (const auto& sample : Samples::SAMPLES) {
    Subject subject(sample.id);
    std::vector<std::vector<PathLayer>> scanned;
    std::vector<std::pair<Vec3, Vec3>> rays;
    Random random(7);
    const auto anywhere = [&] { return Vec3(random.real(-1, 1), random.real(-1, 1), random.real(-1, 1)); };
    for (int i = 0; i < 300; ++i) {
      // Starts lie on a sphere of radius 9 around the vehicle and aim at points within a box about
      // its middle, so a length of 20 passes right through.
      const Vec3 from = subject.body.world() * (normalized(anywhere()) * 9.0);
      const Vec3 to = subject.body.world() * (anywhere() * Vec3(1.4, 1.2, 2.5));
      rays.emplace_back(from, normalized(to - from));
      scanned.push_back(subject.armor.path(from, rays.back().second, 20));
    }
    // All rays were scanned before this, since the shell keeps the index from here on.
    subject.armor.index();
    int met = 0;
    for (std::size_t i = 0; i < rays.size(); ++i) {
      const auto found = subject.armor.path(rays[i].first, rays[i].second, 20);
      ASSERT_EQ(found.size(), scanned[i].size()) << sample.stem;
      for (std::size_t k = 0; k < found.size(); ++k) {
        EXPECT_EQ(found[k].surface, scanned[i][k].surface);
        // Equal to the last bit on purpose: the index may only narrow down which surfaces are
        // tried, not change the calculation.
        EXPECT_EQ(found[k].distance, scanned[i][k].distance);
        EXPECT_LT(dot(found[k].normal, rays[i].second), 0) << "layers face the shot";
      }
      // Whoever enters a closed shell leaves it again.
      int inside = 0;
      // Entering counts 1 and leaving -1, so a path through two plates gives 1 - 1 + 1 - 1 = 0. A
      // layer lost or met twice shows up here.
      for (const PathLayer& layer : found) inside += layer.entering ? 1 : -1;
      EXPECT_EQ(inside, 0) << sample.stem << " ray " << i;
      met += !found.empty();
    }
    // Guards against a test that passes because most of its 300 rays meet nothing.
    EXPECT_GT(met, 200);
  }
}

TEST(ArmorShell, AHoleWeakensWhatIsAroundItOnItsOwnFaceOnly) {
  Subject subject(Samples::SAMPLES[0].id);
  const Vec3 from = subject.body.world() * Vec3(0, 0, -12), along = subject.body.world().direction(BACK);
  const PathLayer before = subject.armor.path(from, along, 20).at(0);
  EXPECT_EQ(before.fraction, 1);
  subject.armor.breaches.add(before.armor_key, {before.local_point, before.local_normal, 0.1, 1, 0.05});
  const auto after = subject.armor.path(from, along, 20);
  EXPECT_TRUE(after.at(0).opening);
  // 0.07 to the side the shot misses the opening, but the plate there is weakened: some of its
  // fraction is lost, not all.
  const Vec3 beside = subject.body.world().direction(RIGHT * 0.07);
  const PathLayer near = subject.armor.path(from + beside, along, 20).at(0);
  EXPECT_FALSE(near.opening);
  EXPECT_GT(near.fraction, 0.09);
  EXPECT_LT(near.fraction, 1);
}

}  // namespace
}  // namespace tess
