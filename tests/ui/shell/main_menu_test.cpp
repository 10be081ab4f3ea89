#include "ui/shell/main_menu.hpp"

#include <gtest/gtest.h>

#include "engine/ui/stage.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

struct FakeShowcase : Showcase {
  // Shared by all instances, so the fixture sets it to zero before each test.
  static inline int made = 0;
  Rect area;
  FakeShowcase() { ++made; }
  void preview(const Dict&) override {}
  void set_framing(const Rect& where) override { area = where; }
};

class Menu : public testing::Test {
 protected:
  Menu() {
    FakeShowcase::made = 0;
    Screens::showcase = [] { return std::make_unique<FakeShowcase>(); };
  }
  ~Menu() override {
    Screens::showcase = nullptr;
    Graphics::tier = Graphics::MEDIUM;
    Graphics::safe_mode = false;
  }
  UserFolder folder;
  Stage stage{1280, 720, Window::Kind::HEADLESS};
};

TEST_F(Menu, TheVehicleIsBuiltAnewOnlyWhenItWouldLookDifferent) {
  auto& menu = stage.add<MainMenu>();
  EXPECT_EQ(FakeShowcase::made, 0) << "the menu comes first";
  stage.frames(2);
  EXPECT_EQ(FakeShowcase::made, 1);
  EXPECT_GT(menu.first<FakeShowcase>()->area.low.x, 330);

  // The first round keeps the tier, and the vehicle stays. The second raises it, which gives one
  // rebuild and a total of 2.
  for (auto tier : {Graphics::MEDIUM, Graphics::HIGH}) {
    stage.click("设置");
    Graphics::tier = tier;  // as applying does
    menu.go_back();
    stage.frames();
  }
  EXPECT_EQ(FakeShowcase::made, 2);
}

TEST_F(Menu, StandsAsideForTheQualityTest) {
  auto& menu = stage.add<MainMenu>();
  menu.suspend_for_quality_test();  // before the vehicle was built
  stage.frames(5);
  EXPECT_EQ(FakeShowcase::made, 0);
  EXPECT_EQ(stage.find("设置"), nullptr);
  // Builds the vehicle at once, without waiting for a frame.
  menu.resume_from_quality_test(false);
  EXPECT_EQ(FakeShowcase::made, 1);
  stage.frames();
  stage.click("设置");
  EXPECT_TRUE(stage.find("应用设置"));
}

TEST_F(Menu, StaysPlainInSafeMode) {
  Graphics::safe_mode = true;
  stage.add<MainMenu>();
  stage.frames(5);
  EXPECT_EQ(FakeShowcase::made, 0);
}

}  // namespace
}  // namespace tess
