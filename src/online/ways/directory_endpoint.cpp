/*
 * Builds the place of the room server from the build's settings: the relay falls back to the
 * server's address, and with no server set the certificate stays empty, so is_configured() is
 * false.
 */
#include "online/ways/directory_endpoint.hpp"

#include "engine/core/run_facts.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

DirectoryEndpoint DirectoryEndpoint::built_in() {
  const std::string server = RunFacts::setting("online/room_server").text();
  const std::string relay = RunFacts::setting("online/relay").text();
  return {.url = "https://" + OnlineProtocol::endpoint_text(server, PORT) + "/v1/rooms",
          .relay_address = relay.empty() ? server : relay,  // usually the same machine
          .tls_name = RunFacts::setting("online/server_name").text(),
          .certificate = server.empty() ? "" : RunFacts::setting("online/certificate").text()};
}

}  // namespace tess
