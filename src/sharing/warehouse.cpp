/*
 * Shows the stored vehicles as pages of cards, with filters above and actions for the chosen one
 * below. Data flows one way: reload() fetches the entries, apply_filter() picks and orders them,
 * fill_page() builds the cards and choose() sets the buttons. The picked records are pointers into
 * the fetched list, so the two must be renewed together. Actions read their record afresh before
 * they touch it, and those that change the library report through finish(), which reloads the list
 * on success. Importing and sharing happen in a share center laid over this page.
 */
#include "sharing/warehouse.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "sharing/share_card.hpp"
#include "sharing/share_center.hpp"
#include "sharing/share_files.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

namespace {

constexpr double MARGIN = 22;
constexpr int ROWS = 2, COLUMNS = 2, PAGE_SIZE = ROWS * COLUMNS;
constexpr double CARD_HEIGHT = 158, PICTURE_WIDTH = 206, PICTURE_SHARE = 1.25;

using Entry = Library::Entry;

struct Filter {
  const char* label;
  bool (*shows)(const Entry& entry);
  bool imports;  // what is imported appears here
};
bool any(const Entry&) {
  return true;
}
bool own(const Entry& entry) {
  return entry.source.empty();
}
bool shared(const Entry& entry) {
  return !entry.source.empty();
}
bool favorite(const Entry& entry) {
  return entry.favorite;
}
// The page's filter number is an index into this table, and so are COMMUNITY and RECENT below:
// keep them in step when the order changes. Those two show the same vehicles and differ only in
// their sorting.
constexpr Filter FILTERS[] = {{"全部车辆", any, true},
                              {"我的设计", own, false},
                              {"社区设计", shared, true},
                              {"收藏车辆", favorite, false},
                              {"最近导入", shared, true}};
constexpr int COMMUNITY = 2, RECENT = 4;

std::string weight_and_gun(const Dict& summary) {
  // A mass of 32500 is shown as "32.50 t". Zero, for either figure, means that there is nothing to
  // show, and words take its place.
  const double mass = summary.real("mass"), caliber = summary.real("caliber");
  const std::string weight = mass > 0 ? Text::format("%.2f t", mass / 1000) : "质量待测";
  const std::string gun =
      caliber > 0 ? Text::format("%s %.0f mm", summary.text("weapon", "火炮"), caliber) : "未安装火炮";
  return weight + "  ·  " + gun;
}

std::string saved_at(const Entry& entry) {
  // The stamp starts with the Unix time in seconds, up to a colon if it has one. Anything that
  // does not parse counts as 0 and yields no text.
  const double seconds =
      Text::to_real(std::string_view(entry.stamp).substr(0, entry.stamp.find(':'))).value_or(0);
  if (seconds < 1) return {};
  return "保存于 " + std::string(Text::first(Clock::text(Clock::local(seconds)), 16));
}

}  // namespace

// ---- The page

void Warehouse::ready() {
  ScreenFrame& frame = UI::root(*this, UI::DIALOG, MARGIN);
  UI::shade(frame);
  Column& page = UI::column(frame);
  page.set(Look::GAP, 12);
  add_header(page);
  UI::line(page);
  add_filters(page);
  Scroll& scroll = UI::form_scroll(page);
  UI::fill(scroll);
  list_ = &UI::column(scroll);
  list_->set(Look::GAP, 10);
  notice_ = &UI::label(page, "", 15, UI::ACCENT);
  notice_->set_ellipsis(true);
  add_footer(page);
  // Connected before the first reload(), because building the cards may already request pictures.
  if (thumbnails) thumbnails->produced.connect(this, &Warehouse::take_picture);
  reload(selected);
}

void Warehouse::add_header(Node& parent) {
  Row& header = UI::row(parent);
  Column& titles = UI::column(header);
  titles.set(Look::GAP, 0);
  UI::label(titles, "车辆档案", 34);
  count_ = &UI::label(titles, "", 14, UI::MUTED);
  UI::spacer(header);
  const auto add = [&](const char* text, UI::Action action) -> Button& {
    Button& button = UI::button(header, text, std::move(action));
    button.set_fit(Fit::FILL, Fit::CENTER);
    return button;
  };
  UI::prominent(UI::with_icon(add("导入车辆", [this] { open_share_center({}, false); }), "import_design"));
  UI::quiet(add("预设车辆", [this] { presets_requested.emit(); }));
  UI::with_icon(add("返回车间", [this] { dismissed.emit(); }), "back");
}

void Warehouse::add_filters(Node& parent) {
  Row& row = UI::row(parent);
  for (int filter = 0; filter < std::ssize(FILTERS); ++filter)
    filters_.push_back(&UI::button(row, FILTERS[filter].label, [this, filter] { choose_filter(filter); }));
}

