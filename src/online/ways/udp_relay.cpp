#include "online/ways/udp_relay.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/digest.hpp"

namespace tess {

namespace {

constexpr int MOST_FROM_RELAY = 192, MOST_FROM_GAME = 96;  // datagrams at one tick
constexpr std::int64_t READY_TIME = 3 * UdpRelay::KEEPALIVE;

}  // namespace

Bytes UdpRelay::derived(std::string_view prefix, std::string_view token) {
  Bytes id = Digest::sha256_raw(std::string(prefix).append(token));
  id.resize(ID);
  return id;
}

bool UdpRelay::valid_room_id(std::string_view id) {
  return id.size() == 2 * ID && id.find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

bool UdpRelay::start_host(std::string_view address, int relay_port, std::string_view token, int game_port) {
  close();
  if (!open(address, relay_port)) return false;
  is_host_ = true;
  guests_.start(game_port);
  proof_ = derived(ROOM_PREFIX, token);
  const Bytes key = derived(HOST_PREFIX, token);
  proof_.insert(proof_.end(), key.begin(), key.end());
  return true;
}

bool UdpRelay::start_guest(std::string_view address, int relay_port, std::string_view room_id) {
  close();
  if (!valid_room_id(room_id) || !open(address, relay_port)) return false;
  if (!local_.open(UdpSocket::Reach::THIS_MACHINE)) {
    close();
    return false;
  }
  const auto digit = [](char c) { return c <= '9' ? c - '0' : c - 'a' + 10; };
  for (std::size_t i = 0; i < room_id.size(); i += 2)
    proof_.push_back(std::uint8_t(16 * digit(room_id[i]) + digit(room_id[i + 1])));
  const Bytes own = secure_random(PROOF - ID);
  proof_.insert(proof_.end(), own.begin(), own.end());
  return true;
}

bool UdpRelay::open(std::string_view address, int port) {
  const std::optional<Address> relay = Address::from(address, port);
  if (relay && cloud_.open(relay->is_ipv6 ? UdpSocket::Reach::ALL_IPV6 : UdpSocket::Reach::ALL) &&
      cloud_.connect(*relay))
    return true;
  cloud_.close();
  return false;
}

bool UdpRelay::ready() const {
  return answered_ && Clock::milliseconds() < *answered_ + READY_TIME;
}

bool UdpRelay::is_silent() const {
  return answered_ && unanswered_ > 1 && Clock::milliseconds() < *answered_ + GUEST_IDLE;
}

void UdpRelay::greet() {
  next_hello_ = 0;
}

void UdpRelay::take_answer(std::int64_t now) {
  answered_ = now;
  unanswered_ = 0;
  next_hello_ = now + KEEPALIVE;
}

void UdpRelay::close() {
  if (cloud_.is_connected() && !is_host_ && local_.is_open()) {
    forward_game();
    send(GUEST_CLOSE);
  }
  *this = UdpRelay();
}

void UdpRelay::tick() {
  if (!cloud_.is_connected()) return;
  const std::int64_t now = Clock::milliseconds();
  if (now >= next_hello_) {
    send(is_host_ ? HOST_HELLO : GUEST_HELLO);
    next_hello_ = now + REPEAT;
    ++unanswered_;
  }
  receive(now);
  if (is_host_)
    guests_.from_server(now, [this](const GuestId& guest, ByteView datagram) {
      send(HOST_DATA, std::span<const std::uint8_t>(guest), datagram);
    });
  else
    forward_game();
}

void UdpRelay::send(Kind kind, ByteView content, ByteView payload) {
  Bytes datagram = ByteView(MAGIC).copy();
  datagram.push_back(kind);
  for (const ByteView part : {ByteView(proof_), content, payload})
    datagram.insert(datagram.end(), part.begin(), part.end());
  cloud_.send(datagram);
}

void UdpRelay::receive(std::int64_t now) {
  for (int i = 0; i < MOST_FROM_RELAY; ++i) {
    const std::optional<UdpSocket::Datagram> datagram = cloud_.receive();
    if (!datagram) return;
    const ByteView bytes = datagram->bytes;
    if (bytes.size() <= MAGIC.size() || !bytes.chars().starts_with(MAGIC)) continue;
    const auto kind = Kind(bytes[MAGIC.size()]);
    const ByteView content = bytes.subspan(MAGIC.size() + 1);
    is_host_ ? from_relay_to_host(kind, content, now) : from_relay_to_guest(kind, content, now);
  }
}

void UdpRelay::from_relay_to_host(Kind kind, ByteView content, std::int64_t now) {
  if (kind == HOST_READY && content.empty()) take_answer(now);
  if ((kind != TO_HOST && kind != TO_HOST_CLOSE) || content.size() < ID) return;
  GuestId guest;
  std::copy_n(content.begin(), ID, guest.begin());
  const ByteView payload = content.subspan(ID);
  if (kind == TO_HOST_CLOSE && payload.empty()) guests_.remove(guest);
  if (kind == TO_HOST && !payload.empty() && payload.size() <= MAX_PAYLOAD)
    guests_.to_server(guest, payload, now);
}

void UdpRelay::from_relay_to_guest(Kind kind, ByteView content, std::int64_t now) {
  if (kind == GUEST_COOKIE && content.size() == ID) send(GUEST_OPEN, content);
  if (kind == GUEST_READY && content.empty()) take_answer(now);
  if (kind == TO_GUEST && !content.empty() && content.size() <= MAX_PAYLOAD) local_.send(content);
}

void UdpRelay::forward_game() {
  for (int i = 0; i < MOST_FROM_GAME; ++i) {
    const std::optional<UdpSocket::Datagram> datagram = local_.receive();
    if (!datagram) return;
    // The first to speak is the game; nobody else is heard from then on.
    if (!local_.is_connected() && !local_.connect(datagram->from)) continue;
    const ByteView payload = datagram->bytes;
    if (ready() && !payload.empty() && payload.size() <= MAX_PAYLOAD) send(GUEST_DATA, payload);
  }
}

}  // namespace tess
