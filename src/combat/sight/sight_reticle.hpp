#pragma once

// The aiming mark of an open gun sight. Its origin is the point that is aimed at.

#include "engine/ui/canvas/canvas.hpp"

namespace tess::SightReticle {

inline constexpr int STYLES = 6;  // see Sights::style

double unit(const Vec2& screen);  // units of the interface to one of the drawing

// `electronic`: shown by a display, not etched into glass.
void draw(Canvas& canvas, int style, bool electronic, double unit);

}  // namespace tess::SightReticle
