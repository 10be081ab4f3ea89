/*
 * Checks the proving ground as a height function, as a built map and through its plants.
 * ProvingField::height_at is the measure for the rest: rays cast on the map, the rim of the
 * horizon and the roots of plants must agree with it. Tests that need a map choose a graphics tier
 * and then add a Field, which builds its parts as it enters the tree. Those that try several tiers
 * free one map before they build the next.
 */
#include <gtest/gtest.h>

#include "engine/physics/world.hpp"
#include "engine/render/camera.hpp"
#include "engine/scene/tree.hpp"
#include "engine/ui/stage.hpp"
#include "ground/ground.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "world/field_landscape.hpp"
#include "world/horizon.hpp"
#include "world/proving_field.hpp"

namespace tess {
namespace {

// Builds ground and surroundings without painting the world or lighting it. The two names are made
// public so that a test can lay a batch of grass of its own.
class Field : public Landscape {
 public:
  using Landscape::add_batch;
  using Landscape::meadow_material;

 private:
  void entered() override {
    make_field();
    build_range_surroundings();
  }
};

// The tier is global and outlives a test, so the destructor sets it back to MEDIUM, even after an
// ASSERT has left the test early.
class Landscapes : public testing::Test {
 protected:
  ~Landscapes() override { Graphics::tier = Graphics::MEDIUM; }

