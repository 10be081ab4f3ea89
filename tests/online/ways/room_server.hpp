/*
 * Ties the list and the relay together through the host's token: a POST stores the room under it,
 * and the relay lets a host in only if his room id and key are derived from a stored token. A
 * guest finds the room id in the list, asks the relay for a cookie, sends it back from the same
 * address and is then passed on to the host. The HTTPS thread, the relay thread and the test share
 * this state under one mutex.
 */
#pragma once

// A small room server: the list of leased rooms over HTTPS, and the relay over UDP. Both
// answer on threads of their own. Its ways of checking are its own business; what it says
// and hears is the same as with the real one.

#include <array>
#include <mutex>
#include <set>

#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "online/ways/directory_endpoint.hpp"
#include "support/https_server.hpp"

namespace tess {

class RoomServer {
 public:
  explicit RoomServer(const std::string& server_name = "rooms.test")
      : certificate_(server_name),
        https_(certificate_, [this](const HttpRequest& request) { return answer(request); }) {
    relay_.open(UdpSocket::Reach::THIS_MACHINE);
    port_ = relay_.port();
    // Started in the body, when all members are built. It polls, as receive returns at once when
    // nothing is there.
    relaying_ = std::thread([this] {
      while (!over_) {
        pass_all();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
    });
  }
  ~RoomServer() {
    // Must come before the join, which would otherwise wait forever; and a thread not joined would
    // end the program when destroyed.
    over_ = true;
    relaying_.join();
  }

  DirectoryEndpoint endpoint() const {
    // The name is fixed, so a server built with another one shows a certificate that does not fit
    // its endpoint.
    return {.url = "https://127.0.0.1:" + std::to_string(https_.port()) + "/v1/rooms",
            .relay_address = "127.0.0.1",
            .relay_port = port_,
            .tls_name = "rooms.test",
            .certificate = certificate_.pem()};
  }

  // ---- What a test looks at, or changes

  std::vector<Dict> rooms() {
    const std::lock_guard lock(guard_);
    std::vector<Dict> all;
    for (const auto& [token, room] : rooms_) all.push_back(Json::parse(room)->dict());
    return all;
  }
  std::vector<std::string> requests() {  // since last asked: "POST", "DELETE"
    const std::lock_guard lock(guard_);
    return std::exchange(requests_, {});
  }
  void set_old(bool old) {  // knows no observers
    const std::lock_guard lock(guard_);
    old_ = old;
  }
  void start_anew() {  // the secret, out of which it makes the guests' numbers, outlives that
    const std::lock_guard lock(guard_);
    rooms_.clear();
    hosts_.clear();
    guests_.clear();
  }
  void set_list(std::string list) {  // answered instead of the true one
    const std::lock_guard lock(guard_);
    list_ = std::move(list);
  }

 private:
  static std::string room_id(const std::string& token) {
    // 32 hex digits are the 16 bytes that a datagram has room for.
    return Digest::sha256("tm-relay-room-1" + token).substr(0, 32);
  }
  static std::string host_key(const std::string& token) {
    // Another prefix makes another hash, so the listed room id does not give away the key.
    return Digest::sha256("tm-relay-host-k-1" + token).substr(0, 32);
  }

  // ---- The list

  HttpReply answer(const HttpRequest& request) {
    const std::lock_guard lock(guard_);
    // Not logged, so browsing never disturbs a test that counts requests.
    if (request.method == "GET") return {200, list_.empty() ? list(request.path) : list_};
    // Logged before the checks, so refused requests count as well.
    requests_.push_back(request.method);
    const std::string& authority = request.headers.at("Authorization");
    if (!authority.starts_with("Bearer ") || request.headers.at("Content-Type") != "application/json")
      return {401};
    const std::string token = authority.substr(7);
    if (request.method == "DELETE") {
      rooms_.erase(token);
      return {204};
    }
    const Dict room = Json::parse(request.body)->dict();
    // Refused before anything is stored, so the room keeps its former state.
    if (old_ && room.whole("capacity") > 6) return {400};
    // The same token replaces its room, be it a change or a renewal. Leases do not run out here: a
    // room stays until DELETE or start_anew.
    rooms_[token] = request.body;
    return {204};
  }

  std::string list(const std::string& path) {
    Array items;
    for (const auto& [token, text] : rooms_) {
      const Dict room = Json::parse(text)->dict();
      if (!path.ends_with("?version=" + Text::percent_encoded(room.text("version")))) continue;
      // Only hidden: the room stays in rooms_, so the relay goes on serving it.
      if (!room.flag("listed", true)) continue;
      Dict item = room.shallow();
      item.set("address", "127.0.0.1");
      item.set("relay", room_id(token));
      items.push(item);
    }
    return *Json::write(Dict{{"rooms", items}});
  }

  // ---- The relay. Ids are hex here.

  struct Guest {
    Address address;
    std::string room, id;
  };

  void pass_all() {
    while (const auto datagram = relay_.receive()) pass(datagram->bytes, datagram->from);
  }

  void say(int kind, ByteView content, ByteView payload, const Address& to) {
    Bytes datagram = ByteView("TM1").copy();
    datagram.push_back(std::uint8_t(kind));
    datagram.insert(datagram.end(), content.begin(), content.end());
    datagram.insert(datagram.end(), payload.begin(), payload.end());
    relay_.send(datagram, to);
  }

  void pass(ByteView datagram, const Address& from) {
    const std::lock_guard lock(guard_);
    // Three bytes of mark, one of kind, 16 of room id and 16 of key make 36. A host's 5 bytes to a
    // guest come as 36 + 16 for the guest's id + 5 = 57, and go out as 4 + 5 = 9.
    if (datagram.size() < 36 || !datagram.chars().starts_with("TM1")) return;
    const int kind = datagram[3];
    const ByteView room_bytes = datagram.subspan(4, 16), rest = datagram.subspan(36);
    const std::string room = hex(room_bytes), key = hex(datagram.subspan(20, 16));
    if (kind == 1 || kind == 2) {
      // Kinds 1 and 2 come from the host. After start_anew they go unheard until he has posted his
      // room again.
      const bool leased = std::ranges::any_of(rooms_, [&](const auto& entry) {
        return room_id(entry.first) == room && host_key(entry.first) == key;
      });
      if (!leased) return;
    }
    if (kind == 1) {
      hosts_[room] = from;
      say(6, {}, {}, from);
    } else if (kind == 2 && rest.size() > 16) {
      for (const Guest& guest : guests_)
        if (guest.id == hex(rest.first(16)) && guest.room == room)
          say(10, {}, rest.subspan(16), guest.address);
    } else if (kind == 3 && hosts_.contains(room)) {
      say(7, cookie(from), {}, from);
    } else if (kind == 4 && rest.size() == 16 && hex(rest) == hex(cookie(from)) && hosts_.contains(room)) {
      // A guest who repeats his cookie is not entered twice, but is answered again, in case the
      // first answer was lost.
      if (!guest_at(from)) guests_.push_back({from, room, hex(cookie(from))});
      say(8, {}, {}, from);
    } else if (const Guest* guest = guest_at(from); guest && (kind == 5 || kind == 11)) {
      // The host is there: a guest is entered only when his room has one, and both are cleared
      // together.
      say(kind == 5 ? 9 : 12, cookie(from), rest, hosts_[guest->room]);
      // Comes last, because guest points into the vector that this changes.
      if (kind == 11) std::erase_if(guests_, [&](const Guest& one) { return one.address == from; });
    }
  }

  const Guest* guest_at(const Address& address) const {
    const auto found = std::ranges::find(guests_, address, &Guest::address);
    return found == guests_.end() ? nullptr : &*found;
  }
  // Worked out from the address alone, so nothing is stored for a guest until he sends it back.
  static Bytes cookie(const Address& address) {
    Bytes bytes = Digest::sha256_raw("secret" + address.ip() + std::to_string(address.port));
    bytes.resize(16);
    return bytes;
  }

  // Not recursive: the public methods, answer and pass take it, while list and guest_at rely on
  // their caller holding it.
  std::mutex guard_;
  std::map<std::string, std::string> rooms_;  // by token
  std::vector<std::string> requests_;
  std::string list_;
  bool old_ = false;

  UdpSocket relay_;
  int port_ = 0;
  std::map<std::string, Address> hosts_;  // by room
  std::vector<Guest> guests_;
  std::atomic<bool> over_ = false;
  std::thread relaying_;

  TestCertificate certificate_;
  // Last, so that everything its handler uses is built before it and destroyed after it.
  HttpsServer https_;
};

}  // namespace tess
