/*
 * Checks smoke launchers from their records to their clouds. Records are configured, laid out as
 * tubes, mirrored and validated, and the profiles of their groups are edited, pruned and used to
 * choose tubes. Later tests dress whole vehicles, take each launch from a muzzle's world pose and
 * follow the grenade to where its cloud will stand. Lengths are in metres and yaws in degrees, and
 * the vehicle's left is negative x.
 */
#include "vehicle/outside/smoke.hpp"

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

Dict launcher(int id, std::initializer_list<std::pair<Key, Value>> changes = {}) {
  Dict part{{"type", Smoke::KIND}, {"id", id}};
  // configure() fills in the defaults and returns the nested smoke record, so the changes land
  // there and not in the part itself.
  Smoke::configure(part).merge(Dict(changes));
  return part;
}

TEST(Smoke, SetsTubesInRowsAndFans) {
  const auto row = Smoke::arrangement(launcher(1));
  ASSERT_EQ(row.size(), 4u);
  EXPECT_NEAR(row[0].point.x, -0.273, 1e-9);
  EXPECT_NEAR(row[3].point.x, 0.273, 1e-9);
  EXPECT_DOUBLE_EQ(row[0].yaw, -11);
  // The fan of 22 degrees is shared out over the 3 steps between 4 tubes: -11, -3.67, 3.67 and 11.
  EXPECT_NEAR(row[1].yaw, -11 / 3.0, 1e-9);
  EXPECT_LT(distance(Smoke::dimensions(launcher(1)), Vec3(0.716, 0.35, 0.45)), 1e-9);
  EXPECT_NEAR(Smoke::mass(launcher(1)), 15.7, 1e-9);

  const auto rows = Smoke::arrangement(launcher(1, {{"count", 5}, {"arrangement", 1}}));
  // Five tubes make a row of three and a row of two above it. Both are centred with 0.182 between
  // tubes, so the upper one starts at -0.091.
  EXPECT_NEAR(rows[2].point.x, 0.182, 1e-9);
  EXPECT_NEAR(rows[3].point.x, -0.091, 1e-9);
  EXPECT_NEAR(rows[3].point.y, 0.299, 1e-9);

  const auto one = Smoke::arrangement(launcher(1, {{"count", 1}, {"pattern", 2}}));
  // A lone tube has no steps to share the fan over and must point straight ahead.
  EXPECT_EQ(one[0].yaw, 0);
  EXPECT_EQ(one[0].point.z, 0);

  Dict trimmed = launcher(1, {{"pattern", 3}});
  Smoke::ensure_trim(trimmed.dict("smoke"), 2).set(1, -0.5);
  Smoke::ensure_trim(trimmed.dict("smoke"), 2).set(5, false);
  EXPECT_TRUE(Smoke::valid_part(trimmed));
  EXPECT_EQ(Smoke::arrangement(trimmed)[2].point.y, 0.09);
  // Entry 5 of a trim set to false leaves the tube empty: all 4 tubes count, but only 3 grenades.
  EXPECT_NEAR(Smoke::mass(trimmed), 3.7 + 4 * 3.1 + 3 * 0.58, 1e-9);
}

TEST(Smoke, MirrorsALauncher) {
  Dict source = launcher(3, {{"pattern", 2}, {"azimuth", 20}, {"bank", 1}, {"name", "前组"}});
  Smoke::ensure_trim(source.dict("smoke"), 0).set(0, 0.1);
  Dict copy = source.copy();
  Smoke::mirror_config(source, copy);
  EXPECT_EQ(copy.dict("smoke").real("azimuth"), -20);
  EXPECT_EQ(copy.dict("smoke").whole("bank"), 2);
  const auto tubes = Smoke::arrangement(source), twins = Smoke::arrangement(copy);
  // Tubes keep their numbers when mirrored, so tube i must be the mirror image of tube i and not
  // of the one at the other end.
  for (std::size_t i = 0; i < tubes.size(); ++i) {
    EXPECT_NEAR(twins[i].point.x, -tubes[i].point.x, 1e-12);
    EXPECT_NEAR(twins[i].point.z, tubes[i].point.z, 1e-12);
    EXPECT_NEAR(twins[i].yaw, -tubes[i].yaw, 1e-12);
  }
  // Where no bank is chosen, the position decides: 1 on the left and 3 near the middle. The copy
  // has bank 2 of its own, so its position doesn't matter.
  EXPECT_EQ(Smoke::bank(launcher(1), -0.2), 1);
  EXPECT_EQ(Smoke::bank(launcher(1), 0.05), 3);
  EXPECT_EQ(Smoke::bank(copy, -0.2), 2);
  EXPECT_EQ(Smoke::group_name(launcher(7)), "发射组 07");
  EXPECT_EQ(Smoke::group_name(copy), "前组 · 03");
}

