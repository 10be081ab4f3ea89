#pragma once

// The screen before a battle: three vehicles, who else may drive the player's own ones,
// and where it goes from here, to a battle or to a drive without opponents.

#include "battle/formation.hpp"
#include "battle/vehicle_lists.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/picker.hpp"
#include "maps/battle_maps.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

class Deployment : public DeploymentScreen {
 public:
  void go_back() override;

 private:
  void ready() override;
  void late_input(InputEvent& event) override;

  // ---- Vehicles
  void list_vehicles();
  void take_picture(int id, const TextureRef& picture);
  const ListedVehicle* find(int id) const;  // null when there is none, as for 0
  void prune_ai_pool();
  bool empty_lost_slots();  // true when there were any

  // ---- The page
  void build();
  void add_header(Node& parent);
  void add_footer(Node& parent);
  void show_cards();
  void name_ai_pool();
  void say(std::string_view line);

  // ---- What lies over it: one thing at a time
  template <class T, class... Args>
  T& open(Args&&... args);
  void close_overlay();
  void pick_vehicle(int slot);
  void choose_vehicle(int slot, int id);
  void pick_ai_pool();
  void open_free_drive();

  // ---- Into battle
  void start();
  Formation::Vehicles checked_line_up();  // empty when somebody cannot go; the player is told why
  const BattleMaps::Entry* chosen_map() const;

  Formation formation_;
  std::vector<ListedVehicle> vehicles_;  // as they are listed
  Formation::LineUp line_up_{};          // ids; 0: empty
  std::vector<int> ai_pool_;
  const std::vector<const BattleMaps::Entry*> maps_ = BattleMaps::open();

  Row* cards_ = nullptr;
  Label* status_ = nullptr;
  OptionPicker* battlefield_ = nullptr;  // none while there are no battles
  Button *ai_pool_button_ = nullptr, *start_button_ = nullptr;
  Handle<Node> overlay_;
  bool preparing_ = false;
};

}  // namespace tess
