#pragma once

// A node that plays clips.
//
//   auto& horn = truck.add<SoundPlayer>("Horn");
//   horn.set_clip(Clip::load("assets/audio/horn.wav"));
//   horn.set_bus("Vehicle");
//   horn.set_reach(8, 70);   // without it the sound has no place and is heard everywhere alike
//   horn.play();
//
// What is started in one frame is heard from the same instant on. While the node
// cannot process, its sounds hold; when it leaves the tree, they stop.

#include <vector>

#include "engine/audio/mixer.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

class SoundSystem;

class SoundPlayer : public Node3D {
 public:
  using Node3D::Node3D;

  Signal<> finished;  // it fell silent by itself, not through stop()

  void play(double from_seconds = 0);  // without a clip nothing happens
  void stop();
  bool playing() const { return !sounds_.empty(); }  // from the call of play() on

  // Heard from the next play() on.
  void set_clip(const Clip& clip) { clip_ = clip; }
  const Clip& clip() const { return clip_; }

  void set_bus(std::string_view name);
  void set_volume(double decibels) { volume_ = decibels; }  // −80 and below is silence
  double volume() const { return volume_; }
  void set_pitch(double pitch) { pitch_ = pitch; }  // 0.25 … 4
  double pitch() const { return pitch_; }

  // How many sounds may overlap; one more ends the oldest. Above 1 each keeps the
  // volume and pitch it began with, a single one follows every change.
  void set_overlap(int sounds) { overlap_ = sounds; }

  // Attenuation: heard from the node's place, at full volume up to `reference` metres, then ever
  // softer, and not at all from `silence` metres on (0: no such limit).
  void set_reach(double reference, double silence = 0);
  bool has_place() const { return reference_ > 0; }
  void set_loses_treble(bool loses) { loses_treble_ = loses; }  // with the distance

 protected:
  void kind_leaving() override;

 private:
  friend class SoundSystem;
  struct Sound {
    Clip clip;
    double volume, pitch, from;
    Mixer::Voice voice = 0;  // none until the end of the frame
  };

  bool update(Mixer& mixer, const Transform* ears);  // true when its last sound has ended
  Mixer::Tone tone(const Sound& sound, const Transform* ears) const;

  Clip clip_;
  int bus_ = Mixer::MASTER;
  double volume_ = 0, pitch_ = 1;
  double reference_ = 0, silence_ = 0;  // metres
  int overlap_ = 1;
  bool loses_treble_ = false;
  std::vector<Sound> sounds_;  // the oldest first
  Handle<SoundSystem> system_;
};

}  // namespace tess
