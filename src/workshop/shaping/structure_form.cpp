/*
 * Chooses between the three shaping tools by build level and tab, and passes them the page, taps
 * and drags. The tools share one workpiece with the mesh and the focus, and work in host space;
 * points are converted to the vehicle's space here on the way out, and drag axes back on the way
 * in. An open proposal takes the place of the tools on the page and hides their handles.
 */
#include "workshop/shaping/structure_form.hpp"

#include "ui/kit/widgets.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

// ---- The page

bool StructureForm::draws_alone() const {
  return editor.proposal && !editor.proposal.installs();
}

bool StructureForm::draw_tools(int host) {
  // Picks are indices into the mesh of the former host and mean nothing on another.
  if (piece_.host != host) {
    piece_.host = host;
    reset();
  }
  if (editor.build_level > 0) draw_level();
  // Asked before the level, because quick building makes proposals too.
  if (editor.proposal) {
    editor.proposal.draw();
    return true;
  }
  if (editor.build_level == 0) return false;

  Column& page = editor.sections();
  if (host == 0 && Free::active(piece_.structure()))
    UI::button(page, "返回车体塑形", [this] { editor.set_build_level(0); });
  // Must precede the tools, which index piece_.mesh while they draw.
  piece_.read();
  draw_views();
  if (editor.build_level == 1) {
    UI::options(page, {"沿车长编辑截面", "局部结构加工"}, tab_, [this](int chosen) {
      tab_ = chosen;
      // The feature tool also serves the geometry tool, so measures may be left from there.
      features_.restart();
      editor.rebuild_form(true);
    }).set_name("ShapingTool");
  }
  tool().draw();
  editor.selection.refresh();
  return true;
}

void StructureForm::edit_vertices() {
  if (editor.build_level == 0) return;
  editor.build_level = editor.precise_level = 2;
  geometry_.pick_vertices();
}

void StructureForm::draw_level() {
  // Entry 0 is level 1 and entry 1 is level 2; level 0 has no entry. An open proposal is dropped
  // before the level changes.
  UI::options(editor.sections(), {"自定义结构", "高级几何"}, editor.build_level - 1, [this](int chosen) {
    editor.proposal.drop();
    editor.set_build_level(chosen + 1);
    editor.refresh_preview();
  }).set_name("BuildLevel");
}

void StructureForm::draw_views() {
  Row& row = UI::row(editor.sections());
  constexpr std::string_view VIEWS[]{"正面", "侧面", "俯视"};
  for (int i = 0; i < 3; ++i) {
    UI::button(row, VIEWS[i], [this, i] {
      editor.space().camera.geometry_view(WorkshopCamera::Geometry(i));
    }).expand();
  }
  UI::button(row, "聚焦", [this] {
    const VehicleModel* model = editor.space().model();
    std::optional<Vec3> point = tool().grip();
    // Without a selection to grip, the camera goes to the point last tapped.
    if (!point && piece_.focus) point = piece_.focus->point;
    if (point && model) editor.space().camera.focus_part(model->body().world() * (piece_.pose() * *point));
  }).expand();
}

ShapingTool& StructureForm::tool() {
  if (editor.build_level > 1) return geometry_;
  if (tab_ == 0) return sections_;
  return features_;
}

void StructureForm::reset() {
  piece_.focus.reset();
  sections_.reset();
  features_.reset();
  geometry_.reset();
}

// ---- The picture

bool StructureForm::picks_itself() const {
  return editor.build_level > 0 && !piece_.mesh.faces.empty() && !piece_.structure().empty();
}

bool StructureForm::tap(const Vec2& at) {
  if (!picks_itself()) return false;
  tool().tap(at);
  return true;
}

ShapeOverlay StructureForm::overlay() {
  if (!picks_itself()) return {};
  ShapeOverlay shown = tool().overlay();
  const Transform pose = piece_.pose();
  for (std::vector<Vec3>* points : {&shown.wire, &shown.dots, &shown.selected})
    for (Vec3& point : *points) point = pose * point;
  return shown;
}

Component StructureForm::component(const Component& usual) {
  if (!picks_itself()) return usual;
  // With a proposal open, or nothing to grip, an empty component is returned instead of the usual
  // one, so the picture offers no handles.
  const std::optional<Vec3> point = editor.proposal ? std::nullopt : tool().grip();
  if (!point) return {};
  return {.kind = "structure", .point = piece_.pose() * *point, .own = true, .turns = tool().turns()};
}

void StructureForm::take(const Component&, int) {
  tool().take();
}
void StructureForm::drag(const Component& component, int handle, double meters, double) {
  // The tools expect the axis in host space. On a host turned by 90° about the vertical, the
  // vehicle's sideways axis is the host's lengthwise one; only the direction is converted, so the
  // host's position plays no part.
  tool().drag(handle, piece_.pose().rigid_inverse().direction(component.axes[handle]), meters);
}
void StructureForm::drop(const Component&) {
  tool().drop();
}

}  // namespace tess
