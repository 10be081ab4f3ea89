#pragma once

// The last minute before a battle: a cover behind which the map is read and the vehicles
// of the computer's crews are made ready.

#include "battle/formation.hpp"
#include "engine/scene/task.hpp"
#include "engine/ui/controls/label.hpp"
#include "maps/battle_maps.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

class BattlePreparation : public Node {
 public:
  BattlePreparation(Formation& formation, const BattleMaps::Entry& map, Formation::Vehicles line_up,
                    std::vector<StoredVehicle> candidates);

  Signal<const EncounterPlanRef&, const LoadedMap&> finished;
  Signal<const std::string&> failed;  // a line for the player

 private:
  void ready() override;
  void show_cover();
  Task prepare();

  Formation& formation_;
  const BattleMaps::Entry& map_;
  const Formation::Vehicles line_up_;
  const std::vector<StoredVehicle> candidates_;  // for the computer's crews
  Label *caption_ = nullptr, *phase_ = nullptr;
};

}  // namespace tess
