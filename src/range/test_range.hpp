#pragma once

// The range: one drives one's own vehicle here, alone, on the proving ground or on any
// battle map.
//
// What only the range has joins its menu with one row in test_range.cpp.

#include <map>

#include "combat/combat_screen.hpp"

namespace tess {

class ArmorLab;
class MenuButton;
class PhysicsProbe;

class TestRange : public CombatScreen {
 public:
  void open_manager();      // of the vehicles on the proving ground
  void enter_lab(int id);   // tests the armour of a vehicle of the fleet
  int lab_vehicle() const;  // that is meant for it
  void leave_lab();

  // ---- For whoever works on how vehicles drive; started with --vehicle-physics
  bool driving_debug_allowed() const;
  void toggle_driving_probe();
  void choose_driving_course(int course);  // its place among DrivingCourse::CASES

  std::map<int, TextureRef> pictures;  // of vehicles for lists, by the id of the design
  bool complete() const override { return !target_comes_.running(); }

 private:
  void entered() override;
  void spawn() override;  // again: a fresh vehicle at the start
  void step(double seconds) override;
  void impact(const ImpactEvent& event) override;
  void driver_input(InputEvent& event) override;
  void fill_menu();
  void add_driving_tools(PopupMenu& menu);
  Task bring_target();
  void choose(int id);

  MenuButton* menu_ = nullptr;  // tools, weather, time of day
  Handle<ArmorLab> lab_;        // once it was needed
  Handle<PhysicsProbe> probe_;  // too
  Handle<Node> course_;
  Task target_comes_;
};

}  // namespace tess
