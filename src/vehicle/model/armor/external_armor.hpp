#pragma once

// Plates that hang on the outside: side skirts with their fenders, and grilles. Flexible ones
// swing as the vehicle moves; hits bend them, until they fall off.

#include <deque>
#include <map>
#include <optional>

#include "vehicle/body/moving_contacts.hpp"
#include "vehicle/model/common/model_parts.hpp"
#include "vehicle/outside/external.hpp"

namespace tess {

class ExternalArmor {
 public:
  // Hangs a plate where it stands on the design, in its host's paint. `as_designed`: the design
  // has just this one, so that all vehicles of it can share its mesh.
  Node3D& add(const ModelParts& parts, const Dict& plate, const MaterialRef& coat, bool as_designed = true);

  // In battle; a panel that nothing can hit has none.
  struct Panel {
    int host = 0;
    std::string label;
    Handle<Node3D> root;     // stands where the plate does
    Handle<Node3D> pivot;    // carries what hangs
    Handle<Node3D> surface;  // the plate's own space, swinging with it
    Handle<MeshNode> sheet;
    Box bounds;          // in the plate's space
    double hold = 1;     // divides what hits take
    double mass = 0;     // kg
    Vec3 center{0.0};    // of it, in the plate's space
    double inertia = 0;  // on turrets: about their axis, kg·m²
    double health = 1;
    int stage = 0;  // 0 whole … 3 fallen off

   private:
    friend class ExternalArmor;
    struct Flex {
      double limit = 0, share = 0;  // rad; of the sheet's own bend
      double angle = 0, speed = 0;  // rad, rad/s
    };
    int armor = -1;  // its number among the vehicle's armour
    bool open = false, upright = false;
    std::optional<Flex> flex;
    MovingContacts contacts;
    std::optional<Appearance> whole;  // how it looked before the first hit
  };
  std::map<PartKey, Panel> panels;
  void load(const PartKey& key, Node3D& cargo, double mass);  // it stands on the panel and falls with it

  // What the vehicle no longer carries.
  struct Loss {
    double mass = 0;   // kg
    Vec3 center{0.0};  // vehicle space
    int host = 0;
    double inertia = 0;  // that a turret's traverse is spared, kg·m²
  };
  // The panel has that health now: it shows, and falls off at last.
  std::optional<Loss> set_health(const PartKey& key, double health);

  // Once in a step: the vehicle's velocity in the world, and how fast it turns about its own
  // upright axis, rad/s.
  void swing(const Vec3& velocity, double turn, double seconds);

  void follow_host(int host);  // it has turned
  std::vector<Collider*> take_contacts(int host);

 private:
  void add_to_battle(const ModelParts& parts, const Dict& plate, const External::Layout& layout, Panel panel);
  void show_stage(Panel& panel);
  void drop(Panel& panel);

  VehicleBody* body_ = nullptr;
  ArmorShell* armor_ = nullptr;
  RigidBody* solid_ = nullptr;
  std::vector<PartKey> flexible_;
  std::optional<Vec3> last_velocity_;
  std::deque<Handle<RigidBody>> debris_;
};

}  // namespace tess
