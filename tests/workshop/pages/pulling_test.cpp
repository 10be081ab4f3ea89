// What the player pulls at follows the hand, before the vehicle is built anew.

#include "engine/render/picture_keeper.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

// Handles are pulled here with simulated mouse and keys, and the model is checked while the button
// is held and again after release. The main measure is a Handle to the VehicleModel taken before
// the pull: it still holds while the old model is moved and is empty once a new one has replaced
// it. A test enters a page, selects a part, lets frames pass so that the handles are in place,
// takes one, and releases it later. One fixture reads world poses without a picture; the other
// draws offscreen and compares images byte for byte.
class Pulling : public Shop {
 protected:
  // Where everything stands that can be picked. Wheels at the ends of a track follow the others.
  std::vector<Transform> stands() const {
    std::vector<Transform> poses;
    for (const ScenePick& part : pickable_parts(shop->space()))
      if (part.collection != "fixed_wheels") poses.push_back(part.node->world());
    // Add-on nodes are read besides the pickable parts, and empty handles among them are skipped.
    for (const Handle<Node3D>& plate : shop->space().model()->add_on.nodes)
      if (plate) poses.push_back(plate->world());
    return poses;
  }
};

bool close(const Transform& a, const Transform& b) {
  // Two poses agree when the origin and the ends of two unit axes land within 3 mm of each other.
  // The origin alone would miss a turn: 0.01 rad about RIGHT leaves the origin and RIGHT where
  // they are but moves UP by about 0.01, which is too far.
  constexpr double TOLERANCE = 0.003;
  for (const Vec3& point : {Vec3(0.0), RIGHT, UP})
    if (distance(a * point, b * point) > TOLERANCE) return false;
  return true;
}

TEST_F(Pulling, APartComesAlong) {
  // The lambdas capture nothing, so they convert to plain function pointers. Each takes the model
  // as an argument and can therefore read the old one and its successor alike.
  struct Case {
    const char* page;
    Vec3 (*stands)(const VehicleModel&);
  };
  constexpr Case CASES[]{
      {"turret",
       [](const VehicleModel& model) { return model.body().turrets()[0].exterior->world().origin; }},
      {"exhaust", [](const VehicleModel& model) { return model.accessories.nodes[0]->world().origin; }}};
  for (const auto& [page, stands] : CASES) {
    SCOPED_TRACE(page);
    enter(Samples::read(Samples::SAMPLES[0].id)->design, page);
    shop->snap_enabled = false;
    shop->selection.select(0);
    stage.frames(2);
    // Taken before the pull, so that the check after it proves that this very model moved and not
    // a replacement.
    const Handle<VehicleModel> model(shop->space().model());
    const Vec3 before = stands(*model);
    const Vec2 hand = take(Snap::ALONG, 0.2);
    ASSERT_TRUE(model);
    const Vec3 held = stands(*model);
    EXPECT_GT(distance(held, before), 0.05);
    stage.mouse_up(hand);
    stage.frames(8);
    EXPECT_FALSE(model);
    // Read from the model that the space has now, as the old handle is empty. The new one must put
    // the part within 2 mm of where the hand held it.
    EXPECT_LT(distance(stands(*shop->space().model()), held), 0.002);
    // Each enter() adds another workshop to the tree, so this one has to go before the next case.
    shop->free();
    stage.frames(2);
  }
}

// Its twin, too, and whatever the player does with it: nothing is built anew before he rests.
// Where a handle would lie under what stands around the picture, it points the other way.
TEST_F(Pulling, NoButtonTakesTheHandOffAHandle) {
  enter(Samples::read(-16)->design, "accessories");
  for (const char* page : {"accessories", "exhaust", "hatches", "machine_gun"}) {
    shop->navigation.select_page(page);
    const int parts = int(shop->design.array(Pages::collection(page)).size());
    for (int part = 0; part < parts; ++part) {
      shop->selection.select(part);
      shop->selection.refresh();
      stage.frames(1);
      for (const Button* button : shop->below<Button>()) {
        const Rect area = button->screen_rect();
        // Hidden buttons and those without width can't be in the way of the hand.
        if (!button->visible_in_tree() || area.size().x <= 0) continue;
        // Probes run along the button's bottom edge, one pixel inside, every 5 pixels: from 100 to
        // 132 they fall on 100, 105 and so on up to 130. The answer -1 means that no axis is hit
        // there.
        for (double x = area.low.x; x < area.high.x; x += 5)
          EXPECT_EQ(shop->gizmo().hit_axis({x, area.high.y - 1}), -1) << page << part << button->text();
      }
    }
  }
  shop->navigation.select_page("turret");
  shop->selection.select(0);
  shop->selection.refresh();
  stage.frames(1);
  EXPECT_TRUE(stage.find("拆除"));
  press("加装炮塔");
  EXPECT_FALSE(stage.find("拆除")) << "it would act on what stands behind the preview";
}

