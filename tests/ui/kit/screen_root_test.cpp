/*
 * Checks how screens and menus fit a phone. The first tests set a safe area and a camera cutout on
 * the window and compare the resulting rectangles. The menu tests attach a large touch menu to an
 * ordinary menu button, open it by tapping, and watch both the choices it passes on and when it
 * closes.
 */
#include "ui/kit/screen_root.hpp"

#include <gtest/gtest.h>

#include "engine/core/run_facts.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/stage.hpp"
#include "ui/kit/touch_menu.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {
namespace {

// A phone of 1280 × 720 units, held on its side.
class Phone : public testing::Test {
 protected:
  // A camera in the middle of the left edge, 80 wide and 60 high.
  void put_camera_left() { stage.window().set_safe_area({{80, 0}, {1280, 690}}, {{{0, 330}, {80, 390}}}); }

  // Set before the stage is made, and in force until after it is gone.
  FeatureSwitch android{"android", true}, mobile{"mobile", true};
  Stage stage{1280, 720, Window::Kind::HEADLESS};
};

// A plain root keeps its whole frame out of the camera's strip; one made with true runs below it,
// and just the cutout rows beside the camera step aside.
TEST_F(Phone, FramesKeepClearOfTheCameraAndRowsOnlyWhereTheyMeetIt) {
  auto& page = UI::column(UI::root(stage.tree().top(), 1, 10));
  auto& wide = UI::root(stage.tree().top(), 2, 10, true);
  auto& column = UI::column(wide);
  auto& high = UI::cutout_row(column);
  high.set_minimum_size({0, 100});
  auto& beside = UI::cutout_row(column);
  beside.set_minimum_size({0, 300});
  auto &high_content = UI::column(high), &beside_content = UI::column(beside);

  put_camera_left();
  stage.seconds(0.5);  // the camera is looked for now and then
  // Margins of 10 inside the safe area: 80 + 10 = 90 on the left, 690 - 10 = 680 at the bottom.
  EXPECT_EQ(page.rect(), (Rect{{90, 10}, {1270, 680}}));
  EXPECT_EQ(column.rect(), (Rect{{10, 10}, {1270, 680}}));
  // This row ends far above the camera, which starts at 330. The next one is at least 300 high and
  // reaches down beside it, so its content begins at 88, just past the camera's edge at 80.
  EXPECT_EQ(high_content.screen_rect().low.x, 10);
  EXPECT_EQ(beside_content.screen_rect().low.x, 88);
  EXPECT_EQ(beside_content.screen_rect().high.x, 1270);

  stage.resize(720, 1280);  // upright: the whole strip is kept free again
  stage.window().set_safe_area({{0, 80}, {720, 1280}}, {{{330, 0}, {390, 80}}});
  stage.seconds(0.5);
  EXPECT_TRUE(UI::side_cutouts().empty());
  EXPECT_EQ(beside_content.screen_rect().low.x, 10);
  EXPECT_GT(column.screen_rect().low.y, 80);

  // A safe area that lies wholly off the screen is ignored.
  stage.window().set_safe_area({{2000, 2000}, {2100, 2100}});
  EXPECT_EQ(UI::safe_rect(), UI::visible_rect());
}

TEST_F(Phone, DesktopsKnowNoCutouts) {
  put_camera_left();
  // These override the fixture's switches until the test ends.
  const FeatureSwitch desktop("android", false), still("mobile", false);
  auto& column = UI::column(UI::root(stage.tree().top(), 1, 26, true));
  // No row is made here: the caller gets its own column back.
  EXPECT_EQ(&UI::cutout_row(column), &column);
  stage.frames();
  EXPECT_EQ(column.rect(), (Rect{{26, 26}, {1254, 694}}));
}

class TouchMenu : public Phone {
 protected:
  // Ids and indexes go into the same list, in the order in which they are sent. Ids start at 100,
  // so the two cannot be confused.
  TouchMenu() {
    button.place({}, {100, 100, 300, 150});
    fill({});
    button.menu().chosen.connect([this](int id) { chosen.push_back(id); });
    button.menu().chosen_index.connect([this](int index) { chosen.push_back(index); });
    UI::touch_menu(button, button.menu());
    stage.frames();
  }
  void fill(const std::set<int>& without) {
    button.menu().clear_items();
    for (int i = 0; i < 20; ++i)
      if (!without.contains(i)) button.menu().add_item("第" + std::to_string(i) + "项", 100 + i);
  }
  void open() {
    stage.tap({200, 120});
    stage.frames(2);
  }

  MenuButton& button = stage.tree().add<Layer>().add<MenuButton>("menu", "更多");
  std::vector<int> chosen;
};

TEST_F(TouchMenu, ChoosesByIdWhateverBecameOfTheItems) {
  open();
  EXPECT_TRUE(UI::menu_open(button.menu()));
  EXPECT_FALSE(button.menu().is_open()) << "the small menu stays closed";
  // Without item 1, item 2 moves up to index 1 but keeps its id 102. The open list still finds it
  // by that id.
  fill({1});
  stage.tap("第2项");
  EXPECT_EQ(chosen, (std::vector{102, 1}));
  EXPECT_FALSE(UI::menu_open(button.menu()));

  open();
  // Item 3 is still on the open list but gone from the menu: the tap closes the list and chooses
  // nothing.
  fill({1, 3});
  stage.tap("第3项");
  EXPECT_EQ(chosen.size(), 2u);
  EXPECT_FALSE(UI::menu_open(button.menu()));
}

TEST_F(TouchMenu, ScrollsWhatTheScreenCannotHold) {
  stage.window().set_safe_area({{0, 100}, {1280, 600}});
  open();
  auto& list = *stage.tree().top().below<Scroll>().front();
  // The safe area is 600 - 100 = 500 high, so twenty entries have to scroll within 402.
  EXPECT_EQ(list.size().y, 402);
  EXPECT_EQ(list.above<Panel>()->size().x, 430);
}

TEST_F(TouchMenu, GoesWithItsButtonAndOpensNothingEmpty) {
  open();
  stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(UI::menu_open(button.menu()));
  open();
  button.set_visible(false);
  EXPECT_FALSE(UI::menu_open(button.menu()));
  button.set_visible(true);
  button.set_disabled(true);
  open();
  EXPECT_FALSE(UI::menu_open(button.menu()));
  button.set_disabled(false);
  button.menu().clear_items();
  open();
  EXPECT_FALSE(UI::menu_open(button.menu()));
  // Items may be filled in at the last moment, so emptiness has to be judged after this signal.
  button.about_to_open.connect([this] { button.menu().add_item("现填的"); });
  open();
  EXPECT_TRUE(UI::menu_open(button.menu()));
}

}  // namespace
}  // namespace tess
