#pragma once

// What the workshop draws over a vehicle: where something is wrong, which plate is chosen,
// how thick the armour is.

#include "engine/render/drawable.hpp"
#include "vehicle/design/issue.hpp"
#include "vehicle/model/armor/structural_armor.hpp"

namespace tess {

class VehicleModel;

class ArmorDisplay {
 public:
  explicit ArmorDisplay(VehicleModel& model) : model_(model) {}

  void mark_issue(const Issue& issue);  // that has an index; one more each time

  // All pieces of one face of a host, or of one of its panels; face −1 lights nothing.
  struct Choice {
    int host = 0, face = -1, panel = -1;
  };
  void highlight(const Choice& plate, const StructuralArmor::Sight& sight = {});

  // Colours every face and plate from thin to thick.
  void show_thickness(bool shown, const StructuralArmor::Sight& sight = {});

 private:
  MeshNode* draw(std::string_view name, MeshSurface surface, const Material& look);

  VehicleModel& model_;
  Handle<MeshNode> highlight_, thickness_;
};

}  // namespace tess
