/*
 * Keeps one physics world per scene tree, answers questions about rays, boxes and moving balls,
 * and runs the step. A question first lets gathered changes reach Bullet, then narrows down from
 * the bounds of bodies to the tree of a body's solids and to single forms, which are tested in a
 * local frame. A step lets Bullet move the bodies, pulls back those that went through something,
 * fills the triggers and tells of new touches, in this order, because each part builds on the
 * poses the one before it left.
 */
#include "engine/physics/world.hpp"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>
#include <BulletCollision/CollisionShapes/btTriangleCallback.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

#include <algorithm>
#include <map>

#include "engine/physics/field_surface.hpp"
#include "engine/physics/rigid_body.hpp"
#include "engine/physics/space.hpp"
#include "engine/physics/trigger.hpp"
#include "engine/scene/tree.hpp"

namespace tess {

using namespace bullet;

namespace {

std::map<SceneTree*, std::unique_ptr<World>> worlds;
// The world asked for last, so that current() seldom searches the map. It must not outlive its
// world, so the exit hook clears it.
World* latest = nullptr;

bool listed(std::span<const Handle<Body>> list, const Body& body) {
  return std::ranges::any_of(list, [&](const Handle<Body>& one) { return one == &body; });
}

// ---- Rays

LocalRay into(const Transform& pose, const LocalRay& ray) {
  // The way is turned but keeps its length, so a share found in one frame holds in the others too.
  // This needs a basis without scale.
  return {(ray.from - pose.origin) * pose.basis, ray.way * pose.basis, ray.back_faces, ray.from_inside};
}

// ---- Distances between solids

// How far apart two convex shapes are, 0 when they share space. The second stands at
// `pose` in the first one's frame: near the origin, where float is fine enough.
double gap(const btConvexShape& first, const btConvexShape& second, const Transform& pose) {
  btGjkEpaSolver2::sResults result;
  const btVector3 guess = to_bullet(pose.origin + Vec3{0, 0.001, 0});
  if (!btGjkEpaSolver2::Distance(&first, btTransform::getIdentity(), &second, to_bullet(pose), guess, result))
    return 0;
  // The solver measures between the shapes without their margins. A ball is all margin: with
  // radius 0.5 and its centre 2 m from a bare triangle the gap is 2 - 0.5 = 1.5.
  const double margins = first.getMarginNonVirtual() + second.getMarginNonVirtual();
  return std::max(0.0, double(result.distance) - margins);
}

Box bounds_of(const btConvexShape& shape, const Transform& pose) {
  btVector3 low, high;
  shape.getAabb(to_bullet(pose), low, high);
  return {from_bullet(low), from_bullet(high)};
}

// The least gap between a convex shape and the triangles it is shown.
class SurfaceGap : public btTriangleCallback {
 public:
  SurfaceGap(const btConvexShape& shape, const Transform& pose)
      : shape_(shape), back_(pose.rigid_inverse()) {}

  void processTriangle(btVector3* corner, int, int) override {
    if (least == 0) return;
    btTriangleShape triangle(here(corner[0]), here(corner[1]), here(corner[2]));
    triangle.setMargin(0);
    least = std::min(least, gap(shape_, triangle, {}));
  }
  double least = INF;

