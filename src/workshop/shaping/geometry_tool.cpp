/*
 * Lets the user pick vertices, edges or plates of a mesh and prepare an operation on them; each
 * result leaves through piece.propose(), and the mesh itself is not written here. Taps change the
 * picks, which the page and the overlay then read, and selected_vertices() reduces all three modes
 * to vertex indices for transforming. Number fields and handle drags write the same values_, from
 * which pose() builds the transform. A drag runs take(), drag(), drop(), and drop() proposes the
 * outcome. The feature tool is shared with its owner, so its measures are restarted whenever the
 * numbers here are forgotten.
 */
#include "workshop/shaping/geometry_tool.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

using StructureOperations::Command;

constexpr std::array<std::string_view, 3> AXES{"X", "Y", "Z"};
// Indexed by Transforming, so the order must stay move, rotate, scale. drag() clamps to the same
// limits as the fields; the low end of 0.15 keeps a scale factor from reaching zero and flattening
// the selection.
constexpr std::array<FieldSpec, 3> RANGES{
    {{.title = "移动", .low = -2.5, .high = 2.5, .step = 0.01, .unit = " m"},
     {.title = "旋转", .low = -90, .high = 90, .step = 1, .unit = "°"},
     {.title = "局部缩放", .low = 0.15, .high = 3, .step = 0.01, .unit = "×"}}};

struct Work {
  std::string_view name;
  Command::Kind kind;
};
// work_ is an index into this table, and the page lists the names in the same order.
constexpr std::array<Work, 4> WORKS{{{"内嵌", Command::INSET},
                                     {"向内挤出", Command::RECESS},
                                     {"向外挤出", Command::RAISE},
                                     {"创建开口", Command::OPENING}}};

template <class List, class Item>
bool holds(const List& list, const Item& item) {
  return std::ranges::find(list, item) != list.end();
}
bool holds_id(const std::vector<Free::Mesh::Loop>& faces, int id) {
  return std::ranges::find(faces, id, &Free::Mesh::Loop::id) != faces.end();
}

}  // namespace

// Mode, the several switch and the kind of transform survive; only picks and prepared numbers go.
void GeometryTool::reset() {
  vertices_.clear();
  edges_.clear();
  plates_.clear();
  dragged_from_.reset();
  forget_numbers();
}

// neutral() depends on transform_, so whoever changes transform_ must do so before calling this:
// scaling starts at 1, moving and rotating at 0.
void GeometryTool::forget_numbers() {
  values_ = neutral();
  bevel_ = 0.12;
  segments_ = 1;
  features_.restart();
}

void GeometryTool::drop_missing() {
  const auto gone = [this](int vertex) { return std::size_t(vertex) >= piece.mesh.vertices.size(); };
  std::erase_if(vertices_, gone);
  // The higher vertex is stored second, so if it is in range the lower one is too.
  std::erase_if(edges_, [&](const Edge& edge) { return gone(edge[1]); });
  std::erase_if(plates_, [this](int id) { return !holds_id(piece.mesh.faces, id); });
}

// ---- The page

