// What a player does on the range with mouse and keys, on a floor without end.

#include <gtest/gtest.h>

#include "combat/flat_screen.hpp"
#include "engine/ui/controls/long_text.hpp"
#include "engine/ui/controls/picker.hpp"
#include "range/test_range.hpp"
#include "vehicle/design/record.hpp"

namespace tess {
namespace {

// Changes nothing but the map, so no slope or obstacle gets between the gun and its target.
class FlatRange : public TestRange {
  std::unique_ptr<Battlefield> make_map() override { return std::make_unique<FlatMap>(); }
};

class Player : public testing::Test {
 protected:
  // The change is made to the stored design before it is compiled, so the driven vehicle and the
  // targets later deployed from source are alike. By default nothing is changed. One second then
  // passes, so each test begins with a vehicle that has had time to settle.
  explicit Player(void (*change)(Dict&) = [](Dict&) {}) {
    const auto sample =
        std::ranges::find(Samples::SAMPLES, "offensive_tank_modernized", &Samples::Sample::stem);
    source = *Samples::read(sample->id);
    change(source.design);
    auto made = std::make_unique<FlatRange>();
    made->blueprint = std::make_shared<Blueprint>(Compiler::compile(source.design));
    range = &stage.tree().top().add(std::move(made));
    range->told.connect([this](const std::string& line) { said = line; });
    stage.seconds(1);
  }

  // A vehicle that shows its side, so far ahead of the driven one.
  Vehicle& put_target(double away) {
    // Ahead is towards -z, which holds as long as the driven vehicle keeps the heading it started
    // with. An empty answer from deploy() means success, and the new vehicle is then the last in
    // the fleet.
    const Vec3 here = range->driven()->world_position();
    EXPECT_EQ(range->fleet.deploy(source, Fleet::Role::TARGET, {here.x, here.z - away}, PI / 2), "");
    return *range->fleet.items().back().vehicle;
  }
  // With the right button held, until that place is under the reticle.
  void drag_aim(const Vec3& at) {
    const Vec2 middle{640, 300};
    const OrbitCamera& camera = range->camera();
    // Aims by feedback: each round measures anew how far the place is from the reticle in pixels
    // and drags by 18 % of that across and 24 % of it down. An offset of 100 pixels across gives a
    // drag of 18. The steps shrink as the error does, so how far a drag turns the camera need not
    // be known here.
    for (int i = 0; i < 25; ++i) {
      const Vec2 off = camera.to_screen(at) - camera.aim_screen_position();
      stage.mouse(middle);
      stage.mouse_down(middle, MouseButton::RIGHT);
      stage.mouse(middle + off * Vec2(0.18, 0.24));
      stage.mouse_up(middle, MouseButton::RIGHT);
    }
  }
  // The flight has to be long enough for the shell to arrive. latest alone could still be an
  // earlier hit on the same target, so the count must have risen as well.
  bool shoot(const Vehicle& target, double flight) {
    const int before = range->impacts.shots_hit;
    stage.key(KeyCode::SPACE);
    stage.seconds(flight);
    return range->impacts.latest.target == &target && range->impacts.shots_hit > before;
  }

