#pragma once

// Where the players of a room write to each other: a part of the room's page, or a panel over
// the battle that opens for typing.

#include "engine/ui/controls/text_log.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

struct ChatLine {
  int peer = 0;            // 0 the game itself, 1 the host, else a guest
  std::string name, text;  // clean and short already
  bool team = false;       // to one side only
};

// The room, as far as talking goes: what is said, who hears it and who is silenced is its business.
class ChatRoom {
 public:
  static constexpr int MOST_LINES = 70;  // that are kept

  virtual ~ChatRoom() = default;

  Signal<const ChatLine&> chat_received;
  Signal<> diagnostics_changed;  // once a second

  virtual std::vector<ChatLine> chat_history() const = 0;  // the oldest first
  virtual void send_chat(const std::string& text, bool team_only) = 0;
  virtual std::string diagnostics_text() const = 0;  // how good the line is

  struct Player {
    int peer = 0;
    std::string name;
    bool muted = false, blocked = false;  // by number, by name
  };
  virtual std::vector<Player> other_players() const = 0;  // at seats, in their order; no computers
  virtual bool is_host() const = 0;
  virtual int self() const = 0;      // the player's own number
  virtual void mute(int peer) = 0;   // or no longer
  virtual void block(int peer) = 0;  // likewise
  virtual void kick_player(int peer) = 0;
};

class Chat : public Node {
 public:
  // ---- Set before it comes into the tree
  ChatRoom* session = nullptr;  // outlives it
  Control* mount = nullptr;     // what it fills in a room; none over a battle
  bool team_available = false;  // one may write to his own side alone

  // ---- Over a battle; in a room they do nothing
  Signal<bool> editing_changed;
  bool editing() const { return editing_; }                           // it is open
  bool is_typing() const { return editing_ && input_->has_focus(); }  // and the player does not drive
  void open_chat();
  void hide_chat();
  void set_available(bool available);         // whether it may be opened
  bool blocks_pointer(const Vec2& at) const;  // a place on the screen
  double stand_above(double y);               // a height on the screen; answers where it begins itself

  void forget_team();  // he belongs to no side any more

 private:
  void ready() override;
  void build_pane(Panel& pane);
  void build_heading(Node& parent);
  void write(const ChatLine& line);
  void send();
  void fill_menu();
  void act(int item);
  void show_diagnostics();

  void place(double lift);
  void count_unread(int count);

  bool editing_ = false;
  int unread_ = 0;  // lines of others since it was open
  Control* pane_ = nullptr;
  Button* opener_ = nullptr;
  Label* diagnostics_ = nullptr;
  TextLog* transcript_ = nullptr;
  TextField* input_ = nullptr;
  OptionPicker* channel_ = nullptr;
  PopupMenu* menu_ = nullptr;
  struct Action {
    int peer;
    void (ChatRoom::*act)(int);
  };
  std::vector<Action> actions_;  // of the menu's items
};

}  // namespace tess
