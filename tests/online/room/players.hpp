#pragma once

#include <memory>

#include "engine/core/json.hpp"
#include "engine/net/memory_transport.hpp"
#include "engine/scene/tree.hpp"
#include "online/room/session.hpp"
#include "support/free_port.hpp"

namespace tess {

// Players in one program. They meet without sockets, but for the search of the local network.
class Players {
 public:
  explicit Players(SceneTree& tree) : tree_(tree) {}

  Session& add(std::string_view name = "player") {
    return tree_.add_service<Session>(
        name, Session::Means{std::make_unique<Transport>(network_), {}, discovery_port_});
  }
  int discovery_port() const { return discovery_port_; }
  MemoryNetwork& network() { return *network_; }

 private:
  // The tree may outlive the players' test: each of them holds the network.
  struct HeldNetwork {
    std::shared_ptr<MemoryNetwork> network;
  };
  struct Transport : HeldNetwork, MemoryTransport {
    explicit Transport(const std::shared_ptr<MemoryNetwork>& shared)
        : HeldNetwork{shared}, MemoryTransport(*shared) {}
  };

  SceneTree& tree_;
  std::shared_ptr<MemoryNetwork> network_ = std::make_shared<MemoryNetwork>();
  const int discovery_port_ = free_port();
};

// Answers everybody who looks for rooms on the local network.
class LocalRooms : public Node {
 public:
  LocalRooms(int port, std::vector<RoomSummary> rooms) : rooms(std::move(rooms)) {
    socket_.open(UdpSocket::Reach::ALL, port);
  }

  std::vector<RoomSummary> rooms;

 private:
  void frame(double) override {
    while (const auto probe = socket_.receive()) {
      if (probe->from.ip() != "127.0.0.1") continue;  // every call comes from two addresses
      const std::string token(probe->bytes.chars().substr(Discovery::MARK.size() + 1));
      for (const RoomSummary& room : rooms)
        socket_.send(*Json::write(Array{Discovery::MARK, token, room.record()}), probe->from);
    }
  }

  UdpSocket socket_;
};

}  // namespace tess
