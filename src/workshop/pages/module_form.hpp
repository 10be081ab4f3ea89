#pragma once

// What the pages of modules share: adding one, the list of those installed, moving one to
// another bay. Each page adds what is its own.

#include "vehicle/modules/modules.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class Button;

class ModuleForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  std::function<void()> quick_install(std::string_view card) override;

 protected:
  virtual void draw_header() {}                             // below the kinds to add
  virtual void draw_part(Dict) {}                           // the selected one
  virtual void kind_chosen() {}                             // in the list to add
  virtual bool can_add() { return true; }                   // the kind chosen
  virtual bool has_bays(ModuleKind) const { return true; }  // that it can be moved between, and copied in
  virtual void describe(Design::ModuleRequest&) {}          // where and how the new one is to stand
  virtual std::string refusal(ModuleKind) const { return "内构已达到部件数量上限。"; }
  virtual void ended() {}  // the page is drawn

  virtual ModuleKind chosen() const;  // to add
  void insert(ModuleKind kind);
  Dict selected_part() const;  // empty without one
  ModuleKind selected_kind() const { return module_kind(selected_part()); }

  // Where the next ones go: a station's id, kept valid.
  int host = 0, gun = 0;
  void pick_host(std::string_view prefix, const std::vector<int>& ids);
  void put_in_bay(Design::ModuleRequest& request) const;  // of that host
  void pick_gun(std::string_view prefix, const std::vector<int>& ids, std::string_view name = "");

  // A choice that exchanges something on the selected part.
  void apply(std::string_view said, std::string_view cue = "");

 private:
  std::vector<ModuleKind> kinds() const;  // of this page
  void draw_installed();
  void draw_bays(const Dict& part);
  void duplicate(ModuleKind kind);

  // Whether the fold with place and angles is open, in quick and in fine building.
  bool places_[2] = {false, true};
};

// "车辆安全": fire extinguishers.
class SafetyForm : public ModuleForm {
 public:
  using ModuleForm::ModuleForm;

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  void describe(Design::ModuleRequest& request) override { put_in_bay(request); }
  std::string refusal(ModuleKind) const override { return "该舱位没有可用的灭火器安装空间。"; }
};

// "电气系统": batteries that stand in for the engine.
class ElectricalForm : public ModuleForm {
 public:
  using ModuleForm::ModuleForm;

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  void describe(Design::ModuleRequest& request) override { put_in_bay(request); }
};

}  // namespace tess