TEST_F(Pulling, TheModelStaysInTheHand) {
  struct Case {
    const char* sample;
    const char* page;
    bool rotates = false, mirrors = false;
  };
  constexpr Case CASES[]{{"offensive_tank", "ammo"},
                         {"offensive_tank", "crew", false, true},
                         {"offensive_tank", "exhaust", true},
                         {"offensive_tank", "hatches"},
                         {"offensive_tank", "running", false, true},
                         {"breakthrough_tank_avm", "add_armor", true},
                         {"offensive_tank", "gun"}};
  for (const auto& [sample, page, rotates, mirrors] : CASES) {
    SCOPED_TRACE(std::string(page) + (rotates ? " turned" : "") + (mirrors ? " with its twin" : ""));
    const auto known = std::ranges::find(Samples::SAMPLES, std::string_view(sample), &Samples::Sample::stem);
    enter(Samples::read(known->id)->design, page);
    // The wheels of this page are edited under a tab of their own, which must be open before a
    // part is chosen.
    if (std::string_view(page) == "running") press("TrackWheelsTab");
    ASSERT_TRUE(choose_part());
    stage.seconds(1);
    shop->snap_enabled = false;
    shop->mirror_enabled = mirrors;
    shop->gizmo().rotating = rotates;
    const Handle<VehicleModel> model(shop->space().model());
    Vec2 hand = take(Snap::ALONG, 0.05);
    ASSERT_TRUE(shop->gestures.dragging());
    // After the first 0.05 come 20 steps of 0.01, which makes 0.25 in all. The axis is asked for
    // its screen vector at each step, since it may change while the part moves.
    for (int step = 0; step < 20; ++step) stage.mouse(hand += shop->gizmo().vector(Snap::ALONG) * 0.01);
    EXPECT_TRUE(model);
    const auto held = stands();
    stage.mouse_up(hand);
    stage.frames(8);
    EXPECT_FALSE(model);
    const auto dropped = stands();
    EXPECT_GE(dropped.size(), held.size());  // a twin that is new comes with the new model
    // Poses are matched by place and not by index, so the new model may list its parts in another
    // order or have more of them.
    for (std::size_t i = 0; i < held.size(); ++i)
      EXPECT_TRUE(std::ranges::any_of(dropped, [&](const Transform& pose) { return close(held[i], pose); }))
          << i;
    shop->free();
    stage.frames(2);
  }
}

TEST_F(Pulling, UndoTakesThePartOutOfTheHand) {
  enter(Samples::read(Samples::SAMPLES[0].id)->design, "turret");
  shop->selection.select(0);
  stage.seconds(1);
  // A copy is needed because the design is edited in place; without it the comparison would be of
  // the design with itself.
  const Dict before = shop->design.copy();
  const Vec2 hand = take(Snap::ALONG, 0.2);
  // The design already changes while the handle is held, so undo has something to take back before
  // the button is up.
  EXPECT_NE(shop->design, before);
  stage.key(KeyCode::Z, true);
  // The release comes 60 pixels away from the grip. Had undo left the drag running, this would
  // write a new position into the design.
  stage.mouse_up(hand + Vec2(0, 60));
  EXPECT_EQ(shop->design, before);
  EXPECT_FALSE(shop->history.can_undo());
}

TEST_F(Pulling, GoingBackOrToAnotherPageEndsTheStep) {
  const Dict design = Samples::read(Samples::SAMPLES[0].id)->design;
  const std::function<void()> ways[]{[&] { stage.key(KeyCode::ESCAPE); },
                                     [&] { shop->navigation.select_page("optics"); }};
  for (const auto& leave : ways) {
    // Each way of leaving gets its own copy, as the original is what the undo is compared with at
    // the end.
    enter(design.copy(), "turret");
    shop->selection.select(0);
    stage.seconds(1);
    const Vec2 hand = take(Snap::ALONG, 0.2);
    EXPECT_TRUE(shop->history.editing());
    leave();
    // What counts is the design right after leaving: neither moving nor releasing the mouse may
    // change it any more, and the head of the history must equal it. A single undo then leads back
    // to the start.
    const Dict left = shop->design.copy();
    stage.mouse(hand + Vec2(0, 60));
    stage.mouse_up(hand + Vec2(0, 60));
    EXPECT_EQ(shop->design, left);
    EXPECT_EQ(shop->history.head(), left);
    shop->history.undo();
    EXPECT_EQ(shop->design, design);
    shop->free();
    stage.frames(2);
  }
}

