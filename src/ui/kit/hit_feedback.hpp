#pragma once

// Tells the player in the middle of a battle that his own shot has hit. Of all that is
// offered within a frame, and while a caption shows, only the strongest counts.

#include "engine/audio/sound_player.hpp"
#include "engine/scene/tween.hpp"
#include "engine/ui/controls/label.hpp"

namespace tess {

enum class HitGrade { NONE, HIT, DAMAGED, DESTROYED };  // from weak to strong

class HitFeedback : public Control {
 public:
  HitFeedback();

  Signal<> dismissed;  // the caption that was showing is gone

  void offer(HitGrade grade);  // shown at the end of the frame
  void clear();
  bool showing_destroyed() const;  // or about to
  void reposition();               // when the safe part of the screen has changed

 private:
  void ready() override;
  void present();
  void dress();
  void animate();
  void hide();

  HitGrade active_ = HitGrade::NONE;   // on the screen
  HitGrade pending_ = HitGrade::NONE;  // the strongest offered since
  bool scheduled_ = false;
  Tween motion_;

  Control& card_;
  Label &title_, &caption_;
  SoundPlayer& cue_;
};

}  // namespace tess
