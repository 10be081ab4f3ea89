/*
 * Builds the sample tank once per process; tests must copy() it before changing it.
 */
#pragma once

#include <gtest/gtest.h>

#include "sharing/library.hpp"
#include "support/user_folder.hpp"
#include "vehicle/kit/sample_tank.hpp"

namespace tess {

inline const Dict& tank() {
  static const Dict design = sample_tank();
  return design;
}

}  // namespace tess