TEST_F(Pulling, AGunGrowsUnderTheHand) {
  const Dict design = Samples::read(Samples::SAMPLES[0].id)->design;
  const int turret = int(design.array("turrets").dict(0).whole("id"));
  const int index = Mounts::install_gun(design, turret, false, GunFamily::SMOOTHBORE);
  ASSERT_GE(index, 0);
  // The index is the gun's place in the list, but the model is asked for a weapon by its id.
  const int gun = int(design.array("guns").dict(std::size_t(index)).whole("id"));
  enter(design, "gun");
  press("滑膛炮");
  // Looks the model and the gun up at each call, so it stays usable when either has been replaced.
  const auto muzzle = [&] { return shop->space().model()->weapon(gun)->muzzle->world().origin; };
  const Vec3 before = muzzle();
  const Handle<VehicleModel> model(shop->space().model());

  Slider& barrel = row("倍径").slider();
  // The slider may lie outside the visible part of the page. It is scrolled into view, and frames
  // pass before its rectangle is read for the mouse.
  barrel.above<Scroll>()->show(barrel);
  stage.frames(2);
  const Rect area = barrel.screen_rect();
  const Vec2 longer(area.high.x - 20, area.center().y);
  stage.mouse_down(area.center());
  stage.mouse(longer);
  stage.frames(10);
  const Vec3 held = muzzle();
  EXPECT_TRUE(model);  // only the gun is another one
  // Forward is towards negative z, so a longer barrel has its muzzle at a smaller z, here by more
  // than half a metre.
  EXPECT_LT(held.z, before.z - 0.5);

  stage.mouse_up(longer);
  stage.frames(10);
  EXPECT_FALSE(model);
  EXPECT_TRUE(about_equal(muzzle(), held));
  expect_it_loads();
}

class ShownPulling : public Shop {
 protected:
  // Pictures are compared here, so the window has to draw, unlike the headless default of Shop.
  // The graphics tier is set before it is applied to the main view.
  ShownPulling() : Shop(Window::Kind::OFFSCREEN) {
    Graphics::tier = Graphics::ULTRA_LOW;
    Graphics::apply(SceneView::main());
  }
};

TEST_F(ShownPulling, OnlyThePartIsDrawnAndThePictureIsTheSame) {
  for (const char* page : {"accessories", "turret", "ammo"}) {
    SCOPED_TRACE(page);
    enter(Samples::read(Samples::SAMPLES[0].id)->design, page);
    if (std::string_view(page) == "ammo") shop->show_interior(true);
    ASSERT_TRUE(choose_part());
    shop->snap_enabled = false;
    stage.seconds(1);
    ShellLight::bake_now(shop->space().model()->body());
    stage.frames(3);

    Vec2 hand = take(Snap::ALONG, 0.05);
    double drawn = INF;  // at the least: what a worker has just finished is drawn once, too
    for (int step = 0; step < 9; ++step) {
      stage.mouse(hand += shop->gizmo().vector(Snap::ALONG) * 0.03);
      drawn = std::min(drawn, double(SceneView::main().counters().triangles));
      // Comparisons happen at steps 3 and 7 only. The steps between them gather the least number
      // of triangles drawn while the picture is kept.
      if (step % 4 != 3) continue;
      const Image kept = stage.picture();
      // Without the keeper the next frame draws the whole scene. That gives both the picture to
      // compare with and the full triangle count: of 100000 triangles, a kept frame may draw fewer
      // than 30000.
      PictureKeeper::of(SceneView::main())->free();
      stage.frames();
      const Image whole = stage.picture();
      ASSERT_FALSE(whole.empty());
      EXPECT_TRUE(std::ranges::equal(kept.bytes(), whole.bytes())) << step;
      EXPECT_LT(drawn, 0.3 * double(SceneView::main().counters().triangles));
      drawn = INF;
      // The keeper was freed for the comparison, so a new one is added, with frames to take its
      // picture before the drag goes on.
      shop->space().camera.add<PictureKeeper>("Keeper", PictureKeeper::Shadows::WAIT);
      stage.frames(3);
    }
    stage.mouse_up(hand);
    shop->free();
    stage.frames(2);
  }
}

}  // namespace
}  // namespace tess
