/*
 * Seats people in a hull with one turret and checks what the roster makes of them: how well a
 * place suits a duty, which guns a member serves and who can use a device. The last tests measure
 * how far equipment and bodies stick out of the room in a turret and under its ring. Each test
 * gets a fresh design, to which seat() adds modules; last() then works out the roster anew, so it
 * reflects all edits so far.
 */
#include <gtest/gtest.h>

#include "vehicle/compiler/inspection.hpp"
#include "vehicle/interior/crew.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/weapons/observation.hpp"

namespace tess {
namespace {

// A medium hull, 2.7 m wide and 5.68 m long, with a gun (2) in its turret (1).
class CrewRoster : public testing::Test {
 protected:
  void SetUp() override { design_ = armed_hull(1); }

  // The position is in the coordinates of the host: 0 is the hull, another number the turret with
  // that id. The returned part stays tied to the design, so a test may change it after it was
  // seated.
  Dict seat(ModuleKind role, const Vec3& at, int host = 0) const {
    const Dict part =
        with(Design::module_at(role, at, host ? "turret" : "hull"), {{"turret_id", double(host)}});
    design_.array("modules").push(part);
    return part;
  }
  // Needs somebody seated, as back() of an empty roster is undefined.
  CrewMember last(const Issues& notices = {}) const { return Design::crew_roster(design_, notices).back(); }
  // Fits run from 0, useless for the duty, to 1, no loss at all.
  static double fit(const CrewMember& member, Duty duty) { return member.placement[std::size_t(duty)]; }

