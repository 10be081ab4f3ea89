// Somebody who presses anything at any time, with mouse and fingers, on the pages, on the vehicle and
// while dialogs are open: nothing breaks, the design can always be loaded again, and undo brings it back.
//
//   CLICKER_PRESSES=5000 CLICKER_SEED=3 CLICKER_SAMPLE=all CLICKER_PAGE=hull CLICKER_LOG=1
//
// Without them it is short: a few presses on every sample, and on an empty hull ("blank").

#include <cstdlib>
#include <iostream>

#include "engine/core/json.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/color_button.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/file_dialog.hpp"
#include "engine/ui/controls/slider.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "workshop/editor/pages.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

// A variable that is set but empty counts as set, and the usual text is then not used.
std::string setting(const char* name, const char* usual) {
  const char* text = std::getenv(name);
  return text ? text : usual;
}

// Every choice is drawn from one seeded generator, so one more or one less draw anywhere shifts
// all the presses after it.
class ClickerTest : public Shop {
 protected:
  void work_on(const std::string& name, const Dict& design, int presses) {
    const std::string only = setting("CLICKER_PAGE", "");
    enter(design, only.empty() ? any_page() : only);
    std::string done;
    // The last design that passed the checks of a press. When a later one can't be loaded, blame()
    // looks for the field that differs from this.
    Dict sound = shop->design.copy();
    for (int press = 0; press < presses && !HasFailure(); ++press) {
      // An earlier press may have led to another page; with CLICKER_PAGE the run returns before
      // each press.
      if (!only.empty() && shop->page != only) shop->navigation.select_page(only);
      const Dict before = shop->design.copy();
      const bool steps_back = random.chance(0.1);
      // Has to be read before the press, since expect_undo() goes back until the stack is this
      // deep again.
      const std::size_t steps = shop->steps->undo.size();
      act();
      done += Text::format("%d %s: %s\n", press, shop->page, last);
      if (log) std::cerr << name << " " << press << " " << shop->page << ": " << last << std::endl;
      stage.frames(int(random.whole(1, 6)));
      if (before == shop->design) continue;
      const Dict now = shop->design.copy();
      // Decodes a copy, so that whatever decoding does to it, `now` stays as the press left it for
      // the comparisons below.
      if (Design::decode(now.copy()).empty()) ADD_FAILURE() << "can't be loaded: " << blame(sound, now);
      // An edit may stay open after a press only as long as a colour picker is open too.
      EXPECT_EQ(shop->history.editing(), choosing_color());
      // The colour isn't settled yet and has no step of its own, so neither the history nor
      // `sound` is looked at until the picker closes.
      if (choosing_color()) continue;
      if (!(shop->history.head() == now))
        ADD_FAILURE() << "no undo step for " << difference(shop->history.head(), now);
      // Undo and redo move along the steps that exist, and storing makes none, so after these
      // there is nothing new to take back.
      const bool new_step = last != "undo" && last != "redo" && !only_stored(before, now);
      if (steps_back && new_step) expect_undo(before, steps);
      sound = now;
      // Goes through the file after presses 99, 199 and so on, since doing it each time would make
      // long runs slow.
      if (press % 100 == 99) expect_stored(now);
    }
    expect_stored(sound);
    // Only the last 1500 bytes of the record are shown, so the first line may be cut.
    if (HasFailure()) std::cerr << name << "\n" << done.substr(done.size() > 1500 ? done.size() - 1500 : 0);
    shop->free();
    stage.frames(2);
  }

  Random random{std::uint64_t(std::atoi(setting("CLICKER_SEED", "7").c_str()))};
  const bool log = !setting("CLICKER_LOG", "").empty();

