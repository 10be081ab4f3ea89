/*
 * Steps emitters frame by frame and checks how many particles live, how far they get and how often
 * the finished signal comes. The first three tests run a plain SceneTree and read only numbers;
 * the last one draws and looks at pixels. Frame counts are worked out from the lives and speeds
 * set in each emission, so the two have to change together.
 */
#include "engine/render/particles.hpp"

#include <deque>

#include "scenes.hpp"

namespace tess {
namespace {

TEST(Particles, LiveForTheirTimeAndSayOnceThatTheyAreDone) {
  SceneTree tree;
  auto& puff = tree.add<Particles>("Puff", Mesh::make(Shapes::quad({1, 1})));
  puff.emission = {.amount = 20, .life = 0.5, .one_shot = true, .burst = 0.8, .speed = {2, 2}};
  int done = 0;
  puff.finished.connect([&] { ++done; });
  puff.start();
  // Rounds to whole frames at 60 a second: 0.15 s is 9 frames, and 0.02 s is a single one.
  auto pass = [&](double seconds) {
    for (int i = 0; i < int(std::lround(seconds * 60)); ++i) tree.frame(SceneTree::STEP);
  };
  pass(0.15);  // all come within the first fifth of a life
  EXPECT_EQ(puff.alive(), 20);
  EXPECT_GT(puff.bounds().size().z, 0.2);
  pass(0.3);
  EXPECT_GT(puff.alive(), 10);
  EXPECT_EQ(done, 0);
  // 0.65 s have now passed, more than the 0.1 s of coming and the 0.5 s of life together.
  pass(0.2);
  EXPECT_EQ(puff.alive(), 0);
  EXPECT_EQ(done, 1);
  pass(1);
  EXPECT_EQ(done, 1);

  puff.emission.one_shot = false;
  // One second of running ahead is longer than a life of 0.5 s, so the very first frame finds the
  // emitter full.
  puff.emission.pre_run = 1;
  puff.emission.burst = 0;
  puff.start();
  pass(0.02);
  EXPECT_GE(puff.alive(), 19);  // as if it had run for long
  // Stopping makes no new particles but lets the living ones end, and finished comes after the
  // last of them even without one_shot.
  puff.stop();
  pass(0.6);
  EXPECT_EQ(puff.alive(), 0);
  EXPECT_EQ(done, 2);

  puff.start();
  puff.set_visible(false);
  auto before = puff.alive();
  pass(1);
  EXPECT_EQ(puff.alive(), before);  // it waits while nobody can see it
}

TEST(Particles, AreBrakedByDragHoweverLongAFrameTakes) {
  double reached[2];
  for (int run = 0; run < 2; ++run) {
    SceneTree tree;
    auto& puff = tree.add<Particles>("Puff", Mesh::make(Shapes::quad({0.001, 0.001})));
    puff.emission = {.amount = 8, .life = 9, .one_shot = true, .burst = 1, .spread = 0, .speed = {12, 12}};
    puff.emission.drag = {4, 4};
    puff.start();
    // Both runs cover 5 s, 25 × 0.2 or 300 / 60, which is well within the life of 9 s.
    for (int i = 0; i < (run ? 300 : 25); ++i) tree.frame(run ? 1.0 / 60 : 0.2);
    reached[run] = puff.bounds().low.z;
  }
  // By then the speed has shrunk by a factor of e^-20, so the particles stand practically still 12
  // / 4 = 3 m along -z.
  EXPECT_NEAR(reached[0], -3, 0.01);  // 12 m/s over 4 per second
  EXPECT_NEAR(reached[0], reached[1], 0.001);
}

// Bursts on a small budget: the oldest running emitter is taken over and starts anew.
TEST(Particles, StolenEmittersNeverComeBackWhileInUse) {
  SceneTree tree;
  struct Run {
    Particles* emitter;
    int left;  // frames it still has to run, at least
  };
  // Oldest run first; an emitter is in either active or idle, not in both.
  std::deque<Run> active;
  std::vector<Particles*> idle;
  int early = 0, stolen = 0, finished = 0;
  for (int burst = 0; burst < 200; ++burst) {
    Particles* emitter = nullptr;
    if (active.size() == 14) {
      emitter = active.front().emitter;
      active.pop_front();
      ++stolen;
    } else if (!idle.empty()) {
      emitter = idle.back();
      idle.pop_back();
    } else {
      emitter = &tree.add<Particles>("Burst", Mesh::make(Shapes::quad({1, 1})));
      // The emitter is captured by value, because the local pointer is gone when the signal comes.
      emitter->finished.connect([&, emitter] {
        auto run = std::find_if(active.begin(), active.end(), [&](auto& r) { return r.emitter == emitter; });
        ASSERT_NE(run, active.end());
        // A finish left over from before the emitter was stolen would come while the new run still
        // has frames left.
        early += run->left > 0;
        ++finished;
        active.erase(run);
        idle.push_back(emitter);
      });
    }
    // Between 6 and 35 frames: burst 5 gives 6 + 35 % 30 = 11.
    int frames = 6 + burst * 7 % 30;
    emitter->emission = {.amount = 5, .life = frames / 60.0, .one_shot = true, .burst = 1};
    emitter->start();
    // One less, because left is counted down only after tree.frame: a finish in the last frame
    // then sees 0.
    active.push_back({emitter, frames - 1});
    // On average one frame passes per burst while a run lasts about 20, so the budget of 14 is
    // exceeded and stealing does happen.
    for (int i = 0; i < burst % 3; ++i) {
      tree.frame(SceneTree::STEP);
      for (auto& run : active) --run.left;
    }
  }
  EXPECT_EQ(early, 0);
  EXPECT_GT(stolen, 20);
  EXPECT_GT(finished, 20);
}

using ParticleDrawing = SceneTest;

TEST_F(ParticleDrawing, ShowsThemWhereTheyFly) {
  look({0, 0, 10}, {0, 0, 0});
  auto paint = flat("ffffff");
  auto& spark = tree_->add<Particles>("Spark", Mesh::make(Shapes::box({0.2, 1, 0.2})), paint);
  spark.emission = {.amount = 1,
                    .life = 10,
                    .one_shot = true,
                    .burst = 1,
                    .direction = {1, 0, 0},
                    .spread = 0,
                    .speed = {6, 6},
                    .color = hex_color("ff0000"),
                    .along_motion = true};
  spark.set_position({-3, 0, 0});
  spark.start();
  // At 6 m/s 29 frames make 2.9 m, which brings the spark from x = -3 to the origin but for a
  // tenth.
  for (int i = 0; i < 29; ++i) tree_->frame(SceneTree::STEP);
  spark.set_position({50, 0, 0});  // those in the air stay where they are
  auto image = shoot();            // now at the origin, lying along x
  auto* camera = SceneView::main().camera();
  auto red = [&](const Vec3& point) {
    auto at = camera->to_screen(point);
    return image.pixel(int(at.x), int(at.y)).r > 0.9;
  };
  // The box is 1 long in y and 0.2 wide, so red at x = 0.4 but not at y = 0.4 shows that it was
  // turned along its motion.
  EXPECT_TRUE(red({0, 0, 0}));
  EXPECT_TRUE(red({0.4, 0, 0}));
  EXPECT_FALSE(red({0, 0.4, 0}));
  EXPECT_FALSE(red({-3, 0, 0}));
}

}  // namespace
}  // namespace tess
