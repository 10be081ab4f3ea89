/*
 * Plays a chat room from memory: a test sets the public fields, the overrides report them, and
 * what the overrides are told is kept for the test to read. Sent text goes through say, which
 * stores the line before it emits, so a listener that asks for chat_history finds it there.
 */
#pragma once

#include <set>

#include "online/room/chat.hpp"

namespace tess {

// A room with two others in it, which says aloud what is written.
class TalkingRoom : public ChatRoom {
 public:
  std::vector<ChatLine> lines;
  std::set<int> muted, blocked, kicked;
  bool host = true, alone = false;
  std::string last_sent;

  void say(const ChatLine& line) {
    lines.push_back(line);
    chat_received.emit(line);
  }

  std::vector<ChatLine> chat_history() const override { return lines; }
  void send_chat(const std::string& text, bool team_only) override {
    last_sent = text;
    say({host ? 1 : 2, "铁壁", text, team_only});
  }
  std::string diagnostics_text() const override {
    return "直连 · RTT 34 ms · 接收 41 kB/s · 发送 5 kB/s · 丢包 0.4% · 抖动 6 ms";
  }
  std::vector<Player> other_players() const override {
    if (alone) return {};
    return {{3, "北风", muted.contains(3), blocked.contains(3)}, {5, "守夜人", muted.contains(5)}};
  }
  bool is_host() const override { return host; }
  int self() const override { return host ? 1 : 2; }
  void mute(int peer) override { toggle(muted, peer); }
  void block(int peer) override { toggle(blocked, peer); }
  void kick_player(int peer) override { kicked.insert(peer); }

 private:
  // insert reports false for a peer already in the set, who is then taken out: mute(3) twice
  // leaves 3 unmuted.
  static void toggle(std::set<int>& set, int peer) {
    if (!set.insert(peer).second) set.erase(peer);
  }
};

}  // namespace tess
