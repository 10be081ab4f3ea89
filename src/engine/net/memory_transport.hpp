#pragma once

// The double (a fake) of the transport: several of them meet in one program, without sockets.
//
//   MemoryNetwork network;
//   MemoryTransport host(network), guest(network);
//   host.listen(27180, 12);
//   guest.connect("anywhere", 27180);

#include <map>
#include <set>

#include "engine/net/peer_transport.hpp"

namespace tess {

class MemoryTransport;

struct MemoryNetwork {
  std::map<int, MemoryTransport*> hosts;  // by the port at which they listen
  int machines = 0;
};

class MemoryTransport : public PeerTransport {
 public:
  explicit MemoryTransport(MemoryNetwork& network)
      : network_(network), machine_(std::to_string(++network.machines)) {}
  ~MemoryTransport() override { close(); }
  MemoryTransport(const MemoryTransport&) = delete;
  MemoryTransport& operator=(const MemoryTransport&) = delete;

  Problem listen(int port, int most_guests) override;
  void keep(int guest) override { kept_.insert(guest); }
  void connect(const std::string& host, int port) override;
  void close() override;
  std::vector<Event> poll() override;
  bool send(int peer, ByteView message, Delivery delivery = Delivery::RELIABLE, int channel = 0) override;
  void flush() override {}
  void cut(int peer) override;
  int self() const override { return self_; }
  std::vector<int> peers() const override;
  Traffic take_traffic() override;
  std::optional<Line> line(int peer) const override;
  std::string address(int guest) const override;

 private:
  bool has_room();  // for one more guest; a stranger may have to go
  void lose(int peer);

  MemoryNetwork& network_;
  const std::string machine_;
  int self_ = 0, port_ = 0, most_guests_ = 0, next_guest_ = HOST + 1;
  std::map<int, MemoryTransport*> peers_;
  std::set<int> kept_;
  std::vector<Event> told_;  // at the next poll()
  Traffic traffic_;
  std::int64_t polled_ = 0;  // ms of the clock: who stops doing so has gone silent
};

}  // namespace tess
