#pragma once

// Bullet's world with our rules in it, for this room only.

#include <BulletCollision/BroadphaseCollision/btDbvtBroadphase.h>
#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>
#include <BulletCollision/CollisionDispatch/btDefaultCollisionConfiguration.h>
#include <BulletCollision/CollisionShapes/btCompoundShape.h>
#include <BulletDynamics/ConstraintSolver/btSequentialImpulseConstraintSolver.h>
#include <BulletDynamics/Dynamics/btDiscreteDynamicsWorld.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include "engine/physics/body.hpp"
#include "engine/physics/form.hpp"

namespace tess {
class RigidBody;
}

namespace tess::bullet {

class Space;

// All solids of a body as one shape, in the body's frame shifted to its centre of mass.
//
// Bullet finds them by a tree of boxes. It would take out and put in again each one that
// moves, however many do, and its tree becomes a list when many solids are at one place.
class Solids : public btCompoundShape {
 public:
  void add(const btTransform& pose, btCollisionShape& shape);
  void remove(int number);  // the last one takes its number
  void place(int number, const btTransform& pose);
  void shift(const btVector3& by);
  void settle();  // once after all that: brings tree and bounds up to date
  btVector3 size() const { return m_localAabbMax - m_localAabbMin; }

  int sorted = 0;  // how often the tree was built anew

 private:
  bool sorted_ = true, moved_ = false;
  btScalar loose_ = 0;  // how large the tree's boxes may grow together before it is built anew
};

// What stands in Bullet's world: all solids of a body, or one of its surfaces.
struct Thing : btRigidBody {
  Presence& presence;
  Collider* surface;  // null for the solids
  Thing(Presence& of, Collider* collider, btCollisionShape& shape, bool fixed);
};

// A body's part in the world. Changes are gathered and reach Bullet once, before the
// next question or step.
class Presence {
 public:
  Presence(Space& space, Body& body, RigidBody* rigid);
  ~Presence();

  Body& body;
  RigidBody* const rigid;  // null for a body that never moves by itself
  int steps_untouched = 1000;
  double pressure = 0;      // N·s of its hardest contact in the last step
  int at_walls = 0;         // contacts, in this step
  Vec3 center_before{0.0};  // of mass, in the world, before the last step moved it

  void add(Collider& collider);
  void remove(Collider& collider);
  void pose_changed(Collider& collider);
  void body_moved();
  void rules_changed();
  void refresh();
  void wake();
  void wake_neighbours();

  Thing* solids() { return solids_.get(); }
  const std::vector<Collider*>& slots() const { return slots_; }  // by number in the compound
  const btDbvtNode* tree() const { return compound_.getDynamicAabbTree()->m_root; }
  const Transform& frame() const { return frame_; }  // of the unscaled body in the world
  const Vec3& center() const { return center_; }     // where the compound's origin lies on it
  Vec3 world_center() const { return frame_ * center_; }
  double least_size() const {
    return std::min({compound_.size().x(), compound_.size().y(), compound_.size().z()});
  }

  // A collider's shape and place as fitted onto the unscaled body.
  static const Form& form(const Collider& collider) { return collider.fitted_.form(); }
  static const Transform& place(const Collider& collider) { return collider.place_; }

  // Around a solver run.
  void before_step(double seconds);
  void after_step();

 private:
  friend class Space;
  void fit(Collider& collider) const;
  void take_pose();
  static void put(Thing& thing, const Transform& pose);
  void make_solids();
  void make_surface(Collider& collider);

  Space& space_;
  Solids compound_;
  std::unique_ptr<Thing> solids_;
  std::vector<std::unique_ptr<Thing>> surfaces_;
  std::vector<Collider*> slots_;
  Transform frame_;
  Basis stretch_{1.0};  // scale of the body and its parents
  Vec3 center_{0.0};
  bool changed_ = false, movable_ = true, writing_ = false;
};

class Dispatcher : public btCollisionDispatcher {
 public:
  using btCollisionDispatcher::btCollisionDispatcher;
  bool needsCollision(const btCollisionObject* a, const btCollisionObject* b) override;
  void dispatchAllCollisionPairs(btOverlappingPairCache* pairs, const btDispatcherInfo& info,
                                 btDispatcher* dispatcher) override;

 private:
  void soften_walls(double seconds);
};

class Space {
 public:
  Space();

  void insert(Thing& thing);
  void changed(Presence& presence) { changed_.push_back(&presence); }
  void forget(Presence& presence);
  void refresh();

  // Calls visit(thing) for everything whose bounds a ray or a box meets. `share` may
  // shrink meanwhile. The visitor of a box answers true to end the search.
  template <class F>
  void along(const Vec3& from, const Vec3& way, const double& share, F&& visit);
  template <class F>
  bool within(const Box& box, F&& visit);

  btDefaultCollisionConfiguration configuration;
  Dispatcher dispatcher{&configuration};
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
  std::vector<Presence*> rigid;  // those that may move

 private:
  std::vector<Presence*> changed_;
};

// ---- Searching trees of boxes

struct Slope {  // a ray made ready for many boxes
  Vec3 from, inverse;
  Slope(const Vec3& start, const Vec3& way) : from(start) {
    for (int i = 0; i < 3; ++i) inverse[i] = 1 / (std::abs(way[i]) < 1e-30 ? 1e-30 : way[i]);
  }
  bool meets(const btDbvtVolume& box, double share) const {
    double entry = 0, exit = share;
    for (int i = 0; i < 3; ++i) {
      const double a = (box.Mins()[i] - from[i]) * inverse[i], b = (box.Maxs()[i] - from[i]) * inverse[i];
      entry = std::max(entry, std::min(a, b));
      exit = std::min(exit, std::max(a, b));
    }
    return entry <= exit;
  }
};

template <class F>
void visit_along(const btDbvtNode* node, const Slope& slope, const double& share, F& visit) {
  if (!node || !slope.meets(node->volume, share)) return;
  if (node->isleaf()) return visit(node);
  visit_along(node->childs[0], slope, share, visit);
  visit_along(node->childs[1], slope, share, visit);
}

template <class F>
bool visit_within(const btDbvtNode* node, const btDbvtVolume& box, F& visit) {
  if (!node || !Intersect(node->volume, box)) return false;
  if (node->isleaf()) return visit(node);
  return visit_within(node->childs[0], box, visit) || visit_within(node->childs[1], box, visit);
}

inline Thing& thing_of(const btDbvtNode* leaf) {
  return *static_cast<Thing*>(
      static_cast<btCollisionObject*>(static_cast<btDbvtProxy*>(leaf->data)->m_clientObject));
}

template <class F>
void Space::along(const Vec3& from, const Vec3& way, const double& share, F&& visit) {
  const Slope slope(from, way);
  auto visit_leaf = [&](const btDbvtNode* leaf) { visit(thing_of(leaf)); };
  for (const btDbvt& set : broadphase.m_sets) visit_along(set.m_root, slope, share, visit_leaf);
}

template <class F>
bool Space::within(const Box& box, F&& visit) {
  const auto volume = btDbvtVolume::FromMM(to_bullet(box.low), to_bullet(box.high));
  auto visit_leaf = [&](const btDbvtNode* leaf) { return visit(thing_of(leaf)); };
  for (const btDbvt& set : broadphase.m_sets)
    if (visit_within(set.m_root, volume, visit_leaf)) return true;
  return false;
}

}  // namespace tess::bullet
