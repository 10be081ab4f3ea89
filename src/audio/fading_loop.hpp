#pragma once

// A loop that is there only while something happens: it fades towards a loudness and a
// pitch, and starts and stops by itself.

#include "engine/audio/sound_player.hpp"

namespace tess {

struct FadingLoop {
  // How a family of loops fades.
  struct Manner {
    double rate;         // of the loudness, a second
    double start, stop;  // gains
    double offset;       // s: the loops of many vehicles don't begin at the same place
  };

  void follow(double goal, double pitch, double seconds, const Manner& manner);
  void halt();  // at once

  Handle<SoundPlayer> player;
  double gain = 0;
};

}  // namespace tess
