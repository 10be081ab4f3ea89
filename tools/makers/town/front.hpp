#pragma once

// The shattered frontline: made with the town's parts, for it was such a village once.

#include "town/town.hpp"

namespace tess::Front {

inline const std::string FOLDER = "assets/maps/shattered_frontline/", KIT = "assets/war_environment/";

void make_plan();    // layout, heights, surface mask, catalogue of relics
void make_models();  // the relics
void make_ground();  // mud

struct Solid {
  Vec3 size;     // m
  Vec2 at{0.0};  // its middle, (x, z)
};
struct Relic {
  std::string_view key;
  std::vector<Solid> solids;  // none: one drives over it
  std::string_view material;
  void (*build)(Form& form);
};
extern const std::vector<Relic> RELICS;

}  // namespace tess::Front
