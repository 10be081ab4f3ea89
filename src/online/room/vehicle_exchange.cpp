#include "online/room/vehicle_exchange.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

using Message = OnlineProtocol::Message;

constexpr int HOST = PeerTransport::HOST;
constexpr std::size_t MOST_DESIGNS = 72, MOST_MEMORY = 128u << 20;  // bytes
constexpr int NEW_DESIGNS = 10, WINDOW = 2000;                      // from one guest, in so many ms
constexpr int SEND_AGAIN = 10'000;  // ms until a guest may get the same one once more
constexpr int REST = 9;             // times as long as the check of his last one took
constexpr int IN_ADVANCE = 30'000;  // ms of that rest, at a guest
constexpr int LINE = 64;            // bytes a ms; each design goes on to all the others

// Under which the formation knows a vehicle that has come from elsewhere, as long as it checks it.
int id_of(const std::string& hash) {
  return int(std::strtol(hash.substr(0, 7).c_str(), nullptr, 16));
}

}  // namespace

// ---- Those that are here

const VehicleExchange::Stored* VehicleExchange::stored(std::string_view hash) const {
  const auto found = std::ranges::find(stored_, hash, &Stored::hash);
  return found == stored_.end() ? nullptr : &*found;
}

Shared<PreparedVehicle> VehicleExchange::find(std::string_view hash) const {
  const Stored* design = stored(hash);
  return design ? design->vehicle : nullptr;
}

std::optional<VehicleChoice> VehicleExchange::add(const StoredVehicle& entry) {
  std::optional<OnlineProtocol::PackedBlueprint> packed = OnlineProtocol::blueprint(entry.design);
  if (!packed) return std::nullopt;
  const auto known = std::ranges::find(stored_, packed->hash, &Stored::hash);
  if (known == stored_.end()) {
    keep(packed->hash, std::move(packed->packed), formation_.prepare(entry));
  } else if (known->vehicle->entry.id != entry.id) {
    // It has come from somebody else, without its picture.
    auto own = std::make_shared<PreparedVehicle>(*known->vehicle);
    own->entry = entry;
    known->vehicle = std::move(own);
  }
  return VehicleChoice{packed->hash, OnlineProtocol::clean_text(entry.name, OnlineProtocol::LONGEST_VEHICLE)};
}

void VehicleExchange::keep(const std::string& hash, Bytes packed, const Shared<PreparedVehicle>& vehicle) {
  stored_.push_back({hash, std::move(packed), vehicle, Value(vehicle->entry.design).memory()});
}

// For one more. False: those that people have chosen take it all.
bool VehicleExchange::make_space(std::size_t memory) {
  const Room& room = session_->room();
  std::set<std::string> used;
  for (const std::vector<Seat>* people : {&room.seats, &room.observers})
    for (const Seat& one : *people)
      for (const VehicleChoice& choice : one.vehicles) used.insert(choice.hash);
  for (const Stored& design : stored_) memory += design.memory;
  while (stored_.size() >= MOST_DESIGNS || memory > MOST_MEMORY) {
    const auto oldest =
        std::ranges::find_if(stored_, [&](const Stored& design) { return !used.contains(design.hash); });
    if (oldest == stored_.end()) break;
    memory -= oldest->memory;
    forget(std::string(oldest->hash));
  }
  return memory <= MOST_MEMORY;
}

void VehicleExchange::forget(const std::string& hash) {
  std::erase_if(stored_, [&](const Stored& design) { return design.hash == hash; });
  if (session_->is_host()) return session_->broadcast(Message::FORGET_BLUEPRINT, hash);
  session_->send(HOST, Message::FORGET_BLUEPRINT, hash);
  partners_[HOST].holds.erase(hash);
  partners_[HOST].sent.erase(hash);
}

// ---- To others

void VehicleExchange::send(int peer, const VehicleChoice& vehicle) {
  if (partners_[peer].sent.try_emplace(vehicle.hash, Clock::milliseconds()).second)
    session_->send(peer, Message::BLUEPRINT, Array{vehicle.hash, vehicle.name, stored(vehicle.hash)->packed});
}

void VehicleExchange::offer(const VehicleChoices& vehicles) {
  for (const VehicleChoice& one : vehicles)
    if (!one.hash.empty() && !partners_[HOST].holds.contains(one.hash)) send(HOST, one);
}

void VehicleExchange::offer_again() {
  partners_[HOST].sent.clear();
}

void VehicleExchange::supply(Room& room) {
  const std::size_t sorties = std::size_t(room.rules.respawns) + 1;
  std::vector<VehicleChoice> needed;
  for (const Seat& seat : room.seats)
    for (std::size_t i = 0; i < std::min(sorties, seat.vehicles.size()); ++i)
      if (stored(seat.vehicles[i].hash)) needed.push_back(seat.vehicles[i]);

  for (Seat* player : room.people()) {
    const VehicleChoices& chosen = player->vehicles;
    const auto first_gap = std::ranges::find_if(chosen, [&](const auto& one) { return !stored(one.hash); });
    player->synced = std::size_t(first_gap - chosen.begin()) >= sorties;
    if (player->peer == HOST) continue;
    for (const VehicleChoice& one : needed) {
      if (partners_[player->peer].holds.contains(one.hash)) continue;
      player->synced = false;
      send(player->peer, one);
    }
  }
}

