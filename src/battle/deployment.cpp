/*
 * Runs the page where the player fills line-up slots with vehicles, chooses a battlefield and
 * starts an encounter or a free drive. The stored slots, listed vehicles and AI pool are loaded
 * and cleaned first, since the page is drawn from them. Slots and pool hold vehicle ids, which
 * find turns into entries of vehicles_. Pickers, free drive and battle preparation lie over the
 * page as one overlay at a time and report back through signals. start checks and saves the
 * line-up, then locks the page while the battle is prepared.
 */
#include "battle/deployment.hpp"

#include <algorithm>

#include "battle/battle_ui.hpp"
#include "battle/map_selection.hpp"
#include "battle/preparation.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"

namespace tess {

namespace {

constexpr double WIDTH = 1070, BACKGROUND_SHADE = 0.72;
constexpr const char* CANNOT_SAVE = "无法保存备战编队，请检查存档目录。";

}  // namespace

// The order matters: both clean-up steps look ids up in the list that list_vehicles fills, and
// build draws the cleaned slots. The message about lost vehicles has to wait for build, which
// makes the status line it is written to.
void Deployment::ready() {
  BattleUi::cover(add<Layer>("background", UI::BACKGROUND), BACKGROUND_SHADE, BattleUi::backdrop());
  list_vehicles();
  prune_ai_pool();
  const bool lost = empty_lost_slots();
  build();
  if (lost) say("已清空被删除的载具槽位，请为该槽位重新选择车辆。");
  // Goes through the same checks as a click on the battle button, so an incomplete line-up ends in
  // a message here too.
  if (prepare_again) call_later(this, &Deployment::start);
}

// Steps back one level: an open overlay closes first, and the page itself is left on the next
// call. During preparation it does nothing, so Escape can't close the overlay that does the work.
void Deployment::go_back() {
  if (preparing_) return;
  if (overlay_)
    close_overlay();
  else
    back_requested.emit();
}

void Deployment::late_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  go_back();
}

// ---- Vehicles

void Deployment::list_vehicles() {
  line_up_ = formation_.load_slots(Samples::catalog());
  vehicles_ = listed_vehicles();
  if (!thumbnails) return;
  thumbnails->produced.connect(this, &Deployment::take_picture);
  for (const ListedVehicle& vehicle : vehicles_)
    if (!vehicle.has_picture()) thumbnails->request(vehicle.entry);
}

// Pictures arrive one by one after the page is built, perhaps while a list lies open. So the
// picture is stored for later cards and also handed to that list. An id that isn't listed is
// ignored.
void Deployment::take_picture(int id, const TextureRef& picture) {
  const auto vehicle = std::ranges::find(vehicles_, id, [](auto& listed) { return listed.entry.id; });
  if (vehicle == vehicles_.end()) return;
  vehicle->picture = picture;
  if (auto* list = dynamic_cast<VehicleList*>(overlay_.get())) list->show_picture(id, picture);
  if (cards_ && !preparing_) show_cards();
}

// Null for an id that isn't listed. The pointer leads into vehicles_, so it holds only until that
// vector is refilled.
const ListedVehicle* Deployment::find(int id) const {
  const auto vehicle = std::ranges::find(vehicles_, id, [](auto& listed) { return listed.entry.id; });
  return vehicle == vehicles_.end() ? nullptr : &*vehicle;
}

void Deployment::prune_ai_pool() {
  ai_pool_ = Formation::load_ai_pool();
  const auto lost = std::erase_if(ai_pool_, [this](int id) { return id <= 0 || !find(id); });
  if (lost > 0) (void)Formation::save_ai_pool(ai_pool_);  // else the next visit tries again
}

// Id 0 marks a slot that is empty on purpose; it is skipped and doesn't count as lost.
bool Deployment::empty_lost_slots() {
  bool lost = false;
  for (int& id : line_up_) {
    if (id == 0 || find(id)) continue;
    id = 0;
    lost = true;
  }
  if (lost) (void)Formation::save_slots(line_up_);
  return lost;
}

// ---- The page

void Deployment::build() {
  Column& card = UI::centered_card(UI::root(*this), WIDTH);
  add_header(card);
  cards_ = &UI::row(card);
  cards_->set(Look::GAP, 12);
  show_cards();
  status_ = &UI::notice(card, "", UI::WARN);
  add_footer(card);
  if (!battlefield_) return;
  // The null entry stands for the random battlefield, the first option in the footer, so that both
  // lists share their indices.
  std::vector<const BattleMaps::Entry*> choices{nullptr};
  choices.insert(choices.end(), maps_.begin(), maps_.end());
  BattleUi::map_detail(card, *battlefield_, std::move(choices));
}

