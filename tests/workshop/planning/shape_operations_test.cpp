/*
 * Changes the shape of a template hull and measures what comes out. Resizing and reshaping an end
 * return a new shape or an error, while setting armor and inserting a section write into what they
 * are given. A hull can be described by sections, by a mesh or by both, so the tests read results
 * back through the solid and the editable mesh and check that the descriptions agree. Section
 * drafts are edited on a copy and then staged against the design.
 */
#include "workshop/planning/shape_operations.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/part_checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "workshop/planning/hull_templates.hpp"
#include "workshop/planning/section_drafts.hpp"

namespace tess {
namespace {

Dict sized(double width) {
  Dict hull = Plan::hull_template(0).dict("hull");
  hull.set("width", width);
  return hull;
}

// Compares without tolerance on purpose. The factor wanted / width times width can miss the wanted
// number in its last digit, and at 1.5 or 4.6 that would already be beyond the limit. Some 310
// starting widths make such a rounding likely to show up.
TEST(ShapeOperations, ResizeReachesEveryLimitExactly) {
  for (double width = 1.5; width < 4.6; width += 0.01) {
    const Dict hull = sized(width);
    for (const double wanted : {1.5, 3.33, 4.6}) {
      const auto shaped = Plan::resize(hull, 0, {wanted / width, 1, 1});
      ASSERT_TRUE(shaped) << shaped.error;
      EXPECT_EQ(shaped.shape.real("width"), wanted) << "from " << width;
      ASSERT_TRUE(Design::valid_host(shaped.shape, false));
    }
  }
}

TEST(ShapeOperations, ResizeScalesSectionsAndMeshAlike) {
  const Dict design = Plan::hull_template(0), hull = design.dict("hull");
  EXPECT_EQ(Plan::resize(hull, 0, Vec3(1.0)).shape, hull);

  const Dict worked = Plan::free_shape(hull, Plan::edit_mesh(hull, 0));
  // Gives one face an unusual thickness, written into the shape itself, to recognise it after
  // resizing.
  Plan::set_armor(worked, int(Plan::edit_mesh(worked, 0).faces[2].id), 0, Armor::THICKNESS, 77);
  const Vec3 ratio(1.1, 0.9, 1.2);
  const auto shaped = Plan::resize(worked, 0, ratio);
  ASSERT_TRUE(shaped) << shaped.error;
  const Vec3 was = Free::solid(worked)->bounds.size(), is = Free::solid(shaped.shape)->bounds.size();
  EXPECT_LT(distance(is, was * ratio), 1e-4);
  // The hull grows or shrinks by the ratio, but its plates keep their thickness: 77 mm stays 77.
  EXPECT_EQ(Plan::edit_mesh(shaped.shape, 0).faces[2].steel->mm, 77);
  // Without its mesh the hull has the same size.
  Dict sections = shaped.shape.copy();
  // With the mesh gone the solid is built from the sections. Had resize scaled the mesh alone, the
  // old size would show here. The copy keeps the mesh in shaped.
  sections.dict("engineering").remove("mesh");
  EXPECT_LT(distance(Free::solid(sections)->bounds.size(), is), 1e-4);
}

TEST(ShapeOperations, OneEndChangesAndTheOtherStays) {
  const Dict hull = Plan::hull_template(0).dict("hull");
  EXPECT_EQ(Plan::reshape_end(hull, {}).error, "请先调整车首或车尾参数。");

  const auto raked = Plan::reshape_end(hull, {.front = true, .rake = 10});
  ASSERT_TRUE(raked) << raked.error;
  const double nose = -hull.real("length") / 2;
  // How far the change carries a point of the hull along. The front end is at negative z.
  const auto moved = [&](double y, double z) { return raked.motion.move({0.5, y, z}, 0) - Vec3(0.5, y, z); };
  EXPECT_EQ(moved(0.6, 2), Vec3(0.0));
  // The rake has faded out before it gets here, at 15 % of the way from the middle to the nose.
  EXPECT_EQ(moved(0.6, nose * 0.15), Vec3(0.0));
  // The end turns about height 0: 0.6 m above it a point moves back by 0.6 * tan(10°), about 0.106
  // m, and 0.6 m below it forward by as much.
  EXPECT_NEAR(moved(0.6, nose).z, 0.6 * std::tan(radians(10)), 1e-9);  // the top leans back
  EXPECT_NEAR(moved(-0.6, nose).z, -0.6 * std::tan(radians(10)), 1e-9);

  const auto longer = Plan::reshape_end(hull, {.front = false, .extension = 0.4, .upper = 1.3, .lower = 0.7});
  ASSERT_TRUE(longer) << longer.error;
  EXPECT_NEAR(longer.shape.real("length"), hull.real("length") + 0.4, 1e-9);
  // The whole 0.4 m is added at the rear. The hull isn't centred again, so the nose stays at half
  // the old length.
  EXPECT_NEAR(Free::solid(longer.shape)->bounds.low.z, nose, 1e-9);
  Dict longest = hull.copy();
  longest.set("length", 8.4);
  // 8.4 + 0.4 would be 8.8, which is held to 8.5 instead of being refused.
  EXPECT_EQ(Plan::reshape_end(longest, {.front = false, .extension = 0.4}).shape.real("length"), 8.5);
}

TEST(ShapeOperations, ArmorOfOneFaceStartsFromWhatItHas) {
  Dict hull = Plan::hull_template(0).dict("hull");
  Armor::set_plate(hull, 0, 45);
  const int face = Plan::edit_mesh(hull, 0).faces[0].id;
  const auto row = [&] {
    return Free::read_steel(hull.dict("engineering").dict("properties").array(std::to_string(face)));
  };
  Plan::set_armor(hull, face, 0, Armor::MATERIAL, 1);
  // The face had no entry of its own. Setting the material creates one that takes the 45 mm from
  // the plate, rather than starting from zero.
  EXPECT_EQ(row(), (Steel{45, 1, 0}));
  hull = Plan::free_shape(hull, Plan::edit_mesh(hull, 0));  // the mesh takes it over
  EXPECT_FALSE(hull.dict("engineering").has("properties"));
  // The entry went into the mesh with free_shape, so this new one has to pick up both 45 and 1
  // from there.
  Plan::set_armor(hull, face, 0, Armor::JOINT, 2);
  EXPECT_EQ(row(), (Steel{45, 1, 2}));
}

TEST(SectionDrafts, HoldNoMoreThanADesign) {
  const Dict design = Plan::hull_template(0);
  Array sections = design.dict("hull").dict("engineering").array("sections").copy();
  // The new section goes behind number 2, halfway to the next one, and the returned index is its
  // place. Its id is a fresh one and has nothing to do with the place.
  EXPECT_EQ(Plan::insert_section(sections, 2, false), 3);
  EXPECT_EQ(sections.dict(3).whole("id"), 7);
  EXPECT_NEAR(sections.dict(3).real("z"), (sections.dict(2).real("z") + sections.dict(4).real("z")) / 2,
              1e-9);
  EXPECT_TRUE(Plan::stage_sections(design, 0, sections));

  // After an id of 2999 the next one isn't 3000: the numbering goes back to 1, which is free
  // because the first section has just given it up.
  sections.dict(0).set("id", 2999.0);
  EXPECT_EQ(Plan::insert_section(sections, int(sections.size()) - 1, true), 7);
  EXPECT_EQ(sections.back().dict().whole("id"), 1);
  // Behind the last section there is no neighbour to halve the distance to, so the new one goes
  // 0.35 m further back.
  EXPECT_NEAR(sections.back().dict().real("z") - sections.dict(6).real("z"), 0.35, 1e-9);
  while (Plan::insert_section(sections, int(sections.size()) - 1, false) >= 0) continue;
  EXPECT_EQ(sections.size(), 128u);
  // Repeated halving has pushed the sections too close together. Spreading them by exactly the
  // smallest distance, 6 cm, makes 128 of them valid.
  for (int i = 0; i < 128; ++i) sections.dict(i).set("z", 0.06 * i);
  EXPECT_TRUE(Free::validate(Dict{{"sections", sections}}));

  sections.dict(1).set("z", 30.0);
  EXPECT_EQ(Plan::stage_sections(design, 0, sections).error,
            "截面必须按车头到车尾排列，相邻截面需间隔至少 6 cm。");
}

}  // namespace
}  // namespace tess
