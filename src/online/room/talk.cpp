#include "online/room/talk.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

using namespace OnlineProtocol;

constexpr int HOST = PeerTransport::HOST;
constexpr int CHANNEL = 2;
constexpr auto RELIABLE = PeerTransport::Delivery::RELIABLE;
constexpr int PAUSE = 850;                       // ms between two lines of one person
constexpr std::size_t MOST_HELD = 6;             // of his lines, when a poor line brings them all at once
constexpr int LINES_AT_ONCE = 2, AT_ONCE = 100;  // ms; a full room writes twelve lines a second
constexpr int MOST_TOLD = 12, TOLD_PERIOD = 300'000;  // who comes and goes from one address, in so many ms

Dict record(const ChatLine& line) {
  return {{"peer", line.peer}, {"name", line.name}, {"text", line.text}, {"team", line.team}};
}

}  // namespace

bool Talk::is_host() const {
  return session_.is_host();
}

int Talk::self() const {
  return session_.self_id();
}

std::string Talk::diagnostics_text() const {
  return session_.diagnostics_text();
}

void Talk::kick_player(int peer) {
  session_.kick_player(peer);
}

// ---- Said

void Talk::send_chat(const std::string& text, bool team_only) {
  const std::string line = clean_text(text, LONGEST_LINE);
  if (!session_.joined() || line.empty()) return;
  const Array said{line, team_only};
  is_host() ? hear_guest(HOST, said) : session_.send(HOST, Message::CHAT, said, RELIABLE, CHANNEL);
}

void Talk::hear_guest(int peer, const Value& data) {
  const Array said = data.array();
  if (said.size() != 2 || !said[0].is_text() || said[1].kind() != Kind::BOOL) return;
  const Room& room = session_.room();
  Person& speaker = visit_.people[peer];
  if (room.phase == RoomPhase::LOADING || speaker.held.size() == MOST_HELD) return;
  ChatLine line{.peer = peer, .name = room.find(peer)->name, .text = clean_text(said.text(0), LONGEST_LINE)};
  if (line.text.empty()) return;
  line.team =
      said.flag(1) && room.seat_of(peer) >= 0 && room.is_team_game() && room.phase == RoomPhase::BATTLE;
  speaker.held.push_back(std::move(line));
  let_speak();
}

void Talk::let_speak() {
  const Time now = Clock::milliseconds();
  const auto may = [now](const auto& one) { return !one.second.held.empty() && one.second.next <= now; };
  // Whoever hears of a line may end the session.
  while (true) {
    const auto next = std::ranges::find_if(visit_.people, may);
    if (next == visit_.people.end()) return;
    const ChatLine line = std::move(next->second.held.front());
    next->second.held.pop_front();
    next->second.next = now + PAUSE;
    pass_on(line);
  }
}

void Talk::pass_on(const ChatLine& line) {
  if (!line.team) {
    session_.broadcast(Message::CHAT, record(line), RELIABLE, CHANNEL);
    return save(line);
  }
  const Room& room = session_.room();
  if (room.seat_of(line.peer) < 0 || !room.is_team_game()) return;  // his team is no more
  const std::size_t first = room.seat_of(line.peer) < Room::TEAM_SEATS ? 0 : Room::TEAM_SEATS;
  bool host_hears = false;
  for (std::size_t i = first; i < first + Room::TEAM_SEATS; ++i) {
    const Seat& friendly = room.seats[i];
    if (!friendly.is_player()) continue;
    if (friendly.peer == HOST)
      host_hears = true;
    else
      session_.send(friendly.peer, Message::CHAT, record(line), RELIABLE, CHANNEL);
  }
  if (host_hears) save(line);
}

// The list of seats tells it too: it must not drive away what people have written.
void Talk::tell_of(const Person& person, const char* what) {
  std::erase_if(visit_.movements, [](const auto& one) { return one.second.is_over(TOLD_PERIOD); });
  if (session_.joined() && visit_.movements[person.address].admits(MOST_TOLD, TOLD_PERIOD))
    pass_on({.name = SYSTEM, .text = Text::format("%s %s了房间。", person.name, what)});
}

void Talk::come(int peer, const std::string& name, const std::string& address) {
  visit_.people[peer] = {.name = name, .address = address};
  tell_of(Person(visit_.people[peer]), "加入");
}

void Talk::leave(int peer) {
  const auto left = visit_.people.extract(peer);
  if (!left.empty()) tell_of(left.mapped(), "离开");
}

// ---- Heard

void Talk::hear_host(const Value& data) {
  const Dict said = data.dict();
  if (said["peer"].kind() != Kind::WHOLE || !said["name"].is_text() || !said["text"].is_text() ||
      said["team"].kind() != Kind::BOOL)
    return;
  save({.peer = int(said["peer"].whole(-1, 0, INT32_MAX)),
        .name = clean_text(said.text("name"), LONGEST_PLAYER),
        .text = clean_text(said.text("text"), LONGEST_LINE),
        .team = said.flag("team")});
}

void Talk::save(const ChatLine& line) {
  // Whoever blocks a name that he bears himself, or the game does, still hears these two.
  const bool is_blocked = line.peer != 0 && line.peer != session_.self_id() && blocked_.contains(line.name);
  if (is_blocked || visit_.muted.contains(line.peer)) return;
  visit_.unwritten.push_back(line);
  if (visit_.unwritten.size() > MOST_LINES) visit_.unwritten.pop_front();  // as it would go from the history
  write();
}

// To show a line costs a moment: a host who sends thousands does not freeze his guests.
void Talk::write() {
  while (!visit_.unwritten.empty() && visit_.written.admits(LINES_AT_ONCE, AT_ONCE)) {
    visit_.lines.push_back(visit_.unwritten.front());
    visit_.unwritten.pop_front();
    if (visit_.lines.size() > MOST_LINES) visit_.lines.pop_front();
    chat_received.emit(ChatLine(visit_.lines.back()));
  }
}

void Talk::frame() {
  let_speak();
  write();
}

// ---- Who is not heard here

std::vector<ChatRoom::Player> Talk::other_players() const {
  std::vector<Player> others;
  for (const Seat& seat : session_.room().seats)
    if (seat.is_player() && seat.peer != session_.self_id())
      others.push_back(
          {seat.peer, seat.name, visit_.muted.contains(seat.peer), blocked_.contains(seat.name)});
  return others;
}

void Talk::mute(int peer) {
  if (peer == 0 || peer == session_.self_id()) return;
  if (visit_.muted.erase(peer) == 0) visit_.muted.insert(peer);
}

void Talk::block(int peer) {
  const Room& room = session_.room();
  const int seat = room.seat_of(peer);
  if (seat < 0 || peer == session_.self_id()) return;
  const std::string& name = room.seats[seat].name;
  if (blocked_.erase(name) == 0) blocked_.insert(name);
}

}  // namespace tess
