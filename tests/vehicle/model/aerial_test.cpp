/*
 * Checks how a mast bends as its vehicle moves and how wide it is drawn. The first test needs no
 * picture: it moves a root node, calls sway and reads the bend from the mast's material. The
 * second draws the mast offscreen through changing lenses and counts the pixels that differ from
 * an empty picture.
 */
#include "vehicle/model/outfit/aerial.hpp"

#include <gtest/gtest.h>

#include "engine/render/camera.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/offscreen_view.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"
#include "vehicle/model/outfit/accessory_art.hpp"

namespace tess {
namespace {

TEST(Aerial, LagsBehindAVehicleThatPullsAwayAndComesToRest) {
  Node3D root;
  Aerial aerial;
  aerial.root = &root;
  aerial.length = 1.3;
  aerial.materials = {AccessoryArt::mast(root, aerial.length).material};
  const auto bend = [&] { return std::get<Vec2>(aerial.materials[0]->get("bend")); };
  const auto drive = [&](double pace, double seconds) {
    for (double t = 0; t < seconds; t += 1 / 60.0) {
      // The root moves before sway is called, so each step sees the new place. A pace of 10 is a
      // sixth of a unit per step towards −z.
      root.set_position(root.position() + Vec3(0, 0, -pace / 60));
      aerial.sway(nullptr, 1 / 60.0);
    }
  };
  drive(0, 0.5);
  EXPECT_EQ(bend(), Vec2(0.0));
  drive(10, 0.15);
  EXPECT_GT(bend().y, 0.005);
  // The bend is limited to 0.14 of the length, here 0.182.
  EXPECT_LT(bend().y, aerial.length * 0.14 + 1e-9);
  drive(0, 4);
  // Equality is exact: the mast has to come to a full stop, not just creep towards zero.
  EXPECT_EQ(bend(), Vec2(0.0));
}

// Else it would be a post in the workshop's views, or break into pieces from afar.
TEST(Aerial, IsAPixelOrTwoWideThroughAnyLens) {
  Window window;
  ASSERT_EQ(window.open({.width = 120, .height = 80, .kind = Window::Kind::OFFSCREEN}), "");
  Gpu::start();
  SceneTree tree;
  OffscreenView& field = tree.add<OffscreenView>("Field");
  field.set_size(120, 80);
  Camera& camera = field.add<Camera>("Camera");
  const auto picture = [&] {
    field.draw();
    return field.read();
  };
  const Image empty = picture();
  MeshNode& mast = AccessoryArt::mast(field, 1.3);
  // Yaw and camera shift a little each time, so the mast falls differently on the pixel grid, and
  // parallel and perspective lenses take turns.
  for (int i = 0; i < 16; ++i) {
    mast.set_yaw(0.1 * i);
    camera.lens = {.parallel = i % 2 == 0, .fov = 10, .height = 4};
    camera.set_position({0.007 * i, 0.8, 25});
    const Image shown = picture();
    int first = 80, last = 0, rows = 0;
    for (int y = 0; y < 80; ++y) {
      int wide = 0;
      for (int x = 0; x < 120; ++x) wide += shown.pixel(x, y) != empty.pixel(x, y);
      EXPECT_LE(wide, 2);
      if (wide > 0) first = std::min(first, y), last = y, ++rows;
    }
    EXPECT_GT(rows, 15);
    // Rows from first to last must all show the mast. If it spans rows 20 to 45 with one gap, 25
    // rows are counted instead of 26.
    EXPECT_EQ(rows, last - first + 1) << i;
  }
  Gpu::stop();
}

}  // namespace
}  // namespace tess
