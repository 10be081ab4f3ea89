/*
 * Checks how crew modules are read into roles, postures and bodies, and how efficiently the crew
 * then works. Staffing::efficiency rates each duty over the whole crew, weapon_efficiency the
 * gunner and loader of a single weapon through the members' stations. Both take health by member
 * index, and a member who is not listed counts as unhurt. The order of roles matters, for the
 * first is a man's own trade.
 */
#include "vehicle/crew/staffing.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

CrewMember member(int index, std::vector<Duty> roles) {
  CrewMember made{.index = index, .roles = std::move(roles)};
  // A full mark for every placement, so that only wounds and extra duties can lower the rates.
  made.placement.fill(1);
  return made;
}

double rate(const DutyRates& rates, Duty duty) {
  return rates[std::size_t(duty)];
}

TEST(Staffing, ReadsCrewModules) {
  using enum Duty;
  const auto roles = [](const char* type, int duties) {
    return Staffing::roles({{"type", type}, {"duties", duties}});
  };
  // 63 sets all six duty bits. The module's own role leads the list whatever the bits say, as the
  // gunner with 4 + 2 shows.
  EXPECT_EQ(roles("driver", 63),
            (std::vector{DRIVER, COMMANDER, GUNNER, LOADER, RADIO_OPERATOR, HULL_GUNNER}));
  EXPECT_EQ(roles("gunner", 4 + 2), (std::vector{GUNNER, COMMANDER}));
  EXPECT_TRUE(roles("engine", 1).empty());
  EXPECT_TRUE(roles("hull_gunner", 1).empty());

  EXPECT_EQ(Staffing::posture({{"type", "loader"}}), 2);
  EXPECT_EQ(Staffing::posture({{"type", "gunner"}}), 0);
  EXPECT_EQ(Staffing::posture({{"type", "gunner"}, {"pose", 3.0}}), 3);

  // The body stands where its box says, also on a tilted seat.
  const Dict seat{{"type", "driver"}, {"seat_height", 0.15}};
  EXPECT_NEAR(Staffing::local_space(seat).low.y, Anatomy::neutral(0).bounds.low.y + 0.15, 1e-12);
  const Anatomy::Body leaning = Staffing::body(seat, pose_at({1, 0, 0}, {.roll = 90}));
  // A roll of 90 degrees turns up into -x, so the top of the box becomes the lowest x, counted
  // from the seat at 1.
  EXPECT_NEAR(leaning.bounds.low.x, 1 - Staffing::local_space(seat).high.y, 1e-9);
}

TEST(Staffing, WoundsAndExtraDutiesCostEfficiency) {
  const std::vector crew{member(0, {Duty::DRIVER}), member(4, {Duty::GUNNER, Duty::LOADER, Duty::COMMANDER})};
  const DutyRates well = Staffing::efficiency(crew);
  EXPECT_DOUBLE_EQ(rate(well, Duty::DRIVER), 1);
  // Each duty beyond the first adds 0.22 to the divisor: three make 1.44. Duties other than the
  // first are also cut to 0.76.
  EXPECT_NEAR(rate(well, Duty::GUNNER), 1 / 1.44, 1e-9);
  EXPECT_NEAR(rate(well, Duty::LOADER), 0.76 / 1.44, 1e-9);
  EXPECT_EQ(rate(well, Duty::RADIO_OPERATOR), 0);

  EXPECT_NEAR(rate(Staffing::efficiency(crew, {{0, 21}}), Duty::DRIVER), 0.5892, 1e-9);
  // A man at 20 health is out altogether, while one at 21 still does more than half his work.
  EXPECT_EQ(rate(Staffing::efficiency(crew, {{0, 20}}), Duty::DRIVER), 0);
  EXPECT_EQ(Staffing::efficiency({}), DutyRates{});
}

TEST(Staffing, TheBestHandServesEachWeapon) {
  std::vector crew{member(0, {Duty::GUNNER}), member(1, {Duty::COMMANDER, Duty::GUNNER})};
  crew[0].stations[7] = {.gunner = 0.8, .loader = 0.9};
  crew[1].stations[7] = {.gunner = 1, .loader = 1};
  crew[1].stations[8] = {.gunner = 0.7, .loader = 0.7, .operated_by = Duty::COMMANDER};

  const Staffing::GunRates main = Staffing::weapon_efficiency(crew, {}, 7);
  // The plain gunner's 0.8 beats the commander's 1 * 0.76 / 1.22 = 0.62, which counts only once
  // the gunner is out.
  EXPECT_DOUBLE_EQ(main.gunner, 0.8);
  EXPECT_EQ(main.loader, 0);  // nobody is a loader
  EXPECT_NEAR(Staffing::weapon_efficiency(crew, {{0, 10}}, 7).gunner, 0.76 / 1.22, 1e-9);
  // Weapon 8 is worked by the commander in his own trade, so he loads it without the cut to 0.76
  // and although he is no loader.
  EXPECT_NEAR(Staffing::weapon_efficiency(crew, {}, 8).loader, 0.7 / 1.22, 1e-9);
  EXPECT_EQ(Staffing::weapon_efficiency(crew, {}, 9).gunner, 0);
  EXPECT_NEAR(Staffing::fit_range(1.5, 1, 2), 0.74, 1e-9);
}

}  // namespace
}  // namespace tess
