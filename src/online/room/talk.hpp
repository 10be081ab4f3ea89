#pragma once

// What people in a room say to each other: the host passes it on, and decides who hears it.

#include <deque>
#include <map>
#include <set>

#include "online/room/chat.hpp"
#include "online/room/limit.hpp"
#include "online/room/room.hpp"

namespace tess {

class Session;

class Talk : public ChatRoom {
 public:
  explicit Talk(Session& session) : session_(session) {}

  // ---- For the panel

  std::vector<ChatLine> chat_history() const override { return {lines_.begin(), lines_.end()}; }
  void send_chat(const std::string& text, bool team_only = false) override;
  std::string diagnostics_text() const override;
  std::vector<Player> other_players() const override;
  bool is_host() const override;
  void mute(int peer) override;   // until the session ends
  void block(int peer) override;  // by his name, until the game ends
  void kick_player(int peer) override;

  // ---- For the session

  void hear_guest(int peer, const Value& said);             // the host
  void hear_host(const Value& said);                        // a guest
  void tell_of(const std::string& name, const char* what);  // he comes or goes
  void leave(int peer);
  void frame();
  void clear();

 private:
  using Time = std::int64_t;  // ms of the clock

  void pass_on(const ChatLine& line);
  void save(const ChatLine& line);
  void write();

  Session& session_;
  std::deque<ChatLine> lines_, unwritten_;  // the latter come when the limit admits them
  Limit written_, comings_and_goings_;
  std::map<int, Time> last_lines_;  // by peer
  std::set<int> muted_;
  std::set<std::string> blocked_;  // names
};

}  // namespace tess
