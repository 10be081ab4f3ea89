/*
 * Lists the garage's vehicles whose names contain the search text and reports the chosen id. A new
 * search throws the rows away and builds them again with their buttons disabled. The slow check of
 * each vehicle is queued in unchecked_ and worked off by check_next(), at once and then frame by
 * frame, while pictures come in on their own through the garage's signal.
 */
#include "online/lobby/vehicle_search.hpp"

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr int LONGEST_SEARCH = 56;
constexpr std::size_t MOST_PICTURES = 12;  // that are drawn for one list
constexpr std::int64_t CHECKING = 8000;    // µs in a frame

}  // namespace

void VehicleSearch::ready() {
  Column& card = add_card(Text::format("选择出战载具 · %d", sortie_ + 1), {735, 543});
  TextField& search = card.add<TextField>("search");
  search.set_placeholder("搜索预设车辆或车间仓库");
  search.set_limit(LONGEST_SEARCH);
  search.set_clear_button(true);
  search.set_minimum_size({0, 44});
  search.changed.connect(this, &VehicleSearch::list);
  scroll_ = &UI::form_scroll(card);
  UI::fill(*scroll_);
  rows_ = &UI::column(*scroll_);
  // Connected before the first list(), which may already ask for pictures.
  garage_.picture_changed.connect(this, &VehicleSearch::show_picture);
  list("");
}

void VehicleSearch::list(const std::string& sought) {
  const std::string words = Text::lower(Text::trim(sought));
  // pictures_ and unchecked_ point into the rows freed here, so they must be emptied before
  // check_next() runs again.
  rows_->free_children();
  pictures_.clear();
  unchecked_.clear();
  scroll_->set_offset({0, 0});
  // Blank input is trimmed to nothing, which find() meets in any name, so the whole garage is
  // listed.
  for (const ListedVehicle& vehicle : garage_.vehicles())
    if (Text::lower(vehicle.entry.name).find(words) != std::string::npos) add_vehicle(vehicle);
  if (rows_->children().empty()) UI::notice(*rows_, "未找到匹配车辆。").set_align(Align::CENTER);
  check_next();
}

void VehicleSearch::add_vehicle(const ListedVehicle& vehicle) {
  const VehicleLine line = add_vehicle_line(*rows_, vehicle);
  // The new row is already counted here, so rows 1 to 12 may ask for a picture.
  if (!vehicle.has_picture() && rows_->children().size() <= MOST_PICTURES) {
    pictures_[vehicle.entry.id] = &line.picture;
    garage_.want_picture(vehicle);
  }
  Label& about = UI::notice(line.texts, "");
  about.set_wrap(Wrap::WORDS_FIRST, 2);
  about.set_ellipsis(true);
  about.set_touch(Touch::PASS);  // it has a tooltip
  Button& choose = UI::button(line.row, "选用", [this, id = vehicle.entry.id] { chosen.emit(id); });
  choose.set_spoken_name(vehicle.entry.name);
  choose.set_minimum_size({88, 44});
  choose.set_fit(Fit::FILL, Fit::CENTER);
  choose.set_disabled(true);
  // Compares addresses, so it marks the very entry that the garage holds for this sortie.
  if (garage_.chosen(sortie_) == &vehicle) UI::prominent(choose);
  unchecked_.push_back({vehicle, about, choose});
}

void VehicleSearch::check_next() {
  // The time is tested between vehicles, so the last one may overrun: at 3000 µs each, checks
  // start at 0, 3000 and 6000, and the rest wait for the next frame. An entry is popped after its
  // references have been used.
  for (const std::int64_t end = Clock::microseconds() + CHECKING;
       !unchecked_.empty() && Clock::microseconds() <= end; unchecked_.pop_front()) {
    const auto& [vehicle, about, choose] = unchecked_.front();
    const Shared<PreparedVehicle> prepared = garage_.check(vehicle);
    const bool fit = prepared->problem.empty();
    about.set_text(
        fit ? Text::replace(Formation::vehicle_text(prepared->entry, prepared->blueprint.get()), "\n", " · ")
            : prepared->problem);
    about.set(Look::TEXT, fit ? UI::MUTED : UI::WARN);
    about.set_tooltip(about.text());
    choose.set_disabled(!fit);
  }
}

void VehicleSearch::show_picture(int id) {
  const auto waiting = pictures_.find(id);
  const auto vehicle =
      std::ranges::find(garage_.vehicles(), id, [](const auto& one) { return one.entry.id; });
  // A picture may arrive for a vehicle that a newer search no longer lists; it is ignored.
  if (waiting == pictures_.end() || vehicle == garage_.vehicles().end()) return;
  waiting->second->set_texture(vehicle->picture);
}

}  // namespace tess
