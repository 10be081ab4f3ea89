#pragma once

// Addresses as the system's calls take them; only for the sources of this room.

#include <sys/socket.h>

#include "engine/net/address.hpp"

namespace tess {

struct SystemAddress {
  sockaddr_storage form{};
  socklen_t size = sizeof form;

  SystemAddress() = default;
  explicit SystemAddress(const Address& address);
  sockaddr* get() { return reinterpret_cast<sockaddr*>(&form); }
};

std::optional<Address> from_system(const sockaddr& form);  // none when it is no internet address

}  // namespace tess
