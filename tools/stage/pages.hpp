#pragma once

// What the program `stage` can show. A page registers itself with one line, in any
// source file of this folder:
//
//   const Page MENU{"menu", "the main menu", [](Stage& stage) { stage.add<MainMenu>(); }};

#include <functional>
#include <optional>
#include <string>

#include "engine/core/value.hpp"
#include "engine/ui/stage.hpp"

namespace tess {

struct Page {
  Page(std::string name, std::string about, std::function<void(Stage&)> build);

  std::string name, about;
  std::function<void(Stage&)> build;

  static const std::vector<const Page*>& all();
};

// For pages that can show many things.
struct Wish {
  std::string subject;       // which one
  std::optional<Vec3> from;  // seen from this direction
  bool inside = false;       // opened
  Vec2 aim{0, 0};            // °: how far its guns are raised, and its turrets turned to the left
};
inline Wish wish;

// Bare ground under the sun of an afternoon, to put vehicles on.
Node3D& open_ground(Stage& stage, double sun_heading = 138);

}  // namespace tess
