#pragma once

// The game's window and the OpenGL 3.3 core context that draws into it.
//
//   Window window;
//   if (auto problem = window.open({.title = "Tessmark"}); !problem.empty()) …
//
// All sizes are screen pixels. A window can also be open without a display: an
// OFFSCREEN one draws as usual into memory, a HEADLESS one has a size and
// nothing to draw with.

#include <string>

#include "engine/core/math.hpp"

struct SDL_Window;

namespace tess {

class Window {
 public:
  enum class Kind { SCREEN, OFFSCREEN, HEADLESS };
  struct Options {
    std::string title = "Tessmark";
    int width = 1280, height = 720;
    Kind kind = Kind::SCREEN;
  };

  Window() = default;
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  std::string open(const Options& options);  // what went wrong; empty for success
  void close();
  bool headless() const { return context_ == nullptr; }

  Vec2 size() const;  // of what is drawn; at least 1 × 1
  void resize(int width, int height);
  bool fullscreen() const;
  void set_fullscreen(bool on);
  bool focused() const;
  bool minimized() const;

  void make_current();  // the context, for the calling thread
  void present();       // shows what was drawn; waits for the screen when vertical sync is on

  // Answers what the system granted, which may differ.
  bool set_vertical_sync(bool on);
  bool vertical_sync() const;

  SDL_Window* handle() const { return window_; }

 private:
  SDL_Window* window_ = nullptr;
  void* context_ = nullptr;
  Vec2 headless_size_{1280, 720};
  bool video_ = false;  // this window holds the video system open
};

}  // namespace tess
