/*
 * Loads a stored sample, compiles it and puts a range with it into a tree of its own, then lets a
 * test press keys and move time. Keys are only delivered; frames pass in run() alone.
 */
#pragma once

// A sample vehicle on the test range, without a window.

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "range/test_range.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

class Visit {
 public:
  // The stem must be one of SAMPLES, for the result of the search is used unchecked.
  explicit Visit(std::string_view stem = "offensive_tank") {
    const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
    source = *Samples::read(sample->id);
    auto made = std::make_unique<TestRange>();
    made->blueprint = std::make_shared<Blueprint>(Compiler::compile(source.design));
    range = &tree.top().add(std::move(made));
    range->told.connect([this](const std::string& line) { last_line = line; });
  }
  void run(double seconds) {
    // Rounds up to whole steps: half a step still runs one frame, and zero runs none.
    for (double t = 0; t < seconds; t += SceneTree::STEP) tree.frame(SceneTree::STEP);
  }
  void press(KeyCode key, bool pressed) { tree.deliver(key_event(key, pressed)); }
  void strike(KeyCode key) {
    press(key, true);
    press(key, false);
  }

  SceneTree tree;
  StoredVehicle source;
  TestRange* range = nullptr;
  std::string last_line;
};

}  // namespace tess
