#pragma once

#include "engine/core/math.hpp"

namespace tess {

// How well the main camera sees what moves at a place: each centimetre, well, as somebody who is far away, or
// not at all. What is seen badly may move less often.
enum class Seen { CLOSE, WELL, FROM_FAR, NOT };
Seen seen_at(const Vec3& place);

}  // namespace tess
