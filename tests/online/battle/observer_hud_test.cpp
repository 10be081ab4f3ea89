/*
 * Leads a spectator's display through following, free flight and recording, over four vehicles in
 * two teams on flat ground. The tests press its buttons and keys by way of the stage, or call it
 * directly, and then read its state and the camera's. look() moves the display's camera and the
 * stage on by the same steps, which timed changes such as the parting from a wreck depend on.
 */
#include "online/battle/observer_hud.hpp"

#include "ui/kit/fresh_stage.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

// Not zero, so that a height measured from the origin instead of the ground would show.
constexpr double GROUND = 5;

class Hill : public Battlefield {
 public:
  Hill() { bounds = {{-100, -100}, {100, 100}}; }
  void build_step(int) override {}
  Transform spawn_pose(int, int) const override { return {}; }
  Vec3 support_point(int) const override { return {}; }
  double elevation(const Vec2&) const override { return GROUND; }
  std::vector<Vec3> road_route(const Vec3&, const Vec3&, const Traveller&, const Vec3&) const override {
    return {};
  }
};

class ObserverHudTest : public FreshStage {
 protected:
  using Mode = ObserverHud::Mode;

  ObserverHudTest() {
    const Blueprint blueprint = Compiler::compile(sample("offensive_tank"));
    auto known = std::make_shared<PreparedVehicle>();
    known->entry.name = "山猫";
    for (int i = 0; i < 4; ++i) {
      auto& vehicle = stage.tree().top().add(Vehicle::prepare(blueprint, {12.0 * i, GROUND, 0}));
      vehicle.set_frozen(true);
      // Numbers run from 1 and teams are 0, 0, 1, 1. The index in the roster is therefore one less
      // than the number that selected_target() gives.
      roster.push_back({.number = i + 1, .name = "AI 0" + std::to_string(i + 1), .team = i / 2});
      roster.back().slots.assign(2, {known, EncounterPlan::Slot::ACTIVE});
      roster.back().active_slot = 0;
      roster.back().vehicle = &vehicle;
    }
    roster[0].name = "铁壁";
    // With a peer he counts as a person, and his entry lacks the AI mark that the others carry.
    roster[0].peer = 3;
    hud.configure(camera, field, roster, false);
    hud.open_map();
    hud.show_combat();
    look(0.1);
  }

  void look(double seconds) {
    for (double left = seconds; left > 0; left -= SceneTree::STEP) {
      hud.tick_camera(SceneTree::STEP, false);
      pass(SceneTree::STEP);
    }
  }
  // Takes an index, not a number: lose(1) destroys the vehicle of AI 02, whose number is 2.
  void lose(int member) {
    roster[member].vehicle->damage.destroy(WreckReason::CREW, {});
    hud.refresh_targets();
  }
  Button& button(const char* text) {
    Control* found = stage.find(text);
    EXPECT_TRUE(found) << text;
    return dynamic_cast<Button&>(*found);
  }

  Hill& field = stage.add<Hill>();
  OrbitCamera& camera = stage.add<OrbitCamera>();
  ObserverHud& hud = stage.add<ObserverHud>();
  std::vector<EncounterPlan::Member> roster;
};

