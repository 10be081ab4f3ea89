#pragma once

#include <span>

#include "vehicle/running/power.hpp"
#include "workshop/pages/module_form.hpp"

namespace tess {

class Label;

// "动力舱": engine, gearbox, tanks and radiators.
class PowerForm : public ModuleForm {
 public:
  using ModuleForm::ModuleForm;
  void refresh() override { refresh_readouts(); }
  void draw_end() override;

 private:
  void draw_header() override;
  void draw_part(Dict part) override;
  void ended() override { refresh_readouts(); }
  bool can_add() override;
  void describe(Design::ModuleRequest& request) override;

  void draw_catalog();
  void draw_engine(Dict part);
  void draw_fuel(Dict part);
  void draw_gearbox(Dict part);
  void draw_radiator(Dict part);
  void card(const std::string& art);
  // A choice by number that is stored under a key.
  void level(Dict part, const char* key, const char* title, std::span<const std::string_view> names);
  void size_fuel(const Dict& part, const Vec3& size);
  void refresh_readouts();
  std::string engine_text(const EngineProfile& engine, const EngineProfile& combined) const;
  void preview_power_pack();

  // ---- Of the engine that would be added
  Dict engine_config() const;
  int family_ = 0, rating_ = 1;
  bool diesel_ = false;

  Handle<Label> overview_, engine_readout_;
};

}  // namespace tess
