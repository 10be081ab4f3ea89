/*
 * Plays whole sessions against each other in one process: coming, talking, changing seats,
 * loading, battle and return. The fixture's sessions share a MemoryNetwork and a held clock, and
 * nothing moves until run() does frames, so limits of seconds or minutes are tested without
 * waiting for them. Signals of a session are collected in its Ears. One test meets over real UDP
 * sockets, where conditions are awaited instead of time; another floods both a host and a guest
 * with messages from Forger, and the last is about the saved lists of rooms.
 */
#include "online/room/session.hpp"

#include <gtest/gtest.h>

#include "engine/core/clock.hpp"
#include "engine/core/pack.hpp"
#include "engine/core/random.hpp"
#include "engine/net/memory_transport.hpp"
#include "engine/net/udp_transport.hpp"
#include "support/free_port.hpp"
#include "support/patience.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

using Message = OnlineProtocol::Message;

// Several players in one program.
class SessionTest : public testing::Test {
 protected:
  static constexpr int PORT = 27180;
  static constexpr const char* PASSWORD = "geheim";

  // What a player has heard apart from the state of the room.
  struct Ears {
    std::vector<std::pair<Message, int>> battle;
    Dict match;
    int closed = 0, returned = 0;
  };

  Session& player() {
    auto& session = tree.add_service<Session>(
        "player", Session::Means{std::make_unique<MemoryTransport>(network), {}, free_port()});
    // The handlers keep this reference. A map leaves its entries in place when others are added,
    // so it holds when later players come.
    Ears& ear = ears[&session];
    session.battle_packet.connect(&session, [&ear](Message message, const Value&, int from) {
      ear.battle.emplace_back(message, from);
    });
    session.match_requested.connect(&session, [&ear](const Dict& match) { ear.match = match; });
    session.session_closed.connect(&session, [&ear] { ++ear.closed; });
    session.room_returned.connect(&session, [&ear] { ++ear.returned; });
    return session;
  }
  Session& host(const Dict& settings = {}) {
    Session& session = player();
    EXPECT_TRUE(session.create(settings, "张三", PORT, vehicles));
    return session;
  }
  Session& guest(const std::string& name, const std::string& password = "") {
    Session& session = player();
    // True here means that the attempt has begun, not that he got in: a wrong password passes this
    // check. Whoever needs him inside has to ask joined().
    EXPECT_TRUE(session.connect_to({.address = "127.0.0.1", .port = PORT}, password, name, vehicles));
    run();
    return session;
  }

  void run(double seconds = 0.3) {
    // The tolerance keeps rounding errors from adding a frame; the default of 0.3 seconds is 15 of
    // them.
    for (double left = seconds; left > 1e-6; left -= 0.02) {
      clock.advance(0.02);
      tree.frame(0.02);
    }
  }

  // Two sorties in the same vehicle of the game's own.
  static Session::Vehicles two_vehicles() {
    const auto entry = Samples::read(Samples::SAMPLES[0].id);
    return {entry, entry};
  }

  UserFolder folder;
  HeldClock clock;
  // Network and ears stand before the tree and thus outlive the sessions in it, which use both.
  MemoryNetwork network;
  // Read by host() and guest() at the moment of the call. A test that needs vehicles sets them
  // before.
  Session::Vehicles vehicles;
  std::map<Session*, Ears> ears;
  SceneTree tree;
};

std::string last_line(Session& session) {
  const std::vector<ChatLine> lines = session.talk().chat_history();
  return lines.empty() ? "" : lines.back().text;
}

