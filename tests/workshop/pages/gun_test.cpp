/*
 * Pulls the slider for a gun's barrel length with the mouse and compares where the muzzle is
 * before, during and after. A handle on the vehicle's model tells whether it was replaced: it must
 * survive while the mouse is held and be gone once it is let go.
 */
#include "vehicle/compiler/mounts.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class GunPage : public Shop {
 protected:
  // Asks for the model each time, so it also works after the model has been replaced.
  Vec3 muzzle() const { return shop->space().model()->weapon(gun)->muzzle->world().origin; }

  int gun = 0;
};

// Only the gun is built anew while its barrel is pulled at; the vehicle that comes after is the same.
TEST_F(GunPage, AGunGrowsUnderTheHand) {
  const Dict design = Samples::read(Samples::SAMPLES[0].id)->design;
  const int turret = int(design.array("turrets").dict(0).whole("id"));
  const int index = Mounts::install_gun(design, turret, false, GunFamily::SMOOTHBORE);
  ASSERT_GE(index, 0);
  gun = int(design.array("guns").dict(std::size_t(index)).whole("id"));
  enter(design, "gun");
  press("滑膛炮");
  const Vec3 before = muzzle();
  const Handle<VehicleModel> model(shop->space().model());

  Slider& barrel = row("倍径").slider();
  barrel.above<Scroll>()->show(barrel);
  stage.frames(2);
  const Rect area = barrel.screen_rect();
  stage.mouse_down(area.center());
  stage.mouse({area.high.x - 20, area.center().y});
  stage.frames(10);
  const Vec3 held = muzzle();
  EXPECT_TRUE(model);
  // The muzzle points towards negative z, so a longer barrel lowers z.
  EXPECT_LT(held.z, before.z - 0.5);

  stage.mouse_up({area.high.x - 20, area.center().y});
  stage.frames(10);
  EXPECT_FALSE(model);
  EXPECT_TRUE(about_equal(muzzle(), held)) << muzzle().z << " " << held.z;
  expect_it_loads();
}

}  // namespace
}  // namespace tess
