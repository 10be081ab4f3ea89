#pragma once

// The lists of vehicles that open over the screen before a battle.

#include <functional>
#include <map>

#include "battle/formation.hpp"
#include "engine/render/texture.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/simple.hpp"

namespace tess {

// A vehicle that can be chosen: one of the game's own or one of the player's archive.
struct ListedVehicle {
  StoredVehicle entry;  // an archived one without its design: Library::whole() reads that
  TextureRef picture;   // null until somebody needs it

  bool archived() const { return entry.id > 0; }
  bool has_picture() const { return picture || !entry.picture.empty(); }
  void show_on(PictureBox& box) const;
};
// All that there are: the player's archive first, newest first, then the game's own.
std::vector<ListedVehicle> listed_vehicles();

// Picture and name; what else is to be said goes into the column, buttons into the row.
struct VehicleLine {
  Row& row;
  PictureBox& picture;
  Column& texts;
};
VehicleLine add_vehicle_line(Node& rows, const ListedVehicle& vehicle);

// What both lists are: a card with a title and a way back over a darkened screen.
class VehicleList : public Node {
 public:
  Signal<> dismissed;

  void show_picture(int id, const TextureRef& picture);  // it was drawn meanwhile

 protected:
  explicit VehicleList(const std::vector<ListedVehicle>& vehicles) : vehicles_(vehicles) {}

  Column& add_card(std::string_view title);
  Column& add_rows(Node& card);
  VehicleLine add_line(Node& rows, const ListedVehicle& vehicle);

  const std::vector<ListedVehicle>& vehicles_;

 private:
  std::map<int, PictureBox*> pictures_;  // by vehicle
};

// Chooses the vehicle of one place in the line-up.
class VehiclePicker : public VehicleList {
 public:
  VehiclePicker(const std::vector<ListedVehicle>& vehicles, int slot, int current);

  Signal<int> chosen;  // its id

 private:
  void ready() override;

  int slot_, current_;
};

// Chooses which vehicles of the archive the computer's crews may take too.
class AiPoolPicker : public VehicleList {
 public:
  AiPoolPicker(const std::vector<ListedVehicle>& vehicles, Formation& formation, std::vector<int>& pool);

  Signal<> changed;  // the pool is another one, and saved

 private:
  void ready() override;
  void add_vehicle(Node& rows, const ListedVehicle& vehicle);
  bool change(int id, bool joins);  // false when it cannot be saved; then nothing has changed

  Formation& formation_;
  std::vector<int>& pool_;
  Label* feedback_ = nullptr;
};

}  // namespace tess
