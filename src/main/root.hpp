#pragma once

// The first node of the game. It starts everything in a fixed order, shows one screen
// at a time and leads from one to the next, and keeps the player's current design
// between visits to the workshop.

#include "engine/scene/task.hpp"
#include "ui/pages/screens.hpp"
#include "ui/shell/main_menu.hpp"
#include "ui/shell/quality_check.hpp"
#include "ui/shell/release_access.hpp"
#include "ui/shell/startup_intro.hpp"

namespace tess {

class DraftKeeper;
class RunReports;

class Root : public Node {
 public:
  Root();

  Dict design;  // the workshop edits this very record; others get copies

  // ---- Where to go. Nothing happens while the player may not enter the game.

  void show_main_menu();
  void show_workshop();
  void show_deployment(bool replay = false);  // replay: the same line-up once more
  void show_online_lobby();
  void show_range(const Shared<Blueprint>& blueprint);
  void show_free_drive(const Dict& selected, int side, const std::string& map_id);
  void show_encounter(const EncounterPlanRef& plan, const LoadedMap& map);

  Screen* screen() const { return screen_.get(); }  // null on the way out of a battle
  void go_back();                                   // as the back gesture does

 private:
  void ready() override;
  void notice(Notice notice) override;
  void start_reports();
  void open_entry();

  // ---- From one screen to the next
  bool exists(bool built, std::string_view title);       // if not, the player is told so
  enum class Loading : std::uint8_t { COVERED, SHOWN };  // by the screen itself
  void switch_to(std::unique_ptr<Screen> next, std::string scene, Loading loading = Loading::COVERED);
  Task open_range(std::unique_ptr<FieldScreen> range, std::string map_id);
  Task uncover(Handle<ScreenFrame> cover, Handle<Screen> screen, Loading loading);

  // A battle ends behind a cover, and then the way leads on.
  using Way = void (Root::*)();
  void lead_back(FieldScreen& field, Signal<>& wish, Way way, const char* message);  // when it is told
  void leave(FieldScreen& field, Way way, const char* message);
  Task leave_behind_cover(Handle<FieldScreen> field, Way way, std::string message);
  void show_line_up() { show_deployment(); }
  void show_line_up_again() { show_deployment(true); }

  std::string restored_text() const;
  void offer_draft();                    // that was not taken up by itself
  void warn_of_drafts(FileError error);  // once
  void open_online_match(const Dict& manifest);
  bool can_begin_match();
  void open_quality_test();
  void receive_shared_vehicle();

  void record_state(bool entering = false);
  void trim_caches();

  std::shared_ptr<DesignSteps> steps_ = std::make_shared<DesignSteps>();  // of the design
  DraftKeeper& drafts_;
  ReleaseAccess* access_ = nullptr;
  Handle<Thumbnails> thumbnails_;  // none until there is such a service
  RunReports* reports_ = nullptr;  // null where nobody reads them

  Handle<Screen> screen_;
  Handle<FieldScreen> online_battle_;
  Handle<StartupIntro> intro_;
  Handle<QualityCheck> quality_check_;
  std::string scene_ = "startup";  // the screen's name in reports
  std::string greeting_;           // of the next workshop
  bool workshop_seen_ = false;
  bool warned_of_drafts_ = false;
  bool first_workshop_ = true;  // nothing chosen on its start card yet
  bool leaving_field_ = false;
  bool menu_reported_ = false;  // the first main menu's stages
};

void join_screens();  // lets the root know all screens; see join_screens.cpp

}  // namespace tess
