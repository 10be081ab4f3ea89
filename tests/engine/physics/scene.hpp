/*
 * Gives the physics tests a scene tree, short ways to put bodies into it and a ray query that
 * returns its result by value. Bodies made here belong to the tree, and the references returned
 * are valid only while it keeps them.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/physics/rigid_body.hpp"
#include "engine/physics/trigger.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"

namespace tess {

// A tree with nothing but bodies in it.
class Bodies : public testing::Test {
 protected:
  SceneTree tree;
  World& world() { return World::current(); }

  void run(int steps) {
    for (int i = 0; i < steps; ++i) tree.frame(SceneTree::STEP);
  }

  StaticBody& slab(const Vec3& size = {40, 1, 40}, const Vec3& center = {0, -0.5, 0}) {
    auto& body = tree.add<StaticBody>("Slab");
    body.add_shape(Shape::box(size));
    body.set_position(center);
    return body;
  }

  RigidBody& crate(const Vec3& size, const Vec3& center, double mass = 100) {
    // The body is complete with shape, place and mass before the tree takes it over.
    auto body = std::make_unique<RigidBody>("Crate");
    body->add_shape(Shape::box(size));
    body->set_position(center);
    body->set_mass(mass);
    return tree.top().add(std::move(body));
  }

  RayHit hit(const Vec3& from, const Vec3& to, std::uint32_t mask = 1) {
    Ray ray{from, to, mask};
    RayHit result;
    world().cast(ray, result);
    return result;
  }
};

// Rolling ground between 3 m and 9 m.
inline HeightGrid hills(int samples = 129, double spacing = 1.5) {
  // The origin is −129 · 1.5 / 2 = −96.75, but the last sample lies at 95.25, so the grid is not
  // quite centred. Heights follow row by row, with x running fastest.
  HeightGrid grid{Vec2{-samples * spacing / 2}, Vec2{spacing}, samples, samples, {}};
  for (int z = 0; z < samples; ++z)
    for (int x = 0; x < samples; ++x)
      grid.heights.push_back(float(6 + 1.8 * std::sin(x * 0.31) + 1.2 * std::cos(z * 0.47 + x * 0.11)));
  return grid;
}

}  // namespace tess
