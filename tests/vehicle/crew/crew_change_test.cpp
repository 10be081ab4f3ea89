/*
 * Plays through replacements in a crew of five, with Tank as the carrier that CrewChange asks
 * about health, locks and turrets. A wound sets the health and raises dirty, tick then picks a
 * replacement and counts its job down, and at the end transfer_crew moves the man's health to his
 * new seat. Seats are known by their roster index, and occupants tells who sits in each. The
 * expected texts are what the player reads, with seconds rounded up.
 */
#include "vehicle/crew/crew_change.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

// The values double as roster indices, so they must keep the order in which Tank's constructor
// adds its members.
enum Seat { DRIVER, GUNNER, LOADER, COMMANDER, RADIO_OPERATOR };
constexpr int CANNON = 3, AUTOCANNON = 4, TURRET = 9;

class Tank : public CrewChange::Carrier {
 public:
  Tank() {
    add(Duty::DRIVER, {-0.5, 0, -1.5});
    add(Duty::GUNNER, {0.4, 0.3, 0}, TURRET).stations = {{CANNON, {1, 0, {}}}};
    add(Duty::LOADER, {-0.5, 0, 0.2}).stations = {{CANNON, {0, 1, {}}}};
    add(Duty::COMMANDER, {0.4, 0.6, 0.6}, TURRET);
    add(Duty::RADIO_OPERATOR, {-0.5, 0, 0.5});
    change.setup(roster);
  }

  // The reference holds only until the next push_back, so callers fill in the stations at once.
  CrewMember& add(Duty role, const Vec3& position, int host = 0) {
    const int index = int(roster.size());
    health[index] = 100;
    roster.push_back({.index = index, .roles = {role}, .position = position, .host = host});
    return roster.back();
  }
  void wound(int seat, double left) {
    health[seat] = left;
    change.dirty = true;
  }
  void wait(double seconds) {
    // The margin of 0.001 keeps rounding from adding a step: wait(0.1) ticks exactly once.
    for (double t = 0; t < seconds - 0.001; t += 0.1) change.tick(*this, 0.1);
  }
  std::string text() const { return change.description(health, locked); }

  bool operation_locked() const override { return locked; }
  const Staffing::Health& crew_health() const override { return health; }
  bool has_lanes(int gun) const override { return gun == AUTOCANNON; }
  bool detached(int turret) const override { return turret == TURRET && turret_gone; }
  // Health goes with the man, and the seat he leaves drops to zero, which makes it count as empty.
  void transfer_crew(int source, int target, int) override {
    health[target] = health[source];
    health[source] = 0;
  }
  void refresh_crew_rates() override { change.update_health(health); }

  std::vector<CrewMember> roster;
  Staffing::Health health;
  bool locked = false, turret_gone = false;
  CrewChange change;
};

TEST(CrewChange, TheLeastImportantTakesOver) {
  Tank tank;
  tank.wound(DRIVER, 0);
  tank.wait(0.1);  // two metres from the radio operator
  // Five seconds plus 0.7 for each metre: 5 + 0.7 * 2 = 6.4, shown as 7. The tick that starts a
  // job takes nothing off it.
  EXPECT_NEAR(tank.change.jobs[DRIVER].left, 6.4, 1e-9);
  EXPECT_EQ(tank.text(), "驾驶员阵亡 · 通讯员接替 · 7 秒");
  EXPECT_EQ(tank.change.seat_status(DRIVER, tank.health), "原乘员阵亡，通讯员接替中 7 秒");
  EXPECT_EQ(tank.change.seat_status(RADIO_OPERATOR, tank.health), "换岗中");
  EXPECT_EQ(tank.change.seat_status(GUNNER, tank.health), "");
  EXPECT_TRUE(tank.change.locks_role(Duty::DRIVER));
  EXPECT_FALSE(tank.change.locks_role(Duty::GUNNER));

  tank.locked = true;
  tank.wait(3);
  // The count still stands at 7 after three locked seconds. Had it run on, 3.4 would be left and 4
  // be shown.
  EXPECT_EQ(tank.text(), "驾驶员阵亡 · 通讯员接替 · 7 秒\n换岗暂停");
  tank.locked = false;
  tank.wait(6.5);
  EXPECT_EQ(tank.text(), "驾驶员已完成接替");
  EXPECT_EQ(tank.change.occupants[DRIVER], RADIO_OPERATOR);
  EXPECT_EQ(tank.change.seat_status(RADIO_OPERATOR, tank.health), "空缺");
  EXPECT_FALSE(tank.change.locks_role(Duty::DRIVER));
  // The notice of success goes away by itself after a few seconds.
  tank.wait(4.1);
  EXPECT_EQ(tank.text(), "");

  // Nobody is less important than the radio operator, so the loader's seat calls the commander.
  tank.wound(LOADER, 15);
  tank.wait(0.1);
  // The commander is about 1.15 m away, so 5 + 0.81 = 5.8 is shown as 6. With 15 health left the
  // loader is called disabled, not dead.
  EXPECT_EQ(tank.text(), "装填手失能 · 车长接替 · 6 秒");
  // The gunner matters more: the commander changes his way, and nobody is left for the loader.
  tank.wound(GUNNER, 0);
  tank.wait(0.1);
  EXPECT_EQ(tank.text(), "炮手阵亡 · 车长接替 · 6 秒");
  EXPECT_TRUE(tank.change.locks_role(Duty::GUNNER, CANNON));
  EXPECT_FALSE(tank.change.locks_role(Duty::GUNNER, AUTOCANNON));
}

