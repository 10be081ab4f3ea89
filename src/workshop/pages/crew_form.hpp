#pragma once

#include "workshop/pages/module_form.hpp"

namespace tess {

class Label;

// "成员岗位"
class CrewForm : public ModuleForm {
 public:
  using ModuleForm::ModuleForm;

  void draw() override;
  void refresh() override;
  void reset() override { candidate_ = ModuleKind::UNKNOWN; }
  void opened(const ScenePick&) override { reset(); }
  bool waits_for_tap() const override { return candidate_ != ModuleKind::UNKNOWN; }
  bool tap(const Vec2&) override { return false; }  // selects as usual

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  ModuleKind chosen() const override;
  void kind_chosen() override;
  void preview(ModuleKind kind);  // the seat that the role would get
  void draw_details(Dict part);
  void draw_guns(Dict part);
  std::string figures(const Dict& part) const;

  ModuleKind candidate_ = ModuleKind::UNKNOWN;
  bool decided_ = false;  // the player has chosen a role in the list
  bool details_ = false;
  Handle<Label> readout_;
};

}  // namespace tess
