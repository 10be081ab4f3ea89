/*
 * Fetches the list of public rooms and keeps the host's own room at the server by a lease that is
 * renewed over HTTPS, beside a relay for the guests. frame() drives it all: it ticks the relay,
 * polls the list while browsing is on, and sends the lease when it is due. publish() and
 * withdraw() send nothing to the server themselves; the request follows from a later frame() or
 * from finish(). One token for each room serves relay and server alike, and the tokens of
 * withdrawn rooms wait in old_tokens_ to be deleted.
 */
#include "online/ways/room_directory.hpp"

#include <algorithm>

#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

namespace {

constexpr std::size_t TOKEN_BYTES = 24;
constexpr const char* LISTED_FIELD = "listed";  // false: of a lease without a place in the list
constexpr const char* NOT_LISTED = "房间暂未公开";
constexpr const char* LISTING = "正在公开房间…";
constexpr const char* LISTED = "公开房间";

// One bad entry costs only itself, not the whole list. Rooms of another game version are left out,
// and a missing "listed" counts as true.
std::optional<RoomEntry> read_room(const Dict& item) {
  using namespace OnlineProtocol;
  for (const char* key : {"address", "relay", "name", "host", "map"})
    if (!item[key].is_text()) return std::nullopt;
  for (const char* key : {"port", "players", "capacity", "ai", "mode", "phase"})
    if (!item[key].is_number()) return std::nullopt;
  const std::optional<Endpoint> place = endpoint(item.text("address"), clamped(item["port"], 0, 0, 65536));
  const std::string relay = item.text("relay");
  if (!item.is("version", game_version()) || !place || !is_ip(place->address) ||
      !UdpRelay::valid_room_id(relay) || !item.flag(LISTED_FIELD, true))
    return std::nullopt;

  RoomEntry room = told_room(item, -1);
  room.address = place->address;
  room.port = place->port;
  room.relay = relay;
  room.source = RoomSource::PUBLIC;
  return room;
}

}  // namespace

RoomDirectory::RoomDirectory(DirectoryEndpoint endpoint) : endpoint_(std::move(endpoint)) {}

void RoomDirectory::ready() {
  // Without a usable certificate both requests stay null and frame() is switched off; publish(),
  // refresh() and finish() test for that.
  if (!HttpsRequest::is_certificate(endpoint_.certificate)) return listen(FRAME, false);
  const HttpsRequest::Trust trust{endpoint_.certificate, endpoint_.tls_name};
  listing_ = &add<HttpsRequest>("Listing", trust);
  lease_ = &add<HttpsRequest>("Lease", trust);
  listing_->answered.connect(this, &RoomDirectory::read_list);
  lease_->answered.connect(this, &RoomDirectory::read_lease);
}

void RoomDirectory::frame(double seconds) {
  carry();
  // A room taken off the list lives on while the relay still has guests, and goes with the last of
  // them.
  if (room_ && !listed_ && !relay_.has_guests()) withdraw();
  if (lease_stands_) show_listing();
  poll_left_ -= seconds;
  if (browsing_ && poll_left_ <= 0) refresh();
  lease_left_ -= seconds;
  rest_left_ = std::max(0.0, rest_left_ - seconds);
  // A server that has started anew may have forgotten the room.
  const bool is_due = lease_left_ <= 0 || (rest_left_ <= 0 && relay_.is_silent());
  if (is_due && !lease_->is_busy() && (room_ || !old_tokens_.empty())) send_lease();
}

// ---- The list

std::string_view RoomDirectory::fetch_status() const {
  constexpr PerKind<List, std::string_view> TEXTS(
      {"等待刷新", "正在获取公开房间…", "", "当前没有公开房间", "房间列表暂不可用"});
  return TEXTS[list_];
}

void RoomDirectory::set_browsing(bool enabled) {
  browsing_ = enabled;
  if (enabled && poll_left_ <= 0) refresh();
  if (!enabled && listing_) listing_->cancel();
}

void RoomDirectory::refresh() {
  // Set before the checks, so that a start that fails is not tried again at every frame.
  poll_left_ = POLL_SECONDS;
  if (!browsing_ || !listing_ || !listing_->in_tree()) return;
  const std::string version = Text::percent_encoded(OnlineProtocol::game_version());
  const HttpsRequest::Start start =
      listing_->start(HttpsRequest::Method::GET, endpoint_.url + "?version=" + version);
  if (start == HttpsRequest::Start::FAILED) return lose_list();
  if (start == HttpsRequest::Start::BUSY) return;
  list_ = List::FETCHING;
  rooms_changed.emit();
}

void RoomDirectory::read_list(const Answer& answer) {
  const Value items =
      answer.status == 200 ? Json::parse(answer.body).value_or(Value()).dict()["rooms"] : Value();
  if (!items.is_array()) return lose_list();
  rooms_.clear();
  const Array list = items.array();
  for (std::size_t i = 0; i < std::min(list.size(), MOST_ROOMS); ++i)
    if (const std::optional<RoomEntry> room = read_room(list.dict(i))) rooms_.push_back(*room);
  list_ = rooms_.empty() ? List::EMPTY : List::FOUND;
  rooms_changed.emit();
}

