/*
 * Eases a player's loudness and pitch towards their goals, and starts or stops the player when
 * loudness calls for it.
 */
#include "audio/fading_loop.hpp"

#include "engine/core/random.hpp"

namespace tess {

namespace {

constexpr double PITCH_RATE = 8;

}  // namespace

void FadingLoop::follow(double goal, double pitch, double seconds, const Manner& manner) {
  if (!player) return;
  gain += (goal - gain) * ease(manner.rate, seconds);
  player->set_volume(db_from_gain(gain));
  player->set_pitch(lerp(player->pitch(), pitch, std::min(1.0, PITCH_RATE * seconds)));
  if (!player->playing()) {
    // With start above stop, as in the engines' 0.007 and 0.004, a goal between the two neither
    // starts nor stops the loop.
    if (goal > manner.start) player->play(Random::common().real(0, manner.offset));
  } else if (gain < manner.stop && goal < manner.stop) {
    player->stop();
  }
}

void FadingLoop::halt() {
  gain = 0;
  if (player) player->stop();
}

}  // namespace tess
