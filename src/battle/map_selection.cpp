/*
 * Builds the setup sheet for a free drive and turns three pickers into one request. ready()
 * creates the controls from top to bottom and only then calls show_map(), which writes to nearly
 * all of them. A new choice of map runs show_map() again; vehicle and side are merely read when
 * drive() emits. Nothing here closes the sheet: it reports through its signals and leaves the rest
 * to the listener.
 */
#include "battle/map_selection.hpp"

#include "battle/battle_ui.hpp"
#include "engine/core/text.hpp"
#include "maps/battle_maps.hpp"
#include "sharing/library.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "world/objective.hpp"

namespace tess {

namespace {

constexpr double WIDTH = 900;
constexpr Vec2 PICTURE{635, 378}, MINIMAP{244, 244};  // at least
constexpr const char* MAP_IDS[] = {"town", "frontline", "city"};

// The dark field carries the minimum size and the picture fills it, so the layout holds its place
// before a texture is set, and the field shows wherever FIT leaves a margin.
PictureBox& add_picture(Node& parent, const Vec2& size, Scaling scaling) {
  ColorRect& field = parent.add<ColorRect>({}, rgb(0x0e1011));
  field.set_minimum_size(size);
  field.expand(true, false);
  PictureBox& picture = field.add<PictureBox>({}, nullptr, scaling);
  picture.fill_parent();
  return picture;
}

}  // namespace

MapSelection::MapSelection(std::vector<StoredVehicle> vehicles) : vehicles_(std::move(vehicles)) {}

void MapSelection::ready() {
  ScreenFrame& frame = UI::root(*this, UI::SHEET);
  UI::shade(frame, 0.86);
  Column& card = UI::centered_card(frame, WIDTH);
  add_header(card);
  UI::line(card);
  add_map(card);
  add_choices(card);
  // Must follow add_map() and add_choices(), since it writes to the pictures, labels and side
  // picker that they create.
  show_map();
  maps_->grab_focus();
}

void MapSelection::add_header(Node& parent) {
  Row& header = UI::row(parent);
  std::vector<std::string> names;
  for (const char* id : MAP_IDS) names.push_back(BattleMaps::find(id)->name);
  // Compares text, not pointers, because first_map is a std::string. An empty or unknown id falls
  // back to the first map.
  const auto* first = std::ranges::find(MAP_IDS, first_map);
  maps_ = &UI::options(header, names, first == std::end(MAP_IDS) ? 0 : int(first - MAP_IDS),
                       [this](int) { show_map(); });
  maps_->set_spoken_name("战场");
  maps_->set_minimum_size({184, 44});
  UI::spacer(header);
  UI::with_icon(UI::button(header, return_label, [this] { dismissed.emit(); }), "back");
}

void MapSelection::add_map(Node& parent) {
  Row& row = UI::row(parent);
  row.set(Look::GAP, 12);
  picture_ = &add_picture(row, PICTURE, Scaling::COVER);

  Column& facts = UI::column(row);
  facts.set_minimum_size({246, 0});
  minimap_ = &add_picture(facts, MINIMAP, Scaling::FIT);
  size_ = &UI::label(facts, "", 15);
  objective_ = &UI::label(facts, "", 14, UI::MUTED);
  description_ = &UI::notice(facts, "");
}

void MapSelection::add_choices(Node& parent) {
  Row& row = UI::row(parent);
  std::vector<std::string> names;
  for (const StoredVehicle& vehicle : vehicles_) names.push_back(vehicle.name);
  const auto first =
      std::ranges::find(vehicles_, first_vehicle, [](const StoredVehicle& vehicle) { return vehicle.id; });
  // An empty list gives -1, no selection; otherwise the first vehicle stands until first_vehicle
  // is found below.
  choice_ = &UI::options(row, names, vehicles_.empty() ? -1 : 0, {});
  if (first != vehicles_.end()) choice_->select(int(first - vehicles_.begin()));
  choice_->set_spoken_name("车辆");
  choice_->set_minimum_size({184, 44});
  // Two blank entries hold the places for sides 0 and 1; show_map() gives them the names of the
  // current map.
  sides_ = &UI::options(row, {"", ""}, 0, {});
  sides_->set_spoken_name("出生点");
  sides_->set_minimum_size({145, 44});
  UI::spacer(row);
  // drive() indexes vehicles_ without a check, so the button has to stay disabled when there are
  // none.
  UI::prominent(UI::button(row, "自由驾驶", [this] { drive(); })).set_disabled(vehicles_.empty());
}

void MapSelection::show_map() {
  const BattleMaps::Entry& map = *BattleMaps::find(MAP_IDS[maps_->selected()]);
  picture_->set_texture(BattleUi::map_preview(map));
  minimap_->set_texture(BattleUi::minimap(map));
  size_->set_text(Text::format("%s · %s", map.number, map.span));
  objective_->set_text(Text::format("%s点 · %s", OBJECTIVE_NAME, map.field));
  description_->set_text(map.description);
  description_->set_visible(!description_->text().empty());
  // Only the texts change, so the chosen side number survives a change of map.
  for (int side = 0; side < 2; ++side) sides_->set_entry_text(side, map.sides[side]);
}

void MapSelection::drive() {
  // Kept in a local because the signal passes the design by reference, which must stay valid until
  // the listeners return.
  const StoredVehicle vehicle = Library::whole(vehicles_[choice_->selected()]);
  drive_requested.emit(vehicle.design, sides_->selected(), MAP_IDS[maps_->selected()]);
}

void MapSelection::late_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  dismissed.emit();
}

}  // namespace tess
