#pragma once

// The peer library speaks IPv4 alone. This carries its datagrams over IPv6: guests appear
// at the host, and the host at a guest, as somebody on the same machine.

#include "engine/net/loopback_links.hpp"

namespace tess {

class Ipv6Bridge {
 public:
  bool serve(int port);             // at a host: the server of this machine at this port
  bool reach(const Address& host);  // at a guest, who then connects to local_port()
  int local_port() const { return local_.port(); }
  void carry();                                                               // whatever waits, both ways
  const Address* guest_at(int port) const { return guests_.guest_at(port); }  // as the host sees him

 private:
  static constexpr std::int64_t PATIENCE = 30'000;  // ms; a guest who comes back later is given up anyway
  static constexpr int MOST_AT_ONCE = 512;

  UdpSocket far_;                            // IPv6
  UdpSocket local_;                          // at a guest: where the peer library sends to
  LoopbackLinks<Address> guests_{PATIENCE};  // at a host
};

}  // namespace tess