void GeometryTool::draw() {
  // Must come first: the rows below and selected_vertices() lead to indexing the mesh with these
  // picks.
  drop_missing();
  Column& page = editor.sections();
  // Each mode keeps its own picks, so changing the mode and back finds them again; only the
  // numbers start over.
  UI::options(page, {"顶点", "边", "装甲面"}, mode_, [this](int chosen) {
    mode_ = chosen;
    forget_numbers();
    editor.rebuild_form();
  }).set_name("Picked");
  Row& row = UI::row(page);
  Button& several = UI::button(row, several_ ? "多选开" : "多选关", [this] {
    several_ = !several_;
    editor.rebuild_form();
  });
  several.set_toggles(true);
  several.set_on(several_);
  several.expand();
  UI::button(row, "清除选择", [this] {
    piece.focus.reset();
    reset();
    editor.rebuild_form();
  }).expand();

  // Removed plates can be restored without a pick, hence draw_removed() on this path too.
  if (!piece.focus && plates_.empty()) {
    UI::notice(page, "先点按一块装甲面，再点亮起的顶点或边。");
    return draw_removed();
  }
  UI::notice(page, Text::format("已选 %d 个顶点 · %d 条边 · %d 块面", int(vertices_.size()),
                                int(edges_.size()), int(plates_.size())));
  if (!selected_vertices().empty()) draw_transform();
  // Three corners are the fewest that can span a plate. They are passed in the order they were
  // picked, and the zone is that of the plate in focus, or 0 without one.
  if (mode_ == VERTICES && vertices_.size() >= 3) {
    UI::button(page, "沿选中顶点重新连接", [this] {
      const int zone = piece.focus ? piece.mesh.faces[piece.focus->loop].zone : 0;
      piece.propose({.kind = Command::CONNECT, .vertices = vertices_, .zone = zone});
    });
  }
  if (mode_ == EDGES) draw_edges();
  if (mode_ == PLATES && !plates_.empty()) draw_plates();
  draw_removed();
}

void GeometryTool::draw_transform() {
  Column& page = editor.sections();
  std::vector<std::string> names;
  for (const FieldSpec& range : RANGES) names.emplace_back(range.title);
  UI::options(page, names, transform_, [this](int chosen) {
    transform_ = Transforming(chosen);
    forget_numbers();
    editor.rebuild_form();
    editor.selection.refresh();  // other handles
  }).set_name("Transform");
  for (int axis = 0; axis < 3; ++axis) {
    // A copy, since the title becomes the axis letter while limits, step and unit stay those of
    // the transform.
    FieldSpec field = RANGES[transform_];
    field.title = AXES[axis];
    fields_[axis] =
        &editor.kit.number(field, values_[axis], [this, axis](double value) { values_[axis] = value; });
  }
  UI::prominent(UI::button(page, "预览变形", [this] { transform(); }));
}

void GeometryTool::draw_edges() {
  Column& page = editor.sections();
  if (edges_.size() > 1) UI::notice(page, "多条边可同时移动。倒角请选一条边。");
  // The bevel command takes a single edge, so its fields and button need exactly one pick.
  if (edges_.size() != 1) return;
  editor.kit.number({.title = "过渡宽度", .low = 0.02, .high = 0.75, .step = 0.01, .unit = " m"}, bevel_,
                    [this](double value) { bevel_ = value; });
  editor.kit.number({.title = "倒角段数", .low = 1, .high = 5, .step = 1}, segments_,
                    [this](double value) { segments_ = int(value); });
  UI::prominent(UI::button(page, "预览边缘倒角", [this] {
    piece.propose({.kind = Command::BEVEL,
                   .mirror = editor.mirror_enabled,
                   .edge = edges_[0],
                   .width = bevel_,
                   .segments = segments_});
  }));
}

void GeometryTool::draw_plates() {
  constexpr double CENTERED = 0.035;  // m
  Column& page = editor.sections();
  Row& row = UI::row(page);
  Button& split = UI::button(row, "分割面", [this] {
    const Workpiece::Focus& focus = *piece.focus;
    piece.propose({.kind = Command::SPLIT,
                   .mirror = editor.mirror_enabled && std::abs(focus.point.x) > CENTERED,
                   .id = focus.face,
                   .point = focus.point});
  });
  // The handler dereferences piece.focus, so the button must be off without one. Plates can stay
  // picked while there is no focus to split at.
  split.set_disabled(!piece.focus);
  split.expand();
  UI::button(row, "合并面", [this] { piece.propose({.kind = Command::MERGE, .ids = plates_}); }).expand();
  UI::button(row, "拆除面", [this] {
    piece.propose({.kind = Command::REMOVE, .mirror = editor.mirror_enabled, .ids = plates_});
  }).expand();

  UI::options(page, UI::names(WORKS), work_, [this](int chosen) {
    work_ = chosen;
    forget_numbers();
    editor.rebuild_form();
  }).set_name("PlateWork");
  features_.draw_work(WORKS[work_].kind);
}

