/*
 * Builds two lists of vehicles on a card over the darkened screen: one picks a vehicle for a slot,
 * the other switches archived vehicles into and out of a pool. Both keep only a reference to the
 * vehicles passed in, so that vector has to outlive the list. ready() makes the card, then the
 * scrolling rows, then a line for each vehicle shown; add_line() notes the picture box by id, so
 * that show_picture() can fill it later. Choices go out as signals, and a changed pool is
 * announced only after it was saved.
 */
#include "battle/vehicle_lists.hpp"

#include <algorithm>

#include "audio/game_audio.hpp"
#include "battle/battle_ui.hpp"
#include "engine/core/text.hpp"
#include "sharing/library.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

constexpr double WIDTH = 740, SHADE = 0.89;
constexpr double BAR = 42, MOST_HEIGHT = 510, MOST_SHARE = 0.72;  // of the list
constexpr Vec2 PICTURE{128, 72};

}  // namespace

std::vector<ListedVehicle> listed_vehicles() {
  std::vector<ListedVehicle> vehicles;
  for (StoredVehicle& entry : Library::list()) vehicles.push_back({std::move(entry)});
  for (StoredVehicle& entry : Samples::catalog()) {
    // Without data behind it the path is dropped, so has_picture() answers false instead of
    // promising a file that isn't there.
    if (!Files::has_data(entry.picture)) entry.picture.clear();
    vehicles.push_back({std::move(entry)});
  }
  return vehicles;
}

// A texture goes before the file; with neither, the box is handed an empty path.
void ListedVehicle::show_on(PictureBox& box) const {
  if (picture)
    box.set_texture(picture);
  else
    box.set_file(entry.picture);
}

VehicleLine add_vehicle_line(Node& rows, const ListedVehicle& vehicle) {
  Row& row = UI::row(UI::panel(rows));
  row.set(Look::GAP, 14);
  PictureBox& picture = row.add<PictureBox>({}, nullptr, Scaling::COVER);
  picture.set_minimum_size(PICTURE);
  vehicle.show_on(picture);
  Column& texts = UI::column(row);
  texts.expand(true, false);
  texts.set_fit(Fit::FILL, Fit::CENTER);
  UI::label(texts, vehicle.entry.name, 17).set_ellipsis(true);
  return {row, picture, texts};
}

// ---- What both lists have

Column& VehicleList::add_card(std::string_view title) {
  ScreenFrame& frame = UI::root(*this, UI::DIALOG);
  UI::shade(frame, SHADE);
  Column& card = UI::centered_card(frame, WIDTH);
  Row& header = UI::row(card);
  UI::label(header, title, 22);
  UI::spacer(header);
  UI::with_icon(UI::button(header, "返回", [this] { dismissed.emit(); }), "back");
  return card;
}

Column& VehicleList::add_rows(Node& card) {
  Scroll& list = UI::form_scroll(card, BAR);
  // The smaller limit wins: a safe height of 600 gives 0.72 × 600 = 432, one of 800 would give 576
  // and is held to 510.
  list.set_minimum_size({0, std::min(MOST_HEIGHT, MOST_SHARE * UI::safe_rect().size().y)});
  Column& rows = UI::column(list);
  rows.set(Look::GAP, 8);
  return rows;
}

VehicleLine VehicleList::add_line(Node& rows, const ListedVehicle& vehicle) {
  const VehicleLine line = add_vehicle_line(rows, vehicle);
  pictures_[vehicle.entry.id] = &line.picture;
  return line;
}

// Ids without a line are passed over, as the game's own are in the pool list, which shows archived
// vehicles only.
void VehicleList::show_picture(int id, const TextureRef& picture) {
  if (const auto shown = pictures_.find(id); shown != pictures_.end()) shown->second->set_texture(picture);
}

// ---- For the player

VehiclePicker::VehiclePicker(const std::vector<ListedVehicle>& vehicles, int slot, int current)
    : VehicleList(vehicles), slot_(slot), current_(current) {}

