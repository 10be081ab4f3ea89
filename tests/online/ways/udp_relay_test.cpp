/*
 * Plays both neighbours of a UdpRelay with plain sockets on this machine: cloud stands for the far
 * end, game for the local game. The tests check which datagrams the relay passes on, drops or
 * sends by itself. heard() notes in way where the relay sends from, and say() answers to that
 * address, so the relay must tick and be heard once before anything can be said to it. Time stands
 * still unless a test moves the clock.
 */
#include "online/ways/udp_relay.hpp"

#include <gtest/gtest.h>

#include "engine/core/clock.hpp"

namespace tess {
namespace {

// The relay is played by the test.
class UdpRelayTest : public testing::Test {
 protected:
  UdpRelayTest() {
    cloud.open(UdpSocket::Reach::THIS_MACHINE);
    game.open(UdpSocket::Reach::THIS_MACHINE);
  }

  // What the relay has heard: [kind, size without the kind's head and the proof].
  std::vector<std::pair<int, std::size_t>> heard() {
    // Three bytes of tag come first, then the kind, so 4 bytes and the proof are taken off. The
    // sum is unsigned: a datagram shorter than that would show up as a huge size.
    std::vector<std::pair<int, std::size_t>> all;
    while (const auto datagram = cloud.receive()) {
      way = datagram->from;
      all.emplace_back(datagram->bytes[3], datagram->bytes.size() - 4 - UdpRelay::PROOF);
    }
    return all;
  }
  // Ticks once after sending, so the relay can take the datagram in before the caller checks. All
  // bytes after the head are 9, which makes repeated TO_HOST calls look like one and the same
  // guest.
  void say(int kind, std::size_t size) {
    Bytes datagram = ByteView("TM1").copy();
    datagram.resize(4 + size, 9);
    datagram[3] = std::uint8_t(kind);
    cloud.send(datagram, way);
    relay.tick();
  }
  // Empties the socket, so a later call counts new arrivals only. When nothing came, last keeps
  // its old value.
  int arrived(UdpSocket& socket) {
    int count = 0;
    while (const auto datagram = socket.receive()) {
      ++count;
      last = datagram->from;
    }
    return count;
  }

  using Heard = std::vector<std::pair<int, std::size_t>>;
  HeldClock clock;
  UdpSocket cloud, game;
  UdpRelay relay;
  Address way, last;
  const std::string room = "0123456789abcdef0123456789abcdef";
};

TEST_F(UdpRelayTest, AtAHostEveryGuestHasAPortOfHisOwn) {
  ASSERT_TRUE(relay.start_host("127.0.0.1", cloud.port(), "token", game.port()));
  relay.tick();
  // A second tick at the same held time must not repeat the hello.
  relay.tick();
  EXPECT_EQ(heard(), (Heard{{UdpRelay::HOST_HELLO, 0}}));
  EXPECT_FALSE(relay.ready());
  say(UdpRelay::HOST_READY, 1);
  EXPECT_FALSE(relay.ready());
  say(UdpRelay::HOST_READY, 0);
  EXPECT_TRUE(relay.ready());

  // The first 16 bytes of TO_HOST name the guest: 0 and 15 are too short for that, 16 leaves
  // nothing to deliver, and 1417 carries one byte more than the 1400 allowed.
  for (const std::size_t size : {0, 15, 16, 16 + 1401}) say(UdpRelay::TO_HOST, size);
  say(UdpRelay::TO_GUEST, 20);
  EXPECT_EQ(arrived(game), 0);
  say(UdpRelay::TO_HOST, 17);
  say(UdpRelay::TO_HOST, 16 + 1400);
  EXPECT_EQ(arrived(game), 2);
  const Address guest = last;
  game.send(Bytes(1400), guest);
  game.send(Bytes(1401), guest);
  game.send(Bytes(), guest);
  relay.tick();
  EXPECT_EQ(heard(), (Heard{{UdpRelay::HOST_DATA, 16 + 1400}}));

  // After a long silence, or a farewell, the same guest is a new one to the game.
  clock.advance(30);
  relay.tick();
  say(UdpRelay::TO_HOST, 17);
  EXPECT_EQ(arrived(game), 1);
  EXPECT_NE(last, guest);
  const Address second = last;
  say(UdpRelay::TO_HOST_CLOSE, 16);
  game.send("nobody there", second);
  // Throws away what the relay has sent since the last check, so that the next one sees only what
  // the closed guest's port lets through.
  heard();
  relay.tick();
  EXPECT_EQ(heard(), Heard());
  EXPECT_FALSE(relay.ready());
  relay.close();
  EXPECT_EQ(heard(), Heard());
}

TEST_F(UdpRelayTest, AtAGuestOnlyTheGameIsHeard) {
  // A room is 32 lower case hexadecimal digits. These are one digit short, in capitals, beyond f,
  // and empty.
  for (const std::string& bad : {room.substr(1), std::string(32, 'A'), std::string(32, 'g'), std::string()})
    EXPECT_FALSE(relay.start_guest("127.0.0.1", cloud.port(), bad));
  EXPECT_EQ(relay.local_port(), 0);
  ASSERT_TRUE(relay.start_guest("127.0.0.1", cloud.port(), room));
  const Address entrance = *Address::from("127.0.0.1", relay.local_port());
  relay.tick();
  EXPECT_EQ(heard(), (Heard{{UdpRelay::GUEST_HELLO, 0}}));
  say(UdpRelay::GUEST_COOKIE, 16);
  EXPECT_EQ(heard(), (Heard{{UdpRelay::GUEST_OPEN, 16}}));
  say(UdpRelay::TO_GUEST, 5);  // nobody to give it to

  // Dropped, not kept for later: once the relay is ready only the 5 bytes of the hello go out, not
  // these 9.
  game.send("too early", entrance);
  relay.tick();
  EXPECT_EQ(heard(), Heard());
  say(UdpRelay::GUEST_READY, 0);
  UdpSocket stranger;
  stranger.open(UdpSocket::Reach::THIS_MACHINE);
  stranger.send("let me in", entrance);
  game.send("hello", entrance);
  relay.tick();
  EXPECT_EQ(heard(), (Heard{{UdpRelay::GUEST_DATA, 5}}));
  say(UdpRelay::TO_GUEST, 1400);
  say(UdpRelay::TO_GUEST, 1401);
  EXPECT_EQ(arrived(game), 1);

  // No tick follows, so close() itself has to pass on what still waits, and only then say goodbye.
  game.send("farewell", entrance);
  relay.close();
  EXPECT_EQ(heard(), (Heard{{UdpRelay::GUEST_DATA, 8}, {UdpRelay::GUEST_CLOSE, 0}}));
}

}  // namespace
}  // namespace tess
