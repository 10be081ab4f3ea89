/*
 * Makes a grid of heights solid for Bullet and finds where compound bodies touch it. Bullet's
 * general queries get triangles from FieldSurface, while pairs of compound and field go to
 * FieldContact, once add_field_contacts() has registered it. On each call it has Landing gather
 * contacts from the solids in the ground's frame, choose() keep the few that matter, and report()
 * turn these to the world and put them in the manifold. Both paths must split a cell along the
 * same diagonal, or edges would be tested against ridges that are not there.
 */
#include "engine/physics/field_surface.hpp"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>
#include <BulletCollision/CollisionDispatch/btActivatingCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>
#include <BulletCollision/CollisionDispatch/btManifoldResult.h>
#include <BulletCollision/CollisionShapes/btCompoundShape.h>
#include <BulletCollision/CollisionShapes/btTriangleCallback.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include "engine/physics/form.hpp"

namespace tess::bullet {

FieldSurface::FieldSurface(const HeightGrid& field, const Box& bounds) : field_(field), bounds_(bounds) {
  // The dispatcher picks the algorithm by this type, so it must be the one that
  // add_field_contacts() registers. Bullet counts it among the concave shapes, which it asks for
  // triangles.
  m_shapeType = TERRAIN_SHAPE_PROXYTYPE;
  setMargin(0);
}

// Gives the samples around an area, both ends included and rounded outwards: x from 2.3 to 4.1 in
// cells gives samples 2 to 5. An area wholly off the field gives an empty range, with the first
// past the last: on 10 columns, 12 to 15 gives 10 to 9.
FieldSurface::Cells FieldSurface::samples_in(const Rect& area) const {
  const Vec2 low = (area.low - field_.origin) / field_.spacing,
             high = (area.high - field_.origin) / field_.spacing;
  // Clamped while still a double, since a huge or infinite value would not fit an int. The bounds
  // −1 and count lie one step outside, which is what makes ranges off the field empty.
  const auto limit = [](double x, int count) { return int(clamp(x, -1, count)); };
  return {std::max(0, limit(std::floor(low.x), field_.columns)),
          std::max(0, limit(std::floor(low.y), field_.rows)),
          std::min(field_.columns - 1, limit(std::ceil(high.x), field_.columns)),
          std::min(field_.rows - 1, limit(std::ceil(high.y), field_.rows))};
}

// An upper bound for the ground there, as a flat triangle never rises above its corners. Off the
// field it is −INF, so that callers find any solid to be too high and stop early.
double FieldSurface::highest(const Rect& area) const {
  const Cells cells = samples_in(area);
  double best = -INF;
  for (int z = cells.top; z <= cells.bottom; ++z)
    for (int x = cells.left; x <= cells.right; ++x) best = std::max(best, field_.sample(x, z));
  return best;
}

void FieldSurface::processAllTriangles(btTriangleCallback* callback, const btVector3& low,
                                       const btVector3& high) const {
  const Cells cells = samples_in({{low.x(), low.z()}, {high.x(), high.z()}});
  // Stops before the last sample, because a cell needs the next one too.
  for (int z = cells.top; z < cells.bottom; ++z) {
    for (int x = cells.left; x < cells.right; ++x) {
      const btVector3 a = to_bullet(field_.point(x, z)), b = to_bullet(field_.point(x + 1, z));
      const btVector3 c = to_bullet(field_.point(x, z + 1)), d = to_bullet(field_.point(x + 1, z + 1));
      const auto [least, most] = std::minmax({a.y(), b.y(), c.y(), d.y()});
      if (least > high.y() || most < low.y()) continue;
      // The cell is cut from b to c, where x + z is the same at both ends; meet_edge() counts on
      // this diagonal. The order of the corners makes both normals point up.
      btVector3 first[] = {a, c, b}, second[] = {b, c, d};
      // Numbered by samples, not cells, so each row leaves two numbers unused. With 5 columns, the
      // cell at x = 2, z = 1 has triangles 14 and 15.
      callback->processTriangle(first, 0, 2 * (z * field_.columns + x));
      callback->processTriangle(second, 0, 2 * (z * field_.columns + x) + 1);
    }
  }
}

void FieldSurface::getAabb(const btTransform& pose, btVector3& low, btVector3& high) const {
  constexpr double DEPTH = 10;  // what fell through is still found, and lifted
  Box solid = bounds_;
  // Lowered before the transform, so the added depth lies along the field's own down even when it
  // is tilted.
  solid.low.y -= DEPTH;
  const Box box = transformed(solid, from_bullet(pose));
  low = to_bullet(box.low);
  high = to_bullet(box.high);
}

const btVector3& FieldSurface::getLocalScaling() const {
  // Static because the caller gets a reference that has to outlive the call.
  static const btVector3 NONE(1, 1, 1);
  return NONE;
}

namespace {

struct Contact {
  Vec3 point;  // on the ground
  Vec3 normal;
  double gap;  // negative inside the ground
};

// Finds where solids come nearer to the ground than `reach`. The lowest places of a
// solid over flat triangles are its corners, its edges where they cross a ridge, and
// its faces over a peak.
class Landing {
 public:
  std::vector<Contact> contacts;  // in the ground's frame