TEST_F(SessionTest, GuestsComeTalkAndGo) {
  Session& host = this->host({{"name", "夜战"}, {"password", PASSWORD}, {"public", false}});
  EXPECT_EQ(host.notice(), "房间已连接。");
  Session& second = player();
  EXPECT_FALSE(second.create({}, "王五", 0));
  EXPECT_EQ(second.notice(), "");
  EXPECT_FALSE(second.create({}, "王五", PORT));
  EXPECT_EQ(second.notice(), "无法监听 UDP 27180。请检查端口占用或换用另一端口。");

  Session& anna = guest("Anna", "falsch");
  EXPECT_EQ(anna.notice(), "房间密码错误。");
  EXPECT_FALSE(anna.joined());
  EXPECT_EQ(ears[&anna].closed, 1);
  // A session that was turned away can be used again.
  ASSERT_TRUE(anna.connect_to({.address = "127.0.0.1", .port = PORT}, PASSWORD, "Anna"));
  run();
  Session& ben = guest("\t ", PASSWORD);
  ASSERT_TRUE(anna.joined() && ben.joined());
  EXPECT_EQ(anna.notice(), "房间已连接。");
  // The host sits on 0 and the sides are evened out: Anna goes to 3 on the other side, Ben to 1.
  EXPECT_EQ(anna.room().seat_of(anna.self_id()), 3);
  EXPECT_EQ(anna.room().seats[1].name, "玩家");
  EXPECT_EQ(anna.room().seats, ben.room().seats);
  EXPECT_EQ(last_line(anna), "玩家 加入了房间。");
  // Nobody but the host has the password.
  EXPECT_EQ(anna.room().rules.password, "");
  // Searched in the packed bytes, so the password would be found in whatever field it stood.
  const Bytes published = Pack::bytes(host.room().record());
  EXPECT_EQ(ByteView(published).chars().find(PASSWORD), std::string_view::npos);
  EXPECT_EQ(anna.saved().recent.at(0).name, "夜战");

  run(1);
  ben.talk().mute(anna.self_id());
  anna.talk().send_chat("你好\n" + std::string(200, 'a'));
  anna.talk().send_chat("太快了");
  run();
  // The line break becomes a blank and the rest is cut at 180 characters, not bytes: 2 + 1 + 177.
  // In UTF-8 this is 184 bytes.
  EXPECT_EQ(last_line(host), "你好 " + std::string(177, 'a'));
  EXPECT_EQ(last_line(anna), last_line(host));
  // Ben has muted Anna, so for him the last line is still his own arrival.
  EXPECT_EQ(last_line(ben), "玩家 加入了房间。");
  run(1);
  EXPECT_EQ(last_line(anna), "太快了") << "it has to wait, but is not lost";

  // Seats: what is taken or locked stays so.
  host.manage(4, Session::SeatChange::LOCK);
  ben.request_seat(4);
  run();
  EXPECT_EQ(ben.notice(), "席位已被占用或锁定，请选择其他空位。");
  ben.request_seat(5);
  run();
  // Seats count from 0 in the code and from 1 in the notices: 5 is number 6.
  EXPECT_EQ(ben.notice(), "已换到 6 号席位。");
  EXPECT_EQ(host.room().seat_of(ben.self_id()), 5);
  ben.request_seat(OBSERVER_SEAT);
  run();
  EXPECT_TRUE(anna.room().is_observer(ben.self_id()));
  // Observers cannot be forbidden while Ben is one. In the next call the empty name is passed
  // over, and a setting it does not mention, like the password, stays as it was.
  EXPECT_FALSE(host.configure({{"allow_observers", false}}));
  EXPECT_TRUE(host.configure({{"name", ""}, {"seconds", 300}}));
  run();
  EXPECT_EQ(anna.room().rules.name, "夜战");
  EXPECT_EQ(anna.room().rules.battle.time_limit, 300);
  EXPECT_EQ(host.room().rules.password, PASSWORD);

  host.kick_player(ben.self_id());
  run();
  EXPECT_EQ(ben.notice(), "你已被房主移出房间。");
  EXPECT_EQ(last_line(anna), "玩家 离开了房间。");

  Session& carl = guest("Carl", PASSWORD);
  ASSERT_TRUE(carl.joined());
  ears.erase(&carl);
  carl.free();  // his machine is gone
  run();
  EXPECT_EQ(last_line(anna), "Carl 离开了房间。");
  EXPECT_EQ(host.room().summary().players, 2);

  host.disconnect_room();
  // Three frames are enough for Anna to hear of it, while the host himself still counts as joined.
  // He leaves a moment later, and then the port is given back.
  run(0.06);
  EXPECT_EQ(anna.notice(), "房主已关闭房间。");
  EXPECT_TRUE(host.joined());
  run(0.2);
  EXPECT_EQ(host.notice(), "房间已关闭。");
  EXPECT_FALSE(host.joined());
  EXPECT_TRUE(second.create({}, "王五", PORT));  // the port is free again
}