  Stage stage{1280, 720, Window::Kind::HEADLESS};
  StoredVehicle source;
  FlatRange* range = nullptr;
  std::string said;
};

TEST_F(Player, HitsWithTheFirstShotWhatHeHasMeasured) {
  stage.key_down(KeyCode::W);
  stage.seconds(3);
  stage.key_up(KeyCode::W);
  stage.key_down(KeyCode::X);
  stage.seconds(3);
  stage.key_up(KeyCode::X);
  // Placed only after the driving, because the distance is measured from where the vehicle is now.
  const Vehicle& target = put_target(200);
  stage.key(KeyCode::Z);
  ASSERT_TRUE(range->gun_sight.is_open()) << said;
  stage.seconds(1);
  drag_aim(target.world_position());
  stage.key(KeyCode::F3);
  stage.seconds(0.1);
  ASSERT_TRUE(range->ranging.sample()) << said;
  // The 200 lie between the two vehicles' positions, while the instrument measures to what it
  // sees, hence the wide margin.
  EXPECT_NEAR(range->ranging.sample()->readout, 200, 12);
  stage.seconds(2);  // the turret follows
  EXPECT_TRUE(shoot(target, 2)) << said;
}

// Its sight rises with the gun.
class Howitzer : public Player {
 protected:
  // Gives the first gun the howitzer's template and ties each sight among the accessories to that
  // gun by its id. The base has compiled and placed the vehicle by the time the body runs, so the
  // upper limit of 85 is set on the living gunnery, not in the design.
  Howitzer()
      : Player([](Dict& design) {
          const Dict gun = design.array("guns").dict(0);
          design.array("guns").dict(0).set("cannon_template", "howitzer");
          for (const Value& part : design.array("accessories"))
            if (Sights::contains(part.dict().text("type"))) part.dict().set("sight_weapon", gun.whole("id"));
        }) {
    for (auto& [gun, group] : range->driven()->gunnery.pitch_groups) group.high = 85;
  }
  // With no aimed point the distance is infinite, so a check for being near fails instead of
  // reading an empty value.
  double off_target(const Vec3& wanted) const {
    const std::optional<Vec3> aimed = range->driving.aimed_at();
    return aimed ? distance(*aimed, wanted) : INF;
  }
};

TEST_F(Howitzer, KeepsItsTargetInTheSightWhileItFiresAtTheSky) {
  stage.key(KeyCode::F4);
  stage.seconds(7);
  const Vec3 target = *range->driving.aimed_at();
  // The first Z opens the sight and the second leaves it. The target is the point aimed at before
  // either, and it has to survive both changes.
  for (const char* where : {"in the sight", "behind the vehicle"}) {
    stage.key(KeyCode::Z);
    stage.seconds(2);
    EXPECT_LT(off_target(target), 2) << where;
    EXPECT_LT(distance(range->driving.predicted_impact()->point, target), 4) << where;
  }

  range->camera().heading += 1.6;  // farther than the sight can look from where the gun is now
  stage.frames(2);
  const Vec3 next = *range->driving.aimed_at();
  stage.key(KeyCode::Z);
  stage.seconds(0.2);
  // After 0.2 s the gun is still far from the new direction, so the aimed point must be off by
  // more than 20. This shows that the later check is met by waiting, not from the start.
  EXPECT_GT(off_target(next), 20);
  stage.seconds(14);
  EXPECT_LT(off_target(next), 4) << "it was not forgotten on the way";
}

// Beyond the rangefinder one holds over, until the ring of the next impact is on the target.
TEST_F(Player, HitsAKilometreAwayByTheMarker) {
  const Vehicle& target = put_target(1000);
  stage.key(KeyCode::Z);
  stage.seconds(1);
  bool hit = false;
  for (int shot = 0; shot < 3 && !hit; ++shot) {
    Vec3 hold = target.world_position();
    // Each round aims, gives the turret 1.5 s to follow, and reads where the shell would land. It
    // stops within 3 along the range and 2 across, and not more than 0.4 below the target's
    // position. Every shot starts its corrections afresh from the target itself.
    for (int i = 0; i < 12; ++i) {
      drag_aim(hold);
      stage.seconds(1.5);
      const auto& next = range->driving.predicted_impact();
      ASSERT_TRUE(next);
      const Vec3 off = next->point - target.world_position();
      if (std::abs(off.z) < 3 && std::abs(off.x) < 2 && off.y > -0.4) break;
      // A tenth of what it falls short of the target is how much higher one aims there.
      hold += Vec3(-off.x, 0.11 * off.z, 0);
    }
    hit = shoot(target, 12);
  }
  EXPECT_TRUE(hit) << said;
}

TEST_F(Player, FiresAgainAndAgainAtOnePointInTheLab) {
  std::vector<Vec3> places;
  range->impacts.hit_recorded.connect([&](const Impacts::Hit& hit) { places.push_back(hit.result->point); });
  // The lab is entered with the driver's own id, so the vehicle shot at is the driven one.
  range->enter_lab(range->fleet.driver_id);
  stage.seconds(0.5);
  const Vehicle& target = *range->driven();
  range->camera().heading += PI;  // from ahead: what goes right through leaves a hole for the next one
  stage.seconds(0.2);
  stage.click(range->camera().to_screen(target.world_position() + UP * 0.2));
  for (int shot = 0; shot < 20; ++shot) {
    stage.key(KeyCode::SPACE);
    stage.seconds(0.4);
  }
  // Twenty hits for twenty shots: none may be refused for coming too soon or pass without a
  // record.
  ASSERT_EQ(places.size(), 20u);
  for (const Vec3& place : places) EXPECT_LT(distance(place, places[0]), 0.1);
  const auto* report = dynamic_cast<LongText*>(stage.find("Report"));
  ASSERT_TRUE(report);
  EXPECT_TRUE(report->text().starts_with("本车命中 20 / 已发射 20")) << report->text();
}

class SmokeInTwoGroups : public Player {
 protected:
  SmokeInTwoGroups()
      : Player([](Dict& design) {
          // Counts up from 1 over the accessories that have smoke, so each gets a group of its
          // own.
          int group = 0;
          for (const Dict& part : records(design, "accessories"))
            if (part.has("smoke")) part.dict("smoke").set("group", double(++group));
        }) {}
};

TEST_F(SmokeInTwoGroups, MayBeExchangedDuringARepair) {
  Vehicle& vehicle = *range->driven();
  vehicle.condition.set_health({PartKind::TRACK, 0}, 0);
  ASSERT_EQ(vehicle.work.begin(vehicle, BattleWork::REPAIR), "");
  // The first press goes from group 1 to 2, the second wraps round to 1.
  for (const int group : {2, 1}) {
    stage.key(KeyCode::P);
    EXPECT_EQ(vehicle.smoke.group, group);
    EXPECT_EQ(said, "控制组 " + std::to_string(group));
  }
}

TEST_F(Player, PutsAVehicleWhereHeClicksOnThePlan) {
  stage.click("试车工具");
  dynamic_cast<MenuButton&>(*stage.find("试车工具")).menu().choose(1);
  stage.seconds(0.2);
  const Control* plan = stage.find("DeploymentMap");
  ASSERT_TRUE(plan);
  const Vec2 aside{60, 40};
  stage.click(stage.place("DeploymentMap") + aside);
  // The plan shows 172 by 184 of ground around (0, -14). A click off its middle is scaled by the
  // plan's size: on a plan 344 pixels wide, 60 pixels to the right would be 30 on the ground.
  const Vec2 meant = Vec2(0, -14) + aside / plan->size() * Vec2(172, 184);
  const std::size_t before = range->fleet.items().size();
  stage.click("随机生成样车");
  stage.seconds(0.5);
  ASSERT_EQ(range->fleet.items().size(), before + 1);
  const Vec3 stands = range->fleet.items().back().vehicle->world_position();
  EXPECT_LT(distance(Vec2(stands.x, stands.z), meant), 1.5);
}

}  // namespace
}  // namespace tess
