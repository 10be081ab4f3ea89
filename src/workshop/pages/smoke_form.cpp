/*
 * Builds the page for smoke launchers: placing new ones, shaping the selected one, and setting how
 * its control group fires. Controls write into the design's records, and most then pass through
 * store(), which mirrors if asked, prunes, marks the design as changed and redraws. The chosen
 * tube, step and view switches live in the form and not in the design, so they are clamped while
 * drawing because the lists they index may have shrunk. Taps on the picture either finish a
 * placement or pick a tube, and refresh() draws the preview from the same state.
 */
#include "workshop/pages/smoke_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/aids.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

namespace {

constexpr int COUNTS[]{1, 2, 4, 6, 8};
// Must not be one of COUNTS. After the custom entry is chosen, the lookup of 3 fails and gives
// index 5, which is the custom entry again; with a listed count the picker would jump to that
// entry.
constexpr int OWN_COUNT = 3;  // of tubes, for a start
// These limits only disable the buttons that add a step or a tube; removing stays possible at the
// limit.
constexpr std::size_t MOST_STEPS = 32, MOST_TUBES = 64;
// The arrangements that patterns come with.
constexpr PerKind<Smoke::Pattern, Smoke::Arrangement> LAYOUT_OF({Smoke::ONE_ROW, Smoke::STAGGERED,
                                                                 Smoke::ONE_ROW, Smoke::TWO_ROWS,
                                                                 Smoke::BY_TUBE});

std::vector<std::string> count_names() {
  std::vector<std::string> names;
  for (const int count : COUNTS) names.push_back(Text::format("%d 管", count));
  return names;
}

// A pattern brings its usual arrangement with it, so choosing a pattern replaces an arrangement
// that was set by hand. The reverse does not hold: the arrangement can be changed later without
// touching the pattern.
void set_pattern(Dict smoke, int pattern) {
  smoke.set("pattern", double(pattern));
  smoke.set("arrangement", double(LAYOUT_OF[Smoke::Pattern(pattern)]));
}

// How a firing step names a tube: the launcher's id and the tube's index from 0. Tube 2 of
// launcher 7 is [7, 2] and is labelled 03. Storing and searching both go through here, so the
// values compare equal.
Value reference(int launcher, int tube) {
  return Array{double(launcher), double(tube)};
}

}  // namespace

// Gives an empty Dict when the selected accessory is of another type, so callers test for that
// before they use it.
Dict SmokeForm::selected() const {
  const Dict part = editor.selection.part("accessories");
  return part.is("type", Smoke::KIND) ? part : Dict();
}

// For changes to what is shown, such as the chosen tube or step. Edits to the design go through
// store() instead, which also marks it as changed.
void SmokeForm::redraw() {
  editor.rebuild_form();
  editor.refresh_preview();
}

void SmokeForm::store(bool twin_too) {
  // The twin is updated before pruning, so that the pruning sees both launchers in their new
  // state. Redrawing comes last and so shows the result. Callers pass false for values that are
  // not to be carried over to the twin.
  if (twin_too) editor.selection.sync_component();
  Smoke::prune(editor.design);
  editor.changed();
  redraw();
}

void SmokeForm::option(const char* title, const std::vector<std::string>& names, int chosen,
                       std::function<void(int)> take) {
  Row& row = UI::row(editor.sections());
  UI::label(row, title, 14);
  OptionPicker& picker = UI::options(row, names, chosen, std::move(take));
  picker.expand();
  picker.set_ellipsis(true);
}

// ---- The page

