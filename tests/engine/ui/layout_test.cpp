/*
 * Builds small trees of controls on a headless stage of 1280 by 720 and compares where they end up
 * with figures worked out by hand. Changes to anchors, sizes, texts and children take effect when
 * frames() runs the layout, so a test calls it between such a change and the check of a rectangle.
 * Looks, scaled screen places and an offset set by hand are read back at once, without a frame.
 */
#include <gtest/gtest.h>

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/controls/simple.hpp"
#include "engine/ui/stage.hpp"

namespace tess {

// The test library finds this through the namespace of its argument, so it has to stay in tess
// beside Rect and outside the unnamed namespace below.
void PrintTo(const Rect& rect, std::ostream* out) {
  *out << rect.low.x << ", " << rect.low.y << " .. " << rect.high.x << ", " << rect.high.y;
}

namespace {

// Counts how often it is laid out.
class Counted : public Column {
 public:
  int arranged = 0;

 protected:
  // Column still does the work after the count, so the children are placed and their resized
  // signals fire as usual.
  void arrange() override {
    ++arranged;
    Column::arrange();
  }
};

class Layout : public ::testing::Test {
 protected:
  // A box asks for nothing but a least size, so its place and any room beyond that come from the
  // parent.
  Control& box(Node& parent, const Vec2& size) {
    auto& made = parent.add<Control>("box");
    made.set_minimum_size(size);
    return made;
  }

