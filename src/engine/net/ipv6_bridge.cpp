/*
 * Passes datagrams between an IPv6 socket and IPv4 sockets on loopback. After serve() each remote
 * guest has a loopback link of his own; after reach() one local socket stands in for the host.
 * Nothing moves until carry() is called.
 */
#include "engine/net/ipv6_bridge.hpp"

#include "engine/core/clock.hpp"

namespace tess {

bool Ipv6Bridge::serve(int port) {
  guests_.start(port);
  return far_.open(UdpSocket::Reach::ALL_IPV6, port);
}

bool Ipv6Bridge::reach(const Address& host) {
  return far_.open(UdpSocket::Reach::ALL_IPV6) && far_.connect(host) &&
         local_.open(UdpSocket::Reach::THIS_MACHINE);
}

void Ipv6Bridge::carry() {
  const std::int64_t now = Clock::milliseconds();
  for (int i = 0; i < MOST_AT_ONCE; ++i) {
    const std::optional<UdpSocket::Datagram> datagram = far_.receive();
    if (!datagram) break;
    // Only reach() opens local_, so while it is closed this end serves guests.
    if (!local_.is_open())
      guests_.to_server(datagram->from, datagram->bytes, now);
    else
      local_.send(datagram->bytes);  // nowhere before the peer library has spoken
  }
  guests_.from_server(now, [this](const Address& guest, ByteView bytes) { far_.send(bytes, guest); });
  for (int i = 0; i < MOST_AT_ONCE && local_.is_open(); ++i) {
    const std::optional<UdpSocket::Datagram> datagram = local_.receive();
    if (!datagram) break;
    // The first sender becomes the peer; from then on receive() skips others.
    if (local_.is_connected() || local_.connect(datagram->from)) far_.send(datagram->bytes);
  }
}

}  // namespace tess
