#pragma once

// Aiming through a sight of the chosen gun: which device is used, by day, by night and by
// heat, and what becomes of the view when it fails.

#include <optional>

#include "combat/sight/sight_display.hpp"
#include "combat/sight/thermal_view.hpp"

namespace tess {

class CombatScreen;

class GunSight {
 public:
  explicit GunSight(CombatScreen& screen) : screen_(screen) {}
  void build(Node& layer);  // its display

  // ---- For keys and buttons

  void toggle();  // begins with a day sight
  void next_mode();
  void choose_mode(Sights::Mode mode);  // the same again: its next device
  void zoom(double factor);             // of the angle: below 1 it comes nearer
  void toggle_format();
  void close();

  bool is_open() const { return device_.has_value(); }
  bool shows_heat() const { return device_ && device_->mode == Sights::Mode::THERMAL; }
  bool shows(const Vec2& at) const;  // a place on the screen; a round eyepiece hides the corners
  double magnification() const;      // against the view from behind the vehicle
  Signal<> changed;                  // opened, closed, another device

  // ---- To come back to it later

  struct Setting {
    PartKey device;
    Sights::Mode mode = Sights::Mode::DAY;
    double view = 0;  // °
  };
  std::optional<Setting> setting() const;
  void restore(const Setting& setting);  // or to the nearest that still works

  void frame(double seconds);
  void show_names(std::vector<SightDisplay::Name> names);
  void reset_gestures();  // its keys are let go
  void keep_keys_above(double y);
  bool near_keys(const Vec2& at) const;  // nobody fires who just misses one
  double keys_from() const;              // their upper edge; INF: there are none

 private:
  using Devices = std::vector<Optics::Sight>;
  Devices devices() const;
  const Optics::Sight* find(const Devices& devices, std::optional<Sights::Mode> mode,
                            const PartKey& wanted = {}) const;
  std::string mode_fault(const Devices& devices, Sights::Mode mode) const;
  void open(const Optics::Sight& device);
  void level_view();
  void keep_target();
  void check();  // whether it still works
  void refresh();

  CombatScreen& screen_;
  SightDisplay* display_ = nullptr;
  ThermalView thermal_;
  std::optional<Optics::Sight> device_;
  double check_delay_ = 0;
};

}  // namespace tess
