/*
 * Plays the intro on a simulated clock. It reveals what lies behind between 3.1 and 3.3 seconds,
 * even in a paused tree, and soon after frees itself.
 */
#include "ui/shell/startup_intro.hpp"

#include "ui/kit/fresh_stage.hpp"

namespace tess {
namespace {

class Intro : public FreshStage {
 protected:
  Intro() {
    intro->revealing.connect([this] { ++revealed; });
  }

  Handle<StartupIntro> intro = stage.add<StartupIntro>();
  int revealed = 0;
};

TEST_F(Intro, PlaysToItsEndInAPausedGame) {
  stage.tree().set_paused(true);
  pass(3.1);
  EXPECT_EQ(revealed, 0);
  pass(0.2);
  EXPECT_EQ(revealed, 1);
  EXPECT_TRUE(intro);
  pass(0.3);
  EXPECT_FALSE(intro);
}

TEST_F(Intro, IsSkippedByWhatIsLetGo) {
  // Input right at the start doesn't count. Later a release skips, not a press, and a cancelled
  // touch doesn't either.
  stage.key(KeyCode::SPACE);
  stage.tap({100, 100});
  EXPECT_EQ(revealed, 0) << "too early";
  pass(0.4);
  stage.key_down(KeyCode::ENTER);
  stage.touch(0, {100, 100});
  stage.lift(0, true);
  pass(0.2);
  EXPECT_EQ(revealed, 0) << "held, or taken away";
  stage.key_up(KeyCode::ENTER);
  EXPECT_EQ(revealed, 1);
  stage.tap({100, 100});
  intro->skip();
  EXPECT_EQ(revealed, 1);
  pass(0.3);
  EXPECT_FALSE(intro);
}

}  // namespace
}  // namespace tess
