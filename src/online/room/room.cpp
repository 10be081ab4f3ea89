/*
 * Holds the rules by which a room's seats and observers change, and turns the room into plain
 * values and back. Changes work directly on the two lists, with an empty seat kept as a default
 * Seat so that indexes stay put. record() packs everything into an array of six places, and read()
 * rebuilds a room from such an array, giving none if a check fails. What summary() and
 * start_problem() say is worked out from the lists at each call.
 */
#include "online/room/room.hpp"

#include <algorithm>
#include <set>

#include "engine/core/text.hpp"
#include "engine/net/peer_transport.hpp"
#include "maps/battle_maps.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

namespace {

using Holder = Seat::Holder;
using namespace OnlineProtocol;

constexpr std::size_t HASH_DIGITS = 64;
constexpr int LONGEST_ROUND_TRIP = 99'999;  // ms

bool is_flag(const Value& value) {
  return value.kind() == Kind::BOOL;
}

// Both bounds are included. The comparison is made in 64 bits, so callers can narrow the number to
// int afterwards without losing digits; a fraction or a text fails on its kind.
bool is_within(const Value& value, std::int64_t low, std::int64_t high) {
  return value.kind() == Kind::WHOLE && value.whole() >= low && value.whole() <= high;
}

std::optional<Seat> read_seat(const Value& data) {
  if (!data.is_dict()) return std::nullopt;
  const Dict told = data.dict();
  // The counterpart of Seat::record(): an empty dict is a free seat, and of a locked one nothing
  // else is looked at.
  if (told.empty()) return Seat();
  if (told.flag("locked")) return Seat{.holder = Holder::LOCKED};

  const std::optional<VehicleChoices> vehicles = read_vehicles(told["vehicles"]);
  if (!vehicles || !told["name"].is_text() || !is_flag(told["ready"]) || !is_flag(told["synced"]))
    return std::nullopt;
  Seat seat{.name = clean_text(told.text("name"), LONGEST_PLAYER),
            .ready = told.flag("ready"),
            .synced = told.flag("synced"),
            .vehicles = *vehicles};
  // A computer's peer is not read and stays 0; seat_of() therefore has to ask for a player before
  // it compares numbers.
  if (told.flag("ai")) {
    if (!is_within(told["difficulty"], 0, Seat::HIGHEST_DIFFICULTY)) return std::nullopt;
    seat.holder = Holder::COMPUTER;
    seat.difficulty = int(told.whole("difficulty"));
  } else {
    // -1 stands for a round trip not yet measured. One that is too long is cut, not refused:
    // 250000 becomes 99999.
    if (!is_within(told["peer"], 1, INT32_MAX) || !is_within(told["rtt"], -1, INT32_MAX)) return std::nullopt;
    seat.holder = Holder::PLAYER;
    seat.peer = int(told.whole("peer"));
    seat.round_trip = int(std::min<std::int64_t>(told.whole("rtt"), LONGEST_ROUND_TRIP));
  }
  return seat;
}

std::string computer_name(int seat) {
  return Text::format("AI %02d", seat + 1);
}

}  // namespace

// ---- Vehicles

Array record(const VehicleChoices& vehicles) {
  Array list;
  // An empty place is sent as an empty dict and not skipped, since the position in the list is the
  // sortie.
  for (const VehicleChoice& vehicle : vehicles)
    list.push(vehicle.hash.empty() ? Dict() : Dict{{"hash", vehicle.hash}, {"name", vehicle.name}});
  return list;
}

std::optional<VehicleChoices> read_vehicles(const Value& data) {
  const Array list = data.array();
  // Checked before the loop, so an overlong list costs no work on its items.
  if (!data.is_array() || list.size() > MAX_SORTIES) return std::nullopt;
  VehicleChoices vehicles;
  for (const Value& item : list) {
    if (!item.is_dict()) return std::nullopt;
    const Dict told = item.dict();
    VehicleChoice vehicle{told.text("hash"), clean_text(told.text("name"), LONGEST_VEHICLE)};
    // An empty dict passes as an empty place; anything else needs a hash of full length and a name
    // that is text.
    if (!told.empty() && (vehicle.hash.size() != HASH_DIGITS || !told["name"].is_text())) return std::nullopt;
    vehicles.push_back(told.empty() ? VehicleChoice() : std::move(vehicle));
  }
  return vehicles;
}

