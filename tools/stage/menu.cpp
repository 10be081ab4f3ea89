// The main menu, and the whole game from its start.

#include "audio/game_audio.hpp"
#include "main/root.hpp"
#include "online/room/session.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

void show_game(Stage& stage) {
  join_screens();
  stage.tree().add_service<Session>(MatchService::NAME);
  GameAudio::get();  // reads its sounds
  stage.add<Root>("Root");
}

const Page GAME{"game", "the whole game from its start; --wait 5 for the main menu", show_game};
const Page MENU{"menu", "the main menu", [](Stage& stage) { stage.add<MainMenu>(); }};
const Page SAFE_MENU{"menu-safe", "… after a start without risks", [](Stage& stage) {
                       Graphics::safe_mode = true;
                       stage.add<MainMenu>();
                     }};

}  // namespace

}  // namespace tess
