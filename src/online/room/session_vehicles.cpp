// Vehicles: whoever takes part holds those of everybody before the match begins.

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

constexpr int HOST = PeerTransport::HOST;
constexpr std::size_t MOST_DESIGNS = 72, MOST_MEMORY = 128u << 20;  // bytes
constexpr int NEW_DESIGNS = 10, WINDOW = 2000;                      // from one guest, in so many ms
constexpr int SEND_AGAIN = 10'000;  // ms until a guest may get the same one once more
constexpr int REST = 9;             // times as long as the check of his last one took
constexpr int LINE = 64;            // bytes a ms; each design goes on to all the others

// Under which the formation knows a vehicle that has come from elsewhere, as long as it checks it.
int id_of(const std::string& hash) {
  return int(std::strtol(hash.substr(0, 7).c_str(), nullptr, 16));
}

}  // namespace

const Session::StoredDesign* Session::stored(std::string_view hash) const {
  const auto found = std::ranges::find(designs_, hash, &StoredDesign::hash);
  return found == designs_.end() ? nullptr : &*found;
}

Shared<PreparedVehicle> Session::prepared_design(std::string_view hash) const {
  const StoredDesign* design = stored(hash);
  return design ? design->vehicle : nullptr;
}

// ---- Choosing

void Session::select_local(const Vehicles& vehicles) {
  if (room_.phase != RoomPhase::ROOM || room_.seat_of(self_) < 0) return;
  VehicleChoices choices;
  for (const std::optional<StoredVehicle>& entry : vehicles) {
    if (choices.size() == OnlineProtocol::MAX_SORTIES) break;
    if (!entry) {
      choices.emplace_back();
      continue;
    }
    std::optional<OnlineProtocol::PackedBlueprint> packed = OnlineProtocol::blueprint(entry->design);
    if (!packed) return info(Text::format("「%s」的蓝图超过联机传输限制。", entry->name));
    choices.push_back(
        {packed->hash, OnlineProtocol::clean_text(entry->name, OnlineProtocol::LONGEST_VEHICLE)});
    if (!stored(packed->hash))
      keep_design(packed->hash, std::move(packed->packed), formation_.prepare(*entry));
  }
  if (is_host_) return choose(HOST, record(choices));

  // They arrive before the choice does: both go the same way.
  Peer& host = peers_[HOST];
  for (const VehicleChoice& choice : choices) {
    if (choice.hash.empty() || host.holds.contains(choice.hash) ||
        !host.sent.try_emplace(choice.hash, Clock::milliseconds()).second)
      continue;
    send(HOST, Message::BLUEPRINT, Array{choice.hash, choice.name, stored(choice.hash)->packed});
  }
  send(HOST, Message::CHOOSE, record(choices));
}

void Session::choose(int peer, const Value& data) {
  const int index = room_.seat_of(peer);
  const Array items = data.array();
  if (index < 0 || is_closing() || !data.is_array() || items.size() > OnlineProtocol::MAX_SORTIES ||
      !std::ranges::all_of(items, &Value::is_dict))
    return;
  const std::optional<VehicleChoices> choices = read_vehicles(data);
  const auto is_known = [&](const VehicleChoice& one) { return one.hash.empty() || stored(one.hash); };
  if (!choices || !std::ranges::all_of(*choices, is_known)) {
    if (peer == HOST) return info("请先选择符合出战条件的载具。");
    return send(peer, Message::REJECT, Array{"车辆蓝图尚未通过验证。", false});
  }
  for (const VehicleChoice& one : *choices)
    if (!one.hash.empty() && !stored(one.hash)->vehicle->problem.empty()) return;
  Seat& seat = room_.seats[index];
  if (*choices == seat.vehicles) return;

  auto_start_ = false;
  seat.vehicles = *choices;
  seat.ready = false;
  sync_players();
  publish_for(peer);
}

// ---- Designs that arrive. To check one takes a while, so there is one a frame.

void Session::hear_design(int peer, const Value& data) {
  const Array said = data.array();
  if (said.size() != 3 || !said[0].is_text() || !said[1].is_text() || said[2].kind() != Kind::BYTES) return;
  const std::string hash = said.text(0);
  if (is_host_ && !stored(hash) && !peers_[peer].new_designs.admits(NEW_DESIGNS, WINDOW))
    return refuse_design(peer, "载具蓝图提交过快。请稍后重新确认载具。");
  if (arrived_.size() < MOST_DESIGNS)
    arrived_.push_back({peer, hash, OnlineProtocol::clean_text(said.text(1), OnlineProtocol::LONGEST_VEHICLE),
                        said[2].bytes()});
}

void Session::check_next_design() {
  const Time begin = Clock::milliseconds();
  const auto next = std::ranges::find_if(
      arrived_, [&](const ArrivedDesign& design) { return peers_[design.peer].next_check <= begin; });
  if (next == arrived_.end()) return;
  const int session = sessions_, peer = next->peer;
  const ArrivedDesign design = std::move(*next);
  arrived_.erase(next);
  check_design(design);
  // Nobody keeps the host or his line busy by vehicles that are made for it: the next one waits the longer.
  const Time end = Clock::milliseconds(), length = Time(design.packed.size());
  if (session == sessions_ && is_host_ && peers_.contains(peer))
    peers_[peer].next_check = end + std::max(REST * (end - begin), length / LINE);
}

