// Wherever one drives, one sees one's own vehicle.

#include <gtest/gtest.h>

#include "combat/orbit_camera.hpp"
#include "engine/physics/world.hpp"
#include "engine/ui/stage.hpp"
#include "ground/surfaces.hpp"
#include "maps/border_town.hpp"
#include "maps/greybay_district.hpp"
#include "maps/proving_ground.hpp"
#include "maps/shattered_frontline.hpp"
#include "support/drawn_map.hpp"

namespace tess {
namespace {

// Every run gets a fresh fixture, and so a stage and tree of its own, with one map name as its
// parameter.
class Views : public testing::TestWithParam<const char*> {
 protected:
  Battlefield& load() {
    const std::string name = GetParam();
    Node& top = stage.tree().top();
    if (name == "range") return top.add<ProvingGround>();
    if (name == "town") return top.add<BorderTown>("", TownPlan::load());
    if (name == "city") return top.add<GreybayDistrict>("", CityPlan::load());
    // A name that matches none of those above, such as "front", ends up here.
    return top.add<ShatteredFrontline>("", FrontPlan::load());
  }
  Stage stage;
};

// The share of its corners that nothing drawn hides.
double share_seen(const Vec3& eye, const Transform& vehicle, const Vec3& size) {
  RayHit hit;
  int seen = 0;
  // A box has eight corners, so the result moves in steps of 0.125. A corner counts as seen when
  // the ray from the eye to it meets nothing.
  const auto corners = Box::around({}, size).corners();
  for (const Vec3& corner : corners)
    seen += !World::current().cast({.from = eye, .to = vehicle * corner, .mask = DRAWN, .back_faces = false},
                                   hit);
  return double(seen) / double(corners.size());
}

TEST_P(Views, ShowTheOwnVehicleBesideEveryHouse) {
  constexpr double APART = 8, TURN = 15;                // m, °
  constexpr Vec3 ROOM(3.6, 1.6, 7), HULL(2.6, 1, 5.2);  // that it needs; of which one should see something
  Battlefield& map = load();
  make_solid(map, [](const MaterialRef& look) {  // but for what gives way
    return !look || (look->mixing == Material::Mixing::OPAQUE &&
                     !(look->effect && look->effect->find("watched") >= 0));
  });
  Node3D& vehicle = map.add<Node3D>("Vehicle");
  OrbitCamera& camera = map.add<OrbitCamera>();
  int views = 0, hidden = 0;
  for (double x = map.bounds.low.x + 3; x < map.bounds.high.x; x += APART) {
    for (double z = map.bounds.low.y + 3; z < map.bounds.high.y; z += APART) {
      const Vec3 place = map.on_ground({x, z}) + UP;
      for (double yaw = 0; yaw < 360; yaw += TURN) {
        const Transform pose = pose_at(place, {0, yaw, 0});
        // Poses in which the vehicle would not fit are passed over before they count as views.
        if (World::current().in_box(ROOM, pose.moved(0.5 * UP), Layers::SUPPORT, map.soil)) continue;
        vehicle.set_pose(pose);
        // The camera takes its place from the vehicle, so this has to come after set_pose and
        // before its position is read below.
        camera.follow(vehicle, HULL.z);  // looks from behind
        ++views;
        // One visible corner gives 0.125 and fails, two give 0.25 and pass.
        if (share_seen(camera.world_position(), pose.moved(0.7 * UP), HULL) > 0.2) continue;
        ++hidden;
        // ADD_FAILURE does not end the test, so one run lists every hidden pose.
        ADD_FAILURE() << "at " << x << ", " << z << " with " << yaw << "°";
      }
    }
  }
  // Guards against passing because hardly any pose was tried. With 24 headings per place, it takes
  // at least 209 places to get beyond 5000.
  EXPECT_GT(views, 5000);
  EXPECT_EQ(hidden, 0);
}

INSTANTIATE_TEST_SUITE_P(Maps, Views, testing::Values("range", "town", "city", "front"),
                         [](const auto& map) { return std::string(map.param); });

}  // namespace
}  // namespace tess
