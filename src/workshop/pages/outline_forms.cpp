/*
 * Builds the controls for dragging the outline of a hull or turret, and the cross-sections of a
 * cast turret. Both work alike: begun opens one history edit, changed writes the points into the
 * record on each move, and ended closes the edit through finish_shape_drag, so a whole drag is one
 * edit. Points are flipped on the way to the screen and back again before they are checked or
 * stored.
 */
#include "workshop/pages/outline_forms.hpp"

#include "ui/kit/widgets.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "workshop/editor/outline_edit.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

// On the screen the front is up.
Polygon flipped(Polygon points) {
  // Its own inverse: (1, 2) becomes (1, -2) and back, so the same function serves both directions.
  for (Vec2& point : points) point.y = -point.y;
  return points;
}

}  // namespace

void finish_shape_drag(Workshop& editor) {
  editor.history.finish_edit();
  editor.rebuild_form();
  editor.refresh_preview();
}

void draw_outline(Workshop& editor, Dict structure, bool turret) {
  UI::notice(editor.sections(), "俯视轮廓 · 上方为车首。开启「左右镜像」可成对拖动顶点。");
  OutlineEdit& edit = editor.sections().add<OutlineEdit>("Outline");
  edit.points = flipped(Hull::outline(structure, turret));
  edit.point_filter = [](const Polygon& points) { return Hull::convex_outline(flipped(points)); };
  // Asked through a callback, so switching mirroring takes effect without redrawing the form.
  edit.mirror_enabled = [&editor] { return editor.mirror_enabled; };
  edit.begun.connect([&editor] { editor.history.begin_edit(); });
  edit.changed.connect([&editor, structure, turret](const Polygon& points) mutable {
    structure.set("outline", Hull::encoded(flipped(points)));
    if (turret) editor.selection.sync_component();
    editor.changed();
  });
  edit.ended.connect([&editor] { finish_shape_drag(editor); });
  UI::button(editor.sections(), "恢复参数轮廓", [&editor, structure, turret]() mutable {
    structure.remove("outline");
    if (turret) editor.selection.sync_component();
    editor.installed("已恢复参数轮廓。");
  });
}

// The picker's callback keeps a reference to section, so the caller's variable must outlive these
// controls.
void draw_cast_outline(Workshop& editor, const Dict& turret, int& section) {
  UI::options(editor.sections(), {"底部截面", "中部截面", "穹顶起弧", "顶部截面"}, section,
              [&editor, &section](int chosen) {
                section = chosen;
                editor.rebuild_form();
              });
  UI::notice(editor.sections(), "拖动当前截面的控制点，最上方朝向炮塔前部。支持左右镜像。");
  OutlineEdit& edit = editor.sections().add<OutlineEdit>("CastOutline");
  // A copy, so that the callbacks go on editing the section they were drawn for.
  const int station = section;
  edit.points = flipped(Cast::edit_points(turret, station));
  // Entry i names the mirror partner of point i: 0 pairs with 4, 1 with 3 and 5 with 7, while 2
  // and 6 are their own partners. This presumes eight points in a fixed order.
  edit.mirror_indices = {4, 3, 2, 1, 0, 7, 6, 5};
  edit.point_filter = [turret, station](const Polygon& points) {
    return Cast::can_edit(turret, station, flipped(points));
  };
  edit.mirror_enabled = [&editor] { return editor.mirror_enabled; };
  edit.begun.connect([&editor] { editor.history.begin_edit(); });
  edit.changed.connect([&editor, turret, station](const Polygon& points) {
    Cast::set_points(turret, station, flipped(points));
    editor.selection.sync_component();
    editor.changed();
  });
  edit.ended.connect([&editor] { finish_shape_drag(editor); });
  UI::button(editor.sections(), "恢复本截面", [&editor, turret, station] {
    // Edits are keyed by the section number as text, so "2" goes and the other sections keep
    // theirs.
    turret.dict("cast").dict("edits").remove(std::to_string(station));
    editor.selection.sync_component();
    editor.installed("已恢复本截面。");
  });
}

}  // namespace tess
