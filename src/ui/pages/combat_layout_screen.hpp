#pragma once

// Where the player puts the controls of the battle display, and how large he makes them.
// Works on a copy until he applies it. Whoever opened it frees it when it is dismissed.

#include "engine/ui/controls/slider.hpp"
#include "ui/kit/widgets.hpp"
#include "ui/pages/layout_board.hpp"

namespace tess {

class CombatLayoutScreen : public Node {
 public:
  CombatLayoutScreen();

  Signal<> dismissed;

 private:
  void ready() override;
  void late_input(InputEvent& event) override;
  void add_header(Node& parent);
  void add_tools(Node& parent);
  void show_selected();
  void save();

  Dict draft_;
  LayoutBoard* board_ = nullptr;
  OptionPicker* list_ = nullptr;
  Label *percentage_ = nullptr, *warning_ = nullptr;
  Slider* slider_ = nullptr;
};

}  // namespace tess
