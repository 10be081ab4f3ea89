#pragma once

// A UDP port that nobody uses just now, nor takes before the test does: each program that runs tests has
// a hundred to itself.

#include <sys/socket.h>
#include <unistd.h>

#include "engine/net/socket_address.hpp"
#include "engine/net/udp_socket.hpp"

namespace tess {

inline int free_port() {
  constexpr int LOWEST = 10'000, EACH = 100, PROGRAMS = 200;  // below those that the system deals out
  static const int first = [] {
    for (int program = getpid();; ++program) {
      const int port = LOWEST + program % PROGRAMS * EACH;
      SystemAddress here(*Address::from("127.0.0.1", port));
      const int claim = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);  // held until the program ends
      if (bind(claim, here.get(), here.size) == 0) return port;
      close(claim);
    }
  }();
  static int last = 0;
  while (true) {
    const int port = first + ++last % EACH;
    if (UdpSocket().open(UdpSocket::Reach::ALL, port)) return port;
  }
}

}  // namespace tess
