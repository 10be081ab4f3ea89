#pragma once

// The home screen: where to go from here, and one vehicle to look at.

#include "engine/scene/task.hpp"
#include "sharing/library.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "ui/pages/screens.hpp"
#include "ui/shell/settings_screen.hpp"

namespace tess {

class SideDrawing;

class MainMenu : public Screen {
 public:
  MainMenu();

  Signal<> workshop_requested, battle_requested, online_requested;
  Signal<> privacy_requested, quality_test_requested;  // in the settings

  void go_back() override;  // never quits

  // The quality test wants the device for itself: the menu stops and hides, and comes
  // back as it was. `applied`: the test has changed the settings.
  void suspend_for_quality_test();
  void resume_from_quality_test(bool applied);

 private:
  void ready() override;

  void add_backdrop();
  void add_entries(Node& parent);
  void add_footer(Node& parent);

  Task present();
  Task read_archive();
  void build_showcase();
  void cover_showcase();
  void frame_showcase();

  void open_contact();
  void open_settings();
  void close_settings();

  ScreenFrame& frame_;
  Control* stage_ = nullptr;     // the area beside the menu, for the vehicle
  Label* caption_ = nullptr;     // names it
  Handle<SideDrawing> drawing_;  // until the vehicle has appeared

  Handle<Showcase> showcase_;
  std::optional<StoredVehicle> display_;     // the vehicle, once chosen
  std::optional<Library::Attempt> attempt_;  // until it has appeared

  Handle<Settings> settings_;
  Graphics::Choice graphics_before_{};  // the settings were opened
  Handle<Dialog> contact_;
  std::vector<Handle<Layer>> hidden_for_test_;
};

}  // namespace tess
