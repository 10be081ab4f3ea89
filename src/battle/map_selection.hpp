#pragma once

// A drive without opponents: the player chooses one of the battlefields that there are, one
// of the game's own vehicles and where to start. Whoever opened it frees it when it is dismissed.

#include "battle/map_sheet.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/simple.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

class MapSelection : public Node {
 public:
  explicit MapSelection(std::vector<Samples::Entry> vehicles = Samples::catalog());

  std::string return_label = "返回主菜单";  // to be set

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

  const std::vector<const BattleMaps::Entry*> open_ = BattleMaps::open();
  std::vector<Samples::Entry> vehicles_;
  OptionPicker *maps_ = nullptr, *samples_ = nullptr, *sides_ = nullptr;
  struct Picture {
    PictureBox* box = nullptr;
    MapSheet* sheet = nullptr;  // instead, while there is none

    void show(const TextureRef& texture, const BattleMaps::Entry& map) const;
  };
  static Picture add_picture(Node& parent, const Vec2& size, Scaling scaling);

  Picture picture_, minimap_;
  Label *size_ = nullptr, *objective_ = nullptr, *description_ = nullptr;
};

}  // namespace tess
