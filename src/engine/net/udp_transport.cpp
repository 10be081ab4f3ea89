#include "engine/net/udp_transport.hpp"

#include <enet/enet.h>
#include <enet/time.h>

#include <atomic>
#include <chrono>
#include <map>
#include <ranges>
#include <set>

#include "engine/net/ipv6_bridge.hpp"
#include "engine/system/workers.hpp"

namespace tess {

namespace {

using Problem = PeerTransport::Problem;
using Event = PeerTransport::Event;

// A channel of the transport itself: tells guests their number.
constexpr int WELCOME = PeerTransport::CHANNELS;
constexpr int ALL_CHANNELS = WELCOME + 1;
constexpr std::chrono::milliseconds LONGEST_POLL{5};  // no flood stops the game
// Bytes of memory: what one peer has said and is not yet told, and what he has not confirmed.
constexpr std::size_t MOST_WAITING = 4u << 20, MOST_FROM_STRANGERS = 16u << 10, MOST_UNCONFIRMED = 8u << 20;
constexpr std::size_t MOST_EARLY = 64;           // messages before the welcome
constexpr enet_uint32 LONGEST_SILENCE = 30'000;  // ms until a peer counts as lost, unless he is cut before
constexpr enet_uint32 HALT = 1'000;  // ms of silence that no line explains, and from one question to the next
// Bytes under way to a peer. Beyond that the line itself may be the reason why no answer comes.
constexpr enet_uint32 BULK = 32'000;
constexpr enet_uint32 SHORTEST_WAIT = 30;  // ms for an answer, on top of what the line takes
constexpr enet_uint32 CONNECTING_TIME = 15'000;
constexpr enet_uint32 WELCOME_TIME = 1'000;  // ms from the host's answer to his welcome
constexpr int MOST_CALLS = int(CONNECTING_TIME / WELCOME_TIME) + 1;
constexpr enet_uint32 KNOCKING_TIME = 1'000;  // ms until somebody has confirmed that it was he who called
constexpr enet_uint32 PARTING_TIME = 2'000;   // ms to confirm a cut; then its place is free anyway
// Connections that are not kept, in all and from one address. Players who share one are quicker than that.
constexpr int MOST_STRANGERS = 256, FROM_ONE_ADDRESS = 64;

// When the library stops to read datagrams. What still waits then is there at the next poll.
thread_local std::chrono::steady_clock::time_point poll_end;

bool has_time() {
  return std::chrono::steady_clock::now() < poll_end;
}

struct LookUp {
  std::atomic<bool> done = false;
  std::optional<Address> found;
};

void limit_datagrams(ENetPeer& peer) {
  peer.mtu = std::min<enet_uint32>(peer.mtu, UdpTransport::LONGEST_DATAGRAM);
}

}  // namespace

class UdpTransport::Session {
 public:
  ~Session() {
    if (!wire_) return;
    for (std::size_t i = 0; i < wire_->peerCount; ++i)
      if (wire_->peers[i].state != ENET_PEER_STATE_DISCONNECTED)
        enet_peer_disconnect_now(&wire_->peers[i], 0);
    flush();
    enet_host_destroy(wire_);
  }

  Problem listen(int port, int most_guests) {
    const ENetAddress here{ENET_HOST_ANY, enet_uint16(port)};
    if (!open(&here, most_guests + 2 * MOST_STRANGERS)) return Problem::PORT_BUSY;
    wire_->duplicatePeers = std::size_t(most_guests + 2 * FROM_ONE_ADDRESS);
    self_ = HOST;
    bridge_.emplace();
    if (!bridge_->serve(port)) bridge_.reset();  // a machine without IPv6
    return Problem::NONE;
  }

  void connect(const std::string& host, int port) {
    if (const std::optional<Address> address = Address::from(host, port)) return connect(*address);
    look_up_ = std::make_shared<LookUp>();
    Workers::run([job = look_up_, host, port] {
      job->found = look_up(host, port);
      job->done = true;
    });
  }

