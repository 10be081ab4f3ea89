#pragma once

// Plain forms for large things: no bevels, and no faces that nobody sees.

#include "hall/hall.hpp"

namespace tess::Hall {

// Along two sides from a corner; it faces along `across` × `upward`.
void quad(Form& form, const Vec3& corner, const Vec3& across, const Vec3& upward);

// Without the faces that look along the given axes: −x, +x, −y, +y, −z, +z.
enum Side { LEFT = 1, RIGHT = 2, BELOW = 4, ABOVE = 8, FRONT = 16, REAR = 32 };
void block(Form& form, const Box& box, int without = BELOW);

// One that stands on `floor`, around a place.
inline void stand(Form& form, const Vec3& place, const Vec3& size, int without = BELOW) {
  block(form, {place - Vec3{size.x / 2, 0, size.z / 2}, place + Vec3{size.x / 2, size.y, size.z / 2}},
        without);
}

Color glow(const Vec3& light);  // the colour that stands for linear light

}  // namespace tess::Hall
