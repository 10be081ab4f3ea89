#pragma once

// Nodes that belong to a scene as a whole: its lights and surroundings, and what
// hides parts of it. All they hold is read when a picture is drawn.

#include "engine/render/environment.hpp"
#include "engine/render/lights.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

// A node with a pose that stands in one of its view's lists while it is shown.
template <class Self, std::vector<Self*> SceneView::*LIST>
class SceneryNode : public Node3D {
 public:
  using Node3D::Node3D;

 protected:
  void kind_shown() override { joined_.update(static_cast<Self&>(*this), LIST); }
  void kind_leaving() override {
    joined_.leave();
    Node3D::kind_leaving();
  }

 private:
  friend class Joined<Self>;
  Joined<Self> joined_;
};

// Light from infinitely far, along the node's −z axis. Several may shine; the first
// that asks for shadows throws them.
class SunNode : public SceneryNode<SunNode, &SceneView::suns> {
 public:
  using SceneryNode::SceneryNode;

  Color color{1, 1, 1};
  double energy = 1;
  bool shadows = false;
  ShadowOptions shadow;

  Sun light() const { return {drawn_world().direction(FORWARD), color, energy, shadows, shadow}; }
};

// A lamp; a cone opens along the node's −z axis.
class LampNode : public SceneryNode<LampNode, &SceneView::lamps>, public LampLight {
 public:
  using SceneryNode::SceneryNode;

  Lamp light() const {
    auto pose = drawn_world();
    return {*this, pose.origin, pose.direction(FORWARD)};
  }
};

// A solid box that hides what stands wholly behind it, for views whose settings ask
// for that. It is not seen itself.
class OccluderNode : public SceneryNode<OccluderNode, &SceneView::occluders> {
 public:
  OccluderNode() = default;
  explicit OccluderNode(const Vec3& box) : size(box) {}

  Vec3 size{1.0};  // m
};

// The surroundings of its view; the first one counts.
class EnvironmentNode : public SceneryNode<EnvironmentNode, &SceneView::environments> {
 public:
  EnvironmentNode() : environment(Environment::make()) {}
  explicit EnvironmentNode(EnvironmentRef shown) : environment(std::move(shown)) {}

  EnvironmentRef environment;
};

}  // namespace tess
