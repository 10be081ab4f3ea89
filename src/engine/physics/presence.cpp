#include "engine/physics/field_surface.hpp"
#include "engine/physics/rigid_body.hpp"
#include "engine/physics/space.hpp"

namespace tess::bullet {

namespace {

constexpr btScalar FRICTION = 0.7f;  // of what stands still

btRigidBody::btRigidBodyConstructionInfo start_of(btCollisionShape& shape, bool fixed) {
  return {btScalar(fixed ? 0 : 1), nullptr, &shape};
}

}  // namespace

// ---- Solids

void Solids::add(const btTransform& pose, btCollisionShape& shape) {
  addChildShape(pose, &shape);
  sorted_ = false;
}

void Solids::remove(int number) {
  removeChildShapeByIndex(number);
  sorted_ = false;
}

void Solids::place(int number, const btTransform& pose) {
  btCompoundShapeChild& child = m_children[number];
  child.m_transform = pose;
  child.m_childShape->getAabb(pose, child.m_node->volume.tMins(), child.m_node->volume.tMaxs());
  moved_ = true;
}

void Solids::shift(const btVector3& by) {
  const auto move = [&](auto& self, btDbvtNode* node) -> void {
    node->volume.tMins() += by;
    node->volume.tMaxs() += by;
    if (node->isleaf()) return;
    self(self, node->childs[0]);
    self(self, node->childs[1]);
  };
  if (m_dynamicAabbTree->m_root) move(move, m_dynamicAabbTree->m_root);
  for (int i = 0; i < m_children.size(); ++i) m_children[i].m_transform.getOrigin() += by;
}

namespace {

// Fits the boxes of a tree round its leaves, and answers how large they are together.
btScalar wrap(btDbvtNode& node) {
  if (node.isleaf()) return 0;
  const btScalar inner = wrap(*node.childs[0]) + wrap(*node.childs[1]);
  Merge(node.childs[0]->volume, node.childs[1]->volume, node.volume);
  const btVector3 size = node.volume.Lengths();
  return inner + size.x() + size.y() + size.z();
}

}  // namespace

void Solids::settle() {
  constexpr btScalar WORN = 1.5f;
  constexpr int FEW = 3;  // Bullet pairs those off by trying all, and needs at least so many
  btDbvtNode* const& root = m_dynamicAabbTree->m_root;
  if (!root) {
    m_localAabbMin = m_localAabbMax = btVector3(0, 0, 0);
    return;
  }
  if (moved_ && sorted_) sorted_ = wrap(*root) <= loose_;
  if (!sorted_) {
    m_dynamicAabbTree->optimizeTopDown(FEW);
    loose_ = WORN * wrap(*root);
    ++sorted;
  }
  sorted_ = true;
  moved_ = false;
  m_localAabbMin = root->volume.Mins();
  m_localAabbMax = root->volume.Maxs();
}

Thing::Thing(Presence& of, Collider* collider, btCollisionShape& shape, bool fixed)
    : btRigidBody(start_of(shape, fixed)), presence(of), surface(collider) {
  setFriction(FRICTION);
  setDamping(0, 0);
  setFlags(0);  // no gyroscopic forces: Bullet would work them out from a diagonal inertia
}

// ---- Presence

Presence::Presence(Space& space, Body& of, RigidBody* moving) : body(of), rigid(moving), space_(space) {
  take_pose();
  if (rigid) {
    space_.rigid.push_back(this);
    center_ = rigid->center();
    make_solids();
  }
  for (Collider* collider : body.colliders()) add(*collider);
  body_moved();
}

Presence::~Presence() {
  wake_neighbours();
  for (Collider* collider : body.colliders()) collider->slot_ = -1;
  for (const std::unique_ptr<Thing>& surface : surfaces_) space_.world.removeRigidBody(surface.get());
  if (solids_) space_.world.removeRigidBody(solids_.get());
  std::erase(space_.rigid, this);
  space_.forget(*this);
}

void Presence::add(Collider& collider) {
  if (!collider.shape()) return;
  fit(collider);
  if (!collider.fitted_) return;
  if (!collider.fitted_.form().is_solid()) return make_surface(collider);
  collider.slot_ = int(slots_.size());
  slots_.push_back(&collider);
  compound_.add(to_bullet(collider.place_.moved(-center_)), *collider.fitted_.form().native);
  if (!solids_) make_solids();
  body_moved();
}

void Presence::make_solids() {
  solids_ = std::make_unique<Thing>(*this, nullptr, compound_, !rigid);
  if (rigid) solids_->setFriction(btScalar(rigid->friction_));
  space_.insert(*solids_);
}

// A surface is a thing of its own: Bullet would test every solid of every vehicle
// against a ground that is one solid among others.
void Presence::make_surface(Collider& collider) {
  surfaces_.push_back(std::make_unique<Thing>(*this, &collider, *collider.fitted_.form().native, true));
  put(*surfaces_.back(), frame_ * collider.place_);
  space_.insert(*surfaces_.back());
}

void Presence::remove(Collider& collider) {
  wake_neighbours();
  if (collider.slot_ < 0) {
    std::erase_if(surfaces_, [&](const auto& thing) {
      if (thing->surface != &collider) return false;
      space_.world.removeRigidBody(thing.get());
      return true;
    });
    return;
  }
  // Bullet moves the last solid into the gap; so does this list.
  compound_.remove(collider.slot_);
  slots_[collider.slot_] = slots_.back();
  slots_[collider.slot_]->slot_ = collider.slot_;
  slots_.pop_back();
  collider.slot_ = -1;
  body_moved();
}

void Presence::pose_changed(Collider& collider) {
  if (collider.slot_ < 0) {
    remove(collider);
    return add(collider);
  }
  if (stretch_ == Basis{1.0} && collider.fitted_ == collider.shape()) {  // as it is on every vehicle
    collider.place_ = collider.pose();
  } else {
    const Shape before = collider.fitted_;
    fit(collider);
    if (collider.fitted_ != before) {
      remove(collider);
      return add(collider);
    }
  }
  compound_.place(collider.slot_, to_bullet(collider.place_.moved(-center_)));
  body_moved();
}

// Splits the pose on a stretched body into a turn, a place and a shape of the right size.
void Presence::fit(Collider& collider) const {
  if (stretch_ == Basis{1.0}) {
    collider.place_ = collider.pose();
    collider.fitted_ = collider.shape();
    return;
  }
  Basis basis = stretch_ * collider.pose().basis;
  Vec3 factors{length(basis[0]), length(basis[1]), length(basis[2])};
  if (glm::determinant(basis) < 0) {
    basis[0] = -basis[0];
    factors.x = -factors.x;
  }
  collider.place_ = {orthonormalized(basis), stretch_ * collider.pose().origin};
  collider.fitted_ = collider.shape().scaled(factors);
}

void Presence::body_moved() {
  if (writing_ || changed_) return;
  changed_ = true;
  space_.changed(*this);
}

void Presence::take_pose() {
  const Transform& world = body.world();
  const Basis turn = orthonormalized(world.mirrors() ? -world.basis : world.basis);
  const Basis stretch = glm::transpose(turn) * world.basis;
  frame_ = {turn, world.origin};
  bool same = true;
  for (int i = 0; i < 3; ++i) same = same && about_equal(stretch[i], stretch_[i]);
  if (same) return;
  bool plain = true;
  for (int i = 0; i < 3; ++i) plain = plain && about_equal(stretch[i], Basis{1.0}[i]);
  stretch_ = plain ? Basis{1.0} : stretch;
  for (Collider* collider : body.colliders()) {
    collider->fitted_ = {};
    if (solids_ || !surfaces_.empty()) pose_changed(*collider);
  }
}

void Presence::put(Thing& thing, const Transform& pose) {
  const btTransform to = to_bullet(pose);
  thing.setWorldTransform(to);
  thing.setInterpolationWorldTransform(to);
}

void Presence::refresh() {
  const Vec3 before = frame_.origin;
  take_pose();
  changed_ = false;
  for (const std::unique_ptr<Thing>& surface : surfaces_) {
    put(*surface, frame_ * surface->surface->place_);
    space_.world.updateSingleAabb(surface.get());
  }
  if (!solids_) return;
  if (rigid && rigid->center() != center_) {
    compound_.shift(to_bullet(center_ - rigid->center()));
    center_ = rigid->center();
  }
  compound_.settle();
  put(*solids_, at(frame_ * center_) * Transform{frame_.basis});
  space_.world.updateSingleAabb(solids_.get());
  if (rigid && !movable_ && frame_.origin != before) wake_neighbours();  // else it would go through them
}

void Presence::rules_changed() {
  if (!solids_) return;
  btOverlappingPairCache& pairs = *space_.broadphase.getOverlappingPairCache();
  pairs.cleanProxyFromPairs(solids_->getBroadphaseHandle(), &space_.dispatcher);
  wake();
}

void Presence::wake() {
  if (rigid && solids_) solids_->activate(true);
}

// What slept on this body would hang in the air.
void Presence::wake_neighbours() {
  const auto wake_at = [&](const Thing& thing) {
    btVector3 low, high;
    thing.getAabb(low, high);
    space_.within(Box{from_bullet(low), from_bullet(high)}.grown(0.05), [&](Thing& other) {
      if (&other.presence != this) other.presence.wake();
      return false;
    });
  };
  if (solids_) wake_at(*solids_);
  for (const std::unique_ptr<Thing>& surface : surfaces_) wake_at(*surface);
}

// ---- Solver runs

void Presence::before_step(double seconds) {
  if (movable_ != rigid->movable()) {
    movable_ = !movable_;
    rules_changed();
    wake_neighbours();
  }
  if (!movable_) {
    solids_->setMassProps(0, btVector3(0, 0, 0));
    solids_->setLinearVelocity(btVector3(0, 0, 0));
    solids_->setAngularVelocity(btVector3(0, 0, 0));
    return;
  }
  const bool never_sleeps = solids_->getActivationState() == DISABLE_DEACTIVATION;
  if (never_sleeps == rigid->can_sleep_)
    solids_->forceActivationState(rigid->can_sleep_ ? ACTIVE_TAG : DISABLE_DEACTIVATION);
  if (!solids_->isActive()) return;
  rigid->accelerate(seconds);
  solids_->setMassProps(btScalar(rigid->mass()), btVector3(1, 1, 1));
  solids_->setLinearVelocity(to_bullet(rigid->linear_velocity()));
  solids_->setAngularVelocity(to_bullet(rigid->angular_velocity()));
  // Bullet knows only inertias without products; the solver reads this matrix and nothing else.
  const_cast<btMatrix3x3&>(solids_->getInvInertiaTensorWorld()) = to_bullet(rigid->inverse_inertia());
}

void Presence::after_step() {
  if (!movable_ || !solids_->isActive()) return;
  center_before = world_center();
  const Transform now = from_bullet(solids_->getWorldTransform());
  const Vec3 linear = from_bullet(solids_->getLinearVelocity());
  const Vec3 angular = from_bullet(solids_->getAngularVelocity());
  if (!finite(now.origin) || !finite(now.basis[0]) || !finite(linear) || !finite(angular)) {
    rigid->linear_ = rigid->angular_ = Vec3{0.0};  // stay where it was rather than nowhere
    return refresh();
  }
  rigid->linear_ = linear;
  rigid->angular_ = angular;
  frame_ = {now.basis, now.origin - now.basis * center_};
  writing_ = true;
  body.set_world({frame_.basis * stretch_, frame_.origin});
  body.world();  // read again, so that the next move by hand is told
  writing_ = false;
}

// ---- Space

bool Dispatcher::needsCollision(const btCollisionObject* a, const btCollisionObject* b) {
  const Body& first = static_cast<const Thing*>(a)->presence.body;
  const Body& second = static_cast<const Thing*>(b)->presence.body;
  if (a->isStaticObject() && b->isStaticObject()) return false;
  return &first != &second && first.meets(second) && btCollisionDispatcher::needsCollision(a, b);
}

void Dispatcher::dispatchAllCollisionPairs(btOverlappingPairCache* pairs, const btDispatcherInfo& info,
                                           btDispatcher* dispatcher) {
  btCollisionDispatcher::dispatchAllCollisionPairs(pairs, info, dispatcher);
  soften_walls(info.m_timeStep);
}

// Nothing stops ten tons within a sixtieth of a second: plaster breaks and steel bends. Each step takes
// from a heavy body this share of the speed at which it runs into something upright.
void Dispatcher::soften_walls(double seconds) {
  constexpr double STOPS = 0.6, HEAVY = 5000;  // kg
  const auto each = [&](auto&& visit) {
    for (int i = 0; i < getNumManifolds(); ++i) {
      btPersistentManifold& contacts = *getManifoldByIndexInternal(i);
      const bool first = contacts.getBody1()->isStaticObject();
      const btCollisionObject& wall = *(first ? contacts.getBody1() : contacts.getBody0());
      Presence& body = static_cast<const Thing*>(first ? contacts.getBody0() : contacts.getBody1())->presence;
      if (!wall.isStaticObject() || !wall.getCollisionShape()->isCompound()) continue;
      if (!body.rigid || body.rigid->mass() < HEAVY) continue;
      for (int k = 0; k < contacts.getNumContacts(); ++k) visit(body, contacts.getContactPoint(k));
    }
  };
  each([](Presence& body, const btManifoldPoint&) { body.at_walls = 0; });
  each([](Presence& body, const btManifoldPoint&) { ++body.at_walls; });
  each([&](Presence& body, btManifoldPoint& point) {
    const bool upright = std::abs(point.m_normalWorldOnB.y()) < 0.5;
    point.m_contactPointFlags = upright ? BT_CONTACT_FLAG_HAS_CONTACT_CFM : 0;
    point.m_contactCFM = btScalar(seconds * (1 / STOPS - 1) * body.at_walls / body.rigid->mass());
  });
}

Space::Space() {
  world.setGravity(btVector3(0, 0, 0));  // ours: every body has a factor of its own
  world.setForceUpdateAllAabbs(false);
  configuration.setConvexConvexMultipointIterations(3, 3);  // whole faces come to rest, not single corners
  // Bullet's own contacts of boxes begin when they are inside each other already.
  dispatcher.registerCollisionCreateFunc(BOX_SHAPE_PROXYTYPE, BOX_SHAPE_PROXYTYPE,
                                         configuration.getCollisionAlgorithmCreateFunc(
                                             CONVEX_HULL_SHAPE_PROXYTYPE, CONVEX_HULL_SHAPE_PROXYTYPE));
  world.getSolverInfo().m_splitImpulsePenetrationThreshold = 0;  // pushing apart adds no speed
  add_field_contacts(dispatcher);
}

// What is fixed for good need not even be looked at in pairs.
void Space::insert(Thing& thing) {
  using Filter = btBroadphaseProxy;
  const bool fixed = thing.isStaticObject();
  world.addRigidBody(&thing, fixed ? Filter::StaticFilter : Filter::DefaultFilter,
                     fixed ? Filter::AllFilter ^ Filter::StaticFilter : Filter::AllFilter);
}

void Space::forget(Presence& presence) {
  std::erase(changed_, &presence);
}

void Space::refresh() {
  for (std::size_t i = 0; i < changed_.size(); ++i) changed_[i]->refresh();
  changed_.clear();
}

}  // namespace tess::bullet
