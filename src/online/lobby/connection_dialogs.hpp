#pragma once

// The ways into a room that ask for something, and the way to let others in.

#include "online/lobby/room_browser.hpp"

namespace tess {

// A room in the list wants its password.
class PasswordQuestion : public LobbyDialog {
 public:
  PasswordQuestion(RoomBrowser& browser, const Session& session, RoomEntry room)
      : browser_(browser), session_(session), room_(std::move(room)) {}

 private:
  void ready() override;
  void join();

  RoomBrowser& browser_;
  const Session& session_;
  const RoomEntry room_;
  TextField* password_ = nullptr;
  Label* hint_ = nullptr;
};

// By address or link, for rooms that no list shows. What was typed last stands there again.
class DirectConnection : public LobbyDialog {
 public:
  DirectConnection(OnlineLobby& lobby, RoomBrowser& browser) : lobby_(lobby), browser_(browser) {}

 private:
  void ready() override;
  RoomEntry target() const;  // without an address when nobody can read it
  void connect();

  OnlineLobby& lobby_;
  RoomBrowser& browser_;
  TextField *address_ = nullptr, *password_ = nullptr;
  NumberField* port_ = nullptr;
  Label* hint_ = nullptr;
};

// The host makes a link to his room. The address stays for the next time once it was copied.
class ShareConnection : public LobbyDialog {
 public:
  ShareConnection(Session& session, std::string& address) : session_(session), address_(address) {}

 private:
  void ready() override;
  void show_link();
  void copy();

  Session& session_;
  std::string& address_;
  const std::vector<std::string> found_ = addresses();
  TextField *typed_ = nullptr, *link_ = nullptr;

  static std::vector<std::string> addresses();  // of this machine, that others can reach
};

}  // namespace tess
