#pragma once

// What hangs on the outside of a vehicle: exhausts, smoke launchers, rangefinders, gun
// sights and decorations. All of them go by their place in the design's `accessories`.

#include <deque>
#include <map>

#include "vehicle/body/moving_contacts.hpp"
#include "vehicle/model/guns/weapon_station.hpp"
#include "vehicle/model/outfit/aerial.hpp"
#include "vehicle/model/outfit/smoke_art.hpp"

namespace tess {

class Accessories {
 public:
  // `weapons` can carry sights and decorations.
  void build(const ModelParts& parts, std::deque<WeaponStation>& weapons, const MaterialRef& coat);

  // In the workshop, while somebody works on sights and decorations: shows this list instead of
  // the last one. False when anything else has changed: then the model has to be built anew.
  bool exchange(const ModelParts& parts, std::deque<WeaponStation>& weapons, const MaterialRef& coat,
                const Array& accessories);

  std::vector<Handle<Node3D>> nodes;          // of each accessory
  std::vector<Handle<Node3D>> exhaust_ports;  // gas leaves along their +z

  struct Launcher {
    Dict part;
    int host = 0;
    Transform pose;  // of its base, host space
    int bank = 3;    // 1 left, 2 right, 3 neither
    int accessory = 0;
    Handle<Node3D> root;
    SmokeArt::LauncherModel model;
    MovingContacts contacts;
  };
  std::map<int, Launcher> smoke_launchers;  // by the part's id

  // Looked through along the marker's −z. Boxes lie in the root's space.
  struct Instrument {
    std::string_view kind;
    int host = 0;
    Handle<Node3D> axis, root;
    Box bounds;
    int weapon = 0;  // the gun that a sight rises with; 0 for none
    Box extent;      // host space: all that it can fill
  };
  std::map<int, Instrument> rangefinders, sights;

  std::vector<Aerial> aerials;  // in battle
  void sway(double seconds);

  void follow_host(const VehicleBody& body, int host);
  std::vector<Collider*> take_contacts(int host);

 private:
  class Builder;
  Array shown_;
};

}  // namespace tess