TEST_F(SessionTest, NobodyWaitsForever) {
  Session& lost = player();
  lost.connect_to({.address = "127.0.0.1", .port = PORT}, "", "Anna");
  EXPECT_TRUE(lost.connecting());
  run();
  EXPECT_EQ(lost.notice(), "房间连接失败，请确认地址和房间状态。");

  // A host who never answers, and a guest who never says who he is.
  MemoryTransport silent(network);
  silent.listen(PORT + 1, 12);
  lost.connect_to({.address = "127.0.0.1", .port = PORT + 1}, "", "Anna");
  // Still trying after 11.9 seconds, given up after 12.1: the limit lies at about 12.
  run(11.9);
  EXPECT_TRUE(lost.connecting());
  run(0.2);
  EXPECT_EQ(lost.notice(), "等待加入确认超时，请重新加入。");

  host();
  MemoryTransport stranger(network);
  stranger.connect("", PORT);
  // An ACK is no greeting and buys no time: without a HELLO he is cut off between 9.9 and 10.3
  // seconds.
  stranger.send(PeerTransport::HOST, OnlineProtocol::packet(Message::ACK, "x"));
  run(9.9);
  EXPECT_TRUE(stranger.is_connected(PeerTransport::HOST));
  run(0.4);
  EXPECT_FALSE(stranger.is_connected(PeerTransport::HOST));
  const auto told = stranger.poll();
  ASSERT_EQ(told.size(), 3u);  // connected, why not, cut
  EXPECT_EQ(OnlineProtocol::read_packet(told[1].message, false)->data,
            Value(Array{"加入房间验证超时。", true}));
}

