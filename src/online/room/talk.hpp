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

  std::vector<ChatLine> chat_history() const override { return {visit_.lines.begin(), visit_.lines.end()}; }
  void send_chat(const std::string& text, bool team_only = false) override;
  std::string diagnostics_text() const override;
  std::vector<Player> other_players() const override;
  bool is_host() const override;
  int self() const override;
  void mute(int peer) override;   // until the session ends
  void block(int peer) override;  // by his name, until the game ends
  void kick_player(int peer) override;

  // ---- For the session

  void hear_guest(int peer, const Value& said);                              // the host
  void hear_host(const Value& said);                                         // a guest
  void come(int peer, const std::string& name, const std::string& address);  // the host, as below
  void leave(int peer);
  void frame();
  void clear() { visit_ = {}; }  // the session has ended

 private:
  using Time = std::int64_t;  // ms of the clock

  struct Person {
    std::string name, address;
    std::deque<ChatLine> held;  // said too soon after the last one
    Time next = 0;              // when he may speak again
  };

  void let_speak();
  void pass_on(const ChatLine& line);
  void tell_of(const Person& person, const char* what);
  void save(const ChatLine& line);
  void write();

  // All that ends with the session
  struct Visit {
    std::deque<ChatLine> lines, unwritten;  // the latter come when the limit admits them
    Limit written;
    std::map<int, Person> people;            // by peer, with the host himself
    std::map<std::string, Limit> movements;  // who comes and goes, by address
    std::set<int> muted;
  };

  Session& session_;
  Visit visit_;
  std::set<std::string> blocked_;  // names
};

}  // namespace tess