  Stage stage{1280, 720, Window::Kind::HEADLESS};
};

TEST_F(Layout, SharesRoomInRowsAndColumns) {
  auto& row = stage.add<Row>("row");
  row.place({}, {0, 0, 310, 50});
  row.set(Look::GAP, 5);
  auto &fixed = box(row, {50, 10}), &wide = box(row, {20, 10}), &hidden = box(row, {99, 99}),
       &needy = box(row, {150, 20});
  // The hidden box takes neither room nor a gap, so 310 - 2 * 5 - 50 = 250 is left. Shared 2 to 1,
  // needy would get about 83; it takes the 150 it needs, and wide is left with 100.
  wide.expand(true, false);
  wide.set_stretch(2);
  needy.expand(true, false);
  hidden.set_visible(false);
  fixed.set_fit(Fit::FILL, Fit::END);
  wide.set_fit(Fit::CENTER, Fit::CENTER);
  stage.frames();
  EXPECT_EQ(fixed.rect(), Rect::at({0, 40}, {50, 10}));
  EXPECT_EQ(needy.rect(), Rect::at({160, 0}, {150, 50}));  // its need is more than its share
  EXPECT_EQ(wide.rect(), Rect::at({95, 20}, {20, 10}));    // in the middle of 55 … 155
  hidden.set_visible(true);
  stage.frames();
  // 50 + 20 + 99 + 150 and three gaps of 5 make 334, more than the 310 that was asked for.
  EXPECT_EQ(row.size(), Vec2(334, 99));  // grows with what it must hold
}

TEST_F(Layout, WrappedTextDecidesHeights) {
  auto& column = stage.add<Column>("column");
  column.place({}, {0, 0, 200, 0});
  column.set(Look::GAP, 0);
  auto& text = column.add<Label>("text", "装甲厚度为八十毫米倾角六十度装甲厚度为八十毫米");
  text.set_wrap(Wrap::WORDS_FIRST);
  auto& below = box(column, {0, 10});
  stage.frames();
  // At size 16, twelve of the 23 ideographs fit into 200, which gives two lines; six fit into 100,
  // which gives four.
  const double line = text.size().y / 2;
  EXPECT_EQ(below.position().y, 2 * line);
  column.place({}, {0, 0, 100, 0});
  stage.frames();
  EXPECT_EQ(below.position().y, 4 * line);
  // Text that may not be as wide as its column has the lines that it needs.
  column.place({}, {0, 0, 200, 0});
  text.set_maximum_size({100, INF});
  stage.frames();
  EXPECT_EQ(below.position().y, 4 * line);
  // A larger letter reaches all that has no size of its own, without building anything anew.
  const auto theme = std::make_shared<Theme>();
  column.set_theme(theme);
  theme->common().set(Look::FONT_SIZE, 18);
  stage.frames();
  EXPECT_GT(text.size().y, 4 * line);
}

TEST_F(Layout, ManyChangesCostOnePass) {
  auto& page = stage.add<Counted>("page");
  for (int i = 0; i < 60; ++i) page.add<Button>("button", "装甲");
  int resized = 0;
  page.child<Control>("button")->resized.connect([&] { ++resized; });
  stage.frames();
  EXPECT_EQ(page.arranged, 1);
  EXPECT_EQ(resized, 1);
  for (auto* node : page.children()) static_cast<Button*>(node)->set_text("装甲厚度");
  // The frames after the first find nothing changed and must not add a pass.
  stage.frames(3);
  EXPECT_EQ(page.arranged, 2);
  EXPECT_EQ(resized, 2);
}

TEST_F(Layout, AnchorsFollowTheParentAndGrowAsTold) {
  auto& parent = stage.add<Control>("parent");
  parent.place({0.25, 0, 1, 1}, {0, 10, -10, -10});
  auto& corner = parent.add<Control>("corner");
  corner.place({1, 1, 1, 1}, {-50, -40, -10, -10});
  corner.set_growth(Align::BEGIN, Align::CENTER);
  stage.frames();
  // An edge is its anchor times the parent's size plus its offset: 1280 * 0.25 + 0 = 320 on the
  // left, 1280 - 10 = 1270 on the right.
  EXPECT_EQ(parent.rect(), Rect({320, 10}, {1270, 710}));
  EXPECT_EQ(corner.rect(), Rect({900, 660}, {940, 690}));
  // The width grows from 40 to 60 with the right edge held at 940; the height grows from 30 to 50
  // by 10 at either end.
  corner.set_minimum_size({60, 50});
  stage.frames();
  EXPECT_EQ(corner.rect(), Rect({880, 650}, {940, 700}));

  // Drawn at half the size about its middle: pointers find it where it is seen.
  corner.set_scale(0.5, {0.5, 0.5});
  EXPECT_EQ(corner.screen_rect(), Rect({1215, 672.5}, {1245, 697.5}));
  EXPECT_EQ(corner.from_screen({1230, 685}), Vec2(30, 25));
  EXPECT_EQ(stage.interface().find({1216, 674}).control, &corner);
  EXPECT_EQ(stage.interface().find({1205, 665}).control, &parent);

  // The stage now measures 1280 / 1.25 = 1024 by 576 units, and the same anchors and offsets apply
  // to that.
  stage.window().set_content_scale(1.25);
  stage.frames();
  EXPECT_EQ(parent.rect(), Rect({256, 10}, {1014, 566}));
}

TEST_F(Layout, ScrollMakesRoomForItsBarAndFollowsTheFocus) {
  auto& scroll = stage.add<Scroll>("scroll");
  scroll.place({}, {0, 0, 200, 100});
  scroll.set(Look::BAR, 42);
  auto& column = scroll.add<Column>("column");
  column.set(Look::GAP, 0);
  for (int i = 0; i < 10; ++i) column.add<Button>("entry", "x").set_minimum_size({0, 50});
  stage.frames();
  // Ten buttons of 50 don't fit into 100, so the bar takes its 42 and 4 more from the width.
  EXPECT_EQ(column.size(), Vec2(200 - 42 - 4, 500));
  stage.key(KeyCode::TAB);
  stage.key(KeyCode::TAB, false, true);  // the last one
  // The last button spans 450 to 500, and a view of 100 has to start at 400 to show it.
  EXPECT_EQ(scroll.offset().y, 400);
  scroll.set_offset({0, 120});
  EXPECT_EQ(scroll.offset().y, 120);
  while (column.children().size() > 3) column.children().back()->free();
  stage.frames();
  // Three buttons are 150 high, so the old offset of 120 is drawn back to 150 - 100.
  EXPECT_EQ(scroll.offset().y, 50);
  column.children().back()->free();
  stage.frames();
  // Two buttons fit exactly, so the bar goes and gives its room back.
  EXPECT_EQ(column.size().x, 200);
}

TEST_F(Layout, LooksAreFoundFromTheNearestOn) {
  auto& page = stage.add<Control>("page");
  auto& button = page.add<Button>("button", "x");
  const Color red{1, 0, 0}, green{0, 1, 0}, blue{0, 0, 1};
  const auto theme = std::make_shared<Theme>();
  theme->of("Button").set(Look::TEXT, red).set(Look::GAP, 3);
  theme->of("PrimaryAction").set(Look::TEXT, green);
  page.set_theme(theme);
  EXPECT_EQ(button.look(Look::TEXT), red);
  button.set_variation("PrimaryAction");
  EXPECT_EQ(button.look(Look::TEXT), green);
  // The variation says nothing about the gap, so the entry for Button still answers.
  EXPECT_EQ(button.look(Look::GAP), 3);
  button.set(Look::TEXT, blue);
  EXPECT_EQ(button.look(Look::TEXT), blue);
  button.clear(Look::TEXT);
  EXPECT_EQ(button.look(Look::TEXT), green);
  EXPECT_EQ(button.look(Look::FONT_SIZE), 16);  // by the standard theme
}

}  // namespace
}  // namespace tess
