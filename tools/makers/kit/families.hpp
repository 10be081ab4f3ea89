/*
 * Runs the makers named on the command line, in that order; without names nothing is made.
 */
#pragma once

// A maker's command line: the families to make.

#include <initializer_list>
#include <string>
#include <string_view>

#include "kit/outputs.hpp"

namespace tess {

struct Family {
  std::string_view name;
  void (*make)();
};

inline void make_families(int count, char** names, std::initializer_list<Family> all) {
  for (int i = 1; i < count; ++i) {
    const Family* found = nullptr;
    for (const Family& family : all)
      if (family.name == names[i]) found = &family;
    // This must not return, as the next line uses the pointer. Families named earlier have been
    // made by then.
    if (!found) give_up("unknown family: " + std::string(names[i]));
    found->make();
  }
}

}  // namespace tess
