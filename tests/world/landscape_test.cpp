#include <gtest/gtest.h>

#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "ground/ground.hpp"
#include "world/field_landscape.hpp"
#include "world/proving_field.hpp"

namespace tess {
namespace {

TEST(ProvingField, Heights) {
  const struct {
    Vec2 at;
    double height;
  } places[] = {{{0, 0}, 0},      {{0, -20}, 0},      {{0, -140}, 1.42},
                {{0, 100}, 1.42}, {{100, 0}, 0.1852}, {{130, -20}, 3.0527}};
  for (auto& place : places) EXPECT_NEAR(ProvingField::height_at(place.at), place.height, 1e-4);
}

}  // namespace
}  // namespace tess
