/*
 * Opens an SDL window with an OpenGL context, or just remembers a size when headless, and converts
 * between pixels and UI units. open() acquires the video system, the window and the context in
 * this order; close() releases in reverse whatever was reached, so it also cleans up after a
 * failed open() and may be called twice. Methods that need a window or context check for it first,
 * which lets headless windows pass through them. Scale and view are computed from size() at each
 * call, so a resize needs no further update.
 */
#include "engine/system/window.hpp"

#include <SDL.h>

#include <cstring>

#include "engine/core/run_facts.hpp"

#ifdef __SANITIZE_ADDRESS__
// The search for leaks cannot look into graphics drivers that have been unloaded.
extern "C" int dlclose(void*) noexcept {
  return 0;
}
#endif

namespace tess {

namespace {

constexpr Vec2 SMALLEST_VIEW{1280, 720};

// What the library falls back to where it finds no display.
bool draws_unseen(std::string_view driver) {
  return driver == "offscreen" || driver == "dummy" || driver == "evdev";
}

std::string start_video(Window::Kind kind) {
  const bool offscreen = kind == Window::Kind::OFFSCREEN;
  const char* running = SDL_GetCurrentVideoDriver();
  // SDL runs one video driver per process, so a second window must want the kind that already
  // runs: offscreen beside offscreen is fine, offscreen beside a desktop driver is refused.
  if (running && offscreen != (std::strcmp(running, "offscreen") == 0))
    return "windows on and off the screen cannot be open together";
  // The override priority also beats a driver named in the environment. The hint is reset after
  // the start, so that a later window on the screen does not inherit it.
  if (offscreen) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
  SDL_SetHint(SDL_HINT_ORIENTATIONS, "LandscapeLeft LandscapeRight");  // of a phone, however it is held
  const bool started = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  if (offscreen) SDL_ResetHint(SDL_HINT_VIDEODRIVER);
  if (!started) return SDL_GetError();
  if (offscreen || !draws_unseen(SDL_GetCurrentVideoDriver())) return {};
  // Gives back the start made above, since video_ is not set yet and close() would not do it.
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  return "there is no display";
}

// SDL reads these when a window is made, so they must be set before make_window().
void ask_for_core_profile() {
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
  SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
  // Scenes are drawn into targets of their own, so the window itself needs no depth.
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
}

SDL_Window* make_window(const std::string& title, const Vec2& size) {
  return SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, int(size.x),
                          int(size.y), SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
}

}  // namespace

Window::~Window() {
  close();
}

std::string Window::open(const Options& options) {
  close();
  lacks_graphics_ = false;
  headless_size_ = {std::max(1, options.width), std::max(1, options.height)};
  current_ = this;
  RunFacts::set("headless", options.kind == Kind::HEADLESS);
  if (options.kind == Kind::HEADLESS) return {};

  if (std::string problem = start_video(options.kind); !problem.empty()) {
    close();
    return problem;
  }
  // Set only after a successful start: close() must not give back a hold on the video system that
  // this window never took.
  video_ = true;
  offscreen_ = options.kind == Kind::OFFSCREEN;
  ask_for_core_profile();
  window_ = make_window(options.title, headless_size_);
  if (window_) context_ = SDL_GL_CreateContext(window_);
  if (context_) {
    set_keyboard(Keyboard::NONE);  // the library starts with text input on, which feeds keys to input methods
    return {};
  }
  // Copied before close(), whose SDL calls may replace the message.
  const std::string problem = SDL_GetError();
  close();
  lacks_graphics_ = !offscreen_;
  return problem;
}

void Window::hide() {
  if (window_) SDL_HideWindow(window_);
}

void Window::close() {
  if (current_ == this) current_ = nullptr;
  if (context_) SDL_GL_DeleteContext(context_);
  if (window_) SDL_DestroyWindow(window_);
  if (video_) SDL_QuitSubSystem(SDL_INIT_VIDEO);
  context_ = nullptr;
  window_ = nullptr;
  video_ = false;
}

Vec2 Window::size() const {
  if (!window_) return headless_size_;
  int width = 0, height = 0;
  SDL_GL_GetDrawableSize(window_, &width, &height);
  // At least 1 each way, so that scale() is never 0 and to_view() can divide by it.
  return {std::max(1, width), std::max(1, height)};
}

void Window::resize(int width, int height) {
  headless_size_ = {std::max(1, width), std::max(1, height)};
  if (!window_) return;
  if (offscreen_) {
    // What is drawn there keeps the size that it was made with: the context moves to another window.
    auto* const larger = make_window(SDL_GetWindowTitle(window_), headless_size_);
    // On failure the old window and its context stay in use.
    if (!larger) return;
    // The context moves before its old window is destroyed, so it always has a window to draw to.
    SDL_GL_MakeCurrent(larger, context_);
    SDL_DestroyWindow(std::exchange(window_, larger));
    return;
  }
  SDL_SetWindowSize(window_, std::max(1, width), std::max(1, height));
  SDL_SetWindowPosition(window_, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
}

void Window::set_fullscreen(bool on) {
  if (on_screen()) SDL_SetWindowFullscreen(window_, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

bool Window::minimized() const {
  return window_ && (SDL_GetWindowFlags(window_) & SDL_WINDOW_MINIMIZED) != 0;
}

void Window::make_current() {
  current_ = this;
  if (context_) SDL_GL_MakeCurrent(window_, context_);
}

bool Window::present() {
  // The exchange stands first so that keep() holds for one call only, with or without a context:
  // after keep(), this present() answers false and the next one swaps again.
  if (std::exchange(kept_, false) || !context_) return false;
  SDL_GL_SwapWindow(window_);
  return !minimized();
}

bool Window::set_vertical_sync(bool on) {
  if (!context_) return false;
  SDL_GL_SetSwapInterval(on ? 1 : 0);
  // Asks again instead of trusting the request, which the driver may refuse.
  return vertical_sync();
}

bool Window::vertical_sync() const {
  return context_ && SDL_GL_GetSwapInterval() != 0;
}

// ---- UI units

double Window::scale() const {
  const Vec2 pixels = size();
  // The tighter side decides: 2560 × 1080 pixels give min(2, 1.5) = 1.5, thus a view of about 1707
  // × 720 units. A content scale above 1 makes the view smaller than that.
  return std::min(pixels.x / SMALLEST_VIEW.x, pixels.y / SMALLEST_VIEW.y) * content_scale_;
}

Rect Window::view() const {
  return {Vec2(0), to_view(size())};
}

void Window::set_content_scale(double scale) {
  content_scale_ = clamp(scale, 0.5, 2);
}

void Window::set_safe_area(const Rect& area, std::vector<Rect> cutouts) {
  safe_area_ = area;
  // Both are replaced together; a call without cutouts clears the earlier ones.
  cutouts_ = std::move(cutouts);
}

// ---- Typing

void Window::set_keyboard(Keyboard kind, const Rect& field) {
  if (!window_) return;
  if (kind == Keyboard::NONE) return SDL_StopTextInput();
  if (!field.empty()) {  // input methods open their list of characters beside it
    int width = 0, height = 0;
    SDL_GetWindowSize(window_, &width, &height);
    // SDL wants window points, which differ from pixels on dense screens. With 1280 points across
    // 2560 pixels the factor is 0.5: at scale 2, unit 100 is pixel 200 and point 100.
    const Vec2 points = Vec2(width, height) / size();
    const Vec2 low = to_pixels(field.low) * points, extent = to_pixels(field.size()) * points;
    const SDL_Rect area = {int(low.x), int(low.y), int(extent.x), int(extent.y)};
    SDL_SetTextInputRect(&area);
  }
  SDL_StartTextInput();
}

}  // namespace tess