TEST(Smoke, RefusesBrokenRecords) {
  EXPECT_TRUE(Smoke::valid_part(launcher(99'999'999)));
  // One bad value at a time. Numbers don't pass for flags, neither 0 for mirrored nor the 1 that
  // ends a tube's trim.
  for (const auto& [key, value] : {std::pair<const char*, Value>{"count", 17},
                                   {"count", 2.5},
                                   {"fan", 121},
                                   {"group", 0},
                                   {"mirrored", 0},
                                   {"name", "一二三四五六七八九十一二三四五六七八九"},
                                   {"tubes", Array{Array{0, 0, 0, 0, 0, 1}}}})
    EXPECT_FALSE(Smoke::valid_part(launcher(1, {{key, value}}))) << key;

  const auto valid = [](const Dict& profile) {
    return Smoke::valid_profiles(Dict{{"2", profile}}, {launcher(1), launcher(2)});
  };
  const Dict profile = Smoke::profile({}, 2);
  EXPECT_TRUE(valid(profile));
  const auto changed = [&](const char* key, const Value& value) {
    Dict other = profile.copy();
    other.set(key, value);
    return other;
  };
  EXPECT_TRUE(valid(changed("single", Smoke::RIGHT_ONLY)));
  EXPECT_FALSE(valid(changed("single", -1)));
  // A step may name launcher 5 although only 1 and 2 are given. The tube number is checked, and 15
  // is the last.
  EXPECT_TRUE(valid(changed("steps", Array{Dict{{"delay", 0.15}, {"tubes", Array{Array{5, 15}}}}})));
  EXPECT_FALSE(valid(changed("steps", Array{Dict{{"delay", 0.1}, {"tubes", Array()}}})));
  EXPECT_FALSE(valid(changed("steps", Array{Dict{{"delay", 1}, {"tubes", Array{Array{5, 16}}}}})));
  EXPECT_FALSE(Smoke::valid_profiles(Dict{{"13", profile}}, {}));
  // Two launchers with one id are refused even without a profile, since steps refer to launchers
  // by id.
  EXPECT_FALSE(Smoke::valid_profiles(Dict(), {launcher(4), launcher(4)}));
}

TEST(Smoke, ForgetsLaunchersThatLeftTheirGroup) {
  const auto ref = [](int id, int tube) { return Array{id, tube}; };
  Dict design{{"accessories", Array{launcher(1), launcher(2, {{"group", 2}}), launcher(3, {{"count", 2}})}}};
  Dict profile = Smoke::edit_profile(design, 1);
  profile.set("single", 2);
  // Launcher 3 has only tubes 0 and 1, there is no launcher 9, and launcher 2 belongs to another
  // group, so only 1.3 can stay.
  profile.set("steps", Array{Dict{{"tubes", Array{ref(1, 3), ref(3, 2), ref(9, 0)}}},
                             Dict{{"tubes", Array()}}, Dict{{"tubes", Array{ref(2, 0)}}}});
  Smoke::edit_profile(design, 2).set("single", Smoke::LEFT_ONLY);
  Smoke::prune(design);
  EXPECT_EQ(profile.whole("single"), 0);
  // A step that was empty before stays, but one that lost all its tubes goes. The profile is a
  // handle onto the design, so it shows what prune() did.
  EXPECT_EQ(profile["steps"], Value(Array{Dict{{"tubes", Array{ref(1, 3)}}}, Dict{{"tubes", Array()}}}));
  EXPECT_EQ(Smoke::profile(design, 2).whole("single"), Smoke::LEFT_ONLY);
}

