/*
 * Tries liveries on the vehicle and writes one into the design only once it is settled. A choice
 * goes into draft_, a copy of the design's livery settings; show() then dresses the model and
 * rebuilds the form. While draft_ is empty, everything reads the design's own settings. settle()
 * alone writes to the design, and it is reached from the apply button, from reset() or from the
 * form's owner. The list follows from the filters: filtered() gives ids, draw_list() cuts out a
 * page and draw_card() draws each entry.
 */
#include "workshop/pages/livery_form.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

using namespace LiveryCatalog;

namespace {

constexpr int PAGE_SIZE = 7, RECENT = 12;
// The values follow the order of GROUPS. Those from FIRST_SERIES up to FAVORITES index SERIES once
// FIRST_SERIES is taken off, so 4 means SERIES[2]. One more series needs a name in GROUPS and
// moves FAVORITES up.
enum Group { ALL, CLASSICS, FIRST_SERIES, FAVORITES = 7, RECENTLY };
constexpr std::string_view GROUPS[]{"全部", "经典", "英制", "美制",    "苏制／俄制",
                                    "德制", "C系",  "收藏", "最近使用"};
constexpr std::string_view PERIODS[]{"全部时代", "二战", "冷战", "现代"};
constexpr std::string_view TYPES[]{"全部类型", "出厂风格", "制式风格", "战区外观", "单色",
                                   "双色",     "多色",     "数码",     "冬季"};

// Folds an era into an entry of PERIODS: up to 2 gives 1, 3 to 5 give 2, higher ones 3. 0 is not
// returned, since it stands for no filter.
int period(const Preset& preset) {
  return preset.era <= 2 ? 1 : preset.era <= 5 ? 2 : 3;
}

// The entries of TYPES test different fields, so they overlap: a theater preset with two colours
// passes both 3 and 5. Entry 0 falls to the default and lets everything through.
bool is_type(const Preset& preset, int type) {
  const auto pattern = [&](std::initializer_list<std::string_view> codes) {
    return std::ranges::find(codes, preset.pattern) != codes.end();
  };
  switch (type) {
    case 1:
      return preset.use == "factory";
    case 2:
      return preset.use == "standard";
    case 3:
      return preset.use == "theater";
    case 4:
      return pattern({"solid"});
    case 5:
      return preset.colors.size() == 2;
    case 6:
      return preset.colors.size() >= 3;
    case 7:
      return pattern({"P08", "P09", "P13"});
    case 8:
      return pattern({"P10"});
    default:
      return true;
  }
}

// A livery on a single host is enough; a wear setting alone does not count.
bool has_livery(const Dict& configured) {
  return !configured.text("id").empty() || !configured.dict("hosts").empty();
}

}  // namespace

Dict LiveryForm::effective() const {
  return draft_.empty() ? config(editor.design) : draft_;
}

std::string LiveryForm::active(const Dict& configured) const {
  return host_ == VEHICLE ? configured.text("id") : selection(configured, host_);
}

// Whoever goes on with a vehicle wants it as he sees it.
void LiveryForm::settle() {
  // With nothing tried on, the design is not marked as changed and the form is not rebuilt.
  if (draft_.empty()) return;
  // Read while draft_ still holds the trial. It is the livery of the current scope, so after
  // trying several hosts only the one in view enters the recent list.
  const std::string chosen = active(draft_);
  set_config(editor.design, draft_);
  draft_ = {};
  if (find(chosen)) {
    std::vector<std::string>& recent = Preferences::live.livery_recent;
    // Erasing first moves a livery used before to the front instead of listing it twice.
    std::erase(recent, chosen);
    recent.insert(recent.begin(), chosen);
    if (recent.size() > RECENT) recent.resize(RECENT);
    (void)Preferences::save_values();
  }
  editor.changed(false);
  editor.rebuild_form();
}

// The scope changes last, because settle() still needs host_ to know which livery was chosen.
void LiveryForm::reset() {
  settle();
  host_ = VEHICLE;
}

// ---- The page

