#include "engine/net/address.hpp"

#include <gtest/gtest.h>

#include <algorithm>

namespace tess {
namespace {

TEST(Address, IsWrittenOut) {
  for (const char* ip : {"127.0.0.1", "255.255.255.255", "::1", "fe80::1:2"}) {
    const auto address = Address::from(ip, 65535);
    ASSERT_TRUE(address) << ip;
    EXPECT_EQ(address->ip(), ip);
    EXPECT_EQ(address->port, 65535);
  }
  for (const char* text : {"", "1.2.3", "1.2.3.256", "[::1]", "::1%lo", "localhost", " 1.2.3.4"})
    EXPECT_FALSE(is_ip(text)) << text;
  EXPECT_FALSE(Address::from("127.0.0.1", 65536));
  EXPECT_FALSE(is_ip(std::string_view("1.2.3.4\0x", 9)));
}

TEST(Address, OfThisMachine) {
  const auto own = local_addresses();
  EXPECT_TRUE(std::ranges::count(own, "127.0.0.1"));
  EXPECT_TRUE(std::ranges::all_of(own, is_ip));
  // IPv4 comes first.
  EXPECT_TRUE(
      std::ranges::is_partitioned(own, [](const std::string& ip) { return ip.find(':') == ip.npos; }));
}

TEST(Address, OfNetworksThatThisMachineBelongsTo) {
  const LocalNetworks local;
  for (const std::string& own : local_addresses()) EXPECT_TRUE(local.have(*Address::from(own, 1))) << own;
  for (const char* near : {"127.8.9.1", "10.255.0.1", "172.16.0.1", "172.31.255.255", "192.168.7.7",
                           "169.254.1.1", "::1", "fe80::1", "fdab::1"})
    EXPECT_TRUE(local.have(*Address::from(near, 1))) << near;
  for (const char* far : {"8.8.8.8", "172.15.255.255", "172.32.0.1", "192.169.0.1", "0.0.0.0",
                          "255.255.255.255", "::", "::2", "2001:4860:4860::8888", "fe00::1"})
    EXPECT_FALSE(local.have(*Address::from(far, 1))) << far;
}

}  // namespace
}  // namespace tess