void RoomDirectory::lose_list() {
  if (list_ == List::LOST) return;
  rooms_.clear();
  list_ = List::LOST;
  rooms_changed.emit();
}

// ---- The lease

bool RoomDirectory::is_listed() const {
  return lease_stands_ && !token_.empty() && relay_.ready();
}

void RoomDirectory::set_listing_status(std::string_view status) {
  if (listing_status_ == status) return;
  listing_status_ = status;
  rooms_changed.emit();
}

void RoomDirectory::show_listing() {
  set_listing_status(!listed_ ? "" : is_listed() ? LISTED : NOT_LISTED);
}

void RoomDirectory::publish(const RoomSummary& room, bool listed) {
  if (!lease_ || !lease_->in_tree() || (room == room_ && listed == listed_)) return;
  // A room without a token needs no lease as long as it is unlisted; one that has a token keeps
  // renewing it after it leaves the list.
  if (!listed && token_.empty()) return;
  const bool changes_place = listed != listed_;
  room_ = room;
  listed_ = listed;
  // A change goes out as soon as the rest since the last request is over; several within that time
  // go out as one.
  lease_left_ = rest_left_;
  lease_stands_ = lease_stands_ && listed;
  if (token_.empty())
    open_lease(room.port);
  else if (changes_place)
    set_listing_status(listed ? LISTING : "");
}

void RoomDirectory::withdraw() {
  if (!room_) return;
  carry();  // what the host has said last still leaves
  relay_.close();
  room_.reset();
  listed_ = lease_stands_ = old_form_ = false;
  lease_left_ = 0;
  // Emptying token_ also makes read_lease() ignore a late answer for this room.
  old_tokens_.push_back(std::exchange(token_, {}));
  set_listing_status("");
}

void RoomDirectory::carry() {
  relay_.tick();
}

void RoomDirectory::finish(int patience) {
  // finish() is asked before the queue is, so it is also called after the last deletion has been
  // started.
  withdraw();
  while (lease_ && lease_->finish(patience) && !old_tokens_.empty()) send_lease();
}

void RoomDirectory::open_lease(int game_port) {
  token_ = hex(secure_random(TOKEN_BYTES));
  const bool started = relay_.start_host(endpoint_.relay_address, endpoint_.relay_port, token_, game_port);
  set_listing_status(started ? LISTING : NOT_LISTED);
}

// Rooms that are gone leave the list before a new one comes.
void RoomDirectory::send_lease() {
  const bool leaves = !old_tokens_.empty();
  const std::string token = leaves ? old_tokens_.front() : token_;
  if (leaves) old_tokens_.pop_front();
  // An empty offered token marks a deletion, whose answer read_lease() passes over. The zero wait
  // below lets frame() send what is left, another deletion or the new room's lease, once the
  // request is free.
  offered_token_ = leaves ? "" : token;
  lease_left_ = leaves ? 0 : LEASE_SECONDS;
  rest_left_ = relay_.is_silent() ? SILENT_SECONDS : REST_SECONDS;
  const HttpsRequest::Start start = lease_->start(
      leaves ? HttpsRequest::Method::DELETE : HttpsRequest::Method::POST, endpoint_.url,
      {"Content-Type: application/json", "Authorization: Bearer " + token}, leaves ? "" : lease_text());
  if (!leaves && listed_ && start != HttpsRequest::Start::STARTED) set_listing_status(NOT_LISTED);
}

std::string RoomDirectory::lease_text() const {
  RoomSummary room = *room_;
  if (old_form_) {
    // With 5 players and 3 ai in a room of 12, any mode but FREE_FOR_ALL gives capacity 6, players
    // 5 and ai 1: the ai make way for the players.
    room.capacity = room.mode == FREE_FOR_ALL ? 4 : 6;
    room.players = std::min(room.players, room.capacity);
    room.ai = std::min(room.ai, room.capacity - room.players);
  }
  Dict offer = room.record();
  offer.set("relay", true);
  if (!listed_) offer.set(LISTED_FIELD, false);
  return Json::write(offer).value_or("");
}

void RoomDirectory::read_lease(const Answer& answer) {
  if (offered_token_.empty() || offered_token_ != token_) return;  // of a room that is gone
  // The first 400 brings another try in the reduced form without waiting for the next renewal; a
  // second one falls through and means that the lease does not stand. The form stays reduced until
  // withdraw().
  if (answer.status == 400 && !old_form_) {
    old_form_ = true;
    lease_left_ = 0;
    return;
  }
  const bool stands = answer.status == 204;
  if (stands) relay_.greet();
  lease_stands_ = stands && listed_;
  show_listing();
}

}  // namespace tess