Dict Seat::record() const {
  // Each shape must stay one that read_seat() accepts. A computer is told as ready and synced
  // whatever its own fields hold.
  switch (holder) {
    case Holder::NOBODY:
      return {};
    case Holder::LOCKED:
      return {{"locked", true}};
    case Holder::PLAYER:
      return {{"peer", peer},     {"name", name},     {"ready", ready}, {"vehicles", tess::record(vehicles)},
              {"synced", synced}, {"rtt", round_trip}};
    case Holder::COMPUTER:
      return {{"peer", 0},
              {"ai", true},
              {"name", name},
              {"ready", true},
              {"synced", true},
              {"vehicles", tess::record(vehicles)},
              {"difficulty", difficulty}};
  }
  return {};
}

// ---- What the room tells of itself

RoomSummary Room::summary() const {
  // Null when the map is not known here; the summary then carries an empty map name.
  const BattleMaps::Entry* entry = BattleMaps::find(rules.map);
  const int fighters = int(std::ranges::count_if(seats, &Seat::is_player));
  const int locked = int(std::ranges::count(seats, Holder::LOCKED, &Seat::holder));
  // Computers count as neither people nor obstacles to "full". With six seats, one of them locked,
  // battle_capacity is 5: without observers the room is full at five players, otherwise only at
  // MAX_CONNECTIONS people.
  return {
      .name = rules.name,
      .version = game_version(),
      .mode = rules.mode(),
      .map = entry ? entry->name : "",
      .host = host,
      .port = port,
      .players = fighters + int(observers.size()),
      .fighters = fighters,
      .observers = int(observers.size()),
      .battle_capacity = int(seats.size()) - locked,
      .ai = int(std::ranges::count_if(seats, &Seat::is_computer)),
      .phase = phase,
      .is_protected = is_protected,
      .waiting = std::ranges::any_of(seats, [](const Seat& seat) { return seat.is_player() && !seat.ready; }),
      .full = fighters + int(observers.size()) >= MAX_CONNECTIONS ||
              (!rules.allow_observers && fighters >= int(seats.size()) - locked)};
}

// ---- People

int Room::seat_of(int peer) const {
  const auto seat =
      std::ranges::find_if(seats, [&](const Seat& one) { return one.is_player() && one.peer == peer; });
  return seat == seats.end() ? -1 : int(seat - seats.begin());
}

bool Room::is_observer(int peer) const {
  return std::ranges::count(observers, peer, &Seat::peer) > 0;
}

Seat* Room::find(int peer) {
  // The pointer leads into one of the two vectors, so it must not be kept across place(), remove()
  // or change_seats().
  const auto observer = std::ranges::find(observers, peer, &Seat::peer);
  if (observer != observers.end()) return &*observer;
  const int index = seat_of(peer);
  return index < 0 ? nullptr : &seats[index];
}

std::vector<Seat*> Room::people() {
  std::vector<Seat*> all;
  for (Seat& seat : seats)
    if (seat.is_player()) all.push_back(&seat);
  for (Seat& observer : observers) all.push_back(&observer);
  return all;
}

void Room::remove(int peer) {
  std::erase_if(observers, [&](const Seat& one) { return one.peer == peer; });
  // The seat is emptied, not erased, so everybody else keeps his index and his team.
  if (const int index = seat_of(peer); index >= 0) seats[index] = {};
}

void Room::place(int index, const Seat& player) {
  // Takes nobody away from his former place: to move someone, remove him first, or he stands in
  // the room twice and read() refuses the record. Whoever held the seat at index is overwritten.
  if (index == OBSERVER_SEAT)
    observers.push_back(player);
  else
    seats[index] = player;
}

void Room::unready() {
  // Computers are not among people() and keep their flag, which start_problem() also asks of them.
  for (Seat* one : people()) one->ready = false;
}

