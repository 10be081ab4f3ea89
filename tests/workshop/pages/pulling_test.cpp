// What the player pulls at follows the hand, before the vehicle is built anew.

#include "vehicle/compiler/mounts.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class Pulling : public Shop {};

TEST_F(Pulling, APartComesAlong) {
  struct Case {
    const char* page;
    Vec3 (*stands)(const VehicleModel&);
  };
  constexpr Case CASES[]{
      {"turret",
       [](const VehicleModel& model) { return model.body().turrets()[0].exterior->world().origin; }},
      {"accessories", [](const VehicleModel& model) { return model.accessories.nodes[0]->world().origin; }}};
  for (const auto& [page, stands] : CASES) {
    SCOPED_TRACE(page);
    enter(Samples::read(Samples::SAMPLES[0].id)->design, page);
    shop->snap_enabled = false;
    shop->selection.select(0);
    stage.frames(2);
    const Handle<VehicleModel> model(shop->space().model());
    const Vec3 before = stands(*model);
    const Vec2 hand = take(Snap::ALONG, 0.2);
    ASSERT_TRUE(model);
    const Vec3 held = stands(*model);
    EXPECT_GT(distance(held, before), 0.05);
    stage.mouse_up(hand);
    stage.frames(8);
    EXPECT_FALSE(model);
    EXPECT_LT(distance(stands(*shop->space().model()), held), 0.002);
    shop->free_later();
    stage.frames(2);
  }
}

TEST_F(Pulling, UndoTakesThePartOutOfTheHand) {
  enter(Samples::read(Samples::SAMPLES[0].id)->design, "turret");
  shop->selection.select(0);
  stage.seconds(1);
  const Dict before = shop->design.copy();
  const Vec2 hand = take(Snap::ALONG, 0.2);
  EXPECT_NE(shop->design, before);
  stage.key(KeyCode::Z, true);
  stage.mouse_up(hand + Vec2(0, 60));
  EXPECT_EQ(shop->design, before);
  EXPECT_FALSE(shop->history.can_undo());
}

TEST_F(Pulling, AGunGrowsUnderTheHand) {
  const Dict design = Samples::read(Samples::SAMPLES[0].id)->design;
  const int turret = int(design.array("turrets").dict(0).whole("id"));
  const int index = Mounts::install_gun(design, turret, false, GunFamily::SMOOTHBORE);
  ASSERT_GE(index, 0);
  const int gun = int(design.array("guns").dict(std::size_t(index)).whole("id"));
  enter(design, "gun");
  press("滑膛炮");
  const auto muzzle = [&] { return shop->space().model()->weapon(gun)->muzzle->world().origin; };
  const Vec3 before = muzzle();
  const Handle<VehicleModel> model(shop->space().model());

  Slider& barrel = row("倍径").slider();
  barrel.above<Scroll>()->show(barrel);
  stage.frames(2);
  const Rect area = barrel.screen_rect();
  const Vec2 longer(area.high.x - 20, area.center().y);
  stage.mouse_down(area.center());
  stage.mouse(longer);
  stage.frames(10);
  const Vec3 held = muzzle();
  EXPECT_TRUE(model);  // only the gun is another one
  EXPECT_LT(held.z, before.z - 0.5);

  stage.mouse_up(longer);
  stage.frames(10);
  EXPECT_FALSE(model);
  EXPECT_TRUE(about_equal(muzzle(), held));
  expect_it_loads();
}

}  // namespace
}  // namespace tess
