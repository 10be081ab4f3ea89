#pragma once

// The workshop: the screen on which vehicles are built. It is the order of its subjects,
// each an object of its own, and what all pages call:
//
//   editor.design             the draft, edited in place
//   editor.selected           the place of the selected part in the page's list
//   editor.changed()          after every edit
//   editor.installed(text)    after a part came or went
//
// Pages are forms, see form.hpp.

#include <string>
#include <string_view>
#include <vector>

#include "ui/pages/screens.hpp"
#include "workshop/editor/analysis_mode.hpp"
#include "workshop/editor/drafts.hpp"
#include "workshop/editor/form.hpp"
#include "workshop/editor/form_kit.hpp"
#include "workshop/editor/gestures.hpp"
#include "workshop/editor/gizmo.hpp"
#include "workshop/editor/history.hpp"
#include "workshop/editor/navigation.hpp"
#include "workshop/editor/pages.hpp"
#include "workshop/editor/preview.hpp"
#include "workshop/editor/production.hpp"
#include "workshop/editor/proposal.hpp"
#include "workshop/editor/selection.hpp"

namespace tess {

class ScreenFrame;

class Workshop : public WorkshopScreen {
 public:
  Workshop();
  ~Workshop() override;

  // ---- What is edited

  std::string page = "hull";
  int selected = 0;  // place in the page's list; −1: it is empty
  int side = 0;      // of the running gear: 0 left, 1 right
  bool mirror_enabled = false, snap_enabled = true;
  int build_level = 0;    // 0 quick; 1 and 2 shape the structure itself
  int precise_level = 1;  // of these, the one used last
  bool interior_open = false;
  int interior_view = 0;  // 0 all, 1 turrets, 2 hull
  CrewShown crew_shown = CrewShown::PEOPLE;

  const DesignContext& context() const;  // of the draft as of the last changed()

  // ---- Its subjects

  History history{*this};
  Selection selection{*this};
  Proposal proposal{*this};
  Production production{*this};
  Preview preview{*this};
  Navigation navigation{*this};
  Drafts drafts{*this};
  Gestures gestures{*this};
  FormKit kit{*this};

  // ---- For forms

  Column& sections() { return navigation.sections(); }               // where the page is drawn
  void changed(bool refresh_model = true);                           // after every edit
  void part_moved(std::string_view list);                            // the same, after nothing else
  void installed(std::string_view said, std::string_view cue = "");  // after a part came or went
  void message(std::string_view text) { production.message(text); }
  void rebuild_form(bool reset_scroll = false);
  void refresh_form();  // its figures, and what it draws onto the vehicle
  void refresh_preview() { preview.refresh(); }
  void show_interior(bool open, int view = 0);
  void look_from_outside();  // closes the vehicle if it is open
  void set_build_level(int level);
  void settle();               // what the page tries on becomes part of the design
  bool refuses_unconfirmed();  // the same, and says so when something must be confirmed first
  void stop_waiting();         // the page no longer waits for a tap on the vehicle

  WorkshopSpace& space() const { return *space_; }
  Gizmo& gizmo() const { return *gizmo_; }
  Node& overlay_layer();  // for dialogs: the topmost
  bool on_stage(const Vec2& screen) const;
  // Where the line of sight meets that height, vehicle space.
  std::optional<Vec3> on_level(const Vec2& screen, double height) const;
  void select_in_scene(const Vec2& at);  // a tap

  Form* form() const { return form(page); }  // null: nobody serves it
  Form* form(std::string_view page) const;
  template <class T>
  T* find_form() const {
    for (const std::unique_ptr<Form>& form : forms_)
      if (auto* found = dynamic_cast<T*>(form.get())) return found;
    return nullptr;
  }

  // ---- For its subjects

  void turn_to(std::string_view page);  // tells the forms, and does nothing else
  void invalidate();                    // the blueprint no longer fits
  // What stands on a hull or turret goes along once a change of these ends, and meanwhile in the picture.
  void take_along();
  Dict with_all_along() const;
  void tell_lost();  // what found no place by then
  const std::vector<std::unique_ptr<Form>>& forms() const { return forms_; }
  void reset_forms();
  void refresh_buttons();
  struct Actions {  // offered on the selected part
    bool modes = false, transform = false, move = false, rotate = false;
    std::string_view remove;
  };
  void show_actions(const Actions& actions);
  AnalysisMode* analysis() const { return analysis_.get(); }
  void open_analysis();
  std::vector<Control*> building_controls();

  // ---- The screen

  void go_back() override;
  void receive_shared_vehicle() override { drafts.receive_shared_vehicle(); }

 private:
  void ready() override;
  void frame(double seconds) override;
  void raw_input(InputEvent& event) override;
  void late_input(InputEvent& event) override;
  void notice(Notice notice) override;

  void build_ui();
  void build_header(Node& parent);
  void build_tools(Node& parent);
  void build_stage(Node& parent);
  void frame_vehicle();
  void toggle_mirror();
  void draw_layout_lock();
  bool form_in_use();
  void freshen_form();  // after a change all that it shows is read anew, once nobody uses it
  void open_picked(const ScenePick& pick);

  Handle<WorkshopSpace> space_;
  Handle<Gizmo> gizmo_;
  Handle<AnalysisMode> analysis_;
  std::vector<std::unique_ptr<Form>> forms_;
  std::map<std::string, Form*, std::less<>> forms_by_page_;
  mutable std::unique_ptr<DesignContext> context_;
  std::string lost_;                                  // in the last step, for the player
  bool form_outdated_ = false, form_unread_ = false;  // shows old values; shows no figures yet

  ScreenFrame* frame_ = nullptr;
  Control* dock_ = nullptr;    // everything below the top bar
  Control* center_ = nullptr;  // the column with the picture
  Control* stage_ = nullptr;   // the free part of the picture
  Control *rail_ = nullptr, *status_ = nullptr;
  Button *undo_ = nullptr, *redo_ = nullptr, *inside_ = nullptr, *compile_ = nullptr, *test_ = nullptr,
         *analyse_ = nullptr;
  Control *tools_ = nullptr, *zoom_ = nullptr, *part_tools_ = nullptr;
  std::array<Button*, 2> build_modes_{};
  std::array<Button*, 3> views_{}, pick_modes_{};
  Control *view_row_ = nullptr, *pick_row_ = nullptr;
  Button *mirror_ = nullptr, *show_hidden_ = nullptr;
  Button *move_ = nullptr, *rotate_ = nullptr, *remove_ = nullptr;
};

}  // namespace tess
