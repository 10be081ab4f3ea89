/*
 * Walks the controls of an interface and writes a line for each text that does not fit and each
 * button or field that is hard to reach. On the way down the tree, look carries along whether
 * something above scrolls or clips and which part of the screen is still visible; texts then go to
 * judge, enabled buttons to press and, with the mobile flag, what a finger uses to touch. The
 * latter two ask the interface what it finds at sample points instead of comparing rectangles.
 * Texts already judged are remembered for the overlap test, and end_of_layer must follow each top
 * control so that layers are not held against each other.
 */
#include "misfits.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/controls/slider.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "engine/ui/text/text_layout.hpp"

namespace tess {

namespace {

constexpr double SLACK = 1.5;  // units that nobody sees
constexpr double FINGER = 44;  // that it needs

struct Shown {
  const Control* control;
  Rect area;
};

class Search {
 public:
  explicit Search(const Interface& interface)
      : interface_(interface), screen_(Rect::at({0, 0}, interface.size())) {}

  std::vector<std::string> found;

  void look(const Control& control, bool scrolls) { look(control, scrolls, screen_); }

  void end_of_layer() { shown_.clear(); }

 private:
  void look(const Control& control, bool scrolls, Rect seen) {
    // Ends the walk for the children too, since nothing of them is seen either.
    if (!control.visible_in_tree() || control.opacity() < 0.05) return;
    // Passed on to everything below: what can be scrolled or clipped may rightly lie beyond the
    // screen or behind its neighbours, so judge skips those two tests for it.
    scrolls = scrolls || control.clips() || dynamic_cast<const Scroll*>(&control);
    if (control.clips()) seen = seen.intersection(control.screen_rect());
    if (const auto* button = dynamic_cast<const Button*>(&control); button && !button->disabled())
      press(*button, seen);
    const bool moves = dynamic_cast<const Slider*>(&control) || dynamic_cast<const TextField*>(&control);
    const auto* pressed = dynamic_cast<const Button*>(&control);
    if (RunFacts::has("mobile") && (moves || (pressed && !pressed->disabled()))) touch(control, seen);
    const bool writes = dynamic_cast<const Label*>(&control) || dynamic_cast<const Button*>(&control);
    if (writes && !control.text().empty()) judge(control, scrolls);
    for (const Node* node : control.children())
      if (const auto* child = dynamic_cast<const Control*>(node)) look(*child, scrolls, seen);
  }

  // On all of it, unless something lies over the whole.
  void press(const Button& button, const Rect& seen) {
    constexpr int STEPS = 8;
    const Rect area = button.screen_rect().intersection(seen);
    if (area.empty()) return;
    const Control* taker = nullptr;
    int taken = 0, tried = 0;
    for (int i = 0; i < STEPS * STEPS; ++i) {
      // The middles of 8 x 8 equal cells, which keeps the points off the edges. For i = 10 the
      // cell is 2,1 and the share 0.3125, 0.1875.
      const Vec2 share = (Vec2(i % STEPS, i / STEPS) + 0.5) / double(STEPS);
      const Control* found = interface_.find(area.low + area.size() * share).control;
      const auto* other = dynamic_cast<const Button*>(found);
      const bool own = found == &button || (other && other->is_below(button));
      ++tried;
      if (own) continue;
      ++taken;
      taker = found;
    }
    // Losing every press means that something covers the whole, as a dialog does, and that is no
    // misfit. With 16 of 64 points lost it reports 25%.
    if (taken == 0 || taken == tried) return;
    const std::string who = taker ? taker->name() + " " + taker->text() : "nothing";
    found.push_back(Text::format("%.0f,%.0f  \"%s%s\" loses %d%% of its presses to %s", area.low.x,
                                 area.low.y, button.text(), button.spoken_name(), taken * 100 / tried, who));
  }

  // How far from its middle a finger still reaches it; no further than it needs.
  void touch(const Control& control, const Rect& seen) {
    const Rect area = control.screen_rect();
    // A control that is partly scrolled away or covered at its middle is not measured, for its
    // reach would say nothing about its size.
    if (area.intersection(seen) != area || !touched(control, area.center())) return;
    Vec2 room{0, 0};
    for (int axis = 0; axis < 2; ++axis) {
      for (const double way : {-1, 1}) {
        Vec2 at = area.center();
        // Begins half a unit from the middle and goes on by whole units until the control is lost.
        // Both ways add to the same count, so 15 to the left and 15 to the right make 30, and
        // counting ends at FINGER.
        for (at[axis] += way / 2; touched(control, at) && room[axis] < FINGER; at[axis] += way) ++room[axis];
      }
    }
    // The narrower direction decides. 43 units pass with the slack, 42 are reported.
    if (std::min(room.x, room.y) + SLACK >= FINGER) return;
    found.push_back(Text::format("%.0f,%.0f  \"%s%s\" leaves a finger %.0f x %.0f units", area.low.x,
                                 area.low.y, control.text(), control.name(), room.x, room.y));
  }

  bool touched(const Control& control, const Vec2& finger) const {
    const Control* found = interface_.find(interface_.meant(finger)).control;
    return found && (found == &control || found->is_below(control));
  }

  void judge(const Control& control, bool scrolls) {
    const Rect area = control.screen_rect();
    const Vec2 needs = control.minimum_size(), size = control.size();
    // The height is asked for at the width the control really has, since text that wraps needs
    // more lines when it is narrow.
    if (size.x + SLACK < needs.x || size.y + SLACK < control.minimum_height(size.x))
      tell(control, "is squeezed", area);
    const double letters = control.look(Look::FONT_SIZE),
                 line = control.look(Look::FONT)->line_height(letters);
    const TextLayout whole(shape(control.look(Look::FONT), control.text()), {.size = letters});
    // The text is laid out with no limit to its width and compared with the room inside the
    // margins. That holds for a single line only: with lines of 20, a control of 36 or more is
    // left out because its text may wrap.
    if (whole.size().x > size.x - control.look(Look::BOX).margins.sum().x + SLACK && size.y < 1.8 * line)
      tell(control, "is cut off", area);
    if (scrolls) return;
    if (area.low.x < screen_.low.x - SLACK || area.low.y < screen_.low.y - SLACK ||
        area.high.x > screen_.high.x + SLACK || area.high.y > screen_.high.y + SLACK)
      tell(control, "leaves the screen", area);
    for (const Shown& other : shown_) {
      // The sides of the common area; if either is negative, the two do not meet. Up to 3 units
      // are let pass.
      const Vec2 common = glm::min(area.high, other.area.high) - glm::max(area.low, other.area.low);
      if (common.x > 3 && common.y > 3 && !control.is_below(*other.control))
        tell(control, "overlaps " + other.control->text(), area);
    }
    // Added after the comparison, so a text never meets itself and each pair is tested once.
    shown_.push_back({&control, area});
  }

  void tell(const Control& control, const std::string& what, const Rect& at) {
    found.push_back(Text::format("%.0f,%.0f  \"%s\" %s", at.low.x, at.low.y, control.text(), what));
  }

  const Interface& interface_;
  Rect screen_;
  std::vector<Shown> shown_;
};

}  // namespace

std::vector<std::string> misfits(const Interface& interface) {
  Search search(interface);
  for (const Control* top : interface.tops()) {
    search.look(*top, false);
    search.end_of_layer();
  }
  // A member is not moved by a plain return, so without this the list would be copied.
  return std::move(search.found);
}

}  // namespace tess
