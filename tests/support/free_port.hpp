#pragma once

// A UDP port that nobody uses just now.

#include "engine/net/udp_socket.hpp"

namespace tess {

inline int free_port() {
  UdpSocket socket;
  socket.open(UdpSocket::Reach::ALL);
  return socket.port();
}

}  // namespace tess
