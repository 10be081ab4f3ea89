/*
 * Declares the form that adds machine guns and edits the selected one; the choices for the next
 * gun live here, outside the design.
 */
#pragma once

#include "workshop/editor/form.hpp"

namespace tess {

class Label;

// "机枪"
class MachineGunForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  void refresh() override;

 private:
  Dict selected() const;
  void draw_adding();
  void add();
  void draw_gun(const Dict& gun);
  void draw_seat(const Dict& gun);
  void draw_limits(const Dict& gun);
  void draw_belts(const Dict& gun);
  void fit_cupola(Dict gun, const Dict& seat = {});

  // ---- Of the next one
  int model_ = 0, mount_ = 0, parent_ = 0, host_ = -1;

  // Null while no gun is drawn.
  Handle<Label> readout_;
};

}  // namespace tess
