#pragma once

// Guests who reach a server of this machine by a detour: each gets a socket of his own
// here, so that the server takes him for somebody at that port.

#include <algorithm>
#include <cstdint>
#include <map>

#include "engine/net/udp_socket.hpp"

namespace tess {

template <class Guest>
class LoopbackLinks {
 public:
  static constexpr std::size_t MOST = 64;
  static constexpr int MOST_NEW = 8;       // from one from_server() to the next: sockets take long to make
  static constexpr int MOST_AT_ONCE = 96;  // datagrams of one guest
  static constexpr std::size_t LONGEST = 1400;

  explicit LoopbackLinks(std::int64_t patience) : patience_(patience) {}  // ms without a word from a guest

  void start(int server_port) { server_ = Address::from("127.0.0.1", server_port); }
  void remove(const Guest& guest) { links_.erase(guest); }
  bool empty() const { return links_.empty(); }
  const Guest* guest_at(int port) const {  // null: nobody
    for (const auto& [guest, link] : links_)
      if (link.socket.port() == port) return &guest;
    return nullptr;
  }

  void to_server(const Guest& guest, ByteView datagram, std::int64_t now) {
    auto link = links_.find(guest);
    if (link == links_.end()) {
      if (new_++ >= MOST_NEW) return;
      if (links_.size() >= MOST) forget_a_stranger();
      UdpSocket socket;
      if (!server_ || !socket.open(UdpSocket::Reach::THIS_MACHINE) || !socket.connect(*server_)) return;
      link = links_.emplace(guest, Link{std::move(socket)}).first;
    }
    link->second.heard = now;
    ++link->second.said;
    link->second.socket.send(datagram);
  }

  // Hands on what the server has answered: send(guest, datagram).
  template <class Send>
  void from_server(std::int64_t now, const Send& send) {
    new_ = 0;
    std::erase_if(links_, [&](const auto& link) { return now >= link.second.heard + patience_; });
    for (auto& [guest, link] : links_) {
      for (int i = 0; i < MOST_AT_ONCE; ++i) {
        const auto datagram = link.socket.receive();
        if (!datagram) break;
        if (!datagram->bytes.empty() && datagram->bytes.size() <= LONGEST) send(guest, datagram->bytes);
      }
    }
  }

 private:
  struct Link {
    UdpSocket socket;
    std::int64_t heard = 0;  // ms
    std::int64_t said = 0;   // datagrams
  };

  // Anybody can take a link by a single datagram: who has said least makes room.
  void forget_a_stranger() {
    links_.erase(std::ranges::min_element(
        links_, {}, [](const auto& link) { return std::pair(link.second.said, link.second.heard); }));
  }

  std::int64_t patience_;
  std::optional<Address> server_;
  std::map<Guest, Link> links_;
  int new_ = 0;
};

}  // namespace tess