TEST(Smoke, ChoosesTubes) {
  using Smoke::Mode;
  // Each entry holds the launcher's id, the tube and the bank.
  const std::vector<Smoke::TubeRef> ready{{5, 0, 1}, {5, 1, 1}, {6, 1, 2}, {7, 0, 3}};
  const auto chosen = [&](std::span<const Smoke::TubeRef> from, Mode mode, int requested = 0, int bank = 1) {
    std::string text;
    for (const auto& tube : Smoke::choose(from, mode, requested, 9, bank))
      text += std::to_string(tube.id) + "." + std::to_string(tube.tube) + " ";
    return text;
  };
  EXPECT_EQ(chosen(ready, Mode::PAIR), "5.0 ");
  // A pair is the same tube number in banks 1 and 2. 5.0 found no 6.0 above and went alone, while
  // 5.1 finds 6.1.
  EXPECT_EQ(chosen(std::span(ready).subspan(1), Mode::PAIR), "5.1 6.1 ");
  EXPECT_EQ(chosen(std::span(ready).subspan(3), Mode::PAIR), "7.0 ");
  EXPECT_EQ(chosen(ready, Mode::ALTERNATE, 0, 2), "6.1 ");
  // Bank 2 has nothing ready here, so the first ready tube of another bank is taken.
  EXPECT_EQ(chosen(std::span(ready).first(2), Mode::ALTERNATE, 0, 2), "5.0 ");
  EXPECT_EQ(chosen(ready, Mode::SINGLE, 7), "7.0 ");
  EXPECT_EQ(chosen(ready, Mode::SINGLE, Smoke::RIGHT_ONLY), "6.1 ");
  EXPECT_EQ(chosen(ready, Mode::SINGLE, 8), "");
  EXPECT_EQ(chosen(ready, Mode::BURST), chosen(ready, Mode::SALVO));
  // The tubes of a sequence come from the steps of its profile, not from here.
  EXPECT_EQ(chosen(ready, Mode::SEQUENCE), "");
  EXPECT_EQ(chosen({}, Mode::PAIR), "");
}

TEST(Smoke, CloudsGrowAndFade) {
  const Smoke::Cloud born = Smoke::state_at(0, {1, 2, 3}), grown = Smoke::state_at(5, {});
  EXPECT_EQ(born.center, Vec3(1, 2.35, 3));
  EXPECT_DOUBLE_EQ(born.density, 0.4);
  EXPECT_LT(distance(grown.radii, Vec3(6.4, 3.5, 5.8)), 1e-12);
  EXPECT_DOUBLE_EQ(grown.density, 1.06);
  // Density is past its height by now, and at 60 s the cloud is gone.
  EXPECT_NEAR(Smoke::state_at(50, {}).density, 0.7852, 1e-4);
  EXPECT_EQ(Smoke::state_at(60, {}).density, 0);
}

struct Armed {
  // Members are made in this order, which must stay: the body lives in the tree, the armour needs
  // the body, and the model needs both.
  SceneTree tree;
  VehicleBody& body;
  ArmorShell armor{body};
  VehicleModel& model;

  explicit Armed(const Dict& design)
      : body(tree.top().add(std::make_unique<VehicleBody>(std::make_shared<DesignContext>(design)))),
        model(VehicleModel::dress(body, armor, nullptr)) {}

  std::vector<Smoke::Launch> salvo() const {
    std::vector<Smoke::Launch> all;
    for (const auto& [id, launcher] : model.accessories.smoke_launchers)
      for (const auto& tube : launcher.model.tubes) all.push_back(Smoke::flight(tube.muzzle->world()));
    return all;
  }
};

