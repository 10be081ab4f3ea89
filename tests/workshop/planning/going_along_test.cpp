/*
 * Changes the shape of sample designs and checks that stowage, hatches, tiles, tracks and axles
 * follow to fitting places. The usual course is to copy a sample, change the copy and call
 * go_along with the old design and the new one; it reads the first, edits the second in place, and
 * the test compares the two. The copy has to come before the change, because Dict values share
 * their content. The last tests turn to the checks behind this, which tell when a part hangs loose
 * or a turret stands in a gun's way.
 */
#include "workshop/planning/going_along.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {
namespace {

Dict sample(std::string_view stem) {
  // The stem has to be one from the list, because the entry found is read at once.
  return Samples::read(std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem)->id)->design;
}

// How far stowage is from the hull's side, at each place in its list.
std::vector<double> from_side(const Dict& design) {
  // The gaps come in the order of the accessories, so the lists of two designs can be compared
  // entry by entry as long as neither gains or loses a part.
  const DesignContext context(design);
  const auto frames = Plate::frames(context);
  std::vector<double> gaps;
  for (const Dict& part : records(design, "accessories")) {
    const Vec3 at = Addons::pose(part, *frames, context).origin;
    // The search is limited to the plates of the part's own host, so a box on the turret isn't
    // measured against a hull plate that happens to be nearer.
    gaps.push_back(Plate::nearest(*frames, at, {.host = Addons::host(part)})->distance);
  }
  return gaps;
}

// The change writes through a const reference: const protects the handle, not the content it
// shares.
struct Change {
  const char* name;
  std::string_view stem;
  std::function<void(const Dict& design)> apply;
};
const std::vector<Change> CHANGES{
    {"wider hull", "offensive_tank", [](const Dict& d) { d.dict("hull").set("width", 3.2); }},
    {"narrower hull", "offensive_tank", [](const Dict& d) { d.dict("hull").set("width", 2.3); }},
    {"higher hull", "heavy_assault_tank", [](const Dict& d) { d.dict("hull").set("height", 1.8); }},
    {"longer hull", "utility_assault_tank", [](const Dict& d) { d.dict("hull").set("length", 7.4); }},
    {"higher turret", "offensive_tank",
     [](const Dict& d) { d.array("turrets").dict(0).set("height", 1.45); }},
    {"another turret", "breakthrough_tank",
     [](const Dict& d) { WeaponLayout::turret_form(d.array("turrets").dict(0), 2); }},
};

TEST(GoingAlong, KeepsWhatStandsOutsideOnItsPlates) {
  for (const Change& change : CHANGES) {
    SCOPED_TRACE(change.name);
    const Dict old = sample(change.stem), next = old.copy();
    change.apply(next);
    // The change must be recognised as one of shape, which is what makes moving the parts
    // necessary.
    EXPECT_TRUE(Plan::reshaped(old, next));
    Plan::go_along(old, next);
    EXPECT_FALSE(Design::decode(next.copy()).empty());
    // A hatch that lost its footing would cut no opening, so each host must show as many openings
    // as before.
    for (const int host : DesignContext(old).hosts())
      EXPECT_EQ(Hatch::layouts(next, host)->size(), Hatch::layouts(old, host)->size());
    for (const Issue& issue : Design::loose_parts(next)) ADD_FAILURE() << issue.text;
    const std::vector<double> before = from_side(old), after = from_side(next);
    // A part may end up to 12 cm nearer to its plate or farther from it, but it can't stay behind
    // when the plate moves away.
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(before[i], after[i], 0.12) << i;
  }
}

// Plates of another turret have the same numbers, but other places.
TEST(GoingAlong, KeepsPartsInTheirPlaceOnAnyTurret) {
  constexpr double FARTHEST = 0.8;  // m
  // Collects the places of parts that sit on plates: stowage with a mount and armor tiles. Stowage
  // without a mount is left out. The order follows the design's lists, so an index means the same
  // part before and after.
  const auto places = [](const Dict& design) {
    const DesignContext context(design);
    const Shared<MountFrames> frames = Plate::frames(context);
    std::vector<Vec3> found;
    for (const Dict& part : records(design, "accessories"))
      if (part.has("mount")) found.push_back(Addons::pose(part, *frames, context).origin);
    for (const Dict& part : records(design, "armor"))
      if (part.has("era")) found.push_back(Plate::pose(part, *frames).origin);
    return found;
  };
  for (const std::string_view stem : {"utility_assault_tank_bvm", "breakthrough_tank_av"}) {
    const Dict old = sample(stem);
    const std::vector<Vec3> before = places(old);
    for (int form = 0; form <= 8; ++form) {
      // Each form starts from the untouched sample, so that small shifts don't add up over the
      // nine forms.
      const Dict next = old.copy();
      WeaponLayout::turret_form(next.array("turrets").dict(0), form);
      Plan::go_along(old, next);
      const std::vector<Vec3> after = places(next);
      for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_LT(distance(before[i], after[i]), FARTHEST) << stem << ", form " << form << ": " << i;
    }
  }
}

TEST(GoingAlong, LeavesAloneWhatTheChangeSetItself) {
  const Dict old = sample("offensive_tank"), next = old.copy();
  next.dict("hull").set("width", 3.2);
  Dict moved = next.array("accessories").dict(2);
  // The part is turned in the new design before go_along runs, so it already differs from the old
  // one and counts as placed by the change itself.
  moved.set("yaw", 33.0);
  // This has to be a copy, or it would follow any later edit of the part and the comparison would
  // always hold.
  const Dict before = moved.copy();
  Plan::go_along(old, next);
  EXPECT_EQ(moved, before);
  // The next part was not touched by the change. That it did move shows that go_along was at work
  // at all.
  EXPECT_NE(next.array("accessories").dict(3), old.array("accessories").dict(3));

  Dict same = old.copy();
  // A new name changes no shape, so nothing may move.
  same.set("name", "other");
  Plan::go_along(old, same);
  EXPECT_EQ(same["accessories"], old["accessories"]);
}