 private:
  btVector3 here(const btVector3& corner) const { return to_bullet(back_ * from_bullet(corner)); }
  const btConvexShape& shape_;
  const Transform back_;
};

// A field is only a skin: a shape wholly below it touches no triangle and would count as free. So
// the shape's origin is compared with the ground there, for height fields alone.
bool under_ground(const Form& form, const Vec3& point) {
  if (form.native->getShapeType() != TERRAIN_SHAPE_PROXYTYPE) return false;
  const HeightGrid& field = static_cast<const FieldSurface&>(*form.native).field();
  const Rect area{{form.bounds.low.x, form.bounds.low.z}, {form.bounds.high.x, form.bounds.high.z}};
  return area.contains({point.x, point.z}) && point.y < field.at({point.x, point.z});
}

// `pose` places the shape in the frame of `other`. On surfaces only triangles around `reach` are
// looked at, so a larger result, even INF, says no more than that nothing is nearer than `reach`.
double gap_to(const btConvexShape& shape, const Transform& pose, const Form& other, double reach) {
  if (other.is_solid()) return gap(shape, other.convex(), pose.rigid_inverse());
  if (under_ground(other, pose.origin)) return 0;
  const Box box = bounds_of(shape, pose).grown(reach);
  SurfaceGap search(shape, pose);
  other.surface().processAllTriangles(&search, to_bullet(box.low), to_bullet(box.high));
  return search.least;
}

// Calls visit(form, its pose in the world) for all that a thing holds within a box,
// until one answers true.
template <class F>
bool visit_forms(const Thing& thing, const Box& box, F&& visit) {
  const Presence& presence = thing.presence;
  const auto visit_collider = [&](const Collider& collider) {
    return visit(Presence::form(collider), presence.frame() * Presence::place(collider));
  };
  if (thing.surface) return visit_collider(*thing.surface);
  const Box local = transformed(box, presence.frame().rigid_inverse());
  // The compound's tree is laid out around the centre of mass, while `local` is in the body's
  // frame.
  const btDbvtAabbMm volume = btDbvtVolume::FromMM(to_bullet(local.low - presence.center()),
                                                   to_bullet(local.high - presence.center()));
  auto visit_leaf = [&](const btDbvtNode* leaf) {
    return visit_collider(*presence.slots()[leaf->dataAsInt]);
  };
  return visit_within(presence.tree(), volume, visit_leaf);
}

// The share of a straight way that a ball can go before it touches: it may always
// advance by the gap that is left.
double free_share(const btSphereShape& ball, const Vec3& from, const Vec3& way, const Form& form,
                  const Transform& pose, double share_known) {
  constexpr double TOUCHING = 0.0005;
  constexpr double STRIDE = 1.5;  // m that it looks ahead at once on surfaces, which have many triangles
  const Transform back = pose.rigid_inverse();
  const Vec3 start = back * from, run = back.direction(way);
  const double whole = length(way);
  double share = 0;
  for (int i = 0; i < 100 && share < share_known; ++i) {
    const double reach = std::min(whole * (share_known - share), STRIDE);
    const double left = gap_to(ball, at(start + run * share), form, reach);
    if (left < TOUCHING) return share;
    if (whole == 0) break;
    // On surfaces a gap beyond `reach` isn't known, so the ball goes no further than that. On a
    // way of 6 m it advances by a share of 0.25 at most, while 3 m to a solid take it 0.5 at once.
    share += (form.is_solid() ? left : std::min(left, reach)) / whole;
  }
  return share_known;
}

// The least free share among all bodies that `counts` names. What the ball touches at
// the start gives 0, or is left out when it `slides`.
template <class F>
double sweep(Space& space, double radius, const Vec3& from, const Vec3& to, bool slides, F&& counts) {
  const btSphereShape ball{btScalar(radius)};
  Box area;
  area.add(from);
  area.add(to);
  area = area.grown(radius);
  double share = 1;
  space.within(area, [&](const Thing& thing) {
    if (!counts(thing.presence.body)) return false;
    return visit_forms(thing, area, [&](const Form& form, const Transform& place) {
      const double free = free_share(ball, from, to - from, form, place, share);
      // free_share gives no more than the share it was handed, so this can only shrink it, and
      // later forms are searched less far. A 0 ends the search, since nothing can be less.
      if (free > 0 || !slides) share = free;
      return share == 0;
    });
  });
  return share;
}

Presence& presence_of(const btCollisionObject* thing) {
  // The cast needs everything in Bullet's world to be a Thing.
  return static_cast<const Thing*>(thing)->presence;
}

}  // namespace

// ---- The world

World::World() : space_(std::make_unique<Space>()) {}
World::~World() = default;

World& World::current() {
  SceneTree* tree = SceneTree::current();
  if (latest && latest->tree_ == tree) return *latest;
  std::unique_ptr<World>& world = worlds[tree];
  if (!world) {
    world.reset(new World);
    world->tree_ = tree;
    if (tree) {
      tree->stages.solve = [](double seconds) { current().step(seconds); };
      tree->at_exit([tree] {
        latest = nullptr;
        worlds.erase(tree);
      });
    }
  }
  latest = world.get();
  return *latest;
}

// ---- Questions

bool World::cast(const Ray& ray, RayHit& hit) const {
  space_->refresh();
  const LocalRay line{ray.from, ray.to - ray.from, ray.back_faces, ray.from_inside};
  Touch touch;
  Body* nearest = nullptr;
  // touch.share goes in by reference: a hit shortens the ray for all bodies still to come.
  space_->along(line.from, line.way, touch.share, [&](Thing& thing) {
    const Presence& presence = thing.presence;
    const std::uint32_t layer = presence.body.layer();
    // One common bit with the mask is enough, but one with `passes` rules the body out: layer 6
    // with mask 2 and passes 4 is skipped.
    if (!(layer & ray.mask) || (layer & ray.passes) || listed(ray.except, presence.body)) return;
    const LocalRay local = into(presence.frame(), line);
    bool met = false;
    const auto meet = [&](const Collider& collider) {
      const Transform& pose = Presence::place(collider);
      if (!Presence::form(collider).meet(into(pose, local), touch)) return;
      touch.normal = presence.frame().direction(pose.direction(touch.normal));
      met = true;
    };
    if (thing.surface) {
      meet(*thing.surface);
    } else {
      const Slope slope(local.from - presence.center(), local.way);
      auto visit = [&](const btDbvtNode* leaf) { meet(*presence.slots()[leaf->dataAsInt]); };
      visit_along(presence.tree(), slope, touch.share, visit);
    }
    // This relies on Form::meet answering true only for a touch nearer than the one at hand, so
    // the last body met is the nearest.
    if (met) nearest = &presence.body;
  });
  // Without a hit only the body is written; share, point and normal keep what they had.
  hit.body = nearest;
  if (!nearest) return false;
  hit.share = touch.share;
  hit.point = line.from + line.way * touch.share;
  hit.normal = normalized(touch.normal);
  return true;
}

Body* World::in_box(const Vec3& size, const Transform& pose, std::uint32_t mask,
                    std::span<const Handle<Body>> except) const {
  space_->refresh();
  btBoxShape box(to_bullet(size * 0.5));
  // With a margin the solver would round the corners of the box.
  box.setMargin(0);
  const Box area = transformed(Box::around(Vec3{}, size), pose);
  Body* found = nullptr;
  space_->within(area, [&](const Thing& thing) {
    Body& body = thing.presence.body;
    if (!(body.layer() & mask) || listed(except, body)) return false;
    const bool meets = visit_forms(thing, area, [&](const Form& form, const Transform& place) {
      // Touching counts, and the first body found ends the search: it needn't be the nearest.
      return gap_to(box, place.rigid_inverse() * pose, form, 0) == 0;
    });
    if (meets) found = &body;
    return meets;
  });
  return found;
}

double World::free_way(double radius, const Vec3& from, const Vec3& to, std::uint32_t mask,
                       std::span<const Handle<Body>> except) const {
  space_->refresh();
  return sweep(*space_, radius, from, to, false,
               [&](const Body& body) { return (body.layer() & mask) && !listed(except, body); });
}

// ---- The step

void World::step(double seconds) {
  space_->refresh();
  for (Presence* presence : space_->rigid) presence->before_step(seconds);
  // With 0 substeps Bullet takes one step of this very length instead of cutting it into fixed
  // ones.
  space_->world.stepSimulation(btScalar(seconds), 0);
  for (Presence* presence : space_->rigid) {
    presence->after_step();
    // Forces last for one step and must be given again for the next.
    presence->rigid->force_ = presence->rigid->moment_ = Vec3{0.0};
  }
  space_->refresh();
  for (Presence* presence : space_->rigid) hold_back(*presence);
  // hold_back may have moved bodies, and the triggers must see them where they are now.
  space_->refresh();
  for (Trigger* trigger : triggers_) watch(*trigger);
  // Comes last, because its listeners may change the scene.
  tell_touches();
}

// A body that moves by more than its own thickness in a step could be beyond a wall
// before Bullet sees the two touch. It is stopped short of the wall, with its speed.
void World::hold_back(Presence& presence) const {
  constexpr double SHORT = 0.002;  // m: near enough for the contact that comes next
  RigidBody& body = *presence.rigid;
  const Vec3 from = presence.center_before, way = presence.world_center() - from;
  const double least = presence.least_size(), whole = length(way);
  if (!body.continuous_ || !body.movable() || body.asleep() || whole < least / 2) return;
  // The ball is narrower than the body's thinnest side, and it slides, so that the floor the body
  // rests on doesn't hold it.
  const double share = sweep(*space_, 0.4 * least, from, from + way, true,
                             [&](const Body& other) { return &other != &body && other.meets(body); });
  // With a way of 2 m and share 0.6 the factor is 0.6 - 0.001 - 1 = -0.401, so the body goes back
  // 0.802 m.
  if (share < 1) body.set_world(body.world().moved(way * (std::max(0.0, share - SHORT / whole) - 1)));
}

// Bullet loses the contacts of resting boxes for a step now and then: a touch lasts a
// little longer than its contacts.
void World::tell_touches() {
  constexpr double TOUCHING = 0.003;  // some contacts only foresee a touch
  constexpr int LASTS = 3;            // steps
  struct Touching {
    Handle<RigidBody> body;
    Handle<Body> other;
  };
  std::vector<Touching> fresh;
  for (Presence* presence : space_->rigid) {
    ++presence->steps_untouched;
    presence->pressure = 0;
    presence->rigid->pressed_by_ = {};
  }
  const auto meet = [&](const btCollisionObject* one, const btCollisionObject* other, double pressure) {
    Presence& presence = presence_of(one);
    if (!presence.rigid || !presence.rigid->movable()) return;
    if (pressure > presence.pressure) {
      presence.pressure = pressure;
      presence.rigid->pressed_by_ = presence_of(other).body;
    }
    // The count is per body, not per pair, and was raised above: it is 1 while contacts go on and
    // 4 after three steps without one. It starts at 1000, so a first contact is news.
    if (presence.steps_untouched > LASTS) fresh.push_back({presence.rigid, presence_of(other).body});
    presence.steps_untouched = 0;
  };
  for (int i = 0; i < space_->dispatcher.getNumManifolds(); ++i) {
    const btPersistentManifold& contacts = *space_->dispatcher.getManifoldByIndexInternal(i);
    double gap = INF, pressure = 0;
    for (int k = 0; k < contacts.getNumContacts(); ++k) {
      const btManifoldPoint& point = contacts.getContactPoint(k);
      // An impulse proves the touch whatever the distance says. Without contact points the gap
      // stays INF and the pair is passed over.
      gap = std::min(gap, point.getAppliedImpulse() > 0 ? 0.0 : double(point.getDistance()));
      pressure += point.getAppliedImpulse();
    }
    if (gap > TOUCHING) continue;
    meet(contacts.getBody0(), contacts.getBody1(), pressure);
    meet(contacts.getBody1(), contacts.getBody0(), pressure);
  }
  for (Presence* presence : space_->rigid)
    presence->rigid->touching_ = presence->rigid->movable() && presence->steps_untouched < LASTS;
  // A listener may destroy bodies that come later in the list, so the handles are asked just
  // before each call. The loops over space_->rigid are done by now.
  for (const Touching& touching : fresh)
    if (touching.body && touching.other) touching.body->touched.emit(*touching.other);
}

void World::watch(Trigger& trigger) const {
  trigger.inside_.clear();
  if (!trigger.watching() || !trigger.can_process()) return;
  for (const Collider* volume : trigger.colliders()) {
    if (!volume->shape() || !volume->shape().form().is_solid()) continue;
    const btConvexShape& shape = volume->shape().form().convex();
    const Transform pose = trigger.world() * volume->pose();
    const Box area = transformed(volume->shape().bounds(), pose);
    space_->within(area, [&](const Thing& thing) {
      Body& body = thing.presence.body;
      // holds() reads the list being filled, so a body is entered once even if several of its
      // things, or several volumes of the trigger, meet.
      if (!(body.layer() & trigger.mask()) || trigger.ignores(body) || trigger.holds(body)) return false;
      const bool meets = visit_forms(thing, area, [&](const Form& form, const Transform& place) {
        return gap_to(shape, place.rigid_inverse() * pose, form, 0) == 0;
      });
      if (meets) trigger.inside_.push_back(body);
      return false;
    });
  }
}

}  // namespace tess