std::string Room::free_name(const std::string& wanted) const {
  // The host's mark is taken out, so a guest cannot carry it in his name.
  const std::string name = player_name(Text::replace(wanted, HOST_MARK, ""));
  std::set<std::string> taken{SYSTEM, Text::lower(host)};
  // Reserves computer names for more seats than a room has, whether or not a computer sits there
  // now.
  for (int seat = 0; seat < MAX_CONNECTIONS; ++seat) taken.insert(Text::lower(computer_name(seat)));
  for (const std::vector<Seat>* people : {&seats, &observers})
    for (const Seat& one : *people) taken.insert(Text::lower(one.name));
  std::string free = name;
  // Compares in lower case and shortens the name to make room for the number. With "max" present,
  // "Max" becomes "Max 2", then "Max 3". Somebody already in the room would collide with his own
  // name, so this is for newcomers.
  for (int number = 2; taken.contains(Text::lower(free)); ++number) {
    const std::string end = Text::format(" %d", number);
    free = std::string(Text::trim(Text::first(name, LONGEST_PLAYER - end.size()))) + end;
  }
  return free;
}

std::vector<const Seat*> Room::awaited() const {
  std::vector<const Seat*> late;
  // Free and locked seats are not ready either, so is_player() has to be asked first. Other
  // observers are left out and cannot hold up the loading.
  for (const std::vector<Seat>* people : {&seats, &observers})
    for (const Seat& one : *people)
      if (one.is_player() && !one.ready && (people == &seats || one.peer == PeerTransport::HOST))
        late.push_back(&one);
  return late;
}

std::optional<int> Room::place_for_newcomer() const {
  const auto first = [&](Holder holder, std::size_t from = 0) -> std::optional<int> {
    for (std::size_t i = from; i < seats.size(); ++i)
      if (seats[i].holder == holder) return int(i);
    return std::nullopt;
  };
  if (is_team_game()) {
    // Locked seats and computers count as used as well. If blue has a player and a lock, and red
    // one player, 1 < 2 sends the newcomer to red; a tie goes to the first free seat, blue's if it
    // has one.
    const auto used = [](const Seat& seat) { return seat.holder != Holder::NOBODY; };
    // Needs the seats of a team game to exist already; with an empty list this would point past
    // the end.
    const auto middle = seats.begin() + TEAM_SEATS;
    if (std::count_if(middle, seats.end(), used) < std::count_if(seats.begin(), middle, used))
      if (const std::optional<int> red = first(Holder::NOBODY, TEAM_SEATS)) return red;
  }
  if (const std::optional<int> seat = first(Holder::NOBODY)) return seat;
  // With no free seat left he watches; only where observers are not allowed does he get a
  // computer's seat.
  return rules.allow_observers ? OBSERVER_SEAT : first(Holder::COMPUTER);
}

bool Room::change_seats(int mode) {
  // Deals players to blue and red in turn. Three players in a row land on seats 0, 3 and 1, so the
  // teams differ by one at most.
  constexpr int ALTERNATING[] = {0, 3, 1, 4, 2, 5};
  std::vector<Seat> taken;
  std::ranges::copy_if(seats, std::back_inserter(taken), &Seat::is_player);
  const std::size_t players = taken.size(), count = std::size_t(seat_count(mode));
  // Must come before seats is touched, since a refusal promises an unchanged room. The rules are
  // not changed here either; setting the mode is left to the caller.
  if (players > count) return false;
  // Computers queue behind the players, so they are the ones to drop out. Three players and three
  // computers going to four seats leave one computer.
  std::ranges::copy_if(seats, std::back_inserter(taken), &Seat::is_computer);
  seats.assign(count, {});
  for (std::size_t i = 0; i < std::min(taken.size(), count); ++i)
    seats[mode == TEAM_GAME ? std::size_t(ALTERNATING[i]) : i] = taken[i];
  // A computer's name follows from its seat, and the seats have just changed.
  name_computers();
  return true;
}

void Room::name_computers() {
  for (std::size_t i = 0; i < seats.size(); ++i)
    if (seats[i].is_computer()) seats[i].name = computer_name(int(i));
}