// Tracks keep their distance to the hull, and go back with it.
TEST(GoingAlong, TakesTheTracks) {
  const Dict old = sample("offensive_tank"), wide = old.copy();
  const double width = old.dict("hull").real("width"), offset = old.dict("running").real("offset");
  wide.dict("hull").set("width", width + 0.4);
  Plan::go_along(old, wide);
  // The offset is counted from the middle. A hull 0.4 m wider reaches 0.2 m farther out on each
  // side, and the tracks go with it.
  EXPECT_NEAR(wide.dict("running").real("offset"), offset + 0.2, 0.03);
  const Dict back = wide.copy();
  back.dict("hull").set("width", width);
  Plan::go_along(wide, back);
  // The way back is held to a far tighter tolerance than the way out, so dragging a width to and
  // fro doesn't shift the tracks bit by bit.
  EXPECT_NEAR(back.dict("running").real("offset"), offset, 1e-9);
}

TEST(GoingAlong, TakesAxles) {
  const Dict old = sample("security_tank_b"), hull = old.dict("hull");
  // This goes through the whole planning step instead of calling go_along directly. The factors
  // are for width, height and length.
  const EngineeringPlan plan = Plan::stage(old, 0, Plan::resize(hull, 0, {1.3, 1, 0.8}).shape);
  ASSERT_TRUE(plan) << plan.error;
  const Array was = old.dict("road").array("axles"), is = plan.design.dict("road").array("axles");
  for (std::size_t i = 0; i < was.size(); ++i) {
    // Places along the hull are scaled, so an axle at z = 2 goes to 1.6. The gauge is not scaled
    // but grows by what the hull gains: 0.75 m for a hull 2.5 m wide, which keeps the wheels'
    // distance to its sides.
    EXPECT_NEAR(is.dict(i).real("z"), 0.8 * was.dict(i).real("z"), 0.1) << i;
    EXPECT_NEAR(is.dict(i).real("gauge"), was.dict(i).real("gauge") + 0.3 * hull.real("width"), 0.1) << i;
  }
}

TEST(GoingAlong, NamesWhatFindsNoPlace) {
  const Dict old = sample("offensive_tank"), next = old.copy();
  // The turret becomes too small for its hatches, so go_along can't find them a place.
  next.array("turrets").dict(0).merge({{"width", 0.95}, {"length", 0.9}});
  Plan::go_along(old, next);
  const std::string said = Plan::newly_lost(old, next);
  // Hatches on the hull are passed over, because only the turret has shrunk.
  for (const Dict& hatch : records(next, "hatches"))
    if (host_of(hatch) != 0) {
      EXPECT_NE(said.find(Hatch::name_of(hatch)), std::string::npos) << said;
    }
  EXPECT_EQ(Plan::newly_lost(old, old), "");
  // No sample may have loose parts to begin with. Otherwise the tests above could not put a loose
  // part down to the change they made.
  for (const Samples::Sample& one : Samples::SAMPLES)
    for (const Issue& issue : Design::loose_parts(Samples::read(one.id)->design))
      ADD_FAILURE() << one.stem << ": " << issue.text;
}

TEST(LooseParts, KnowTheTurretThatAGunStrikes) {
  const Dict design = sample("utility_assault_tank");
  const int gun = id_of(design.array("guns").dict(0));
  // Looks the gun up afresh on each call, so it sees the edits made to the design in between. The
  // answer is the id of the turret that is struck, or 0 for none.
  const auto struck = [&] { return Design::turret_in_the_way(design, WeaponLayout::gun(design, gun)); };
  EXPECT_EQ(struck(), 0);
  const int copy = Edit::duplicate_station(design, "turrets", 0);
  EXPECT_EQ(struck(), id_of(design.array("turrets").dict(copy)));
  // Lifted by 3 m, the second turret is out of the gun's way again, so it is the place that counts
  // and not the number of turrets.
  design.array("turrets").dict(copy).set("p", numbers(Vec3(0, 3, 0)));
  EXPECT_EQ(struck(), 0);
}

// Bound to a gun, stowage goes where that goes, and may be left in the air.
TEST(LooseParts, IncludeWhatAGunCarries) {
  const Dict design = sample("utility_assault_tank");
  const DesignContext context(design.copy());
  const int gun = id_of(design.array("guns").dict(0));
  const Transform carrier = WeaponLayout::gun_pose(context, WeaponLayout::gun(design, gun));
  const auto found = [&](const Vec3& from_gun) {
    // Each probe gets a fresh copy of the design, so the crates of earlier probes aren't counted.
    const Dict part{{"type", "crate"}}, next = design.copy();
    // The offset is in the gun's own frame, so -2 in z lies 2 m forward along the barrel.
    Addons::bind(part, Addons::Carrier::GUN, gun, 1, carrier, carrier.moved(from_gun));
    next.array("accessories").push(part);
    return Design::loose_parts(next).size();
  };
  EXPECT_EQ(found({0.2, 0, -2}), 0u);  // beside the barrel
  // Being bound to the gun is not enough: 3 m to the side the crate touches nothing and counts as
  // loose.
  EXPECT_EQ(found({3, 0, -2}), 1u);
}

}  // namespace
}  // namespace tess
