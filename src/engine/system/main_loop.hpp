#pragma once

// The program's main loop, the game loop: one frame of the tree after the other, at the pace that
// the screen, the player and the power of the device allow.
//
//   MainLoop::run(tree, window);
//
// It ends with quit(), or when the window is closed: the nodes hear of that through
// Notice::CLOSE and get one more frame.

namespace tess {

class SceneTree;
class Window;

namespace MainLoop {

void run(SceneTree& tree, Window& window);
void quit();  // after the running frame

void set_frame_cap(int frames_per_second);  // 0: none
int frame_cap();
double frames_per_second();  // measured over the last half second; 0 before that

// Asks whoever draws to save power: Window::keep() instead of drawing the same again.
void set_redraw_on_change(bool on);
bool redraw_on_change();

}  // namespace MainLoop
}  // namespace tess
