/*
 * Checks machinery whose shape follows its settings: road wheels, engines, fuel tanks and
 * exhausts. The tests read the generated meshes directly, by triangle count, vertex position and
 * bounds, and compare mesh references to see when two settings share one mesh.
 */
#include <gtest/gtest.h>

#include "vehicle/model/inside/powertrain_art.hpp"
#include "vehicle/model/outfit/exhaust_art.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"
#include "vehicle/running/power.hpp"

namespace tess {
namespace {

int triangles(const Mesh& mesh) {
  int count = 0;
  for (int i = 0; i < mesh.size(); ++i) count += int(mesh.surface(i).corner_count()) / 3;
  return count;
}

// RW10 has two discs and rubber, RW01 one disc, RW04 no rubber.
TEST(TrackWheelArt, ReshapesDiscsAndTyres) {
  const auto mesh = [](const char* model, const char* layout, double gap, double rubber) {
    return TrackWheelArt::mesh_for(
        {{"model", model}, {"disc_layout", layout}, {"gap", gap}, {"rubber", rubber}});
  };
  // Without a model there is no mesh to reshape, and the result is null.
  EXPECT_FALSE(TrackWheelArt::mesh_for({{"radius", 0.4}}));
  const MeshRef twin = mesh("RW10", "twin", 0.3, 1);
  // Settings this close fall together, so 0.304 and 1.01 reuse the mesh of 0.3 and 1.
  EXPECT_EQ(mesh("RW10", "twin", 0.304, 1.01), twin);
  EXPECT_NE(mesh("RW10", "single", 0.3, 1), twin);
  // A single disc has no gap to widen, so the setting must not produce a second mesh.
  EXPECT_EQ(mesh("RW01", "single", 0.48, 1), mesh("RW01", "single", 0.3, 1));
  EXPECT_EQ(mesh("RW04", "", 0.3, 1.3), mesh("RW04", "", 0.3, 1));
  EXPECT_EQ(twin->material(0), TrackWheelArt::paint());

  const MeshRef wide = mesh("RW10", "twin", 0.48, 0.65);
  EXPECT_EQ(mesh("RW10", "twin", 0.48, 0.65), wide);
  // A wider gap and thinner rubber change the inside of the wheel, not its outline.
  EXPECT_LT(distance(wide->bounds().size(), twin->bounds().size()), 1e-6);
  for (std::size_t i = 0; i < twin->surface(0).positions.size(); ++i) {
    const Vec3 &from = twin->surface(0).positions[i], &to = wide->surface(0).positions[i];
    // Half of the gap of 0.3 is 0.15, so these points belong to the discs outside it; they must
    // move beyond half of 0.48, which is 0.24.
    if (std::abs(from.x) > 0.151) {
      EXPECT_GT(std::abs(to.x), 0.24);
    }
    EXPECT_NEAR(length(wide->surface(0).normals[i]), 1, 1e-9);
  }
}

TEST(PowertrainArt, ShowsEveryCylinder) {
  const auto built = [](int cylinders) {
    Dict engine = Power::engine_config("v_diesel");
    engine.merge({{"type", "engine"}, {"cylinders", double(cylinders)}});
    Node3D root;
    const Vec3 size(1.2, 0.7, 1.1);
    const MeshNode& node = PowertrainArt::build(root, engine, size);
    const Box box = transformed(node.bounds(), node.pose());
    // The engine fills its size exactly around the origin: 1.2 wide means -0.6 to 0.6, whatever
    // the number of cylinders.
    EXPECT_LT(distance(box.low, size * -0.5), 1e-9);
    EXPECT_LT(distance(box.high, size * 0.5), 1e-9);
    return node.mesh;
  };
  const std::span<const int> choices = Power::cylinder_choices("v_diesel");
  ASSERT_GE(choices.size(), 3u);
  const auto count = [&](int i) { return triangles(*built(choices[i])); };
  // Triangles added per cylinder. If 6 and 8 cylinders had 1000 and 1100 triangles, this would be
  // 50, and a step to 12 would have to add 200.
  const int head = (count(1) - count(0)) / (choices[1] - choices[0]);
  EXPECT_GT(head, 20);
  EXPECT_EQ(count(2) - count(1), head * (choices[2] - choices[1]));
  // Equal settings share one mesh, even under different roots.
  EXPECT_EQ(built(choices[0]), built(choices[0]));
}

TEST(PowertrainArt, NarrowsWedgeTanks) {
  const auto widths = [](double taper) {  // of its foot and of its top
    Node3D root;
    const Mesh& tank =
        *PowertrainArt::build(root, {{"type", "fuel"}, {"tank_shape", 2.0}, {"tank_taper", taper}}, Vec3(1.0))
             .mesh;
    // Only the +x side is measured, so these are half widths; for a tank of size 1 the foot lies
    // near y = -0.5 and the top near 0.5.
    Vec2 widest(0.0);
    for (int i = 0; i < tank.size(); ++i) {
      for (const Vec3& point : tank.surface(i).positions) {
        if (point.y < -0.4) widest.x = std::max(widest.x, point.x);
        if (point.y > 0.35) widest.y = std::max(widest.y, point.x);
      }
    }
    return widest;
  };
  const Vec2 half = widths(0.5);
  EXPECT_GT(half.x, 0.45);
  // A taper of 0.5 leaves the top 0.52 to 0.64 times as wide as the foot.
  EXPECT_NEAR(half.y / half.x, 0.58, 0.06);
}

TEST(ExhaustArt, StretchesItsOutlets) {
  Node3D exhaust;
  const auto markers = ExhaustArt::build(exhaust, "exhaust_twin", {2, 1, 1});
  const auto plain = ExhaustArt::outlets("exhaust_twin"),
             wide = ExhaustArt::outlets("exhaust_twin", {2, 1, 1});
  ASSERT_EQ(plain.size(), 2u);
  ASSERT_EQ(markers.size(), 2u);
  for (int i = 0; i < 2; ++i) {
    // The stretch moves the outlets along with the mesh: twice the width puts each twice as far
    // from the middle.
    EXPECT_NEAR(wide[i].pose.origin.x, 2 * plain[i].pose.origin.x, 1e-9);
    EXPECT_EQ(markers[i]->pose(), wide[i].pose);
  }
  // One whose file is lost still lets the gas out.
  testing::internal::CaptureStderr();
  EXPECT_EQ(ExhaustArt::outlets("exhaust_lost").size(), 1u);
  EXPECT_EQ(ExhaustArt::build(exhaust, "exhaust_lost").size(), 1u);
  // Ends the capture, as GoogleTest allows only one at a time; the text itself is not checked
  // here.
  testing::internal::GetCapturedStderr();
}

}  // namespace
}  // namespace tess
