/*
 * Plays host, seeker and stranger against each other over real UDP sockets on this machine, with
 * time held still unless a test advances it. Nothing moves by itself: a question goes out in the
 * seeker's tick, is answered in the host's, and is taken in at the seeker's next. The tests follow
 * how long a room lasts, which questions get an answer, how often, and which answers are believed.
 */
#include "online/ways/discovery.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "engine/core/clock.hpp"
#include "engine/core/json.hpp"
#include "support/free_port.hpp"

namespace tess {
namespace {

class DiscoveryTest : public testing::Test {
 protected:
  // What a stranger hears of the host when he says this.
  std::string reply(Discovery& host, std::string_view probe, const RoomSummary* room) {
    // A new socket for each question, so that repeated calls come from one address but from
    // different ports. An empty result means the host kept silent.
    UdpSocket stranger;
    stranger.open(UdpSocket::Reach::THIS_MACHINE);
    stranger.send(probe, *Address::from("127.0.0.1", port));
    host.tick(0, room);
    const auto datagram = stranger.receive();
    return datagram ? std::string(datagram->bytes.chars()) : "";
  }

  const int port = free_port();
  const RoomSummary room{
      .name = "夜战", .version = "1", .map = "边境小镇", .host = "张三", .port = 4000, .players = 3};
  HeldClock clock;
};

TEST_F(DiscoveryTest, FindsARoomUntilItFallsSilent) {
  Discovery host(port), second(port), seeker(port);
  host.advertise(true);
  second.advertise(true);
  // Both want the same port, and the first to advertise has it.
  EXPECT_FALSE(host.listen_problem());
  EXPECT_TRUE(second.listen_problem());

  seeker.active(true);
  seeker.tick(0, nullptr);
  // Time passes between question and answer, so 0.03 s becomes a round trip of 30 ms.
  clock.advance(0.03);
  host.tick(0, &room);
  ASSERT_TRUE(seeker.tick(0, nullptr));
  ASSERT_EQ(seeker.rooms().size(), 1u) << "though this machine answers from each of its addresses";
  const auto found = seeker.rooms().begin();
  EXPECT_EQ(found->address, "127.0.0.1");
  EXPECT_EQ(found->name, "夜战");
  EXPECT_EQ(found->port, 4000);
  EXPECT_EQ(found->players, 3);
  EXPECT_EQ(found->round_trip, 30);
  EXPECT_EQ(found->source, RoomSource::LOCAL);

  // The host is no longer ticked, so no answer renews the room: at 5.5 s it still stands, at 5.51
  // s it is gone.
  clock.advance(5.5);
  EXPECT_FALSE(seeker.tick(0, nullptr));
  clock.advance(0.01);
  EXPECT_TRUE(seeker.tick(0, nullptr));
  EXPECT_TRUE(seeker.rooms().empty());
  host.advertise(false);
  second.advertise(true);
  EXPECT_TRUE(second.listen_problem());  // until it is asked anew
  second.advertise(false);
  second.advertise(true);
  EXPECT_FALSE(second.listen_problem());
}

TEST_F(DiscoveryTest, AnswersOnlyWhatIsAsked) {
  Discovery host(port);
  host.advertise(true);
  const auto answer = Json::parse(reply(host, "tessmark-lan  -17", &room));
  ASSERT_TRUE(answer);
  EXPECT_EQ(answer->array(), (Array{"tessmark-lan", "-17", room.record()}));
  // In turn: no number, one word too many, a fraction, another mark, and a number of 68 digits.
  for (const std::string& probe :
       {std::string("tessmark-lan"), std::string("tessmark-lan 1 2"), std::string("tessmark-lan 1.5"),
        std::string("other 1"), "tessmark-lan " + std::string(68, '1')})
    EXPECT_EQ(reply(host, probe, &room), "") << probe;
  EXPECT_EQ(reply(host, "tessmark-lan 1", nullptr), "");
  RoomSummary wordy = room;
  // Too long a name silences the host altogether, rather than being cut to fit.
  wordy.name = std::string(1200, 'n');
  EXPECT_EQ(reply(host, "tessmark-lan 1", &wordy), "");
}

// Answers are twenty times as long as questions, and anybody can ask in another's name.
TEST_F(DiscoveryTest, AnswersNobodyAllTheTime) {
  Discovery host(port);
  host.advertise(true);
  const auto count = [&] {
    int answered = 0;
    for (int i = 0; i < 30; ++i) answered += !reply(host, "tessmark-lan 1", &room).empty();
    return answered;
  };
  // Each question has a port of its own, so the limit can only be reached if it counts by address.
  EXPECT_EQ(count(), Discovery::TO_ONE_ADDRESS);
  clock.advance(0.9);
  EXPECT_EQ(count(), 0);
  clock.advance(0.1);
  EXPECT_EQ(count(), Discovery::TO_ONE_ADDRESS);
}

TEST_F(DiscoveryTest, BelievesNoStranger) {
  UdpSocket stranger;
  // Holds the port that seekers ask, and so receives the question along with the token and the
  // port to answer to.
  ASSERT_TRUE(stranger.open(UdpSocket::Reach::ALL, port));
  Discovery seeker(port);
  seeker.active(true);
  seeker.tick(0, nullptr);
  auto probe = stranger.receive();
  ASSERT_TRUE(probe);
  const Address to = probe->from;
  // Skips the mark and the space after it.
  const std::string token(probe->bytes.chars().substr(Discovery::MARK.size() + 1));
  while (stranger.receive()) {
  }
  const auto say = [&](const std::string& token_said, const std::string& room_said) {
    stranger.send(R"(["tessmark-lan",")" + token_said + "\"," + room_said + "]",
                  *Address::from("127.0.0.1", to.port));
    return seeker.tick(0, nullptr);
  };
  for (const char* bad : {"{}", R"({"port":"80"})", R"({"port":0})", R"({"port":65536})", "[]", "7", "{"})
    EXPECT_FALSE(say(token, bad)) << bad;
  EXPECT_FALSE(say(token, std::string(1000, '[')));
  EXPECT_FALSE(say("12345", R"({"port":80})"));
  // Only the port must be right. Other fields are mended: 25 players become 10, a negative count
  // 0, wrong types their defaults, and the address is the sender's, not the one claimed.
  ASSERT_TRUE(say(
      token, R"({"port":80,"players":25,"ai":-1e99,"protected":"true","name":["x"],"address":"1.2.3.4"})"));
  const RoomEntry& room = seeker.rooms().front();
  EXPECT_EQ(room.address, "127.0.0.1");
  EXPECT_EQ(room.players, 10);
  EXPECT_EQ(room.ai, 0);
  EXPECT_FALSE(room.is_protected);
  EXPECT_EQ(room.name, "");

  // With port 80 these 79 make 80 rooms, which is the limit. One more is refused, while a room
  // already known by its port can still change its name.
  for (int i = 1; i < 80; ++i) EXPECT_TRUE(say(token, R"({"port":)" + std::to_string(1000 + i) + "}"));
  EXPECT_FALSE(say(token, R"({"port":5000})"));
  EXPECT_TRUE(say(token, R"({"port":80,"name":"new"})"));
  EXPECT_EQ(seeker.rooms().size(), 80u);
  EXPECT_EQ(seeker.rooms().front().name, "new");
}

}  // namespace
}  // namespace tess
