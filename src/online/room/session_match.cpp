// The way into a match and back: everybody loads, the battle starts for all at once, and
// what its two ends say to each other passes through here.

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

constexpr int HOST = PeerTransport::HOST;
constexpr int LOADING_TIME = 120'000;              // ms, from the launch or the last stage
constexpr int MATCHES = 2, MATCH_PERIOD = 10'000;  // that a guest is taken into, in so many ms
constexpr std::size_t LONGEST_MAP = 24;            // characters
constexpr int SOON_OUTDATED = 1;                   // channel

// What the host announces, with nothing in it that does not belong there; empty when something is wrong.
Dict read_manifest(const Value& data, int round, int port) {
  const Dict told = data.dict();
  if (told["round"].kind() != Kind::WHOLE || told.whole("round") != round ||
      told["seed"].kind() != Kind::WHOLE || !told["observers"].is_array())
    return {};
  const std::optional<Room> room =
      Room::read(Array{told["room"], told["slots"], int(RoomPhase::LOADING), port, round, Array()});
  const Dict environment = told.dict("environment");
  if (!room || !environment["wind"].is_number() || told.array("observers").size() > MAX_CONNECTIONS)
    return {};

  Array observers;
  for (const Value& value : told.array("observers")) {
    const Dict observer = value.dict();
    if (observer.whole("peer") < HOST || !observer["name"].is_text()) return {};
    observers.push(
        Dict{{"peer", observer.whole("peer")},
             {"name", OnlineProtocol::clean_text(observer.text("name"), OnlineProtocol::LONGEST_PLAYER)}});
  }
  Dict rules = room->rules_record();
  // A map that is not there is told to the host when it cannot be loaded, not replaced by another.
  rules.set("map", OnlineProtocol::clean_text(told.dict("room").text("map"), LONGEST_MAP));
  return {
      {"seed", std::uint32_t(told.whole("seed"))},
      {"room", rules},
      {"slots", room->seats_record()},
      {"observers", observers},
      {"environment",
       Dict{{"weather", OnlineProtocol::clamped(environment["weather"], 0, 0, int(WEATHER_NAMES.size()) - 1)},
            {"moment", OnlineProtocol::clamped(environment["moment"], 0, 0, int(TIME_NAMES.size()) - 1)},
            {"wind", environment["wind"].real(0, -PI, PI)}}},
      {"round", round}};
}

}  // namespace

// ---- Into the match

void Session::launch_match() {
  auto_start_ = false;
  room_.phase = RoomPhase::LOADING;
  room_.unready();
  room_.round = ++rounds_;
  for (auto& [peer, has_loaded] : peers_) has_loaded = false;
  loading_until_ = Clock::milliseconds() + LOADING_TIME;

  const std::uint32_t seed = Random::common().draw();
  const Conditions conditions = OnlineProtocol::resolve_environment(room_.rules, seed);
  Array observers;
  for (const Seat& observer : room_.observers)
    observers.push(Dict{{"peer", observer.peer}, {"name", observer.name}});
  const int session = sessions_;
  publish_room();  // guests know the round before they hear of its match
  if (session != sessions_) return;
  const Dict manifest{{"seed", seed},
                      {"room", room_.rules_record()},
                      {"slots", room_.seats_record()},
                      {"observers", observers},
                      {"environment", Dict{{"weather", int(conditions.weather)},
                                           {"moment", int(conditions.time)},
                                           {"wind", conditions.wind}}},
                      {"round", room_.round}};
  broadcast(Message::PREPARE, manifest);
  match_requested.emit(manifest);
}

void Session::prepare_match(const Value& data) {
  announced_ = read_manifest(data, room_.round, room_.port);
}

// Once all vehicles are here: who only watches was not waited for. And no host drags his guests in and out of
// matches all the time, so that they can't even leave.
void Session::follow_host() {
  if (announced_.empty() || vehicles_.check_for(*Room::read_seats(announced_["slots"])) || !can_begin())
    return;
  if (matches_.admits(MATCHES, MATCH_PERIOD)) match_requested.emit(std::exchange(announced_, {}));
}

void Session::hear_loading(int peer, const Packet& packet) {
  const auto& [message, data] = packet;
  const bool fights = room_.seat_of(peer) >= 0;
  if (message == Message::LOAD_ERROR && data.is_text()) {
    const std::string reason =
        Text::format("%s 加载失败。%s", room_.find(peer)->name,
                     OnlineProtocol::clean_text(data.text(), OnlineProtocol::LONGEST_REASON));
    if (fights) return abort_load(reason);
    reject(peer, reason);
    return drop(peer);
  }
  if (!fights) return;
  if (message == Message::LOADED && data.kind() == Kind::WHOLE && data.whole() == room_.round) {
    peers_[peer] = true;
    no_longer_await(peer);
    return start_when_loaded();
  }
  if (message == Message::FIELD_READY || message == Message::FIRST_SORTIE) pass_on(peer, packet);
}

