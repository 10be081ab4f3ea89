/*
 * Tests what belongs to a running program: the clock, the step profiler, a bounded cache, and
 * settings, features and arguments. HeldClock moves time only by advance, so durations can be
 * compared exactly. The profiler and RunFacts keep state beyond a single call, so their tests
 * finish the step or put back what they have changed.
 */
#include <gtest/gtest.h>

#include "engine/core/cache.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/profile.hpp"
#include "engine/core/run_facts.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

TEST(Clock, StandsStillInTests) {
  HeldClock clock(1'795'370'709.5, 480);  // 2026-11-22 18:05:09 UTC
  const auto started = Clock::microseconds();
  EXPECT_EQ(Clock::text(Clock::utc(Clock::unix_time())), "2026-11-22 18:05:09");
  // 480 is the distance from UTC in minutes: eight hours later it is already the next day.
  EXPECT_EQ(Clock::text(Clock::local(Clock::unix_time())), "2026-11-23 02:05:09");
  clock.advance(0.5);
  EXPECT_EQ(Clock::microseconds() - started, 500'000);
  EXPECT_EQ(Clock::unix_seconds(), 1'795'370'710);
}

TEST(Profile, ScopesBookOwnAndInclusiveTime) {
  HeldClock clock;
  enum { VEHICLE, SUSPENSION, GROUND };
  // Outside a step begin answers -1, and end accepts that number, so profiled code runs unchanged
  // when nobody measures.
  EXPECT_EQ(Profile::begin(), -1);
  Profile::end(VEHICLE, -1);
  EXPECT_FALSE(Profile::finish_step());

  Profile::start_step();
  clock.advance(0.001);
  {
    const Profile::Scope vehicle(VEHICLE);
    clock.advance(0.002);
    const int suspension = Profile::begin();
    // Numbers count the scopes opened in this step: VEHICLE is 0, SUSPENSION is 1.
    EXPECT_EQ(suspension, 1);
    clock.advance(0.003);
    Profile::begin();  // left open: dropped with the scope below it
    clock.advance(0.004);
    // Closing by number also closes what was left open inside. The forgotten scope is not booked,
    // and its 4 ms go to SUSPENSION, which gets 3 + 4 = 7.
    Profile::end(SUSPENSION, suspension);
    const Profile::Scope ground(GROUND);
    clock.advance(0.005);
  }
  const auto step = Profile::finish_step();
  ASSERT_TRUE(step);
  // In microseconds: 1 ms before the first scope, then 2 + 7 + 5 = 14 inside VEHICLE, of which 2
  // are its own.
  EXPECT_EQ(step->duration, 15000);
  EXPECT_EQ(step->own[VEHICLE], 2000);
  EXPECT_EQ(step->inclusive[VEHICLE], 14000);
  EXPECT_EQ(step->own[SUSPENSION], 7000);
  EXPECT_EQ(step->inclusive[GROUND], 5000);
  EXPECT_EQ(Profile::begin(), -1);
}

TEST(Cache, DropsTheOldestInsertedAndComparesByValue) {
  Cache<Value, int> cache(2);
  Array outline{1, 2};
  cache.add(outline, 1);
  // The cache must hold the key as it was when added. Changing the array afterwards moves neither
  // the entry nor its key.
  outline.push(3);
  // 1.0 equals 1, so both must also lead to the same entry.
  EXPECT_EQ(*cache.find(Array{1.0, 2}), 1);
  EXPECT_FALSE(cache.find(outline));
  cache.add("b", 2);
  EXPECT_EQ(*cache.find(Array{1, 2}), 1);  // does not make it younger
  // The third entry pushes out [1, 2], the first one added, although it was found last. "b" stays,
  // so its function is not called and 2 comes back, not 0.
  EXPECT_EQ(cache.get("c", [] { return 3; }), 3);
  EXPECT_FALSE(cache.find(Array{1, 2}));
  EXPECT_EQ(cache.get("b", [] { return 0; }), 2);
}

TEST(RunFacts, FeaturesSettingsAndArguments) {
  const UserFolder folder;
  ASSERT_EQ(Files::write(Files::user("assets/game.cfg"), R"({"optimization": {"preload": false}})"),
            FileError::NONE);
  Files::set_data_roots({Files::user()});
  // Settings read earlier are kept, so they have to be forgotten before the new root counts.
  RunFacts::forget_settings();
  // true is the answer for a missing value, so false can only have come from the file.
  EXPECT_FALSE(RunFacts::setting("optimization/preload").flag(true));
  EXPECT_TRUE(RunFacts::setting("optimization/absent").is_none());
  RunFacts::set_setting("relay/port", 27181);
  EXPECT_EQ(RunFacts::setting("relay/port").whole(), 27181);
  // Takes the roots away before the folder is deleted, and forgets what was read from it.
  Files::set_data_roots({});
  RunFacts::forget_settings();

  EXPECT_FALSE(RunFacts::has("android"));
  {
    const FeatureSwitch phone("android", true);
    EXPECT_TRUE(RunFacts::has("android"));
  }
  EXPECT_FALSE(RunFacts::has("android"));

  const char* given[] = {"tessmark", "--battle-ai", "--opt_profile=1", "--opt_tick_cap"};
  RunFacts::start(4, given);
  EXPECT_TRUE(RunFacts::has_argument("--battle-ai"));
  EXPECT_EQ(RunFacts::argument_value("--opt_profile"), "1");
  // The argument was given but has no "=", so it has no value.
  EXPECT_FALSE(RunFacts::argument_value("--opt_tick_cap"));
  RunFacts::set_arguments({});
}

}  // namespace
}  // namespace tess