void Warehouse::add_footer(Node& parent) {
  Panel& bar = UI::panel(parent, UI::BACK);
  Row& footer = UI::row(bar);
  back_ = &UI::button(footer, "上一页", [this] { turn_page(-1); });
  page_label_ = &UI::label(footer, "", 15, UI::MUTED);
  forward_ = &UI::button(footer, "下一页", [this] { turn_page(1); });
  UI::spacer(footer);
  add_action(footer, "收藏", "favorite", &Warehouse::toggle_favorite);
  // Kept apart because choose() changes its text. It has to be taken right here, while this button
  // is still the last one added.
  favorite_ = actions_.back();
  add_action(footer, "分享设计", "share_design", &Warehouse::share);
  add_action(footer, "继续编辑", "", &Warehouse::edit);
  UI::prominent(*actions_.back());
  add_action(footer, "直接试车", "", &Warehouse::test);
  add_action(footer, "复制", "", &Warehouse::duplicate);
  add_action(footer, "重命名", "", &Warehouse::rename);
  add_action(footer, "删除", "", &Warehouse::erase);
}

void Warehouse::add_action(Node& row, const char* text, const char* icon,
                           void (Warehouse::*act)(const Entry&)) {
  // The action gets the copy that take_chosen() has just read, not the listed entry, and does not
  // run at all if that record has changed meanwhile.
  Button& button = UI::button(row, text, [this, act] {
    if (const std::optional<Entry> entry = take_chosen()) (this->*act)(*entry);
  });
  if (*icon) UI::with_icon(button, icon);
  actions_.push_back(&button);
}

void Warehouse::late_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  dismiss();
}

// Closes the innermost thing that is open: the share center, which may first close a file dialog
// of its own, then a question or name dialog, and only then the page.
void Warehouse::dismiss() {
  if (share_center_)
    share_center_->dismiss();
  else if (dialog_ && dialog_->is_open())
    dialog_->cancel();
  else
    dismissed.emit();
}

// ---- What is listed

void Warehouse::reload(int preferred) {
  // This invalidates the pointers in records_, so apply_filter() must follow before anything looks
  // at them.
  entries_ = Library::list();
  apply_filter(preferred);
}

void Warehouse::choose_filter(int filter) {
  filter_ = filter;
  page_ = 0;
  notice_->set_text("");
  apply_filter();
}

void Warehouse::apply_filter(int preferred) {
  records_.clear();
  for (Entry& entry : entries_)
    if (FILTERS[filter_].shows(entry)) records_.push_back(&entry);
  const auto imported = [](const Entry* entry) { return entry->source.whole("imported_at"); };
  // Latest import first. The sort is stable, so equal times keep the library's order.
  if (filter_ == RECENT) std::ranges::stable_sort(records_, std::greater(), imported);
  // The list may have become shorter, for instance after a deletion on the last page.
  page_ = std::clamp(page_, 0, pages() - 1);
  const auto wanted = std::ranges::find(records_, preferred, &Entry::id);
  // The page follows the preferred vehicle: as the seventh record it has index 6, and 6 / 4 puts
  // it on page 1, shown as 2. If the filter hides it, the page stays.
  if (wanted != records_.end()) page_ = int(wanted - records_.begin()) / PAGE_SIZE;
  fill_page(preferred);
}

int Warehouse::pages() const {
  // Four records make (4 + 3) / 4 = 1 page, five make 2. An empty list still has one page, or the
  // clamps to pages() - 1 would get an upper bound below the lower.
  return std::max(1, int(records_.size() + PAGE_SIZE - 1) / PAGE_SIZE);
}

void Warehouse::turn_page(int by) {
  page_ = std::clamp(page_ + by, 0, pages() - 1);
  notice_->set_text("");
  fill_page();
}

