/*
 * Plays the quality scenario from loading to the end of its combat segment, on frames the stage is
 * told to run. The presets are prepared before the battle starts, loading has to finish before the
 * presentation is prepared, and the coverage is read after the last segment.
 */
#include "battle/quality_scenario.hpp"

#include "maps/map_scenes.hpp"
#include "ui/kit/fresh_stage.hpp"

namespace tess {
namespace {

class QualityScenarioTest : public FreshStage {
 protected:
  void run(double seconds) { stage.frames(int(seconds * 60)); }
};

// As the test of graphics runs it, and with all that the test demands of a run.
TEST_F(QualityScenarioTest, ShowsEverythingThatIsToBeMeasured) {
  join_maps();
  ScenarioBattle battle;
  for (const int id : battle.presets()) EXPECT_EQ(battle.prepare(*Samples::read(id)), "") << id;
  QualityScenario& scenario = battle.start(stage.tree().top());
  double progress = 0;
  // The limit of 2000 frames lets a load that doesn't finish end at the assertion below instead of
  // hanging the test.
  for (int frame = 0; frame < 2000 && !scenario.advance_loading(); ++frame) {
    EXPECT_GE(scenario.load_progress(), progress - 1e-9);
    progress = scenario.load_progress();
    stage.frames();
  }
  ASSERT_EQ(scenario.load_progress(), 1);
  scenario.prepare_presentation();
  run(4);
  scenario.begin_segment("map");
  run(5);
  // The cast to a reference throws std::bad_cast if the scene is no Encounter, which fails the
  // test.
  const auto& encounter = dynamic_cast<const Encounter&>(scenario.scene());
  EXPECT_EQ(encounter.phase(), Encounter::Phase::COUNTDOWN) << "until the fleet drives";
  scenario.begin_segment("fleet");
  run(6);
  scenario.begin_segment("complex");
  run(6);
  scenario.begin_segment("combat");
  run(9);

  const Dict seen = scenario.coverage();
  EXPECT_EQ(seen.whole("vehicles"), 6);
  EXPECT_GE(seen.whole("moved"), 3);
  EXPECT_GT(seen.real("bvm_m"), 0.75);
  EXPECT_GT(seen.real("bvm_yaw"), 0.025);
  EXPECT_GT(seen.real("bvm_pitch"), 0.007);
  EXPECT_GE(seen.whole("shots"), 2);
  for (const char* event : {"damage", "era", "fires", "smoke"}) EXPECT_GE(seen.whole(event), 1) << event;
}

}  // namespace
}  // namespace tess
