#pragma once

// The player's place in online play: hosts a room or is a guest in one, from the first
// message to the last. There is one for the whole run, a service of the tree; tests let
// several meet.
//
//   auto& session = tree.add_service<Session>(MatchService::NAME);
//   session.create({{"name", "夜战"}, {"password", "1234"}}, "张三", 27180, {entry});
//   session.connect_to(session.visible_rooms()[0], typed_password, "李四", {entry});
//
// The host is right about everything in the room. A guest asks him, and shows what he
// answers; nothing that arrives is believed before it is checked. Sources: session.cpp the
// connection, session_door.cpp who comes in, session_room.cpp people and seats,
// session_match.cpp the way into a match and back. Their vehicles are an object of its own, and
// so is what they say.

#include <memory>

#include "engine/net/peer_transport.hpp"
#include "online/protocol/protocol.hpp"
#include "online/room/session_state.hpp"
#include "online/room/talk.hpp"
#include "online/ways/directory_endpoint.hpp"
#include "online/ways/discovery.hpp"
#include "online/ways/room_directory.hpp"
#include "online/ways/saved_rooms.hpp"
#include "online/ways/udp_relay.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

class Session : public MatchService, private SessionState {
 public:
  using Message = OnlineProtocol::Message;
  using Delivery = PeerTransport::Delivery;
  using SessionState::Statistics, SessionState::Vehicles;

  struct Means {
    std::unique_ptr<PeerTransport> transport;
    DirectoryEndpoint directory;
    int discovery_port;
  };

  Session();  // with those of the game
  explicit Session(Means means);

  Signal<> rooms_changed;   // that one may join, or that are saved
  Signal<> room_changed;    // in any way
  Signal<> status_changed;  // notice()
  // What the battles at both ends say to each other. Whoever takes it checks the content.
  Signal<Message, const Value&, int> battle_packet;  // …, from whom

  // ---- In and out. What is refused answers false, with the reason in notice().

  // `settings` as for OnlineProtocol::rules(), and `directory`: into the public list.
  bool create(const Dict& settings, const std::string& player, int port, const Vehicles& vehicles = {});
  bool connect_to(const RoomEntry& target, const std::string& password, const std::string& player,
                  const Vehicles& vehicles = {});
  void disconnect_room();  // closes one's own room, leaves another's, or gives up connecting
  // The program ends: the others hear of it before this returns. It takes a moment, and nothing that hangs
  // can make it long.
  void say_goodbye();

  bool joined() const { return !room_.seats.empty(); }
  bool connecting() const { return online_ && !joined(); }
  bool is_host() const { return is_host_; }
  int self_id() const { return self_; }  // PeerTransport::HOST, a guest's number, or 0
  const std::string& notice() const { return notice_; }
  bool has_news() const { return noticed_.has_value(); }  // more than that he is in the room
  void info(const std::string& text);                     // puts it there, in a room for a while

  // ---- Rooms to go to

  void browse(bool enabled);
  void refresh();
  std::vector<RoomEntry> visible_rooms() const;
  const SavedRooms& saved() const { return saved_; }
  void toggle_favorite(const RoomEntry& room);
  RoomDirectory* directory() const { return directory_.get(); }  // null: no public rooms
  void set_directory(RoomDirectory* directory);

  // ---- The room

  const Room& room() const { return room_; }
  RoomSummary summary() const { return room_.summary(); }
  const RoomEntry& link() const { return link_; }        // the way into it
  bool wants_listing() const { return wants_listing_; }  // in the public list

  void request_seat(int index);  // OBSERVER_SEAT: to watch
  void ready_local(bool ready);
  void select_local(const Vehicles& vehicles);
  const VehicleExchange& vehicles() const { return vehicles_; }
  Talk& talk() { return talk_; }

  // ---- Only for the host, while the room waits. Whom he kicks stays out for a minute.

