#pragma once

// Armour that is bolted onto a vehicle: every entry of the design's `armor`.

#include <deque>
#include <map>

#include "vehicle/model/armor/composite_armor.hpp"
#include "vehicle/model/armor/external_armor.hpp"
#include "vehicle/model/armor/plates.hpp"
#include "vehicle/model/armor/reactive_tiles.hpp"

namespace tess {

class AddOnArmor {
 public:
  // Some entries at a time; whether there are more. `weapons` can carry tiles. `paints`: of every host.
  bool build_next(const ModelParts& parts, std::deque<WeaponStation>& weapons,
                  const std::map<int, MaterialRef>& paints);

  std::vector<Handle<Node3D>> nodes;  // of each entry

  // In the workshop, while somebody works on panels: shows this list instead of the last one.
  // False when more than panels has changed: then the model has to be built anew.
  bool exchange_panels(const ModelParts& parts, const Array& armor);
  const Array& shown() const { return shown_; }  // the list, in the workshop

  ExternalArmor panels;
  CompositeArmor modules;
  Plates plates;
  ReactiveTiles tiles;

  // A panel that falls off takes its tiles along; that is answered once.
  std::optional<ExternalArmor::Loss> set_panel_health(const PartKey& key, double health);

  void follow_host(const VehicleBody& body, int host);  // it has turned
  std::vector<Collider*> take_contacts(int host);

 private:
  MaterialRef paint_of(const ModelParts& parts, const Dict& part) const;

  std::map<int, MaterialRef> paints_;  // by host
  Array shown_;
};

}  // namespace tess
