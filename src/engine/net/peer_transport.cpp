/*
 * Looks a peer up among those connected, and words each problem for the player.
 */
#include "engine/net/peer_transport.hpp"

#include <algorithm>

namespace tess {

bool PeerTransport::is_connected(int peer) const {
  return std::ranges::count(peers(), peer) > 0;
}

std::string_view describe(PeerTransport::Problem problem) {
  switch (problem) {
    case PeerTransport::Problem::NONE:
      return "";
    case PeerTransport::Problem::PORT_BUSY:
      return "端口已被占用";
    case PeerTransport::Problem::UNKNOWN:
      return "找不到该主机";
    case PeerTransport::Problem::NO_ANSWER:
      return "对方没有响应";
    case PeerTransport::Problem::NO_NETWORK:
      return "网络不可用";
  }
  // Reached only by a value outside the enum; the switch has no default, so compilers can warn of
  // a forgotten case.
  return "";
}

}  // namespace tess
