/*
 * Finds rooms on the local network by broadcast and answers the calls of others, with a socket for
 * each role, so both can go on at once. Everything moves in tick(): it answers waiting questions
 * first, then, if browsing is on, sends a call when one is due and reads the replies. Each call
 * leaves its token in probes_; a reply counts only while its token is there, and the time stored
 * with it gives the round trip. Rooms and tokens older than EXPIRY are dropped.
 */
#include "online/ways/discovery.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "engine/net/address.hpp"

namespace tess {

namespace {

constexpr int MOST_ASKED = 40, MOST_TOLD = 60;  // datagrams at one tick

}  // namespace

void Discovery::advertise(bool enabled) {
  if (!enabled) {
    listener_.close();
    listen_problem_ = false;
  } else if (!listener_.is_open() && !listen_problem_) {
    listen_problem_ = !listener_.open(UdpSocket::Reach::ALL, port_);
  }
}

void Discovery::active(bool enabled) {
  if (!enabled) {
    browser_.close();
    rooms_.clear();
    probes_.clear();
  } else if (!browser_.is_open() && browser_.open(UdpSocket::Reach::ALL)) {
    browser_.allow_broadcast();
    // Zeroes the wait, so the next tick() calls at once instead of after the rest of an old
    // interval.
    refresh();
  }
}

bool Discovery::tick(double seconds, const RoomSummary* advertised) {
  answer(advertised);
  if (!browser_.is_open()) return false;
  const std::int64_t now = Clock::milliseconds();
  next_probe_ -= seconds;
  if (next_probe_ <= 0) probe(now);
  // With a call every 1.8 s and 5500 ms to live, about four tokens are open together, so a slow
  // answer to an earlier call still counts.
  std::erase_if(probes_, [now](const auto& probe) { return now - probe.second > EXPIRY; });
  bool changed = false;
  for (int i = 0; i < MOST_TOLD; ++i) {
    const std::optional<UdpSocket::Datagram> datagram = browser_.receive();
    if (!datagram) break;
    changed |= read_answer(*datagram, now);
  }
  changed |= std::erase_if(rooms_, [now](const RoomEntry& room) { return now - room.seen > EXPIRY; }) > 0;
  return changed;
}

void Discovery::answer(const RoomSummary* advertised) {
  std::optional<LocalNetworks> local;
  for (int i = 0; i < MOST_ASKED; ++i) {
    const std::optional<UdpSocket::Datagram> datagram = listener_.receive();
    if (!datagram) return;
    const std::string_view text = datagram->bytes.chars();
    // With no room to answer for, questions are still read and dropped, or they would wait in the
    // socket and be answered late.
    if (!advertised || text.size() > LONGEST_PROBE || !Text::is_ascii(text)) continue;
    std::vector<std::string_view> words = Text::split(text, " ");
    std::erase(words, "");
    if (words.size() != 2 || words[0] != MARK || !Text::is_whole(words[1])) continue;
    if (!local) local.emplace();
    // may_answer() comes last because it books the answer: a question from outside the local
    // networks must not use up the allowance.
    if (!local->have(datagram->from) || !may_answer(datagram->from)) continue;
    const std::optional<std::string> reply = Json::write(Array{MARK, words[1], advertised->record()});
    if (reply && reply->size() <= MAX_PACKET) listener_.send(*reply, datagram->from);
  }
}

bool Discovery::may_answer(const Address& seeker) {
  constexpr std::int64_t SECOND = 1000;  // ms
  const std::int64_t now = Clock::milliseconds();
  while (!answered_.empty() && now - answered_.front().time >= SECOND) answered_.pop_front();
  const auto same = [&](const Answer& one) { return one.to.bytes == seeker.bytes; };
  // A refusal is not booked, so it does not lengthen the wait: after five answers to one address
  // the sixth question within that second is dropped, and answers resume once the first of the
  // five is a second old.
  if (answered_.size() >= MOST_ANSWERS || std::ranges::count_if(answered_, same) >= TO_ONE_ADDRESS)
    return false;
  answered_.push_back({now, seeker});
  return true;
}

void Discovery::probe(std::int64_t now) {
  next_probe_ = POLL_INTERVAL;
  const std::string token = std::to_string(now);
  probes_[token] = now;
  const std::string call = std::string(MARK) + " " + token;
  // The second finds a room that another game on this machine hosts.
  for (const char* ip : {"255.255.255.255", "127.0.0.1"}) browser_.send(call, *Address::from(ip, port_));
}

bool Discovery::read_answer(const UdpSocket::Datagram& datagram, std::int64_t now) {
  using namespace OnlineProtocol;
  const Array answer = Json::parse(datagram.bytes.chars(), MAX_PACKET).value_or(Value()).array();
  if (answer.size() != 3 || answer.text(0) != MARK || !answer[1].is_text() || !answer[2].is_dict())
    return false;
  const auto probe = probes_.find(answer.text(1));
  const Dict told = answer.dict(2);
  if (probe == probes_.end() || !told["port"].is_number()) return false;
  // Where it came from, not what it says. This machine answers from each of its addresses.
  const bool is_here = std::ranges::count(local_addresses(), datagram.from.ip()) > 0;
  const std::string from = is_here ? "127.0.0.1" : datagram.from.ip();
  const std::optional<Endpoint> place = endpoint(from, clamped(told["port"], 0, 0, 65536));
  if (!place) return false;

  RoomEntry room = told_room(told);
  room.address = place->address;
  room.port = place->port;
  room.source = RoomSource::LOCAL;
  room.round_trip = int(now - probe->second);
  room.seen = now;
  const auto known = std::ranges::find(rooms_, room_key(room), room_key);
  if (known != rooms_.end())
    *known = room;
  else if (rooms_.size() < MOST_ROOMS)
    rooms_.push_back(room);
  else
    return false;
  // True for a known room too, as its round trip and time have been renewed.
  return true;
}

}  // namespace tess