void Deployment::add_header(Node& parent) {
  Row& header = UI::row(parent);
  Column& titles = UI::column(header);
  titles.set(Look::GAP, 2);
  UI::label(titles, "战斗编组", 26);
  UI::label(titles, "离线遭遇战　3v3 或四人混战", 15, UI::MUTED);
  UI::spacer(header);
  Button& back = UI::with_icon(UI::button(header, "返回主菜单", [this] { back_requested.emit(); }), "back");
  back.set_fit(Fit::FILL, Fit::CENTER);
}

// While there are no battles, a drive is what leads on.
void Deployment::add_footer(Node& parent) {
  // Without an encounter screen neither battlefield_ nor start_button_ is set. Code that uses them
  // tests for that: build then leaves out the map details, and start returns at once.
  const bool battles = bool(Screens::encounter);
  Row& footer = UI::row(parent);
  const auto add_drive = [&]() -> Button& {
    return UI::button(footer, "自由驾驶", [this] { open_free_drive(); });
  };
  if (battles) UI::quiet(add_drive());
  ai_pool_button_ = &UI::button(footer, "", [this] { pick_ai_pool(); });
  name_ai_pool();
  UI::spacer(footer);
  if (battles) {
    std::vector<std::string> names{"随机战场"};
    for (const BattleMaps::Entry* map : maps_) names.push_back(map->name);
    battlefield_ = &UI::options(footer, names, 0, {});
    battlefield_->set_spoken_name("战场");
    battlefield_->set_minimum_size({160, 44});
  }
  Button& leads_on = battles ? UI::button(footer, "遭遇战", [this] { start(); }) : add_drive();
  UI::prominent(UI::with_icon(leads_on, "battle")).set_minimum_size({152, 44});
  leads_on.grab_focus();
  if (battles) start_button_ = &leads_on;
}

// Rebuilds the whole row from line_up_, so it must follow a change of slots or pictures. A missing
// picture is fetched here just for vehicles in the line-up.
void Deployment::show_cards() {
  cards_->free_children();
  for (ListedVehicle& vehicle : vehicles_)
    if (!vehicle.picture && std::ranges::count(line_up_, vehicle.entry.id))
      vehicle.picture = BattleUi::vehicle_picture(vehicle.entry);
  for (int slot = 0; slot < Formation::SLOTS; ++slot) {
    BattleUi::VehicleCard card{.slot = slot, .state = "空槽位", .action = "选择载具"};
    // The card points into this object, so it is declared outside the branch to outlive the
    // building of the button.
    Shared<PreparedVehicle> prepared;
    if (const auto* vehicle = find(line_up_[slot])) {
      prepared = formation_.prepare(vehicle->entry);
      card.entry = &prepared->entry;
      card.blueprint = prepared->blueprint.get();
      card.picture = vehicle->picture;
      card.ready = prepared->problem.empty();
      card.state = card.ready ? "可出击" : "需调整";
      card.action = "更换载具";
    }
    Button& button = BattleUi::vehicle_card(*cards_, card, [this, slot] { pick_vehicle(slot); });
    if (prepared) button.set_tooltip(prepared->problem);
  }
}

void Deployment::name_ai_pool() {
  ai_pool_button_->set_text(ai_pool_.empty() ? "AI 车辆池" : Text::format("AI 车辆池 +%d", ai_pool_.size()));
}

void Deployment::say(std::string_view line) {
  status_->set_text(line);
}

// ---- What lies over it

template <class T, class... Args>
T& Deployment::open(Args&&... args) {
  close_overlay();
  auto& overlay = add<T>({}, std::forward<Args>(args)...);
  overlay_ = overlay;
  return overlay;
}

void Deployment::close_overlay() {
  if (overlay_) overlay_->free();
  overlay_ = nullptr;
}

void Deployment::pick_vehicle(int slot) {
  VehiclePicker& picker = open<VehiclePicker>(vehicles_, slot, line_up_[slot]);
  picker.dismissed.connect(this, &Deployment::close_overlay);
  picker.chosen.connect(this, [this, slot](int id) { choose_vehicle(slot, id); });
}

