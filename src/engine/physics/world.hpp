#pragma once

// Where all bodies of the tree meet: questions about it (ray casts, overlaps, sweeps), and its step.
//
//   ray_.from = muzzle, ray_.to = muzzle + direction * 500;   // both kept by the asker
//   if (World::current().cast(ray_, hit_)) mark(hit_.point, hit_.normal);
//
// Questions are allowed at any time and see every body as it is now, also one that
// was added, moved or frozen a moment ago.

#include <span>

#include "engine/physics/body.hpp"

namespace tess {

namespace bullet {
class Space;
}

class SceneTree;
class Trigger;

struct Ray {
  Vec3 from{0.0}, to{0.0};
  std::uint32_t mask = 1;            // layers it can hit …
  std::uint32_t passes = 0;          // … unless the body is on one of these, too
  std::vector<Handle<Body>> except;  // it passes through these
  bool back_faces = true;            // meshes and grounds stop it from behind too
  bool from_inside = false;          // a solid around its start stops it, there
};

struct RayHit {
  Handle<Body> body;  // null: nothing was hit
  Vec3 point{0.0};
  Vec3 normal{0.0};  // unit length, against the ray
  double share = 1;  // of the way
  explicit operator bool() const { return bool(body); }
};

class World {
 public:
  static constexpr Vec3 GRAVITY{0, -9.81, 0};  // m/s²

  static World& current();  // of the current tree; made when first asked for
  ~World();

  bool cast(const Ray& ray, RayHit& hit) const;  // the nearest

  // The first body found that shares some space with the box; null when it is free.
  Body* in_box(const Vec3& size, const Transform& pose, std::uint32_t mask,
               std::span<const Handle<Body>> except = {}) const;
  // How much of the way a ball can go before it touches something: 0 … 1.
  double free_way(double radius, const Vec3& from, const Vec3& to, std::uint32_t mask,
                  std::span<const Handle<Body>> except = {}) const;

  void step(double seconds);  // run by the tree

 private:
  friend class Body;
  friend class Trigger;
  World();
  void watch(Trigger& trigger) const;
  void hold_back(bullet::Presence& presence) const;
  void tell_touches();

  SceneTree* tree_ = nullptr;
  std::unique_ptr<bullet::Space> space_;
  std::vector<Trigger*> triggers_;
};

}  // namespace tess
