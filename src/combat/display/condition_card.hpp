#pragma once

// The card at the upper right: how crew and vehicle are.

#include "combat/display/condition_map.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class ConditionCard : public Panel {
 public:
  explicit ConditionCard(const Color& surface);

  void show(Vehicle& vehicle);
  void set_title(std::string_view title) { title_->set_text(title); }
  void keep_above(double height);  // on the screen: there the buttons begin

  Signal<> unfolded;  // it wants to be shown anew

 private:
  void show_details(bool shown);

  ConditionMap* map_ = nullptr;
  Button* more_ = nullptr;
  Row* legend_ = nullptr;
  void show_list(bool shown);

  Row* details_ = nullptr;
  Scroll* list_ = nullptr;  // of all parts, in place of the map
  Label *title_ = nullptr, *crew_ = nullptr, *changes_ = nullptr, *condition_ = nullptr, *bottles_ = nullptr,
        *parts_ = nullptr;
};

}  // namespace tess
