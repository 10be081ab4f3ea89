/*
 * Plans a group of panels or whole side covers from a set of settings, previews it in the picture
 * and writes it to the design on request. The controls change only settings_, a draft, and then
 * call plan_soon() or redraw(); frame() waits briefly before make_plan() fills plan_, the readout
 * and the preview. The design changes only in commit() and remove(). Each draw has to begin with
 * load(), which brings page_, id_ and settings_ in line with the design. An id_ of 0 stands for a
 * group that isn't installed yet.
 */
#include "workshop/pages/protection/skirt_groups.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/protection/panel_parts.hpp"
#include "workshop/pages/protection/protection_form.hpp"

namespace tess {

namespace {

// plan_soon() doesn't restart a running wait, so dragging a slider brings new plans at this pace
// and not just one at the end. At 60 frames a second the wait runs out on the fourth frame, as
// three take off only 0.05.
constexpr double PAUSE = 0.06;  // s between two plans

struct Wording {
  std::string_view page, fresh, apply, applied;
  int kind;  // of a new group
};
constexpr Wording WORDINGS[]{
    {"skirts", "新建裙甲组", "应用分段裙甲", "已应用 %d 块裙甲及其安装支架。", 0},
    {"grille", "新建格栅组", "应用格栅覆盖", "已应用 %d 块格栅及其安装支架。", 5},
    {Long::PAGE, "新建全长侧裙", "应用全长侧裙", "已安装 %d 件全长侧裙及其安装支架。", Long::FIRST}};
// The page has to be in the table, as the result of the search is used unchecked. page_ is empty
// after reset(), so load() fills it before a wording is asked for.
const Wording& wording(std::string_view page) {
  return *std::ranges::find(WORDINGS, page, &Wording::page);
}

// The first value of a field is the key under which draw_numbers() reads and writes settings_.
constexpr FieldSpec COUNT[]{{"count", "每侧分段数量", 1, 40, 1, " 段"}};
constexpr FieldSpec UNIT[]{{"unit", "单块长度", 0.14, Plate::MAX_WIDTH, 0.01, " m"}};
constexpr FieldSpec SHIFT[]{{"x_shift", "整组左右平移", -1.6, 1.6, 0.01, " m"},
                            {"vertical", "整组上下平移", -3, 3, 0.01, " m"}};
constexpr FieldSpec ALL_ROUND[]{{"lateral", "四周离车间隙", 0, 1.6, 0.01, " m"}};
constexpr FieldSpec BOTH_SIDES[]{{"lateral", "左右两侧离车间隙", 0, 1.6, 0.01, " m"}};
constexpr FieldSpec DETAILS[]{{"height", "覆盖高度", 0.14, Plate::MAX_HEIGHT, 0.01, " m"},
                              {"thickness", "基础厚度", 2, Plate::MAX_MM, 1, " mm"},
                              {"longitudinal", "整体前后位置", -4, 4, 0.01, " m"},
                              {"angle", "整体安装角度", -65, 65, 1, "°"},
                              {"gap", "段间间隙", 0, 0.5, 0.01, " m"}};
constexpr FieldSpec WHOLE_SIDE[]{{"height", "裙甲高度", 0.25, 1.8, 0.01, " m"},
                                 {"thickness", "裙甲厚度", 2, Plate::MAX_MM, 1, " mm"},
                                 {"lateral", "车体外侧附加间距", 0, 1.6, 0.01, " m"},
                                 {"ground_gap", "最低离地间隙", 0.12, 1.2, 0.01, " m"},
                                 {"front_extension", "前端覆盖增减", -0.8, 1.2, 0.01, " m"},
                                 {"rear_extension", "后端覆盖增减", -0.8, 1.2, 0.01, " m"},
                                 {"lean", "倾角（正值上缘外倾）", -12, 12, 1, "°"}};
constexpr FieldSpec HANGERS[]{{"count", "每侧挂座数量", 2, 16, 1, " 个"}};

// Parts of the hull's length, from its middle to the rear.
constexpr Vec2 STRETCHES[]{{-0.45, 0.45}, {-0.49, 0.04}, {-0.04, 0.49}};

// Much finer than the sliders' steps, yet loose enough for rounding: 95 / 100 - 0.5 needn't be
// exactly 0.45, and the preset is still recognised.
bool alike(double a, double b) {
  return std::abs(a - b) < 1e-5;
}

// Group 0 finds nothing. Without that check it would gather the loose panels, which belong to no
// group.
std::vector<Dict> members(const Dict& design, int group) {
  std::vector<Dict> found;
  for (const Dict& part : records(design, "armor"))
    if (group > 0 && part.dict("external").whole("group") == group) found.push_back(part);
  return found;
}

}  // namespace

bool SkirtGroups::whole_sides() const {
  return editor_.page == Long::PAGE;
}

// One old panel is enough. load() then starts a plan by itself, and draw_commands() words the
// button as a change to the new cover.
bool SkirtGroups::outdated() const {
  return whole_sides() && std::ranges::any_of(members(editor_.design, id_), is_old_panel);
}

// ---- Which group

void SkirtGroups::open(int id) {
  // page_ is set along with id_, or load() would take this for a new page and drop both. Empty
  // settings make load() read the stored group, and planned_ makes refresh() plan it at once.
  page_ = editor_.page;
  id_ = id;
  settings_ = {};
  planned_ = keep_ = true;
}

// Drops a waiting plan but keeps the draft. A group with an id is then shown as installed, while
// for id 0 refresh() plans again anyway.
void SkirtGroups::leave() {
  planned_ = false;
  wait_ = -1;
}

// The empty page_ matches no page, so the next load() starts over from the design.
void SkirtGroups::reset() {
  leave();
  page_.clear();
  id_ = 0;
  settings_ = {};
  keep_ = true;
}

void SkirtGroups::load() {
  if (page_ != editor_.page) {
    reset();
    // Has to come before ids(), which looks for the groups of page_. A lone group is opened right
    // away; with none or several, id_ stays 0 for a new one.
    page_ = editor_.page;
    if (const std::vector<int> installed = ids(); installed.size() == 1) id_ = installed.front();
    planned_ = whole_sides() && id_ == 0;
  }
  const Dict stored = WeaponLayout::find(editor_.design.array("skirt_groups"), id_);
  if (stored.empty()) {
    // Two cases come here. With id 0, a draft that was begun is kept; with an id that is no longer
    // stored, the settings belonged to the lost group and give way to defaults.
    if (id_ != 0 || settings_.empty()) settings_ = External::group_defaults(wording(page_).kind);
    id_ = 0;
    return;
  }
  // A copy, so that the controls don't write into the stored group before commit().
  if (settings_.empty()) settings_ = stored.copy();
  settings_.set("removed", stored["removed"].copy());  // single panels may have gone meanwhile
  // Old rows go straight to a plan, so that their replacement is seen before it is applied.
  if (outdated()) planned_ = true;
}

std::vector<int> SkirtGroups::ids() const {
  std::vector<int> found;
  for (const Dict& group : records(editor_.design, "skirt_groups"))
    if (External::group_page(int(group.whole("kind"))) == page_) found.push_back(id_of(group));
  return found;
}

// For choices that change which controls are there or what they show. The rebuilt page ends in
// refresh(), which sees planned_ and plans again.
void SkirtGroups::redraw() {
  planned_ = true;
  editor_.rebuild_form();
}

// ---- The page

void SkirtGroups::draw() {
  load();
  draw_groups();
  draw_kinds();
  draw_kind_card(editor_.sections(), kind());
  readout_ = &UI::notice(editor_.sections(), "", UI::ACCENT);
  readout_->set_minimum_size({0, 42});  // of what it will say: nothing below moves then
  draw_commands();
  if (whole_sides()) return draw_whole_side();
  if (id_ > 0) draw_members();
  draw_stretch();
  draw_layout();
  if (editor_.build_level > 0) draw_details();
}

// Entry 0 is a new group with id 0, and the ids run in step with the titles. Stored ids 2 and 5
// give {0, 2, 5}, so entry 2 opens group 5.
void SkirtGroups::draw_groups() {
  std::vector<int> ids = this->ids();
  std::vector<std::string> titles{std::string(wording(page_).fresh)};
  for (const int id : ids) {
    const Dict group = WeaponLayout::find(editor_.design.array("skirt_groups"), id);
    titles.push_back(Text::format("%s #%d%s", group.text("name"), id,
                                  External::is_full_length(int(group.whole("kind"))) ? " · 旧版" : ""));
  }
  ids.insert(ids.begin(), 0);
  const int active = int(std::ranges::find(ids, id_) - ids.begin());
  OptionPicker& picker = UI::options(editor_.sections(), titles, active, [this, ids](int entry) {
    open(ids[entry]);
    editor_.rebuild_form(true);
  });
  picker.set_name("Group");
  picker.set_ellipsis(true);
}

void SkirtGroups::draw_kinds() {
  std::vector<int> kinds = panel_kinds(page_);
  // panel_kinds() leaves out the old full-length kinds, so a group of such a kind adds its own;
  // otherwise the picker couldn't show it as chosen.
  if (External::is_full_length(kind())) kinds.insert(kinds.begin(), kind());
  const int active = int(std::ranges::find(kinds, kind()) - kinds.begin());
  UI::options(editor_.sections(), kind_names(kinds), active, [this, kinds](int entry) {
    change_kind(kinds[entry]);
    redraw();
  }).set_name("Kind");
}

void SkirtGroups::change_kind(int next) {
  if (whole_sides()) {
    // The listed keys outlast the change, the id among them, so that the same group is still
    // edited. Height and thickness aren't listed and come from the defaults of the new kind.
    Dict fresh = External::group_defaults(next);
    for (const char* key : {"id", "side", "mirror", "length_scale", "front_extension", "rear_extension",
                            "ground_gap", "lateral", "lean", "material"})
      if (settings_.has(key)) fresh.set(key, settings_[key]);
    settings_ = fresh;
    // Changes made to single panels of the former shape aren't carried over to the new one.
    keep_ = false;
    return;
  }
  // What the player has set stays.
  const External::Profile &before = External::PROFILES[kind()], &after = External::PROFILES[next];
  // An installed group takes the new kind's value only where it still has the old one's. If the
  // kinds are 8 and 10 mm thick, a thickness of 8 becomes 10, while 12 stays. A new group takes
  // all three values in any case.
  const auto carry = [&](const char* key, double old, double now) {
    if (id_ == 0 || alike(settings_.real(key), old)) settings_.set(key, now);
  };
  carry("height", before.size.y, after.size.y);
  carry("thickness", before.mm, after.mm);
  carry("unit", before.size.x, after.size.x);
  settings_.set("kind", next);
}

void SkirtGroups::draw_commands() {
  Row& row = UI::row(editor_.sections());
  // The view goes outside first, because make_plan() shows no preview while the interior is open.
  UI::button(row, "预览排列", [this] {
    editor_.look_from_outside();
    plan_soon();
  }).expand();
  if (id_ > 0) UI::button(row, "拆除整组", [this] { remove(); }).expand();
  // It stays in sight while the settings scroll.
  apply_ =
      &UI::prominent(UI::button(editor_.navigation.below_sections(),
                                outdated() ? "应用新版整体罩" : wording(page_).apply, [this] { commit(); }));
  apply_->set_name("ApplyGroup");
  // Stays off until make_plan() has parts and no problem.
  apply_->set_disabled(true);
}

void SkirtGroups::draw_members() {
  std::vector<int> places;
  std::vector<std::string> titles{"选择单段编辑"};
  int index = 0;
  for (const Dict& part : records(editor_.design, "armor")) {
    if (part.dict("external").whole("group") == id_) {
      places.push_back(index);
      titles.push_back(panel_title(part));
    }
    // Raised for parts of other groups too, since open_panel() wants the place in the whole of
    // `armor`. With members at 3 and 7, entry 2 opens places[1], which is 7.
    ++index;
  }
  if (!places.empty()) {
    OptionPicker& picker = UI::options(editor_.sections(), titles, 0, [this, places](int entry) {
      if (entry == 0) return;
      form_.open_panel(places[std::size_t(entry) - 1]);
      editor_.rebuild_form(true);
      editor_.selection.refresh();
    });
    picker.set_name("Member");
    picker.set_ellipsis(true);
  }
  draw_switch(editor_.sections(), "保留独立修改和已删空位", keep_, [this](bool on) {
    keep_ = on;
    plan_soon();
  });
}

// ---- Where

void SkirtGroups::draw_stretch() {
  constexpr int CUSTOM = std::size(STRETCHES);
  int shown = 0;
  while (shown < CUSTOM && !(alike(settings_.real("start"), STRETCHES[shown].x) &&
                             alike(settings_.real("end"), STRETCHES[shown].y)))
    ++shown;
  // Choosing the custom entry moves neither end. It only brings up the details, so the picker goes
  // on showing the preset until a slider has changed the start or end.
  OptionPicker& picker = UI::options(
      editor_.sections(), {"全侧覆盖", "车体前段", "车体后段", "自定义区间"}, shown, [this](int entry) {
        if (entry < CUSTOM) {
          settings_.set("start", STRETCHES[entry].x);
          settings_.set("end", STRETCHES[entry].y);
        } else {
          editor_.set_build_level(std::max(1, editor_.build_level));  // its sliders are there
        }
        redraw();
      });
  picker.set_name("Stretch");
  if (shown == CUSTOM) picker.set_entry_disabled(CUSTOM, true);
}

void SkirtGroups::draw_layout() {
  Column& page = editor_.sections();
  const bool grille = page_ == "grille";
  if (grille) {
    draw_choice("coverage", {"左右两侧覆盖", "左右及车尾覆盖", "前后左右全覆盖"});
  } else {
    // `side` is -1 or 1, while the picker counts 0 and 1.
    UI::options(page, {"左侧", "右侧"}, settings_.real("side") > 0, [this](int entry) {
      settings_.set("side", entry == 1 ? 1 : -1);
      plan_soon();
    }).set_name("Side");
    draw_flag("左右镜像布置", "mirror");
  }
  const int mode = int(settings_.whole("mode"));
  // Redrawn and not just planned, because the sliders for count and length replace one another.
  UI::options(page, {"按分段数量", "按单块长度"}, mode, [this](int entry) {
    settings_.set("mode", entry);
    redraw();
  }).set_name("Segments");
  draw_numbers(mode == 0 ? COUNT : UNIT);
  if (mode == 1) draw_flag("用余量生成末段", "last");
  draw_numbers(SHIFT);
  draw_numbers(grille ? ALL_ROUND : BOTH_SIDES);
  draw_flag("自动避让履带和车轮", "auto_clearance");
}

void SkirtGroups::draw_details() {
  // The flag is turned round for the picker: entry 0 means that the segments follow the hull.
  UI::options(editor_.sections(), {"分段跟随车体轮廓", "保持整组水平直线"}, !settings_.flag("follow"),
              [this](int entry) {
                settings_.set("follow", entry == 0);
                plan_soon();
              })
      .set_name("Follow");
  draw_choice("shape", {External::SHAPES.begin(), External::SHAPES.end()});
  if (!External::PROFILES[kind()].rubber) draw_choice("material", {"均质轧制钢", "铸造钢"});
  draw_share(true);
  draw_share(false);
  draw_numbers(DETAILS);
}

void SkirtGroups::draw_whole_side() {
  Column& page = editor_.sections();
  const bool old = External::is_full_length(kind());
  UI::notice(page, old ? "旧版轮罩保留原形。选择新母胚并应用可转换为整体折面侧裙。"
                       : "每侧安装一件，侧面、顶盖和前后折面相接。高级模式可调整各区域。");
  // Three entries stand for two settings: `mirror` wins and gives 2, otherwise the side gives 0 or
  // 1. Choosing both sides also sets `side` to -1.
  UI::options(page, {"左侧安装", "右侧安装", "左右同时安装（同步调整）"},
              settings_.flag("mirror") ? 2 : settings_.real("side") > 0,
              [this](int entry) {
                settings_.set("mirror", entry == 2);
                settings_.set("side", entry == 1 ? 1 : -1);
                plan_soon();
              })
      .set_name("Side");
  // Stored as a factor and shown in percent: 1.2 is 120 %, and settings without the key count as
  // 100 %. Old covers have a narrower range.
  editor_.kit.slider({.title = "总长度（相对履带）",
                      .value = settings_.real("length_scale", 1) * 100,
                      .low = old ? 60.0 : 35.0,
                      .high = old ? 140.0 : 160.0,
                      .step = 1,
                      .unit = " %",
                      .apply =
                          [this](double value) {
                            settings_.set("length_scale", value / 100);
                            plan_soon();
                          },
                      .edits_design = false});
  draw_numbers(WHOLE_SIDE);
  if (!old) {
    draw_numbers(HANGERS);
    // Only an installed group can have changes of its own to keep.
    if (id_ > 0) {
      draw_switch(page, "保留单侧调整", keep_, [this](bool on) {
        keep_ = on;
        plan_soon();
      });
    }
  }
  if (!External::PROFILES[kind()].rubber) draw_choice("material", {"均质轧制钢", "铸造钢"});
}

// ---- Its controls change only the settings

void SkirtGroups::draw_numbers(std::span<const FieldSpec> fields) {
  for (const FieldSpec& field : fields) {
    SliderSpec spec = field.slider(settings_.real(field.key));
    // The value goes into the draft, and the design has no part in it until commit().
    spec.edits_design = false;
    spec.apply = [this, key = field.key](double value) {
      settings_.set(key, value);
      plan_soon();
    };
    editor_.kit.slider(std::move(spec));
  }
}

// An end of the stretch, in percent of the hull's length from its front; it never passes the other.
void SkirtGroups::draw_share(bool start) {
  // settings_ counts from the middle of the hull, so 0 % is -0.5 and 100 % is 0.5; the slider
  // reaches 20 % past either end. With the end at 0.45, a start dragged to 100 % gives min(0.5,
  // 0.44) = 0.44. The redraw after the drag shows the value that was really stored and brings the
  // stretch picker up to date.
  editor_.kit.slider({.title = start ? "覆盖起点（车首 → 车尾）" : "覆盖终点（车首 → 车尾）",
                      .value = (settings_.real(start ? "start" : "end") + 0.5) * 100,
                      .low = -20,
                      .high = 120,
                      .step = 1,
                      .unit = "%",
                      .apply =
                          [this, start](double value) {
                            constexpr double SHORTEST = 0.01;
                            const double share = value / 100 - 0.5;
                            if (start)
                              settings_.set("start", std::min(share, settings_.real("end") - SHORTEST));
                            else
                              settings_.set("end", std::max(share, settings_.real("start") + SHORTEST));
                            plan_soon();
                          },
                      .edits_design = false,
                      .after_edit = [this] { redraw(); }});
}

void SkirtGroups::draw_flag(std::string_view title, const char* key) {
  draw_switch(editor_.sections(), title, settings_.flag(key), [this, key](bool on) {
    settings_.set(key, on);
    plan_soon();
  });
}

// Stores the number of the entry itself, so the order of the entries is part of the data.
void SkirtGroups::draw_choice(const char* key, const std::vector<std::string>& entries) {
  UI::options(editor_.sections(), entries, int(settings_.whole(key)), [this, key](int entry) {
    settings_.set(key, entry);
    plan_soon();
  }).set_name(key);
}

// ---- The plan

void SkirtGroups::refresh() {
  // A new group is planned even without planned_, as there is nothing installed to show for it.
  // The page is compared because the settings may be left from another one.
  if ((planned_ || id_ == 0) && !settings_.empty() && page_ == editor_.page) return plan_soon();
  hide_plan();
  show_installed();
}

// The button goes off at once, so that a plan that no longer fits the settings can't be written.
void SkirtGroups::plan_soon() {
  planned_ = true;
  if (apply_) apply_->set_disabled(true);
  if (wait_ < 0) wait_ = PAUSE;
}

// Counts down to the next plan; a negative wait_ means that none is due. The conditions are
// checked only when the time is up, as the page or the model may have changed during the wait.
void SkirtGroups::frame(double seconds) {
  if (wait_ < 0) return;
  wait_ -= seconds;
  if (wait_ > 0) return;
  wait_ = -1;
  if (editor_.space().model() && planned_ && !settings_.empty() && page_ == editor_.page) make_plan();
}

// Parts with a problem are still previewed but can't be applied. With the interior open the plan
// is made all the same, only without a preview.
void SkirtGroups::make_plan() {
  plan_ = ProtectionLayout::plan(editor_.context(), settings_, keep_);
  if (readout_) readout_->set_text(plan_text());
  if (apply_) apply_->set_disabled(plan_.parts.empty() || !plan_.problem.empty());
  const bool shown = !plan_.parts.empty() && !editor_.interior_open;
  editor_.space().external_preview(shown ? plan_.parts : std::vector<Dict>(), shown ? id_ : 0);
  editor_.selection.refresh();
}

// Clears the picture and the button only; plan_ and the draft stay as they are.
void SkirtGroups::hide_plan() {
  editor_.space().external_preview({});
  if (apply_) apply_->set_disabled(true);
}

std::string SkirtGroups::plan_text() const {
  const double height = settings_.real("height"), mm = settings_.real("thickness");
  const std::size_t count = plan_.parts.size();
  std::string text;
  if (External::is_long(kind()) && count > 0) {
    text = Text::format("%d 件整体履带罩 · %.0f mm\n最低离地 %.2f m · %.1f kg", count, mm,
                        plan_.ground_gap.value_or(0), plan_.mass);
  } else if (plan_.ground_gap && count > 0) {
    std::vector<std::string> lengths;
    for (const Dict& part : plan_.parts) {
      const bool left = part.dict("external").whole("side") < 0;
      lengths.push_back(Text::format("%s %.2f m", left ? "左" : "右", part.real("width")));
    }
    text = Text::format("%s · %.2f m 高 · %.0f mm\n离地 %.2f m · %.1f kg", Text::join(lengths, " / "), height,
                        mm, *plan_.ground_gap, plan_.mass);
  } else {
    const Box hull = ProtectionLayout::hull_bounds(*Plate::frames(editor_.context(), true));
    const double length = hull.size().z * (settings_.real("end") - settings_.real("start"));
    text = Text::format("%.2f m 覆盖 · %.2f m 高 · %.0f mm\n%d 块 · %.1f kg", length, height, mm, count,
                        plan_.mass);
  }
  std::vector<std::string> notes;
  if (!plan_.problem.empty()) notes.push_back(plan_.problem);
  // Equal notes are shown once, and one that repeats the problem isn't shown again.
  for (const std::string& note : plan_.notes)
    if (std::ranges::find(notes, note) == notes.end()) notes.push_back(note);
  for (const std::string& note : notes) text += "\n" + note;
  return text;
}

// Weighs the panels as they stand in the design, each with its own pose and layout, so changes to
// single ones count. The frames are fetched once for all of them.
void SkirtGroups::show_installed() {
  if (!readout_) return;
  const DesignContext& context = editor_.context();
  const Shared<MountFrames> frames = Plate::frames(context);
  const std::vector<Dict> panels = members(editor_.design, id_);
  double mass = 0;
  for (const Dict& panel : panels) {
    const Shared<External::Layout> layout =
        Clearance::external_layout(context, panel, Plate::pose(panel, *frames));
    mass += External::metrics(panel, *frames, layout.get()).mass;
  }
  readout_->set_text(Text::format("%.2f m 高 · %.0f mm\n%d 块已装 · %.1f kg", settings_.real("height"),
                                  settings_.real("thickness"), panels.size(), mass));
}

// ---- Writing it

void SkirtGroups::commit() {
  if (plan_.parts.empty() || !plan_.problem.empty()) return;
  // Panels that take the place of old ones need no new room: 6 installed and 8 planned ask for 2,
  // while 8 and 6 ask for 0. Taking the smaller number also keeps the unsigned difference from
  // wrapping below zero.
  const std::size_t replaced = std::min(members(editor_.design, id_).size(), plan_.parts.size());
  if (!editor_.kit.has_room("armor", plan_.parts.size() - replaced)) return;
  const int count = int(plan_.parts.size());
  id_ = ProtectionLayout::install_group(editor_.design, settings_, plan_.parts, keep_);
  // With settings_ empty, load() reads back what is stored under the new id.
  settings_ = {};
  plan_ = {};
  leave();
  // change_kind() may have turned this off for the plan that was just written.
  keep_ = true;
  // The selection is a place in `armor`, which may hold another part by now.
  editor_.selected = -1;
  editor_.installed(Text::format(wording(page_).applied, count), "mount");
}

void SkirtGroups::remove() {
  ProtectionLayout::remove_group(editor_.design, id_);
  // page_ stays, so load() doesn't pick another installed group by itself but offers a new one
  // with default settings.
  id_ = 0;
  settings_ = {};
  leave();
  editor_.selected = -1;
  editor_.installed("已拆除该组防护件。", "remove");
}

}  // namespace tess
