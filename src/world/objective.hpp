#pragma once

// What the objective is called: on the ground, on maps and in every text.

namespace tess {

inline constexpr const char* OBJECTIVE_NAME = "A";

}  // namespace tess