  // Must come before the first meet() of each round. Contacts then pile up over all the solids,
  // while corners_ and heights_ are filled afresh for each one.
  void start(const FieldSurface& surface, double reach) {
    contacts.clear();
    surface_ = &surface;
    reach_ = reach;
  }

  void meet(const Outline& solid, const Transform& pose) {
    corners_.clear();
    heights_.clear();
    Box box;
    for (const Vec3& corner : solid.corners) {
      // Kept in the order of the outline's corners, because its edges name their ends by index.
      corners_.push_back(pose * corner);
      heights_.push_back(height_above(corners_.back()));
      box.add(corners_.back());
    }
    const Rect area{{box.low.x, box.low.z}, {box.high.x, box.high.z}};
    // Spares the tests below for a solid whose lowest corner is out of reach of the highest sample
    // under it.
    if (box.low.y - surface_->highest(area) > reach_) return;
    for (std::size_t i = 0; i < corners_.size(); ++i) add(corners_[i], normal_at(corners_[i]), heights_[i]);
    for (const auto& [a, b] : solid.edges) meet_edge(a, b);
    meet_peaks(solid, pose, area);
  }

 private:
  static Vec2 flat(const Vec3& p) { return {p.x, p.z}; }
  const HeightGrid& field() const { return surface_->field(); }
  Vec2 in_cells(const Vec3& p) const { return (flat(p) - field().origin) / field().spacing; }
  Vec3 normal_at(const Vec3& p) const { return field().normal(flat(p)); }

  // Between the triangles that meet there.
  Vec3 slope_at(int x, int z) const {
    // At the rim the missing neighbour is replaced by the sample itself, which leaves a one-sided
    // slope. If the ground rises by 1 over the 2 from left to right and is level along z, the
    // normal is (−2, 4, 0) before scaling, leaning to the lower side.
    const int left = std::max(0, x - 1), right = std::min(field().columns - 1, x + 1),
              before = std::max(0, z - 1), after = std::min(field().rows - 1, z + 1);
    const Vec3 across = field().point(right, z) - field().point(left, z),
               along = field().point(x, after) - field().point(x, before);
    return normalized(cross(along, across));
  }

  double height_above(const Vec3& p) const {
    const Vec2 place = in_cells(p);
    // INF off the field makes add() drop the point and never wins as the lowest in meet_edge().
    if (place.x < 0 || place.y < 0 || place.x > field().columns - 1 || place.y > field().rows - 1) return INF;
    return p.y - field().at(flat(p));
  }

  void add(const Vec3& point, const Vec3& normal, double height) {
    // Turns the height straight up into the distance along the normal. On a slope of 60 degrees
    // normal.y is 0.5, so a height of 0.1 is a gap of 0.05. Moving back by that gap puts the
    // contact on the ground.
    const double gap = height * normal.y;
    if (gap < reach_) contacts.push_back({point - normal * gap, normal, gap});
  }

