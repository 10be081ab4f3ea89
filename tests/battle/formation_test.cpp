/*
 * Checks how an encounter's line-ups are dealt out, which vehicles are refused and why, and what
 * is read back from the settings. The plan tests hand in vehicles that are nothing but ids, so
 * they see only the dealing. The later ones put sample designs through prepare(), where an empty
 * problem means the vehicle may fight. Tests that store anything hold a UserFolder for as long as
 * they run.
 */
#include "battle/formation.hpp"
#include "vehicle/design/module_kind.hpp"

#include <gtest/gtest.h>

#include <set>

#include "engine/core/settings_file.hpp"
#include "sharing/library.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

using Member = EncounterPlan::Member;

// The ids run on from first: vehicles(1, 3) makes 1, 2 and 3. Nothing else is filled in, so the
// plan tests must not depend on a design.
Formation::Vehicles vehicles(int first, int count) {
  Formation::Vehicles made;
  for (int i = 0; i < count; ++i) {
    PreparedVehicle vehicle;
    vehicle.entry.id = first + i;
    made.push_back(std::make_shared<PreparedVehicle>(vehicle));
  }
  return made;
}

std::vector<int> ids(const Member& member) {
  std::vector<int> list;
  for (const auto& slot : member.slots) list.push_back(slot.vehicle->entry.id);
  return list;
}

using Summary = std::vector<std::tuple<int, int, int, int, std::vector<int>>>;
// Brings a plan into a form that == can compare, with vehicles by id instead of by pointer. Names
// and the player flag are left out and are checked one by one in the test.
Summary summary(const EncounterPlan& plan) {
  Summary list;
  for (const auto& member : plan.roster)
    list.emplace_back(member.number, member.team, member.spawn, member.profile, ids(member));
  return list;
}

TEST(EncounterPlan, IsFairForEverySeed) {
  // The two ranges, 1 to 3 and 100 to 108, don't meet, so an id tells whose vehicle it is.
  const auto own = vehicles(1, 3), pool = vehicles(100, 9);
  std::set<int> seats;
  for (std::uint32_t seed = 0; seed < 500; ++seed) {
    for (const bool alone : {false, true}) {
      EncounterPlan plan = Formation::plan(own, pool, seed, alone);
      // The same seed has to give the same plan again.
      ASSERT_EQ(summary(plan), summary(Formation::plan(own, pool, seed, alone)));
      ASSERT_EQ(plan.roster.size(), alone ? 4u : 6u);
      if (!alone) seats.insert(plan.player_index);
      // Alone, the player has four slots to fill with three vehicles, so his first comes round
      // again.
      EXPECT_EQ(ids(plan.player()), alone ? std::vector({1, 2, 3, 1}) : std::vector({1, 2, 3}));

      std::set<int> numbers, openers;
      std::set<std::pair<int, int>> places, profiles;
      for (const auto& member : plan.roster) {
        numbers.insert(member.number);
        places.emplace(member.team, member.spawn);
        // Alone, the team is replaced by 0, so no two members of the whole roster may share a
        // profile. Otherwise it may come once in each team.
        profiles.emplace(alone ? 0 : member.team, member.profile);
        // Compares addresses: player() has to refer into the roster, and the flag must be set on
        // that one member alone.
        EXPECT_EQ(member.player, &member == &plan.player());
        EXPECT_EQ(member.name, "玩家0" + std::to_string(member.number));
        const auto line_up = ids(member);
        EXPECT_EQ(member.remaining(), alone ? 4 : 3);
        if (member.player) continue;
        openers.insert(line_up[0]);
        EXPECT_EQ(std::set(line_up.begin(), line_up.end()).size(), line_up.size()) << "no vehicle twice";
      }
      // Lowest 1, highest the roster's size and as many different numbers as members: together
      // this means 1 to 6 without a gap or a repeat, or 1 to 4 when alone.
      EXPECT_EQ(*numbers.begin(), 1);
      EXPECT_EQ(*numbers.rbegin(), int(plan.roster.size()));
      EXPECT_EQ(numbers.size(), plan.roster.size());
      EXPECT_EQ(places.size(), plan.roster.size());
      EXPECT_EQ(profiles.size(), plan.roster.size()) << "no temperament twice in a team";
      EXPECT_EQ(openers.size(), plan.roster.size() - 1) << "everybody begins in another vehicle";
    }
  }
  EXPECT_EQ(seats.size(), 6u) << "the player fights on both sides and in all lanes";
}

TEST(EncounterPlan, MakesDoWithFewVehicles) {
  const auto check = [](int count, auto expected) {
    const auto plan = Formation::plan(vehicles(1, 3), vehicles(100, count), 7);
    // The player is let through whatever he has, as his line-up comes from his own three vehicles
    // and not from the short pool.
    for (const auto& member : plan.roster) EXPECT_TRUE(member.player || expected(ids(member)));
  };
  check(1, [](const auto& line_up) { return line_up == std::vector({100, 100, 100}); });
  // With two vehicles the second slot still differs from the first, and the third repeats the
  // second, as in 100, 101, 101.
  check(2, [](const auto& line_up) { return line_up[0] != line_up[1] && line_up[1] == line_up[2]; });
}

// ---- Who may fight

StoredVehicle fit_vehicle() {
  return *Samples::read(-12);
}

