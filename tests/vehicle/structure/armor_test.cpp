/*
 * Checks the plates of hulls and turrets: thickness, position, openings, weight, picking and
 * names. A Dict holds the design, and Armor's functions change it in place, even through a const
 * one, since its copies share their content. plated() gives a structure with 28 mm all round, and
 * two_plates() a pair of panels with known areas, so that weights and distances can be worked out
 * by hand.
 */
#include "vehicle/structure/armor.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

Dict plated(double growth = 0) {
  return {{"armor", 28.0}, {"plating", Armor::initial(28)}, {"growth", growth}};
}

TEST(Armor, GrowsInTheChosenDirection) {
  struct Case {
    double growth, outer, inner;
  };
  // A 40 mm plate in a 28 mm structure has 12 mm to spare. Growth 0 shares them, 6 outward and 6
  // inward; 1 puts all of them outside, 2 all inside. Outer minus inner is 0.04 m in all three.
  for (const Case& c : {Case{0, 0.006, -0.034}, Case{1, 0.012, -0.028}, Case{2, 0, -0.04}}) {
    const Dict hull = plated(c.growth);
    Armor::set_plate(hull, 4, 40);
    EXPECT_NEAR(Armor::offset(hull, 4, ArmorSide::OUTER), c.outer, 1e-12);
    EXPECT_NEAR(Armor::offset(hull, 4, ArmorSide::INNER), c.inner, 1e-12);
    EXPECT_EQ(Armor::thickness(hull, 5), 28);
  }
  // Without a plating entry the general armor value counts: 20 mm, all of it inward.
  const Dict bare{{"armor", 20.0}};
  EXPECT_NEAR(Armor::offset(bare, 3, ArmorSide::INNER), -0.02, 1e-12);
}

TEST(Armor, SetsEveryPlateOfAFreeStructure) {
  Dict hull = plated();
  // One face carries its own armor, the other has its values under its id in the properties. Only
  // the first number, the thickness, is replaced in both places.
  const Dict face{{"id", 1000}, {"armor", Array{12.0, 1.0, 2.0}}}, plain{{"id", 1001}};
  hull.set("engineering", Dict{{"properties", Dict{{"1001", Array{9.0, 1.0, 0.0}}}},
                               {"mesh", Dict{{"faces", Array{face, plain}}}}});
  Armor::set_uniform(hull, 50);
  EXPECT_EQ(face.array("armor"), (Array{50.0, 1.0, 2.0}));
  EXPECT_EQ(hull.dict("engineering").dict("properties").array("1001"), (Array{50.0, 1.0, 0.0}));
  // A face without values of its own must not be given any.
  EXPECT_FALSE(plain.has("armor"));
  EXPECT_EQ(Armor::thickness(hull, 10), 50);
}

TEST(Armor, TakesPlatesOutAndPutsThemBack) {
  Dict hull = plated();
  Armor::set_present(hull, 5, false);
  // Taking a plate out twice must list it once, or putting it back would leave an entry behind.
  Armor::set_present(hull, 5, false);
  EXPECT_EQ(hull.array("open_panels").size(), 1u);
  EXPECT_FALSE(Armor::present(hull, 5));
  EXPECT_TRUE(Armor::has_openings(hull));
  Armor::set_present(hull, 5, true);
  EXPECT_FALSE(hull.has("open_panels"));

  // In a free structure a face's own open flag counts as well, without any list.
  hull.set("engineering", Dict{{"mesh", Dict{{"faces", Array{Dict{{"open", true}}}}}}});
  EXPECT_TRUE(Armor::has_openings(hull));
}

// Two unit squares, one above the other, facing away from each other.
ArmorPanels two_plates() {
  return {{.face = 0, .panel = 0, .points = {{0, 1, 0}, {0, 1, 1}, {1, 1, 1}, {1, 1, 0}}, .normal = UP},
          {.face = 1, .panel = 1, .points = {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1}}, .normal = -UP}};
}

double total(const std::vector<MassSample>& samples) {
  double kg = 0;
  for (const MassSample& sample : samples) kg += sample.w;
  return kg;
}

