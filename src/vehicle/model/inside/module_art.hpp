#pragma once

// What stands inside a vehicle. Battles draw plainly what closed armour hides.

#include <map>

#include "vehicle/model/common/model_parts.hpp"
#include "vehicle/model/inside/ammo_art.hpp"
#include "vehicle/model/inside/extinguisher_art.hpp"

namespace tess {

class ModuleArt {
 public:
  // Rounds lie as `magazines` say, by module; where they say nothing, as designed.
  void build(const ModelParts& parts, const std::map<int, Magazine>& magazines);

  Handle<Node3D> bow_muzzle;  // of the first machine gun in the hull; null without one

  void lay_rounds(int module, const Magazine& rounds);  // what lies there now
  void show_pack_damage(int module, double health);     // of a battery, 0 … 1
  void empty_extinguisher(int module);                  // or it is broken

 private:
  struct Store {
    double caliber = 0;  // mm
    AmmoArt::RoundBatches rounds;
  };
  void add_bow_gun(const ModelParts& parts, const Dict& part);

  std::map<int, Store> stores_;
  std::map<int, Handle<MeshNode>> windows_;  // of batteries
  std::map<int, ExtinguisherArt::BottleModel> bottles_;
};

}  // namespace tess