void SmokeForm::draw() {
  Column& page = editor.sections();
  Row& row = UI::row(page);
  // The pattern and count chosen here are only remembered for the next new launcher. They reach a
  // record in tap(), once a place has been found, and do not alter the selected launcher.
  UI::options(row, Smoke::PATTERNS, pattern_, [this](int entry) { pattern_ = entry; }).expand();
  UI::button(row, "安装", [this] { placement_.start(std::string(Smoke::KIND)); });
  const auto next = std::ranges::find(COUNTS, count_);
  option("新组管数", count_names(), int(next - std::begin(COUNTS)),
         [this](int entry) { count_ = COUNTS[entry]; });
  if (placement_.waits()) {
    UI::notice(page, "点按车体或炮塔表面", UI::ACCENT);
    UI::button(page, "取消放置", [this] { editor.stop_waiting(); });
  }

  // The callback gives an empty name for accessories of other types, since the list runs over all
  // accessories and this page deals only with smoke launchers.
  const Dict launcher = editor.kit.part_list("accessories", [](const Dict& part, int) {
    return part.is("type", Smoke::KIND) ? Smoke::group_name(part) : std::string();
  });
  if (launcher.empty()) return;
  const Dict smoke = launcher.dict("smoke");
  // Another launcher may be selected, or the count reduced, since the tube was chosen: tube 5 of a
  // launcher with four tubes becomes 3. The inner max keeps the range valid when the count is 0.
  tube_ = std::clamp(tube_, 0, std::max(0, int(smoke.whole("count")) - 1));
  UI::notice(page,
             Text::format("%s · %d 管 · %.1f kg", Smoke::PATTERNS[Smoke::Pattern(smoke.whole("pattern"))],
                          smoke.whole("count"), Addons::mass(launcher)),
             UI::ACCENT);
  draw_actions();
  draw_name(launcher);
  draw_shape(launcher);
  draw_rules(int(smoke.whole("group", 1)));
  if (advanced_) draw_tube(launcher);
  editor.kit.position(launcher);
  editor.kit.rotation_fields(launcher);
  editor.kit.remove("拆除发射组");
}

void SmokeForm::draw_actions() {
  Column& page = editor.sections();
  Row& row = UI::row(page);
  UI::button(row, "换安装面", [this] {
    // Passing the selected index makes this a move. tap() tells it from a new launcher through
    // moving() and then leaves pattern and count alone.
    placement_.start(std::string(Smoke::KIND), editor.selected);
  }).expand();
  UI::button(row, "复制", [this] {
    placement_.copy_selected("已复制发射组，可调整安装位置和朝向。");
  }).expand();
  UI::button(row, "镜像", [this] { mirror(); }).expand();
  Row& views = UI::row(page);
  // The handler keeps a reference to the form's own flag and not to a local, so it stays valid
  // after this method has returned.
  const auto view = [&](const char* title, bool& shown) {
    Button& button = UI::button(views, title, [this, &shown] {
      shown = !shown;
      redraw();
    });
    button.expand();
    button.set_toggles(true);
    button.set_on(shown);
  };
  view("落点预览", preview_);
  view("逐管编辑", advanced_);
  if (preview_) UI::notice(page, "绿色表示当前规则选中的发射管。落点按静止车辆和平地估算。");
}

void SmokeForm::mirror() {
  if (!Edit::sync_part(editor.design, "accessories", editor.selected))
    return editor.message("此位置没有可镜像的对侧安装面。");
  // Mirroring writes launcher records without going through store(), so the pruning has to be done
  // here.
  Smoke::prune(editor.design);
  editor.installed("已更新对侧发射组。关闭左右镜像后可单独调整。", "mount");
}

void SmokeForm::draw_name(const Dict& launcher) {
  Dict smoke = launcher.dict("smoke");
  TextField& field = editor.sections().add<TextField>("LauncherName", smoke.text("name"));
  field.set_placeholder("发射组名称（选填）");
  field.set_limit(18);
  field.set_minimum_size({0, 44});
  // Enter only gives up the focus, so that there is a single place where the name is saved,
  // whether the user confirms it or clicks elsewhere.
  field.submitted.connect([&field] { field.release_focus(); });
  field.focus_left.connect([this, &field, smoke]() mutable {
    const std::string name(Text::trim(field.text()));
    // The trimmed text is compared first, so that merely passing through the field does not mark
    // the design as changed. The name is not synced to the twin, so each launcher can have its
    // own.
    if (name == smoke.text("name")) return;
    smoke.set("name", name);
    editor.changed();
  });
}

