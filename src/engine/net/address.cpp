/*
 * Turns written addresses, host names and the system's socket forms into Address values and back,
 * and tells whether an address lies in a network of this machine. The list of local addresses and
 * the table of local networks come from the same walk over the network cards, which converts
 * through from_system(). The table is filled once, at construction, so cards that change later do
 * not show in it. Name lookup may block for as long as the resolver takes.
 */
#include "engine/net/address.hpp"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>

#include <algorithm>
#include <bit>
#include <cstring>

#include "engine/net/socket_address.hpp"

namespace tess {

namespace {

// each(address, mask): the mask may be null.
template <class Each>
void each_card(const Each& each) {
  // A card with several addresses appears once for each, and one without an address has a null
  // ifa_addr. Cards that are down and other address families are passed over. The mask points into
  // the list that is freed below, so each() must not keep it.
  ifaddrs* cards = nullptr;
  if (getifaddrs(&cards) != 0) return;
  for (const ifaddrs* card = cards; card; card = card->ifa_next)
    if (card->ifa_addr && card->ifa_flags & IFF_UP)
      if (const std::optional<Address> address = from_system(*card->ifa_addr))
        each(*address, card->ifa_netmask);
  freeifaddrs(cards);
}

}  // namespace

std::optional<Address> Address::from(std::string_view ip, int port) {
  // c_str() ends at the first zero byte for inet_pton, so text behind one would go unnoticed.
  if (port < 0 || port > 65535 || ip.find('\0') != std::string_view::npos) return std::nullopt;
  const std::string text(ip);
  Address address{.port = std::uint16_t(port)};
  if (inet_pton(AF_INET, text.c_str(), address.bytes.data()) == 1) return address;
  address.is_ipv6 = true;
  if (inet_pton(AF_INET6, text.c_str(), address.bytes.data()) == 1) return address;
  return std::nullopt;
}

// Writes neither the port nor the zone, so two link-local addresses on different cards can give
// the same text.
std::string Address::ip() const {
  char text[INET6_ADDRSTRLEN] = "";
  inet_ntop(is_ipv6 ? AF_INET6 : AF_INET, bytes.data(), text, sizeof text);
  return text;
}

bool is_ip(std::string_view text) {
  return Address::from(text, 0).has_value();
}

std::vector<std::string> local_addresses() {
  std::vector<Address> found;
  each_card([&](const Address& address, const sockaddr*) { found.push_back(address); });
  // Stable, so the system's order stays within each family.
  std::ranges::stable_partition(found, [](const Address& address) { return !address.is_ipv6; });
  std::vector<std::string> texts;
  for (const Address& address : found) texts.push_back(address.ip());
  return texts;
}

// ---- Networks

LocalNetworks::LocalNetworks() {
  // Those that no address of the internet belongs to: this machine, private ones, and what holds for one
  // network card.
  constexpr std::pair<const char*, int> ALWAYS[] = {
      {"127.0.0.0", 8},    {"10.0.0.0", 8}, {"172.16.0.0", 12}, {"192.168.0.0", 16},
      {"169.254.0.0", 16}, {"::1", 128},    {"fc00::", 7},      {"fe80::", 10}};
  for (const auto& [ip, bits] : ALWAYS) networks_.push_back({*Address::from(ip, 0), bits});
  each_card([this](const Address& address, const sockaddr* mask) {
    const std::optional<Address> ones = mask ? from_system(*mask) : std::nullopt;
    if (!ones || ones->is_ipv6 != address.is_ipv6) return;
    int bits = 0;
    // The set bits of the mask give the prefix length: three bytes of 255 make 24. The card's full
    // address can stand as the beginning, since have() compares no further than these bits.
    for (const std::uint8_t byte : ones->bytes) bits += std::popcount(byte);
    // A prefix of zero bits would match every address of the family.
    if (bits > 0) networks_.push_back({address, bits});
  });
}

bool LocalNetworks::have(const Address& address) const {
  return std::ranges::any_of(networks_, [&](const Network& network) {
    if (network.begin.is_ipv6 != address.is_ipv6) return false;
    // For 12 bits, one whole byte is compared and then the upper four bits of the second. Against
    // 16, a second byte of 31 matches (16 ^ 31 = 15, shifted by 4 gives 0), but 32 does not (48
    // gives 3). With 128 bits rest is 0, which keeps the index from running past the array.
    const auto whole = std::size_t(network.bits / 8);
    const int rest = network.bits % 8;
    const auto& begin = network.begin.bytes;
    return std::equal(begin.begin(), begin.begin() + whole, address.bytes.begin()) &&
           (rest == 0 || (begin[whole] ^ address.bytes[whole]) >> (8 - rest) == 0);
  });
}

// ---- Names

std::optional<Address> look_up(const std::string& host, int port) {
  addrinfo wanted{}, *found = nullptr;
  // With one socket type given, an address is not repeated for each type.
  wanted.ai_socktype = SOCK_DGRAM;
  if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return std::nullopt;
  // Every host answers to IPv4, but not every one to IPv6.
  std::optional<Address> best;
  for (const addrinfo* each = found; each; each = each->ai_next) {
    const std::optional<Address> address = from_system(*each->ai_addr);
    // The first IPv4 address wins; the first IPv6 one stands only until an IPv4 one turns up.
    if (address && (!best || (best->is_ipv6 && !address->is_ipv6))) best = address;
  }
  freeaddrinfo(found);
  if (best) best->port = std::uint16_t(port);
  return best;
}

// ---- The system's form

std::optional<Address> from_system(const sockaddr& form) {
  Address address;
  if (form.sa_family == AF_INET) {
    sockaddr_in ipv4;
    // Copied rather than cast, because the generic form promises less alignment. The caller's
    // storage must be as large as its family's form.
    std::memcpy(&ipv4, &form, sizeof ipv4);
    std::memcpy(address.bytes.data(), &ipv4.sin_addr, 4);
    address.port = ntohs(ipv4.sin_port);
    return address;
  }
  if (form.sa_family != AF_INET6) return std::nullopt;
  sockaddr_in6 ipv6;
  std::memcpy(&ipv6, &form, sizeof ipv6);
  std::memcpy(address.bytes.data(), &ipv6.sin6_addr, 16);
  address.port = ntohs(ipv6.sin6_port);
  address.zone = ipv6.sin6_scope_id;
  address.is_ipv6 = true;
  return address;
}

SystemAddress::SystemAddress(const Address& address) {
  if (address.is_ipv6) {
    sockaddr_in6 ipv6{};
    ipv6.sin6_family = AF_INET6;
    ipv6.sin6_port = htons(address.port);
    ipv6.sin6_scope_id = address.zone;
    std::memcpy(&ipv6.sin6_addr, address.bytes.data(), 16);
    // size is set in passing to the length of the form that was written, which differs between the
    // families.
    std::memcpy(&form, &ipv6, size = sizeof ipv6);
  } else {
    sockaddr_in ipv4{};
    ipv4.sin_family = AF_INET;
    ipv4.sin_port = htons(address.port);
    std::memcpy(&ipv4.sin_addr, address.bytes.data(), 4);
    std::memcpy(&form, &ipv4, size = sizeof ipv4);
  }
}

}  // namespace tess