std::string Room::start_problem() const {
  // Besides answering, the test for no seats protects the step to the middle of the list below.
  if (phase != RoomPhase::ROOM || seats.empty()) return "请等待返回房间。";
  // Computers are included, so whoever seats one has to set both of its flags.
  const auto waits = [](const Seat& seat) { return seat.is_taken() && !(seat.ready && seat.synced); };
  if (std::ranges::any_of(seats, waits)) return "等待所有真人选车、同步并准备。";

  // Without teams the middle is not used, as is_missing() is then false for any kind.
  const auto middle = seats.begin() + (is_team_game() ? TEAM_SEATS : 0);
  const auto taken = std::ranges::count_if(seats, &Seat::is_taken);
  const auto free = std::ranges::count(seats, Holder::NOBODY, &Seat::holder);
  // Computers fill seats like players do, and locked seats are not waited for.
  if (rules.start == START_WHEN_FULL && free > 0) return "等待所有可用席位满员。";
  // Whether one team has no seat of the kind.
  const auto is_missing = [&](const auto& kind) {
    return is_team_game() &&
           (std::none_of(seats.begin(), middle, kind) || std::none_of(middle, seats.end(), kind));
  };
  if (rules.start != START_FILLED_UP &&
      (taken < 2 || is_missing([](const Seat& seat) { return seat.is_taken(); })))
    return is_team_game() ? "蓝红双方都需要参战者。" : "混战至少需要两名参战者。";
  // Here free seats will do, because they are still to be filled: each side needs just one that is
  // not locked.
  if (rules.start == START_FILLED_UP &&
      is_missing([](const Seat& seat) { return seat.holder != Holder::LOCKED; }))
    return "请给双方保留可补位席位。";
  // Only a free-for-all that is to be filled up can fail here; the checks above have already
  // secured two seats in the other cases. One player and three locks give 1 + 0.
  if (taken + free < 2) return "请至少开放两个参战席位。";
  return {};
}

// ---- As it travels

Dict Room::rules_record() const {
  Dict told = OnlineProtocol::published(rules);
  // read() takes these three out of the same dict as the rules, so their keys must not clash with
  // those of a rule.
  told.merge({{"protected", is_protected}, {"host", host}, {"listed", is_listed}});
  return told;
}

Array Room::seats_record() const {
  Array list;
  for (const Seat& seat : seats) list.push(seat.record());
  return list;
}

Array Room::record() const {
  Array watching;
  for (const Seat& observer : observers) watching.push(observer.record());
  // read() goes by position, so a change in this order or number has to be made there too.
  return {rules_record(), seats_record(), int(phase), port, round, watching};
}

std::optional<std::vector<Seat>> Room::read_seats(const Value& data) {
  const Array list = data.array();
  // One limit serves seats and observers alike; read() checks the exact number of seats once it
  // knows the mode.
  if (!data.is_array() || list.size() > MAX_CONNECTIONS) return std::nullopt;
  std::vector<Seat> seats;
  for (const Value& item : list) {
    const std::optional<Seat> seat = read_seat(item);
    if (!seat) return std::nullopt;
    seats.push_back(*seat);
  }
  return seats;
}

std::optional<Room> Room::read(const Value& data) {
  const Array told = data.array();
  // The size comes first, as everything below reaches for places 0 to 5.
  if (told.size() != 6 || !told[0].is_dict()) return std::nullopt;
  const Dict rules = told.dict(0);
  std::optional<std::vector<Seat>> seats = read_seats(told[1]), observers = read_seats(told[5]);
  // Seats may be free, locked or a computer's, but an observer is always a person.
  if (!seats || !observers || !std::ranges::all_of(*observers, &Seat::is_player)) return std::nullopt;
  // The phase has to be in range before it is cast to RoomPhase, and the numbers before they
  // become int.
  if (!is_within(told[2], 0, int(RoomPhase::RESULTS)) || !is_within(told[3], 1, 65535) ||
      !is_within(told[4], 0, INT32_MAX))
    return std::nullopt;

  // A password is dropped even if one was sent.
  Room room{.rules = OnlineProtocol::rules(rules.without({"password"})),
            .is_protected = rules.flag("protected"),
            .is_listed = rules.flag("listed"),
            .host = clean_text(rules.text("host"), LONGEST_PLAYER),
            .seats = std::move(*seats),
            .observers = std::move(*observers),
            .phase = RoomPhase(told.whole(2)),
            .port = int(told.whole(3)),
            .round = int(told.whole(4))};
  // The mode decides between four seats and six. Code that splits the teams at TEAM_SEATS depends
  // on this.
  if (int(room.seats.size()) != seat_count(room.rules.mode())) return std::nullopt;
  // Nobody is in two places.
  std::vector<int> peers;
  // Computers all have peer 0, but people() leaves them out, so they do not clash. Sorting brings
  // equals together: 4, 1, 4 becomes 1, 4, 4 and is refused.
  for (const Seat* one : room.people()) peers.push_back(one->peer);
  std::ranges::sort(peers);
  if (std::ranges::adjacent_find(peers) != peers.end()) return std::nullopt;
  return room;
}

}  // namespace tess
