/*
 * Gives simulation tests a small scene of their own: sample() reads a design by its stem,
 * Field::place() compiles it and puts the vehicle into the tree, and run() steps that tree frame
 * by frame.
 */
#pragma once

// A flat floor with vehicles on it, and nothing to be seen.

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

struct Field {
  SceneTree tree;

  // The box is 2 m high and its centre lies at -1, so the floor's top is y = 0.
  Field() { tree.add<StaticBody>("Floor").add_shape(Shape::box({4000, 2, 4000}), at({0, -1, 0})); }

  Vehicle& place(const Dict& design, const Vec3& at = Vec3(0.0)) {
    const Blueprint blueprint = Compiler::compile(design);
    EXPECT_TRUE(blueprint.ready()) << (blueprint.errors.empty() ? "" : blueprint.errors[0]);
    return tree.top().add(Vehicle::prepare(blueprint, at));
  }
  void run(double seconds) {
    // A part of a step counts as a whole one.
    for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i) tree.frame(SceneTree::STEP);
  }
};

inline Dict sample(std::string_view stem) {
  const auto found = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
  return Samples::read(found->id)->design;
}

}  // namespace tess
