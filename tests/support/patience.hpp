#pragma once

// No test fails because the machine is slow, or busy with other things.

#include <chrono>
#include <functional>
#include <thread>

#include "engine/scene/tree.hpp"
#include "engine/system/workers.hpp"

namespace tess {

// What workers are asked for in one frame is there in the next.
inline Connection wait_for_workers(SceneTree& tree) {
  return tree.before_frame.connect([] { Workers::finish(); });
}

// For what sockets and other programs do in their own time: lives on until something has come true.
inline bool comes_true(const std::function<bool()>& condition, const std::function<void()>& live) {
  using namespace std::chrono;
  const auto end = steady_clock::now() + 5min;
  while (!condition()) {
    if (steady_clock::now() > end) return false;
    live();
    std::this_thread::sleep_for(1ms);
  }
  return true;
}

}  // namespace tess
