// Who gets the keys.

#include <algorithm>

#include "engine/core/run_facts.hpp"
#include "engine/scene/tree.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/interface.hpp"
#include "engine/ui/layer.hpp"

namespace tess {

namespace {

std::string words_of(const Control& control) {
  const std::string spoken = control.spoken_name();
  return spoken.empty() ? control.text() : spoken;
}

}  // namespace

// The focused control is asked first, then those above it; without a focus the asking starts at
// the modal control. Only a key press that none of them used moves the focus.
void Interface::take_key(InputEvent& event) {
  refocus();
  for (Handle<Control> next = focused_ ? focused_.get() : modal(); next;) {
    Control& asked = *next;
    next = asked.control_above();
    // Read before key() runs, since that may free the control or change its answer. Typing does
    // not turn on the focus border.
    const bool typing = asked.wants_text();
    if (!asked.can_process() || !asked.key(event)) continue;
    event.handled = true;
    if (event.kind == InputEvent::KEY && !typing) show_focus(true);
    return;
  }
  if (event.kind != InputEvent::KEY || !event.pressed) return;
  const Handle<Control> before = focused_;
  if (event.key == KeyCode::TAB && !event.ctrl && !event.alt)
    step_focus(!event.shift);
  else if (event.key == KeyCode::LEFT)
    move_focus({-1, 0});
  else if (event.key == KeyCode::RIGHT)
    move_focus({1, 0});
  else if (event.key == KeyCode::UP)
    move_focus({0, -1});
  else if (event.key == KeyCode::DOWN)
    move_focus({0, 1});
  // While a modal control is open, even a key press without effect counts as handled, so it goes
  // no further.
  event.handled = focused_.id() != before.id() || modal();
}

// ---- What lies above what

Node& Interface::page_of(const Control& control) const {
  // The outermost control decides: a floating modal one is its own page, otherwise its layer is,
  // and without a layer the tree's top node stands for all such controls.
  const Control* top = &control;
  while (const Control* above = top->control_above()) top = above;
  if (top->is_floating() && top->is_modal()) return const_cast<Control&>(*top);
  Layer* layer = top->above<Layer>();
  return layer ? *layer : tree_.top();
}

// Nothing behind it can be reached.
bool Interface::blocks(const Control& top) const {
  if (!top.visible_in_tree() || top.being_freed()) return false;
  if (top.is_floating()) return top.is_modal();
  // A control that does not float blocks only when it covers the whole surface: on 800 by 600, an
  // area from 0, 0 to 800, 600 does, one that ends at 799 does not.
  const Rect area = top.anchored(size());
  const bool whole = area.low.x <= 0 && area.low.y <= 0 && area.high.x >= size().x && area.high.y >= size().y;
  return whole && top.touch_ != Touch::IGNORE;
}

bool Interface::in_reach(const Control& control) const {
  // Goes from the topmost down. The match is tested before blocks, or a modal control would put
  // its own contents out of reach.
  for (auto top = tops().rbegin(); top != tops().rend(); ++top) {
    if (*top == &control || control.is_below(**top)) return true;
    if (blocks(**top)) return false;
  }
  return false;
}

// All that can be reached and have something for keys, the topmost first. The last one
// may hide all that lies below it.
std::vector<Handle<Node>> Interface::open_pages() const {
  const auto takes_keys = [](auto& self, const Control& control) -> bool {
    if (!control.visible_in_tree()) return false;
    if (control.focus_ == Focus::ALL && control.can_focus()) return true;
    return std::ranges::any_of(control.children(), [&](const Node* node) {
      const auto* child = dynamic_cast<const Control*>(node);
      return child && !child->is_floating() && self(self, *child);
    });
  };
  std::vector<Handle<Node>> found;
  for (auto top = tops().rbegin(); top != tops().rend(); ++top) {
    const Control& control = **top;
    if (!control.visible_in_tree() || control.being_freed()) continue;
    const Layer* layer = control.is_floating() ? nullptr : control.above<Layer>();
    // Pages already found are dropped too, so layers above such a display get no keys either. A
    // blocking control higher up ends the walk before it comes here.
    if (layer && layer->leaves_keys()) return {};
    const bool last = blocks(control);
    Node& page = page_of(control);
    // A blocking control opens its page even with nothing to focus, because it shuts off those
    // below. Several controls can share a page, hence the search for duplicates.
    if ((last || (!control.is_floating() && takes_keys(takes_keys, control))) &&
        std::ranges::find(found, &page) == found.end())
      found.push_back(page);
    if (last) break;
  }
  return found;
}

// ---- Giving and losing the focus

void Interface::set_focused(Control* control) {
  if (control && (!control->visible_in_tree() || control->focus_ == Focus::NONE || !control->can_focus()))
    return;
  lost_.reset();
  if (const Control* owner = control ? control : focused_.get()) {
    // Removing the old entry first leaves one per page, with the latest at the end, as refocus
    // expects. Null makes the page forget its focus, which hand_focus(nullptr) does not.
    std::erase_if(kept_, [&](const Kept& kept) { return !kept.page || kept.page == &page_of(*owner); });
    if (control) kept_.push_back({&page_of(*owner), control});
  }
  sort_tops();
  // A control out of reach is only remembered; refocus can give it the focus once its page is open
  // again.
  if (!control || in_reach(*control)) hand_focus(control);
}

void Interface::hand_focus(Control* control) {
  const Handle<Control> before = focused_, after = control;
  if (before == control) return;
  // Set before the handlers run, as they may free either control or move the focus on. That is why
  // the handles are tested again and a changed focus ends this call.
  focused_ = control;
  if (before) {
    before->redraw();
    before->focus_changed(false);
    if (before) before->focus_left.emit();
  }
  if (!after || focused_ != after) return;
  after->redraw();
  after->focus_changed(true);
  if (after) after->focus_entered.emit();
  // The controls above are asked to bring the focused one into view only while the focus is shown,
  // so a click does not move the page.
  for (Handle<Control> next = after && focus_shown() ? after->control_above() : nullptr; next && after;
       next = next->control_above())
    next->reveal(*after);
}

void Interface::refocus() {
  sort_tops();
  const std::vector<Handle<Node>> before = std::exchange(pages_, open_pages());
  if (pages_ == before) return;
  const auto last_focus = [&](const Node& page) -> Control* {
    const auto kept = std::ranges::find_if(kept_, [&](const Kept& each) { return each.page == &page; });
    const bool good =
        kept != kept_.end() && kept->focus && kept->focus->visible_in_tree() && kept->focus->can_focus();
    return good ? kept->focus.get() : nullptr;
  };
  const auto newcomer = std::ranges::find_if(
      pages_, [&](const auto& page) { return std::ranges::find(before, page) == before.end(); });
  // True for a new page without a usable remembered focus. A page that returns with one is served
  // from kept_ instead.
  const bool opened = newcomer != pages_.end() && !last_focus(**newcomer);

  if (focused_ && in_reach(*focused_)) {
    if (focused_->wants_text()) return;  // who types goes on
    const bool open = std::ranges::find(pages_, &page_of(*focused_)) != pages_.end();
    if (open && (!opened || *newcomer == &page_of(*focused_))) return;
  }
  const bool had_focus = focused_ || lost_;
  Control* next = nullptr;
  if (opened) {
    const std::vector<Control*> all = focusable();
    const auto first = std::ranges::find_if(
        all, [&](const Control* entry) { return *newcomer == &page_of(*entry) && !entry->wants_text(); });
    if (first != all.end() && had_focus && focus_shown()) next = *first;
  } else {
    // There is no break: later entries overwrite earlier ones, so the most recent usable focus
    // wins.
    for (const Kept& kept : kept_)  // the latest counts
      if (std::ranges::find(pages_, kept.page) != pages_.end() && last_focus(*kept.page))
        next = kept.focus.get();
  }
  lost_.reset();
  if (next)
    set_focused(next);
  else
    hand_focus(nullptr);  // the page that had it keeps it in mind
}

// It has been hidden or freed.
void Interface::lose_focus() {
  const Control& control = *focused_;
  // Noted now, because the control itself may be gone when find_lost looks for its successor.
  lost_ = {typeid(control), words_of(control), control.screen_rect().center()};
  hand_focus(nullptr);
}

void Interface::find_lost() {
  // Emptied at once, so a lost focus gets a single search.
  const std::optional<Lost> lost = std::exchange(lost_, {});
  if (!lost || focused_) return;
  Control* nearest = nullptr;
  double least = INF;
  for (Control* control : focusable()) {
    const bool same = words_of(*control) == lost->words;  // else one that stands in its place
    if (typeid(*control) != lost->kind || !(same || control->covers(lost->at))) continue;
    // Nobody presses Enter on what he cannot see that he chose.
    if (!focus_shown() && !control->wants_text()) continue;
    // The 1e6 puts equal words before an equal place: a control with the same words 500 units away
    // costs 500, one with other words 2 units away costs 1000002.
    const double way = distance(control->screen_rect().center(), lost->at) + (same ? 0 : 1e6);
    if (way >= least) continue;
    least = way;
    nearest = control;
  }
  if (nearest) set_focused(nearest);
}

// The nearest control from the pressed one upwards that accepts the focus gets it; with no open
// page only a text does. If none does, typing ends, but a focus on anything else stays.
void Interface::focus_by_press(Control* control) {
  refocus();
  const bool typing = focused_ && focused_->wants_text();
  show_focus(false);
  for (Control* asked = control; asked; asked = asked->control_above()) {
    if (asked->focus_ == Focus::NONE || !asked->can_focus()) continue;
    if (!pages_.empty() || asked->wants_text()) return set_focused(asked);
  }
  if (typing) set_focused(nullptr);
}

bool Interface::focus_shown() const {
  return focus_shown_.value_or(!RunFacts::has("mobile"));
}

void Interface::show_focus(bool shown) {
  const bool before = focus_shown();
  focus_shown_ = shown;
  if (focused_ && before != shown) focused_->redraw();
}

// ---- Moving it

std::vector<Control*> Interface::focusable() const {
  // Filled depth first with parents before their children, which is the order that step_focus and
  // enter follow.
  std::vector<Control*> found;
  auto collect = [&](auto& self, Control& control) -> void {
    if (!control.visible_in_tree()) return;
    if (control.focus_ == Focus::ALL && control.can_focus() && control.can_process())
      found.push_back(&control);
    for (Node* node : control.children())
      if (auto* child = dynamic_cast<Control*>(node); child && !child->is_floating()) self(self, *child);
  };
  for (Control* top : tops())
    if (std::ranges::find(pages_, &page_of(*top)) != pages_.end()) collect(collect, *top);
  return found;
}

void Interface::enter(Control& group) {
  const std::vector<Control*> all = focus_shown() ? focusable() : std::vector<Control*>();
  const auto first = std::ranges::find_if(all, [&](const Control* entry) { return entry->is_below(group); });
  set_focused(first == all.end() ? nullptr : *first);
}

void Interface::step_focus(bool forward) {
  const std::vector<Control*> all = focusable();
  if (all.empty()) return;
  show_focus(true);
  const auto at = std::find(all.begin(), all.end(), focused_.get());
  // Adding count − 1 steps back without going below zero: with 4 controls, 0 leads back to 3, and
  // 3 leads forward to 0.
  const std::size_t count = all.size(), index = std::size_t(at - all.begin());
  if (at == all.end())
    set_focused(forward ? all.front() : all.back());
  else
    set_focused(all[(index + (forward ? 1 : count - 1)) % count]);
}

void Interface::move_focus(const Vec2& direction) {
  if (!focused_) return step_focus(true);
  show_focus(true);
  const Rect from = focused_->screen_rect();
  const Vec2 aside{direction.y, direction.x};
  // Up and down go through a whole page before they leave it.
  constexpr double LEAVING = 1e6;
  const Scroll* const page = direction.y != 0 ? focused_->above<Scroll>() : nullptr;
  Control* best = nullptr;
  double least = INF;
  for (Control* control : focusable()) {
    const Rect to = control->screen_rect();
    const double ahead = dot(to.center() - from.center(), direction);
    if (control == focused_.get() || ahead <= 1) continue;
    // The gap is zero along an axis where the two areas overlap. Space ahead counts once and space
    // aside three times, while the centres settle near ties. Going down, a control 10 below in the
    // same column with centres 40 apart costs 10.4; one 4 below but 20 aside costs over 64.
    const Vec2 gap = glm::max(glm::max(to.low - from.high, from.low - to.high), Vec2(0.0));
    const double cost = dot(gap, glm::abs(direction)) + 3 * dot(gap, glm::abs(aside)) +
                        0.1 * std::abs(dot(to.center() - from.center(), aside)) + 0.01 * ahead +
                        (page && !control->is_below(*page) ? LEAVING : 0);
    if (cost >= least) continue;
    least = cost;
    best = control;
  }
  if (best) set_focused(best);
}

}  // namespace tess
