// Pages are rebuilt from inside their own controls' handlers all the time.

#include <gtest/gtest.h>

#include "engine/ui/controls/color_button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/number_field.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/controls/slider.hpp"
#include "engine/ui/stage.hpp"

namespace tess {
namespace {

// What begins must end, once.
struct Brackets {
  int opened = 0, closed = 0;
};

// A page whose controls replace the whole page when they change. The counters live in the form and
// not in the column, so they outlast each rebuild and can tell whether a control that was removed
// in the middle of a gesture still reported its end.
class Form : public Scroll {
 public:
  int rebuilt = 0, way = 0;
  Brackets slider, picker, press, menu;

  void rebuild() {
    ++rebuilt;
    // Odd turns hide the old column and free it later, even turns free it at once, while one of
    // its own signals may still be running. The first build finds no column.
    if (auto* old = first<Column>()) {
      if (way % 2) old->set_visible(false);
      way % 2 ? call_later(old, &Node::free) : old->free();
    }
    ++way;
    auto& column = add<Column>("column");
    auto& button = column.add<Button>("button", "重建");
    button.went_down.connect(this, [this] { ++press.opened; });
    button.went_up.connect(this, [this] { ++press.closed; });
    button.pressed.connect(this, &Form::rebuild);
    auto& range = column.add<Slider>("slider");
    range.grabbed.connect(this, [this] { ++slider.opened; });
    range.released.connect(this, [this] { ++slider.closed; });
    range.changed.connect(this, &Form::rebuild);
    auto& number = column.add<NumberField>("number");
    number.changed.connect(this, &Form::rebuild);
    auto& color = column.add<ColorButton>("color");
    color.opened.connect(this, [this] { ++picker.opened; });
    color.closed.connect(this, [this] { ++picker.closed; });
    color.changed.connect(this, &Form::rebuild);
    auto& text = column.add<TextField>("text");
    text.changed.connect(this, &Form::rebuild);
    auto& option = column.add<OptionPicker>("option");
    option.set_entries({"甲", "乙", "丙"});
    // The menu is watched through its own signals, because choosing an entry rebuilds the page
    // while the menu is closing.
    option.menu().about_to_show.connect(this, [this] { ++menu.opened; });
    option.menu().closed.connect(this, [this] { ++menu.closed; });
    option.chosen.connect(this, &Form::rebuild);
    while (column.children().size() < 60) column.add<Button>({}, "填充");
  }

 private:
  void ready() override { rebuild(); }
};

class Rebuild : public ::testing::Test {
 protected:
  // Frames have to run before the first gesture, as the places of the controls come from the
  // layout.
  Rebuild() {
    form.fill_parent();
    stage.frames(2);
  }

  // The press leaves its mark before the handler rebuilds, and goes on afterwards.
  void press(const Vec2& at, bool finger) {
    if (finger)
      stage.touch(0, at);
    else
      stage.mouse_down(at);
  }
  void move(const Vec2& at, bool finger) {
    if (finger)
      stage.drag(0, at);
    else
      stage.mouse(at);
  }
  void end(const Vec2& at, bool finger) {
    // A finger is lifted where it last was, so the place counts for the mouse alone.
    if (finger)
      stage.lift(0);
    else
      stage.mouse_up(at);
  }
  void click(const Vec2& at, bool finger) {
    press(at, finger);
    end(at, finger);
  }

  Stage stage{160, 90};
  // Made by the stage, which therefore has to be declared before it.
  Form& form = stage.add<Form>("form");
};

TEST_F(Rebuild, SurvivesItsOwnHandlers) {
  // Each way must cause at least one rebuild, and looks its controls up by name again, since those
  // of the round before are gone.
  const std::vector<std::function<void(bool)>> ways = {
      [&](bool finger) { click(stage.place("button"), finger); },
      [&](bool finger) {  // goes on dragging what is no more
        // Taken once before the press: after the first move the name would lead to the new slider.
        const auto at = stage.place("slider");
        press(at, finger);
        move(at + Vec2(60, 0), finger);
        move(at + Vec2(120, 0), finger);
        end(at + Vec2(120, 0), finger);
      },
      [&](bool finger) {  // holds the arrow down far beyond the rebuild
        const auto at = Vec2(stage.find("number")->screen_rect().high.x - 8, stage.place("number").y - 8);
        press(at, finger);
        stage.frames(30);
        end(at, finger);
      },
      [&](bool finger) {
        click(stage.place("color"), finger);
        const auto at = stage.find("picker")->screen_rect().low + Vec2(60, 60);
        press(at, finger);
        move(at + Vec2(30, 0), finger);
        end(at, finger);
      },
      [&](bool finger) {
        click(stage.place("text"), finger);
        // The first letter already rebuilds the page, so the second arrives when its field is gone
        // or hidden.
        stage.type("铁");
        stage.type("壁");
      },
      [&](bool finger) {
        click(stage.place("option"), finger);
        click(stage.find("menu")->screen_rect().low + Vec2(40, 30), finger);
      },
      [&](bool) {  // the same by keys alone
        stage.find("button")->grab_focus();
        stage.key(KeyCode::ENTER);
        // The key before has rebuilt the page, so the focus must be given anew.
        stage.find("slider")->grab_focus();
        stage.key(KeyCode::RIGHT);
        stage.find("option")->grab_focus();
        stage.key(KeyCode::SPACE);
        stage.key(KeyCode::DOWN);
        stage.key(KeyCode::ENTER);
      }};
  for (int round = 0; form.rebuilt < 1000 && round < 1200; ++round) {
    const int before = form.rebuilt;
    const auto way = std::size_t(round) % ways.size();
    // Seven rounds go by mouse, the next seven by finger. Round 9 is way 2, the number field, and
    // 9 / 7 = 1 makes it a finger.
    ways[way](round / int(ways.size()) % 2 == 1);
    ASSERT_GT(form.rebuilt, before) << "way " << way;
    ASSERT_EQ(stage.interface().focused() == nullptr || stage.interface().focused()->in_tree(), true);
  }
  // Ends whatever is still open before the counts are compared; the form itself stays, and its
  // counters with it.
  form.free_children();
  for (const auto* brackets : {&form.slider, &form.picker, &form.press, &form.menu}) {
    // Without this, a signal that never fired would pass as 0 equal to 0.
    EXPECT_GT(brackets->opened, 0);
    EXPECT_EQ(brackets->opened, brackets->closed);
  }
}

TEST_F(Rebuild, DialogMayFreeItselfAndItsOpener) {
  // Ways 0 and 1 confirm by the button, 2 and 3 cancel by Escape; the odd ones free the page at
  // once, the even ones by a deferred call.
  for (int way = 0; way < 4; ++way) {
    auto& page = stage.add<Control>("page");
    auto& dialog = page.add<Dialog>("dialog");
    // Turns false once the page is freed, which a plain reference could not tell.
    const Handle<Control> watched = &page;
    auto end = [&page, way] { way % 2 ? page.free() : call_later(&page, &Node::free); };
    dialog.confirmed.connect(end);
    dialog.cancelled.connect(end);
    dialog.open_centered({300, 120});
    stage.frames();
    if (way < 2)
      stage.click("确定");
    else
      stage.key(KeyCode::ESCAPE);
    // No frame runs in between, so even the deferred call must be done when click or key returns.
    EXPECT_FALSE(watched) << way;
  }
}

}  // namespace
}  // namespace tess