 private:
  // Mostly one step. What was tried on becomes another when the player goes on.
  void expect_undo(const Dict& before, std::size_t steps) {
    const Dict after = shop->design.copy();
    int back = 0;
    // Undoes at least once, even if the stack is no deeper than before the press. From 4 steps to
    // 6 it goes back twice, and `back` makes the redo below just as long.
    do {
      shop->history.undo();
      stage.frames(1);
      ++back;
    } while (shop->steps->undo.size() > steps);
    if (!(before == shop->design)) ADD_FAILURE() << "undo left " << difference(before, shop->design);
    for (; back > 0; --back) {
      shop->history.redo();
      stage.frames(1);
    }
    if (!(after == shop->design)) ADD_FAILURE() << "redo left " << difference(after, shop->design);
  }

  // The file holds the very same design, and it can be built.
  void expect_stored(const Dict& now) {
    // Every call overwrites this one slot.
    constexpr int SLOT = 900;
    EXPECT_EQ(Design::save_slot(SLOT, now), FileError::NONE);
    const Dict stored = Design::load_slot(SLOT);
    if (!(stored == now)) ADD_FAILURE() << "another design was loaded: " << difference(now, stored);
    // The result is dropped: compiling only has to get through.
    Compiler::compile(stored);
  }

  // Saving and renaming are no steps.
  static bool only_stored(const Dict& before, const Dict& now) {
    return before.without({"warehouse", "warehouse_slot"}) == now.without({"warehouse", "warehouse_slot"});
  }

  // ---- Anything

  void act() {
    // An open menu goes before everything else, then a file dialog. Any other dialog gets half of
    // the presses, and the rest go on below as if it weren't there.
    if (PopupMenu* menu = open_menu()) return choose_from(*menu);
    if (dynamic_cast<FileDialog*>(open_dialog())) {  // it would write into anybody's folders
      last = "no files";
      return stage.key(KeyCode::ESCAPE);
    }
    if (Dialog* dialog = open_dialog(); dialog && random.chance(0.5))
      if (const std::vector<Control*> all = controls(*dialog); !all.empty()) return press_on(*any(all));
    // One draw is compared with rising limits, so each share is the gap between two of them: 6 %
    // undo or redo, 4 % another page, 14 % a tap, 3 % a drag or swipe.
    const double wish = random.real();
    if (wish < 0.06) {
      const bool back = random.chance(0.7);
      last = back ? "undo" : "redo";
      return stage.key(KeyCode::Z, true, !back);
    }
    if (wish < 0.1) {
      last = any_page();
      return shop->navigation.select_page(last);
    }
    if (wish < 0.24) {
      const Vec2 at = anywhere({100, 90}, {950, 640});
      last = Text::format("tap at %.0f, %.0f", at.x, at.y);
      return press(at);
    }
    if (wish < 0.27) return random.chance(0.5) ? drag() : swipe();
    // With a text field in sight, draws from 0.27 to 0.5 type into it; without one they go to the
    // controls below.
    if (TextField* field = open_field(); field && wish < 0.5) return type_into(*field);
    // What belongs to the page more often than what is always there
    const bool page_only = wish < 0.8;
    std::vector<Control*> all;
    if (page_only) all = controls(shop->navigation.below_sections());  // a plan waits for an answer
    if (page_only && (all.empty() || random.chance(0.4))) all = controls(shop->sections());
    // Whenever the narrower choice has found nothing, the whole shop is searched.
    if (all.empty()) all = controls(*shop);
    if (all.empty()) {
      last = "Escape";
      return stage.key(KeyCode::ESCAPE);
    }
    press_on(*any(all));
  }

  void press(const Vec2& at) { random.chance(0.5) ? stage.click(at) : stage.tap(at); }