// Takes out the modules whose kind keep() turns down. Array is a handle, so removing from the
// local one changes the design itself.
template <class Keep>
void keep_modules(const Dict& design, Keep keep) {
  Array modules = design.array("modules");
  // Backwards, so that a removal doesn't shift the entries still to be looked at.
  for (std::size_t i = modules.size(); i-- > 0;)
    if (!keep(module_kind(modules[i].dict()))) modules.remove(i);
}

TEST(Formation, TellsWhyAVehicleMayNotFight) {
  Formation formation;
  EXPECT_EQ(formation.prepare(fit_vehicle())->problem, "");

  struct Fault {
    const char* reason;
    std::function<void(const Dict&)> make;
  };
  const Fault faults[] = {
      {"至少需要两名可用乘员。",
       [](const Dict& design) {
         keep_modules(design, [](ModuleKind kind) {
           return kind != ModuleKind::COMMANDER && kind != ModuleKind::GUNNER && kind != ModuleKind::LOADER &&
                  kind != ModuleKind::RADIO_OPERATOR;
         });
       }},
      {"驾驶员缺少可用岗位或观察装置。", [](const Dict& design) { design.array("optics").clear(); }},
      {"缺少油箱。",  // what keeps it from driving at all comes first
       [](const Dict& design) {
         keep_modules(design, [](ModuleKind kind) { return kind != ModuleKind::FUEL; });
       }},
      {"该车辆不符合参战条件：至少需要安装一个乘员舱门。",
       [](const Dict& design) { design.array("hatches").clear(); }},
      {"需要可用的武器、对应操作乘员和弹药。",
       [](const Dict& design) {
         design.array("guns").clear();
         keep_modules(design, [](ModuleKind kind) {
           return !is_autoloader(kind) && kind != ModuleKind::AMMO && kind != ModuleKind::ROUND;
         });
       }},
  };
  // One Formation serves all the faults, and the broken vehicles all stem from the same sample. A
  // result kept from the one before must therefore not be handed out for the next.
  for (const auto& fault : faults) {
    const StoredVehicle broken = fit_vehicle();
    fault.make(broken.design);
    EXPECT_EQ(formation.prepare(broken)->problem, fault.reason);
  }
}

TEST(Formation, PreparesAgainOnlyWhatHasChanged) {
  Formation formation;
  StoredVehicle entry = fit_vehicle();
  const auto first = formation.prepare(entry);
  // Compares the pointers: an equal vehicle, though read anew, gets the very object prepared
  // before. A new name alone is enough to need another.
  EXPECT_EQ(formation.prepare(fit_vehicle()), first);
  entry.name = "铁壁";
  EXPECT_EQ(formation.prepare(entry)->entry.name, "铁壁");
}

TEST(Formation, LeavesAVehicleAloneOverWhichGamesHaveEnded) {
  const UserFolder folder;
  const int id = Library::add(fit_vehicle().design, "甲").id;
  // A new Formation each time, so that no earlier result hides what the library has noted since.
  const auto problem = [] { return Formation().prepare(Library::list().at(0))->problem; };
  const auto end_over = [id](Library::Unasked what) {
    const auto play = [&] {
      const Library::Attempt attempt(id, what);
      // _exit runs no destructors, so the attempt is never closed, just as when a game crashes.
      // EXPECT_EXIT does this in a child process, and the note has to outlast it in the user's
      // folder.
      _exit(1);
    };
    for (int i = 0; i < 2; ++i) EXPECT_EXIT(play(), testing::ExitedWithCode(1), "");
  };
  end_over(Library::Unasked::VIEW);
  EXPECT_EQ(problem(), "") << "it can be driven without a picture";
  end_over(Library::Unasked::CHECK);
  EXPECT_NE(problem(), "");
  // The same vehicle is refused when it comes from list() but accepted when it is read by its id.
  // Saving it again then clears it for the list too.
  EXPECT_EQ(Formation().prepare(*Library::read(id))->problem, "") << "the player asks for it";
  ASSERT_EQ(Library::save(id, fit_vehicle().design, "甲"), FileError::NONE);
  EXPECT_EQ(problem(), "");
}

// ---- What is kept

TEST(Formation, KeepsLineUpAndPool) {
  const UserFolder folder;
  Formation formation;
  const auto catalogue = std::vector{fit_vehicle(), *Samples::read(-13)};
  // Nothing is saved yet, so the catalogue fills the slots in its order. It has only two vehicles,
  // and the third slot stays at 0, which is empty.
  EXPECT_EQ(formation.load_slots(catalogue), (Formation::LineUp{-12, -13, 0})) << "the first that may fight";
  EXPECT_TRUE(Formation::load_ai_pool().empty());

  ASSERT_EQ(Formation::save_slots({-11, 0, 4}), FileError::NONE);
  ASSERT_EQ(Formation::save_ai_pool({4, 9}), FileError::NONE);
  EXPECT_EQ(formation.load_slots(catalogue), (Formation::LineUp{-16, 0, 4})) << "-11 has a successor";
  EXPECT_EQ(Formation::load_ai_pool(), (std::vector{4, 9}));
  // The keys count from zero: "1" is the middle slot, "2" holds no number and "0" is absent. Both
  // of these become empty slots and are not filled from the catalogue.
  ASSERT_EQ(SettingsFile::save(Files::user("encounter_formation.cfg"),
                               {{"formation", Dict{{"1", -12}, {"2", "x"}}}}),
            FileError::NONE);
  EXPECT_EQ(formation.load_slots(catalogue), (Formation::LineUp{0, -12, 0}));
}

}  // namespace
}  // namespace tess
