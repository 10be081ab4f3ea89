#pragma once

// Things that belong together, by their numbers.

#include <cstdint>
#include <numeric>
#include <span>
#include <vector>

namespace tess::reducing {

using Numbers = std::vector<std::uint32_t>;

// Everything is a group of its own until it is joined with others (union-find).
class Groups {
 public:
  explicit Groups(std::size_t count) : root_(count) { std::iota(root_.begin(), root_.end(), 0); }
  std::uint32_t of(std::uint32_t one) {
    while (root_[one] != one) one = root_[one] = root_[root_[one]];
    return one;
  }
  void join(std::uint32_t one, std::uint32_t other) { root_[of(one)] = of(other); }

 private:
  Numbers root_;
};

// The other way round: who belongs to each group, in rising order.
class Members {
 public:
  Members() = default;
  Members(std::span<const std::uint32_t> group_of, std::size_t groups)
      : first_(groups + 1), all_(group_of.size()) {
    for (const std::uint32_t group : group_of) ++first_[group + 1];
    std::partial_sum(first_.begin(), first_.end(), first_.begin());
    Numbers next(first_.begin(), first_.end() - 1);
    for (std::uint32_t i = 0; i < group_of.size(); ++i) all_[next[group_of[i]]++] = i;
  }
  std::span<const std::uint32_t> operator[](std::size_t group) const {
    return {all_.data() + first_[group], first_[group + 1] - first_[group]};
  }

 private:
  Numbers first_, all_;  // where each group begins, and all members
};

}  // namespace tess::reducing
