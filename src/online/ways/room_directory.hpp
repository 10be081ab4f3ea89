#pragma once

// Rooms of the whole world: the list that the room server keeps. A host leases a place in
// it and renews the lease; players fetch the list, and reach a room through the relay.
//
//   auto& directory = add<RoomDirectory>("Directory", DirectoryEndpoint::built_in());
//   directory.rooms_changed.connect(this, &OnlineLobby::refresh);
//   directory.set_browsing(true);

#include <deque>
#include <optional>
#include <vector>

#include "engine/net/https_request.hpp"
#include "online/protocol/room_listing.hpp"
#include "online/ways/directory_endpoint.hpp"
#include "online/ways/udp_relay.hpp"

namespace tess {

class RoomDirectory : public Node {
 public:
  static constexpr double POLL_SECONDS = 12, LEASE_SECONDS = 20, REST_SECONDS = 1, SILENT_SECONDS = 3;
  static constexpr std::size_t MOST_ROOMS = 256;

  explicit RoomDirectory(DirectoryEndpoint endpoint);

  // ---- For players who look for a room

  void set_browsing(bool enabled);
  void refresh();
  const std::vector<RoomEntry>& rooms() const { return rooms_; }
  // For the player; empty when there are rooms.
  std::string_view fetch_status() const;
  bool fetching() const { return list_ == List::FETCHING; }

  // ---- For a host

  // Off the list, a room keeps its lease while somebody is in who came through it.
  void publish(const RoomSummary& room, bool listed = true);
  void withdraw();            // the room is gone
  void carry();               // between the guests and the room; every frame does it by itself
  void finish(int patience);  // the program ends: the list hears of it, if it answers within so many ms
  bool is_listed() const;
  const std::string& listing_status() const { return listing_status_; }  // for the player

  Signal<> rooms_changed;  // also when one of the two texts has

 private:
  using Answer = HttpsRequest::Answer;

  void ready() override;
  void frame(double seconds) override;

  void read_list(const Answer& answer);
  void lose_list();
  void set_listing_status(std::string_view status);
  void show_listing();
  void open_lease(int game_port);
  void send_lease();
  std::string lease_text() const;
  void read_lease(const Answer& answer);

  DirectoryEndpoint endpoint_;
  HttpsRequest *listing_ = nullptr, *lease_ = nullptr;  // none with a broken certificate

  bool browsing_ = false;
  double poll_left_ = 0;  // s
  std::vector<RoomEntry> rooms_;
  enum class List { AWAITED, FETCHING, FOUND, EMPTY, LOST } list_ = List::AWAITED;
  std::string listing_status_;

  UdpRelay relay_;
  std::optional<RoomSummary> room_;     // as published last
  bool listed_ = false;                 // likewise: whether players shall find it
  std::string token_, offered_token_;   // of the lease; of the request under way, empty for a withdrawal
  std::deque<std::string> old_tokens_;  // still to be withdrawn
  double lease_left_ = 0;               // s to the next request
  double rest_left_ = 0;                // s in which none tells of a change: guests can bring about many
  bool lease_stands_ = false;           // with a place in the list
  bool old_form_ = false;               // the server knows only rooms without observers
};

}  // namespace tess
