/*
 * Transports in one program hold pointers to each other and push events straight into each other's
 * queues. listen() enters a host in the shared network by its port, and connect() finds it there
 * and links both sides. What send() and cut() cause stays in told_ until the owner calls poll().
 * Nothing is locked, so all of them belong on one thread.
 */
#include "engine/net/memory_transport.hpp"

#include <algorithm>
#include <utility>

#include "engine/core/clock.hpp"

namespace tess {

PeerTransport::Problem MemoryTransport::listen(int port, int most_guests) {
  close();
  if (!network_.hosts.emplace(port, this).second) return Problem::PORT_BUSY;
  self_ = HOST;
  answered_ = Clock::milliseconds();
  port_ = port;
  most_guests_ = most_guests;
  return Problem::NONE;
}

void MemoryTransport::connect(const std::string&, int port) {
  // Goes before the search: a host that calls its own port has then left the network and can't
  // find itself.
  close();
  const auto found = network_.hosts.find(port);
  if (found == network_.hosts.end() || !found->second->has_room()) {
    told_.push_back({.kind = Event::FAILED, .peer = HOST, .problem = Problem::NO_ANSWER});
    return;
  }
  MemoryTransport& host = *found->second;
  self_ = host.next_guest_++;
  answered_ = Clock::milliseconds();
  peers_[HOST] = &host;
  host.peers_[self_] = this;
  told_.push_back({.kind = Event::CONNECTED, .peer = HOST});
  host.told_.push_back({.kind = Event::CONNECTED, .peer = self_});
}

// Numbers rise with each guest and the map is sorted, so the first one not kept has been here
// longest. With 3 places, guests 2, 3 and 4, and 2 kept, a newcomer costs 3 his place. If all are
// kept, the newcomer is refused.
bool MemoryTransport::has_room() {
  if (int(peers_.size()) < most_guests_) return true;
  const auto stranger =
      std::ranges::find_if(peers_, [&](const auto& peer) { return !kept_.contains(peer.first); });
  if (stranger == peers_.end()) return false;
  cut(stranger->first);
  return true;
}

// Cuts while self_ still holds the number by which the peers know this end. Their DISCONNECTED
// events survive; its own are cleared with told_.
void MemoryTransport::close() {
  while (!peers_.empty()) cut(peers_.begin()->first);
  if (self_ == HOST) network_.hosts.erase(port_);
  told_.clear();
  kept_.clear();
  self_ = 0;
  next_guest_ = HOST + 1;
  traffic_ = {};
}

std::vector<PeerTransport::Event> MemoryTransport::poll() {
  answered_ = Clock::milliseconds();
  return std::exchange(told_, {});
}

bool MemoryTransport::send(int peer, ByteView message, Delivery, int channel) {
  const auto found = peers_.find(peer);
  if (found == peers_.end() || message.size() > LONGEST || channel < 0 || channel >= CHANNELS) return false;
  answered_ = Clock::milliseconds();
  // Copied, because the view may be gone before the receiver polls.
  found->second->told_.push_back(
      {.kind = Event::MESSAGE, .peer = self_, .channel = channel, .message = message.copy()});
  found->second->traffic_.received += std::int64_t(message.size());
  traffic_.sent += std::int64_t(message.size());
  return true;
}

void MemoryTransport::cut(int peer) {
  const auto found = peers_.find(peer);
  if (found == peers_.end()) return;
  found->second->lose(self_);
  lose(peer);
}

void MemoryTransport::lose(int peer) {
  peers_.erase(peer);
  told_.push_back({.kind = Event::DISCONNECTED, .peer = peer});
}

std::vector<int> MemoryTransport::peers() const {
  std::vector<int> numbers;
  for (const auto& [number, peer] : peers_) numbers.push_back(number);
  return numbers;
}

PeerTransport::Traffic MemoryTransport::take_traffic() {
  return std::exchange(traffic_, {});
}

std::optional<PeerTransport::Line> MemoryTransport::line(int peer) const {
  const auto found = peers_.find(peer);
  if (found == peers_.end()) return std::nullopt;
  // Counts from when the other side last polled, sent, listened or connected: at 1000 ms, asked at
  // 3500, makes 2500.
  return Line{.silence = double(Clock::milliseconds() - found->second->answered_)};
}

std::string MemoryTransport::address(int guest) const {
  const auto found = peers_.find(guest);
  return found == peers_.end() ? "" : found->second->machine_;
}

}  // namespace tess
