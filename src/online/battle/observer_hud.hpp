#pragma once

// The display of who only watches an online battle: an observer, or a player whose last
// vehicle is lost. It flies the camera, or lets it follow one of those who fight. Everything
// of it can be hidden, for clean pictures.

#include <map>

#include "battle/match_hud.hpp"
#include "combat/orbit_camera.hpp"
#include "ui/kit/stick.hpp"
#include "ui/kit/touch_action.hpp"
#include "world/battlefield.hpp"

namespace tess {

class ObserverHud : public MatchHud {
 public:
  enum class Mode { FREE, FOLLOW, OVERHEAD };

  Signal<bool> recording_changed;

  // The roster must outlive it. `after_loss`: a player who has lost all of his vehicles.
  void configure(OrbitCamera& camera, const Battlefield& field, const std::vector<Member>& roster,
                 bool after_loss);
  void open_map();  // the first view, over the field

  Mode mode() const { return mode_; }
  void select_mode(Mode next);
  int selected_target() const { return selected_; }  // member; −1: none
  void select_target(int member);
  void cycle_target(int step);  // 1 the next, −1 the one before
  void cycle_speed();
  void refresh_targets();  // somebody has come, gone or fallen

  void tick_camera(double seconds, bool blocked);  // every frame; `blocked`: keys and sticks are for others
  bool accepts_input() const;                      // nothing lies over it
  bool blocks_pointer(const Vec2& at) const;       // a place on the screen
  double tools_from() const { return tools_->screen_rect().low.y; }  // their upper edge on the screen
  void reset_motion();                                               // lets go of the stick and the buttons

  bool recording() const { return recording_; }  // everything is hidden
  void set_recording(bool on);

  void update_scores(const EncounterRules& rules, const std::vector<Member>& members, const Member& player,
                     bool countdown) override;
  void banner(std::string_view message, bool skippable = false) override;
  void spectator(std::string_view, bool) override {}
  void show_combat(bool fade_loading = false) override;
  void show_results(const EncounterRules& rules, const std::vector<Member>& members,
                    const Member& player) override;

 private:
  void ready() override;
  void leaving() override;
  void build_header();
  void build_target_list();
  void build_bottom();
  void build_tools(Node& parent);
  void fill_target_list();
  void update_buttons();
  void show_counters();  // of frames, that recording hid

  static bool watchable(const Member& member);
  std::vector<const Member*> watchable_members() const;
  const Member* selected_member() const;
  std::string side_of(const Member& member) const;  // "蓝方"; empty where everybody fights alone

  struct Motion {
    Vec2 axis{0.0};
    double climb = 0;
  };
  Motion wanted_motion() const;
  void orbit(const Motion& motion, double seconds);
  void fly(const Motion& motion, double seconds);
  double ground_at(const Vec3& point) const { return field_->elevation({point.x, point.z}); }

  Handle<OrbitCamera> camera_;
  const Battlefield* field_ = nullptr;
  const std::vector<Member>* members_ = nullptr;
  bool eliminated_ = false;
  Mode mode_ = Mode::FREE;
  int selected_ = -1;
  double wreck_left_ = 0;  // s that a wreck is still looked at; 0: it is none
  std::size_t speed_ = 1;

  bool recording_ = false, in_battle_ = false;
  Tween restore_hint_;
  std::vector<Handle<Node>> hidden_counters_;

  bool touch_ = false;
  Label *identity_ = nullptr, *clock_ = nullptr, *score_text_ = nullptr, *banner_ = nullptr;
  Label *caption_ = nullptr, *hint_ = nullptr;
  Control *list_ = nullptr, *tools_ = nullptr;
  Row* list_sides_ = nullptr;
  std::map<int, Button*> targets_;  // by member
  std::array<Button*, 3> modes_{};
  Button *speed_button_ = nullptr, *before_ = nullptr, *after_ = nullptr, *restore_ = nullptr;
  Stick* stick_ = nullptr;
  TouchAction *climb_ = nullptr, *descend_ = nullptr;
  Hold climbing_, descending_;  // by those
  std::vector<Control*> input_panels_;
};

}  // namespace tess