void Session::mark_loaded() {
  if (room_.phase != RoomPhase::LOADING) return;
  if (!is_host_) return send(HOST, Message::LOADED, room_.round);
  peers_[HOST] = true;
  no_longer_await(HOST);
  start_when_loaded();
}

void Session::no_longer_await(int peer) {
  Seat* player = is_host_ && room_.phase == RoomPhase::LOADING ? room_.find(peer) : nullptr;
  if (!player || player->ready) return;
  player->ready = true;
  publish_for(peer);
}

void Session::start_when_loaded() {
  const auto waits = [this](const Seat& seat) { return seat.is_player() && !peers_[seat.peer]; };
  if (!peers_[HOST] || std::ranges::any_of(room_.seats, waits)) return;
  room_.phase = RoomPhase::BATTLE;
  loading_until_.reset();
  const int session = sessions_;
  publish_room();
  if (session != sessions_) return;
  broadcast(Message::START, Array{room_.round, nullptr});
  battle_packet.emit(Message::START, {}, HOST);
}

void Session::load_failed(const std::string& message) {
  if (is_host_) return abort_load(message);
  if (joined())
    send(HOST, Message::LOAD_ERROR, OnlineProtocol::clean_text(message, OnlineProtocol::LONGEST_REASON));
}

void Session::abort_load(const std::string& message) {
  if (!is_host_ || room_.phase != RoomPhase::LOADING) return;
  room_.phase = RoomPhase::ROOM;
  loading_until_.reset();
  unready();
  broadcast(Message::CANCEL, message);
  publish_room();
  info(message);
  room_returned.emit();
}

// ---- Between the ends of the battle: [round, …], so that nothing late gets into the next one

void Session::send_loading(Message message, const Value& data) {
  if (!is_host_ && room_.phase == RoomPhase::LOADING) send(HOST, message, Array{room_.round, data});
}

void Session::broadcast_loading_stage(Message message, const Value& data) {
  if (!is_host_ || is_closing() || room_.phase != RoomPhase::LOADING) return;
  loading_until_ = Clock::milliseconds() + LOADING_TIME;
  broadcast(message, Array{room_.round, data});
  room_.unready();  // everybody is awaited once more
  publish_room();
}

void Session::send_battle(Message message, const Value& data, bool reliable) {
  if (is_host_ || room_.phase != RoomPhase::BATTLE) return;
  send(HOST, message, Array{room_.round, data}, reliable ? Delivery::RELIABLE : Delivery::ORDERED,
       reliable ? 0 : SOON_OUTDATED);
}

void Session::broadcast_battle(Message message, const Value& data, bool reliable, int recipient) {
  if (!is_host_ || is_closing() || recipient == HOST) return;
  const Array said{room_.round, data};
  const Delivery delivery = reliable ? Delivery::RELIABLE : Delivery::ORDERED;
  const int channel = reliable ? 0 : SOON_OUTDATED;
  if (recipient == 0) return broadcast(message, said, delivery, channel);
  if (peers_.contains(recipient)) send(recipient, message, said, delivery, channel);
}

void Session::hear_battle(int peer, const Packet& packet) {
  const bool is_known = packet.message == Message::INPUT || packet.message == Message::ACTION ||
                        packet.message == Message::RESPAWN;
  if (is_known && room_.seat_of(peer) >= 0) pass_on(peer, packet);
}

void Session::pass_on(int peer, const Packet& packet) {
  const Array said = packet.data.array();
  if (said.size() == 2 && said[0].kind() == Kind::WHOLE && said.whole(0) == room_.round)
    battle_packet.emit(packet.message, said[1], peer);
}

// ---- And back

void Session::mark_results(const Value& results) {
  if (!is_host_ || is_closing() || room_.phase != RoomPhase::BATTLE) return;
  room_.phase = RoomPhase::RESULTS;
  publish_room();
  broadcast(Message::RESULT, Array{room_.round, results});
}

void Session::return_to_room() {
  if (!joined() || room_.phase != RoomPhase::RESULTS) return;
  if (is_host_) {
    room_.phase = RoomPhase::ROOM;
    unready();
    broadcast(Message::RETURN_ROOM, {});
    publish_room();
  }
  room_returned.emit();
}

}  // namespace tess
