/*
 * Shows the room that the player has joined and passes his wishes on to the session. ready()
 * builds the widgets once, then refresh() fills them part by part from the session's room, and
 * does so again whenever the lobby calls it. The map, the observers and the vehicles remember what
 * they last showed and skip the work while it is the same. The menu of a seat works in two steps:
 * open_menu() stores the seat and a list of actions, and act() runs the picked one only if the
 * seat is still held as before.
 */
#include "online/lobby/room_page.hpp"

#include "battle/battle_ui.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "online/lobby/connection_dialogs.hpp"
#include "online/lobby/room_settings.hpp"
#include "online/lobby/vehicle_search.hpp"
#include "ui/kit/touch_menu.hpp"

namespace tess {

namespace {

constexpr int HOST = PeerTransport::HOST, STANDARD_DIFFICULTY = 1;
constexpr double GAP = 10, SEATS_SHARE = 1.8, SEATS_WIDTH = 560, SIDE_WIDTH = 292, THIN_BAR = 5,
                 LEAST_SEATS = 118;
constexpr Vec2 MAP_PICTURE{96, 54}, VEHICLE_PICTURE{104, 58};

Color side_color(int side) {
  return side == 0 ? BattleUi::FRIEND : BattleUi::ENEMY;
}

const char* side_name(int side) {
  return side == 0 ? "蓝方" : "红方";
}

// The seats take the height that they need, as long as the chat keeps what it needs. Else they scroll.
class SeatsAndChat : public Control {
 public:
  // The container only places its two parts and takes no touches for itself.
  SeatsAndChat() { set_touch(Touch::IGNORE); }

  // All three have to be set before the first layout, since content_height() and arrange() use
  // them without a check.
  Scroll* seats = nullptr;
  Control *sides = nullptr, *chat = nullptr;

