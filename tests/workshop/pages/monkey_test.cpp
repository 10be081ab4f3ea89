// Somebody who presses anything at any time: nothing breaks, and the design can always be loaded.

#include <random>

#include "engine/core/text.hpp"
#include "vehicle/simulation/field.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class Monkey : public Shop {
 protected:
  // The count must be above zero. The generator's numbers are set by the standard, unlike those of
  // its distributions, so a plain remainder gives the same run everywhere.
  int pick(int count) { return int(random_() % unsigned(count)); }
  double share() { return double(random_() % 1001) / 1000; }

  template <class T>
  T* any() {
    std::vector<T*> found;
    for (T* control : shop->sections().below<T>())
      if (control->visible_in_tree()) found.push_back(control);
    return found.empty() ? nullptr : found[size_t(pick(int(found.size())))];
  }

  std::string act(const std::vector<const char*>& pages) {
    // Twelve equal chances: three for a tap, two for a slider, and the last three for a button.
    switch (pick(12)) {
      case 0:
        shop->history.undo();
        return "undo";
      case 1:
        shop->history.redo();
        return "redo";
      case 2: {
        const char* page = pages[size_t(pick(int(pages.size())))];
        shop->navigation.select_page(page);
        return page;
      }
      case 3:
        stage.click("左右镜像");
        return "mirror";
      case 4:
      case 5:
      case 6: {
        const Vec2 at(100 + 840 * share(), 200 + 480 * share());
        stage.click(at);
        return Text::format("tap %.0f,%.0f", at.x, at.y);
      }
      case 7:
      case 8:
        return push_slider();
      default:
        return push_button();
    }
  }

  std::string push_slider() {
    SliderRow* row = any<SliderRow>();
    if (!row) return "no slider";
    const std::string name = row->name();
    const SliderSpec& spec = row->spec();
    // Takes a quarter of the range, none to four of them, in whole steps. From 0.1 to 1.1 in steps
    // of 0.05 there are 20; one quarter is 5 steps, which gives 0.35.
    const double steps = std::round((spec.high - spec.low) / spec.step * double(pick(5)) / 4);
    // Rounding may pass the end: a range of 1 in steps of 0.6 rounds to 2 steps, 1.2, and is held
    // at 1.
    row->enter(std::min(spec.high, spec.low + steps * spec.step));
    return name;
  }

  std::string push_button() {
    Button* button = any<Button>();
    if (!button || button->disabled()) return "no button";
    const std::string text = button->text();
    if (auto* picker = dynamic_cast<OptionPicker*>(button)) {
      // At least 1, as pick() would divide by zero for a picker without entries.
      const int entry = pick(std::max(1, picker->entry_count()));
      if (picker->entry_count() == 0 || picker->menu().items()[size_t(entry)].disabled) return "no entry";
      if (entry == picker->selected()) return "same entry";
      picker->select(entry);
      // The menu isn't opened here, so the signal is sent by hand for the page to hear of the
      // choice.
      picker->chosen.emit(entry);
      return text + " → " + std::to_string(entry);
    }
    if (button->name() == "Number") return "no number";
    button->above<Scroll>()->show(*button);
    // The form may be rebuilt in the two frames after scrolling; the button is clicked only if it
    // is still there.
    const Handle<Button> still(button);
    stage.frames(2);
    if (still) stage.click(still->screen_rect().center());
    return text;
  }

 private:
  std::mt19937 random_{7};
};

TEST_F(Monkey, ProtectionStandsEverything) {
  const std::vector<const char*> pages{"skirts", "grille", "long_skirts", "reactive_armor"};
  enter(sample("offensive_tank"), pages[0]);
  std::string done;
  for (int step = 0; step < 500 && !HasFailure(); ++step) {
    done += act(pages) + "\n";
    // Buttons may lead to other pages, so the run is brought back to those it is about.
    if (std::ranges::find(pages, shop->page) == pages.end()) shop->navigation.select_page(pages[0]);
    stage.frames(1 + pick(6));
    expect_it_loads();
  }
  if (HasFailure()) ADD_FAILURE() << done;
}

}  // namespace
}  // namespace tess
