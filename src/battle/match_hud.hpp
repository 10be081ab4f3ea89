#pragma once

// What lies over a battle beside the driver's own display: the score, who destroyed whom,
// banners, and the sheets before, between and after sorties. It decides nothing: it tells
// what the player wants.

#include <deque>

#include "battle/battle_ui.hpp"
#include "battle/encounter_rules.hpp"
#include "battle/roster_table.hpp"
#include "ui/kit/screen_root.hpp"

namespace tess {

class MatchHud : public Node {
 public:
  using Member = EncounterPlan::Member;

  // ---- Set before it comes into the tree
  BattleKind kind;
  bool online = false;
  bool tells_loading = true;  // in words
  std::string map_title;
  TextureRef map_preview;

  Signal<int> sortie_requested;     // in that vehicle
  Signal<int> spectator_requested;  // the next one, or −1 the one before
  Signal<> skip_requested, leave_requested, roster_toggled;
  Signal<> replay_requested, deployment_requested, workshop_requested, home_requested;

  ScreenFrame& frame_root() const { return *frame_; }
  Button& add_roster_button(Node& parent);

  // ---- During the battle
  virtual void update_scores(const EncounterRules& rules, const std::vector<Member>& members,
                             const Member& player, bool countdown);
  void push_feed(std::string_view message, const Color& color, double match_time);
  void keep_feed_above(double y);  // a place on the screen, where something else begins
  void banner(std::string_view message, bool skippable = false);    // empty: none
  void interrupt(std::string_view message);                         // stands instead of it, until it is empty
  virtual void spectator(std::string_view caption, bool multiple);  // empty: nobody is watched

  // ---- Sheets over all of it; one at a time
  void loading(int done, int total, std::string_view caption);
  void loading_problem(std::string_view message);
  double loading_share() const;  // 0 … 1 of what the bar shows
  void show_choices(const std::vector<EncounterPlan::Sortie>& slots, bool reserve_sortie,
                    std::string_view caption);
  // Online everybody has so many seconds for his first choice.
  void update_choice_wait(int seconds, bool chosen);
  virtual void show_results(const EncounterRules& rules, const std::vector<Member>& members,
                            const Member& player);
  virtual void show_combat(bool fade_loading = false);
  void dismiss_overlay();
  bool overlay_open() const { return bool(overlay_); }

  // ---- "战斗统计"
  void toggle_roster(const std::vector<Member>& members, const Member& player);
  void close_roster();
  bool roster_open() const { return bool(roster_layer_); }

 protected:
  void ready() override;
  void raw_input(InputEvent& event) override;
  virtual void show_banner(std::string_view message, bool skippable);
  static Panel& dark_panel(Node& parent);
  void build_feed(Node& parent);
  void refresh_lists(const EncounterRules& rules, const std::vector<Member>& members, const Member& player,
                     bool countdown);  // what changes with time beside the score

  ScreenFrame* frame_ = nullptr;
  Control* score_ = nullptr;  // gives way to sheets

 private:
  void build_score(Node& parent);
  void build_banner();
  void build_spectator();
  ScreenFrame& open_sheet();
  RosterTable::Kind table_kind(const Member& player) const;
  void show_meters(const EncounterRules& rules, const std::vector<Member>& members, int side);
  void build_loading();
  void select(int slot);
  void show_totals(Node& card, const Member& player) const;

  Column* feed_ = nullptr;
  Control *below_feed_ = nullptr, *banner_ = nullptr, *spectator_ = nullptr;
  ProgressBar *own_ = nullptr, *enemy_ = nullptr, *influence_ = nullptr;
  Panel* badge_ = nullptr;
  Label *banner_text_ = nullptr, *watched_ = nullptr;
  std::string told_;  // by the banner
  bool skippable_ = false, interrupted_ = false;
  Button *skip_ = nullptr, *before_ = nullptr, *after_ = nullptr;
  struct FeedLine {
    double until = 0;  // s of the battle
    Handle<Control> line;
  };
  std::deque<FeedLine> lines_;

  Handle<Layer> overlay_, roster_layer_;
  Handle<ProgressBar> loading_bar_;
  Handle<Label> loading_text_, roster_status_, choice_text_;
  Handle<RosterTable> roster_;
  std::vector<Handle<Button>> cards_;
  Handle<Button> confirm_;
  int selected_ = -1;
};

}  // namespace tess
