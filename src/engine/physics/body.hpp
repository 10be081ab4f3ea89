#pragma once

// Bodies: nodes that are solid in the world while they are in the tree.
//
//   auto& wall = map.add<StaticBody>("Wall");
//   wall.add_shape(Shape::box({4, 2, 0.3}), at({0, 1, 0}));
//
// Two bodies meet when either one's mask holds a layer that the other is on.

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/physics/shape.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

class Body;

namespace bullet {
class Presence;
}

// One shape on a body. It goes with the body, or earlier by free().
class Collider : public Object {
 public:
  const Shape& shape() const { return shape_; }

  const Transform& pose() const { return pose_; }  // on the body
  void set_pose(const Transform& pose);            // changes neither mass nor inertia

  void move_to(Body& other);  // stays where it is in the world
  void free() { delete this; }

 private:
  friend class Body;
  friend class bullet::Presence;
  Collider(Body& body, const Shape& shape, const Transform& pose)
      : body_(&body), shape_(shape), pose_(pose) {}
  void ending() override;

  Body* body_;
  Shape shape_;
  Transform pose_;

  // In the world: the shape at the scale of the body's parents, where it stands on
  // the unscaled body, and its number among the body's solids (−1 while it is none).
  Shape fitted_;
  Transform place_;
  int slot_ = -1;
};

class Body : public Node3D, private detail::Follower {
 public:
  ~Body() override;

  Collider& add_shape(const Shape& shape, const Transform& pose = {});
  const std::vector<Collider*>& colliders() const { return colliders_; }
  const Solid& solid() const;  // all its shapes together, as they stood when the last one came or went

  std::uint32_t layer() const { return layer_; }
  std::uint32_t mask() const { return mask_; }
  void set_layer(std::uint32_t bits);
  void set_mask(std::uint32_t bits);
  // Layers whose bodies it passes through all the same; rays and others still meet them.
  void set_passes(std::uint32_t bits);
  bool meets(const Body& other) const;  // by all of these and exceptions

  void ignore(Body& other, bool on = true);  // the two pass through each other, whatever their layers
  bool ignores(const Body& other) const;

 protected:
  explicit Body(std::string_view name);

  void kind_entered() override;
  void kind_leaving() override;
  void kind_moved() override;
  virtual void solid_changed() {}

  std::unique_ptr<bullet::Presence> presence_;  // in the world, while in the tree

 private:
  friend class Collider;
  friend class World;
  friend class bullet::Presence;
  void owner_gone() override;  // its shapes end when it ends, not when its memory goes
  void take_in(Collider& collider);
  void let_go(Collider& collider);
  void rules_changed();

  std::vector<Collider*> colliders_;
  mutable Solid solid_;
  mutable bool solid_known_ = true;
  std::uint32_t layer_ = 1, mask_ = 1, passes_ = 0;
  std::vector<Handle<Body>> ignored_;
};

// Never moves by itself. Moving it by hand is allowed; nothing is pushed by that.
class StaticBody : public Body {
 public:
  explicit StaticBody(std::string_view name = {}) : Body(name) {}
};

}  // namespace tess