  std::vector<Event> poll() {
    if (look_up_ && look_up_->done) {
      const std::optional<Address> found = std::exchange(look_up_, nullptr)->found;
      found ? connect(*found) : fail(Problem::UNKNOWN);
    }
    if (wire_) {
      if (bridge_) bridge_->carry();
      poll_end = std::chrono::steady_clock::now() + LONGEST_POLL;
      ENetEvent event;
      do {
        const int result = enet_host_service(wire_, &event, 0);
        if (result == 0 && !has_more()) break;
        if (result > 0) take(event);  // below 0: a broken datagram; good ones may wait behind it
      } while (has_time());
      if (bridge_) bridge_->carry();
      for (std::size_t i = 0; i < wire_->peerCount; ++i) look_after(wire_->peers[i]);
      if (self_ == HOST) send_strangers_away();
      if (answered_ && enet_time_get() - *answered_ > WELCOME_TIME) call();
    }
    return std::exchange(told_, {});
  }

  bool send(int peer, ByteView message, Delivery delivery, int channel) {
    const auto found = peers_.find(peer);
    if (found == peers_.end() || channel < 0 || channel >= CHANNELS) return false;
    return send(*found->second, message, delivery, channel);
  }

  void keep(int guest) {
    if (peers_.contains(guest)) kept_.insert(guest);
  }

  void flush() {
    if (!wire_) return;
    enet_host_flush(wire_);
    if (bridge_) bridge_->carry();
  }

  void cut(int number) {
    const auto found = peers_.find(number);
    if (found == peers_.end()) return;
    ENetPeer& peer = *found->second;
    enet_peer_timeout(&peer, 0, PARTING_TIME, PARTING_TIME);
    if (silence_of(peer) > PARTING_TIME) {  // his machine may stand still: he hears it once it goes on
      peer.earliestTimeout = 0;
      enet_peer_disconnect(&peer, 0);
    } else {
      enet_peer_disconnect_later(&peer, 0);  // once what was sent before has arrived
    }
    lose(peer);
  }

  int self() const { return self_; }

  std::vector<int> peers() const {
    std::vector<int> numbers;
    for (const auto& [number, peer] : peers_) numbers.push_back(number);
    return numbers;
  }

  Traffic take_traffic() {
    if (!wire_) return {};
    return {std::exchange(wire_->totalSentData, 0), std::exchange(wire_->totalReceivedData, 0)};
  }

  std::optional<Line> line(int number) const {
    const auto found = peers_.find(number);
    if (found == peers_.end()) return std::nullopt;
    const ENetPeer& peer = *found->second;
    return Line{.round_trip = double(peer.roundTripTime),
                .variation = double(peer.roundTripTimeVariance),
                .loss = 100.0 * peer.packetLoss / double(ENET_PEER_PACKET_LOSS_SCALE),
                .silence = double(silence_of(peer))};
  }

  std::string address(int guest) const {
    const auto found = peers_.find(guest);
    if (found == peers_.end()) return {};
    const ENetAddress& from = found->second->address;
    Address machine;
    std::copy_n(reinterpret_cast<const std::uint8_t*>(&from.host), sizeof from.host, machine.bytes.begin());
    constexpr std::uint8_t LOOPBACK = 127;
    if (machine.bytes[0] != LOOPBACK) return machine.ip();
    const Address* far = bridge_ ? bridge_->guest_at(from.port) : nullptr;
    if (!far) return {};
    machine = *far;
    // A household has the first half of an address, and its machines change the second half at will.
    if (machine.zone == 0) std::fill(machine.bytes.begin() + 8, machine.bytes.end(), std::uint8_t(0));
    return machine.ip();
  }

 private:
  // Since the last datagram that came from him. What he has to confirm may have got lost all the same.
  enet_uint32 silence_of(const ENetPeer& peer) const {  // ms
    const auto heard = heard_.find(number_of(peer));
    return heard == heard_.end() ? 0 : wire_->serviceTime - heard->second;
  }

  bool open(const ENetAddress* here, int most_peers) {
    wire_ = enet_host_create(here, std::size_t(most_peers), ALL_CHANNELS, 0, 0);
    if (!wire_) return false;
    wire_->mtu = LONGEST_DATAGRAM;
    wire_->maximumPacketSize = LONGEST;
    wire_->maximumWaitingData = MOST_WAITING;
    wire_->intercept = [](ENetHost*, ENetEvent*) { return has_time() ? 0 : -1; };
    for (std::size_t i = 0; i < wire_->peerCount; ++i) limit_datagrams(wire_->peers[i]);
    return true;
  }

