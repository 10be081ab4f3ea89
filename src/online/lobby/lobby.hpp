#pragma once

// The screen of online play: rooms to choose from, and once the player is in one, that room.
// Everything that it does is asked of the session, and shown when the session tells of it.

#include "maps/battle_maps.hpp"
#include "online/lobby/lobby_dialog.hpp"
#include "online/lobby/lobby_garage.hpp"
#include "online/room/session.hpp"

namespace tess {

class RoomBrowser;
class RoomPage;

class OnlineLobby : public LobbyScreen {
 public:
  Handle<Session> session;  // to be set; none: the game's own

  void go_back() override;

  // ---- For its pages

  LobbyGarage& garage() { return *garage_; }
  void set_heading(std::string_view heading, std::string_view subtitle, const Color& tone = UI::MUTED);
  void name_way_back(std::string_view text) { back_->set_text(text); }

  template <class T, class... Args>
  T& open(Args&&... args) {  // over the page; closes what is open there
    close_dialog();
    auto& dialog = add<T>({}, std::forward<Args>(args)...);
    dialog.dismissed.connect(this, &OnlineLobby::close_dialog);
    dialog_ = dialog;
    return dialog;
  }
  void close_dialog();

  // Kept from page to page
  int tab = 0;                 // of rooms
  std::string selected_room;   // its key
  std::string shared_address;  // in the last link that was copied
  std::string typed_address;   // of the last room that was called directly, with its port
  int typed_port = OnlineProtocol::DEFAULT_PORT;

 private:
  void ready() override;
  void leaving() override;
  void late_input(InputEvent& event) override;

  void build();
  void show_page();
  void check_page();
  void show_status();
  void leave();

  LobbyGarage* garage_ = nullptr;
  Button* back_ = nullptr;
  Label *heading_ = nullptr, *subtitle_ = nullptr, *status_ = nullptr;
  Margins* content_ = nullptr;
  RoomBrowser* browser_ = nullptr;  // one of the two
  RoomPage* room_ = nullptr;
  Handle<LobbyDialog> dialog_;
  Handle<Dialog> closing_;  // asks a host who has guests
};

}  // namespace tess