  // Between two lines of the grid the ground under an edge is flat and the height changes evenly,
  // so the lowest place is at an end or on a line. The ends are already in as corners; this adds
  // at most one contact, at the lowest crossing.
  void meet_edge(int a, int b) {
    const Vec3 from = corners_[a], way = corners_[b] - from;
    const Vec2 start = in_cells(from), run = in_cells(corners_[b]) - start;
    // A crossing must be lower than both ends by this little, or an edge lying on even ground
    // would add a needless contact. A share of −1 means that none was found.
    double lowest = std::min(heights_[a], heights_[b]) - 0.0001, at = -1;
    const auto cross_lines = [&](double first, double change) {
      // An edge running along these lines has no single crossing, and the division below would
      // blow up.
      if (std::abs(change) < 1e-9) return;
      const double low = std::min(first, first + change), high = std::max(first, first + change);
      for (double line = std::ceil(low); line <= high; ++line) {
        // From 2.4 with a change of 1.2 the only line is 3, at a share of 0.6 / 1.2 = 0.5. Run
        // backwards, both signs turn and the share still counts from the first end.
        const double share = (line - first) / change;
        const double height = height_above(from + way * share);
        if (height < lowest) lowest = height, at = share;
      }
    };
    cross_lines(start.x, run.x);
    cross_lines(start.y, run.y);
    // The diagonals of the cells, where x + z is a whole number.
    cross_lines(start.x + start.y, run.x + run.y);
    if (at < 0) return;
    // On the ridge itself the normal would be that of one side or the other, so it is averaged
    // from a little way off on both. The length is not zero here, since a crossing needs an edge
    // that runs across the grid.
    const Vec3 point = from + way * at, aside = way * (0.001 / length(way));
    add(point, normalized(normal_at(point - aside) + normal_at(point + aside)), lowest);
  }

  void meet_peaks(const Outline& solid, const Transform& pose, const Rect& area) {
    constexpr double BELOW = 100;  // far enough to start outside
    const FieldSurface::Cells cells = surface_->samples_in(area);
    const Transform back = pose.rigid_inverse();
    for (int z = cells.top; z <= cells.bottom; ++z) {
      for (int x = cells.left; x <= cells.right; ++x) {
        const Vec3 peak = field().point(x, z);
        // The ray is taken into the solid's frame, where its planes are. The pose is rigid, so
        // lengths stay as they are: an entry at 99.95 means that the underside is 0.05 below the
        // peak, and one at 100.01 that it is 0.01 above.
        const std::optional<RegionHit> hit =
            ray_region(back * (peak - UP * BELOW), back.direction(UP), solid.planes);
        if (!hit) continue;
        // Only faces that look clearly downwards count. One that is nearly upright tells little
        // about the height over the peak.
        if (pose.direction(hit->normal).y > -0.2) continue;
        // Off the ground, not off the face: a sloping nose that is about to pass over gentle
        // ground would be stopped by it as by a wall.
        add(peak + UP * (hit->entry - BELOW), slope_at(x, z), hit->entry - BELOW);
      }
    }
  }