TEST_F(SessionTest, APlayedMatchLeadsBackToTheRoom) {
  vehicles = two_vehicles();
  Session& host = this->host();
  Session& anna = guest("Anna");
  Session& ben = guest("Ben");
  ben.request_seat(OBSERVER_SEAT);
  run();
  ASSERT_TRUE(host.room().seats[3].synced);
  EXPECT_TRUE(anna.vehicles().find(host.room().seats[0].vehicles.at(0).hash));
  host.start_match();
  EXPECT_EQ(host.notice(), "等待所有真人选车、同步并准备。");
  host.ready_local(true);
  anna.ready_local(true);
  run();
  host.start_match();
  run();
  ASSERT_EQ(anna.room().phase, RoomPhase::LOADING);
  EXPECT_EQ(ears[&host].match, ears[&anna].match);
  EXPECT_EQ(ears[&ben].match.whole("round"), 1);

  // One fails: all are back, and nobody is ready.
  anna.load_failed("内存不足。");
  run();
  for (Session* one : {&host, &anna, &ben}) {
    EXPECT_EQ(one->notice(), "Anna 加载失败。内存不足。");
    EXPECT_EQ(ears[one].returned, 1);
    EXPECT_EQ(one->room().phase, RoomPhase::ROOM);
    EXPECT_FALSE(one->room().seats[3].ready);
  }

  host.ready_local(true);
  anna.ready_local(true);
  run();
  ben.can_begin = [] { return false; };  // he still reads the results of the last
  host.start_match();
  run();
  host.mark_loaded();
  run();
  // Loading lasts until both players have reported. Ben, who watches, never reports and is not
  // waited for.
  EXPECT_EQ(host.room().phase, RoomPhase::LOADING);
  anna.mark_loaded();
  run();
  EXPECT_TRUE(ears[&ben].battle.empty());
  // What the host sent meanwhile was kept for Ben and is delivered now, once he can begin.
  ben.can_begin = [] { return true; };
  run();
  ASSERT_EQ(ben.room().phase, RoomPhase::BATTLE) << "he has missed nothing";
  const std::pair start{Message::START, PeerTransport::HOST};
  for (Session* one : {&host, &anna, &ben}) EXPECT_EQ(ears[one].battle, std::vector{start});

  anna.send_battle(Message::INPUT, Array(), false);
  ben.send_battle(Message::INPUT, Array(), false);  // he watches
  // Meant for Anna alone, so she has START and SCORE while Ben still has one entry. His own INPUT
  // is dropped, as he does not play.
  host.broadcast_battle(Message::SCORE, Array(), true, anna.self_id());
  anna.talk().send_chat("左翼", true);
  run();
  EXPECT_EQ(ears[&host].battle, (std::vector{start, {Message::INPUT, anna.self_id()}}));
  EXPECT_EQ(ears[&anna].battle.size(), 2u);
  EXPECT_EQ(ears[&ben].battle.size(), 1u);
  EXPECT_EQ(last_line(anna), "左翼");
  EXPECT_NE(last_line(host), "左翼");  // of the other team

  host.mark_results(Dict{{"elapsed", 10.0}});
  run();
  EXPECT_EQ(ears[&ben].battle.back().first, Message::RESULT);
  // Anna goes back alone: her second return, after the one from the failed loading. The phase
  // stays RESULTS for her until the host returns, which takes Ben along.
  anna.return_to_room();
  EXPECT_EQ(ears[&anna].returned, 2);
  EXPECT_EQ(anna.room().phase, RoomPhase::RESULTS);
  host.return_to_room();
  run();
  EXPECT_EQ(ben.room().phase, RoomPhase::ROOM);
}

TEST_F(SessionTest, AMatchIsNotOverForWhoeverIsSilentForAWhile) {
  vehicles = two_vehicles();
  Session &host = this->host(), &anna = guest("Anna"), &ben = guest("Ben");
  for (Session* one : {&host, &anna, &ben}) one->ready_local(true);
  run();
  host.start_match();
  run();
  // A disabled session gets no frames, so it neither sends nor answers, like a program that hangs.
  ben.set_mode(Mode::DISABLED);  // his machine is slow to load
  run(24);
  ben.set_mode(Mode::ALWAYS);
  for (Session* one : {&host, &anna, &ben}) one->mark_loaded();
  run();
  ASSERT_EQ(ben.room().phase, RoomPhase::BATTLE);

  const std::pair gone{Message::LEAVE, ben.self_id()};
  ben.set_mode(Mode::DISABLED);  // his game hangs
  // Silence of 24 seconds is borne and of 26 is not; the same holds below for Anna when the host
  // is silent.
  run(24);
  EXPECT_NE(ears[&host].battle.back(), gone);
  run(2);
  EXPECT_EQ(ears[&host].battle.back(), gone);
  host.set_mode(Mode::DISABLED);
  run(24);
  EXPECT_TRUE(anna.joined());
  run(2);
  EXPECT_EQ(anna.notice(), "房主已离开或连接中断。");
}

TEST_F(SessionTest, WhoChoosesWhatAnotherDrivesHasHisOwnPictureOfIt) {
  vehicles = two_vehicles();
  Session& host = this->host();
  // Anna comes without vehicles, so she has this one from the host, and its picture does not
  // travel with it.
  vehicles.clear();
  Session& anna = guest("Anna");
  const std::string hash = host.room().seats[0].vehicles.at(0).hash;
  ASSERT_TRUE(anna.vehicles().find(hash));
  EXPECT_EQ(anna.vehicles().find(hash)->entry.picture, "");
  // Choosing the same vehicle herself puts her own picture under the same hash.
  anna.select_local(two_vehicles());
  EXPECT_EQ(anna.vehicles().find(hash)->entry.picture, two_vehicles()[0]->picture);
}

