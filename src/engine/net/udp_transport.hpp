#pragma once

// The transport over UDP, by IPv4 and IPv6. No datagram is longer than what the relay of
// public rooms carries.

#include <memory>

#include "engine/net/peer_transport.hpp"

namespace tess {

class UdpTransport : public PeerTransport {
 public:
  static constexpr int LONGEST_DATAGRAM = 1392;  // bytes (the MTU), with the transport's own headers

  UdpTransport();
  ~UdpTransport() override;

  Problem listen(int port, int most_guests) override;
  void keep(int guest) override;
  void connect(const std::string& host, int port) override;
  void close() override;
  std::vector<Event> poll() override;
  bool send(int peer, ByteView message, Delivery delivery = Delivery::RELIABLE, int channel = 0) override;
  void flush() override;
  void cut(int peer) override;
  int self() const override;
  std::vector<int> peers() const override;
  Traffic take_traffic() override;
  std::optional<Line> line(int peer) const override;
  std::string address(int guest) const override;

 private:
  class Session;
  std::unique_ptr<Session> session_;  // none while closed
};

}  // namespace tess
