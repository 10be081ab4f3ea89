// Who comes into the room, and who has to leave it.

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

constexpr int HOST = PeerTransport::HOST;
constexpr int SERIES = 5;       // wrong passwords of which the host is told
constexpr int SAFE_PLACES = 3;  // before the door, for players from one address
constexpr int CUT_DELAY = 220;  // ms in which the last words arrive
constexpr const char* BEGUN = "此房间已经开始战斗，请等待返回房间。";
constexpr const char* KICKED = "你已被房主移出房间。";

}  // namespace

void Session::hear_hello(int peer, const Value& data) {
  const Array said = data.array();
  if (door_.hears(peer) || said.size() != 3 || !said[1].is_text() || !said[2].is_text()) return;
  if (const std::string problem = OnlineProtocol::incompatibility(said[0]); !problem.empty())
    return reject(peer, problem);
  if (room_.phase != RoomPhase::ROOM) return reject(peer, BEGUN);
  const Door::Caller caller{peer, transport_->address(peer), room_.free_name(said.text(1)), said.text(2)};
  if (door_.keeps_out(caller)) return reject(peer, KICKED);
  if (door_.count_from(caller.address) < SAFE_PLACES) transport_->keep(peer);
  door_.knock(caller);
}

void Session::answer_door() {
  const std::optional<Door::Caller> caller = is_closing() ? std::nullopt : door_.next();
  if (!caller) return;
  const int peer = caller->peer;
  if (room_.phase != RoomPhase::ROOM) return reject(peer, BEGUN);
  if (caller->password != room_.rules.password) {
    reject(peer, "房间密码错误。");
    if (const int count = door_.wrong_password(); count % SERIES == 0)
      info(Text::format("房间密码已连续输错 %d 次，可能有人在猜测。", count));
    return;
  }
  if (peers_.size() >= MAX_CONNECTIONS) return reject(peer, "房间已满（10 名真人）。");
  const std::optional<int> place = room_.place_for_newcomer();
  if (!place) return reject(peer, "参战席位已满，房主已关闭普通观战。");

  door_.let_in();
  transport_->keep(peer);
  pending_.erase(peer);
  peers_[peer] = {};
  const std::string name = room_.free_name(caller->name);  // another may have taken it since
  room_.place(*place, {.holder = Seat::Holder::PLAYER, .peer = peer, .name = name});
  const int session = sessions_;
  sync_players();
  publish_room();
  if (session == sessions_) tell_of(name, "加入");
}

void Session::reject(int peer, const std::string& reason) {
  send(peer, Message::REJECT, Array{reason, true});
  pending_.erase(peer);
  door_.forget(peer);
  cutting_[peer] = Clock::milliseconds() + CUT_DELAY;
}

void Session::kick_player(int peer) {
  const bool loads = room_.phase == RoomPhase::LOADING;
  if (!is_host_ || is_closing() || (room_.phase != RoomPhase::ROOM && !loads) || peer == HOST ||
      !peers_.contains(peer))
    return;
  // A slow machine is no reason to stay out.
  if (!loads) door_.keep_out({peer, transport_->address(peer), room_.find(peer)->name});
  reject(peer, KICKED);
  drop(peer);
  if (is_changed_) publish_room();
}

}  // namespace tess
