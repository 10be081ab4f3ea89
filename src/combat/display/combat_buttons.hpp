#pragma once

// The buttons over the battle, where the player has put them. On a desktop only those are
// there that also tell something.

#include <functional>
#include <map>

#include "combat/driving.hpp"
#include "ui/kit/stick.hpp"
#include "ui/kit/touch_action.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class CombatScreen;

class CombatButtons : public Control {
 public:
  CombatButtons(CombatScreen& screen, bool touch);

  void refresh();                               // which of them there are, and what they say
  void place_all();                             // where the player wants them now
  void reset();                                 // every finger lets go
  bool covers_any(const Vec2& at) const;        // of those to be seen
  double usual_top() const;                     // on the screen, of those at the right
  double top_below(const Control& card) const;  // of the first that stands below it now

 private:
  void ready() override;
  void notice(Notice notice) override;
  void step(double seconds) override;

  TouchAction& action(std::string_view id, std::string_view text, std::string_view icon,
                      void (*pushed)(CombatScreen&), Hold Driving::Held::*held = nullptr);
  OptionPicker& picker(std::string_view id, std::function<void(int)> chosen);
  void add_fire();
  void refresh_guns(bool locked);
  void label_fire(bool held);
  void refresh_rounds(bool locked);
  void refresh_sights(bool locked);
  void add_work();
  void refresh_work(bool inspecting);
  void refresh_smoke(bool locked);

  CombatScreen& screen_;
  const bool touch_;
  std::map<std::string_view, Control*> controls_;  // by their id in CombatLayout

  Stick* stick_ = nullptr;
  TouchAction *fire_ = nullptr, *group_ = nullptr, *machine_gun_ = nullptr, *brake_ = nullptr,
              *engine_ = nullptr, *free_view_ = nullptr, *scope_ = nullptr, *measure_ = nullptr,
              *arc_ = nullptr, *repair_ = nullptr, *extinguish_ = nullptr, *smoke_ = nullptr,
              *hatch_ = nullptr;
  MenuButton* smoke_group_ = nullptr;
  OptionPicker *rounds_ = nullptr, *guns_ = nullptr;
  std::vector<RoundKind> kinds_;  // as offered by the pickers
  std::vector<int> gun_ids_;
};

}  // namespace tess
