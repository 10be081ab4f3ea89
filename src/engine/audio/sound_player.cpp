#include "engine/audio/sound_player.hpp"

#include "engine/audio/sound_system.hpp"

namespace tess {

namespace {

constexpr double TREBLE_LOSS = 0.56;                    // −5 dB, what remains of the treble far away
constexpr double SOFT = 8, LOUD = 10;                   // reference distances, m …
constexpr double SOFT_FALLS = 0.65, LOUD_FALLS = 0.35;  // … 1: as in the open, 0: as loud everywhere
constexpr double FADE = 0.95;       // share of the way to silence where the last fade begins
constexpr double WIDEST_PAN = 0.8;  // a sound from the side still reaches the other ear
constexpr double NEAR = 1.5;        // metres; nearer than this a sound has no clear side

// 1 up to the reference distance. Beyond it sound falls more gently than in the open: else the
// player's own engine would hide who shoots at him. Guns and blasts carry further than engines.
double falloff(double distance, double reference, double silence) {
  const double falls = lerp(SOFT_FALLS, LOUD_FALLS, clamp((reference - SOFT) / (LOUD - SOFT), 0, 1));
  const double gain = std::pow(reference / std::max(distance, reference), falls);
  return silence > 0 ? gain * (1 - smoothstep(silence * FADE, silence, distance)) : gain;
}

}  // namespace

void SoundPlayer::play(double from_seconds) {
  if (!clip_ || !in_tree()) return;
  if (!system_) system_ = SoundSystem::get();
  while (int(sounds_.size()) >= std::max(1, overlap_)) {
    system_->stop(sounds_.front().voice);
    sounds_.erase(sounds_.begin());
  }
  if (sounds_.empty()) system_->add(*this);
  sounds_.push_back({clip_, volume_, pitch_, from_seconds});
}

void SoundPlayer::stop() {
  for (const Sound& sound : sounds_)
    if (system_) system_->stop(sound.voice);
  sounds_.clear();
}

void SoundPlayer::kind_leaving() {
  stop();
  Node3D::kind_leaving();
}

void SoundPlayer::set_bus(std::string_view name) {
  bus_ = std::max(0, Mixer::bus(name));
}

void SoundPlayer::set_reach(double reference, double silence) {
  reference_ = reference;
  silence_ = silence;
}

bool SoundPlayer::update(Mixer& mixer, const Transform* ears) {
  for (Sound& sound : sounds_) {
    if (overlap_ <= 1) {
      sound.volume = volume_;
      sound.pitch = pitch_;
    }
    const Mixer::Tone wanted = tone(sound, ears);
    if (sound.voice == 0)
      sound.voice = mixer.start(sound.clip, wanted, sound.from);
    else
      mixer.change(sound.voice, wanted);
  }
  const auto ended = std::erase_if(sounds_, [&](const Sound& sound) { return !mixer.playing(sound.voice); });
  return ended > 0 && sounds_.empty();
}

Mixer::Tone SoundPlayer::tone(const Sound& sound, const Transform* ears) const {
  const double gain = gain_from_db(sound.volume);
  Mixer::Tone tone{.bus = bus_, .left = gain, .right = gain, .pitch = sound.pitch, .held = !can_process()};
  if (!has_place() || !ears) return tone;

  const Vec3 way = world_position() - ears->origin;
  const double distance = length(way);
  const double near = falloff(distance, reference_, silence_);
  const double side = dot(way, normalized(ears->basis[0])) / std::max(distance, NEAR) * WIDEST_PAN;
  const double angle = (side + 1) * PI / 4;  // the power of both ears together stays the same
  tone.left = gain * near * std::sqrt(2.0) * std::cos(angle);
  tone.right = gain * near * std::sqrt(2.0) * std::sin(angle);
  if (loses_treble_) tone.treble = lerp(TREBLE_LOSS, 1, near);
  return tone;
}

}  // namespace tess
