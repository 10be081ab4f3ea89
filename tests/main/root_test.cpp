/*
 * Drives Root from outside, by clicks, by going back and by the signals that screens emit, and
 * checks which screen it shows next. FakeScreens stands in for the game's screens, so that a test
 * can emit a screen's signals itself and read what Root did to it. Most tests begin with start(),
 * which lets the intro pass, and then ask now() for the screen they expect. Changes of screen may
 * need some frames before they can be seen.
 */
#include "main/root.hpp"

#include <gtest/gtest.h>

#include "engine/core/text.hpp"
#include "engine/system/fake_phone.hpp"
#include "engine/ui/controls/color_button.hpp"
#include "engine/ui/stage.hpp"
#include "main/fake_screens.hpp"
#include "maps/battle_maps.hpp"
#include "settings/preferences.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

class Run : public testing::Test {
 protected:
  // Settings are static, so they are put back for the next test. The stage still exists here, as
  // members are destroyed after this body.
  ~Run() override {
    Preferences::live = {};
    Graphics::tier = Graphics::MEDIUM;
    Graphics::safe_mode = false;
    UI::apply_scale(1, 1);
  }
  Root& start() {
    auto& root = stage.add<Root>("Root");
    stage.seconds(5);  // the intro
    return root;
  }
  // Throws for a wrong or missing screen, so a bare call such as now<MainMenu>(root) is itself a
  // check and fails the test.
  template <class T>
  T& now(Root& root) {
    auto* screen = dynamic_cast<T*>(root.screen());
    if (!screen) throw std::runtime_error("another screen is shown");
    return *screen;
  }

  UserFolder folder;
  FakeScreens screens;
  Stage stage{1280, 720, Window::Kind::HEADLESS};
};

TEST_F(Run, SettingsLastFromOneRunToTheNext) {
  Root& first = start();
  stage.click("设置");
  stage.click("界面");
  stage.click("显示帧数");
  stage.click("应用设置");
  stage.seconds(0.4);
  EXPECT_TRUE(stage.find("0 FPS"));
  first.go_back();
  stage.frames(2);
  EXPECT_FALSE(stage.find("应用设置"));
  first.free();

  // With the live values wiped, the second Root can get show_fps only from what the first has
  // saved.
  Preferences::live = {};
  start();
  EXPECT_TRUE(Preferences::live.show_fps);
  EXPECT_TRUE(stage.find("0 FPS"));
}

TEST_F(Run, PhonesAskForConsentAndReportWhereTheGameIs) {
  const Dict script{{"features", Array{"android", "mobile"}}, {"stability", Dict()}};
  FakePhone phone(stage.tree(), stage.window(), script);
  auto& reports = *static_cast<FakeStability*>(plugin<TessmarkStability>());
  Root& root = start();
  root.go_back();  // the page stays
  EXPECT_EQ(root.screen(), nullptr);
  root.show_main_menu();
  EXPECT_EQ(root.screen(), nullptr) << "not before he has agreed";
  stage.tap("同意并继续");
  now<MainMenu>(root);
  root.go_back();  // never quits
  now<MainMenu>(root);
  stage.tap("设置");
  stage.tap("系统默认");
  stage.frames(2);
  EXPECT_TRUE(stage.find("○  30 FPS"));
  // Going back takes away one layer at a time: first the open list of choices, then the settings
  // beneath it.
  root.go_back();
  stage.frames();
  EXPECT_FALSE(stage.find("○  30 FPS"));
  EXPECT_TRUE(stage.find("应用设置"));
  root.go_back();
  stage.frames();
  EXPECT_FALSE(stage.find("应用设置"));

  root.show_encounter(nullptr, {BattleMaps::find("city")->scene(), nullptr});
  now<FakeField>(root).weather = "rain/dusk/rising";
  now<FakeField>(root).field_stage_changed.emit();
  std::vector<std::string> scenes;
  // The second word of each report is the place. For the battle it is put together from the mode,
  // the map and the field's weather, so "rain/dusk/rising" in the city becomes
  // "3v3/city/rain/dusk/rising".
  for (const auto& line : reports.process_states) scenes.emplace_back(Text::words(line)[1]);
  EXPECT_EQ(scenes, (std::vector<std::string>{"startup/enter", "menu/enter", "3v3/city/enter",
                                              "3v3/city/rain/dusk/rising"}));
}

TEST_F(Run, SafeStartsGoStraightToAPlainMenu) {
  const Dict script{{"features", Array{"mobile"}},
                    {"stability", Dict{{"safe_launch", true}, {"graphics_reset_pending", true}}}};
  FakePhone phone(stage.tree(), stage.window(), script);
  // Added without start(), because the menu has to be there at once, with no intro to wait for.
  Root& root = stage.add<Root>("Root");
  auto& menu = now<MainMenu>(root);
  // The script set this flag, so Root must have cleared it while starting.
  EXPECT_FALSE(plugin<TessmarkStability>()->graphics_reset_pending());
  menu.quality_test_requested.emit();
  EXPECT_EQ(stage.tree().top().below<QualityCheck>().size(), 0u);
}

TEST_F(Run, WhatIsNotBuiltYetSaysSo) {
  // An empty hook is how Root knows that a screen is not built. It then shows a message over the
  // menu and stays there.
  Screens::workshop = nullptr;
  Root& root = start();
  stage.click("制造车间");
  EXPECT_TRUE(stage.find("这一部分尚未开放。"));
  root.go_back();
  stage.frames(2);
  EXPECT_FALSE(stage.find("这一部分尚未开放。"));
  now<MainMenu>(root);
}

