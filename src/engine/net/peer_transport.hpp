#pragma once

// Messages between the host of a room and its guests. Guests never reach each other.
//
//   UdpTransport transport;
//   transport.connect("192.168.1.4", 27180);
//   …every frame:
//   for (const auto& event : transport.poll()) …
//
// Channel 0 and 2 are for what must arrive, 1 for what is soon out of date; each keeps
// its own order. UdpTransport is the real one, MemoryTransport its double.

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/bytes.hpp"

namespace tess {

class PeerTransport {
 public:
  static constexpr int HOST = 1;  // guests are 2, 3, …; no number comes back while the host listens
  static constexpr int CHANNELS = 3;
  static constexpr std::size_t LONGEST = 266'240;  // bytes of a message; a longer one is never put together

  enum class Delivery { RELIABLE, ORDERED };  // ORDERED: may be lost, and a late one is dropped

  enum class Problem {
    NONE,
    PORT_BUSY,   // somebody else listens there
    UNKNOWN,     // no name server knows the host
    NO_ANSWER,   // nobody there, or the line is cut
    NO_NETWORK,  // this machine gives no socket
  };

  struct Event {
    enum Kind {
      CONNECTED,     // at a guest: to the host, and self() is known
      DISCONNECTED,  // whoever ended it
      FAILED,        // the guest's attempt to connect
      MESSAGE
    } kind;
    int peer = 0;
    int channel = 0;
    Bytes message = {};
    Problem problem = Problem::NONE;  // of FAILED
  };

  struct Traffic {
    std::int64_t sent = 0, received = 0;  // bytes
  };

  struct Line {
    double round_trip = 0, variation = 0;  // ms
    double loss = 0;                       // percent
    double silence = 0;                    // ms since he was last heard; he always has something to answer
  };

  virtual ~PeerTransport() = default;

  // Whoever connects is a stranger until he is kept. Strangers take no place from others: when places get
  // scarce, those who have been here longest are cut, and so is who says more than a few thousand bytes.
  virtual Problem listen(int port, int most_guests) = 0;
  virtual void keep(int guest) = 0;
  // At once; poll() tells how it went, silence of the host after a quarter of a minute.
  virtual void connect(const std::string& host, int port) = 0;
  virtual void close() = 0;  // tells the peers, and forgets everything

  // Sends and receives. What has happened since the last time, in order; nothing happens in between.
  virtual std::vector<Event> poll() = 0;

  // False when the peer is not there, or the message too long.
  virtual bool send(int peer, ByteView message, Delivery delivery = Delivery::RELIABLE, int channel = 0) = 0;
  virtual void flush() = 0;        // sends now what waits for the next poll()
  virtual void cut(int peer) = 0;  // ends one connection; poll() tells it as DISCONNECTED

  virtual int self() const = 0;                // HOST, a guest's number, or 0 while not connected
  virtual std::vector<int> peers() const = 0;  // those fully connected
  virtual Traffic take_traffic() = 0;          // since it was last taken
  virtual std::optional<Line> line(int peer) const = 0;
  // By which a guest is known again: of his machine, by IPv6 of his household. Empty when it cannot be told:
  // he comes through something on this machine.
  virtual std::string address(int guest) const = 0;

  bool is_connected(int peer) const;
};

std::string_view describe(PeerTransport::Problem problem);  // for the player

}  // namespace tess
