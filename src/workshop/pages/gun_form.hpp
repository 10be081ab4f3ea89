#pragma once

#include "vehicle/modules/weapon_profile.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class Label;
struct TraverseProfile;

// "火炮" and "机炮"
class GunForm : public Form {
 public:
  using Form::Form;

  void install_on(int host) { host_ = host; }  // the next one

  void draw() override;
  void refresh() override;
  void frame(double seconds) override;
  bool can_move_model() const override;
  void move_model() override;
  void reset() override { demo_time_ = -1; }
  void opened(const ScenePick& pick) override;
  void entered() override;
  std::function<void()> quick_install(std::string_view card) override;

 private:
  bool automatic() const;  // the page of autocannons
  Dict selected() const;
  std::string_view kind_name() const;
  void add();
  void draw_families();
  void draw_gun(const Dict& gun);
  void draw_main_gun(Dict gun);
  void draw_mount(Dict gun);
  void draw_elevation(Dict gun);
  void demonstrate(const Dict& gun);
  std::string report(const Dict& gun, const WeaponProfile& weapon, const TraverseProfile* traverse);
  static std::string autocannon_figures(const Dict& gun, const WeaponProfile& weapon);
  std::string main_gun_figures(const Dict& gun, const WeaponProfile& weapon) const;

  GunFamily family_ = GunFamily::RIFLED;
  int host_ = -1;  // of the next gun, if the player has chosen one
  bool arc_ = false, links_ = false;
  Handle<Label> readout_;

  // ---- Recoil and breech at work
  WeaponProfile demo_;
  int demo_gun_ = 0;
  double demo_time_ = -1;  // s; −1: none
};

}  // namespace tess
