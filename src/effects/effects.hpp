#pragma once

// What battle looks like, in single calls: bursts that every effect is built from, and
// the effects of events that are no shell impacts. `parent` is where their emitters
// live. Angles are in degrees, speeds in m/s, lives in seconds.
//
// Points from peers may be anything: what is not finite shows nothing.

#include "effects/emitters.hpp"

namespace tess::Effects {

// What bursts are made of, each made once.
namespace Art {
const EffectArt& spark();
const EffectArt& ember();  // a spark of half its length
const EffectArt& glow();   // fire
const EffectArt& puff();   // smoke and dust
const EffectArt& chip(const Color& color);
const EffectArt& metal_shard();
const EffectArt& grass_clipping();
}  // namespace Art

// All that effects of any kind are made of, while something is loading: the first flash of a
// battle then costs no more than the hundredth.
void prepare(Node& scene);

// ---- Bursts

// What is far from the camera has a third of its particles.
Particles* burst(Node& parent, const EffectArt& art, const Vec3& point, const Vec3& axis, Burst how);

void sparks(Node& parent, const Vec3& point, const Vec3& axis, double size, int count, double spread,
            const Color& tint = rgb(0xfff9ce));
Particles* cloud(Node& parent, const Vec3& point, const Vec3& axis, int count, double life,
                 const Interval& speed, double size, const Color& tint, double heat = 0, double drag = 4);
// Soil or water in lumps and jets, which falls back.
Particles* splash(Node& parent, const Vec3& point, const Vec3& axis, int count, double life,
                  const Interval& speed, double size, const Color& start, const Color& end);
Particles* flash(Node& parent, const Vec3& point, const Vec3& axis, double size, double life, double spread,
                 const Color& start, const Color& end, int count);
void surface_fragments(Node& parent, const Vec3& point, const Vec3& axis, const Color& color, int count,
                       double weight, double life, double spread);
void metal_fragments(Node& parent, const Vec3& point, const Vec3& axis, double size, bool ricochet);
void grass(Node& parent, const Vec3& point, const Vec3& axis, double weight);

// Puffs that start on level ground thin out towards it, so that it does not cut them.
void stand_on(std::initializer_list<Particles*> bursts, const Vec3& point, const Vec3& normal = UP);

// Whether a short light may be made; phones bear two at once.
bool allow_flash_light(Node& parent, const Vec3& point, double seconds);

// ---- Events

// Ammunition that explodes; `vent` is where the fire breaks out of the vehicle.
void explosion(Node& parent, const Vec3& point, const Vec3& vent, bool catastrophic);
void wreck_dust(Node& parent, const Vec3& point);
void landing(Node& parent, const Vec3& point);  // of a thrown turret
void spray(Node& parent, const Vec3& point);    // of an extinguisher
void crushed_car(Node& parent, const Vec3& point);
void smoke_launch(Node& parent, const Vec3& point, const Vec3& axis);
void smoke_trigger(Node& parent, const Vec3& point, const Vec3& normal);
// The shell around a dart falls apart before the muzzle, which looks along −z.
void carrier_release(Node& parent, const Transform& muzzle, double caliber_mm);

}  // namespace tess::Effects
