/*
 * Plays battles from the room to the result, with the host's game deciding and the guests' copies
 * compared with it. The usual road is launch(), a choice of vehicles, the countdown cut short by
 * hurry() on the host, and then the live phase. From there the cases differ in who gets frames,
 * who leaves and how bad the line is. Losses and time limits are set on the host only, so what the
 * guests show of them has come over the network.
 */
#include "engine/core/text.hpp"
#include "online/battle/battle_players.hpp"

namespace tess {
namespace {

TEST_F(OnlineBattleTest, LeadsFromTheRoomThroughABattleAndBack) {
  sit(ben, OBSERVER_SEAT);
  launch();
  EXPECT_FALSE(ben.stage.find("确认出击")) << "he only watches";
  anna.stage.click("确认出击");
  // The last of the two fighters has chosen, so the countdown need not wait for the time to run
  // out.
  host.stage.click("确认出击");
  wait_for(Phase::COUNTDOWN);
  expect_alike(0.05);
  anna.stage.key(KeyCode::ENTER);
  EXPECT_FALSE(anna.stage.find("对局聊天")) << "not before it starts";
  host.battle->hurry();
  wait_for(Phase::LIVE);

  // Her keys drive the vehicle on the host, and the copies follow it.
  const Vehicle& driven = *vehicle(host, 4);
  const Vec3 start = driven.world_position();
  anna.stage.key_down(KeyCode::W);
  run(5);
  EXPECT_GT(distance(driven.world_position(), start), 4);
  // Copies of moving vehicles trail behind, so 1.5 m are allowed. Once she has let go of the key
  // and three seconds have passed, 0.1 m must do.
  expect_alike(1.5);
  anna.stage.key(KeyCode::ENTER);
  EXPECT_TRUE(anna.stage.find("对局聊天"));
  // W is still held down here. The brake on the host shows that the open chat has taken the key
  // away from the vehicle, and the wait lets that reach him.
  run(0.2);
  EXPECT_TRUE(driven.braking) << "who types does not drive";
  anna.stage.key_up(KeyCode::W);
  run(3);
  expect_alike(0.1);

  // One thing after the other closes, and the battle last.
  anna.stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(anna.stage.find("对局聊天"));
  EXPECT_FALSE(anna.stage.find("确认离开"));
  anna.stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(anna.stage.find("确认离开"));
  anna.stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(anna.stage.find("确认离开"));
  anna.stage.key(KeyCode::ENTER);
  EXPECT_TRUE(anna.stage.find("对局聊天"));
  anna.stage.tap("engine");  // what looks alive is alive
  run(0.3);
  EXPECT_FALSE(anna.stage.find("对局聊天"));
  EXPECT_FALSE(driven.plant.ignition_on);
  anna.stage.tap("engine");

  ben.stage.key(KeyCode::PERIOD);
  EXPECT_TRUE(ben.stage.find("蓝方 · 张三 · " + host.battle->player().slots[0].vehicle->entry.name));
  // F6 hides the interface, and the next Escape brings it back instead of asking whether to leave.
  ben.stage.key(KeyCode::F6);
  EXPECT_FALSE(ben.stage.find("自由"));
  ben.stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(ben.stage.find("自由"));

  // A loss, and the next sortie.
  destroy(4);
  EXPECT_FALSE(anna.battle->player().vehicle);
  // The news of the loss has to stand more than 30 pixels above the chat button, or the two would
  // overlap.
  for (Player* player : {&host, &ben})
    EXPECT_LT(player->stage.place(Text::format("Anna · %s", WRECK_REASONS[driven.damage.reason])).y + 30,
              player->stage.place("聊天").y);
  anna.stage.click("跳过");
  EXPECT_TRUE(anna.stage.find("重新出击"));
  anna.stage.click("确认出击");
  // Long enough for the second vehicle, slot 1, to be brought onto the field.
  run(7);
  EXPECT_EQ(anna.battle->player().active_slot, 1);
  ASSERT_TRUE(vehicle(anna, 4));
  expect_alike(0.1);

  // The room allows one respawn, so her second loss leaves her side with nobody and the host's
  // team 0 wins.
  destroy(4);
  wait_for(Phase::FINISHED);
  run(0.3);
  for (const Player* player : players) {
    EXPECT_EQ(player->battle->rules.result->winner, 0);
    // Index 1 is Anna, whose number is 4: the list holds those who take part, without gaps for
    // empty seats.
    EXPECT_EQ(player->battle->members()[1].deaths, 2);
    EXPECT_TRUE(player->stage.find("返回原房间"));
  }

  // Everybody reads for as long as he likes. The host's first press may have meant a menu.
  host.stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(host.left, 0);
  run(1);
  host.stage.key(KeyCode::ESCAPE);
  run(0.1);
  EXPECT_EQ(host.left, 1);
  // The host's return puts the room back into its first phase for everybody, though Anna is still
  // reading her result.
  EXPECT_EQ(anna.session.room().phase, RoomPhase::ROOM);
  host.act([this] { host.session.ready_local(true); });
  EXPECT_NE(host.session.start_problem(), "") << "she has not come back yet";
  EXPECT_TRUE(anna.stage.find("返回原房间"));
  anna.stage.click("返回原房间");
  EXPECT_EQ(anna.left, 1);
  // Ben loses the room but keeps the result on his screen until he closes it himself.
  host.act([this] { host.session.disconnect_room(); });
  run(0.5);
  EXPECT_FALSE(ben.session.joined());
  EXPECT_EQ(ben.left, 0);
  ben.stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(ben.left, 1);
}

TEST_F(OnlineBattleTest, TheHostNeedNotWaitForTheSlow) {
  for (Player* player : players) player->act([player] { player->session.ready_local(true); });
  run(0.3);
  players = {&host, &anna};  // Ben's game hangs
  host.act([this] { host.session.start_match(); });
  run(8);
  EXPECT_EQ(host.battle->phase(), Phase::LOAD);
  EXPECT_TRUE(anna.stage.find("尚在加载") && anna.stage.find("Ben"));
  // Only the host may remove somebody, and nobody is listed as waiting for herself.
  EXPECT_FALSE(anna.stage.find("移出") || anna.stage.find("Anna"));
  // The first press asks, the second one confirms.
  host.stage.click("移出");
  host.stage.click("移出房间");
  // Ben's game gets frames again, which it needs to read that he was removed.
  players = {&host, &anna, &ben};
  run(0.5);
  EXPECT_EQ(ben.session.notice(), "你已被房主移出房间。");
  EXPECT_EQ(anna.session.notice(), "有玩家在战场加载期间退出。");
  // A removal during loading ends the match for those who stay as well, so all three battles are
  // taken down before he joins again.
  EXPECT_EQ(anna.left, 1);
  for (Player* player : players) player->leave_battle();
  join(ben, "Ben");
  EXPECT_TRUE(ben.session.joined()) << ben.session.notice();
}

TEST_F(OnlineBattleTest, NobodyFallsOutOfABattleForAHiccup) {
  launch();
  for (Player* player : players) player->stage.click("确认出击");
  wait_for(Phase::COUNTDOWN);
  host.battle->hurry();
  wait_for(Phase::LIVE);
  constexpr const char* SILENT = "等待参战者与车辆状态…";
  players = {&anna, &ben};  // the host's machine stands still
  // A short silence of the host is passed over; after 21.5 seconds in all the guests are told that
  // they are waiting.
  run(1.5);
  EXPECT_FALSE(anna.stage.find(SILENT));
  run(20);
  EXPECT_TRUE(anna.stage.find(SILENT) && ben.stage.find(SILENT));
  players = {&host, &anna};  // now Ben's
  run(20);
  // Guests hear only from the host, so Ben's silence does not make Anna wait.
  EXPECT_FALSE(anna.stage.find(SILENT));
  players = {&host, &anna, &ben};
  run(0.5);
  players = {};  // and all three: nobody could hear the others
  // The list is empty, so only the clock moves. The 27 seconds must not be held against anybody
  // when all come back at once.
  run(27);
  players = {&host, &anna, &ben};
  run(0.5);
  EXPECT_TRUE(everybody(Phase::LIVE));
  expect_alike(0.1);

  // The battle ends without him, and the others return to the room.
  players = {&host, &anna};
  run(12);
  // Brings the limit down to the time already played, so the battle ends on time at the host's
  // next step.
  host.battle->rules.kind.time_limit = host.battle->rules.elapsed;
  run(3);
  host.stage.click("返回原房间");
  run(8);
  players = {&host, &anna, &ben};
  // Ben was away for 12 + 3 + 8 = 23 seconds, over the end of the battle and the others' return,
  // and still finds his result.
  run(0.5);
  EXPECT_TRUE(ben.stage.find("返回原房间")) << ben.session.notice();
  players = {&host, &anna};
  // In the room patience is shorter: 11 silent seconds cost him his place, where 20 in the battle
  // did not.
  run(11);
  EXPECT_EQ(host.session.room().summary().players, 2) << "here all wait for him, though not forever";
}

TEST_F(OnlineBattleTest, PlayersMayLeaveAtAnyTime) {
  sit(ben, 4);
  launch();
  // Before the battle is live, one who leaves ends it for all. Further down he leaves a live one,
  // and the others go on.
  ben.act([this] { ben.session.disconnect_room(); });
  run(0.2);
  for (Player* player : players) {
    EXPECT_EQ(player->left, 1);
    // A player who still has a battle ignores the next match request, so the old ones must go
    // before the second launch.
    player->leave_battle();
  }
  EXPECT_EQ(anna.session.notice(), "有玩家在战场加载期间退出。");

  join(ben, "Ben");
  sit(ben, 4);
  launch();
  run(20.1);  // nobody chooses
  wait_for(Phase::COUNTDOWN);
  host.battle->hurry();
  wait_for(Phase::LIVE);

  // Who has lost everything watches the others.
  destroy(4);
  anna.stage.click("跳过");
  anna.stage.click("确认出击");
  run(7);
  destroy(4);
  // Her view stays with the wreck for about four seconds before she becomes a spectator. The phase
  // is still LIVE because Ben, on her side, fights on.
  run(4.2);
  EXPECT_TRUE(anna.stage.find("阵亡观战 · 3v3 团队战"));
  EXPECT_EQ(anna.battle->phase(), Phase::LIVE);

  ben.stage.key(KeyCode::ESCAPE);
  ben.stage.click("确认离开");
  run(0.2);
  EXPECT_EQ(ben.left, 2);
  ben.leave_battle();
  // Ben has no battle any more, and wait_for() reads the battle of everyone in the list.
  players.pop_back();
  wait_for(Phase::FINISHED);
  EXPECT_TRUE(anna.battle->members()[2].left);
  EXPECT_EQ(anna.battle->rules.result->winner, 0);
}

TEST_F(OnlineBattleTest, TheHostMayWatchHowOthersFightAlone) {
  sit(host, OBSERVER_SEAT);
  host.act([this] {
    host.session.configure({{"mode", 1}});
    // Seats count from 0 and members from 1, so the computer on seat 2 is member 3 below.
    host.session.manage(2, Session::SeatChange::COMPUTER, 2);
  });
  run(1);
  launch();
  for (Player* player : {&anna, &ben}) player->stage.click("确认出击");
  wait_for(Phase::COUNTDOWN);
  host.battle->hurry();
  wait_for(Phase::LIVE);
  const Vec3 start = vehicle(host, 3)->world_position();
  run(8);
  EXPECT_GT(distance(vehicle(host, 3)->world_position(), start), 3) << "the computer's crew drives";
  expect_alike(2);
  EXPECT_TRUE(host.stage.find("观察者 · 四人混战"));

  // The battle runs on the host's machine even while he only watches, so his leaving ends it for
  // all.
  host.stage.key(KeyCode::ESCAPE);
  host.stage.click("确认离开");
  run(0.5);
  for (const Player* player : players) EXPECT_EQ(player->left, 1);
  EXPECT_EQ(anna.session.notice(), "房主已关闭房间。");
}

TEST_F(OnlineBattleTest, VehiclesDriveEvenlyAtGuests) {
  launch();
  for (Player* player : players) player->stage.click("确认出击");
  wait_for(Phase::COUNTDOWN);
  host.battle->hurry();
  wait_for(Phase::LIVE);
  for (Player* player : {&host, &anna}) player->stage.key_down(KeyCode::W);
  run(6);
  struct Case {
    bool bad_line;
    double slowest, fastest;  // of the host's speed, in nine of ten frames
  };
  for (const Case& c : {Case{false, 0.95, 1.05}, Case{true, 0.8, 1.2}}) {
    for (Player* player : players) player->line->is_bad = c.bad_line;
    run(1);
    for (const int member : {1, 4}) {  // another's vehicle, and her own
      std::vector<double> paces;
      // The drawn place is taken, not the simulated one, since unevenness is what the player would
      // see.
      Vec3 last = vehicle(anna, member)->drawn_world().origin;
      for (int frame = 0; frame < 100; ++frame) {
        run(SceneTree::STEP);
        const Vec3 at = vehicle(anna, member)->drawn_world().origin;
        // The way drawn in one frame, as a speed, divided by the host's speed. 1 is perfectly
        // even; at 10 m/s on the host, a frame drawn at 9.5 m/s gives 0.95.
        paces.push_back(distance(at, std::exchange(last, at)) / SceneTree::STEP /
                        length(vehicle(host, member)->linear_velocity()));
      }
      std::ranges::sort(paces);
      // Of 100 sorted paces, indexes 5 and 94 leave out the five slowest and the five fastest.
      EXPECT_GT(paces[5], c.slowest) << member;
      EXPECT_LT(paces[94], c.fastest) << member;
    }
  }
}

TEST_F(OnlineBattleTest, StaysInStepOverABadLine) {
  for (Player* player : players) player->line->is_bad = true;
  sit(ben, 4);
  launch();
  // Nobody chooses, so the time for it has to run out, with a little more for late messages.
  run(20.5);
  wait_for(Phase::COUNTDOWN);
  host.battle->hurry();
  wait_for(Phase::LIVE);
  constexpr KeyCode KEYS[]{KeyCode::W, KeyCode::A, KeyCode::S, KeyCode::D, KeyCode::SPACE};
  // The fixed seed presses the same keys on each run. W is held four times out of five, so the
  // vehicles keep moving about.
  Random chance(3);
  for (double time = 0; time < 120; time += 1.5) {
    for (Player* player : players)
      for (const KeyCode key : KEYS)
        chance.chance(key == KeyCode::W ? 0.8 : 0.3) ? player->stage.key_down(key)
                                                     : player->stage.key_up(key);
    run(1.5);
    // Vehicles that turn and brake at random over a late line may be 6 m apart; at rest they have
    // to agree to half a metre.
    expect_alike(6);
  }
  for (Player* player : players)
    for (const KeyCode key : KEYS) player->stage.key_up(key);
  run(10);  // until everything has rolled to a stop
  expect_alike(0.5);
  const auto& told = host.battle->members();
  EXPECT_GT(told[1].shots + told[2].shots, 5);
  host.battle->rules.kind.time_limit = host.battle->rules.elapsed;
  wait_for(Phase::FINISHED);
  for (const Player* player : players) {
    for (std::size_t i = 0; i < told.size(); ++i)
      EXPECT_EQ(BattleMessages::score_of(player->battle->members()[i]), BattleMessages::score_of(told[i]));
    EXPECT_EQ(player->battle->rules.result->winner, host.battle->rules.result->winner);
  }
}

}  // namespace
}  // namespace tess