TEST_F(ObserverHudTest, FollowsThoseWhoFight) {
  stage.click("观察目标");
  EXPECT_TRUE(stage.find("铁壁 · 存活"));
  stage.click("AI 02 · AI · 存活");
  EXPECT_EQ(hud.selected_target(), 2);
  EXPECT_TRUE(stage.find("蓝方 · AI 02 · AI · 山猫"));
  // Both buttons go one target on: from 2 to 3, then to 4, and the next press leads round to 1.
  stage.click("下一个观察目标");
  stage.click("›");
  EXPECT_EQ(hud.selected_target(), 4);
  stage.click("›");
  EXPECT_EQ(hud.selected_target(), 1);
  EXPECT_EQ(camera.target.get(), roster[0].vehicle.get());

  lose(1);
  lose(2);
  EXPECT_FALSE(button("›").disabled());
  lose(0);
  // The display stays with the wreck of the one it followed, though his entry in the list can no
  // longer be chosen.
  EXPECT_TRUE(stage.find("蓝方 · 铁壁 · 山猫 · 残骸"));
  EXPECT_TRUE(button("铁壁 · 待出击").disabled());
  EXPECT_FALSE(button("›").disabled());  // it leads to the last one
  // A wreck is followed for about four seconds: still at 3.8, no longer at 4.2. The free camera
  // then takes over at the height where the other one was, without a jump.
  look(3.8);
  EXPECT_EQ(hud.mode(), Mode::FOLLOW);
  const double height = camera.world_position().y;
  look(0.4);
  EXPECT_EQ(hud.mode(), Mode::FREE);
  EXPECT_EQ(hud.selected_target(), -1);
  EXPECT_NEAR(camera.flight_position.y, height, 0.2);
  hud.select_mode(Mode::FOLLOW);
  EXPECT_TRUE(button("›").disabled());  // it is there already
  // With the last one gone there is nobody to follow, so both ways back are closed.
  lose(3);
  look(4.2);
  EXPECT_TRUE(stage.find("自由视角"));
  EXPECT_TRUE(button("跟随").disabled() && button("›").disabled());
}

TEST_F(ObserverHudTest, FliesOverTheFieldAndNotMuchFarther) {
  stage.click("俯视");
  EXPECT_NEAR(camera.flight_position.y, GROUND + 102, 0.01);
  look(2);
  stage.click("自由");
  EXPECT_NEAR(camera.flight_position.y, GROUND + 27, 0.01);

  // At heading 0, W flies towards smaller z, so the way is the old z minus the new one.
  camera.heading = 0;
  const double before = camera.flight_position.z;
  stage.key_down(KeyCode::W);
  look(1);
  const double way = before - camera.flight_position.z;
  EXPECT_NEAR(way, 18, 1);
  stage.key_down(KeyCode::LEFT_SHIFT);
  look(1);
  // The second before gave the plain speed, about 18 m/s; with shift held it should be 1.8 times
  // that, some 32 m/s.
  EXPECT_NEAR((before - way - camera.flight_position.z) / way, 1.8, 0.1);
  look(10);
  // Ten seconds at that speed would lead far beyond the field. The flight ends at -135, which is
  // 35 m past the edge at -100.
  EXPECT_NEAR(camera.flight_position.z, -135, 0.01);
  stage.key_up(KeyCode::W);
  stage.key_down(KeyCode::Q);
  look(5);
  // Heights are held between 1.2 and 210 m above the ground, not above zero.
  EXPECT_NEAR(camera.flight_position.y, GROUND + 1.2, 0.01);
  stage.key_up(KeyCode::Q);
  stage.key_down(KeyCode::E);
  look(10);
  EXPECT_NEAR(camera.flight_position.y, GROUND + 210, 0.01);
}

TEST_F(ObserverHudTest, HidesEverythingWhileItRecords) {
  Node& counter = stage.add<Node>();
  // The counter is no part of the display and is reached by this group name, so it must be hidden
  // and brought back separately.
  counter.join("game_fps_overlay");
  int told = 0;
  hud.recording_changed.connect(&hud, [&](bool) { ++told; });
  hud.toggle_roster(roster, roster[0]);
  hud.set_recording(true);
  // An open roster keeps the recording from starting.
  EXPECT_FALSE(hud.recording());
  hud.close_roster();
  stage.click("隐藏界面");
  EXPECT_TRUE(hud.recording() && !counter.visible() && !stage.find("观察目标"));
  EXPECT_FALSE(hud.blocks_pointer({640, 690}));
  hud.set_recording(false);
  EXPECT_TRUE(counter.visible() && stage.find("观察目标"));
  EXPECT_TRUE(hud.blocks_pointer(stage.place("退出观战")));
  hud.set_recording(true);
  // Freed in the middle of a recording, the display must still give the counter back, or it would
  // stay hidden for good.
  hud.free();
  EXPECT_TRUE(counter.visible());
  // On, off and on again make three, so the refused start was not told.
  EXPECT_EQ(told, 3);
}

}  // namespace
}  // namespace tess
