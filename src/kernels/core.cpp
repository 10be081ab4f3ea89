/*
 * Reports the kernels as available unless a WithoutCore lives; counting them lets several overlap.
 */
#include "kernels/core.hpp"

namespace tess::Kernels {

namespace {
int switched_off = 0;
}

bool core_available() {
  return switched_off == 0;
}

WithoutCore::WithoutCore() {
  ++switched_off;
}
WithoutCore::~WithoutCore() {
  --switched_off;
}

}  // namespace tess::Kernels
