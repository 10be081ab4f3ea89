/*
 * Checks the optimization switches and the profile of physics steps through the tagged JSON lines
 * they print. A Switches test prepares settings, a file and arguments, and start() then adds the
 * service, which reads them and reports the outcome. The profile test instead drives the tree step
 * by step with a clock that it moves itself, so the printed times are exact.
 */
#include "engine/core/clock.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "fresh_run.hpp"
#include "settings/optimization.hpp"
#include "settings/tick_profile.hpp"

using namespace tess;

class Switches : public FreshRun {
 protected:
  // FreshRun resets the arguments but not these settings, which would otherwise reach later tests.
  ~Switches() override { RunFacts::forget_settings(); }

  // Starts the service and answers the line it prints, as a record; empty without one.
  Dict start() {
    // The line is printed while the service is being added, so the capture has to surround just
    // that call.
    testing::internal::CaptureStdout();
    SceneTree::current()->add_service<Optimization>(Optimization::NAME);
    const std::string output = testing::internal::GetCapturedStdout();
    constexpr std::string_view TAG = "[OPT_CONFIG] ";
    if (output.empty()) return {};
    EXPECT_TRUE(output.starts_with(TAG));
    return Json::parse(output.substr(TAG.size()))->dict();
  }
};

TEST_F(Switches, ComeFromCommandLineFileAndGameInThisOrder) {
  const FeatureSwitch debug("debug", true);
  EXPECT_TRUE(start().empty());
  EXPECT_TRUE(Optimization::preload_reserves && Optimization::suspension_cache &&
              Optimization::turret_pose_cache);

  // Three layers are set against each other: game settings below, then the file, then the command
  // line.
  RunFacts::set_setting("optimization/preload", false);
  RunFacts::set_setting("optimization/suspension_cache", false);
  RunFacts::set_setting("optimization/turret_pose_cache", false);
  const Dict file{
      {"optimization", Dict{{"suspension_cache", true}, {"turret_pose_cache", true}, {"preload", "on"}}}};
  ASSERT_EQ(SettingsFile::save(Files::user("optimization.cfg"), file), FileError::NONE);
  RunFacts::set_arguments(
      {"--opt_turret_pose_cache=0", "--opt_tick_cap=1", "--opt_suspension_cache=false", "--opt_preload"});
  const Dict line = start();
  // preload stays false from the settings, since "on" in the file and an argument without a value
  // both count for nothing. suspension_cache comes from the file, because =false is not understood
  // where =0 is. turret_pose_cache is true in the file but 0 in the arguments, which win.
  EXPECT_EQ(line, (Dict{{"preload", false},
                        {"suspension_cache", true},
                        {"turret_pose_cache", false},
                        {"max_physics_steps", 3},
                        {"profile", false}}));
  EXPECT_TRUE(Optimization::suspension_cache);

  // The cap of 3 may only lower the number of steps, so a tree already at 2 keeps it.
  tree.set_most_steps(2);
  EXPECT_EQ(start().whole("max_physics_steps"), 2);  // never more than before
}

TEST_F(Switches, ReleaseBuildsReadNoFile) {
  const FeatureSwitch debug("debug", false);
  const Dict file{{"optimization", Dict{{"preload", false}}}};
  ASSERT_EQ(SettingsFile::save(Files::user("optimization.cfg"), file), FileError::NONE);
  EXPECT_TRUE(start().empty());
  EXPECT_TRUE(Optimization::preload_reserves);
}

TEST_F(Switches, ProfilePrintsAWindowOfSteps) {
  // -1 means that nothing is measured: before enabling, and later in frame(), which runs outside a
  // physics step.
  EXPECT_EQ(TickProfile::begin(), -1);
  TickProfile::enable(tree);
  HeldClock clock;
  class Worker : public Node {
   public:
    HeldClock* clock = nullptr;
    int steps = 0;

   private:
    void step(double) override {
      const TickProfile::Scope vehicle(TickProfile::VEHICLE);
      clock->advance(0.002);
      {
        // Nested in the vehicle scope, so its time belongs to the vehicle's inclusive time but not
        // to its self time.
        const TickProfile::Scope suspension(TickProfile::SUSPENSION);
        // Steps 571 to 600 are slow. These 30 are exactly the top 5% of the window, so p95 falls
        // on the last fast step.
        clock->advance(++steps > 570 ? 0.010 : 0.001);
      }
    }
    void frame(double) override { EXPECT_EQ(TickProfile::begin(), -1); }
  };
  auto& worker = tree.add<Worker>();
  worker.clock = &clock;
  // One step short of a full window: report() can be asked, but nothing is printed yet. The next
  // step prints the window and starts an empty one.
  for (int i = 0; i < 599; ++i) tree.frame(SceneTree::STEP);
  const Dict report = TickProfile::report();
  EXPECT_EQ(report.whole("ticks"), 599);

  testing::internal::CaptureStdout();
  tree.frame(SceneTree::STEP);
  const std::string output = testing::internal::GetCapturedStdout();
  const auto lines = Text::split(output, "\n");
  ASSERT_EQ(lines.size(), 9u);  // eight, and nothing after the last
  const auto line = [&](int i) {
    return Json::parse(lines[i].substr(std::string_view("[PHYS_TICK] ").size()))->dict();
  };
  EXPECT_EQ(line(0).whole("window"), 1);
  EXPECT_EQ(line(0).whole("ticks"), 600);
  EXPECT_NEAR(line(0).dict("tick_window").real("mean_ms"), (570 * 3 + 30 * 12) / 600.0, 1e-3);
  EXPECT_NEAR(line(0).dict("tick_window").real("p95_ms"), 3, 1e-3);  // the 570th of 600
  EXPECT_NEAR(line(0).dict("unattributed").real("mean_ms"), 0, 1e-3);
  EXPECT_EQ(line(1).text("section"), "vehicle");
  EXPECT_NEAR(line(1).dict("self").real("mean_ms"), 2, 1e-3);
  EXPECT_NEAR(line(1).dict("inclusive").real("mean_ms"), 3.45, 1e-3);
  // The suspension's own mean is (570 * 1 + 30 * 10) / 600 = 1.45 ms out of 3.45.
  EXPECT_NEAR(line(2).real("share_pct"), 100 * 1.45 / 3.45, 0.01);
  // A section that never ran still gets its line.
  EXPECT_EQ(line(7).text("section"), "ballistics");
  EXPECT_TRUE(TickProfile::report().empty());
}