void GeometryTool::draw_removed() {
  std::vector<int> ids;
  std::vector<std::string> names;
  for (const Free::Mesh::Loop& face : piece.mesh.faces) {
    // Several loops can carry the same face id; it is listed once.
    if (!face.open || holds(ids, face.id)) continue;
    ids.push_back(face.id);
    names.push_back(Text::format("%s #%d", Armor::names(piece.host != 0, face.zone), face.id));
  }
  if (ids.empty()) return;
  // The list shrinks as plates are restored: with three entries and the last chosen, removed_ is
  // 2, and after one is put back it becomes 1.
  removed_ = std::min(removed_, int(ids.size()) - 1);
  UI::options(editor.sections(), names, removed_, [this](int chosen) { removed_ = chosen; });
  // Takes ids by copy, as the local list is gone when the button is pressed, but reads removed_
  // only then, since choosing another entry does not rebuild the page.
  UI::button(editor.sections(), "恢复选中装甲面",
             [this, ids] { piece.propose({.kind = Command::RESTORE, .ids = {ids[removed_]}}); });
}

// ---- What is picked

std::vector<int> GeometryTool::selected_vertices() const {
  if (mode_ == VERTICES) return vertices_;
  std::vector<int> found;
  // A shared vertex is added once: the edges {3, 7} and {7, 9} give 3, 7, 9. Otherwise middle()
  // would weigh vertex 7 twice and shift the pivot.
  const auto add = [&](const auto& indices) {
    for (const int vertex : indices)
      if (!holds(found, vertex)) found.push_back(vertex);
  };
  if (mode_ == EDGES) {
    for (const Edge& edge : edges_) add(edge);
  } else {
    for (const Free::Mesh::Loop& face : piece.mesh.faces)
      if (holds(plates_, face.id)) add(face.indices);
  }
  return found;
}

// The list must not be empty, as the sum is divided by its size; grip() and transform() check that
// first.
Vec3 GeometryTool::middle(const std::vector<int>& vertices) const {
  Vec3 sum(0.0);
  for (const int vertex : vertices) sum += piece.mesh.vertices[vertex];
  return sum / double(vertices.size());
}

// A tap always picks; with several it also takes back.
template <class Item>
void GeometryTool::pick(std::vector<Item>& picked, const Item& item) const {
  const auto known = std::ranges::find(picked, item);
  if (several_ && known != picked.end()) {
    picked.erase(known);
    return;
  }
  if (!several_) picked.clear();
  picked.push_back(item);
}

void GeometryTool::tap(const Vec2& at) {
  // Corners and edges of the plate in focus come before whatever plate lies under the tap; only a
  // tap out of their reach moves the focus.
  if (mode_ != PLATES && piece.focus && pick_on_focus(at)) return editor.rebuild_form();
  const std::optional<Workpiece::Focus> hit = piece.under(at);
  if (hit) {
    piece.focus = hit;
    if (mode_ == PLATES) {
      pick(plates_, hit->face);
    } else if (!several_) {
      vertices_.clear();
      edges_.clear();
    }
    forget_numbers();
  } else if (!several_) {
    piece.focus.reset();
    reset();
  }
  editor.rebuild_form();
}

// The nearest corner or edge of the plate in focus.
bool GeometryTool::pick_on_focus(const Vec2& at) {
  constexpr double REACH = 22;
  const Camera& camera = editor.space().camera;
  const Transform world = editor.space().model()->body().world() * piece.pose();
  const std::vector<int>& loop = piece.mesh.faces[piece.focus->loop].indices;
  // Starting at REACH makes it the limit as well: anything 22 or farther away on the screen is
  // never taken, and of two equally near the first wins.
  double nearest = REACH;
  std::optional<Edge> found;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    // The modulo closes the loop: with four corners, i = 3 gives the edge from the last corner
    // back to the first.
    const int a = loop[i], b = loop[(i + 1) % loop.size()];
    const Vec3 from = world * piece.mesh.vertices[a], to = world * piece.mesh.vertices[b];
    if (camera.behind(from) || camera.behind(to)) continue;
    const Vec2 corner = camera.to_screen(from);
    const double away =
        distance(at, mode_ == VERTICES ? corner : nearest_on_segment(at, corner, camera.to_screen(to)));
    if (away >= nearest) continue;
    nearest = away;
    found = Edge{a, b};
  }
  if (!found) return false;
  // Ordering the ends makes an edge equal to itself when it is tapped on the neighbouring plate,
  // whose loop may run 9, 4 where this one runs 4, 9. Without it pick() could not take it back.
  if (mode_ == VERTICES)
    pick(vertices_, (*found)[0]);
  else
    pick(edges_, Edge{std::min((*found)[0], (*found)[1]), std::max((*found)[0], (*found)[1])});
  return true;
}