  void press_on(Control& control) {
    auto* row = control.above<SliderRow>();
    last = (row ? row->name() : control.name()) + " " + control.text();
    // work_on() knows undo and redo by these two words, so the buttons have to report the same as
    // the keys.
    if (control.text() == "撤销") last = "undo";
    if (control.text() == "重做") last = "redo";
    if (auto* scroll = control.above<Scroll>()) scroll->show(control);
    // The frame that follows the scrolling may rebuild the form and free the control. The handle
    // is then empty, and nothing is pressed.
    const Handle<Control> chosen(control);
    stage.frames(1);
    if (!chosen) return;
    // Read only after scrolling and a frame, when the control is where it will be pressed.
    const Rect area = chosen->screen_rect();
    if (!dynamic_cast<Slider*>(chosen.get())) return press(area.center());
    if (row && !choosing_color() && random.chance(0.4)) {  // its ends are where limits meet
      const double value = random.chance(0.5) ? row->spec().low : row->spec().high;
      last += Text::format(" = %.3f", value);
      return row->enter(value);
    }
    press(anywhere(area.low, area.high));
  }

  void drag() {
    const Vec2 from = anywhere({100, 90}, {950, 640}), to = anywhere({100, 90}, {950, 640});
    last = Text::format("drag from %.0f, %.0f", from.x, from.y);
    stage.mouse_down(from);
    // A stop halfway gives the drag a move between its two ends.
    stage.mouse((from + to) / 2.0);
    stage.mouse(to);
    stage.mouse_up(to);
  }

  // With one finger or two, one of which the device may take away.
  void swipe() {
    const int fingers = int(random.whole(1, 2));
    last = Text::format("swipe with %d", fingers);
    // All fingers go down before the first one moves, so two of them are held at the same time.
    for (int finger = 0; finger < fingers; ++finger) stage.touch(finger, anywhere({100, 90}, {1270, 640}));
    for (int finger = 0; finger < fingers; ++finger) stage.drag(finger, anywhere({100, 90}, {1270, 640}));
    for (int finger = 0; finger < fingers; ++finger) stage.lift(finger, random.chance(0.2));
  }

  void type_into(TextField& field) {
    constexpr std::string_view TEXTS[]{"0", "-3", "1e9", "0.35", "２，5", "41", "", "铁壁", "."};
    const auto text = TEXTS[random.whole(0, std::size(TEXTS) - 1)];
    last = field.name() + " ← " + std::string(text);
    field.grab_focus();
    field.select_all();
    // Everything is selected, so typing replaces the old text. Typing nothing would leave it
    // there, which is why the empty text is entered with backspace.
    text.empty() ? stage.key(KeyCode::BACKSPACE) : stage.type(text);
    stage.key(KeyCode::ENTER);
  }

  void choose_from(PopupMenu& menu) {
    // An empty menu gives the range 0 to 0, and entry 0 then fails the comparison with the size
    // wherever the items would be read.
    const auto entry = std::size_t(random.whole(0, std::max(0, int(menu.items().size()) - 1)));
    last = entry < menu.items().size() ? "menu: " + menu.items()[entry].text : "an empty menu";
    const Handle<PopupMenu> kept(menu);
    const bool usable = entry < menu.items().size() && !menu.items()[entry].disabled &&
                        menu.items()[entry].kind != PopupMenu::Item::SEPARATOR;
    if (usable) menu.choose(entry);
    // Choosing may free the menu, hence the handle. One that stays open is closed, or act() would
    // go on choosing from it at every press.
    if (kept && kept->is_open()) kept->close();
  }

  bool choosing_color() { return std::ranges::any_of(shop->below<ColorPicker>(), &ColorPicker::is_open); }

  // Only enabled buttons and sliders count, and only with a width, since there is nothing to hit
  // on the others.
  std::vector<Control*> controls(Node& within) {
    std::vector<Control*> all;
    for (Control* control : within.below<Control>()) {
      const auto* button = dynamic_cast<Button*>(control);
      const bool usable = (button && !button->disabled()) || dynamic_cast<Slider*>(control);
      if (usable && control->visible_in_tree() && control->size().x > 0) all.push_back(control);
    }
    return all;
  }

  TextField* open_field() {
    for (TextField* field : shop->below<TextField>())
      if (field->visible_in_tree() && field->size().x > 0) return field;
    return nullptr;
  }

  // The list must not be empty, as the range would end at -1; callers ask first.
  Control* any(const std::vector<Control*>& all) { return all[random.whole(0, int(all.size()) - 1)]; }

