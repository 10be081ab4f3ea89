/*
 * Carries one player's connection, as host or guest, from opening it to its end. Each frame the
 * transport is emptied into an inbox; from there events are taken within a time budget, checked
 * for who sent them, and handed by message and room phase to the room, match, vehicle and talk
 * parts. A session's own state lies in the SessionState base, and hang_up() replaces it as a
 * whole. Since a handler may end the session in the middle of a frame, the loops compare sessions_
 * before they go on. Deadlines are kept as points in time and looked at once a frame.
 */
#include "online/room/session.hpp"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "engine/net/udp_transport.hpp"

namespace tess {

namespace {

using OnlineProtocol::clean_text;

constexpr int HOST = PeerTransport::HOST;
constexpr int MOST_GUESTS = 12;  // connections; two more than a room admits, so that they hear why not
constexpr std::size_t LONGEST_ANSWER = 80;  // characters

constexpr int HELLO_TIME = 10'000, ROOM_TIME = 12'000;  // ms to say hello, and to hear of the room
constexpr int NOTICE_TIME = 20'000;                     // ms
constexpr int CLOSE_DELAY = 140;                        // ms in which the last words arrive
constexpr int FAREWELL_TIME = 1'000;                    // ms for the list to hear that a room is gone
// ms until somebody silent is gone; the first in the room, where others wait for him. In a match he may
// come back: a machine that loads is busy.
constexpr double LONGEST_AWAITED = 10'000, LONGEST_SILENCE = 25'000;
constexpr int STANDSTILL = 1'000, LISTENING = 2'000;  // ms
constexpr double MEASURE_SECONDS = 1;
constexpr int PUBLISHING = 100;  // ms from one change of the room to the next

// Time in which others are heard: so many µs a frame, and for slow machines a share of it.
constexpr double HEARING = 8'000, HEARING_SHARE = 0.25;
// Bytes that one of them may have said before it is his turn.
constexpr std::size_t MOST_WAITING = 4u << 20, MOST_FROM_STRANGERS = 2 * OnlineProtocol::BRIEF_PACKET;

constexpr const char* IN_ROOM = "房间已连接。";

}  // namespace

Session::Session()
    : Session({std::make_unique<UdpTransport>(), DirectoryEndpoint::built_in(),
               OnlineProtocol::DISCOVERY_PORT}) {}

Session::Session(Means means)
    : SessionState(*this),
      transport_(std::move(means.transport)),
      directory_endpoint_(std::move(means.directory)),
      discovery_(means.discovery_port) {}

// Unless an endpoint is configured, directory_ stays null here, and the methods that use it test
// for that.
void Session::ready() {
  set_mode(Mode::ALWAYS);
  saved_.load();
  if (directory_endpoint_.is_configured())
    set_directory(&add<RoomDirectory>("Directory", directory_endpoint_));
}

// Also stamps the time: in a room, frame() puts the standing text back 20 seconds later. Outside a
// room the notice stays until another replaces it.
void Session::info(const std::string& text) {
  notice_ = text;
  noticed_ = Clock::milliseconds();
  status_changed.emit();
}

// An empty noticed_ is what makes has_news() false, so that the standing text does not count as
// news.
void Session::settle() {
  notice_ = IN_ROOM;
  noticed_.reset();
  status_changed.emit();
}

bool Session::refuse(const std::string& reason) {
  info(reason);
  return false;
}

// ---- In

bool Session::create(const Dict& settings, const std::string& player, int port, const Vehicles& vehicles) {
  // These two cases answer false without a new notice; the refusals below give their reason.
  if (online_ || port < 1 || port > 65535) return false;
  if (const std::string problem = OnlineProtocol::environment_problem(settings); !problem.empty())
    return refuse(problem);
  // Listening comes before any session state is set, so a port that is taken leaves the player
  // offline as he was.
  if (transport_->listen(port, MOST_GUESTS) != PeerTransport::Problem::NONE)
    return refuse(Text::format("无法监听 UDP %d。请检查端口占用或换用另一端口。", port));
  saved_.player_name = OnlineProtocol::player_name(player);
  saved_.save();

  online_ = is_host_ = true;
  self_ = HOST;
  room_.rules = OnlineProtocol::rules(settings);
  if (room_.rules.name.empty()) room_.rules.name = RoomRules().name;
  room_.is_protected = !room_.rules.password.empty();
  room_.host = saved_.player_name;
  room_.port = port;
  // joined() asks only whether there are seats, so from here on the host counts as being in his
  // room.
  room_.seats.resize(std::size_t(Room::seat_count(room_.rules.mode())));
  room_.seats[0] = {
      .holder = Seat::Holder::PLAYER, .peer = HOST, .name = saved_.player_name, .round_trip = 0};
  // The host stands in his own list. broadcast() relies on it: fewer than two entries mean that
  // nobody else is there.
  peers_[HOST] = false;
  wants_listing_ = settings.flag("directory");
  link_ = {.source = RoomSource::OWN};

  update_browsing();
  discovery_.advertise(room_.rules.is_public);
  notice_ = IN_ROOM;
  noticed_.reset();
  select_local(vehicles);
  publish_room();
  return true;
}

// True means only that the attempt has begun. The player is connecting() until the room arrives
// and fills the seats; a later failure ends in clear(), with its reason in notice().
bool Session::connect_to(const RoomEntry& target, const std::string& password, const std::string& player,
                         const Vehicles& vehicles) {
  if (online_) return false;
  const bool relayed = !target.relay.empty();
  std::optional<OnlineProtocol::Endpoint> place = OnlineProtocol::endpoint(target.address, target.port);
  if (!place)
    return refuse(relayed ? "此房间目前没有可用的连接地址。" : "请输入有效的 IP、主机名和 UDP 端口。");
  if (relayed) {
    if (!relay_.start_guest(directory_endpoint_.relay_address, directory_endpoint_.relay_port, target.relay))
      return refuse("无法启动房间中继。请刷新房间后重试。");
    // The transport knows nothing of the relay: it connects to a port on this machine, and relay_
    // carries the packets on. That is why relay_.tick() must run along with the transport.
    place = {"127.0.0.1", relay_.local_port()};
  }
  transport_->connect(place->address, place->port);
  saved_.player_name = OnlineProtocol::player_name(player);

  online_ = true;
  password_ = Text::first(password, OnlineProtocol::LONGEST_PASSWORD);
  link_ = target;
  waiting_vehicles_ = vehicles;
  // One limit for everything up to the room: finding the address, connecting, hello and answer
  // share these 12 seconds.
  room_until_ = Clock::milliseconds() + ROOM_TIME;
  // Without this entry take() would treat the host as a stranger and drop all his messages, since
  // a guest has nobody in pending_.
  peers_[HOST] = false;
  update_browsing();
  info("正在连接房间…");
  return true;
}

// ---- Out

void Session::disconnect_room() {
  // A second call while the room closes does nothing, so the delay cannot be prolonged.
  if (!online_ || is_closing()) return;
  take_leave();
  if (is_host_) {
    // The host stays online for another 140 ms, so that frame() still moves the transport and
    // relay while CLOSE is under way. watch_deadlines() then clears the session. A guest ends his
    // at once, after the flush.
    close_at_ = Clock::milliseconds() + CLOSE_DELAY;
    discovery_.advertise(false);
  } else {
    clear(joined() ? "已离开房间。" : "已取消连接。");
  }
}

void Session::take_leave() {
  if (is_host_)
    broadcast(Message::CLOSE, "房主已关闭房间。");
  else if (joined())
    send(HOST, Message::LEAVE, {});
  transport_->flush();
}

// Blocks, and does by hand what frame() otherwise does for the line. 60 pauses of 5 ms make about
// 300 ms of waiting for the others, and the directory gets at most another second.
void Session::say_goodbye() {
  constexpr int PAUSES = 60;
  constexpr std::chrono::milliseconds PAUSE{5};
  take_leave();
  // Who has heard it ends the line himself.
  for (int i = 0; i < PAUSES && !transport_->peers().empty(); ++i) {
    relay_.tick();
    if (directory_) directory_->carry();
    std::this_thread::sleep_for(PAUSE);
    // The events are thrown away: polling here only keeps the line moving and lets peers() shrink.
    transport_->poll();
  }
  hang_up();
  if (directory_) directory_->finish(FAREWELL_TIME);
}

void Session::hang_up() {
  transport_->close();
  relay_.close();
  // Counted before the state is replaced; whoever kept the old number sees that his session is
  // over, even if another has begun since.
  ++sessions_;
  // Assigns the base alone. The transport, directory, saved rooms and notice are members of
  // Session itself and outlive it.
  static_cast<SessionState&>(*this) = SessionState(*this);
  talk_.clear();
  discovery_.advertise(false);
  if (directory_) directory_->withdraw();  // not before: the last words go through its relay
}

void Session::clear(const std::string& message) {
  // Must be read before hang_up() resets both. An attempt that never reached a room counts too, so
  // session_closed is also emitted for a failed connection.
  const bool was_online = online_ || joined();
  hang_up();
  update_browsing();
  info(message);
  if (!was_online) return;
  // The signals come last, when everything is reset: a handler may call create() or connect_to()
  // from here.
  session_closed.emit();
  rooms_changed.emit();
}

// ---- Every frame

void Session::frame(double seconds) {
  // sessions_ grows with each session that ends. Testing online_ instead would not do, as a
  // handler may already have begun the next one, which these steps would then treat as the old.
  const int session = sessions_;
  if (online_) {
    relay_.tick();
    poll(seconds);
    if (session == sessions_) answer_door();
    if (session == sessions_) talk_.frame();
    if (session == sessions_) vehicles_.check_next();
    if (session == sessions_) follow_host();
    if (session == sessions_) watch_deadlines();
  }
  // What has happened to a room is soon over.
  if (joined() && noticed_ && Clock::milliseconds() > *noticed_ + NOTICE_TIME) settle();
  if (online_ && !is_closing()) {
    since_measured_ += seconds;
    // Hands over the time that has really passed, say 1.016 s, so that the rates are divided by
    // the right period, and starts again from zero.
    if (since_measured_ >= MEASURE_SECONDS) measure(std::exchange(since_measured_, 0));
  }
  // Changes less than 100 ms after the last publication stay marked in is_changed_ and go out
  // together. A closing room publishes nothing more.
  if (is_changed_ && !is_closing() && Clock::milliseconds() >= published_ + PUBLISHING) publish_room();
  const bool advertised = is_host_ && room_.rules.is_public && !is_closing();
  // Runs offline too, since rooms nearby are looked for then. A null summary means that there is
  // no room to announce.
  if (discovery_.tick(seconds, advertised ? &summary_ : nullptr)) rooms_changed.emit();
}

void Session::poll(double seconds) {
  for (PeerTransport::Event& event : transport_->poll()) receive(std::move(event));
  // What a guest says after a vehicle waits until that is checked, and what the host says after he has
  // announced a match until that has begun.
  const auto may_speak = [this](int peer) {
    return is_host_ ? !vehicles_.is_checking(peer) : announced_.empty();
  };
  const int session = sessions_;
  // A frame of 16 ms would give a share of 4,000 µs, so the 8,000 hold; one of 100 ms gives
  // 25,000. The clock is read after each event, so one is taken even when time is short, and a
  // slow one may overrun the end.
  const Time end = Clock::microseconds() + Time(std::max(HEARING, HEARING_SHARE * seconds * 1e6));
  while (const std::optional<PeerTransport::Event> event = inbox_.next(may_speak)) {
    take(*event);
    if (session != sessions_ || Clock::microseconds() >= end) return;
  }
}

void Session::receive(PeerTransport::Event event) {
  using Event = PeerTransport::Event;
  const int peer = event.peer;
  if (event.kind == Event::MESSAGE) {
    if (cutting_.contains(peer)) return;
    // Measures what already waits, without this message, so the limit may be passed by one
    // message. Strangers get far less room than those who were let in.
    if (inbox_.size(peer) > (peers_.contains(peer) ? MOST_WAITING : MOST_FROM_STRANGERS)) {
      inbox_.forget(peer);
      // A deadline of 0 has long passed: the next watch_deadlines() cuts the line. Until then the
      // test above drops whatever else he sends.
      cutting_[peer] = 0;
      return;
    }
  }
  // Told at once and not in take(): poll() holds back a guest while his vehicle is being checked,
  // and his leaving would wait behind that check.
  if (event.kind == Event::DISCONNECTED && is_host_) vehicles_.leave(peer);
  inbox_.add(std::move(event));
}

void Session::take(const PeerTransport::Event& event) {
  using Event = PeerTransport::Event;
  switch (event.kind) {
    case Event::CONNECTED:
      if (is_host_) {
        // He is not in peers_ yet. Until answer_door() lets him in, only a HELLO of limited size
        // is heard from him.
        pending_[event.peer] = Clock::milliseconds() + HELLO_TIME;
        return;
      }
      // The number is known only once the line stands. fail_connection() later reads from it how
      // far the attempt had come.
      self_ = transport_->self();
      // hear_hello() reads these by position: compatibility, name, password.
      return send(HOST, Message::HELLO,
                  Array{OnlineProtocol::compatibility(), saved_.player_name, password_});
    case Event::DISCONNECTED:
      // A guest has only the line to the host, so its end is the end of the session.
      if (!is_host_) return clear("房主已离开或连接中断。");
      if (is_closing()) return;
      pending_.erase(event.peer);
      cutting_.erase(event.peer);
      door_.forget(event.peer);
      return drop(event.peer);
    case Event::FAILED:
      return fail_connection(event.problem);
    case Event::MESSAGE:
      // Strangers may say hello. Those who are being sent away are not even read.
      if (!peers_.contains(event.peer) &&
          (!pending_.contains(event.peer) || event.message.size() > OnlineProtocol::BRIEF_PACKET))
        return;
      // What cannot be read as a packet is dropped without an answer.
      if (const std::optional<Packet> packet = OnlineProtocol::read_packet(event.message, is_host_))
        is_host_ ? hear_guest(event.peer, *packet) : hear_host(*packet);
  }
}

void Session::fail_connection(PeerTransport::Problem problem) {
  using Problem = PeerTransport::Problem;
  // A number of his own means that the line stood and only the room did not come. This must be
  // asked first, or a relayed guest would be told that he never connected.
  if (self_ != 0) return clear("等待加入确认超时，请重新加入。");
  if (!link_.relay.empty()) return clear("房间连接失败，请刷新列表后重试。");
  if (problem == Problem::NO_ANSWER) return clear("房间连接失败，请确认地址和房间状态。");
  clear(Text::format("无法解析或连接此地址（%s）。", describe(problem)));
}

void Session::watch_deadlines() {
  const Time now = Clock::milliseconds();
  // clear() has replaced the state, so nothing below may run after it; hence the return.
  if (close_at_ && now >= *close_at_) return clear("房间已关闭。");
  if (room_until_ && now >= *room_until_) return fail_connection(PeerTransport::Problem::NO_ANSWER);
  if (loading_until_ && now >= *loading_until_) abort_load("有玩家未在限时内完成战场加载。");

  // Collects the peers first, because reject() and the erase below change the very maps that are
  // searched here.
  const auto due = [now](const std::map<int, Time>& deadlines) {
    std::vector<int> peers;
    for (const auto& [peer, time] : deadlines)
      if (now >= time) peers.push_back(peer);
    return peers;
  };
  // Moves along during a match, so waiting counts only from the return to the room. A guest silent
  // for 12 s at that moment has waited 0 s and gets up to 10 more, unless his silence reaches 25 s
  // before.
  if (room_.phase != RoomPhase::ROOM) all_wait_since_ = now;
  // Whoever has stood still himself could hear nobody, and listens before he gives them up.
  if (now > std::exchange(watched_, now) + STANDSTILL) listens_until_ = now + LISTENING;
  for (const int peer : transport_->peers()) {
    if (!joined() || !peers_.contains(peer) || now < listens_until_) continue;
    const double silence = transport_->line(peer)->silence;
    // Those who only watch hold nobody up, so for them the longer limit alone applies.
    const bool is_awaited = peer == HOST || room_.seat_of(peer) >= 0;
    const double awaited = is_awaited ? std::min(silence, double(now - all_wait_since_)) : 0;
    if (silence > LONGEST_SILENCE || awaited > LONGEST_AWAITED) transport_->cut(peer);
  }
  // reject() moves him from pending_ to cutting_ with a deadline still to come, so the loop below
  // leaves him time to read the reason.
  for (const int peer : due(pending_)) reject(peer, "加入房间验证超时。");
  for (const int peer : due(cutting_)) {
    transport_->cut(peer);
    cutting_.erase(peer);
  }
}

// Builds the statistics anew each time, so peers who have left vanish from them. Loss and jitter
// are those of the worst line, not an average.
void Session::measure(double period) {
  const PeerTransport::Traffic traffic = transport_->take_traffic();
  statistics_ = {.up = double(traffic.sent) / period, .down = double(traffic.received) / period};
  for (const int peer : transport_->peers()) {
    const std::optional<PeerTransport::Line> line = transport_->line(peer);
    if (!line) continue;
    const int round_trip = int(std::lround(line->round_trip));
    statistics_.round_trips[peer] = round_trip;
    statistics_.loss = std::max(statistics_.loss, line->loss);
    statistics_.jitter = std::max(statistics_.jitter, line->variation);
    Seat* player = is_host_ ? room_.find(peer) : nullptr;
    if (player && player->round_trip != round_trip) {
      // Kept in every phase but published only in the room; an unchanged value causes no message.
      player->round_trip = round_trip;
      if (room_.phase == RoomPhase::ROOM) publish_for(peer);
    }
  }
  talk_.diagnostics_changed.emit();
}

// Never true at the host himself, nor without a line. The 2 seconds warn a guest well before the
// 10 or 25 after which the line is cut.
bool Session::is_host_silent() const {
  constexpr double NOTICED = 2'000;  // ms
  const std::optional<PeerTransport::Line> line = is_host_ ? std::nullopt : transport_->line(HOST);
  return line && line->silence > NOTICED;
}

std::string Session::diagnostics_text() const {
  // Binds by position: the members of Statistics must keep this order.
  const auto& [up, down, round_trips, loss, jitter] = statistics_;
  // Stays -1 until a line has been measured; 0 ms is a valid round trip.
  int longest = -1;
  for (const auto& [peer, round_trip] : round_trips) longest = std::max(longest, round_trip);
  return Text::format(
      "%s   ·   RTT %s   ·   发送 %.1f KiB/s   ·   接收 %.1f KiB/s   ·   丢包 %s   ·   波动 %s",
      ROOM_SOURCES[link_.source], longest < 0 ? "等待测量" : Text::format("%d ms", longest), up / 1024,
      down / 1024, loss < 0 ? "—" : Text::format("%.1f%%", loss),
      jitter < 0 ? "—" : Text::format("%.1f ms", jitter));
}

// ---- Messages

void Session::send(int peer, Message message, const Value& data, Delivery delivery, int channel) {
  if (online_) transport_->send(peer, OnlineProtocol::packet(message, data), delivery, channel);
}

// Reaches those in peers_ only, not callers at the door. The packet is made once and sent to each
// of them.
void Session::broadcast(Message message, const Value& data, Delivery delivery, int channel) {
  if (peers_.size() < 2) return;
  const Bytes packet = OnlineProtocol::packet(message, data);
  for (const auto& [peer, known] : peers_)
    if (peer != HOST) transport_->send(peer, packet, delivery, channel);
}

void Session::hear_guest(int peer, const Packet& packet) {
  if (is_closing()) return;
  const auto& [message, data] = packet;
  if (message == Message::HELLO) {
    // A second HELLO, from somebody already let in, is ignored.
    if (pending_.contains(peer)) hear_hello(peer, data);
    return;
  }
  if (!peers_.contains(peer) || cutting_.contains(peer)) return;
  if (message == Message::LEAVE) {
    // Due at once, so the line is cut in the next watch_deadlines(), while drop() takes him out of
    // the room already now.
    cutting_[peer] = Clock::milliseconds();
    return drop(peer);
  }
  // Comes before the phases, so chat reaches talk_ in each of them, the results included.
  if (message == Message::CHAT) return talk_.hear_guest(peer, data);
  switch (room_.phase) {
    case RoomPhase::ROOM:
      return hear_in_room(peer, packet);
    case RoomPhase::LOADING:
      return hear_loading(peer, packet);
    case RoomPhase::BATTLE:
      return hear_battle(peer, packet);
    case RoomPhase::RESULTS:
      return;
  }
}

// The first group is heard even before the guest is in the room, as it is ROOM that brings him in
// and REJECT or CLOSE that may end the attempt. Everything after the joined() test needs a room.
void Session::hear_host(const Packet& packet) {
  const auto& [message, data] = packet;
  const auto reason = [&data = data] { return clean_text(data.text(), OnlineProtocol::LONGEST_LINE); };
  switch (message) {
    case Message::REJECT: {
      const Array said = data.array();
      if (said.size() != 2 || !said[0].is_text() || said[1].kind() != Kind::BOOL) return;
      const std::string why = clean_text(said.text(0), OnlineProtocol::LONGEST_LINE);
      // The flag tells whether the refusal is final, as reject() sends it. Without it the guest
      // stays, and only his vehicles are offered again.
      if (said.flag(1)) return clear(why);
      vehicles_.offer_again();
      return info(why);
    }
    case Message::CLOSE:
      return data.is_text() ? clear(reason()) : void();
    case Message::ROOM:
      return take_room(data);
    case Message::BLUEPRINT:
      return vehicles_.hear(HOST, data);
    case Message::FORGET_BLUEPRINT:
      return vehicles_.forgotten(HOST, data.text());
    default:
      break;
  }
  if (!joined()) return;
  switch (message) {
    case Message::MOVE_SEAT:
      return data.is_text() ? info(clean_text(data.text(), LONGEST_ANSWER)) : void();
    case Message::CHAT:
      return talk_.hear_host(data);
    case Message::PREPARE:
      return prepare_match(data);
    case Message::CANCEL:
      if (!data.is_text()) return;
      info(reason());
      return room_returned.emit();
    case Message::RETURN_ROOM:
      // Set before the signal, so that its handlers already find the room in its waiting phase.
      room_.phase = RoomPhase::ROOM;
      return room_returned.emit();
    case Message::SELECT_START:
    case Message::DEPLOY_START:
    case Message::START:
    case Message::SPAWN:
    case Message::REMOVE:
    case Message::POSES:
    case Message::CONDITION:
    case Message::EVENT:
    case Message::SCORE:
    case Message::RESULT:
      return pass_on(HOST, packet);
    default:
      return;
  }
}

// ---- Rooms to go to

void Session::update_browsing() {
  // browsing_ keeps the player's wish while he is online; clear() calls this again, and the search
  // resumes by itself.
  const bool looks = browsing_ && !online_;
  discovery_.active(looks);
  if (directory_) directory_->set_browsing(looks);
}

void Session::browse(bool enabled) {
  browsing_ = enabled;
  update_browsing();
  if (enabled) refresh();
}

void Session::refresh() {
  discovery_.refresh();
  if (directory_) directory_->refresh();
}

std::vector<RoomEntry> Session::visible_rooms() const {
  std::vector<RoomEntry> rooms = discovery_.rooms();
  // Joined but not merged: a room found both nearby and in the directory is listed twice.
  if (directory_) rooms.insert(rooms.end(), directory_->rooms().begin(), directory_->rooms().end());
  return rooms;
}

void Session::toggle_favorite(const RoomEntry& room) {
  saved_.toggle_favorite(room);
  rooms_changed.emit();
}

void Session::set_directory(RoomDirectory* directory) {
  // The old directory must be let go before the pointer changes, or its signals would still arrive
  // here.
  if (directory_) directory_->rooms_changed.disconnect(this);
  directory_ = directory;
  if (!directory) return;
  directory->rooms_changed.connect(this, &Session::directory_changed);
  directory->set_browsing(browsing_ && !online_);
  if (is_host_ && !is_closing()) publish_room();
  directory_changed();
}

void Session::directory_changed() {
  // directory_ is not null here: set_directory() returns earlier for null, and otherwise the
  // directory itself calls. The comparison keeps a host from publishing his room again whenever
  // other rooms in the list change.
  if (is_host_ && !is_closing() && room_.is_listed != directory_->is_listed()) publish_room();
  rooms_changed.emit();
}

}  // namespace tess
