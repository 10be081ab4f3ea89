#pragma once

#include "engine/core/geometry.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

enum class Roof { PITCHED, FLAT, FALLEN };
inline constexpr Rect EVERYWHERE{Vec2(-INF), Vec2(INF)};

// What of a house is higher than the vehicles beside it becomes one solid that only cameras meet: roof,
// gables, balconies. They glide along it instead of dodging each balcony. Whose roof has fallen is open
// between its walls, so there they meet all that is drawn. `area`: only what stands there, in the house's
// own metres.
void keep_cameras_out(Node3D& parent, const Node3D& house, Roof roof, const Rect& area = EVERYWHERE);

}  // namespace tess
