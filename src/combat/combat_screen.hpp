#pragma once

// What every screen has on which vehicles fight: a map, a fleet, a camera behind the
// driven vehicle, shells in flight. The range and all battles derive from it.
//
// Each subject is an object of its own below; this class is their order: when they are
// made, what happens in a step and in a frame. Battles change that by the functions under
// "For battles to change".

#include <memory>

#include "audio/field_audio.hpp"
#include "combat/crew_work.hpp"
#include "combat/driving.hpp"
#include "combat/firing.hpp"
#include "combat/fleet.hpp"
#include "combat/gunfire.hpp"
#include "combat/hits/inspection.hpp"
#include "combat/impacts.hpp"
#include "combat/orbit_camera.hpp"
#include "combat/overlays.hpp"
#include "combat/photo_mode.hpp"
#include "combat/ranging.hpp"
#include "combat/sight/gun_sight.hpp"
#include "combat/sight/lookout.hpp"
#include "effects/smoke_field.hpp"
#include "ui/kit/hit_feedback.hpp"
#include "ui/pages/screens.hpp"
#include "world/battlefield.hpp"
#include "world/weather.hpp"

namespace tess {

class Hud;

class CombatScreen : public FieldScreen {
 public:
  CombatScreen();

  // ---- Set before it comes into the tree

  bool watch_only = false;       // somebody looks on, nobody drives
  bool competitive = false;      // a battle: its map is built in steps, its vehicles start held
  bool scripted_driver = false;  // a script writes the driven vehicle's controls

  // ---- What all subjects share

  Battlefield& battlefield() const { return *battlefield_; }
  bool on_battle_map() const { return map_side >= 0; }
  OrbitCamera& camera() const { return *camera_; }
  Vehicle* driven() const { return driven_.get(); }  // null: nobody drives
  bool can_operate() const {                         // he may use the vehicle's devices
    return driven_ && !driven_->operation_locked() && !overlays.is_open(Overlays::INSPECTION);
  }
  Fleet fleet{*this};
  Driving driving{*this};
  Ranging ranging{*this};
  GunSight gun_sight{*this};
  Lookout lookout{*this};
  Firing firing{*this};
  CrewWork work{*this};
  Overlays overlays;
  HitInspection inspection{*this};
  PhotoMode photo{*this};
  Hud* hud() const { return hud_; }  // null for who only looks on
  Gunfire gunfire{*this};
  Impacts impacts{*this};

  FieldAudio& audio() const { return *audio_; }
  SmokeField& smoke() const { return *smoke_; }
  Node3D& projectiles() const { return *projectiles_; }
  Node3D& effects() const { return *effects_; }
  ImpactMarks& marks() const { return *marks_; }
  EffectPool& casings() const { return *casings_; }
  EffectPool& streaks() const { return *streaks_; }

  // ---- Weather. The range has it from the start; a battle prepares its own, whose effects
  // wait until the field is shown.

  Weather* weather() const { return weather_; }  // null until it is prepared
  void prepare_weather(WeatherKind kind = WeatherKind::CLEAR, TimeOfDay time = TimeOfDay::NOON,
                       double wind_angle = 0);  // radians
  void change_weather(WeatherKind kind, TimeOfDay time);
  void activate_weather_effects();
  double ground_wetness() const { return weather_ ? weather_->ground_wetness() : 0; }  // 0 dry … 1

  Signal<const std::string&> told;  // one line for the player
  void tell(const std::string& line) { told.emit(line); }

  void reset_gestures();  // everything that fingers and mouse hold is let go
  void open_layout_editor();

  // What else has to know, told by the fleet.
  Signal<Vehicle&> vehicle_came, vehicle_goes;
  Signal<const Fleet::Item&, bool> driver_changed;  // whether it may drive now

  // ---- Leaving

  void go_back() override;  // closes what lies on top, else asks to leave
  bool step_back();         // closes an overlay, a sight or a periscope; false when none was open
  void begin_shutdown() override;
  std::vector<Handle<Node>> shutdown_vehicles() override;
  std::string weather_stage() const override { return weather_stage_; }

  // The driver's order to his vehicle, see VehicleOrders; he reads the answer. Not while he inspects a hit.
  void order(std::string_view word, const Value& value = {});

  // ---- For battles to change

  virtual void spawn() = 0;  // the first vehicles; again: the driver starts anew
  virtual bool can_start_battle_touch() const { return driven() && !overlays.any(); }
  virtual bool begin_battle_touch() { return can_start_battle_touch(); }  // a finger comes down on a control
  virtual void obey(std::string_view word, const Value& value);           // where his vehicle is driven
  // The last thing in each step in which he drives.
  virtual void hold_triggers(const Triggers& held) { Driving::fire_automatic(*driven(), held); }
  virtual void launch(const Shot& shot, Vehicle& source) { gunfire.launch(shot, source); }
  virtual void impact(const ImpactEvent& event) { impacts.present(event); }
  virtual bool voice_enemy_target(const Vehicle& vehicle) const { return &vehicle != driven(); }
  virtual bool tracks_hit_confirmation(int attacker) const {
    return driven() && attacker == driven()->combat_id;
  }
  virtual bool valid_hit_confirmation(int, const Vehicle& target) const { return voice_enemy_target(target); }
  virtual void show_hit_confirmation(HitGrade grade, int attacker);

 protected:
  virtual void driver_input(InputEvent& event);  // keys, and what no control wanted of the pointer
  virtual std::unique_ptr<Battlefield> make_map();

  void entered() override;
  void step(double seconds) override;
  void frame(double seconds) override;
  void notice(Notice notice) override;

 private:
  void build_field();  // the map, and what everything on it needs
  void build_display();
  void show_crushed(int car);
  void welcome(Vehicle& vehicle);
  void forget(Vehicle& vehicle);
  void take_seat(const Fleet::Item& item, bool mobilized);
  bool is_news(int seat, double health);
  void mark_weather_stage(WeatherKind kind, TimeOfDay time, std::string_view stage);
  void raw_input(InputEvent& event) override;
  void late_input(InputEvent& event) override { driver_input(event); }

  Hud* hud_ = nullptr;
  Battlefield* battlefield_ = nullptr;
  OrbitCamera* camera_ = nullptr;
  Node3D *projectiles_ = nullptr, *effects_ = nullptr;
  EffectPool *casings_ = nullptr, *streaks_ = nullptr;
  ImpactMarks* marks_ = nullptr;
  FieldAudio* audio_ = nullptr;
  SmokeField* smoke_ = nullptr;
  Handle<Vehicle> driven_;
  Staffing::Health told_health_;  // of his crew, as he has last read of it
  Weather* weather_ = nullptr;
  std::string weather_stage_;
};

}  // namespace tess
