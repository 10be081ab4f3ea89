// What people say: the host passes it on, and decides who hears it.

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

using namespace OnlineProtocol;

constexpr int HOST = PeerTransport::HOST;
constexpr int CHANNEL = 2;
constexpr int PAUSE = 850;                            // ms between two lines of one person
constexpr int LINES_AT_ONCE = 2, AT_ONCE = 100;       // ms; a full room writes twelve lines a second
constexpr int MOST_TOLD = 12, TOLD_PERIOD = 300'000;  // who comes and goes, in so many ms

Dict record(const ChatLine& line) {
  return {{"peer", line.peer}, {"name", line.name}, {"text", line.text}, {"team", line.team}};
}

}  // namespace

void Session::send_chat(const std::string& text, bool team_only) {
  const std::string line = clean_text(text, LONGEST_LINE);
  if (!joined() || line.empty()) return;
  const Array said{line, team_only};
  is_host_ ? relay_chat(HOST, said) : send(HOST, Message::CHAT, said, Delivery::RELIABLE, CHANNEL);
}

void Session::relay_chat(int peer, const Value& data) {
  const Array said = data.array();
  if (said.size() != 2 || !said[0].is_text() || said[1].kind() != Kind::BOOL) return;
  const Time now = Clock::milliseconds();
  Peer& speaker = peers_[peer];
  if (room_.phase == RoomPhase::LOADING || (speaker.last_line && now - *speaker.last_line < PAUSE)) return;
  ChatLine line{.peer = peer, .name = room_.find(peer)->name, .text = clean_text(said.text(0), LONGEST_LINE)};
  if (line.text.empty()) return;
  speaker.last_line = now;

  const int seat = room_.seat_of(peer);
  line.team = said.flag(1) && seat >= 0 && room_.is_team_game() && room_.phase == RoomPhase::BATTLE;
  if (!line.team) {
    broadcast(Message::CHAT, record(line), Delivery::RELIABLE, CHANNEL);
    return save_chat(line);
  }
  const std::size_t first = seat < Room::TEAM_SEATS ? 0 : Room::TEAM_SEATS;
  bool host_hears = false;
  for (std::size_t i = first; i < first + Room::TEAM_SEATS; ++i) {
    const Seat& friendly = room_.seats[i];
    if (!friendly.is_player()) continue;
    if (friendly.peer == HOST)
      host_hears = true;
    else
      send(friendly.peer, Message::CHAT, record(line), Delivery::RELIABLE, CHANNEL);
  }
  if (host_hears) save_chat(line);
}

// The list of seats tells it too: it must not drive away what people have written.
void Session::tell_of(const std::string& name, const char* what) {
  if (!joined() || !comings_and_goings_.admits(MOST_TOLD, TOLD_PERIOD)) return;
  const ChatLine line{.name = SYSTEM, .text = Text::format("%s %s了房间。", name, what)};
  broadcast(Message::CHAT, record(line), Delivery::RELIABLE, CHANNEL);
  save_chat(line);
}

void Session::hear_chat(const Value& data) {
  const Dict said = data.dict();
  if (said["peer"].kind() != Kind::WHOLE || !said["name"].is_text() || !said["text"].is_text() ||
      said["team"].kind() != Kind::BOOL)
    return;
  save_chat({.peer = int(said["peer"].whole(-1, 0, INT32_MAX)),
             .name = clean_text(said.text("name"), LONGEST_PLAYER),
             .text = clean_text(said.text("text"), LONGEST_LINE),
             .team = said.flag("team")});
}

void Session::save_chat(const ChatLine& line) {
  // Whoever blocks a name that he bears himself, or the game does, still hears these two.
  const bool is_blocked = line.peer != 0 && line.peer != self_ && blocked_.contains(line.name);
  if (is_blocked || muted_.contains(line.peer)) return;
  unwritten_.push_back(line);
  if (unwritten_.size() > MOST_LINES) unwritten_.pop_front();  // as it would go from the history
  write_lines();
}

// To show a line costs a moment: a host who sends thousands does not freeze his guests.
void Session::write_lines() {
  const int session = sessions_;
  while (session == sessions_ && !unwritten_.empty() && lines_.admits(LINES_AT_ONCE, AT_ONCE)) {
    chat_.push_back(unwritten_.front());
    unwritten_.pop_front();
    if (chat_.size() > MOST_LINES) chat_.pop_front();
    chat_received.emit(ChatLine(chat_.back()));
  }
}

// ---- Who is not heard here

std::vector<ChatRoom::Player> Session::other_players() const {
  std::vector<Player> others;
  for (const Seat& seat : room_.seats)
    if (seat.is_player() && seat.peer != self_)
      others.push_back({seat.peer, seat.name, muted_.contains(seat.peer), blocked_.contains(seat.name)});
  return others;
}

void Session::mute(int peer) {
  if (peer == 0 || peer == self_) return;
  if (muted_.erase(peer) == 0) muted_.insert(peer);
}

void Session::block(int peer) {
  const int seat = room_.seat_of(peer);
  if (seat < 0 || peer == self_) return;
  const std::string& name = room_.seats[seat].name;
  if (blocked_.erase(name) == 0) blocked_.insert(name);
}

}  // namespace tess
