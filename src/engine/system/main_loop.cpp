#include "engine/system/main_loop.hpp"

#include <algorithm>
#include <chrono>
#include <thread>

#include "engine/scene/tree.hpp"
#include "engine/system/events.hpp"
#include "engine/system/window.hpp"

namespace tess::MainLoop {

namespace {

constexpr double LONGEST_FRAME = 1;  // seconds; what a sleeping computer missed is not made up for
constexpr int UNSEEN_CAP = 60;  // without a picture, or with a minimised one, nothing else slows the loop
constexpr double MEASURE_SECONDS = 0.5;

int cap = 0;
bool only_changes = false;
bool quitting = false;
double measured = 0;

class FrameCounter {
 public:
  void count(double now) {
    ++frames_;
    if (now - from_ < MEASURE_SECONDS) return;
    measured = frames_ / (now - from_);
    frames_ = 0;
    from_ = now;
  }

 private:
  double from_ = 0;
  int frames_ = 0;
};

// The real time, also while a test holds the game's clock.
double now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

int cap_in_force(bool shown) {
  return shown ? cap : std::min(cap > 0 ? cap : UNSEEN_CAP, UNSEEN_CAP);
}

// Keeps an even rhythm: a frame that took too long does not delay those after it,
// and a long pause is not followed by a burst.
void wait_for_turn(double& turn, int frames_per_second) {
  const double time = now();
  if (frames_per_second <= 0) {
    turn = time;
    return;
  }
  const double length = 1.0 / frames_per_second;
  turn = std::max(turn + length, time - length);
  if (turn > time) std::this_thread::sleep_for(std::chrono::duration<double>(turn - time));
}

}  // namespace

void run(SceneTree& tree, Window& window) {
  Events events(tree, window);
  FrameCounter counter;
  double last = now(), turn = last;
  while (!quitting) {
    if (!events.pump()) quit();
    const double time = now();
    tree.frame(std::min(time - last, LONGEST_FRAME));
    last = time;
    const bool shown = window.present();
    counter.count(time);
    wait_for_turn(turn, cap_in_force(shown));
  }
  quitting = false;
}

void quit() {
  quitting = true;
}

void set_frame_cap(int frames_per_second) {
  cap = std::max(0, frames_per_second);
}

int frame_cap() {
  return cap;
}

double frames_per_second() {
  return measured;
}

void set_redraw_on_change(bool on) {
  only_changes = on;
}

bool redraw_on_change() {
  return only_changes;
}

}  // namespace tess::MainLoop