void LiveryForm::draw() {
  Column& page = editor.sections();
  // Comes before the reading below, as it may put host_ back to the whole vehicle.
  draw_scope();
  const Dict configured = effective();
  // The two differ only during a trial; the list shows chosen as the pressed card and saved as the
  // tick.
  const std::string chosen = active(configured), saved = active(config(editor.design));
  const bool trying = !draft_.empty();

  const bool whole = host_ == VEHICLE;
  Button& back = UI::button(page, whole ? "恢复原有涂装" : "跟随整车涂装", [this] { restore(); });
  back.set_disabled(whole ? !has_livery(configured) : !configured.dict("hosts").has(std::to_string(host_)));
  UI::notice(page, (trying ? "预览 · " : "当前 · ") + title(chosen), UI::ACCENT);
  if (const Preset* preset = find(chosen)) UI::notice(page, preset->description);
  draw_filters();
  draw_list(chosen, saved);
  draw_actions();
}

void LiveryForm::draw_actions() {
  Row& row = FormKit::answers(editor.navigation.below_sections());  // however far the list is scrolled
  Button& apply_button = UI::prominent(UI::button(row, "应用", [this] { apply(); }));
  // Emptying the draft is enough to cancel, since show() then falls back to what the design holds.
  Button& cancel = UI::button(row, "取消预览", [this] {
    draft_ = {};
    show();
  });
  for (Button* button : {&apply_button, &cancel}) {
    button->set_disabled(draft_.empty());
    button->expand();
  }
}

void LiveryForm::draw_scope() {
  // hosts and names run in parallel: the picker's entry is used as an index into hosts.
  std::vector<int> hosts{VEHICLE, 0};
  std::vector<std::string> names{"整车", "车体"};
  for (const int turret : editor.kit.turret_ids(false)) {
    hosts.push_back(turret);
    names.push_back(WeaponLayout::label(editor.design, "turrets", turret));
  }
  // The turret chosen earlier may be gone by now; the scope then returns to the whole vehicle.
  auto scope = std::ranges::find(hosts, host_);
  if (scope == hosts.end()) scope = hosts.begin();
  host_ = *scope;

  Row& row = UI::row(editor.sections());
  UI::options(row, names, int(scope - hosts.begin()), [this, hosts](int entry) {
    host_ = hosts[entry];
    editor.rebuild_form();
  }).expand();
  const Dict configured = effective();
  // Wear is tried on like a livery: begin() makes the draft first, so the design is not touched.
  OptionPicker& wear = UI::options(row, WEAR, int(configured.whole("wear", 1)), [this](int entry) {
    begin();
    draft_.set("wear", entry);
    show();
  });
  wear.expand();
  wear.set_disabled(!has_livery(configured));
}

void LiveryForm::draw_filters() {
  // value is a field of the form, so the handler may keep a reference to it after this function
  // returns. A new filter starts at page 0 because it makes a new list.
  const auto filter = [this](Node& parent, std::span<const std::string_view> names, int& value) {
    UI::options(parent, names, value, [this, &value](int entry) {
      value = entry;
      page_ = 0;
      editor.rebuild_form(true);
    }).expand(true, false);
  };
  filter(editor.sections(), GROUPS, series_);
  Row& row = UI::row(editor.sections());
  filter(row, PERIODS, era_);
  filter(row, TYPES, type_);
}

std::vector<std::string> LiveryForm::filtered() const {
  if (series_ == CLASSICS) return {std::string(CLASSIC)};
  std::vector<std::string> ids;
  if (series_ == FAVORITES) {
    ids = Preferences::live.livery_favorites;
  } else if (series_ == RECENTLY) {
    ids = Preferences::live.livery_recent;
  } else {
    for (const Preset& preset : presets())
      if (series_ == ALL || preset.series == SERIES[series_ - FIRST_SERIES].first) ids.push_back(preset.id);
  }
  // Favourites and recent ones come from the preferences and may name presets that the catalogue
  // does not hold; those are dropped here. The order of the rest is kept.
  std::erase_if(ids, [this](const std::string& id) {
    const Preset* preset = find(id);
    return !preset || (era_ && period(*preset) != era_) || !is_type(*preset, type_);
  });
  // Added after the erasing, which would test it as a preset, and only when nothing is filtered.
  if (series_ == ALL && !era_ && !type_) ids.insert(ids.begin(), std::string(CLASSIC));
  return ids;
}

