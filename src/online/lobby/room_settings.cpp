/*
 * Builds the dialog for a room's rules in one of two shapes: a read-only summary for a guest, or a
 * form of two columns for the host and for whoever creates a room. The form keeps no edited copy
 * of the rules. Its controls leave setters behind, and settings() runs these over a copy of rules_
 * to get the values of the moment, both for the environment warning and for apply(). Both columns
 * must therefore stand before show_map() is called, because that ends in settings(), which reads
 * controls of both.
 */
#include "online/lobby/room_settings.hpp"

#include "battle/battle_ui.hpp"
#include "engine/core/text.hpp"
#include "world/objective.hpp"

namespace tess {

namespace {

constexpr int HIGHEST_PORT = 65535, MINUTE = 60;  // s
// Entry 0 stands for allow_observers being true; the summary, the picker and its setter rely on
// this order.
constexpr const char* WATCHING[] = {"自由观战", "仅房主可观察"};

// Puts the random entry in front, so a picker's index is the rule's value plus one: value 2 is
// entry 3, and entry 0 gives back -1.
template <class Names>
std::vector<std::string> with_chance(const char* chance, const Names& names) {
  std::vector<std::string> entries{chance};
  entries.insert(entries.end(), std::begin(names), std::end(names));
  return entries;
}

std::vector<std::string> map_names() {
  std::vector<std::string> names;
  for (const BattleMaps::Entry& map : BattleMaps::MAPS) names.emplace_back(map.name);
  return names;
}

}  // namespace

// A map id that find() does not know leaves the name blank. The random value is tested before the
// name tables are indexed, as it has no name there.
std::string room_summary_text(const RoomRules& rules) {
  const BattleMaps::Entry* map = BattleMaps::find(rules.map);
  const std::string objective = rules.battle.free_for_all      ? ""
                                : rules.battle.has_objective() ? Text::format(" · 争夺 %s 点", OBJECTIVE_NAME)
                                                               : " · 歼灭战";
  const char* weather =
      rules.weather == RANDOM_ENVIRONMENT ? "随机天气" : WEATHER_NAMES[WeatherKind(rules.weather)];
  const char* moment = rules.moment == RANDOM_ENVIRONMENT ? "随机时间" : TIME_NAMES[TimeOfDay(rules.moment)];
  return Text::format("%s · %s%s · %s · %s · %d 分钟", BattleMaps::MODES[rules.mode()], map ? map->name : "",
                      objective, weather, moment, int(rules.battle.duration()) / MINUTE);
}

// rules_ is initialised from creator_ and session_, so these must stay declared before it. The
// parameter has been moved from by then, which is why the member is tested.
RoomSettings::RoomSettings(OnlineLobby& lobby, std::optional<Creator> creator)
    : lobby_(lobby),
      session_(*lobby.session),
      creator_(std::move(creator)),
      rules_(creator_ ? OnlineProtocol::rules() : session_.room().rules) {}

void RoomSettings::ready() {
  Column& card = add_card(creator_ ? "创建房间" : "房间规则", {748, 640});
  // Returns before any control is made: the picker pointers stay null, so show_map(), settings()
  // and apply() must not run for a guest.
  if (!creator_ && !session_.is_host()) return show_rules(add_form(card));
  Row& columns = UI::row(add_form(card));
  columns.set(Look::GAP, 20);
  for (const auto add : {&RoomSettings::add_room, &RoomSettings::add_battle}) {
    Column& column = UI::column(columns);
    column.expand(true, false);
    column.set_fit(Fit::FILL, Fit::BEGIN);
    (this->*add)(column);
  }
  show_map();
  warning_ = &UI::notice(card, "", UI::WARN);
  warning_->set_visible(false);
  Button& lead = UI::button(card, creator_ ? "创建并进入" : "应用房间规则", [this] { apply(); });
  UI::prominent(lead).set_name("ApplyRoomSettings");
}

// ---- For guests and observers

void RoomSettings::show_rules(Column& card) {
  const BattleMaps::Entry* map = BattleMaps::find(rules_.map);
  if (!map) return;
  card.add<PictureBox>({}, BattleUi::map_preview(*map), Scaling::COVER).set_minimum_size({0, 425});
  UI::notice(card, room_summary_text(rules_), UI::ACCENT);
  UI::notice(card, map->description, UI::TEXT);
  // Respawns do not count the first sortie: 2 respawns are shown as 3.
  UI::notice(card, Text::format("出击 %d 次（含首发） · %s · %s", rules_.respawns + 1,
                                START_OPTIONS[rules_.start], WATCHING[rules_.allow_observers ? 0 : 1]));
}

// ---- For the host

void RoomSettings::add_room(Node& parent) {
  TextField& name = LobbyForm::text_field(parent, "房间名称", rules_.name, OnlineProtocol::LONGEST_ROOM);
  // The setter holds a reference to the control and reads it when settings() runs, so it must not
  // be called once the control is gone.
  sets([&name](RoomRules& rules) { rules.name = name.text(); });
  TextField& password = LobbyForm::password_field(parent, "房间密码（可选）", rules_.password);
  sets([&password](RoomRules& rules) { rules.password = password.text(); });

  const bool has_directory = session_.directory();
  // A new room starts unlisted, whatever the session wants. Without a directory the tick starts
  // off and is disabled.
  listed_ = &LobbyForm::tick(parent, "公开房间", has_directory && !creator_ && session_.wants_listing());
  listed_->set_disabled(!has_directory);
  if (has_directory) {
    Label& about = UI::notice(parent, "在房间列表显示房间名和房主昵称。");
    // The signal covers later toggles; the first state has to be set by hand.
    about.set_visible(listed_->on());
    listed_->toggled.connect(&about, &Label::set_visible);
  }
  Button& is_public = LobbyForm::tick(parent, "允许局域网发现", rules_.is_public);
  sets([&is_public](RoomRules& rules) { rules.is_public = is_public.on(); });
  // Stays null when an existing room is changed; apply() reads it in the creating branch alone.
  if (creator_)
    port_ = &LobbyForm::number_field(parent, "监听 UDP 端口", OnlineProtocol::DEFAULT_PORT, 1, HIGHEST_PORT);
  OptionPicker& start = LobbyForm::choice(parent, "开始条件", UI::texts(START_OPTIONS), rules_.start);
  sets([&start](RoomRules& rules) { rules.start = start.selected(); });
  OptionPicker& watching =
      LobbyForm::choice(parent, "观战权限", UI::texts(WATCHING), rules_.allow_observers ? 0 : 1);
  sets([&watching](RoomRules& rules) { rules.allow_observers = watching.selected() == 0; });
}

void RoomSettings::add_battle(Node& parent) {
  // show_mode() goes first, because the check reads the points picker that it may have changed.
  mode_ = &LobbyForm::choice(parent, "战斗模式", UI::texts(BattleMaps::MODES), rules_.mode(), [this](int) {
    show_mode();
    check_environment();
  });
  sets([this](RoomRules& rules) { rules.battle.free_for_all = mode_->selected() == FREE_FOR_ALL; });
  std::vector<const BattleMaps::Entry*> maps;
  for (const BattleMaps::Entry& map : BattleMaps::MAPS) maps.push_back(&map);
  // maps is filled in the order of MAPS, so this position also fits map_names() and the lookup in
  // map().
  const auto at = std::ranges::find(maps, std::string_view(rules_.map), &BattleMaps::Entry::id);
  map_ = &LobbyForm::choice(parent, "战场", map_names(), int(at - maps.begin()), [this](int) { show_map(); });
  map_->set_name("RoomMap");
  sets([this](RoomRules& rules) { rules.map = map().id; });
  BattleUi::map_detail(parent, *map_, maps, true);

  Row& environment = UI::row(parent);
  weather_ = &LobbyForm::choice(environment, "天气", with_chance("随机天气", WEATHER_NAMES),
                                rules_.weather + 1, [this](int) { check_environment(); });
  weather_->set_name("RoomWeather");
  sets([this](RoomRules& rules) { rules.weather = weather_->selected() - 1; });
  OptionPicker& moment =
      LobbyForm::choice(environment, "战场时间", with_chance("随机时间", TIME_NAMES), rules_.moment + 1);
  moment.set_name("RoomMoment");
  sets([&moment](RoomRules& rules) { rules.moment = moment.selected() - 1; });
  environment_ = &UI::notice(parent, "", UI::WARN);

  points_ =
      &LobbyForm::choice(parent, "有效据点", {"0 · 歼灭战", "1 · 争夺据点"}, rules_.battle.has_objective());
  sets([this](RoomRules& rules) { rules.battle.capture_enabled = points_->selected() > 0; });
  Row& numbers = UI::row(parent);
  NumberField& minutes =
      LobbyForm::number_field(numbers, "单局分钟数", int(rules_.battle.duration()) / MINUTE,
                              RoomRules::SHORTEST_BATTLE / MINUTE, RoomRules::LONGEST_BATTLE / MINUTE);
  // Shown in minutes but kept in seconds: 15 becomes 900.
  sets([&minutes](RoomRules& rules) { rules.battle.time_limit = minutes.value() * MINUTE; });
  // Counts the first sortie too, so 1 is the lowest entry and stands for no respawns.
  NumberField& sorties = LobbyForm::number_field(numbers, "出击次数（含首发）", rules_.respawns + 1, 1,
                                                 OnlineProtocol::MAX_SORTIES);
  sets([&sorties](RoomRules& rules) { rules.respawns = int(sorties.value()) - 1; });
}

const BattleMaps::Entry& RoomSettings::map() const {
  return BattleMaps::MAPS[map_->selected()];
}

// What the chosen map does not offer cannot be chosen. What was chosen before stays: the player changes it.
void RoomSettings::show_map() {
  // Starts at 1 because entry 0, the random weather, is not tied to the map. With a weather_count
  // of 2, entries 1 and 2 can be chosen and later ones cannot.
  for (int entry = 1; entry <= int(WEATHER_NAMES.size()); ++entry)
    weather_->set_entry_disabled(entry, entry > map().weather_count);
  points_->set_entry_disabled(1, map().points == 0);
  // Disabling the entry does not replace a choice already made, so it is moved to 0 here.
  if (map().points == 0) points_->select(0);
  points_->set_disabled(mode_->selected() == FREE_FOR_ALL);
  check_environment();
}

// Unlike a change of map, a change of mode resets the points: free for all selects 0 and locks the
// picker, while a team mode selects 1 on a map with one point.
void RoomSettings::show_mode() {
  const bool alone = mode_->selected() == FREE_FOR_ALL;
  points_->select(alone ? 0 : map().points);
  points_->set_disabled(alone);
}

// Checks the whole form as it stands, not just the control that changed; an empty answer hides the
// notice.
void RoomSettings::check_environment() {
  environment_->set_text(OnlineProtocol::environment_problem(settings()));
  environment_->set_visible(!environment_->text().empty());
}

// ---- Into force

Dict RoomSettings::settings() const {
  // Fields without a control keep their value from rules_, which itself is not changed.
  RoomRules rules = rules_;
  for (const auto& set : setters_) set(rules);
  Dict settings = OnlineProtocol::published(rules);
  settings.merge({{"password", rules.password}, {"directory", listed_->on()}});
  return settings;
}

// On failure the dialog stays open with its entries and shows the session's notice.
void RoomSettings::apply() {
  const bool done =
      creator_ ? session_.create(settings(), creator_->player, int(port_->value()), lobby_.garage().choice())
               : session_.configure(settings());
  if (done) return dismissed.emit();
  warning_->set_text(session_.notice());
  warning_->set_visible(true);
}

}  // namespace tess