TEST(Armor, ZonesHaveTheirOppositeOnes) {
  for (int zone = 0; zone < Armor::COUNT; ++zone) {
    EXPECT_EQ(Armor::opposite(Armor::opposite(zone)), zone);
    // A name with 左 (left) must belong to a zone whose opposite has 右 (right) in its name.
    const std::string name(Armor::names(false, zone)), other(Armor::names(false, Armor::opposite(zone)));
    EXPECT_EQ(name.find("左") != std::string::npos, other.find("右") != std::string::npos) << name;
  }
  EXPECT_EQ(Armor::opposite(-1), -1) << "a part without a zone keeps none";
}

TEST(Armor, WeighsTheShell) {
  const Dict hull = plated();
  // The moments are the centre times the volume, then the volume. Two slabs of 28 mm would make
  // 0.056 m³, but the shell has only 0.05, and that is what gets weighed.
  const Moments shell{Vec3(0.5, 0.5, 0.5) * 0.05, 0.05};  // less than both slabs: corners are shared
  EXPECT_EQ(Armor::source_moments(hull, two_plates(), shell).size(), 1u);
  EXPECT_NEAR(total(Armor::source_moments(hull, two_plates(), shell)), 0.05 * 7850, 1e-9);

  // A cast floor: lighter by half the shell's share.
  Armor::set_property(hull, Armor::FLOOR, Armor::MATERIAL, 1);
  // Both plates have the same area and thickness, so each takes half of the 0.05 m³, at its own
  // density.
  EXPECT_NEAR(total(Armor::source_moments(hull, two_plates(), shell)), 0.025 * (7850 + 7700), 1e-9);
  Armor::set_present(hull, 1, false);  // and none at all
  const auto samples = Armor::source_moments(hull, two_plates(), shell);
  ASSERT_EQ(samples.size(), 1u);
  EXPECT_NEAR(samples[0].w, 0.025 * 7850, 1e-9);
  // The weight acts in the middle of the 28 mm plate, 14 mm below its outer face.
  EXPECT_NEAR(samples[0].y, 1 - 0.014, 1e-9);
  EXPECT_TRUE(Armor::source_moments(hull, two_plates(), {}).empty());
}

TEST(Armor, WeighsFreePlatesOneByOne) {
  Dict hull = plated();
  // An engineering entry makes it a free structure: now area times thickness counts, and the
  // shell's volume isn't needed.
  hull.set("engineering", Dict{});
  ArmorPanels panels = two_plates();
  // A panel's own steel goes before the structure's 28 mm: 1 m² gives 77 kg here and 219.8 kg for
  // the other plate.
  panels[0].steel = Steel{.mm = 10, .material = 1};
  EXPECT_NEAR(total(Armor::source_moments(hull, panels, {})), 0.01 * 7700 + 0.028 * 7850, 1e-9);
  panels[1].port = true;
  EXPECT_NEAR(total(Armor::source_moments(hull, panels, {})), 0.01 * 7700, 1e-9);
}

TEST(Armor, PicksTheNearestPlateThatFacesTheRay) {
  const ArmorPanels panels = two_plates();
  const Vec3 above{0.7, 3, 0.2};
  const auto top = Armor::pick(panels, above, -UP);
  ASSERT_TRUE(top);
  EXPECT_EQ(top->panel, 0);
  // From 3 down to the plate at 1 is 2 m, squared 4. The floor below faces away from the ray.
  EXPECT_NEAR(top->distance_squared, 4, 1e-9);
  const Vec3 between{0.7, 0.5, 0.2};  // both are seen from behind
  EXPECT_FALSE(Armor::pick(panels, between, -UP));
  // With the last flag set, backs count too, and the floor is the one that lies ahead.
  EXPECT_EQ(Armor::pick(panels, between, -UP, true)->panel, 1);
}

TEST(Armor, NamesAndColoursFaces) {
  EXPECT_EQ(Armor::names(true, 9), "左下侧板");
  EXPECT_EQ(Armor::names(true, 5, true), "炮塔正面");
  EXPECT_EQ(Armor::names(false, 5, true), "车首装甲");
  // With both ends of the range equal there is nothing to divide by, and the middle colour is
  // used.
  EXPECT_EQ(Armor::zone_color(20, {20, 20}).hex(), "f5d65e");
  EXPECT_EQ(Armor::zone_color(10, {20, 30}).hex(), "b4e6a5");
  EXPECT_EQ(Armor::zone_color(30, {20, 30}).hex(), "eb5647");
}

}  // namespace
}  // namespace tess
