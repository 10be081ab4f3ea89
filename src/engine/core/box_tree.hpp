#pragma once

#include <algorithm>
#include <vector>

#include "engine/core/geometry.hpp"

namespace tess {

// Keeps items so that the few that are near something are found without asking all
// of them: halves the crowd again and again across its longest side (a bounding volume hierarchy).
template <class Item>
class BoxTree {
 public:
  BoxTree() = default;
  template <class BoxOf>
  BoxTree(const std::vector<Item>& items, BoxOf box_of) {
    std::vector<Boxed> boxed;
    boxed.reserve(items.size());
    for (const Item& item : items) boxed.push_back({box_of(item), item});
    if (!boxed.empty()) build(boxed, 0);
    items_.reserve(items.size());
    for (const Boxed& one : boxed) items_.push_back(one.item);
  }

  Box bounds() const { return nodes_.empty() ? Box() : nodes_[0].box; }
  const std::vector<Item>& items() const { return items_; }

  // Asks the items in every group whose common box is `near`, until one answers true.
  template <class Near, class Ask>
  bool any(const Near& near, const Ask& ask) const {
    return !nodes_.empty() && any(0, near, ask);
  }
  template <class Near, class Visit>
  void each(const Near& near, const Visit& visit) const {
    any(near, [&](const Item& item) {
      visit(item);
      return false;
    });
  }

 private:
  static constexpr int GROUP = 8;  // items that are not worth halving

  struct Boxed {
    Box box;
    Item item;
  };
  struct Node {
    Box box;
    int begin, end;
    int second = 0;  // the first half follows its parent; 0: a group
  };

  int build(std::span<Boxed> boxed, int begin) {
    const int at = int(nodes_.size()), count = int(boxed.size());
    Box box;
    for (const Boxed& one : boxed) box.add(one.box);
    nodes_.push_back({box, begin, begin + count});
    if (count <= GROUP) return at;
    const Vec3 size = box.size();
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const auto place = [&](const Boxed& one) { return one.box.low[axis] + one.box.high[axis]; };
    std::ranges::nth_element(boxed, boxed.begin() + count / 2, {}, place);
    build(boxed.first(count / 2), begin);
    const int second = build(boxed.subspan(count / 2), begin + count / 2);
    nodes_[at].second = second;
    return at;
  }

  template <class Near, class Ask>
  bool any(int at, const Near& near, const Ask& ask) const {
    const Node& node = nodes_[at];
    if (!near(node.box)) return false;
    if (node.second) return any(at + 1, near, ask) || any(node.second, near, ask);
    return std::any_of(items_.begin() + node.begin, items_.begin() + node.end, ask);
  }

  std::vector<Item> items_;  // group by group
  std::vector<Node> nodes_;
};

}  // namespace tess
