// One fixed step of a battle: six vehicle-like bodies of 300 shapes lie on rolling ground
// and 540 ground rays; once with Bullet alone and once through our own room, where 60
// shapes of each vehicle turn as well.

#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>

#include "engine/physics/rigid_body.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"

using namespace tess;

namespace {

constexpr int VEHICLES = 6, SHAPES = 300, RAYS = 540, TURNING = 60, SAMPLES = 129, SETTLING = 300;

struct Plate {
  Vec3 size;
  Transform pose;
};

std::vector<Plate> plates() {
  std::vector<Plate> list;
  for (int i = 0; i < SHAPES; ++i) {
    // Integer divisions lay out 6 plates across, 10 along and 5 layers: plate 299 gets column 5,
    // row 9 and layer 4, which is {1.25, 1.7, 2.7}.
    const Vec3 place{i % 6 * 0.5 - 1.25, 0.5 + i / 60 * 0.3, i / 6 % 10 * 0.6 - 2.7};
    list.push_back({{0.5, 0.02, 0.6}, pose_at(place, {15.0 * i, 40.0 * i, 0})});
  }
  return list;
}

std::vector<float> hills() {
  std::vector<float> heights;
  for (int z = 0; z < SAMPLES; ++z)
    for (int x = 0; x < SAMPLES; ++x)
      heights.push_back(float(0.2 * std::sin(x * 0.3) + 0.2 * std::cos(z * 0.2)));
  return heights;
}

Vec3 start(int vehicle) {
  return {vehicle * 12.0 - 30, 0.3, 5};
}
Vec3 probe(int ray) {
  // Each vehicle gets 90 rays, 45 on either side at x ±1.5. Along z they stand 0.12 m apart, from
  // −2.7 to 44 · 0.12 − 2.7 = 2.58.
  return start(ray % VEHICLES) + Vec3{ray / 6 % 2 * 3 - 1.5, 0, ray / 12 * 0.12 - 2.7};
}

void bullet_alone(benchmark::State& state) {
  btDefaultCollisionConfiguration configuration;
  btCollisionDispatcher dispatcher(&configuration);
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
  const auto heights = hills();
  // Bullet keeps the pointer to the heights and does not copy them, so the vector must outlive the
  // shape. It also centres the shape between the two bounds; with −0.4 and 0.4 the heights stay
  // where they are.
  btHeightfieldTerrainShape ground(SAMPLES, SAMPLES, heights.data(), 1, -0.4f, 0.4f, 1, PHY_FLOAT, false);
  btRigidBody terrain(0, nullptr, &ground);
  world.addRigidBody(&terrain);
  std::vector<std::unique_ptr<btCollisionShape>> shapes;
  std::vector<std::unique_ptr<btRigidBody>> bodies;
  world.setGravity(btVector3(0, -9.81f, 0));
  for (int i = 0; i < VEHICLES; ++i) {
    auto* all = new btCompoundShape;
    shapes.emplace_back(all);
    for (const Plate& plate : plates()) {
      // Bullet takes half sizes: these are half of the 0.5, 0.02 and 0.6 of a plate.
      auto* box = new btBoxShape(btVector3(0.25f, 0.01f, 0.3f));
      box->setMargin(0.001f);
      shapes.emplace_back(box);
      const auto& [b, o] = plate.pose;
      // The basis is indexed by column, whereas this constructor reads row by row.
      const btMatrix3x3 turn(b[0].x, b[1].x, b[2].x, b[0].y, b[1].y, b[2].y, b[0].z, b[1].z, b[2].z);
      all->addChildShape(btTransform(turn, btVector3(o.x, o.y, o.z)), box);
    }
    // The inertia is given outright and not calculated from the 300 children.
    bodies.push_back(std::make_unique<btRigidBody>(20000, nullptr, all, btVector3(40000, 50000, 20000)));
    bodies.back()->setWorldTransform(
        btTransform(btQuaternion::getIdentity(), btVector3(start(i).x, start(i).y, 5)));
    // A body that falls asleep would take its work out of the measured steps.
    bodies.back()->setActivationState(DISABLE_DEACTIVATION);
    world.addRigidBody(bodies.back().get());
  }
  // With 0 substeps allowed Bullet makes one step of just the time given. The vehicles come to
  // rest here, outside the measured loop.
  for (int i = 0; i < SETTLING; ++i) world.stepSimulation(1 / 60.0f, 0);
  for (auto _ : state) {
    world.stepSimulation(1 / 60.0f, 0);
    for (int i = 0; i < RAYS; ++i) {
      const Vec3 p = probe(i);
      const btVector3 from(p.x, p.y, p.z), to(p.x, p.y - 5, p.z);
      btCollisionWorld::ClosestRayResultCallback result(from, to);
      // Bullet puts bodies without mass into this group by itself, so the rays see the ground and
      // pass through the vehicles.
      result.m_collisionFilterMask = btBroadphaseProxy::StaticFilter;
      world.rayTest(from, to, result);
      benchmark::DoNotOptimize(result.hasHit());
    }
  }
  // The world was declared before the bodies and is destroyed after them, so it must let go of
  // them first.
  for (auto& body : bodies) world.removeRigidBody(body.get());
  world.removeRigidBody(&terrain);
}

void our_step(benchmark::State& state) {
  SceneTree tree;
  // The division of whole numbers gives −64, so the 129 samples span −64 to 64, as in the ground
  // that Bullet centres.
  tree.add<StaticBody>().add_shape(Shape::field({Vec2{-SAMPLES / 2}, Vec2{1}, SAMPLES, SAMPLES, hills()}));
  std::vector<RigidBody*> bodies;
  const auto list = plates();
  for (int i = 0; i < VEHICLES; ++i) {
    auto body = std::make_unique<RigidBody>();
    for (const Plate& plate : list) body->add_shape(Shape::box(plate.size), plate.pose);
    body->set_mass(20'000);
    body->set_can_sleep(false);
    body->set_layer(2);
    body->set_position(start(i));
    bodies.push_back(&tree.top().add(std::move(body)));
  }
  Ray ray;
  RayHit hit;
  const Transform turn = pose_at({}, {0, 1, 0});
  for (int i = 0; i < SETTLING; ++i) World::current().step(SceneTree::STEP);
  for (auto _ : state) {
    for (RigidBody* body : bodies) {
      for (int i = 0; i < state.range(0); ++i) {
        // Takes every fifth plate, 300 / 60, up to index 295. More turning plates than TURNING
        // would run past the end.
        Collider& plate = *body->colliders()[i * (SHAPES / TURNING)];
        // Adds 1° about the vehicle's upright axis to the present pose; the origin is kept, so a
        // plate turns on the spot.
        plate.set_pose({turn.basis * plate.pose().basis, plate.pose().origin});
      }
    }
    World::current().step(SceneTree::STEP);
    for (int i = 0; i < RAYS; ++i) {
      ray.from = probe(i);
      ray.to = ray.from - UP * 5.0;
      benchmark::DoNotOptimize(World::current().cast(ray, hit));
    }
  }
}

}  // namespace

BENCHMARK(bullet_alone)->Unit(benchmark::kMicrosecond);
// With 0 turning the work compares to that of Bullet alone; the second run adds the cost of moving
// shapes.
BENCHMARK(our_step)->ArgName("turning")->Arg(0)->Arg(TURNING)->Unit(benchmark::kMicrosecond);