  void connect(const Address& host) {
    Address goal = host;
    if (host.is_ipv6) {
      bridge_.emplace();
      if (!bridge_->reach(host)) return fail(Problem::NO_NETWORK);
      goal = *Address::from("127.0.0.1", bridge_->local_port());
    }
    host_.port = enet_uint16(goal.port);
    std::copy_n(goal.bytes.begin(), sizeof host_.host, reinterpret_cast<std::uint8_t*>(&host_.host));
    if (!open(nullptr, MOST_CALLS) || !call()) fail(Problem::NO_NETWORK);
  }

  // A host forgets who called when the confirmation gets lost. The guest can't tell, so he calls once more;
  // the first call that brings a welcome counts.
  bool call() {
    answered_.reset();
    ENetPeer* peer = enet_host_connect(wire_, &host_, ALL_CHANNELS, 0);
    if (!peer) return false;
    enet_peer_timeout(peer, 0, CONNECTING_TIME, CONNECTING_TIME);
    ++calls_;
    return true;
  }

  void fail(Problem problem) { told_.push_back({.kind = Event::FAILED, .peer = HOST, .problem = problem}); }

  // The library takes an empty datagram for the end of them all: strangers could hold the rest back.
  bool has_more() const {
    enet_uint32 ready = ENET_SOCKET_WAIT_RECEIVE;
    return enet_socket_wait(wire_->socket, &ready, 0) == 0 && (ready & ENET_SOCKET_WAIT_RECEIVE) != 0;
  }

  void look_after(ENetPeer& peer) {
    if (peer.state == ENET_PEER_STATE_DISCONNECTED) return;
    // Anybody can call in another's name, who is then asked whether it was him: not again and again.
    if (peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT)
      return enet_peer_timeout(&peer, 0, KNOCKING_TIME, KNOCKING_TIME);
    const bool speaks = std::exchange(peer.incomingDataTotal, 0) > 0, was_away = silence_of(peer) > HALT;
    if (speaks && number_of(peer) != 0) heard_[number_of(peer)] = wire_->serviceTime;
    if (was_away && !speaks)
      ask_again(peer);
    else if (was_away || peer.reliableDataInTransit <= BULK)
      bound_waits(peer);
    const bool is_guest = self_ != HOST || !is_stranger(peer);
    if (waiting_from(peer) <= (is_guest ? MOST_WAITING : MOST_FROM_STRANGERS) &&
        unconfirmed_by(peer) <= MOST_UNCONFIRMED)
      return;
    lose(peer);
    enet_peer_disconnect_now(&peer, 0);
  }

  // The library counts only what messages say, though the shortest ones take most memory for a byte.
  static std::size_t waiting_from(ENetPeer& peer) {
    const auto size = [](const ENetIncomingCommand& message) {
      return message.fragmentCount / 8 + (message.packet ? message.packet->dataLength : 0);
    };
    std::size_t sum = memory<ENetIncomingCommand>(peer.dispatchedCommands, size);
    for (ENetChannel& channel : std::span(peer.channels, peer.channelCount))
      for (ENetList* list : {&channel.incomingReliableCommands, &channel.incomingUnreliableCommands})
        sum += memory<ENetIncomingCommand>(*list, size);
    return sum;
  }
  static std::size_t unconfirmed_by(ENetPeer& peer) {
    constexpr std::size_t EACH = 800;  // the library goes through all of them again and again
    return memory<ENetOutgoingCommand>(
        peer.outgoingCommands, [](const ENetOutgoingCommand& part) { return part.fragmentLength + EACH; });
  }
  template <class Command, class Size>
  static std::size_t memory(ENetList& list, const Size& size) {
    constexpr std::size_t AROUND = 200;  // bytes
    std::size_t sum = 0;
    for (ENetListIterator at = enet_list_begin(&list); at != enet_list_end(&list); at = enet_list_next(at))
      sum += AROUND + size(*reinterpret_cast<Command*>(at));
    return sum;
  }

