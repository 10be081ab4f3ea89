/*
 * Plays the single sounds of the field through a fixed pool of players, and hangs lasting ones,
 * such as fires and engines, on the vehicles and modules themselves. The event methods turn a
 * shot, a hit or a failure into cues with volume, pitch, bus and priority; cue() looks up the clip
 * and voice() picks the player. For the player's own vehicle they may choose a higher priority and
 * the cabin buses. A vehicle has to be attached before it becomes the driver's, and is silenced
 * and forgotten when it leaves the tree.
 */
#include "audio/field_audio.hpp"

#include <cmath>
#include <tuple>

#include "audio/engine_audio.hpp"
#include "audio/game_audio.hpp"
#include "audio/sound_bank.hpp"
#include "audio/vehicle_loops.hpp"
#include "engine/audio/sound_system.hpp"
#include "engine/core/clock.hpp"
#include "engine/scene/tween.hpp"

namespace tess {

namespace {

constexpr std::string_view VEHICLE = "Vehicle", WEAPONS = "Weapons";
constexpr std::string_view CABIN_VEHICLE = "CabinVehicle", CABIN_WEAPONS = "CabinWeapons";

constexpr double PRIORITY_STEP = 45;  // m, each of which makes a sound less important
constexpr int MOST_STEPS = 3;
constexpr double ONE_LAYER_FROM = 72;  // m, for the guns of others

constexpr int LIGHT_IMPACT_PAUSE = 160, FAILURE_PAUSE = 120;  // ms
constexpr double LIGHT_CALIBER = 55;                          // mm

constexpr const char* MACHINE_GUNS[] = {"mg42_shot", "mg34_shot", "m2_shot", "pkm_shot", "besa_shot"};
// An index into MACHINE_GUNS, so it has to move along if that table is reordered.
constexpr int HEAVY_MACHINE_GUN = 2;

struct Terminal {
  std::string_view family;
  const char* clip;
};
constexpr Terminal TERMINALS[] = {{"dart", "terminal_dart"},
                                  {"jet", "terminal_jet"},
                                  {"scab", "terminal_scab"},
                                  {"burst", "terminal_burst"}};

// A model outside the table takes the nearest end: 9 plays the last entry instead of reading past
// it.
const char* machine_gun_clip(int model) {
  return MACHINE_GUNS[std::size_t(clamp(model, 0, double(std::size(MACHINE_GUNS)) - 1))];
}

const Node3D* listener() {
  return SoundSystem::get().listener();
}

}  // namespace

FieldAudio::FieldAudio() {
  for (Voice& voice : voices_) {
    voice.player = &add<SoundPlayer>("Voice");
    voice.player->set_loses_treble(true);
  }
}

// ---- Voices

void FieldAudio::cue(const Cue& cue) {
  voice(Sounds::clip(cue.clip), cue);
}

void FieldAudio::voice(const Clip& clip, const Cue& cue) {
  if (!can_process()) return;
  int priority = cue.priority;
  if (const Node3D* ears = listener()) {
    const double distance = length(cue.at - ears->world_position());
    // Written as a negation so that a distance that is not a number is refused too.
    if (!(distance < MAX_REACH)) return;
    // A cue of priority 5 at 100 m loses int(100 / 45) = 2 and competes as 3. The lowered value is
    // stored with the voice, so distant sounds are also displaced sooner.
    priority -= std::min(MOST_STEPS, int(distance / PRIORITY_STEP));
  }
  Voice* chosen = nullptr;
  // The first idle voice wins at once. Otherwise the least important one gives way, the oldest
  // among equals; a voice of the same priority as the new sound may be taken, a higher one may
  // not.
  for (Voice& voice : voices_) {
    if (!voice.player->playing()) {
      chosen = &voice;
      break;
    }
    if (voice.priority > priority) continue;
    if (!chosen || std::tie(voice.priority, voice.started) < std::tie(chosen->priority, chosen->started))
      chosen = &voice;
  }
  if (!chosen) return;

  chosen->priority = priority;
  chosen->started = ++started_;
  SoundPlayer& player = *chosen->player;
  player.stop();
  player.set_position(cue.at);
  player.set_bus(cue.bus);
  player.set_reach(cue.reach, MAX_REACH);
  player.set_volume(cue.decibels);
  player.set_pitch(cue.pitch);
  player.set_clip(clip);
  player.play();
}

// ---- Guns

void FieldAudio::shot(const GunShot& shot) {
  // Size runs from 0 at 39 mm to 1 at 152 mm and makes the shot deeper and louder. Barrel length
  // runs from 18 to 75 calibres: 56 gives 38 / 57 = 0.67, which puts the crack at -2.2 dB before
  // any cut for the inside.
  const double size = smoothstep(39, 152, shot.caliber);
  const double long_tube = clamp((shot.length - 18) / (75 - 18), 0, 1);
  const double pitch = lerp(1.24, 0.78, size) * lerp(1.02, 0.92, long_tube) * random_.real(0.97, 1.03);
  const bool inside = shot.own && interior_mix;
  const std::string_view bus = inside ? CABIN_WEAPONS : WEAPONS;
  const int focus = shot.own ? 2 : 0;
  const double body = lerp(-4.1, 1.9, size);

  const Node3D* ears = listener();
  // A near shot takes four or five of the sixteen voices. Distant guns of others make do with one,
  // so that a large battle doesn't use up the pool.
  if (!shot.own && ears && length(shot.muzzle - ears->world_position()) > ONE_LAYER_FROM)
    return cue({"muzzle_body", shot.muzzle, bus, body, pitch * 0.9, 19, 4});
  if (shot.own) GameAudio::get().foreground_impact();

  cue({"muzzle_crack", shot.muzzle, bus, lerp(-4.8, -0.9, long_tube) - (inside ? 3 : 0), pitch, 14,
       4 + focus});
  cue({"muzzle_body", shot.muzzle, bus, body, pitch * 0.96, 19, 5 + focus});
  cue({"muzzle_tail", shot.muzzle, bus, lerp(-10, -3.3, size) - (inside ? 6 : 0),
       pitch * (shot.enclosed ? 1.22 : 0.95), 18, 3});
  cue({"recoil", shot.breech, bus, lerp(-10, -4.8, size) + (inside ? 4 : 0), pitch, 7.5, 2});
  if (shot.brake_ports > 0)
    cue({"muzzle_brake", shot.muzzle, bus, -11.8 + 4.3 * size, 0.93 + 0.035 * shot.brake_ports, 11, 3});
}

void FieldAudio::rapid_shot(const RapidShot& shot) {
  const bool inside = shot.own && interior_mix;
  const std::string_view bus = inside ? CABIN_WEAPONS : WEAPONS;
  const double variation = random_.real(0.973, 1.027);
  const int priority = shot.own ? 5 : 3;
  // Machine guns return here with a single cue; what follows is for autocannons, which add the
  // sound of their mechanism at a low priority.
  if (shot.machine_gun >= 0) {
    const bool heavy = shot.machine_gun == HEAVY_MACHINE_GUN;
    return cue({machine_gun_clip(shot.machine_gun), shot.muzzle, bus, (heavy ? -5 : -9) - (inside ? 2.7 : 0),
                variation, heavy ? 10.1 : 7.2, priority});
  }
  const double weight = smoothstep(20, 45, shot.caliber);
  cue({"autocannon_shot", shot.muzzle, bus, lerp(-7.9, -4.2, weight) - (inside ? 1.5 : 0),
       variation * lerp(1.15, 0.85, weight), lerp(10.1, 14.5, weight), priority});
  cue({"auto_cycle", shot.mechanism, bus, inside ? -16.0 : -20.0, variation, 6.7, 2});
}

void FieldAudio::gun_moved(const Node3D& vehicle, const GunMechanism& gun) {
  if (!is_driver(vehicle)) return;
  if (gun.machine_gun >= 0) {
    const bool heavy = gun.machine_gun == HEAVY_MACHINE_GUN;
    const double pitch = (heavy ? 1.02 : 1.24) * random_.real(0.97, 1.03);
    cue({gun.part, gun.breech, CABIN_WEAPONS, -9, pitch, 4.6, 3});
    // Loading a machine gun is heard as two sounds from one event, the second quieter and less
    // important.
    if (gun.part == "load_round")
      cue({"breech_close", gun.breech, CABIN_WEAPONS, -13, heavy ? 1.22 : 1.46, 4.6, 2});
    return;
  }
  // 75 mm plays at 1 and 150 mm at about 0.84, before the random spread. The lower bound of 1
  // keeps a calibre of zero out of the division.
  const double pitch = std::pow(75 / std::max(1.0, gun.caliber), 0.26) * random_.real(0.96, 1.04);
  if (gun.part == "shell_case") return cue({gun.part, gun.floor, CABIN_WEAPONS, -1.5, pitch, 10.5, 4});
  cue({gun.part, gun.breech, CABIN_WEAPONS, -7, pitch, 6.8, 2});
}

// ---- Hits

bool FieldAudio::allowed(Limits& limits, const Node* vehicle, int pause) {
  // A vehicle not yet listed is entered with the present time and so passes at once. Refused calls
  // don't lengthen the pause: with 160 ms, of hits at 0, 100 and 170 ms the first and the last are
  // heard.
  const std::int64_t now = Clock::milliseconds();
  std::int64_t& until = limits.try_emplace(vehicle, now).first->second;
  if (now < until) return false;
  until = now + pause;
  return true;
}

void FieldAudio::impact(const ImpactSound& hit) {
  const bool light = hit.caliber < LIGHT_CALIBER;
  // Refused hits return before anything else happens. Light hits without a target, such as those
  // on the ground, aren't limited.
  if (light && hit.target && !allowed(light_impacts_, hit.target, LIGHT_IMPACT_PAUSE)) return;
  const std::string_view bus = hit.own && interior_mix ? CABIN_WEAPONS : WEAPONS;

  const bool rebound = hit.report && hit.ricochet && !hit.internal;
  // Later choices override earlier ones: the surface, then the report of the hit, then the family
  // of the charge unless the shot bounced or left fragments, and last a fused charge that went off
  // without a burst point.
  std::string_view clip = hit.surface;
  Vec3 at = hit.point;
  if (rebound) {
    clip = "ricochet";
    at = hit.bounce.value_or(at);
  } else if (hit.report) {
    clip = hit.penetrated ? "penetration" : !hit.internal || hit.layers ? "armor_stop" : "fragments";
  }
  if (!rebound && clip != "fragments")
    for (const Terminal& terminal : TERMINALS)
      if (terminal.family == hit.family) clip = terminal.clip;
  const bool fused = hit.family == "fused";
  if (fused && hit.detonated && !hit.burst) {
    clip = "terminal_burst";
    at = hit.surface_blast.value_or(at);
  }

  // The lower bound keeps the logarithm finite. A strength of 1 gives -5 dB; 0.5 gives -8.6 dB, a
  // reach of 8.3 m instead of 11.8 and a pitch about 11% higher, before the other adjustments.
  const double weight = clamp(hit.strength, 0.12, 1.85);
  double volume = -5 + 12 * std::log10(weight) - (light ? 2.5 : 0);
  if (clip == "fragments")
    volume -= 4;
  else if (!rebound)
    volume += std::min(3.0, 2.6 * hit.charge);
  if (hit.own && !light) GameAudio::get().foreground_impact();
  const int priority = (light ? 2 : 4) + (hit.own ? 2 : 0);
  cue({clip, at, bus, volume, hit.pitch * random_.real(0.94, 1.06) * std::pow(weight, -0.15),
       11.8 * std::sqrt(weight), priority});

  // A fused round with a burst point is heard twice: the hit itself, then the burst where it took
  // place.
  if (hit.burst && fused)
    cue({"terminal_burst", *hit.burst, bus, volume - 2.4, 0.81, 12, priority});
  else if (hit.exit && hit.passed_through && hit.own && !light)
    cue({"fragments", *hit.exit, bus, volume - 9, 1.12, 7, 3});
}

// ---- What happens to vehicles

void FieldAudio::fire_changed(Node3D& vehicle, Node3D& module, bool burning) {
  constexpr double FADE_SECONDS = 0.15, FADED = -48, SILENCE = 48;
  const auto known = fires_.find(&module);
  // The handle may be empty although the module is listed, when its player has gone in the
  // meantime.
  SoundPlayer* fire = known != fires_.end() ? known->second.get() : nullptr;
  if (!burning) {
    if (known == fires_.end()) return;
    // The entry goes before the fade ends, so the module can catch fire again meanwhile and the
    // dying sound no longer counts towards MAX_FIRES.
    fires_.erase(known);
    if (!fire) return;
    tween(*fire)
        .glide(*fire, &SoundPlayer::volume, &SoundPlayer::set_volume, FADED, FADE_SECONDS)
        .then([fire] { fire->free(); });
    return;
  }
  if (fire) return;
  const std::string_view bus = is_driver(vehicle) ? CABIN_VEHICLE : VEHICLE;
  cue({"fire_ignite", module.world_position(), bus, -4.5, random_.real(0.92, 1.08), 10.2, 3});
  // Entries without a player are dropped first, or they would use up the limit. A fire beyond it
  // still has its ignition, played above, but gets no loop.
  std::erase_if(fires_, [](const auto& each) { return !each.second; });
  if (fires_.size() >= MAX_FIRES) return;
  SoundPlayer& made = module.add<SoundPlayer>("Fire");
  made.set_clip(Sounds::clip("fire_loop").looped());
  made.set_bus(bus);
  made.set_reach(5.3, SILENCE);
  made.set_volume(-12);
  made.play(random_.real());
  fires_[&module] = made;
}

void FieldAudio::module_failed(const Node3D& vehicle, Breakable kind, const Vec3& at) {
  const std::string_view clip = kind == PartKind::TRACK      ? "track_break"
                                : kind == ModuleKind::ENGINE ? "engine_break"
                                : kind == PartKind::TIRE     ? "tire_puncture"
                                                             : "module_break";
  const bool small = clip == "module_break";
  // Of several general failures on one vehicle within 120 ms just the first is heard. Tracks,
  // engines and tyres aren't held back here.
  if (small && !allowed(failures_, &vehicle, FAILURE_PAUSE)) return;
  cue({clip, at, is_driver(vehicle) ? CABIN_VEHICLE : VEHICLE, small ? -11.0 : -4.0, 1, 10, 3});
}

void FieldAudio::ammunition_exploded(const Node3D& vehicle, const Vec3& at, bool all) {
  const bool own = is_driver(vehicle);
  if (own) GameAudio::get().foreground_impact();
  cue({all ? "ammo_blast" : "blast", at, own ? CABIN_WEAPONS : WEAPONS, -1, 0.94, 17, own ? 7 : 5});
}

void FieldAudio::work_stage(const Node3D& vehicle, bool repair, const Vec3& at) {
  cue({repair ? "repair_work" : "extinguish_spray", at, is_driver(vehicle) ? CABIN_VEHICLE : VEHICLE, -5,
       random_.real(0.96, 1.04), 7, 3});
}

void FieldAudio::debris_landed(const Vec3& at) {
  cue({"wreck_landing", at, VEHICLE, -1, 1, 15, 4});
}

void FieldAudio::car_crushed(const Vec3& at) {
  cue({"car_crush", at, VEHICLE, -2, random_.real(0.92, 1.08), 13, 4});
}

// ---- Vehicles come and go

void FieldAudio::attach(Node3D& vehicle, VehicleFacts facts, bool local) {
  // The engine takes its share before the facts are moved into the map, and the map needs its
  // entry before set_driver() looks there for the running gear.
  if (facts.has_engine) vehicle.add<EngineAudio>("EngineAudio", *this, facts.engine, facts.engine_now);
  vehicles_[&vehicle] = std::move(facts);
  if (local) set_driver(&vehicle);
  vehicle.leaving_tree.connect(this, [this, &vehicle] { release_vehicle(vehicle), forget(&vehicle); }).once();
}

// A vehicle that isn't attached becomes the driver's without loops, and a second call with the
// same one returns at once. So attach() has to come first.
void FieldAudio::set_driver(Node3D* vehicle) {
  if (driver_.get() == vehicle) return;
  if (driver_loops_) driver_loops_->free();
  driver_ = vehicle;
  const auto facts = vehicles_.find(vehicle);
  if (facts == vehicles_.end()) return;
  driver_loops_ =
      vehicle->add<VehicleLoops>("VehicleAudio", *this, facts->second.running, facts->second.running_now);
}

void FieldAudio::release_vehicle(Node3D& vehicle) {
  if (is_driver(vehicle)) set_driver(nullptr);
  // Disabled before the players are stopped, since another frame() could start the motors again.
  if (EngineAudio* engine = vehicle.first<EngineAudio>()) engine->set_mode(Mode::DISABLED);
  for (SoundPlayer* player : vehicle.below<SoundPlayer>()) {
    player->stop();
    player->set_clip({});
  }
}

// The maps are keyed by address, so entries must not outlive the vehicle: a new node at the same
// address would inherit them.
void FieldAudio::forget(const Node* vehicle) {
  vehicles_.erase(vehicle);
  light_impacts_.erase(vehicle);
  failures_.erase(vehicle);
}

// Vehicles and driver stay registered; just the voices, the fires and the pauses are cleared.
void FieldAudio::reset() {
  for (Voice& voice : voices_) {
    voice.player->stop();
    voice.player->set_clip({});
  }
  for (const auto& fire : fires_)
    if (fire.second) fire.second->free();
  fires_.clear();
  light_impacts_.clear();
  failures_.clear();
}

}  // namespace tess
