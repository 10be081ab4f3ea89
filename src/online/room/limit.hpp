#pragma once

// Lets so many things happen in a while.

#include <cstdint>

#include "engine/core/clock.hpp"

namespace tess {

class Limit {
 public:
  bool admits(int most, int period) {  // ms
    if (is_over(period)) *this = {};
    if (count_ == 0) since_ = Clock::milliseconds();
    if (count_ == most) return false;
    ++count_;
    return true;
  }
  bool is_over(int period) const { return Clock::milliseconds() - since_ > period; }

 private:
  std::int64_t since_ = 0;  // ms of the clock
  int count_ = 0;
};

}  // namespace tess
