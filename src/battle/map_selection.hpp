#pragma once

// A drive without opponents: the player chooses a battlefield, a vehicle and where to start. Whoever opened
// it frees it when it is dismissed.

#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/simple.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

class MapSelection : public Node {
 public:
  explicit MapSelection(std::vector<StoredVehicle> vehicles = Samples::catalog());

  // ---- To be set

  std::string return_label = "返回主菜单";
  std::string first_map;  // it begins with that one, if one can drive there,
  int first_vehicle = 0;  // and with that one, by its id

  Signal<const Dict&, int, const std::string&> drive_requested;  // design, side 0 or 1, id of the map
  Signal<> dismissed;

 private:
  void ready() override;
  void late_input(InputEvent& event) override;
  void add_header(Node& parent);
  void add_map(Node& parent);
  void add_choices(Node& parent);
  void show_map();
  void drive();

  std::vector<StoredVehicle> vehicles_;
  OptionPicker *maps_ = nullptr, *choice_ = nullptr, *sides_ = nullptr;
  PictureBox *picture_ = nullptr, *minimap_ = nullptr;
  Label *size_ = nullptr, *objective_ = nullptr, *description_ = nullptr;
};

}  // namespace tess
