/*
 * Checks the shared widgets: letter sizes, icons, the name dialog, cards and messages. Each test
 * builds them in a root frame on a headless stage and reads back sizes, pixels or text. The letter
 * scale outlives a stage, so the fixture resets it after each test.
 */
#include <gtest/gtest.h>

#include "engine/core/text.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "engine/ui/stage.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {
namespace {

class Toolkit : public testing::Test {
 protected:
  ~Toolkit() override { UI::apply_scale(1, 1); }
  double letters(const Control& control) { return control.look(Look::FONT_SIZE); }

  Stage stage{1280, 720, Window::Kind::HEADLESS};
  ScreenFrame& frame = UI::root(stage.tree().top());
};

TEST_F(Toolkit, LettersFollowThePlayersChoice) {
  auto& title = UI::label(frame, "标题", 23);
  auto& small = UI::label(frame, "说明", 13);
  auto& plain = frame.add<Label>({}, "其他");
  auto& fixed = frame.add<Label>({}, "固定");
  fixed.set(Look::FONT_SIZE, 20);

  // The first number picks the letter size, the second the scale of the whole window, here 1.1.
  UI::apply_scale(2, 2);
  EXPECT_EQ(stage.window().content_scale(), 1.1);
  EXPECT_EQ(letters(title), 26);
  EXPECT_EQ(letters(plain), 18);
  // A size set by hand on a label does not follow the choice, while labels made later do.
  EXPECT_EQ(letters(fixed), 20);
  EXPECT_EQ(letters(UI::label(frame, "后来", 23)), 26);
  UI::apply_scale(0, 2);
  EXPECT_EQ(letters(small), 11);
  EXPECT_EQ(letters(title), 20);
}

TEST_F(Toolkit, EveryIconIsDrawnOnce) {
  const auto keys = UI::glyph_keys();
  EXPECT_EQ(keys.size(), 41u);
  for (auto key : keys) {
    const Image image = UI::icon(key)->image();
    EXPECT_EQ(Vec2(image.width(), image.height()), Vec2(40, 40));
    int drawn = 0, at_edge = 0;
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 40; ++x) {
        // Pixels more than half opaque count as drawn. Ink on the outermost row or column would
        // mean that the shape runs over its 40 × 40 picture.
        const bool ink = image.pixel(x, y).a > 0.5;
        drawn += ink;
        at_edge += ink && (x == 0 || y == 0 || x == 39 || y == 39);
      }
    EXPECT_GT(drawn, 20) << key;
    EXPECT_EQ(at_edge, 0) << key << " is cut off";
  }
  // The same picture is handed out again, not a second copy.
  EXPECT_EQ(UI::icon("save"), UI::icon("save"));
}

TEST_F(Toolkit, NamesAreTakenWithoutTheSpacesAroundThem) {
  std::string taken;
  UI::vehicle_name_dialog(frame, "铁壁", [&](const std::string& name) { taken = name; });
  stage.frames();
  auto& field = *stage.tree().top().find<TextField>("name");
  auto& dialog = *field.above<Dialog>();
  stage.type("   ");
  EXPECT_TRUE(dialog.confirm_button().disabled());
  stage.key(KeyCode::ENTER);
  EXPECT_TRUE(dialog.is_open());
  // The three spaces from before, one more and 20 characters fill the limit of 24. The other ten
  // are dropped, and without the spaces 20 remain.
  stage.type(" 一二三四五六七八九十一二三四五六七八九十一二三四五六七八九十");
  EXPECT_EQ(Text::length(field.text()), 24u);
  stage.key(KeyCode::ENTER);
  EXPECT_EQ(taken, "一二三四五六七八九十一二三四五六七八九十");
  EXPECT_EQ(stage.find("重命名车辆"), nullptr);
}

TEST_F(Toolkit, CardsGrowOnlyWithTheLargestLetters) {
  // The two smaller letter sizes share one height; the largest needs 8 units more.
  for (const auto& [index, height] : {std::pair{0, 110}, {1, 110}, {2, 118}}) {
    UI::apply_scale(index, 1);
    EXPECT_EQ(UI::card(frame, "炮塔", "铸造", nullptr, {}, true).own_minimum_size().y, height);
  }
}

TEST_F(Toolkit, MessagesLieAboveWhateverTheirScreenShows) {
  auto& screen = stage.add<Node>();
  UI::root(screen, 1);
  // A shade on a higher root covers the screen, so the click on the button below succeeds only if
  // the message lies above it.
  UI::shade(UI::root(screen, 7));
  auto& dialog = UI::message(screen, "制造车间", "这一部分尚未开放，因此没有什么可以打开。请稍后再来看看。");
  stage.frames();
  EXPECT_LT(dialog.size().y, 200) << "as high as the text needs at this width";
  stage.click("关闭");
  EXPECT_FALSE(stage.find("制造车间"));
}

}  // namespace
}  // namespace tess
