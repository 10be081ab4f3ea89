/*
 * Checks Room and its seats as plain values, with no session or network. room() builds a room from
 * a line of letters and text() writes the seats back in the same letters, so that cases fit into
 * tables and results compare as strings. The last test takes a room through record() and read()
 * and then spoils single entries, to see the whole record refused.
 */
#include "online/room/room.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

using Holder = Seat::Holder;

// One letter a seat: "." empty, "x" locked, "a" … players who are ready, "A" … who are not,
// "0" … "2" computers of that difficulty.
Room room(std::string_view seats, int mode = 0, int start = 0) {
  Room made;
  made.rules.battle.free_for_all = mode == FREE_FOR_ALL;
  made.rules.start = start;
  made.port = 27180;
  for (const char c : seats) {
    Seat seat;
    if (c == 'x') seat.holder = Holder::LOCKED;
    // x is a letter too, so it is left out here. Peers follow the alphabet regardless of case: a
    // or A is 1, c is 3.
    if (std::isalpha(c) && c != 'x')
      seat = {.holder = Holder::PLAYER,
              .peer = std::tolower(c) - 'a' + 1,
              .name = std::string(1, c),
              .ready = std::islower(c) != 0,
              .synced = true};
    if (std::isdigit(c))
      seat = {.holder = Holder::COMPUTER, .ready = true, .synced = true, .difficulty = c - '0'};
    made.seats.push_back(seat);
  }
  made.name_computers();
  return made;
}

std::string text(const Room& room) {
  std::string all;
  for (const Seat& seat : room.seats) {
    if (seat.is_player()) all += seat.name;
    if (seat.is_computer()) all += char('0' + seat.difficulty);
    if (!seat.is_taken()) all += seat.holder == Holder::LOCKED ? 'x' : '.';
  }
  return all;
}

TEST(Seats, NewcomersEvenTheTeamsOut) {
  const struct {
    std::string_view seats;
    int mode;
    bool observers;
    std::optional<int> place;
  } cases[] = {
      {"a.....", 0, true, 3},
      {"a..b..", 0, true, 1},
      {"ab.c..", 0, true, 4},
      {".xxa..", 0, true, 4},  // locks count for their side
      {"a..xxx", 0, true, 1},
      {"a.bc", 1, true, 1},
      {"ab0c1d", 0, true, OBSERVER_SEAT},
      {"ab0c1d", 0, false, 2},  // in place of a computer
      {"abcxdx", 0, false, std::nullopt},
  };
  // Six seats are two sides of three. In "ab.c.." the left has two and the right one, so the place
  // is 4, the first free on the right. In ".xxa.." two locks outweigh one player, which gives 4 as
  // well.
  for (const auto& [seats, mode, observers, place] : cases) {
    Room one = room(seats, mode);
    one.rules.allow_observers = observers;
    EXPECT_EQ(one.place_for_newcomer(), place) << seats;
  }
}

TEST(Seats, FollowTheMode) {
  Room teams = room("ab1c.0");
  ASSERT_TRUE(teams.change_seats(1));
  // Four seats remain: the players move up in order and the computer 1 takes what is left, so that
  // the 0 goes.
  EXPECT_EQ(text(teams), "abc1");
  EXPECT_EQ(teams.seats[3].name, "AI 04");
  ASSERT_TRUE(teams.change_seats(0));
  // Back in teams they are dealt out by turns: a to seat 0, b to 3, c to 1 and the computer to 4.
  EXPECT_EQ(text(teams), "ac.b1.");

  Room crowd = room("abcde.");
  EXPECT_FALSE(crowd.change_seats(1));
  EXPECT_EQ(text(crowd), "abcde.");
}

TEST(Seats, SayWhyAMatchCannotStart) {
  constexpr const char* WAITING = "等待所有真人选车、同步并准备。";
  constexpr const char* SIDES = "蓝红双方都需要参战者。";
  const struct {
    std::string_view seats;
    int mode, start;
    const char* problem;
  } cases[] = {
      {"a..b..", 0, 0, ""},
      {"a..B..", 0, 0, WAITING},
      {"a..1..", 0, 1, "等待所有可用席位满员。"},
      {"axx1xx", 0, 1, ""},
      {"ab....", 0, 0, SIDES},
      {"axxxxx", 0, 1, SIDES},
      {"a...", 1, 0, "混战至少需要两名参战者。"},
      {"a1..", 1, 0, ""},
      {"a.....", 0, 2, ""},
      {"abcxxx", 0, 2, "请给双方保留可补位席位。"},
      {"axxx", 1, 2, "请至少开放两个参战席位。"},
  };
  // Start 1 wants the seats that are not locked to be full; start 2 accepts empty ones, yet
  // refuses when a side is locked altogether.
  for (const auto& [seats, mode, start, problem] : cases)
    EXPECT_EQ(room(seats, mode, start).start_problem(), problem) << seats << start;
  Room busy = room("a..b..");
  busy.phase = RoomPhase::RESULTS;
  EXPECT_EQ(busy.start_problem(), "请等待返回房间。");
  Room lacking = room("a..b..");
  lacking.seats[3].synced = false;
  EXPECT_EQ(lacking.start_problem(), WAITING);
}