void VehiclePicker::ready() {
  // Slots count from 0, the title from 1: slot 0 reads 01.
  Column& rows = add_rows(add_card(Text::format("更换载具  %02d", slot_ + 1)));
  for (const ListedVehicle& vehicle : vehicles_) {
    const VehicleLine line = add_line(rows, vehicle);
    UI::label(line.texts, vehicle.archived() ? "车辆仓库" : "游戏预设", 14, UI::MUTED);
    Button& choose = UI::button(line.row, "选择", [this, id = vehicle.entry.id] { chosen.emit(id); });
    choose.set_spoken_name(vehicle.entry.name);
    choose.set_minimum_size({96, 44});
    choose.set_fit(Fit::FILL, Fit::CENTER);
    if (vehicle.entry.id != current_) continue;
    UI::prominent(choose);
    rows.above<Scroll>()->show(line.row);
  }
}

// ---- For the computer

AiPoolPicker::AiPoolPicker(const std::vector<ListedVehicle>& vehicles, Formation& formation,
                           std::vector<int>& pool)
    : VehicleList(vehicles), formation_(formation), pool_(pool) {}

void AiPoolPicker::ready() {
  Column& card = add_card("AI 车辆池");
  UI::notice(card, "双方 AI 默认可使用游戏预设。勾选仓库车辆，将其加入随机出战和备车名单。");
  feedback_ = &UI::notice(card, "", UI::WARN);
  feedback_->set_visible(false);
  if (std::ranges::none_of(vehicles_, &ListedVehicle::archived)) {
    UI::notice(card, "车辆仓库为空。先在车间保存设计即可添加。", UI::TEXT);
    return;
  }
  Column& rows = add_rows(card);
  for (const ListedVehicle& vehicle : vehicles_)
    if (vehicle.archived()) add_vehicle(rows, vehicle);
}

void AiPoolPicker::add_vehicle(Node& rows, const ListedVehicle& vehicle) {
  const int id = vehicle.entry.id;
  const std::string problem = formation_.prepare(vehicle.entry)->problem;
  const bool joined = std::ranges::count(pool_, id) > 0;
  const VehicleLine line = add_line(rows, vehicle);
  UI::notice(line.texts, problem.empty() ? "可供 AI 使用" : problem, problem.empty() ? UI::MUTED : UI::WARN);

  Switch& joins = line.row.add<Switch>({}, "加入 AI");
  joins.set_spoken_name(vehicle.entry.name);
  joins.set_minimum_size({0, 44});
  joins.set_fit(Fit::FILL, Fit::CENTER);
  // Set before toggled is connected, so building the line cannot save the pool.
  joins.set_on(joined);
  // One that may not fight can be taken out, but not put in.
  joins.set_disabled(!problem.empty() && !joined);
  joins.toggled.connect(this, [this, &joins, id, fit = problem.empty()](bool on) {
    GameAudio::get().ui();
    const bool saved = change(id, on);
    // Back to what the pool still holds, since nothing was saved.
    if (!saved) joins.set_on(!on);
    if (saved && !on && !fit) joins.set_disabled(true);
  });
}

// Works on a copy and touches the shared pool only once the save has succeeded: with {3, 7},
// taking out 3 saves {7}, and a failure leaves {3, 7}.
bool AiPoolPicker::change(int id, bool joins) {
  std::vector<int> pool = pool_;
  if (joins)
    pool.push_back(id);
  else
    std::erase(pool, id);
  const FileError error = Formation::save_ai_pool(pool);
  // Also hides the message of an earlier failure once a save succeeds.
  feedback_->set_visible(error != FileError::NONE);
  if (error != FileError::NONE) {
    feedback_->set_text(UI::unwritten(error, "无法保存 AI 车辆池，请检查存档目录。"));
    return false;
  }
  // Assigned before the signal, so whoever hears it reads the new pool.
  pool_ = std::move(pool);
  changed.emit();
  return true;
}

}  // namespace tess
