// The program: opens the window and runs the game in it.
//
//   tessmark                        plays
//   tessmark --picture=menu.png     needs no display: shows itself what a player would see, and saves it

#include "audio/game_audio.hpp"
#include "engine/audio/sound_system.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/log.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/system/fake_phone.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/system/system_dialog.hpp"
#include "engine/system/window.hpp"
#include "engine/system/workers.hpp"
#include "engine/ui/interface.hpp"
#include "main/root.hpp"
#include "online/room/session.hpp"
#include "settings/optimization.hpp"
#include "ui/kit/side_drawing.hpp"

using namespace tess;

namespace {

constexpr int NO_DISPLAY = 3, NO_GRAPHICS = 4;  // exit codes; ./play knows the first
// The system's message box may know Latin letters only: the last line says it all.
const std::string NO_OPENGL =
    "这台设备没有可用的 OpenGL 3.3，游戏无法显示画面。请安装或更新显卡驱动程序。\n\nOpenGL 3.3: ";
constexpr double MENU_SECONDS = 6;  // until the intro has gone and the main menu stands
constexpr int VEHICLE_MS = 90'000;  // its vehicle takes what the machine needs, but no longer

bool save_picture(SceneTree& tree, const Window& window, const std::string& path) {
  for (double time = 0; time < MENU_SECONDS; time += SceneTree::STEP) tree.frame(SceneTree::STEP);
  const std::int64_t latest = Clock::milliseconds() + VEHICLE_MS;
  while (!tree.top().below<SideDrawing>().empty() && Clock::milliseconds() < latest)
    tree.frame(SceneTree::STEP);
  const Vec2 size = window.size();
  return read_window(int(size.x), int(size.y)).save_png(path);
}

bool run(Window& window, const std::optional<std::string>& picture) {
  SceneTree tree;
  Interface interface(tree, window);
  const std::unique_ptr<FakePhone> phone = FakePhone::from_arguments(tree, window);
  tree.add_service<Optimization>(Optimization::NAME);
  auto& session = tree.add_service<Session>(MatchService::NAME);
  GameAudio::get();
  if (!picture)
    if (const std::string problem = SoundSystem::get().open_device(); !problem.empty())
      Log::error("there will be no sound: " + problem);

  join_screens();
  tree.add<Root>("Root");
  bool good = true;
  if (picture)
    good = save_picture(tree, window, *picture);
  else
    MainLoop::run(tree, window);
  window.hide();
  session.say_goodbye();
  tree.top().free_children();
  return good;
}

}  // namespace

int main(int count, char** values) {
  RunFacts::start(count, values);
  const std::optional<std::string> picture = RunFacts::argument_value("--picture");
  Window window;
  const std::string problem = window.open(
      {.title = RunFacts::TITLE, .kind = picture ? Window::Kind::OFFSCREEN : Window::Kind::SCREEN});
  if (!problem.empty()) {
    Log::error("no window can be opened: " + problem);
    if (!window.lacks_graphics()) return NO_DISPLAY;
    SystemDialog::tell(RunFacts::TITLE, NO_OPENGL + problem);
    return NO_GRAPHICS;
  }
  window.set_vertical_sync(true);
  Gpu::start();
  const bool good = run(window, picture);
  Gpu::stop();
  Workers::leave(good ? 0 : 1);
}
