/*
 * Builds a window, starts the GPU and makes a scene tree afresh for each test, then fills the tree
 * through small helpers. The draw stage that open() installs renders the main view into the
 * window, so a test adds a camera and meshes, and shoot() runs one frame and reads the pixels
 * back. Calling open() again drops the tree with its nodes.
 */
#pragma once

// What the renderer's tests share: an off-screen window and a scene in it.

#include <gtest/gtest.h>

#include "engine/render/camera.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"

namespace tess {

class SceneTest : public testing::Test {
 protected:
  SceneTest() { open(320, 200); }
  ~SceneTest() override {
    tree_.reset();
    // The main view outlives the fixture, so its settings go back to their defaults before the
    // next test.
    SceneView::main().settings = {};
    Gpu::stop();
  }

  void open(int width, int height, bool reversed_depth = true) {
    // The tree goes before the GPU stops, so that its nodes are destroyed while the GPU still
    // runs.
    tree_.reset();
    Gpu::stop();
    EXPECT_EQ(window_.open({.width = width, .height = height, .kind = Window::Kind::OFFSCREEN}), "");
    Gpu::start(reversed_depth);
    tree_ = std::make_unique<SceneTree>();
    tree_->stages.draw = [this] {
      auto size = window_.size();
      Gpu::draw_to_window(int(size.x), int(size.y));
      SceneView::main().size = size;
      SceneView::main().draw(size);
    };
  }

  // A camera that looks from one point to another.
  Camera& look(const Vec3& from, const Vec3& to) {
    auto& camera = tree_->add<Camera>("Camera");
    camera.set_pose({facing(to - from), from});
    return camera;
  }
  MeshNode& show(MeshSurface surface, const MaterialRef& material, const Transform& pose = {}) {
    auto& node = tree_->add<MeshNode>("Mesh", Mesh::make(std::move(surface), material));
    node.set_pose(pose);
    return node;
  }
  static MaterialRef flat(std::string_view color) {
    return Material::make(Material{.albedo = hex_color(color), .unshaded = true});
  }

  Image shoot() {
    tree_->frame(SceneTree::STEP);
    auto size = window_.size();
    return read_window(int(size.x), int(size.y));
  }

  Window window_;
  std::unique_ptr<SceneTree> tree_;
};

}  // namespace tess
