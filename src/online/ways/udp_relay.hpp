#pragma once

// The way into public rooms: host and guests each keep one line to the relay on the room
// server, which passes the game's datagrams between them. The game's transport knows
// nothing of it: at the host every guest appears as somebody on the same machine, and a
// guest connects to local_port().
//
// A datagram to or from the relay: "TM1", its kind, and what belongs to the kind.

#include <array>
#include <optional>

#include "engine/net/loopback_links.hpp"

namespace tess {

class UdpRelay {
 public:
  enum Kind : std::uint8_t {
    HOST_HELLO = 1,  // proof
    HOST_DATA,       // proof, guest, payload
    GUEST_HELLO,     // proof
    GUEST_OPEN,      // proof, cookie
    GUEST_DATA,      // proof, payload
    HOST_READY,      // from the relay, as all to TO_GUEST
    GUEST_COOKIE,    // cookie
    GUEST_READY,
    TO_HOST,       // guest, payload
    TO_GUEST,      // payload
    GUEST_CLOSE,   // proof
    TO_HOST_CLOSE  // from the relay: guest
  };
  static constexpr std::string_view MAGIC = "TM1";
  static constexpr std::size_t ID = 16, PROOF = 32, MAX_PAYLOAD = 1400;  // bytes
  // ms from one hello to the next, and while none is answered; until a silent guest is gone
  static constexpr std::int64_t KEEPALIVE = 3000, REPEAT = 1000, GUEST_IDLE = 30'000;

  // The room server makes the same out of the token of the room's lease.
  static constexpr std::string_view ROOM_PREFIX = "tm-relay-room-1", HOST_PREFIX = "tm-relay-host-k-1";
  static Bytes derived(std::string_view prefix, std::string_view token);  // ID bytes

  static bool valid_room_id(std::string_view id);  // 32 digits, in lower case

  // False when there is no socket to be had. The address is written out, no name.
  bool start_host(std::string_view address, int relay_port, std::string_view token, int game_port);
  bool start_guest(std::string_view address, int relay_port, std::string_view room_id);
  void tick();   // every frame
  void greet();  // says hello at the next tick: only now the relay may know the room
  void close();  // a guest sends what waits, and takes his leave

  int local_port() const { return local_.port(); }
  bool ready() const;
  bool is_silent() const;                               // all of a sudden; who waits for it is still there
  bool has_guests() const { return !guests_.empty(); }  // at a host

 private:
  using GuestId = std::array<std::uint8_t, ID>;

  bool open(std::string_view address, int port);
  void send(Kind kind, ByteView content = {}, ByteView payload = {});
  void receive(std::int64_t now);
  void from_relay_to_host(Kind kind, ByteView content, std::int64_t now);
  void from_relay_to_guest(Kind kind, ByteView content, std::int64_t now);
  void take_answer(std::int64_t now);
  void forward_game();

  bool is_host_ = false;
  UdpSocket cloud_;                            // to the relay
  UdpSocket local_;                            // at a guest: to the game
  LoopbackLinks<GuestId> guests_{GUEST_IDLE};  // at a host
  Bytes proof_;
  std::int64_t next_hello_ = 0;           // ms
  std::optional<std::int64_t> answered_;  // when a hello was last, ms
  int unanswered_ = 0;                    // hellos since then
};

}  // namespace tess
