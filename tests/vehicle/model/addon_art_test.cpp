/*
 * Builds the meshes of external plates and of composite blocks and holds them against the layouts
 * they are drawn from: enclosed volume, place, paint and brackets. The external cases alter a
 * fresh plate dictionary, take its layout and hand both to ExternalArt::build under a throwaway
 * root node. The composite case attaches a block to a face of the sample hull before it asks for
 * the layout, then meshes the solids once for each view.
 */
#include <gtest/gtest.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/model/armor/composite_art.hpp"
#include "vehicle/model/armor/external_art.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

// Corners are looked up through the surface's index into a flat list, three in a row per triangle,
// the form that moments() takes here. Only surface 0 is measured.
double volume(const MeshNode& node) {
  std::vector<Vec3> corners;
  const MeshSurface& surface = node.mesh->surface(0);
  for (std::size_t i = 0; i < surface.corner_count(); ++i)
    corners.push_back(surface.positions[surface.corner(i)]);
  return -moments(corners).volume;  // meshes wind the other way
}

TEST(ExternalArt, ShowsEveryKindOnItsPivot) {
  const External::Brace brace{{0, 0.3, 0}, {0, 0.3, -0.2}};
  for (int kind = 0; kind < 15; ++kind) {
    Dict plate = External::fresh(kind);
    External::set_shape(plate, 3);  // not its own: drawn from its layout
    const auto layout = External::layout(plate);
    Node3D root;
    const auto [mesh, pivot] = ExternalArt::build(root, plate, *layout, {&brace, 1});
    EXPECT_NEAR(volume(mesh), layout->volume, 1e-9);
    EXPECT_EQ(mesh.relative_to(root).origin, Vec3(0.0));
    // The pivot is off the root's origin while the mesh is on it. With a height of 1 the pivot
    // sits at y = 0.38, so swinging turns the plate about a line above its middle.
    EXPECT_EQ(pivot.position().y, 0.38 * plate.real("height"));
    EXPECT_EQ(root.children().size(), 2u);  // and its brackets, which stay when it swings
    // Kinds 0 to 6 hang one node on the pivot, kinds 7 to 14 two.
    EXPECT_EQ(pivot.children().size(), kind < 7 ? 1u : 2u);

    Node3D other;
    // An equal plate gets the very same mesh object, not a copy. Without braces the root is left
    // with the pivot alone.
    EXPECT_EQ(ExternalArt::build(other, plate, *layout, {}).mesh.mesh, mesh.mesh);
    EXPECT_EQ(other.children().size(), 1u);
  }
}

TEST(ExternalArt, TakesItsCarriersPaint) {
  const auto paint = [](double cast, const MaterialRef& owner) {
    Dict plate = External::fresh(9);
    plate.set("material", cast);
    Node3D root;
    return ExternalArt::build(root, plate, *External::layout(plate), {}, owner).mesh.material;
  };
  const MaterialRef owner = Material::make({.albedo = hex_color("808080")});
  // A cast of 0 passes the owner's material through as the same object, while 1 makes one with a
  // darker albedo. Without an owner a fixed colour takes its place.
  EXPECT_EQ(paint(0, owner), owner);
  EXPECT_EQ(paint(1, owner)->albedo, owner->albedo.darkened(0.09));
  EXPECT_EQ(paint(1, nullptr)->albedo, hex_color("73796e"));
}

// A covered skirt's hangers sit where its side has them.
TEST(ExternalArt, FitsSkirtsToTheirSide) {
  std::array<Box, 2> hardware;
  for (const int right : {0, 1}) {
    Dict plate = External::fresh(10);
    plate.merge({{"width", 4.0}, {"skirt_cover", Long::cover_for(10)}});
    plate.dict("skirt_cover").set("front_run", 1.0);
    plate.dict("external").set("side", right ? 1.0 : -1.0);
    Node3D root;
    ExternalArt::build(root, plate, *External::layout(plate), {});
    hardware[right] = root.find<MeshNode>("Panel hinges and reinforcement")->mesh->bounds();
  }
  EXPECT_NEAR(hardware[0].low.x, -hardware[1].high.x, 1e-9);
  // The sum of both ends is twice the middle, so the hangers sit more than 0.15 off centre. Were
  // they centred, the mirror check above would hold even if the side were ignored.
  EXPECT_GT(std::abs(hardware[0].low.x + hardware[0].high.x), 0.3);
}

// What holds a covered skirt does not come through its cover.
TEST(ExternalArt, KeepsBracketsUnderTheCover) {
  for (const double width : {0.4, 4.0}) {
    Dict plate = External::fresh(9);
    plate.merge({{"width", width}, {"skirt_cover", Long::cover_for(9)}});
    std::vector<External::Brace> braces;
    // The braces start near both ends and in the middle: at x = -1.56, 0 and 1.56 for a width of
    // 4.
    for (const double place : {-0.39, 0.0, 0.39}) {
      const Vec3 start{place * width, 0.455 * plate.real("height"), 0};
      braces.push_back({start, start + FORWARD * 0.5});
    }
    const auto layout = External::layout(plate);
    const auto covered = [&](const Vec3& point) {
      for (std::size_t i = 0; i < layout->triangles.size(); i += 3) {
        const Vec3* corner = &layout->triangles[i];
        // A point is covered when a ray straight up from it meets a triangle of the layout.
        if (ray_triangle(point, UP, corner[0], corner[1], corner[2])) return true;
      }
      return false;
    };
    Node3D root;
    ExternalArt::build(root, plate, *layout, braces);
    const Mesh& channels = *root.find<MeshNode>("Mount channels and shoes")->mesh;
    // Points beyond half the width are let through, as they are past the plate's ends.
    for (const Vec3& point : channels.surface(0).positions)
      EXPECT_TRUE(covered(point) || std::abs(point.x) > width / 2) << point.x << " " << point.y;
  }
}

TEST(CompositeArt, CapsWhatItCuts) {
  const Dict design{{"hull", sample_hull()}};
  const auto frames = Plate::frames(design);
  // The hull has to have a frame for face 3, since the iterator is dereferenced as it comes.
  const MountFrame& side = *std::ranges::find(*frames, 3, &MountFrame::face);
  const Dict part = Composite::make(Materials::presets()[1], 4, false, false);
  Plate::attach(part, side, side.to_vehicle(side.rect.center()), true, 0);
  const auto layout = Composite::layout(design, part);
  using enum CompositeArt::View;
  // The casing and the layers each fill the whole volume, and either cut leaves half of it.
  for (const auto& [view, share] :
       {std::pair{CASING, 1.0}, {LAYERS, 1.0}, {CUT_ACROSS, 0.5}, {CUT_ALONG, 0.5}}) {
    const MeshNode shown(CompositeArt::mesh(layout->solids, view));
    EXPECT_NEAR(volume(shown), share * layout->volume, 1e-6);
    Vec3 gap{0.0};
    const auto& corners = shown.mesh->surface(0).positions;
    // The area vectors of a closed surface add up to zero. An open cut would leave its own area as
    // the remainder, which the volume alone need not reveal. Positions are read in threes here,
    // without the index.
    for (std::size_t i = 0; i < corners.size(); i += 3) gap += area_vector(std::span(corners).subspan(i, 3));
    EXPECT_LT(length(gap), 1e-6);
  }
  EXPECT_FALSE(CompositeArt::mesh({}));
}

}  // namespace
}  // namespace tess