void SmokeForm::draw_shape(const Dict& launcher) {
  Dict smoke = launcher.dict("smoke");
  // Makes a handler that stores the entry's index under the key. The inner lambda copies
  // everything it needs, because it runs after this method and its locals are gone.
  const auto stored = [this, smoke](const char* key, bool twin_too) {
    return [this, smoke, key, twin_too](int entry) mutable {
      smoke.set(key, double(entry));
      store(twin_too);
    };
  };
  const int pattern = int(smoke.whole("pattern")), count = int(smoke.whole("count"));
  option("母胚", UI::texts(Smoke::PATTERNS), pattern, [this, smoke](int entry) {
    set_pattern(smoke, entry);
    store(true);
  });
  std::vector<std::string> counts = count_names();
  counts.push_back("自定数量");
  // For a count outside the list the search ends at the position just past it, which is where the
  // custom entry was appended. Six tubes give index 3, five tubes give index 5.
  const auto known = std::ranges::find(COUNTS, count);
  option("联装数量", counts, int(known - std::begin(COUNTS)), [this, smoke](int entry) mutable {
    smoke.set("count", double(entry < int(std::size(COUNTS)) ? COUNTS[entry] : OWN_COUNT));
    store(true);
  });
  // While the slider moves, only the records are kept in step. The form is rebuilt after the edit,
  // and the count picker and the tube list catch up then; rebuilding on each value would replace
  // the slider in use.
  editor.kit.slider({.title = "管数",
                     .value = double(count),
                     .low = 1,
                     .high = Smoke::MAX_TUBES,
                     .step = 1,
                     .unit = " 管",
                     .apply =
                         [this, smoke](double value) mutable {
                           smoke.set("count", value);
                           editor.selection.sync_component();
                           Smoke::prune(editor.design);
                         },
                     .after_edit = [this] { editor.rebuild_form(); }});
  option("排布", UI::texts(Smoke::ARRANGEMENTS), int(smoke.whole("arrangement")),
         stored("arrangement", true));
  static constexpr FieldSpec SPACING[]{{"spacing", "管间距", 0.13, 0.48, 0.01, " m"}};
  static constexpr FieldSpec FAN[]{{"fan", "展开角", 0, 120, 1, "°"}};
  static constexpr FieldSpec AIM[]{{"azimuth", "整组方位", -180, 180, 1, "°"},
                                   {"elevation", "整组仰角", -15, 75, 1, "°"}};
  editor.kit.fields(smoke, SPACING, true);
  // The spread angle is offered only for the two patterns named here; spacing and aim are there
  // for all of them.
  if (pattern == Smoke::ROW || pattern == Smoke::FAN) editor.kit.fields(smoke, FAN, true);
  editor.kit.fields(smoke, AIM, true);
  // The bank is stored for this launcher alone, unlike the arrangement above, which is passed on
  // to the twin.
  option("配对标记", UI::texts(Smoke::BANKS), int(smoke.whole("bank")), stored("bank", false));
  std::vector<std::string> groups;
  for (int group = 1; group <= Smoke::MAX_GROUP; ++group) groups.push_back(Text::format("控制组 %d", group));
  // Groups are numbered from 1 and entries from 0, hence the shift both ways. A launcher without a
  // stored group counts as group 1.
  option("控制组", groups, int(smoke.whole("group", 1)) - 1, [this, smoke](int entry) mutable {
    smoke.set("group", double(entry + 1));
    // The steps belong to the group's rule, so an index into the old group's sequence means
    // nothing in the new one.
    step_ = 0;
    store(false);
  });
}

// ---- How a group fires

void SmokeForm::draw_rules(int group) {
  // Drawing only reads the rule through profile(). The handlers call edit_profile() when they run,
  // so they write to the group's rule as it stands at that moment.
  const Dict rule = Smoke::profile(editor.design, group);
  const auto mode = Smoke::Mode(rule.whole("mode", int(Smoke::Mode::ALTERNATE)));
  option("发射方式", UI::texts(Smoke::MODES), int(mode), [this, group](int entry) {
    Smoke::edit_profile(editor.design, group).set("mode", double(entry));
    store(false);
  });

  // Both lists must stay in step, because the picker returns an index into names that is then
  // looked up in singles. Three fixed entries come first, so the first launcher of the group is
  // entry 3 and its id is singles[3].
  std::vector<int> singles{0, Smoke::LEFT_ONLY, Smoke::RIGHT_ONLY};
  std::vector<std::string> names{"自动选一个发射组", "只用左侧组", "只用右侧组"};
  std::vector<TubeChoice> tubes;
  for (const Dict& part : records(editor.design, "accessories")) {
    const Dict smoke = part.dict("smoke");
    if (!part.is("type", Smoke::KIND) || smoke.whole("group", 1) != group) continue;
    const std::string label = Smoke::group_name(part);
    singles.push_back(id_of(part));
    names.push_back(label);
    // Lists the tubes of all launchers in the group in one row. With launchers of 4 and 2 tubes,
    // index 4 is the first tube of the second launcher; step_tube_ is such an index.
    for (int tube = 0; tube < smoke.whole("count"); ++tube)
      tubes.push_back({id_of(part), tube, Text::format("%s / 管 %02d", label, tube + 1)});
  }
  if (mode == Smoke::Mode::SINGLE) {
    // If the stored launcher is no longer in this group, the picker shows the automatic entry. The
    // rule itself is not rewritten until the user chooses.
    const auto found = std::ranges::find(singles, int(rule.whole("single")));
    option("选定发射组", names, found == singles.end() ? 0 : int(found - singles.begin()),
           [this, group, singles](int entry) {
             Smoke::edit_profile(editor.design, group).set("single", singles[entry]);
             store(false);
           });
  } else if (mode == Smoke::Mode::BURST) {
    editor.kit.slider({.title = "每次发射",
                       .value = rule.real("batch", 2),
                       .low = 1,
                       .high = Smoke::MAX_TUBES,
                       .step = 1,
                       .unit = " 枚",
                       .apply = [this, group](double value) {
                         Smoke::edit_profile(editor.design, group).set("batch", value);
                       }});
  } else if (mode == Smoke::Mode::SEQUENCE) {
    draw_sequence(group, tubes);
  }
}