TEST_F(SessionTest, ComputersFillUpWhenEverybodyHasTheirVehicles) {
  vehicles = two_vehicles();
  Session& host = this->host({{"start", 2}});
  Session& anna = guest("Anna");
  host.ready_local(true);
  anna.ready_local(true);
  run();
  host.start_match();
  EXPECT_EQ(host.notice(), "AI 已补齐，等待各端同步载具后开始。");
  // Start 2 fills the empty seats with computers: six seats less two players make four.
  EXPECT_EQ(host.summary().ai, 4);
  // No second start_match() is needed: the match begins by itself once the vehicles of the
  // computers have reached everybody.
  run(1);
  EXPECT_EQ(anna.room().phase, RoomPhase::LOADING);
  for (const Seat& seat : anna.room().seats)
    for (const VehicleChoice& vehicle : seat.vehicles) EXPECT_TRUE(anna.vehicles().find(vehicle.hash));
  // Nobody reports: the loading ends by itself.
  run(121);
  EXPECT_EQ(anna.notice(), "有玩家未在限时内完成战场加载。");
}

TEST_F(SessionTest, WhoEndsTheProgramTellsTheOthers) {
  Session &host = this->host(), &anna = guest("Anna"), &ben = guest("Ben");
  // Ben's farewell takes one player off and leaves the room open; the host's closes it for Anna.
  ben.say_goodbye();
  run();
  EXPECT_EQ(host.summary().players, 2);
  host.say_goodbye();
  run();
  EXPECT_EQ(anna.notice(), "房主已关闭房间。");
  EXPECT_FALSE(anna.joined() || host.joined() || ben.joined());
}

// The same over sockets, from looking for rooms to a host whose machine fails.
TEST(Session, MeetsOthersOnTheLocalNetwork) {
  const int discovery = free_port(), port = free_port();
  UserFolder folder;
  SceneTree tree;
  // Real sockets need real time. Frames are run until the condition holds, and tess:: is needed
  // because the lambda hides the function of the same name.
  const auto comes_true = [&tree](const std::function<bool()>& condition) {
    return tess::comes_true(condition, [&tree] { tree.frame(0.001); });
  };
  const auto player = [&]() -> Session& {
    return tree.add_service<Session>(
        "player", Session::Means{std::make_unique<UdpTransport>(), DirectoryEndpoint(), discovery});
  };
  Session &host = player(), &anna = player();
  const auto entry = Samples::read(Samples::SAMPLES[1].id);
  ASSERT_TRUE(host.create({{"name", "夜战"}}, "张三", port, {entry, entry}));
  anna.browse(true);
  ASSERT_TRUE(comes_true([&] { return !anna.visible_rooms().empty(); }));
  const RoomEntry found = anna.visible_rooms().front();
  EXPECT_EQ(found.name, "夜战");
  ASSERT_TRUE(anna.connect_to(found, "", "Anna", {entry, entry}));
  ASSERT_TRUE(comes_true([&] { return anna.joined() && anna.room().seats[3].synced; })) << anna.notice();
  EXPECT_TRUE(comes_true([&] { return anna.statistics().down > 0; }));
  EXPECT_EQ(anna.diagnostics_text().find("局域网   ·   RTT "), 0u);

  host.free();
  EXPECT_TRUE(comes_true([&] { return !anna.joined(); }));
  EXPECT_EQ(anna.notice(), "房主已离开或连接中断。");
  EXPECT_TRUE(comes_true([&] { return anna.visible_rooms().empty(); }));  // it looks for rooms again
}

