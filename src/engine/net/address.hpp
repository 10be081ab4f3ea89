#pragma once

// Where a machine is reached: an IPv4 or IPv6 address and a port. Only written-out
// addresses; nothing here asks a name server.

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tess {

struct Address {
  std::array<std::uint8_t, 16> bytes{};  // of IPv4 the first four
  std::uint32_t zone = 0;                // the network card, for IPv6 addresses that hold only there
  std::uint16_t port = 0;
  bool is_ipv6 = false;

  static std::optional<Address> from(std::string_view ip, int port);  // "192.168.1.4", "fe80::1"
  std::string ip() const;
  auto operator<=>(const Address&) const = default;
};

bool is_ip(std::string_view text);           // an IPv4 or IPv6 address, without brackets
std::vector<std::string> local_addresses();  // of this machine, IPv4 first
std::optional<Address> look_up(const std::string& host, int port);  // asks the name server: only on a worker

// The networks that this machine belongs to, as they are now. Who asks from elsewhere may not have asked at
// all: anybody can write a third party's address on a datagram.
class LocalNetworks {
 public:
  LocalNetworks();
  bool have(const Address& address) const;

 private:
  struct Network {
    Address begin;
    int bits;  // that all its addresses begin with
  };
  std::vector<Network> networks_;
};

}  // namespace tess
