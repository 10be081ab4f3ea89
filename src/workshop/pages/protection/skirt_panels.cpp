/*
 * Draws the page for single skirt and grille panels and handles the taps that put them on the
 * vehicle. draw() picks a panel from the armour list and builds the fields for its kind; edits
 * write into that panel's record and then sync the selection. start_placing() arms a mode in which
 * tap() looks for a mounting surface, installs a new panel or moves an old one, and hands over to
 * finish(). While that mode lasts, the page shows little more than the prompt and the list.
 * editor_.selected is a position in the armour list, whereas moving_ and finish() work with ids.
 */
#include "workshop/pages/protection/skirt_panels.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/pages/protection/panel_parts.hpp"
#include "workshop/pages/protection/protection_form.hpp"
#include "workshop/planning/protection_layout.hpp"

namespace tess {

namespace {

constexpr double SURFACE_REACH = 0.12;  // m that a tap may miss the nearest place

// Turns an id into a position in the whole armour list, which is what open_panel is given. It is
// -1 if no part has that id.
int place_of(const Dict& design, int id) {
  int index = 0;
  for (const Dict& part : records(design, "armor")) {
    if (id_of(part) == id) return index;
    ++index;
  }
  return -1;
}

}  // namespace

// ---- The page

void SkirtPanels::draw() {
  const std::vector<int> kinds = panel_kinds(editor_.page);
  // catalog_ survives a change of page, and the other page may not offer that kind. draw_catalog
  // relies on it being one of kinds.
  if (std::ranges::find(kinds, catalog_) == kinds.end()) catalog_ = kinds.front();
  draw_catalog(kinds);
  const Dict panel = draw_list();
  if (panel.empty()) return;
  readout_ = &UI::notice(editor_.sections(), "", UI::ACCENT);
  // The readout is already there, so refresh() can fill it during placing, but the panel's fields
  // and tools stay away until the tap is done or cancelled.
  if (placing()) return;
  if (External::is_full_length(External::kind(panel))) return draw_old_side(panel);
  draw_panel(panel);
}

void SkirtPanels::draw_catalog(const std::vector<int>& kinds) {
  Column& page = editor_.sections();
  if (placing()) {
    UI::notice(page, Text::format("点按车体或炮塔，为「%s」选择安装面。", External::PROFILES[placing_].name),
               UI::ACCENT);
    UI::button(page, "取消放置", [this] { cancel_placing(); });
    return;
  }
  // This page has no catalogue of single kinds to add. Its check comes after the prompt, since its
  // panels can still be re-attached.
  if (editor_.page == Long::PAGE) return;
  const int active = int(std::ranges::find(kinds, catalog_) - kinds.begin());
  UI::options(page, kind_names(kinds), active, [this, kinds](int entry) {
    catalog_ = kinds[entry];
    editor_.rebuild_form();
  }).set_name("NewKind");
  draw_kind_card(page, catalog_);
  UI::prominent(UI::button(page, "点选表面安装", [this] { start_placing(catalog_, 0); }));
}

// Besides drawing the picker this settles the selection: a selected part that isn't on this page
// gives way to the first one that is, and with no panels at all the selection becomes -1.
Dict SkirtPanels::draw_list() {
  std::vector<int> places;
  std::vector<std::string> titles;
  int index = 0;
  for (const Dict& part : records(editor_.design, "armor")) {
    if (part.has("external") && External::page(part) == editor_.page) {
      places.push_back(index);
      titles.push_back(panel_title(part));
    }
    // Counts skipped parts too, as places holds positions in the whole list. If only parts 1 and 3
    // belong to this page, the picker's entry 1 stands for part 3.
    ++index;
  }
  if (places.empty()) {
    editor_.selected = -1;
    if (editor_.page == Long::PAGE)
      UI::notice(editor_.sections(), "先在普通模式应用一组，也可以直接点选车上的侧裙板。");
    return {};
  }
  const auto shown = std::ranges::find(places, editor_.selected);
  const int active = shown == places.end() ? 0 : int(shown - places.begin());
  editor_.selected = places[active];
  OptionPicker& picker = UI::options(editor_.sections(), titles, active, [this, places](int entry) {
    form_.open_panel(places[entry]);
    // The corner chosen on the last panel means nothing on the next one's outline.
    corner_ = 0;
    editor_.rebuild_form();
    editor_.selection.refresh();
  });
  picker.set_name("Panel");
  picker.set_ellipsis(true);
  return editor_.selection.part("armor");
}

// Side skirts of the older kind can't be changed one by one.
void SkirtPanels::draw_old_side(const Dict& panel) {
  UI::prominent(UI::button(editor_.sections(), "编辑整组全长侧裙",
                           [this, panel] { form_.open_group(int(panel.dict("external").whole("group"))); }));
  Row& row = UI::row(editor_.sections());
  form_.add_hiding(row, "本侧", External::key(panel));
  UI::button(row, "拆除", [this] { editor_.selection.delete_component(); });
}

void SkirtPanels::draw_panel(const Dict& panel) {
  draw_size(panel);
  draw_tools(panel);
  if (editor_.page == Long::PAGE) {
    draw_long_skirt(panel);
  } else if (editor_.build_level > 0) {
    draw_form(panel);
    editor_.kit.position(panel);
    editor_.kit.rotation_fields(panel);
    if (editor_.build_level > 1) draw_outline(panel);
  }
}

// The same width field has different meanings and limits. A covered panel is measured over the
// whole side and starts at 0.75 m; others start at 0.14 m and end at Plate::MAX_WIDTH.
void SkirtPanels::draw_size(const Dict& panel) {
  const bool cover = External::is_covered(panel), corner = panel.has("corner");
  const char* width = cover ? "单侧总长" : corner ? "侧向翼长" : is_old_panel(panel) ? "板块宽度" : "长度";
  const FieldSpec fields[]{
      {"width", width, cover ? 0.75 : 0.14, cover ? External::MAX_FULL_LENGTH : Plate::MAX_WIDTH, 0.01, " m"},
      {"height", "高度", 0.14, Plate::MAX_HEIGHT, 0.01, " m"},
      {"thickness", "厚度", 2, Plate::MAX_MM, 1, " mm"}};
  editor_.kit.fields(panel, fields, true);
  // The second wing of a corner panel has its length in the nested corner record, so it needs a
  // fields call of its own.
  if (!corner) return;
  static constexpr FieldSpec RETURN[]{{"return_width", "转角回翼长度", 0.14, Plate::MAX_WIDTH, 0.01, " m"}};
  editor_.kit.fields(panel.dict("corner"), RETURN, true);
}

void SkirtPanels::draw_tools(const Dict& panel) {
  Flow& row = editor_.sections().add<Flow>("PanelTools");
  // The panel's own id goes along, so the next tap moves this panel instead of adding one.
  UI::button(row, "重新吸附", [this, panel] { start_placing(External::kind(panel), id_of(panel)); });
  if (!External::is_covered(panel)) UI::button(row, "复制一块", [this, panel] { copy(panel); });
  form_.add_hiding(row, "本块", External::key(panel));
  UI::button(row, "拆除", [this] { editor_.selection.delete_component(); });
}

// Its kind, its steel and its outline.
void SkirtPanels::draw_form(Dict panel) {
  Column& page = editor_.sections();
  const std::vector<int> grilles = panel_kinds("grille");
  std::vector<int> kinds;
  // A panel with a corner is offered grille kinds only; the flat ones may also become skirts.
  if (!panel.has("corner")) kinds = panel_kinds("skirts");
  kinds.insert(kinds.end(), grilles.begin(), grilles.end());
  const int active = int(std::ranges::find(kinds, External::kind(panel)) - kinds.begin());
  UI::options(page, kind_names(kinds), active, [this, panel, kinds](int entry) {
    // The kind is changed before open_panel, because the new kind decides which page the panel
    // belongs to.
    External::change_kind(panel, kinds[entry]);
    form_.open_panel(editor_.selected);  // grilles have a page of their own
    editor_.selection.sync_component();
    editor_.installed("已更换母胚，保留该段的安装位置与尺寸。");
  }).set_name("PanelKind");

  if (!External::is_rubber(panel)) {
    draw_steel(page, int(panel.whole("material")), [this, panel](int material) mutable {
      panel.set("material", material);
      changed();
    });
  }
  // The first entry is a prompt, not a shape, hence entry - 1 in the handler: entry 1 is shape 0.
  // Disabling entry 0 below keeps -1 from being picked.
  std::vector<std::string> shapes{"选择轮廓样式"};
  shapes.insert(shapes.end(), External::SHAPES.begin(), External::SHAPES.end());
  OptionPicker& picker = UI::options(page, shapes, 0, [this, panel](int entry) {
    External::set_shape(panel, entry - 1);
    changed();
    corner_ = 0;
    editor_.rebuild_form();
  });
  picker.set_name("Outline preset");
  picker.set_entry_disabled(0, true);
}

// To be called after the record was written: it carries the new values to the selected component
// and then reports the change.
void SkirtPanels::changed() {
  editor_.selection.sync_component();
  editor_.changed();
}

// ---- What long skirts have besides

void SkirtPanels::draw_long_skirt(Dict panel) {
  Column& page = editor_.sections();
  // The sheet and its hangers have a nested record, while steel and outline belong to the panel
  // itself. That is why the handlers here write to two different records.
  Dict hangers = panel.dict("skirt_panel");
  UI::options(page, {"钢制板", "柔性橡胶板"}, hangers.flag("rubber"), [this, hangers](int entry) mutable {
    hangers.set("rubber", entry == 1);
    changed();
    editor_.rebuild_form();
  }).set_name("Sheet");
  // Rubber has no steel to choose. The handler above rebuilds the form so that this choice comes
  // and goes with the sheet.
  if (!hangers.flag("rubber")) {
    draw_steel(page, int(panel.whole("material")), [this, panel](int material) mutable {
      panel.set("material", material);
      changed();
    });
  }
  draw_percent(hangers, "rail_x", "支架前后位置", {-25, 25});
  draw_percent(hangers, "rail_y", "支架高度", {-25, 25});
  editor_.kit.position(panel);
  editor_.kit.rotation_fields(panel);
  // A covered panel gets its shape from the folds and drops below, so it has no outline to drag.
  if (!External::is_covered(panel)) return draw_outline(panel);

  static constexpr FieldSpec FOLDS[]{{"front_run", "前部折面长度", 0.06, 1.2, 0.01, " m"},
                                     {"rear_run", "尾部折面长度", 0.06, 1.2, 0.01, " m"},
                                     {"reach", "顶盖向内覆盖宽度", 0.14, 4.5, 0.01, " m"}};
  const Dict cover = panel.dict("skirt_cover");
  editor_.kit.fields(cover, FOLDS, true);
  draw_percent(cover, "front_drop", "前部下探", {6, 90});
  draw_percent(cover, "mid_depth", "中部侧面下垂", {6, 108});
  draw_percent(cover, "rear_drop", "尾部下探", {6, 90});
}

// The record keeps a share while the slider shows percent: 0.25 is shown as 25, and 12 is stored
// as 0.12. The range is in percent as well.
void SkirtPanels::draw_percent(Dict record, const char* key, const char* title, const Vec2& range) {
  editor_.kit.slider({.title = title,
                      .value = record.real(key) * 100,
                      .low = range.x,
                      .high = range.y,
                      .step = 1,
                      .unit = " %",
                      .apply = [this, record, key](double value) mutable {
                        record.set(key, value / 100);
                        editor_.selection.sync_component();
                      }});
}

// ---- Placing

void SkirtPanels::start_placing(int kind, int moving) {
  // placing_ at 0 or above is what switches tap() on. Both fields are set before rebuild_form, as
  // draw() looks at placing() to choose what to show.
  placing_ = kind;
  moving_ = moving;
  editor_.selection.direct = false;
  editor_.selection.dismissed = true;
  editor_.look_from_outside();
  editor_.rebuild_form();
  editor_.selection.refresh();
  editor_.message("点按合适的车体或炮塔装甲表面。");
}

// Ends the mode without touching the page or the selection, for callers that see to those
// themselves. cancel_placing also brings the dismissed selection back and redraws.
void SkirtPanels::stop_placing() {
  placing_ = -1;
  moving_ = 0;
}

void SkirtPanels::cancel_placing() {
  stop_placing();
  editor_.selection.dismissed = false;
  editor_.rebuild_form();
}

// True means that the tap was used up, not that a panel was placed. A refused tap returns true as
// well and leaves the mode on, so the player can try another spot.
bool SkirtPanels::tap(const Vec2& at) {
  if (!placing()) return false;
  const auto refuse = [this](std::string_view why) {
    editor_.message(why);
    return true;
  };
  const ScenePick hit = pick_armor(editor_.space(), at, {});
  if (!hit) return refuse("请选择可安装的车体或炮塔表面。");
  const DesignContext& context = editor_.context();
  const Shared<MountFrames> frames = Plate::frames(context);
  const std::optional<MountSpot> spot =
      Plate::nearest(*frames, hit.point, {.host = hit.turret, .face = hit.face, .aligned_with = hit.normal});
  // There may be no spot at all, so that is tested before the distance.
  if (!spot || spot->distance > SURFACE_REACH) return refuse("该位置没有可用支撑面。");

  const Dict design = editor_.design;
  // Moving works on the record found in the design, so the panel keeps its id and settings.
  Dict panel = moving_ > 0 ? WeaponLayout::find(design.array("armor"), moving_) : Dict();
  const bool fresh = panel.empty();  // also when the one to be moved is gone
  if (fresh) panel = External::fresh(placing_);
  if (External::layout(panel)->triangles.empty())
    return refuse("该防护件的轮廓没有可用实体，请调整轮廓后再安装。");
  // Only a new panel needs room in the list; one that is moved has its place already.
  if (fresh && !editor_.kit.has_room("armor")) return true;

  const Basis& axes = spot->frame->basis;
  // The panel stands off along the surface's normal by 8 cm plus its own thickness, which is in
  // mm: 20 mm gives 0.10 m.
  Transform pose{axes, spot->point + axes[2] * (0.08 + panel.real("thickness") / 1000)};
  // Only for the hull. It has to come before the side is worked out, since it may shift the
  // origin.
  if (hit.turret == 0) pose.origin = Clearance::separate_running(context, panel, pose);
  // Within 2 cm of the middle counts as neither side: x = 0.01 gives 0, x = -0.5 gives -1.
  const int side = std::abs(pose.origin.x) <= 0.02 ? 0 : pose.origin.x < 0 ? -1 : 1;
  // A panel that goes to a turret or to another side no longer fits its group's layout. The old
  // side is compared here, so it must not be overwritten before.
  if (hit.turret != 0 || side != panel.dict("external").whole("side"))
    ProtectionLayout::release_group(design, panel);
  panel.dict("external").set("side", side);
  External::install(panel, *spot->frame, spot->point, pose);
  const int id = fresh ? WeaponLayout::insert(design, "armor", panel) : id_of(panel);
  // The mode ends before finish(), so a page drawn from there shows the panel and not the prompt.
  stop_placing();
  finish(id, "防护件和支架已贴合选定表面。");
  return true;
}

void SkirtPanels::copy(const Dict& panel) {
  const Shared<MountFrames> frames = Plate::frames(editor_.context());
  Transform pose = Plate::pose(panel, *frames);
  // The copy goes one width and a gap of 5 cm along the panel's own x axis: 1.25 m for a panel of
  // 1.2 m.
  const double offset = panel.real("width") + 0.05;
  pose.origin += pose.basis[0] * offset;
  const std::optional<MountSpot> spot =
      Plate::nearest(*frames, pose.origin, {.host = mount_host(panel), .aligned_with = pose.basis[2]});
  // The farther the step, the more a curved or bent surface may fall away, so the tolerance grows
  // with it: an offset of 1.25 m allows 0.855 m.
  if (!spot || spot->distance > 0.38 + 0.38 * offset)
    return editor_.message("邻接位置没有合适的支撑面。可以点选其他表面安装。");
  if (!editor_.kit.has_room("armor")) return;
  const Dict made = panel.copy();
  // The copy must not pass for a member of the original's group or for its counterpart, so these
  // ties are cut before it is installed.
  made.dict("external").merge({{"group", 0}, {"slot", -1}, {"peer", 0}});
  External::install(made, *spot->frame, spot->point, pose);
  finish(WeaponLayout::insert(editor_.design, "armor", made), "已复制到同一结构的邻接位置。");
}

// Shared end of tap() and copy(). The panel must be in the design by now, since its id is looked
// up there to select it.
void SkirtPanels::finish(int id, std::string_view said) {
  form_.open_panel(place_of(editor_.design, id));
  editor_.selection.sync_component();
  editor_.installed(said, "mount");
}

// ---- What it is and what is wrong with it

void SkirtPanels::refresh() {
  const Dict panel = form_.selected_panel();
  // The page may not have been drawn yet, or nothing suitable is selected.
  if (!readout_ || panel.empty()) return;
  const DesignContext& context = editor_.context();
  const Shared<MountFrames> frames = Plate::frames(context);
  const Transform pose = Plate::pose(panel, *frames);
  // Worked out once for this pose, then used for both the metrics and the warnings so that they
  // agree.
  const Shared<External::Layout> layout = Clearance::external_layout(context, panel, pose);
  const External::Metrics metrics = External::metrics(panel, *frames, layout.get());

  const double mm = panel.real("thickness");
  const char* steel = External::is_rubber(panel)     ? "橡胶与金属压条"
                      : panel.whole("material") == 0 ? "均质轧制钢"
                                                     : "铸造钢";
  // Panels with a skirt_panel record show their plain thickness. For others it is scaled by the
  // share that is solid: 10 mm at a screen value of 0.5 reads 5.0 mm.
  const std::string protection = panel.has("skirt_panel")
                                     ? Text::format("实体厚度 %.1f mm", mm)
                                     : Text::format("实体命中防护 %.1f mm", mm * External::screen(panel));
  std::string text = Text::format("%s · %s\n%.2f × %.2f m · %.1f kg\n%s",
                                  WeaponLayout::label(editor_.design, "turrets", mount_host(panel)), steel,
                                  panel.real("width"), panel.real("height"), metrics.mass, protection);
  for (const std::string& warning : Clearance::warnings(context, panel, pose, *layout))
    text += "\n" + warning;
  if (metrics.braces.empty()) text += "\n缺少安装支撑。请重新吸附。";
  readout_->set_text(text);
}

}  // namespace tess