// Messages as a hostile peer would make them: right ones with something changed in them.
class Forger {
 public:
  Value value(int depth = 0) {
    // From depth 3 on the choice ends at 7, before lists and dictionaries, which ends the
    // recursion.
    switch (random_.whole(0, depth > 2 ? 7 : 9)) {
      case 0:
        return {};
      case 1:
        return random_.chance(0.5);
      case 2:
        return random_.whole(-3, 8);
      case 3:
        return INT64_MIN + random_.whole(0, 1);
      case 4:
        return std::nan("");
      case 5:
        return std::string(std::size_t(random_.whole(0, 300)), 'x');
      case 6:
        return std::string(64, 'f');
      case 7:
        return Bytes(std::size_t(random_.whole(0, 40)), 1);
      case 8: {
        Array list;
        for (auto i = random_.whole(0, 6); i > 0; --i) list.push(value(depth + 1));
        return list;
      }
      default: {
        Dict record;
        for (const char* key : {"peer", "name", "text", "team", "round", "hash", "locked", "ai", "vehicles"})
          if (random_.chance(0.5)) record.set(key, value(depth + 1));
        return record;
      }
    }
  }
  Value changed(const Value& original) {
    // One time in ten the whole value is replaced; otherwise the change goes down into one random
    // entry and leaves its neighbours right. Thus Array{"text", true} may become Array{"text", 5},
    // a message that is wrong in one place.
    if (random_.chance(0.1)) return value();
    if (original.is_array() && !original.array().empty()) {
      // Shallow is enough, since just the place set below differs; the model itself has to stay as
      // it is for the next message.
      Array list = original.array().shallow();
      const auto place = std::size_t(random_.whole(0, std::int64_t(list.size()) - 1));
      list.set(place, changed(list[place]));
      return list;
    }
    if (original.is_dict() && !original.dict().empty()) {
      Dict record = original.dict().shallow();
      const auto& entry = record.begin()[random_.whole(0, std::int64_t(record.size()) - 1)];
      record.set(Key(entry.key), changed(entry.value));
      return record;
    }
    return value();
  }
  Bytes packet(const std::vector<Value>& models) {
    // Kind and model are drawn independently, so a sound body often arrives under the wrong kind.
    const auto message = Message(random_.whole(0, OnlineProtocol::MESSAGES - 1));
    const auto& model = models[random_.whole(0, std::int64_t(models.size()) - 1)];
    Bytes bytes = OnlineProtocol::packet(message, changed(model));
    // Now and then one byte is altered after packing. The mask is not zero, so the byte does
    // change.
    if (random_.chance(0.05) && !bytes.empty())
      bytes[random_.whole(0, std::int64_t(bytes.size()) - 1)] ^= 0x15;
    return bytes;
  }

 private:
  // A fixed seed, so that a failure comes back on the next run.
  Random random_{7};
};