ShapeOverlay GeometryTool::overlay() const {
  if (!piece.focus) return {};
  ShapeOverlay shown;
  const std::vector<int> selected = selected_vertices();
  for (const int vertex : piece.mesh.faces[piece.focus->loop].indices) {
    Vec3 point = piece.mesh.vertices[vertex];
    if (holds(selected, vertex)) {
      // During a drag the selected corners are shown where the transform would put them, turned or
      // scaled about the pivot kept by take(). The mesh stays as it was.
      if (dragged_from_) point = *dragged_from_ + pose() * (point - *dragged_from_);
      shown.selected.push_back(point);
    }
    shown.wire.push_back(point);
  }
  if (mode_ == VERTICES) shown.dots = shown.wire;
  return shown;
}

// ---- Moving it

Transform GeometryTool::pose() const {
  // Holds no pivot: overlay() and the proposed command supply it, so a rotation or scale is about
  // the middle of the selection and not the origin.
  switch (transform_) {
    case ROTATE:
      return {tess::rotation(Angles{values_.x, values_.y, values_.z}), Vec3(0.0)};
    case SCALE:
      return scaled(values_);
    default:
      return at(values_);
  }
}

void GeometryTool::transform() {
  const std::vector<int> vertices = selected_vertices();
  if (vertices.empty()) return;
  // Also ends a drag that was let go where it began, so no empty change is proposed.
  if (values_ == neutral()) return editor.message("没有需要提交的结构变化。");
  const Vec3 pivot = middle(vertices);
  // What is mounted on a plate that moves as a whole goes with it.
  std::vector<int> carried;
  // A plate with corners 1, 2, 3, 4 counts only when all four are selected. With just 1 and 2 it
  // is deformed rather than moved, and is left out.
  for (const Free::Mesh::Loop& face : piece.mesh.faces)
    if (std::ranges::all_of(face.indices, [&](int vertex) { return holds(vertices, vertex); }))
      carried.push_back(face.id);
  piece.propose({.kind = Command::TRANSFORM,
                 .mirror = editor.mirror_enabled,
                 .vertices = vertices,
                 .pose = pose(),
                 .point = pivot},
                Plan::moved(pose(), pivot, carried));
}

std::optional<Vec3> GeometryTool::grip() const {
  const std::vector<int> vertices = selected_vertices();
  if (vertices.empty()) return {};
  return middle(vertices);
}

void GeometryTool::take() {
  // drag() adds to these, so a second drag continues from the numbers already prepared.
  start_ = values_;
  dragged_from_ = grip();
}

void GeometryTool::drag(int, const Vec3& axis, double meters) {
  constexpr double SPEED = 55;  // degrees a metre
  const FieldSpec& range = RANGES[transform_];
  // `meters` counts from take(), not from the last call. When rotating, 0.5 m adds 27.5°; starting
  // from 80° that would be 107.5° and stops at 90°.
  values_ = glm::clamp(start_ + axis * meters * (transform_ == ROTATE ? SPEED : 1.0), range.low, range.high);
  for (int i = 0; i < 3; ++i)
    if (fields_[i]) fields_[i]->set_value(values_[i]);
}

void GeometryTool::drop() {
  // Cleared before proposing, so that the overlay no longer applies the pose by itself.
  dragged_from_.reset();
  transform();
}

}  // namespace tess
