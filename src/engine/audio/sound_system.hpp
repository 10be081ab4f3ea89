#pragma once

// The run's sound: one mixer, what plays into it, and the device that is heard.
// Without a device time passes unheard, so that every sound still ends.

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "engine/audio/mixer.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

class SoundPlayer;

class SoundSystem : public Node {
 public:
  static SoundSystem& get();  // of the tree that stands, of which there must be one; made at the first call

  SoundSystem();
  ~SoundSystem() override;

  std::string open_device();  // what went wrong; empty for success
  void close_device();

  // ---- Buses, by name; unknown names change nothing

  void set_volume(std::string_view bus, double decibels);
  void set_muted(std::string_view bus, bool muted);
  void set_cutoff(std::string_view bus, double hz);  // of the low-pass filter of the cabin buses

  // From where sounds with a place are heard: the camera of the main view. Without one
  // they play in the middle and undamped.
  void set_listener(const Node3D* camera) { listener_ = camera; }
  const Node3D* listener() const { return listener_.get(); }

  // From now on collects what the frames sound like, as left, right, left, …, and plays nothing.
  void record();
  std::vector<float> take_recording();

 private:
  friend class SoundPlayer;
  struct Device;

  void frame(double seconds) override;
  void update(double seconds);
  void pass(double seconds);
  void add(SoundPlayer& player);
  void stop(Mixer::Voice voice) { stopping_.push_back(voice); }

  std::mutex guard_;  // of the mixer: the device asks for sound on its own thread
  Mixer mixer_;
  std::unique_ptr<Device> device_;
  Handle<const Node3D> listener_;
  std::vector<Handle<SoundPlayer>> players_;
  std::vector<Mixer::Voice> stopping_;
  double surplus_ = 0;  // frames of sound, less than one
  bool recording_ = false;
  std::vector<float> record_;
};

}  // namespace tess
