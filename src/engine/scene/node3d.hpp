#pragma once

// A node with a pose (its transform). It follows its parent when that is a Node3D too.

#include "engine/core/math.hpp"
#include "engine/scene/node.hpp"

namespace tess {

class Node3D : public Node {
 public:
  explicit Node3D(std::string_view name = {});
  explicit Node3D(const Transform& pose, std::string_view name = {});

  // ---- Own pose, in the parent's space. Setting an equal one costs nothing.

  const Transform& pose() const;
  void set_pose(const Transform& pose);

  const Vec3& position() const { return pose_.origin; }
  void set_position(const Vec3& position);

  // Ry(yaw) · Rx(tilt) · Rz(roll) · scale. Each part can be set without disturbing the others.
  const Angles& angles() const;  // degrees
  void set_angles(const Angles& degrees);
  void set_tilt(double degrees) { set_angles({degrees, angles().yaw, angles().roll}); }
  void set_yaw(double degrees) { set_angles({angles().tilt, degrees, angles().roll}); }
  void set_roll(double degrees) { set_angles({angles().tilt, angles().yaw, degrees}); }
  const Vec3& scale() const;
  void set_scale(const Vec3& factors);  // uneven and negative ones too
  void set_scale(double factor) { set_scale(Vec3(factor)); }

  // ---- Pose in the world: right at once after anything above has moved.

  const Transform& world() const;  // while detached: in the space of the topmost ancestor
  void set_world(const Transform& pose);
  Vec3 world_position() const { return world().origin; }
  Transform relative_to(const Node3D& ancestor) const;  // exact, also while detached
  bool move_to_in_place(Node& parent);                  // to another parent, standing still in the world

  // A node that does not follow keeps its world pose whatever the parent does; its own pose is
  // then the world's.
  void set_follows_parent(bool follows);
  bool follows_parent() const { return follows_; }

  // ---- What is drawn. Nodes that move in steps are drawn between their last two steps.

  void set_smoothed(bool smoothed);
  bool smoothed() const { return steps_ != nullptr; }
  void reset_smoothing();         // after a jump: draw it where it is, not on the way
  Transform drawn_world() const;  // code other than drawing and screen projection reads world()

 protected:
  // For the engine's own kinds: world() is out of date. Told once until it is read again.
  virtual void kind_moved() {}

  void kind_parent_changed() override;
  std::unique_ptr<Node> kind_copy() const override;

 private:
  friend class Node;
  friend class SceneTree;
  struct Steps {  // world poses after the last two steps
    Transform before, now;
    Transform shift;          // from where it is to where it is drawn
    std::uint64_t drawn = 0;  // when `shift` was worked out
  };

  void take_pose(const Node3D& other);
  void moved();
  void split() const;
  void remember_step();
  void find_glider();
  const Transform& drawn_shift() const;

  Node3D* space_ = nullptr;  // the parent, when it has a pose and this node follows it
  mutable Transform pose_, world_;
  mutable Angles angles_;
  mutable Vec3 scale_{1.0};
  mutable bool parts_known_ = true;  // angles_ and scale_ agree with pose_
  mutable bool basis_known_ = true;  // pose_.basis agrees with angles_ and scale_
  mutable bool world_known_ = true;
  bool follows_ = true;
  std::unique_ptr<Steps> steps_;  // when smoothed
  Node3D* glider_ = nullptr;      // the nearest smoothed node from here upwards
};

}  // namespace tess
