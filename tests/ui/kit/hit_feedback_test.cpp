/*
 * Checks which hit message the badge shows, for how long, and when it reports its end. Offers go
 * to the badge directly, pass() lets frames run, and the fixture reads the visible title and
 * counts dismissals.
 */
#include "ui/kit/hit_feedback.hpp"

#include "engine/ui/layer.hpp"
#include "ui/kit/fresh_stage.hpp"

namespace tess {
namespace {

class HitFeedbackTest : public FreshStage {
 protected:
  HitFeedbackTest() {
    badge.dismissed.connect([this] { ++dismissed; });
    stage.frames();
  }
  std::string shown() {
    for (const char* title : {"命中！", "击伤目标！", "击毁目标！"})
      if (stage.find(title)) return title;
    return "";
  }

  Layer& hud = stage.add<Layer>("hud", 2);
  HitFeedback& badge = hud.add<HitFeedback>();
  int dismissed = 0;
};

TEST_F(HitFeedbackTest, ShowsOnlyTheStrongest) {
  for (auto grade : {HitGrade::HIT, HitGrade::DAMAGED, HitGrade::NONE, HitGrade::HIT}) badge.offer(grade);
  EXPECT_FALSE(badge.showing_destroyed());
  pass(0.2);
  EXPECT_EQ(shown(), "击伤目标！");
  // Neither a weaker nor an equal grade replaces what is on show.
  badge.offer(HitGrade::HIT);
  badge.offer(HitGrade::DAMAGED);
  pass(0.2);
  EXPECT_EQ(shown(), "击伤目标！");

  badge.offer(HitGrade::DESTROYED);
  EXPECT_TRUE(badge.showing_destroyed()) << "it is about to";
  pass(1.4);
  EXPECT_EQ(shown(), "击毁目标！");
  EXPECT_EQ(dismissed, 0);
  // The strongest message is still there after 1.4 seconds and gone after 1.6.
  pass(0.2);
  EXPECT_EQ(shown(), "");
  EXPECT_EQ(dismissed, 1);
  EXPECT_FALSE(badge.showing_destroyed());

  badge.offer(HitGrade::HIT);
  pass(0.1);
  EXPECT_EQ(shown(), "命中！") << "the next one counts anew";
  pass(0.6);
  EXPECT_EQ(dismissed, 2);
}

TEST_F(HitFeedbackTest, ForgetsWhatNobodySaw) {
  badge.clear();
  hud.set_visible(false);
  badge.offer(HitGrade::DESTROYED);
  EXPECT_FALSE(badge.showing_destroyed());
  pass(0.1);
  hud.set_visible(true);
  pass(0.1);
  EXPECT_EQ(shown(), "");

  // Cleared before a frame has shown it, so no dismissal is reported; the one below was on show
  // and does report.
  badge.offer(HitGrade::HIT);
  badge.clear();
  pass(0.1);
  EXPECT_EQ(shown(), "");
  EXPECT_EQ(dismissed, 0);
  badge.offer(HitGrade::HIT);
  pass(0.1);
  badge.clear();
  pass(0.1);
  EXPECT_EQ(dismissed, 1);
}

TEST_F(HitFeedbackTest, KeepsToTheSafePartOfTheScreen) {
  const FeatureSwitch mobile("mobile", true);
  stage.window().set_safe_area({{200, 40}, {290, 720}}, {});
  badge.offer(HitGrade::DESTROYED);
  pass(0.1);
  const Rect card = stage.find("击毁目标！")->control_above()->rect();
  // The safe strip is 290 - 200 = 90 wide. A card of 80 leaves 5 on each side and starts at 205.
  EXPECT_EQ(card.size().x, 80);
  EXPECT_EQ(card.low.x, 205);
}

}  // namespace
}  // namespace tess
