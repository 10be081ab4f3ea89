#pragma once

// The driver's display: it builds the cards, buttons and marks in combat/display and shows
// them what they need. Texts change ten times a second, marks in every frame.

#include "combat/display/battle_minimap.hpp"
#include "combat/display/combat_buttons.hpp"
#include "combat/display/condition_card.hpp"
#include "combat/display/driver_menus.hpp"
#include "combat/display/feedback.hpp"
#include "combat/display/hit_card.hpp"
#include "combat/display/instruments.hpp"
#include "combat/display/reticle.hpp"
#include "ui/kit/hit_feedback.hpp"
#include "ui/kit/screen_root.hpp"

namespace tess {

class CombatScreen;

class Hud : public Node {
 public:
  explicit Hud(CombatScreen& screen);

  void update(double seconds);        // in every frame
  void refresh_soon() { wait_ = 0; }  // texts too, with the next one
  void say(const std::string& line) { feedback_->say(line); }
  double told_from() const;  // the upper edge of what stands at the bottom; INF: nothing does

  bool covers(const Vec2& at) const;  // a press there is not meant for the battle
  void reset_gestures() { buttons_->reset(); }
  void show_buttons(bool shown);
  void show(bool shown, bool hits = false);  // `hits`: the word of the last hit stays without the rest

  HitFeedback& hits() const { return *hits_; }
  DriverMenus& menus() { return *menus_; }
  BattleMinimap* minimap() const { return minimap_; }  // null on the proving ground
  MenuButton& add_menu(std::string_view text);         // beside the others; whoever asks fills it
  Layer& layer() const { return frame_->layer(); }
  Instruments& instruments() const { return *instruments_; }

 private:
  void build_marks();
  void build_cards();
  void fill_menu();
  void order(int index);
  void show_inspection();
  void place_marks(const Vehicle& vehicle);
  bool sees(const Vec3& point) const;
  void refresh(Vehicle& vehicle);

  CombatScreen& screen_;
  ScreenFrame* frame_ = nullptr;
  HitFeedback* hits_ = nullptr;
  Reticle* reticle_ = nullptr;
  PredictedImpact* predicted_ = nullptr;
  ImpactDistance* last_impact_ = nullptr;
  Instruments* instruments_ = nullptr;
  BattleMinimap* minimap_ = nullptr;
  ConditionCard* condition_ = nullptr;
  Feedback* feedback_ = nullptr;
  CombatButtons* buttons_ = nullptr;
  Row* toolbar_ = nullptr;
  Button* exit_ = nullptr;
  MenuButton* menu_ = nullptr;
  Button *analysis_ = nullptr, *inside_ = nullptr;
  HitCard* hit_card_ = nullptr;
  std::unique_ptr<DriverMenus> menus_;
  double wait_ = 0;  // s until the texts are refreshed
};

}  // namespace tess