  Dict design_;
  // The spot where a driver fits fully, as shares of width and length: 0.594 m to the side and
  // 1.761 m forward of the middle.
  const Vec3 controls_{-0.22 * 2.7, -0.1, -0.31 * 5.68};
};

TEST_F(CrewRoster, SeatsSuitTheirDuties) {
  EXPECT_TRUE(Design::crew_roster(design_, {}).empty());
  seat(ModuleKind::DRIVER, controls_);
  EXPECT_EQ(fit(last(), Duty::DRIVER), 1);
  EXPECT_EQ(fit(last(), Duty::GUNNER), 0);
  // The same point seen from the turret, so that only the host differs between the two seats.
  const Vec3 in_turret = WeaponLayout::host_pose(design_, 1).inverse() * controls_;
  seat(ModuleKind::DRIVER, in_turret, 1);
  EXPECT_NEAR(fit(last(), Duty::DRIVER), 0.64, 1e-9);
  seat(ModuleKind::COMMANDER, {0, 0, 2}).set("pose", 3.0);
  EXPECT_EQ(fit(last(), Duty::COMMANDER), 0.8);  // lying, at his own hatch
}

TEST_F(CrewRoster, CrampedSeatsCostWork) {
  seat(ModuleKind::DRIVER, controls_);
  const auto with_notice = [&](const char* page, double fit, int index, int other = -1) {
    return this->fit(last({{.page = page, .text = "", .index = index, .other = other, .crew_fit = fit}}),
                     Duty::DRIVER);
  };
  // The driver is module 0. A crew notice lowers his fit to its own figure even if it names him
  // second; one from the power page leaves 0.64. A turret notice, or one about module 4 alone,
  // costs nothing.
  EXPECT_EQ(with_notice("crew", 0.85, 4, 0), 0.85);
  EXPECT_EQ(with_notice("power", 0, 0), 0.64);
  EXPECT_EQ(with_notice("turret", 0, 0), 1);
  EXPECT_EQ(with_notice("crew", 0.85, 4), 1);
}

TEST_F(CrewRoster, MembersServeTheNearestGunOrTheirOrders) {
  // The second gun gets id 3. It stands 0.6 to the side, nearer to the loader below than gun 2.
  WeaponLayout::insert(design_, "guns", with(WeaponLayout::new_gun(1), {{"p", Array{0.6, 0, 0}}}));
  const auto served = [&] {
    std::vector<int> guns;
    for (const auto& [gun, station] : last().stations) guns.push_back(gun);
    return guns;
  };
  Dict loader = seat(ModuleKind::LOADER, {0.5, 0.2, 0.2}, 1);
  EXPECT_EQ(served(), std::vector{3});
  // An order of -1 stands for every gun in reach, a positive one for the gun with that id.
  loader.set("gun_id", -1.0);
  EXPECT_EQ(served(), (std::vector{2, 3}));
  loader.set("gun_id", 2.0);
  EXPECT_EQ(served(), std::vector{2});

  // From the hull he reaches the only gun, but not one of two.
  seat(ModuleKind::GUNNER, {0, 0, 0});
  EXPECT_TRUE(served().empty());
  design_.array("guns").remove(1);
  EXPECT_EQ(served(), std::vector{2});

  // A coaxial machine gun goes with the gunner of its parent.
  const Dict coaxial{{"mount", 2.0}, {"parent", 2.0}, {"role", -1.0}, {"side", 1.0}};
  // This gun gets id 4: the id of the removed gun 3 isn't given out again, which is why the order
  // for gun 3 further down serves nobody.
  WeaponLayout::insert(design_, "guns", with(WeaponLayout::new_gun(1), {{"mg", coaxial}, {"size", 7.62}}));
  Dict gunner = seat(ModuleKind::GUNNER, {0.3, 0.2, 0}, 1);
  gunner.set("gun_id", 2.0);
  EXPECT_EQ(served(), (std::vector{2, 4}));
  EXPECT_EQ(last().stations.at(4).operated_by, Duty::GUNNER);
  gunner.set("gun_id", 3.0);
  EXPECT_TRUE(served().empty());
}

TEST_F(CrewRoster, LoadersNeedRoundsAtHand) {
  seat(ModuleKind::LOADER, {0.3, 0.2, 0.3}, 1);
  const double alone = last().stations.at(2).loader;
  // The loader is module 0 so far, so the rack lands right at his place; inserted in front, it
  // leaves him last in the roster.
  const Dict rack = Design::module_at(ModuleKind::AMMO, design_.array("modules").dict(0).vec3("p"), "turret");
  design_.array("modules").insert(0, with(rack, {{"turret_id", 1.0}, {"gun_id", 2.0}}));
  EXPECT_EQ(last().stations.at(2).loader, alone);  // an empty one is no help
  design_.array("modules").dict(0).set("capacity", 20.0);
  // Without rounds at hand he works at 0.48 of his full rate, which a filled rack restores.
  EXPECT_NEAR(last().stations.at(2).loader, alone / 0.48, 1e-9);
}

TEST_F(CrewRoster, DevicesServeWhoSitsNear) {
  seat(ModuleKind::GUNNER, {0, 0, 0}).set("duties", 2.0);
  // Distances count from the eyes of a seated body, 0.1 below its top.
  const Vec3 eyes(0, Anatomy::neutral(0).bounds.high.y - 0.1, 0);
  const auto crew = [&](int device, double away, int host = 0) {
    return Design::observation_crew(design_, device, host, eyes + Vec3(0, 0, away)).size();
  };
  EXPECT_EQ(crew(5, 1.5), 1u);
  EXPECT_EQ(crew(5, 1.6), 0u);
  // A device on the turret is out of reach for a gunner in the hull, even at no distance.
  EXPECT_EQ(crew(5, 0, 1), 0u);
  EXPECT_EQ(crew(2, 0), 0u);  // no driver
  seat(ModuleKind::DRIVER, {0, 0, 0});
  EXPECT_EQ(crew(2, 1.3), 1u);
  EXPECT_EQ(crew(2, 1.5), 0u);

  Design::seed_observation(design_);
  // The driver's device comes first, though the gunner was seated before him.
  EXPECT_EQ(design_.array("optics").dict(0).whole("type"), 2);
  EXPECT_EQ(design_.array("optics").dict(1).whole("type"), 5);
}

// ---- The room in a turret

TEST_F(CrewRoster, EquipmentHangsThroughTheRing) {
  const DesignContext context(design_);
  const auto ring = Crew::room(context, 1, "ring");
  const double hole = WeaponLayout::ring_radius(context.structure(1)) - 0.045;
  // A square box whose corners lie at the radius: with half a side of r / √2, the corner is r from
  // the axis. No result means that the box fits.
  const auto reach = [&](double radius, double top, bool floor_mounted = false) {
    const double half = radius / std::sqrt(2);
    return Crew::outside(*ring, {{-half, -0.7, -half}, {half, top, half}}, floor_mounted);
  };
  EXPECT_FALSE(reach(hole, 0.2));
  const auto edge = reach(hole + 0.01, 0.2);
  ASSERT_TRUE(edge);
  EXPECT_EQ(edge->place, "座圈边缘");
  EXPECT_NEAR(edge->depth, 0.01, 1e-9);
  EXPECT_EQ(reach(hole, 0.9)->place, "炮塔内壁");
  EXPECT_FALSE(reach(hole + 0.2, -0.3, true));  // a carousel stands on the hull's floor
  EXPECT_TRUE(reach(hole + 0.2, -0.3));
  // The room named turret has no opening below, so a box that dips 0.2 under the floor is already
  // outside.
  EXPECT_EQ(Crew::outside(*Crew::room(context, 1, "turret"), {{0, -0.2, 0}, {0.1, 0.2, 0.1}})->place,
            "炮塔内壁");
}

TEST_F(CrewRoster, LegsHangThroughTheRing) {
  const DesignContext context(design_);
  const auto ring = Crew::room(context, 1, "ring");
  const auto seated = [&](double x, double y) {
    return Crew::body_outside(*ring, Anatomy::body(0, at({x, y, 0.13})));
  };
  // From a seat that fits, one change at a time: to the side the legs meet the ring, higher up the
  // head meets the turret, and far down the feet go through the hull's floor.
  EXPECT_FALSE(seated(0.3, -0.2));
  EXPECT_EQ(seated(0.5, -0.2)->place, "座圈边缘");
  EXPECT_EQ(seated(0.3, 0.3)->place, "炮塔内壁");
  const auto floor = seated(0.3, -1);
  EXPECT_EQ(floor->place, "车底");
}

}  // namespace
}  // namespace tess