TEST(Seats, NobodyPassesForAnother) {
  Room full = room("ab.0..");
  full.host = "铁壁";
  full.seats[0].name = "铁壁";
  full.seats[1].name = "Anna";
  const std::pair<const char*, const char*> names[] = {
      {"Ben", "Ben"},
      {"anna", "anna 2"},
      {"An\u200Bna", "Anna 2"},
      {"铁壁", "铁壁 2"},
      {"房主 铁壁", "铁壁 2"},
      {"系统", "系统 2"},
      {"AI 04", "AI 04 2"},
      {"\u3164\u00A0\u2060", "玩家"},
      {"一二三四五六七八九十一二三四五六七八九十一二三四五六",
       "一二三四五六七八九十一二三四五六七八九十一二三四"}};
  // Names are compared without regard to case or invisible characters, and cut to 24 characters.
  for (const auto& [wanted, given] : names) EXPECT_EQ(full.free_name(wanted), given);
  full.seats[2] = {.holder = Holder::PLAYER, .peer = 7, .name = names[8].second};
  // The number counts towards the 24 characters: 22 of the name, a blank and the 2.
  EXPECT_EQ(full.free_name(names[8].first), "一二三四五六七八九十一二三四五六七八九十一二 2");
}

TEST(Seats, ArriveAsTheyWereSentOrNotAtAll) {
  Room sent = room("aB.x21");
  sent.rules.name = "夜战";
  sent.rules.password = "geheim";
  sent.is_protected = true;
  sent.host = "a";
  sent.round = 3;
  sent.seats[0].vehicles = {{std::string(64, '0'), "坦克"}, {}};
  sent.observers.push_back({.holder = Holder::PLAYER, .peer = 9, .name = "z"});
  const Array record = sent.record();
  const auto read = Room::read(record);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->seats, sent.seats);
  EXPECT_EQ(read->observers, sent.observers);
  EXPECT_EQ(read->rules.password, "");
  EXPECT_TRUE(read->is_protected);
  EXPECT_EQ(read->summary(), sent.summary());
  // a, B and the observer z make three players; of six seats one is locked, which leaves five.
  EXPECT_EQ(sent.summary().players, 3);
  EXPECT_EQ(sent.summary().battle_capacity, 5);
  EXPECT_TRUE(sent.summary().waiting);

  const auto with = [&](std::size_t place, const Value& value) {
    // Copied, so that each case spoils the intact record and not that of the case before.
    Array changed = record.copy();
    changed.set(place, value);
    return Room::read(changed);
  };
  const auto with_seat = [&](const Value& seat) {
    Array seats = record.array(1).copy();
    seats.set(2, seat);
    return with(1, seats);
  };
  EXPECT_FALSE(Room::read(Array{1, 2}));
  EXPECT_FALSE(with(1, Array{Dict(), Dict()}));      // two seats
  EXPECT_FALSE(with(2, 99));                         // a phase
  EXPECT_FALSE(with(3, 70'000));                     // a port
  EXPECT_FALSE(with(4, "3"));                        // a round
  EXPECT_FALSE(with(5, Array{Dict()}));              // nobody watches
  EXPECT_FALSE(with(5, Array{record.array(1)[0]}));  // who sits already
  EXPECT_FALSE(with_seat(7));
  EXPECT_FALSE(with_seat(Dict{{"peer", 4}}));
  const Dict player = record.array(1).dict(0);
  Dict changed = player.copy();
  changed.set("peer", 0);
  EXPECT_FALSE(with_seat(changed));
  // Peers 1, 2 and 9 are in use. With 4 the same record is accepted, so it was the 0 alone that
  // failed.
  changed.set("peer", 4);
  EXPECT_TRUE(with_seat(changed));
  changed.set("vehicles", Array{Dict(), Dict(), Dict()});
  EXPECT_FALSE(with_seat(changed));
}

}  // namespace
}  // namespace tess
