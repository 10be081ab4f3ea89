#pragma once

// The game's window and the OpenGL 3.3 core context that draws into it.
//
//   Window window;
//   if (auto problem = window.open({.title = "Tessmark"}); !problem.empty()) …
//
// Sizes are screen pixels where nothing else is said. Controls are laid out in UI
// units: the smallest view is 1280 × 720 of them, however many pixels it has, and
// the player's interface size scales that.
//
// A window can also be open without a display: an OFFSCREEN one draws as usual
// into memory, a HEADLESS one has a size and nothing to draw with.

#include <string>
#include <vector>

#include "engine/core/geometry.hpp"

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
  // The last open() found a display, but no OpenGL 3.3 to draw on it with.
  bool lacks_graphics() const { return lacks_graphics_; }
  void hide();  // for who closes it: what the program still has to do keeps nobody waiting
  void close();
  static Window* current() { return current_; }  // the one open now, null when there is none
  bool headless() const { return context_ == nullptr; }
  bool on_screen() const { return context_ && !offscreen_; }

  Vec2 size() const;  // of what is drawn; at least 1 × 1
  void resize(int width, int height);
  void set_fullscreen(bool on);
  bool minimized() const;

  void make_current();  // the context, for the calling thread
  // Shows what was drawn; waits for the screen when vertical sync is on. False when
  // nobody sees it: without a display, minimised, or after keep().
  bool present();
  void keep() { kept_ = true; }  // nothing new was drawn: the next present() leaves the picture as it is

  // Answers what the system granted, which may differ.
  bool set_vertical_sync(bool on);
  bool vertical_sync() const;

  // ---- UI units

  Rect view() const;     // what is visible, from the corner (0, 0)
  double scale() const;  // pixels in one unit
  double content_scale() const { return content_scale_; }
  void set_content_scale(double scale);  // the player's interface size: 0.9, 1.0 or 1.1
  Vec2 to_view(const Vec2& pixels) const { return pixels / scale(); }
  Rect to_view(const Rect& pixels) const { return {to_view(pixels.low), to_view(pixels.high)}; }
  Vec2 to_pixels(const Vec2& units) const { return units * scale(); }

  // ---- Phones: the part of the screen free of rounded corners and cameras, in
  //      pixels; empty where the system names none, as on every desktop.

  const Rect& safe_area() const { return safe_area_; }
  const std::vector<Rect>& cutouts() const { return cutouts_; }
  void set_safe_area(const Rect& area, std::vector<Rect> cutouts = {});

  // ---- Typing: TEXT events come only while a keyboard is asked for.

  enum class Keyboard { NONE, TEXT, NUMBER, DECIMAL };
  void set_keyboard(Keyboard kind, const Rect& field = {});  // the field typed into, in UI units

  SDL_Window* handle() const { return window_; }

 private:
  static inline Window* current_ = nullptr;

  SDL_Window* window_ = nullptr;
  void* context_ = nullptr;
  Vec2 headless_size_{1280, 720};
  bool video_ = false;  // this window holds the video system open
  bool offscreen_ = false, kept_ = false, lacks_graphics_ = false;
  double content_scale_ = 1;
  Rect safe_area_;
  std::vector<Rect> cutouts_;
};

}  // namespace tess