  const FieldSurface* surface_ = nullptr;
  double reach_ = 0;
  std::vector<Vec3> corners_;
  std::vector<double> heights_;
};

// The few contacts that carry a body as well as all of them would: the deepest, then
// those that make the widest stand, near ones before those still far from the ground.
int choose(std::vector<Contact>& contacts, int most) {
  const auto prefer = [&](int place, auto&& value) {
    const auto better = [&](const Contact& a, const Contact& b) { return value(a) < value(b); };
    std::iter_swap(contacts.begin() + place,
                   std::max_element(contacts.begin() + place, contacts.end(), better));
  };
  const int count = std::min(most, int(contacts.size()));
  for (int i = 0; i < count; ++i) {
    prefer(i, [&](const Contact& contact) {
      // The first pick has no distance to weigh, so the gap alone decides. Later ones score by the
      // distance to the nearest contact already chosen.
      double room = i == 0 ? 0 : INF;
      for (int k = 0; k < i; ++k) room = std::min(room, distance(contact.point, contacts[k].point));
      // A point 1 away with a gap of 0.02 scores 1 − 0.08 = 0.92 and loses to a touching one 0.95
      // away. Depths beyond 0.01 all count the same, so a deep point does not outweigh a wide
      // stand.
      return room - 4 * std::max(contact.gap, -0.01);
    });
  }
  return count;
}

// One compound against one height field: one set of contacts for all its solids.
class FieldContact : public btActivatingCollisionAlgorithm {
 public:
  FieldContact(const btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* first,
               const btCollisionObjectWrapper* second, bool swapped)
      : btActivatingCollisionAlgorithm(info, first, second), swapped_(swapped) {
    const btCollisionObject* body = (swapped ? second : first)->getCollisionObject();
    const btCollisionObject* ground = (swapped ? first : second)->getCollisionObject();
    // The body is always first and the ground second, whatever order Bullet gave. The normals in
    // report() rely on it, as Bullet wants them to point from the second to the first.
    contacts_ = m_dispatcher->getNewManifold(body, ground);
  }
  ~FieldContact() override { m_dispatcher->releaseManifold(contacts_); }

  void processCollision(const btCollisionObjectWrapper* first, const btCollisionObjectWrapper* second,
                        const btDispatcherInfo& info, btManifoldResult*) override {
    const btCollisionObjectWrapper& body = *(swapped_ ? second : first);
    const btCollisionObjectWrapper& ground = *(swapped_ ? first : second);
    const auto& solids = static_cast<const btCompoundShape&>(*body.getCollisionShape());
    const auto& surface = static_cast<const FieldSurface&>(*ground.getCollisionShape());
    // At a speed of 6 without spin and steps of 1/60, this is 0.02 + 0.1 = 0.12.
    const double reach = NEAR + way_ahead(*body.getCollisionObject(), solids) * info.m_timeStep;
    landing_.start(surface, reach);
    // A compound without shapes has no root in its tree, which meet() reads. start() has already
    // emptied the contacts, so such a body ends up with none.
    if (solids.getNumChildShapes() > 0) {
      const Transform to_ground = from_bullet(ground.getWorldTransform()).rigid_inverse();
      meet(solids, surface, to_ground * from_bullet(body.getWorldTransform()), reach);
    }
    // The set is built anew each time, so points from the last step do not linger. As choose()
    // returns no more than the manifold holds, none has to push out another.
    contacts_->clearManifold();
    const int count = choose(landing_.contacts, MANIFOLD_CACHE_SIZE);
    for (int i = 0; i < count; ++i)
      report(landing_.contacts[i], *body.getCollisionObject(), *ground.getCollisionObject());
  }

  btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&,
                                 btManifoldResult*) override {
    // Reports no hit before the end of the step; fast bodies are met by the longer reach instead.
    return 1;
  }
  void getAllContactManifolds(btManifoldArray& list) override { list.push_back(contacts_); }

 private:
  static constexpr double NEAR = 0.02;
  // A field that stands as a wall pushes back at the height of the centre of mass, and nothing rubs on
  // it: nobody climbs it or is tipped over by it.
  static constexpr btScalar UPRIGHT = 0.1f;  // cosine

  // How far a point of the body can come in a second: contacts are looked for as far
  // ahead as the next step may take it.
  static double way_ahead(const btCollisionObject& object, const btCompoundShape& solids) {
    const auto& body = static_cast<const btRigidBody&>(object);
    btVector3 center;
    btScalar radius;
    solids.getBoundingSphere(center, radius);
    // Spin moves a point by its distance from the body's origin, which is at most the sphere's
    // radius plus the offset of its centre. With speed 3, spin 2, radius 0.5 and offset 0.5 that
    // makes 3 + 2 · 1 = 5.
    return body.getLinearVelocity().length() +
           body.getAngularVelocity().length() * (radius + center.length());
  }

