/*
 * Plays a user's mouse, fingers and keyboard against real controls on a headless stage and checks
 * who gets each event. Input goes to the controls first; what none of them takes ends at a camera
 * node, whose counters show whether something slipped through or was counted twice. Buttons made
 * by the fixture count their presses by name. Controls have a place only after a frame has laid
 * them out, so the tests run frames between building a page and pointing at it. Many expectations
 * build on the counts left by the steps before them, so their order matters.
 */
#include "engine/ui/interface.hpp"

#include <gtest/gtest.h>

#include "engine/core/run_facts.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/number_field.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/controls/simple.hpp"
#include "engine/ui/controls/slider.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "engine/ui/layer.hpp"
#include "engine/ui/stage.hpp"

namespace tess {
namespace {

// Turns while the pointer is dragged over what no control has taken.
class Camera : public Node {
 public:
  double turned = 0;
  int presses = 0, keys = 0;

 private:
  void late_input(InputEvent& event) override {
    if (event.clicked() || event.kind == InputEvent::TOUCH_DOWN) ++presses;
    if (event.kind == InputEvent::KEY && event.pressed) ++keys;
    // Fingers also produce emulated mouse motion. It is left out here because the touch drag below
    // adds the same way already.
    if (event.kind == InputEvent::MOUSE_MOTION && !event.emulated && tree()->input().held(MouseButton::LEFT))
      turned += event.moved.x;
    if (event.kind == InputEvent::TOUCH_DRAG) turned += event.moved.x;
  }
};

class InterfaceTest : public ::testing::Test {
 protected:
  // Makes a button at a fixed rectangle, measured from the corner of its parent. Its name serves
  // as its text, as its key in `pressed` and as what the stage finds it by. The handler keeps its
  // own copy of the name, since a string_view may end before the button does.
  Button& button(Node& parent, std::string_view name, const Rect& rect) {
    auto& made = parent.add<Button>(name, name);
    made.place({}, {rect.low.x, rect.low.y, rect.high.x, rect.high.y});
    made.pressed.connect(&made, [this, name = std::string(name)] { ++pressed[name]; });
    return made;
  }

