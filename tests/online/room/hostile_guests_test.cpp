/*
 * Runs a real Session host with guests on a MemoryNetwork and lets Strangers, who write their own
 * packets, try to wear it down; in the later tests the Stranger is the host and a Session the
 * victim. Time stands still except in run(), which calls the attack, advances the held clock and
 * lets the tree do a frame, in this order. expect_undisturbed() shows whether ordinary guests
 * still get their chat and ready state through while an attack goes on.
 */
#include <gtest/gtest.h>

#include "engine/core/clock.hpp"
#include "engine/core/compress.hpp"
#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "engine/net/memory_transport.hpp"
#include "engine/scene/tree.hpp"
#include "online/room/session.hpp"
#include "support/free_port.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

using Message = OnlineProtocol::Message;

// Somebody with a program of his own, who says what he likes.
struct Stranger {
  explicit Stranger(MemoryNetwork& network) : line(network) {}

  void say(Message message, const Value& data) {
    line.send(PeerTransport::HOST, OnlineProtocol::packet(message, data));
  }
  void knock(const std::string& name, const std::string& password) {
    line.connect("", PORT);
    say(Message::HELLO, Array{OnlineProtocol::compatibility(), name, password});
  }
  // What has come since.
  int count(Message kind) {
    // poll() empties the line, so events of other kinds are lost too: asking for ROOM and then for
    // REJECT without a frame between would find nothing the second time.
    int found = 0;
    for (const PeerTransport::Event& event : line.poll())
      if (event.kind == PeerTransport::Event::MESSAGE)
        found += OnlineProtocol::read_packet(event.message, false)->message == kind;
    return found;
  }

  static constexpr int PORT = 27180;
  MemoryTransport line;
};

// A room with a host and two guests, who notice nothing of what others try.
class HostileGuestsTest : public testing::Test {
 protected:
  static constexpr const char* PASSWORD = "7391";
  static constexpr double FRAME = 0.02;

  HostileGuestsTest() {
    const auto entry = Samples::read(Samples::SAMPLES[0].id);
    vehicles = {entry, entry};
    host.create({{"password", PASSWORD}}, "铁壁", Stranger::PORT, vehicles);
    // The guests enter one after the other, which fixes their seats: the host has 0, Anna 3 and
    // Ben 1.
    for (Session* guest : {&anna, &ben}) {
      enter(*guest, guest == &anna ? "Anna" : "Ben");
      run(1.5);
    }
  }
  Session& player() {
    return tree.add_service<Session>(
        "player", Session::Means{std::make_unique<MemoryTransport>(network), {}, free_port()});
  }
  void enter(Session& guest, const char* name) {
    guest.connect_to({.address = "127.0.0.1", .port = Stranger::PORT}, PASSWORD, name, vehicles);
  }
  void run(double seconds, const std::function<void()>& attack = {}) {
    // Counted down with a tolerance, so that rounding errors add no extra frame. 0.25 seconds take
    // 13 frames, as the last one started is run in full.
    for (double left = seconds; left > 1e-6; left -= FRAME) {
      if (attack) attack();
      clock.advance(FRAME);
      tree.frame(FRAME);
    }
  }
  // What one of them does, the other sees at once.
  void expect_undisturbed(const std::function<void()>& attack = {}) {
    // The number makes the text new on each call, so that a count of 1 means neither lost nor
    // shown twice.
    const std::string text = "第" + std::to_string(++said) + "句";
    const bool ready = ben.room().find(anna.self_id())->ready;
    anna.ready_local(!ready);
    anna.talk().send_chat(text);
    run(0.25, attack);
    EXPECT_EQ(std::ranges::count(ben.talk().chat_history(), text, &ChatLine::text), 1);
    EXPECT_EQ(ben.room().find(anna.self_id())->ready, !ready);
  }

  UserFolder folder;
  HeldClock clock;
  // The network stands before the tree and the tree before the players: player() uses both while
  // the members are initialised, and the sessions' transports must go before the network they were
  // made on.
  MemoryNetwork network;
  Session::Vehicles vehicles;
  SceneTree tree;
  Session &host = player(), &anna = player(), &ben = player();
  int said = 0;
};