  // The tier has to be set first, since the map is built while it is being added.
  Field& build(Graphics::Tier tier) {
    Graphics::tier = tier;
    return tree.top().add<Field>("Map");
  }
  SceneTree tree;
};

TEST(ProvingField, IsFlatInTheMiddleAndRisesToItsEdge) {
  const struct {
    Vec2 at;
    double height;
  } places[] = {{{0, 0}, 0},      {{0, -20}, 0},      {{0, -140}, 1.42},
                {{0, 100}, 1.42}, {{100, 0}, 0.1852}, {{130, -20}, 3.0527}};
  // The edges at z = -140 and z = 100 both lie 120 from the middle at z = -20, and both rise to
  // 1.42.
  for (auto& place : places) EXPECT_NEAR(ProvingField::height_at(place.at), place.height, 1e-4);
}

TEST(Plants, HaveModelsAndPictures) {
  for (auto& paths : {std::vector<std::string>(Plants::TREES.begin(), Plants::TREES.end()),
                      std::vector<std::string>(Plants::DISTANT_TREES.begin(), Plants::DISTANT_TREES.end()),
                      std::vector<std::string>(Plants::UNDERGROWTH.begin(), Plants::UNDERGROWTH.end())}) {
    for (auto& path : paths) {
      auto mesh = Plants::mesh(path);
      ASSERT_TRUE(mesh) << path;
      for (int i = 0; i < mesh->size(); ++i) {
        auto& material = *mesh->material(i);
        const bool leaves = material.name.ends_with("_leaves"), bark = material.name.ends_with("bark");
        // Leaves and bark have an effect and nothing else has, so below this a material that is
        // not leaves must be bark.
        ASSERT_EQ(material.effect != nullptr, leaves || bark) << path;
        if (material.effect) {
          EXPECT_TRUE(std::get<TextureRef>(material.get(leaves ? "canopy" : "bark"))) << path;
        }
      }
    }
  }
}

// The mean light of what differs between two pictures, in their left and in their right half.
std::array<double, 2> light_of_change(const Image& before, const Image& after) {
  std::array<double, 2> all{}, count{};
  for (int y = 0; y < before.height(); ++y) {
    for (int x = 0; x < before.width(); ++x) {
      // Pixels that stayed the same count as sky, so the result tells how bright the tree is and
      // not how much of the picture it fills. A half without any change gives 0 / 0, which is not
      // a number and fails the comparison later.
      if (before.pixel(x, y) == after.pixel(x, y)) continue;
      const std::size_t half = 2 * x < before.width() ? 0 : 1;
      all[half] += linear_light(after.pixel(x, y)).g;
      ++count[half];
    }
  }
  return {all[0] / count[0], all[1] / count[1]};
}

// Both forms in turn, where they are exchanged, with the sun on each side. Whoever drives past would
// see them jump.
TEST(Plants, LookTheSameFromNearAndFar) {
  constexpr double AWAY = 60;  // m
  Stage stage(150, 200);
  Graphics::apply(SceneView::main());
  auto& root = stage.add<Node3D>("Sky");
  Geometry::paint_world(root, false);
  light_field(root);
  Camera& camera = root.add<Camera>("Camera");
  camera.lens.fov = 12;
  for (std::size_t i = 0; i < Plants::TREES.size(); ++i) {
    for (const double turn : {0, 90, 180, 270}) {
      // The camera goes round the tree and looks back at it while the light stays where it is.
      const Vec3 back = rotation(UP, radians(turn)) * BACK;
      camera.set_pose({facing(-back), back * AWAY + UP * 6.0});
      stage.frames(2);
      // Taken anew for each direction, as what lies behind the tree changes with it.
      const Image sky = stage.picture();
      std::array<double, 2> light[2];
      for (const bool is_far : {false, true}) {
        MeshNode& tree =
            root.add<MeshNode>("Tree", Plants::mesh(is_far ? Plants::DISTANT_TREES[i] : Plants::TREES[i]));
        stage.frames(2);
        // The bool serves as index: 0 holds the near form, 1 the far one. The two lists of trees
        // must therefore run in the same order.
        light[is_far] = light_of_change(sky, stage.picture());
        tree.free();
      }
      for (const int half : {0, 1})
        EXPECT_NEAR(light[1][half] / light[0][half], 1, 0.15) << Plants::TREES[i] << " from " << turn << "°";
    }
  }
}

TEST_F(Landscapes, OneDrivesOnWhatTheMapSays) {
  build(Graphics::ULTRA_LOW);
  Random random(5);
  RayHit hit;
  for (int i = 0; i < 1000; ++i) {
    const Vec2 point(random.real(-130, 130), random.real(-140, 100));
    // The points span the field, and the y of a Vec2 is the z of the world. After a miss, hit
    // could not be relied on, hence ASSERT.
    ASSERT_TRUE(World::current().cast(
        {.from = {point.x, 50, point.y}, .to = {point.x, -50, point.y}, .mask = Layers::SHOT}, hit));
    EXPECT_NEAR(hit.point.y, ProvingField::height_at(point), 1e-5) << point.x << ", " << point.y;
  }
  const struct {
    Vec2 at;
    SurfaceKind surface;
    TravelGround ground;
  } places[] = {{{0, -90}, SurfaceKind::SAND, TravelGround::SAND},
                {{12, -77}, SurfaceKind::SOIL, TravelGround::SOIL},  // a backstop
                {{40, 18}, SurfaceKind::SOIL, TravelGround::SOIL},
                {{-32, 0}, SurfaceKind::SOIL, TravelGround::SOIL},
                {{-80, 0}, SurfaceKind::GRASS, TravelGround::GRASS}};
  for (auto& place : places) {
    World::current().cast({.from = {place.at.x, 9, place.at.y}, .to = {place.at.x, -9, place.at.y}}, hit);
    EXPECT_EQ(Surfaces::at(*hit.body, hit.point, hit.normal), place.surface);
    EXPECT_EQ(Ground::classify(*hit.body, hit.point, hit.normal), place.ground);
  }
}

TEST_F(Landscapes, TheHorizonBeginsWhereTheFieldEnds) {
  for (bool soft : {false, true}) {
    Horizon horizon({.terrain_edge = ProvingField::height_at, .soft_ridges = soft});
    for (int i = 0; i < 400; ++i) {
      const double angle = TAU * i / 400;
      const Vec2 way(std::cos(angle), std::sin(angle));
      // Stretches the direction to the nearer side of the rectangle around (0, -20). For i = 0 the
      // way is (1, 0): 130 / 1 is less than 120 / 0, which is infinite, so the seam is (130, -20).
      const Vec2 seam = Vec2(0, -20) + way * std::min(130 / std::abs(way.x), 120 / std::abs(way.y));
      EXPECT_NEAR(horizon.height_at(seam), ProvingField::height_at(seam), 0.01) << angle;
      EXPECT_NEAR(horizon.height_at(seam + way), ProvingField::height_at(seam), 0.5) << angle;
    }
  }
}

TEST_F(Landscapes, PlantsKeepOffTheLanesAtEveryLevel) {
  for (auto tier : {Graphics::ULTRA_LOW, Graphics::MEDIUM, Graphics::ULTRA_HIGH}) {
    auto& map = build(tier);
    int plants = 0;
    for (auto* node : map.children()) {
      auto* batch = dynamic_cast<BatchNode*>(node);
      if (!batch) continue;
      for (int i = 0; i < batch->instances->size(); ++i, ++plants) {
        // Poses are relative to their batch, so its position is added.
        const Vec3 root = batch->position() + batch->instances->pose(i).origin;
        ASSERT_TRUE(ProvingField::may_grow({root.x, root.z}, 0.27)) << batch->name();
        ASSERT_NEAR(root.y, ProvingField::height_at({root.x, root.z}), 0.02);
      }
    }
    // Without this the checks above would also pass on a map that has no plants.
    EXPECT_GT(plants, 500);
    EXPECT_EQ(map.child("Afternoon cloud layers") != nullptr, tier != Graphics::ULTRA_LOW);
    map.free();
  }
}

TEST_F(Landscapes, TracksPressGrassDownOnce) {
  for (auto tier : {Graphics::LOW, Graphics::MEDIUM}) {
    auto& map = build(tier);
    // Two tufts far out, where nothing else grows: one under the track, one beside it.
    const Plants::Placements tufts{at({500, 0, 500}), at({500.9, 0, 500})};
    auto& batch = map.add_batch("Tufts", Mesh::make(), tufts, Field::meadow_material(50, 0), {});
    // More than 0.99 means leaning less than about 8°. The length is taken out first, so that a
    // scaled pose does not count as leaning.
    auto upright = [&](int i) { return normalized(batch.instances->pose(i).direction(UP)).y > 0.99; };
    map.flatten_grass({500, 0, 500}, FORWARD, 0.5, 0.4);
    EXPECT_EQ(upright(0), tier == Graphics::LOW);
    EXPECT_TRUE(upright(1));
    if (tier == Graphics::MEDIUM) {
      EXPECT_GT(batch.instances->pose(0).direction(UP).z, 0.1) << "it lies against the way of the track";
    }
    // A second pass must leave the pose exactly as it is, or grass would change each time a track
    // goes over it.
    const Transform pressed = batch.instances->pose(0);
    map.flatten_grass({500, 0, 500}, FORWARD, 0.5, 0.4);
    EXPECT_EQ(batch.instances->pose(0), pressed);
    map.free();
  }
}

}  // namespace
}  // namespace tess
