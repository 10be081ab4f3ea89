/*
 * Adds plain armour plates to a design and edits the selected one. Picking a surface and adding
 * are separate steps: tap stores the touched place in surface_, and add uses it up for the next
 * plate. The controls write straight into the plate's record, which the Dict handles share, and
 * then sync the selected component. What changes the set of controls, such as a shape or the
 * details switch, also rebuilds the form.
 */
#include "workshop/pages/plate_editor.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/outline_edit.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/pages/armor_choices.hpp"

namespace tess {

namespace {

constexpr const char* FULL = "装甲板已达安装数量上限。";

// The "armor" array also holds parts with these keys; they are kept out of this editor's
// numbering.
bool is_plain(const Dict& part) {
  return !part.has("external") && !part.has("composite") && !part.has("era");
}

}  // namespace

// Drops a pending pick and a stored surface, while the preset and the details switch stay as they
// were.
void PlateEditor::reset() {
  open = picking_ = false;
  surface_.reset();
}

void PlateEditor::draw() {
  Column& page = editor_.sections();
  scale_ = draw_thickness_switch(editor_);
  Row& row = UI::row(page);
  // The last preset is not offered for new plates, though the list below can still name a plate
  // that has it.
  UI::options(row, {Plate::PRESETS.begin(), Plate::PRESETS.end() - 1}, preset_, [this](int preset) {
    preset_ = preset;
  }).expand();
  UI::button(row, "添加", [this] { add(); });
  UI::button(page, "选择安装面", [this] {
    picking_ = true;
    editor_.look_from_outside();
    editor_.message("点选车体或炮塔表面，为下一块装甲指定位置。");
  });

  int number = 0;
  // Counts plain plates alone: with plain, era, plain in the array the names begin with 01 and 02.
  // The others get an empty name and leave the counter untouched.
  const Dict plate = editor_.kit.part_list("armor", [&](const Dict& part, int) {
    return is_plain(part) ? Text::format("%02d  %s", ++number, Plate::PRESETS[part.whole("preset")])
                          : std::string();
  });
  if (!plate.empty()) draw_plate(plate);
}

void PlateEditor::add() {
  // On failure surface_ is kept, so the chosen place is still there for another try.
  if (!Mounts::add_armor(editor_.design, preset_, surface_)) return editor_.message(FULL);
  const Array armor = editor_.design.array("armor");
  editor_.selection.select(int(armor.size()) - 1);
  // One choice serves one plate; the next starts without a surface unless the player picks again.
  surface_.reset();
  const bool provisional = armor.back().dict().flag("provisional");
  editor_.selection.sync_component();
  editor_.installed(provisional ? "已在暂定位置安装装甲板，请检查是否重叠。"
                                : "装甲板已贴合所选表面。可以微调位置、旋转和尺寸。",
                    "mount");
}

// While picking, a tap that misses is consumed too and the pick goes on. A hit changes nothing in
// the design, it just remembers where add shall put the plate.
bool PlateEditor::tap(const Vec2& at) {
  if (!picking_) return false;
  if (const ScenePick hit = pick_armor(editor_.space(), at)) {
    picking_ = false;
    surface_ = {.point = hit.point, .host = hit.turret, .face = hit.face};
    editor_.message("已选定安装面。点击添加将装甲装到该处。");
  }
  return true;
}

// ---- The selected one

void PlateEditor::draw_plate(Dict plate) {
  Column& page = editor_.sections();
  readout_ = &UI::notice(page, "", UI::ACCENT);
  // The notice was made empty just above, so it is filled at once instead of waiting for the next
  // refresh.
  write_readout();
  UI::options(page, Plate::SHAPES, int(plate.whole("shape")), [this, plate](int shape) mutable {
    plate.set("shape", double(shape));
    editor_.selection.sync_component();
    editor_.changed();
    // The vertex editor takes its points when it is drawn and would go on showing the old shape.
    editor_.rebuild_form();
  });
  static constexpr FieldSpec SIZES[]{{"width", "板宽", 0.14, 7, 0.02, " m"},
                                     {"height", "板高", 0.14, 3.8, 0.02, " m"},
                                     {"thickness", "厚度", 5, Plate::MAX_MM, 1, " mm"}};
  editor_.kit.fields(plate, SIZES, true);

  Row& row = UI::row(page);
  UI::button(row, "复制装甲", [this, plate] { duplicate(plate); });
  // The key "mount" tells an attached plate from a free one and decides which of the two buttons
  // appears.
  if (plate.has("mount")) {
    UI::button(row, "解除附着", [this, plate] {
      Plate::detach(plate, *Plate::frames(editor_.context()));
      editor_.selection.sync_component();
      editor_.installed("已解除表面附着。");
    });
  } else {
    UI::button(row, "贴合板面", [this, plate] { attach(plate); });
  }
  Button& details = UI::button(page, "高级装甲编辑", [this] {
    details_ = !details_;
    editor_.rebuild_form();
  });
  details.set_toggles(true);
  // The button is new after each rebuild, so its state has to be restored from the member.
  details.set_on(details_);
  if (details_) draw_details(plate);
  editor_.kit.rotation_fields(plate);
  editor_.kit.position(plate);
  editor_.kit.remove("拆除装甲板");
}

void PlateEditor::draw_details(Dict plate) {
  Column& page = editor_.sections();
  draw_armor_choices(editor_, int(plate.whole("material")), int(plate.whole("joint")),
                     [this, plate](Armor::Column column, int value) mutable {
                       plate.set(column == Armor::MATERIAL ? "material" : "joint", double(value));
                       editor_.selection.sync_component();
                       editor_.changed();
                     });
  // The fallback is shown for a plate without the key and is not stored until the slider moves.
  // The callback keeps key as a bare pointer, so pass string literals.
  const auto slider = [this, plate](const char* title, const char* key, double low, double high, double step,
                                    const char* unit, double fallback) {
    editor_.kit.slider({.title = title,
                        .value = plate.real(key, fallback),
                        .low = low,
                        .high = high,
                        .step = step,
                        .unit = unit,
                        .apply = [this, plate, key](double value) mutable {
                          plate.set(key, value);
                          editor_.selection.sync_component();
                        }});
  };
  slider("弧面拱高", "curve", 0, 0.48, 0.01, " m", 0);
  if (Plate::layers(plate) > 1)
    UI::notice(page, "此车辆保存了旧版分层装甲。新建间隙装甲请使用新版「间隙装甲」。");
  slider("纵向紧固件", "rows", 1, 9, 1, "", 4);
  slider("横向紧固件", "columns", 1, 12, 1, "", 6);

  UI::label(page, "拖动轮廓顶点", 16, UI::ACCENT);
  OutlineEdit& edit = page.add<OutlineEdit>("PlateOutline");
  edit.points = Plate::outline(plate);
  edit.begun.connect([this] { editor_.history.begin_edit(); });
  // Any drag turns the plate into the last entry of SHAPES, the one that goes with "vertices",
  // whatever shape it had before. The form is rebuilt when the drag ends, not here, so the editor
  // under the finger stays in place.
  edit.changed.connect([this, plate](const Polygon& points) {
    Array vertices;
    for (const Vec2& point : points) vertices.push(numbers(point));
    // Another handle on the same record, needed because the captured one is const inside this
    // lambda. A separate record would take copy(), as in duplicate.
    Dict shaped = plate;
    shaped.set("shape", double(Plate::SHAPES.size() - 1));
    shaped.set("vertices", vertices);
    editor_.selection.sync_component();
    editor_.changed();
  });
  edit.ended.connect([this] {
    editor_.history.finish_edit();
    editor_.rebuild_form();
    editor_.refresh_preview();
  });
}

void PlateEditor::duplicate(const Dict& plate) {
  constexpr double GAP = 0.06;  // m between the two
  Array armor = editor_.design.array("armor");
  if (Plate::count_regular(armor) >= Plate::MAX_REGULAR) return editor_.message(FULL);
  const Shared<MountFrames> frames = Plate::frames(editor_.context());
  Dict copy = plate.copy();
  // The pair entry belongs to the original and must not be claimed by a second plate.
  copy.remove("pair");
  const Transform pose = Plate::pose(plate, *frames);
  // Shifts along the plate's own x axis, so a turned plate gets its copy beside it in its own
  // plane. A width of 1.2 m gives a shift of 1.26 m.
  Plate::move(copy, *frames, pose.origin + pose.basis[0] * (plate.real("width") + GAP));
  armor.push(copy);
  editor_.selection.select(int(armor.size()) - 1);
  editor_.selection.sync_component();
  editor_.installed("已复制装甲板，可继续拖动。");
}

void PlateEditor::attach(Dict plate) {
  const Shared<MountFrames> frames = Plate::frames(editor_.context());
  // No host or face is given here, unlike a surface picked by tap, so the nearest spot on any of
  // them counts. Without one the plate stays free.
  const std::optional<MountSpot> spot = Plate::nearest(*frames, Plate::pose(plate, *frames).origin);
  if (!spot) return;
  Plate::attach(plate, *spot->frame, spot->point);
  // The plate now has a real place, so the mark of a makeshift one goes.
  plate.remove("provisional");
  editor_.selection.sync_component();
  editor_.installed("已对齐并附着到装甲表面。", "snap");
}

void PlateEditor::refresh() {
  show_thickness(editor_, scale_ ? scale_.get() : nullptr);
  write_readout();
}

void PlateEditor::write_readout() {
  // refresh can come when no plate is selected or no readout has been drawn.
  if (!readout_ || !editor_.selection.has("armor")) return;
  const Dict plate = editor_.selection.part("armor");
  const Vec3 normal = Plate::pose(plate, *Plate::frames(editor_.context())).basis[2];
  // The angle from the vertical, taken from the plate's normal: a level normal gives 0°, normal.y
  // of 0.5 gives 30°, a plate lying flat 90°. Rounding can push the component slightly above 1,
  // where asin would return NaN, hence the min.
  const double slope = degrees(std::asin(std::min(1.0, std::abs(normal.y))));
  readout_->set_text(Text::format(
      "%s · %s\n每层 %.0f mm · 共 %d 层 · %.0f kg\n倾角 %.0f° · %s",
      Armor::MATERIALS[plate.whole("material")], Armor::JOINTS[plate.whole("joint")], plate.real("thickness"),
      Plate::layers(plate), Plate::mass(plate), slope, plate.has("mount") ? "已附着" : "自由安装"));
}

}  // namespace tess
