#pragma once

// Plain datagrams. Nothing here ever waits, and every failure is an answer.
//
//   UdpSocket socket;
//   if (!socket.open(UdpSocket::Reach::ALL, 27179)) return;
//   while (const auto datagram = socket.receive()) answer(datagram->bytes, datagram->from);

#include "engine/core/bytes.hpp"
#include "engine/net/address.hpp"

namespace tess {

class UdpSocket {
 public:
  enum class Reach { ALL, ALL_IPV6, THIS_MACHINE };  // whose datagrams arrive; the others are IPv4

  struct Datagram {
    ByteView bytes;  // all of it, however long; good until the next receive() of this socket
    Address from;
  };

  UdpSocket() = default;
  ~UdpSocket() { close(); }
  UdpSocket(UdpSocket&& other) noexcept;
  UdpSocket& operator=(UdpSocket&& other) noexcept;

  bool open(Reach reach, int port = 0);  // 0: any free one
  bool connect(const Address& peer);     // from now on only to and from there
  bool allow_broadcast();
  void close();

  bool send(ByteView bytes);  // to the peer
  bool send(ByteView bytes, const Address& to);
  std::optional<Datagram> receive();

  bool is_open() const { return socket_ >= 0; }
  bool is_connected() const { return peer_.has_value(); }
  int port() const { return port_; }  // its own; 0 while closed

 private:
  int socket_ = -1, port_ = 0;
  std::optional<Address> peer_;
  Bytes buffer_;
};

}  // namespace tess
