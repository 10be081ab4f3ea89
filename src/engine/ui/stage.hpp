#pragma once

// Runs any tree of nodes without a window, for tests and for looking at screens.
//
//   Stage stage(1280, 720);
//   stage.add<MainMenu>();
//   stage.click("设置");              // by name, by text or by place
//   stage.type("铁壁");
//   stage.frames(3);
//   stage.save("settings.png");
//
// Everything goes the way that real keys, mice and fingers go. Without a renderer
// on the machine all works but the pictures, which are empty.

#include <memory>
#include <string_view>

#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"
#include "engine/ui/interface.hpp"

namespace tess {

class Stage {
 public:
  explicit Stage(int width = 1280, int height = 720, Window::Kind kind = Window::Kind::OFFSCREEN);
  ~Stage();

  SceneTree& tree() { return *tree_; }
  Interface& interface() { return *interface_; }
  template <class T, class... Args>
  T& add(std::string_view name = {}, Args&&... args) {
    return tree_->add<T>(name, std::forward<Args>(args)...);
  }

  Window& window() { return window_; }
  void resize(int width, int height);  // pixels
  void frames(int count = 1);          // sixty a second
  void seconds(double seconds);        // as many frames as that takes

  // ---- Controls, by name, by what they show or by their spoken name: the topmost that is visible

  Control* find(std::string_view what) const;  // null when absent
  Vec2 place(std::string_view what) const;     // its middle; outside the screen when absent

  // ---- Mouse and keys; each call lets one frame pass

  void click(std::string_view what) { click(place(what)); }
  void click(const Vec2& at, MouseButton button = MouseButton::LEFT);
  void mouse(const Vec2& at);  // moves it there
  void mouse_down(const Vec2& at, MouseButton button = MouseButton::LEFT);
  void mouse_up(const Vec2& at, MouseButton button = MouseButton::LEFT);
  void wheel(const Vec2& at, double notches);
  void key(KeyCode key, bool ctrl = false, bool shift = false);  // down and up
  void key_down(KeyCode key, bool repeat = false);
  void key_up(KeyCode key);
  void type(std::string_view text);

  // ---- Fingers

  void tap(std::string_view what) { tap(place(what)); }
  void tap(const Vec2& at);
  void touch(int finger, const Vec2& at);
  void drag(int finger, const Vec2& to);
  void lift(int finger, bool cancelled = false);

  // ---- Looking

  Image picture();                     // what the last frame showed; empty without a renderer
  bool save(const std::string& path);  // as PNG

 private:
  void send(InputEvent event);

  Window window_;
  std::unique_ptr<SceneTree> tree_;
  std::unique_ptr<Interface> interface_;
  Vec2 fingers_[10]{};
};

}  // namespace tess
