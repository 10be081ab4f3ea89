#pragma once

#include "vehicle/crew/staffing.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class Label;

// "观察": slits, windows and periscopes, put where the player taps.
class OpticForm : public Form {
 public:
  using Form::Form;

  void choose(int kind) { kind_ = kind; }  // that is installed next

  void draw() override;
  void refresh() override;
  void reset() override { placing_ = -1; }
  bool waits_for_tap() const override { return placing_ >= 0; }
  bool tap(const Vec2& at) override;

 private:
  bool offer_device(Duty role);
  void pick(int kind, bool replace);
  void place(Dict made);
  Dict selected() const;

  int kind_ = 0;
  int placing_ = -1;  // the kind that a tap puts down
  bool replacing_ = false;
  Handle<Label> status_;
};

}  // namespace tess