// The page takes the choice even if saving fails; the status line then shows the file error
// instead of the vehicle's own problem. A vehicle without a problem clears the line. The id must
// be a listed one, as the result of find isn't tested.
void Deployment::choose_vehicle(int slot, int id) {
  line_up_[slot] = id;
  close_overlay();
  show_cards();
  const FileError error = Formation::save_slots(line_up_);
  say(error == FileError::NONE ? formation_.prepare(find(id)->entry)->problem
                               : UI::unwritten(error, CANNOT_SAVE));
}

void Deployment::pick_ai_pool() {
  AiPoolPicker& picker = open<AiPoolPicker>(vehicles_, formation_, ai_pool_);
  picker.dismissed.connect(this, &Deployment::close_overlay);
  picker.changed.connect(this, &Deployment::name_ai_pool);
}

void Deployment::open_free_drive() {
  std::vector<StoredVehicle> choice;
  for (const ListedVehicle& vehicle : vehicles_) choice.push_back(vehicle.entry);
  auto selection = std::make_unique<MapSelection>(std::move(choice));
  selection->return_label = "返回战前装备";
  // Option 0 is left out because chosen_map would draw a random map and preselect it.
  if (battlefield_ && battlefield_->selected() > 0) selection->first_map = chosen_map()->id;
  for (const int id : line_up_)
    if (selection->first_vehicle == 0) selection->first_vehicle = id;
  selection->drive_requested.connect(this, [this](const Dict& design, int side, const std::string& map) {
    drive_requested.emit(design, side, map);
  });
  selection->dismissed.connect(this, &Deployment::close_overlay);
  close_overlay();
  overlay_ = add(std::move(selection));
}

// ---- Into battle

void Deployment::start() {
  if (preparing_ || !start_button_) return;
  Formation::Vehicles line_up = checked_line_up();
  if (line_up.empty()) return;
  // A line-up that can't be saved stops the start, before anything is locked.
  if (const FileError error = Formation::save_slots(line_up_); error != FileError::NONE)
    return say(UI::unwritten(error, CANNOT_SAVE));
  // Asked once and kept, since with the random option another call may give a different map.
  const BattleMaps::Entry* map = chosen_map();
  if (!map) return;
  preparing_ = true;
  start_button_->set_disabled(true);

  std::vector<StoredVehicle> candidates;
  for (const ListedVehicle& vehicle : vehicles_)
    if (!vehicle.archived()) candidates.push_back(vehicle.entry);
  // Archived vehicles take part just when the pool names them. A pool vehicle that isn't archived
  // is in the list twice. prune_ai_pool has dropped the ids that find doesn't know.
  for (const int id : ai_pool_) candidates.push_back(find(id)->entry);
  BattlePreparation& preparation =
      open<BattlePreparation>(formation_, *map, std::move(line_up), std::move(candidates));
  preparation.finished.connect(this, [this](const EncounterPlanRef& plan, const LoadedMap& loaded) {
    match_requested.emit(plan, loaded);
  });
  // Failure unlocks the page for another try; after success preparing_ stays set.
  preparation.failed.connect(this, [this](const std::string& message) {
    preparing_ = false;
    start_button_->set_disabled(false);
    close_overlay();
    say(message);
  });
}

// An empty result means that a slot failed and its message is already on the page. It stops at the
// first such slot, counted from 1 for the player: slot 0 appears as 01.
Formation::Vehicles Deployment::checked_line_up() {
  Formation::Vehicles line_up;
  for (int slot = 0; slot < Formation::SLOTS; ++slot) {
    const auto* vehicle = find(line_up_[slot]);
    if (!vehicle) return say(Text::format("请选择槽位 %02d 的载具。", slot + 1)), Formation::Vehicles();
    Shared<PreparedVehicle> prepared = formation_.prepare(vehicle->entry);
    if (!prepared->problem.empty())
      return say(Text::format("槽位 %02d · %s", slot + 1, prepared->problem)), Formation::Vehicles();
    line_up.push_back(std::move(prepared));
  }
  return line_up;
}

const BattleMaps::Entry* Deployment::chosen_map() const {
  if (maps_.empty()) return nullptr;
  const int chosen = battlefield_->selected();
  // The random option shifts the maps by one: option 2 is maps_[1], and option 0 draws anew on
  // each call.
  return maps_[chosen > 0 ? chosen - 1 : Random::common().whole(0, std::ssize(maps_) - 1)];
}

}  // namespace tess
