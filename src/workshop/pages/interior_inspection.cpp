/*
 * Lets the user cut through the vehicle, fade its layers, identify parts and measure between two
 * points. The controls from draw() and the rays given to inspect() only change state; draw_marks()
 * later turns that state into lines, boxes and notes in the shared view. Rays, boxes, measured
 * points and the position of the cut are all in the vehicle's coordinates. The camera is saved on
 * entering a section and put back by end_section().
 */
#include "workshop/pages/interior_inspection.hpp"

#include <cmath>

#include "engine/core/kind_table.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/interior_tools.hpp"

namespace tess {

namespace {

// The position in this list is the mode itself, which also indexes VIEWS and
// InteriorView::SECTION_AXES; the orders have to match.
constexpr PerKind<InteriorView::SectionMode, std::string_view> MODES({"三维观察", "纵向剖面", "横向剖面",
                                                                      "水平剖面"});

}  // namespace

// ---- The controls

void InteriorInspection::draw() {
  Workshop& editor = tools_.workshop();
  Column& sections = editor.sections();
  UI::options(sections, MODES, mode_, [this](int mode) { choose_section(mode); });
  if (mode_ != InteriorView::NO_SECTION) {
    const Dict hull = editor.design.dict("hull");
    // The extent of the hull along the cut's axis. The slider reaches 0.65 of it either way, a
    // little past the hull: a width of 3 m gives -1.95 to 1.95 m.
    const double size = mode_ == InteriorView::ALONG    ? hull.real("width")
                        : mode_ == InteriorView::ACROSS ? hull.real("length")
                                                        : 2.3 * hull.real("height");
    // Moving the cut changes just the picture, so edits_design is off and the design isn't
    // touched.
    editor.kit.slider({.title = "剖面位置",
                       .value = at_,
                       .low = -0.65 * size,
                       .high = 0.65 * size,
                       .unit = " m",
                       .apply =
                           [this](double at) {
                             at_ = at;
                             tools_.mark();
                           },
                       .edits_design = false});
  }
  // Switching this off keeps the points already taken; they stay in the picture until cleared or
  // forgotten.
  editor.kit.toggle("两点测量", measuring_, [this](bool on) {
    measuring_ = on;
    tools_.mark();
  });
  UI::quiet(UI::button(sections, "清除测量", [this] {
    measured_.clear();
    found_.reset();
    tools_.mark();
  }));
  notes_ = &UI::notice(sections, "在模型上选取 A、B 两点", UI::ACCENT);

  UI::line(sections);
  for (std::size_t i = 0; i < InteriorView::LAYERS.size(); ++i) {
    const InteriorView::Layer& layer = InteriorView::LAYERS[i];
    Row& row = UI::row(sections);
    UI::label(row, layer.name, 15).expand();
    // For both kinds 1 is translucent and 2 is hidden, but 0 differs: an outer layer then follows
    // the section's default and needs 3 to be shown outright.
    const std::vector<std::string> modes = layer.outer
                                               ? std::vector<std::string>{"剖视默认", "半透", "隐藏", "显示"}
                                               : std::vector<std::string>{"显示", "半透", "隐藏"};
    UI::options(row, modes, tools_.view.layers[i], [this, i](int mode) {
      tools_.view.layers[i] = mode;
      tools_.mark();
    }).set_minimum_size({138, 44});
  }
}

void InteriorInspection::choose_section(int mode) {
  using Analysis = WorkshopCamera::Analysis;
  constexpr Analysis VIEWS[]{Analysis::OFF, Analysis::SIDE, Analysis::FRONT, Analysis::TOP};
  WorkshopCamera& camera = tools_.workshop().space().camera;
  if (mode == InteriorView::NO_SECTION) {
    end_section();
  } else {
    // Only the first section saves the camera. Going from one section to another would otherwise
    // save an analysis view and lose the usual one.
    if (!camera_) camera_ = camera.state();
    camera.analysis_view(VIEWS[mode]);
    mode_ = mode;
  }
  // The position slider exists only with a section, so the controls have to be built again.
  tools_.rebuild();
}

void InteriorInspection::end_section() {
  // Without a saved camera this only resets the mode, so calling it twice does no harm. The
  // controls aren't rebuilt here; that is left to the caller.
  if (camera_) tools_.workshop().space().camera.restore(*camera_);
  camera_.reset();
  mode_ = InteriorView::NO_SECTION;
}

void InteriorInspection::forget() {
  measuring_ = false;
  measured_.clear();
  found_.reset();
}

// ---- Points

std::vector<InteriorInspection::Found> InteriorInspection::things() {
  std::vector<Found> things;
  for (const InteriorGeometry::ModuleBox& module : tools_.modules())
    things.push_back({module.pose, module.bounds, std::string(module.name)});
  const VehicleModel* model = tools_.workshop().space().model();
  // Anchors stand in the world while the ray and module boxes are in vehicle coordinates, so each
  // anchor is brought back into those. A model has to be present.
  const Transform vehicle = model->body().world().inverse();
  for (const auto& [id, entry] : model->interior.entries) {
    // Hidden fittings are left out, so a ray passes through to what is seen behind them.
    if (!entry.anchor || !entry.anchor->visible_in_tree()) continue;
    things.push_back(
        {vehicle * entry.anchor->world(), entry.bounds, InteriorLayout::name_of(entry.fitting.part)});
  }
  return things;
}

// Finds the nearest thing along the ray, with walls blocking what lies behind them. With a wall at
// 2.0 m, a box at 1.5 m is found and one at 2.5 m is not; found_ then stays empty, but the wall
// can still be measured.
void InteriorInspection::inspect(const Sightline& ray) {
  const DesignContext& context = tools_.context();
  std::optional<double> distance;
  if (const std::optional<InteriorGeometry::SurfaceHit> wall = InteriorGeometry::pick_surface(
          context, InteriorGeometry::all_sites(context), ray.origin, ray.direction))
    distance = wall->distance;
  found_.reset();
  for (Found& thing : things()) {
    const Transform centered = thing.pose * Transform{Basis(1.0), thing.box.center()};
    const std::optional<RegionHit> hit =
        ray_turned_box(ray.origin, ray.direction, thing.box.size(), centered);
    // A negative entry means that the box is behind the ray's start or encloses it; neither
    // counts.
    if (!hit || hit->entry < 0 || (distance && hit->entry >= *distance)) continue;
    distance = hit->entry;
    found_ = std::move(thing);
  }
  // A ray that met nothing can still give a point on the cutting plane. From 5 m along the axis
  // with speed -1 and the cut at 2 m, the distance is 3. A ray almost parallel to the plane is
  // refused, as the division would give a huge distance, and so is a plane behind the start.
  if (!distance && mode_ != InteriorView::NO_SECTION) {
    const int axis = InteriorView::SECTION_AXES[mode_];
    const double speed = ray.direction[axis];
    if (std::abs(speed) > 0.0001 && (at_ - ray.origin[axis]) / speed > 0)
      distance = (at_ - ray.origin[axis]) / speed;
  }
  if (measuring_ && distance) {
    // A third point starts a new pair.
    if (measured_.size() >= 2) measured_.clear();
    measured_.push_back(ray.origin + ray.direction * *distance);
  }
  tools_.mark();
}

// ---- The picture

void InteriorInspection::draw_marks() {
  std::string notes;
  const auto note = [&notes](const std::string& line) { notes += (notes.empty() ? "" : "\n") + line; };
  InteriorView& view = tools_.view;
  if (mode_ != InteriorView::NO_SECTION) {
    const DesignContext& context = tools_.context();
    const int axis = InteriorView::SECTION_AXES[mode_];
    const InteriorGeometry::Section section =
        InteriorGeometry::section(context, InteriorGeometry::all_sites(context), axis, at_);
    view.section(section, InteriorView::SectionMode(mode_), at_, tools_.modules());
    const Vec3 size = section.bounds.size();
    // The remainder picks the two axes lying in the cut: axis 0 gives 1 and 2, axis 1 gives 2 and
    // 0.
    note(section.lines.empty()
             ? "当前位置没有结构截线"
             : Text::format("参考截面 %.2f × %.2f m", size[(axis + 1) % 3], size[(axis + 2) % 3]));
  }
  if (found_) {
    view.box(found_->pose, found_->box, UI::ACCENT);
    const Vec3 size = found_->box.size();
    note(Text::format("%s · 包围范围 %.2f × %.2f × %.2f m", found_->name, size.x, size.y, size.z));
  }
  // A finished distance is shown even when measuring is off; the prompts for a point appear only
  // when it's on.
  if (measured_.size() == 2)
    note(Text::format("A 到 B · %.2f m", distance(measured_[0], measured_[1])));
  else if (measuring_)
    note(measured_.empty() ? "请选择 A 点" : "请选择 B 点");
  view.measurement(measured_);
  // The picture is complete by now, so a missing label costs only the text.
  if (!notes_) return;
  notes_->set_visible(!notes.empty());
  notes_->set_text(notes);
}

}  // namespace tess