void Session::check_design(const ArrivedDesign& design) {
  const int peer = design.peer;
  if (const std::string problem = stored(design.hash) ? "" : check(design); !problem.empty()) {
    refuse_design(peer, problem);
  } else {
    peers_[peer].holds.insert(design.hash);
    if (!is_host_) send(HOST, Message::ACK, design.hash);
  }
}

std::string Session::check(const ArrivedDesign& design) {
  constexpr const char* UNFIT = "收到无效或超限的车辆蓝图。";
  const Dict decoded = OnlineProtocol::decode_blueprint(design.hash, design.packed);
  if (decoded.empty()) return UNFIT;
  const int id = id_of(design.hash);
  const Shared<PreparedVehicle> vehicle =
      formation_.prepare({.id = id, .name = design.name, .design = decoded});
  formation_.forget(id);
  if (!vehicle->problem.empty()) return Text::format("「%s」无法出战。%s", design.name, vehicle->problem);
  if (!make_space(Value(decoded).memory())) return UNFIT;
  keep_design(design.hash, design.packed, vehicle);
  return {};
}

void Session::keep_design(const std::string& hash, Bytes packed, const Shared<PreparedVehicle>& vehicle) {
  designs_.push_back({hash, std::move(packed), vehicle, Value(vehicle->entry.design).memory()});
}

void Session::refuse_design(int peer, const std::string& reason) {
  if (is_host_) return send(peer, Message::REJECT, Array{reason, false});
  send(HOST, Message::LOAD_ERROR, reason);
  info(reason);
}

// For one more. False: those that people have chosen take it all.
bool Session::make_space(std::size_t memory) {
  std::set<std::string> used;
  for (const std::vector<Seat>* people : {&room_.seats, &room_.observers})
    for (const Seat& one : *people)
      for (const VehicleChoice& choice : one.vehicles) used.insert(choice.hash);
  for (const StoredDesign& design : designs_) memory += design.memory;
  while (designs_.size() >= MOST_DESIGNS || memory > MOST_MEMORY) {
    const auto oldest = std::ranges::find_if(
        designs_, [&](const StoredDesign& design) { return !used.contains(design.hash); });
    if (oldest == designs_.end()) break;
    memory -= oldest->memory;
    forget_design(std::string(oldest->hash));
  }
  return memory <= MOST_MEMORY;
}

void Session::forget_design(const std::string& hash) {
  std::erase_if(designs_, [&](const StoredDesign& design) { return design.hash == hash; });
  if (is_host_) return broadcast(Message::FORGET_BLUEPRINT, hash);
  send(HOST, Message::FORGET_BLUEPRINT, hash);
  peers_[HOST].holds.erase(hash);
  peers_[HOST].sent.erase(hash);
}

// ---- Who holds what: the host sees to it

void Session::acknowledge(int peer, const std::string& hash) {
  Peer& guest = peers_[peer];
  if (!guest.sent.contains(hash) || !guest.holds.insert(hash).second) return;
  sync_players();
  publish_for(peer);
  if (auto_start_ && start_problem().empty()) launch_match();
}

// He needed its place, and gets it again when somebody takes it. Nobody has to forget what has only just
// come, and whoever did so all the time would keep the host sending.
void Session::hear_forgotten(int peer, const std::string& hash) {
  Peer& guest = peers_[peer];
  const auto sent = guest.sent.find(hash);
  if (sent != guest.sent.end() && Clock::milliseconds() - sent->second < SEND_AGAIN) return;
  guest.sent.erase(hash);
  guest.holds.erase(hash);
}

void Session::sync_players() {
  const std::size_t sorties = std::size_t(room_.rules.respawns) + 1;
  std::vector<VehicleChoice> needed;
  for (const Seat& seat : room_.seats)
    for (std::size_t i = 0; i < std::min(sorties, seat.vehicles.size()); ++i)
      if (stored(seat.vehicles[i].hash)) needed.push_back(seat.vehicles[i]);

  for (Seat* player : room_.people()) {
    const VehicleChoices& chosen = player->vehicles;
    const auto first_gap = std::ranges::find_if(chosen, [&](const auto& one) { return !stored(one.hash); });
    player->synced = std::size_t(first_gap - chosen.begin()) >= sorties;
    if (player->peer == HOST) continue;
    Peer& guest = peers_[player->peer];
    for (const auto& [hash, name] : needed) {
      if (guest.holds.contains(hash)) continue;
      player->synced = false;
      if (guest.sent.try_emplace(hash, Clock::milliseconds()).second)
        send(player->peer, Message::BLUEPRINT, Array{hash, name, stored(hash)->packed});
    }
  }
}

}  // namespace tess
