/*
 * Checks how smoke clouds dim a line of sight, how grenades and shells open them, and when they
 * vanish. The first test is pure geometry on a single cloud. The others drive a SmokeField in a
 * tree, letting time run with pass() and reading back its events, its visibility regions and the
 * transmission between two points.
 */
#include "effects/smoke_field.hpp"

#include "scene.hpp"

namespace tess {
namespace {

TEST(SmokeCloud, LetsLightThroughByTheWayInIt) {
  const Smoke::Cloud cloud{{3, 2, 1}, {6.4, 3.5, 5.8}, 1.06};
  struct Way {
    Vec3 from, to;
    double depth;
  };
  // A line through the middle is 2 * 6.4 = 12.8 long. 2/3 is the mean of 1 - r² along it, so the
  // depth is 1.06 * 12.8 * 2/3, about 9.05.
  const double whole = 1.06 * 2 * 6.4 * 2 / 3;
  const Way ways[] = {
      {{-50, 2, 1}, {50, 2, 1}, whole},     // through the middle
      {{3, 2, 1}, {50, 2, 1}, whole / 2},   // from the middle
      {{-50, 2, 1}, {3, 2, 1}, whole / 2},  // into it
      {{-50, 2, 1}, {-4, 2, 1}, 0},         // ends before it
      {{-50, 5.5, 1}, {50, 5.5, 1}, 0},     // grazes it
      {{3, 2, 1}, {3, 2, 1}, 0},            // goes nowhere
      {{3, 2, 6.8}, {3, 2, -4.8}, 1.06 * 2 * 5.8 * 2 / 3},
  };
  for (auto& way : ways) {
    EXPECT_NEAR(Smoke::optical_depth(cloud, way.from, way.to), way.depth, 1e-9);
    // The depth must not depend on which end one looks from.
    EXPECT_NEAR(Smoke::optical_depth(cloud, way.to, way.from), way.depth, 1e-9);
  }
}

// Collects every event of the field in order, so tests can address them by index. The field is
// built before SetUp runs, and SetUp has to call the base to set the levels.
struct SmokeFieldTest : EffectsTest {
  SmokeField& field = scene.add<SmokeField>("Smoke field", MeshRef());
  std::vector<SmokeEvent> events;
  void SetUp() override {
    EffectsTest::SetUp();
    field.smoke_event.connect([this](const SmokeEvent& event) { events.push_back(event); });
  }
};

TEST_F(SmokeFieldTest, GrenadesBurstOnWhatTheyMeetOrInTheAir) {
  auto& hull = tree.add<StaticBody>("Launching vehicle");
  hull.set_layer(2);
  hull.add_shape(Shape::box({4, 2, 4}), at({0, 1, 0}));
  auto& wall = tree.add<StaticBody>("Wall");
  wall.add_shape(Shape::box({10, 20, 1}), at({0, 10, -20.5}));
  // The round starts inside the hull's box, so it must ignore the vehicle that launched it. The
  // near face of the wall is at z = -20, which it reaches at 15 m/s after 1.33 s.
  field.launch(
      {.point = {0, 1, 0}, .direction = FORWARD, .velocity = {0, 9, -15}, .vehicle_id = 4, .tube = 2}, &hull);
  // This one meets nothing and opens in the air, 5 s after its launch.
  field.launch({.point = {90, 200, 0}, .direction = UP, .velocity = {0, 10, 0}}, &hull);
  field.shell_burst({0, 0, 50}, UP, 7);
  // Both launches and the shell burst report at once, with cloud ids 1 to 3. The openings of the
  // two grenades follow later as events 3 and 4.
  ASSERT_EQ(events.size(), 3u);
  EXPECT_EQ(events[2].cloud_id, 3);
  EXPECT_TRUE(events[2].cannon);
  pass(1.5);
  ASSERT_EQ(events.size(), 4u);
  const auto& opened = events[3];
  EXPECT_EQ(opened.type, SmokeEvent::Type::TRIGGER);
  EXPECT_EQ(opened.cloud_id, 1);
  EXPECT_EQ(opened.vehicle_id, 4);
  EXPECT_EQ(opened.tube, 2);
  EXPECT_NEAR(opened.trigger_position.z, -20, 0.01);
  EXPECT_NEAR(opened.start_time, 20 / 15.0, 0.02);
  EXPECT_EQ(opened.range, Vec3(6.4, 3.5, 5.8));
  EXPECT_EQ(opened.density, 0.4);
  pass(3.6);
  ASSERT_EQ(events.size(), 5u);
  EXPECT_NEAR(events[4].start_time, 5, 0.02);
  EXPECT_EQ(scene.below("Smoke round").size(), 0u);
}

TEST_F(SmokeFieldTest, CloudsHideWhatIsBehindThemUntilTheyAreGone) {
  EXPECT_EQ(field.transmission({-30, 2, 0}, {30, 2, 0}), 1);
  field.trigger({0, 0, 0}, UP, {.vehicle_id = 9, .cloud_id = 77});  // a peer's
  // A position that is not a number adds no region, so the peer's cloud stays the only one, with
  // the id it came with.
  field.trigger({0, NOT_A_NUMBER, 0}, UP, {});
  ASSERT_EQ(field.visibility_regions().size(), 1u);
  EXPECT_EQ(field.visibility_regions()[0].cloud_id, 77);
  pass(5);
  EXPECT_LT(field.transmission({-30, 2, 0}, {30, 2, 0}), SmokeField::DETECTION_LIMIT);
  // The cloud hides what is at 2 m but not what is at 9 m, above it.
  EXPECT_GT(field.transmission({-30, 9, 0}, {30, 9, 0}), SmokeField::DETECTION_LIMIT);
  // 60.1 s after the trigger the cloud is gone.
  pass(55.1);
  EXPECT_EQ(field.transmission({-30, 2, 0}, {30, 2, 0}), 1);

  // However many clouds are set off, the list of regions stays within its limit.
  for (int i = 0; i < 500; ++i) field.trigger({i * 1.0, 0, 0}, UP, {});
  EXPECT_LE(field.visibility_regions().size(), 128u);
}

TEST_F(SmokeFieldTest, PhonesDrawNoTinyClouds) {
  RunFacts::set("android", true);
  set_level(Graphics::LOW, 2);
  scene.add<Camera>("Camera");
  // Made after the phone flag and the low level are set, unlike the field of the fixture.
  auto& phone = scene.add<SmokeField>("Smoke field of a phone", MeshRef());
  const MeshNode& wall = *phone.below<MeshNode>("Smoke screen")[0];
  for (const auto& [away, shown] : {std::pair(700.0, false), std::pair(50.0, true)}) {
    phone.trigger({0, 0, -away}, UP, {});
    pass(5);
    EXPECT_EQ(wall.visible(), shown) << away << " m away";
    // With the 5 s before, this outlasts the cloud, so the far one cannot affect the check of the
    // near one.
    pass(56);
  }
}

}  // namespace
}  // namespace tess
