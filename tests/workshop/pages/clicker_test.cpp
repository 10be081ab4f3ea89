#include <cstdlib>

#include "engine/core/random.hpp"
#include "engine/ui/controls/slider.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

// Somebody who presses whatever can be pressed, on the pages and on the vehicle.
class ClickerTest : public Shop {
 protected:
  void act() {
    if (PopupMenu* menu = open_menu()) return choose_from(*menu);
    const double wish = random.real();
    if (wish < 0.06) return stage.key(KeyCode::Z, true, random.real() < 0.3);
    if (wish < 0.16) return stage.click(anywhere({220, 90}, {950, 640}));
    const std::vector<Control*> all = controls();
    if (all.empty()) return stage.key(KeyCode::ESCAPE);
    Control& control = *all[std::size_t(random.whole(0, int(all.size()) - 1))];
    last = control.name() + " " + control.text();
    if (auto* scroll = control.above<Scroll>()) scroll->show(control);
    const Handle<Control> chosen(control);
    stage.frames(1);
    if (!chosen) return;
    const Rect area = chosen->screen_rect();
    const bool slides = dynamic_cast<Slider*>(chosen.get()) != nullptr;
    stage.click(slides ? anywhere(area.low, area.high) : area.center());
  }

  std::string last;  // what was pressed, for whoever has to find a fault
  Random random{std::uint64_t(setting("CLICKER_SEED", 7))};

  static int setting(const char* name, int usual) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usual;
  }

 private:
  Vec2 anywhere(const Vec2& low, const Vec2& high) {
    return {lerp(low.x, high.x, random.real()), lerp(low.y, high.y, random.real())};
  }

  std::vector<Control*> controls() {
    std::vector<Control*> all;
    for (Control* control : shop->below<Control>()) {
      const auto* button = dynamic_cast<Button*>(control);
      const bool usable = (button && !button->disabled()) || dynamic_cast<Slider*>(control);
      if (usable && control->visible_in_tree() && control->size().x > 0) all.push_back(control);
    }
    return all;
  }

  PopupMenu* open_menu() {
    for (PopupMenu* menu : shop->below<PopupMenu>()) {
      if (menu->is_open()) return menu;
    }
    return nullptr;
  }
  void choose_from(PopupMenu& menu) {
    const auto entry = std::size_t(random.whole(0, std::max(0, int(menu.items().size()) - 1)));
    last = entry < menu.items().size() ? "menu: " + menu.items()[entry].text : "an empty menu";
    const Handle<PopupMenu> kept(menu);
    if (entry < menu.items().size() && menu.items()[entry].kind != PopupMenu::Item::SEPARATOR)
      menu.choose(entry);
    if (kept && kept->is_open()) kept->close();
    stage.frames(1);
  }
};

// CLICKER_PRESSES makes it as long as one likes, CLICKER_SEED another one.
TEST_F(ClickerTest, WhateverIsPressedTheDesignCanBeStored) {
  enter(Samples::read(-12)->design, "hull");
  const int presses = setting("CLICKER_PRESSES", 300);
  for (int press = 1; press <= presses; ++press) {
    act();
    if (press % 50 != 0 && press != presses) continue;
    ASSERT_FALSE(Design::decode(shop->design.copy()).empty())
        << "after " << press << " presses, the last on " << last << ", page " << shop->page;
  }
}

}  // namespace
}  // namespace tess
