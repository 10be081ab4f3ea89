/*
 * Compares two transforms within 1e-9: their origins, then the three basis vectors, which covers
 * rotation and scale.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/core/math.hpp"

namespace tess {

inline void expect_same(const Transform& a, const Transform& b) {
  EXPECT_LT(distance(a.origin, b.origin), 1e-9);
  for (int axis = 0; axis < 3; ++axis) EXPECT_LT(distance(a.basis[axis], b.basis[axis]), 1e-9);
}

}  // namespace tess
