/*
 * Wraps one non-blocking UDP socket of the system. open() binds it and makes the buffer into which
 * receive() reads, so a datagram's bytes last only until the next receive() or close(). connect()
 * fixes a peer, which the shorter send() needs and by which receive() filters. Failures come back
 * as false or as no datagram.
 */
#include "engine/net/udp_socket.hpp"

#include <fcntl.h>
#include <netinet/in.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "engine/net/socket_address.hpp"

namespace tess {

namespace {

// More than UDP can carry (its 16-bit length includes 8 bytes of header), so nothing is cut short.
constexpr std::size_t LONGEST_DATAGRAM = 65536;
constexpr int MOST_SKIPPED = 64;  // strangers' datagrams and reports of errors at one receive()

}  // namespace

UdpSocket::UdpSocket(UdpSocket&& other) noexcept {
  *this = std::move(other);
}

// Swaps instead of closing: the other object takes over the old socket and closes it when it is
// destroyed. After a move into a new object, the other is left closed.
UdpSocket& UdpSocket::operator=(UdpSocket&& other) noexcept {
  std::swap(socket_, other.socket_);
  std::swap(port_, other.port_);
  std::swap(peer_, other.peer_);
  std::swap(buffer_, other.buffer_);
  return *this;
}

bool UdpSocket::open(Reach reach, int port) {
  close();
  const bool ipv6 = reach == Reach::ALL_IPV6;
  std::optional<Address> here = Address::from(ipv6                  ? "::"
                                              : reach == Reach::ALL ? "0.0.0.0"
                                                                    : "127.0.0.1",
                                              port);
  if (!here) return false;
  socket_ = ::socket(ipv6 ? AF_INET6 : AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (socket_ < 0) return false;
  // An IPv4 socket may stand at the same port.
  const int on = 1;
  // Without this, the IPv6 socket could claim the port for IPv4 as well, and a bind there by an
  // IPv4 server would fail.
  if (ipv6) setsockopt(socket_, IPPROTO_IPV6, IPV6_V6ONLY, &on, sizeof on);
  SystemAddress address(*here), bound;
  if (bind(socket_, address.get(), address.size) != 0 ||
      getsockname(socket_, bound.get(), &bound.size) != 0) {
    close();
    return false;
  }
  // Asked of the system, since port 0 lets it choose one.
  port_ = from_system(*bound.get())->port;
  buffer_.resize(LONGEST_DATAGRAM);
  return true;
}

bool UdpSocket::connect(const Address& peer) {
  SystemAddress address(peer);
  // For UDP this sends nothing, so success doesn't mean that somebody is there.
  if (!is_open() || ::connect(socket_, address.get(), address.size) != 0) return false;
  peer_ = peer;
  return true;
}

bool UdpSocket::allow_broadcast() {
  const int on = 1;
  return is_open() && setsockopt(socket_, SOL_SOCKET, SO_BROADCAST, &on, sizeof on) == 0;
}

void UdpSocket::close() {
  if (is_open()) ::close(socket_);
  socket_ = -1;
  port_ = 0;
  peer_.reset();
  buffer_ = {};
}

bool UdpSocket::send(ByteView bytes) {
  // Zero counts as success: an empty datagram is a valid one.
  return is_connected() && ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) >= 0;
}

bool UdpSocket::send(ByteView bytes, const Address& to) {
  SystemAddress address(to);
  return is_open() &&
         sendto(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL, address.get(), address.size) >= 0;
}

// None doesn't prove that the queue is empty. With 64 strangers' datagrams ahead of one from the
// peer, this call uses up its tries on them, and the next call returns his.
std::optional<UdpSocket::Datagram> UdpSocket::receive() {
  for (int i = 0; is_open() && i < MOST_SKIPPED; ++i) {
    SystemAddress sender;
    const ssize_t size = recvfrom(socket_, buffer_.data(), buffer_.size(), 0, sender.get(), &sender.size);
    if (size < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) break;
    if (size < 0) continue;  // an earlier datagram did not arrive anywhere; others may be waiting
    const std::optional<Address> from = from_system(*sender.get());
    // Until it was connected, the socket took datagrams from everybody.
    if (!from || (peer_ && (from->bytes != peer_->bytes || from->port != peer_->port))) continue;
    return Datagram{ByteView(buffer_).first(std::size_t(size)), *from};
  }
  return std::nullopt;
}

}  // namespace tess
