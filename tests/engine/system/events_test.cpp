/*
 * Raw SDL events are put into SDL's queue, translated by Events and compared with what a listening
 * node in the tree received. The fixture opens an offscreen window first, because the size and
 * scale of the window decide how pixels become units. Each call of translate() is one round: push,
 * pump, one frame, collect. The last test leaves events aside and times the main loop with a node
 * that quits after a fixed number of frames.
 */
#include "engine/system/events.hpp"

#include <SDL.h>
#include <gtest/gtest.h>

#include "engine/core/run_facts.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/system/window.hpp"

namespace tess {
namespace {

// Keeps copies of the input and notices it gets, in order of arrival, for the tests to compare
// afterwards.
class Listener : public Node {
 public:
  std::vector<InputEvent> events;
  std::vector<Notice> notices;

 private:
  void raw_input(InputEvent& event) override { events.push_back(event); }
  void notice(Notice notice) override { notices.push_back(notice); }
};

// A window of 1280 × 720 units on 2560 × 1440 pixels.
struct EventsTest : testing::Test {
  Window window;
  // The window is opened while the members are being built, so that it is ready for `events`
  // below. A constructor cannot use ASSERT_EQ, therefore the message is kept and checked in SetUp.
  std::string problem = window.open({.width = 2560, .height = 1440, .kind = Window::Kind::OFFSCREEN});
  SceneTree tree;
  Listener& listener = tree.add<Listener>("Listener");
  Events events{tree, window};

  void SetUp() override {
    ASSERT_EQ(problem, "");
    // Opening a window queues events of its own, which would mix with those of the test.
    SDL_FlushEvents(SDL_FIRSTEVENT, SDL_LASTEVENT);
  }
  // Returns what the listener got from these raw events and leaves its list empty, so that each
  // call sees its own results. An empty `raw` is useful too: it lets pending notices through.
  std::vector<InputEvent> translate(std::vector<SDL_Event> raw) {
    for (auto& event : raw) SDL_PushEvent(&event);
    events.pump();
    tree.frame(0);
    return std::exchange(listener.events, {});
  }
};

// `place` is where the key sits on the board and `printed` is what the player's layout puts on it;
// the two differ on boards that are not American.
SDL_Event key(SDL_Scancode place, SDL_Keycode printed, bool down = true, int modifiers = KMOD_NONE) {
  SDL_Event event{};
  event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
  event.key.keysym.mod = std::uint16_t(modifiers);
  event.key.keysym.scancode = place;
  event.key.keysym.sym = printed;
  return event;
}

// SDL gives finger positions as fractions of the window, from 0 to 1, not in pixels.
SDL_Event finger(unsigned type, SDL_FingerID id, float x, float y) {
  SDL_Event event{};
  event.type = type;
  event.tfinger.fingerId = id;
  event.tfinger.x = x;
  event.tfinger.y = y;
  return event;
}

TEST_F(EventsTest, KeysCountByPrintAndByPlace) {
  // The letter ф, which a Russian layout prints on the key at A. There is no key code for it, so
  // the place decides and `key` becomes A as well.
  constexpr SDL_Keycode CYRILLIC_F = 0x444;
  const struct {
    SDL_Event event;
    KeyCode key, position;
  } TABLE[] = {
      {key(SDL_SCANCODE_W, SDLK_w), KeyCode::W, KeyCode::W},
      {key(SDL_SCANCODE_W, SDLK_z), KeyCode::Z, KeyCode::W},  // a French board
      {key(SDL_SCANCODE_A, CYRILLIC_F), KeyCode::A, KeyCode::A},
      {key(SDL_SCANCODE_0, SDLK_0), KeyCode::DIGIT_0, KeyCode::DIGIT_0},
      {key(SDL_SCANCODE_ESCAPE, SDLK_ESCAPE), KeyCode::ESCAPE, KeyCode::ESCAPE},
      {key(SDL_SCANCODE_KP_ENTER, SDLK_KP_ENTER), KeyCode::KEYPAD_ENTER, KeyCode::KEYPAD_ENTER},
  };
  for (const auto& row : TABLE) {
    const auto events = translate({row.event});
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].key, row.key);
    EXPECT_EQ(events[0].position, row.position);
    EXPECT_TRUE(events[0].pressed);
  }
}

