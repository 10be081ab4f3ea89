#pragma once

// Modules that serve one gun or turret: drives, stabilisers, autoloaders.

#include "workshop/pages/module_form.hpp"

namespace tess {

class Label;

// "机构": what turns turrets and raises guns.
class EquipmentForm : public ModuleForm {
 public:
  using ModuleForm::ModuleForm;
  void refresh() override;

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  bool has_bays(ModuleKind) const override { return false; }
  void describe(Design::ModuleRequest& request) override;
  std::string refusal(ModuleKind) const override { return "请选择可用安装座，或检查部件数量上限。"; }

  void speed_slider(int axis, const char* title);
  std::vector<int> free_stations(const Dict& part) const;  // and its own
  void move_to(const Dict& part, int station);
  void copy_to(const Dict& part, int station);

  Handle<Label> speed_;  // of the selected drive
};

// "稳定器"
class StabilizerForm : public ModuleForm {
 public:
  using ModuleForm::ModuleForm;

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  bool can_add() override { return !guns(chosen()).empty(); }
  bool has_bays(ModuleKind) const override { return false; }
  void describe(Design::ModuleRequest& request) override { request.gun_id = gun; }
  std::string refusal(ModuleKind) const override { return "请选择可用安装座，或检查部件数量上限。"; }
  std::vector<int> guns(ModuleKind kind, int current = 0) const;  // that have none of the kind
};

}  // namespace tess
