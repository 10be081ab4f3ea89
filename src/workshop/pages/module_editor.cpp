/*
 * Edits one composite armour module through a form and through handles in the picture. The
 * controls write into the part's "composite" record, then update() syncs the selection and reports
 * the change; schemes set in the form pass take_scheme(), which refuses invalid ones. Resizing and
 * bending are modes that exclude each other and replace the usual handles. component() and
 * overlay() say where these stand, grip() picks a corner, take() notes the starting value and
 * drag() applies the movement to it.
 */
#include "workshop/pages/module_editor.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/materials.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/armor_section.hpp"
#include "workshop/pages/composite_form.hpp"

namespace tess {

namespace {

// The limits are written out in the text and do not follow Materials::MIN_MM and Materials::MAX_MM
// by themselves.
constexpr const char* REFUSED =
    "方案须保留实体装甲，每层至少 2 mm，总厚度至多 150 mm。请调整厚度或关闭总厚度锁定。";

// Null both when the part has no entry and when its entry holds no layout; the summary treats the
// two alike.
Shared<Composite::Layout> layout_of(const Workshop& editor, const Dict& part) {
  const Shared<Composite::Laminate> all = Composite::collect(editor.context());
  const auto found = all->find(id_of(part));
  return found == all->end() ? nullptr : found->second;
}

}  // namespace

// A shell counts as two further layers: four layers with a shell need 6 * MIN_MM.
double ModuleEditor::least_thickness(const Dict& scheme) {
  return Materials::MIN_MM * double(scheme.array("layers").size() + (scheme.real("shell") > 0 ? 2 : 0));
}

// corner_ may keep its old value, because corner() fits it to the next part.
void ModuleEditor::reset() {
  resizing_ = bending_ = false;
  look_ = CompositeArmor::Look::WHOLE;
}

// The form is not rebuilt in the middle of an edit, which would replace the control being dragged;
// the rebuilding is left to the end of the edit.
void ModuleEditor::update() {
  editor_.selection.sync_component();
  editor_.changed();
  if (!editor_.history.editing()) editor_.rebuild_form();
}

// A refused scheme rebuilds the form as well, so that its controls return to what the part really
// has.
void ModuleEditor::apply_scheme(const Dict& part, const Dict& scheme) {
  if (take_scheme(part, scheme)) return update();
  if (!editor_.history.editing()) editor_.rebuild_form();
}

// An invalid scheme leaves the part as it is. refused_ remembers that the refusal is on show, so
// the first valid scheme clears it and later ones do not wipe out other messages.
bool ModuleEditor::take_scheme(const Dict& part, const Dict& scheme) {
  const bool valid = Materials::valid(scheme);
  if (valid) Composite::set_scheme(part, scheme);
  if (valid && refused_) editor_.message("");  // it holds no longer
  if (!valid) editor_.message(REFUSED);
  refused_ = !valid;
  return valid;
}

// ---- The whole module

void ModuleEditor::draw(const Dict& part) {
  Column& page = editor_.sections();
  // A handle on the part's own record: the handlers capture it by value and still change the
  // design.
  Dict recipe = part.dict("composite");
  summary_ = &UI::notice(page, "", UI::ACCENT);
  draw_actions(part);
  UI::options(page, {"外置安装", "内置安装"}, recipe.flag("inside"), [this, recipe](int inside) mutable {
    recipe.set("inside", inside == 1);
    // draw_mount() offers no gap for a module inside, so a value left over from outside could not
    // be changed there.
    if (inside) recipe.set("gap", 0.0);
    if (inside && !editor_.interior_open) editor_.show_interior(true);
    update();
  });
  UI::options(page, Composite::SHAPES, int(recipe.whole("shape")), [this, recipe](int shape) mutable {
    recipe.set("shape", double(shape));
    update();
  });
  if (!recipe.array("contour").empty())
    UI::notice(page, "当前使用已编辑轮廓。更换母胚会保留顶点；可在高级几何中主动恢复母胚轮廓。");
  draw_size(part);

  // Each part of the form stands in a fold of its own.
  const auto fold = [&](const std::string& title, bool& open, auto draw) {
    return editor_.kit.fold(title, open, [&] { (this->*draw)(part); });
  };
  fold("安装与位置", mounting_, &ModuleEditor::draw_mount);
  fold(Text::format("材料层 · %d 层", recipe.dict("scheme").array("layers").size()), layering_,
       &ModuleEditor::draw_layers);
  // Corners can be bent only while this fold is open; otherwise their handles would stay in the
  // picture after it closes.
  if (!fold("高级几何", shaping_, &ModuleEditor::draw_shape)) bending_ = false;
  fold("剖面与装甲属性", inspecting_, &ModuleEditor::draw_inspection);
  // Comes last, as it fills the summary that was made empty above.
  refresh(part);
}

void ModuleEditor::draw_actions(const Dict& part) {
  Flow& row = editor_.sections().add<Flow>();
  UI::button(row, "复制", [this, part] {
    if (!editor_.kit.has_room("armor")) return;
    Dict copy = part.copy();
    // The copy must not carry on the pairing of the module it was made from.
    copy.remove("pair");
    const Shared<MountFrames> frames = Plate::frames(editor_.context());
    const Transform pose = Plate::pose(part, *frames);
    // Moves the copy along the module's own width axis: at 0.5 m wide it lands 0.56 m away, which
    // leaves a gap of 6 cm.
    Plate::move(copy, *frames, pose.origin + pose.basis[0] * (part.real("width") + 0.06));
    WeaponLayout::insert(editor_.design, "armor", copy);
    // Selects the last entry, which relies on insert() appending the copy.
    editor_.selection.select(int(editor_.design.array("armor").size()) - 1);
    editor_.installed("已复制装甲模块。若贴合范围不足，可重新选面。");
  });
  // Hiding is kept by the space under this key and not in the design, so it does not count as a
  // change to the vehicle.
  const std::string key = Composite::key(part);
  const bool hidden = editor_.space().external_hidden().contains(key);
  UI::button(row, hidden ? "显示" : "隐藏", [this, key, hidden] {
    editor_.space().set_external_hidden(key, !hidden);
    editor_.selection.refresh();
    editor_.rebuild_form();
  });
  UI::button(row, "拆除", [this] { editor_.selection.delete_component(); });
}

void ModuleEditor::draw_size(const Dict& part) {
  static constexpr FieldSpec SIZE[]{{"width", "模块宽度", LEAST.x, MOST.x, 0.01, " m"},
                                    {"height", "模块高度", LEAST.y, MOST.y, 0.01, " m"}};
  editor_.kit.fields(part, SIZE, true);
  const Dict scheme = part.dict("composite").dict("scheme");
  // The low end follows from the layers present, so adding one raises it.
  editor_.kit.slider({.title = "总厚度",
                      .value = part.real("thickness"),
                      .low = least_thickness(scheme),
                      .high = Materials::MAX_MM,
                      .step = 1,
                      .unit = " mm",
                      .apply =
                          [this, part](double mm) {
                            // Scales the scheme that the part holds now, not the one read while
                            // drawing, because each step of the slider replaces it.
                            const Dict next = Materials::scaled(part.dict("composite").dict("scheme"), mm);
                            if (take_scheme(part, next)) editor_.selection.sync_component();
                          },
                      .after_edit = [this] { editor_.rebuild_form(); }});  // with what was refused
}

void ModuleEditor::draw_mount(const Dict& part) {
  Column& page = editor_.sections();
  Dict recipe = part.dict("composite");
  Flow& row = page.add<Flow>();
  UI::button(row, "重新选面", [this] { form_.reseat(); });
  // set_mode() gets the field itself by reference, so pressing again switches the mode off.
  Button& resize = UI::button(row, "三轴调尺寸", [this] { set_mode(resizing_, !resizing_); });
  resize.set_toggles(true);
  resize.set_on(resizing_);
  UI::options(page, {"固定轮廓", "自动贴合基础装甲"}, recipe.flag("fit"), [this, recipe](int fit) mutable {
    recipe.set("fit", fit == 1);
    update();
  });
  if (!recipe.flag("inside")) {
    static constexpr FieldSpec GAP[]{{"gap", "离基础装甲", 0, Composite::MAX_GAP, 0.005, " m"}};
    editor_.kit.fields(recipe, GAP, true);
    UI::options(page, Composite::FIXINGS, int(recipe.whole("fixing")), [this, recipe](int fixing) mutable {
      recipe.set("fixing", double(fixing));
      update();
    });
  }
  editor_.kit.rotation_fields(part);
  editor_.kit.position(part);
}

void ModuleEditor::draw_inspection(const Dict& part) {
  Column& page = editor_.sections();
  const Dict recipe = part.dict("composite");
  UI::options(page, CompositeArmor::LOOKS, int(look_), [this](int look) {
    look_ = CompositeArmor::Look(look);
    // The look is no part of the design, so only the preview is refreshed.
    editor_.refresh_preview();
  });
  ArmorSection& section = page.add<ArmorSection>("Section");
  section.scheme = recipe.dict("scheme");
  section.inside = recipe.flag("inside");
  // The recipe keeps metres and the section takes millimetres: 0.02 becomes 20.
  section.gap = recipe.real("gap") * 1000;
  const Shared<MountFrames> frames = Plate::frames(editor_.context());
  // When the mount has no frame, the section keeps its own default for the base armour.
  if (const MountFrame* frame = Plate::frame_for(*frames, part.dict("mount"))) section.base = frame->armor_mm;
  int number = 0;
  for (const Dict& layer : records(recipe.dict("scheme"), "layers")) {
    const Materials::Material& material = *Materials::find(layer.text("material"));
    const Color color = hex_color(material.color);
    // Mixed with white by 27 %, so that dark materials stay legible as text.
    UI::label(page, Text::format("%d  %s · %.1f mm", ++number, material.name, layer.real("mm")), 14,
              lerp(color, Color{1, 1, 1}, 0.27));
  }
}

// Sends the look along each time, so that a model built anew also shows the module as chosen.
void ModuleEditor::refresh(const Dict& part) {
  if (VehicleModel* model = editor_.space().model())
    model->add_on.modules.show({PartKind::COMPOSITE, id_of(part)}, look_);
  if (summary_) summary_->set_text(summary(part));
}

std::string ModuleEditor::summary(const Dict& part) const {
  const Shared<Composite::Layout> layout = layout_of(editor_, part);
  if (!layout) return "没有可用实体区域。请缩小切口、关闭曲面贴合或重新选择安装面。";
  const DesignContext& context = editor_.context();
  const Dict scheme = part.dict("composite").dict("scheme");
  const Vec3 size = layout->bounds.size();
  std::string text = Text::format("%s · %s\n方案 %s · %.1f mm\n%.2f × %.2f × %.2f m · %.1f kg · 占舱 %.3f m³",
                                  WeaponLayout::label(context.design, "turrets", mount_host(part)),
                                  Composite::label(part), scheme.text("name"), part.real("thickness"), size.x,
                                  size.y, size.z, layout->mass, layout->reserved);

  // These figures walk through the armour of the whole vehicle, so they are worked out only while
  // their fold is open.
  if (inspecting_) text += figures(*layout);
  for (const std::string& warning : Clearance::composite_warnings(context, part, *layout))
    text += "\n" + warning;
  return text;
}

// How well it protects, and what all armour of the vehicle weighs.
std::string ModuleEditor::figures(const Composite::Layout& layout) const {
  const DesignContext& context = editor_.context();
  double structure = 0, inside = 0, outside = 0, spaced = 0;
  for (const int host : context.hosts()) structure += StructuralArmor::figures(context, host).mass;
  const Shared<Composite::Laminate> all = Composite::collect(context);
  for (const Dict& other : records(context.design, "armor")) {
    const auto found = all->find(id_of(other));
    // Armour without a composite record and modules without a layout add no mass.
    if (!other.has("composite") || found == all->end() || !found->second) continue;
    // Inside is tested first, so a spaced module that sits inside is counted as inside and no mass
    // is added twice.
    double& sum = other.dict("composite").flag("inside")     ? inside
                  : Composite::page(other) == "spaced_armor" ? spaced
                                                             : outside;
    sum += found->second->mass;
  }
  return Text::format(
      "\n游戏防护基准 %.0f／%.0f／%.0f（动能／聚能／爆炸）\n基础 %.0f kg · 内置 %.0f kg · 外置 %.0f kg · "
      "间隙 %.0f kg",
      layout.rating.x, layout.rating.y, layout.rating.z, structure, inside, outside, spaced);
}

// ---- Handles of its own

void ModuleEditor::set_mode(bool& mode, bool on) {
  // mode refers to one of these two fields, so both are cleared before it is set. on was worked
  // out by the caller beforehand and is not affected by the clearing.
  resizing_ = bending_ = false;
  mode = on;
  editor_.selection.rotating = false;
  editor_.selection.dismissed = false;
  editor_.selection.direct = true;
  editor_.selection.refresh();
  editor_.rebuild_form();
}

// corner_ may stem from another part or from an outline with more points: 7 becomes 3 on a
// four-cornered one. The outline must have at least one point.
int ModuleEditor::corner(const Dict& part) const {
  return std::clamp(corner_, 0, int(Composite::outline(part).size()) - 1);
}

Component ModuleEditor::component(const Dict& part, const Component& usual) const {
  if (!resizing_ && !bending_) return usual;
  const Transform pose = Plate::pose(part, *Plate::frames(editor_.context()));
  Component own{.kind = "armor", .part = part, .point = pose.origin, .axes = pose.basis, .own = true};
  if (bending_) {
    // Outline points are fractions of the size, measured from the middle: 0.5 on a module 1.2 m
    // wide lies 0.6 m out.
    const Vec2 at = Composite::outline(part)[corner(part)] * Vec2(part.real("width"), part.real("height"));
    own.point = pose * Vec3(at.x, at.y, 0);
    // A corner moves only in the plane of the plate, so the third handle is left out.
    own.handles = 2;
  }
  return own;
}

// The wire has one point for each corner, in the order of the outline; grip() relies on this when
// it takes the index of a point as the corner.
ShapeOverlay ModuleEditor::overlay(const Dict& part) const {
  if (!bending_) return {};
  const Transform pose = Plate::pose(part, *Plate::frames(editor_.context()));
  ShapeOverlay shown;
  for (const Vec2& point : Composite::outline(part))
    shown.wire.push_back(pose * Vec3(point.x * part.real("width"), point.y * part.real("height"), 0));
  shown.dots = shown.wire;
  shown.selected = {shown.wire[corner(part)]};
  return shown;
}

bool ModuleEditor::grip(const Dict& part, const Vec2& at) {
  const VehicleModel* model = editor_.space().model();
  if (!bending_ || !model) return false;
  // The reach of a tap on the screen: a corner must be nearer than this, and the nearest one wins.
  double best = 21;
  int found = -1, index = 0;
  for (const Vec3& point : overlay(part).wire) {
    // Overlay points are in the frame of the body, so they go to the world before the camera
    // projects them.
    const double distance = glm::length(editor_.space().camera.to_screen(model->body().world() * point) - at);
    if (distance < best) {
      best = distance;
      found = index;
    }
    ++index;
  }
  if (found < 0) return false;
  corner_ = found;
  editor_.rebuild_form();
  return true;
}

// The unit of start_ depends on what is dragged: a fraction of the size for a corner, metres for
// width and height, millimetres for thickness.
void ModuleEditor::take(const Dict& part, int axis) {
  constexpr const char* KEYS[]{"width", "height", "thickness"};
  start_ = bending_ ? Composite::outline(part)[corner(part)][axis] : part.real(KEYS[axis]);
}

// meters is the whole way since take(), not the last step, so each call starts again from start_
// and nothing adds up.
void ModuleEditor::drag(const Dict& part, int axis, double meters) {
  // Another handle on the same record, needed because part is const and set() is called below.
  Dict module = part;
  constexpr const char* KEYS[]{"width", "height"};
  if (bending_) {
    Polygon points = Composite::outline(part);
    // Metres become a fraction of the side: 0.12 m on a width of 0.6 m adds 0.2, so a corner at
    // 0.3 goes to 0.5.
    points[corner(part)][axis] = std::clamp(start_ + meters / part.real(KEYS[axis]), -0.74, 0.74);
    // An outline that cannot be split into triangles is not stored, and the last good one stays.
    if (triangulate(points).empty()) return;
    Composite::store_outline(part, points);
  } else if (axis == 2) {
    const Dict scheme = part.dict("composite").dict("scheme");
    // The way is turned into millimetres, so 0.01 m adds 10, and is clamped to what the layers
    // need at least and to the greatest thickness.
    const Dict next = Materials::scaled(
        scheme, std::clamp(start_ + meters * 1000, least_thickness(scheme), Materials::MAX_MM));
    // An empty answer means that no scheme came of the scaling; the part then keeps the one it
    // has.
    if (next.empty()) return;
    Composite::set_scheme(part, next);
  } else {
    module.set(KEYS[axis], std::clamp(start_ + meters, LEAST[axis], MOST[axis]));
  }
  editor_.selection.sync_component();
  editor_.changed();
}

}  // namespace tess