void LiveryForm::draw_list(const std::string& chosen, const std::string& saved) {
  Column& page = editor.sections();
  const std::vector<std::string> ids = filtered();
  if (ids.empty()) {
    UI::notice(page, "此筛选下没有涂装。");
    return;
  }
  // Rounds up: 15 ids give (15 + 6) / 7 = 3 pages. As ids is not empty here, there is at least one
  // page and page_ cannot become -1.
  const int pages = (int(ids.size()) + PAGE_SIZE - 1) / PAGE_SIZE;
  // The list can shrink while its last page is open, for instance when a favourite loses its star.
  page_ = std::min(page_, pages - 1);
  const int end = std::min(int(ids.size()), (page_ + 1) * PAGE_SIZE);
  for (int i = page_ * PAGE_SIZE; i < end; ++i) {
    const std::string& id = ids[i];
    draw_card(id, id == chosen, id == saved);
  }
  if (pages > 1) {
    editor.kit.pager(page_, pages, [this](int next) {
      page_ = next;
      editor.rebuild_form(true);
    });
  }
}

// An id without a preset gets the classic card, with a fixed text and picture and no star.
void LiveryForm::draw_card(const std::string& id, bool chosen, bool saved) {
  const Preset* preset = find(id);
  std::string about = "保留车辆原有外观";
  if (preset) {
    const auto series =
        std::ranges::find(SERIES, preset->series, &std::pair<std::string_view, std::string_view>::first);
    const auto use =
        std::ranges::find(USES, preset->use, &std::pair<std::string_view, std::string_view>::first);
    about = Text::format("%s · %s\n%s", series == SERIES.end() ? std::string_view() : series->second,
                         ERAS[preset->era], use == USES.end() ? std::string_view() : use->second);
  }
  const std::string file = preset ? thumbnail(id) : std::string(PATH) + "thumbnails/classic.png";
  Row& row = UI::row(editor.sections());
  Button& card = UI::card(
      row, title(id) + (saved ? " ✓" : ""), about,
      Files::has_data(file) ? Texture::load(file, {.filter = Texture::Filter::MIPMAPS}) : nullptr,
      [this, id] { choose(id); }, true);
  card.expand();
  card.set_toggles(true);
  card.set_on(chosen);
  if (preset) editor.kit.star(row, Preferences::live.livery_favorites, id, [this] { editor.rebuild_form(); });
}

// ---- Trying on

void LiveryForm::begin() {
  // A running trial goes on, so choices for several hosts and the wear gather in one draft.
  if (!draft_.empty()) return;
  // The copy keeps the design apart from the trial. The defaults filled in next also make the
  // draft non-empty, which is what marks a trial as running.
  draft_ = config(editor.design).copy();
  draft_.fill({{"id", CLASSIC}, {"wear", 1}, {"hosts", Dict()}});
}

void LiveryForm::choose(const std::string& id) {
  begin();
  editor.look_from_outside();
  // A livery for the whole vehicle clears those of single hosts, which would otherwise stay in
  // force beside it.
  if (host_ == VEHICLE) {
    draft_.set("id", id);
    draft_.set("hosts", Dict());
  } else {
    draft_.make_dict("hosts").set(std::to_string(host_), id);
  }
  show();
}

// Restoring is itself a trial that must be applied. For the whole vehicle it goes to CLASSIC and
// wear 1, not to what the design holds; cancelling does the latter.
void LiveryForm::restore() {
  begin();
  if (host_ == VEHICLE)
    draft_ = Dict{{"id", CLASSIC}, {"wear", 1}, {"hosts", Dict()}};
  else
    draft_.make_dict("hosts").remove(std::to_string(host_));
  show();
}

void LiveryForm::refresh() {
  VehicleModel* model = editor.space().model();
  if (model && !draft_.empty()) model->set_livery(draft_);
}

void LiveryForm::show() {
  if (VehicleModel* model = editor.space().model()) model->set_livery(effective());
  editor.rebuild_form();
}

void LiveryForm::apply() {
  // settle() returns silently on an empty draft, so without this check the message would appear
  // with nothing applied.
  if (draft_.empty()) return;
  settle();
  editor.message("车辆涂装已应用。");
}

}  // namespace tess