// All of it within one frame of a slow machine.
TEST_F(EventsTest, ModifiersAreThoseOfTheMoment) {
  SDL_Event click{};
  // A mouse event of SDL carries no modifiers, so the translation has to remember them from the
  // keys that came before it in the queue.
  click.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_LEFT, .clicks = 1};
  std::string held;
  for (const InputEvent& event : translate({key(SDL_SCANCODE_LCTRL, SDLK_LCTRL, true, KMOD_LCTRL),
                                            key(SDL_SCANCODE_Z, SDLK_z, true, KMOD_LCTRL), click,
                                            key(SDL_SCANCODE_LCTRL, SDLK_LCTRL, false), click,
                                            key(SDL_SCANCODE_LSHIFT, SDLK_LSHIFT, true, KMOD_LSHIFT), click}))
    held += event.ctrl ? "ctrl " : event.shift ? "shift " : "- ";
  // Seven events give seven words: three while Ctrl is down, its release and the click after it
  // with none, then two with Shift. Asking for the state once per frame would give the same word
  // seven times.
  EXPECT_EQ(held, "ctrl ctrl ctrl - - shift shift ");
}

TEST_F(EventsTest, PointersArriveInUnits) {
  SDL_Event click{};
  // Two pixels make a unit, so (640, 1440) becomes (320, 720). A content scale of 1.1 makes units
  // larger, and x shrinks to 320 / 1.1, about 290.9.
  click.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_RIGHT, .clicks = 2, .x = 640, .y = 1440};
  auto events = translate({click});
  ASSERT_EQ(events.size(), 1u);
  EXPECT_TRUE(events[0].clicked(MouseButton::RIGHT));
  EXPECT_EQ(events[0].at, Vec2(320, 720));

  window.set_content_scale(1.1);
  events = translate({click});
  EXPECT_NEAR(events[0].at.x, 320 / 1.1, 1e-9);
}

TEST_F(EventsTest, FingersKeepSmallNumbers) {
  const auto numbers = [&](std::vector<SDL_Event> raw) {
    std::vector<int> found;
    for (const auto& event : translate(std::move(raw)))
      if (event.is_touch()) found.push_back(event.finger);
    return found;
  };
  EXPECT_EQ(numbers({finger(SDL_FINGERDOWN, 7001, 0.5f, 0.5f), finger(SDL_FINGERDOWN, 7002, 0.1f, 0.1f)}),
            (std::vector{0, 1}));
  // Lifting 7001 still reports number 0 and then gives it back, so 7003 takes it while 7002 keeps
  // 1. Finger 9999 never went down; its motion yields nothing, and four raw events make three
  // numbers.
  EXPECT_EQ(numbers({finger(SDL_FINGERUP, 7001, 0.5f, 0.5f), finger(SDL_FINGERMOTION, 7002, 0.2f, 0.1f),
                     finger(SDL_FINGERDOWN, 7003, 0.9f, 0.9f), finger(SDL_FINGERMOTION, 9999, 0, 0)}),
            (std::vector{0, 1, 0}));
}

TEST_F(EventsTest, TheBackGestureAsksAndResizingIsTold) {
  // Press and release together ask once.
  translate({key(SDL_SCANCODE_AC_BACK, SDLK_AC_BACK), key(SDL_SCANCODE_AC_BACK, SDLK_AC_BACK, false)});
  EXPECT_EQ(listener.notices, std::vector{Notice::BACK});
  window.resize(1280, 720);
  translate({});
  EXPECT_EQ(listener.notices.back(), Notice::RESIZED);
  window.set_content_scale(0.9);
  listener.notices.clear();
  // A new content scale changes the size in units, so it is told like a resize; the second round
  // shows that it is told once.
  translate({});
  translate({});
  EXPECT_EQ(listener.notices, std::vector{Notice::RESIZED});
}

class Quitter : public Node {
 public:
  int frames = 0;

 private:
  void frame(double) override {
    if (++frames == 30) MainLoop::quit();
  }
};

TEST(MainLoop, KeepsItsPaceAndMeasuresIt) {
  Window window;
  ASSERT_EQ(window.open({.kind = Window::Kind::HEADLESS}), "");
  SceneTree tree;
  auto& quitter = tree.add<Quitter>("Quitter");
  MainLoop::set_frame_cap(40);
  const auto start = SDL_GetTicks64();
  MainLoop::run(tree, window);
  MainLoop::set_frame_cap(0);
  EXPECT_EQ(quitter.frames, 30);
  // A cap of 40 means 25 ms a frame. Thirty frames have 29 gaps between them, 725 ms, and 5 ms are
  // allowed for rounding of the clock.
  EXPECT_GE(SDL_GetTicks64() - start, 29 * 25 - 5u);
  EXPECT_GT(MainLoop::frames_per_second(), 0);
  EXPECT_LT(MainLoop::frames_per_second(), 50);  // a busy machine holds one up, and the next two are quick
}

}  // namespace
}  // namespace tess