TEST_F(Run, BackClosesWhatAScreenTellsBeforeItLeavesTheScreen) {
  Root& root = start();
  root.show_workshop();
  UI::message(now<FakeWorkshop>(root), "车辆概况", "");
  root.go_back();
  stage.frames();
  // now() would throw here if closing the message had also left the workshop. The same order is
  // then tried with the color picker: the first step back closes it, the next leaves.
  now<FakeWorkshop>(root).add<ColorButton>("color");
  stage.frames();
  stage.click("color");
  root.go_back();
  EXPECT_FALSE(now<FakeWorkshop>(root).find<ColorPicker>("picker")->is_open());
  root.go_back();
  now<MainMenu>(root);
}

TEST_F(Run, TheWorkshopEditsTheOneDesignAndTheRangeACopy) {
  Root& root = start();
  now<MainMenu>(root);
  stage.click("制造车间");
  EXPECT_TRUE(now<FakeWorkshop>(root).offers_start);
  // Leaving without a choice must not count as one, so the offer comes again on the next visit.
  // Only start_chosen ends it, which the last line of this test checks after the range.
  now<FakeWorkshop>(root).go_back();
  now<MainMenu>(root).workshop_requested.emit();
  auto& workshop = now<FakeWorkshop>(root);
  EXPECT_TRUE(workshop.offers_start) << "left without a choice";
  workshop.start_chosen.emit();
  workshop.design.set("name", "铁壁");
  workshop.test_requested.emit(std::make_shared<Blueprint>());

  auto& range = now<FakeField>(root);
  // Renames the design in the range only. The workshop must still say "铁壁" afterwards, which it
  // would not if both shared one design.
  range.workshop_design.set("name", "别的");
  range.return_requested.emit();
  stage.frames(5);
  EXPECT_EQ(now<FakeWorkshop>(root).design.text("name"), "铁壁");
  EXPECT_FALSE(now<FakeWorkshop>(root).offers_start);
}

TEST_F(Run, BattlesEndBehindACoverOneVehicleAFrame) {
  Root& root = start();
  root.show_encounter(nullptr, {});
  const Handle<FakeField> battle = now<FakeField>(root);
  battle->add_vehicles(3);
  battle->workshop_requested.emit();
  // The first request decides where the battle leads. This one and the step back after it change
  // nothing, so backs stays 0 and the workshop comes at the end.
  battle->home_requested.emit();  // too late
  root.go_back();
  EXPECT_TRUE(battle->shutting_down);
  EXPECT_EQ(battle->backs, 0);

  // Three vehicles take six frames: one to begin and show the cover, three to remove a vehicle
  // each, one to free the battle and one to show the workshop.
  stage.frames();
  EXPECT_TRUE(battle->begun);
  EXPECT_TRUE(stage.find("正在返回车间…"));
  for (int left : {2, 1, 0}) {
    stage.frames();
    ASSERT_TRUE(battle);
    EXPECT_EQ(battle->living_vehicles(), left);
  }
  stage.frames();
  EXPECT_FALSE(battle);
  EXPECT_EQ(root.screen(), nullptr);
  stage.frames();
  now<FakeWorkshop>(root);
  EXPECT_FALSE(stage.find("正在返回车间…"));
}

TEST_F(Run, FreeDriveStaysAwayFromWhatCannotBeDriven) {
  Root& root = start();
  const auto* city = BattleMaps::find("city");
  // Gives the city's scene something to load, so that a refusal comes from the design and not from
  // a failed load.
  Loader::add(city->scene(), [](const auto&) { return std::make_shared<Resource>(); });
  root.show_deployment();
  root.show_free_drive(root.design, 0, "city");  // an empty hull has blocking issues
  now<FakeDeployment>(root);
}

TEST_F(Run, OnlineMatchesBeginOnlyInTheLobbyAndOnlyWhole) {
  auto& session = stage.tree().add_service<FakeMatchService>(MatchService::NAME);
  Root& root = start();
  Loader::add(BattleMaps::find("frontline")->scene(),
              [](const auto&) { return std::make_shared<Resource>(); });
  const auto manifest = [](bool ready, const char* map) {
    return Dict{{"ready", ready}, {"room", Dict{{"map", map}}}};
  };

  // Outside the lobby a request is passed over without reporting a failure, even when it is
  // complete.
  session.match_requested.emit(manifest(true, "frontline"));
  now<MainMenu>(root);
  EXPECT_TRUE(session.failures.empty());

  root.show_online_lobby();
  // Each of these lacks one thing: the first is not ready, the second names a map that cannot be
  // loaded. Both leave the lobby on screen and add their own message to failures, in this order.
  session.match_requested.emit(manifest(false, "frontline"));
  session.match_requested.emit(manifest(true, "atlantis"));
  now<FakeLobby>(root);
  EXPECT_EQ(session.failures,
            (std::vector<std::string>{"出战载具蓝图未能完成同步。", "无法加载本局的战场资源。"}));

  session.match_requested.emit(manifest(true, "frontline"));
  now<FakeField>(root).return_requested.emit();
  EXPECT_EQ(now<FakeField>(root).backs, 1) << "the battle itself asks first";
  // Who only watches is not waited for. The next match waits until he has left the results of the last.
  EXPECT_FALSE(session.can_begin());
  stage.frames(5);
  now<FakeLobby>(root);
  EXPECT_TRUE(session.can_begin());
  session.match_requested.emit(manifest(true, "frontline"));
  // In an online match this request leads to the lobby as well, not to the deployment, and again
  // the next match has to wait until then.
  now<FakeField>(root).deployment_requested.emit();
  EXPECT_FALSE(session.can_begin());
  stage.frames(5);
  now<FakeLobby>(root);
}

}  // namespace
}  // namespace tess
