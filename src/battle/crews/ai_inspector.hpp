#pragma once

// For whoever works on the computer's crews: what one of them does now, and why.

#include "battle/formation.hpp"
#include "engine/render/drawable.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class Encounter;
class ScreenFrame;
class TankAI;

class AiInspector : public Node3D {
 public:
  void show(const std::vector<EncounterPlan::Member>& members);
  void hide();
  bool shown() const;
  void refresh(const Encounter& battle);

 private:
  void build();
  std::string describe(const TankAI& pilot) const;
  void draw_route(const Encounter& battle, const std::vector<Vec3>& route);

  ScreenFrame* frame_ = nullptr;
  OptionPicker* who_ = nullptr;
  Label* text_ = nullptr;
  MeshNode* line_ = nullptr;
  std::vector<int> numbers_;  // of the members in the list
  std::vector<Vec3> shown_route_;
};

}  // namespace tess
