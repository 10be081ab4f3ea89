#pragma once

// A line that loses, delays and reorders datagrams on their way to a server of this
// machine. Guests connect to its port instead.

#include <map>

#include "engine/core/clock.hpp"
#include "engine/core/random.hpp"
#include "engine/net/udp_socket.hpp"

namespace tess {

class BadLine {
 public:
  struct Faults {
    double loss = 0.05;              // share of the datagrams
    double delay = 80, spread = 30;  // ms, each way
  };

  Faults faults;

  explicit BadLine(int server_port) : BadLine(server_port, Faults()) {}
  BadLine(int server_port, Faults faults)
      : faults(faults), server_(*Address::from("127.0.0.1", server_port)) {
    entrance_.open(UdpSocket::Reach::THIS_MACHINE);
  }

  int port() const { return entrance_.port(); }
  std::size_t longest() const { return longest_; }  // datagram seen, bytes

  void carry() {
    while (const auto datagram = entrance_.receive()) {
      UdpSocket& exit = exits_[datagram->from];
      if (!exit.is_open()) exit.open(UdpSocket::Reach::THIS_MACHINE);
      delay(datagram->bytes, exit, server_);
    }
    for (auto& [guest, exit] : exits_)
      while (const auto datagram = exit.receive()) delay(datagram->bytes, entrance_, guest);
    for (const std::int64_t now = Clock::milliseconds(); !late_.empty() && late_.begin()->first <= now;) {
      const Late& late = late_.begin()->second;
      late.by->send(late.bytes, late.to);
      late_.erase(late_.begin());
    }
  }

 private:
  struct Late {
    Bytes bytes;
    UdpSocket* by;
    Address to;
  };

  void delay(ByteView bytes, UdpSocket& by, const Address& to) {
    longest_ = std::max(longest_, bytes.size());
    if (chance_.chance(faults.loss)) return;
    const double time = faults.delay + chance_.real(-faults.spread, faults.spread);
    late_.emplace(Clock::milliseconds() + std::int64_t(time), Late{bytes.copy(), &by, to});
  }

  Address server_;
  UdpSocket entrance_;
  std::map<Address, UdpSocket> exits_;  // by guest
  std::multimap<std::int64_t, Late> late_;
  std::size_t longest_ = 0;
  Random chance_{17};
};

}  // namespace tess
