#pragma once

// The rooms of the vehicle are built side by side. A test that needs a function of
// a neighbour that may not stand yet begins with its name, and is skipped until then:
//
//   NEEDS(Smoke::valid_profiles, Ammo::caliber);

#include <gtest/gtest.h>

#include <algorithm>

extern "C" const char __executable_start;

namespace tess {

// The linker gives what is missing the address 0, counted from the program's start.
template <class... Function>
bool all_linked(Function*... functions) {
  const void* volatile addresses[]{reinterpret_cast<const void*>(functions)...};
  return std::ranges::none_of(addresses,
                              [](const void* address) { return !address || address == &__executable_start; });
}

}  // namespace tess

#define NEEDS(...) \
  if (!tess::all_linked(__VA_ARGS__)) GTEST_SKIP() << "needs " #__VA_ARGS__
