/*
 * Checks which battle messages the reading side accepts and what it keeps of them. Rows are built
 * by to_row or by hand and given to from_row or read_event, where a refused row comes back as an
 * empty result. So each case first asks whether there is a result, then looks into it.
 */
#include "online/battle/battle_messages.hpp"

#include <gtest/gtest.h>

#include "engine/core/pack.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {
namespace {

using namespace BattleMessages;

// As it comes out at the other end.
template <class T>
T sent(const T& message) {
  // Both dereferences count on success, so pass only messages that must be accepted.
  return *from_row<T>(*Pack::value(Pack::bytes(to_row(message))));
}

TEST(BattleMessages, ControlsAreBroughtIntoTheirRange) {
  const auto read = [](const Value& steering, const Value& aim, const Value& triggers) {
    return from_row<Controls>(Array{steering, aim, false, triggers});
  };
  const Floats forward{3, 4}, lost{std::nanf(""), 0}, infinite{0, INFINITY, 0};
  // Steering (3, 4) has length 5 and comes back as (0.6, 0.8): shortened to length one, with its
  // direction kept. Triggers 15 come back as 7, the three lowest bits.
  const auto controls = read(forward, {}, 15);
  ASSERT_TRUE(controls);
  EXPECT_NEAR(controls->steering.x, 0.6, 1e-9);
  EXPECT_NEAR(controls->steering.y, 0.8, 1e-9);
  EXPECT_EQ(controls->triggers, 7);
  EXPECT_FALSE(read(lost, {}, 0));
  // What cannot be brought into range refuses the whole row: an infinite aim here, then an aim of
  // two numbers and a trigger value of 1.5. An empty aim is fine, as the first row shows.
  EXPECT_FALSE(read(forward, infinite, 0));
  EXPECT_FALSE(read(forward, Floats{1, 2}, 0));
  EXPECT_FALSE(read(forward, {}, 1.5));
  const Controls neutral;
  EXPECT_EQ(sent(neutral), neutral);
}

TEST(BattleMessages, ALongReportIsCutToWhatFits) {
  CombatResult result{.reason = WreckReason::AMMUNITION};
  // The lists are filled past what is kept: 40 hits for 28, 60 events for 24, 50 path points for
  // 36 and 15 layers for 12.
  result.hits.resize(40, {.key = {PartKind::ERA, 12, 700}, .label = "反应装甲", .source = Harm::JET});
  result.events.resize(60, "乘员 车长 重伤");
  Impact& impact = result.impact.emplace();
  impact.path.resize(50, Vec3(1, 2, 3));
  impact.layers.resize(15);
  impact.layers[0].tile = PartKey{PartKind::ERA, 1, 2};
  impact.origins.resize(99);
  impact.rays.resize(99);
  impact.exit = {{4, 5, 6}, UP};
  const Round round = Arms::round_profile({.caliber = 125, .speed = 150}, RoundKind::APFSDS);
  const ImpactEvent contact{.round = round, .shot = {.kind = WeaponKind::AUTOCANNON}};
  const Event event = Struck{.target = 3, .event = contact, .result = result};

  const Bytes message = OnlineProtocol::packet(OnlineProtocol::Message::EVENT, Array{1, to_row(event)});
  EXPECT_LT(message.size(), OnlineProtocol::CONTROL_PACKET / 4);
  const auto read = read_event(to_row(event));
  ASSERT_TRUE(read);
  const auto& struck = std::get<Struck>(*read);
  EXPECT_EQ(struck.event.round.flight_art, "dart");
  // Nothing above gives the impact itself a weapon kind; only the shot in the contact names the
  // autocannon.
  EXPECT_EQ(struck.result->impact->weapon_kind, WeaponKind::AUTOCANNON);
  EXPECT_EQ(struck.result->hits.size(), 28u);
  EXPECT_EQ(struck.result->events.size(), 24u);
  EXPECT_EQ(struck.result->impact->path.size(), 36u);
  EXPECT_EQ(struck.result->impact->layers.size(), 12u);
  EXPECT_EQ(struck.result->impact->layers[0].tile, impact.layers[0].tile);
  EXPECT_EQ(struck.result->impact->exit->point, Vec3(4, 5, 6));
}

TEST(BattleMessages, NothingOfAnotherShapeIsRead) {
  const Array pose{3, Floats(9, 1.0f)};
  // A valid clock, so that the rows using it can fail only for what stands beside it. Four poses
  // pass and five do not, nor does a third element after the list.
  const Value clock = to_row(Poses{}).array()[0];
  EXPECT_TRUE(from_row<Poses>(Array{clock, Array{pose, pose, pose, pose}}));
  EXPECT_FALSE(from_row<Poses>(Array{clock, Array{pose, pose, pose, pose, pose}}));
  EXPECT_FALSE(from_row<Poses>(Array{clock, Array{pose}, 1}));
  EXPECT_FALSE(from_row<Poses>(Array{Array{}, Array{pose}}));
  EXPECT_FALSE(from_row<Spawn>(Array{1, 0, 1, Floats{0, 0, 0}, NOT_A_NUMBER}));
  // 1e30 is a finite number, yet too far away for a place to spawn.
  EXPECT_FALSE(from_row<Spawn>(Array{1, 0, 1, Floats{0, 1e30f, 0}, 0.0}));
  EXPECT_FALSE(read_event("live"));
  EXPECT_FALSE(read_event(Array{"explode", Array{}}));
  EXPECT_TRUE(read_event(Array{"live", Array{}}));
}

}  // namespace
}  // namespace tess
