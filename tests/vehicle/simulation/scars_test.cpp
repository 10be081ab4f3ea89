/*
 * Checks what hits, fires and destruction leave on a vehicle's skin. Range places one sample
 * vehicle in a Field and freezes it. A test finds a plate with layer(), leaves marks on it through
 * armor.mark(), and runs whole steps before triangles() counts what was drawn under a node name.
 * Apertures, burns and the wreck's finish are read straight from the skin's material.
 */
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

struct Range : Field {
  // The Field base is built before this member, so place() already has a tree to work with.
  Vehicle& vehicle;
  explicit Range(std::string_view stem) : vehicle(place(sample(stem))) { vehicle.set_frozen(true); }

  // The first layer that a line from the right meets at a height and a length in the vehicle.
  PathLayer layer(double y, double z) const {
    const Transform& stands = vehicle.world();
    // The line starts 12 to the right in the vehicle's own axes and runs 24 to its left, so it
    // crosses the whole hull.
    const auto layers = vehicle.armor.path(stands * Vec3(12, y, z), -stands.basis[0], 24);
    for (const PathLayer& one : layers)
      if (one.structure && one.host == 0) return one;
    // ASSERT_ macros can't be used in a function that returns a value, so the test goes on with an
    // empty layer.
    ADD_FAILURE() << "no hull at " << y << ", " << z;
    return {};
  }
  int triangles(std::string_view name) const {
    int sum = 0;
    for (const MeshNode* node : vehicle.below<MeshNode>(name))
      if (node->mesh) sum += int(node->mesh->surface(0).corner_count()) / 3;
    return sum;
  }
};

TEST(Scars, AreDrawnAFewAFrame) {
  constexpr int EACH = 15 * 7;
  Range range("offensive_tank");
  const PathLayer wall = range.layer(0.2, 0);
  const ArmorMark dent{.caliber = 30, .heading = -RIGHT}, bullet{.caliber = 7.62, .heading = -RIGHT};
  // Forty dents are waiting before the first frame. Twelve are drawn in each of the first two,
  // then eight more fill the limit of 32.
  for (int i = 0; i < 40; ++i) range.vehicle.armor.mark(wall, dent);
  std::vector<int> drawn;
  for (int i = 0; i < 4; ++i) {
    range.run(SceneTree::STEP);
    drawn.push_back(range.triangles("Impact") / EACH);
  }
  EXPECT_EQ(drawn, (std::vector{12, 24, 32, 32})) << "the eight oldest gave way";
  for (const int all : {33, 33, 33, 34}) {  // one bullet in three
    range.vehicle.armor.mark(wall, bullet);
    range.run(SceneTree::STEP);
    EXPECT_EQ(range.triangles("Impact") / EACH, all);
  }
  // However many dents follow, here 96 with a frame for each, the total stays within 72.
  for (int i = 0; i < 4 * 24; ++i) {
    range.vehicle.armor.mark(wall, dent);
    range.run(SceneTree::STEP);
  }
  EXPECT_LE(range.triangles("Impact") / EACH, 72);
}

TEST(Scars, OpenTheShellWhereRoundsWentThrough) {
  Range range("offensive_tank");
  const auto* skin = armor_skin(range.vehicle.body, 0);
  const MaterialRef before = skin->material;
  // Taken before any round, this copy must keep its closed state while a new query at the same
  // place reports the opening.
  const PathLayer first = range.layer(0.2, -0.9);
  // Thirteen holes run from -0.9 to -0.9 + 12 * 0.15 = 0.9, one more than the material has room
  // for.
  for (int i = 0; i < 13; ++i)
    range.vehicle.armor.mark(range.layer(0.2, -0.9 + 0.15 * i),
                             {.caliber = 100, .heading = -RIGHT, .penetrated = true});
  ASSERT_NE(skin->material, before);
  EXPECT_TRUE(LiveryArt::is_scarred(skin->material));
  EXPECT_EQ(std::get<int>(skin->material->get("aperture_count")), 12);
  const auto holes = std::get<std::vector<Vec4>>(skin->material->get("apertures"));
  EXPECT_NEAR(holes[0].z, 0.9, 1e-6) << "the last one took the place of the first";
  // The fourth component is a square, hence the root: a little under half of the 100 mm calibre.
  EXPECT_NEAR(std::sqrt(holes[1].w), 0.04756, 1e-5);
  EXPECT_TRUE(range.layer(0.2, -0.9).opening) << "though it still lets rounds through";
  EXPECT_EQ(first.opening, false);
  // Two steps, as thirteen marks are more than the twelve seen drawn in one frame above.
  range.run(2 * SceneTree::STEP);
  constexpr int RING = 15 * 6, CORE = 15;
  EXPECT_EQ(range.triangles("Penetration"), 14 * RING + CORE) << "the first is black now, not whole";
}

TEST(Scars, ShowFiresAndTheEnd) {
  Range range("security_tank_a");
  Vehicle& vehicle = range.vehicle;
  const Vec3 point = vehicle.world_position();
  // Both helpers look the material up anew at each call, since a mark may have replaced it.
  const auto paint = [&] { return armor_skin(vehicle.body, 0)->material; };
  const auto spots = [&] { return std::get<std::vector<Vec4>>(paint()->get("burn_spots")); };
  vehicle.model.scorch(point, 0.33, 1);
  EXPECT_NEAR(spots()[0].w, 0.48 * 0.33, 1e-9) << "another body burns";
  vehicle.model.scorch(point + RIGHT * 0.3, 0.75, 0);
  EXPECT_NEAR(spots()[0].w, 0.75, 1e-9);
  EXPECT_NEAR(spots()[1].w, 0, 1e-9) << "it is the same fire";
  vehicle.damage.destroy(WreckReason::STRUCTURE, point);
  EXPECT_EQ(std::get<double>(paint()->get("wreck_finish")), 0.6);
}

TEST(Scars, BlowALidOff) {
  // The first sample with a cover to lose decides the test; the others are not tried.
  for (const Samples::Sample& one : Samples::SAMPLES) {
    Range range(one.stem);
    Vehicle& vehicle = range.vehicle;
    const int device = vehicle.model.burst_cover(vehicle.world_position());
    if (device < 0) continue;
    const auto* lid = vehicle.below<RigidBody>("Separated")[0]->first<MeshNode>();
    const auto gone = [](const ArmorSurface& face) { return face.separated; };
    const auto face = std::ranges::find_if(vehicle.armor.surfaces(), gone);
    ASSERT_NE(face, vehicle.armor.surfaces().end());
    EXPECT_EQ(face->anchor, lid);
    // A cover that is gone can't be blown off again, though another device may answer.
    EXPECT_NE(vehicle.model.burst_cover(vehicle.world_position()), device);
    return;
  }
  GTEST_SKIP() << "no sample has such a device";
}

}  // namespace
}  // namespace tess