TEST(CrewChange, DropsWhatCannotBeFinished) {
  Tank tank;
  tank.wound(GUNNER, 0);
  tank.health[RADIO_OPERATOR] = 25;
  tank.wait(0.1);
  const double way = distance(tank.roster[GUNNER].position, tank.roster[RADIO_OPERATOR].position);
  // The way is about 1.07 m, and here 1.5 s come on top: 5 + 0.75 + 1.5 = 7.25.
  EXPECT_NEAR(tank.change.jobs[GUNNER].left, 5 + 0.7 * way + 1.5, 1e-9);

  // At 20 the man can no longer serve, so the job under way has to pass to the next candidate.
  tank.health[RADIO_OPERATOR] = 20;
  tank.wait(0.1);
  EXPECT_EQ(tank.change.jobs[GUNNER].source, COMMANDER);
  // The gunner's seat and the commander who is to fill it both belong to this turret, so nothing
  // is left to finish.
  tank.turret_gone = true;
  tank.wait(0.1);
  EXPECT_TRUE(tank.change.jobs.empty() && tank.change.departing.empty());
}

TEST(CrewChange, AColleagueCoversTheSeat) {
  Tank tank;
  tank.add(Duty::LOADER, {0, 0, 0}).stations = {{CANNON, {0, 1, {}}}, {AUTOCANNON, {0, 1, {}}}};
  // The roster has grown since the constructor ran setup, so it must be run again.
  tank.change.setup(tank.roster);
  tank.wound(LOADER, 0);
  tank.wait(0.1);
  EXPECT_TRUE(tank.change.jobs.empty());
  // Index 5 is the second loader. With both out, the seats need only one man between them.
  tank.wound(5, 0);
  tank.wait(0.1);
  EXPECT_EQ(tank.change.jobs.size(), 1u);  // one replacement covers the other seat too

  Tank light;  // nobody need load an autocannon or a machine gun
  light.roster[LOADER].stations = {{AUTOCANNON, {0, 1, {}}}, {7, {1, 1, Duty::LOADER}}};
  light.change.setup(light.roster);
  light.wound(LOADER, 0);
  light.wait(0.1);
  EXPECT_TRUE(light.change.jobs.empty());
}

TEST(CrewChange, FollowsAPeerWithinItsSeats) {
  Tank tank;
  // Seat 77 and person 44 are not in this roster, nor are 50 and 51, so those entries are dropped.
  // What remains is two occupants and one job, from which departing is worked out.
  tank.change.follow({{DRIVER, GUNNER}, {COMMANDER, 44}, {77, DRIVER}, {LOADER, LOADER}},
                     {{GUNNER, {LOADER, 2.2}}, {50, {LOADER, 1}}, {COMMANDER, {51, 1}}});
  EXPECT_EQ(tank.change.occupants, (std::map<int, int>{{DRIVER, GUNNER}, {LOADER, LOADER}}));
  EXPECT_EQ(tank.text(), "炮手空缺 · 装填手接替 · 3 秒");
  EXPECT_EQ(tank.change.departing, (std::map<int, int>{{LOADER, GUNNER}}));
}

}  // namespace
}  // namespace tess