void Warehouse::fill_page(int preferred) {
  // The map holds pointers to the children freed on the next line, so it is emptied along with
  // them.
  cards_.clear();
  list_->free_children();
  count_->set_text(Text::format("已归档 %d 辆", records_.size()));
  for (int filter = 0; filter < std::ssize(filters_); ++filter)
    filters_[filter]->show_pressed(filter == filter_);
  page_label_->set_text(Text::format("%d / %d", page_ + 1, pages()));
  back_->set_disabled(page_ == 0);
  forward_->set_disabled(page_ == pages() - 1);

  if (records_.empty()) {
    const Filter& filter = FILTERS[filter_];
    UI::spacer(*list_, true);
    UI::label(*list_, filter_ == 0 ? "仓库为空" : std::string("暂无") + filter.label, 28)
        .set_align(Align::CENTER);
    if (filter.imports)
      UI::label(*list_, "打开「导入车辆」可添加本地蓝图。", 16, UI::MUTED).set_align(Align::CENTER);
    UI::spacer(*list_, true);
    // No record matches, so this disables the actions.
    return choose(0);
  }
  const std::size_t first = std::size_t(page_) * PAGE_SIZE;
  // Runs over the whole page even where records end. Blank controls take the empty places, so that
  // a lone last card keeps its width and the rows their height.
  for (std::size_t index = first; index < first + PAGE_SIZE; ++index) {
    if (index % COLUMNS == 0) {
      Row& row = UI::row(*list_);
      row.set(Look::GAP, 10);
      row.expand(false, true);
    }
    Node& row = *list_->children().back();
    if (index < records_.size())
      add_card(row, *records_[index]);
    else
      row.add<Control>().expand(true, false);
  }
  // page_ was clamped by the callers and records_ is not empty, so `first` is a valid index here.
  choose(cards_.contains(preferred) ? preferred : records_[first]->id);
}

void Warehouse::add_card(Node& row, Entry& entry) {
  Button& card = UI::button(row, "", [this, id = entry.id] { choose(id); });
  card.set_variation("CatalogCard");
  card.set_spoken_name(entry.name);
  card.set_minimum_size({0, CARD_HEIGHT});
  card.expand(true, false);
  Margins& margins = card.add<Margins>();
  margins.set_margins(Sides::all(10));
  margins.fill_parent();
  Row& content = UI::row(margins);
  content.set(Look::GAP, 13);

  Margins& bay = content.add<Margins>();
  bay.set_minimum_size({PICTURE_WIDTH, 0});
  bay.expand(true, true);
  bay.set_stretch(PICTURE_SHARE);
  bay.add<ColorRect>({}, UI::BACK);
  PictureBox& picture = bay.add<PictureBox>({}, nullptr, Scaling::COVER);
  // Registered before a picture is requested, since take_picture() finds the card by this map.
  cards_[entry.id] = {&card, &picture};
  if (!entry.picture.empty())
    picture.set_texture(Texture::load(entry.picture, {.filter = Texture::Filter::MIPMAPS}));
  // The listed entry is completed here because the summary and the class below are worked out from
  // its design.
  const Entry whole = Library::whole(entry);
  if (!picture.texture() && thumbnails) thumbnails->request(whole);

  Column& texts = UI::column(content);
  texts.set(Look::GAP, 5);
  texts.expand(true, false);
  texts.set_fit(Fit::FILL, Fit::CENTER);
  const auto line = [&](std::string_view text, double size, const Color& color) {
    UI::label(texts, text, size, color).set_ellipsis(true);
  };
  // A missing summary means compiling the design, so the result is kept in the listed entry and
  // turning pages does not repeat it until the next reload(). The attempt lives as long as the
  // compiling, and a vehicle the library says to leave alone is shown without figures.
  if (entry.summary.empty() && !Library::left_alone(entry.id, Library::Unasked::CHECK)) {
    const Library::Attempt attempt(entry.id, Library::Unasked::CHECK);
    entry.summary = Compiler::summary(whole.design);
  }
  const bool ready = entry.summary.flag("ready");
  line(entry.name, 22, UI::TEXT);
  line(weight_and_gun(entry.summary), 16, UI::ACCENT);
  line(ShareCard::vehicle_class(whole.design) + (ready ? "  ·  可试车" : "  ·  装配中"), 14,
       ready ? UI::GOOD : UI::MUTED);
  const std::string credit = ShareBlueprint::attribution(entry.source);
  const std::string last = credit.empty() ? saved_at(entry) : credit;
  // A vehicle from someone else shows its credit, one without a credit the time it was saved. The
  // star appears only in front of such a line.
  if (!last.empty()) line((entry.favorite ? "★  " : "") + last, 13, credit.empty() ? UI::MUTED : UI::ACCENT);
}

// Pictures arrive at any time. The entry is updated even if its card is on another page, so that
// the card finds the file when it is built, and only a visible card gets the texture at once.
void Warehouse::take_picture(int id, const TextureRef& picture) {
  const auto entry = std::ranges::find(entries_, id, &Entry::id);
  if (entry != entries_.end()) entry->picture = Library::thumbnail_path(id);  // it lies there now
  if (const auto card = cards_.find(id); card != cards_.end()) card->second.picture->set_texture(picture);
}

// An id that is not listed, such as 0, leaves no card pressed and all actions disabled.
void Warehouse::choose(int id) {
  chosen_ = id;
  for (const auto& [other, card] : cards_) card.button->show_pressed(other == id);
  const Entry* entry = chosen();
  for (Button* action : actions_) action->set_disabled(!entry);
  favorite_->set_text(entry && entry->favorite ? "已收藏" : "收藏");
}

