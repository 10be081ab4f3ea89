/*
 * Runs two directories, one that publishes and one that browses, against a RoomServer on this
 * machine, over real HTTPS and UDP. The directories live in one scene tree and get on only while
 * it is given frames, which comes_true does until its condition holds. Longer frames, of
 * REST_SECONDS or LEASE_SECONDS, carry them past their own waiting times. What they did is read
 * from their status texts, from the server's rooms and from its log of requests, which is emptied
 * whenever it is read.
 */
#include "online/ways/room_directory.hpp"

#include <gtest/gtest.h>

#include "engine/net/udp_transport.hpp"
#include "engine/scene/tree.hpp"
#include "online/protocol/protocol.hpp"
#include "room_server.hpp"
#include "support/free_port.hpp"
#include "support/patience.hpp"

namespace tess {
namespace {

class RoomDirectoryTest : public testing::Test {
 protected:
  // Lets both directories, and whatever `also` is, live on until something has come true.
  bool comes_true(
      const std::function<bool()>& condition, const std::function<void()>& also = [] {}) {
    // The qualifier is needed, since the plain name would find this method and not the free
    // function it hides.
    return tess::comes_true(condition, [&] {
      // A frame this short hardly moves the directories' timers, so a test that needs one to run
      // out gives a long frame itself.
      tree.frame(0.001);
      also();
    });
  }

  RoomSummary room(int players = 1) const {
    // The version has to be the game's own, as the server lists rooms by version, and the port has
    // to be the one on which a test's transport listens.
    return {.name = "夜战",
            .version = OnlineProtocol::game_version(),
            .map = "边境小镇",
            .host = "张三",
            .port = game_port,
            .players = players,
            .fighters = players,
            .battle_capacity = 6,
            .ai = 5};
  }