  void meet(const btCompoundShape& solids, const FieldSurface& surface, const Transform& pose, double reach) {
    // Needs a compound built with its tree of boxes; the boxes of the single shapes are read from
    // the same tree below.
    const btDbvtVolume& all = solids.getDynamicAabbTree()->m_root->volume;
    const Box box = transformed(Box{from_bullet(all.Mins()), from_bullet(all.Maxs())}, pose);
    const double top = surface.highest({{box.low.x, box.low.z}, {box.high.x, box.high.z}}) + reach;
    if (box.low.y > top) return;
    const Vec3 up{pose.basis[0].y, pose.basis[1].y, pose.basis[2].y};  // in the body's frame
    for (int i = 0; i < solids.getNumChildShapes(); ++i) {
      const btCompoundShapeChild& child = const_cast<btCompoundShape&>(solids).getChildList()[i];
      const Vec3 low = from_bullet(child.m_node->volume.Mins()),
                 high = from_bullet(child.m_node->volume.Maxs());
      // The lowest point of the turned box, without turning its eight corners: the height of its
      // centre less its half size along `up`. With up (0.6, 0.8, 0), a box from −1 to 1 on each
      // axis and the origin at 2, it is 2 − 1.4 = 0.6.
      const double lowest = pose.origin.y + dot(up, low + high) / 2 - dot(abs(up), high - low) / 2;
      if (lowest > top) continue;
      // Each child shape must carry its Form as user pointer, since the cast cannot check it.
      const Form& form = *static_cast<const Form*>(child.m_childShape->getUserPointer());
      landing_.meet(form.outline, pose * from_bullet(child.m_transform));
    }
  }

  void report(const Contact& contact, const btCollisionObject& body, const btCollisionObject& ground) {
    const btTransform& frame = ground.getWorldTransform();
    const btVector3 normal = frame.getBasis() * to_bullet(contact.normal),
                    low = frame * to_bullet(contact.point);
    const btVector3 high = low + normal * btScalar(contact.gap);
    btManifoldPoint point(body.getWorldTransform().invXform(high), to_bullet(contact.point), normal,
                          btScalar(contact.gap));
    // The constructor takes the local positions only, and Bullet's solver works from those in the
    // world.
    point.m_positionWorldOnA = high;
    point.m_positionWorldOnB = low;
    point.m_combinedFriction = btManifoldResult::calculateCombinedFriction(&body, &ground);
    // This is the cosine between the ground's up and the world's: 0 for a field turned by 90
    // degrees, and about 0.17 at 80, which still counts as ground with friction. Without abs(), a
    // field turned upside down would pass for a wall.
    if (std::abs(frame.getBasis()[1].y()) < UPRIGHT) {
      point.m_positionWorldOnA.setY(body.getWorldTransform().getOrigin().y());
      point.m_positionWorldOnB.setY(point.m_positionWorldOnA.y());
      point.m_combinedFriction = 0;
    }
    contacts_->addManifoldPoint(point);
  }

  btPersistentManifold* contacts_;
  Landing landing_;
  bool swapped_;
};

struct MakeFieldContact : btCollisionAlgorithmCreateFunc {
  explicit MakeFieldContact(bool swapped) { m_swapped = swapped; }
  btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                 const btCollisionObjectWrapper* first,
                                                 const btCollisionObjectWrapper* second) override {
    // Built in the dispatcher's own memory, because Bullet ends an algorithm by calling its
    // destructor and handing the place back to the dispatcher.
    void* place = info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(FieldContact));
    return new (place) FieldContact(info, first, second, m_swapped);
  }
};

}  // namespace

void add_field_contacts(btCollisionDispatcher& dispatcher) {
  // The dispatcher keeps only the pointers, so these must outlive it. They hold nothing but the
  // flag, so several dispatchers can share them. Both orders are registered, as either shape may
  // come first in a pair.
  static MakeFieldContact straight(false), swapped(true);
  dispatcher.registerCollisionCreateFunc(COMPOUND_SHAPE_PROXYTYPE, TERRAIN_SHAPE_PROXYTYPE, &straight);
  dispatcher.registerCollisionCreateFunc(TERRAIN_SHAPE_PROXYTYPE, COMPOUND_SHAPE_PROXYTYPE, &swapped);
}

}  // namespace tess::bullet