  // Everything waits behind a message that got lost (head-of-line blocking), and the library doubles its
  // patience each time it repeats one: on a line that loses much, or did for a while, orders would come many
  // seconds late.
  static void bound_waits(ENetPeer& peer) {
    const enet_uint32 longest = peer.roundTripTime + 2 * peer.roundTripTimeVariance + SHORTEST_WAIT;
    for (ENetOutgoingCommand* command : unanswered(peer)) bound_wait(peer, *command, longest);
  }
  // A machine that stands still is not shouted at, but it must have something to answer once it is back.
  void ask_again(ENetPeer& peer) const {
    const std::vector<ENetOutgoingCommand*> sent = unanswered(peer);
    const auto is_new = [this](const ENetOutgoingCommand* one) {
      return wire_->serviceTime - one->sentTime < HALT;
    };
    if (!sent.empty() && std::ranges::none_of(sent, is_new)) bound_wait(peer, *sent.front(), HALT);
  }
  static std::vector<ENetOutgoingCommand*> unanswered(ENetPeer& peer) {
    std::vector<ENetOutgoingCommand*> sent;
    ENetList& list = peer.sentReliableCommands;
    for (ENetListIterator at = enet_list_begin(&list); at != enet_list_end(&list); at = enet_list_next(at))
      sent.push_back(reinterpret_cast<ENetOutgoingCommand*>(at));
    return sent;
  }
  static void bound_wait(ENetPeer& peer, ENetOutgoingCommand& command, enet_uint32 longest) {  // ms
    command.roundTripTimeout = std::min(command.roundTripTimeout, longest);
    const enet_uint32 due = command.sentTime + command.roundTripTimeout;
    if (ENET_TIME_LESS(due, peer.nextTimeout)) peer.nextTimeout = due;
  }

  // One datagram is enough to take a place, and nobody has to say more. So only the latest strangers stay.
  void send_strangers_away() {
    std::erase_if(strangers_, [this](const Stranger& one) {
      return one.peer->connectID != one.connection || !is_stranger(*one.peer);
    });
    for (std::size_t i = 0; i < wire_->peerCount; ++i) {
      ENetPeer& peer = wire_->peers[i];
      if (is_stranger(peer) && std::ranges::count(strangers_, &peer, &Stranger::peer) == 0)
        strangers_.push_back({&peer, peer.connectID});
    }
    int count = 0;
    std::map<enet_uint32, int> from;  // by address
    for (const auto& [peer, connection] : std::views::reverse(strangers_)) {
      if (++count <= MOST_STRANGERS && ++from[peer->address.host] <= FROM_ONE_ADDRESS) continue;
      if (number_of(*peer) == 0) {
        enet_peer_reset(peer);  // he may never have been there
      } else {
        lose(*peer);
        enet_peer_disconnect_now(peer, 0);
      }
    }
  }
  bool is_stranger(const ENetPeer& peer) const {
    return peer.state != ENET_PEER_STATE_DISCONNECTED && peer.state <= ENET_PEER_STATE_CONNECTED &&
           !kept_.contains(number_of(peer));
  }

  // ---- What the peer library reports. A peer's `data` is its number while it is one of ours.

  static int number_of(const ENetPeer& peer) { return int(reinterpret_cast<std::intptr_t>(peer.data)); }

  void take(const ENetEvent& event) {
    if (event.type == ENET_EVENT_TYPE_CONNECT) join(*event.peer);
    if (event.type == ENET_EVENT_TYPE_DISCONNECT) lose(*event.peer);
    if (event.type != ENET_EVENT_TYPE_RECEIVE) return;
    const ByteView message(std::span(event.packet->data, event.packet->dataLength));
    receive(*event.peer, event.channelID, message);
    enet_packet_destroy(event.packet);
  }

  void join(ENetPeer& peer) {
    if (peer.channelCount < ALL_CHANNELS) return enet_peer_reset(&peer);  // none of our players
    limit_datagrams(peer);
    enet_peer_timeout(&peer, 0, LONGEST_SILENCE, LONGEST_SILENCE);
    // Its congestion control would hold back what may be lost as soon as a line gets uneven, on top of what
    // the line loses.
    enet_peer_throttle_configure(&peer, ENET_PEER_PACKET_THROTTLE_INTERVAL,
                                 ENET_PEER_PACKET_THROTTLE_ACCELERATION, 0);
    const int number = self_ == HOST ? next_guest_++ : HOST;
    peer.data = reinterpret_cast<void*>(std::intptr_t(number));
    if (self_ != HOST) {  // it is told once the host has said who we are
      answered_ = enet_time_get();
      return;
    }
    peers_[number] = &peer;
    const std::string welcome = std::to_string(number);
    send(peer, welcome, Delivery::RELIABLE, WELCOME);
    told_.push_back({.kind = Event::CONNECTED, .peer = number});
  }