const Warehouse::Entry* Warehouse::chosen() const {
  const auto entry = std::ranges::find(records_, chosen_, &Entry::id);
  return entry == records_.end() ? nullptr : *entry;
}

// Guards against acting on an outdated list. The record is read again, and if it is gone or its
// stamp or name differs, the list is renewed and the action gets nothing.
std::optional<Warehouse::Entry> Warehouse::take_chosen() {
  const Entry* listed = chosen();
  if (!listed) return {};
  std::optional<Entry> entry = Library::read(listed->id);
  if (entry && entry->stamp == listed->stamp && entry->name == listed->name) return entry;
  notice_->set_text(Text::format("「%s」已在别处改动，列表已更新。", listed->name));
  reload(listed->id);
  return {};
}

// ---- What can be done

void Warehouse::finish(int id, int preferred, FileError error, const char* done, const std::string& failed) {
  // The common end of actions that write. A failure only shows its reason and leaves the list as
  // it is. An `id` of 0 means that no existing record has changed, and `preferred` is the vehicle
  // to choose after reloading.
  notice_->set_text(error == FileError::NONE ? done : UI::unwritten(error, failed));
  if (error != FileError::NONE) return;
  if (id > 0) record_changed.emit(id);
  reload(preferred);
}

void Warehouse::toggle_favorite(const Entry& entry) {
  finish(entry.id, entry.id, Library::toggle_favorite(entry.id), "", "无法保存收藏状态。");
}

void Warehouse::test(const Entry& entry) {
  // Compiled afresh from the record just read. The first error is enough to refuse the drive, and
  // the blueprint is shared with whoever takes the signal.
  const auto blueprint = std::make_shared<Blueprint>(Compiler::compile(entry.design));
  if (blueprint->errors.empty())
    test_requested.emit(blueprint);
  else
    notice_->set_text("暂无法试车 · " + blueprint->errors.front());
}

void Warehouse::duplicate(const Entry& entry) {
  const Library::Added copy = Library::duplicate(entry);
  // The original is untouched, so no change is announced, but the copy becomes the chosen vehicle.
  finish(0, copy.id, copy.error, "已复制车辆设计。", "复制失败。");
}

void Warehouse::rename(const Entry& entry) {
  dialog_ = UI::vehicle_name_dialog(*this, entry.name, [this, id = entry.id](const std::string& name) {
    // The record was checked when the dialog opened, but may have changed while the player typed,
    // so it is checked once more. The id is captured by value because `entry` is gone by then.
    if (take_chosen()) finish(id, id, Library::rename(id, name), "已更新车辆名称。", "重命名失败。");
  });
}

void Warehouse::erase(const Entry& entry) {
  const std::string text = Text::format("删除「%s」的仓库存档和缩略图？", entry.name);
  dialog_ = UI::question(*this, "删除车辆", text, "确认删除", [this, id = entry.id] {
    // Nothing is preferred afterwards, so the first card of the page is chosen.
    if (take_chosen()) finish(id, 0, Library::erase(id), "已从仓库删除。", "删除失败。");
  });
}

// ---- Sharing

void Warehouse::share(const Entry& entry) {
  open_share_center(entry, false);
}

void Warehouse::receive_share() {
  // A new center reads the file by itself once it is set up. One already open for import is told
  // to read it, while one that is sharing a vehicle is not interrupted.
  if (!ShareFiles::has_incoming()) return;
  if (!share_center_)
    open_share_center({}, true);
  else if (share_center_->imports())
    share_center_->files().read_incoming();
}

ShareCenter& Warehouse::open_share_center(const Entry& entry, bool received) {
  close_share_center();
  // Filled in before it joins the tree, since its ready() already looks at these fields.
  auto center = std::make_unique<ShareCenter>();
  center->entry = entry;
  center->thumbnails = thumbnails;
  center->workshop_angle = camera_angle;
  center->received = received;
  center->dismissed.connect(this, &Warehouse::close_share_center);
  center->imported.connect(this, &Warehouse::show_import);
  share_center_ = *center;
  return add(std::move(center));
}

void Warehouse::close_share_center() {
  if (share_center_) share_center_->free();
  share_center_ = nullptr;
}

void Warehouse::show_import(int id, const std::string& name) {
  close_share_center();
  // The import appears under this filter, whichever was set before, and the reload turns to its
  // page and chooses it. The notice comes last.
  filter_ = COMMUNITY;
  reload(id);
  notice_->set_text(Text::format("已导入「%s」到社区设计。", name));
}

}  // namespace tess
