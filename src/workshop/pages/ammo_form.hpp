#pragma once

#include "vehicle/weapons/ammo.hpp"
#include "workshop/pages/module_form.hpp"

namespace tess {

class Label;

// "弹药": racks and single rounds on walls.
class AmmoForm : public ModuleForm {
 public:
  using ModuleForm::ModuleForm;

  void refresh() override { refresh_readout(); }
  bool waits_for_tap() const override { return picking_wall_; }
  bool tap(const Vec2& at) override;
  void reset() override { picking_wall_ = false; }

 protected:
  void draw_load(Dict part);  // what is in it, racks and loaders alike

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  void describe(Design::ModuleRequest& request) override { put_in_bay(request); }

  void draw_round_type(Dict part, const std::vector<RoundKind>& supported);
  void draw_served_gun(Dict part);
  void draw_sample(const Dict& part, const std::vector<RoundKind>& supported);
  void draw_mix(Dict part, const std::vector<RoundKind>& supported, int most);
  void draw_rack_size(Dict part);
  void draw_wall(Dict part);
  void refresh_readout();

  std::string inspected_;  // the round of a mix that is shown
  bool picking_wall_ = false;
  Handle<Label> readout_;
};

// "自动装弹机": they keep their rounds like racks.
class AutoloaderForm : public AmmoForm {
 public:
  using AmmoForm::AmmoForm;

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  bool can_add() override { return !guns(chosen()).empty(); }
  bool has_bays(ModuleKind) const override { return false; }
  void describe(Design::ModuleRequest& request) override { request.gun_id = gun; }
  std::string refusal(ModuleKind) const override { return "没有可用炮位，或内构部件数量已满。"; }

  std::vector<int> guns(ModuleKind kind, int current = 0) const;  // that may have one and have none
  void place(const Dict& part, int gun, std::string_view zone);
  void copy_to(int gun);
};

}  // namespace tess
