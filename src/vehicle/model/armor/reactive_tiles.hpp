#pragma once

// Boxes of explosive reactive armour on a vehicle. In battle all that are alike on one host are
// drawn by two batches, the ready ones and the spent ones, however many they are.

#include <array>
#include <deque>
#include <map>

#include "vehicle/model/common/cutaway_view.hpp"
#include "vehicle/model/guns/weapon_station.hpp"

namespace tess {

class ReactiveTiles {
 public:
  // Guns can carry them. `coat`: the paint of their host.
  Node3D& add(const ModelParts& parts, const Dict& part, std::deque<WeaponStation>& weapons,
              const MaterialRef& coat);
  void draw();  // once all are there

  void spend(const PartKey& key);             // it has gone off
  void lose_carrier(std::string_view armor);  // what carried them is gone, and so are they

  void show_inside(bool shown, CutawayView view = CutawayView::ALL);  // cut away, only twins are seen

 private:
  struct Group {
    std::array<std::vector<PartKey>, 2> tiles;  // ready and spent ones, as they are drawn
    std::array<Handle<BatchNode>, 2> batches;
    Handle<Node3D> parent;
    MaterialRef paint;
  };
  using Alike = std::array<int, 4>;  // host, model, cover, gun
  struct Place {
    Alike group{};
    int row = 0;  // of its paint, for good
  };
  void take(const PartKey& key, int list);

  VehicleBody* body_ = nullptr;
  ArmorShell* armor_ = nullptr;
  std::map<Alike, Group> groups_;
  std::map<PartKey, Place> places_;
  struct Display {
    Handle<Drawable> source, twin;
    int host = 0, gun = 0;
    bool spent = false;  // only hidden
  };
  std::vector<Display> displays_;
};

}  // namespace tess
