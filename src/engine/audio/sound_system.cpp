/*
 * Mixes the sound of one scene tree and passes it to an SDL device, to a recording or to nobody.
 * Starts and stops gathered during a frame reach the mixer together in one locked update, which
 * runs after layout. With a device open, SDL's own thread pulls the samples through the callback,
 * so each use of the mixer here happens under guard_. Without one, update() moves the mixer on by
 * the frame's length.
 */
#include "engine/audio/sound_system.hpp"

#include <SDL.h>

#include <algorithm>

#include "engine/audio/sound_player.hpp"
#include "engine/scene/tree.hpp"

namespace tess {

namespace {

constexpr int DEVICE_FRAMES = 1024;  // asked for at once: 21 ms

}  // namespace

// Holds SDL's audio open.
struct SoundSystem::Device {
  SDL_AudioDeviceID id = 0;
  ~Device() {
    // Closing waits for a callback that is still running, so none can reach the mixer afterwards.
    if (id) SDL_CloseAudioDevice(id);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }
};

SoundSystem& SoundSystem::get() {
  SceneTree& tree = *SceneTree::current();
  SoundSystem* system = tree.service<SoundSystem>("SoundSystem");
  return system ? *system : tree.add_service<SoundSystem>("SoundSystem");
}

SoundSystem::SoundSystem() {
  set_mode(Mode::ALWAYS);
}

SoundSystem::~SoundSystem() {
  close_device();
}

// ---- The device

std::string SoundSystem::open_device() {
  close_device();
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return SDL_GetError();
  // Made as soon as the subsystem is up, so that a failed open below also shuts it down again on
  // return.
  auto device = std::make_unique<Device>();
  SDL_AudioSpec wanted{};
  wanted.freq = Mixer::RATE;
  wanted.format = AUDIO_F32SYS;
  wanted.channels = 2;
  wanted.samples = DEVICE_FRAMES;
  wanted.userdata = this;
  wanted.callback = [](void* system, Uint8* bytes, int size) {
    SoundSystem& self = *static_cast<SoundSystem*>(system);
    const std::lock_guard lock(self.guard_);
    // SDL counts in bytes: 1024 stereo frames are 8192 bytes, hence 2048 floats.
    self.mixer_.render({reinterpret_cast<float*>(bytes), std::size_t(size) / sizeof(float)});
  };
  // The last 0 allows no deviation from the wanted format. SDL converts if the hardware differs,
  // so the callback can rely on stereo floats at the mixer's rate.
  device->id = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  if (!device->id) return SDL_GetError();
  recording_ = false;
  device_ = std::move(device);
  // SDL opens devices paused; the callback begins only here, when the members are set.
  SDL_PauseAudioDevice(device_->id, 0);
  return {};
}

// Must not be called with guard_ held: closing waits for the callback, which may itself be waiting
// for guard_.
void SoundSystem::close_device() {
  device_.reset();
}

void SoundSystem::record() {
  close_device();
  recording_ = true;
  record_.clear();
}

std::vector<float> SoundSystem::take_recording() {
  return std::exchange(record_, {});
}

// ---- Buses

void SoundSystem::set_volume(std::string_view bus, double decibels) {
  const std::lock_guard lock(guard_);
  if (const int index = Mixer::bus(bus); index >= 0) mixer_.set_volume(index, decibels);
}

void SoundSystem::set_muted(std::string_view bus, bool muted) {
  const std::lock_guard lock(guard_);
  if (const int index = Mixer::bus(bus); index >= 0) mixer_.set_muted(index, muted);
}

void SoundSystem::set_cutoff(std::string_view bus, double hz) {
  const std::lock_guard lock(guard_);
  if (const int index = Mixer::bus(bus); index >= 0) mixer_.set_cutoff(index, hz);
}

// ---- Once a frame, when everything that moves has moved

void SoundSystem::frame(double seconds) {
  tree()->after_layout(this, [=, this] { update(seconds); });
}

void SoundSystem::add(SoundPlayer& player) {
  const Handle<SoundPlayer> handle = player;
  if (std::find(players_.begin(), players_.end(), handle) == players_.end()) players_.push_back(handle);
}

void SoundSystem::update(double seconds) {
  std::vector<Handle<SoundPlayer>> finished;
  {
    const std::lock_guard lock(guard_);
    // Comes before the stops and starts, so that they do not reach back into time already past.
    if (!device_) pass(seconds);
    for (const Mixer::Voice voice : stopping_) mixer_.stop(voice);
    stopping_.clear();

    const Node3D* camera = listener_.get();
    const Transform ears = camera ? camera->drawn_world() : Transform{};
    for (const Handle<SoundPlayer>& player : players_)
      if (player && player->update(mixer_, camera ? &ears : nullptr)) finished.push_back(player);
    mixer_.collect();
  }
  std::erase_if(players_, [](const auto& player) { return !player || !player->playing(); });
  // Emitted after the lock is released, because a handler may call set_volume() or the like, and
  // guard_ cannot be locked twice by one thread. The handle is tested again since an earlier
  // handler may have removed the player.
  for (const Handle<SoundPlayer>& player : finished)
    if (player) player->finished.emit();
}

// The frame that has passed, with the sounds that were playing in it.
void SoundSystem::pass(double seconds) {
  // The fraction is carried over: at 800.5 frames a tick, 800 pass first and 801 the next time.
  surplus_ += seconds * Mixer::RATE;
  const auto frames = std::int64_t(surplus_);
  surplus_ -= double(frames);
  if (!recording_) return mixer_.advance(frames);
  const std::size_t from = record_.size();
  record_.resize(from + 2 * std::size_t(frames));
  mixer_.render(std::span(record_).subspan(from));
}

}  // namespace tess