void SmokeForm::draw_sequence(int group, const std::vector<TubeChoice>& tubes) {
  Column& page = editor.sections();
  Array steps = Smoke::profile(editor.design, group).array("steps");
  const int count = int(steps.size());
  // Deleting does not move step_, so it is corrected here on the next drawing. After the last of
  // three steps is removed, index 2 becomes 1; with no steps left it becomes 0.
  step_ = std::clamp(step_, 0, std::max(0, count - 1));
  UI::button(page, "添加步骤", [this, group] {
    Array list = Smoke::edit_profile(editor.design, group).make_array("steps");
    // A new step starts without tubes and with a delay of 0.5 s. It goes to the end and is
    // selected at once, so the controls below edit it after the redraw.
    list.push(Dict{{"delay", 0.5}, {"tubes", Array()}});
    step_ = int(list.size()) - 1;
    store(false);
  }).set_disabled(steps.size() >= MOST_STEPS);
  if (count == 0) return;

  UI::button(page, "删除步骤", [this, steps]() mutable {
    steps.remove(std::size_t(step_));
    store(false);
  });
  std::vector<std::string> names;
  for (int i = 0; i < count; ++i) {
    names.push_back(
        Text::format("第 %d 步 · %d 管", i + 1, steps.dict(std::size_t(i)).array("tubes").size()));
  }
  option("编辑步骤", names, step_, [this](int entry) {
    step_ = entry;
    redraw();
  });
  Row& row = UI::row(page);
  // Swaps the step with its neighbour and moves step_ along, so that the same step stays selected.
  // The button is disabled where there is no neighbour, which keeps both indices within the list.
  const auto shift = [&](const char* title, int way) {
    Button& button = UI::button(row, title, [this, steps, way]() mutable {
      steps.exchange(std::size_t(step_), std::size_t(step_ + way));
      step_ += way;
      store(false);
    });
    button.expand();
    button.set_disabled(step_ + way < 0 || step_ + way >= count);
  };
  shift("上移", -1);
  shift("下移", 1);

  draw_step(steps.dict(std::size_t(step_)), tubes);
}

void SmokeForm::draw_step(Dict step, const std::vector<TubeChoice>& tubes) {
  static constexpr FieldSpec DELAY[]{{"delay", "下步间隔", 0.15, 3, 0.05, " s"}};
  editor.kit.fields(step, DELAY);
  if (tubes.empty()) return;
  // The list of tubes changes with the launchers of the group, so the remembered index is limited
  // to what is there now. The return above ensures that there is at least one tube.
  step_tube_ = std::clamp(step_tube_, 0, int(tubes.size()) - 1);
  std::vector<std::string> labels;
  for (const TubeChoice& tube : tubes) labels.push_back(tube.label);
  option("选择发射管", labels, step_tube_, [this](int entry) {
    step_tube_ = entry;
    redraw();
  });
  const TubeChoice& chosen = tubes[step_tube_];
  const Array fired = step.array("tubes");
  // Negative when the step does not fire this tube yet, so one button serves for both adding and
  // removing. The position is captured by the handler and stays correct because each change goes
  // through store(), which redraws and so looks it up again.
  const std::ptrdiff_t place = fired.find(reference(chosen.launcher, chosen.tube));
  UI::button(editor.sections(), place >= 0 ? "移除该管" : "加入该管", [this, step, chosen, place]() mutable {
    Array list = step.make_array("tubes");
    if (place >= 0)
      list.remove(std::size_t(place));
    else
      list.push(reference(chosen.launcher, chosen.tube));
    store(false);
  }).set_disabled(place < 0 && fired.size() >= MOST_TUBES);
  // Goes through the group's tubes and not through the step's own list, so the labels appear in
  // launcher order and not in the order in which the tubes were added.
  std::vector<std::string> listed;
  for (const TubeChoice& tube : tubes)
    if (fired.contains(reference(tube.launcher, tube.tube))) listed.push_back(tube.label);
  UI::notice(editor.sections(),
             listed.empty() ? std::string("这一步没有选定发射管") : Text::join(listed, "、"));
}