// Whichever way a wall leans, its launchers fire away from it, as steeply as they are set.
TEST(Smoke, LaunchersFireAwayFromTheirWall) {
  for (const double roof : {0.0, 0.33}) {
    const Dict design = Design::blank();
    design.dict("hull").merge({{"roof", roof}, {"recess", 0.0}});
    const auto frames = Plate::frames(design);
    for (const int face : {2, 3, 4, 6}) {
      // Mounting writes into the design, so each face starts from a fresh copy. Otherwise
      // launchers would pile up and the salvo would exceed 4 tubes.
      Dict other = design.copy();
      const MountSpot spot = *Plate::nearest(*frames, {}, {.host = 0, .face = face});
      ASSERT_TRUE(Mounts::add_accessory(other, Smoke::KIND, spot));
      // The wall's outward normal without its upward part, so a leaning wall still gives a level
      // direction.
      const Vec3 away = normalized(slide(spot.frame->basis[2], UP));
      const Armed vehicle(other);
      ASSERT_EQ(vehicle.salvo().size(), 4u);
      for (const Smoke::Launch& grenade : vehicle.salvo()) {
        // Allows about 26 degrees to either side, enough for the fan's 11.
        EXPECT_GT(dot(normalized(slide(grenade.direction, UP)), away), 0.9) << roof << " face " << face;
        EXPECT_NEAR(degrees(std::asin(grenade.direction.y)), 31, 0.1) << roof << " face " << face;
      }
    }
  }
}

// Their clouds stand side by side between the vehicle and whoever is ahead.
TEST(Smoke, ScreensTheFrontOfSamples) {
  int armed = 0;
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    const Armed vehicle(Samples::read(sample.id)->design);
    std::vector<double> places;  // m to the right of the vehicle
    for (const auto& [from, direction, velocity] : vehicle.salvo()) {
      // Follows the flight in steps of 10 ms until the grenade is 1 m below the origin.
      double flown = 0;
      while (Smoke::ballistic(from, velocity, flown).y > -1) flown += 0.01;
      const Vec3 landed = Smoke::ballistic(from, velocity, flown);
      EXPECT_TRUE(landed.z < -17 && landed.z > -27) << sample.stem << ": " << -landed.z << " m ahead";
      places.push_back(landed.x);
    }
    if (places.empty()) continue;
    ++armed;
    std::ranges::sort(places);
    // The screen must reach past the middle by more than a cloud's radius on both sides.
    EXPECT_TRUE(places.front() < -Smoke::CLOUD_RADIUS && places.back() > Smoke::CLOUD_RADIUS);
    // Clouds touch at 2 radii between centres, so 1.8 makes neighbours overlap.
    for (std::size_t i = 1; i < places.size(); ++i)
      EXPECT_LT(places[i] - places[i - 1], 1.8 * Smoke::CLOUD_RADIUS) << sample.stem << " leaves a gap";
  }
  // Samples without launchers are skipped above, so this count keeps the test from passing on
  // nothing. It changes with the samples.
  EXPECT_EQ(armed, 8);
}

// Muzzles point ahead and up.
TEST(Smoke, BuildsLaunchers) {
  Dict part = launcher(1, {{"azimuth", 90}, {"pattern", 2}});
  // The tube is still built, but its grenade is hidden.
  Smoke::ensure_trim(part.dict("smoke"), 1).set(5, false);
  Node3D root;
  const auto model = SmokeArt::build(root, part, UP, {}, {});
  ASSERT_EQ(model.tubes.size(), 4u);
  EXPECT_TRUE(model.tubes[0].round->visible());
  EXPECT_FALSE(model.tubes[1].round->visible());
  const Smoke::Launch left = Smoke::flight(model.tubes[0].muzzle->world()),
                      right = Smoke::flight(model.tubes[3].muzzle->world(), {0, 0, 5});
  EXPECT_NEAR(left.direction.y, std::sin(radians(31)), 1e-9);
  EXPECT_LT(left.direction.x, -0.8);  // turned to the left
  // The launcher faces sideways, so the two ends of its fan differ in the sign of z.
  EXPECT_NEAR(left.direction.z, -right.direction.z, 1e-9);
  // The vehicle's own velocity is added to that of the launch.
  EXPECT_NEAR(right.velocity.z, right.direction.z * Smoke::TRAVEL_SPEED + 5, 1e-9);
}

}  // namespace
}  // namespace tess