  const int game_port = free_port();
  // Stands before the two directories because their initialisers ask it for its endpoint, and
  // members are built in the order in which they are declared.
  RoomServer server;
  SceneTree tree;
  RoomDirectory& host = tree.add<RoomDirectory>("Host", server.endpoint());
  RoomDirectory& guest = tree.add<RoomDirectory>("Guest", server.endpoint());
};

TEST_F(RoomDirectoryTest, ARoomIsListedJoinedAndWithdrawn) {
  EXPECT_EQ(guest.fetch_status(), "等待刷新");
  guest.set_browsing(true);
  EXPECT_EQ(guest.fetch_status(), "正在获取公开房间…");
  EXPECT_TRUE(comes_true([&] { return guest.fetch_status() == "当前没有公开房间"; }));

  UdpTransport game;
  ASSERT_EQ(game.listen(game_port, 12), PeerTransport::Problem::NONE);
  host.publish(room());
  EXPECT_EQ(host.listing_status(), "正在公开房间…");
  EXPECT_TRUE(comes_true([&] { return host.is_listed(); }));
  EXPECT_EQ(host.listing_status(), "公开房间");
  guest.refresh();
  ASSERT_TRUE(comes_true([&] { return !guest.rooms().empty(); }));
  EXPECT_EQ(guest.fetch_status(), "");
  const RoomEntry found = guest.rooms().front();
  EXPECT_EQ(found.name, "夜战");
  EXPECT_EQ(found.battle_capacity, 6);
  EXPECT_EQ(OnlineProtocol::room_key(found), "relay:" + found.relay);

  // Two players come through the relay, and the host tells them apart.
  const DirectoryEndpoint endpoint = server.endpoint();
  // Each player has a relay end of his own and connects to its local port as if the host were on
  // this machine.
  std::array<UdpRelay, 2> ways;
  std::array<UdpTransport, 2> players;
  for (std::size_t i = 0; i < 2; ++i) {
    ASSERT_TRUE(ways[i].start_guest(endpoint.relay_address, endpoint.relay_port, found.relay));
    players[i].connect("127.0.0.1", ways[i].local_port());
  }
  std::vector<PeerTransport::Event> heard, answers;
  // Neither relay ends nor transports move unless ticked or polled, so each wait that depends on
  // the game must be given this.
  const auto play = [&] {
    for (UdpRelay& way : ways) way.tick();
    for (auto& event : game.poll()) heard.push_back(event);
    for (UdpTransport& player : players)
      for (auto& event : player.poll()) answers.push_back(event);
  };
  ASSERT_TRUE(comes_true([&] { return players[0].self() && players[1].self(); }, play));
  EXPECT_EQ(game.peers(), (std::vector{2, 3}));
  for (const int peer : game.peers()) game.keep(peer);
  // Drops the events of joining, so that the first one heard below is the message itself.
  heard.clear();
  answers.clear();
  // More than a single UDP datagram can hold, so it arrives whole only if it is split and put
  // together again.
  const Bytes design(200'000, 7);  // in datagrams that the relay carries
  players[0].send(PeerTransport::HOST, design);
  EXPECT_TRUE(comes_true([&] { return !heard.empty(); }, play));
  EXPECT_EQ(heard.at(0).message, design);
  EXPECT_EQ(heard[0].peer, players[0].self());
  game.send(players[1].self(), "welcome");
  EXPECT_TRUE(comes_true([&] { return !answers.empty(); }, play));
  EXPECT_EQ(ByteView(answers.at(0).message).chars(), "welcome");

  const auto still_speaks = [&] {
    // Earlier answers would otherwise fulfil the wait at once.
    answers.clear();
    game.send(players[1].self(), "still there?");
    return comes_true([&] { return !answers.empty(); }, play);
  };
  // Off the list, the room keeps who came through it.
  host.publish(room(), false);
  EXPECT_EQ(host.listing_status(), "");
  EXPECT_FALSE(host.is_listed());
  tree.frame(RoomDirectory::REST_SECONDS);
  // A room without the flag counts as listed, so this waits until the server has been told false
  // in so many words.
  EXPECT_TRUE(comes_true([&] { return !server.rooms().at(0).flag("listed", true); }, play));
  guest.refresh();
  EXPECT_TRUE(comes_true([&] { return guest.fetch_status() == "当前没有公开房间"; }, play));
  EXPECT_TRUE(still_speaks());
  host.publish(room());
  tree.frame(RoomDirectory::REST_SECONDS);
  EXPECT_TRUE(
      comes_true([&] { return host.is_listed() && server.rooms().at(0).flag("listed", true); }, play));
  // Published, taken off the list, put back: while guests are in it, leaving the list is a POST
  // with the flag down, not a DELETE.
  EXPECT_EQ(server.requests(), (std::vector<std::string>{"POST", "POST", "POST"}));

  // So does a server that starts anew, and has forgotten everybody.
  server.start_anew();
  // The test does not publish again, so the host must renew the lease unasked. is_listed may still
  // be true from before; it is the server's single room that shows the renewal.
  EXPECT_TRUE(comes_true([&] { return host.is_listed() && server.rooms().size() == 1; }, play));
  EXPECT_TRUE(still_speaks());

  // Off the list as before, but this time its guests leave too, and the room is given up with a
  // DELETE.
  host.publish(room(), false);
  for (UdpTransport& player : players) player.close();
  for (UdpRelay& way : ways) way.close();
  EXPECT_TRUE(comes_true([&] { return server.rooms().empty(); }, play));
  EXPECT_EQ(server.requests().back(), "DELETE");
}

TEST_F(RoomDirectoryTest, WhoEndsTheProgramTakesHisRoomAlong) {
  host.publish(room());
  EXPECT_TRUE(comes_true([&] { return server.rooms().size() == 1; }));
  host.publish(room(2));
  tree.frame(RoomDirectory::REST_SECONDS);  // a request is under way
  // No frame follows, so finish itself must see the request under way to its end and get the
  // DELETE through before it returns.
  host.finish(5000);
  EXPECT_TRUE(server.rooms().empty());
  EXPECT_EQ(server.requests().back(), "DELETE");
}

TEST_F(RoomDirectoryTest, ALeaseFollowsTheRoom) {
  host.publish(room());
  // The same room again is no news: with the third call below, these still make one POST.
  host.publish(room());
  EXPECT_TRUE(comes_true([&] { return host.is_listed(); }));
  // Holds at the 21st poll, with polls starting from 0 in each wait. It gives needless requests
  // time to show themselves.
  const auto wait = [this] { comes_true([polls = 0]() mutable { return ++polls > 20; }); };
  host.publish(room());
  wait();
  EXPECT_EQ(server.requests(), std::vector<std::string>{"POST"});
  // Nine changes, from 10 players down to 2, may cost three requests at most, but the last state
  // must arrive.
  for (int players = 10; players >= 2; --players) {  // the server need not hear of every moment
    host.publish(room(players));
    wait();
  }
  tree.frame(RoomDirectory::REST_SECONDS);
  EXPECT_TRUE(comes_true([&] { return server.rooms().at(0).whole("players") == 2; }));
  EXPECT_LE(server.requests().size(), 3u);
  // Nothing has changed since, so a request now can only be the lease being renewed.
  tree.frame(RoomDirectory::LEASE_SECONDS);
  // Reading empties the log, so the renewal is not counted below. The server logs a request before
  // it replies, so the host may still be waiting for that reply when it withdraws.
  EXPECT_TRUE(comes_true([&] { return !server.requests().empty(); }));

  // Gone and back while a request is under way: the old room leaves, then the new one comes.
  host.withdraw();
  host.publish(room(4));
  tree.frame(RoomDirectory::REST_SECONDS);
  EXPECT_TRUE(comes_true([&] { return host.is_listed(); }));
  EXPECT_EQ(server.requests(), (std::vector<std::string>{"DELETE", "POST"}));
  ASSERT_EQ(server.rooms().size(), 1u);
  EXPECT_EQ(server.rooms()[0].whole("players"), 4);

  // An older server is offered no more than it knows.
  server.set_old(true);
  host.publish(room(9));
  tree.frame(RoomDirectory::REST_SECONDS);
  // The first POST is refused with 400 for a capacity above 6. The second offers less: 9 players
  // become 6, and 5 ai become 0.
  EXPECT_TRUE(comes_true([&] { return server.rooms().at(0).whole("players") == 6; }));
  EXPECT_EQ(server.rooms()[0].whole("ai"), 0);
  EXPECT_EQ(server.requests(), (std::vector<std::string>{"POST", "POST"}));
}

TEST_F(RoomDirectoryTest, TrustsOneServer) {
  DirectoryEndpoint endpoint = server.endpoint();
  // Bears the right name but is not the certificate the server shows, so the name alone must not
  // be enough.
  endpoint.certificate = TestCertificate("rooms.test").pem();
  auto& deceived = tree.add<RoomDirectory>("Deceived", endpoint);
  deceived.set_browsing(true);
  deceived.publish(room());
  EXPECT_TRUE(comes_true([&] {
    return deceived.fetch_status() == "房间列表暂不可用" && deceived.listing_status() == "房间暂未公开";
  }));
  // The connection fails before any request is sent, so the server has not learnt of the room.
  EXPECT_TRUE(server.requests().empty());

  endpoint.certificate = "none";
  auto& blind = tree.add<RoomDirectory>("Blind", endpoint);
  blind.set_browsing(true);
  blind.publish(room());
  tree.frame(1);
  // With a certificate that cannot be read the directory does not even try, and both texts stay as
  // they were at the start.
  EXPECT_EQ(blind.fetch_status(), "等待刷新");
  EXPECT_EQ(blind.listing_status(), "");
  EXPECT_FALSE(DirectoryEndpoint::built_in().is_configured());
}

TEST_F(RoomDirectoryTest, TakesOnlyUsableRooms) {
  // Acceptable, though not as it stands: the mark that turns the writing direction is taken out of
  // the name, 99 players become 10, and the missing observers are given as -1.
  const Dict good{{"version", OnlineProtocol::game_version()},
                  {"address", "10.0.0.1"},
                  {"relay", std::string(32, 'a')},
                  {"port", 80},
                  {"name", "夜\u202E战"},
                  {"host", "h"},
                  {"map", "m"},
                  {"players", 99},
                  {"capacity", 10},
                  {"ai", 0},
                  {"mode", 0},
                  {"phase", 0}};
  Array items{good, 7};
  // Each pair spoils one field of a good room. A relay id in capitals, or one character short, is
  // enough to lose the room.
  for (const auto& [key, value] : std::vector<std::pair<const char*, Value>>{{"version", "another"},
                                                                             {"address", "host.example"},
                                                                             {"relay", std::string(32, 'A')},
                                                                             {"relay", std::string(31, 'a')},
                                                                             {"port", 0},
                                                                             {"name", 1},
                                                                             {"listed", false},
                                                                             {"phase", nullptr}}) {
    Dict item = good.copy();
    item.set(key, value);
    items.push(item);
  }
  server.set_list(*Json::write(Dict{{"rooms", items}}));
  guest.set_browsing(true);
  ASSERT_TRUE(comes_true([&] { return guest.fetch_status().empty(); }));
  ASSERT_EQ(guest.rooms().size(), 1u);
  EXPECT_EQ(guest.rooms()[0].name, "夜战");
  EXPECT_EQ(guest.rooms()[0].players, 10);
  EXPECT_EQ(guest.rooms()[0].observers, -1);

  Array many;
  for (int i = 0; i < 300; ++i) many.push(good);
  server.set_list(*Json::write(Dict{{"rooms", many}}));
  guest.refresh();
  // The 300 rooms are all alike, so they are not merged, only cut off at 256.
  EXPECT_TRUE(comes_true([&] { return guest.rooms().size() == 256; }));
  for (const std::string& bad : {std::string("{}"), std::string(300'000, '['), std::string("no")}) {
    server.set_list(bad);
    guest.refresh();
    EXPECT_TRUE(comes_true([&] { return guest.fetch_status() == "房间列表暂不可用"; }));
    // A list that cannot be read also clears the rooms of the last good one.
    EXPECT_TRUE(guest.rooms().empty());
  }
  // What arrives after the player has looked away changes nothing.
  server.set_list("");
  guest.refresh();
  guest.set_browsing(false);
  // Without this the status might be unchanged merely because the answer had not come yet.
  Workers::finish();
  tree.frame(0.001);
  EXPECT_EQ(guest.fetch_status(), "正在获取公开房间…");
}

}  // namespace
}  // namespace tess