// ---- Tube by tube

void SmokeForm::draw_tube(const Dict& launcher) {
  const Dict smoke = launcher.dict("smoke");
  std::vector<std::string> names;
  for (int tube = 0; tube < smoke.whole("count"); ++tube) names.push_back(Text::format("管 %02d", tube + 1));
  option("选中发射管", names, tube_, [this](int entry) {
    tube_ = entry;
    redraw();
  });
  struct Trim {
    const char* title;
    double most, step;
    const char* unit;
  };
  // The row number is also the position in the tube's stored trim, so the rows must keep their
  // order. The loaded flag follows them at position 5.
  constexpr Trim TRIMS[]{{"横移", 0.85, 0.01, " m"},
                         {"升高", 0.85, 0.01, " m"},
                         {"前后偏移", 0.85, 0.01, " m"},
                         {"方位修正", 75, 1, "°"},
                         {"仰角修正", 75, 1, "°"}};
  const Array trim = smoke.array("tubes").array(std::size_t(tube_));
  // The three shifts are offered only when tubes are arranged one by one. In the other
  // arrangements the loop starts at row 3, which leaves just the two angle corrections.
  for (std::size_t i = smoke.whole("arrangement") == Smoke::BY_TUBE ? 0 : 3; i < std::size(TRIMS); ++i) {
    editor.kit.slider({.title = TRIMS[i].title,
                       .value = trim.real(i),
                       .low = -TRIMS[i].most,
                       .high = TRIMS[i].most,
                       .step = TRIMS[i].step,
                       .unit = TRIMS[i].unit,
                       .apply = [this, smoke, i, tube = tube_](double value) {
                         // The trim entry is obtained through ensure_trim() only when a value is
                         // written, so looking at a tube does not add one to the record.
                         Smoke::ensure_trim(smoke, tube).set(i, value);
                         editor.selection.sync_component();
                       }});
  }
  // A tube without a stored flag counts as loaded, so only a tube that is to start empty needs an
  // entry.
  option("初始装弹", {"空管", "已装弹"}, trim.flag(5, true), [this, smoke](int loaded) {
    Smoke::ensure_trim(smoke, tube_).set(5, loaded == 1);
    store(true);
  });
}

// ---- The picture

void SmokeForm::refresh() {
  const Dict launcher = selected();
  // Nothing is drawn while the preview is switched off or another kind of accessory is selected.
  if (!preview_ || launcher.empty()) return;
  smoke_preview(editor.space(),
                {.launcher = id_of(launcher), .advanced = advanced_, .tube = tube_, .step = step_});
}

bool SmokeForm::tap(const Vec2& at) {
  if (placement_.waits()) {
    // Asked before place(), since placing may end the move that this looks at.
    const bool fresh = placement_.moving() < 0;
    const std::optional<int> placed = placement_.place(at);
    // A tap that finds no place still counts as handled while a placement is waiting, so it does
    // not go on to change the selection.
    if (!placed) return true;
    editor.selection.select(*placed);
    // The launcher has to be selected first, because selected() reads the current selection. Only
    // a new one gets the pattern and count from the top of the page; a moved one keeps its own.
    // The sync follows, so that a twin receives the finished record.
    if (fresh) {
      Dict smoke = selected().dict("smoke");
      set_pattern(smoke, pattern_);
      smoke.set("count", double(count_));
    }
    editor.selection.sync_component();
    editor.installed("配件已按表面方向吸附。", "mount");
    return true;
  }
  const Dict launcher = selected();
  // Tubes can be picked in the picture only while they are being edited one by one and parts are
  // the pick mode. In the other cases, and when the tap misses every tube, false leaves the tap to
  // the caller.
  if (!advanced_ || launcher.empty() || editor.selection.mode() != PickMode::PART) return false;
  const int tube = pick_smoke_tube(editor.space(), at, id_of(launcher));
  if (tube < 0) return false;
  tube_ = tube;
  redraw();
  return true;
}

}  // namespace tess
