#pragma once

// Rooms on the local network: finds those of others, and answers for the one that this
// machine hosts. A seeker calls "tessmark-lan TOKEN" to everybody; a host answers with the
// token and what the room tells of itself.
//
//   discovery.active(true);
//   …every frame:
//   if (discovery.tick(seconds, nullptr)) show(discovery.rooms());

#include <deque>
#include <map>
#include <vector>

#include "engine/net/udp_socket.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

class Discovery {
 public:
  static constexpr std::string_view MARK = "tessmark-lan";
  static constexpr double POLL_INTERVAL = 1.8;                         // s
  static constexpr std::int64_t EXPIRY = 5500;                         // ms without an answer
  static constexpr std::size_t LONGEST_PROBE = 80, MAX_PACKET = 1200;  // bytes
  static constexpr std::size_t MOST_ROOMS = 80;
  // Answers in a second. They are longer than questions, and anybody can ask in another's name.
  static constexpr int MOST_ANSWERS = 40, TO_ONE_ADDRESS = 5;

  explicit Discovery(int port = OnlineProtocol::DISCOVERY_PORT) : port_(port) {}

  void advertise(bool enabled);  // answers others; once the port was taken, only after a false
  void active(bool enabled);     // looks for rooms; false forgets them
  void refresh() { next_probe_ = 0; }

  // `advertised`: the room to answer for, or null. True when rooms() has changed.
  bool tick(double seconds, const RoomSummary* advertised);

  const std::vector<RoomEntry>& rooms() const { return rooms_; }  // in the order of discovery
  bool listen_problem() const { return listen_problem_; }

 private:
  struct Answer {
    std::int64_t time;  // ms
    Address to;
  };

  void answer(const RoomSummary* advertised);
  bool may_answer(const Address& seeker);
  void probe(std::int64_t now);
  bool read_answer(const UdpSocket::Datagram& datagram, std::int64_t now);

  int port_;
  UdpSocket listener_, browser_;
  bool listen_problem_ = false;
  std::deque<Answer> answered_;                 // in the last second
  double next_probe_ = 0;                       // s
  std::map<std::string, std::int64_t> probes_;  // by token: when it was sent, ms
  std::vector<RoomEntry> rooms_;
};

}  // namespace tess