 private:
  double content_height(double width) const override {
    // The least that both need, one above the other: with a chat of at least 150 that is 118 + 10
    // + 150 = 278.
    return LEAST_SEATS + GAP + chat->minimum_height(width);
  }
  void arrange() override {
    const double width = size().x, most = size().y - GAP - chat->minimum_height(width);
    // THIN_BAR leaves space for the bar that scrolls sideways. At a height of 600 and a chat of at
    // least 150, the seats may take 440. Sides of 300 get 305, and the chat begins at 315. Sides
    // of 500 would want 505, get 440 and scroll.
    const double height = std::min(most, sides->minimum_height(width) + THIN_BAR);
    put(*seats, {{0, 0}, {width, height}});
    put(*chat, {{0, height + GAP}, size()});
  }
};

// A line that is cut off, and whole as its tooltip.
void show_line(Label& line, const std::string& text) {
  line.set_text(text);
  line.set_tooltip(text);
}

Label& add_line(Node& parent, double size, const Color& color) {
  Label& line = UI::label(parent, "", size, color);
  line.set_ellipsis(true);
  // The line has to notice the pointer for the tooltip that show_line() gives it, yet lets it
  // through to what lies behind.
  line.set_touch(Touch::PASS);
  return line;
}

}  // namespace

// ---- Building

void RoomPage::ready() {
  set(Look::GAP, GAP);
  lobby_.name_way_back(session_.is_host() ? "关闭房间" : "离开房间");
  add_summary(*this);
  Row& middle = UI::row(*this);
  middle.set(Look::GAP, GAP);
  middle.expand();
  add_seats(middle);
  add_side(middle);
  add_footer(*this);
  menu_ = &add<PopupMenu>("seat menu");
  menu_->chosen.connect(this, &RoomPage::act);
  // Pictures are no part of the compared VehicleView, so the redraw is forced. It covers all
  // sorties, hence one match is enough even if the same vehicle was chosen twice.
  lobby_.garage().picture_changed.connect(this, [this](int id) {
    for (int sortie = 0; sortie < LobbyGarage::SORTIES; ++sortie)
      if (const ListedVehicle* vehicle = lobby_.garage().chosen(sortie); vehicle && vehicle->entry.id == id)
        return show_vehicles(true);
  });
  // Only now do all widgets stand that the show functions write into.
  refresh();
}

void RoomPage::add_summary(Node& parent) {
  Row& row = UI::row(UI::panel(parent));
  row.set(Look::GAP, 14);
  preview_ = &row.add<PictureBox>({}, nullptr, Scaling::COVER);
  preview_->set_minimum_size(MAP_PICTURE);
  preview_->set_touch(Touch::PASS);  // it has a tooltip
  Column& texts = UI::column(row);
  texts.expand(true, false);
  texts.set_fit(Fit::FILL, Fit::CENTER);
  summary_ = &add_line(texts, 16, UI::ACCENT);
  counts_ = &add_line(texts, 14, UI::MUTED);
  rules_ = &UI::button(row, session_.is_host() ? "房间设置" : "查看规则",
                       [this] { lobby_.open<RoomSettings>(lobby_); });
  share_ =
      &UI::button(row, "分享连接", [this] { lobby_.open<ShareConnection>(session_, lobby_.shared_address); });
  share_->set_visible(session_.is_host());
  for (Button* button : {rules_, share_}) button->set_fit(Fit::FILL, Fit::CENTER);
}

void RoomPage::add_seats(Node& parent) {
  Panel& card = UI::panel(parent);
  card.expand();
  card.set_stretch(SEATS_SHARE);
  SeatsAndChat& page = card.add<SeatsAndChat>();
  page.seats = &UI::form_scroll(page, THIN_BAR);
  page.seats->set_axes(true, true);
  sides_ = &UI::row(*page.seats);
  sides_->set(Look::GAP, 12);
  // In a narrower panel the two columns keep this width and scroll sideways, for which both axes
  // are switched on above.
  sides_->set_minimum_size({SEATS_WIDTH, 0});
  page.sides = sides_;

  Column& talk = UI::column(page);
  page.chat = &talk;
  auto chat = std::make_unique<Chat>();
  // The chat gets its session and the column to build in before add() takes it over.
  chat->session = &session_;
  chat->mount = &talk;
  add(std::move(chat));
}

void RoomPage::add_side(Node& parent) {
  Panel& card = UI::panel(parent);
  card.expand();
  card.set_minimum_size({SIDE_WIDTH, 0});
  Column& page = UI::column(card);
  Row& head = UI::row(page);
  watching_ = &add_line(head, 14, UI::MUTED);
  watching_->expand(true, false);
  watch_ = &UI::button(head, "加入观察", [this] { session_.request_seat(OBSERVER_SEAT); });
  watch_->set_name("JoinObserver");

  Scroll& scroll = UI::form_scroll(page);
  UI::fill(scroll);
  Column& content = UI::column(scroll);
  vehicles_title_ = &UI::label(content, "出战载具", 17);
  for (int sortie = 0; sortie < LobbyGarage::SORTIES; ++sortie) add_vehicle(content, sortie);
  observers_ = &content.add<Column>("ObserverList");
}

void RoomPage::add_footer(Node& parent) {
  Row& row = UI::row(parent);
  hint_ = &add_line(row, 15, UI::MUTED);
  hint_->expand(true, false);
  // For the menu on phones, whose sheet hangs on a button that stays.
  menu_source_ = &row.add<Button>();
  // Without opacity, touch, focus or size it serves only as an anchor. The buttons on the seat
  // cards would not do, because build_seats() frees them.
  menu_source_->set_opacity(0);
  menu_source_->set_touch(Touch::IGNORE);
  menu_source_->set_focus(Focus::NONE);
  menu_source_->set_maximum_size({0, 0});
  ready_ = &UI::button(row, "", [this] {
    // The seat is looked up at the press, so the wish is the opposite of the state at that moment.
    // An observer has no seat and sends nothing.
    if (const Seat* seat = own_seat()) session_.ready_local(!seat->ready);
  });
  start_ = &UI::prominent(UI::button(row, "开始战斗", [this] { session_.start_match(); }));
  start_->set_visible(session_.is_host());
  if (!session_.is_host()) UI::prominent(*ready_);
  for (Button* button : {ready_, start_}) button->set_minimum_size({140, 44});
}

// ---- Refreshing

const Seat* RoomPage::own_seat() const {
  // A negative index means that the player holds no seat, as an observer does. The pointer leads
  // into the session's room, so fetch it anew instead of keeping it.
  const int index = session_.room().seat_of(session_.self_id());
  return index < 0 ? nullptr : &session_.room().seats[index];
}

void RoomPage::refresh() {
  // hint_ stays null until the footer is built, so a call that comes earlier does nothing.
  if (!session_.joined() || !hint_) return;
  const Room& room = session_.room();
  lobby_.set_heading(room.rules.name, Text::format("房间已连接 · %s", room.is_listed ? "公开房间" : "未公开"),
                     room.is_listed ? UI::GOOD : UI::MUTED);
  show_rules();
  show_seats();
  show_observers();
  show_vehicles();
  show_footer();
}

void RoomPage::show_rules() {
  const Room& room = session_.room();
  const RoomSummary summary = session_.summary();
  show_line(*summary_, room_summary_text(room.rules));
  show_line(*counts_,
            Text::format("真人 %d/%d · 参战 %d · AI %d · 观察 %d · 席位 %d/%d · 房主 %s", summary.players,
                         summary.capacity, summary.fighters, summary.ai, summary.observers,
                         summary.fighters + summary.ai, room.seats.size(), room.host));
  rules_->set_disabled(!waits());
  // The preview is looked up again only when the map is another one; the lines above are renewed
  // each time.
  if (shown_map_ == room.rules.map) return;
  shown_map_ = room.rules.map;
  const BattleMaps::Entry* map = BattleMaps::find(shown_map_);
  preview_->set_texture(map ? BattleUi::map_preview(*map) : nullptr);
  preview_->set_tooltip(map ? map->description : "");
}

void RoomPage::show_seats() {
  const Room& room = session_.room();
  // The cards stay as long as their number fits. The loop below reads room.seats by the index of
  // the card, so build_seats() has to make as many cards as the room has seats.
  if (seats_.size() != room.seats.size()) build_seats(room.is_team_game());
  const int own = room.seat_of(session_.self_id());
  for (std::size_t i = 0; i < seats_.size(); ++i)
    seats_[i]->show({room.seats[i], int(i) == own, waits(), waits() && session_.is_host()});
  for (int side = 0; side < 2; ++side) {
    // Only a team game has these labels.
    if (!side_counts_[side]) continue;
    // Seats of one side stand together. If a team had 5, side 0 would count the seats 0 to 4 and
    // side 1 those from 5 to 9.
    const auto first = room.seats.begin() + side * Room::TEAM_SEATS;
    const auto taken =
        std::count_if(first, first + Room::TEAM_SEATS, [](const Seat& seat) { return seat.is_taken(); });
    side_counts_[side]->set_text(Text::format("%s    %d/%d", side_name(side), taken, Room::TEAM_SEATS));
  }
}

void RoomPage::build_seats(bool teams) {
  sides_->free_children();
  // free_children() has freed the cards and labels, so the pointers to them must go as well.
  // side_counts_ stays null where no teams are built.
  seats_.clear();
  side_counts_ = {};
  // Each column takes half: of 10 seats the first gets 0 to 4, the second 5 to 9. The count has to
  // be even, or the last seat would have no card.
  const int count = Room::seat_count(teams ? 0 : 1), half = count / 2;
  for (int side = 0; side < 2; ++side) {
    Column& column = UI::column(*sides_);
    column.expand(true, false);
    column.set_fit(Fit::FILL, Fit::BEGIN);
    column.set(Look::GAP, 6);
    if (teams) {
      side_counts_[side] = &UI::label(column, "", 15, side_color(side));
      UI::line(column, lerp(side_color(side), UI::BACK, 0.5), 2);
    }
    for (int index = side * half; index < (side + 1) * half; ++index) {
      SeatCard& card = column.add<SeatCard>({}, index);
      card.wanted.connect(this, [this, index] { session_.request_seat(index); });
      card.menu_wanted.connect(this, [this, index] { open_menu(index); });
      seats_.push_back(&card);
    }
  }
}

void RoomPage::show_observers() {
  const Room& room = session_.room();
  const RoomSummary summary = session_.summary();
  const bool watches = room.is_observer(session_.self_id());
  // The host may watch even where the rules keep other observers out.
  const bool allowed = room.rules.allow_observers || session_.is_host();
  show_line(*watching_,
            Text::format("观察 %d · 连接余 %d", summary.observers, summary.capacity - summary.players));
  watch_->set_text(watches ? "正在观察" : allowed ? "加入观察" : "观战已关闭");
  watch_->set_disabled(!waits() || watches || !allowed);

  // Holds what the rows below depend on, so that they are rebuilt only when it changes. The line
  // and the button above also depend on other things and are therefore set before the comparison.
  ObserverList list{.allowed = room.rules.allow_observers, .may_remove = waits() && session_.is_host()};
  for (const Seat& observer : room.observers) list.people.emplace_back(observer.peer, observer.name);
  if (shown_observers_ == list) return;
  shown_observers_ = list;
  observers_->free_children();
  UI::label(*observers_, "观察者", 17);
  if (room.observers.empty()) UI::notice(*observers_, list.allowed ? "目前无人观察" : "仅房主可观察");
  for (const Seat& observer : room.observers) {
    Row& row = UI::row(*observers_);
    Label& name = add_line(row, 15, UI::TEXT);
    name.expand(true, false);
    show_line(name, player_title(observer, observer.peer == session_.self_id()));
    // The host cannot be removed from his own room. The peer is captured by value, as the button
    // outlives this reference into the room.
    if (list.may_remove && observer.peer != HOST)
      UI::button(row, "移出", [this, peer = observer.peer] { session_.kick_player(peer); });
  }
}

void RoomPage::show_footer() {
  const Seat* seat = own_seat();
  ready_->set_visible(seat);
  ready_->set_text(seat && seat->ready ? "取消准备" : "准备");
  // Getting ready needs synced vehicles, but a player who is ready can take it back even when they
  // are not.
  ready_->set_disabled(!waits() || !seat || !(seat->synced || seat->ready));
  // Only the host is told what stands against a start. The same text becomes the tooltip of the
  // disabled button.
  const std::string problem = session_.is_host() ? session_.start_problem() : "";
  start_->set_disabled(!waits() || !session_.is_host() || !problem.empty());
  start_->set_tooltip(problem);
  show_line(*hint_, hint());
}

std::string RoomPage::hint() const {
  // The first thing that applies is shown: the phase of the room, then what the player has to do
  // himself, and only after that what keeps the whole room from starting. A host who only watches
  // sees that problem at once.
  if (!waits()) return ROOM_STATES[session_.room().phase];
  const Seat* seat = own_seat();
  const std::string problem = session_.is_host() ? session_.start_problem() : "";
  if (!seat) return problem.empty() ? "观察者 · 可点选空位参战" : problem;
  if (!seat->synced) return "选择并同步出战载具后即可准备。";
  if (!seat->ready) return "载具已就绪，可以准备。";
  if (!problem.empty()) return problem;
  return session_.is_host() ? "已准备，可以开始战斗。" : "已准备，等待房主开始。";
}

// ---- The player's vehicles

void RoomPage::add_vehicle(Node& parent, int sortie) {
  Panel& panel = UI::panel(parent);
  Column& card = UI::column(panel);
  Row& head = UI::row(card);
  UI::label(head, sortie == 0 ? "首发载具" : "备用载具", 14, UI::MUTED);
  UI::spacer(head);
  Button& change = UI::button(head, "", [this, sortie] { choose_vehicle(sortie); });
  Row& row = UI::row(card);
  row.set(Look::GAP, 12);
  PictureBox& picture = row.add<PictureBox>({}, nullptr, Scaling::COVER);
  picture.set_minimum_size(VEHICLE_PICTURE);
  Column& texts = UI::column(row);
  texts.set(Look::GAP, 2);
  texts.expand(true, false);
  texts.set_fit(Fit::FILL, Fit::CENTER);
  // Called for the sorties in order, so the position in vehicles_ is the sortie. The braces create
  // the name line before the state line, which puts it on top.
  vehicles_.push_back(
      {&panel, &change, &picture, &add_line(texts, 16, UI::TEXT), &add_line(texts, 14, UI::MUTED)});
}

void RoomPage::show_vehicles(bool forced) {
  const Seat* seat = own_seat();
  // Everything that the cards show apart from pictures is gathered here for the comparison. With 1
  // respawn there are 2 sorties, so two cards are visible; with 0 only the first.
  VehicleView view{
      .waits = waits(), .fights = seat != nullptr, .sorties = session_.room().rules.respawns + 1};
  for (int sortie = 0; sortie < LobbyGarage::SORTIES; ++sortie) {
    const ListedVehicle* vehicle = lobby_.garage().chosen(sortie);
    view.ids.push_back(vehicle ? vehicle->entry.id : 0);
  }
  if (seat) {
    view.published = seat->vehicles;
    view.synced = seat->synced;
  }
  if (!forced && shown_vehicles_ == view) return;
  // Stored before the cards are drawn, because show_vehicle() reads the published choices from it.
  shown_vehicles_ = view;
  vehicles_title_->set_visible(view.fights);
  for (int sortie = 0; sortie < LobbyGarage::SORTIES; ++sortie) {
    vehicles_[sortie].panel->set_visible(view.fights && sortie < view.sorties);
    if (view.fights) show_vehicle(sortie);
  }
}

void RoomPage::show_vehicle(int sortie) {
  LobbyGarage& garage = lobby_.garage();
  const ListedVehicle* vehicle = garage.chosen(sortie);
  const VehicleCard& card = vehicles_[sortie];
  card.change->set_text(vehicle ? "更换" : "选车");
  card.change->set_disabled(!waits());
  if (vehicle)
    vehicle->show_on(*card.picture);
  else
    card.picture->set_texture(nullptr);
  show_line(*card.name, vehicle ? vehicle->entry.name : "未选车辆");
  card.state->set_visible(vehicle);
  if (!vehicle) return;

  garage.want_picture(*vehicle);
  const VehicleChoices& published = shown_vehicles_->published;
  // The seat may have published fewer vehicles than there are sorties. An empty hash is ruled out
  // as well: a vehicle that could not be packed also has one, and the two would pass for equal.
  const bool synced = std::size_t(sortie) < published.size() && !published[sortie].hash.empty() &&
                      published[sortie].hash == garage.hash(*vehicle);
  const std::string problem = garage.check(*vehicle)->problem;
  // A problem goes before the sync: a vehicle that is synced but not fit for battle shows the
  // warning.
  card.state->set(Look::TEXT, !problem.empty() ? UI::WARN : synced ? UI::GOOD : UI::MUTED);
  card.state->set_text(!problem.empty() ? "未达到出战条件" : synced ? "已同步" : "待同步");
  card.state->set_tooltip(problem);
}

void RoomPage::choose_vehicle(int sortie) {
  VehicleSearch& search = lobby_.open<VehicleSearch>(lobby_.garage(), sortie);
  search.chosen.connect(this, [this, sortie](int id) {
    // The choice has to be stored first, since choice() on the next line reads all sorties from
    // the garage.
    lobby_.garage().choose(sortie, id);
    session_.select_local(lobby_.garage().choice());
    show_vehicles(true);
    // Comes last, as it frees the search whose signal is being handled.
    lobby_.close_dialog();
  });
}

// ---- The menu of a seat

bool RoomPage::menu_open() const {
  return UI::menu_open(*menu_);
}

void RoomPage::close_menu() {
  UI::close_menu(*menu_);
}

void RoomPage::open_menu(int index) {
  using Change = Session::SeatChange;
  const Room& room = session_.room();
  const Seat& seat = room.seats[index];
  close_menu();
  menu_seat_ = index;
  // A copy, not a reference, so that act() can compare the seat as it was with the seat as it is.
  menu_holder_ = seat;
  menu_->clear_items();
  actions_.clear();
  const auto offer = [this](const std::string& text, UI::Action action) {
    // The number of an item is the index of its action, so both lists are cleared together and
    // grow together.
    menu_->add_item(text, int(actions_.size()));
    actions_.push_back(std::move(action));
  };
  const auto change = [&](const std::string& text, Change kind, int value = 0) {
    offer(text, [this, index, kind, value] { session_.manage(index, kind, value); });
  };
  switch (seat.holder) {
    case Seat::Holder::NOBODY:
      offer("换到此席", [this, index] { session_.request_seat(index); });
      change("添加 AI", Change::COMPUTER, STANDARD_DIFFICULTY);
      change("锁定席位", Change::LOCK);
      break;
    case Seat::Holder::LOCKED:
      // The same change locks and unlocks; only the text differs with the state of the seat.
      change("解锁席位", Change::LOCK);
      break;
    case Seat::Holder::COMPUTER:
      change("移除 AI", Change::REMOVE);
      for (int difficulty = 0; difficulty < int(std::size(DIFFICULTIES)); ++difficulty)
        change(Text::format("AI 难度 · %s", DIFFICULTIES[difficulty]), Change::DIFFICULTY, difficulty);
      break;
    case Seat::Holder::PLAYER:
      // The host's seat gets no such entry, but the moves below are offered for it too.
      if (seat.peer != HOST) change("移出房间", Change::KICK);
      break;
  }
  // Only a taken seat has someone to move, so for a free or locked one the loop ends before its
  // first round. Locked targets are left out, occupied ones are offered.
  for (int other = 0; seat.is_taken() && other < int(room.seats.size()); ++other) {
    if (other == index || room.seats[other].holder == Seat::Holder::LOCKED) continue;
    // In the text the seats count from 1. With 5 seats in a team, index 7 would belong to side 1
    // and be called seat 8.
    const std::string side =
        room.is_team_game() ? side_name(other / Room::TEAM_SEATS) + std::string(" ") : "";
    change(Text::format("移至%s席位 %d", side, other + 1), Change::MOVE, other);
  }
  const Button& button = seats_[index]->menu_button();
  if (!RunFacts::has("mobile")) return menu_->open_below(button);
  menu_source_->set_spoken_name(button.spoken_name());
  UI::show_standalone_menu(*menu_source_, *menu_);
}

void RoomPage::act(int item) {
  const std::vector<Seat>& seats = session_.room().seats;
  const auto place = [](const Seat& seat) {
    // Only who holds the seat counts, and the difficulty. If a player gets ready or changes
    // vehicles while the menu is open, the pick remains valid.
    return std::tie(seat.holder, seat.peer, seat.name, seat.difficulty);
  };
  // The size is tested first, as the room may have fewer seats now than when the menu was opened.
  const bool same = std::size_t(menu_seat_) < seats.size() && place(seats[menu_seat_]) == place(menu_holder_);
  if (!same) return session_.info("席位已更新，请重新选择。");
  // Runs a copy, because open_menu() clears actions_, and an action that is running must not be
  // destroyed with it.
  const UI::Action action = actions_[item];
  action();
}

}  // namespace tess