TEST_F(SessionTest, HostileMessagesBreakNothing) {
  constexpr int COUNT = 20'000;
  Forger forger;
  Session& host = this->host({{"password", PASSWORD}});
  Session& anna = guest("Anna", PASSWORD);
  const auto hello = OnlineProtocol::compatibility();
  const std::vector<Value> to_host{Array{hello, "Eve", PASSWORD},
                                   Array{"text", true},
                                   Array{1, Array()},
                                   Array{Dict{{"hash", std::string(64, 'f')}, {"name", "x"}}},
                                   Array{std::string(64, 'f'), "x", Bytes(9)},
                                   true,
                                   3,
                                   "text"};
  MemoryTransport eve(network);
  for (int i = 0; i < COUNT; ++i) {
    if (!eve.is_connected(PeerTransport::HOST)) {
      eve.connect("", PORT);
      // With an odd i she greets rightly first, so that forged messages reach the host from a
      // guest as well as from somebody unknown.
      if (i % 2) eve.send(PeerTransport::HOST, OnlineProtocol::packet(Message::HELLO, to_host[0]));
    }
    eve.send(PeerTransport::HOST, forger.packet(to_host));
    if (i % 20 == 0) run(0.02);
    if (i % 20 == 0) eve.poll();
  }
  eve.close();
  run(1);
  EXPECT_EQ(host.room().summary().players, 2);
  EXPECT_EQ(host.room().phase, RoomPhase::ROOM);
  EXPECT_EQ(host.room().rules.password, PASSWORD);
  // The room the host is left with must still pass the checks made on reading one.
  EXPECT_TRUE(Room::read(host.room().record()));
  EXPECT_EQ(anna.room().seats, host.room().seats);

  MemoryTransport evil(network);
  evil.listen(PORT + 1, 12);
  Session& victim = player();
  const Array room = host.room().record();
  const std::vector<Value> to_guest{room,
                                    room,
                                    Array{"text", false},
                                    Array{0, Dict()},
                                    Dict{{"peer", 1}, {"name", "x"}, {"text", "x"}, {"team", false}},
                                    Array{std::string(64, 'f'), "x", Bytes(9)},
                                    "text"};
  for (int i = 0; i < COUNT; ++i) {
    if (!victim.joined() && !victim.connecting()) {
      victim.connect_to({.address = "127.0.0.1", .port = PORT + 1}, "", "Ben");
      // A right room follows the connect, so that the forged messages after it find a guest who
      // may already be inside.
      for (const int peer : evil.peers()) evil.send(peer, OnlineProtocol::packet(Message::ROOM, room));
    }
    for (const int peer : evil.peers()) evil.send(peer, forger.packet(to_guest));
    if (i % 20 == 0) run(0.02);
    if (i % 20 == 0) evil.poll();
    // Checked throughout and not just at the end: whatever room he has accepted must itself be one
    // that can be read again.
    ASSERT_TRUE(!victim.joined() || Room::read(victim.room().record()));
    for (const ChatLine& line : victim.talk().chat_history()) ASSERT_LE(line.text.size(), 180u);
  }
  evil.close();
  run();
  EXPECT_FALSE(victim.joined());
}

TEST_F(SessionTest, KnowsItsRoomsAgain) {
  SavedRooms saved;
  for (int i = 0; i < 17; ++i) saved.remember({.address = "10.0.0.1", .port = 1000 + i});
  // Port 1005 is among the 17 already. Remembered again, now with a name, it stands at the end,
  // where the newest are.
  saved.remember({.address = "10.0.0.1", .port = 1005, .name = "夜战", .is_protected = true});
  saved.toggle_favorite(
      {.address = "10.0.0.2", .port = 1, .relay = std::string(32, 'a'), .source = RoomSource::PUBLIC});
  SavedRooms other;  // of a game that runs beside this one
  other.load();
  saved.player_name = "Anna";
  saved.save();
  // This one was loaded before the other was saved. Its change must add to what is stored now and
  // not put back the older state.
  other.toggle_favorite({.address = "10.0.0.3", .port = 1});

  Session& session = player();
  const SavedRooms& read = session.saved();
  EXPECT_EQ(read.player_name, "Anna");
  EXPECT_EQ(read.recent, saved.recent);
  EXPECT_EQ(read.recent.size(), SavedRooms::MOST_RECENT);
  EXPECT_EQ(read.recent.back().name, "夜战");
  EXPECT_EQ(read.recent.front().name, "手动连接");
  // With a relay it is the relay that identifies the room; address and port may differ.
  EXPECT_TRUE(read.is_favorite({.address = "other", .port = 2, .relay = std::string(32, 'a')}));
  EXPECT_TRUE(read.is_favorite({.address = "10.0.0.3", .port = 1}));
  // There are two favourites, and each call removes the one that is first at that moment.
  session.toggle_favorite(read.favorites.at(0));
  session.toggle_favorite(read.favorites.at(0));
  EXPECT_TRUE(read.favorites.empty());
}

}  // namespace
}  // namespace tess
