// People and their seats: what the host changes, and how his guests hear of it.

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "online/room/session.hpp"

namespace tess {

namespace {

constexpr int HOST = PeerTransport::HOST;
constexpr int STANDARD_DIFFICULTY = 1;

// Whether a battle would go another way: what players got ready for no longer holds. Only who finds the
// room, comes in and watches has nothing to do with that.
bool changes_battle(const RoomRules& before, RoomRules after) {
  // Both rules start out as one set of values, and the four fields that don't touch the battle are
  // made equal here, so the comparison covers every other field, also one that is added later. A
  // new password alone gives false; a new password together with another wind gives true.
  after.name = before.name;
  after.password = before.password;
  after.is_public = before.is_public;
  after.allow_observers = before.allow_observers;
  return after != before;
}

}  // namespace

// ---- The room travels whole

void Session::publish_room() {
  // The host's name and the listing go in before the summary is drawn from the room, or guests and
  // directory would be told old ones. Whoever goes on after this call compares sessions_ first, as
  // launch_match() and start_match() do: a listener to room_changed may have ended the session.
  room_.host = saved_.player_name;
  room_.is_listed = directory_ && directory_->is_listed();
  summary_ = room_.summary();
  is_changed_ = false;
  published_ = Clock::milliseconds();
  broadcast(Message::ROOM, room_.record());
  room_changed.emit();
  if (directory_ && !is_closing()) directory_->publish(summary_, wants_listing_);
}

// What a guest changes is only marked, so that many requests in a row need not cost a broadcast
// each. What the host changes goes out at once and, as the room travels whole, takes the marked
// changes along.
void Session::publish_for(int peer) {
  is_changed_ = true;  // frame() looks
  if (peer == HOST) publish_room();
}

// A record that can't be read leaves the room as it was.
void Session::take_room(const Value& data) {
  std::optional<Room> told = Room::read(data);
  if (!told) return;
  const int session = sessions_;
  // Asked before anything is replaced: it must tell how this record found the guest.
  const bool enters = !joined();
  room_ = std::move(*told);
  if (enters) {
    room_until_.reset();
    password_.clear();
    link_.name = room_.rules.name;
    link_.is_protected = room_.is_protected;
    saved_.remember(link_);
    settle();
  }
  // Entering may have ended this session or begun another, and then the room is no longer ours to
  // go on with.
  if (session != sessions_) return;
  // The list is emptied before select_local() runs, so it is chosen from once only. A guest who
  // came in as an observer keeps it until a later record gives him a seat.
  if (room_.phase == RoomPhase::ROOM && room_.seat_of(self_) >= 0 && !waiting_vehicles_.empty())
    select_local(std::exchange(waiting_vehicles_, {}));
  room_changed.emit();
}

// ---- What guests ask for while the room waits

void Session::hear_in_room(int peer, const Packet& packet) {
  const auto& [message, data] = packet;
  switch (message) {
    case Message::READY:
      return data.kind() == Kind::BOOL ? set_ready(peer, data.flag()) : void();
    case Message::MOVE_SEAT: {
      if (data.kind() != Kind::WHOLE) return;
      // Clamped while it still has 64 bits. A plain cast would turn 4294967296 into seat 0; this
      // way it becomes MAX_CONNECTIONS. Anything below OBSERVER_SEAT becomes OBSERVER_SEAT - 1,
      // which move_to_seat() ignores.
      const auto index = int(std::clamp<std::int64_t>(data.whole(), OBSERVER_SEAT - 1, MAX_CONNECTIONS));
      const std::string answer = move_to_seat(peer, index);
      return answer.empty() ? void() : send(peer, Message::MOVE_SEAT, answer);
    }
    case Message::BLUEPRINT:
      return room_.is_observer(peer) ? void() : vehicles_.hear(peer, data);
    case Message::CHOOSE:
      return choose(peer, data);
    case Message::ACK:
      return data.is_text() ? acknowledge(peer, data.text()) : void();
    case Message::FORGET_BLUEPRINT:
      return data.is_text() ? vehicles_.forgotten(peer, data.text()) : void();
    case Message::LOAD_ERROR:
      if (!data.is_text()) return;
      // While the room waits, this is only shown to the host and the guest stays; during loading
      // the same message from a player calls the match off. The peer has to be in the room here,
      // since his name is read without a test.
      return info(Text::format("%s 的车辆同步失败。%s", room_.find(peer)->name,
                               OnlineProtocol::clean_text(data.text(), OnlineProtocol::LONGEST_REASON)));
    default:
      return;
  }
}

// ---- People

void Session::drop(int peer) {
  // Dropping somebody twice does no harm: the first time takes him out of peers_, and the second
  // ends here.
  const Seat* found = peer == HOST || !peers_.contains(peer) ? nullptr : room_.find(peer);
  if (!found) return;
  // Has to be known before he is removed, as afterwards he has no seat.
  const bool fought = room_.seat_of(peer) >= 0;
  room_.remove(peer);
  peers_.erase(peer);
  vehicles_.leave(peer);

  publish_for(peer);
  talk_.leave(peer);
  // Loading can't go on without a player, but a battle can: there it is told who has left. An
  // observer's leaving disturbs neither.
  if (fought && room_.phase == RoomPhase::LOADING)
    abort_load("有玩家在战场加载期间退出。");
  else if (fought && room_.phase == RoomPhase::BATTLE)
    battle_packet.emit(Message::LEAVE, {}, peer);
}

void Session::request_seat(int index) {
  if (!joined()) return;
  if (!is_host_) return send(HOST, Message::MOVE_SEAT, index);
  if (const std::string answer = move_to_seat(HOST, index); !answer.empty()) info(answer);
}

// Returns what the person is to be told, on success as well as on refusal; empty means that the
// request was ignored. So the text doesn't show whether he has moved.
std::string Session::move_to_seat(int peer, int index) {
  const Seat* found = room_.find(peer);
  if (!found || room_.phase != RoomPhase::ROOM || is_closing()) return {};
  if (index < OBSERVER_SEAT || index >= int(room_.seats.size()) || index == room_.seat_of(peer)) return {};
  if (index == OBSERVER_SEAT) {
    // The host may watch even when others may not; configure() leaves him out of its count for the
    // same reason.
    if (!room_.rules.allow_observers && peer != HOST) return "房主已关闭普通观战。";
  } else if (const Seat& seat = room_.seats[index]; seat.is_player() || seat.holder == Seat::Holder::LOCKED) {
    // A seat held by a computer gets past this test: a player may take its place.
    return "席位已被占用或锁定，请选择其他空位。";
  }
  // A copy, because found points into the room that he is now taken out of. His vehicles move with
  // him, his readiness doesn't.
  Seat player = *found;
  player.ready = false;
  room_.remove(peer);
  room_.place(index, player);
  auto_start_ = false;
  vehicles_.supply(room_);
  publish_for(peer);
  return index == OBSERVER_SEAT ? "已加入观察者。" : Text::format("已换到 %d 号席位。", index + 1);
}

// ---- Their vehicles

void Session::select_local(const Vehicles& vehicles) {
  if (room_.phase != RoomPhase::ROOM || room_.seat_of(self_) < 0) return;
  VehicleChoices choices;
  for (const std::optional<StoredVehicle>& entry : vehicles) {
    if (choices.size() == OnlineProtocol::MAX_SORTIES) break;
    // An empty entry becomes a choice without a hash and so keeps its sortie: A, none, B gives
    // three choices. Only a vehicle that add() turns down leaves nothing, which is why entry can
    // be read below. One such vehicle stops the whole selection, and the seat keeps its former
    // one.
    const std::optional<VehicleChoice> choice = entry ? vehicles_.add(*entry) : VehicleChoice();
    if (!choice) return info(Text::format("「%s」的蓝图超过联机传输限制。", entry->name));
    choices.push_back(*choice);
  }
  if (is_host_) return choose(HOST, record(choices));
  vehicles_.offer(choices);  // they arrive before the choice does: both go the same way
  send(HOST, Message::CHOOSE, record(choices));
}

void Session::choose(int peer, const Value& data) {
  const int index = room_.seat_of(peer);
  const Array items = data.array();
  if (index < 0 || is_closing() || !data.is_array() || items.size() > OnlineProtocol::MAX_SORTIES ||
      !std::ranges::all_of(items, &Value::is_dict))
    return;
  const std::optional<VehicleChoices> choices = read_vehicles(data);
  const auto is_known = [&](const VehicleChoice& one) {
    // No hash stands for a sortie left empty, which is allowed.
    return one.hash.empty() || vehicles_.find(one.hash);
  };
  if (!choices || !std::ranges::all_of(*choices, is_known)) {
    if (peer == HOST) return info("请先选择符合出战条件的载具。");
    return send(peer, Message::REJECT, Array{"车辆蓝图尚未通过验证。", false});
  }
  // Safe to look up only after the test above has found every hash known.
  for (const VehicleChoice& one : *choices)
    if (!one.hash.empty() && !vehicles_.find(one.hash)->problem.empty()) return;
  Seat& seat = room_.seats[index];
  // The same choice once more must not cost a player his readiness.
  if (*choices == seat.vehicles) return;

  auto_start_ = false;
  seat.vehicles = *choices;
  seat.ready = false;
  vehicles_.supply(room_);
  publish_for(peer);
}

void Session::acknowledge(int peer, const std::string& hash) {
  if (!vehicles_.acknowledged(peer, hash)) return;
  vehicles_.supply(room_);
  publish_for(peer);
  // The last acknowledgement that was missing starts the match that start_match() had put off.
  if (auto_start_ && start_problem().empty()) launch_match();
}

// ---- Readiness

void Session::ready_local(bool ready) {
  if (!joined() || room_.phase != RoomPhase::ROOM) return;
  is_host_ ? set_ready(HOST, ready) : send(HOST, Message::READY, ready);
}

void Session::set_ready(int peer, bool ready) {
  const int index = room_.seat_of(peer);
  if (index < 0 || is_closing() || room_.seats[index].ready == ready) return;
  Seat& seat = room_.seats[index];
  // Only getting ready needs the vehicles in sync; taking it back is possible at any time.
  if (ready && !seat.synced) {
    if (peer == HOST) info("请选择可出战载具并等待蓝图同步。");
    return;
  }
  seat.ready = ready;
  if (!ready) auto_start_ = false;
  publish_for(peer);
}

// Publishes nothing: callers do so once their other changes are made.
void Session::unready() {
  auto_start_ = false;
  room_.unready();
}

// ---- What only the host may do

bool Session::configure(const Dict& settings) {
  if (!is_host_ || is_closing() || room_.phase != RoomPhase::ROOM) return false;
  // The settings are laid over the present rules, so what they don't mention stays as it is.
  Dict wanted = room_.rules_record();
  wanted.merge(settings);
  if (const std::string problem = OnlineProtocol::environment_problem(wanted); !problem.empty())
    return refuse(problem);
  RoomRules rules = OnlineProtocol::rules(wanted);
  const auto is_guest = [](const Seat& observer) { return observer.peer != HOST; };
  if (!rules.allow_observers && std::ranges::any_of(room_.observers, is_guest))
    return refuse("请先让其他观察者换到参战席位或离开，再关闭普通观战。");
  auto_start_ = false;
  // Comes after the other refusals because it alters the seats; nothing below it can refuse any
  // more.
  if (rules.mode() != room_.rules.mode() && !room_.change_seats(rules.mode()))
    return refuse("请先调整真人玩家人数，再切换至四人混战。");

  if (rules.name.empty()) rules.name = room_.rules.name;
  // Without a password among the settings the old one stays; an empty one among them removes the
  // protection.
  if (!settings.has("password")) rules.password = room_.rules.password;
  // Compared before the new rules are moved into the room. Another name or password leaves those
  // who are ready as they are.
  const bool another_battle = changes_battle(room_.rules, rules);
  room_.rules = std::move(rules);
  room_.is_protected = !room_.rules.password.empty();
  if (settings.has("directory")) wants_listing_ = settings.flag("directory");
  if (another_battle) unready();
  discovery_.advertise(room_.rules.is_public);
  vehicles_.supply(room_);
  publish_room();
  info("房间设置已更新。");
  return true;
}

// The value is the difficulty for COMPUTER and DIFFICULTY, and the other seat for MOVE. A change
// that can't be made returns at once and so neither takes readiness away nor publishes, though a
// pending automatic start is off in any case.
void Session::manage(int index, SeatChange change, int value) {
  if (!is_host_ || is_closing() || room_.phase != RoomPhase::ROOM || index < 0 ||
      index >= int(room_.seats.size()))
    return;
  using Holder = Seat::Holder;
  auto_start_ = false;
  Seat& seat = room_.seats[index];
  switch (change) {
    case SeatChange::COMPUTER:
      if (seat.holder != Holder::NOBODY || !install_computer(index, value)) return;
      break;
    case SeatChange::DIFFICULTY:
      if (!seat.is_computer()) return;
      seat.difficulty = std::clamp(value, 0, Seat::HIGHEST_DIFFICULTY);
      break;
    case SeatChange::REMOVE:
      if (!seat.is_computer()) return;
      seat = {};
      break;
    case SeatChange::LOCK:
      if (seat.is_taken()) return;
      seat.holder = seat.holder == Holder::LOCKED ? Holder::NOBODY : Holder::LOCKED;
      break;
    case SeatChange::MOVE: {
      if (!seat.is_taken() || value < 0 || value >= int(room_.seats.size()) || value == index) return;
      Seat& other = room_.seats[value];
      if (other.holder == Holder::LOCKED) return;
      // Both seats change places whole, so the other may be empty or taken.
      std::swap(seat, other);
      room_.name_computers();
      break;
    }
    case SeatChange::KICK:
      return seat.is_player() ? kick_player(seat.peer) : void();
  }
  unready();
  vehicles_.supply(room_);
  publish_room();
}

bool Session::install_computer(int index, int difficulty) {
  Seat seat{.holder = Seat::Holder::COMPUTER,
            .ready = true,
            .synced = true,
            .difficulty = std::clamp(difficulty, 0, Seat::HIGHEST_DIFFICULTY)};
  const auto& samples = Samples::SAMPLES;
  // Begins at the sample of its own seat and goes round once, so that neighbours bring different
  // vehicles: with five samples, index 3 tries 3, 4, 0, 1, 2. Those that can't be read or have a
  // problem are passed over.
  for (std::size_t i = 0; i < samples.size() && seat.vehicles.size() < OnlineProtocol::MAX_SORTIES; ++i) {
    const std::optional<StoredVehicle> entry =
        Samples::read(samples[(std::size_t(index) + i) % samples.size()].id);
    const std::optional<VehicleChoice> choice = entry ? vehicles_.add(*entry) : std::nullopt;
    if (choice && vehicles_.find(choice->hash)->problem.empty()) seat.vehicles.push_back(*choice);
  }
  // The room is touched only after this, so a failure leaves the seat as it was.
  if (seat.vehicles.size() < OnlineProtocol::MAX_SORTIES) {
    info("找不到足够的可出战 AI 预设车辆。");
    return false;
  }
  room_.seats[index] = std::move(seat);
  room_.name_computers();
  return true;
}

void Session::start_match() {
  if (!is_host_ || is_closing()) return;
  if (const std::string problem = start_problem(); !problem.empty()) return info(problem);
  // In the loop install_computer() stands before the "or": the other way round, the first success
  // would keep the remaining empty seats from being filled.
  bool filled = false;
  if (room_.rules.start == START_FILLED_UP)
    for (std::size_t i = 0; i < room_.seats.size(); ++i)
      if (room_.seats[i].holder == Seat::Holder::NOBODY)
        filled = install_computer(int(i), STANDARD_DIFFICULTY) || filled;
  if (filled) {
    // Set after the filling and before anything is sent. If guests still lack vehicles of the new
    // computers, acknowledge() launches later; if nothing is missing, the launch follows below and
    // clears the flag.
    auto_start_ = true;
    const int session = sessions_;
    vehicles_.supply(room_);
    publish_room();
    if (session != sessions_) return;
    if (!start_problem().empty()) return info("AI 已补齐，等待各端同步载具后开始。");
  }
  launch_match();
}

}  // namespace tess
