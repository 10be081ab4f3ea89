#pragma once

#include <optional>
#include <string>

#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess {

class Workshop;

// An accessory that the next tap on the vehicle puts down, or moves there.
class SurfacePlacement {
 public:
  explicit SurfacePlacement(Workshop& workshop) : editor_(workshop) {}

  void start(const std::string& kind, int moving = -1);  // `moving`: its place in `accessories`
  void cancel();
  bool waits() const { return !kind_.empty(); }
  const std::string& kind() const { return kind_; }
  int moving() const { return moving_; }

  // What stands there now, by its place in `accessories`; nothing when there is no room, which
  // is said, and it goes on waiting.
  std::optional<int> place(const Vec2& at);

  void copy_selected(const std::string& told);  // beside it; nothing when there is no room

 private:
  Workshop& editor_;
  std::string kind_;
  int moving_ = -1;
};

// Where an accessory found its place by itself, for the player.
std::string_view placed_text(const Dict& accessory);

}  // namespace tess
