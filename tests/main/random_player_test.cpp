/*
 * Presses, drags, resizes and goes back 250 times in a running Root, then checks that the menu can
 * still be reached and used. The test's parameter decides both the seed of the random numbers and
 * whether a fake phone is there. Each action takes its place from aim() and its kind from a second
 * draw, so a seed repeats the same choices as long as the screens behave the same.
 */
#include <gtest/gtest.h>

#include "engine/core/clock.hpp"
#include "engine/core/random.hpp"
#include "engine/system/fake_phone.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/slider.hpp"
#include "engine/ui/stage.hpp"
#include "engine/ui/surface.hpp"
#include "main/real_screens.hpp"
#include "online/room/players.hpp"
#include "settings/preferences.hpp"
#include "support/patience.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

// Somebody who presses whatever he meets, in any order. Run with the sanitizers he finds
// what nobody thought of.
class RandomPlayer : public testing::TestWithParam<int> {
 protected:
  RandomPlayer() {
    wait_for_workers(stage_.tree());
    stage_.tree().before_frame.connect([this](double seconds) { clock_.advance(seconds); });
    // Odd seeds stop here and play with the mouse. With even ones phone_ is set, and act() taps
    // instead of clicking.
    if (GetParam() % 2) return;
    const Dict script{{"features", Array{"android", "mobile"}}, {"stability", Dict()}, {"share", Dict()}};
    phone_ = std::make_unique<FakePhone>(stage_.tree(), stage_.window(), script);
  }
  ~RandomPlayer() override {
    // These are static and outlive the fixture, so whatever the random presses have set would
    // reach the next test.
    Preferences::live = {};
    Graphics::tier = Graphics::MEDIUM;
    Graphics::custom = {};
    UI::apply_scale(Preferences::STANDARD_SCALE, Preferences::STANDARD_SCALE);
  }

  // Mostly something that can be pressed there, else any place.
  Vec2 aim() {
    std::vector<Vec2> places;
    for (auto* control : stage_.tree().top().below<Control>()) {
      const bool useful = dynamic_cast<Button*>(control) || dynamic_cast<Slider*>(control);
      const Vec2 middle = control->screen_rect().center();
      // The surface must find this very control at its middle. One that is covered there by a
      // dialog is left out, as a press would land on the cover.
      if (useful && control->visible_in_tree() && control->surface()->find(middle).control == control)
        places.push_back(middle);
    }
    // The test for empty comes first because the draw below would otherwise run from 0 to -1.
    if (places.empty() || random_.chance(0.2)) return random_place();
    return places[random_.whole(0, std::int64_t(places.size()) - 1)];
  }
  Vec2 random_place() { return stage_.window().view().size() * Vec2(random_.real(), random_.real()); }

  void act(Root& root) {
    constexpr KeyCode KEYS[] = {KeyCode::ESCAPE, KeyCode::TAB, KeyCode::ENTER, KeyCode::DOWN, KeyCode::LEFT};
    const Vec2 at = aim();
    // Draws 7, 8 and 9 all fall to the default, so a plain press has three of the ten numbers and
    // each other action one.
    switch (random_.whole(0, 9)) {
      case 0:
        return root.go_back();
      case 1:
        return stage_.key(KEYS[random_.whole(0, 4)]);
      case 2:
        return stage_.wheel(at, random_.real(-2, 2));
      case 3:
        stage_.touch(0, at);
        stage_.drag(0, random_place());
        return stage_.lift(0, random_.chance(0.2));
      case 4:
        stage_.mouse_down(at);
        stage_.mouse(random_place());
        return stage_.mouse_up(random_place());
      case 5:
        return stage_.frames(int(random_.whole(1, 20)));
      case 6:
        return stage_.resize(int(random_.whole(640, 2400)), int(random_.whole(360, 1200)));
      default:
        return phone_ ? stage_.tap(at) : stage_.click(at);
    }
  }

  UserFolder folder_;
  HeldClock clock_;
  Stage stage_{1280, 720, Window::Kind::HEADLESS};
  std::unique_ptr<FakePhone> phone_;
  Random random_{std::uint64_t(GetParam())};
};

TEST_P(RandomPlayer, AlwaysFindsTheWayBackToTheMenu) {
  const RealScreens screens;
  Players(stage_.tree()).add(MatchService::NAME);
  auto& root = stage_.add<Root>("Root");
  for (int i = 0; i < 250; ++i) act(root);

  stage_.resize(1280, 720);
  stage_.seconds(5);
  // Pages that ask for an answer are answered before going back, since going back alone may not
  // leave them. Sixty rounds of half a second give it 30 seconds.
  for (int i = 0; i < 60 && !stage_.find("制造车间"); ++i) {
    for (const char* answer : {"保留同意", "同意并继续", "返回设置"})
      if (stage_.find(answer)) stage_.click(answer);
    root.go_back();
    stage_.seconds(0.5);
  }
  for (int i = 0; i < 5; ++i) {  // what lies over the menu
    root.go_back();
    stage_.frames(2);
  }
  // The button belongs to the settings, so its absence now and its presence after the click show
  // that the click got through to the menu.
  EXPECT_FALSE(stage_.find("应用设置"));
  stage_.click("设置");
  EXPECT_TRUE(stage_.find("应用设置"));
}

// Range leaves out its end: the seeds are 1 to 6, and 2, 4 and 6 have the phone.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomPlayer, testing::Range(1, 7));

}  // namespace
}  // namespace tess