  void lose(ENetPeer& peer) {
    const int number = number_of(peer);
    peer.data = nullptr;
    kept_.erase(number);
    heard_.erase(number);
    if (peers_.erase(number) > 0)
      told_.push_back({.kind = Event::DISCONNECTED, .peer = number});
    else if (self_ == 0 && --calls_ == 0)
      fail(Problem::NO_ANSWER);
  }

  void receive(ENetPeer& peer, int channel, ByteView message) {
    const int number = number_of(peer);
    if (number == 0) return;  // cut
    if (channel == WELCOME) {
      if (self_ == 0) welcome(peer, message);
      return;
    }
    Event event{.kind = Event::MESSAGE, .peer = number, .channel = channel, .message = message.copy()};
    if (self_ != 0)
      told_.push_back(std::move(event));
    else if (early_.size() < MOST_EARLY)
      early_.push_back(std::move(event));
  }

  void welcome(ENetPeer& peer, ByteView message) {
    int number = 0;
    for (const char digit : message.chars().substr(0, 9))
      if (digit >= '0' && digit <= '9') number = 10 * number + (digit - '0');
    if (number <= HOST) return;
    self_ = number;
    answered_.reset();
    for (ENetPeer& other : std::span(wire_->peers, wire_->peerCount)) {
      if (&other == &peer) continue;
      other.data = nullptr;
      enet_peer_disconnect_now(&other, 0);
    }
    peers_[HOST] = &peer;
    told_.push_back({.kind = Event::CONNECTED, .peer = HOST});
    std::ranges::move(std::exchange(early_, {}), std::back_inserter(told_));
  }

  static bool send(ENetPeer& peer, ByteView message, Delivery delivery, int channel) {
    const enet_uint32 flags =
        delivery == Delivery::RELIABLE ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT;
    ENetPacket* packet = enet_packet_create(message.data(), message.size(), flags);
    if (!packet) return false;
    if (enet_peer_send(&peer, enet_uint8(channel), packet) == 0) return true;
    enet_packet_destroy(packet);
    return false;
  }

  ENetHost* wire_ = nullptr;
  std::optional<Ipv6Bridge> bridge_;
  std::shared_ptr<LookUp> look_up_;
  int self_ = 0, next_guest_ = HOST + 1;
  std::map<int, ENetPeer*> peers_;
  std::set<int> kept_;
  std::map<int, enet_uint32> heard_;  // when a datagram came from them last, ms
  struct Stranger {
    ENetPeer* peer;
    enet_uint32 connection;  // the place may have gone to another since
  };
  std::vector<Stranger> strangers_;  // who came first stands first
  std::vector<Event> told_;          // at the next poll()

  // At a guest who has no welcome yet
  ENetAddress host_{};
  int calls_ = 0;                        // that may still bring it
  std::optional<enet_uint32> answered_;  // when the host answered the latest one, ms
  std::vector<Event> early_;             // came before the welcome
};

UdpTransport::UdpTransport() = default;
UdpTransport::~UdpTransport() = default;

Problem UdpTransport::listen(int port, int most_guests) {
  close();
  session_ = std::make_unique<Session>();
  const Problem problem = session_->listen(port, most_guests);
  if (problem != Problem::NONE) close();
  return problem;
}

void UdpTransport::connect(const std::string& host, int port) {
  close();
  session_ = std::make_unique<Session>();
  session_->connect(host, port);
}

void UdpTransport::close() {
  session_.reset();
}

std::vector<Event> UdpTransport::poll() {
  return session_ ? session_->poll() : std::vector<Event>();
}

bool UdpTransport::send(int peer, ByteView message, Delivery delivery, int channel) {
  return session_ && session_->send(peer, message, delivery, channel);
}

void UdpTransport::keep(int guest) {
  if (session_) session_->keep(guest);
}

void UdpTransport::flush() {
  if (session_) session_->flush();
}

void UdpTransport::cut(int peer) {
  if (session_) session_->cut(peer);
}

int UdpTransport::self() const {
  return session_ ? session_->self() : 0;
}

std::vector<int> UdpTransport::peers() const {
  return session_ ? session_->peers() : std::vector<int>();
}

PeerTransport::Traffic UdpTransport::take_traffic() {
  return session_ ? session_->take_traffic() : Traffic();
}

std::optional<PeerTransport::Line> UdpTransport::line(int peer) const {
  return session_ ? session_->line(peer) : std::nullopt;
}

std::string UdpTransport::address(int guest) const {
  return session_ ? session_->address(guest) : "";
}

}  // namespace tess