  enum class SeatChange {
    COMPUTER,    // sits down, with a difficulty
    DIFFICULTY,  // of a computer
    REMOVE,      // a computer
    LOCK,        // or unlock
    MOVE,        // to another seat; who sits there changes places
    KICK
  };
  bool configure(const Dict& settings);  // only what is to change; false with the reason in notice()
  void manage(int index, SeatChange change, int value = 0);
  void kick_player(int peer);  // while the room loads, too; then he may come back
  std::string start_problem() const { return room_.start_problem(); }
  void start_match();

  // ---- The match, for the screens in which it is fought

  void mark_loaded();
  void load_failed(const std::string& message) override;
  void no_longer_await(int peer);  // the host: this player has come as far as is asked now
  void send_loading(Message message, const Value& data = {});  // a guest
  void broadcast_loading_stage(Message message, const Value& data = {});
  void send_battle(Message message, const Value& data, bool reliable = true);  // a guest
  // `recipient`: one guest, or 0 for all.
  void broadcast_battle(Message message, const Value& data, bool reliable = true, int recipient = 0);
  void mark_results(const Value& results);
  void return_to_room();

  // ---- The line

  const Statistics& statistics() const { return statistics_; }
  std::string diagnostics_text() const;
  bool is_host_silent() const;  // so that a guest must notice

  // ---- For its parts: to others in the room

  void send(int peer, Message message, const Value& data, Delivery delivery = Delivery::RELIABLE,
            int channel = 0);
  void broadcast(Message message, const Value& data, Delivery delivery = Delivery::RELIABLE, int channel = 0);

 private:
  using Packet = OnlineProtocol::Packet;

  void ready() override;
  void frame(double seconds) override;

  // ---- session.cpp
  bool refuse(const std::string& reason);
  void settle();                           // he is in the room, and nothing else is to be told
  void clear(const std::string& message);  // the one way in which a session ends
  void hang_up();                          // its first half
  void take_leave();
  void update_browsing();
  void directory_changed();
  bool is_closing() const { return close_at_.has_value(); }

  void poll(double seconds);
  void receive(PeerTransport::Event event);  // it is heard when it is his turn
  void take(const PeerTransport::Event& event);
  void fail_connection(PeerTransport::Problem problem);
  void watch_deadlines();
  void measure(double period);

  void hear_guest(int peer, const Packet& packet);
  void hear_host(const Packet& packet);

  // ---- session_door.cpp
  void hear_hello(int peer, const Value& data);
  void answer_door();
  void reject(int peer, const std::string& reason);

  // ---- session_room.cpp
  void publish_room();
  void publish_for(int peer);  // what he has brought about: guests may do so as often as they like
  void take_room(const Value& data);
  void hear_in_room(int peer, const Packet& packet);
  void drop(int peer);
  std::string move_to_seat(int peer, int index);  // how it went; empty when there is nothing to say
  void set_ready(int peer, bool ready);
  void unready();
  bool install_computer(int index, int difficulty);
  void choose(int peer, const Value& data);
  void acknowledge(int peer, const std::string& hash);

  // ---- session_match.cpp
  void launch_match();
  void prepare_match(const Value& manifest);
  void follow_host();  // into the match that he has announced
  void hear_loading(int peer, const Packet& packet);
  void hear_battle(int peer, const Packet& packet);
  void pass_on(int peer, const Packet& packet);  // to the battle, when it belongs to this round
  void start_when_loaded();
  void abort_load(const std::string& message);

  // For the whole run. What ends with a session belongs into SessionState.
  std::unique_ptr<PeerTransport> transport_;
  DirectoryEndpoint directory_endpoint_;
  Handle<RoomDirectory> directory_;
  Discovery discovery_;
  UdpRelay relay_;  // at a guest of a public room
  SavedRooms saved_;
  Talk talk_{*this};
  bool browsing_ = false;
  std::string notice_;
  std::optional<Time> noticed_;
  int rounds_ = 0;    // matches that have begun in rooms of his own
  int sessions_ = 0;  // that have ended: handlers of signals may end this one, and begin another
};

}  // namespace tess
