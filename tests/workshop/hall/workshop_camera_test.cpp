/*
 * Checks the hall camera on a sample vehicle: how it frames, where it stops, and which view it
 * returns to after an open or an analysis view. Framing is measured in the picture itself, by
 * projecting the drawn vertices to the screen. The camera glides to its goal, so tests of the
 * picture let stage time pass first, while orbit values can be read at once.
 */
#include "workshop/hall/workshop_camera.hpp"
#include "vehicle/model/vehicle_model.hpp"

#include <gtest/gtest.h>

#include "engine/ui/stage.hpp"
#include "settings/preferences.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "workshop/hall/industrial_hall.hpp"
#include "workshop/hall/picking.hpp"

namespace tess {
namespace {

using Analysis = WorkshopCamera::Analysis;

class Workshop : public testing::Test {
 protected:
  Workshop() { space.preview(Samples::read(Samples::SAMPLES[0].id)->design); }

  // The order of these three counts: the space is made on the stage, and the camera belongs to the
  // space.
  Stage stage{1280, 720, Window::Kind::HEADLESS};
  WorkshopSpace& space = stage.add<WorkshopSpace>("Workshop");
  WorkshopCamera& camera = space.camera;
};

// Where the vehicle is seen on the screen; aerials do not count.
Rect seen(const WorkshopSpace& space) {
  Rect area;
  for (const Drawable* node : space.model()->body().below<Drawable>()) {
    if (!node->visible_in_tree() || is_overlay(*node) || node->marks().flag(ArtMarks::UNFRAMED)) continue;
    const auto* mesh = dynamic_cast<const MeshNode*>(node);
    if (!mesh || !mesh->mesh) continue;
    // Every vertex is projected, not the corners of a box around the mesh, since these would reach
    // beyond what is really seen.
    for (int i = 0; i < mesh->mesh->size(); ++i)
      for (const Vec3& point : mesh->mesh->surface(i).positions)
        area.add(space.camera.to_screen(mesh->world() * point));
  }
  return area;
}

TEST_F(Workshop, VehicleFillsTheFreeRectangle) {
  for (const Rect& free :
       {Rect{{0, 0}, {1280, 720}}, Rect{{150, 130}, {900, 640}}, Rect{{700, 60}, {1270, 500}}}) {
    camera.set_framing(free);
    for (const double heading : {0.71, -2.2}) {
      camera.set_orbit({.heading = heading});
      stage.seconds(2);
      const Rect area = seen(space);
      EXPECT_TRUE(free.contains(area.low) && free.contains(area.high))
          << area.low.x << " " << area.low.y << ", " << area.high.x << " " << area.high.y;
      // The vehicle seldom has the shape of the rectangle, so only the tighter direction has to be
      // filled.
      EXPECT_GT(std::max(area.size().x / free.size().x, area.size().y / free.size().y), 0.75);
      // The allowance is 6 % of the diagonal: about 88 pixels on the full 1280 by 720.
      EXPECT_LT(distance(area.center(), free.center()), 0.06 * length(free.size()));
    }
  }
}

TEST_F(Workshop, CameraStaysWithinItsLimits) {
  // Back to the defaults, as the player's settings bear on how far a drag turns.
  Preferences::live = {};
  camera.drag({0, 1e5});
  EXPECT_DOUBLE_EQ(camera.orbit().pitch, 1.25);
  camera.set_orbit({.heading = 3.1, .magnification = 0.5});
  // These 15.6 pixels to the left turn the view by 0.1, from 3.1 to 3.2. That is beyond half a
  // turn, so it comes out as about -3.08.
  camera.drag({-10 / 0.64, 0});
  EXPECT_NEAR(camera.orbit().heading, 3.2 - TAU, 1e-9) << "wraps at the back";
  // 0.5 times 0.5 would be 0.25, but the view from outside ends at 0.35. The next call aims at 35
  // and is held at 1.24.
  camera.zoom(0.5);
  EXPECT_DOUBLE_EQ(camera.orbit().magnification, 0.35);
  camera.zoom(100);
  EXPECT_DOUBLE_EQ(camera.orbit().magnification, 1.24);
  // Wide zigzag drags lead the camera round the vehicle several times at changing heights, and it
  // must stay within the walls in each frame.
  for (int i = 0; i < 60; ++i) {
    camera.drag({200, i % 2 ? 300.0 : -300.0});
    stage.frames();
    EXPECT_TRUE(IndustrialHall::ROOM.contains(camera.position()));
  }
}

TEST_F(Workshop, AnOpenVehicleHasItsOwnView) {
  camera.set_orbit({.heading = -1, .pitch = 0.2, .magnification = 0.6, .focus = Vec3{1, 1, 0}});
  const auto outside = camera.orbit();
  space.preview(space.design(), {.cutaway = true});
  EXPECT_DOUBLE_EQ(camera.orbit().pitch, 0.59);
  EXPECT_FALSE(camera.orbit().focus);
  camera.set_orbit({.magnification = 0.5});
  camera.zoom(0.5);
  EXPECT_DOUBLE_EQ(camera.orbit().magnification, 0.25) << "closer than from outside";
  // Shown open a second time in a row, the space must not take the inner view for the outer one
  // that it has to bring back.
  space.preview(space.design(), {.cutaway = true});
  space.preview(space.design());
  EXPECT_EQ(camera.orbit(), outside);
}

TEST_F(Workshop, DraggingLeavesAnAnalysisView) {
  std::vector<Analysis> told;
  camera.analysis_view_changed.connect([&](Analysis view) { told.push_back(view); });
  const auto before = camera.state();
  camera.analysis_view(Analysis::TOP);
  stage.seconds(1);
  EXPECT_TRUE(camera.lens.parallel);
  // Even a drag of no length ends the analysis view. The pitch then comes to rest at the steepest
  // that free turning allows.
  camera.drag({0, 0});
  EXPECT_DOUBLE_EQ(camera.orbit().pitch, 1.25);
  EXPECT_EQ(told, (std::vector{Analysis::TOP, Analysis::OFF}));
  camera.restore(before);
  EXPECT_EQ(camera.orbit(), before.orbit);
}

TEST_F(Workshop, SettledCameraStandsStill) {
  stage.seconds(1);
  // Once settled, the camera no longer asks for frames; a zoom makes it ask again.
  EXPECT_FALSE(camera.listens(Node::FRAME));
  camera.zoom(0.9);
  EXPECT_TRUE(camera.listens(Node::FRAME));
}

}  // namespace
}  // namespace tess
