/*
 * Checks reactive armour tiles in two ways. The triangles that rounds are traced against must be
 * closed, with outward normals and bounds close to the model's box, and the drawn tiles must
 * change with their options, finish and batch cell.
 */
#include "vehicle/model/armor/reactive_art.hpp"
#include "engine/render/instance_set.hpp"

#include <gtest/gtest.h>

#include "vehicle/outside/era.hpp"

namespace tess {
namespace {

// Rounds meet closed bodies that fill their boxes, whatever the cover.
TEST(ReactiveArt, GivesRoundsSomethingToMeet) {
  for (int model = 0; model < int(ERA::MODELS.size()); ++model) {
    const bool own = !ERA::MODELS[model].model.empty();
    for (const int skin : {0, 2, 3, 4}) {
      // Models with a mesh of their own are tried in skin 0 only, and skin 4 is left out for model
      // 0.
      if (skin > 0 && (own || (skin == 4 && model == 0))) continue;
      const ReactiveArt::TraceGeometry& tile = ReactiveArt::trace_geometry(model, skin);
      // The same address twice means that the geometry is kept between calls, not built anew.
      EXPECT_EQ(&tile, &ReactiveArt::trace_geometry(model, skin));
      ASSERT_EQ(tile.points.size(), tile.normals.size());
      ASSERT_EQ(tile.points.size() % 3, 0u);
      Vec3 gap{0.0};
      for (std::size_t i = 0; i < tile.points.size(); i += 3) {
        const Vec3 area = area_vector(std::span(tile.points).subspan(i, 3));
        gap += area;
        // The direction of a sliver is mostly rounding error, so it isn't compared with the
        // normal.
        if (length(area) > 1e-8) {  // drawn clockwise
          EXPECT_LT(dot(area, tile.normals[i]), 0) << model << " " << skin;
        }
      }
      EXPECT_LT(length(gap), 1e-6) << model << " " << skin;
      const Vec3 size = ERA::MODELS[model].size;
      EXPECT_NEAR(tile.bounds.size().x, size.x, 0.05 * size.x) << model << " " << skin;
      EXPECT_NEAR(tile.bounds.low.z, -size.z / 2, 0.002) << model << " " << skin;
    }
  }
}

TEST(ReactiveArt, ChangesItsLook) {
  using ReactiveArt::mesh;
  EXPECT_EQ(mesh({.model = 1}), mesh({.model = 1}));
  EXPECT_NE(mesh({.model = 1}), mesh({.model = 1, .plain = true}));
  EXPECT_NE(mesh({.model = 3}), mesh({.model = 3, .spent = true}));
  const MaterialRef effect = Material::make(Effect::named("vehicle/model/running/track_wheel"));
  // A material that has an effect gets the same finish as no material at all.
  EXPECT_EQ(ReactiveArt::finish(effect), ReactiveArt::finish());
  EXPECT_NE(ReactiveArt::finish({}, 3), ReactiveArt::finish());

  Node3D root;
  const std::vector<Transform> poses{at({1, 0, 0}), at({2, 0, 0})};
  InstanceSet& tiles = *ReactiveArt::batch(root, {.model = 2}, poses).instances;
  EXPECT_EQ(tiles.custom(1), Vec4(1, 0, 0, 0));
  ReactiveArt::set_batch_cell(tiles, 0, poses[1], 300);
  // The cell is split at 256: 300 = 1 * 256 + 44 gives 44 and 1.
  EXPECT_EQ(tiles.custom(0), Vec4(44, 1, 0, 0));
  EXPECT_EQ(tiles.pose(0).origin, poses[1].origin);
}

}  // namespace
}  // namespace tess
