#pragma once

// The game's own sound, beside what the vehicles and the battles make: feedback of
// menus and workshop, the background of the place where the player is, field music.
// One service for the whole run:
//
//   GameAudio::get().ui("save");

#include <string_view>

#include "audio/crew_voice.hpp"
#include "engine/audio/sound_player.hpp"

namespace tess {

class GameAudio : public Node {
 public:
  static constexpr const char* NAME = "GameAudio";
  static GameAudio& get();  // made at the first call

  GameAudio();

  CrewVoice& crew_voice;

  void ui(std::string_view cue = "click");  // "click", "choose", "back", "save" or "error"
  void workshop(std::string_view cue);      // "mount", "remove" or "snap"

  // "menu", "workshop", "field", or any other text for silence.
  void set_ambience(std::string_view place);
  void foreground_impact();     // something loud close by: the field music steps back
  void set_cabin(bool inside);  // hears the vehicle from inside

 private:
  // A background that fades in and out.
  struct Bed {
    SoundPlayer& player;
    double gain = 0, goal = 0;  // linear
    void fade(double seconds, double rate, double duck = 0);
  };

  void frame(double seconds) override;
  SoundPlayer& player(std::string_view name, std::string_view bus, int overlap = 1);
  Bed bed(std::string_view clip);
  void move_cabin(double seconds);

  SoundPlayer &feedback_, &mechanics_;
  Bed music_, ventilation_, yard_;
  double duck_ = 0, duck_hold_ = 0;      // 0 … 1; seconds
  double cabin_ = 0, cabin_goal_ = 0;    // 0 in the open, 1 inside
  std::int64_t last_click_, last_snap_;  // milliseconds
};

}  // namespace tess
