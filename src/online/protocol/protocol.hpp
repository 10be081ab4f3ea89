#pragma once

// What every player of a room agrees on: the rules of rooms, the messages and their
// sizes, addresses and room links, and vehicles on their way from one to the other.
// Nothing here keeps state. All that comes from other players is checked here first.

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/bytes.hpp"
#include "engine/core/value.hpp"
#include "online/protocol/room_listing.hpp"
#include "world/conditions.hpp"

namespace tess::OnlineProtocol {

inline constexpr int DEFAULT_PORT = 27180, DISCOVERY_PORT = 27179;
inline constexpr int VERSION = 2;
inline constexpr int MAX_SORTIES = 2;                     // vehicles that a player brings
inline constexpr std::size_t BLUEPRINT_LIMIT = 1u << 20;  // bytes of a design's text
inline constexpr std::size_t PACKED_LIMIT = 256u << 10;   // and packed
inline constexpr std::size_t BRIEF_PACKET = 4096;         // what a host takes that is no blueprint
inline constexpr std::size_t CONTROL_PACKET = 48u << 10;  // and a guest
inline constexpr std::size_t LONGEST_PACKET = PACKED_LIMIT + BRIEF_PACKET;
inline constexpr std::string_view SHARE_PREFIX = "tm-room:";
enum Trigger { FIRE = 1, MG = 2, SALVO = 4 };  // bits of a guest's control sample

// Characters of what people type, and of what they are told.
inline constexpr std::size_t LONGEST_PLAYER = 24, LONGEST_VEHICLE = 48, LONGEST_ROOM = 36;  // names
inline constexpr std::size_t LONGEST_PASSWORD = 48;
inline constexpr const char* NAMELESS = "玩家";     // who gives himself no name
inline constexpr const char* SYSTEM = "系统";       // the game itself, where people talk
inline constexpr const char* HOST_MARK = "房主";    // beside the host's name: nobody else may bear it
inline constexpr std::size_t LONGEST_LINE = 180;    // of the chat, and whatever a host tells his guests
inline constexpr std::size_t LONGEST_REASON = 100;  // why something fails at a guest

// ---- Messages. A packet is a list of two: the kind, and what it says.

enum class Message {
  HELLO,             // guest: [compatibility, name, password]
  REJECT,            // host: [reason, whether it is final]
  ROOM,              // host: [rules, seats, phase, port, round, observers]
  BLUEPRINT,         // both: [hash, name, packed]
  CHOOSE,            // guest: up to two {} or {hash, name}
  ACK,               // guest: the hash of a blueprint that it holds now
  READY,             // guest: whether
  CHAT,              // guest: [text, to the team only]; host: {peer, name, text, team}
  PREPARE,           // host: the match
  LOADED,            // guest: round
  CANCEL,            // host: reason
  START,             // host, as all below with [round, …]
  INPUT,             // guest: [steering, aim or none, brake, triggers]
  ACTION,            // guest: [kind, value]
  SPAWN,             // host: [member, slot, combat id, place, yaw]
  REMOVE,            // host: combat id
  POSES,             // host: [clock, up to four [combat id, pose]]
  CONDITION,         // host: [combat id, what has changed]
  EVENT,             // host: [kind, data]
  RESPAWN,           // guest: slot
  SCORE,             // host: rows
  RESULT,            // host: {scores, rules, elapsed, tickets}
  RETURN_ROOM,       // host: none, without a round
  CLOSE,             // host: reason, without a round
  LEAVE,             // guest: none, without a round
  LOAD_ERROR,        // guest: reason, without a round
  FORGET_BLUEPRINT,  // both: hash, without a round
  MOVE_SEAT,         // guest: index of the seat, -1 for the observers; host: how it went; without a round
  FIELD_READY,       // guest: none
  SELECT_START,      // host: seconds to choose the first vehicle
  FIRST_SORTIE,      // guest: slot
  DEPLOY_START       // host: none
};
inline constexpr int MESSAGES = int(Message::DEPLOY_START) + 1;

Bytes packet(Message message, const Value& data);

struct Packet {
  Message message;
  Value data;  // of any shape: whoever reads it checks
};
// None for what is broken, of no known kind, or too long for whom it came to.
std::optional<Packet> read_packet(ByteView bytes, bool at_host);

// ---- Who fits together

std::string game_version();
Array compatibility();
std::string incompatibility(const Value& remote);  // what differs, for the player; empty when nothing does

// ---- Rules of rooms

RoomRules rules(const Dict& source = {});  // every value brought into its range
Dict published(const RoomRules& rules);    // for the guests: all but the password
// Why the map cannot be played so; empty when it can. Reads `map`, `mode` and `weather`.
std::string environment_problem(const Dict& settings);
Conditions resolve_environment(const RoomRules& rules, std::uint32_t seed);

// ---- Texts and addresses from others

std::string clean_text(std::string_view text, std::size_t limit);   // one line without tricks
std::string player_name(std::string_view text);                     // of what can be seen; never empty
int clamped(const Value& number, int fallback, int low, int high);  // the default for what is no number

// What a room tells of itself, as lists show it; `untold` stands for numbers that are not there.
// Where it is must come from elsewhere.
RoomEntry told_room(const Dict& summary, int untold = 0);

struct Endpoint {
  std::string address;  // IPv4, IPv6 without brackets, or a host's name
  int port = 0;
  bool operator==(const Endpoint&) const = default;
};
std::optional<Endpoint> endpoint(std::string_view address, std::int64_t port);
std::string endpoint_text(std::string_view address, int port);  // "10.0.0.1:27180", "[::1]:27180"
std::optional<Endpoint> typed_endpoint(std::string_view text, int default_port = DEFAULT_PORT);

// A room as lists and files keep it apart from others.
std::string room_key(const RoomEntry& room);

// The link that players send each other; empty when the address is of no use.
std::string share(const RoomSummary& room, std::string_view address);
std::optional<RoomEntry> read_share(std::string_view text);  // other words may stand around it

// ---- Vehicles

struct PackedBlueprint {
  std::string hash;  // of the design's text: its identity everywhere online
  Bytes packed;
};
std::optional<PackedBlueprint> blueprint(const Dict& design);   // none when it is too large
Dict decode_blueprint(std::string_view hash, ByteView packed);  // empty when refused

}  // namespace tess::OnlineProtocol
