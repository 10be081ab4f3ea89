#pragma once

#include "workshop/shaping/structure_form.hpp"

namespace tess {

class Label;

// "炮塔座圈"
class TurretForm : public StructureForm {
 public:
  using StructureForm::StructureForm;

  void draw() override;
  void refresh() override;
  void opened(const ScenePick& pick) override;
  void begin_anew(bool) override { outline_ = false; }
  std::function<void()> quick_install(std::string_view card) override;

 private:
  Dict selected() const;
  void add();
  void draw_free(const Dict& turret);  // one without parameters
  void draw_shape(Dict turret);
  void draw_mount(const Dict& turret);
  void set_form(const Dict& turret, int form);  // what is mounted on it finds a new place

  int form_ = 1;          // of the next turret
  bool outline_ = false;  // the shell's outline is edited
  int section_ = 1;       // of a cast shell
  Handle<Label> volume_, traverse_;
};

void draw_ring(Workshop& editor, Dict turret);

}  // namespace tess
