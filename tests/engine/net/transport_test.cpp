#include <enet/enet.h>
#include <enet/time.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <functional>
#include <set>

#include "engine/net/memory_transport.hpp"
#include "engine/net/udp_transport.hpp"
#include "support/bad_line.hpp"
#include "support/free_port.hpp"
#include "support/patience.hpp"

namespace tess {
namespace {

using Event = PeerTransport::Event;
using Delivery = PeerTransport::Delivery;
using Problem = PeerTransport::Problem;

// One end of a conversation, with what it has heard.
struct End {
  std::unique_ptr<PeerTransport> line;
  std::vector<Event> heard = {};

  void poll() {
    for (Event& event : line->poll()) heard.push_back(std::move(event));
  }
  std::vector<std::pair<Event::Kind, int>> happenings() {
    std::vector<std::pair<Event::Kind, int>> all;
    for (const Event& event : std::exchange(heard, {})) all.emplace_back(event.kind, event.peer);
    return all;
  }
};
using Happenings = std::vector<std::pair<Event::Kind, int>>;

bool comes_true(const std::vector<End*>& ends, const std::function<bool()>& condition) {
  return tess::comes_true(condition, [&] {
    for (End* one : ends) one->poll();
  });
}

// The real transport and its double keep the same promises, whatever address the host has.
class Transport : public testing::TestWithParam<const char*> {
 protected:
  std::unique_ptr<PeerTransport> make() {
    if (std::string(GetParam()) == "memory") return std::make_unique<MemoryTransport>(network_);
    return std::make_unique<UdpTransport>();
  }
  MemoryNetwork network_;
};

TEST_P(Transport, AHostAndItsGuests) {
  if (std::string(GetParam()) == "::1" && !UdpSocket().open(UdpSocket::Reach::ALL_IPV6))
    GTEST_SKIP() << "this machine has no IPv6";
  const int port = free_port();
  End host{make()}, first{make()}, second{make()}, third{make()};
  const std::vector<End*> all{&host, &first, &second, &third};
  ASSERT_EQ(host.line->listen(port, 12), Problem::NONE);
  EXPECT_EQ(make()->listen(port, 12), Problem::PORT_BUSY);

  first.line->connect(GetParam(), port);
  EXPECT_TRUE(comes_true(all, [&] { return first.line->self() == 2 && !host.heard.empty(); }));
  second.line->connect(GetParam(), port);
  EXPECT_TRUE(comes_true(all, [&] { return second.line->self() == 3 && host.heard.size() == 2; }));
  EXPECT_EQ(host.happenings(), (Happenings{{Event::CONNECTED, 2}, {Event::CONNECTED, 3}}));
  EXPECT_EQ(first.happenings(), (Happenings{{Event::CONNECTED, 1}}));
  EXPECT_EQ(host.line->peers(), (std::vector{2, 3}));
  EXPECT_EQ(first.line->peers(), std::vector{1});
  EXPECT_FALSE(first.line->send(3, "guests never reach each other"));

  // The longest message arrives whole, a longer one is refused.
  Bytes longest(PeerTransport::LONGEST);
  for (std::size_t i = 0; i < longest.size(); ++i) longest[i] = std::uint8_t(i * i >> 3);
  second.heard.clear();
  host.line->take_traffic();
  EXPECT_TRUE(host.line->send(3, longest));
  EXPECT_TRUE(host.line->send(3, "chat", Delivery::RELIABLE, 2));
  EXPECT_TRUE(first.line->send(1, "input", Delivery::ORDERED, 1));
  EXPECT_FALSE(host.line->send(3, Bytes(longest.size() + 1)));
  EXPECT_FALSE(host.line->send(3, "a channel of the transport's own", Delivery::RELIABLE, 3));
  EXPECT_TRUE(comes_true(all, [&] { return second.heard.size() == 2 && host.heard.size() == 1; }));
  for (const Event& event : second.heard)
    EXPECT_EQ(event.message, event.channel == 2 ? ByteView("chat").copy() : longest);
  EXPECT_EQ(host.heard[0].peer, 2);
  EXPECT_EQ(host.heard[0].channel, 1);
  EXPECT_EQ(ByteView(host.heard[0].message).chars(), "input");
  EXPECT_GE(host.line->take_traffic().sent, std::int64_t(longest.size()));
  EXPECT_LT(host.line->take_traffic().sent, 1000);
  EXPECT_TRUE(host.line->line(2));
  EXPECT_FALSE(host.line->line(4));

  // Whoever is cut off hears it, and his number does not come back.
  host.heard.clear();
  second.heard.clear();
  host.line->send(3, "farewell");
  host.line->cut(3);
  EXPECT_FALSE(host.line->is_connected(3));
  EXPECT_TRUE(comes_true(all, [&] { return second.heard.size() == 2 && host.heard.size() == 1; }));
  EXPECT_EQ(host.happenings(), (Happenings{{Event::DISCONNECTED, 3}}));
  EXPECT_EQ(second.happenings(), (Happenings{{Event::MESSAGE, 1}, {Event::DISCONNECTED, 1}}));
  third.line->connect(GetParam(), port);
  EXPECT_TRUE(comes_true(all, [&] { return !third.heard.empty(); }));

  EXPECT_EQ(third.line->self(), 4);

  host.line->close();
  third.heard.clear();
  EXPECT_TRUE(comes_true(all, [&] { return !third.heard.empty(); }));
  EXPECT_EQ(third.happenings(), (Happenings{{Event::DISCONNECTED, 1}}));
}

INSTANTIATE_TEST_SUITE_P(, Transport, testing::Values("memory", "127.0.0.1", "::1", "localhost"),
                         [](const auto& kind) {
                           const std::string name = kind.param;
                           return name == "::1" ? "ipv6" : name == "127.0.0.1" ? "ipv4" : name;
                         });

TEST(UdpTransport, AHostThatNobodyKnows) {
  End guest{std::make_unique<UdpTransport>()};
  guest.line->connect("no..where", 27180);
  EXPECT_TRUE(comes_true({&guest}, [&] { return !guest.heard.empty(); }));
  EXPECT_EQ(guest.heard[0].kind, Event::FAILED);
  EXPECT_EQ(guest.heard[0].problem, Problem::UNKNOWN);
}

// Neither a connection nor a message waits behind what strangers throw at the port.
TEST(UdpTransport, StrangersHoldNobodyUp) {
  End host{std::make_unique<UdpTransport>()}, guest{std::make_unique<UdpTransport>()};
  const int port = free_port();
  ASSERT_EQ(host.line->listen(port, 12), Problem::NONE);
  UdpSocket stranger;
  ASSERT_TRUE(stranger.open(UdpSocket::Reach::THIS_MACHINE));
  const auto throw_things = [&] {
    // No more at once than the port holds, or it loses the guest's messages too.
    for (const std::size_t size : {0, 3, 60, 1500, 5000, 20'000})
      for (int i = 0; i < 2; ++i) {
        Bytes noise(size);
        for (std::uint8_t& byte : noise) byte = std::uint8_t(Random::common().draw());
        stranger.send(noise, *Address::from("127.0.0.1", port));
      }
    return false;
  };
  guest.line->connect("127.0.0.1", port);
  EXPECT_TRUE(comes_true({&host, &guest}, [&] { return throw_things() || guest.line->self() == 2; }));
  int throws = 0;
  comes_true({&host, &guest}, [&] { return throw_things() || ++throws == 100; });  // they must not pile up
  for (int i = 0; i < 50; ++i) guest.line->send(PeerTransport::HOST, "still here");
  EXPECT_TRUE(comes_true({&host, &guest}, [&] { return throw_things() || host.heard.size() == 51; }));
  EXPECT_EQ(host.line->peers(), std::vector{2});
}

// A single datagram takes a place, and whoever sent it may never have been there.
class UdpPlaces : public testing::TestWithParam<const char*> {};

TEST_P(UdpPlaces, AreNotTakenBySilence) {
  if (std::string(GetParam()) == "::1" && !UdpSocket().open(UdpSocket::Reach::ALL_IPV6))
    GTEST_SKIP() << "this machine has no IPv6";
  End host{std::make_unique<UdpTransport>()};
  const int port = free_port();
  ASSERT_EQ(host.line->listen(port, 2), Problem::NONE);
  std::deque<UdpTransport> strangers;
  const auto knock = [&] {
    strangers.emplace_back().connect(GetParam(), port);
    strangers.back().flush();  // and it never hears the answer
    return false;
  };
  for (int i = 0; i < 150; ++i)
    comes_true({&host}, [&, polls = 0]() mutable { return knock() || ++polls > 1; });
  std::deque<End> players;
  for (int i = 0; i < 2; ++i) {
    End& player = players.emplace_back(std::make_unique<UdpTransport>());
    player.line->connect(GetParam(), port);
    ASSERT_TRUE(comes_true({&host, &player}, [&] { return !player.heard.empty(); }));
    EXPECT_EQ(player.heard.front().kind, Event::CONNECTED);
    host.line->keep(player.line->self());
  }
  for (int i = 0; i < 150; ++i)
    comes_true({&host, &players[0], &players[1]},
               [&, polls = 0]() mutable { return knock() || ++polls > 1; });
  for (const End& player : players) EXPECT_TRUE(host.line->is_connected(player.line->self()));
}

INSTANTIATE_TEST_SUITE_P(, UdpPlaces, testing::Values("127.0.0.1", "::1"),
                         [](const auto& kind) { return kind.index == 0 ? "ipv4" : "ipv6"; });

// Anybody can call in another's name, who then gets what he never asked for.
TEST(UdpTransport, WhoDoesNotAnswerIsLeftAlone) {
  UdpSocket caller, victim;
  ASSERT_TRUE(caller.open(UdpSocket::Reach::THIS_MACHINE) && victim.open(UdpSocket::Reach::THIS_MACHINE));
  End guest{std::make_unique<UdpTransport>()}, host{std::make_unique<UdpTransport>()};
  guest.line->connect("127.0.0.1", caller.port());
  std::optional<UdpSocket::Datagram> call;
  ASSERT_TRUE(comes_true({&guest}, [&] { return (call = caller.receive()).has_value(); }));

  const int port = free_port();
  ASSERT_EQ(host.line->listen(port, 12), Problem::NONE);
  victim.send(call->bytes, *Address::from("127.0.0.1", port));
  std::size_t answered = 0;
  for (int i = 0; i < 400; ++i) {
    host.poll();
    while (const auto answer = victim.receive()) answered += answer->bytes.size();
    enet_time_set(enet_time_get() + 100);  // ms
  }
  EXPECT_GT(answered, 0u);
  EXPECT_LE(answered, 3 * call->bytes.size());
}

// Neither what a guest leaves unconfirmed piles up at the host, nor what waits for something that never
// comes.
TEST(UdpTransport, NobodyFillsTheMemory) {
  const int port = free_port();
  End host{std::make_unique<UdpTransport>()};
  ASSERT_EQ(host.line->listen(port, 12), Problem::NONE);
  const auto is_cut = [&](int guest) { return !host.line->is_connected(guest); };

  End deaf{std::make_unique<UdpTransport>()};
  deaf.line->connect("127.0.0.1", port);
  ASSERT_TRUE(comes_true({&host, &deaf}, [&] { return deaf.line->self() == 2; }));
  host.line->keep(2);
  for (int i = 0; i < 100; ++i) host.line->send(2, Bytes(100'000));
  EXPECT_TRUE(comes_true({&host}, [&] { return is_cut(2); }));

  // Empty messages, each behind one that was never sent.
  ENetHost* wire = enet_host_create(nullptr, 1, 4, 0, 0);
  ENetAddress address{0, enet_uint16(port)};
  enet_address_set_host_ip(&address, "127.0.0.1");
  const ENetPeer* peer = enet_host_connect(wire, &address, 4, 0);
  ENetEvent event;
  ASSERT_TRUE(comes_true({&host}, [&] {
    return enet_host_service(wire, &event, 0) > 0 && event.type == ENET_EVENT_TYPE_CONNECT;
  }));
  int number = 0;
  EXPECT_TRUE(comes_true({&host}, [&] {
    Bytes datagram;
    const auto put = [&](unsigned two_bytes) {
      datagram.push_back(std::uint8_t(two_bytes >> 8));
      datagram.push_back(std::uint8_t(two_bytes));
    };
    put(peer->outgoingPeerID | unsigned(peer->outgoingSessionID) << 12);
    for (int i = 0; i < 100; ++i)
      for (const int part : {ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE << 8, 9, ++number, 0}) put(unsigned(part));
    const ENetBuffer buffer{datagram.data(), datagram.size()};
    enet_socket_send(wire->socket, &address, &buffer, 1);
    return is_cut(3) || number > 50'000;
  }));
  EXPECT_LT(number, 5'000);
  enet_host_destroy(wire);
}

// Time passes only in the test, for the library too: no machine makes the line worse.
class Uneven : public testing::Test {
 protected:
  void open(const BadLine::Faults& faults) {
    const int port = free_port();
    ASSERT_EQ(host.line->listen(port, 40), Problem::NONE);
    line.emplace(port, faults);
  }
  void meet(const BadLine::Faults& faults) {
    open(faults);
    guest.line->connect("127.0.0.1", line->port());
    ASSERT_TRUE(comes_true([this] { return guest.line->self() == 2; }));
    guest.heard.clear();
  }
  void pass(int milliseconds) {
    for (; milliseconds > 0; --milliseconds) {
      clock.advance(0.001);
      enet_time_set(enet_uint32(Clock::milliseconds()));
      line->carry();
      for (End* one : ends) one->poll();
    }
  }
  bool comes_true(const std::function<bool()>& condition) {
    for (int i = 0; i < 60'000 && !condition(); ++i) pass(1);
    return condition();
  }

  HeldClock clock;
  End host{std::make_unique<UdpTransport>()}, guest{std::make_unique<UdpTransport>()};
  std::vector<End*> ends{&host, &guest};
  std::optional<BadLine> line;
};

// What must arrive does, in order; of the rest most does, and no late one.
TEST_F(Uneven, LinesDeliverWhatMustArrive) {
  meet({});
  constexpr int COUNT = 300;
  for (int i = 0; i < COUNT; ++i) {
    const std::string number = std::to_string(i);
    host.line->send(2, number + std::string(2000, ' '));
    host.line->send(2, number, Delivery::ORDERED, 1);
    pass(8);
  }
  const auto numbers = [&](int channel) {
    std::vector<int> all;
    for (const Event& event : guest.heard)
      if (event.channel == channel) all.push_back(std::stoi(std::string(ByteView(event.message).chars())));
    return all;
  };
  EXPECT_TRUE(comes_true([&] { return numbers(0).size() == COUNT; }));
  const auto sure = numbers(0), quick = numbers(1);
  for (int i = 0; i < COUNT; ++i) ASSERT_EQ(sure[i], i);
  EXPECT_TRUE(std::ranges::is_sorted(quick));
  EXPECT_GT(quick.size(), COUNT / 8);  // most are overtaken, sent this fast over so uneven a line
  EXPECT_LT(quick.size(), COUNT);
  EXPECT_LE(line->longest(), std::size_t(UdpTransport::LONGEST_DATAGRAM));
  EXPECT_GT(host.line->line(2)->round_trip, 100);
}

// Everything behind a lost message waits for it, so it can't be said again ever more rarely.
TEST_F(Uneven, LinesSoonSayAgainWhatGotLost) {
  meet({.loss = 0.4, .delay = 20, .spread = 5});
  constexpr int COUNT = 400, EACH = 10;  // ms
  int arrived = 0;
  std::int64_t latest = 0;
  for (int ms = 0; ms < 60'000 && arrived < COUNT; ++ms) {
    if (ms % EACH == 0 && ms < COUNT * EACH) host.line->send(2, std::to_string(Clock::milliseconds()));
    pass(1);
    for (const Event& event : std::exchange(guest.heard, {})) {
      const std::string sent_at(ByteView(event.message).chars());
      latest = std::max(latest, Clock::milliseconds() - std::stol(sent_at));
      ++arrived;
    }
  }
  EXPECT_EQ(arrived, COUNT);
  EXPECT_LT(latest, 1500);
}

// What a guest confirms may get lost, and then the host has soon forgotten him.
TEST_F(Uneven, LinesLetEverybodyIn) {
  open({.loss = 0.3, .delay = 20, .spread = 10});
  std::deque<End> guests;
  for (int i = 0; i < 24; ++i) {
    ends.push_back(&guests.emplace_back(std::make_unique<UdpTransport>()));
    guests.back().line->connect("127.0.0.1", line->port());
  }
  const auto knows = [](const End& guest) { return !guest.heard.empty(); };
  ASSERT_TRUE(comes_true([&] { return std::ranges::all_of(guests, knows); }));
  std::set<int> numbers;
  for (const End& guest : guests) {
    EXPECT_EQ(guest.heard.front().kind, Event::CONNECTED);
    numbers.insert(guest.line->self());
  }
  EXPECT_EQ(numbers.size(), guests.size());
}

// Whoever is heard again is there, and gets at once what has waited for him.
TEST_F(Uneven, LinesMayWorkAgain) {
  meet({.loss = 0, .delay = 20, .spread = 5});
  line->faults.loss = 1;
  for (int i = 0; i < 50; ++i) host.line->send(2, Bytes(1000));
  pass(5500);
  EXPECT_GT(host.line->line(2)->silence, 5000);
  EXPECT_GT(guest.line->line(1)->silence, 5000);
  line->faults.loss = 0;
  pass(1500);
  EXPECT_EQ(guest.heard.size(), 50u);
  EXPECT_LT(host.line->line(2)->silence, 1000);
  EXPECT_LT(guest.line->line(1)->silence, 1000);
}

TEST_F(Uneven, MachinesHearThatTheyAreOutOnceTheyGoOn) {
  meet({});
  ends = {&host};
  host.line->send(2, "are you there?");  // and nobody confirms it
  pass(10'000);
  host.line->cut(2);
  pass(5'000);
  ends = {&host, &guest};
  pass(200);
  ASSERT_FALSE(guest.heard.empty());
  EXPECT_EQ(guest.heard.back().kind, Event::DISCONNECTED);
}

}  // namespace
}  // namespace tess
