#pragma once

// Where armour has been pierced, and what protection is left around the holes. All
// points and normals are in the space of whatever carries the armour.

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

struct Breach {
  Vec3 point{0.0}, normal{0.0};
  double radius = 0;   // m that the weakening reaches
  double wear = 1;     // share of the protection that is lost in the middle
  double opening = 0;  // m, radius of a hole right through; 0 for none
};

class Breaches {
 public:
  static constexpr double CELL = 0.28;  // m; no breach reaches farther

  void add(const std::string& armor, const Breach& breach);
  // The share of the thickness that is left, 0 … 1.
  double protection(const std::string& armor, const Vec3& at, const Vec3& normal) const;

  bool empty() const { return cells_.empty(); }
  bool any_of(std::string_view prefix) const;  // "shell:0:" for the hull's shell

 private:
  using Place = std::array<int, 3>;
  std::map<std::string, std::map<Place, std::vector<Breach>>, std::less<>> cells_;  // by armour key
};

}  // namespace tess