  Dialog* open_dialog() {
    for (Dialog* dialog : shop->below<Dialog>())
      if (dialog->is_open()) return dialog;
    return nullptr;
  }

  PopupMenu* open_menu() {
    for (PopupMenu* menu : shop->below<PopupMenu>())
      if (menu->is_open()) return menu;
    return nullptr;
  }

  std::string any_page() {
    // The category is drawn first and then its page, so a page in a short category comes up more
    // often than one in a long category.
    const Pages::Category& category = Pages::CATEGORIES[random.whole(0, int(Pages::CATEGORIES.size()) - 1)];
    return std::string(category.pages[random.whole(0, int(category.pages.size()) - 1)].key);
  }
  Vec2 anywhere(const Vec2& low, const Vec2& high) {
    // The braces fix the order of the two draws, x before y, so a seed leads to the same point
    // with any compiler.
    return {lerp(low.x, high.x, random.real()), lerp(low.y, high.y, random.real())};
  }

  // ---- For whoever has to find a fault

  static std::string json(const Value& value) {
    return Json::write(value).value_or("not a number").substr(0, 900);
  }

  // Goes down through dictionaries, and through lists of equal length, and writes a line for each
  // place that differs, such as ".armor.2.height: 0.5 → 0.4". Equal values give an empty text.
  static std::string difference(const Value& old, const Value& now, const std::string& path = "") {
    if (old == now) return "";
    std::string found;
    if (old.is_dict() && now.is_dict()) {
      for (const Dict::Entry& field : old.dict())
        found += difference(field.value, now.dict()[field.key], path + "." + field.key.written());
      for (const Dict::Entry& field : now.dict())
        if (!old.dict().has(field.key)) found += path + "." + field.key.written() + " is new\n";
      return found;
    }
    if (old.is_array() && now.is_array() && old.array().size() == now.array().size()) {
      for (std::size_t i = 0; i < old.array().size(); ++i)
        found += difference(old.array()[i], now.array()[i], path + "." + std::to_string(i));
      return found;
    }
    // With unequal lengths the indices no longer match, so only what each list lacks is told:
    // [1,2,3] and [1,3] give [2] → [].
    if (old.is_array() && now.is_array()) return path + ": " + gone(old, now) + " → " + gone(now, old) + "\n";
    return path + ": " + json(old) + " → " + json(now) + "\n";
  }
  // Repeats aren't counted: [1,1] lacks nothing against [1].
  static std::string gone(const Value& from, const Value& in) {  // what the other list lacks
    Array lost;
    for (const Value& one : from.array())
      if (in.array().find(one) < 0) lost.push(one);
    return json(lost);
  }

  // What changed in the fields that keep it from loading.
  static std::string blame(const Dict& sound, const Dict& broken) {
    // Puts back one field at a time and names the first that makes the design load again. If it
    // takes two, or if the fault lies in a field that is new, the whole difference is told.
    for (const Dict::Entry& field : sound) {
      if (broken[field.key] == field.value) continue;
      Dict mended = broken.copy();
      mended.set(field.key, field.value.copy());
      if (!Design::decode(mended).empty())
        return difference(field.value, broken[field.key], field.key.written());
    }
    return difference(sound, broken);
  }

  std::string last;  // what was pressed
};

TEST_F(ClickerTest, WhateverIsPressedTheDesignCanBeLoaded) {
  const int presses = std::atoi(setting("CLICKER_PRESSES", "25").c_str());
  const std::string wanted = setting("CLICKER_SAMPLE", "all");
  if (wanted == "all" || wanted == "blank") work_on("blank", Design::blank(), presses);
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    // Stops at the first sample that fails, so its record stays the last one printed.
    if (HasFailure()) break;
    if (wanted == "all" || sample.stem == wanted)
      work_on(std::string(sample.stem), Samples::read(sample.id)->design, presses);
  }
}

}  // namespace
}  // namespace tess
