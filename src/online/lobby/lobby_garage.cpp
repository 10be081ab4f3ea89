/*
 * Holds the vehicles that the player may bring and one chosen id for each sortie, 0 for none. The
 * constructor takes the saved line-up first and then, when the player already has a seat in a
 * room, puts what that seat has published over it. Choices are looked up through chosen(), so an
 * id that is not in the list counts as no vehicle.
 */
#include "online/lobby/lobby_garage.hpp"

#include <algorithm>

#include "sharing/library.hpp"

namespace tess {

LobbyGarage::LobbyGarage(const Session& session, Thumbnails* thumbnails)
    : vehicles_(listed_vehicles()), thumbnails_(thumbnails) {
  if (thumbnails) thumbnails->produced.connect(this, &LobbyGarage::take_picture);
  choose_line_up();
  if (const Seat* player = session.joined() ? session.room().find(session.self_id()) : nullptr)
    choose_again(session, player->vehicles);
}

// ---- The choice

// The first of those that fight against the computer.
void LobbyGarage::choose_line_up() {
  const Formation::LineUp line_up = formation_.load_slots(Samples::catalog());
  for (int sortie = 0; sortie < SORTIES; ++sortie) {
    choose(sortie, line_up[sortie]);
    const ListedVehicle* vehicle = chosen(sortie);
    if (vehicle && !check(*vehicle)->problem.empty()) choose(sortie, 0);
  }
}

// After a battle: what the room knows already.
void LobbyGarage::choose_again(const Session& session, const VehicleChoices& published) {
  // Sorties beyond the published ones keep the vehicle from the line-up.
  for (std::size_t i = 0; i < std::min(published.size(), chosen_.size()); ++i)
    chosen_[i] = published[i].hash.empty() ? 0 : find(session, published[i]);
}

int LobbyGarage::find(const Session& session, const VehicleChoice& published) {
  const Shared<PreparedVehicle> known = session.prepared_design(published.hash);
  const auto is_it = [&](const ListedVehicle& vehicle) {
    // Id and name only narrow the search, the hash decides. They are tested first because a hash
    // may need the whole design to be loaded and packed.
    const bool candidate =
        (known && known->entry.id == vehicle.entry.id) || vehicle.entry.name == published.name;
    return candidate && hash(vehicle) == published.hash;
  };
  const auto found = std::ranges::find_if(vehicles_, is_it);
  return found == vehicles_.end() ? 0 : found->entry.id;
}

const ListedVehicle* LobbyGarage::chosen(int sortie) const {
  const int id = chosen_[sortie];
  const auto found = std::ranges::find(vehicles_, id, [](const auto& vehicle) { return vehicle.entry.id; });
  return found == vehicles_.end() ? nullptr : &*found;
}

Session::Vehicles LobbyGarage::choice() const {
  Session::Vehicles choice;
  for (int sortie = 0; sortie < SORTIES; ++sortie) {
    const ListedVehicle* vehicle = chosen(sortie);
    const StoredVehicle entry = vehicle ? Library::whole(vehicle->entry) : StoredVehicle();
    // An empty sortie still takes its place, so that the index in the result stays the sortie.
    choice.push_back(entry.design.empty() ? std::nullopt : std::optional(entry));
  }
  return choice;
}

// ---- What is worked out once

const std::string& LobbyGarage::hash(const ListedVehicle& vehicle) {
  // The entry is made before packing. If that fails, the empty hash stays and is not worked out
  // again.
  const auto [known, is_new] = hashes_.try_emplace(vehicle.entry.id);
  if (is_new)
    if (std::optional<OnlineProtocol::PackedBlueprint> packed =
            OnlineProtocol::blueprint(Library::whole(vehicle.entry).design))
      known->second = std::move(packed->hash);
  return known->second;
}

void LobbyGarage::want_picture(const ListedVehicle& vehicle) {
  if (thumbnails_ && !vehicle.has_picture()) thumbnails_->request(vehicle.entry);
}

void LobbyGarage::take_picture(int id, const TextureRef& picture) {
  const auto vehicle = std::ranges::find(vehicles_, id, [](const auto& one) { return one.entry.id; });
  if (vehicle == vehicles_.end()) return;
  vehicle->picture = picture;
  picture_changed.emit(id);
}

}  // namespace tess