  Stage stage{1280, 720, Window::Kind::HEADLESS};
  Camera& camera = stage.add<Camera>("camera");
  // Asking for a name that was never pressed gives 0.
  std::map<std::string, int> pressed;
};

TEST_F(InterfaceTest, FingersAreIndependentAndCountOnce) {
  auto& fire = button(stage.tree().top(), "fire", {{900, 500}, {1000, 600}});
  int down = 0, up = 0;
  fire.went_down.connect([&] { ++down; });
  fire.went_up.connect([&] { ++up; });
  auto& scroll = stage.add<Scroll>("scroll");
  scroll.place({}, {0, 0, 300, 200});
  auto& column = scroll.add<Column>("column");
  for (int i = 0; i < 20; ++i)
    column.add<Button>("entry", "entry").pressed.connect([&] { ++pressed["entry"]; });
  stage.frames(2);

  // This finger rests on the button until the end, while another one clicks and scrolls elsewhere.
  stage.touch(0, stage.place("fire"));
  // Moving 10 units is still a click and presses the entry; moving 13 scrolls and presses nothing,
  // so the count stays at 1 in both rounds. The small step back before lifting must not turn a
  // scroll into a click again.
  for (double way : {10.0, 13.0}) {  // a click, then a scroll
    const Vec2 at{100, 115};
    stage.touch(1, at);
    stage.drag(1, at - Vec2(0, way));
    stage.drag(1, at - Vec2(0, way - 1));
    stage.lift(1);
    EXPECT_EQ(pressed["entry"], 1);
    EXPECT_EQ(scroll.offset().y > 0, way > 11);
  }
  const double before = scroll.offset().y;
  stage.wheel({100, 115}, -1);  // over a button
  EXPECT_GT(scroll.offset().y, before);
  // All that the second finger did has neither released the first button nor pressed it twice.
  EXPECT_EQ(down, 1);
  EXPECT_EQ(up, 0);
  stage.lift(0);
  EXPECT_EQ(up, 1);
  EXPECT_EQ(pressed["fire"], 1);
  EXPECT_EQ(camera.presses, 0);
}

TEST_F(InterfaceTest, CameraDragCrossesButtons) {
  auto& crossed = button(stage.tree().top(), "button", {{200, 100}, {300, 200}});
  int entered = 0;
  crossed.pointer_entered.connect([&] { ++entered; });
  stage.frames();
  stage.mouse_down({100, 150});
  // The drag starts on empty ground, so the camera keeps it even above the button, which does not
  // light up either. From 100 to 350 and back to 250 makes 150 in all.
  for (double x : {150.0, 250.0, 350.0}) stage.mouse({x, 150});
  stage.mouse({250, 150});
  EXPECT_EQ(entered, 0);
  stage.mouse_up({250, 150});
  EXPECT_EQ(camera.turned, 150);
  EXPECT_EQ(pressed["button"], 0);

  stage.touch(2, {100, 150});
  stage.drag(2, {250, 150});
  stage.lift(2);
  // Another 150 by finger. If its emulated mouse motion counted too, this would be 450.
  EXPECT_EQ(camera.turned, 300);
  EXPECT_EQ(pressed["button"], 0);
}

TEST_F(InterfaceTest, TheTopmostGetsThePointer) {
  auto& low = stage.add<Layer>("low", 1);
  auto& high = stage.add<Layer>("high", 7);
  const Rect place{{100, 100}, {200, 200}};
  button(high, "above", place);
  button(low, "below", place);
  stage.frames();
  stage.click({150, 150});
  EXPECT_EQ(pressed["above"], 1);
  high.set_visible(false);
  stage.click({150, 150});
  EXPECT_EQ(pressed["below"], 1);
  high.set_visible(true);
  // Visible but ignoring touch, the upper button lets the press fall through to the layer below.
  high.child<Control>("above")->set_touch(Touch::IGNORE);
  stage.click({150, 150});
  EXPECT_EQ(pressed["below"], 2);

  // Modal: nothing behind it gets pointer or keys, and the focus comes back.
  low.child<Control>("below")->grab_focus();
  auto& dialog = low.add<Dialog>("dialog");
  // The finger goes down on "below" and is lifted after the dialog has opened, which must not
  // count as a press.
  stage.touch(0, {150, 150});  // a press that it interrupts means nothing either
  dialog.open_centered({300, 120});
  stage.lift(0);
  high.child<Control>("above")->set_visible(false);
  stage.frames();
  // The dialog is 300 × 120 in the middle of the window, so this point lies outside it, right on
  // the button that it blocks.
  stage.click({150, 150});
  stage.key(KeyCode::W);
  EXPECT_EQ(pressed["below"], 2);
  EXPECT_EQ(camera.presses + camera.keys, 0);
  stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(dialog.is_open());
  EXPECT_TRUE(low.child<Control>("below")->has_focus());
}

TEST_F(InterfaceTest, WhatDecoratesAButtonTakesNoPressFromIt) {
  auto& card = button(stage.tree().top(), "card", {{100, 100}, {300, 200}});
  card.add<ColorRect>("picture").place({0, 0, 0, 0}, {10, 10, 90, 90});
  card.add<Panel>("panel").place({0, 0, 0, 0}, {110, 10, 190, 50});
  // A button inside a button is more than decoration: it keeps its press, and the count of the
  // card stays at 2.
  button(card, "more", {{110, 60}, {190, 90}});
  stage.frames();
  for (const char* place : {"picture", "panel"}) {
    stage.click(place);
    EXPECT_TRUE(card.hovered());
  }
  EXPECT_EQ(pressed["card"], 2);
  stage.click("more");
  EXPECT_EQ(pressed["card"], 2);
  EXPECT_EQ(pressed["more"], 1);
}

TEST_F(InterfaceTest, PressesEndWhereTheyBegan) {
  auto& lever = button(stage.tree().top(), "lever", {{100, 100}, {200, 200}});
  stage.frames();
  stage.mouse_down({150, 150});
  stage.mouse({400, 400});
  stage.mouse_up({400, 400});
  EXPECT_EQ(pressed["lever"], 0);
  stage.mouse_down({150, 150});
  stage.mouse({400, 400});
  // The press is still alive although the pointer has been elsewhere; where it is released
  // decides.
  stage.mouse({160, 160});
  stage.mouse_up({160, 160});
  EXPECT_EQ(pressed["lever"], 1);

  // Hidden, disabled or paused in the middle of a press: it is over.
  int ups = 0;
  lever.went_up.connect([&] { ++ups; });
  // Pairs of what breaks a press and what repairs the button again, so that the next round starts
  // with a working one.
  const std::vector<std::pair<std::function<void()>, std::function<void()>>> breaks = {
      {[&] { lever.set_visible(false); }, [&] { lever.set_visible(true); }},
      {[&] { lever.set_disabled(true); }, [&] { lever.set_disabled(false); }},
      {[&] { lever.set_mode(Mode::DISABLED); }, [&] { lever.set_mode(Mode::INHERIT); }},
      {[&] { stage.tree().notify(Notice::FOCUS_LOST); }, [] {}}};
  for (std::size_t i = 0; i < breaks.size(); ++i) {
    stage.mouse_down({150, 150});
    breaks[i].first();
    stage.frames();
    // The button comes up as soon as it is broken, once each time: 1 after the first break, 4
    // after the last.
    EXPECT_EQ(ups, int(i) + 1) << i;
    breaks[i].second();
    // Letting go over the repaired button must not finish the press from before, so the count
    // remains 1.
    stage.mouse_up({150, 150});
    EXPECT_EQ(pressed["lever"], 1) << i;
  }
}

TEST_F(InterfaceTest, KeysMoveTheFocusAndPress) {
  auto& grid = stage.add<Grid>("grid", 2);
  // Two columns put a and b above c and d, and b is disabled. Tab therefore goes from a to c,
  // Right leads to d, and Up finds no usable neighbour in b.
  for (const char* name : {"a", "b", "c", "d"}) button(grid, name, {});
  static_cast<Button*>(grid.child("b"))->set_disabled(true);
  stage.frames();
  auto focused = [&] { return stage.interface().focused() ? stage.interface().focused()->name() : ""; };
  stage.key(KeyCode::TAB);
  EXPECT_EQ(focused(), "a");
  stage.key(KeyCode::TAB);
  EXPECT_EQ(focused(), "c");
  stage.key(KeyCode::RIGHT);
  EXPECT_EQ(focused(), "d");
  stage.key(KeyCode::UP);
  EXPECT_NE(focused(), "b");
  // Shift and Tab go backwards. Wherever the focus lands, Space must press that very button.
  stage.key(KeyCode::TAB, false, true);
  stage.key(KeyCode::SPACE);
  EXPECT_EQ(pressed[focused()], 1);
  // Held down, Enter acts once.
  stage.key_down(KeyCode::ENTER);
  // The second argument marks a repeat, as a held key sends it.
  stage.key_down(KeyCode::ENTER, true);
  stage.key_up(KeyCode::ENTER);
  EXPECT_EQ(pressed[focused()], 2);
}

TEST_F(InterfaceTest, KeysReachWhatTheMouseReaches) {
  auto focused = [&] { return stage.interface().focused() ? stage.interface().focused()->name() : ""; };
  const Rect place{{100, 100}, {200, 200}}, beside{{300, 100}, {400, 200}};
  auto& page = stage.add<Layer>("page", 1);
  button(page, "save", place);
  button(page, "open", beside);
  // Covers the page with a shade and two buttons at the very same places, so a press that goes to
  // the wrong layer shows in the counts.
  auto open = [&]() -> Layer& {
    auto& layer = stage.add<Layer>("overlay", 8);
    layer.add<ColorRect>("shade").fill_parent();
    button(layer, "cancel", place);
    button(layer, "apply", beside);
    return layer;
  };
  stage.frames();

  // By keys: the focus goes into what opens, stays there, and comes back.
  page.child<Control>("open")->grab_focus();
  auto& opened = open();
  // The wish is kept but not granted while the overlay is up. It comes true when the overlay goes,
  // which is why the focus ends on "save" and not on "open".
  page.child<Control>("save")->grab_focus();  // the page below may ask for it meanwhile
  stage.key(KeyCode::ENTER);
  for (int i = 0; i < 5; ++i) {
    stage.key(KeyCode::TAB);
    stage.key(KeyCode::ENTER);
  }
  // One Enter before the loop and five within it. Tab went round inside the overlay, or some of
  // them would have pressed the page.
  EXPECT_EQ(pressed["cancel"] + pressed["apply"], 6);
  EXPECT_EQ(pressed["save"] + pressed["open"], 0);
  opened.free();
  stage.frames();
  EXPECT_EQ(focused(), "save");

  // By mouse: nobody presses what he did not choose.
  stage.click("open");
  auto& again = open();
  // After a click no button is focused in what opens, so Enter does nothing and the sum stays at
  // 6. The first arrow key then brings the focus in.
  stage.key(KeyCode::ENTER);
  EXPECT_EQ(pressed["cancel"] + pressed["apply"], 6);
  stage.key(KeyCode::DOWN);
  EXPECT_EQ(focused(), "cancel");
  again.free();
  stage.frames();
  EXPECT_EQ(focused(), "open");

  // Rebuilt while it has the focus.
  page.free_children();
  // The two have changed places, so the focus can only have been found again by name.
  button(page, "save", beside);
  button(page, "open", place);
  stage.frames();
  EXPECT_EQ(focused(), "open");

  // Over a running game the keys play, until something covers it.
  auto& display = stage.add<Layer>("display", 2);
  // Buttons on this layer leave the keys to the game, even right after a click: Space below moves
  // the camera's count and does not press "fire" again.
  display.leave_keys();
  button(display, "fire", place);
  auto& chat = stage.add<Layer>("chat", 12).add<TextField>("chat");
  chat.place({}, {0, 0, 90, 40});
  stage.frames();
  stage.click("fire");
  const int played = camera.keys;
  for (KeyCode key : {KeyCode::SPACE, KeyCode::TAB, KeyCode::UP}) stage.key(key);
  EXPECT_EQ(pressed["fire"], 1);
  EXPECT_EQ(camera.keys, played + 3);
  stage.click("chat");
  stage.type("w");
  EXPECT_EQ(chat.text(), "w");
  open();
  stage.key(KeyCode::TAB);
  // Neither the letter typed into the chat nor the Tab under the overlay reached the camera.
  EXPECT_EQ(camera.keys, played + 3);
}

TEST_F(InterfaceTest, EditsText) {
  auto& field = stage.add<TextField>("field");
  field.place({}, {0, 0, 300, 40});
  field.set_limit(6);
  field.grab_focus();
  stage.frames();
  std::string told, sent;
  field.changed.connect([&](const std::string& text) { told = text; });
  field.submitted.connect([&](const std::string& text) { sent = text; });
  stage.type("装甲\n厚度 12345");
  // The line break becomes a space, and the limit cuts after six characters. It counts characters
  // and not bytes, for each of the Chinese ones takes three.
  EXPECT_EQ(field.text(), "装甲 厚度 ");
  EXPECT_EQ(told, field.text());
  stage.key(KeyCode::BACKSPACE);
  // With Ctrl the cursor jumps a whole word, to just before 厚.
  stage.key(KeyCode::LEFT, true);
  stage.type("九");
  EXPECT_EQ(field.text(), "装甲 九厚度");
  // Shift and Home select from the cursor to the start, 装甲 九, and the next letter replaces all of
  // it.
  stage.key(KeyCode::HOME, false, true);
  stage.type("x");
  EXPECT_EQ(field.text(), "x厚度");
  stage.key(KeyCode::A, true);
  stage.key(KeyCode::DELETE);
  EXPECT_EQ(field.text(), "");
  // These bytes are not valid UTF-8 and must leave no trace, so "ok" is all that gets submitted.
  stage.type("\xff\xfe");
  stage.type("ok");
  EXPECT_EQ(camera.keys, 0);
  stage.key(KeyCode::ENTER);
  EXPECT_EQ(sent, "ok");
  EXPECT_FALSE(field.has_focus());
  // Text set by the program is not reported as a change; `told` keeps what was typed last.
  field.set_text("silent");
  EXPECT_EQ(told, "ok");
}

TEST_F(InterfaceTest, AFingerOnATextScrollsThePageUnlessItMovesSideways) {
  auto& scroll = stage.add<Scroll>("scroll");
  scroll.place({}, {0, 0, 200, 200});
  auto& column = scroll.add<Column>("column");
  auto& text = column.add<TextField>("text", "铁壁 铁壁 铁壁");
  auto& number = column.add<NumberField>();
  number.set_value(5);
  text.set_minimum_size({0, 60});
  number.set_minimum_size({0, 60});
  column.add<Control>("rest").set_minimum_size({0, 600});
  stage.frames();
  for (const Vec2& from : {Vec2(60, 30), Vec2(60, 90), Vec2(172, 80)}) {  // the last on an arrow
    stage.touch(0, from);
    // Five moves of 10 units upwards, begun on a text, on a number and on its arrow. Each time the
    // page scrolls, and the control below the finger neither takes the focus nor changes its
    // value.
    for (int i = 1; i <= 5; ++i) stage.drag(0, from - Vec2(0, 10.0 * i));
    stage.lift(0);
    EXPECT_GT(scroll.offset().y, 20) << from.y;
    EXPECT_FALSE(stage.interface().focused()) << "no keyboard comes up";
    scroll.set_offset({0, 0});
    stage.frames(60);
  }
  EXPECT_EQ(number.value(), 5);

  stage.touch(0, {60, 30});
  // 50 units sideways against 2 down make this a selection within the text, which the typed letter
  // then replaces.
  stage.drag(0, {10, 32});
  stage.drag(0, {1, 32});
  stage.lift(0);
  stage.type("x");
  EXPECT_LT(text.text().size(), std::string("铁壁 铁壁 铁壁").size()) << "what was selected is replaced";
  stage.tap({60, 90});
  EXPECT_TRUE(number.field().has_focus());
  // A short tap on the arrow does count, unlike the drag that began there.
  stage.tap({172, 75});
  EXPECT_EQ(number.value(), 6);
}

// Each has at least 44 units, but none from its neighbour.
TEST_F(InterfaceTest, AFingerMeansTheSmallControlBesideIt) {
  auto& page = stage.add<Scroll>("page");
  page.place({}, {0, 0, 300, 300});
  auto& area = page.add<Control>("area");
  area.set_touch(Touch::IGNORE);
  button(area, "number", {{200, 0}, {300, 44}});
  auto& slider = area.add<Slider>("slider");
  slider.place({}, {0, 44, 300, 81});
  area.add<Label>("title", "title").place({}, {0, 0, 200, 44});
  const Button& next = button(area, "next", {{0, 88}, {300, 110}});
  stage.frames();
  const double end = 88 + next.size().y;
  // The test needs a button that is lower than a finger's 44 units; with a taller one the taps
  // beyond its edge would mean nothing.
  ASSERT_LT(next.size().y, 41);

  // The slider covers 44 to 81 and "next" begins at 88. In the gap the nearer one wins: 83 is the
  // slider's and 87 belongs to "next". At 43 "number" keeps what lies within it, yet at x = 100
  // the slider reaches up to 39, because a mere title is there. Ten units below "next" is too far.
  const struct {
    Vec2 at;
    const char* meant;
  } TAPS[]{{{250, 43}, "number"}, {{250, 45}, "slider"}, {{250, 83}, "slider"},    {{100, 39}, "slider"},
           {{100, 20}, ""},       {{250, 87}, "next"},   {{100, end + 3}, "next"}, {{100, end + 10}, ""}};
  for (const auto& [at, meant] : TAPS) {
    pressed.clear();
    slider.set_value(0);
    stage.tap(at);
    EXPECT_EQ(slider.value() > 0, meant == std::string("slider")) << at.x << "," << at.y;
    for (const char* name : {"number", "next"})
      EXPECT_EQ(pressed[name], meant == std::string(name)) << name << " at " << at.x << "," << at.y;
    // Clicked at the same point, nothing beyond the edges is pressed, so the count of "next" stays
    // as the tap left it.
    stage.click(at);  // a mouse points exactly
    EXPECT_EQ(pressed["next"], meant == std::string("next"));
  }
}

TEST_F(InterfaceTest, NumbersHaveKeysForFingers) {
  // Acts as a phone for as long as this object lives, so later tests are not affected.
  const FeatureSwitch phone("mobile", true);
  auto& number = stage.add<NumberField>("number");
  number.set_value(5);
  stage.frames();
  const Vec2 end = number.size();
  ASSERT_GE(end.y, 44);
  // Two keys lie side by side at the right end, the outer one adding and the inner one taking
  // away: 5, 6, 7, then back to 6 and 5. The taps at 43 and 46 sit on both sides of the border
  // between them.
  for (const auto& [from_right, value] : {std::pair{2, 6}, {43, 7}, {46, 6}, {86, 5}}) {
    stage.tap({end.x - from_right, 2});
    EXPECT_EQ(number.value(), value) << from_right;
  }
}

// On a slow machine all of it arrives in one frame.
TEST_F(InterfaceTest, ANumberGivesWayHoweverQuicklyAnotherIsTyped) {
  auto& number = stage.add<NumberField>("number");
  number.place({}, {0, 0, 200, 60});
  number.set_value(5);
  stage.frames();
  // All five events are sent before the next frame. The click must already have selected the old
  // number when the digit comes, or the result would hold both 5 and 7.
  for (const InputEvent& event :
       {mouse_event({60, 30}, MouseButton::LEFT, true), mouse_event({60, 30}, MouseButton::LEFT, false),
        text_event("7"), key_event(KeyCode::ENTER), key_event(KeyCode::ENTER, false)})
    stage.tree().send(event);
  stage.frames();
  EXPECT_EQ(number.value(), 7);
}

TEST_F(InterfaceTest, SliderStepsAndKeepsOddValues) {
  auto& slider = stage.add<Slider>("slider");
  slider.place({}, {0, 0, 212, 22});
  slider.set_range(0.75, 1.5, 0.05);
  // Not a multiple of the step, and kept as it is: steps apply to what the player does, not to
  // what the program sets.
  slider.set_value(1.0123);
  stage.frames();
  EXPECT_EQ(slider.value(), 1.0123);
  std::vector<double> values;
  std::vector<bool> ends;
  slider.changed.connect([&](double value) { values.push_back(value); });
  slider.released.connect([&](bool changed) { ends.push_back(changed); });
  // So near the right end the pointer means the last step, 0.75 + 15 × 0.05 = 1.5.
  stage.click({206, 11});
  ASSERT_EQ(values.size(), 1u);
  EXPECT_DOUBLE_EQ(values[0], 1.5);
  stage.click({206, 11});
  // The second click finds the slider at 1.5 already, so its release reports that nothing has
  // changed.
  EXPECT_EQ(ends, (std::vector<bool>{true, false}));
}

}  // namespace
}  // namespace tess