// ---- From others

void VehicleExchange::hear(int peer, const Value& data) {
  const Array said = data.array();
  if (said.size() != 3 || !said[0].is_text() || !said[1].is_text() || said[2].kind() != Kind::BYTES) return;
  const std::string hash = said.text(0);
  if (session_->is_host() && !stored(hash) && !partners_[peer].new_designs.admits(NEW_DESIGNS, WINDOW))
    return refuse(peer, "载具蓝图提交过快。请稍后重新确认载具。");
  if (arrived_.size() < MOST_DESIGNS)
    arrived_.push_back({peer, hash, OnlineProtocol::clean_text(said.text(1), OnlineProtocol::LONGEST_VEHICLE),
                        said[2].bytes()});
}

bool VehicleExchange::is_checking(int peer) const {
  return std::ranges::count(arrived_, peer, &Arrived::peer) > 0;
}

void VehicleExchange::leave(int peer) {
  std::erase_if(arrived_, [peer](const Arrived& design) { return design.peer == peer; });
  partners_.erase(peer);
}

void VehicleExchange::check_next() {
  if (!session_->is_host() && session_->room().phase != RoomPhase::ROOM) return;  // he needs no more now
  const auto next = std::ranges::find_if(arrived_, [this](const Arrived& one) { return is_due(one); });
  if (next != arrived_.end()) check(next);
}

bool VehicleExchange::check_for(const std::vector<Seat>& seats) {
  const auto next = std::ranges::find_if(arrived_, [&](const Arrived& one) {
    return std::ranges::any_of(seats, [&](const Seat& seat) {
      return std::ranges::count(seat.vehicles, one.hash, &VehicleChoice::hash) > 0;
    });
  });
  if (next == arrived_.end()) return false;
  if (is_due(*next)) check(next);
  return true;
}

// A guest gets the vehicles of a whole room at once, and has time for them.
bool VehicleExchange::is_due(const Arrived& design) {
  return partners_[design.peer].next_check <= Clock::milliseconds() + (session_->is_host() ? 0 : IN_ADVANCE);
}

void VehicleExchange::check(std::deque<Arrived>::iterator next) {
  const Arrived design = std::move(*next);
  arrived_.erase(next);
  const Time begin = Clock::milliseconds();
  take(design);
  // Nobody keeps others or their line busy by vehicles that are made for it: the next one waits the longer.
  const Time end = Clock::milliseconds(), length = Time(design.packed.size());
  const auto partner = partners_.find(design.peer);  // the session may have ended
  if (partner == partners_.end()) return;
  Time& next_check = partner->second.next_check;
  next_check =
      std::max(next_check, end) + std::max(REST * (end - begin), session_->is_host() ? length / LINE : 0);
}

void VehicleExchange::take(const Arrived& design) {
  if (const std::string problem = stored(design.hash) ? "" : accept(design); !problem.empty())
    return refuse(design.peer, problem);
  partners_[design.peer].holds.insert(design.hash);
  if (!session_->is_host()) session_->send(HOST, Message::ACK, design.hash);
}

std::string VehicleExchange::accept(const Arrived& design) {
  constexpr const char* UNFIT = "收到无效或超限的车辆蓝图。";
  const Dict decoded = OnlineProtocol::decode_blueprint(design.hash, design.packed);
  if (decoded.empty()) return UNFIT;
  const int id = id_of(design.hash);
  const Shared<PreparedVehicle> vehicle =
      formation_.prepare({.id = id, .name = design.name, .design = decoded});
  formation_.forget(id);
  if (!vehicle->problem.empty()) return Text::format("「%s」无法出战。%s", design.name, vehicle->problem);
  if (!make_space(Value(decoded).memory())) return UNFIT;
  keep(design.hash, design.packed, vehicle);
  return {};
}

void VehicleExchange::refuse(int peer, const std::string& reason) {
  if (session_->is_host()) return session_->send(peer, Message::REJECT, Array{reason, false});
  session_->send(HOST, Message::LOAD_ERROR, reason);
  session_->info(reason);
}

bool VehicleExchange::acknowledged(int peer, const std::string& hash) {
  Partner& guest = partners_[peer];
  return guest.sent.contains(hash) && guest.holds.insert(hash).second;
}

// He needed its place, and gets it again when somebody takes it. Nobody has to forget what has only just
// come, and whoever did so all the time would keep the host sending.
void VehicleExchange::forgotten(int peer, const std::string& hash) {
  Partner& partner = partners_[peer];
  const auto sent = partner.sent.find(hash);
  const bool is_new = sent != partner.sent.end() && Clock::milliseconds() - sent->second < SEND_AGAIN;
  if (session_->is_host() && is_new) return;
  partner.sent.erase(hash);
  partner.holds.erase(hash);
}

}  // namespace tess
