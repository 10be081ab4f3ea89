#pragma once

// Modules of layered armour on a vehicle. Seen from outside each is one casing; a round meets
// all of its layers.

#include <map>

#include "vehicle/body/moving_contacts.hpp"
#include "vehicle/model/armor/composite_art.hpp"
#include "vehicle/model/common/model_parts.hpp"

namespace tess {

class CompositeArmor {
 public:
  Node3D& add(const ModelParts& parts, const Dict& part);

  struct Module {
    int host = 0;
    std::string label;
    Handle<Node3D> root;  // module space
    Handle<MeshNode> casing;
    Shared<Composite::Layout> layout;

   private:
    friend class CompositeArmor;
    bool scorched = false;
    bool coarse = false;  // what it touches by; thrown off with a turret, it is exact
    MovingContacts contacts;
  };
  std::map<PartKey, Module> modules;  // but for those without a usable form

  void show_health(const PartKey& key, double health);

  // For whoever builds one.
  enum class Look { WHOLE, MARKED, CUT_ACROSS, CUT_ALONG, LAYERS, GLASS };
  static constexpr const char* LOOKS[] = {"完整外观", "突出所选模块", "侧向剖面",
                                          "俯视剖面", "材料分层",     "半透明"};
  void show(const PartKey& key, Look look);

  void follow_host(int host);  // it has turned
  std::vector<Collider*> take_contacts(int host);

 private:
  void touch(Module& module, bool coarse);

  VehicleBody* body_ = nullptr;
  RigidBody* solid_ = nullptr;
};

}  // namespace tess