TEST(Inbox, WhoeverTalksMuchKeepsNobodyElseWaiting) {
  Inbox inbox;
  for (const int peer : {2, 2, 2, 2, 3, 4, 4})
    inbox.add({.kind = PeerTransport::Event::MESSAGE, .peer = peer, .message = Bytes(1000)});
  EXPECT_GE(inbox.size(2), 4000u);
  std::vector<int> order;
  const auto hear = [&](int silent) {
    while (const auto event = inbox.next([&](int peer) { return peer != silent; }))
      order.push_back(event->peer);
    return std::exchange(order, {});
  };
  // Peers take turns: after the first message of 2 comes that of 3, though three more of 2 arrived
  // before it. Peer 4 is refused by the filter, and his two messages stay for the next call.
  EXPECT_EQ(hear(4), (std::vector{2, 3, 2, 2, 2}));
  EXPECT_EQ(hear(0), (std::vector{4, 4}));
  EXPECT_EQ(inbox.size(2), 0u);
}

TEST_F(HostileGuestsTest, NobodySwampsTheOthersThroughTheHost) {
  Stranger eve(network);
  eve.knock("Eve", PASSWORD);
  run(1.2);
  const std::string hash = host.room().seats[0].vehicles.at(0).hash;
  // 400 packets a frame make 20,000 a second. Ready state and seat alternate, so that these are
  // real changes each time, which a host could pass on to his guests.
  const auto flood = [&] {
    for (int i = 0; i < 100; ++i) {
      eve.say(Message::READY, i % 2 == 0);
      eve.say(Message::ACK, hash);
      eve.say(Message::FORGET_BLUEPRINT, hash);  // it is long, and would be sent once more
      eve.say(Message::MOVE_SEAT, i % 2 == 0 ? 4 : 5);
    }
    eve.line.poll();
  };
  run(3, flood);
  EXPECT_LT(anna.statistics().down, 50'000);  // bytes a second
  EXPECT_LT(host.statistics().up, 500'000);
  expect_undisturbed(flood);
}

TEST_F(HostileGuestsTest, SilenceTakesNoPlaces) {
  // A deque, because it grows at the end without moving the strangers who are already connected.
  std::deque<Stranger> strangers;
  const auto connect = [&] { strangers.emplace_back(network).line.connect("", Stranger::PORT); };
  // One new connection a frame, none with a greeting: 50 have been made before Carl knocks, and
  // more keep coming while he does.
  run(1, connect);
  Session& carl = player();
  enter(carl, "Carl");
  run(1, connect);
  EXPECT_TRUE(carl.joined()) << carl.notice();
  expect_undisturbed(connect);
}

TEST_F(HostileGuestsTest, PasswordsAreGuessedSlowly) {
  constexpr double SECONDS = 20;
  std::deque<Stranger> strangers;
  for (int i = 0; i < 8; ++i) strangers.emplace_back(network).knock("Eve", "0000");
  int guesses = 0;
  const auto guess = [&] {
    for (Stranger& one : strangers) {
      // Each stranger waits for his refusal before he tries again, so this counts answered
      // guesses, and it is the host's pace that keeps them to 60 in 20 seconds.
      if (one.count(Message::REJECT) == 0) continue;
      ++guesses;
      one.knock("Eve", "0000");
    }
  };
  run(SECONDS, guess);
  EXPECT_LE(guesses, 3 * SECONDS);
  EXPECT_NE(host.notice().find("可能有人在猜测"), std::string::npos) << host.notice();
  Session& carl = player();
  enter(carl, "Carl");
  run(5, guess);
  EXPECT_TRUE(carl.joined()) << carl.notice();
  expect_undisturbed(guess);
}

TEST_F(HostileGuestsTest, ComingAndGoingDrivesNothingOutOfTheChat) {
  host.talk().send_chat("八点开始");
  Stranger eve(network);
  const auto come_and_go = [&] {
    if (!eve.line.is_connected(PeerTransport::HOST)) eve.knock("买金币", PASSWORD);
    if (eve.count(Message::ROOM) > 0) eve.say(Message::LEAVE, {});
  };
  // Ten minutes are 30,000 frames of joining and leaving. The notes about it must not push what
  // was really said out of the history.
  run(600, come_and_go);
  const std::vector<ChatLine> history = anna.talk().chat_history();
  EXPECT_EQ(std::ranges::count(history, "八点开始", &ChatLine::text), 1);
  expect_undisturbed(come_and_go);

  // Who is kicked does not come back for a minute. Others may, also from his address.
  const auto stay = [&](const char* name) {
    eve.knock(name, PASSWORD);
    run(1.2);
    return eve.count(Message::ROOM) > 0;
  };
  run(1);
  ASSERT_TRUE(stay("买金币"));
  host.kick_player(eve.line.self());
  run(0.5);
  EXPECT_FALSE(stay("买金币"));
  EXPECT_TRUE(stay("Nobody"));
  eve.say(Message::LEAVE, {});
  // With the 2.9 seconds since the kick this makes 62.9, just over the minute.
  run(60);
  EXPECT_TRUE(stay("买金币"));
  Session& carl = player();
  enter(carl, "Carl");
  run(1.2);
  EXPECT_TRUE(carl.joined()) << carl.notice();
}

// What a guest says while his vehicle is checked has to wait, and a few bytes can be very much once they are
// unpacked.
TEST_F(HostileGuestsTest, NobodyFillsTheMemoryOfTheHost) {
  Stranger eve(network);
  eve.knock("Eve", PASSWORD);
  run(1.2);
  Array empties;
  // 30,000 equal entries shrink to very little when packed, yet each becomes a dictionary of its
  // own when read.
  for (int i = 0; i < 30'000; ++i) empties.push(Dict{{"", Value()}});
  const auto send = [&](const Dict& design) {
    const std::string text = *Json::write(design);
    eve.say(Message::BLUEPRINT, Array{Digest::sha256(text), "x", compress(text)});
    return Digest::sha256(text);
  };

  // Vehicles of 6 kB that take 20 MB each: the host keeps what is in use, and not many of the others.
  std::vector<std::string> hashes;
  for (int i = 0; i < 8; ++i) {
    Dict design = vehicles[0]->design.copy();
    // The number i makes text and digest differ, so that these are eight vehicles and not one sent
    // eight times.
    design.dict("hull").set("x", Array{i, empties});
    hashes.push_back(send(design));
    run(2.5);
  }
  EXPECT_TRUE(host.vehicles().find(host.room().seats[0].vehicles.at(0).hash));
  const auto is_kept = [&](const std::string& hash) { return bool(host.vehicles().find(hash)); };
  EXPECT_TRUE(is_kept(hashes.back()));
  EXPECT_LE(std::ranges::count_if(hashes, is_kept), 6);

  Dict design = vehicles[0]->design.copy();
  for (int i = 0; i < 2; ++i) {
    design.set("name", i);
    send(design);
    // No frame is run in between, so these arrive while the vehicle before them is still
    // unchecked.
    for (int k = 0; k < 30; ++k) eve.say(Message::BLUEPRINT, empties);
  }
  expect_undisturbed();
  EXPECT_FALSE(eve.line.is_connected(PeerTransport::HOST));
}

// A host with a program of his own, too, and his guest.
class HostileHostTest : public HostileGuestsTest {
 protected:
  HostileHostTest() {
    mallory.line.listen(Stranger::PORT + 1, 12);
    carl.connect_to({.address = "127.0.0.1", .port = Stranger::PORT + 1}, "", "Carl", vehicles);
    // tell() needs a peer at place 0, so Carl's connection has to arrive first.
    run(FRAME);
    tell(Message::ROOM, room.record());
  }
  void tell(Message message, const Value& data) {
    mallory.line.send(mallory.line.peers().at(0), OnlineProtocol::packet(message, data));
  }
  void announce_match() {
    // The room goes first, then PREPARE with the same round. The round rises with each call, so no
    // announcement repeats an earlier one.
    room.phase = RoomPhase::LOADING;
    ++room.round;
    tell(Message::ROOM, room.record());
    tell(Message::PREPARE, Dict{{"seed", 5},
                                {"room", room.rules_record()},
                                {"slots", room.seats_record()},
                                {"observers", Array()},
                                {"environment", Dict{{"weather", 0}, {"moment", 0}, {"wind", 0.1}}},
                                {"round", room.round}});
  }

  Stranger mallory{network};
  Session& carl = player();
  Room room = host.room();
};

TEST_F(HostileHostTest, NobodyIsDraggedThroughMatches) {
  int matches = 0;
  carl.match_requested.connect(&carl, [&](const Dict&) { ++matches; });
  // A high round must not stick to Carl: in his own room below, the first match is round 1 again.
  room.round = 1'000'000;
  // 1,500 matches are announced and cancelled in 30 seconds; two to six of them may reach the
  // game.
  run(30, [&] {
    announce_match();
    tell(Message::CANCEL, "…");
  });
  EXPECT_GE(matches, 2);
  EXPECT_LE(matches, 6);

  // Nothing of it is left when he has a room of his own.
  carl.disconnect_room();
  ASSERT_TRUE(carl.create({}, "Carl", Stranger::PORT + 2, vehicles));
  EXPECT_EQ(carl.room().phase, RoomPhase::ROOM);
  Session& dora = player();
  dora.connect_to({.address = "127.0.0.1", .port = Stranger::PORT + 2}, "", "Dora", vehicles);
  run(1);
  for (Session* one : {&carl, &dora}) one->ready_local(true);
  run(0.2);
  matches = 0;
  carl.start_match();
  run(0.2);
  EXPECT_EQ(matches, 1);
  EXPECT_EQ(dora.room().phase, RoomPhase::LOADING);
  EXPECT_EQ(dora.room().round, 1);
}

// Each vehicle takes a while to be checked.
TEST_F(HostileHostTest, AMatchWaitsOnlyForItsOwnVehicles) {
  int matches = 0;
  carl.match_requested.connect(&carl, [&](const Dict&) { ++matches; });
  const auto blueprint = OnlineProtocol::blueprint(Samples::read(Samples::SAMPLES[1].id)->design);
  // These 60 would take 60 frames at one a frame. The match needs just the one sent after them,
  // and has it within three.
  for (int i = 0; i < 60; ++i) tell(Message::BLUEPRINT, Array{std::string(64, 'f'), "x", Bytes(9)});
  tell(Message::BLUEPRINT, Array{blueprint->hash, "x", blueprint->packed});
  room.seats[0].vehicles[1].hash = blueprint->hash;
  announce_match();
  // Emptied here, so that the count below covers the three frames alone.
  mallory.line.poll();
  run(3 * FRAME);
  EXPECT_EQ(matches, 1);
  EXPECT_TRUE(carl.vehicles().find(blueprint->hash));
  EXPECT_LE(mallory.line.poll().size(), 3u) << "one a frame";
}

// His guests see what is said, but no more than they can read.
TEST_F(HostileHostTest, NoHostFloodsTheChat) {
  std::vector<std::string> read;
  carl.talk().chat_received.connect(&carl, [&](const ChatLine& line) { read.push_back(line.text); });
  int count = 0;
  const auto write = [&](int lines) {
    for (int i = 0; i < lines; ++i)
      tell(Message::CHAT,
           Dict{{"peer", 1}, {"name", "Mallory"}, {"text", std::to_string(++count)}, {"team", false}});
  };
  // Whatever comes late and all at once is there, and in order.
  write(50);
  run(3);
  ASSERT_EQ(read.size(), 50u);
  for (int i = 0; i < 50; ++i) EXPECT_EQ(read[i], std::to_string(i + 1));
  // 250 frames of 24 lines make 6,000, of which at most 120 may be read. Lines are left out, but
  // the very last one comes through once it is quiet.
  run(5, [&] { write(24); });
  EXPECT_LE(read.size(), 50u + 6 * 20);
  run(5);
  EXPECT_EQ(read.back(), std::to_string(count));
}

}  // namespace
}  // namespace tess
