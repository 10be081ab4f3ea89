#pragma once

// Where the room server stands and how it is known. Settings of the build (section
// "online" of assets/game.cfg); empty ones mean that there are no public rooms.

#include <string>

namespace tess {

struct DirectoryEndpoint {
  static constexpr int PORT = 28443;  // of the directory by HTTPS, and of the relay by UDP

  std::string url;            // of the list of rooms
  std::string relay_address;  // written out, no name
  int relay_port = PORT;
  std::string tls_name;     // that the certificate must be made out to
  std::string certificate;  // PEM; the only one that is trusted

  bool is_configured() const { return !certificate.empty(); }
  static DirectoryEndpoint built_in();
};

}  // namespace tess
