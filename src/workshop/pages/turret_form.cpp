/*
 * Draws the turret page: adding turrets, shaping the selected one, choosing how it is mounted and
 * showing its figures. draw takes one of three courses: a short page for a free-form turret, the
 * outline editor, or the full parameter page. Each course creates only the labels it needs, and
 * refresh fills those that exist. Sliders write straight into the turret's record, which its Dict
 * copies share, and then sync the component.
 */
#include "workshop/pages/turret_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/gun_form.hpp"
#include "workshop/pages/outline_forms.hpp"
#include "workshop/pages/weapon_stations.hpp"
#include "workshop/planning/structural_plan.hpp"
#include "workshop/shaping/quick_shape.hpp"

namespace tess {

namespace {

constexpr FieldSpec SIZE[]{{"width", "炮塔宽度", 0.95, 3.6, 0.02, " m"},
                           {"length", "炮塔长度", 0.9, 3.8, 0.02, " m"},
                           {"height", "炮塔高度", 0.45, 1.45, 0.02, " m"}};

// Forms count from 1, list entries from 0, so entry 0 is form 1; draw converts in both directions.
std::vector<std::string> form_names() {
  std::vector<std::string> names;
  for (int form = 1; form <= 8; ++form) names.emplace_back(Hull::turret_name(form));
  return names;
}

}  // namespace

Dict TurretForm::selected() const {
  return editor.selection.part("turrets");
}

// Opening by a pick in vertex mode goes straight to the outline; any other mode opens the
// parameters.
void TurretForm::opened(const ScenePick&) {
  outline_ = editor.selection.mode() == PickMode::VERTEX;
  if (outline_) edit_vertices();
}

// The turret is installed in a copy of the design and shown as a proposal, so this method leaves
// the design itself alone. At the limit the index is negative and only a message appears.
void TurretForm::add() {
  const Dict draft = editor.design.copy();
  const int made = Mounts::install_turret(draft, form_);
  if (made < 0) return editor.message("已达到炮塔安装上限。");
  editor.proposal.present_install(draft, "turrets", made, "炮塔");
}

// An empty function means no quick install: for another card, or once the design has a turret.
std::function<void()> TurretForm::quick_install(std::string_view card) {
  if (card != "turret" || !editor.design.array("turrets").empty()) return {};
  return [this] { add(); };
}

// ---- The page

void TurretForm::draw() {
  Column& page = editor.sections();
  // The returns below may skip making these labels; cleared first, they tell refresh which figures
  // this page has.
  volume_ = traverse_ = nullptr;
  Row& row = UI::row(page);
  UI::options(row, form_names(), form_ - 1, [this](int entry) { form_ = entry + 1; }).expand();
  UI::button(row, "加装炮塔", [this] { add(); });
  const Dict turret = editor.kit.list(editor.design.array("turrets"), editor.kit.station_labels("turrets"));
  // Nothing more is drawn without a selected turret, or when draw_tools reports that it has taken
  // over the page.
  if (turret.empty() || draw_tools(id_of(turret))) return;
  if (Free::active(turret)) return draw_free(turret);

  const bool cast = Cast::uses(turret);
  volume_ = &UI::notice(page, "", UI::ACCENT);
  UI::button(page,
             outline_ ? "返回炮塔参数"
             : cast   ? "高级截面编辑"
                      : "高级轮廓 · 俯视",
             [this] {
               // The flag decides which page draw builds, so it is flipped before the form is
               // rebuilt.
               outline_ = !outline_;
               editor.rebuild_form(true);
               editor.refresh_preview();
             });
  if (outline_) {
    // traverse_ is still null here, so this fills in the volume only and spares compiling the
    // design.
    refresh();
    if (cast) return draw_cast_outline(editor, turret, section_);
    return draw_outline(editor, turret, true);
  }
  draw_shape(turret);
  traverse_ = &UI::notice(page, "", UI::ACCENT);
  draw_mount(turret);
  Row& actions = UI::row(page);
  // The gun page is told its host before it is opened. The id is captured by value, as the button
  // outlives this call.
  UI::button(actions, "本塔加装火炮", [this, id = id_of(turret)] {
    if (GunForm* guns = editor.find_form<GunForm>()) guns->install_on(id);
    editor.navigation.select_page("gun");
  }).expand();
  UI::button(actions, "复制炮塔", [this] { copy_station(editor, "turrets"); }).expand();
  // A cast turret already got its size fields in draw_shape.
  if (!cast) editor.kit.fields(turret, SIZE, true);
  editor.kit.position(turret);
  editor.kit.rotation_fields(turret);
  editor.kit.remove("拆除炮塔及炮位");
  // Both labels were made empty and get their text here.
  refresh();
}

// Has neither figure label, so refresh finds nothing to fill on this page. The ring can be edited
// only while the turret is mounted on one.
void TurretForm::draw_free(const Dict& turret) {
  static constexpr std::string_view MODES[]{"旋转座圈", "保留塔壳", "固定战斗室"};
  draw_overall_size(editor, id_of(turret));
  editor.kit.choice(turret, "mount_mode", MODES, "已更新炮塔安装方式。");
  if (WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING) draw_ring(editor, turret);
  draw_turret_remake(editor, turret);
  editor.kit.position(turret);
  editor.kit.rotation_fields(turret);
  editor.kit.remove("拆除炮塔及炮位");
}

// The extra name at the front stands for form 0, so here the entry equals the form number, unlike
// in the list for the next turret.
void TurretForm::draw_shape(Dict turret) {
  std::vector<std::string> names = form_names();
  names.insert(names.begin(), "原有炮塔轮廓");
  UI::options(editor.sections(), names, int(turret.whole("form")),
              [this, turret](int form) { set_form(turret, form); });
  if (Cast::uses(turret)) {
    editor.kit.fields(turret, SIZE, true);
    // The casting's fields live in a record of their own inside the turret, so the specs are built
    // from the table and applied to that record.
    std::vector<FieldSpec> fields;
    for (const Cast::Field& field : Cast::FIELDS)
      fields.push_back({field.key, field.label, field.low, field.high});
    editor.kit.fields(turret.dict("cast"), fields, true);
  } else if (turret.whole("form") != 0 || turret.has("outline")) {
    // `usual` is shown until the turret has a value of its own: 8° for the sides, 5° for the ends.
    // The sliders appear only for a numbered form or a stored outline.
    const auto slope = [&](const char* key, const char* title, double usual) {
      editor.kit.slider({.title = title,
                         .value = turret.real(key, usual),
                         .low = 0,
                         .high = 30,
                         .step = 1,
                         .unit = "°",
                         .apply = [this, turret, key](double value) mutable {
                           turret.set(key, value);
                           editor.selection.sync_component();
                         }});
    };
    slope("side_slope", "炮塔侧壁倾角", 8);
    slope("end_slope", "炮塔前后壁倾角", 5);
  }
}

// Only a turret on a ring can turn, so only that case offers ring sizes and a traverse drive.
void TurretForm::draw_mount(const Dict& turret) {
  using enum WeaponLayout::MountMode;
  Column& page = editor.sections();
  static constexpr std::string_view MODES[]{"旋转炮塔 · 带座圈", "拆除座圈 · 保留塔壳",
                                            "固定战斗室 · 连接车体"};
  editor.kit.choice(turret, "mount_mode", MODES, "已更新安装方式，保留火炮和内部部件。");
  const int id = id_of(turret);
  switch (WeaponLayout::mount_mode(turret)) {
    case RING:
      draw_ring(editor, turret);
      draw_drive(editor, ModuleKind::TRAVERSE_UNIT, ModuleKind::ELECTRIC_TRAVERSE_UNIT, id, "安装方向机",
                 "安装电动方向机");
      break;
    case UNSEATED:
      UI::notice(page, "座圈已拆除。可恢复座圈或将塔壳固定连接到车体。");
      break;
    case FIXED:
      // The notice is for modules hosted by this turret in the "ring" zone, which keep their place
      // when the shell is fixed to the hull.
      if (std::ranges::any_of(records(editor.design, "modules"), [id](const Dict& part) {
            return host_of(part) == id && part.text("zone") == "ring";
          }))
        UI::notice(page, "跨层部件保留原位置。若与底板重叠，可调整部件或拆除底板。");
      break;
  }
}

// Shared by the parameter page and the free-form page. Each slider writes one key; the values
// shown come from ring_size and ring_height, so they exist even when the turret stores none.
void draw_ring(Workshop& editor, Dict turret) {
  using namespace WeaponLayout;
  const Vec2 size = ring_size(turret);
  const auto row = [&](const char* title, const char* key, double value, double low, double high) {
    editor.kit.slider({.title = title,
                       .value = value,
                       .low = low,
                       .high = high,
                       .unit = " m",
                       .apply = [&editor, turret, key](double next) mutable {
                         turret.set(key, next);
                         editor.selection.sync_component();
                       }});
  };
  row("座圈宽度", "ring_width", size.x, RING_MIN_SPAN, RING_MAX_SPAN);
  row("座圈长度", "ring_length", size.y, RING_MIN_SPAN, RING_MAX_SPAN);
  row("座圈本体高度", "ring_height", ring_height(turret), RING_MIN_HEIGHT, RING_MAX_HEIGHT);
  UI::notice(editor.sections(), "座圈移动时炮塔随动。底座可独立调长宽，回转开口随短边调整。");
  UI::button(editor.sections(), "使用推荐座圈", [&editor, turret]() mutable {
    // Without these keys the ring goes back to its automatic size. ring_diameter has no slider
    // here but must go too, or a stored one would remain.
    for (const char* key : {"ring_diameter", "ring_width", "ring_length", "ring_height"}) turret.remove(key);
    editor.selection.sync_component();
    editor.installed("座圈已恢复自动尺寸。");
  });
}

void TurretForm::set_form(const Dict& turret, int form) {
  WeaponLayout::turret_form(turret, form);
  editor.selection.sync_component();
  editor.installed("已更新塔壳轮廓和相关炮位。");
}

// ---- Figures

void TurretForm::refresh() {
  // With no turret selected the volume reads 0, and a negative result is shown as 0 as well.
  const Dict turret = selected();
  if (volume_) {
    const double volume = turret.empty() ? 0 : Plan::stats(editor.context(), id_of(turret)).volume;
    volume_->set_text(Text::format("有效舱室 %.2f m³", std::max(0.0, volume)));
  }
  // The volume needs no compiled design; the traverse figures do, so compiling waits until there
  // is a label for them.
  if (!traverse_ || turret.empty()) return;
  const Blueprint made = Compiler::compile(editor.design, {.draft_report = true});
  if (!made.report) return;
  const auto found = made.report->traverses.find(id_of(turret));
  if (found == made.report->traverses.end()) return;
  const TraverseProfile& traverse = found->second;
  // Speed 0 reads as fixed. A turret that turns without a drive module is cranked by hand: speed 6
  // with drive −1 gives "基础手摇". Otherwise the text follows the module.
  std::string drive = traverse.speed > 0 ? "基础手摇" : "炮塔固定";
  if (traverse.speed > 0 && traverse.drive >= 0) {
    // `drive` is a place in the modules list, not an id, and is valid only when not negative, as
    // tested above.
    const Dict part = editor.design.array("modules").dict(std::size_t(traverse.drive));
    drive = module_kind(part) == ModuleKind::ELECTRIC_TRAVERSE_UNIT
                ? std::string(Design::module_spec(ModuleKind::ELECTRIC_TRAVERSE_UNIT).name)
            : WeaponLayout::powered(part) ? "发动机助力"
                                          : "手动机构";
  }
  traverse_->set_text(Text::format("%s · 旋转 %.1f°/s\n炮塔总成 %.0f kg · 惯量 %.0f kg·m²", drive,
                                   traverse.speed, traverse.mass, traverse.inertia));
}

}  // namespace tess
