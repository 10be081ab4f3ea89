/*
 * Shows stored designs, samples or the vehicles on the field as pages of cards, and acts on the
 * selected one. open_source fills entries_ and picks a selection, then draw_catalog rebuilds the
 * cards and starts draw_pictures, which fills in the thumbnails over time. deploy hands the chosen
 * design to build, a task that compiles it and puts it on the field at the place and heading set
 * on the map. The buttons for vehicles already there go through manage. Thumbnails are cached in
 * the range, not in the panel.
 */
#include "range/fleet_panel.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/files.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "range/test_range.hpp"
#include "sharing/library.hpp"
#include "ui/kit/screen_root.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/model/prototype.hpp"

namespace tess {

namespace {

constexpr int PER_PAGE = 4;
constexpr double PICTURE = 98;                     // its height on a card
// The workshop design has the id -1 in the list of own vehicles, so neither of these may be -1.
constexpr int RANDOM_SAMPLE = -2, NOTHING = -999;  // what may be selected besides a vehicle
constexpr std::string_view SOURCES[]{"我的车辆", "游戏样车", "场上车辆"};
constexpr PerKind<Fleet::Role, std::string_view> ROLES({"自己驾驶", "静态射击目标", "装甲实验目标"});

}  // namespace

// ---- Building

void FleetPanel::ready() {
  ScreenFrame& frame = UI::root(*this, UI::DIALOG);
  UI::shade(frame, 0.78);
  Column& card = UI::large_card(frame, {840, 640});
  Row& header = UI::row(card);
  UI::label(header, "试车场车辆", 25);
  UI::spacer(header);
  UI::with_icon(UI::button(header, "返回", [this] { dismissed.emit(); }), "back");
  Row& tabs = UI::row(card);
  // The loop counts through Source, so SOURCES and tabs_ must keep the order of that enum.
  for (int source = OWN; source <= FIELD; ++source) {
    tabs_[source] = &UI::button(tabs, SOURCES[source], [this, source] { open_source(Source(source)); });
    tabs_[source]->set_toggles(true);
  }
  Row& content = UI::row(card);
  content.expand(true, true);
  build_list(content);
  build_sidebar(content);
  // Must come last: it uses the cards, the map, both button columns and the notice, which the two
  // calls above create.
  open_source(SAMPLES);
}

void FleetPanel::build_list(Node& parent) {
  Column& left = UI::column(parent);
  left.expand(true, true);
  cards_ = &left.add<Grid>("Cards", 2);
  cards_->set(Look::GAP, 8);
  UI::spacer(left, true);
  Row& pages = UI::row(left);
  const auto turn = [this](int by) {
    // May step out of range for a moment; draw_catalog clamps it.
    page_ += by;
    draw_catalog();
  };
  previous_ = &UI::button(pages, "上一页", [turn] { turn(-1); });
  UI::spacer(pages);
  counter_ = &UI::label(pages, "", 14, UI::MUTED);
  UI::spacer(pages);
  next_ = &UI::button(pages, "下一页", [turn] { turn(1); });
}

void FleetPanel::build_sidebar(Node& parent) {
  Scroll& scroll = UI::form_scroll(parent);
  scroll.set_minimum_size({262, 0});
  scroll.set_fit(Fit::END, Fit::FILL);
  Column& side = UI::column(scroll);
  side.set_minimum_size({245, 0});

  Column& deploying = UI::column(side);
  deploying_ = &deploying;
  UI::label(deploying, "点击地图放置车辆", 15, UI::ACCENT);
  map_ = &deploying.add<DeploymentMap>("DeploymentMap");
  map_->cursor = range_.fleet.next_free_point();
  map_->placed.connect(this, [this](const Vec2&) { alert_->set_text("已选定部署位置。"); });
  heading_text_ = &UI::label(deploying, "朝向 0°", 14, UI::MUTED);
  Slider& heading = deploying.add<Slider>();
  heading.set_minimum_size({0, 30});
  heading.set_range(-180, 180, 5);
  heading.set_value(0);
  heading.changed.connect(this, [this](double angle) {
    heading_ = radians(angle);
    heading_text_->set_text(Text::format("朝向 %d°", int(std::lround(angle))));
    map_->yaw = heading_;
    map_->redraw();
  });
  UI::options(deploying, ROLES, role_, [this](int role) { role_ = role; });
  random_ = &UI::button(deploying, "切回随机抽选", [this] { choose(RANDOM_SAMPLE); });
  deploy_ = &UI::prominent(UI::button(deploying, "生成车辆", [this] { deploy(); }));

  Column& managing = UI::column(side);
  managing_ = &managing;
  UI::button(managing, "接管驾驶", [this] { manage(&FleetPanel::take_over); });
  UI::prominent(UI::button(managing, "进入来弹实验", [this] { manage(&FleetPanel::open_lab); }));
  UI::button(managing, "恢复此车辆", [this] { manage(&FleetPanel::restore); });
  UI::button(managing, "移除此车辆", [this] { manage(&FleetPanel::remove); });

  // Sits beside the two columns, not in either, so a message can be seen whichever of them is
  // visible.
  alert_ = &UI::notice(side, "", UI::WARN);
  alert_->set_maximum_size({242, INF});
}

// ---- The lists

void FleetPanel::open_source(Source source) {
  source_ = source;
  page_ = 0;
  entries_.clear();
  // The pointer it returns leads into entries_ and holds only until the next add, which may move
  // the elements.
  const auto add = [this](const StoredVehicle& vehicle, int art) {
    Entry& entry = entries_.emplace_back();
    static_cast<StoredVehicle&>(entry) = vehicle;
    entry.art = art;
    return &entry;
  };
  if (source == OWN) {
    const Dict& design = range_.workshop_design;
    if (!design.empty())
      add({.id = -1, .name = "当前建造设计", .design = design, .summary = Compiler::summary(design)}, -1);
    for (const StoredVehicle& stored : Library::list()) add(stored, stored.id);
  } else if (source == SAMPLES) {
    for (const StoredVehicle& sample : Samples::catalog()) add(sample, sample.id);
  } else {
    for (const Fleet::Item& item : range_.fleet.items()) {
      // The picture goes by the id of the source design and the selection by that of the fleet, so
      // two vehicles of one design share a thumbnail but remain separate choices.
      Entry* entry = add(item.source, item.source.id);
      entry->id = item.id;
      entry->name = item.name;
      entry->role = ROLES[item.role];
    }
  }
  // Samples start with the random choice; the other lists start with their first entry, or with
  // NOTHING if they are empty.
  selected_ = source == SAMPLES ? RANDOM_SAMPLE : entries_.empty() ? NOTHING : entries_.front().id;
  deploying_->set_visible(source != FIELD);
  managing_->set_visible(source == FIELD);
  alert_->set_text("");
  for (int tab = OWN; tab <= FIELD; ++tab) tabs_[tab]->set_on(tab == source);
  draw_catalog();
}

std::vector<FleetPanel::Entry> FleetPanel::shown() const {
  // Both limits guard the end of the list: with 9 entries, page 2 starts at 8 and holds one; an
  // empty list gives an empty page.
  const auto first = entries_.begin() + std::min<std::ptrdiff_t>(page_ * PER_PAGE, std::ssize(entries_));
  return {first, first + std::min<std::ptrdiff_t>(PER_PAGE, entries_.end() - first)};
}

void FleetPanel::draw_catalog() {
  cards_->free_children();
  pictures_.clear();
  // Rounds up, so 9 entries make 3 pages. An empty list still counts as one page, which keeps the
  // range of the clamp valid.
  const int pages = std::max(1, (int(entries_.size()) + PER_PAGE - 1) / PER_PAGE);
  page_ = std::clamp(page_, 0, pages - 1);
  for (const Entry& entry : shown()) add_card(entry);
  previous_->set_disabled(page_ == 0);
  next_->set_disabled(page_ == pages - 1);
  counter_->set_text(Text::format("%d / %d", page_ + 1, pages));

  const bool by_chance = source_ == SAMPLES && selected_ == RANDOM_SAMPLE;
  random_->set_visible(source_ == SAMPLES && !by_chance);
  deploy_->set_disabled(entries_.empty());
  deploy_->set_text(by_chance ? "随机生成样车" : "生成车辆");
  map_->units.clear();
  for (const Fleet::Item& item : range_.fleet.items()) {
    // An item without a vehicle at the moment is marked at its origin instead.
    const Vec3 at = item.vehicle ? item.vehicle->position() : item.origin;
    map_->units.emplace_back(at.x, at.z);
  }
  map_->redraw();
  call_later(this, [this] { draw_pictures(); });
}

void FleetPanel::add_card(const Entry& entry) {
  // The id is captured by value because the entry belongs to the temporary list from shown() and
  // is gone when the card is pressed.
  Button& card = UI::button(*cards_, "", [this, id = entry.id] { choose(id); });
  card.set_variation("CatalogCard");
  card.set_spoken_name(entry.name);
  card.show_pressed(entry.id == selected_);
  card.set_minimum_size({230, PICTURE + 38 + 1.5 * (UI::font_size(16) + UI::font_size(13))});
  card.expand(true, false);
  Margins& margins = card.add<Margins>();
  margins.set_margins(Sides::all(11));
  margins.fill_parent();
  Column& content = UI::column(margins);
  PictureBox& picture = content.add<PictureBox>();
  picture.set_minimum_size({0, PICTURE});
  pictures_[entry.id] = &picture;
  UI::label(content, entry.name).set_ellipsis(true);
  const std::string state = source_ == FIELD ? entry.role : entry.summary.flag("ready") ? "可生成" : "待完成";
  UI::label(content,
            Text::format("%.1f t  ·  %.0f mm  ·  %s", entry.summary.real("mass") / 1000,
                         entry.summary.real("caliber"), state),
            13, UI::MUTED);
}

// One after the other, of whatever page is open by then.
Task FleetPanel::draw_pictures() {
  // One run at a time. A call during a run can return at once, since that run asks shown() again
  // after each picture it draws and so reaches the new page.
  if (drawing_) co_return;
  drawing_ = true;
  for (bool more = true; more;) {
    more = false;
    for (const Entry& entry : shown()) {
      std::map<int, TextureRef>& cache = range_.pictures;
      // A null texture counts as cached too, so a picture that could not be had is not tried again
      // as long as the cache keeps it.
      if (!cache.contains(entry.art)) {
        const std::string file = entry.art > 0 ? Library::thumbnail_path(entry.art) : entry.picture;
        if (Files::exists(file) || Files::has_data(file))
          cache[entry.art] = Texture::load(file, {.filter = Texture::Filter::MIPMAPS});
        // Reached with nothing loaded from a file. Reading cache[entry.art] creates the null entry
        // if there was none.
        if (!cache[entry.art] && range_.thumbnails && !Library::left_alone(entry.art)) {
          // Lives to the end of this block, so it spans the wait for the preview.
          const Library::Attempt attempt(entry.art);
          const std::optional<Image> drawn =
              co_await range_.thumbnails->preview(Library::whole(entry).design);
          cache[entry.art] = drawn && !drawn->empty() ? Texture::make(*drawn) : nullptr;
          more = true;  // another page may be open now
          // After the wait the list being walked may be out of date. The outer loop starts over
          // with a fresh one and passes this entry by, as its art is now cached.
          break;
        }
      }
      const auto card = pictures_.find(entry.id);
      // The card may have been replaced during a wait, hence the lookup by id and the check of the
      // handle.
      if (card != pictures_.end() && card->second) card->second->set_texture(cache[entry.art]);
    }
  }
  drawing_ = false;
}

void FleetPanel::choose(int id) {
  selected_ = id;
  draw_catalog();
}

// ---- What the buttons do

void FleetPanel::deploy() {
  // Ignores further presses until the running build has ended.
  if (entries_.empty() || building_.running()) return;
  auto chosen = std::ranges::find(entries_, selected_, &Entry::id);
  // The list is not empty here, so 0 to size - 1 is a valid range.
  if (source_ == SAMPLES && selected_ == RANDOM_SAMPLE)
    chosen = entries_.begin() + Random::by_chance().whole(0, int(entries_.size()) - 1);
  if (chosen != entries_.end()) building_ = build(Library::whole(*chosen), map_->cursor, heading_);
}

// The range goes on meanwhile.
Task FleetPanel::build(StoredVehicle vehicle, Vec2 place, double heading) {
  // The role is read before the first wait, and vehicle, place and heading are copies, so later
  // changes in the panel don't reach this build.
  const auto role = Fleet::Role(role_);
  const auto built = std::make_shared<Blueprint>(Compiler::compile(vehicle.design));
  co_await next_frame();
  // Only a design that compiled to a ready state gets a prototype; deploy is called regardless,
  // and any text it returns is shown as the reason.
  if (built->ready()) co_await build_prototype(*this, built->context);
  const std::string fault = range_.fleet.deploy(vehicle, role, place, heading, built);
  if (!fault.empty())
    alert_->set_text(fault);
  else if (role == Fleet::Role::ARMOR)
    open_lab(range_.fleet.items().back().id);
  else
    dismissed.emit();
}

void FleetPanel::manage(void (FleetPanel::*act)(int)) {
  // The selection may be NOTHING or a vehicle that has gone; then the button does nothing.
  if (range_.fleet.find(selected_)) (this->*act)(selected_);
}

void FleetPanel::take_over(int id) {
  range_.fleet.drive(id);
  dismissed.emit();
}
void FleetPanel::open_lab(int id) {
  // Taken before dismissed is emitted, so that no member is needed afterwards, should a listener
  // free the panel.
  TestRange& range = range_;
  dismissed.emit();
  range.enter_lab(id);
}
void FleetPanel::restore(int id) {
  range_.fleet.rebuild(id, false);
  alert_->set_text("已恢复选中的车辆。");
}
void FleetPanel::remove(int id) {
  // Opening the list again drops the card and selects the first vehicle left. A refusal leaves
  // list and selection as they are.
  if (range_.fleet.remove(id)) return open_source(FIELD);
  alert_->set_text("至少保留一辆车。");
}

}  // namespace tess
