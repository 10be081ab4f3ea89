#include "online/ways/saved_rooms.hpp"

#include <algorithm>

#include "online/protocol/protocol.hpp"

namespace tess {

namespace {

using namespace OnlineProtocol;

constexpr const char* SECTION = "connections";

// Only what leads back to the room.
RoomEntry saved(const RoomEntry& room, RoomSource source) {
  return {.address = room.address,
          .port = room.port,
          .relay = room.relay,
          .name = room.name.empty() ? "手动连接" : room.name,
          .source = source,
          .is_protected = room.is_protected};
}

void drop(std::vector<RoomEntry>& rooms, const RoomEntry& room) {
  std::erase_if(rooms, [key = room_key(room)](const RoomEntry& one) { return room_key(one) == key; });
}

Dict record(const std::vector<RoomEntry>& rooms) {
  Dict all;
  for (const RoomEntry& room : rooms) {
    Dict one{{"name", room.name},
             {"address", room.address},
             {"port", room.port},
             {"source", ROOM_SOURCES[room.source]},
             {"protected", room.is_protected}};
    if (!room.relay.empty()) one.set("relay", room.relay);
    all.set(room_key(room), one);
  }
  return all;
}

std::vector<RoomEntry> read(const Dict& stored, RoomSource source) {
  std::vector<RoomEntry> rooms;
  for (const auto& [key, value] : stored) {
    const Dict one = value.dict();
    if (!one["address"].is_text() || !one["port"].is_number()) continue;
    const RoomEntry room{.address = one.text("address"),
                         .port = clamped(one["port"], 0, 0, 65535),
                         .relay = one.text("relay"),
                         .name = clean_text(one.text("name"), LONGEST_ROOM),
                         .is_protected = one.flag("protected")};
    drop(rooms, room);
    rooms.push_back(saved(room, source));
  }
  return rooms;
}

}  // namespace

void SavedRooms::load() {
  take(file_.load().content);
}

void SavedRooms::save() {
  (void)file_.save(sections());
}

Dict SavedRooms::kept(const Dict& stored) {
  SavedRooms rooms;
  rooms.take(stored);
  return rooms.sections();
}

void SavedRooms::take(const Dict& sections) {
  const Dict stored = sections.dict(SECTION);
  favorites = read(stored.dict("favorites"), RoomSource::FAVORITE);
  recent = read(stored.dict("recent"), RoomSource::RECENT);
  if (recent.size() > MOST_RECENT) recent.erase(recent.begin(), recent.end() - MOST_RECENT);
  if (const std::string name = clean_text(stored.text("name"), LONGEST_PLAYER); !name.empty())
    player_name = name;
}

Dict SavedRooms::sections() const {
  return {
      {SECTION, Dict{{"favorites", record(favorites)}, {"recent", record(recent)}, {"name", player_name}}}};
}

bool SavedRooms::is_favorite(const RoomEntry& room) const {
  return std::ranges::count(favorites, room_key(room), room_key) > 0;
}

void SavedRooms::toggle_favorite(const RoomEntry& room) {
  if (is_favorite(room))
    drop(favorites, room);
  else
    favorites.push_back(saved(room, RoomSource::FAVORITE));
  save();
}

void SavedRooms::remember(const RoomEntry& room) {
  drop(recent, room);
  recent.push_back(saved(room, RoomSource::RECENT));
  if (recent.size() > MOST_RECENT) recent.erase(recent.begin());
  save();
}

}  // namespace tess
