#pragma once

// What a gunner has learned about one side of an enemy by shooting at it: where to aim next, with
// what, and when to give up.

#include <array>
#include <map>
#include <vector>

#include "engine/core/math.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess {

class Experience {
 public:
  // Where to aim, seen from the gun: shares of half the outline to the right, and metres up from
  // the point that he sees. Armour is often weaker below it.
  static constexpr std::array<Vec2, 5> PLACES{{{0, 0}, {0, -0.5}, {-0.3, -0.25}, {0.3, -0.25}, {0, 0.3}}};

  static constexpr std::size_t seat(int module) { return PLACES.size() + std::size_t(module); }

  void note_hit(std::size_t place, RoundKind kind, bool penetrated);
  // The one that has disappointed him least: of the seats once he has pierced the armour, for an enemy who
  // fights on all the same has people left.
  std::size_t place(const std::vector<std::size_t>& seats) const;
  int doubts(RoundKind kind) const;  // the more, the sooner he tries another kind
  bool useless(RoundKind kind) const;
  void forget_bounces();  // from elsewhere, or with more luck, it may be different

 private:
  struct Record {
    int spent = 0;    // the enemy fights on all the same
    int in_vain = 0;  // hits in a row that did not pierce
  };
  std::map<std::size_t, int> spent_;  // by place
  std::map<RoundKind, Record> kinds_;
  bool pierced_ = false;
};

}  // namespace tess
