// The outline of a single panel: its corners are dragged, or edited one by one.

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/outline_edit.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/protection/skirt_panels.hpp"

namespace tess {

namespace {

// Corners are measured from the middle, so an edge of the plain rectangle lies at 0.5. On a panel
// 2 m wide a corner may be pulled to 1.22 m from the middle.
constexpr double FARTHEST = 0.61;  // shares of width and height, from the middle
// These limits act through the disabled buttons in draw_outline; fits doesn't count corners.
constexpr std::size_t MOST_CORNERS = 16, FEWEST_CORNERS = 3;

// Used both as the filter while a corner is dragged and as the last check in edit_outline, so both
// ways of editing keep to the same limits.
bool fits(const Polygon& points) {
  const auto inside = [](const Vec2& point) {
    return std::abs(point.x) <= FARTHEST && std::abs(point.y) <= FARTHEST;
  };
  return std::ranges::all_of(points, inside) && OutlineEdit::simple(points);
}

}  // namespace

void SkirtPanels::draw_outline(Dict panel) {
  Column& page = editor_.sections();
  UI::notice(page, "拖动顶点调整边缘。可以在选定边上插点、倒角或形成缺口。");
  OutlineEdit& edit = page.add<OutlineEdit>("Outline");
  edit.points = Plate::outline(panel);
  edit.point_filter = fits;
  // A drag sends many changes between one begin_edit and one finish_edit. The vertices are written
  // each time, but the preview is refreshed only at the end.
  edit.begun.connect([this] { editor_.history.begin_edit(); });
  edit.changed.connect([this, panel](const Polygon& points) mutable {
    panel.set("vertices", Hull::encoded(points));
    changed();
  });
  edit.ended.connect([this] {
    editor_.history.finish_edit();
    editor_.refresh_preview();
  });

  const int count = int(edit.points.size());
  // corner_ outlives a redraw, while the outline may have fewer corners by now: 7 becomes 3 on an
  // outline of four.
  corner_ = std::clamp(corner_, 0, count - 1);
  std::vector<std::string> edges;
  for (int i = 0; i < count; ++i)
    edges.push_back(Text::format("边 %d–%d / 顶点 %d", i + 1, (i + 1) % count + 1, i + 1));
  UI::options(page, edges, corner_, [this](int entry) { corner_ = entry; }).set_name("Edge");

  Flow& tools = page.add<Flow>("EdgeTools");
  const auto tool = [&](const char* title, Corner kind) -> Button& {
    return UI::button(tools, title, [this, panel, kind] { edit_outline(panel, kind); });
  };
  const bool full = edit.points.size() >= MOST_CORNERS;
  tool("边上插点", Corner::ADD).set_disabled(full);
  tool("顶点倒角", Corner::CHAMFER).set_disabled(full);
  tool("删除顶点", Corner::REMOVE).set_disabled(edit.points.size() <= FEWEST_CORNERS);
}

void SkirtPanels::edit_outline(Dict panel, Corner edit) {
  constexpr double CUT = 0.19;  // share of the edges beside the corner
  Polygon points = Plate::outline(panel);
  const std::size_t count = points.size(), at = std::size_t(std::clamp(corner_, 0, int(count) - 1));
  // Neighbours wrap round. Adding count before taking 1 off keeps the unsigned index from
  // underflowing at corner 0.
  const Vec2 corner = points[at], next = points[(at + 1) % count], last = points[(at + count - 1) % count];
  const auto after = points.begin() + std::ptrdiff_t(at) + 1;
  if (edit == Corner::ADD) {
    points.insert(after, (corner + next) * 0.5);
  } else if (edit == Corner::CHAMFER) {
    // One corner becomes two, each 19 % along its edge. corner is a copy, so overwriting
    // points[at] doesn't disturb the second point.
    points[at] = glm::mix(corner, last, CUT);
    points.insert(after, glm::mix(corner, next, CUT));
  } else {
    points.erase(after - 1);
  }
  // Until here only the local points were changed, so a refused edit leaves the panel as it was.
  if (!fits(points)) return editor_.message("边缘太短，或该操作会使轮廓相交。");
  panel.set("vertices", Hull::encoded(points));
  changed();
  editor_.rebuild_form();
  editor_.refresh_preview();
}

}  // namespace tess
